// The connection to the other player's device: through a relay, directly or, in tests, in memory.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "online/agreed.h"

namespace warfleet {

// Carries whole messages both ways, reliably, in order and without duplicates. Use it on the main thread only. No call
// blocks, because messages pass through queues to and from the network threads.
class Link {
 public:
  enum class State {
    Open,
    Left,    // the other side has closed the link or disappeared
    Lost,    // this device has lost its own connection
    Closed,  // this side has closed the link
  };

  static constexpr size_t MaxMessageBytes = online::MaxMessageBytes;

  virtual ~Link() = default;

  // Copies the message, so its memory may be reused after the call. Does nothing if the link is no longer open.
  virtual void Send(std::string_view message) = 0;

  // Replaces `message` with the next one that has arrived, reusing its memory where possible; returns false if there is
  // none. Messages that arrived before the link ended can still be received afterwards.
  virtual bool Receive(std::string& message) = 0;

  // Sends all pending messages and closes the link, giving the other side the reason. Further calls do nothing.
  virtual void Close(std::string_view reason) = 0;

  virtual State GetState() const = 0;
  // Returns the number of the current attempt to reconnect, from 1, or 0 while the connection works. Nothing arrives
  // during an attempt, so silence doesn't mean that the other player has left.
  virtual int Attempt() const { return 0; }
  static constexpr int MaxAttempts = 2;
  // Both players' ratings on the leaderboard, known only if the service relays the match.
  struct Ratings {
    float own, opponents;
  };
  virtual std::optional<Ratings> GetRatings() const { return std::nullopt; }
  // On the host, returns the guest's player ID. Empty on the guest, and on a direct connection.
  virtual std::string Player() const { return {}; }
  // Returns why the link is no longer open: the other side's reason, or the network error. For logs, not for players.
  virtual const std::string& Reason() const = 0;
};

}  // namespace warfleet
