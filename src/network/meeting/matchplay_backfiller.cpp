#include "network/meeting/matchplay_backfiller.h"

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/scenes.h"
#include "online/hash.h"

namespace warfleet::network {

static std::string NewId() {
  const auto number = [] { return std::to_string(Random::Shared().Below(std::numeric_limits<int>::max())); };
  return number() + "-" + number();
}

void MatchplayBackfiller::BeginBackfilling() {
  EndTasks();
  _place.Id = NewId();
  _players.clear();
  _onTheirWay.clear();
  log::Message("Starting backfill Server: 0/" + std::to_string(_maxPlayers));
  BackfillLoop();
}

void MatchplayBackfiller::ReportVictory(std::string winner, std::string loser) {
  _victory = _place;
  _victory->Count = 0;
  _victory->Played = {winner, std::move(loser)};
  _victory->Won = std::move(winner);
  BackfillLoop();
}

static auto WithTicket(const std::string& id) {
  return [&id](const MatchTicket& ticket) { return ticket.Id == id; };
}

std::optional<MatchTicket> MatchplayBackfiller::AddPlayerToMatch(const std::string& ticket) {
  const std::string hash = online::HashOf(ticket);  // the service doesn't tell servers the tickets themselves
  const auto found = std::find_if(_onTheirWay.begin(), _onTheirWay.end(), WithTicket(hash));
  if (found == _onTheirWay.end()) return std::nullopt;
  const MatchTicket player = *found;
  _onTheirWay.erase(found);
  RemovePlayerFromMatch(player.PlayerId);  // if they join a second time
  _players.push_back(player);
  return player;
}

void MatchplayBackfiller::RemovePlayerFromMatch(const std::string& playerId) {
  std::erase_if(_players, [&](const MatchTicket& player) { return player.PlayerId == playerId; });
}

Task<> MatchplayBackfiller::BackfillLoop() {
  while (true) {
    // The result comes first, so that the players' ratings are up to date when they return to the queue.
    if (_victory) co_await SendVictory();
    if (NeedsPlayers()) co_await RequestPlayers();
    co_await Pause(*this, 1);
  }
}

// Logs why a request has failed, or that it succeeds again. The requests are repeated every second, so this only logs
// what is new.
static void LogOutcome(const std::string& failure, std::string& lastFailure) {
  if (failure == lastFailure) return;
  log::Message(failure.empty() ? "The online service answers again" : failure);
  lastFailure = failure;
}

Task<> MatchplayBackfiller::SendVictory() {
  std::string failure;
  try {
    co_await _service.ApproveBackfill(*_victory);
    _victory.reset();
  } catch (const std::exception& exception) {
    failure = std::string("The result of the last match could not be reported yet: ") + exception.what();
  }
  LogOutcome(failure, _lastVictoryFailure);
}

Task<> MatchplayBackfiller::RequestPlayers() {
  const int request = ++_requests;  // its number, with which IsAnswered() can tell when it has ended
  std::string failure;
  try {
    UpdatePlace();
    const std::vector<MatchTicket> onTheirWay = co_await _service.ApproveBackfill(_place);
    _place.Absent.clear();  // they have been reported
    Approve(onTheirWay);
  } catch (const std::exception& exception) {
    failure = std::string("Cannot get players from the queue: ") + exception.what();
  }
  LogOutcome(failure, _lastRequestFailure);
  _answered = request;  // also after a failure, so that nobody waits for the answer forever
}

void MatchplayBackfiller::UpdatePlace() {
  _place.Count = _maxPlayers - MatchPlayerCount();
  _place.Map = _players.empty() ? std::nullopt : std::optional(_players.front().Map);
  _place.Arrived.clear();
  for (const MatchTicket& player : _players) _place.Arrived.push_back(player.Id);
}

// Leaves out players who have arrived while the request was pending.
void MatchplayBackfiller::Approve(const std::vector<MatchTicket>& onTheirWay) {
  _onTheirWay.clear();
  for (const MatchTicket& ticket : onTheirWay) {
    if (std::none_of(_players.begin(), _players.end(), WithTicket(ticket.Id))) _onTheirWay.push_back(ticket);
  }
}

}  // namespace warfleet::network
