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

// ---------------------------------------------------------------- admission

MatchplayNetworkClient::MatchplayNetworkClient() = default;
MatchplayNetworkClient::~MatchplayNetworkClient() { DisconnectClient(); }

Task<MatchRecord> MatchplayNetworkClient::Connect(std::unique_ptr<Link> link, std::string connectionData) {
  const Clock& clock = Scenes::Current().GetClock();
  _link = std::move(link);
  _link->Send(connectionData);
  double lastHeard = clock.UnscaledTime();
  std::string answer;
  while (answer.empty()) {
    const Link::State state = _link->GetState();
    if (_link->Receive(answer)) {
      lastHeard = clock.UnscaledTime();  // if the answer is empty, a server is waiting for the opponent
      _isAnswered = true;
      _isInLine = answer == InLine;
      if (_isInLine) answer.clear();
      continue;
    }
    if (state != Link::State::Open) throw Disconnected(DisconnectReason::Of(*_link), _link->Reason());
    if (clock.UnscaledTime() - lastHeard > Callers::TimeoutInS)
      throw Disconnected({ConnectStatus::Timeout}, "the host does not answer");
    co_await Scenes::Current().NextFrame();
  }
  const std::optional<MatchRecord> record = MatchRecord::Decode(answer);
  if (!record)
    throw Disconnected({ConnectStatus::IncompatibleBuildType, {}, CompareWithOwn(answer)},
                       "the host's game has another version");
  co_return *record;
}

std::unique_ptr<Link> MatchplayNetworkClient::TakeLink() { return std::move(_link); }

void MatchplayNetworkClient::DisconnectClient() {
  if (_link) _link->Close(NameOf(ConnectStatus::UserRequestedDisconnect));
  EndTasks();
}

// ---------------------------------------------------------------- players and their preferences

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

// ---------------------------------------------------------------- the queue

Task<MatchmakingResult> MatchplayMatchmaker::Matchmake(std::string queue, GameInfo wishes) {
  using enum MatchmakerPollingResult;
  constexpr double ticketCooldownInS = 1;
  log::Message("===> QueueName ---> " + queue);
  _isMatchmaking = true;
  const Clock& clock = Scenes::Current().GetClock();
  MatchmakingResult result{TicketCreationError};
  try {
    const Completion<MatchTicket> asked = _service.CreateTicket(std::move(queue), static_cast<int>(wishes.map));
    _ticket = asked;
    const MatchTicket created = co_await asked;
    result.result = TicketRetrievalError;
    while (_isMatchmaking) {
      const MatchTicket ticket = co_await _service.GetTicket(created.Id);
      if (!_isMatchmaking) break;
      if (ticket.Status == MatchTicket::Assignment::Found) {
        _isMatchmaking = false;
        co_return MatchmakingResult{Success, ticket.Message, ticket.Ip, ticket.Port, ticket.Id};
      }
      if (ticket.Status != MatchTicket::Assignment::InProgress) {
        _isMatchmaking = false;
        co_return MatchmakingResult{MatchAssignmentError, "No match server was assigned: " + ticket.Message};
      }
      if (MatchmakingScreenController* const screen = MatchmakingScreenController::Instance())
        screen->SetMMStatus(ticket.Message.empty() ? MMStatus::LookingVictim : MMStatus::WatersTaken);
      for (const double due = clock.UnscaledTime() + ticketCooldownInS; clock.UnscaledTime() < due;)
        co_await Scenes::Current().NextFrame();
    }
  } catch (const std::exception& exception) {
    result.resultMessage = exception.what();
    result.isServiceUnavailable = true;  // or the service has restarted, and no longer knows the player
  }
  // After a cancellation, the last query may have failed only because the ticket had already been returned.
  const bool wasCancelled = !std::exchange(_isMatchmaking, false);
  if (wasCancelled) result = {TicketCancellationError, "Cancelled Matchmaking"};
  co_return result;
}

void MatchplayMatchmaker::CancelMatchmaking() {
  if (std::exchange(_isMatchmaking, false)) log::Message("Cancelling the search for a server");
  // Returns the ticket, because a server may already be waiting for the player.
  if (_ticket) _service.GiveBack(*std::exchange(_ticket, std::nullopt));
}

Task<MatchmakingResult> ClientGameManager::GetMatchAsync(MatchplayUser user) {
  const AuthState state = co_await _authentication.DoAuth();
  if (state != AuthState::Authenticated)
    co_return MatchmakingResult{.result = MatchmakerPollingResult::TicketCreationError,
                                .resultMessage = "The player is not signed in.",
                                .isServiceUnavailable = true};
  log::Message("Beginning Matchmaking with " + user.ToText());
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  const MatchmakingResult result = co_await _matchmaker.Matchmake(game.QueueName, user.GamePreferences);
  co_return result;
}

ConnectionMethodMatchmaker::ConnectionMethodMatchmaker(ConnectionSetup& setup, OnlineService& service,
                                                       ProfileManager& profileManager, std::string playerName,
                                                       std::vector<std::string> avoided)
    : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)),
      _manager(*Services::Current().authentication, service),
      _avoided(std::move(avoided)) {}

Task<> ConnectionMethodMatchmaker::SetupClientConnectionAsync() {
  MatchplayUser user(_playerName, GetPlayerId());
  const MatchmakingResult match = co_await _manager.GetMatchAsync(user);
  if (match.isServiceUnavailable) throw Disconnected({ConnectStatus::Reconnecting}, match.resultMessage);
  if (match.result != MatchmakerPollingResult::Success)
    throw std::runtime_error(NameOf(match.result) + ": " + match.resultMessage);
  user.Data.playerId = GetPlayerId();  // the ID is only known after signing in
  user.Data.ticket = match.ticket;
  user.Data.avoided = _avoided;
  _setup.connectionData = user.Data.Encode();
  _setup.route = {std::nullopt, match.ip, match.port};
}

}  // namespace warfleet::network
