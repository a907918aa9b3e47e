// Log messages for developers, tagged with the area of the game that they come from. Only messages whose tag is enabled
// in `TagsToActiveness` are written.
#pragma once

#include <map>
#include <source_location>
#include <string>
#include <string_view>

namespace warfleet {

enum class LoggingLevel { Warning, Normal, Verbose };

// Some values are misspelt. They stay that way, because searches of old logs rely on them.
struct Tags {
  static constexpr std::string_view
      AIRCRAFT = "Aircraft",
      FIGHTER = "Figher", SHIPS = "Ships", BUILDABLE = "Buildable", BUILDING = "Building",
      DEFENSIVE_TURRET = "DefensiveTurret", FACTORY = "Factory", SPAWN_DECIDER = "SpawnDecider",
      ACCURACY_ADJUSTERS = "AccuraryAdjusters", ANGLE_CALCULATORS = "AngleCalculators",
      BARREL_CONTROLLER = "BarrelController", BARREL_WRAPPER = "BarrelWrapper", BEAM = "Beam",
      CLOSEST_POSITION_FINDER = "ClosestPositionFinder", FIRE_INTERVAL_MANAGER = "FireIntervalManager", LASER = "Laser",
      MISSILE = "MissileController", PROJECTILE_SPAWNER = "ProjectileSpawner", SMART_MISSILE = "SmartMissileController",
      SHELLS = "Shells", COMPOSITE_TARGET_TRACKER = "CompositeTargetTracker",
      GLOBAL_TARGET_FINDER = "GlobalTargetFinder", RANKED_TARGET_TRACKER = "RankedTargetTracker", TARGET = "Target",
      TARGET_DETECTOR = "TargetDetector", MANUAL_TARGET_DETECTOR = "ManualProximityTargetDetector",
      TARGET_FINDER = "TargetFinder", TARGET_FILTER = "TargetFilter", TARGET_PROCESSORS = "TargetProcessors",
      TARGET_PROVIDERS = "TargetProviders", TARGET_RANGE_HELPER = "TargetRangeHelpers",
      TARGET_TRACKER = "TargetTracker", USER_CHOSEN_TARGET = "UserChosenTarget", HELP_LABELS = "HelpLabels",
      LOADOUT_SCREEN = "LoadoutScreen", LOCALISATION = "Loc", MASKS = "Masks",
      PREFAB_KEY_HELPER = "StaticPrefabKeyHelper", PROGRESS_BARS = "ProgressBars", SKIRMISH_SCREEN = "SkirmishScreen",
      SLIDING_PANEL = "SlidingPanel", TUTORIAL_EXPLANATION_PANEL = "TutoraliExplanationPanel",
      TUTORIAL_STEP = "TutorialStep", UI_MANAGER = "UIManager", UI = "UI", AI = "AI", AI_BUILD_ORDERS = "AIBuildOrders",
      AI_TASKS = "Tasks", DRONE_CONUMSER_FOCUS_MANAGER = "DroneConsumerFocusManager", BUILD_PROGRESS = "BuildProgress",
      DRONE_FEEDBACK = "DroneFeedback", DRONE_MANAGER = "DroneManager",
      DRONE_CONSUMER_PROVIDER = "DroneConsumerProvider", MOVEMENT = "Movement", ROTATION_HELPER = "RotationHelper",
      ROTATION_MOVEMENT_CONTROLLER = "RotationMovementController", SHIP_MOVEMENT_DECIDER = "ShipMovementDecider",
      CAMERA = "Camera", CAMERA_CALCULATOR = "CameraCalculator", CAMERA_FOCUSER = "CameraFocuser",
      CAMERA_NAVIGATION_WHEEL_CALCULATOR = "CameraNavigationWheelCalculator",
      CAMERA_TARGET_PROVIDER = "CameraTargetProvider", DIRECTIONAL_ZOOM = "DirectionalZoom", PINCH = "Pinch",
      SCROLL_WHEEL_NAVIGATION = "ScrollWheelNavigation", SWIPE_NAVIGATION = "SwipeNavigation", CRUISER = "Cruiser",
      SLOTS = "Slots", UNIT_MONITOR = "UnitMonitor", UNIT_TARGETS = "UnitTargets", CLOUDS = "Clouds", DEATHS = "Deaths",
      EXPLOSIONS = "Explosions", PREFAB_CACHE_FACTORY = "PrefabCacheFactory", SCENE_NAVIGATION = "SceneNavigation",
      SCREENS_SCENE_GOD = "ScreensSceneGod", ALWAYS = "Always", BOOST = "Boost", BATTLE_SCENE = "BattleScene",
      HOTKEYS = "Hotkeys", GENERIC = "Generic", LIFETIME_EVENTS = "LifetimeEvents", LOCAL_BOOSTER = "LocalBooster",
      MODELS = "Model", POOLS = "Pools", PREDICTORS = "TargetPositionPredictors", PREFAB_FACTORY = "PrefabFactory",
      PYRAMID = "Pyramid", REPAIR_MANAGER = "RepairManager", SOUND = "Sound", TIME = "Time";
};

class Logging {
 public:
  using Caller = std::source_location;

  static constexpr LoggingLevel LOG_LEVEL = LoggingLevel::Normal;  // more verbose messages are dropped
  static const std::map<std::string_view, bool>& TagsToActiveness();

  // "03:04:05.123 - Generic:  src/core/pool.h:GetItem[42]: what happened"
  static void Log(LoggingLevel level, std::string_view tag, std::string_view message,
                  Caller caller = Caller::current());
  static void Log(std::string_view tag, std::string_view message, Caller caller = Caller::current()) {
    Log(LoggingLevel::Normal, tag, message, caller);
  }
  static void LogMethod(std::string_view tag, Caller caller = Caller::current()) {
    Log(LoggingLevel::Normal, tag, "", caller);
  }
  static void Warn(std::string_view tag, std::string_view message, Caller caller = Caller::current()) {
    Log(LoggingLevel::Warning, tag, message, caller);
  }
  static void Verbose(std::string_view, std::string_view) {}
  static void VerboseMethod(std::string_view) {}
};

}  // namespace warfleet
