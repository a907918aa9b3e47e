/*
 * Gets a player onto a match server. It puts a ticket in the service's queue, then asks for its
 * state until it is decided. The decided ticket gives the address for the route and the ID for the
 * connection payload.
 */
#include "network/matchplay.h"

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/log.h"
#include "engine/scenes.h"
#include "network/online_service.h"

namespace warfleet::network {

Task<MatchTicket> MatchplayMatchmaker::Matchmake(std::string queue, int map) {
  constexpr double ticketCooldownInS = 1;
  log::Message("===> QueueName ---> " + queue);
  _isMatchmaking = true;
  const MatchTicket created = co_await _service.CreateTicket(std::move(queue), map);
  _lastUsedTicket = created.Id;
  const Clock& clock = Scenes::Current().GetClock();
  while (true) {
    const MatchTicket ticket = co_await _service.GetTicket(_lastUsedTicket);
    if (ticket.Status != MatchTicket::Assignment::InProgress) {
      // Cleared for failures too, so that a later CancelMatchmaking() leaves a decided ticket
      // alone.
      _isMatchmaking = false;
      if (ticket.Status != MatchTicket::Assignment::Found) throw std::runtime_error("No server: " + ticket.Message);
      co_return ticket;
    }
    // Unscaled time keeps the pause at one second even if the game's time scale changes.
    for (const double due = clock.UnscaledTime() + ticketCooldownInS; clock.UnscaledTime() < due;) co_await Scenes::Current().NextFrame();
  }
}

void MatchplayMatchmaker::CancelMatchmaking() {
  // The exchange clears the flag, so a second call, such as the destructor's, doesn't delete the
  // ticket again.
  if (!std::exchange(_isMatchmaking, false) || _lastUsedTicket.empty()) return;
  log::Message("Cancelling the search for a server");
  _service.DeleteTicket(_lastUsedTicket);
}

Task<> ConnectionMethodMatchmaker::SetupClientConnectionAsync() {
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  const MatchTicket ticket = co_await _matchmaker.Matchmake(game.QueueName, game.GameMap);
  SetConnectionPayload(GetPlayerId(), _playerName, ticket.Id);
  _setup.route = {std::nullopt, ticket.Ip, ticket.Port};
}

}  // namespace warfleet::network
