/*
 * Runs matches for two guests, one after another. Advance() drives it: it clears away a finished
 * match, admits callers, drops those who have gone and begins a match once two are waiting.
 * Backfill() runs beside it as a task and fills _tickets, from which ApprovalCheck() decides who
 * may enter. _guests holds players only while they wait, since BeginMatch() moves their links into
 * the match, and _scene is set only while a match runs.
 */
#include "network/matchplay_server.h"

#include "battle/hulls/cruiser.h"
#include "battle/scene/game_end.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/scenes.h"
#include "network/heckles.h"
#include "network/online_service.h"

namespace warfleet::network {

using battle::Faction;

// Unscaled, because a battle may change the time scale, and waiting guests and the queue must keep
// their pace.
static double Now() { return Scenes::Current().GetClock().UnscaledTime(); }
static int AnyNumber() { return Random::Shared().Below(std::numeric_limits<int>::max()); }
static std::string NewId() { return std::to_string(AnyNumber()) + "-" + std::to_string(AnyNumber()); }

MatchplayNetworkServer::MatchplayNetworkServer(OnlineService& service, Place place) : _service(service), _place(std::move(place)), _backfillId(NewId()) {
  const bool isOnlyHere = _place.ip == "127.0.0.1";
  _host = HostMatch(service, {std::nullopt, isOnlyHere ? _place.ip : "0.0.0.0", _place.port});
  log::Message("Starting server at " + _place.ip + ":" + std::to_string(_place.port));
  // Without a key there is no backfill and so no tickets, and ApprovalCheck() doesn't ask for any.
  if (!_place.key.empty()) Backfill();
}

MatchplayNetworkServer::~MatchplayNetworkServer() = default;

void MatchplayNetworkServer::Advance() {
  // Comes before the callers are heard, because ApprovalCheck() turns everyone away while _scene
  // is set.
  if (_scene && _isOver) EndMatch();
  while (std::optional<Caller> caller = _callers.Next(*_host, Now())) ApprovalCheck(*std::move(caller));
  // Drops closed links before the guests are counted, so that no match begins with a player
  // already known to have gone.
  KeepGuests();
  if (!_scene && _guests.size() == 2) BeginMatch();
}

void MatchplayNetworkServer::ApprovalCheck(Caller caller) {
  log::Message("Host ApprovalCheck: connecting client: " + caller.payload.playerName);
  if (_scene) return caller.link->Close("The match is full.");
  // Takes the ticket out of the payload, because BeginMatch() puts the payload into the match
  // record.
  const auto ticket = _tickets.find(std::exchange(caller.payload.ticket, ""));
  if (!_place.key.empty()) {
    if (ticket == _tickets.end()) return caller.link->Close("You have no place in this match.");
    // With a key, the map registered with the service counts, not the one the guest sent.
    caller.payload.playerGameMap = ticket->second;
    _tickets.erase(ticket);
  }
  // Who comes again has lost his first link.
  std::erase_if(_guests, [&](const Caller& guest) {
    if (guest.payload.playerId != caller.payload.playerId) return false;
    guest.link->Close("You have come in again.");
    return true;
  });
  // Counted after the removal above, so that a player who comes again can take back his own place
  // even when two were waiting.
  if (_guests.size() == 2) return caller.link->Close("The match is full.");
  caller.payload.playerNetworkId = _guests.size() + 1;
  _guests.push_back(std::move(caller));
}

// Whoever waits hears each second that the server still knows of him.
void MatchplayNetworkServer::KeepGuests() {
  std::erase_if(_guests, [](const Caller& guest) { return guest.link->GetState() != Link::State::Open; });
  if (Now() - _lastSign < 1) return;
  _lastSign = Now();
  for (const Caller& guest : _guests) guest.link->Send("");
}

void MatchplayNetworkServer::BeginMatch() {
  Caller left = std::move(_guests[0]), right = std::move(_guests[1]);
  _guests.clear();
  // Drops unused tickets, so that they don't carry over to the next match.
  _tickets.clear();
  // The first guest's map is played, limited to 0 to 8: a 12 becomes 8, and a -1 becomes 0.
  const MatchRecord record{left.payload, right.payload, std::clamp(left.payload.playerGameMap, 0, 8)};
  left.link->Send(record.Encode(Faction::Blues));
  right.link->Send(record.Encode(Faction::Reds));
  log::Message("A match begins: " + left.payload.playerName + " against " + right.payload.playerName);

  constexpr Difficulty usual = Difficulty::Hard;  // as most hosts have it, so that a victory is worth the same everywhere
  _statistics.Reset(usual, Faction::Blues);
  // The match gets a bare pointer to this score, so it may be replaced only while no match is
  // running.
  _score = std::make_unique<MatchScore>(_statistics, usual);
  _scene = &Scenes::Current().Make("Match");
  Match& match = _scene->AddObject("Match").Add<Match>();
  match.Begin(std::move(right.link), Match::Role::Server, {.rules = record.Rules(), .seed = static_cast<uint64_t>(AnyNumber()), .score = _score.get()}, std::move(left.link));
  auto& tunnel = match.Add<MatchTunnel>(match, *_score, MatchTunnel::Listeners{[](int, Faction) {}, [] {}, [] {}});
  // Only notes the end, because the event comes from an object in the scene that EndMatch()
  // unloads. Advance() does the rest.
  _ended = match.Ended().Subscribe([this](const MatchEnd&) { _isOver = true; });
  _guestLeft = match.GuestLeft().Subscribe([this, &match, &tunnel](Faction side) {
    battle::Cruiser& cruiser = match.GetBattle().Of(side);
    // Once either cruiser is destroyed the battle is decided, and leaving no longer changes the
    // result.
    if (match.GetBattle().Mine().IsDestroyed() || match.GetBattle().Theirs().IsDestroyed()) return;
    tunnel.SayOpponentLeft();
    _score->SinkAbandoned(cruiser);
  });
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    _sunk[static_cast<int>(side)] = match.GetBattle().Of(side).Destroyed().Subscribe([&match, side](const auto&) {
      constexpr float longestGoodbyeInS = 60;
      battle::FreezeBattlefield(match.GetBattle().Of(battle::Opposite(side)), match.GetBattle().Of(side));
      // A player who stays connected after the battle can't hold the match open for longer than
      // this.
      match.GetScene().DeferReal(match, longestGoodbyeInS, [&match] { match.Leave(); });
    });
  }
}

void MatchplayNetworkServer::EndMatch() {
  // Ended before the scene is unloaded, so that nothing raised meanwhile reaches the handlers,
  // which refer to objects in it.
  for (Subscription* subscription : {&_ended, &_guestLeft, &_sunk[0], &_sunk[1]}) subscription->End();
  Scenes::Current().Unload(*std::exchange(_scene, nullptr));
  Scenes::Current().GetClock().SetTimeScale(1);
  _isOver = false;
  _backfillId = NewId();
  log::Message("Waiting for the next match");
}

// Tells the online service of free places, until two players are on their way.
Task<> MatchplayNetworkServer::Backfill() {
  while (true) {
    const int room = 2 - static_cast<int>(_guests.size());
    if (!_scene && room > 0) {
      try {
        if (_service.PlayerId().empty()) co_await _service.SignIn();
        // One waiting guest means a room of 1 and his map as a condition; with nobody waiting,
        // room is 2 and the map stays open.
        const std::optional<int> map = _guests.empty() ? std::nullopt : std::optional(_guests[0].payload.playerGameMap);
        const std::vector<MatchTicket> players = co_await _service.ApproveBackfill({_place.key, _backfillId, _place.queue, _place.ip, _place.port, room, map});
        for (const MatchTicket& player : players) _tickets[player.Id] = player.Map;
      } catch (const std::exception& exception) {
        // A failed request is only logged. The loop asks again after the pause, so an outage
        // doesn't end the backfill.
        log::Message(std::string("The queue: ") + exception.what());
      }
    }
    for (const double due = Now() + 1; Now() < due;) co_await Scenes::Current().NextFrame();
  }
}

}  // namespace warfleet::network
