// Limits and rules that the game and the service share, besides online.proto.
#pragma once

#include <cmath>
#include <cstddef>
#include <string_view>

namespace warfleet::online {

constexpr const char* Leaderboard = "WF-PvP1v1Leaderboard";  // the only leaderboard

constexpr size_t MaxMessageBytes = 256 * 1024;  // per message between two devices

// The relay disconnects devices that exceed this rate or burst size. The game stays well below both.
constexpr double MaxBytesPerSecond = 256 * 1024, MaxBytesAtOnce = 512 * 1024;
// MaxBytesWaiting limits what the relay may queue for one device, from all senders together. MaxBytesUnacknowledged
// limits what the sender's own device keeps until it is acknowledged.
constexpr size_t MaxBytesWaiting = 2 * 1024 * 1024, MaxBytesUnacknowledged = 4 * 1024 * 1024;
constexpr size_t MinBytesCounted = 256;  // smaller messages count as this size towards the limits

// Shortens the reason why a player left or was removed. It never cuts inside a UTF-8 character, because half a
// character would make the whole frame unreadable.
constexpr size_t MaxReasonBytes = 256;
constexpr std::string_view CutReason(std::string_view reason) {
  if (reason.size() <= MaxReasonBytes) return reason;
  size_t end = MaxReasonBytes;
  while (end > 0 && (static_cast<unsigned char>(reason[end]) & 0xc0) == 0x80) --end;
  return reason.substr(0, end);
}

// Matches shorter than MatchCountsAfterInS don't change the ratings. Others change them by at most MaxRatingChange.
constexpr int MatchCountsAfterInS = 60, MaxRatingChange = 30;

// Returns by how much a match changes the player's Elo rating. A favourite gains little by winning.
inline float RatingChange(float own, float opponents, bool wasVictory) {
  constexpr float maxChange = MaxRatingChange;
  const float expected = static_cast<float>(1 / (1 + std::pow(10.0, (opponents - own) / 400)));
  return maxChange * ((wasVictory ? 1 : 0) - expected);
}

}  // namespace warfleet::online
