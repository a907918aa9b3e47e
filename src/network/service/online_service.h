// The game's way to its service on the net. Each call completes on the main thread, within ten seconds, with the answer
// or a ServiceError; nothing waits for it meanwhile.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/services.h"
#include "engine/base/task.h"
#include "network/service/records.h"

namespace grpc {
class Channel;
}

namespace warfleet::network {

struct ServicePlace {
  std::string address;      // "name:port"; empty: there is no service
  std::string certificate;  // PEM text of the one to trust; empty: whatever the system trusts, and none on this machine

  // As the environment says: WARFLEET_SERVICE, and the file WARFLEET_SERVICE_CERTIFICATE.
  static ServicePlace FromEnvironment();
};

class OnlineService final : public TaskOwner {
 public:
  // Each profile of a device is a player of its own.
  explicit OnlineService(ServicePlace place, std::string profile = {});
  // Calls that were begun get two seconds to reach the service.
  ~OnlineService() override;

  // The one that the game uses.
  static OnlineService& Current();
  bool IsConnected() const;  // false: there is no service to ask
  // Whether it answers at all. Never fails.
  Completion<bool> IsReachable(int timeoutMs);
  bool IsStranger() const;  // it was not, for want of the right certificate

  // The device's key makes a player at the first time and finds him again later.
  struct Player {
    std::string Id;
    std::string Name;
  };
  Completion<Player> SignIn();
  void SignOut();
  void SetProfile(std::string profile);  // after signing out
  const std::string& PlayerId() const;   // empty: not signed in
  const Event<>& KeyRefused() const;     // the service does not know the player any more
  Completion<> SetPlayerName(std::string name);
  Completion<> DeleteAccount();  // with all that the service knows of him; the key goes too

  Completion<std::map<std::string, std::string>> FetchConfiguration();  // JSON text by key
  Completion<std::vector<ILeaderboards::Score>> GetScores(std::string leaderboard);
  Completion<> AddScore(std::string leaderboard, double value, std::string won = {});

  // Answers show the lobby as it is afterwards.
  Completion<Lobby> CreateLobby(std::string name, int maxPlayers, bool isPrivate, DataMap playerData,
                                DataMap lobbyData);
  Completion<Lobby> JoinLobbyById(std::string lobbyId, DataMap playerData);
  Completion<Lobby> JoinLobbyByCode(std::string lobbyCode, DataMap playerData);
  Completion<std::vector<Lobby>> QueryLobbies(LobbyQuery query);
  Completion<Lobby> GetLobby(std::string lobbyId);
  Completion<Lobby> UpdateLobby(std::string lobbyId, LobbyChange change);
  Completion<Lobby> UpdatePlayer(std::string lobbyId, LobbyPlayer player);  // empty texts stay as they are
  Completion<> PingLobby(std::string lobbyId);
  Completion<> RemovePlayer(std::string lobbyId, std::string playerId);
  Completion<> DeleteLobby(std::string lobbyId);
  Task<> GiveBack(Completion<Lobby> lobby);  // one that was asked for and is no longer wanted

  // The second way to a match.
  Completion<MatchTicket> CreateTicket(std::string queue, int map);
  Completion<MatchTicket> GetTicket(std::string ticketId);
  Completion<> DeleteTicket(std::string ticketId);
  Task<> GiveBack(Completion<MatchTicket> ticket);
  Completion<std::vector<MatchTicket>> ApproveBackfill(FreePlaces places);  // who are on their way

  // The relay, and how far its regions are: the nearest first, all of them when none is named.
  Completion<Allocation> CreateAllocation(int connections);  // guests besides the host
  Completion<Allocation> JoinAllocation(std::string joinCode);
  Completion<std::vector<LatencyResult>> MeasureLatency(std::vector<std::string> regions = {});
  std::shared_ptr<grpc::Channel> ChannelTo(
      const std::string& address);  // of the service; empty: the one that it is reached by

 private:
  struct Wires;
  std::unique_ptr<Wires> _wires;
};

}  // namespace warfleet::network
