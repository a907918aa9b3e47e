// Looks for an opponent: joins a lobby that fits, or opens one and waits in it. When he leaves before the battle the
// search goes on where it was. The matchmaking screen shows how it goes.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/content/levels.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "network/meeting/game_states.h"
#include "network/meeting/lobby_facade.h"

namespace warfleet::data {
class GameModel;
}

namespace warfleet::network {

struct MatchServices;

// Two people with a cable need no service: "-Host" on one device, "-Join 192.168.0.2" on the other.
struct DirectMatch {
  bool isHost = false;
  std::string address;  // of the host, with or without a port
  static std::optional<DirectMatch> FromCommandLine();
};

class PvPBootManager final : public GameStateBehaviour {
 public:
  GameState ActiveState() const override { return GameState::MultiplayScreenScene; }
  void AddFields(Fields& fields) override;
  void OnStart() override { Start(); }

  // Whether this device is quick enough to play the battle for both. A device that doesn't know itself may.
  static bool CheckMinCPUReq();

 private:
  enum class Outcome { Nobody, Joined, Hosted, TooFar };

  Task<> Start();
  // True: the operators have changed where matches are played, and nobody comes here any more.
  Task<bool> JoinWithLobbyRequest();
  Task<bool> WaitForServer();
  Task<> StayWithOpponent();     // until he goes before the battle has begun, if there is one
  Task<> LookWhereMatchesAre();  // now and then, however often it is called
  Task<> JoinHost(std::string name, Route route);
  Task<Outcome> TryLobbies(std::vector<Lobby> lobbies, bool onlyWantedMap);
  Task<> WaitForOpponent(LobbyQuery query);  // goes on when there is somebody else to join, or the own lobby has gone
  bool IsOpen(const Lobby& lobby) const;     // to anybody who can play with its host
  bool Fits(const Lobby& lobby, bool onlyWantedMap) const;
  void ShowWaiting(const std::vector<Lobby>& others);
  Task<bool> TryJoin(Lobby lobby);
  Task<Outcome> OpenLobby(LobbyQuery query);  // and waits in it
  Task<bool> IsNear();                        // else counts it, and waits a little
  int LatencyTo(const Lobby& lobby) const;    // as far as it was measured
  void HandleClientLatency();
  std::string GenerateName() const;
  data::Map WantedMap() const;

  // Of lobbies: other players see them.
  std::vector<std::string> firstWords, secondWords;
  bool _areMatchesOnServers = false;  // and not on the players' devices
  double _lookedAt = 0;
  std::set<std::string> _triedLobbies;
  int _silentHosts = 0;  // in a row
  bool _isJoining = false;
  std::exception_ptr _whyNot;             // the last try to join or to host has failed
  std::map<std::string, int> _latencies;  // to each region of the relay; none before they are measured
  int _ownLatency = 0;                    // to the nearest one
  int _joinTryCount = 0;
};

}  // namespace warfleet::network
