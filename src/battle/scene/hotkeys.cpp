#include "battle/scene/hotkeys.h"

#include "battle/buildables/i_unit.h"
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
  CheckOpenMenu();
  const std::pair<KeyCode, BuildingCategory> categories[] = {{hotkeys.Factories, BuildingCategory::Factory},
                                                             {hotkeys.Defensives, BuildingCategory::Defence},
                                                             {hotkeys.Offensives, BuildingCategory::Offence},
                                                             {hotkeys.Tacticals, BuildingCategory::Tactical},
                                                             {hotkeys.Ultras, BuildingCategory::Ultra}};
  for (const auto& [key, category] : categories) {
    IBuildingCategoryButton* const button = IsPressed(key) ? _args.buildMenu.GetBuildingCategoryButton(category) : nullptr;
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
  if (IsPressed(hotkeys.ToggleSpeed)) (speeds.PauseButton().IsSelected() ? speeds.NormalSpeedButton() : speeds.PauseButton()).TriggerClick();
}

// The n-th key of the open menu presses its n-th card: the menus may share their keys.
void BattleHotkeys::CheckOpenMenu() {
  const data::HotkeysModel& keys = _args.hotkeys;
  const KeyCode rows[][5] = {
      {keys.DroneStation, keys.AirFactory, keys.NavalFactory, keys.DroneStation4, keys.DroneStation8},
      {keys.ShipTurret, keys.AirTurret, keys.Mortar, keys.SamSite, keys.TeslaCoil},
      {keys.Artillery, keys.Railgun, keys.RocketLauncher, keys.MLRS, keys.GatlingMortar},
      {keys.Shield, keys.Booster, keys.StealthGenerator, keys.SpySatellite, keys.ControlTower},
      {keys.Vuravediv, keys.NukeLauncher, keys.Ultralisk, keys.KamikazeSignal, keys.Broadsides},
      {keys.Bomber, keys.Gunship, keys.Fighter, keys.SteamCopter, keys.Zedovavudo},
      {keys.AttackBoat, keys.Frigate, keys.Destroyer, keys.Ruvori, keys.AttackRIB},
  };
  if (std::none_of(&rows[0][0], &rows[0][0] + 35, [this](KeyCode key) { return IsPressed(key); })) return;
  const std::vector<IBuildableButton*> buttons = _args.buildMenu.ShownButtons();
  const IBuildable* const first = buttons.empty() ? nullptr : buttons.front()->Buildable();
  if (!first) return;
  const auto* const building = dynamic_cast<const IBuilding*>(first);
  const auto* const unit = dynamic_cast<const IUnit*>(first);
  const int row = building ? static_cast<int>(building->Category()) : unit && unit->Category() == UnitCategory::Naval ? 6 : 5;
  for (size_t i = 0; i < std::min<size_t>(buttons.size(), 5); ++i) {
    if (IsPressed(rows[row][i])) return buttons[i]->TriggerClick();
  }
}

}  // namespace warfleet::battle
