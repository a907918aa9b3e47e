// What the game and the service have agreed on, beside online.proto.
#pragma once

#include <cstddef>

namespace warfleet::online {

constexpr const char* Leaderboard = "WF-PvP1v1Leaderboard";  // the only one

constexpr size_t LongestMessage = 256 * 1024;  // from one device to another

// More than this counts as a flood, and the relay lets go of whoever sends it. Devices stay well below.
constexpr double MostBytesPerSecond = 256 * 1024, MostBytesAtOnce = 512 * 1024;
// For a device that does not keep up: in the relay, where more than one guest can send at once, and on the sender's
// own.
constexpr size_t MostBytesWaiting = 2 * 1024 * 1024, MostBytesUnheard = 4 * 1024 * 1024;
constexpr size_t LeastBytesCounted = 256;  // a message's own cost, however small it is

}  // namespace warfleet::online
