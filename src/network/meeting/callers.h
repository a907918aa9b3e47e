// Admission to a match: a guest who connects must first send a valid ConnectionPayload.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "network/match/match_record.h"
#include "network/meeting/connection_methods.h"
#include "network/service/relay_link.h"

namespace warfleet::network {

struct Caller {
  std::unique_ptr<Link> link;
  ConnectionPayload payload;  // already checked by Accept()
};

class Callers {
 public:
  // How long the host waits for a guest's payload, and the guest for the host's answer.
  static constexpr double TimeoutInS = 15;

  // Returns the next guest who can be played against, if any. Turns away guests who have another version of the game.
  std::optional<Caller> Next(Host& host, double now);
  void SendAway() { _waiting.clear(); }
  const Event<OtherVersion>& VersionRejected() const { return _versionRejected; }  // raised when a guest is turned away

 private:
  struct Waiting {
    std::unique_ptr<Link> link;
    double since;
  };
  void Admit(Host& host, double now);
  std::unique_ptr<Link> ReceiveFromAny(std::string& message);
  // Tells a guest that their game doesn't match this one. `payload` is empty if it was invalid.
  void TurnAway(Link& link, const std::optional<ConnectionPayload>& payload);
  std::vector<Waiting> _waiting;
  Event<OtherVersion> _versionRejected;
};

}  // namespace warfleet::network
