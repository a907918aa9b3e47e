#include "network/meeting/callers.h"

#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "network/meeting/connection_status.h"

namespace warfleet::network {

// Lets new guests in, and drops those who have gone or stay silent for too long.
void Callers::Admit(Host& host, double now) {
  while (std::unique_ptr<Link> link = host.Accept()) _waiting.push_back({std::move(link), now});
  std::erase_if(_waiting, [now](const Waiting& caller) {
    return caller.link->GetState() != Link::State::Open || now - caller.since > TimeoutInS;
  });
}

// Returns the link of a guest whose message has arrived, and removes it from _waiting. Returns null if there is none.
std::unique_ptr<Link> Callers::ReceiveFromAny(std::string& message) {
  for (auto caller = _waiting.begin(); caller != _waiting.end(); ++caller) {
    if (!caller->link->Receive(message)) continue;
    std::unique_ptr<Link> link = std::move(caller->link);
    _waiting.erase(caller);
    return link;
  }
  return nullptr;
}

std::optional<Caller> Callers::Next(Host& host, double now) {
  Admit(host, now);
  std::string message;
  while (std::unique_ptr<Link> link = ReceiveFromAny(message)) {
    std::optional<ConnectionPayload> payload = ConnectionPayload::Decode(message);
    if (payload && Accept(*payload)) return Caller{std::move(link), *std::move(payload)};
    TurnAway(*link, payload);
  }
  return std::nullopt;
}

void Callers::TurnAway(Link& link, const std::optional<ConnectionPayload>& payload) {
  log::Message("Refused a guest: their game has another version or sent invalid data.");
  link.Send(MatchVersion());  // tells the guest which of the two games is older
  link.Close(NameOf(ConnectStatus::IncompatibleBuildType));
  _versionRejected.Raise(payload ? CompareWithOwn(payload->gameVersion) : OtherVersion::Unknown);
}

}  // namespace warfleet::network
