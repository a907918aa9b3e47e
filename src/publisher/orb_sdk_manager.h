// The game's one way to the publisher's services.
#pragma once

#include <functional>

namespace warfleet::publisher {

class OrbSDKManager {
 public:
  using Callback = std::function<void()>;
  static OrbSDKManager& Instance();

  // Shows a video that earns something when it is watched to the end. Exactly one of the two is called, perhaps at once.
  // The desktop edition has no adverts: there the player gets what he asked for without one.
  void ShowReward(const Callback& success, const Callback& fail);
};

}  // namespace warfleet::publisher
