// What one battle is played with. Nothing in a battle reaches for the settings, the loadout or anything process-wide:
// it is asked for here, so that two battles can run side by side and each side's rules hold for both devices.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/buildables/i_target.h"
#include "core/game_kinds.h"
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
class ISlot;
class IUnit;
template <class TBuildable>
class IBuildableWrapper;

// Set up once for each side before the battle begins.
struct SideRules {
  std::vector<data::BuildingKey> buildings;  // what its player may order
  std::vector<data::UnitKey> units;
  float buildSpeedMultiplier = 2;         // of the calculator that the side's cruiser builds with
  std::map<std::string, int> variants;    // which variant each building and unit gets, by template name
  int bodykit = -1;                       // -1: as drawn
};

struct BattleRules {
  GameMode mode = GameMode::Skirmish;
  int level = 1;          // the campaign's selected level, in every mode: some hulls are stronger on theirs
  int sideQuest = -1;
  Difficulty difficulty = Difficulty::Normal;
  bool isRich = false;    // four times the drones
  bool isTurbo = false;   // builds ten times as fast
  float scoreMultiplier = 1;
  float aiTaskDelayInS = 1.5f;  // from the computer opponent's decision to build until it does
  SideRules sides[2];     // by faction

  SideRules& Of(Faction faction) { return sides[static_cast<int>(faction)]; }
  const SideRules& Of(Faction faction) const { return sides[static_cast<int>(faction)]; }
};

// Counts what was destroyed, for the score at the end.
class IBattleScore {
 public:
  virtual ~IBattleScore() = default;
  virtual void AddDeadBuildable(TargetType type, int value) = 0;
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

// The one road from a side's player into the battle: for taps, the display, and another device. It checks every command: a
// template that the side may build, a free slot that fits, enough drones, an object that still lives. False: nothing was done.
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
