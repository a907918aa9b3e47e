#include "network/meeting/connection_manager.h"

#include <fmt/format.h>

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "network/match/stakes.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/matchplay.h"

namespace warfleet::network {

static const RegisterComponents<ConnectionManager> registered;
static ConnectionManager* s_instance = nullptr;

static const data::GameModel& Game() {
  return data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
}

ConnectionManager* ConnectionManager::Instance() { return s_instance; }

int ConnectionManager::LatencyLimit() {
  constexpr int defaultLimitInMs = 300;
  const int configuredLimitInMs = Game().MaxLatency;
  return configuredLimitInMs == 0 ? defaultLimitInMs : configuredLimitInMs;
}

void ConnectionManager::AddFields(Fields& fields) {
  fields.Add("nbReconnectAttempts", nbReconnectAttempts).Within(1, 10);
}

void ConnectionManager::OnCreated() {
  s_instance = this;
  Scenes::Current().Keep(GameObject());
}

void ConnectionManager::OnRemoved() {
  if (_link) _link->Close("the match was called off");
  _method.reset();
  if (s_instance == this) s_instance = nullptr;
}

void ConnectionManager::DestroyNetworkObject() { GameObject().Remove(); }

// ---------------------------------------------------------------- starting

static MatchServices& Services() { return ApplicationController::Instance()->Services(); }

static std::unique_ptr<ConnectionMethodBase> ByLobby(std::string playerName) {
  MatchServices& services = Services();
  return std::make_unique<ConnectionMethodLobby>(services.lobbies, *services.localLobby, services.connection,
                                                 services.service, services.profileManager, std::move(playerName));
}

static std::unique_ptr<ConnectionMethodBase> ByAddress(std::string playerName, std::string address, uint16_t port) {
  MatchServices& services = Services();
  return std::make_unique<ConnectionMethodIP>(std::move(address), port, services.connection, services.service,
                                              services.profileManager, std::move(playerName));
}

void ConnectionManager::StartHostLobby(std::string playerName) { StartHost(ByLobby(std::move(playerName))); }
void ConnectionManager::StartClientLobby(std::string playerName) { StartClient(ByLobby(std::move(playerName))); }
void ConnectionManager::StartHostIp(std::string playerName, std::string address, uint16_t port) {
  StartHost(ByAddress(std::move(playerName), std::move(address), port));
}
void ConnectionManager::StartClientIp(std::string playerName, std::string address, uint16_t port) {
  StartClient(ByAddress(std::move(playerName), std::move(address), port));
}

void ConnectionManager::StartMatch(std::string playerName) {
  MatchServices& services = Services();
  StartClient(std::make_unique<ConnectionMethodMatchmaker>(services.connection, services.service,
                                                           services.profileManager, std::move(playerName), _avoided));
}

bool ConnectionManager::IsRelayed() const { return Services().connection.route.relay.has_value(); }

std::string ConnectionManager::RelayedMatchId() const {
  return IsRelayed() ? Services().connection.route.relay->AllocationId : "";
}

bool ConnectionManager::IsAnswered() const { return _client && _client->IsAnswered(); }
bool ConnectionManager::IsInLine() const { return _client && _client->IsInLine(); }

void ConnectionManager::Enter(State state) {
  if (_state == State::ClientReconnecting && ApplicationController::Instance())
    Services().reconnects->Publish({nbReconnectAttempts, nbReconnectAttempts});  // reports the end of the attempts
  _state = state;
  _stateChanged.Raise(state);
}

static std::string MessageOf(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const std::exception& exception) {
    return exception.what();
  } catch (...) {
    return "unknown";
  }
}

void ConnectionManager::Fail(const std::exception_ptr& failure) {
  // Only a warning, because this can happen in normal play: a host may leave at the very moment when a guest joins.
  log::Warning("Error ---> connecting client, see following exception");
  log::Warning(MessageOf(failure));
  _failure = failure;
  GoOffline();
  _failed.Raise(failure);
}

// ---------------------------------------------------------------- the host

Task<> ConnectionManager::StartHost(std::unique_ptr<ConnectionMethodBase> method) {
  if (_state != State::Offline) co_return;
  _method = std::move(method);
  _failure = nullptr;
  Enter(State::StartingHost);
  try {
    co_await _method->SetupHostConnectionAsync();
    log::Message("Created relay allocation with join code " + BeginningOf(Services().localLobby->RelayJoinCode()));
    _host = HostMatch(Services().service, Services().connection.route);
    if (Services().lobbies.CurrentOnlineLobby()) Services().lobbies.BeginTracking();
    Enter(State::Hosting);
  } catch (...) {
    if (_state == State::StartingHost) Fail(std::current_exception());
  }
}

void ConnectionManager::ShowFrame(float) {
  if (_link && _link->GetState() != Link::State::Open) {
    const bool hasLeft = _link->GetState() == Link::State::Left;
    LoseOpponent(hasLeft, _link->Reason());
  } else if (_state == State::Hosting) {
    ReceiveGuests();
  }
}

// Returns ServiceUnavailable if the host has lost its relay, so that the search tries again. If no relay ever accepted
// the host, returns Undefined, after which the search soon gives up.
static Disconnected FailureOf(const Host& host) {
  const bool wasEverAccepted = host.GetState() != Link::State::Closed;
  return Disconnected({wasEverAccepted ? ServiceUnavailable : ConnectStatus::Undefined}, host.Reason());
}

void ConnectionManager::ReceiveGuests() {
  const bool canBeJoined = _host->GetState() == Link::State::Open;
  if (!canBeJoined && !HasOpponent()) return Fail(std::make_exception_ptr(FailureOf(*_host)));

  const double now = GetScene().GetClock().UnscaledTime();
  while (std::optional<Caller> caller = _callers.Next(*_host, now)) Approve(*std::move(caller));
}

// Begins a match with the guest if possible. A guest who is told that this host is full looks for another one.
void ConnectionManager::Approve(Caller caller) {
  const std::string relayedId = caller.link->Player();
  if (!relayedId.empty()) caller.payload.playerId = relayedId;

  std::optional<ConnectionPayload> own = ConnectionPayload::Decode(Services().connection.connectionData);
  const bool isOwnDataValid = own && Accept(*own);
  const bool canMeet = isOwnDataValid && !HasOpponent() && !Avoids(caller.payload.playerId);
  if (!canMeet) return caller.link->Close(NameOf(ConnectStatus::ServerFull));

  const data::Map map = data::ArenaAt(Game().GameMap);
  const data::Map guestMap = data::ArenaAt(caller.payload.playerGameMap);
  const bool isWithinGuestsStake = CostsNoMore(Game(), map, guestMap);
  if (isWithinGuestsStake) return BeginMatch(*std::move(own), std::move(caller), map);
  caller.link->Close(DisconnectReason{ConnectStatus::ArenaTooDear, map}.Name());
  _cheaperArenaRejected.Raise(guestMap);
}

void ConnectionManager::BeginMatch(ConnectionPayload own, Caller guest, data::Map map) {
  guest.payload.playerNetworkId = 1;  // the host's is 0
  Meet({std::move(own), std::move(guest.payload), map}, std::move(guest.link));
  _link->Send(_record->Encode(battle::Faction::Reds));
  _opponentFound.Raise();
}

// ---------------------------------------------------------------- the guest

Task<> ConnectionManager::StartClient(std::unique_ptr<ConnectionMethodBase> method) {
  if (_state != State::Offline) co_return;
  _method = std::move(method);
  _failure = nullptr;
  Enter(State::ClientConnecting);
  try {
    co_await AskToJoin(*_method);
  } catch (...) {
    co_return Fail(std::current_exception());
  }
  Enter(State::ClientConnected);
  _opponentFound.Raise();
}

// If the search is called off, `method` and _client are destroyed. This ends their tasks, and with them this one.
Task<> ConnectionManager::AskToJoin(ConnectionMethodBase& method) {
  co_await method.SetupClientConnectionAsync();
  _client = std::make_unique<MatchplayNetworkClient>();
  std::unique_ptr<Link> link = JoinMatch(Services().service, Services().connection.route);
  MatchRecord record = co_await _client->Connect(std::move(link), Services().connection.connectionData);
  CorrectAndCheck(record);
  Meet(std::move(record), _client->TakeLink());
}

// Stores the match's record and link. The ratings decide what the match is worth, so a relayed match takes them from
// the service. Otherwise, the devices trust each other.
void ConnectionManager::Meet(MatchRecord record, std::unique_ptr<Link> link) {
  _record = std::move(record);
  _link = std::move(link);
  const std::optional<Link::Ratings> ratings = IsRelayed() ? _link->GetRatings() : std::nullopt;
  if (ratings) _record->Rate(ratings->own, ratings->opponents);
}

// Returns whether the match has the lobby's arena and runs on the host's device, like all matches from lobbies.
static bool IsFromLobby(const MatchRecord& record, const Lobby& lobby) {
  return lobby.ValueOf("GameMap") == NameOf(record.map) && !record.IsOnServer();
}

// Puts this player's own data and the host's ID back into the host's record, and checks the rest, so that a dishonest
// host can neither change the player's fleet nor raise the stake. Throws Disconnected.
void ConnectionManager::CorrectAndCheck(MatchRecord& record) const {
  // This device has encoded the data itself, so decoding can't fail.
  ConnectionPayload own = ConnectionPayload::Decode(Services().connection.connectionData).value();
  const data::Map chosenMap = data::ArenaAt(own.playerGameMap);
  const bool wasFleetUnchanged = record.Restore(std::move(own));
  if (!wasFleetUnchanged)
    throw Disconnected({ConnectStatus::IncompatibleBuildType}, "the host changed this player's fleet");

  const std::optional<Lobby>& lobby = Services().lobbies.CurrentOnlineLobby();
  if (lobby) record.host.playerId = lobby->HostId;

  const bool isAsAnnounced = !lobby || IsFromLobby(record, *lobby);
  const bool isWithinStake = CostsNoMore(Game(), record.map, chosenMap) && IsAffordable(Game(), record.map);
  if (!isAsAnnounced || !isWithinStake)
    throw Disconnected({ConnectStatus::ArenaTooDear, record.map},
                       "the host's arena differs from the one in the lobby, or costs too much");
}

void ConnectionManager::Reconnect() {
  if (_state == State::ClientConnected) AskAgain();
}

// Returns whether another attempt to reconnect can succeed after this failure.
static bool IsWorthAskingAgain(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const Disconnected& disconnected) {
    switch (disconnected.reason.Reason) {
      case ConnectStatus::ServerFull:
      case ConnectStatus::UserRequestedDisconnect:
      case ConnectStatus::IncompatibleBuildType:
      case ConnectStatus::HostEndedSession:
      case ConnectStatus::ArenaTooDear: return false;
      default: return true;
    }
  } catch (...) {
    return false;
  }
}

Task<> ConnectionManager::AskAgain() {
  constexpr float secondsBetweenAttempts = 5;
  Enter(State::ClientReconnecting);
  _link.reset();
  const std::string lobbyId = Services().lobbies.CurrentOnlineLobby() ? Services().localLobby->LobbyID() : "";

  std::exception_ptr failure;
  for (int attempt = 0; attempt < nbReconnectAttempts; ++attempt) {
    if (attempt > 0) co_await GetScene().RealSeconds(*this, secondsBetweenAttempts);
    if (_state != State::ClientReconnecting) co_return;
    log::Message(fmt::format("Lost connection to host, trying to reconnect... Reconnecting attempt {}/{}...",
                             attempt + 1, nbReconnectAttempts));
    Services().reconnects->Publish({attempt, nbReconnectAttempts});

    failure = co_await JoinAgain(lobbyId);
    if (_state != State::ClientReconnecting) co_return;
    if (!failure) {
      Enter(State::ClientConnected);
      co_return _opponentFound.Raise();
    }
    if (!IsWorthAskingAgain(failure)) break;
  }
  Fail(failure);
}

// Returns the failure, or null. It isn't thrown, because AskAgain() tries again and only reports the last one. An empty
// ID means that the match has no lobby.
Task<std::exception_ptr> ConnectionManager::JoinAgain(std::string lobbyId) {
  try {
    if (!lobbyId.empty()) {
      const std::optional<Lobby> lobby = co_await Services().lobbies.ReconnectToLobbyAsync(lobbyId);
      if (!lobby) throw Disconnected({ConnectStatus::GenericDisconnect}, "Failed reconnecting to lobby.");
      if (_state != State::ClientReconnecting) co_return nullptr;  // called off in the meantime
    }
    co_await AskToJoin(*_method);
  } catch (...) {
    co_return std::current_exception();
  }
  co_return nullptr;
}

// ---------------------------------------------------------------- lobby and end

bool ConnectionManager::Avoids(const std::string& playerId) const {
  return std::find(_avoided.begin(), _avoided.end(), playerId) != _avoided.end();
}

// Avoids a player for a while, so that others get a turn. The time is short because the player may have left by
// accident, and nobody else may be searching. A new lobby then opens, because players never join the same one twice.
void ConnectionManager::Avoid(const std::string& playerId) {
  constexpr float durationInS = 30;
  _avoided.push_back(playerId);
  GetScene().DeferReal(*this, durationInS, [this] {
    _avoided.erase(_avoided.begin());
    if (IsHost() && !HasOpponent()) GoOffline();  // makes the search open a new lobby
  });
}

// Returns whether the match server has ended. If a player leaves, it gives UserRequestedDisconnect as the reason.
static bool HasServerEnded(const MatchRecord& record, const std::string& reason) {
  return record.IsOnServer() && reason != NameOf(ConnectStatus::UserRequestedDisconnect);
}

void ConnectionManager::LoseOpponent(bool isBlamed, const std::string& reason) {
  log::Message("Lost the opponent before the battle: " + reason);
  const bool isOpponentsFault = isBlamed && !HasServerEnded(*_record, reason);
  if (IsHost() && !IsRelayed()) {  // without the service, the host goes on waiting for the invited guest
    _link.reset();
    _record.reset();
  } else {
    if (isOpponentsFault) Avoid(_record->Of(battle::Opposite(_record->mine)).playerId);
    GoOffline();
  }
  _opponentLost.Raise(isOpponentsFault);
}

void ConnectionManager::LockLobby() {
  if (_state == State::Hosting) Services().lobbies.LockLobby();
}

void ConnectionManager::LeaveLobby() {
  if (_state == State::Hosting || _state == State::ClientConnected) Services().lobbies.EndTracking();
}

void ConnectionManager::GoOffline() {
  _method.reset();
  _client.reset();
  if (_link) _link->Close("the match was called off");
  _link.reset();
  _callers.SendAway();
  _host.reset();
  _record.reset();
  if (ApplicationController::Instance()) Services().lobbies.EndTracking();
  if (_state != State::Offline) Enter(State::Offline);
}

void EndNetworkedPlay() {
  if (ConnectionManager* const connection = ConnectionManager::Instance()) connection->GoOffline();
  DestroyNetworkObjects();
}

}  // namespace warfleet::network
