// Log messages for developers, tagged with the area of the game that they come from. Only messages whose tag is enabled
// in `TagsToActiveness` are written.
#pragma once

#include <map>
#include <source_location>
#include <string>
#include <string_view>

namespace warfleet {

// The order matters, because Log drops a message whose level is greater than LOG_LEVEL. With the
// limit at Normal, Warning and Normal pass and Verbose doesn't. A new level must be placed by its
// importance, the most important first.
enum class LoggingLevel { Warning, Normal, Verbose };

// Each tag adds its name to `Logging::TagsToActiveness`, switched on or off. Some names are misspelt. They stay that
// way, because searches of old logs rely on them.
struct Tags {
  // Stores the switch under the name and returns the same name, so that a constant can be
  // registered and initialised in one expression. The text isn't copied and must therefore be a
  // literal or live equally long. If a name is registered twice, the later call decides.
  static std::string_view On(std::string_view name);
  static std::string_view Off(std::string_view name);
  // Change Off to On to see the messages of an area; here only ALWAYS and GENERIC are on. The
  // lookup goes by the text and not by the constant, so two constants with the same text would
  // share one switch. Because the members are inline, the whole program has one copy of each,
  // however many files include this header.
  static inline const std::string_view
      AIRCRAFT = Off("Aircraft"),
      FIGHTER = Off("Figher"), SHIPS = Off("Ships"), BUILDABLE = Off("Buildable"), BUILDING = Off("Building"),
      DEFENSIVE_TURRET = Off("DefensiveTurret"), FACTORY = Off("Factory"), SPAWN_DECIDER = Off("SpawnDecider"),
      ACCURACY_ADJUSTERS = Off("AccuraryAdjusters"), ANGLE_CALCULATORS = Off("AngleCalculators"),
      BARREL_CONTROLLER = Off("BarrelController"), BARREL_WRAPPER = Off("BarrelWrapper"), BEAM = Off("Beam"),
      CLOSEST_POSITION_FINDER = Off("ClosestPositionFinder"), FIRE_INTERVAL_MANAGER = Off("FireIntervalManager"),
      LASER = Off("Laser"), MISSILE = Off("MissileController"), PROJECTILE_SPAWNER = Off("ProjectileSpawner"),
      SMART_MISSILE = Off("SmartMissileController"), SHELLS = Off("Shells"),
      COMPOSITE_TARGET_TRACKER = Off("CompositeTargetTracker"), GLOBAL_TARGET_FINDER = Off("GlobalTargetFinder"),
      RANKED_TARGET_TRACKER = Off("RankedTargetTracker"), TARGET = Off("Target"),
      TARGET_DETECTOR = Off("TargetDetector"), MANUAL_TARGET_DETECTOR = Off("ManualProximityTargetDetector"),
      TARGET_FINDER = Off("TargetFinder"), TARGET_FILTER = Off("TargetFilter"),
      TARGET_PROCESSORS = Off("TargetProcessors"), TARGET_PROVIDERS = Off("TargetProviders"),
      TARGET_RANGE_HELPER = Off("TargetRangeHelpers"), TARGET_TRACKER = Off("TargetTracker"),
      USER_CHOSEN_TARGET = Off("UserChosenTarget"), HELP_LABELS = Off("HelpLabels"),
      LOADOUT_SCREEN = Off("LoadoutScreen"), LOCALISATION = Off("Loc"), MASKS = Off("Masks"),
      PREFAB_KEY_HELPER = Off("StaticPrefabKeyHelper"), PROGRESS_BARS = Off("ProgressBars"),
      SKIRMISH_SCREEN = Off("SkirmishScreen"), SLIDING_PANEL = Off("SlidingPanel"),
      TUTORIAL_EXPLANATION_PANEL = Off("TutoraliExplanationPanel"), TUTORIAL_STEP = Off("TutorialStep"),
      UI_MANAGER = Off("UIManager"), UI = Off("UI"), AI = Off("AI"), AI_BUILD_ORDERS = Off("AIBuildOrders"),
      AI_TASKS = Off("Tasks"), DRONE_CONUMSER_FOCUS_MANAGER = Off("DroneConsumerFocusManager"),
      BUILD_PROGRESS = Off("BuildProgress"), DRONE_FEEDBACK = Off("DroneFeedback"), DRONE_MANAGER = Off("DroneManager"),
      DRONE_CONSUMER_PROVIDER = Off("DroneConsumerProvider"), MOVEMENT = Off("Movement"),
      ROTATION_HELPER = Off("RotationHelper"), ROTATION_MOVEMENT_CONTROLLER = Off("RotationMovementController"),
      SHIP_MOVEMENT_DECIDER = Off("ShipMovementDecider"), CAMERA = Off("Camera"),
      CAMERA_CALCULATOR = Off("CameraCalculator"), CAMERA_FOCUSER = Off("CameraFocuser"),
      CAMERA_NAVIGATION_WHEEL_CALCULATOR = Off("CameraNavigationWheelCalculator"),
      CAMERA_TARGET_PROVIDER = Off("CameraTargetProvider"), DIRECTIONAL_ZOOM = Off("DirectionalZoom"),
      PINCH = Off("Pinch"), SCROLL_WHEEL_NAVIGATION = Off("ScrollWheelNavigation"),
      SWIPE_NAVIGATION = Off("SwipeNavigation"), CRUISER = Off("Cruiser"), SLOTS = Off("Slots"),
      UNIT_MONITOR = Off("UnitMonitor"), UNIT_TARGETS = Off("UnitTargets"), CLOUDS = Off("Clouds"),
      DEATHS = Off("Deaths"), EXPLOSIONS = Off("Explosions"), PREFAB_CACHE_FACTORY = Off("PrefabCacheFactory"),
      SCENE_NAVIGATION = Off("SceneNavigation"), SCREENS_SCENE_GOD = Off("ScreensSceneGod"), ALWAYS = On("Always"),
      BOOST = Off("Boost"), BATTLE_SCENE = Off("BattleScene"), HOTKEYS = Off("Hotkeys"), GENERIC = On("Generic"),
      LIFETIME_EVENTS = Off("LifetimeEvents"), LOCAL_BOOSTER = Off("LocalBooster"), MODELS = Off("Model"),
      POOLS = Off("Pools"), PREDICTORS = Off("TargetPositionPredictors"), PREFAB_FACTORY = Off("PrefabFactory"),
      PYRAMID = Off("Pyramid"), REPAIR_MANAGER = Off("RepairManager"), SOUND = Off("Sound"), TIME = Off("Time");
};

// Log with a level does the filtering and writing, and the shorter methods forward to it. Each of
// them takes the caller as a defaulted last parameter, which call sites leave out.
class Logging {
 public:
  using Caller = std::source_location;

  static constexpr LoggingLevel LOG_LEVEL = LoggingLevel::Normal;  // more verbose messages are dropped
  // The map is const for callers, who can read the switches but not flip them.
  static const std::map<std::string_view, bool>& TagsToActiveness();

  // "03:04:05.123 - Generic:  src/core/pool.h:GetItem[42]: what happened"
  static void Log(LoggingLevel level, std::string_view tag, std::string_view message,
                  Caller caller = Caller::current());
  // A defaulted source location is evaluated where the method is called, so it names the code that
  // logs. It must be handed on explicitly: without that argument, each message would name this
  // forwarding line instead.
  static void Log(std::string_view tag, std::string_view message, Caller caller = Caller::current()) {
    Log(LoggingLevel::Normal, tag, message, caller);
  }
  // Records that a method was reached. The message is empty because the prefix already contains
  // the file, function and line.
  static void LogMethod(std::string_view tag, Caller caller = Caller::current()) {
    Log(LoggingLevel::Normal, tag, "", caller);
  }
  // A warning always passes the level limit but still needs an enabled tag: with a tag that is
  // off, nothing is written.
  static void Warn(std::string_view tag, std::string_view message, Caller caller = Caller::current()) {
    Log(LoggingLevel::Warning, tag, message, caller);
  }
  // These two do nothing whatever LOG_LEVEL is, so raising the limit to Verbose doesn't bring
  // their messages back; only Log called with LoggingLevel::Verbose would then write. Arguments
  // are still evaluated at the call, so a message that is costly to build keeps its cost.
  static void Verbose(std::string_view, std::string_view) {}
  static void VerboseMethod(std::string_view) {}
};

}  // namespace warfleet
