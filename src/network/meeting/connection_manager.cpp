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
  return std::make_unique<ConnectionMethodLobby>(services.lobbies, *services.localLobby,
                                                 ConnectionManager::LatencyLimit(), services.connection,
                                                 services.service, services.profileManager, std::move(playerName));
}

static std::unique_ptr<ConnectionMethodBase> ByAddress(std::string playerName, std::string address, uint16_t port) {
  MatchServices& services = Services();
  return std::make_unique<ConnectionMethodIP>(std::move(address), port, services.connection, services.service,
                                              services.profileManager, std::move(playerName));
}

void ConnectionManager::StartHostLobby(std::string playerName) {
  if (_state == State::Offline) StartHost(ByLobby(std::move(playerName)));
}
void ConnectionManager::StartClientLobby(std::string playerName) {
  if (_state == State::Offline) StartClient(ByLobby(std::move(playerName)));
}
void ConnectionManager::StartHostIp(std::string playerName, std::string address, uint16_t port) {
  if (_state == State::Offline) StartHost(ByAddress(std::move(playerName), std::move(address), port));
}
void ConnectionManager::StartClientIp(std::string playerName, std::string address, uint16_t port) {
  if (_state == State::Offline) StartClient(ByAddress(std::move(playerName), std::move(address), port));
}

void ConnectionManager::StartMatch(std::string playerName) {
  MatchServices& services = Services();
  if (_state == State::Offline) {
    StartClient(std::make_unique<ConnectionMethodMatchmaker>(services.connection, services.service,
                                                             services.profileManager, std::move(playerName), _avoided));
  }
}

bool ConnectionManager::IsRelayed() const { return Services().connection.route.relay.has_value(); }

std::string ConnectionManager::RelayedMatchId() const {
  return IsRelayed() ? Services().connection.route.relay->AllocationId : "";
}

bool ConnectionManager::IsAnswered() const { return _client && _client->IsAnswered(); }
bool ConnectionManager::IsInLine() const { return _client && _client->IsInLine(); }

void ConnectionManager::Enter(State state) {
  if (_state == State::ClientReconnecting && ApplicationController::Instance())
    Services().reconnects->Publish({nbReconnectAttempts, nbReconnectAttempts});  // says that the attempts have ended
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
  GoOffline();
  _failed.Raise(failure);
}

// ---------------------------------------------------------------- the host

Task<> ConnectionManager::StartHost(std::unique_ptr<ConnectionMethodBase> method) {
  _method = std::move(method);
  Enter(State::StartingHost);
  try {
    co_await _method->SetupHostConnectionAsync();
    if (_state != State::StartingHost) co_return;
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
    return LoseOpponent(hasLeft, _link->Reason());
  }
  if (_state != State::Hosting || !_host) return;

  const Link::State hostState = _host->GetState();
  const bool canBeJoined = hostState == Link::State::Open;
  if (!canBeJoined && !HasOpponent()) {  // with an opponent, nobody else has to join
    // The search gives up after a few failures with Undefined, but not after those with ServiceUnavailable.
    const bool wasNeverAccepted = hostState == Link::State::Closed;  // by any relay
    const ConnectStatus status = wasNeverAccepted ? ConnectStatus::Undefined : ServiceUnavailable;
    return Fail(std::make_exception_ptr(Disconnected({status}, _host->Reason())));
  }

  while (std::optional<Caller> caller = _callers.Next(*_host, GetScene().GetClock().UnscaledTime()))
    Approve(*std::move(caller));
}

void ConnectionManager::Approve(Caller caller) {
  const std::string relayedId = caller.link->Player();
  if (!relayedId.empty()) caller.payload.playerId = relayedId;
  // A guest who is told that this host is full looks for another one.
  const auto sendOn = [&caller] { caller.link->Close(NameOf(ConnectStatus::ServerFull)); };
  if (HasOpponent() || Avoids(caller.payload.playerId)) return sendOn();

  std::optional<ConnectionPayload> host = ConnectionPayload::Decode(Services().connection.connectionData);
  const bool isOwnDataValid = host && Accept(*host);
  if (!isOwnDataValid) return sendOn();

  const data::Map map = data::ArenaAt(Game().GameMap);
  const data::Map guestMap = data::ArenaAt(caller.payload.playerGameMap);
  const bool isWithinGuestsStake = CostsNoMore(Game(), map, guestMap);
  if (!isWithinGuestsStake) {
    caller.link->Close(DisconnectReason{ConnectStatus::ArenaTooDear, map}.Name());
    return _cheaperArenaRejected.Raise(guestMap);
  }

  caller.payload.playerNetworkId = 1;  // the host's is 0
  Meet({*std::move(host), std::move(caller.payload), map}, std::move(caller.link));
  _link->Send(_record->Encode(battle::Faction::Reds));
  _opponentFound.Raise();
}

// ---------------------------------------------------------------- the guest

Task<> ConnectionManager::StartClient(std::unique_ptr<ConnectionMethodBase> method) {
  _method = std::move(method);
  Enter(State::ClientConnecting);
  try {
    co_await AskToJoin(*_method);
  } catch (...) {
    if (_state == State::ClientConnecting) Fail(std::current_exception());
    co_return;
  }
  if (_state != State::ClientConnecting) co_return;
  Enter(State::ClientConnected);
  _opponentFound.Raise();
}

Task<> ConnectionManager::AskToJoin(ConnectionMethodBase& method) {
  const State stateBefore = _state;
  co_await method.SetupClientConnectionAsync();
  if (_state != stateBefore) co_return;  // the search was called off meanwhile
  _client = std::make_unique<MatchplayNetworkClient>();
  std::unique_ptr<Link> link = JoinMatch(Services().service, Services().connection.route);
  // If the search is called off meanwhile, _client is destroyed, and this task ends with it.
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

// Puts this player's own data and the host's ID back into the host's record, and checks the rest, so that a dishonest
// host can neither change the player's fleet nor raise the stake. Throws Disconnected.
void ConnectionManager::CorrectAndCheck(MatchRecord& record) const {
  ConnectionPayload own = ConnectionPayload::Decode(Services().connection.connectionData).value();  // always valid
  const data::Map chosenMap = data::ArenaAt(own.playerGameMap);
  if (!record.Restore(std::move(own)))
    throw Disconnected({ConnectStatus::IncompatibleBuildType}, "the host changed this player's fleet");

  const std::optional<Lobby>& lobby = Services().lobbies.CurrentOnlineLobby();
  if (lobby) record.host.playerId = lobby->HostId;
  const bool hasOtherArena = lobby && lobby->ValueOf("GameMap") != NameOf(record.map);
  const bool isFalselyOnServer = lobby && record.IsOnServer();  // matches from lobbies run on the host's device
  const bool isWithinStake = CostsNoMore(Game(), record.map, chosenMap) && IsAffordable(Game(), record.map);
  // Only a dishonest host causes the first two, so they have no message of their own.
  if (hasOtherArena || isFalselyOnServer || !isWithinStake)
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
      _opponentFound.Raise();
      co_return;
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
// accident, and nobody else may be searching.
void ConnectionManager::Avoid(const std::string& playerId) {
  constexpr float durationInS = 30;
  _avoided.push_back(playerId);
  GetScene().DeferReal(*this, durationInS, [this] {
    _avoided.erase(_avoided.begin());
    if (IsHost() && !HasOpponent()) GoOffline();  // makes the search open a new lobby: nobody joins the same one twice
  });
}

// On a match server, the opponent is only to blame if the server says so: when the server itself ends, both players
// lose each other. It says so by sending the name of a status as the reason.
void ConnectionManager::LoseOpponent(bool isBlamed, const std::string& reason) {
  log::Message("Lost the opponent before the battle: " + reason);
  const bool isBlamedByServer = reason == NameOf(ConnectStatus::UserRequestedDisconnect);
  const bool hasLeft = isBlamed && (!_record->IsOnServer() || isBlamedByServer);
  if (IsHost() && !IsRelayed()) {  // without the service, the host goes on waiting for the invited guest
    _link.reset();
    _record.reset();
  } else {
    if (hasLeft) Avoid(_record->Of(battle::Opposite(_record->mine)).playerId);
    GoOffline();
  }
  _opponentLost.Raise(hasLeft);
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
  if (ApplicationController::Instance()) Services().lobbies.EndTracking();  // otherwise, it has already done so
  if (_state != State::Offline) Enter(State::Offline);
}

void EndNetworkedPlay() {
  if (ConnectionManager* const connection = ConnectionManager::Instance()) connection->GoOffline();
  DestroyNetworkObjects();
}

}  // namespace warfleet::network
