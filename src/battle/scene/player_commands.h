// Carries out what the player asks for, after looking whether it can be done.
#pragma once

#include <functional>
#include <set>

#include "battle/battle_context.h"

namespace warfleet::battle {

class IUserChosenTargetHelper;

class PlayerCommands final : public IPlayerCommands {
 public:
  // Both references must stay valid for as long as the commands exist.
  struct Args {
    ICruiser& cruiser;
    IUserChosenTargetHelper& userChosenTargetHelper;
    // All that may be built.
    std::set<const IBuildableWrapper<IBuilding>*> buildings;
    // The factory's category narrows this down further when a unit is started.
    std::set<const IBuildableWrapper<IUnit>*> units;
    // Must hold a function, because Leave calls it unconditionally and an empty std::function
    // throws.
    std::function<void()> leave;
  };
  explicit PlayerCommands(Args args) : _args(std::move(args)) {}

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
  void Leave() override { _args.leave(); }

 private:
  bool IsMine(const ITarget& target) const;
  bool CanBuild(const IBuildable& buildable) const;
  // Being const, it fixes the two sets for good, while the cruiser and the helper can still be
  // changed through their references.
  const Args _args;
};

}  // namespace warfleet::battle
