// The game's one access to the lobbies. While it tracks a lobby it keeps the service's record and the local one alike.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/task.h"
#include "network/meeting/local_lobby.h"
#include "network/meeting/message_channels.h"
#include "network/service/online_service.h"

namespace warfleet::network {

class UpdateRunner;
using LobbyAPIInterface = OnlineService;  // it has a call for each wish

class RateLimitCooldown {
 public:
  explicit RateLimitCooldown(float cooldownTimeLength) : _cooldownTimeLength(cooldownTimeLength) {}
  float CooldownTimeLength() const { return _cooldownTimeLength; }
  bool CanCall() const;
  void PutOnCooldown() { PutOnCooldown(_cooldownTimeLength); }
  void PutOnCooldown(float length);

 private:
  const float _cooldownTimeLength;
  double _cooldownFinishedTime = -1;
};

class LobbyServiceFacade final : public TaskOwner {
 public:
  LobbyServiceFacade(OnlineService& service, UpdateRunner& updateRunner, std::shared_ptr<LocalLobby> localLobby,
                     std::shared_ptr<LocalLobbyUser> localUser,
                     std::shared_ptr<IPublisher<LobbyListFetchedMessage>> lobbyListFetched,
                     std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> errors);
  ~LobbyServiceFacade() override;  // leaves the lobby

  // No lobby: it failed, which the log tells where the player may want to know.
  using Found = std::optional<Lobby>;
  Task<Found> TryCreateLobbyAsync(std::string lobbyName, int maxPlayers, bool isPrivate, DataMap hostUserData,
                                  DataMap lobbyData);
  Task<Found> TryJoinLobbyAsync(std::string lobbyId, std::string lobbyCode = {});  // by code when there is one
  Task<Found> TryQuickJoinLobbyAsync(LobbyQuery query);
  Task<Found> ReconnectToLobbyAsync(std::string lobbyId);
  Task<std::optional<std::vector<Lobby>>> QueryLobbyListAsync(LobbyQuery query);
  Task<> RetrieveAndPublishLobbyListAsync();

  const Found& CurrentOnlineLobby() const { return _currentOnlineLobby; }
  void SetRemoteLobby(Lobby lobby);  // after joining or creating
  void BeginTracking();
  Task<> EndTracking();  // the host deletes the lobby, a guest leaves it; also one that is still on its way
  Task<> LockLobby();    // no query finds it any more

  Task<> LeaveLobbyAsync(std::string lobbyId);
  Task<> DeleteLobbyAsync(std::string lobbyId);
  Task<> RemovePlayerFromLobbyAsync(std::string playerId, std::string lobbyId);
  Task<> UpdatePlayerDataAsync(DataMap data);
  Task<> UpdatePlayerRelayInfoAsync(std::string allocationId, std::string connectionInfo);
  Task<bool> UpdateLobbyDataAsync(DataMap data);  // false: the service has not heard it
  void PublishError(const ServiceError& error);

  Event<> OnMatchMakingStarted, OnMatchMakingFailed;  // nobody raises them yet

 private:
  class JoinedLobbyContentHeartbeat;
  void Update(const Lobby& lobby);
  void UpdateLobby(float);
  Task<> Poll();
  void SendAwayLostGuest();
  void DoLobbyHeartbeat(float seconds);

  LobbyAPIInterface& _service;
  UpdateRunner& _updateRunner;
  const std::shared_ptr<LocalLobby> _localLobby;
  const std::shared_ptr<LocalLobbyUser> _localUser;
  const std::shared_ptr<IPublisher<LobbyListFetchedMessage>> _lobbyListFetched;
  const std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> _errors;
  std::unique_ptr<JoinedLobbyContentHeartbeat> _heartbeat;
  RateLimitCooldown _rateLimitQuery{1}, _rateLimitJoin{3}, _rateLimitQuickJoin{10}, _rateLimitHost{3},
      _rateLimitLobbyQuery{30};
  std::optional<Completion<Lobby>> _obtaining;  // the last one
  Found _currentOnlineLobby;
  std::string _guest;  // in the lobby, but not yet in the match
  double _guestSince = 0;
  float _heartbeatTime = 0;
  bool _isTracking = false;
};

}  // namespace warfleet::network
