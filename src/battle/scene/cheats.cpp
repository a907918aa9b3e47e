/*
 * Runs developer cheats for the menus and for a battle, triggered by named operations, clicks or
 * keys. Menu cheats change the player's progress, hotkeys and coins through one shared data
 * provider. Battle cheats act on the Battle passed to Initialise; until then, those that need it
 * do nothing, while pausing and toggling the interface or cursor work without it. The components
 * driven by keys poll the input in their frame methods. Cheats aimed at the pointer share one
 * helper that converts the mouse position to a place in the world.
 */
#include "battle/scene/cheats.h"

#include "battle/battle.h"
#include "battle/buildables/build_speed.h"
#include "battle/combat/damage.h"
#include "battle/combat/effects.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "core/time.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scenes.h"

namespace warfleet::battle {

// Constructing this static object registers the component types. CheaterBase is not among them
// because it only serves as a base class.
static const RegisterComponents<AdminPanel, Cheater, KeyboardCheater, AreaDamageApplier, RaycastFromCameraHelper,
                                CheaterButtonsPanelToggler, RestartScene, EditorOnlyGameObject>
    registered;

void CheaterBase::OnCreated() {
#ifndef NDEBUG
  if (Device::Argument("-Cheats")) return;
#endif
  GameObject().Remove();
}

// Without a main camera this returns a default Vector2, so callers still get a position and need
// no check of their own.
static Vector2 PointerInWorld(const Scene& scene) {
  const Camera* const camera = Camera::Main(scene);
  return camera ? camera->ScreenToWorld(InputWF::Instance().MousePosition()) : Vector2{};
}

void AdminPanel::AddFields(Fields& fields) {
  fields.Add("buttons", buttons).Optional();
  fields.Add("levelToUnlock", levelToUnlock);
  fields.Operation("UnlockEverything", [this] { UnlockEverything(); });
  fields.Operation("ResetToState", [this] { ResetToState(); });
  fields.Operation("Reset", [this] { Reset(); });
  fields.Operation("DvorakHotkeys", [this] { DvorakHotkeys(); });
  fields.Operation("AddMoney", [this] { AddMoney(); });
  fields.Operation("RemoveMoney", [this] { RemoveMoney(); });
}

// Only a click with buttons assigned counts as handled. Other pointer events return false and
// change nothing.
bool AdminPanel::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click || !buttons) return false;
  buttons->SetActive(!buttons->IsActive());
  return true;
}

static data::DataProvider& Data() { return data::ApplicationModelProvider::ApplicationModel().GetDataProvider(); }

// Makes the save look like that of a player who has already fought. An existing battle result is
// kept; only a missing one is filled in, as a defeat on level 1.
static void SaveAsIfPlayed() {
  data::GameModel& game = Data().GetGameModel();
  game.HasAttemptedTutorial = true;
  if (!game.LastBattleResult) game.LastBattleResult = data::BattleResult{.LevelNum = 1, .WasVictory = false};
  Data().SaveGame();
}

// Adds every level, side quest, hull, building and unit listed in the static data, so new content
// is covered without a change here. Levels and side quests are completed on Normal only.
void AdminPanel::UnlockEverything() {
  data::GameModel& game = Data().GetGameModel();
  const data::StaticData& content = Data().GetStaticData();
  for (const data::Level& level : content.Levels()) game.AddCompletedLevel({level.Num, Difficulty::Normal});
  for (const data::SideQuestData& sideQuest : content.SideQuests())
    game.AddCompletedSideQuest({sideQuest.SideLevelNum, Difficulty::Normal});
  for (const data::HullKey& hull : content.HullKeys()) game.AddUnlockedHull(hull);
  for (const data::BuildingKey& building : content.BuildingKeys()) game.AddUnlockedBuilding(building);
  for (const data::UnitKey& unit : content.UnitKeys()) game.AddUnlockedUnit(unit);
  SaveAsIfPlayed();
  log::Message("Everything unlocked :D  Restart game.");
}

void AdminPanel::ResetToState() {
  data::GameModel& game = Data().GetGameModel();
  const int numOfLevels = static_cast<int>(Data().GetStaticData().Levels().size());
  // Levels are numbered from 1, and the cap keeps the loop from completing levels that don't
  // exist. With 30 levels, a levelToUnlock of 40 completes 1 to 30; a value of 0 completes none,
  // but the game is still saved.
  const int lastLevel = std::min(levelToUnlock, numOfLevels);
  for (int level = 1; level <= lastLevel; ++level) game.AddCompletedLevel({level, Difficulty::Normal});
  SaveAsIfPlayed();
  log::Message("Progress reset and levels up to " + std::to_string(levelToUnlock) + " unlocked. Restart game.");
}

void AdminPanel::Reset() {
  Data().Reset();
  log::Message("Everything reset :D  Restart game.");
}

// Gives the cards of a menu the keys that all menus share.
static void Assign(std::initializer_list<KeyCode*> cards) {
  // Assign has no bounds check, so a menu can have at most as many cards as there are keys here,
  // which is five. A shorter menu leaves the last keys unused: Bomber, Gunship and Fighter get
  // Quote, Comma and Period.
  constexpr KeyCode keysOfCards[]{keys::Quote, keys::Comma, keys::Period, keys::P, keys::Y};
  const KeyCode* key = keysOfCards;
  for (KeyCode* card : cards) *card = *key++;
}

// Overwrites the player's hotkeys and saves them. The eight keys set one by one don't overlap with
// the five that Assign hands out, so a card's key can't clash with the key of a menu or a cruiser.
// Hotkeys must not be null here.
void AdminPanel::DvorakHotkeys() {
  using namespace keys;
  data::HotkeysModel& hotkeys = *Data().GetGameModel().Hotkeys;
  hotkeys.PlayerCruiser = Semicolon;
  hotkeys.Overview = Q;
  hotkeys.EnemyCruiser = J;
  hotkeys.Factories = A;
  hotkeys.Defensives = O;
  hotkeys.Offensives = E;
  hotkeys.Tacticals = U;
  hotkeys.Ultras = I;

  // One line for each menu, in the order of its cards.
  Assign({&hotkeys.DroneStation, &hotkeys.AirFactory, &hotkeys.NavalFactory});
  Assign({&hotkeys.ShipTurret, &hotkeys.AirTurret, &hotkeys.Mortar, &hotkeys.SamSite, &hotkeys.TeslaCoil});
  Assign({&hotkeys.Artillery, &hotkeys.Railgun, &hotkeys.RocketLauncher});
  Assign({&hotkeys.Shield, &hotkeys.Booster, &hotkeys.StealthGenerator, &hotkeys.SpySatellite, &hotkeys.ControlTower});
  Assign({&hotkeys.Vuravediv, &hotkeys.NukeLauncher, &hotkeys.Ultralisk, &hotkeys.KamikazeSignal, &hotkeys.Broadsides});
  Assign({&hotkeys.Bomber, &hotkeys.Gunship, &hotkeys.Fighter});
  Assign({&hotkeys.AttackBoat, &hotkeys.Frigate, &hotkeys.Destroyer, &hotkeys.Ruvori});
  Data().SaveGame();
}

constexpr int64_t COINS_PER_PRESS = 1000;

void AdminPanel::AddMoney() {
  Data().GetWallet().Add(data::Currency::Coins, COINS_PER_PRESS);
  Data().SaveGame();
}
void AdminPanel::RemoveMoney() {
  data::Wallet& wallet = Data().GetWallet();
  // Caps the amount at the balance so that the coins can't drop below zero: with 300 coins, 300
  // are removed instead of 1000.
  const int64_t removed = std::min<int64_t>(COINS_PER_PRESS, wallet.Balance(data::Currency::Coins));
  wallet.Add(data::Currency::Coins, -removed);
  Data().SaveGame();
}

// The buttons find an operation by these strings, so renaming one here also means changing the
// buttons that call it.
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

void Cheater::Initialise(Battle& battle) {
  _battle = &battle;
  // Forgets a pause from an earlier battle, so that TogglePause doesn't restore that battle's
  // speed in this one.
  _lastGameSpeed = 0;
}

void Cheater::AddBuilders() {
  if (!_battle) return;
  IDroneManager& drones = _battle->Mine().DroneManager();
  // The boost adds to the current number, so repeated presses accumulate: with 4 drones and a
  // boost of 6, two presses give 10 and then 16. The default boost of 0 changes nothing.
  drones.SetNumOfDrones(drones.NumOfDrones() + droneBoostNumber);
}

void Cheater::Win() {
  // Damage equal to the maximum health is at least as much as the cruiser has left, however
  // damaged it already is.
  if (_battle) _battle->Theirs().TakeDamage(_battle->Theirs().MaxHealth(), nullptr);
}

void Cheater::Lose() {
  if (_battle) _battle->Mine().TakeDamage(_battle->Mine().MaxHealth(), nullptr);
}

// Takes a huge explosion from the pool and places it at the pointer. No damage is applied here;
// AreaDamageApplier does that.
void Cheater::ShowNuke() {
  if (!_battle) return;
  ExplosionPoolProvider& explosions = _battle->Factories().PoolProviders().ExplosionPoolProvider();
  explosions.GetPool(ExplosionKind::Huge).GetItem(PointerInWorld(GetScene()));
}

void Cheater::TogglePause() {
  ITime& time = TimeWF::Instance();
  // A first press at speed 2 stores 2 and sets the scale to 0; the next restores 2 and clears the
  // stored value. If something else has stopped time, the stored value is 0 and neither branch
  // runs.
  if (_lastGameSpeed == 0 && time.TimeScale() != 0) {
    _lastGameSpeed = time.TimeScale();
    time.SetTimeScale(0);
  } else if (_lastGameSpeed != 0 && time.TimeScale() == 0) {  // only resumes a battle that TogglePause itself paused
    time.SetTimeScale(std::exchange(_lastGameSpeed, 0.0f));
  }
}

void Cheater::ToggleUI() {
  if (hudCanvas) hudCanvas->SetActive(!hudCanvas->IsActive());
}

void Cheater::SetBuildSpeed(BuildSpeed speed, float aiTaskDelayInS) {
  if (!_battle) return;
  // Both sides get the same build speed, so the cheat speeds up the battle without favouring the
  // player.
  for (const Faction side : {Faction::Blues, Faction::Reds}) _battle->BuildSpeedOf(side).SetBuildSpeed(speed);
  _battle->Context().rules.aiTaskDelayInS = aiTaskDelayInS;
}

void Cheater::SetSpeedNormal() { SetBuildSpeed(BuildSpeed::InfinitelySlow, 1.5f); }
void Cheater::SetSpeedFast() { SetBuildSpeed(BuildSpeed::Normal, 0.1f); }
// Uses the same AI delay as SetSpeedFast; only the build speed differs.
void Cheater::SetSpeedVeryFast() { SetBuildSpeed(BuildSpeed::VeryFast, 0.1f); }

void Cheater::ToggleCursor() { Device::SetCursorVisible(!Device::IsCursorVisible()); }

void Cheater::ToggleEnemyGodMode() {
  if (!_battle) return;
  _isEnemyGodMode = !_isEnemyGodMode;
  if (_isEnemyGodMode) {
    _battle->Theirs().MakeInvincible();
  } else {
    _battle->Theirs().MakeDamagable();
  }
}

// Unlike hudCanvas in Cheater, this field isn't optional: ShowFrame uses it without a null check.
void KeyboardCheater::AddFields(Fields& fields) { fields.Add("cheater", cheater).Child("."); }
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
  // Built anew for each blast, so changes to the damage or radius fields apply from the next key
  // press.
  const DamageStats stats(damage, damageRadiusInM);
  ApplyAreaOfEffectDamage(GetScene().GetPhysics(), stats, PointerInWorld(GetScene()), nullptr);
}

void RaycastFromCameraHelper::ShowFrame(float) {
  if (!InputWF::Instance().GetKeyUp(keys::C)) return;
  std::vector<Collider*> hit;
  GetScene().GetPhysics().FindAt(PointerInWorld(GetScene()), 0, hit);
  // Logs only the first collider, even if several were found. If there was none, the message ends
  // without a name.
  log::Message("Hit info collider: " + (hit.empty() ? "" : hit.front()->GameObject().name));
}

void CheaterButtonsPanelToggler::AddFields(Fields& fields) {
  fields.Add("debounceTimeInS", debounceTimeInS);
  fields.Add("numOfContactPoints", numOfContactPoints);
  fields.Add("cheaterButtonsPanel", cheaterButtonsPanel).Optional();
}
void CheaterButtonsPanelToggler::OnCreated() {
  // This override replaces the base version, which decides whether the object may stay, so it has
  // to be called explicitly.
  CheaterBase::OnCreated();
  // Measures real time rather than game time, which TogglePause can stop.
  _debouncer = std::make_unique<Debouncer>(TimeWF::Instance().RealTimeSinceGameStartProvider(), debounceTimeInS);
}
void CheaterButtonsPanelToggler::ShowFrame(float) {
  const IInput& input = InputWF::Instance();
  // Four fingers stay on the screen for many frames, and each of them passes this test. Without
  // the debouncer, the panel would flicker open and shut until the fingers lift.
  if (input.TouchCount() == numOfContactPoints || input.GetKeyUp(keys::F3))
    _debouncer->Debounce([this] { ToggleCheatersUI(); });
}
void CheaterButtonsPanelToggler::ToggleCheatersUI() {
  if (cheaterButtonsPanel) cheaterButtonsPanel->SetActive(!cheaterButtonsPanel->IsActive());
}

void RestartScene::AddFields(Fields& fields) {
  fields.Operation("Restart", [this] { Restart(); });
}
// Loads the scene that this object is in by its own name, which starts it afresh.
void RestartScene::Restart() { Scenes::Current().Load(GetScene().name); }

}  // namespace warfleet::battle
