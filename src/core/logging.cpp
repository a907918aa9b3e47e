#include "core/logging.h"

#include <fmt/format.h>

#include <chrono>
#include <ctime>

#include "engine/base/log.h"

namespace warfleet {

const std::map<std::string_view, bool>& Logging::TagsToActiveness() {
  static const std::map<std::string_view, bool> tags = [] {
    std::map<std::string_view, bool> all;
    for (const std::string_view tag : {Tags::AIRCRAFT,
                                       Tags::FIGHTER,
                                       Tags::SHIPS,
                                       Tags::BUILDABLE,
                                       Tags::BUILDING,
                                       Tags::DEFENSIVE_TURRET,
                                       Tags::FACTORY,
                                       Tags::SPAWN_DECIDER,
                                       Tags::ACCURACY_ADJUSTERS,
                                       Tags::ANGLE_CALCULATORS,
                                       Tags::BARREL_CONTROLLER,
                                       Tags::BARREL_WRAPPER,
                                       Tags::BEAM,
                                       Tags::CLOSEST_POSITION_FINDER,
                                       Tags::FIRE_INTERVAL_MANAGER,
                                       Tags::LASER,
                                       Tags::MISSILE,
                                       Tags::PROJECTILE_SPAWNER,
                                       Tags::SMART_MISSILE,
                                       Tags::SHELLS,
                                       Tags::COMPOSITE_TARGET_TRACKER,
                                       Tags::GLOBAL_TARGET_FINDER,
                                       Tags::RANKED_TARGET_TRACKER,
                                       Tags::TARGET,
                                       Tags::TARGET_DETECTOR,
                                       Tags::MANUAL_TARGET_DETECTOR,
                                       Tags::TARGET_FINDER,
                                       Tags::TARGET_FILTER,
                                       Tags::TARGET_PROCESSORS,
                                       Tags::TARGET_PROVIDERS,
                                       Tags::TARGET_RANGE_HELPER,
                                       Tags::TARGET_TRACKER,
                                       Tags::USER_CHOSEN_TARGET,
                                       Tags::HELP_LABELS,
                                       Tags::LOADOUT_SCREEN,
                                       Tags::LOCALISATION,
                                       Tags::MASKS,
                                       Tags::PREFAB_KEY_HELPER,
                                       Tags::PROGRESS_BARS,
                                       Tags::SKIRMISH_SCREEN,
                                       Tags::SLIDING_PANEL,
                                       Tags::TUTORIAL_EXPLANATION_PANEL,
                                       Tags::TUTORIAL_STEP,
                                       Tags::UI_MANAGER,
                                       Tags::UI,
                                       Tags::AI,
                                       Tags::AI_BUILD_ORDERS,
                                       Tags::AI_TASKS,
                                       Tags::DRONE_CONUMSER_FOCUS_MANAGER,
                                       Tags::BUILD_PROGRESS,
                                       Tags::DRONE_FEEDBACK,
                                       Tags::DRONE_MANAGER,
                                       Tags::DRONE_CONSUMER_PROVIDER,
                                       Tags::MOVEMENT,
                                       Tags::ROTATION_HELPER,
                                       Tags::ROTATION_MOVEMENT_CONTROLLER,
                                       Tags::SHIP_MOVEMENT_DECIDER,
                                       Tags::CAMERA,
                                       Tags::CAMERA_CALCULATOR,
                                       Tags::CAMERA_FOCUSER,
                                       Tags::CAMERA_NAVIGATION_WHEEL_CALCULATOR,
                                       Tags::CAMERA_TARGET_PROVIDER,
                                       Tags::DIRECTIONAL_ZOOM,
                                       Tags::PINCH,
                                       Tags::SCROLL_WHEEL_NAVIGATION,
                                       Tags::SWIPE_NAVIGATION,
                                       Tags::CRUISER,
                                       Tags::SLOTS,
                                       Tags::UNIT_MONITOR,
                                       Tags::UNIT_TARGETS,
                                       Tags::CLOUDS,
                                       Tags::DEATHS,
                                       Tags::EXPLOSIONS,
                                       Tags::PREFAB_CACHE_FACTORY,
                                       Tags::SCENE_NAVIGATION,
                                       Tags::SCREENS_SCENE_GOD,
                                       Tags::ALWAYS,
                                       Tags::BOOST,
                                       Tags::BATTLE_SCENE,
                                       Tags::HOTKEYS,
                                       Tags::GENERIC,
                                       Tags::LIFETIME_EVENTS,
                                       Tags::LOCAL_BOOSTER,
                                       Tags::MODELS,
                                       Tags::POOLS,
                                       Tags::PREDICTORS,
                                       Tags::PREFAB_FACTORY,
                                       Tags::PYRAMID,
                                       Tags::REPAIR_MANAGER,
                                       Tags::SOUND,
                                       Tags::TIME}) {
      all[tag] = false;
    }
    all[Tags::ALWAYS] = all[Tags::GENERIC] = true;
    return all;
  }();
  return tags;
}

// Returns "GetItem" for "TPoolable *warfleet::Pool<...>::GetItem(const TArgs &)".
static std::string_view MemberName(std::string_view function) {
  function = function.substr(0, function.rfind('('));
  const size_t before = function.find_last_of(": *&");
  return before == std::string_view::npos ? function : function.substr(before + 1);
}

void Logging::Log(LoggingLevel level, std::string_view tag, std::string_view message, Caller caller) {
  if (level > LOG_LEVEL || !TagsToActiveness().at(tag)) return;

  const auto now = std::chrono::system_clock::now();
  const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
  const auto milliseconds =
      std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000;
  char time[16];
  std::strftime(time, sizeof time, "%I:%M:%S", std::localtime(&seconds));

  const std::string_view path = caller.file_name();
  const std::string_view file = path.substr(path.rfind('\\') + 1);
  const std::string_view function = MemberName(caller.function_name());
  const std::string text =
      fmt::format("{}.{:03} - {}:  {}:{}[{}]: {}", time, milliseconds, tag, file, function, caller.line(), message);
  log::Write(level == LoggingLevel::Warning ? log::Level::Warning : log::Level::Message, text);
}

}  // namespace warfleet
