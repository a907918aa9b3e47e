// The ways to connect the players of a match. Each prepares the route, and the payload that introduces the player.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/task.h"
#include "network/service/records.h"

namespace warfleet::network {

class LobbyServiceFacade;
class LocalLobby;
class OnlineService;
class ProfileManager;

// Introduces a player to the other device. Sent as JSON with these field names.
struct ConnectionPayload {
  std::string playerId;
  std::string playerName;
  std::string playerHullPrefabName;
  int64_t playerScore = 0;
  uint64_t playerNetworkId = 0;  // assigned by the host or the match server
  std::string playerCaptainPrefabName;
  int playerGameMap = 0;
  float playerRating = 0;
  int playerBodykit = -1;
  std::string gameVersion;
  std::string ticket;                         // admits the player to a match server
  std::vector<std::string> avoided;           // players who recently left this one before a battle
  std::vector<std::string> buildings, units;  // what the player may build in battle
  std::map<std::string, int> variants;        // the variant of a building or unit, by its name

  bool operator==(const ConnectionPayload&) const = default;

  static ConnectionPayload OfThisDevice(std::string playerName);  // from the player's loadout
  std::string Encode() const;
  // Returns nullopt if the text is invalid. It comes from another device and can't be trusted.
  static std::optional<ConnectionPayload> Decode(std::string_view text);
};

using PersistentPlayer = ConnectionPayload;  // kept for as long as the match lasts

// How to reach the host of a match: through the relay with an allocation, or directly at an address. A host that
// listens on "0.0.0.0" can be reached from its whole network.
struct Route {
  std::optional<Allocation> relay;
  std::string address = "127.0.0.1";
  uint16_t port = 7777;
  std::string proxy;  // the address of a proxy in front of the host, if any

  Route WithPlace(const std::string& place) const;  // like "192.168.0.2:7777"; missing parts stay as they are
};

// What ConnectionManager needs to host or join a match.
struct ConnectionSetup {
  std::string connectionData;  // sent with the request to join
  Route route;
};

// Returns enough of a join code to recognise it in a log. The full code would let any reader join.
inline std::string BeginningOf(const std::string& joinCode) { return joinCode.substr(0, 3) + "..."; }

class ConnectionMethodBase : public TaskOwner {
 public:
  static constexpr int MaxConnectedPlayers = 2;

  ConnectionMethodBase(ConnectionSetup& setup, OnlineService& service, ProfileManager& profileManager,
                       std::string playerName)
      : _setup(setup), _service(service), _profileManager(profileManager), _playerName(std::move(playerName)) {}

  // Both throw an exception if they fail.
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

// Connects through the relay. The host publishes the join code in the lobby, and refuses to host if the relay is too
// far away.
class ConnectionMethodLobby final : public ConnectionMethodBase {
 public:
  ConnectionMethodLobby(LobbyServiceFacade& lobbyServiceFacade, LocalLobby& localLobby, ConnectionSetup& setup,
                        OnlineService& service, ProfileManager& profileManager, std::string playerName);
  Task<> SetupHostConnectionAsync() override;
  Task<> SetupClientConnectionAsync() override;

 private:
  LobbyServiceFacade& _lobbyServiceFacade;
  LocalLobby& _localLobby;
};

}  // namespace warfleet::network
