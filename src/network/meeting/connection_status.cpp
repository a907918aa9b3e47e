/*
 * Converts the reason for a closed link between the text sent over it, a DisconnectReason and a
 * message for the player. Name() writes the text and Of() reads it on the other side, so the two
 * must agree on the format. The version isn't part of that text, so Of() leaves it at its default.
 */
#include "network/meeting/connection_status.h"

#include "data/content/levels.h"
#include "engine/base/enums.h"
#include "engine/ui/texts.h"
#include "network/match/match_record.h"
#include "network/service/link.h"

namespace warfleet::network {

// Returns nothing if the text isn't a reason that DisconnectReason::Name() has written.
static std::optional<DisconnectReason> ReasonNamed(const std::string& name) {
  // Without a space, substr() takes the whole text as the status and the arena stays 0. In a text
  // with a space, an unknown arena invalidates the entire reason.
  const size_t space = name.find(' ');
  int64_t status = 0;
  if (!EnumNumber(NamesOf(ConnectStatus{}), name.substr(0, space), status)) return std::nullopt;

  int64_t arena = 0;
  const bool hasArena = space != std::string::npos;
  if (hasArena && !EnumNumber(NamesOf(data::Map{}), name.substr(space + 1), arena)) return std::nullopt;
  return DisconnectReason{static_cast<ConnectStatus>(status), static_cast<data::Map>(arena)};
}

// A readable reason takes precedence over the link's state, which only decides between the two
// fallbacks.
DisconnectReason DisconnectReason::Of(const Link& link) {
  if (const std::optional<DisconnectReason> reason = ReasonNamed(link.Reason())) return *reason;
  const bool hasLeft = link.GetState() == Link::State::Left;
  return {hasLeft ? ConnectStatus::HostEndedSession : ConnectStatus::GenericDisconnect};
}

std::string DisconnectReason::Name() const {
  return NameOf(Reason) + (Reason == ConnectStatus::ArenaTooDear ? " " + NameOf(Arena) : "");
}

static const char* VersionKey(OtherVersion version) {
  switch (version) {
    case OtherVersion::Older: return "Common/Disconnected/OlderVersion";
    case OtherVersion::Newer: return "Common/Disconnected/NewerVersion";
    // Shares the return below with values outside the enumerators.
    case OtherVersion::Unknown: break;
  }
  return "Common/Disconnected/IncompatibleBuildType";
}

std::string DisconnectReason::Words() const {
  switch (Reason) {
    case ConnectStatus::ServerFull:
    case ConnectStatus::LoggedInAgain:
    case ConnectStatus::HostEndedSession:
    case ConnectStatus::StartHostFailed:
    // The status names double as text keys, as in "Common/Disconnected/ServerFull", so renaming
    // one of these enumerators requires renaming its text.
    case ConnectStatus::Timeout: return texts::Find("Common/Disconnected/" + NameOf(Reason));
    case ConnectStatus::IncompatibleBuildType: return texts::Find(VersionKey(Version));
    case ConnectStatus::ArenaTooDear:
      return texts::Fill(texts::Find("Common/Disconnected/ArenaTooDear"),
                         {texts::Find("ScreensScene/" + data::ArenaNameKey(Arena))});
    default: return texts::Find("Common/NetworkError");
  }
}

// Builds what() for logs, such as "Timeout (details)", while the member keeps the full reason for
// handlers.
Disconnected::Disconnected(DisconnectReason reason, const std::string& details)
    : std::runtime_error(NameOf(reason.Reason) + (details.empty() ? "" : " (" + details + ")")), reason(reason) {}

}  // namespace warfleet::network
