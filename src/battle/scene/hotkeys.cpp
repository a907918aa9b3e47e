#include "battle/scene/hotkeys.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/cruiser_factory.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/scene/camera_targets.h"
#include "battle/scene/explanation_panel.h"
#include "battle/scene/i_camera.h"
#include "battle/scene/navigation_buttons.h"
#include "battle/scene/waiting_marks.h"
#include "battle/updaters.h"
#include "core/commands.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/keys.h"

namespace warfleet::battle {

BattleHotkeys::BattleHotkeys(const Args& args) : _args(args) {
  Listen(args.updater.Updated(), [this] { Check(); });
}

void BattleHotkeys::Check() {
  ShowKeyCaps();
  CheckZoom();
  _args.explanation.LeaveReturn(false);
  if (!_args.hotkeyFilter.IsMatch() || ui::keys::AreTaken()) return _args.details.HoldDeleteKey(false);
  const data::HotkeysModel& hotkeys = _args.hotkeys;

  if (IsPressed(hotkeys.PlayerCruiser)) _args.cameraFocuser.FocusOnPlayerCruiser();
  if (IsPressed(hotkeys.Overview)) _args.cameraFocuser.FocusOnOverview();
  if (IsPressed(hotkeys.EnemyCruiser)) _args.cameraFocuser.FocusOnEnemyCruiser();

  if (_args.changeSpeed) CheckSpeeds();
  CheckSea();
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

void BattleHotkeys::CheckPlaces(bool presses, int step) {
  if (!_aimedAt) return AimAtBestPlace();  // the first key only shows it
  if (presses) {
    _aimedAt->OnPointer({.kind = PointerEvent::Kind::Click});
    return AimAtBestPlace();  // for another of the same
  }
  const std::vector<ISlot*> places = LitPlaces();
  const auto next = std::find(places.begin(), places.end(), _aimedAt) - places.begin() + step;
  if (next >= 0 && next < static_cast<ptrdiff_t>(places.size())) Aim(places[next]);
}

// ---------------------------------------------------------------- what stands on the sea

bool BattleHotkeys::IsFree(KeyCode key) const {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  for (const KeyCode taken :
       {hotkeys.PlayerCruiser, hotkeys.Overview, hotkeys.EnemyCruiser, hotkeys.PauseSpeed, hotkeys.SlowMotion,
        hotkeys.NormalSpeed, hotkeys.FastForward, hotkeys.ToggleSpeed, hotkeys.Factories, hotkeys.Defensives,
        hotkeys.Offensives, hotkeys.Tacticals, hotkeys.Ultras, hotkeys.DroneStation, hotkeys.AirFactory,
        hotkeys.NavalFactory, hotkeys.DroneStation4, hotkeys.DroneStation8}) {
    if (taken == key) return false;
  }
  return true;
}

// As the wheel, and allowed when that is.
void BattleHotkeys::CheckZoom() {
  constexpr float notchesPerS = 25;
  const int direction = (_args.input.IsHeld(keys::UpArrow) && IsFree(keys::UpArrow)) -
                        (_args.input.IsHeld(keys::DownArrow) && IsFree(keys::DownArrow));
  if (direction == 0 || ui::keys::Lead()) return;
  const Screen& screen = Screen::Current();
  const Vector2 middle{static_cast<float>(screen.width) / 2, static_cast<float>(screen.height) / 2};
  const float seconds = _args.playerCruiser.GetScene().GetClock().UnscaledDeltaTime();
  const float turn = static_cast<float>(direction) * notchesPerS * seconds;
  _args.dragTracker.OnPointer({.kind = PointerEvent::Kind::Wheel, .position = middle, .delta = {0, turn}});
}

void BattleHotkeys::CheckSea() {
  if (_aimedAt && !(_aimedAt->IsVisible() && _aimedAt->IsFree())) Aim(nullptr);
  const bool presses = IsFreePressed(keys::Return) || IsPressed(keys::KeypadEnter);
  const int step = IsFreePressed(keys::RightArrow) - IsFreePressed(keys::LeftArrow);
  _args.details.HoldDeleteKey(_args.input.IsHeld(keys::Delete));
  if (IsFreePressed(keys::Backspace)) _args.uiManager.HideCurrentlyShownMenu();
  if (IsFreePressed(keys::I)) _args.details.ToggleFigures();
  if (IsFreePressed(keys::Tab)) {
    SelectNextInNeed();
  } else if (presses || step != 0) {
    LitPlaces().empty() ? CheckThings(presses, step) : CheckPlaces(presses, step);
  }
  ShowWhereReturnGoes();
}

void BattleHotkeys::CheckThings(bool presses, int step) {
  ITarget* const selected = Selected();
  if (presses) {
    if (selected && CanActOn(*selected)) return Act(*selected);
    if (selected && selected->GetFaction() != _args.playerCruiser.GetFaction()) return;  // he is busy over there
    if (!_args.explanation.IsAsking()) SelectNextInNeed();                               // otherwise it is the answer
  }
  if (step == 0) return;
  const std::vector<ITarget*> things = ThingsInSight();
  if (things.empty()) return;
  const auto number = static_cast<ptrdiff_t>(things.size());
  const auto at = std::find(things.begin(), things.end(), selected) - things.begin();
  const ptrdiff_t next = at == number ? (step > 0 ? 0 : number - 1) : (at + step + number) % number;
  Select(*things[next]);
}

ITarget* BattleHotkeys::Selected() const {
  ITarget* const selected = _args.details.SelectedItem().Value();
  return selected && selected->IsInScene() && !selected->IsDestroyed() ? selected : nullptr;
}

// From left to right. Fog hides what stands on the enemy's deck.
std::vector<ITarget*> BattleHotkeys::ThingsInSight() const {
  std::vector<ITarget*> things;
  for (Cruiser* cruiser : {&_args.playerCruiser, &_args.enemyCruiser}) {
    if (!cruiser->IsAlive()) continue;
    things.push_back(cruiser);
    if (cruiser == &_args.enemyCruiser && cruiser->Fog().IsActive()) continue;
    const std::vector<IBuilding*>& buildings = cruiser->BuildingMonitor().AliveBuildings();
    things.insert(things.end(), buildings.begin(), buildings.end());
  }
  const auto width = static_cast<float>(Screen::Current().width);
  std::erase_if(things, [&](const ITarget* thing) {
    const float middle = SeenOf(*thing).Centre().x;
    return middle < 0 || middle > width;
  });
  std::stable_sort(things.begin(), things.end(),
                   [](const ITarget* a, const ITarget* b) { return a->Position().x < b->Position().x; });
  return things;
}

// What waits comes first, of that what is finished soonest; then factories that build nothing, those that might build
// something else, and what would be finished sooner with all builders.
std::vector<ITarget*> BattleHotkeys::ThingsInNeed() const {
  std::vector<ITarget*> waiting, idle, busy, unfinished;
  for (IBuilding* building : _args.playerCruiser.BuildingMonitor().AliveBuildings()) {
    const auto* const factory = dynamic_cast<const IFactory*>(building);
    const bool isReady = factory && factory->GetBuildableState() == BuildableState::Completed;
    if (WaitingMarks::Waits(_args.playerCruiser, *building)) {
      waiting.push_back(building);
    } else if (isReady) {
      (factory->UnitWrapper() && !factory->IsUnitPaused().Value() ? busy : idle).push_back(building);
    } else if (building->GetBuildableState() != BuildableState::Completed) {
      unfinished.push_back(building);
    }
  }
  std::ranges::stable_sort(waiting, {},
                           [](const ITarget* thing) { return dynamic_cast<const IBuilding*>(thing)->CostInDroneS(); });
  for (const std::vector<ITarget*>* others : {&idle, &busy, &unfinished}) {
    waiting.insert(waiting.end(), others->begin(), others->end());
  }
  return waiting;
}

void BattleHotkeys::SelectNextInNeed() {
  const std::vector<ITarget*> things = ThingsInNeed();
  if (things.empty()) return;
  const auto at = std::find(things.begin(), things.end(), Selected());
  _args.playerCruiserFocusHelper.FocusOnPlayerCruiserIfNeeded();
  Select(at == things.end() || at + 1 == things.end() ? *things.front() : **(at + 1));
}

// As a press on it.
void BattleHotkeys::Select(ITarget& thing) const {
  _args.uiManager.HideCurrentlyShownMenu();  // and what was in hand
  if (auto* const building = dynamic_cast<IBuilding*>(&thing)) {
    _args.uiManager.SelectBuilding(*building);
    auto* const factory = dynamic_cast<IFactory*>(building);
    if (factory && &factory->ParentCruiser() == &_args.playerCruiser) _args.uiManager.ShowFactoryUnits(*factory);
  } else {
    _args.uiManager.ShowCruiserDetails(dynamic_cast<ICruiser&>(thing));
  }
}

bool BattleHotkeys::CanActOn(ITarget& thing) const {
  if (thing.GetFaction() != _args.playerCruiser.GetFaction()) return CanBeChosen(thing);
  auto* const buildable = dynamic_cast<IBuildable*>(&thing);
  return (buildable && buildable->ToggleDroneConsumerFocusCommand().CanExecute()) || thing.RepairCommand().CanExecute();
}

// As two quick presses on it.
void BattleHotkeys::Act(ITarget& thing) const { DoubleClickHandler(_args.commands).OnDoubleClick(thing); }

// ---------------------------------------------------------------- what is seen of it

Bounds BattleHotkeys::SeenOf(const ITarget& thing) const {
  const auto* const cruiser = dynamic_cast<const Cruiser*>(&thing);
  const SceneObject& seen = cruiser ? cruiser->SeenObject() : thing.GameObject();
  const SpriteRenderer* const drawing = cruiser ? seen.Find<SpriteRenderer>() : nullptr;
  const Bounds box = drawing ? drawing->WorldBounds() : seen.Get<Collider>().WorldBounds();
  const Camera& camera = *Camera::Main(seen.GetScene());
  return {camera.WorldToScreen(box.min), camera.WorldToScreen(box.max)};
}

// Only while keys are used. Explanations show it themselves.
void BattleHotkeys::ShowWhereReturnGoes() const {
  ITarget* const selected = _aimedAt ? nullptr : Selected();
  const bool acts = _aimedAt || (selected && CanActOn(*selected));
  _args.explanation.LeaveReturn(acts);
  if (!acts && _args.explanation.IsAsking()) return;  // it shows that itself
  if (_args.input.UsedMeans() != Means::Keys) return;
  if (_aimedAt) {
    const Camera& camera = *Camera::Main(_aimedAt->GetScene());
    const Bounds box = Bounds::Around(_aimedAt->Position() + Vector2{0, 1}, 1.2f * _aimedAt->Size());
    ui::keys::PointAt({camera.WorldToScreen(box.min), camera.WorldToScreen(box.max)});
  } else if (selected) {
    ui::keys::PointAt(SeenOf(*selected));
  }
}

static SceneObject& ObjectOf(IButton& button) { return dynamic_cast<Component&>(button).GameObject(); }

void BattleHotkeys::PutKeyCap(SceneObject& button, KeyCode key) {
  if (key == keys::None) return;
  SceneObject& cap = Templates::Clone(Templates::Load("BattleScene/Hud/KeyCap"), button);
  const std::string name = keys::ShortNameOf(key);
  cap.GetBelow<ui::Text>().SetText(name);
  if (name.size() > 2) {  // it would hide the picture
    constexpr float wide = 104, above = -34, below = 106;
    const float upperEdge = ui::Rect::Of(button).OnScreen().max.y;
    ui::Rect& rect = ui::Rect::Of(cap);
    rect.left = 0;
    rect.width = wide;
    rect.top = upperEdge > 0.95f * static_cast<float>(Screen::Current().height) ? below : above;
  }
  cap.SetActive(true);
  _keyCaps.push_back(&cap);
}

// From the first key on: many use mouse and keys in turn.
void BattleHotkeys::ShowKeyCaps() {
  _areKeysUsed |= _args.input.UsedMeans() == Means::Keys;
  const bool isShown = _areKeysUsed && _args.hotkeyFilter.IsMatch();
  if (std::exchange(_areCapsShown, isShown) != isShown) {
    for (SceneObject* cap : _keyCaps) cap->SetActive(isShown);
  }
  if (!isShown) return;
  if (_keyCaps.empty()) PutFixedKeyCaps();
  const std::vector<IBuildableButton*> cards = _args.buildMenu.ShownButtons();
  if (cards.empty() || std::ranges::find(_menusWithCaps, cards.front()) != _menusWithCaps.end()) return;
  _menusWithCaps.push_back(cards.front());
  const std::array<KeyCode, 5> keys = KeysBeside(*cards.front()->Buildable());
  for (size_t i = 0; i < std::min(cards.size(), keys.size()); ++i) PutKeyCap(ObjectOf(*cards[i]), keys[i]);
}

void BattleHotkeys::PutFixedKeyCaps() {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  for (const auto& [category, key] : {std::pair{BuildingCategory::Factory, hotkeys.Factories},
                                      {BuildingCategory::Defence, hotkeys.Defensives},
                                      {BuildingCategory::Offence, hotkeys.Offensives},
                                      {BuildingCategory::Tactical, hotkeys.Tacticals},
                                      {BuildingCategory::Ultra, hotkeys.Ultras}}) {
    if (IBuildingCategoryButton* const button = _args.buildMenu.GetBuildingCategoryButton(category))
      PutKeyCap(ObjectOf(*button), key);
  }
  const NavigationButtonsPanel& views = _args.navigationButtons;
  PutKeyCap(views.PlayerCruiserButton(), hotkeys.PlayerCruiser);
  PutKeyCap(views.OverviewButton(), hotkeys.Overview);
  PutKeyCap(views.EnemyCruiserButton(), hotkeys.EnemyCruiser);
  for (const auto& [button, key] : _args.details.KeysOfButtons()) {
    if (IsFree(key)) PutKeyCap(button, key);
  }
  if (!_args.changeSpeed) return;
  PutKeyCap(ObjectOf(_args.speeds.PauseButton()), hotkeys.PauseSpeed);
  PutKeyCap(ObjectOf(_args.speeds.SlowMotionButton()), hotkeys.SlowMotion);
  PutKeyCap(ObjectOf(_args.speeds.NormalSpeedButton()), hotkeys.NormalSpeed);
  PutKeyCap(ObjectOf(_args.speeds.FastForwardButton()), hotkeys.FastForward);
}

}  // namespace warfleet::battle
