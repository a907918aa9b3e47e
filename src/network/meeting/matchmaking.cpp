#include "network/meeting/matchmaking.h"

#include <charconv>

#include "core/services.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/device.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "network/match/match_record.h"
#include "network/match/stakes.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/connection_manager.h"
#include "network/meeting/matchmaking_screen.h"

namespace warfleet::network {

static const RegisterComponents<PvPBootManager> registered;

constexpr int JoinTryLimit = 3;
constexpr const char* MatchesOnServersKey = "PVP_MATCHMAKER";
constexpr const char* LastJoinCodeKey = "JOINCODE";  // of the last lobby joined, which isn't joined again

static MatchServices& Services() { return ApplicationController::Instance()->Services(); }
static data::DataProvider& Data() { return data::ApplicationModelProvider::ApplicationModel().GetDataProvider(); }
static MatchmakingScreenController& Screen() { return *MatchmakingScreenController::Instance(); }

std::optional<DirectMatch> DirectMatch::FromCommandLine() {
  if (const std::optional<std::string> address = Device::Argument("-Host")) return DirectMatch{true, *address};
  if (const std::optional<std::string> address = Device::Argument("-Join")) return DirectMatch{false, *address};
  return std::nullopt;
}

void PvPBootManager::AddFields(Fields& fields) {
  fields.Add("firstWords", firstWords);
  fields.Add("secondWords", secondWords);
}

bool PvPBootManager::CheckMinCPUReq() {
  const Device& device = Device::Current();
  const data::GameModel& game = Data().GetGameModel();
  const bool isKnown = device.processors >= 1 && device.processorFrequencyInMHz >= 1;
  const int cores = game.MinCPUCores, frequency = game.MinCPUFreq;
  return !isKnown || (device.processors > cores && device.processorFrequencyInMHz > frequency);
}

Task<> PvPBootManager::Start() {
  co_await GetScene().NextFrame(*this);
  if (!ConnectionManager::Instance())
    co_return log::Error("There is no ConnectionManager. Start matches in PvPInitializeScene.");
  Scenes::Current().Keep(GameObject());  // so that the search can go on if the opponent leaves before the battle

  const std::optional<DirectMatch> direct = DirectMatch::FromCommandLine();
  if (direct) {
    co_await StartDirectMatch(*direct);
  } else {
    co_await Search();
  }
}

Task<> PvPBootManager::StartDirectMatch(DirectMatch match) {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const Route standard{.address = match.isHost ? "0.0.0.0" : ConnectionManager::DefaultIP,
                       .port = ConnectionManager::DefaultPort};
  const Route route = standard.WithPlace(match.address);  // the player may have left out the address or the port
  if (match.isHost) {
    Listen(connection.Failed(), [](const std::exception_ptr& reason) { Screen().ConnectionFailed(reason); });
    connection.StartHostIp(Data().GetGameModel().PlayerName, route.address, route.port);
  } else {
    co_await JoinHost(route);
  }
}

// Searches in lobbies or on match servers, as the online service currently demands. Any failure leads back to the
// menus, with a message.
Task<> PvPBootManager::Search() {
  try {
    _areMatchesOnServers = warfleet::Services::Current().remoteConfiguration->GetBool(MatchesOnServersKey, false);
    bool isRelayNear = true;
    while (isRelayNear) {
      if (_areMatchesOnServers) co_await WaitForServer();  // until matches move to lobbies
      isRelayNear = co_await JoinWithLobbyRequest();       // until matches move to servers
    }
    HandleClientLatency();
  } catch (...) {
    Screen().ConnectionFailed(std::current_exception());
  }
}

static ConnectStatus StatusOf(const std::exception_ptr& failure) {
  if (!failure) return ConnectStatus::Success;
  try {
    std::rethrow_exception(failure);
  } catch (const Disconnected& disconnected) {
    return disconnected.reason.Reason;
  } catch (const ServiceError&) {
    return ServiceUnavailable;  // the service may also just be busy
  } catch (const std::exception&) {
    return ConnectStatus::Undefined;
  }
}

// Returns whether the host hasn't answered at all, perhaps because it isn't running yet.
static bool IsNoAnswer(const std::exception_ptr& failure) {
  const ConnectStatus status = StatusOf(failure);
  return status == ConnectStatus::Timeout || status == ConnectStatus::GenericDisconnect;
}

// Returns whether it makes sense to try again. A host that is full or has ended its session may have room later, a
// service may be unreachable only for a moment, and an opponent who has left after a success may come back.
static bool IsWorthRetrying(const std::exception_ptr& failure) {
  switch (StatusOf(failure)) {
    case ConnectStatus::Success:
    case ConnectStatus::ServerFull:
    case ConnectStatus::HostEndedSession:
    case ServiceUnavailable: return true;
    default: return IsNoAnswer(failure);
  }
}

// If the opponent stays, the battle begins and removes this object, which ends the search.
Task<> PvPBootManager::WaitUntilOpponentLeaves() {
  while (ConnectionManager::Instance()->HasOpponent()) co_await GetScene().NextFrame(*this);
}

static MMStatus StatusWhileJoining(const ConnectionManager& connection, bool wasHostFull) {
  if (wasHostFull || connection.IsInLine()) return MMStatus::WatersTaken;
  return connection.IsAnswered() ? MMStatus::LookingVictim : MMStatus::WaitingForHost;
}

// Asks the host again and again until it answers or the player gives up. The host's player may start later, or still be
// looking at the result of the last match.
Task<> PvPBootManager::JoinHost(Route route) {
  const ConnectionManager& connection = *ConnectionManager::Instance();
  const double begunAt = GetScene().GetClock().UnscaledTime();
  while (true) {
    co_await AskHost(route, begunAt);  // if the opponent stays, the battle begins, and this search ends here
    if (!IsWorthRetrying(connection.Failure())) co_return Screen().ConnectionFailed(connection.Failure());
    co_await GetScene().RealSeconds(*this, 1);
  }
}

// Makes one attempt. Returns when it has failed, or when the opponent has left.
Task<> PvPBootManager::AskHost(Route route, double searchBegunAt) {
  constexpr double statusDelayInS = 2;
  ConnectionManager& connection = *ConnectionManager::Instance();
  const bool wasHostFull = StatusOf(connection.Failure()) == ConnectStatus::ServerFull;  // at the last attempt
  connection.StartClientIp(Data().GetGameModel().PlayerName, route.address, route.port);
  while (connection.GetState() == ConnectionManager::State::ClientConnecting) {
    const double elapsedInS = GetScene().GetClock().UnscaledTime() - searchBegunAt;
    if (elapsedInS > statusDelayInS) Screen().SetMMStatus(StatusWhileJoining(connection, wasHostFull), route.address);
    co_await GetScene().NextFrame(*this);
  }
  co_await WaitUntilOpponentLeaves();
}

static std::optional<data::Map> MapNamed(std::string_view name) {
  int64_t number = 0;
  if (!EnumNumber(NamesOf(data::Map{}), name, number)) return std::nullopt;
  return static_cast<data::Map>(number);
}

data::Map PvPBootManager::WantedMap() const { return data::ArenaAt(Data().GetGameModel().GameMap); }

// ---------------------------------------------------------------- the search

// After this many hosts in a row that don't answer, the player opens a lobby instead, so that others can join. If it is
// match servers that don't answer, the search fails, because the player evidently can't reach them.
constexpr int MaxSilentHosts = 2;
bool PvPBootManager::AreHostsSilent() const { return _silentHosts >= MaxSilentHosts; }

// Lobbies with room for one more player: the newest first, then by the host's rating and by latency, both descending.
static LobbyQuery JoinableLobbies() {
  return {.Count = 16, .AvailableSlots = 1, .Orders = {{DataIndex::None}, {DataIndex::N1}, {DataIndex::N2}}};
}

static std::string NamesOf(const std::vector<Lobby>& lobbies) {
  std::string names;
  for (const Lobby& lobby : lobbies) names += lobby.Name + " (" + lobby.Id + ") ";
  return names;
}

Task<> PvPBootManager::UpdateMatchesOnServers() {
  constexpr double intervalInS = 20;
  const double now = GetScene().GetClock().UnscaledTime();
  if (now - _configurationFetchedAt < intervalInS) co_return;
  _configurationFetchedAt = now;
  try {
    const std::map<std::string, std::string> values = co_await Services().service.FetchConfiguration();
    const auto value = values.find(MatchesOnServersKey);
    _areMatchesOnServers = value != values.end() && value->second == "true";
  } catch (const std::exception&) {
    // Without an answer, the last known setting stays.
  }
}

Task<> PvPBootManager::WaitForServer() {
  while (_areMatchesOnServers) {
    co_await AskForServer();
    co_await WaitUntilOpponentLeaves();
    ThrowIfHopeless();
  }
  ConnectionManager::Instance()->GoOffline();
}

// Makes one attempt. Returns when it has succeeded or failed, or when matches have moved to lobbies.
Task<> PvPBootManager::AskForServer() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const bool wasServiceUnavailable = StatusOf(connection.Failure()) == ServiceUnavailable;  // at the last attempt
  connection.StartMatch(Data().GetGameModel().PlayerName);
  Screen().SetMMStatus(wasServiceUnavailable ? MMStatus::NoAnswer : MMStatus::LookingVictim);
  bool isWaiting = true;
  while (isWaiting) {
    co_await GetScene().RealSeconds(*this, 1);
    co_await UpdateMatchesOnServers();
    isWaiting = _areMatchesOnServers && connection.GetState() == ConnectionManager::State::ClientConnecting;
  }
}

// Throws the last failure if there is no hope that another server will answer.
void PvPBootManager::ThrowIfHopeless() {
  const std::exception_ptr failure = ConnectionManager::Instance()->Failure();
  _silentHosts = IsNoAnswer(failure) ? _silentHosts + 1 : 0;
  const bool isHopeless = !IsWorthRetrying(failure) || AreHostsSilent();
  if (isHopeless) std::rethrow_exception(failure);
}

// Looks for opponents in lobbies until matches move to servers. Returns false if the relay is too far away.
Task<bool> PvPBootManager::JoinWithLobbyRequest() {
  const bool mayHost = CheckMinCPUReq();
  log::Message(std::string("Meets Minimum CPU Requirments: ") + (mayHost ? "True" : "False"));
  const bool isAuthorized = co_await Services().authentication.EnsurePlayerIsAuthorized();
  if (!isAuthorized) throw std::runtime_error("The player is not signed in.");

  while (!_areMatchesOnServers) {
    co_await Introduce();
    const Outcome outcome = co_await SearchLobbies(mayHost);
    if (outcome == Outcome::TooFar) co_return false;
    if (outcome == Outcome::Nobody) {
      co_await PauseSearch();
    } else {
      co_await WaitUntilOpponentLeaves();
    }
  }
  co_return true;
}

Task<> PvPBootManager::PauseSearch() {
  co_await GetScene().RealSeconds(*this, 1);
  log::Message("Join with Lobby Loop");
  co_await UpdateMatchesOnServers();
}

// Signs in each time, because the service may have restarted and forgotten the player.
Task<> PvPBootManager::Introduce() {
  constexpr int tries = 1;  // one is enough, because the search soon signs in again
  MatchServices& services = Services();
  co_await services.signIn.DoAuth(tries);
  services.localUser->SetID(services.service.PlayerId());
  services.localUser->SetDisplayName(Data().GetGameModel().PlayerName);
  services.localLobby->AddUser(services.localUser);
}

Task<PvPBootManager::Outcome> PvPBootManager::SearchLobbies(bool mayHost) {
  log::Message("===> Started Finding Lobbies");
  _latencies.clear();  // measured again, because a bad connection may have recovered
  const std::optional<std::vector<Lobby>> found = co_await Services().lobbies.QueryLobbyListAsync(JoinableLobbies());
  Screen().SetMMStatus(found ? MMStatus::FindingLobby : MMStatus::NoAnswer);
  if (!found) co_return Outcome::Nobody;
  co_return co_await JoinOrOpenLobby(*found, mayHost);
}

constexpr bool OnlyWantedMap = true, AnyMap = false;  // for the parameter onlyWantedMap

Task<PvPBootManager::Outcome> PvPBootManager::JoinOrOpenLobby(std::vector<Lobby> found, bool mayHost) {
  if (!found.empty()) log::Message("Found Lobbies :\n" + NamesOf(found));
  Outcome outcome = co_await TryLobbies(found, OnlyWantedMap);
  if (outcome == Outcome::Nobody) outcome = co_await TryLobbies(found, AnyMap);
  if (outcome != Outcome::Nobody) co_return outcome;

  if (mayHost) {
    outcome = co_await OpenLobby();
  } else {
    log::Message("CPU requirments are not met, can't host");
  }
  co_return outcome;
}

static int MillisecondsOf(const std::string& text) {
  constexpr int maxLatencyInMs = 10'000;  // the text comes from another player's device
  int latency = 0;
  std::from_chars(text.data(), text.data() + text.size(), latency);
  return std::clamp(latency, 0, maxLatencyInMs);
}

int PvPBootManager::LatencyTo(const Lobby& lobby) const {
  const int hostLatency = MillisecondsOf(lobby.ValueOf("Latency").value());
  if (_latencies.empty()) return hostLatency;
  const auto region = _latencies.find(lobby.ValueOf("Region").value());
  const bool isNear = region != _latencies.end() && region->second <= ConnectionManager::LatencyLimit() / 2;
  return isNear ? region->second + hostLatency : std::numeric_limits<int>::max();
}

bool PvPBootManager::IsOpen(const Lobby& lobby) const {
  const auto has = [&lobby](const char* key) { return !lobby.ValueOf(key).value_or("").empty(); };
  const bool isReady = has("RelayJoinCode") && has("Region") && has("Latency") && has("GameMap");
  if (!isReady || lobby.HostId == Services().service.PlayerId()) return false;
  if (ConnectionManager::Instance()->Avoids(lobby.HostId)) return false;

  const bool wasJoinedLast = lobby.ValueOf("RelayJoinCode") == Preferences::Current().Text(LastJoinCodeKey, "");
  return !wasJoinedLast && !_triedLobbies.contains(lobby.Id);
}

static bool IsOfThisVersion(const Lobby& lobby) { return lobby.ValueOf("Version") == MatchVersion(); }

bool PvPBootManager::Fits(const Lobby& lobby, bool onlyWantedMap) const {
  if (!IsOpen(lobby) || !IsOfThisVersion(lobby)) return false;
  const std::optional<data::Map> map = MapNamed(lobby.ValueOf("GameMap").value());
  if (!map || (onlyWantedMap && *map != WantedMap())) return false;
  if (LatencyTo(lobby) > ConnectionManager::LatencyLimit()) return false;
  const data::GameModel& game = Data().GetGameModel();
  return CostsNoMore(game, *map, WantedMap()) && IsAffordable(game, *map);
}

// Only gives up once the relay has been too far away several times in a row. Until then, the search goes on as if it
// had found nobody.
PvPBootManager::Outcome PvPBootManager::OutcomeWhenFar() const {
  return _joinTryCount >= JoinTryLimit ? Outcome::TooFar : Outcome::Nobody;
}

Task<PvPBootManager::Outcome> PvPBootManager::TryLobbies(std::vector<Lobby> lobbies, bool onlyWantedMap) {
  std::erase_if(lobbies, [&](const Lobby& lobby) { return !Fits(lobby, onlyWantedMap); });
  if (lobbies.empty()) co_return Outcome::Nobody;
  const bool isNear = co_await CheckIsNear();
  if (!isNear) co_return OutcomeWhenFar();

  for (const Lobby& lobby : lobbies) {
    const bool shouldHost = AreHostsSilent() && CheckMinCPUReq();
    if (shouldHost) break;                      // returns Nobody, so that the search opens a lobby
    if (!Fits(lobby, onlyWantedMap)) continue;  // checked again, with the latencies that CheckIsNear() has measured
    log::Message("===>joined latency ---> " + std::to_string(LatencyTo(lobby)));
    const bool hasJoined = co_await TryJoin(lobby);
    if (hasJoined) co_return Outcome::Joined;
  }
  co_return Outcome::Nobody;
}

Task<bool> PvPBootManager::TryJoin(Lobby lobby) {
  MatchServices& services = Services();
  Screen().SetMMStatus(MMStatus::JoinLobby);
  const std::optional<Lobby> joined = co_await services.lobbies.TryJoinLobbyAsync(lobby.Id);
  if (!joined) co_return false;
  services.lobbies.SetRemoteLobby(*joined);
  log::Message("Joined Lobby " + joined->Name + " (" + joined->Id + ")");

  // Neither this search nor the next one tries this lobby again, because its host may have gone silent.
  Preferences::Current().Set(LastJoinCodeKey, lobby.ValueOf("RelayJoinCode").value());
  _triedLobbies.insert(lobby.Id);

  co_return co_await ConnectToHost();
}

Task<bool> PvPBootManager::ConnectToHost() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  connection.StartClientLobby(Data().GetGameModel().PlayerName);
  while (connection.GetState() == ConnectionManager::State::ClientConnecting) co_await GetScene().NextFrame(*this);

  const ConnectStatus status = StatusOf(connection.Failure());
  const bool hasAnswered = status == ConnectStatus::Success || status == ConnectStatus::ServerFull;
  _silentHosts = hasAnswered ? 0 : _silentHosts + 1;
  co_return connection.GetState() == ConnectionManager::State::ClientConnected;
}

// Returns what the searches of other players need to know about a lobby in this arena.
static DataMap LobbyDataFor(data::Map map) {
  const auto rating = static_cast<int64_t>(Data().GetGameModel().BattleWinScore());
  return {{"GameMap", {NameOf(map), Visibility::Public, DataIndex::S1}},
          {"Version", {MatchVersion(), Visibility::Public, DataIndex::None}},
          {"Score", {std::to_string(rating), Visibility::Public, DataIndex::N1}}};
}

Task<PvPBootManager::Outcome> PvPBootManager::OpenLobby() {
  MatchServices& services = Services();
  const bool isNear = co_await CheckIsNear();
  if (!isNear) co_return OutcomeWhenFar();

  Screen().SetMMStatus(MMStatus::CreatingLobby);
  const DataMap lobbyData = LobbyDataFor(WantedMap());
  const std::string lobbyName = GenerateName();
  constexpr bool isPrivate = false;
  const std::optional<Lobby> created =
      co_await services.lobbies.TryCreateLobbyAsync(lobbyName, ConnectionManager::MaxConnectedPlayers, isPrivate,
                                                    services.localUser->GetDataForOnlineServices(), lobbyData);
  if (!created) co_return Outcome::Nobody;  // the next pass tries again
  services.localUser->SetIsHost(true);
  services.lobbies.SetRemoteLobby(*created);
  log::Message("Created new Lobby " + created->Name + " (" + created->Id + ")");

  co_return co_await HostInLobby();
}

Task<PvPBootManager::Outcome> PvPBootManager::HostInLobby() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  connection.StartHostLobby(Data().GetGameModel().PlayerName);
  while (connection.GetState() == ConnectionManager::State::StartingHost) co_await GetScene().NextFrame(*this);
  if (!connection.Failure()) co_await WaitForOpponent();

  const std::exception_ptr failure = connection.Failure();
  const bool isLasting = failure && !IsWorthRetrying(failure);
  _joinTryCount = isLasting ? _joinTryCount + 1 : 0;
  if (isLasting && _joinTryCount > JoinTryLimit) std::rethrow_exception(failure);
  co_return failure ? Outcome::Nobody : Outcome::Hosted;
}

static MMStatus StatusFor(OtherVersion version) {
  switch (version) {
    case OtherVersion::Newer: return MMStatus::NewerVersions;
    case OtherVersion::Older: return MMStatus::OlderVersions;
    case OtherVersion::Unknown: break;
  }
  return MMStatus::OtherVersions;
}

static void LogOtherVersions(MMStatus status) {
  const char* version = "another";
  if (status == MMStatus::NewerVersions) version = "a newer";
  if (status == MMStatus::OlderVersions) version = "an older";
  log::Message(std::string("Other players are waiting, but with ") + version + " version of the game.");
}

// Newer versions take precedence, because the player can update the game. MMStatus lists them last.
static MMStatus StatusForVersionsOf(const std::vector<Lobby>& lobbies) {
  MMStatus status = MMStatus::LookingVictim;
  for (const Lobby& lobby : lobbies) {
    if (IsOfThisVersion(lobby)) continue;
    const OtherVersion version = CompareWithOwn(lobby.ValueOf("Version").value_or(""));
    status = std::max(status, StatusFor(version));
  }
  return status;
}

// Returns the arena of a lobby that costs more than the chosen one, but that the player could afford.
static std::optional<data::Map> DearerArenaOf(const std::vector<Lobby>& lobbies, data::Map chosen) {
  const data::GameModel& game = Data().GetGameModel();
  std::optional<data::Map> dearer;
  for (const Lobby& lobby : lobbies) {
    const std::optional<data::Map> map = MapNamed(lobby.ValueOf("GameMap").value_or(""));
    const bool isPossible = map && IsOfThisVersion(lobby) && IsAffordable(game, *map);
    if (isPossible && !CostsNoMore(game, *map, chosen)) dearer = map;
  }
  return dearer;
}

// Tells the player why nobody joins: others are waiting, but with another version of the game or in a more expensive
// arena.
void PvPBootManager::ShowWaiting(std::vector<Lobby> others) {
  std::erase_if(others, [this](const Lobby& lobby) { return !IsOpen(lobby); });
  const MMStatus status = StatusForVersionsOf(others);
  if (status != MMStatus::LookingVictim) LogOtherVersions(status);
  Screen().SetMMStatus(status);

  const std::optional<data::Map> otherArena = DearerArenaOf(others, WantedMap());
  if (otherArena) Screen().ShowOtherArena(*otherArena);
  Screen().SetConnectionQuality(_ownLatency);
}

static bool IsAlone(const ConnectionManager& connection) {
  return connection.GetState() != ConnectionManager::State::Offline && !connection.HasOpponent();
}

// Waits in the player's own lobby, but also looks for others at random intervals. Otherwise, two players who start at
// the same moment would each wait in their own lobby forever.
Task<> PvPBootManager::WaitForOpponent() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  BeginStay();
  bool stays = true;
  while (stays && IsAlone(connection)) {
    co_await PauseWhileAlone();
    co_await UpdateMatchesOnServers();
    stays = !_areMatchesOnServers && co_await CheckOtherLobbies();
  }
  if (IsAlone(connection)) connection.GoOffline();
}

// After other hosts were silent, the player stays in their own lobby for some time before joining another one.
void PvPBootManager::BeginStay() {
  constexpr float minStayInS = 20, maxStayInS = 40;
  _stay = {};
  if (!AreHostsSilent()) return;
  _stay.minEnd = GetScene().GetClock().UnscaledTime() + Random::Shared().Uniform(minStayInS, maxStayInS);
  _silentHosts = MaxSilentHosts - 1;  // one more host is tried after this wait
}

Task<> PvPBootManager::PauseWhileAlone() {
  constexpr float minPauseInS = 2, maxPauseInS = 7;
  const ConnectionManager& connection = *ConnectionManager::Instance();
  const Clock& clock = GetScene().GetClock();
  const double end = clock.UnscaledTime() + Random::Shared().Uniform(minPauseInS, maxPauseInS);
  while (IsAlone(connection) && clock.UnscaledTime() < end) co_await GetScene().NextFrame(*this);
}

// Returns whether to go on waiting in the player's own lobby. The result doesn't matter if an opponent has just joined.
Task<bool> PvPBootManager::CheckOtherLobbies() {
  const std::optional<std::vector<Lobby>> found = co_await Services().lobbies.QueryLobbyListAsync(JoinableLobbies());
  if (!IsAlone(*ConnectionManager::Instance())) co_return true;
  if (!found) co_return StaysWithoutAnswer();
  _stay.unanswered = 0;
  ShowWaiting(*found);

  const OwnLobby ownLobby = co_await CheckOwnLobby(*found);
  if (ownLobby == OwnLobby::Gone) co_return false;
  const bool mustStay = ownLobby == OwnLobby::HasNewGuest || GetScene().GetClock().UnscaledTime() < _stay.minEnd;
  const auto fits = [this](const Lobby& lobby) { return Fits(lobby, AnyMap); };
  co_return mustStay || std::none_of(found->begin(), found->end(), fits);
}

// Returns whether to stay in the lobby although the service hasn't answered. A player who is no longer signed in has to
// start a new search, because only that signs in again.
bool PvPBootManager::StaysWithoutAnswer() {
  const bool isSignedIn = !Services().service.PlayerId().empty();
  ++_stay.unanswered;
  const bool mayBeRateLimit = _stay.unanswered == 1;
  if (isSignedIn && !mayBeRateLimit) Screen().SetMMStatus(MMStatus::NoAnswer);
  return isSignedIn;
}

// The list holds only the newest lobbies with room. The player's own lobby may be missing because it is older, or
// because a guest has joined it and is about to connect. A guest who is still there at the next check only keeps others
// out. Otherwise, the lobby is useless: it has ended, or the service hides it because too many guests from this
// player's own address have left it.
Task<PvPBootManager::OwnLobby> PvPBootManager::CheckOwnLobby(std::vector<Lobby> listed) {
  const std::string ownId = Services().localLobby->LobbyID();
  const bool isListed = std::ranges::any_of(listed, [&ownId](const Lobby& lobby) { return lobby.Id == ownId; });
  if (isListed) {
    _stay.hasGuest = false;
    co_return OwnLobby::Waiting;
  }

  const std::optional<Lobby> kept = co_await Services().lobbies.ReconnectToLobbyAsync(ownId);
  if (!kept) co_return OwnLobby::Gone;
  const bool hadGuest = _stay.hasGuest;
  _stay.hasGuest = kept->Players.size() > 1;
  if (_stay.hasGuest) co_return hadGuest ? OwnLobby::Waiting : OwnLobby::HasNewGuest;

  const bool isListFull = listed.size() >= static_cast<size_t>(JoinableLobbies().Count);
  co_return isListFull ? OwnLobby::Waiting : OwnLobby::Gone;
}

// ---------------------------------------------------------------- latency

// Returns whether the relay is close enough. Judges the player's connection by the nearest region only. LatencyTo()
// rules out lobbies that are, or claim to be, in a region that is too far away.
Task<bool> PvPBootManager::CheckIsNear() {
  const int limit = ConnectionManager::LatencyLimit() / 2;  // the opponent's connection to the relay may use the rest
  const bool wasNear = !_latencies.empty() && _ownLatency <= limit;
  if (wasNear) co_return true;

  const bool isMeasured = co_await MeasureLatencies();
  const bool isNear = isMeasured && _ownLatency <= limit;
  if (isMeasured && !isNear) co_await CountFarRelay();
  co_return isNear;
}

// Counts how many times in a row the relay was too far away. Also pauses, because the search will soon try again.
Task<> PvPBootManager::CountFarRelay() {
  constexpr float pauseInS = 0.5f;
  if (_joinTryCount >= JoinTryLimit) co_return;
  ++_joinTryCount;
  co_await GetScene().RealSeconds(*this, pauseInS);
}

Task<bool> PvPBootManager::MeasureLatencies() {
  std::vector<LatencyResult> nearestFirst;
  try {
    nearestFirst = co_await Services().service.MeasureLatency();  // to all regions
  } catch (const ServiceError& error) {
    log::Message(error.what());
    co_return false;
  }
  _latencies.clear();
  for (const LatencyResult& result : nearestFirst) _latencies[result.Region] = result.AverageLatencyMs;
  _ownLatency = nearestFirst.front().AverageLatencyMs;  // MeasureLatency() throws if there is none
  log::Message("===>client latency ---> " + std::to_string(_ownLatency));
  Screen().SetConnectionQuality(_ownLatency);
  co_return true;
}

void PvPBootManager::HandleClientLatency() {
  log::Message("Client latency is too high");
  Screen().ShowBadInternetMessageBox();
}

std::string PvPBootManager::GenerateName() const {
  Random& random = Random::Shared();
  return random.Item(firstWords) + " " + random.Item(secondWords) + " " +
         std::to_string(static_cast<int>(GetScene().GetClock().UnscaledTime()));
}

}  // namespace warfleet::network
