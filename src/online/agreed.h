// What the game and the service have agreed on, beside online.proto.
#pragma once

#include <cmath>
#include <cstddef>
#include <string_view>

namespace warfleet::online {

constexpr const char* Leaderboard = "WF-PvP1v1Leaderboard";  // the only one

constexpr size_t LongestMessage = 256 * 1024;  // from one device to another

// More than this counts as a flood, and the relay lets go of whoever sends it. Devices stay well below.
constexpr double MostBytesPerSecond = 256 * 1024, MostBytesAtOnce = 512 * 1024;
// For a device that does not keep up: in the relay, where more than one guest can send at once, and on the sender's
// own.
constexpr size_t MostBytesWaiting = 2 * 1024 * 1024, MostBytesUnheard = 4 * 1024 * 1024;
constexpr size_t LeastBytesCounted = 256;  // a message's own cost, however small it is

// Why somebody leaves or is sent away. It is cut between letters: nobody can read a message with half of one.
constexpr size_t LongestReason = 256;
constexpr std::string_view CutReason(std::string_view reason) {
  if (reason.size() <= LongestReason) return reason;
  size_t end = LongestReason;
  while (end > 0 && (static_cast<unsigned char>(reason[end]) & 0xc0) == 0x80) --end;
  return reason.substr(0, end);
}

// A match that ends before has hardly been played: it changes no rating. Others change it by so much at most.
constexpr int MatchCountsAfterInS = 60, MostRatingForAMatch = 30;

// Whoever is expected to win gains little by it.
inline float RatingChange(float own, float opponents, bool wasVictory) {
  constexpr float most = MostRatingForAMatch;
  const float expected = static_cast<float>(1 / (1 + std::pow(10.0, (opponents - own) / 400)));
  return most * ((wasVictory ? 1 : 0) - expected);
}

}  // namespace warfleet::online
