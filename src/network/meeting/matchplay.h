// Lets a guest join a match. Also finds a match server for players who wait in the online service's queue.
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

// Asks a host or a match server for admission.
class MatchplayNetworkClient final : public TaskOwner {
 public:
  MatchplayNetworkClient();
  ~MatchplayNetworkClient() override;

  // Introduces the player, then waits for the record of the match and returns it. Throws Disconnected.
  Task<MatchRecord> Connect(std::unique_ptr<Link> link, std::string connectionData);
  std::unique_ptr<Link> TakeLink();
  void DisconnectClient();  // when the player cancels

  static constexpr std::string_view InLine = "in line";  // a server's message while it is busy with another match
  bool IsInLine() const { return _isInLine; }
  bool IsAnswered() const { return _isAnswered; }  // the host or server has responded

 private:
  Task<std::string> WaitForAnswer();  // skips the messages that a server sends while the player has to wait
  std::unique_ptr<Link> _link;
  bool _isInLine = false, _isAnswered = false;
};

enum class GameQueue { Casual, Competitive };

// The arena and the queue that a player has chosen.
struct GameInfo {
  data::Map map{};
  network::GameQueue gameQueue = GameQueue::Casual;
  static constexpr int MaxUsers = 2;

  std::string ToSceneName() const;
  std::string ToMultiplayQueue() const;
  static network::GameQueue ToGameQueue(std::string_view multiplayQueue);  // Casual if the queue is unknown
};

// The local player.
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

struct MatchmakingResult {
  MatchmakerPollingResult result = MatchmakerPollingResult::Success;
  std::string resultMessage;
  std::string ip;
  uint16_t port = 0;
  std::string ticket;  // admits the player to that server
  bool isServiceUnavailable = false;
};

class MatchplayMatchmaker final : public TaskOwner {
 public:
  explicit MatchplayMatchmaker(OnlineService& service) : _service(service) {}
  ~MatchplayMatchmaker() override { CancelMatchmaking(); }

  // Waits until a server has room, or the search has failed. Never throws.
  Task<MatchmakingResult> Matchmake(std::string queue, GameInfo wishes);
  void CancelMatchmaking();
  bool IsMatchmaking() const { return _isMatchmaking; }

 private:
  Task<MatchmakingResult> FindServer(std::string queue, GameInfo wishes);
  // Returns the ticket once the service has found a server or given up, or when the player has cancelled.
  Task<MatchTicket> WaitForAssignment(std::string ticketId);
  OnlineService& _service;
  std::optional<Completion<MatchTicket>> _ticket;  // the latest one requested
  bool _isMatchmaking = false;
};

// Finds a server for the player: signs in, waits in the queue, and returns the server's address.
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
