/*
 * Creates the analytics service on first use from a function that a build may register, and
 * otherwise hands out an object that tracks nothing.
 */
#include "publisher/analytics.h"

#include "engine/base/log.h"
#include "publisher/game_setting.h"

namespace warfleet::publisher {

// The local static exists from its first use, so static initialisers in other files can already
// assign it.
std::function<std::unique_ptr<AnalyticsInterface>()>& AnalyticsManager::OrbGravityEngine() {
  static std::function<std::unique_ptr<AnalyticsInterface>()> make;
  return make;
}

// Returns null if this build doesn't include the service, or if it can't be created.
static std::unique_ptr<AnalyticsInterface> CreateService() {
  const auto& create = AnalyticsManager::OrbGravityEngine();
  if (!create) return nullptr;
  try {
    return create();
  } catch (const std::exception& exception) {
    log::Exception(exception, "ORBSDK AnalyticsManager _analyticsInterface Exception:");
    return nullptr;
  }
}

AnalyticsInterface& AnalyticsManager::Instance() {
  static AnalyticsInterface none;
  static std::unique_ptr<AnalyticsInterface> service;
  if (!GameSetting::Instance().isGravityEngine()) return none;
  // After a failure this stays null, so the next call tries again.
  if (!service) service = CreateService();
  return service ? *service : none;
}

}  // namespace warfleet::publisher
