// What a device prepares before it hosts or joins a match: where the link leads, and who is coming.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/task.h"
#include "network/service/records.h"

namespace warfleet::data {
class GameModel;
}

namespace warfleet::network {

class LobbyServiceFacade;
class LocalLobby;
class OnlineService;
class ProfileManager;

// Tells the host who joins. JSON, with these names.
struct ConnectionPayload {
  std::string playerId;
  std::string playerName;
  std::string playerHullPrefabName;
  int64_t playerScore = 0;
  uint64_t playerNetworkId = 0;  // the host fills it in
  std::string playerCaptainPrefabName;
  int playerGameMap = 0;
  float playerRating = 0;
  int playerBodykit = -1;
  std::string gameVersion;
  std::string ticket;                         // for an operators' server: his right to come ...
  std::vector<std::string> avoided;           // ... and players who have left him before a battle
  std::vector<std::string> buildings, units;  // what he may order in battle
  std::map<std::string, int> variants;        // which of them are special

  bool operator==(const ConnectionPayload&) const = default;

  static ConnectionPayload OfThisDevice(std::string playerName);  // from the player's loadout
  std::string Encode() const;
  // Nothing for what is no such record: it comes from a stranger.
  static std::optional<ConnectionPayload> Decode(std::string_view text);
};

using PersistentPlayer = ConnectionPayload;  // for as long as the match lasts

// Where a match's link leads: through the relay by an allocation, or straight to an address. A host who listens at
// "0.0.0.0" is found by all devices of his network.
struct Route {
  std::optional<Allocation> relay;
  std::string address = "127.0.0.1";
  uint16_t port = 7777;
  std::string proxy;  // the address of one that stands before the host

  Route At(const std::string& place) const;  // "192.168.0.2:7777": what it leaves out stays as it is
};

// What the network manager needs to start as host or as guest.
struct ConnectionSetup {
  std::string connectionData;  // sent with the request to join
  Route route;
};

// Enough to tell codes apart in a log. The whole one lets anybody in.
inline std::string BeginningOf(const std::string& joinCode) { return joinCode.substr(0, 3) + "..."; }

class ConnectionMethodBase : public TaskOwner {
 public:
  static constexpr int MaxConnectedPlayers = 2;

  ConnectionMethodBase(ConnectionSetup& setup, OnlineService& service, ProfileManager& profileManager,
                       std::string playerName)
      : _setup(setup), _service(service), _profileManager(profileManager), _playerName(std::move(playerName)) {}

  // Both fail with the reason.
  virtual Task<> SetupHostConnectionAsync() = 0;
  virtual Task<> SetupClientConnectionAsync() = 0;

 protected:
  void SetConnectionPayload(std::string playerId, std::string playerName);
  std::string GetPlayerId() const;

  ConnectionSetup& _setup;
  OnlineService& _service;
  ProfileManager& _profileManager;
  const std::string _playerName;
};

class ConnectionMethodIP final : public ConnectionMethodBase {
 public:
  ConnectionMethodIP(std::string ip, uint16_t port, ConnectionSetup& setup, OnlineService& service,
                     ProfileManager& profileManager, std::string playerName);
  Task<> SetupHostConnectionAsync() override { return SetupClientConnectionAsync(); }
  Task<> SetupClientConnectionAsync() override;

 private:
  const std::string _ipaddress;
  const uint16_t _port;
};

// Through the relay: the host publishes its code in the lobby, and refuses to host when it is too far away.
class ConnectionMethodLobby final : public ConnectionMethodBase {
 public:
  ConnectionMethodLobby(LobbyServiceFacade& lobbyServiceFacade, LocalLobby& localLobby, int latencyLimit,
                        ConnectionSetup& setup, OnlineService& service, ProfileManager& profileManager,
                        std::string playerName);
  Task<> SetupHostConnectionAsync() override;
  Task<> SetupClientConnectionAsync() override;

 private:
  LobbyServiceFacade& _lobbyServiceFacade;
  LocalLobby& _localLobby;
  const int _latencyLimit;  // ms there and back between the two devices
};

}  // namespace warfleet::network
