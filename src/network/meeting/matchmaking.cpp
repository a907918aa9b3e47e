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
constexpr const char* OnServers = "PVP_MATCHMAKER";
constexpr const char* JoinedCode =
    "JOINCODE";  // of the last lobby that this device was in: nobody meets the same match twice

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

// Anything that goes wrong on the way ends in the menus, with a word about it.
Task<> PvPBootManager::Start() {
  co_await GetScene().NextFrame(*this);
  if (!ConnectionManager::Instance()) co_return log::Error("Matches begin in PvPInitializeScene.");
  Scenes::Current().Keep(GameObject());  // whoever is left before the battle looks further
  Listen(ConnectionManager::Instance()->Failed(), [this](const std::exception_ptr& reason) {
    if (_isJoining) {
      _whyNot = reason;
    } else {
      Screen().ConnectionFailed(reason);
    }
  });
  const std::string name = Data().GetGameModel().PlayerName;
  if (const std::optional<DirectMatch> direct = DirectMatch::FromCommandLine()) {
    const Route standard{.address = direct->isHost ? "0.0.0.0" : ConnectionManager::DefaultIP,
                         .port = ConnectionManager::DefaultPort};
    const Route route = standard.At(direct->address);
    if (direct->isHost) {
      ConnectionManager::Instance()->StartHostIp(name, route.address, route.port);
    } else {
      co_await JoinHost(name, route);
    }
    co_return;
  }
  std::exception_ptr failure;
  try {
    _areMatchesOnServers = warfleet::Services::Current().remoteConfiguration->GetBool(OnServers, false);
    bool isElsewhere = true;
    while (isElsewhere) isElsewhere = co_await (_areMatchesOnServers ? WaitForServer() : JoinWithLobbyRequest());
  } catch (...) {
    failure = std::current_exception();
  }
  if (failure) Screen().ConnectionFailed(failure);
}

static ConnectStatus StatusOf(const std::exception_ptr& reason) {
  try {
    std::rethrow_exception(reason);
  } catch (const Disconnected& disconnected) {
    return disconnected.reason.Reason;
  } catch (const ServiceError&) {
    return ConnectStatus::Reconnecting;  // the service was away, or busy
  } catch (const std::exception&) {
    return ConnectStatus::Undefined;
  }
}

// Nobody was there: he may still come. Whoever says no means it.
static bool IsNoAnswer(const std::exception_ptr& reason) {
  const ConnectStatus status = StatusOf(reason);
  return status == ConnectStatus::Timeout || status == ConnectStatus::GenericDisconnect;
}

// A host or server that has no place for him, or that ends, may have one later. So may a service that is away: it may
// be so for a moment only.
static bool IsWorthWaiting(const std::exception_ptr& reason) {
  const ConnectStatus status = StatusOf(reason);
  return IsNoAnswer(reason) || status == ConnectStatus::ServerFull || status == ConnectStatus::HostEndedSession ||
         status == ConnectStatus::Reconnecting;
}

Task<> PvPBootManager::StayWithOpponent() {
  while (ConnectionManager::Instance()->Record()) co_await GetScene().NextFrame(*this);
}

// One of two comes first, or still looks at the last match. The guest asks again and again, until the host is there or
// the player has enough of it.
Task<> PvPBootManager::JoinHost(std::string name, Route route) {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const Clock& clock = GetScene().GetClock();
  constexpr double soonInS = 2;
  const double begunAt = clock.UnscaledTime();
  _isJoining = true;
  bool isTaken = false;
  while (true) {
    _whyNot = nullptr;
    connection.StartClientIp(name, route.address, route.port);
    while (connection.GetState() == ConnectionManager::State::ClientConnecting) {
      const MMStatus status = isTaken || connection.IsInLine() ? MMStatus::WatersTaken
                              : connection.IsAnswered()        ? MMStatus::LookingVictim
                                                               : MMStatus::WaitingForHost;
      if (clock.UnscaledTime() - begunAt > soonInS) Screen().SetMMStatus(status, route.address);
      co_await GetScene().NextFrame(*this);
    }
    co_await StayWithOpponent();
    isTaken = _whyNot && StatusOf(_whyNot) == ConnectStatus::ServerFull;
    if (_whyNot && !IsWorthWaiting(_whyNot)) break;
    co_await GetScene().RealSeconds(*this, 1);
  }
  Screen().ConnectionFailed(_whyNot);
}

static std::optional<data::Map> MapNamed(std::string_view name) {
  int64_t number = 0;
  return EnumNumber(NamesOf(data::Map{}), name, number) ? std::optional(static_cast<data::Map>(number)) : std::nullopt;
}

data::Map PvPBootManager::WantedMap() const { return data::ArenaAt(Data().GetGameModel().GameMap); }

// ---------------------------------------------------------------- the search

// Hosts who never answer take up a player's time, while others would come to his own lobby. Servers that don't are out
// of his reach.
constexpr int MostSilentHosts = 2;

static std::string NamesOf(const std::vector<Lobby>& lobbies) {
  std::string names;
  for (const Lobby& lobby : lobbies) names += lobby.Name + " (" + lobby.Id + ") ";
  return names;
}

Task<> PvPBootManager::LookWhereMatchesAre() {
  constexpr double betweenLooksInS = 20;
  const double now = GetScene().GetClock().UnscaledTime();
  if (now - _lookedAt < betweenLooksInS) co_return;
  _lookedAt = now;
  try {
    const std::map<std::string, std::string> values = co_await Services().service.FetchConfiguration();
    const auto value = values.find(OnServers);
    _areMatchesOnServers = value != values.end() && value->second == "true";
  } catch (const std::exception&) {
    // Nobody answers: they are where they were.
  }
}

Task<bool> PvPBootManager::WaitForServer() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const auto isWaiting = [&connection] { return connection.GetState() == ConnectionManager::State::ClientConnecting; };
  _isJoining = true;
  while (_areMatchesOnServers) {
    const bool isServiceAway = _whyNot && StatusOf(_whyNot) == ConnectStatus::Reconnecting;
    _whyNot = nullptr;
    connection.StartMatch(Data().GetGameModel().PlayerName);
    Screen().SetMMStatus(isServiceAway ? MMStatus::NoAnswer : MMStatus::LookingVictim);
    do {
      co_await GetScene().RealSeconds(*this, 1);
      co_await LookWhereMatchesAre();
    } while (isWaiting() && _areMatchesOnServers);
    co_await StayWithOpponent();
    _silentHosts = _whyNot && IsNoAnswer(_whyNot) ? _silentHosts + 1 : 0;
    if (_whyNot && (!IsWorthWaiting(_whyNot) || _silentHosts >= MostSilentHosts)) std::rethrow_exception(_whyNot);
  }
  _isJoining = false;
  connection.GoOffline();
  co_return true;
}

Task<bool> PvPBootManager::JoinWithLobbyRequest() {
  const bool mayHost = CheckMinCPUReq();
  log::Message(std::string("Meets Minimum CPU Requirments: ") + (mayHost ? "True" : "False"));
  MatchServices& services = Services();
  const bool isAuthorized = co_await services.authentication.EnsurePlayerIsAuthorized();
  if (!isAuthorized) throw std::runtime_error("The player is not signed in.");
  AuthenticationWrapper authentication(*warfleet::Services::Current().authentication);

  // The newest first, then those whose hosts play best, then the farthest.
  const LobbyQuery query{16, 1, {{DataIndex::None}, {DataIndex::N1}, {DataIndex::N2}}};
  while (!_areMatchesOnServers) {
    co_await authentication.DoAuth(1);  // a service that comes back may not know him any more, and be away again
    services.localUser->SetID(services.service.PlayerId());
    services.localUser->SetDisplayName(Data().GetGameModel().PlayerName);
    services.localLobby->AddUser(services.localUser);
    log::Message("===> Started Finding Lobbies");
    _latencies.clear();  // a way that was bad for a moment may be good again
    const std::optional<std::vector<Lobby>> found = co_await services.lobbies.QueryLobbyListAsync(query);
    Screen().SetMMStatus(found ? MMStatus::FindingLobby : MMStatus::NoAnswer);
    if (found) {
      if (!found->empty()) log::Message("Found Lobbies :\n" + NamesOf(*found));
      Outcome outcome = co_await TryLobbies(*found, true);
      if (outcome == Outcome::Nobody) outcome = co_await TryLobbies(*found, false);
      if (outcome == Outcome::Nobody && mayHost) outcome = co_await OpenLobby(query);
      if (outcome == Outcome::TooFar) {
        HandleClientLatency();
        co_return false;
      }
      if (outcome != Outcome::Nobody) {
        co_await StayWithOpponent();
        continue;
      }
      if (!mayHost) log::Message("CPU requirments are not met, can't host");
    }
    co_await GetScene().RealSeconds(*this, 1);
    log::Message("Join with Lobby Loop");
    co_await LookWhereMatchesAre();
  }
  co_return true;
}

static int MillisecondsOf(const std::string& text) {
  constexpr int longest = 10'000;  // others write it
  int latency = 0;
  std::from_chars(text.data(), text.data() + text.size(), latency);
  return std::clamp(latency, 0, longest);
}

int PvPBootManager::LatencyTo(const Lobby& lobby) const {
  const int hosts = MillisecondsOf(*lobby.ValueOf("Latency"));
  if (_latencies.empty()) return hosts;
  const auto own = _latencies.find(*lobby.ValueOf("Region"));
  const bool isNear = own != _latencies.end() && own->second <= ConnectionManager::LatencyLimit() / 2;
  return isNear ? own->second + hosts : std::numeric_limits<int>::max();
}

bool PvPBootManager::IsOpen(const Lobby& lobby) const {
  const auto has = [&lobby](const char* key) { return !lobby.ValueOf(key).value_or("").empty(); };
  const bool isReady = has("RelayJoinCode") && has("Region") && has("Latency") && has("GameMap");
  return isReady && !_triedLobbies.contains(lobby.Id) && lobby.HostId != Services().service.PlayerId() &&
         !ConnectionManager::Instance()->Avoids(lobby.HostId) &&
         lobby.ValueOf("RelayJoinCode") != Preferences::Current().Text(JoinedCode, " ");
}

static bool IsOfThisVersion(const Lobby& lobby) { return lobby.ValueOf("Version") == MatchVersion(); }

bool PvPBootManager::Fits(const Lobby& lobby, bool onlyWantedMap) const {
  if (!IsOpen(lobby) || !IsOfThisVersion(lobby)) return false;
  const std::optional<data::Map> map = MapNamed(*lobby.ValueOf("GameMap"));
  if (!map || (onlyWantedMap && *map != WantedMap())) return false;
  const data::GameModel& game = Data().GetGameModel();
  return LatencyTo(lobby) <= ConnectionManager::LatencyLimit() && CostsNoMore(game, *map, WantedMap()) &&
         IsAffordable(game, *map);
}

Task<PvPBootManager::Outcome> PvPBootManager::TryLobbies(std::vector<Lobby> lobbies, bool onlyWantedMap) {
  std::erase_if(lobbies, [&](const Lobby& lobby) { return !Fits(lobby, onlyWantedMap); });
  if (lobbies.empty()) co_return Outcome::Nobody;
  const bool isNear = co_await IsNear();
  if (!isNear) co_return _joinTryCount >= JoinTryLimit ? Outcome::TooFar : Outcome::Nobody;
  for (const Lobby& lobby : lobbies) {
    if (_silentHosts >= MostSilentHosts && CheckMinCPUReq()) break;
    if (!Fits(lobby, onlyWantedMap)) continue;  // now that all ways are measured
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
  Preferences::Current().Set(JoinedCode, lobby.ValueOf("RelayJoinCode").value_or(" "));
  // Its host may have gone without a word: there are others.
  _triedLobbies.insert(lobby.Id);
  _isJoining = true;
  _whyNot = nullptr;
  ConnectionManager& connection = *ConnectionManager::Instance();
  connection.StartClientLobby(Data().GetGameModel().PlayerName);
  while (connection.GetState() == ConnectionManager::State::ClientConnecting) co_await GetScene().NextFrame(*this);
  _isJoining = false;
  const bool isIn = connection.GetState() == ConnectionManager::State::ClientConnected;
  const bool hasAnswered = !_whyNot || StatusOf(_whyNot) == ConnectStatus::ServerFull;  // another guest was quicker
  _silentHosts = hasAnswered ? 0 : _silentHosts + 1;
  co_return isIn;
}

Task<PvPBootManager::Outcome> PvPBootManager::OpenLobby(LobbyQuery query) {
  MatchServices& services = Services();
  const bool isNear = co_await IsNear();
  if (!isNear) co_return _joinTryCount >= JoinTryLimit ? Outcome::TooFar : Outcome::Nobody;
  Screen().SetMMStatus(MMStatus::CreatingLobby);
  const DataMap lobbyData{{"GameMap", {NameOf(WantedMap()), Visibility::Public, DataIndex::S1}},
                          {"Version", {MatchVersion(), Visibility::Public, DataIndex::None}},
                          {"Score",
                           {std::to_string(static_cast<int64_t>(Data().GetGameModel().BattleWinScore())),
                            Visibility::Public, DataIndex::N1}}};
  const std::string lobbyName = GenerateName();
  const std::optional<Lobby> created =
      co_await services.lobbies.TryCreateLobbyAsync(lobbyName, ConnectionManager::MaxConnectedPlayers, false,
                                                    services.localUser->GetDataForOnlineServices(), lobbyData);
  if (!created) co_return Outcome::Nobody;  // the next pass tries again
  services.localUser->SetIsHost(true);
  services.lobbies.SetRemoteLobby(*created);
  log::Message("Created new Lobby " + created->Name + " (" + created->Id + ")");
  ConnectionManager& connection = *ConnectionManager::Instance();
  _isJoining = true;
  _whyNot = nullptr;
  connection.StartHostLobby(Data().GetGameModel().PlayerName);
  while (connection.GetState() == ConnectionManager::State::StartingHost) co_await GetScene().NextFrame(*this);
  if (!_whyNot) co_await WaitForOpponent(std::move(query));
  _isJoining = false;
  const bool isBad = _whyNot && !IsWorthWaiting(_whyNot);  // as when the relay has never let him in
  _joinTryCount = isBad ? _joinTryCount + 1 : 0;
  if (_joinTryCount > JoinTryLimit) std::rethrow_exception(_whyNot);
  co_return _whyNot ? Outcome::Nobody : Outcome::Hosted;
}

// Those who can't be played with are no reason to wait in silence: neither of two comes to the other where each stakes
// what the other one doesn't.
void PvPBootManager::ShowWaiting(const std::vector<Lobby>& others) {
  const data::GameModel& game = Data().GetGameModel();
  MMStatus status = MMStatus::LookingVictim;
  std::optional<data::Map> otherArena;
  for (const Lobby& lobby : others) {
    if (!IsOpen(lobby)) continue;
    if (!IsOfThisVersion(lobby)) {
      const OtherVersion version = CompareWithOwn(lobby.ValueOf("Version").value_or(""));
      status =
          std::max(status, version == OtherVersion::Newer   ? MMStatus::NewerVersions  // he can do something about it
                           : version == OtherVersion::Older ? MMStatus::OlderVersions
                                                            : MMStatus::OtherVersions);
    } else if (const std::optional<data::Map> map = MapNamed(*lobby.ValueOf("GameMap"));
               map && !CostsNoMore(game, *map, WantedMap()) && IsAffordable(game, *map)) {
      otherArena = map;
    }
  }
  if (status != MMStatus::LookingVictim) {
    log::Message(std::string("Those who wait sail ") +
                 (status == MMStatus::NewerVersions   ? "a newer"
                  : status == MMStatus::OlderVersions ? "an older"
                                                      : "another") +
                 " version of the game.");
  }
  Screen().SetMMStatus(status);
  if (otherArena) Screen().ShowOtherArena(*otherArena);
  Screen().SetConnectionQuality(_ownLatency);
}

// Two who begin at the same moment both open a lobby, and would wait for each other for ever. So each looks around now
// and then, at moments of his own, and comes to the other.
Task<> PvPBootManager::WaitForOpponent(LobbyQuery query) {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const auto isAlone = [&connection] {
    return connection.GetState() != ConnectionManager::State::Offline && !connection.Record();
  };
  const auto isWaiting = [&] { return connection.GetState() == ConnectionManager::State::Hosting && isAlone(); };
  const Clock& clock = GetScene().GetClock();
  int unanswered = 0;
  bool hadGuest = false;
  double staysUntil = 0;
  if (_silentHosts >= MostSilentHosts) {
    staysUntil = clock.UnscaledTime() + Random::Shared().Uniform(20, 40);
    _silentHosts = MostSilentHosts - 1;  // afterwards he tries one more
  }
  while (isAlone()) {
    for (const double due = clock.UnscaledTime() + Random::Shared().Uniform(2, 7);
         isAlone() && clock.UnscaledTime() < due;)
      co_await GetScene().NextFrame(*this);
    co_await LookWhereMatchesAre();
    if (_areMatchesOnServers && isWaiting()) break;
    const std::optional<std::vector<Lobby>> found = co_await Services().lobbies.QueryLobbyListAsync(query);
    if (!isWaiting()) continue;
    if (!found) {
      if (Services().service.PlayerId().empty()) break;
      if (++unanswered > 1) Screen().SetMMStatus(MMStatus::NoAnswer);  // one may have been asked too soon
      continue;
    }
    unanswered = 0;
    ShowWaiting(*found);
    // Where many wait, the own lobby is not among the newest. Or somebody has come in; whoever is still there at the
    // next look keeps others out. Or nobody ever will: it has ended, as when the service was away for long, or so many
    // from here have left it that neighbours don't find it any more.
    const std::string own = Services().localLobby->LobbyID();
    if (std::none_of(found->begin(), found->end(), [&own](const Lobby& lobby) { return lobby.Id == own; })) {
      const std::optional<Lobby> kept = co_await Services().lobbies.ReconnectToLobbyAsync(own);
      if (!isWaiting()) continue;
      const bool hasGuest = kept && kept->Players.size() > 1;
      if (hasGuest && !std::exchange(hadGuest, true)) continue;
      if (!hasGuest && (!kept || found->size() < static_cast<size_t>(query.Count))) break;
    } else {
      hadGuest = false;
    }
    if (clock.UnscaledTime() >= staysUntil &&
        std::any_of(found->begin(), found->end(), [this](const Lobby& lobby) { return Fits(lobby, false); }))
      break;
  }
  if (isAlone()) connection.GoOffline();
}

// ---------------------------------------------------------------- how far it is

// Only the nearest region says how good this player's own way is. Lobbies that are in others, or say so, are left out.
Task<bool> PvPBootManager::IsNear() {
  const int limit = ConnectionManager::LatencyLimit() / 2;
  if (!_latencies.empty() && _ownLatency <= limit) co_return true;  // as of a moment ago
  std::vector<LatencyResult> results;
  try {
    results = co_await Services().service.MeasureLatency({});
  } catch (const ServiceError& error) {
    log::Message(error.what());
    co_return false;  // the service is away, or busy, for a moment
  }
  _latencies.clear();
  for (const LatencyResult& result : results) _latencies[result.Region] = result.AverageLatencyMs;
  _ownLatency = results.front().AverageLatencyMs;
  log::Message("===>client latency ---> " + std::to_string(_ownLatency));
  Screen().SetConnectionQuality(_ownLatency);
  if (_ownLatency <= limit) co_return true;
  if (_joinTryCount < JoinTryLimit) {
    ++_joinTryCount;
    co_await GetScene().RealSeconds(*this, 0.5f);
  }
  co_return false;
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
