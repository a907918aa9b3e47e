// The online service's data as plain structs, so that only the client itself depends on gRPC.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace warfleet::network {

// Thrown when the service refuses a call, doesn't answer in time, or can't be reached.
class ServiceError : public std::runtime_error {
 public:
  enum class Kind { Refused, NotSignedIn, TooMany, TimedOut, Unreachable, Failed };
  ServiceError(Kind kind, int reason, const std::string& message)
      : std::runtime_error(message), kind(kind), Reason(reason) {}

  // Values of `Reason`.
  static constexpr int Unknown = 0, Validation = 16000, LobbyNotFound = 16001, PlayerNotFound = 16002, Conflict = 16003,
                       LobbyFull = 16004, NoOpenLobbies = 16006, Unauthorized = 16401, NotPermitted = 16403,
                       RequestTimedOut = 16408, RateLimit = 16429, ServiceFailure = 16500;
  const Kind kind;
  const int Reason;
};

enum class Visibility { Public, Member, Private };
// Indexes for lobby data: S1 to S5 for strings, N1 to N5 for numbers. Lobbies can't be sorted by the strings.
enum class DataIndex { None = 0, S1 = 1, S2, S3, S4, S5, N1 = 11, N2, N3, N4, N5 };

struct DataEntry {
  std::optional<std::string> Value;
  network::Visibility Visibility = network::Visibility::Public;
  DataIndex Index = DataIndex::None;
  bool operator==(const DataEntry&) const = default;
};
using DataMap = std::map<std::string, DataEntry, std::less<>>;

struct LobbyPlayer {
  std::string Id;
  DataMap Data;
  std::string AllocationId;
  std::string ConnectionInfo;
};

struct Lobby {
  std::string Id;
  std::string LobbyCode;
  std::string Name;
  int MaxPlayers = 0;
  bool IsPrivate = false;
  bool IsLocked = false;
  std::string HostId;
  int64_t Created = 0;               // ms since 1970
  std::vector<LobbyPlayer> Players;  // in the order of joining
  DataMap Data;

  // Returns nullopt if there is no such entry, or if it has no value.
  std::optional<std::string> ValueOf(std::string_view key) const {
    const auto found = Data.find(key);
    return found == Data.end() ? std::nullopt : found->second.Value;
  }
};

// A change to a lobby. Fields without a value stay unchanged, and data is merged key by key.
struct LobbyChange {
  std::optional<std::string> Name;
  std::optional<int> MaxPlayers;
  std::optional<bool> IsPrivate;
  std::optional<bool> IsLocked;
  DataMap Data;
};

struct LobbyOrder {
  DataIndex Index = DataIndex::None;  // None: by creation time
  bool IsAscending = false;
};

struct LobbyQuery {
  int Count = 16;
  int AvailableSlots = 0;  // exactly this many free places; 0: at least one
  std::vector<LobbyOrder> Orders;
};

// A reserved place in a relayed match, for the host or for a guest.
struct Allocation {
  std::string AllocationId;
  std::string Region;
  std::string Address;  // of the service process that relays the match
  std::string JoinCode;
  std::string Key;             // secret: proves the right to take part
  std::string ConnectionData;  // secret: lets a guest who has lost the connection return
  std::string HostConnectionData;
  std::vector<std::string> Others;  // addresses of processes that can take over the match
};

// A player's place in the queue for match servers.
struct MatchTicket {
  enum class Assignment { InProgress, Found, Timeout, Failed };
  std::string Id;  // secret: the service tells match servers only its hash
  int Map = 0;
  Assignment Status = Assignment::InProgress;
  std::string Ip;  // of the assigned server
  uint16_t Port = 0;
  std::string Message;
  std::string PlayerId;  // like Rating, set only in the tickets that match servers receive
  std::optional<float> Rating;
};
// Sent by a match server to request players, and to report results.
struct FreePlaces {
  std::string Key;  // secret shared by all match servers
  std::string Id;
  std::string Queue;
  std::string Ip;
  uint16_t Port = 0;
  int Count = 0;
  std::optional<int> Map;            // the arena of the player who is already waiting there
  std::vector<std::string> Arrived;  // ticket IDs of players who have arrived
  std::vector<std::string> Played;   // IDs of both players, after a match that counts for the leaderboard
  std::string Won;                   // ID of the winner
  std::vector<std::string> Absent;   // IDs of players who never started, and kept their opponent waiting
};

struct LatencyResult {
  std::string Region;
  int AverageLatencyMs = 0;
  float Loss = 0;  // fraction of requests without an answer
};

}  // namespace warfleet::network
