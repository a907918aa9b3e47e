/*
 * Checks the player's requests against the present state of the battle and passes those that can
 * be met on to the cruiser, the building, the factory or the target helper. IsMine and CanBuild
 * hold the conditions that several commands share. A refused request returns false before anything
 * has been changed, and an accepted one returns true.
 */
#include "battle/scene/player_commands.h"

#include "battle/buildables/target.h"
#include "battle/buildables/variants.h"
#include "battle/combat/i_targeting.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "core/commands.h"

namespace warfleet::battle {

// As the player's cruiser must be alive too, its loss ends the commands that go through here, even
// for buildings that still stand.
bool PlayerCommands::IsMine(const ITarget& target) const {
  return _args.cruiser.IsAlive() && !target.IsDestroyed() && target.IsInScene() && target.GetFaction() == _args.cruiser.GetFaction();
}

bool PlayerCommands::CanBuild(const IBuildable& buildable) const {
  // The variant can change the number of drones: a building that needs 4, with a drone_num of 2,
  // asks for 6.
  const Variant* const variant = ChosenVariant(_args.cruiser.FactoryProvider().Context().rules.Of(_args.cruiser.GetFaction()), buildable);
  const int drones = buildable.NumOfDronesRequired() + (variant ? variant->stats.drone_num : 0);
  return _args.cruiser.IsAlive() && _args.cruiser.DroneManager().CanSupportDroneConsumer(drones);
}

bool PlayerCommands::SelectBuilding(const IBuildableWrapper<IBuilding>& building) {
  // Wrappers are compared by address, so a copy of an allowed building is refused.
  if (!_args.buildings.contains(&building) || !CanBuild(building.Buildable())) return false;
  _args.cruiser.SetSelectedBuildingPrefab(&building);
  return true;
}

bool PlayerCommands::Construct(ISlot& slot) {
  const IBuildableWrapper<IBuilding>* const selected = _args.cruiser.SelectedBuildingPrefab();
  return selected && Construct(slot, *selected);
}

bool PlayerCommands::Construct(ISlot& slot, const IBuildableWrapper<IBuilding>& building) {
  const std::vector<ISlot*>& slots = _args.cruiser.SlotAccessor().GetSlots(building.Buildable().GetSlotSpecification());
  // SelectBuilding comes last because it alone changes something: with a taken or unsuitable slot,
  // the cruiser keeps its earlier selection.
  if (!slot.IsFree() || std::find(slots.begin(), slots.end(), &slot) == slots.end() || !SelectBuilding(building)) return false;
  _args.cruiser.ConstructSelectedBuilding(slot);
  return true;
}

bool PlayerCommands::Demolish(IBuilding& building) {
  if (!IsMine(building)) return false;
  building.Destroy();
  return true;
}

bool PlayerCommands::ToggleDroneFocus(IBuildable& buildable) {
  if (!IsMine(buildable) || !buildable.ToggleDroneConsumerFocusCommand().CanExecute()) return false;
  buildable.ToggleDroneConsumerFocusCommand().Execute();
  return true;
}

bool PlayerCommands::ToggleRepairFocus(IRepairable& repairable) {
  // IsMine needs an ITarget, and a repairable that is none is refused.
  const ITarget* const target = dynamic_cast<const ITarget*>(&repairable);
  if (!target || !IsMine(*target) || !repairable.RepairCommand().CanExecute()) return false;
  _args.cruiser.DroneFocuser().ToggleDroneConsumerFocus(_args.cruiser.RepairManager().GetDroneConsumer(repairable), true);
  return true;
}

bool PlayerCommands::StartUnit(IFactory& factory, const IBuildableWrapper<IUnit>& unit) {
  if (!IsMine(factory) || factory.GetBuildableState() != BuildableState::Completed) return false;
  if (!_args.units.contains(&unit) || unit.Buildable().Category() != factory.GetUnitCategory() || !CanBuild(unit.Buildable())) return false;
  factory.StartBuildingUnit(unit);
  return true;
}

bool PlayerCommands::PauseUnit(IFactory& factory) {
  // A second pause in a row is refused, as is one without a unit to build.
  if (!IsMine(factory) || !factory.UnitWrapper() || factory.IsUnitPaused().Value()) return false;
  factory.PauseBuildingUnit();
  return true;
}

bool PlayerCommands::ResumeUnit(IFactory& factory) {
  if (!IsMine(factory) || !factory.IsUnitPaused().Value()) return false;
  factory.ResumeBuildingUnit();
  return true;
}

bool PlayerCommands::ToggleChosenTarget(ITarget& target) {
  const bool isEnemy = target.GetFaction() != _args.cruiser.GetFaction() && !target.IsDestroyed() && target.IsInScene();
  // Of the enemy's targets, only buildings and the cruiser can be chosen.
  if (!isEnemy || (target.GetTargetType() != TargetType::Buildings && target.GetTargetType() != TargetType::Cruiser)) return false;
  _args.userChosenTargetHelper.ToggleChosenTarget(target);
  return true;
}

}  // namespace warfleet::battle
