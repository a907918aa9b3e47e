// A guest's way into a match; and the second way to one: not through another player's device, but to a server of the
// operators that has room for two. Players wait for it in a queue of the online service.
#pragma once

#include "data/content/levels.h"
#include "network/match/match_record.h"
#include "network/meeting/connection_methods.h"
#include "network/meeting/connection_status.h"
#include "network/service/authentication.h"

namespace warfleet {
class Link;
}

namespace warfleet::network {

// Asks a host, or a server, to be let in.
class MatchplayNetworkClient final : public TaskOwner {
 public:
  MatchplayNetworkClient();
  ~MatchplayNetworkClient() override;

  // Says who comes, and goes on with who plays against whom. Throws Disconnected.
  Task<MatchRecord> Connect(std::unique_ptr<Link> link, std::string connectionData);
  std::unique_ptr<Link> TakeLink();
  void DisconnectClient();  // the player has thought better of it

  static constexpr std::string_view InLine = "in line";  // says a server while others play there
  bool IsInLine() const { return _isInLine; }
  bool IsAnswered() const { return _isAnswered; }  // somebody is there

 private:
  std::unique_ptr<Link> _link;
  bool _isInLine = false, _isAnswered = false;
};

enum class GameQueue { Casual, Competitive };
inline const char* NamesOf(GameQueue) { return "Casual Competitive"; }

// What a player would like to play.
struct GameInfo {
  data::Map map{};
  network::GameQueue gameQueue = GameQueue::Casual;
  static constexpr int MaxUsers = 2;

  std::string ToSceneName() const;
  std::string ToMultiplayQueue() const;
  static network::GameQueue ToGameQueue(std::string_view multiplayQueue);  // casual, when there is no such queue
};

// The player of this device.
struct MatchplayUser {
  MatchplayUser(std::string name, std::string authId);
  std::string ToText() const;  // for the log
  ConnectionPayload Data;
  GameInfo GamePreferences;
};

enum class MatchmakerPollingResult {
  Success,
  TicketCreationError,
  TicketCancellationError,
  TicketRetrievalError,
  MatchAssignmentError
};
inline const char* NamesOf(MatchmakerPollingResult) {
  return "Success TicketCreationError TicketCancellationError TicketRetrievalError MatchAssignmentError";
}

struct MatchmakingResult {
  MatchmakerPollingResult result = MatchmakerPollingResult::Success;
  std::string resultMessage;
  std::string ip;
  uint16_t port = 0;
  std::string ticket;  // lets the player in there
  bool isServiceAway = false;
};

class MatchplayMatchmaker final : public TaskOwner {
 public:
  explicit MatchplayMatchmaker(OnlineService& service) : _service(service) {}
  ~MatchplayMatchmaker() override { CancelMatchmaking(); }

  // Goes on when a server has a place, or when there will be none. Never throws.
  Task<MatchmakingResult> Matchmake(std::string queue, GameInfo wishes);
  void CancelMatchmaking();
  bool IsMatchmaking() const { return _isMatchmaking; }

 private:
  OnlineService& _service;
  std::optional<Completion<MatchTicket>> _ticket;  // the last that was asked for
  bool _isMatchmaking = false;
};

// What a player needs to get to a server: he signs in, waits in the queue, and hears where to go.
class ClientGameManager final : public TaskOwner {
 public:
  ClientGameManager(IAuthentication& authentication, OnlineService& service)
      : _authentication(authentication), _matchmaker(service) {}
  Task<MatchmakingResult> GetMatchAsync(MatchplayUser user);
  void CancelMatchmaking() { _matchmaker.CancelMatchmaking(); }
  bool IsMatchmaking() const { return _matchmaker.IsMatchmaking(); }

 private:
  AuthenticationWrapper _authentication;
  MatchplayMatchmaker _matchmaker;
};

class ConnectionMethodMatchmaker final : public ConnectionMethodBase {
 public:
  ConnectionMethodMatchmaker(ConnectionSetup& setup, OnlineService& service, ProfileManager& profileManager,
                             std::string playerName, std::vector<std::string> avoided);
  Task<> SetupHostConnectionAsync() override { throw std::logic_error("The server is the host."); }
  Task<> SetupClientConnectionAsync() override;

 private:
  ClientGameManager _manager;
  const std::vector<std::string> _avoided;
};

}  // namespace warfleet::network
