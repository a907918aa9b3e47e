// What all calls have in common: authentication, rate limits and error handling.
#pragma once

#include <chrono>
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

// Thrown to refuse a call, with a reason that the game understands.
struct Refusal {
  grpc::StatusCode code;
  std::string message;
  Reason reason = NONE;
};
inline Refusal Invalid(const std::string& message) { return {grpc::StatusCode::INVALID_ARGUMENT, message, VALIDATION}; }

// Limits how many calls per second each client may make. Short bursts may be twice as large.
class Throttle {
 public:
  explicit Throttle(double perSecond) : _perSecond(perSecond) {}
  bool Allows(const std::string& who);

 private:
  using Clock = std::chrono::steady_clock;
  struct Account {
    double credit;
    Clock::time_point updatedAt;
  };
  const double _perSecond;
  Mutex _mutex;
  Clock::time_point _cleanedUpAt GUARDED_BY(_mutex);
  std::unordered_map<std::string, Account> _accounts GUARDED_BY(_mutex);
};

template <class Times>
void RemoveExpired(Times& players) {
  std::erase_if(players, [now = std::chrono::steady_clock::now()](const auto& entry) { return entry.second < now; });
}

// Detects addresses whose players keep turning up but never play. An attacker could keep everyone busy that way, with a
// new account each time. Three visits from one address within five minutes are too many, unless they all come from one
// player, who may just have a bad connection.
class Visits {
 public:
  void Add(const std::string& from, const std::string& player);
  bool TooManyFrom(const std::string& from);

 private:
  using Clock = std::chrono::steady_clock;
  using Visitors = std::multimap<std::string, Clock::time_point>;  // when each visit expires, by player

  Mutex _mutex;
  std::unordered_map<std::string, Visitors> _visits GUARDED_BY(_mutex);
};

class Desk {
 public:
  explicit Desk(const Settings& settings);

  // Runs `work()` on a worker thread, which may block. The caller needs no account. `name` is for the log.
  Reactor* AnswerAnyone(Context* context, const char* name, std::function<void()> work);
  // Runs `work(playerId)` in the same way, for a signed-in player.
  template <class Work>
  Reactor* Answer(Context* context, const char* name, Work work) {
    return AnswerAnyone(context, name, [this, context, work] { work(Authenticate(*context)); });
  }
  // Like Answer(), for calls that change nothing: players come from a cache, which may still contain deleted ones.
  template <class Work>
  Reactor* AnswerReadOnly(Context* context, const char* name, Work work) {
    return AnswerAnyone(context, name, [this, context, work] { work(AuthenticateCached(*context)); });
  }
  // Runs `work()` immediately on gRPC's own thread, so it must never block. The caller needs no account.
  template <class Work>
  Reactor* AnswerNow(Context* context, const char* name, Work work) {
    const std::string home = ClientAddressOf(*context);
    Calls::Call& call = calls.Begin(*context, home);
    call.Answer(Guard(name, [&] {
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

  void Forget(const Context& context);  // drops a deleted player from the cache
  void RemoveInactivePlayers();         // deletes players who never played and haven't been seen for a month
  std::string ClientAddressOf(const Context& context) const { return online::ClientAddressOf(context, settings.proxy); }
  void CheckAddress(const std::string& home);  // throws if this address makes too many calls

  // Statistics for the log.
  size_t Players();                                     // number of players seen in the last minute
  int TakeRefusals() { return _refusals.exchange(0); }  // calls refused by a limit since the previous report

 private:
  grpc::Status Guard(const char* name, const std::function<void()>& work);
  grpc::Status StatusOf(const Refusal& refusal);
  std::string Authenticate(const Context& context);
  std::string AuthenticateCached(const Context& context);
  void Cache(const std::string& keyHash, const std::string& player, int removalsBefore) EXCLUDES(_mutex);

  // A player whose key the database has recently confirmed.
  struct Known {
    std::string player;
    std::chrono::steady_clock::time_point until;
  };
  Mutex _mutex;
  std::unordered_map<std::string, Known> _known GUARDED_BY(_mutex);  // a cache, by the hash of the player's key
  // Counts removals from _known. A lookup that began before a removal must not put the removed player back.
  std::atomic<int> _removals = 0;

  Throttle _limitPerPlayer, _limitPerAddress;
  std::atomic<int> _refusals = 0;
  Workers _workers;
};

std::string RandomBytes(size_t count);
std::string RandomId();
std::string IdOf(std::string_view bytes);  // a UUID from the first 16 bytes
std::string RandomCode(size_t length);     // letters and digits that can't be mistaken for each other

}  // namespace warfleet::online
