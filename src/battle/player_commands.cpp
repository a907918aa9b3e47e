/*
 * Checks the orders of a side's player and passes those that are allowed to CarryOut. An order
 * that fails a check returns false and changes nothing. An accepted one reaches CarryOut both as
 * an Order and as a function that performs it, so that a subclass can send the first instead of
 * calling the second. True therefore means that the order was accepted, not that it has already
 * taken effect. SelectBuilding is different: it sets the cruiser's selection directly.
 */
#include "battle/player_commands.h"

#include "battle/buildables/target.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/combat/i_targeting.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "core/commands.h"

namespace warfleet::battle {

bool PlayerCommands::IsMine(const ITarget& target) const {
  // Once the cruiser is destroyed nothing counts as the player's, which ends all orders that use
  // this check.
  return _cruiser.IsAlive() && !target.IsDestroyed() && target.IsInScene() &&
         target.GetFaction() == _cruiser.GetFaction();
}

const BattleRules& PlayerCommands::Rules() const { return _cruiser.FactoryProvider().Context().rules; }
const SideSetup& PlayerCommands::Side() const { return Rules().Of(_cruiser.GetFaction()); }

bool HasDronesFor(const ICruiser& cruiser, const IBuildable& buildable) {
  const SideSetup& side = cruiser.FactoryProvider().Context().rules.Of(cruiser.GetFaction());
  // The number of drones depends on the variant that the side has chosen, so the buildable alone
  // isn't enough to find it.
  const int drones = DronesFor(buildable, ChosenVariant(side, buildable));
  return cruiser.IsAlive() && cruiser.DroneManager().CanSupportDroneConsumer(drones);
}

template <class TKey>
static bool IsAmong(const std::vector<TKey>& keys, const IBuildable& buildable) {
  // Compares template names only, so the category must be checked separately where it matters.
  return std::ranges::find(keys, buildable.PrefabName(), &TKey::PrefabName) != keys.end();
}

bool PlayerCommands::SelectBuilding(const IBuildableWrapper<IBuilding>& building) {
  if (!IsAmong(Side().buildings, building.Buildable()) || !HasDronesFor(_cruiser, building.Buildable())) return false;
  // The cruiser is given the wrapper's address, so the wrapper must outlive the selection.
  _cruiser.SetSelectedBuildingPrefab(&building);
  return true;
}

bool PlayerCommands::Construct(ISlot& slot) {
  const IBuildableWrapper<IBuilding>* const selected = _cruiser.SelectedBuildingPrefab();
  // The selection goes through all checks again, as drones or slots may have changed since it was
  // made.
  return selected && Construct(slot, *selected);
}

bool PlayerCommands::Construct(ISlot& slot, const IBuildableWrapper<IBuilding>& building) {
  // The slots come from the player's own cruiser, so a slot of another hull isn't found and the
  // order is refused.
  const std::vector<ISlot*>& suitableSlots =
      _cruiser.SlotAccessor().GetSlots(building.Buildable().GetSlotSpecification());
  const bool isSuitable = std::ranges::find(suitableSlots, &slot) != suitableSlots.end();
  if (!slot.IsFree() || !isSuitable) return false;
  // Comes after the slot checks, so that an unsuitable slot doesn't change the selection. It must
  // come before CarryOut, because ConstructSelectedBuilding is given only the slot and not the
  // building.
  if (!SelectBuilding(building)) return false;
  CarryOut({.kind = Order::Kind::Construct, .slot = &slot, .prefab = &building.GameObject()},
           [&] { _cruiser.ConstructSelectedBuilding(slot); });
  return true;
}

bool PlayerCommands::Demolish(IBuilding& building) {
  if (!IsMine(building)) return false;
  CarryOut({Order::Kind::Demolish, &building}, [&] { building.Destroy(); });
  return true;
}

bool PlayerCommands::ToggleDroneFocus(IBuildable& buildable) {
  if (!IsMine(buildable) || !buildable.ToggleDroneConsumerFocusCommand().CanExecute()) return false;
  CarryOut({Order::Kind::DroneFocus, &buildable}, [&] { buildable.ToggleDroneConsumerFocusCommand().Execute(); });
  return true;
}

bool PlayerCommands::ToggleRepairFocus(IRepairable& repairable) {
  // An IRepairable need not be an ITarget. If it isn't, its side can't be checked and the order is
  // refused.
  ITarget* const target = dynamic_cast<ITarget*>(&repairable);
  if (!target || !IsMine(*target) || !repairable.RepairCommand().CanExecute()) return false;
  CarryOut({Order::Kind::RepairFocus, target}, [&] {
    _cruiser.DroneFocuser().ToggleDroneConsumerFocus(_cruiser.RepairManager().GetDroneConsumer(repairable),
                                                     /*isTriggeredByPlayer=*/true);
  });
  return true;
}

bool PlayerCommands::StartUnit(IFactory& factory, const IBuildableWrapper<IUnit>& unit) {
  if (!IsMine(factory) || factory.GetBuildableState() != BuildableState::Completed) return false;
  // The side may have units of several categories, but a factory accepts only those of its own.
  if (unit.Buildable().Category() != factory.GetUnitCategory()) return false;
  if (!IsAmong(Side().units, unit.Buildable()) || !HasDronesFor(_cruiser, unit.Buildable())) return false;
  CarryOut({.kind = Order::Kind::StartUnit, .target = &factory, .prefab = &unit.GameObject()},
           [&] { factory.StartBuildingUnit(unit); });
  return true;
}

bool PlayerCommands::PauseUnit(IFactory& factory) {
  // Requires a unit in the factory that isn't paused yet, so repeating the order returns false.
  // ResumeUnit is the reverse and accepts only a paused factory.
  if (!IsMine(factory) || !factory.UnitWrapper() || factory.IsUnitPaused().Value()) return false;
  CarryOut({Order::Kind::PauseUnit, &factory}, [&] { factory.PauseBuildingUnit(); });
  return true;
}

bool PlayerCommands::ResumeUnit(IFactory& factory) {
  if (!IsMine(factory) || !factory.IsUnitPaused().Value()) return false;
  CarryOut({Order::Kind::ResumeUnit, &factory}, [&] { factory.ResumeBuildingUnit(); });
  return true;
}

// Units and other kinds of target are refused. A target of type Buildings that isn't an IBuilding
// has no construction state, so it doesn't count as a plan and can be chosen.
bool CanBeChosen(const ITarget& target) {
  if (target.GetTargetType() == TargetType::Cruiser) return true;
  if (target.GetTargetType() != TargetType::Buildings) return false;
  const auto* const building = dynamic_cast<const IBuilding*>(&target);
  const bool isPlan = building && building->GetBuildableState() == BuildableState::NotStarted;
  return !isPlan;
}

bool PlayerCommands::ToggleChosenTarget(ITarget& target) {
  if (Rules().mode == GameMode::Tutorial) return false;
  // IsMine can't be used here, since the target must belong to the other side. The checks for
  // being in play are therefore repeated below.
  const bool isEnemy = target.GetFaction() != _cruiser.GetFaction();
  const bool isInPlay = !target.IsDestroyed() && target.IsInScene();
  if (!isEnemy || !isInPlay || !CanBeChosen(target)) return false;
  CarryOut({Order::Kind::ChooseTarget, &target}, [&] { _userChosenTargetHelper.ToggleChosenTarget(target); });
  return true;
}

}  // namespace warfleet::battle
