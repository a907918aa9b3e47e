#include "network/meeting/matchplay_server.h"

#include "battle/hulls/cruiser.h"
#include "battle/scene/game_end.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/scenes.h"
#include "network/match/heckles.h"
#include "network/meeting/matchplay.h"
#include "network/service/online_service.h"
#include "online/agreed.h"

namespace warfleet::network {

using battle::Faction;

static constexpr int PlayersPerMatch = 2;

static double Now() { return Scenes::Current().GetClock().UnscaledTime(); }
static uint64_t RandomSeed() { return static_cast<uint64_t>(Random::Shared().Below(std::numeric_limits<int>::max())); }

// Returns where to listen: at `listen` or, if that is empty, on the port that players connect to.
static Route RouteToListenAt(const MatchplayNetworkServer::Place& place) {
  const bool isForThisMachine = place.ip == "127.0.0.1";
  const Route usual{.address = isForThisMachine ? place.ip : "0.0.0.0", .port = place.port, .proxy = place.proxy};
  return usual.WithPlace(place.listen);
}

MatchplayNetworkServer::MatchplayNetworkServer(OnlineService& service, Place place) : _place(std::move(place)) {
  _host = HostMatch(service, RouteToListenAt(_place));
  log::Message("Starting server at " + _place.ip + ":" + std::to_string(_place.port));
  if (_place.key.empty()) return;  // players come directly, not from the service's queue
  _backfiller = std::make_unique<MatchplayBackfiller>(
      service, FreePlaces{.Key = _place.key, .Queue = _place.queue, .Ip = _place.ip, .Port = _place.port},
      PlayersPerMatch);
  _backfiller->BeginBackfilling();
}

MatchplayNetworkServer::~MatchplayNetworkServer() = default;

void MatchplayNetworkServer::Advance() {
  if (_scene && _isOver) EndMatch();

  std::vector<Early> early = std::exchange(_early, {});  // CheckTicket() adds those who must go on waiting
  for (Early& player : early) CheckTicket(std::move(player.caller), player.request);
  while (std::optional<Caller> caller = _callers.Next(*_host, Now())) {
    log::Message("Host ApprovalCheck: connecting client: " + caller->payload.playerName);
    ApprovalCheck(*std::move(caller));
  }

  DropGoneGuests();
  SendBackLoneGuest();
  SendKeepAlives();
  if (!_scene && _guests.size() >= PlayersPerMatch) BeginMatch();
}

// Returns whether `player` is avoiding `other`, who recently left before a battle between them had begun.
static bool Avoids(const Caller& player, const Caller& other) {
  const std::vector<std::string>& avoided = player.payload.avoided;
  return std::find(avoided.begin(), avoided.end(), other.payload.playerId) != avoided.end();
}

static void Refuse(const Caller& caller) { caller.link->Close(NameOf(MatchplayConnectStatus::ServerFull)); }

void MatchplayNetworkServer::SendAway(const Caller& guest) {
  _backfiller->RemovePlayerFromMatch(guest.payload.playerId);
  Refuse(guest);
}

void MatchplayNetworkServer::ApprovalCheck(Caller caller) {
  if (_backfiller) return CheckTicket(std::move(caller), _backfiller->NextRequest());
  constexpr size_t maxWaitingGuests = 12;
  if (_guests.size() == maxWaitingGuests) return Refuse(caller);
  Admit(std::move(caller));
}

// The service may announce a player only after they have arrived. So an unknown ticket is checked again in each frame,
// and only counts as invalid once the service has answered the next request.
void MatchplayNetworkServer::KeepOrRefuse(Caller caller, int request) {
  if (_backfiller->IsAnswered(request)) return Refuse(caller);
  _early.push_back({std::move(caller), request});
}

// Admits a player whom the service has sent here, and takes the player's data from the service.
void MatchplayNetworkServer::CheckTicket(Caller caller, int request) {
  if (IsPlaying()) return Refuse(caller);
  const std::optional<MatchTicket> ticket = _backfiller->AddPlayerToMatch(caller.payload.ticket);
  if (!ticket) return KeepOrRefuse(std::move(caller), request);

  ConnectionPayload& player = caller.payload;
  player.playerId = ticket->PlayerId;
  player.playerGameMap = ticket->Map;
  player.playerRating = ticket->Rating.value_or(player.playerRating);
  FindPlaceFor(std::move(caller));
}

// Admits a player if there is room. Guests whom the player avoids are sent away first. If one of the others avoids the
// player, the player is sent away instead.
void MatchplayNetworkServer::FindPlaceFor(Caller player) {
  DropEarlierLinkOf(player.payload.playerId);
  SendAwayGuestsAvoidedBy(player);
  const bool isAvoided = std::ranges::any_of(_guests, [&](const Caller& guest) { return Avoids(guest, player); });
  if (isAvoided) return SendAway(player);
  if (_guests.size() == PlayersPerMatch) return Refuse(player);
  Admit(std::move(player));
}

void MatchplayNetworkServer::Admit(Caller caller) {
  caller.payload.ticket.clear();
  _guests.push_back(std::move(caller));
}

// A player who joins again has lost the first link, so that one is closed. Only the ID from the service counts:
// otherwise, players could disconnect others by claiming their ID.
void MatchplayNetworkServer::DropEarlierLinkOf(const std::string& playerId) {
  const auto isSamePlayer = [&](const Caller& guest) { return guest.payload.playerId == playerId; };
  for (const Caller& guest : _guests) {
    if (isSamePlayer(guest)) guest.link->Close(NameOf(MatchplayConnectStatus::LoggedInAgain));
  }
  std::erase_if(_guests, isSamePlayer);
}

void MatchplayNetworkServer::SendAwayGuestsAvoidedBy(const Caller& player) {
  const auto isAvoided = [&](const Caller& guest) { return Avoids(player, guest); };
  for (const Caller& guest : _guests) {
    if (isAvoided(guest)) SendAway(guest);
  }
  std::erase_if(_guests, isAvoided);
}

// Also drops guests who send anything: the game doesn't, and the data would pile up until their match begins.
void MatchplayNetworkServer::DropGoneGuests() {
  std::string message;
  auto guest = _guests.begin();
  while (guest != _guests.end()) {
    const bool isConnected = guest->link->GetState() == Link::State::Open;
    const bool mayStay = isConnected && !guest->link->Receive(message);
    if (mayStay) {
      ++guest;
      continue;
    }
    if (_backfiller) _backfiller->RemovePlayerFromMatch(guest->payload.playerId);
    guest = _guests.erase(guest);
  }
}

// Sends a lone guest back to the queue if no opponent comes. Others may be waiting there by now, or alone on another
// server.
void MatchplayNetworkServer::SendBackLoneGuest() {
  constexpr double longestAloneInS = 10;
  const bool isAlone = _backfiller && _guests.size() == 1;
  if (!isAlone) _aloneSince = Now();
  if (Now() - _aloneSince <= longestAloneInS) return;
  SendAway(_guests.front());
  _guests.clear();
}

// Tells waiting guests every second that the server is still there, and whether it is busy with another match.
void MatchplayNetworkServer::SendKeepAlives() {
  constexpr double intervalInS = 1;
  if (Now() - _lastKeepAlive < intervalInS) return;
  _lastKeepAlive = Now();
  for (const Caller& guest : _guests) guest.link->Send(_scene ? MatchplayNetworkClient::InLine : "");
}

// Returns a number that grows with everything that is built or hit.
static double ActivityIn(const Match& match, const MatchScore& score) {
  double activity = 0;
  for (const Faction side : {Faction::Blues, Faction::Reds})
    activity += static_cast<double>(score.MaxWorthOf(side)) - match.GetBattle().Of(side).Health();
  return activity;
}

// Ends a match in which nothing happens any more, or that takes too long, because it keeps others from playing.
static void EndWhenDeserted(Match& match, const MatchScore& score, double lastActivity = -1) {
  constexpr float longestIdleInS = 300, longestMatchInS = 3600;
  const double activity = ActivityIn(match, score);
  if (activity == lastActivity || match.SecondsPlayed() > longestMatchInS) return match.Leave();
  match.GetScene().DeferReal(match, longestIdleInS,
                             [&match, &score, activity] { EndWhenDeserted(match, score, activity); });
}

static data::Map ArenaFor(const Caller& left, const Caller& right) {
  constexpr data::Map freeArena = data::Map::PracticeWreckyards;
  const data::Map wanted = data::ArenaAt(left.payload.playerGameMap);
  const bool isWantedByBoth = wanted == data::ArenaAt(right.payload.playerGameMap);
  return isWantedByBoth ? wanted : freeArena;
}

void MatchplayNetworkServer::BeginMatch() {
  Caller left = std::move(_guests[0]), right = std::move(_guests[1]);
  _guests.erase(_guests.begin(), _guests.begin() + PlayersPerMatch);
  for (Caller* const player : {&left, &right}) player->payload.avoided.clear();  // not for the opponent's eyes
  left.payload.playerNetworkId = 1;
  right.payload.playerNetworkId = 2;
  if (_backfiller) _backfiller->StopBackfill();

  _record = {left.payload, right.payload, ArenaFor(left, right)};
  left.link->Send(_record.Encode(Faction::Blues));
  right.link->Send(_record.Encode(Faction::Reds));
  log::Message("A match begins: " + left.payload.playerName + " against " + right.payload.playerName);
  Play(std::move(left.link), std::move(right.link));
}

static MatchScore& MakeScore(Scene& scene) {
  constexpr Difficulty difficulty = Difficulty::Hard;  // as on most hosts, so that a victory is worth the same
  auto& leftStatistics = scene.Make<battle::DestructionStatistics>();
  leftStatistics.Reset(difficulty, Faction::Blues);
  return scene.Make<MatchScore>(leftStatistics, difficulty);
}

void MatchplayNetworkServer::Play(std::unique_ptr<Link> left, std::unique_ptr<Link> right) {
  _scene = &Scenes::Current().Make("Match");
  MatchScore& score = MakeScore(*_scene);  // before the battle, which it must outlive
  Match& match = _scene->AddObject("Match").Add<Match>();
  const battle::BattleSetup setup{.rules = _record.Rules(), .seed = RandomSeed(), .score = &score};
  match.Begin(std::move(right), Match::Role::Server, setup, /*leftGuestLink=*/std::move(left));
  const MatchTunnel::Listeners nobody{
      .heckled = [](int, Faction) {}, .statisticsReady = [] {}, .opponentHasLeft = [] {}};
  auto& tunnel = match.Add<MatchTunnel>(match, score, nobody);
  EndWhenDeserted(match, score);
  ListenTo(match, tunnel, score);
}

void MatchplayNetworkServer::ListenTo(Match& match, MatchTunnel& tunnel, MatchScore& score) {
  _ended = match.Ended().Subscribe([this, &match, begunAt = Now()](const MatchEnd&) {
    _isOver = true;
    ReportAbsentPlayers(match, begunAt);
  });
  _guestLeft = match.GuestLeft().Subscribe([this, &match, &tunnel, &score](Faction side) {
    if (match.GetBattle().IsDecided()) return;
    tunnel.SayOpponentLeft(_record.Of(side).playerName);
    score.SinkAbandoned(match.GetBattle().Of(side));
  });
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    _sunk[static_cast<int>(side)] =
        match.GetBattle().Of(side).Destroyed().Subscribe([this, &match, side](const auto&) { OnSunk(match, side); });
  }
}

// Reports the players who have kept their opponent waiting in vain for the match to begin.
void MatchplayNetworkServer::ReportAbsentPlayers(const Match& match, double begunAt) {
  constexpr double patienceInS = 15;  // most players are ready in half that time
  if (!_backfiller || match.HasBegun() || Now() - begunAt < patienceInS) return;
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    if (!match.IsPlayerReady(side)) _backfiller->ReportAbsent(_record.Of(side).playerId);
  }
}

void MatchplayNetworkServer::OnSunk(Match& match, Faction loser) {
  constexpr float longestGoodbyeInS = 60;
  const Faction winner = battle::Opposite(loser);
  if (_backfiller && match.SecondsPlayed() > online::MatchCountsAfterInS)
    _backfiller->ReportVictory(_record.Of(winner).playerId, _record.Of(loser).playerId);
  battle::FreezeBattlefield(match.GetBattle().Of(winner), match.GetBattle().Of(loser));
  match.GetScene().DeferReal(match, longestGoodbyeInS, [&match] { match.Leave(); });
}

void MatchplayNetworkServer::EndMatch() {
  for (Subscription* subscription : {&_ended, &_guestLeft, &_sunk[0], &_sunk[1]}) subscription->End();
  Scenes::Current().Unload(*std::exchange(_scene, nullptr));
  Scenes::Current().GetClock().SetTimeScale(1);
  _isOver = false;
  if (_backfiller) _backfiller->BeginBackfilling();
  log::Message("Waiting for the next match");
}

}  // namespace warfleet::network
