#include "publisher/analytics.h"

#include "engine/base/log.h"
#include "publisher/game_setting.h"

namespace warfleet::publisher {

std::function<std::unique_ptr<AnalyticsInterface>()>& AnalyticsManager::OrbGravityEngine() {
  static std::function<std::unique_ptr<AnalyticsInterface>()> make;
  return make;
}

AnalyticsInterface& AnalyticsManager::Instance() {
  static AnalyticsInterface none;
  static std::unique_ptr<AnalyticsInterface> service;
  if (!GameSetting::Instance().isGravityEngine()) return none;
  if (!service) {
    try {
      if (OrbGravityEngine()) service = OrbGravityEngine()();
    } catch (const std::exception& exception) {
      log::Exception(exception, "ORBSDK AnalyticsManager _analyticsInterface Exception:");
    }
  }
  return service ? *service : none;
}

}  // namespace warfleet::publisher
