// Relays frames between a host and its guests, whose devices often can't reach each other directly. Each process of the
// online service runs one relay for all its matches; a host's game can run its own.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "engine/base/mutex.h"
#include "online/agreed.h"
#include "online/online.grpc.pb.h"

namespace warfleet::online {

// Knows who may take part in which match. The relay's own threads call it, so it may block. It throws if it can't tell.
class IGuestList {
 public:
  enum class Role { None, Host, Guest, Elsewhere };
  struct Entry {
    Role role = Role::None;
    int guests = 1;       // maximum number of guests
    std::string address;  // if Elsewhere: the process that runs the match
    std::string player;   // account id; empty on a host's own relay
    std::optional<float> rating;
  };
  virtual ~IGuestList() = default;
  // Returns the role of a device that wants to join, and moves the match to this process if necessary.
  virtual Entry Admit(const Frame::Open& who, const std::string& from) = 0;
  // Returns whether another process runs the match now.
  virtual bool HasMoved(const std::string& /*allocationId*/) { return false; }
  // Called when the match is over.
  virtual void Remove(const std::string& allocationId) = 0;
  // Called when a match has lasted long enough to count for the leaderboard.
  virtual void Count(const std::string& /*allocationId*/, const std::string& /*host*/, const std::string& /*guest*/) {}
};

class RelayService final : public Relay::CallbackService {
 public:
  struct Bounds {
    int linksPerAddress = 64;
    int matchCountsAfterInS = MatchCountsAfterInS;
    std::string proxy;  // the IP address of a proxy in front of this process, if any
  };
  explicit RelayService(IGuestList& guestList) : RelayService(guestList, Bounds()) {}
  RelayService(IGuestList& guestList, Bounds bounds);
  ~RelayService() override;  // destroy the gRPC server first

  std::vector<std::string> Matches() const;
  int Links() const;
  int Played() const;  // number of matches with both players connected
  // Call this when this process is about to end: players who disconnect may then return elsewhere.
  void Interrupt() { _isInterrupted = true; }
  // Call this when new players already reach the next process. Players who are still waiting for an opponent here are
  // sent there, too.
  void RedirectPlayers() { _redirectsPlayers = true; }
  void EndLinks();

  grpc::ServerBidiReactor<Frame, Frame>* Carry(grpc::CallbackServerContext* context) override;

 private:
  using Clock = std::chrono::steady_clock;
  struct Match;
  class Link;
  // The resources that one address uses. `bytes` counts the data queued for its devices.
  struct Load {
    int links GUARDED_BY(&RelayService::_mutex) = 0;
    std::atomic<size_t> bytes = 0;
  };
  void Watch();
  void CheckTimeouts(Clock::time_point now) REQUIRES(_mutex);
  void CheckMatch(const std::string& id, const std::shared_ptr<Match>& match, Clock::time_point now) REQUIRES(_mutex);
  void QueryGuestList();
  std::function<void()> NextQuery() EXCLUDES(_mutex);
  void FollowMissingPlayer(const std::string& matchId) EXCLUDES(_mutex);
  void RemoveEnded(const std::string& matchId) EXCLUDES(_mutex);
  void RecordMatches();
  bool WasStalled(Clock::time_point lastFrame = {}) const;

  IGuestList& _guestList;
  const Bounds _bounds;
  mutable Mutex _mutex;
  std::map<std::string, std::shared_ptr<Match>> _matches GUARDED_BY(_mutex);
  // Links that haven't sent their first frame, and since when.
  std::map<Link*, Clock::time_point> _silent GUARDED_BY(_mutex);
  std::deque<Link*> _callers GUARDED_BY(_mutex);           // links whose first frame is being checked
  std::set<std::string> _endedMatches GUARDED_BY(_mutex);  // to remove from the guest list
  std::set<std::string> _maybeMoved GUARDED_BY(_mutex);    // matches whose missing player can only return elsewhere
  // Matches that count for the leaderboard but aren't recorded yet, by match id, host and guest.
  std::map<std::tuple<std::string, std::string, std::string>, std::shared_ptr<Match>> _toRecord GUARDED_BY(_mutex);
  std::map<std::string, Load> _loads GUARDED_BY(_mutex);  // by address
  std::set<Link*> _links GUARDED_BY(_mutex);
  std::atomic<size_t> _bytes = 0;  // total of all loads
  bool _isStopping GUARDED_BY(_mutex) = false;
  std::atomic<bool> _isInterrupted = false, _redirectsPlayers = false;
  std::atomic<Clock::time_point> _lastCheck = Clock::now(),
                                 _resumedAt = Clock::time_point();  // when this process last resumed after a stall
  std::condition_variable _stopSignal, _wakeUp;
  std::thread _watch, _door, _clerk;
};

}  // namespace warfleet::online
