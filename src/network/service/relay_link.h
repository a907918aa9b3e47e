// Links that go through a relay: that of the online service, or one on the host's own device.
#pragma once

#include <memory>

#include "network/meeting/connection_methods.h"
#include "network/service/link.h"

namespace warfleet::network {

class OnlineService;

// The host's end of a match: a link for each guest who comes.
class Host {
 public:
  virtual ~Host() = default;                   // sends all guests away: keep it as long as the match
  virtual std::unique_ptr<Link> Accept() = 0;  // the next one who has come, if any; close his link to refuse him
  virtual Link::State GetState() const = 0;    // Closed: no relay has ever let this device in
  virtual const std::string& Reason() const = 0;
};

// Throws when the device can't listen, as when another game does. A relay that refuses shows later, in the state.
std::unique_ptr<Host> HostMatch(OnlineService& service, const Route& route);
// Open at once; what is sent waits for the host. Whoever has no patience closes it.
std::unique_ptr<Link> JoinMatch(OnlineService& service, const Route& route);

// At the end of the program: goodbyes under way get two seconds.
void FinishLinks();

}  // namespace warfleet::network
