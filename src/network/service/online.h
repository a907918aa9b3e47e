// Connects the game to the online service, if one is configured.
#pragma once

#include <memory>

#include "network/service/online_service.h"

namespace warfleet::network {

// Replaces the offline defaults in Services while it exists. Its destructor gives pending calls two seconds to finish.
class Online {
 public:
  Online();  // uses the service that the environment variables name
  explicit Online(std::unique_ptr<OnlineService> service);
  ~Online();
  Online(const Online&) = delete;

 private:
  std::unique_ptr<OnlineService> _service;
  Services _before;
};

}  // namespace warfleet::network
