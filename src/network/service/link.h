// The way to the other player's device, whatever carries it: a relay, a direct connection or, in tests, plain memory.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "online/agreed.h"

namespace warfleet {

// Carries whole messages both ways: all of them arrive, in order, each once. Belongs to the main thread, and no call
// waits: what goes on underneath hands over through queues.
class Link {
 public:
  enum class State {
    Open,
    Left,    // the other side has closed it, or its device has gone
    Lost,    // this device's own way is broken
    Closed,  // by this side
  };

  static constexpr size_t LongestMessage = online::LongestMessage;

  virtual ~Link() = default;

  // The bytes may be reused after the call. A link that is no longer open drops them.
  virtual void Send(std::string_view message) = 0;

  // Replaces `message` with the next one that has arrived, and keeps its memory where it can; false when there is none.
  // What arrived before the end is still handed out after it.
  virtual bool Receive(std::string& message) = 0;

  // Sends what is waiting, then tells the other side the reason. Harmless when called again.
  virtual void Close(std::string_view reason) = 0;

  virtual State GetState() const = 0;
  // While an open link looks for the other side again, because the way between them has broken: which attempt that is,
  // from 1. Nothing arrives meanwhile, and neither side is to blame for it.
  virtual int Attempt() const { return 0; }
  static constexpr int MostAttempts = 2;
  // Both players' on the leaderboard, when the service stands between them.
  struct Ratings {
    float own, opponents;
  };
  virtual std::optional<Ratings> GetRatings() const { return std::nullopt; }
  // A guest, as the service knows him. Empty: nobody does, as on a cable.
  virtual std::string Player() const { return {}; }
  // Why it is no longer open: what the other side gave, or what went wrong underneath. For logs, not for players.
  virtual const std::string& Reason() const = 0;
};

}  // namespace warfleet
