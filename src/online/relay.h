// Carries frames between a host and his guests, who often can't reach each other. The online service runs one for all
// matches; a host's game can run one for itself.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "online/agreed.h"
#include "online/online.grpc.pb.h"

namespace warfleet::online {

// Knows who may take part in which match. It is asked on a thread of the relay's own, and may take its time; what it
// throws means that nobody can tell for the moment.
class IGuestList {
 public:
  enum class Role { None, Host, Guest, Elsewhere };
  struct Entry {
    Role role = Role::None;
    int guests = 1;       // in this match
    std::string address;  // of the process that carries it, when that is another one
    std::string player;   // if anybody knows him
    std::optional<float> rating;
  };
  virtual ~IGuestList() = default;
  virtual Entry Find(const Frame::Open& who, const std::string& from) = 0;
  virtual bool HasMoved(const std::string& /*allocationId*/) { return false; }  // somebody has come to it elsewhere
  virtual void Remove(const std::string& allocationId) = 0;                     // this match is over
  // It has become one that counts.
  virtual void Count(const std::string& /*allocationId*/, const std::string& /*host*/, const std::string& /*guest*/) {}
};

class RelayService final : public Relay::CallbackService {
 public:
  struct Bounds {
    int linksPerAddress = 64;
    int matchCountsAfterInS = MatchCountsAfterInS;
    std::string proxy;  // as in the service's settings
  };
  explicit RelayService(IGuestList& guestList) : RelayService(guestList, Bounds()) {}
  RelayService(IGuestList& guestList, Bounds bounds);
  ~RelayService() override;  // after its server has ended

  std::vector<std::string> Matches() const;
  int Links() const;
  int Played() const;  // matches with both players
  void Interrupt();    // the service ends, the matches do not: their players look for them elsewhere
  // Nobody new comes in here any more: whoever still waits for somebody is sent to the service that follows.
  void SendOn() { _sendsOn = true; }
  void EndLinks();

  grpc::ServerBidiReactor<Frame, Frame>* Carry(grpc::CallbackServerContext* context) override;

 private:
  using Clock = std::chrono::steady_clock;
  struct Match;
  class Link;
  // What devices that don't read hold up here, all or those of one address.
  struct Load {
    int links = 0;
    std::atomic<size_t> bytes = 0;
  };
  void Watch();
  void LookAround(Clock::time_point now);
  void KeepDoor();
  void Follow(const std::string& id);
  void KeepBooks();
  bool WasAway(Clock::time_point heardOf = {}) const;

  IGuestList& _guestList;
  const Bounds _bounds;
  mutable std::mutex _mutex;
  std::map<std::string, std::shared_ptr<Match>> _matches;
  std::map<Link*, Clock::time_point> _silent;  // those who have not said yet who they are
  std::deque<Link*> _callers;                  // those who have, and wait for an answer
  std::set<std::string> _ended;                // matches that the list of guests still has
  std::set<std::string> _left;  // that may have moved, because somebody is missing who can't come in here any more
  // Not yet counted, by its name, host and guest.
  std::map<std::tuple<std::string, std::string, std::string>, std::shared_ptr<Match>> _played;
  std::map<std::string, Load> _loads;  // by address
  std::set<Link*> _links;
  std::atomic<size_t> _bytes = 0;  // of all loads
  bool _ends = false;
  std::atomic<bool> _isInterrupted = false, _sendsOn = false;
  std::atomic<Clock::time_point> _lastLook = Clock::now(),
                                 _awake = Clock::time_point();  // when this process last slept
  std::condition_variable _ending, _news;
  std::thread _watch, _door, _clerk;
};

}  // namespace warfleet::online
