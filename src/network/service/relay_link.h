// Links through a relay: the online service's, or one on the host's own device.
#pragma once

#include <memory>

#include "network/meeting/connection_methods.h"
#include "network/service/link.h"

namespace warfleet::network {

class OnlineService;

// The host's connection to the relay of a match. Provides a link to each guest who joins.
class Host {
 public:
  // Disconnects all guests, so keep the host for as long as the match lasts.
  virtual ~Host() = default;
  // Returns the next guest who has arrived, or null. To refuse the guest, close the link.
  virtual std::unique_ptr<Link> Accept() = 0;
  virtual Link::State GetState() const = 0;  // Closed: no relay has ever accepted this device
  virtual const std::string& Reason() const = 0;
};

// Throws if the device can't listen on the port, for example because another game uses it. If the relay refuses the
// host, GetState() reports that later.
std::unique_ptr<Host> HostMatch(OnlineService& service, const Route& route);
// Returns a link that is already open. Its messages wait until the host is there. There is no timeout, so if no host
// comes, the caller has to close the link.
std::unique_ptr<Link> JoinMatch(OnlineService& service, const Route& route);

// Called at exit. Gives links that are still closing two seconds to finish.
void FinishLinks();

}  // namespace warfleet::network
