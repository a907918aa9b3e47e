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
  // Survives scene changes, because the search goes on if the opponent leaves before the battle.
  Scenes::Current().Keep(GameObject());
  Listen(ConnectionManager::Instance()->Failed(), [this](const std::exception_ptr& reason) {
    if (_failureEndsSearch) {
      Screen().ConnectionFailed(reason);
    } else {
      _failure = reason;
    }
  });

  const std::optional<DirectMatch> direct = DirectMatch::FromCommandLine();
  if (direct) {
    co_await StartDirectMatch(*direct);
  } else {
    co_await Search();
  }
}

Task<> PvPBootManager::StartDirectMatch(DirectMatch match) {
  const std::string name = Data().GetGameModel().PlayerName;
  const Route standard{.address = match.isHost ? "0.0.0.0" : ConnectionManager::DefaultIP,
                       .port = ConnectionManager::DefaultPort};
  const Route route = standard.WithPlace(match.address);  // the player may have left out the address or the port
  if (match.isHost) {
    ConnectionManager::Instance()->StartHostIp(name, route.address, route.port);
  } else {
    co_await JoinHost(name, route);
  }
}

// Any failure leads back to the menus, with a message.
Task<> PvPBootManager::Search() {
  try {
    _areMatchesOnServers = warfleet::Services::Current().remoteConfiguration->GetBool(MatchesOnServersKey, false);
    bool goesOn = true;
    while (goesOn) {
      if (_areMatchesOnServers) co_await WaitForServer();  // until matches move to lobbies
      goesOn = co_await JoinWithLobbyRequest();  // until they move to servers; false: the relay is too far away
    }
  } catch (...) {
    Screen().ConnectionFailed(std::current_exception());
  }
}

static ConnectStatus StatusOf(const std::exception_ptr& reason) {
  try {
    std::rethrow_exception(reason);
  } catch (const Disconnected& disconnected) {
    return disconnected.reason.Reason;
  } catch (const ServiceError&) {
    return ServiceUnavailable;  // or only busy
  } catch (const std::exception&) {
    return ConnectStatus::Undefined;
  }
}

// Returns whether the host hasn't answered at all, perhaps because it isn't running yet.
static bool IsNoAnswer(const std::exception_ptr& reason) {
  const ConnectStatus status = StatusOf(reason);
  return status == ConnectStatus::Timeout || status == ConnectStatus::GenericDisconnect;
}

// Returns whether it makes sense to try again. A host that is full or has ended its session may have room later, and a
// service may be unreachable only for a moment.
static bool IsWorthRetrying(const std::exception_ptr& reason) {
  const ConnectStatus status = StatusOf(reason);
  return IsNoAnswer(reason) || status == ConnectStatus::ServerFull || status == ConnectStatus::HostEndedSession ||
         status == ServiceUnavailable;
}

Task<> PvPBootManager::WaitUntilOpponentLeaves() {
  while (ConnectionManager::Instance()->HasOpponent()) co_await GetScene().NextFrame(*this);
}

static MMStatus StatusWhileJoining(const ConnectionManager& connection, bool wasHostFull) {
  if (wasHostFull || connection.IsInLine()) return MMStatus::WatersTaken;
  return connection.IsAnswered() ? MMStatus::LookingVictim : MMStatus::WaitingForHost;
}

// Asks the host again and again until it answers or the player gives up. The host's player may start later, or still be
// looking at the result of the last match.
Task<> PvPBootManager::JoinHost(std::string name, Route route) {
  constexpr double statusDelayInS = 2;
  ConnectionManager& connection = *ConnectionManager::Instance();
  const Clock& clock = GetScene().GetClock();
  const double begunAt = clock.UnscaledTime();
  _failureEndsSearch = false;
  bool wasHostFull = false;
  bool mayAnswerLater = true;
  while (mayAnswerLater) {
    _failure = nullptr;  // ConnectionManager::Failed() sets it
    connection.StartClientIp(name, route.address, route.port);
    while (connection.GetState() == ConnectionManager::State::ClientConnecting) {
      if (clock.UnscaledTime() - begunAt > statusDelayInS)
        Screen().SetMMStatus(StatusWhileJoining(connection, wasHostFull), route.address);
      co_await GetScene().NextFrame(*this);
    }
    co_await WaitUntilOpponentLeaves();

    wasHostFull = _failure && StatusOf(_failure) == ConnectStatus::ServerFull;
    const bool hadOpponent = !_failure;  // who has left by now, but may come back
    mayAnswerLater = hadOpponent || IsWorthRetrying(_failure);
    if (mayAnswerLater) co_await GetScene().RealSeconds(*this, 1);
  }
  Screen().ConnectionFailed(_failure);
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

// The newest lobbies with room for one more, then by the host's rating and by latency, both descending.
static LobbyQuery JoinableLobbies() {
  return {.Count = 16, .AvailableSlots = 1, .Orders = {{DataIndex::None}, {DataIndex::N1}, {DataIndex::N2}}};
}

static std::string NamesOf(const std::vector<Lobby>& lobbies) {
  std::string names;
  for (const Lobby& lobby : lobbies) names += lobby.Name + " (" + lobby.Id + ") ";
  return names;
}

Task<> PvPBootManager::RefreshMatchLocation() {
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
  ConnectionManager& connection = *ConnectionManager::Instance();
  const auto isWaiting = [&connection] { return connection.GetState() == ConnectionManager::State::ClientConnecting; };
  _failureEndsSearch = false;
  while (_areMatchesOnServers) {
    const bool wasServiceUnavailable = _failure && StatusOf(_failure) == ServiceUnavailable;
    _failure = nullptr;  // ConnectionManager::Failed() sets it
    connection.StartMatch(Data().GetGameModel().PlayerName);
    Screen().SetMMStatus(wasServiceUnavailable ? MMStatus::NoAnswer : MMStatus::LookingVictim);
    do {
      co_await GetScene().RealSeconds(*this, 1);
      co_await RefreshMatchLocation();  // updates _areMatchesOnServers
    } while (isWaiting() && _areMatchesOnServers);
    co_await WaitUntilOpponentLeaves();
    GiveUpIfHopeless();
  }
  _failureEndsSearch = true;
  connection.GoOffline();
}

// Throws the last failure if there is no hope that another server will answer.
void PvPBootManager::GiveUpIfHopeless() {
  const bool wasSilent = _failure && IsNoAnswer(_failure);
  _silentHosts = wasSilent ? _silentHosts + 1 : 0;
  const bool isHopeless = _failure && (!IsWorthRetrying(_failure) || _silentHosts >= MaxSilentHosts);
  if (isHopeless) std::rethrow_exception(_failure);
}

// Looks for opponents in lobbies until matches move to servers. Returns false if the relay is too far away.
Task<bool> PvPBootManager::JoinWithLobbyRequest() {
  const bool mayHost = CheckMinCPUReq();
  log::Message(std::string("Meets Minimum CPU Requirments: ") + (mayHost ? "True" : "False"));
  const bool isAuthorized = co_await Services().authentication.EnsurePlayerIsAuthorized();
  if (!isAuthorized) throw std::runtime_error("The player is not signed in.");

  AuthenticationWrapper authentication(*warfleet::Services::Current().authentication);
  while (!_areMatchesOnServers) {
    co_await Introduce(authentication);
    const Outcome outcome = co_await SearchLobbies(mayHost);
    if (outcome == Outcome::TooFar) {
      HandleClientLatency();
      co_return false;
    }
    if (outcome == Outcome::Nobody) {
      co_await GetScene().RealSeconds(*this, 1);
      log::Message("Join with Lobby Loop");
      co_await RefreshMatchLocation();  // updates _areMatchesOnServers
    } else {
      co_await WaitUntilOpponentLeaves();  // if they stay, the battle begins, which removes this object
    }
  }
  co_return true;
}

Task<> PvPBootManager::Introduce(AuthenticationWrapper& authentication) {
  // The service may have restarted and forgotten the player. One attempt is enough, because the search repeats it.
  co_await authentication.DoAuth(1);
  MatchServices& services = Services();
  services.localUser->SetID(services.service.PlayerId());
  services.localUser->SetDisplayName(Data().GetGameModel().PlayerName);
  services.localLobby->AddUser(services.localUser);
}

Task<PvPBootManager::Outcome> PvPBootManager::SearchLobbies(bool mayHost) {
  log::Message("===> Started Finding Lobbies");
  _latencies.clear();  // measured anew, because a bad connection may have recovered
  const std::optional<std::vector<Lobby>> found = co_await Services().lobbies.QueryLobbyListAsync(JoinableLobbies());
  Screen().SetMMStatus(found ? MMStatus::FindingLobby : MMStatus::NoAnswer);
  if (!found) co_return Outcome::Nobody;
  const Outcome outcome = co_await JoinOrOpenLobby(*found, mayHost);
  co_return outcome;
}

constexpr bool OnlyWantedMap = true, AnyMap = false;  // for TryLobbies() and Fits()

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

// Until the limit is reached, the search goes on as if nobody had been found.
PvPBootManager::Outcome PvPBootManager::OutcomeWhenFar() const {
  return _joinTryCount >= JoinTryLimit ? Outcome::TooFar : Outcome::Nobody;
}

Task<PvPBootManager::Outcome> PvPBootManager::TryLobbies(std::vector<Lobby> lobbies, bool onlyWantedMap) {
  std::erase_if(lobbies, [&](const Lobby& lobby) { return !Fits(lobby, onlyWantedMap); });
  if (lobbies.empty()) co_return Outcome::Nobody;
  const bool isNear = co_await CheckIsNear();
  if (!isNear) co_return OutcomeWhenFar();

  for (const Lobby& lobby : lobbies) {
    const bool shouldHost = _silentHosts >= MaxSilentHosts && CheckMinCPUReq();
    if (shouldHost) co_return Outcome::Nobody;  // the search then opens a lobby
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

  // This lobby isn't tried again, because its host may have gone silent.
  Preferences::Current().Set(LastJoinCodeKey, lobby.ValueOf("RelayJoinCode").value());
  _triedLobbies.insert(lobby.Id);

  const bool isConnected = co_await ConnectToHost();
  co_return isConnected;
}

Task<bool> PvPBootManager::ConnectToHost() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  _failureEndsSearch = false;
  _failure = nullptr;  // ConnectionManager::Failed() sets it
  connection.StartClientLobby(Data().GetGameModel().PlayerName);
  while (connection.GetState() == ConnectionManager::State::ClientConnecting) co_await GetScene().NextFrame(*this);
  _failureEndsSearch = true;

  const bool isConnected = connection.GetState() == ConnectionManager::State::ClientConnected;
  const bool hasAnswered = !_failure || StatusOf(_failure) == ConnectStatus::ServerFull;  // another guest was quicker
  _silentHosts = hasAnswered ? 0 : _silentHosts + 1;
  co_return isConnected;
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

  const Outcome outcome = co_await HostInLobby();
  co_return outcome;
}

Task<PvPBootManager::Outcome> PvPBootManager::HostInLobby() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  _failureEndsSearch = false;
  _failure = nullptr;  // ConnectionManager::Failed() sets it
  connection.StartHostLobby(Data().GetGameModel().PlayerName);
  while (connection.GetState() == ConnectionManager::State::StartingHost) co_await GetScene().NextFrame(*this);
  if (!_failure) co_await WaitForOpponent();
  _failureEndsSearch = true;

  // For example, no relay has ever accepted this host. Even then, the search makes a few more tries.
  const bool seemsPermanent = _failure && !IsWorthRetrying(_failure);
  _joinTryCount = seemsPermanent ? _joinTryCount + 1 : 0;
  if (seemsPermanent && _joinTryCount > JoinTryLimit) std::rethrow_exception(_failure);
  co_return _failure ? Outcome::Nobody : Outcome::Hosted;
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

// Tells the player why nobody joins: others are waiting, but with another version or for another stake.
void PvPBootManager::ShowWaiting(const std::vector<Lobby>& others) {
  const data::GameModel& game = Data().GetGameModel();
  MMStatus status = MMStatus::LookingVictim;
  std::optional<data::Map> otherArena;
  for (const Lobby& lobby : others) {
    if (!IsOpen(lobby)) continue;
    if (!IsOfThisVersion(lobby)) {
      const OtherVersion version = CompareWithOwn(lobby.ValueOf("Version").value_or(""));
      // MMStatus lists newer versions last. They take precedence, because the player can update the game.
      status = std::max(status, StatusFor(version));
      continue;
    }
    const std::optional<data::Map> map = MapNamed(lobby.ValueOf("GameMap").value());  // IsOpen() has checked the entry
    if (!map) continue;
    const bool isWithinStake = CostsNoMore(game, *map, WantedMap());
    if (!isWithinStake && IsAffordable(game, *map)) otherArena = map;
  }

  if (status != MMStatus::LookingVictim) LogOtherVersions(status);
  Screen().SetMMStatus(status);
  if (otherArena) Screen().ShowOtherArena(*otherArena);
  Screen().SetConnectionQuality(_ownLatency);
}

static bool IsAlone(const ConnectionManager& connection) {
  return connection.GetState() != ConnectionManager::State::Offline && !connection.HasOpponent();
}

static bool IsWaiting(const ConnectionManager& connection) {
  return connection.GetState() == ConnectionManager::State::Hosting && IsAlone(connection);
}

// Waits in the player's own lobby, but also looks for others at random intervals. Otherwise, two players who start at
// the same moment would each wait in their own lobby forever.
Task<> PvPBootManager::WaitForOpponent() {
  constexpr float minPauseInS = 2, maxPauseInS = 7;
  constexpr float minStayInS = 20, maxStayInS = 40;  // after other hosts were silent
  ConnectionManager& connection = *ConnectionManager::Instance();
  const Clock& clock = GetScene().GetClock();
  _stay = {};
  if (_silentHosts >= MaxSilentHosts) {
    // Before this time, StaysInOwnLobby() ignores whether another lobby fits.
    _stay.minEnd = clock.UnscaledTime() + Random::Shared().Uniform(minStayInS, maxStayInS);
    _silentHosts = MaxSilentHosts - 1;  // one more host is tried after this wait
  }

  bool stays = true;
  while (stays && IsAlone(connection)) {
    const double nextSearchAt = clock.UnscaledTime() + Random::Shared().Uniform(minPauseInS, maxPauseInS);
    while (IsAlone(connection) && clock.UnscaledTime() < nextSearchAt) co_await GetScene().NextFrame(*this);
    co_await RefreshMatchLocation();
    stays = co_await StaysInOwnLobby();  // looks at the other lobbies
  }
  if (IsAlone(connection)) connection.GoOffline();
}

// Looks at the other lobbies. Returns false if the player has to leave their own, because another one fits, because it
// has ended, or because the search must begin anew.
Task<bool> PvPBootManager::StaysInOwnLobby() {
  const ConnectionManager& connection = *ConnectionManager::Instance();
  if (_areMatchesOnServers && IsWaiting(connection)) co_return false;  // matches have moved to servers
  const std::optional<std::vector<Lobby>> found = co_await Services().lobbies.QueryLobbyListAsync(JoinableLobbies());
  if (!IsWaiting(connection)) co_return true;  // an opponent may have come in the meantime
  if (!found) {
    const bool isSignedIn = !Services().service.PlayerId().empty();
    ++_stay.unanswered;  // the first failure may only be the rate limit
    if (isSignedIn && _stay.unanswered > 1) Screen().SetMMStatus(MMStatus::NoAnswer);
    co_return isSignedIn;  // otherwise the search begins anew, and signs in again
  }
  _stay.unanswered = 0;
  ShowWaiting(*found);

  const OwnLobby ownLobby = co_await CheckOwnLobby(*found);
  if (!IsWaiting(connection)) co_return true;
  if (ownLobby == OwnLobby::Gone) co_return false;
  const bool mustStay = ownLobby == OwnLobby::HasNewGuest || GetScene().GetClock().UnscaledTime() < _stay.minEnd;
  const auto fits = [this](const Lobby& lobby) { return Fits(lobby, AnyMap); };
  co_return mustStay || std::none_of(found->begin(), found->end(), fits);
}

// The player's own lobby can be missing from the list for several reasons:
// - Many players are waiting, and this lobby isn't among the newest.
// - A guest has just joined, and may be about to connect. If the guest is still there at the next check, they keep
//   others out.
// - The lobby has ended, for example because the service was unreachable for a long time.
// - So many players from the host's own address have left the lobby that the service hides it from that address.
// In the last two cases, there is no point in waiting any longer.
Task<PvPBootManager::OwnLobby> PvPBootManager::CheckOwnLobby(std::vector<Lobby> listed) {
  const std::string ownId = Services().localLobby->LobbyID();
  const bool isListed =
      std::any_of(listed.begin(), listed.end(), [&ownId](const Lobby& lobby) { return lobby.Id == ownId; });
  if (isListed) {
    _stay.hasGuest = false;
    co_return OwnLobby::Listed;
  }

  const std::optional<Lobby> kept = co_await Services().lobbies.ReconnectToLobbyAsync(ownId);
  if (!kept) co_return OwnLobby::Gone;
  if (kept->Players.size() > 1) {
    const bool hadGuest = std::exchange(_stay.hasGuest, true);
    co_return hadGuest ? OwnLobby::HasGuest : OwnLobby::HasNewGuest;  // a new guest may still connect
  }
  const bool isListFull = listed.size() >= static_cast<size_t>(JoinableLobbies().Count);
  co_return isListFull ? OwnLobby::CrowdedOut : OwnLobby::Gone;
}

// ---------------------------------------------------------------- latency

// Returns whether the relay is close enough. If not, counts the try and pauses, because the search will soon try again.
// Judges the player's connection by the nearest region only. LatencyTo() rules out lobbies that are, or claim to be, in
// a region that is too far away.
Task<bool> PvPBootManager::CheckIsNear() {
  constexpr float pauseInS = 0.5f;
  const int limit = ConnectionManager::LatencyLimit() / 2;          // the rest is for the opponent's way to the relay
  if (!_latencies.empty() && _ownLatency <= limit) co_return true;  // measured a moment ago

  const bool isMeasured = co_await MeasureLatencies();
  if (!isMeasured) co_return false;  // the service is unreachable or busy, which says nothing about the distance
  if (_ownLatency <= limit) co_return true;
  if (_joinTryCount < JoinTryLimit) {
    ++_joinTryCount;
    co_await GetScene().RealSeconds(*this, pauseInS);
  }
  co_return false;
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
