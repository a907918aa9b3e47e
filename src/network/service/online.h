// The game's services on the net, real ones when there is a service to ask.
#pragma once

#include <memory>

#include "network/service/online_service.h"

namespace warfleet::network {

// Puts them in place of the stand-ins for as long as it lives. What was begun before its end gets two seconds to get
// through.
class Online {
 public:
  Online();  // the service that the environment names
  explicit Online(std::unique_ptr<OnlineService> service);
  ~Online();
  Online(const Online&) = delete;

 private:
  std::unique_ptr<OnlineService> _service;
  Services _before;
};

}  // namespace warfleet::network
