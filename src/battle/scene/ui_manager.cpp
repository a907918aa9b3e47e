#include "battle/scene/ui_manager.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/player_commands.h"
#include "battle/scene/hints.h"
#include "battle/scene/i_battle_scene.h"
#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"

namespace warfleet::battle {

void UIManager::Initialise(const ManagerArgs& args) {
  _args.emplace(args);
  _droneNumChanged = args.PlayerCruiser.DroneManager().DroneNumChanged().Subscribe([this] { OnDroneNumChanged(); });
  _buildingStarted = args.PlayerCruiser.BuildingStarted().Subscribe(
      [this](const BuildingStartedEventArgs& event) { FoldCardOf(event.StartedBuilding); });
}

// Called when the player has placed a building. They have read its card by then, and the panel would hide what the
// building waits for. The card stays selected for the next slot.
void UIManager::FoldCardOf(const IBuilding& placed) {
  const auto* const selected = std::get_if<IBuilding*>(&_selected);
  const bool isItsCard = selected && !(*selected)->IsInScene() && (*selected)->PrefabName() == placed.PrefabName();
  if (!isItsCard) return;
  _isFolded = true;
  Args().DetailsManager.FoldDetails();
}

bool UIManager::IsSelected(const IBuilding& building) const {
  const auto* const selected = std::get_if<IBuilding*>(&_selected);
  return selected && *selected == &building;
}

// Hides the slots for the chosen building while the player has too few builders for it. Once there are enough,
// highlights the slots again if the building is still selected.
void UIManager::OnDroneNumChanged() {
  ICruiser& player = Args().PlayerCruiser;
  const IBuildableWrapper<IBuilding>* const chosen = player.SelectedBuildingPrefab();
  if (!chosen) return;
  const IBuilding& building = chosen->Buildable();
  const SlotSpecification& slots = building.GetSlotSpecification();
  if (!HasDronesFor(player, building)) return HideSlots();

  const bool areHighlighted = player.SlotHighlighter().AreHighlighted(slots.Type);
  if (IsSelected(building) && !areHighlighted) player.SlotHighlighter().HighlightAvailableSlots(slots);
}

// Returns whether a cruiser has sunk. Nothing can be selected then, because a panel would cover the sinking cruiser.
bool UIManager::IsDecided() const { return !Args().PlayerCruiser.IsAlive() || !Args().EnemyCruiser.IsAlive(); }

void UIManager::HideCurrentlyShownMenu() {
  Args().DetailsManager.HideDetails();
  HideSlots();
  Args().BuildMenu.HideCurrentlyShownMenu();
  ForgetSelected();
}

void UIManager::SelectBuildingGroup(BuildingCategory category) {
  if (IsDecided()) return;
  HideItemDetails();
  _currentBuildingCategory = category;
  Args().BuildMenu.ShowBuildingGroupMenu(category);
}

// Returns whether a suitable slot is only taken by a building that was just destroyed. Such a slot is highlighted as
// soon as it is free.
static bool IsAnySoonFree(const ISlotAccessor& slots, const SlotSpecification& wanted) {
  return std::ranges::any_of(slots.GetSlots(wanted), [](const ISlot* slot) {
    const IBuilding* const building = slot->Building().Value();
    return building && building->IsDestroyed();
  });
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
  const bool isAnySoonFree = IsAnySoonFree(Args().PlayerCruiser.SlotAccessor(), specification);
  if (isAnySoonFree) return;  // that slot will be highlighted in a moment

  Args().SoundPlayer.PlaySound(data::PrioritisedSoundKeys::Events::Cruiser::NoBuildingSlotsLeft);
  highlighter.HighlightSlots(specification);
  _noSlotIsFree.Raise(specification.Type);
}

void UIManager::ShowFactoryUnits(IFactory& factory) {
  const bool isOwn = &factory.ParentCruiser() == &Args().PlayerCruiser;
  if (!isOwn || IsDecided()) return;
  const bool hasUnits = Args().BuildMenu.ShowUnitsMenu(factory);
  if (!hasUnits) return;
  HideSlots();  // the slots were for a building, and its menu has just closed
  if (factory.SelectedSound()) Args().UISoundPlayer.PlaySound(*factory.SelectedSound());
}

void UIManager::HideItemDetails() {
  Args().DetailsManager.HideDetails();
  HideSlots();
  ForgetSelected();
  _selectionChanged.Raise();
}

void UIManager::HideSlots() {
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
void UIManager::ShowSelected() {
  std::visit(ShowIn{Args().DetailsManager}, _selected);
  if (_isFolded) Args().DetailsManager.FoldDetails();
}

void UIManager::ForgetSelected() {
  _selected = {};
  _isFolded = false;
  _selectedDestroyed.End();
  _selectedDeactivated.End();
}

}  // namespace warfleet::battle
