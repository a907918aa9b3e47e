// Connects this device to a match, as host or as guest. On success it provides a link to the other device and the
// record of both players; otherwise it raises Failed().
#pragma once

#include <memory>
#include <optional>

#include "engine/base/event.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "network/match/match_record.h"
#include "network/meeting/callers.h"
#include "network/meeting/update_runner.h"

namespace warfleet::network {

class MatchplayNetworkClient;

class ConnectionManager final : public Component, public INetworkObject {
 public:
  static constexpr int MaxConnectedPlayers = 2;
  static constexpr const char* DefaultIP = "127.0.0.1";
  static constexpr uint16_t DefaultPort = 7777;

  enum class State { Offline, ClientConnecting, ClientConnected, ClientReconnecting, StartingHost, Hosting };

  static ConnectionManager* Instance();  // null in the menus
  static int LatencyLimit();             // round trip between the two devices, in ms

  // These do nothing unless the state is Offline.
  void StartHostLobby(std::string playerName);
  void StartClientLobby(std::string playerName);
  void StartHostIp(std::string playerName, std::string address, uint16_t port);
  void StartClientIp(std::string playerName, std::string address, uint16_t port);
  void StartMatch(std::string playerName);  // on a match server that the online service chooses

  // Lets a guest who has lost the host try to join again, in the same way as before. The game doesn't use this yet,
  // because hosts let nobody back in: a battle doesn't go on without one of its players.
  void Reconnect();
  int NbReconnectAttempts() const { return nbReconnectAttempts; }

  State GetState() const { return _state; }
  const Event<State>& StateChanged() const { return _stateChanged; }
  // Returns whether the devices are connected through a relay. Only a relay can tell which of them has gone silent.
  bool IsRelayed() const;
  std::string RelayedMatchId() const;  // the match's ID at the service; empty without a relay
  bool IsHost() const { return _state == State::StartingHost || _state == State::Hosting; }

  bool IsAnswered() const;  // the host or server has responded, though the opponent may still be missing
  bool IsInLine() const;    // the server has responded, but is busy with another match

  // Both players of the match; empty until an opponent is found.
  const std::optional<MatchRecord>& Record() const { return _record; }
  bool HasOpponent() const { return _record.has_value(); }
  const Event<>& OpponentFound() const { return _opponentFound; }
  // Handles the loss of an opponent before the battle has begun; the search goes on. Opponents who are to blame,
  // because they left or sent invalid data, are avoided for a while.
  void LoseOpponent(bool isBlamed, const std::string& reason);
  const Event<bool>& OpponentLost() const { return _opponentLost; }  // true: the opponent is to blame
  bool Avoids(const std::string& playerId) const;
  // Raised on the host after turning away a guest whose arena costs less than the host's. Passes the guest's arena.
  const Event<data::Map>& CheaperArenaRejected() const { return _cheaperArenaRejected; }
  const Event<OtherVersion>& OtherVersionRejected() const { return _callers.VersionRejected(); }
  const Event<std::exception_ptr>& Failed() const { return _failed; }
  const std::exception_ptr& Failure() const { return _failure; }  // of the latest attempt, or null
  std::unique_ptr<Link> TakeLink() { return std::move(_link); }   // for the battle

  void LockLobby();
  void LeaveLobby();
  void GoOffline();
  void DestroyNetworkObject() override;

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void OnRemoved() override;

 private:
  Task<> StartHost(std::unique_ptr<ConnectionMethodBase> method);
  Task<> StartClient(std::unique_ptr<ConnectionMethodBase> method);
  Task<> AskToJoin(ConnectionMethodBase& method);
  Task<> AskAgain();
  Task<std::exception_ptr> JoinAgain(std::string lobbyId);  // completes with the failure, or null if it succeeded
  void ReceiveGuests();
  void Approve(Caller caller);
  void BeginMatch(ConnectionPayload own, Caller guest, data::Map map);
  void CorrectAndCheck(MatchRecord& record) const;
  void Meet(MatchRecord record, std::unique_ptr<Link> link);
  void Avoid(const std::string& playerId);
  void Enter(State state);
  void Fail(const std::exception_ptr& failure);

  int nbReconnectAttempts = 2;
  State _state = State::Offline;
  // How this device hosts or joins. Destroying it cancels the setup.
  std::unique_ptr<ConnectionMethodBase> _method;
  std::unique_ptr<Host> _host;  // destroying it disconnects the guests
  Callers _callers;
  std::unique_ptr<MatchplayNetworkClient> _client;  // the request to join; null on a host
  std::unique_ptr<Link> _link;
  std::optional<MatchRecord> _record;
  std::vector<std::string> _avoided;  // player IDs, most recent last
  Event<State> _stateChanged;
  Event<> _opponentFound;
  Event<bool> _opponentLost;
  Event<data::Map> _cheaperArenaRejected;
  Event<std::exception_ptr> _failed;
  std::exception_ptr _failure;
};

// Disconnects this device and ends the current search or match. Does nothing if there is neither.
void EndNetworkedPlay();

}  // namespace warfleet::network
