#include "network/meeting/connection_status.h"

#include "engine/enums.h"
#include "engine/texts.h"
#include "network/service/link.h"

namespace warfleet::network {

DisconnectReason DisconnectReason::Of(const Link& link) {
  int64_t number = 0;
  if (EnumNumber(NamesOf(ConnectStatus{}), link.Reason(), number)) return {static_cast<ConnectStatus>(number)};
  return {link.GetState() == Link::State::Left ? ConnectStatus::HostEndedSession : ConnectStatus::GenericDisconnect};
}

std::string DisconnectReason::Words() const {
  switch (Reason) {
    case ConnectStatus::ServerFull:
    case ConnectStatus::LoggedInAgain:
    case ConnectStatus::IncompatibleBuildType:
    case ConnectStatus::HostEndedSession:
    case ConnectStatus::Timeout:
    case ConnectStatus::ArenaTooDear: return texts::Find("Common/Disconnected/" + NameOf(Reason));
    default: return texts::Find("Common/NetworkError");
  }
}

Disconnected::Disconnected(DisconnectReason reason, const std::string& details)
    : std::runtime_error(NameOf(reason.Reason) + (details.empty() ? "" : " (" + details + ")")), reason(reason) {}

}  // namespace warfleet::network
