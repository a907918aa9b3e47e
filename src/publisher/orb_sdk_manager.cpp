#include "publisher/orb_sdk_manager.h"

namespace warfleet::publisher {

OrbSDKManager& OrbSDKManager::Instance() {
  static OrbSDKManager instance;
  return instance;
}

void OrbSDKManager::ShowReward(const Callback& success, const Callback&) {
  if (success) success();
}

}  // namespace warfleet::publisher
