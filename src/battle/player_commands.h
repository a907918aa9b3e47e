// Checks and carries out the orders of a side's player.
#pragma once

#include <functional>

#include "battle/battle_context.h"

namespace warfleet::battle {

class IUserChosenTargetHelper;

// An order that has passed its checks. A guest sends it to the host instead of carrying it out.
struct Order {
  enum class Kind { Construct, Demolish, DroneFocus, RepairFocus, StartUnit, PauseUnit, ResumeUnit, ChooseTarget };
  Kind kind;
  ITarget* target = nullptr;
  ISlot* slot = nullptr;
  const SceneObject* prefab = nullptr;
};

// Returns whether the player can choose this target for all guns in range. It must be a cruiser, or a building whose
// construction has started.
bool CanBeChosen(const ITarget& target);

// Returns whether the cruiser has enough drones to build this, even if they are busy.
bool HasDronesFor(const ICruiser& cruiser, const IBuildable& buildable);

class PlayerCommands : public IPlayerCommands {
 public:
  PlayerCommands(ICruiser& cruiser, IUserChosenTargetHelper& userChosenTargetHelper)
      : _cruiser(cruiser), _userChosenTargetHelper(userChosenTargetHelper) {}

  bool SelectBuilding(const IBuildableWrapper<IBuilding>& building) override;
  bool Construct(ISlot& slot) override;
  bool Construct(ISlot& slot, const IBuildableWrapper<IBuilding>& building) override;
  bool Demolish(IBuilding& building) override;
  bool ToggleDroneFocus(IBuildable& buildable) override;
  bool ToggleRepairFocus(IRepairable& repairable) override;
  bool StartUnit(IFactory& factory, const IBuildableWrapper<IUnit>& unit) override;
  bool PauseUnit(IFactory& factory) override;
  bool ResumeUnit(IFactory& factory) override;
  bool ToggleChosenTarget(ITarget& target) override;

 protected:
  virtual void CarryOut(const Order&, const std::function<void()>& act) { act(); }
  ICruiser& _cruiser;

 private:
  bool IsMine(const ITarget& target) const;
  const BattleRules& Rules() const;
  const SideSetup& Side() const;
  IUserChosenTargetHelper& _userChosenTargetHelper;
};

}  // namespace warfleet::battle
