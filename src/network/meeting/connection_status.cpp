#include "network/meeting/connection_status.h"

#include "data/content/levels.h"
#include "engine/base/enums.h"
#include "engine/ui/texts.h"
#include "network/match/match_record.h"
#include "network/service/link.h"

namespace warfleet::network {

DisconnectReason DisconnectReason::Of(const Link& link) {
  const std::string& name = link.Reason();
  const size_t end = name.find(' ');
  int64_t number = 0, arena = 0;
  if (EnumNumber(NamesOf(ConnectStatus{}), name.substr(0, end), number) &&
      (end == std::string::npos || EnumNumber(NamesOf(data::Map{}), name.substr(end + 1), arena)))
    return {static_cast<ConnectStatus>(number), static_cast<data::Map>(arena)};
  return {link.GetState() == Link::State::Left ? ConnectStatus::HostEndedSession : ConnectStatus::GenericDisconnect};
}

std::string DisconnectReason::Name() const {
  return NameOf(Reason) + (Reason == ConnectStatus::ArenaTooDear ? " " + NameOf(Arena) : "");
}

std::string DisconnectReason::Words() const {
  switch (Reason) {
    case ConnectStatus::ServerFull:
    case ConnectStatus::LoggedInAgain:
    case ConnectStatus::HostEndedSession:
    case ConnectStatus::StartHostFailed:
    case ConnectStatus::Timeout: return texts::Find("Common/Disconnected/" + NameOf(Reason));
    case ConnectStatus::IncompatibleBuildType:
      return texts::Find(Version == OtherVersion::Older   ? "Common/Disconnected/OlderVersion"
                         : Version == OtherVersion::Newer ? "Common/Disconnected/NewerVersion"
                                                          : "Common/Disconnected/IncompatibleBuildType");
    case ConnectStatus::ArenaTooDear:
      return texts::Fill(texts::Find("Common/Disconnected/ArenaTooDear"),
                         {texts::Find("ScreensScene/" + data::ArenaNameKey(Arena))});
    default: return texts::Find("Common/NetworkError");
  }
}

Disconnected::Disconnected(DisconnectReason reason, const std::string& details)
    : std::runtime_error(NameOf(reason.Reason) + (details.empty() ? "" : " (" + details + ")")), reason(reason) {}

}  // namespace warfleet::network
