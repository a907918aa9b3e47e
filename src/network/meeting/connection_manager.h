// The way of each device into a match: as its host, or as the guest who joins. It ends with a link to the other device
// and both players' records, or back in the menus.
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

  static ConnectionManager* Instance();  // of the match that is being prepared or played
  static int LatencyLimit();             // ms there and back between both devices

  // Each does something only while offline.
  void StartHostLobby(std::string playerName);
  void StartClientLobby(std::string playerName);
  void StartHostIp(std::string playerName, std::string address, uint16_t port);
  void StartClientIp(std::string playerName, std::string address, uint16_t port);
  void StartMatch(std::string playerName);  // at the first server of the operators that has room

  // Of a guest who has lost his host: asks to be let in again, by the way on which he came. A battle does not go on
  // without one of its players, so hosts let nobody back into one, and nobody asks for it yet.
  void Reconnect();
  int NbReconnectAttempts() const { return nbReconnectAttempts; }

  State GetState() const { return _state; }
  const Event<State>& StateChanged() const { return _stateChanged; }
  // A relay stands between the devices, and knows which of them has gone silent. On a cable nobody does.
  bool HasWitness() const;
  std::string WitnessedMatch() const;  // as the service calls it; empty without a witness
  bool IsHost() const { return _state == State::StartingHost || _state == State::Hosting; }

  bool IsAnswered() const;  // by a server, where nobody else may be yet
  bool IsInLine() const;    // while others play there

  // Both players, once they are connected; raised then.
  const std::optional<MatchRecord>& Record() const { return _record; }
  const Event<>& OpponentFound() const { return _opponentFound; }
  // Before the battle has begun: the search goes on. Whoever is to blame for it, since he has left or talks nonsense,
  // is not met again for a while.
  void LoseOpponent(bool isBlamed, const std::string& reason);
  const Event<bool>& OpponentLost() const { return _opponentLost; }  // whether he has left
  bool Avoids(const std::string& playerId) const;
  const Event<data::Map>& CameForLess() const { return _cameForLess; }  // to a host: the arena that he had chosen
  const Event<OtherVersion>& CameWithOtherVersion() const { return _callers.NotUnderstood(); }
  const Event<std::exception_ptr>& Failed() const { return _failed; }
  std::unique_ptr<Link> TakeLink() { return std::move(_link); }  // for the battle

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
  void Approve(Caller caller);
  void Agree(MatchRecord& record) const;
  void Meet(MatchRecord record, std::unique_ptr<Link> link);
  void Avoid(const std::string& playerId);
  void Enter(State state);
  void Fail(const std::exception_ptr& failure);

  int nbReconnectAttempts = 2;
  State _state = State::Offline;
  std::unique_ptr<ConnectionMethodBase> _method;  // by which this device hosts or came; what it prepares ends with it
  std::unique_ptr<Host> _host;                    // its guests are gone without it
  Callers _callers;
  std::unique_ptr<MatchplayNetworkClient> _client;  // while this device asks to be let in
  std::unique_ptr<Link> _link;
  std::optional<MatchRecord> _record;
  std::vector<std::string> _avoided;  // players, the last one at the end
  Event<State> _stateChanged;
  Event<> _opponentFound;
  Event<bool> _opponentLost;
  Event<data::Map> _cameForLess;
  Event<std::exception_ptr> _failed;
};

// Back to how it was before the first match: all that networked play has made goes.
void EndNetworkedPlay();

}  // namespace warfleet::network
