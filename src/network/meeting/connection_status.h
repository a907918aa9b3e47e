// The status of a match's connection, and the reasons for its end.
#pragma once

#include <stdexcept>
#include <string>

namespace warfleet {
class Link;
}
namespace warfleet::data {
enum class Map;
}

namespace warfleet::network {

enum class OtherVersion;

enum class ConnectStatus {
  Undefined,
  Success,
  ServerFull,
  LoggedInAgain,
  UserRequestedDisconnect,
  GenericDisconnect,
  Reconnecting,
  IncompatibleBuildType,
  HostEndedSession,
  StartHostFailed,
  StartClientFailed,
  Timeout,
  ArenaTooDear,
};
using MatchplayConnectStatus = ConnectStatus;  // another name for the same type, used where links are closed
// Reconnecting also means that the service or its relay can't be reached at the moment. The search then tries again.
constexpr ConnectStatus ServiceUnavailable = ConnectStatus::Reconnecting;

// Why a link was closed. The side that closes it sends the name of the status; for ArenaTooDear, the arena's name
// follows.
struct DisconnectReason {
  static DisconnectReason Of(const Link& link);
  std::string Name() const;
  void SetDisconnectReason(MatchplayConnectStatus reason) { Reason = reason; }
  void Clear() { Reason = MatchplayConnectStatus::Undefined; }
  bool HasTransitionReason() const { return Reason != MatchplayConnectStatus::Undefined; }
  // Returns a message for the player, in their language.
  std::string Words() const;
  MatchplayConnectStatus Reason = MatchplayConnectStatus::Undefined;
  data::Map Arena{};
  OtherVersion Version{};  // of the other game, for IncompatibleBuildType
};

// Thrown when a connection can't be established.
class Disconnected : public std::runtime_error {
 public:
  Disconnected(DisconnectReason reason, const std::string& details);
  const DisconnectReason reason;
};

struct ReconnectMessage {
  int CurrentAttempt = 0;
  int MaxAttempt = 0;  // equal to CurrentAttempt when reconnecting has ended
};

struct QuitApplicationMessage {};

}  // namespace warfleet::network
