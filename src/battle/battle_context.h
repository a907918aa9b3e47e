// What one battle is played with. Nothing in a battle reaches for the settings, the loadout or anything process-wide:
// it is asked for here, so that two battles can run side by side and each side's rules hold for both devices.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/buildables/i_target.h"
#include "data/content/game_kinds.h"
#include "data/content/prefab_keys.h"

namespace warfleet {
class Clock;
class IPrefabKey;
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

// What one side brings into a battle. Both devices of a match know it of both sides.
struct SideSetup {
  bool isPerson = false;  // otherwise nobody repairs the hull, and some levels make it stronger
  data::HullKey hull;
  std::vector<data::BuildingKey> buildings;  // what a person may order
  std::vector<data::UnitKey> units;
  std::map<std::string, int> variants;  // which variant each building and unit gets, by template name
  int bodykit = -1;                     // -1: as drawn
  float buildSpeedMultiplier = 2;       // of the calculator that its cruiser builds with
  float healthMultiplier = 1;           // of its cruiser
  float tempo = 1;  // a talent of its cruiser, whatever the hull: all that it builds is done sooner by this
};

// What two players settle otherwise than one against the computer.
struct CombatRules {
  float shipRangeLeewayInM = 0.01f;  // how far out of reach a ship takes its target to be in reach
  // Whoever is in both circles of an explosion suffers from both, with each part that is hit.
  bool explosionsAddUp = false;
  float rocketTargetLifeInS = 1000;     // how long a rocket in flight can be shot down
  float slotIsFreeAfterInS = 1;         // from its building's end
  float sectorShieldReachInM = 0;       // how far off buildings are covered by a barrier; 0: only where its light is
  bool areTurtlesBoosted = false;       // their shields fill faster by what speeds up those of their cruiser
  bool isEndOfWorkHeard = false;        // of a cruiser's drones, as their start is
  bool haveSatellitesVariants = false;  // that of the building that launched them
  int soundsAtOnce = 10;                // of explosions, wrecks and shields
  static CombatRules OfMatch() {
    return {.shipRangeLeewayInM = 0.2f,
            .explosionsAddUp = true,
            .rocketTargetLifeInS = 15,
            .slotIsFreeAfterInS = 0,
            .sectorShieldReachInM = 5,
            .areTurtlesBoosted = true,
            .isEndOfWorkHeard = true,
            .haveSatellitesVariants = true,
            .soundsAtOnce = 21};
  }
};

struct BattleRules {
  GameMode mode = GameMode::Skirmish;
  int level = 1;  // the campaign's selected level, in every mode: some hulls are stronger on theirs
  int sideQuest = -1;
  Difficulty difficulty = Difficulty::Normal;
  bool isRich = false;   // four times the drones
  bool isTurbo = false;  // builds ten times as fast
  float scoreMultiplier = 1;
  float aiTaskDelayInS = 1.5f;  // from the computer opponent's decision to build until it does
  CombatRules combat;
  SideSetup sides[2] = {{.isPerson = true}, {}};  // by faction: one player against the computer, unless said otherwise

  SideSetup& Of(Faction faction) { return sides[static_cast<int>(faction)]; }
  const SideSetup& Of(Faction faction) const { return sides[static_cast<int>(faction)]; }
  bool IsMatch() const { return sides[0].isPerson && sides[1].isPerson; }
};

// Counts what each side lost, for the score at the end.
class IBattleScore {
 public:
  virtual ~IBattleScore() = default;
  virtual void AddDeadBuildable(Faction side, TargetType type, int value) = 0;
  virtual void AddPlayedTime(TargetType type, float seconds) = 0;
};

// Whether something belongs to whoever holds this device: for placement sounds, warnings and buttons.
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

// The one road from a side's player into the battle: for taps, the display, and another device. It checks every
// command: a template that the side may build, a free slot that fits, enough drones, an object that still lives. False:
// nothing was done.
class IPlayerCommands {
 public:
  virtual ~IPlayerCommands() = default;
  virtual bool SelectBuilding(const IBuildableWrapper<IBuilding>& building) = 0;
  virtual bool Construct(ISlot& slot) = 0;  // what was selected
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
