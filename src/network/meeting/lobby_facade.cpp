/*
 * Creates, finds and joins lobbies through the online service and follows the one that the player
 * is in. A caller obtains a lobby, hands it to SetRemoteLobby() and then calls BeginTracking(),
 * which starts two periodic jobs: UpdateLobby() polls the service and copies the answer into the
 * local lobby, while the heartbeat object pushes local data back. EndTracking() stops both and
 * leaves the lobby. The player may have left while a request was under way, so polls and updates
 * check _currentOnlineLobby again before they store an answer.
 */
#include "network/meeting/lobby_facade.h"

#include "engine/base/log.h"
#include "engine/objects/scenes.h"
#include "network/meeting/update_runner.h"

namespace warfleet::network {

// Cooldowns, the heartbeat and the wait for a lost guest all compare times of this one clock.
static double Now() { return Scenes::Current().GetClock().UnscaledTime(); }

// The end of the cooldown itself still counts as too early: a cooldown of 3 that starts at 10
// allows calls only after 13.
bool RateLimitCooldown::CanCall() const { return Now() > _cooldownFinishedTime; }
void RateLimitCooldown::PutOnCooldown(float length) { _cooldownFinishedTime = Now() + length; }

// Pushes local changes to the service, and keeps the host's lobby from expiring.
class LobbyServiceFacade::JoinedLobbyContentHeartbeat final : public TaskOwner {
 public:
  explicit JoinedLobbyContentHeartbeat(LobbyServiceFacade& facade) : _facade(facade) {}

  void BeginTracking() {
    constexpr float period = 1.5f;
    _facade._updateRunner.Subscribe(UpdateHandler(), period);
    // A change only sets a flag, so several changes between two ticks lead to a single push.
    // Polled answers raise this event too, because LocalLobby::CopyDataFrom() raises it even when
    // nothing differs.
    _lobbyChanged = _facade._localLobby->Changed().Subscribe([this] {
      if (_facade._localLobby->LobbyID().empty()) return EndTracking();  // the player has left the lobby
      _shouldPushData = true;
    });
    // Makes the first tick push the player's data without waiting for a change.
    _shouldPushData = true;
    _lastTick = Now();
  }

  void EndTracking() {
    _shouldPushData = false;
    // UpdateHandler() builds a new handler each time, but it compares equal to the subscribed one
    // because it has the same object and method.
    _facade._updateRunner.Unsubscribe(UpdateHandler());
    _lobbyChanged.End();
  }

 private:
  Handler<float> UpdateHandler() { return Handler<float>::Of<&JoinedLobbyContentHeartbeat::OnUpdate>(*this); }

  void OnUpdate(float) {
    const double elapsed = Now() - std::exchange(_lastTick, Now());
    // Returns before the flag is taken, so a change made during a push stays marked for a later
    // tick.
    if (_isPushing) return;
    if (_facade._localUser->IsHost()) _facade.DoLobbyHeartbeat(static_cast<float>(elapsed));
    // Clears the flag before the push starts; clearing it afterwards would lose changes made in
    // the meantime.
    if (std::exchange(_shouldPushData, false)) Push();
  }

  Task<> Push() {
    // Blocks further pushes until both requests have been answered. The two calls below catch the
    // service's exceptions themselves; one that escaped would leave this flag set and stop all
    // later pushes.
    _isPushing = true;
    // Only the host writes the data of the lobby, while each member writes its own player data.
    if (_facade._localUser->IsHost())
      co_await _facade.UpdateLobbyDataAsync(_facade._localLobby->GetDataForOnlineServices());
    co_await _facade.UpdatePlayerDataAsync(_facade._localUser->GetDataForOnlineServices());
    _isPushing = false;
  }

  LobbyServiceFacade& _facade;
  Subscription _lobbyChanged;
  double _lastTick = 0;
  bool _shouldPushData = false;
  bool _isPushing = false;
};

LobbyServiceFacade::LobbyServiceFacade(OnlineService& service, UpdateRunner& updateRunner,
                                       std::shared_ptr<LocalLobby> localLobby,
                                       std::shared_ptr<LocalLobbyUser> localUser,
                                       std::shared_ptr<IPublisher<LobbyListFetchedMessage>> lobbyListFetched,
                                       std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> errors)
    : _service(service),
      _updateRunner(updateRunner),
      _localLobby(std::move(localLobby)),
      _localUser(std::move(localUser)),
      _lobbyListFetched(std::move(lobbyListFetched)),
      _errors(std::move(errors)),
      _heartbeat(std::make_unique<JoinedLobbyContentHeartbeat>(*this)) {}

// Can't wait for the service's answer, so the task is dropped here.
LobbyServiceFacade::~LobbyServiceFacade() { EndTracking(); }

// Finding and joining lobbies.

static bool IsWithin(const RateLimitCooldown& limit, const char* warning) {
  if (!limit.CanCall()) log::Warning(warning);
  return limit.CanCall();
}

Task<LobbyServiceFacade::Found> LobbyServiceFacade::TryCreateLobbyAsync(std::string lobbyName, int maxPlayers,
                                                                        bool isPrivate, DataMap hostUserData,
                                                                        DataMap lobbyData) {
  if (!IsWithin(_rateLimitHost, "Create Lobby hit the rate limit.")) co_return std::nullopt;
  try {
    const Completion<Lobby> answer = _service.CreateLobby(lobbyName, maxPlayers, isPrivate, hostUserData, lobbyData);
    _obtaining = answer;  // lets EndTracking() give the lobby back if the player leaves before the answer arrives
    co_return co_await answer;
  } catch (const std::exception& failure) {
    log::Message(failure.what());
  }
  co_return std::nullopt;
}

Task<LobbyServiceFacade::Found> LobbyServiceFacade::TryJoinLobbyAsync(std::string lobbyId, std::string lobbyCode) {
  const bool isLobbyNamed = !lobbyId.empty() || !lobbyCode.empty();
  if (!isLobbyNamed || !_rateLimitJoin.CanCall()) {
    log::Warning("Join Lobby hit the rate limit.");  // nearly always true, because the game's own searches name a lobby
    co_return std::nullopt;
  }
  try {
    const DataMap data = _localUser->GetDataForOnlineServices();
    const Completion<Lobby> answer =
        lobbyCode.empty() ? _service.JoinLobbyById(lobbyId, data) : _service.JoinLobbyByCode(lobbyCode, data);
    _obtaining = answer;  // lets EndTracking() give the lobby back if the player leaves before the answer arrives
    co_return co_await answer;
  } catch (const ServiceError& error) {
    const bool hasAskedTooOften = error.kind == ServiceError::Kind::TooMany;  // otherwise, the lobby was probably full
    // Only this refusal starts the cooldown. After a full lobby, TryQuickJoinLobbyAsync() can
    // therefore try the next one at once, whereas after this one its further attempts are turned
    // down above until the cooldown of 3 is over.
    if (hasAskedTooOften) _rateLimitJoin.PutOnCooldown();
  }
  co_return std::nullopt;
}

Task<LobbyServiceFacade::Found> LobbyServiceFacade::TryQuickJoinLobbyAsync(LobbyQuery query) {
  if (!IsWithin(_rateLimitQuickJoin, "Quick Join Lobby hit the rate limit.")) co_return std::nullopt;
  const std::optional<std::vector<Lobby>> lobbies = co_await QueryLobbyListAsync(query);
  if (!lobbies) co_return std::nullopt;
  // Tries one lobby at a time and waits for each answer, so that the player can't end up in two of
  // them.
  for (const Lobby& lobby : *lobbies) {
    Found joined = co_await TryJoinLobbyAsync(lobby.Id);
    if (joined) co_return joined;
  }
  co_return std::nullopt;
}

// Only reads the service's record and changes nothing locally. UpdateLobby() uses it for its
// polls.
Task<LobbyServiceFacade::Found> LobbyServiceFacade::ReconnectToLobbyAsync(std::string lobbyId) {
  try {
    co_return co_await _service.GetLobby(lobbyId);
  } catch (const std::exception&) {
    co_return std::nullopt;  // the lobby has ended, or the service can't be reached
  }
}

// An empty list means that no lobby matched; no list at all means that the query was refused or
// failed.
Task<std::optional<std::vector<Lobby>>> LobbyServiceFacade::QueryLobbyListAsync(LobbyQuery query) {
  const bool canQuery = IsWithin(_rateLimitQuery, "Retrieve Lobby list hit the rate limit. Will try again soon...");
  if (!canQuery) co_return std::nullopt;
  try {
    co_return co_await _service.QueryLobbies(query);
  } catch (const std::exception& failure) {
    log::Message(failure.what());
  }
  co_return std::nullopt;
}

Task<> LobbyServiceFacade::RetrieveAndPublishLobbyListAsync() {
  const std::optional<std::vector<Lobby>> lobbies = co_await QueryLobbyListAsync({});
  // An empty list is published as well, but after a failed query the subscribers hear nothing.
  if (lobbies) _lobbyListFetched->Publish({LocalLobby::CreateLocalLobbies(*lobbies)});
}

// The current lobby.

void LobbyServiceFacade::SetRemoteLobby(Lobby lobby) {
  // Stored first, because ApplyRemoteData() raises events whose handlers may ask for the current
  // lobby.
  _currentOnlineLobby = std::move(lobby);
  _localLobby->ApplyRemoteData(*_currentOnlineLobby);
}

// Ignores an answer about a lobby that the player has already left.
void LobbyServiceFacade::Update(const Lobby& lobby) {
  // Leaves the local lobby alone, so the answer to a push raises no event and can't cause another
  // push.
  if (_currentOnlineLobby && _currentOnlineLobby->Id == lobby.Id) _currentOnlineLobby = lobby;
}

// Needs a lobby from SetRemoteLobby(): without one, polls drop their answers and pushes send
// nothing. A second call while tracking has no effect.
void LobbyServiceFacade::BeginTracking() {
  constexpr float period = 3;
  if (std::exchange(_isTracking, true)) return;
  _rateLimitLobbyQuery.PutOnCooldown();
  _updateRunner.Subscribe(Handler<float>::Of<&LobbyServiceFacade::UpdateLobby>(*this), period);
  _heartbeat->BeginTracking();
}

// Handles three separate cases: a request still waiting for its answer, the periodic jobs, and a
// lobby already obtained. The last is left even if tracking never began. The jobs stop first, so
// the heartbeat no longer listens when the local lobby is reset.
Task<> LobbyServiceFacade::EndTracking() {
  const bool isObtaining = _obtaining && !_obtaining->IsDone();
  if (isObtaining) {
    _service.GiveBack(*_obtaining);  // leaves the lobby as soon as the answer arrives
    _obtaining.reset();
  }
  if (_isTracking) {
    _isTracking = false;
    _updateRunner.Unsubscribe(Handler<float>::Of<&LobbyServiceFacade::UpdateLobby>(*this));
    _heartbeatTime = 0;
    _heartbeat->EndTracking();
  }
  co_await LeaveCurrentLobby();
}

// Asks the service before ResetState(), because DeleteLobbyAsync() checks that the local user is the host.
Task<> LobbyServiceFacade::LeaveCurrentLobby() {
  if (!_currentOnlineLobby) co_return;
  // Forgotten before anything is awaited, so a second call returns above and late answers about
  // this lobby are ignored.
  _currentOnlineLobby.reset();
  // A copy, because Reset() below clears the ID in the local lobby.
  const std::string lobbyId = _localLobby->LobbyID();
  Task<> leaving = _localUser->IsHost() ? DeleteLobbyAsync(lobbyId) : LeaveLobbyAsync(lobbyId);
  _localUser->ResetState();
  _localLobby->Reset(_localUser);
  _guest.clear();
  co_await leaving;
}

Task<> LobbyServiceFacade::UpdateLobby(float) {
  if (!_rateLimitQuery.CanCall()) co_return;
  const std::string lobbyId = _localLobby->LobbyID();
  const Found latest = co_await ReconnectToLobbyAsync(lobbyId);
  // During the request the player may have left or entered another lobby; applying the old answer
  // would then bring the former lobby back.
  const bool isStillThere = _currentOnlineLobby && _localLobby->LobbyID() == lobbyId;
  if (!latest || !isStillThere) co_return;
  SetRemoteLobby(*latest);
  if (_localUser->IsHost()) co_return SendAwayLostGuest();

  const LocalLobby::Users& users = _localLobby->LobbyUsers();
  // If A was the host and the answer lists only the known guest B, A has just been removed from
  // the users, nobody is marked as host, and B leaves.
  const bool hasHost = std::any_of(users.begin(), users.end(), [](const auto& user) { return user.second->IsHost(); });
  if (!hasHost) co_await EndTracking();  // a guest doesn't stay without the host
}

// Removes a guest who stays in the lobby for too long, and so keeps others out. The lobby normally ends once an
// opponent has joined the match, so this guest must have failed to join.
void LobbyServiceFacade::SendAwayLostGuest() {
  constexpr double patienceInS = 15;
  const LocalLobby::Users& users = _localLobby->LobbyUsers();
  const auto found = std::ranges::find_if(users, [this](const auto& user) { return user.first != _localUser->ID(); });
  const std::string guest = found == users.end() ? "" : found->first;
  // A different guest, or none, restarts the clock. With polls at 100, 103 and so on, a guest
  // first seen at 100 is still tolerated at 115, since exactly 15 isn't enough, and is sent away
  // at 118.
  if (guest != _guest) {
    _guest = guest;
    _guestSince = Now();
  }
  const bool isLost = !guest.empty() && Now() - _guestSince > patienceInS;
  if (isLost) RemovePlayerFromLobbyAsync(guest, _localLobby->LobbyID());  // again at each poll until the guest is gone
}

Task<> LobbyServiceFacade::LockLobby() {
  if (!_currentOnlineLobby) co_return;
  try {
    LobbyChange change;
    change.IsPrivate = true;  // hides the lobby from queries
    change.Data = _currentOnlineLobby->Data;
    const Lobby locked = co_await _service.UpdateLobby(_currentOnlineLobby->Id, change);
    Update(locked);
  } catch (const std::exception& failure) {
    log::Exception(failure, "The lobby could not be locked");
  }
}

Task<> LobbyServiceFacade::LeaveLobbyAsync(std::string lobbyId) {
  try {
    co_await _service.RemovePlayer(lobbyId, _service.PlayerId());
  } catch (const std::exception&) {
    // The lobby has already ended, or will expire.
  }
}

Task<> LobbyServiceFacade::DeleteLobbyAsync(std::string lobbyId) {
  if (!_localUser->IsHost()) co_return log::Message("Only the host can delete a lobby.");
  try {
    co_await _service.DeleteLobby(lobbyId);
  } catch (const std::exception& failure) {
    log::Message(failure.what());
  }
}

// Takes the IDs by value, because SendAwayLostGuest() doesn't wait for this task and its own
// strings are gone before the answer arrives.
Task<> LobbyServiceFacade::RemovePlayerFromLobbyAsync(std::string playerId, std::string lobbyId) {
  if (!_localUser->IsHost()) co_return log::Message("Only the host can remove other players from the lobby.");
  try {
    co_await _service.RemovePlayer(lobbyId, playerId);
  } catch (const std::exception&) {
    // If the player is still there, the next poll tries again.
  }
}

Task<> LobbyServiceFacade::UpdatePlayerDataAsync(DataMap data) {
  if (!_rateLimitQuery.CanCall() || !_currentOnlineLobby) co_return;
  try {
    const Lobby updated = co_await _service.UpdatePlayer(_currentOnlineLobby->Id, {_service.PlayerId(), data});
    Update(updated);
  } catch (const std::exception&) {
    // The next push sends the data again.
  }
}

Task<> LobbyServiceFacade::UpdatePlayerRelayInfoAsync(std::string allocationId, std::string connectionInfo) {
  if (!_rateLimitQuery.CanCall() || !_currentOnlineLobby) co_return;
  try {
    co_await _service.UpdatePlayer(_currentOnlineLobby->Id, {_service.PlayerId(), {}, allocationId, connectionInfo});
  } catch (const std::exception&) {
    // The devices can connect without this information.
  }
}

// Also returns false if no request was made, because there is no current lobby or the limit
// forbids it.
Task<bool> LobbyServiceFacade::UpdateLobbyDataAsync(DataMap data) {
  if (!_rateLimitQuery.CanCall() || !_currentOnlineLobby) co_return false;
  // Merges by key: new entries replace old ones of the same name, and the other entries stay and
  // are sent along.
  for (const auto& [key, entry] : data) _currentOnlineLobby->Data[key] = entry;
  try {
    LobbyChange change;
    change.IsLocked = false;
    change.Data = _currentOnlineLobby->Data;
    const Lobby updated = co_await _service.UpdateLobby(_currentOnlineLobby->Id, change);
    Update(updated);
  } catch (const std::exception&) {
    co_return false;  // the local record keeps the changes, so the next call sends them again
  }
  co_return true;
}

void LobbyServiceFacade::DoLobbyHeartbeat(float seconds) {
  constexpr float heartbeatPeriod = 8;
  _heartbeatTime += seconds;
  if (_heartbeatTime <= heartbeatPeriod || !_currentOnlineLobby) return;
  // Subtracts the period instead of starting from zero, so the surplus counts towards the next
  // ping. With ticks of 1.5, the sixth reaches 9 and pings, 1 is left over, and the next ping
  // comes five ticks later at 8.5.
  _heartbeatTime -= heartbeatPeriod;
  log::Message("heartbeat poing");
  _service.PingLobby(_currentOnlineLobby->Id);
}

void LobbyServiceFacade::PublishError(const ServiceError& error) {
  // The exception pointer holds a copy of the error, so subscribers can keep it after the original
  // is gone.
  _errors->Publish({"Lobby Error", error.what(), Service::Lobby, std::make_exception_ptr(error)});
}

}  // namespace warfleet::network
