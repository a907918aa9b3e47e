// The game's client for the online service. Requests never block: each completes on the main thread within ten seconds,
// with the answer or a ServiceError.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/services.h"
#include "engine/base/task.h"
#include "network/service/records.h"

namespace grpc {
class Channel;
}

namespace warfleet::network {

struct ServicePlace {
  std::string address;  // "name:port"; empty: there is no service
  // The certificate to trust, as PEM. If it is empty, the system's certificates are used, or no encryption for a
  // service on this machine.
  std::string certificate;

  // Reads WARFLEET_SERVICE (the address) and WARFLEET_SERVICE_CERTIFICATE (a file).
  static ServicePlace FromEnvironment();
};

class OnlineService final : public TaskOwner {
 public:
  // Each profile on a device is a separate player.
  explicit OnlineService(ServicePlace place, std::string profile = {});
  // Waits up to two seconds for pending calls, then cancels them.
  ~OnlineService() override;

  // Returns the game's instance. If there is none, returns one that isn't connected.
  static OnlineService& Current();
  bool IsConnected() const;  // false: no service is configured
  // Completes with whether the service answers. Never fails.
  Completion<bool> IsReachable(int timeoutMs);
  bool IsUntrusted() const;  // whether IsReachable() last failed because of the certificate

  // The device's key identifies the player. The first sign-in creates the account.
  struct Player {
    std::string Id;
    std::string Name;
  };
  Completion<Player> SignIn();
  void SignOut();
  void SetProfile(std::string profile);  // signs out first
  const std::string& PlayerId() const;   // empty while signed out
  const Event<>& KeyRefused() const;     // raised when the service no longer knows the player
  Completion<> SetPlayerName(std::string name);
  Completion<> DeleteAccount();  // also deletes the player's data on the service and the device's key

  Completion<std::map<std::string, std::string>> FetchConfiguration();  // JSON text by key
  Completion<std::vector<ILeaderboards::Score>> GetScores(std::string leaderboard);
  Completion<> AddScore(std::string leaderboard, double value, std::string won = {});

  // Each Completion<Lobby> holds the lobby's state after the call.
  Completion<Lobby> CreateLobby(std::string name, int maxPlayers, bool isPrivate, DataMap playerData,
                                DataMap lobbyData);
  Completion<Lobby> JoinLobbyById(std::string lobbyId, DataMap playerData);
  Completion<Lobby> JoinLobbyByCode(std::string lobbyCode, DataMap playerData);
  Completion<std::vector<Lobby>> QueryLobbies(LobbyQuery query);
  Completion<Lobby> GetLobby(std::string lobbyId);
  Completion<Lobby> UpdateLobby(std::string lobbyId, LobbyChange change);
  Completion<Lobby> UpdatePlayer(std::string lobbyId, LobbyPlayer player);  // empty strings change nothing
  Completion<> PingLobby(std::string lobbyId);
  Completion<> RemovePlayer(std::string lobbyId, std::string playerId);
  Completion<> DeleteLobby(std::string lobbyId);
  Task<> GiveBack(Completion<Lobby> lobby);  // leaves or deletes a lobby that is no longer wanted

  // Tickets: the players' places in the queue for match servers.
  Completion<MatchTicket> CreateTicket(std::string queue, int map);
  Completion<MatchTicket> GetTicket(std::string ticketId);
  Completion<> DeleteTicket(std::string ticketId);
  Task<> GiveBack(Completion<MatchTicket> ticket);
  // For match servers: completes with the players who are on their way.
  Completion<std::vector<MatchTicket>> ApproveBackfill(FreePlaces places);

  // The relay. MeasureLatency() lists the nearest region first, and measures all regions if none is named.
  Completion<Allocation> CreateAllocation(int connections);  // the number of guests, not counting the host
  Completion<Allocation> JoinAllocation(std::string joinCode);
  Completion<std::vector<LatencyResult>> MeasureLatency(std::vector<std::string> regions = {});
  // Returns a channel to one process of the service; an empty address means the configured one.
  std::shared_ptr<grpc::Channel> ChannelTo(const std::string& address);

 private:
  struct Wires;
  std::unique_ptr<Wires> _wires;
};

}  // namespace warfleet::network
