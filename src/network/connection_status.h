// How the connection of a match stands, as told to whoever shows it.
#pragma once

namespace warfleet::network {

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
};

struct ReconnectMessage {
  int CurrentAttempt = 0;
  int MaxAttempt = 0;  // the same: it is over
};

struct QuitApplicationMessage {};

}  // namespace warfleet::network
