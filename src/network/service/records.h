// What the online service tells the game, as the game's own records.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace warfleet::network {

// A call that the service refused, that came too late, or that never reached it.
class ServiceError : public std::runtime_error {
 public:
  enum class Kind { Refused, NotSignedIn, TooMany, TimedOut, Unreachable, Failed };
  ServiceError(Kind kind, int reason, const std::string& message)
      : std::runtime_error(message), kind(kind), Reason(reason) {}

  // The reasons of the lobbies.
  static constexpr int Validation = 16000, LobbyNotFound = 16001, PlayerNotFound = 16002, Conflict = 16003,
                       LobbyFull = 16004, NoOpenLobbies = 16006, Unauthorized = 16401, NotPermitted = 16403,
                       RequestTimedOut = 16408, RateLimit = 16429, ServiceFailure = 16500;
  const Kind kind;
  const int Reason;  // 0: none that is known
};

enum class Visibility { Public, Member, Private };
// By which queries find and order lobbies: texts and numbers.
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

  // Nothing when there is no such entry, or it has no value.
  std::optional<std::string> ValueOf(std::string_view key) const {
    const auto found = Data.find(key);
    return found == Data.end() ? std::nullopt : found->second.Value;
  }
};

// What is not given stays as it is; data is merged key by key.
struct LobbyChange {
  std::optional<std::string> Name;
  std::optional<int> MaxPlayers;
  std::optional<bool> IsPrivate;
  std::optional<bool> IsLocked;
  DataMap Data;
};

struct LobbyOrder {
  DataIndex Index = DataIndex::None;  // none: by the time of creation
  bool IsAscending = false;
};

struct LobbyQuery {
  int Count = 16;
  int AvailableSlots = 0;  // 0: any number of free places
  std::vector<LobbyOrder> Orders;
};

// A place at the relay for one match: the host's, or that of a guest who has its code.
struct Allocation {
  std::string AllocationId;
  std::string Region;
  std::string Address;  // of the process that carries it
  std::string JoinCode;
  std::string Key;             // the right to take part: a secret
  std::string ConnectionData;  // a guest has his place again by it: a secret
  std::string HostConnectionData;
  std::vector<std::string> Others;  // processes that can carry it when that one has gone
};

// A place in the queue for a server of the operators, and of one for players.
struct MatchTicket {
  enum class Assignment { InProgress, Found, Timeout, Failed };
  std::string Id;  // a secret of the player's; the operators' servers know its hash
  int Map = 0;
  Assignment Status = Assignment::InProgress;
  std::string Ip;  // of the server that he has found
  uint16_t Port = 0;
  std::string Message;
  std::string PlayerId;  // known to servers only, as is what follows
  std::optional<float> Rating;
};
struct FreePlaces {
  std::string Key;  // of the operators' servers
  std::string Id;
  std::string Queue;
  std::string Ip;
  uint16_t Port = 0;
  int Count = 0;
  std::optional<int> Map;            // in which somebody waits there already
  std::vector<std::string> Arrived;  // the tickets of whoever has come
  std::vector<std::string> Played;   // both players of a match there that counts
  std::string Won;                   // which of them has won it
  std::vector<std::string> Absent;   // players for whom others have waited there in vain
};

struct LatencyResult {
  std::string Region;
  int AverageLatencyMs = 0;
  float Loss = 0;  // 0 to 1
};

}  // namespace warfleet::network
