// What the calls have in common: who asks, how often he may, and how a failure is told.
#pragma once

#include <chrono>
#include <mutex>
#include <string>
#include <unordered_map>

#include "online/address.h"
#include "online/calls.h"
#include "online/hash.h"
#include "online/online.grpc.pb.h"
#include "online/records.h"
#include "online/settings.h"
#include "online/workers.h"

namespace warfleet::online {

// Ends a call with a reason that the player's game may know.
struct Refusal {
  grpc::StatusCode code;
  std::string message;
  Reason reason = NONE;
};

// So many in a second, and twice that at once.
class Throttle {
 public:
  explicit Throttle(double perSecond) : _perSecond(perSecond) {}
  bool Allows(const std::string& who);

 private:
  using Clock = std::chrono::steady_clock;
  struct Account {
    double credit;
    Clock::time_point at;
  };
  const double _perSecond;
  std::mutex _mutex;
  std::unordered_map<std::string, Account> _accounts;
};

// Whoever comes and never plays would keep everybody busy, as a new player each time. Three visits from one address in
// five minutes are many, unless a single player has made them: he may only have a bad line.
class Visits {
 public:
  void Add(const std::string& from, const std::string& player);
  bool AreMany(const std::string& from);

 private:
  using Clock = std::chrono::steady_clock;
  using Visitors = std::multimap<std::string, Clock::time_point>;  // until when each visit counts, by player
  static void RemoveOld(Visitors& visits);

  std::mutex _mutex;
  std::unordered_map<std::string, Visitors> _visits;
};

class Desk {
 public:
  explicit Desk(const Settings& settings);

  // `work(playerId)`, for a player who is known. It runs on one of a few threads, and may wait there for the database.
  template <class Work>
  grpc::ServerUnaryReactor* Answer(grpc::CallbackServerContext* context, Work work) {
    return Queue(*context, [this, context, work] { work(Recognise(*context)); });
  }
  // The same for who only looks: players are then remembered for a while.
  template <class Work>
  grpc::ServerUnaryReactor* AnswerReader(grpc::CallbackServerContext* context, Work work) {
    return Queue(*context, [this, context, work] { work(Remember(*context)); });
  }
  // For anybody.
  template <class Work>
  grpc::ServerUnaryReactor* AnswerAll(grpc::CallbackServerContext* context, Work work) {
    return Queue(*context, work);
  }
  // For anybody, and at once: `work()` never waits.
  template <class Work>
  grpc::ServerUnaryReactor* AnswerNow(grpc::CallbackServerContext* context, Work work) {
    const std::string home = HomeOf(*context);
    Calls::Call& call = calls.Begin(*context, home);
    call.Answer(Guard([&] {
      CheckAddress(home);
      work();
    }));
    return &call;
  }

  const Settings settings;
  Records records;
  OperatorValues values;
  Throttle signIns;
  Calls calls;

  void Forget(const grpc::CallbackServerContext& context);  // who has just deleted his account
  void ForgetAbsent();                                      // who never played and stays away
  std::string HomeOf(const grpc::CallbackServerContext& context) const {
    return online::HomeOf(context, settings.proxy);
  }
  void CheckAddress(const std::string& home);  // that not too much is asked from there

  // For whoever watches the service.
  size_t Players();                                     // who have asked for something lately
  int TakeRefusals() { return _refusals.exchange(0); }  // of calls that were too many

 private:
  grpc::ServerUnaryReactor* Queue(grpc::CallbackServerContext& context, std::function<void()> work);
  grpc::Status Guard(const std::function<void()>& work);
  std::string Recognise(const grpc::CallbackServerContext& context);
  std::string Remember(const grpc::CallbackServerContext& context);

  // Whom the database has told of lately.
  struct Known {
    std::string player;
    std::chrono::steady_clock::time_point until;
  };
  std::mutex _mutex;
  std::unordered_map<std::string, Known> _known;  // by the hash of his key
  std::atomic<int> _farewells = 0;                // how often somebody was taken from it because he is gone

  Throttle _players, _addresses;
  std::atomic<int> _refusals = 0;
  Workers _workers;
};

std::string RandomBytes(size_t count);
std::string RandomId();
std::string IdOf(std::string_view bytes);  // the first 16 as 8-4-4-4-12 hexadecimal digits
std::string RandomCode(size_t length);     // letters and digits that can't be mistaken for each other

}  // namespace warfleet::online
