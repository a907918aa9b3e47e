// How the connection of a match stands, and why it is over.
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
inline const char* NamesOf(ConnectStatus) {
  return "Undefined Success ServerFull LoggedInAgain UserRequestedDisconnect GenericDisconnect Reconnecting "
         "IncompatibleBuildType HostEndedSession"
         " StartHostFailed StartClientFailed Timeout ArenaTooDear";
}
using MatchplayConnectStatus = ConnectStatus;  // what a server says is what a player's device says

// Whoever closes a link gives the name of a status as the reason, and that of his arena if it is too dear.
struct DisconnectReason {
  static DisconnectReason Of(const Link& link);
  std::string Name() const;
  void SetDisconnectReason(MatchplayConnectStatus reason) { Reason = reason; }
  void Clear() { Reason = MatchplayConnectStatus::Undefined; }
  bool HasTransitionReason() const { return Reason != MatchplayConnectStatus::Undefined; }
  // For the player, in his language.
  std::string Words() const;
  MatchplayConnectStatus Reason = MatchplayConnectStatus::Undefined;
  data::Map Arena{};
  OtherVersion Version{};  // of the other game, where that is the reason
};

// A connection that did not come about.
class Disconnected : public std::runtime_error {
 public:
  Disconnected(DisconnectReason reason, const std::string& details);
  const DisconnectReason reason;
};

struct ReconnectMessage {
  int CurrentAttempt = 0;
  int MaxAttempt = 0;  // the same: it is over
};

struct QuitApplicationMessage {};

}  // namespace warfleet::network
