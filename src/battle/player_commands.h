// Carries out what a side's player asks for, after looking whether it can be done.
#pragma once

#include <functional>

#include "battle/battle_context.h"

namespace warfleet::battle {

class IUserChosenTargetHelper;

// One that was found possible, for whoever has it carried out elsewhere.
struct Order {
  enum class Kind { Construct, Demolish, DroneFocus, RepairFocus, StartUnit, PauseUnit, ResumeUnit, ChooseTarget };
  friend const char* NamesOf(Kind) {
    return "Construct Demolish DroneFocus RepairFocus StartUnit PauseUnit ResumeUnit ChooseTarget";
  }
  Kind kind;
  ITarget* target = nullptr;
  ISlot* slot = nullptr;
  const SceneObject* prefab = nullptr;
};

// For all guns in range, by the player: a building, unless it is only a plan, or the cruiser.
bool CanBeChosen(const ITarget& target);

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
  bool HasDronesFor(const IBuildable& buildable) const;
  const BattleRules& Rules() const;
  const SideSetup& Side() const;
  IUserChosenTargetHelper& _userChosenTargetHelper;
};

}  // namespace warfleet::battle
