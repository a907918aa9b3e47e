// Everything that a battle depends on. Battle code must not read settings, loadouts or other global state. This way,
// two battles can run side by side, and both devices of a match apply the same rules to each side.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/buildables/i_target.h"
#include "data/content/game_kinds.h"
#include "data/content/prefab_keys.h"

namespace warfleet {
class ITime;
class Random;
class Scene;
}  // namespace warfleet

namespace warfleet::battle {

class IBuilding;
class IBuildable;
class ICruiser;
class IFactory;
class IFactoryProvider;
class Slot;
using ISlot = Slot;
class IUnit;
template <class TBuildable>
class IBuildableWrapper;

// What one side brings into a battle. In a match, both devices have the setups of both sides.
struct SideSetup {
  // False for the computer opponent. Its hull can't be repaired, and is stronger on some levels.
  bool isPerson = false;
  data::HullKey hull;
  std::vector<data::BuildingKey> buildings;  // buildings that a human player may construct
  std::vector<data::UnitKey> units;
  std::map<std::string, int> variants;  // index of the variant that each building and unit gets, by template name
  int bodykit = -1;                     // -1: the hull's own paint
  float buildSpeedMultiplier = 2;  // work per drone, in drone-seconds per second; unused in turbo mode and the tutorial
  float healthMultiplier = 1;      // applies only to the side's cruiser
  float tempo = 1;                 // build rate boost on top of the hull's perks; doesn't affect a human player's units
};

// Combat rules that differ between a match of two players and a battle against the computer.
struct CombatRules {
  float shipRangeLeewayInM = 0.01f;  // a target this far beyond a ship's range still counts as in range
  // If true, a target within both radii of an explosion takes both damages, once for each of its colliders. If false,
  // it is hit only once.
  bool explosionsAddUp = false;
  float rocketTargetLifeInS = 1000;     // a rocket can be shot down only for this long after its launch
  float slotReleaseDelayInS = 1;        // how long the slot of a destroyed building stays blocked
  float sectorShieldReachInM = 0;       // how far a barrier covers buildings; 0: only those inside its shield
  bool areTurtlesBoosted = false;       // the cruiser's boosts for shield recharging also apply to turtles
  bool playsDroneStopSound = false;     // drones are also heard when they stop working, not only when they start
  bool satellitesHaveVariants = false;  // a satellite takes the variant of the building that launched it
  int maxSoundsAtOnce = 10;             // for explosions, wrecks and shields
  static CombatRules ForMatch() {
    return {.shipRangeLeewayInM = 0.2f,
            .explosionsAddUp = true,
            .rocketTargetLifeInS = 15,
            .slotReleaseDelayInS = 0,
            .sectorShieldReachInM = 5,
            .areTurtlesBoosted = true,
            .playsDroneStopSound = true,
            .satellitesHaveVariants = true,
            .maxSoundsAtOnce = 21};
  }
};

struct BattleRules {
  GameMode mode = GameMode::Skirmish;
  int level = 1;  // selected campaign level, set in every mode; some hulls are stronger on certain levels
  int sideQuest = -1;
  Difficulty difficulty = Difficulty::Normal;
  bool isRich = false;          // both sides start with four times as many drones
  bool isTurbo = false;         // both sides build at TurboBuildSpeed
  float aiTaskDelayInS = 1.5f;  // from the computer opponent's decision until construction starts
  CombatRules combat;
  SideSetup sides[2] = {{.isPerson = true}, {}};  // indexed by Faction; by default a player against the computer

  SideSetup& Of(Faction faction) { return sides[static_cast<int>(faction)]; }
  const SideSetup& Of(Faction faction) const { return sides[static_cast<int>(faction)]; }
  bool IsMatch() const { return sides[0].isPerson && sides[1].isPerson; }
};

// Collects each side's losses and the time played, for the score at the end of the battle.
class IBattleScore {
 public:
  virtual ~IBattleScore() = default;
  virtual void AddDeadBuildable(Faction side, TargetType type, int value) = 0;
  virtual void AddPlayedTime(TargetType type, float seconds) = 0;
};

// Knows which side the local player controls. Placement sounds, warnings and buttons depend on this.
class LocalSide {
 public:
  explicit LocalSide(Faction faction = Faction::Blues) : _faction(faction) {}
  bool IsMine(Faction faction) const { return faction == _faction; }
  bool IsMine(const ITarget& target) const { return target.GetFaction() == _faction; }
  Faction GetFaction() const { return _faction; }

 private:
  Faction _faction;
};

struct BattleContext {
  Scene& scene;
  BattleRules rules;
  LocalSide localSide;
  Random& random;
  IBattleScore& score;
};

// Carries out the orders of a side's player, whether they come from a tap, a button, a key or another device. Each
// command first checks whether it is possible: the side may build the template, a suitable slot is free, there are
// enough drones, the object still exists. If not, it does nothing and returns false.
class IPlayerCommands {
 public:
  virtual ~IPlayerCommands() = default;
  virtual bool SelectBuilding(const IBuildableWrapper<IBuilding>& building) = 0;
  virtual bool Construct(ISlot& slot) = 0;  // constructs the selected building
  virtual bool Construct(ISlot& slot, const IBuildableWrapper<IBuilding>& building) = 0;
  virtual bool Demolish(IBuilding& building) = 0;
  virtual bool ToggleDroneFocus(IBuildable& buildable) = 0;
  virtual bool ToggleRepairFocus(IRepairable& repairable) = 0;
  virtual bool StartUnit(IFactory& factory, const IBuildableWrapper<IUnit>& unit) = 0;
  virtual bool PauseUnit(IFactory& factory) = 0;
  virtual bool ResumeUnit(IFactory& factory) = 0;
  virtual bool ToggleChosenTarget(ITarget& target) = 0;
};

}  // namespace warfleet::battle
