/*
 * Brings a guest into a match: it finds a match server through the online service, and it asks a
 * host or server for admission over a link. ConnectionMethodMatchmaker has ClientGameManager sign
 * in and MatchplayMatchmaker request a ticket, which is polled until the service decides; the
 * address and the player's encoded data then go into the connection setup. MatchplayNetworkClient
 * sends such data and waits for the match record. The waits are coroutines, so a cancellation can
 * come in between, and state such as `_isMatchmaking` is read again after them.
 */
#include "network/meeting/matchplay.h"

#include <fmt/format.h>

#include "core/services.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/objects/scenes.h"
#include "network/meeting/callers.h"
#include "network/meeting/matchmaking_screen.h"
#include "network/service/online_service.h"

namespace warfleet::network {

// Defined here because the header only declares Link, and std::unique_ptr needs the whole type to
// destroy it.
MatchplayNetworkClient::MatchplayNetworkClient() = default;
MatchplayNetworkClient::~MatchplayNetworkClient() { DisconnectClient(); }

Task<MatchRecord> MatchplayNetworkClient::Connect(std::unique_ptr<Link> link, std::string connectionData) {
  _link = std::move(link);
  _link->Send(connectionData);
  const std::string answer = co_await WaitForAnswer();
  const std::optional<MatchRecord> record = MatchRecord::Decode(answer);
  if (!record)  // a host with another version answers with that version
    throw Disconnected({.Reason = ConnectStatus::IncompatibleBuildType, .Version = CompareWithOwn(answer)},
                       "the host's game has another version");
  co_return *record;
}

Task<std::string> MatchplayNetworkClient::WaitForAnswer() {
  const Clock& clock = Scenes::Current().GetClock();
  // Measures silence and not the whole wait. Every message moves it forward, also an empty one, so
  // a player can stay in line for as long as the server keeps sending.
  double lastHeard = clock.UnscaledTime();
  std::string answer;
  while (true) {
    const Link::State state = _link->GetState();  // read first, so that nothing sent before the end is lost
    if (_link->Receive(answer)) {
      lastHeard = clock.UnscaledTime();
      _isAnswered = true;
      _isInLine = answer == InLine;
      const bool mustWait = _isInLine || answer.empty();  // servers send an empty text until an opponent comes
      if (!mustWait) co_return answer;
      // Reads all waiting messages before the state is checked or a frame passes.
      continue;
    }
    if (state != Link::State::Open) throw Disconnected(DisconnectReason::Of(*_link), _link->Reason());
    if (clock.UnscaledTime() - lastHeard > Callers::TimeoutInS)
      throw Disconnected({ConnectStatus::Timeout}, "the host does not answer");
    co_await Scenes::Current().NextFrame();
  }
}

// Leaves `_link` null, so that the destructor no longer closes the link that now belongs to the
// caller.
std::unique_ptr<Link> MatchplayNetworkClient::TakeLink() { return std::move(_link); }

void MatchplayNetworkClient::DisconnectClient() {
  if (_link) _link->Close(NameOf(ConnectStatus::UserRequestedDisconnect));
  EndTasks();
}

// ToMultiplayQueue() uses the enum value as the index, so the entries must keep the order of
// GameQueue: Competitive is 1 and finds the second entry.
static constexpr std::pair<GameQueue, std::string_view> Queues[] = {{GameQueue::Casual, "casual-queue"},
                                                                    {GameQueue::Competitive, "competetive-queue"}};

std::string GameInfo::ToSceneName() const { return NameOf(map); }

std::string GameInfo::ToMultiplayQueue() const { return std::string(Queues[static_cast<size_t>(gameQueue)].second); }

GameQueue GameInfo::ToGameQueue(std::string_view multiplayQueue) {
  for (const auto& [queue, name] : Queues) {
    if (name == multiplayQueue) return queue;
  }
  log::Warning("No QueuePreference that maps to  " + std::string(multiplayQueue));
  return GameQueue::Casual;
}

MatchplayUser::MatchplayUser(std::string name, std::string authId)
    : Data(ConnectionPayload::OfThisDevice(std::move(name))) {
  Data.playerId = std::move(authId);
  GamePreferences.map = data::ArenaAt(Data.playerGameMap);
}

std::string MatchplayUser::ToText() const {
  return fmt::format("{} ({}), in {}, {}", Data.playerName, Data.playerId, GamePreferences.ToSceneName(),
                     NameOf(GamePreferences.gameQueue));
}

static MatchmakingResult ResultOf(const MatchTicket& ticket) {
  if (ticket.Status == MatchTicket::Assignment::Found)
    return {MatchmakerPollingResult::Success, ticket.Message, ticket.Ip, ticket.Port, ticket.Id};
  // Also reached with a ticket still in progress after a cancellation; Matchmake() then replaces
  // this result.
  return {MatchmakerPollingResult::MatchAssignmentError, "No match server was assigned: " + ticket.Message};
}

Task<MatchmakingResult> MatchplayMatchmaker::Matchmake(std::string queue, GameInfo wishes) {
  log::Message("===> QueueName ---> " + queue);
  _isMatchmaking = true;
  const MatchmakingResult result = co_await FindServer(std::move(queue), wishes);
  // Has to be read before the next line resets the flag. A cancellation wins even if a server was
  // found in the same moment, because the ticket has been given back.
  const bool wasCancelled = !_isMatchmaking;  // CancelMatchmaking() has reset it in the meantime
  _isMatchmaking = false;
  if (wasCancelled)
    co_return MatchmakingResult{MatchmakerPollingResult::TicketCancellationError, "Cancelled Matchmaking"};
  co_return result;
}

// Treats a refusal as if the service were unavailable, because the service may have restarted and no longer know the
// player.
Task<MatchmakingResult> MatchplayMatchmaker::FindServer(std::string queue, GameInfo wishes) {
  MatchmakingResult failure{.result = MatchmakerPollingResult::TicketCreationError, .isServiceUnavailable = true};
  try {
    const Completion<MatchTicket> requested = _service.CreateTicket(std::move(queue), static_cast<int>(wishes.map));
    // Stored before the wait, so that a cancellation can return a ticket whose creation is still
    // pending.
    _ticket = requested;  // for CancelMatchmaking()
    const MatchTicket created = co_await requested;
    failure.result = MatchmakerPollingResult::TicketRetrievalError;  // if the next step fails
    const MatchTicket assigned = co_await WaitForAssignment(created.Id);
    co_return ResultOf(assigned);
  } catch (const std::exception& exception) {
    failure.resultMessage = exception.what();
  }
  co_return failure;
}

Task<MatchTicket> MatchplayMatchmaker::WaitForAssignment(std::string ticketId) {
  MatchTicket ticket;
  while (_isMatchmaking) {
    ticket = co_await _service.GetTicket(ticketId);
    const bool isDecided = ticket.Status != MatchTicket::Assignment::InProgress;
    // The flag may have changed during the request, and a cancelled search must not write to the
    // screen.
    if (isDecided || !_isMatchmaking) break;

    // Looked up in each round, because the screen may be removed during a pause.
    MatchmakingScreenController* const screen = MatchmakingScreenController::Instance();
    const bool areServersBusy = !ticket.Message.empty();  // waiting players only get a message if the servers are busy
    if (screen) screen->SetMMStatus(areServersBusy ? MMStatus::WatersTaken : MMStatus::LookingVictim);
    co_await Pause(*this, 1);
  }
  co_return ticket;
}

void MatchplayMatchmaker::CancelMatchmaking() {
  // A second call finds the flag false and the ticket empty and does nothing, which lets the
  // destructor call this whether or not the search was cancelled before.
  if (std::exchange(_isMatchmaking, false)) log::Message("Cancelling the search for a server");
  // Returns the ticket, because a server may already be waiting for the player.
  if (_ticket) _service.GiveBack(*std::exchange(_ticket, std::nullopt));
}

Task<MatchmakingResult> ClientGameManager::GetMatchAsync(MatchplayUser user) {
  const AuthState state = co_await _authentication.DoAuth();
  if (state != AuthState::Authenticated)
    co_return MatchmakingResult{.result = MatchmakerPollingResult::TicketCreationError,
                                .resultMessage = "The player is not signed in.",
                                .isServiceUnavailable = true};  // the search will sign in again
  log::Message("Beginning Matchmaking with " + user.ToText());
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  // The queue comes from the game model; of the preferences passed along, FindServer() uses only
  // the map.
  co_return co_await _matchmaker.Matchmake(game.QueueName, user.GamePreferences);
}

ConnectionMethodMatchmaker::ConnectionMethodMatchmaker(ConnectionSetup& setup, OnlineService& service,
                                                       ProfileManager& profileManager, std::string playerName,
                                                       std::vector<std::string> avoided)
    : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)),
      _manager(*Services::Current().authentication, service),
      _avoided(std::move(avoided)) {}

Task<> ConnectionMethodMatchmaker::SetupClientConnectionAsync() {
  const MatchmakingResult match = co_await _manager.GetMatchAsync(MatchplayUser(_playerName, GetPlayerId()));
  // Tested first, because these results also carry an error code and would otherwise be thrown as
  // a plain runtime error without a reason.
  if (match.isServiceUnavailable) throw Disconnected({ServiceUnavailable}, match.resultMessage);
  if (match.result != MatchmakerPollingResult::Success)
    throw std::runtime_error(NameOf(match.result) + ": " + match.resultMessage);

  ConnectionPayload player = ConnectionPayload::OfThisDevice(_playerName);
  player.playerId = GetPlayerId();
  player.ticket = match.ticket;
  player.avoided = _avoided;
  // Encoded last, as a field set afterwards would not be part of the data.
  _setup.connectionData = player.Encode();
  _setup.route = {.address = match.ip, .port = match.port};
}

}  // namespace warfleet::network
