#include "battle/scene/ui_manager.h"

#include "battle/battle_context.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/scene/hints.h"
#include "battle/scene/i_battle_scene.h"
#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"

namespace warfleet::battle {

void UIManager::Initialise(const ManagerArgs& args) {
  _args.emplace(args);
  _droneNumChanged = args.PlayerCruiser.DroneManager().DroneNumChanged().Subscribe([this] { OnDroneNumChanged(); });
}

static bool HasBuildersFor(const IBuilding& building, const ICruiser& cruiser) {
  const SideSetup& side = cruiser.FactoryProvider().Context().rules.Of(cruiser.GetFaction());
  const int neededBuilders = DronesFor(building, ChosenVariant(side, building));
  return cruiser.IsAlive() && cruiser.DroneManager().CanSupportDroneConsumer(neededBuilders);
}

// A player who loses a builder bay may have too few builders for the chosen building until another bay is finished. Its
// slots are hidden for that time, and then highlighted again if the player still has its details open.
void UIManager::OnDroneNumChanged() {
  const IBuildableWrapper<IBuilding>* const chosen = Args().PlayerCruiser.SelectedBuildingPrefab();
  if (!chosen) return;
  if (!HasBuildersFor(chosen->Buildable(), Args().PlayerCruiser)) return HideSlotsIfCannotAffordable();

  const auto* const shownBuilding = std::get_if<IBuilding*>(&_selected);
  const bool areDetailsOpen = shownBuilding && *shownBuilding == &chosen->Buildable();
  if (!areDetailsOpen) return;  // the player has gone on to something else
  ISlotHighlighter& highlighter = Args().PlayerCruiser.SlotHighlighter();
  const SlotSpecification& slots = chosen->Buildable().GetSlotSpecification();
  if (!highlighter.AreHighlighted(slots.Type)) highlighter.HighlightAvailableSlots(slots);
}

// Returns whether a cruiser has sunk. Nothing can be selected then, because a panel would cover the sinking cruiser.
bool UIManager::IsDecided() const { return !Args().PlayerCruiser.IsAlive() || !Args().EnemyCruiser.IsAlive(); }

void UIManager::HideCurrentlyShownMenu() {
  Args().DetailsManager.HideDetails();
  HideSlotsIfCannotAffordable();
  Args().BuildMenu.HideCurrentlyShownMenu();
  ForgetSelected();
}

void UIManager::SelectBuildingGroup(BuildingCategory category) {
  if (IsDecided()) return;
  HideItemDetails();
  _currentBuildingCategory = category;
  Args().BuildMenu.ShowBuildingGroupMenu(category);
}

void UIManager::SelectBuildingFromMenu(const IBuildableWrapper<IBuilding>& buildingWrapper) {
  const bool isSelected = Args().Commands.SelectBuilding(buildingWrapper);
  if (!isSelected) return;
  const SlotSpecification& specification = buildingWrapper.Buildable().GetSlotSpecification();
  ISlotHighlighter& highlighter = Args().PlayerCruiser.SlotHighlighter();
  const bool isAnyFree = highlighter.HighlightAvailableSlots(specification);
  if (isAnyFree) {
    if (_hintDisplayer) _hintDisplayer->ShowHint(PLACE_BUILDING_HINT);
    return;
  }

  // A building that was just destroyed frees its slot in a moment. The slot is highlighted as soon as it is free, so
  // the player needs no warning.
  const auto isSoonFree = [](const ISlot* slot) { return !slot->IsFree() && slot->Building().Value()->IsDestroyed(); };
  const bool isAnySoonFree =
      std::ranges::any_of(Args().PlayerCruiser.SlotAccessor().GetSlots(specification), isSoonFree);
  if (isAnySoonFree) return;

  Args().SoundPlayer.PlaySound(data::PrioritisedSoundKeys::Events::Cruiser::NoBuildingSlotsLeft);
  highlighter.HighlightSlots(specification);
  _noSlotIsFree.Raise(specification.Type);
}

void UIManager::ShowFactoryUnits(IFactory& factory) {
  const bool isOwn = &factory.ParentCruiser() == &Args().PlayerCruiser;
  if (!isOwn || IsDecided()) return;
  const bool hasUnits = Args().BuildMenu.ShowUnitsMenu(factory);
  if (!hasUnits) return;
  HideSlotsIfCannotAffordable();  // the slots were for a building, and its menu has just closed
  if (factory.SelectedSound()) Args().UISoundPlayer.PlaySound(*factory.SelectedSound());
}

void UIManager::HideItemDetails() {
  Args().DetailsManager.HideDetails();
  HideSlotsIfCannotAffordable();
  ForgetSelected();
  _selectionChanged.Raise();
}

void UIManager::HideSlotsIfCannotAffordable() {
  Args().PlayerCruiser.SlotHighlighter().UnhighlightSlots();
  Args().EnemyCruiser.SlotHighlighter().UnhighlightSlots();
  if (_hintDisplayer) _hintDisplayer->Withdraw(PLACE_BUILDING_HINT);  // the hint refers to highlighted slots
}

void UIManager::PeakBuildingDetails(IBuilding& building) { Args().DetailsManager.ShowDetails(building); }
void UIManager::PeakUnitDetails(IUnit& unit) { Args().DetailsManager.ShowDetails(unit); }

template <class TItem>
void UIManager::Select(TItem& item) {
  if (IsDecided()) return;
  ForgetSelected();
  _selected = &item;
  _selectedDestroyed = item.Destroyed().Subscribe([this] { HideItemDetails(); });
  if constexpr (requires { item.Deactivated(); }) {  // units can also leave the battle
    _selectedDeactivated = item.Deactivated().Subscribe([this] { HideItemDetails(); });
  }
  Args().DetailsManager.ShowDetails(item);
  _selectionChanged.Raise();
}

void UIManager::SelectBuilding(IBuilding& building) { Select(building); }
void UIManager::ShowUnitDetails(IUnit& unit) { Select(unit); }
void UIManager::ShowCruiserDetails(ICruiser& cruiser) { Select(cruiser); }

namespace {
struct ShowIn {
  IItemDetailsManager& panel;
  void operator()(std::monostate) const { panel.HideDetails(); }
  void operator()(auto* item) const { panel.ShowDetails(*item); }
};
}  // namespace

// Returns to the selected item after a preview of another one.
void UIManager::ShowSelected() { std::visit(ShowIn{Args().DetailsManager}, _selected); }

void UIManager::ForgetSelected() {
  _selected = {};
  _selectedDestroyed.End();
  _selectedDeactivated.End();
}

}  // namespace warfleet::battle
