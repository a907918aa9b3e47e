// The game's only access to the lobbies. While it tracks a lobby, it keeps the service's record and the local copy in
// sync.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/task.h"
#include "network/meeting/local_lobby.h"
#include "network/meeting/message_channels.h"
#include "network/service/online_service.h"

namespace warfleet::network {

class UpdateRunner;
using LobbyAPIInterface = OnlineService;  // it includes the calls for lobbies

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

  // Empty if the request failed. Refusals that are part of normal play, such as a lobby that has just filled up, aren't
  // logged.
  using Found = std::optional<Lobby>;
  Task<Found> TryCreateLobbyAsync(std::string lobbyName, int maxPlayers, bool isPrivate, DataMap hostUserData,
                                  DataMap lobbyData);
  Task<Found> TryJoinLobbyAsync(std::string lobbyId, std::string lobbyCode = {});  // by code if one is given
  Task<Found> TryQuickJoinLobbyAsync(LobbyQuery query);
  Task<Found> ReconnectToLobbyAsync(std::string lobbyId);
  Task<std::optional<std::vector<Lobby>>> QueryLobbyListAsync(LobbyQuery query);
  Task<> RetrieveAndPublishLobbyListAsync();

  const Found& CurrentOnlineLobby() const { return _currentOnlineLobby; }
  void SetRemoteLobby(Lobby lobby);  // call this after joining or creating a lobby
  void BeginTracking();
  Task<> EndTracking();  // the host deletes the lobby, a guest leaves it; also cancels a pending request for one
  Task<> LockLobby();    // hides it from queries

  Task<> LeaveLobbyAsync(std::string lobbyId);
  Task<> DeleteLobbyAsync(std::string lobbyId);
  Task<> RemovePlayerFromLobbyAsync(std::string playerId, std::string lobbyId);
  Task<> UpdatePlayerDataAsync(DataMap data);
  Task<> UpdatePlayerRelayInfoAsync(std::string allocationId, std::string connectionInfo);
  Task<bool> UpdateLobbyDataAsync(DataMap data);  // false: the request failed
  void PublishError(const ServiceError& error);

  Event<> OnMatchMakingStarted, OnMatchMakingFailed;  // never raised yet

 private:
  class JoinedLobbyContentHeartbeat;
  void Update(const Lobby& lobby);
  Task<> LeaveCurrentLobby();  // forgets it at once, and completes when the service has answered
  Task<> UpdateLobby(float);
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
  std::optional<Completion<Lobby>> _obtaining;  // the latest request to create or join a lobby
  Found _currentOnlineLobby;
  std::string _guest;  // the ID of a guest who is in the lobby, but not yet in the match
  double _guestSince = 0;
  float _heartbeatTime = 0;
  bool _isTracking = false;
};

}  // namespace warfleet::network
