#include "battle/scene/cheats.h"

#include "battle/buildables/build_speed.h"
#include "battle/combat/damage.h"
#include "battle/combat/effects.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "core/time.h"
#include "engine/camera.h"
#include "engine/component_type.h"
#include "engine/device.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/physics.h"
#include "engine/scene.h"

namespace warfleet::battle {

static const RegisterComponents<Cheater, KeyboardCheater, AreaDamageApplier, RaycastFromCameraHelper, CheaterButtonsPanelToggler,
                                EditorOnlyGameObject>
    registered;

static Vector2 PointerInWorld(const Scene& scene) {
  const Camera* const camera = Camera::Main(scene);
  return camera ? camera->ScreenToWorld(InputWF::Instance().MousePosition()) : Vector2{};
}

void Cheater::AddFields(Fields& fields) {
  fields.Add("droneBoostNumber", droneBoostNumber);
  fields.Add("hudCanvas", hudCanvas).Optional();
  fields.Operation("AddBuilders", [this] { AddBuilders(); });
  fields.Operation("Win", [this] { Win(); });
  fields.Operation("Lose", [this] { Lose(); });
  fields.Operation("ShowNuke", [this] { ShowNuke(); });
  fields.Operation("TogglePause", [this] { TogglePause(); });
  fields.Operation("ToggleUI", [this] { ToggleUI(); });
  fields.Operation("SetSpeedNormal", [this] { SetSpeedNormal(); });
  fields.Operation("SetSpeedFast", [this] { SetSpeedFast(); });
  fields.Operation("SetSpeedVeryFast", [this] { SetSpeedVeryFast(); });
  fields.Operation("ToggleCursor", [this] { ToggleCursor(); });
  fields.Operation("ToggleEnemyGodMode", [this] { ToggleEnemyGodMode(); });
}

void Cheater::Initialise(IFactoryProvider& factoryProvider, Cruiser& playerCruiser, Cruiser& aiCruiser) {
  _factoryProvider = &factoryProvider;
  _playerCruiser = &playerCruiser;
  _aiCruiser = &aiCruiser;
  _lastGameSpeed = 0;
}

void Cheater::AddBuilders() {
  if (!_playerCruiser) return;
  IDroneManager& drones = _playerCruiser->DroneManager();
  drones.SetNumOfDrones(drones.NumOfDrones() + droneBoostNumber);
}

void Cheater::Win() {
  if (_aiCruiser) _aiCruiser->TakeDamage(_aiCruiser->MaxHealth(), nullptr);
}

void Cheater::Lose() {
  if (_playerCruiser) _playerCruiser->TakeDamage(_playerCruiser->MaxHealth(), nullptr);
}

void Cheater::ShowNuke() {
  if (_factoryProvider) {
    _factoryProvider->PoolProviders().ExplosionPoolProvider().GetPool(ExplosionKind::Huge).GetItem(PointerInWorld(GetScene()));
  }
}

void Cheater::TogglePause() {
  ITime& time = TimeWF::Instance();
  if (_lastGameSpeed == 0 && time.TimeScale() != 0) {
    _lastGameSpeed = time.TimeScale();
    time.SetTimeScale(0);
  } else if (_lastGameSpeed != 0 && time.TimeScale() == 0) {  // a pause made elsewhere is not this one's to end
    time.SetTimeScale(std::exchange(_lastGameSpeed, 0.0f));
  }
}

void Cheater::ToggleUI() {
  if (hudCanvas) hudCanvas->SetActive(!hudCanvas->IsActive());
}

// Only a battle whose calculators can be switched, such as the tutorial's, listens.
static void SetBuildSpeed(const Cruiser* cruiser, BuildSpeed speed) {
  if (!cruiser) return;
  auto& calculator = const_cast<IBuildProgressCalculator&>(cruiser->BuildProgressCalculator());
  if (auto* const controller = dynamic_cast<IBuildSpeedController*>(&calculator)) controller->SetBuildSpeed(speed);
}

void Cheater::SetSpeedNormal() {
  for (const Cruiser* cruiser : {_playerCruiser, _aiCruiser}) SetBuildSpeed(cruiser, BuildSpeed::InfinitelySlow);
}
void Cheater::SetSpeedFast() {
  for (const Cruiser* cruiser : {_playerCruiser, _aiCruiser}) SetBuildSpeed(cruiser, BuildSpeed::Normal);
}
void Cheater::SetSpeedVeryFast() {
  for (const Cruiser* cruiser : {_playerCruiser, _aiCruiser}) SetBuildSpeed(cruiser, BuildSpeed::VeryFast);
}

void Cheater::ToggleCursor() { Device::SetCursorVisible(!Device::IsCursorVisible()); }

void Cheater::ToggleEnemyGodMode() {
  if (!_aiCruiser) return;
  _isEnemyGodMode = !_isEnemyGodMode;
  if (_isEnemyGodMode) {
    _aiCruiser->MakeInvincible();
  } else {
    _aiCruiser->MakeDamagable();
  }
}

void KeyboardCheater::AddFields(Fields& fields) { fields.Add("cheater", cheater); }
void KeyboardCheater::ShowFrame(float) {
  if (!InputWF::Instance().GetKeyUp(keys::F4)) return;
  cheater->ToggleUI();
  cheater->ToggleCursor();
}

void AreaDamageApplier::AddFields(Fields& fields) {
  fields.Add("damage", damage);
  fields.Add("damageRadiusInM", damageRadiusInM);
  fields.Add("hotkey", hotkey);
}
void AreaDamageApplier::SimulateFrame(float) {
  if (!InputWF::Instance().GetKeyUp(hotkey)) return;
  const DamageStats stats(damage, damageRadiusInM);
  ApplyAreaOfEffectDamage(GetScene().GetPhysics(), stats, PointerInWorld(GetScene()), nullptr, nullptr, 0);
}

void RaycastFromCameraHelper::ShowFrame(float) {
  if (!InputWF::Instance().GetKeyUp(keys::C)) return;
  std::vector<Collider*> hit;
  GetScene().GetPhysics().FindAt(PointerInWorld(GetScene()), 0, hit);
  log::Message("Hit info collider: " + (hit.empty() ? "" : hit.front()->GameObject().name));
}

void CheaterButtonsPanelToggler::AddFields(Fields& fields) {
  fields.Add("debounceTimeInS", debounceTimeInS);
  fields.Add("numOfContactPoints", numOfContactPoints);
  fields.Add("cheaterButtonsPanel", cheaterButtonsPanel).Optional();
}
void CheaterButtonsPanelToggler::OnStart() {
  if (cheaterButtonsPanel) cheaterButtonsPanel->Remove();
  GameObject().Remove();
  _debouncer = std::make_unique<Debouncer>(TimeWF::Instance().RealTimeSinceGameStartProvider(), debounceTimeInS);
}
void CheaterButtonsPanelToggler::ShowFrame(float) {
  const IInput& input = InputWF::Instance();
  if (input.TouchCount() == numOfContactPoints || input.GetKeyUp(keys::F3)) _debouncer->Debounce([this] { ToggleCheatersUI(); });
}
void CheaterButtonsPanelToggler::ToggleCheatersUI() {
  if (cheaterButtonsPanel) cheaterButtonsPanel->SetActive(!cheaterButtonsPanel->IsActive());
}

}  // namespace warfleet::battle
