#include "battle/scene/hotkeys.h"

#include "battle/buildables/i_unit.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/scene/i_camera.h"
#include "battle/updaters.h"

namespace warfleet::battle {

BattleHotkeys::BattleHotkeys(const Args& args) : _args(args) {
  Listen(args.updater.Updated(), [this] { Check(); });
}

void BattleHotkeys::Check() {
  if (!_args.hotkeyFilter.IsMatch()) return;
  const data::HotkeysModel& hotkeys = _args.hotkeys;

  if (IsPressed(hotkeys.PlayerCruiser)) _args.cameraFocuser.FocusOnPlayerCruiser();
  if (IsPressed(hotkeys.Overview)) _args.cameraFocuser.FocusOnOverview();
  if (IsPressed(hotkeys.EnemyCruiser)) _args.cameraFocuser.FocusOnEnemyCruiser();

  if (_args.changeSpeed) CheckSpeeds();
  CheckPlaces();
  CheckOpenMenu();
  const std::pair<KeyCode, BuildingCategory> categories[] = {{hotkeys.Factories, BuildingCategory::Factory},
                                                             {hotkeys.Defensives, BuildingCategory::Defence},
                                                             {hotkeys.Offensives, BuildingCategory::Offence},
                                                             {hotkeys.Tacticals, BuildingCategory::Tactical},
                                                             {hotkeys.Ultras, BuildingCategory::Ultra}};
  for (const auto& [key, category] : categories) {
    IBuildingCategoryButton* const button =
        IsPressed(key) ? _args.buildMenu.GetBuildingCategoryButton(category) : nullptr;
    if (button) button->TriggerClick();
  }
}

void BattleHotkeys::CheckSpeeds() {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  ISpeedComponents& speeds = _args.speeds;
  if (IsPressed(hotkeys.PauseSpeed)) speeds.PauseButton().TriggerClick();
  if (IsPressed(hotkeys.SlowMotion)) speeds.SlowMotionButton().TriggerClick();
  if (IsPressed(hotkeys.NormalSpeed)) speeds.NormalSpeedButton().TriggerClick();
  if (IsPressed(hotkeys.FastForward)) speeds.FastForwardButton().TriggerClick();
  if (IsPressed(hotkeys.ToggleSpeed))
    (speeds.PauseButton().IsSelected() ? speeds.NormalSpeedButton() : speeds.PauseButton()).TriggerClick();
}

// Of the cards in the menu where this one lies, from left to right. Menus may share their keys.
std::array<KeyCode, 5> BattleHotkeys::KeysBeside(const IBuildable& card) const {
  const data::HotkeysModel& keys = _args.hotkeys;
  if (const auto* const unit = dynamic_cast<const IUnit*>(&card)) {
    if (unit->Category() == UnitCategory::Naval)
      return {keys.AttackBoat, keys.Frigate, keys.Destroyer, keys.Ruvori, keys.AttackRIB};
    return {keys.Bomber, keys.Gunship, keys.Fighter, keys.SteamCopter, keys.Zedovavudo};
  }
  switch (dynamic_cast<const IBuilding&>(card).Category()) {
    case BuildingCategory::Factory:
      return {keys.DroneStation, keys.AirFactory, keys.NavalFactory, keys.DroneStation4, keys.DroneStation8};
    case BuildingCategory::Defence: return {keys.ShipTurret, keys.AirTurret, keys.Mortar, keys.SamSite, keys.TeslaCoil};
    case BuildingCategory::Offence:
      return {keys.Artillery, keys.Railgun, keys.RocketLauncher, keys.MLRS, keys.GatlingMortar};
    case BuildingCategory::Tactical:
      return {keys.Shield, keys.Booster, keys.StealthGenerator, keys.SpySatellite, keys.ControlTower};
    case BuildingCategory::Ultra:
      return {keys.Vuravediv, keys.NukeLauncher, keys.Ultralisk, keys.KamikazeSignal, keys.Broadsides};
  }
  return {};
}

void BattleHotkeys::CheckOpenMenu() {
  const std::vector<IBuildableButton*> buttons = _args.buildMenu.ShownButtons();
  const IBuildable* const first = buttons.empty() ? nullptr : buttons.front()->Buildable();
  if (!first) return;
  const std::array<KeyCode, 5> keys = KeysBeside(*first);
  for (size_t i = 0; i < std::min(buttons.size(), keys.size()); ++i) {
    if (!IsPressed(keys[i])) continue;
    buttons[i]->TriggerClick();
    return AimAtBestPlace();
  }
}

// ---------------------------------------------------------------- where it is built

// From left to right, as they are seen.
std::vector<ISlot*> BattleHotkeys::LitPlaces() const {
  const IBuildableWrapper<IBuilding>* const chosen = _args.playerCruiser.SelectedBuildingPrefab();
  if (!chosen) return {};
  std::vector<ISlot*> places =
      _args.playerCruiser.SlotAccessor().GetFreeSlots(chosen->Buildable().GetSlotSpecification().Type);
  std::erase_if(places, [](const ISlot* place) { return !place->IsVisible() || place->HasOutline(); });
  std::stable_sort(places.begin(), places.end(),
                   [](const ISlot* a, const ISlot* b) { return a->Position().x < b->Position().x; });
  return places;
}

void BattleHotkeys::Aim(ISlot* place) {
  if (_aimedAt) _aimedAt->ShowPlacementBeacon(false);
  _aimedAt = place;
  if (place) place->ShowPlacementBeacon(true);
}

void BattleHotkeys::AimAtBestPlace() {
  const std::vector<ISlot*> places = LitPlaces();
  if (places.empty()) return Aim(nullptr);
  const SlotSpecification& wanted = _args.playerCruiser.SelectedBuildingPrefab()->Buildable().GetSlotSpecification();
  const ISlotAccessor& slots = _args.playerCruiser.SlotAccessor();
  const auto best =
      slots.IsSlotAvailable(wanted) ? std::find(places.begin(), places.end(), slots.GetFreeSlot(wanted)) : places.end();
  Aim(best == places.end() ? places.front() : *best);
}

void BattleHotkeys::CheckPlaces() {
  if (_aimedAt && !(_aimedAt->IsVisible() && _aimedAt->IsFree())) Aim(nullptr);
  const bool builds = IsPressed(keys::Return) || IsPressed(keys::KeypadEnter);
  const int step = IsPressed(keys::RightArrow) - IsPressed(keys::LeftArrow);
  if (!builds && step == 0) return;
  if (!_aimedAt) return AimAtBestPlace();  // the first key only shows it
  if (builds) {
    _aimedAt->OnPointer({.kind = PointerEvent::Kind::Click});
    return AimAtBestPlace();  // for another of the same
  }
  const std::vector<ISlot*> places = LitPlaces();
  const auto next = std::find(places.begin(), places.end(), _aimedAt) - places.begin() + step;
  if (next >= 0 && next < static_cast<ptrdiff_t>(places.size())) Aim(places[next]);
}

}  // namespace warfleet::battle
