// Searches for an opponent: joins a suitable lobby, or opens one and waits in it. If the opponent leaves before the
// battle, the search goes on. The matchmaking screen shows its progress.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/content/levels.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "network/meeting/game_states.h"

namespace warfleet::network {

// A match without the online service: "-Host" on one device, "-Join 192.168.0.2" on the other.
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

  // Returns whether this device is fast enough to host a match. An unknown processor counts as fast enough.
  static bool CheckMinCPUReq();

 private:
  enum class Outcome { Nobody, Joined, Hosted, TooFar };
  enum class OwnLobby { Waiting, HasNewGuest, Gone };

  Task<> Start();
  Task<> StartDirectMatch(DirectMatch match);
  Task<> Search();
  // The two ways to search: in lobbies, and in the queue for match servers. A setting of the online service decides
  // which one is used. Each function returns when that setting changes.
  Task<bool> JoinWithLobbyRequest();
  Task<> WaitForServer();
  Task<> AskForServer();
  Task<> WaitUntilOpponentLeaves();  // returns at once if there is no opponent
  Task<> UpdateMatchesOnServers();   // asks the service at most every 20 s
  Task<> JoinHost(Route route);
  Task<> AskHost(Route route, double searchBegunAt);
  Task<> PauseSearch();
  Task<> Introduce();  // signs the player in, and prepares the data that lobbies show
  Task<Outcome> SearchLobbies(bool mayHost);
  Task<Outcome> JoinOrOpenLobby(std::vector<Lobby> found, bool mayHost);
  Task<Outcome> TryLobbies(std::vector<Lobby> lobbies, bool onlyWantedMap);
  // Returns when an opponent has joined, when there is another lobby to join, or when the player's own lobby is gone.
  Task<> WaitForOpponent();
  void BeginStay();
  Task<> PauseWhileAlone();
  Task<bool> CheckOtherLobbies();
  bool StaysWithoutAnswer();
  Task<OwnLobby> CheckOwnLobby(std::vector<Lobby> listed);
  bool IsOpen(const Lobby& lobby) const;  // ready to join, not tried before, and its host isn't avoided
  bool Fits(const Lobby& lobby, bool onlyWantedMap) const;
  void ShowWaiting(std::vector<Lobby> others);
  Task<bool> TryJoin(Lobby lobby);
  Task<bool> ConnectToHost();  // of the lobby that the player has joined
  Task<Outcome> OpenLobby();   // and waits in it
  Task<Outcome> HostInLobby();
  Task<bool> CheckIsNear();
  Task<> CountFarRelay();
  Task<bool> MeasureLatencies();  // returns whether the service has answered
  Outcome OutcomeWhenFar() const;
  bool AreHostsSilent() const;
  void ThrowIfHopeless();
  int LatencyTo(const Lobby& lobby) const;  // estimated round trip to its host, in ms
  void HandleClientLatency();
  std::string GenerateName() const;
  data::Map WantedMap() const;

  // The words that make up the names of lobbies, which other players see.
  std::vector<std::string> firstWords, secondWords;
  bool _areMatchesOnServers = false;  // otherwise they run on the players' devices
  double _configurationFetchedAt = 0;
  std::set<std::string> _triedLobbies;
  int _silentHosts = 0;                   // number of hosts in a row that didn't answer
  std::map<std::string, int> _latencies;  // in ms, by region of the relay; empty until measured
  int _ownLatency = 0;                    // in ms, to the nearest region
  int _joinTryCount = 0;                  // failures in a row: relay too far away, or a lasting error while hosting
  struct Stay {
    double minEnd = 0;      // until then, the player joins nobody else
    int unanswered = 0;     // number of searches in a row without an answer
    bool hasGuest = false;  // somebody has joined the lobby, but not yet the match
  } _stay;                  // in the player's own lobby
};

}  // namespace warfleet::network
