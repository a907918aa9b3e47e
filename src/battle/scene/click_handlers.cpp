/*
 * Turns presses, hovers and drops on build menu cards into orders for the battle, and decides
 * which cards and buttons are enabled. HudFilters picks the filters once, for the tutorial or for
 * a normal battle, and bundles them for the interface. Filters whose answer can change raise an
 * event so that buttons can ask again. The click handlers show details first and then either
 * explain why nothing can be built or go on: a building waits to be dropped on a slot, while a
 * unit is ordered from its factory at once.
 */
#include "battle/scene/click_handlers.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"

namespace warfleet::battle {

using Events = data::PrioritisedSoundKeys::Events;

bool AffordableBuildableFilter::HasDronesFor(const IBuildable& buildable, const Variant* variant) const {
  return _droneManager.CanSupportDroneConsumer(DronesFor(buildable, variant));
}

// All three public Allow methods end here. With all set to false and no category, IsMatch fails
// for everything, because an empty optional never equals a category. The event comes last so that
// listeners asking again see the new state.
void BuildingCategoryFilter::Allow(bool all, std::optional<BuildingCategory> category) {
  _allowAll = all;
  _permittedCategory = category;
  _potentialMatchChange.Raise();
}

void BuildingNameFilter::SetPermittedBuilding(const IPrefabKey* key) {
  // Looks the building up once, so that IsMatch doesn't need the factory for each card.
  _permittedBuilding = key ? &_prefabFactory.GetBuildingWrapperPrefab(*key).Buildable() : nullptr;
  _potentialMatchChange.Raise();
}

bool BuildingNameFilter::IsMatch(const IBuildable& buildable, const Variant*) const {
  // Compares names rather than addresses, so a different object of the same building also matches.
  return _permittedBuilding && _permittedBuilding->Name() == buildable.Name();
}

bool ChooseTargetButtonVisibilityFilter::IsMatch(const ITarget& target) const {
  return target.IsInScene() && !_localSide.IsMine(target) && CanBeChosen(target);
}

bool DeleteButtonVisibilityFilter::IsMatch(const ITarget& target) const {
  // The type check keeps the player's own cruiser and units from being deleted.
  return _localSide.IsMine(target) && target.GetTargetType() == TargetType::Buildings && target.IsInScene();
}

// Creates only one of the two buildable filters; the other pointer stays null. In the tutorial,
// the categories keep their initial state, which permits none, and the dismiss and speed buttons
// start disabled.
HudFilters::HudFilters(ICruiser& playerCruiser, bool isTutorial)
    : _dismissButton(!isTutorial),
      _speedButtons(!isTutorial),
      _chooseTarget(playerCruiser.FactoryProvider().Context().localSide),
      _delete(playerCruiser.FactoryProvider().Context().localSide) {
  IBuildableFilter* buildables = nullptr;
  if (isTutorial) {
    _tutorialBuilding = std::make_unique<BuildingNameFilter>(playerCruiser.FactoryProvider().PrefabFactory());
    buildables = _tutorialBuilding.get();
  } else {
    _affordable = std::make_unique<AffordableBuildableFilter>(playerCruiser.DroneManager());
    buildables = _affordable.get();
    _categories.AllowAllCategories();
  }
  // The player can neither choose targets nor delete buildings in the tutorial.
  const auto unlessTutorial = [&](IFilter<ITarget>& usual) -> IFilter<ITarget>& { return isTutorial ? _never : usual; };
  // Filled in last because it needs the buildable filter chosen above. The filters belong to this
  // object, so it has to outlive whatever uses the bundle.
  _all.emplace(ButtonVisibilityFilters{.BuildableButtonVisibilityFilter = *buildables,
                                       .CategoryButtonVisibilityFilter = _categories,
                                       .ChooseTargetButtonVisiblityFilter = unlessTutorial(_chooseTarget),
                                       .DeletButtonVisiblityFilter = unlessTutorial(_delete),
                                       .DismissButtonVisibilityFilter = _dismissButton,
                                       .SpeedButtonsEnabledFilter = _speedButtons});
}

void BuildingClickHandler::HandleClick(bool canAffordBuildable, const IBuildableWrapper<IBuilding>& buildingClicked) {
  if (_buildingSelectedSound) _uiSoundPlayer.PlaySound(*_buildingSelectedSound);
  // Comes before the check for drones, so the player can read about a building that is still too
  // expensive.
  _uiManager.SelectBuilding(buildingClicked.Buildable());
  if (!canAffordBuildable) {
    _uiManager.HideSlotsIfCannotAffordable();
    _eventSoundPlayer.PlaySound(Events::Drones::NotEnoughDronesToBuild);
    return;
  }

  // Has to happen before a drag can succeed, because FindPlace skips slots that aren't visible.
  _uiManager.SelectBuildingFromMenu(buildingClicked);  // highlights its slots
  if (buildingClicked.Buildable().GetSlotSpecification().Type == SlotType::Bow) {
    _playerCruiserFocusHelper.FocusOnPlayerBowSlotIfNeeded();
  } else {
    _playerCruiserFocusHelper.FocusOnPlayerCruiserIfNeeded();
  }
}

void BuildingClickHandler::HandleHover(const IBuildableWrapper<IBuilding>& building) {
  _uiManager.PeakBuildingDetails(building.Buildable());
}
void BuildingClickHandler::HandleHoverExit() { _uiManager.UnpeakBuildingDetails(); }

ISlot* BuildingClickHandler::FindPlace(const IBuildableWrapper<IBuilding>& building, Vector2 fingerPosition,
                                       Vector2 picturePosition) const {
  constexpr float reachInM = 3;
  constexpr Vector2 toMiddle{0, 1.2f};  // from a slot to the middle of its future building
  ISlot* nearest = nullptr;
  // Starting at the reach makes one comparison do two jobs: it rejects slots 3 m away or more and
  // keeps the nearest of the rest. If two are equally near, the first one wins.
  float nearestDistance = reachInM;
  for (ISlot* slot : _playerCruiser.SlotAccessor().GetFreeSlots(building.Buildable().GetSlotSpecification().Type)) {
    if (!slot->IsVisible()) continue;  // not highlighted
    const Vector2 middle = slot->Position() + toMiddle;
    // The nearer of the two aims counts. For a slot at (10, 0), the middle is (10, 1.2); a finger
    // at (10, -1) is 2.2 m away and a picture at (10, 1.7) is 0.5 m away, so the distance is 0.5.
    const float distance = std::min(Distance(middle, fingerPosition), Distance(middle, picturePosition));
    if (distance < nearestDistance) {
      nearest = slot;
      nearestDistance = distance;
    }
  }
  return nearest;
}

void UnitClickHandler::HandleClick(bool canAffordBuildable, const IBuildableWrapper<IUnit>& unitClicked,
                                   IFactory& factory) {
  if (factory.UnitSelectedSound()) _uiSoundPlayer.PlaySound(*factory.UnitSelectedSound());
  _uiManager.ShowUnitDetails(unitClicked.Buildable());
  if (!canAffordBuildable) {
    // An unfinished factory gets its own message, since more drones wouldn't be the player's
    // answer to it.
    const bool isFactoryReady = factory.GetBuildableState() == BuildableState::Completed;
    _uiManager.HideSlotsIfCannotAffordable();
    _eventSoundPlayer.PlaySound(isFactoryReady ? Events::Drones::NotEnoughDronesToBuild : Events::IncompleteFactory);
    return;
  }

  // Wrappers are compared by address, so this is true only for the very unit the factory is
  // working on. Three clicks on one card therefore start, pause and resume it, while a click on
  // another card starts that unit instead.
  const bool isBeingBuilt = &unitClicked == factory.UnitWrapper() && !factory.IsUnitPaused().Value();
  if (isBeingBuilt) {
    _commands.PauseUnit(factory);
  } else {
    StartOrResume(unitClicked, factory);
  }
}

void UnitClickHandler::StartOrResume(const IBuildableWrapper<IUnit>& unit, IFactory& factory) {
  const bool isPausedHere = &unit == factory.UnitWrapper();
  if (isPausedHere) {
    _commands.ResumeUnit(factory);
  } else {
    _commands.StartUnit(factory, unit);
  }
  // Asked after the order, because the check looks at what the factory did with it: with a full
  // fleet, no unit under construction and no pause, the order is waiting for room.
  if (ShouldPlayPopulationLimitReachedWarning(factory)) _eventSoundPlayer.PlaySound(Events::PopulationLimitReached);
}

// Returns whether a full fleet keeps the factory from starting the unit that was just ordered.
bool UnitClickHandler::ShouldPlayPopulationLimitReachedWarning(const IFactory& factory) const {
  return _populationLimitMonitor.IsPopulationLimitReached().Value() && !factory.UnitUnderConstruction() &&
         !factory.IsUnitPaused().Value();
}

void UnitClickHandler::HandleHover(const IBuildableWrapper<IUnit>& unit) {
  _uiManager.PeakUnitDetails(unit.Buildable());
}
void UnitClickHandler::HandleHoverExit() { _uiManager.UnpeakUnitDetails(); }

}  // namespace warfleet::battle
