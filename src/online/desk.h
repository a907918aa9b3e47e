// What the calls have in common: who asks, how often he may, and how a failure is told.
#pragma once

#include <chrono>
#include <mutex>
#include <string>
#include <unordered_map>

#include "online/hash.h"
#include "online/online.grpc.pb.h"
#include "online/records.h"
#include "online/settings.h"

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

class Desk {
 public:
  explicit Desk(const Settings& settings);

  // `work(playerId)`, for a player whose key is known.
  template <class Work>
  grpc::Status Answer(const grpc::ServerContext& context, Work work) {
    return Guard(context, [&] { work(Recognise(context)); });
  }
  // For anybody.
  template <class Work>
  grpc::Status AnswerAll(const grpc::ServerContext& context, Work work) {
    return Guard(context, [&] {
      CheckAddress(context.peer());
      work();
    });
  }

  const Settings settings;
  Records records;
  OperatorValues values;
  Throttle signIns;

  void Forget(const grpc::ServerContext& context);        // who has just deleted his account
  static std::string AddressOf(const std::string& peer);  // without the port
  void CheckAddress(const std::string& peer);             // that not too much is asked from there

 private:
  template <class Work>
  grpc::Status Guard(const grpc::ServerContext& context, Work work) {
    try {
      work();
      return grpc::Status::OK;
    } catch (const Refusal& refusal) {
      return {refusal.code, refusal.message, refusal.reason == NONE ? "" : std::to_string(refusal.reason)};
    } catch (...) {
      return Failed();
    }
  }
  static grpc::Status Failed();
  std::string Recognise(const grpc::ServerContext& context);

  // Whom the database has told of lately.
  struct Known {
    std::string player;
    std::chrono::steady_clock::time_point until;
  };
  std::mutex _mutex;
  std::unordered_map<std::string, Known> _known;  // by the hash of his key

  Throttle _calls;
  Throttle _strangers;
};

std::string RandomBytes(size_t count);
std::string RandomId();
std::string IdOf(std::string_view bytes);  // the first 16 as 8-4-4-4-12 hexadecimal digits
std::string RandomCode(size_t length);     // letters and digits that can't be mistaken for each other

}  // namespace warfleet::online
