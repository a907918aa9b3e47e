// The door of a match: whoever comes to a host has to say who he is.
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
  ConnectionPayload payload;  // sound: he can be played against
};

class Callers {
 public:
  // Whoever doesn't say who he is, or gets no answer, has lost his way.
  static constexpr double PatienceInS = 15;

  // The next one who may come in, if any.
  std::optional<Caller> Next(Host& host, double now);
  void SendAway() { _waiting.clear(); }
  const Event<OtherVersion>& NotUnderstood() const { return _notUnderstood; }  // his game is older or newer

 private:
  struct Waiting {
    std::unique_ptr<Link> link;
    double since;
  };
  std::vector<Waiting> _waiting;
  Event<OtherVersion> _notUnderstood;
};

}  // namespace warfleet::network
