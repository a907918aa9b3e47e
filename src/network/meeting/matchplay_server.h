// A match without a host among its players: a program without a window plays the battle, both players are its guests.
// Plays one match after the other.
#pragma once

#include "battle/scene/destruction_statistics.h"
#include "network/match/match.h"
#include "network/match/match_record.h"
#include "network/match/match_scene.h"
#include "network/meeting/callers.h"
#include "network/meeting/matchplay_backfiller.h"

namespace warfleet::network {

class MatchTunnel;

class MatchplayNetworkServer final : public TaskOwner {
 public:
  struct Place {
    std::string queue = "wfqueuname";  // in which players wait
    std::string ip = "127.0.0.1";      // as players reach it
    uint16_t port = 7777;
    // Where it listens instead, when a proxy stands before it, and the proxy's address.
    std::string listen, proxy;
    // Of the operators' servers: players then come from the online service's queue. Without it anybody may.
    std::string key;
  };
  // Throws when it can't listen.
  MatchplayNetworkServer(OnlineService& service, Place place);
  ~MatchplayNetworkServer() override;

  void Advance();  // before each frame
  bool IsPlaying() const { return _scene != nullptr; }
  size_t PlayerCount() const { return _guests.size(); }

 private:
  // Knows his ticket at the latest when this question to the queue is answered.
  struct Early {
    Caller caller;
    int question;
  };
  void ApprovalCheck(Caller caller, int question);
  void SendAway(const Caller& guest);  // back into the queue
  void KeepGuests();
  void BeginMatch();
  void Play(const MatchRecord& record, std::unique_ptr<Link> left, std::unique_ptr<Link> right);
  void EndWhenDecided(Match& match, MatchTunnel& tunnel, MatchScore& score, const MatchRecord& record);
  void EndMatch();

  const Place _place;
  std::unique_ptr<Host> _host;
  Callers _callers;
  std::vector<Early> _early;
  std::vector<Caller> _guests;                       // who wait for an opponent
  std::unique_ptr<MatchplayBackfiller> _backfiller;  // of the operators' servers
  double _lastSign = 0, _aloneSince = 0;

  Scene* _scene = nullptr;
  bool _isOver = false;
  Subscription _ended, _guestLeft, _sunk[2];
};

}  // namespace warfleet::network
