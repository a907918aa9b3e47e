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
  if (!_args.hotkeyFilter.IsMatch() || ui::keys::AreTaken()) {
    _args.explanation.SetIgnoresReturn(false);
    _args.details.HoldDeleteKey(false);  // otherwise, a key that is down would go on deleting
    return;
  }
  CheckViews();
  if (_args.canChangeSpeed) CheckSpeeds();
  CheckBattlefield();
  ShowUseOfReturn();
  CheckOpenMenu();
  CheckCategories();
}

void BattleHotkeys::CheckViews() {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  if (IsPressed(hotkeys.PlayerCruiser)) _args.cameraFocuser.FocusOnPlayerCruiser();
  if (IsPressed(hotkeys.Overview)) _args.cameraFocuser.FocusOnOverview();
  if (IsPressed(hotkeys.EnemyCruiser)) _args.cameraFocuser.FocusOnEnemyCruiser();
}

void BattleHotkeys::CheckSpeeds() {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  ISpeedComponents& speeds = _args.speeds;
  if (IsPressed(hotkeys.PauseSpeed)) speeds.PauseButton().TriggerClick();
  if (IsPressed(hotkeys.SlowMotion)) speeds.SlowMotionButton().TriggerClick();
  if (IsPressed(hotkeys.NormalSpeed)) speeds.NormalSpeedButton().TriggerClick();
  if (IsPressed(hotkeys.FastForward)) speeds.FastForwardButton().TriggerClick();
  if (IsPressed(hotkeys.ToggleSpeed)) {
    const bool isPaused = speeds.PauseButton().IsSelected();
    IGameSpeedButton& other = isPaused ? speeds.NormalSpeedButton() : speeds.PauseButton();
    other.TriggerClick();
  }
}

std::array<std::pair<KeyCode, BuildingCategory>, 5> BattleHotkeys::CategoryKeys() const {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  return {{{hotkeys.Factories, BuildingCategory::Factory},
           {hotkeys.Defensives, BuildingCategory::Defence},
           {hotkeys.Offensives, BuildingCategory::Offence},
           {hotkeys.Tacticals, BuildingCategory::Tactical},
           {hotkeys.Ultras, BuildingCategory::Ultra}}};
}

void BattleHotkeys::CheckCategories() {
  for (const auto& [key, category] : CategoryKeys()) {
    if (!IsPressed(key)) continue;
    IBuildingCategoryButton* const button = _args.buildMenu.GetBuildingCategoryButton(category);
    if (button) button->TriggerClick();
  }
}

// Returns the keys of a menu's cards, from left to right. Different menus may share keys.
std::array<KeyCode, 5> BattleHotkeys::FindMenuKeys(const std::vector<IBuildableButton*>& cards) const {
  const data::HotkeysModel& keys = _args.hotkeys;
  const IBuildable& card = *cards.front()->Buildable();  // all cards of a menu are of the same category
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
  const std::vector<IBuildableButton*> cards = _args.buildMenu.ShownButtons();
  if (cards.empty()) return;
  const std::array<KeyCode, 5> keys = FindMenuKeys(cards);
  for (size_t i = 0; i < std::min(cards.size(), keys.size()); ++i) {
    if (IsPressed(keys[i])) {
      cards[i]->TriggerClick();
      AimAtBestSlot();
      return;
    }
  }
}

// ---------------------------------------------------------------- places on the screen

static Bounds ToScreen(const Bounds& box, const Scene& scene) {
  const Camera& camera = *Camera::Main(scene);
  return {camera.WorldToScreen(box.min), camera.WorldToScreen(box.max)};
}

static Bounds ScreenBoundsOf(const ISlot& slot) {
  constexpr Vector2 toMiddle{0, 1};
  constexpr float frameSize = 1.2f;  // relative to the slot's size
  return ToScreen(Bounds::Around(slot.Position() + toMiddle, frameSize * slot.Size()), slot.GetScene());
}

static Bounds ScreenBoundsOf(const ITarget& target) {
  const auto* const cruiser = dynamic_cast<const Cruiser*>(&target);
  const SceneObject& seen = cruiser ? cruiser->VisibleObject() : target.GameObject();
  const SpriteRenderer* const drawing = cruiser ? seen.Find<SpriteRenderer>() : nullptr;
  return ToScreen(drawing ? drawing->WorldBounds() : seen.Get<Collider>().WorldBounds(), seen.GetScene());
}

// ---------------------------------------------------------------- slots for the chosen building

// Returns the highlighted slots from left to right.
std::vector<ISlot*> BattleHotkeys::HighlightedSlots() const {
  const IBuildableWrapper<IBuilding>* const chosen = _args.playerCruiser.SelectedBuildingPrefab();
  if (!chosen) return {};
  std::vector<ISlot*> places =
      _args.playerCruiser.SlotAccessor().GetFreeSlots(chosen->Buildable().GetSlotSpecification().Type);
  std::erase_if(places, [](const ISlot* place) { return !place->IsVisible() || place->HasOutline(); });
  std::ranges::stable_sort(places, {}, [](const ISlot* place) { return place->Position().x; });
  return places;
}

void BattleHotkeys::Aim(ISlot* place) {
  if (_aimedAt) _aimedAt->ShowPlacementBeacon(false);
  _aimedAt = place;
  if (place) place->ShowPlacementBeacon(true);
}

void BattleHotkeys::AimAtBestSlot() {
  const std::vector<ISlot*> places = HighlightedSlots();
  if (places.empty()) return Aim(nullptr);

  const SlotSpecification& wanted = _args.playerCruiser.SelectedBuildingPrefab()->Buildable().GetSlotSpecification();
  const ISlotAccessor& slots = _args.playerCruiser.SlotAccessor();
  ISlot* const best = slots.IsSlotAvailable(wanted) ? slots.GetFreeSlot(wanted) : nullptr;
  const bool isBestHighlighted = std::ranges::find(places, best) != places.end();
  Aim(isBestHighlighted ? best : places.front());
}

void BattleHotkeys::CheckSlots(bool isReturnPressed, int step) {
  if (!_aimedAt) return AimAtBestSlot();  // the first press only highlights a slot
  if (isReturnPressed) {
    _aimedAt->OnPointer({.kind = PointerEvent::Kind::Click});
    return AimAtBestSlot();  // for another building of the same kind
  }
  StepToSlot(step);
}

void BattleHotkeys::StepToSlot(int step) {
  const std::vector<ISlot*> places = HighlightedSlots();
  const auto current = std::ranges::find(places, _aimedAt);
  if (current == places.end()) return AimAtBestSlot();  // something was just ordered for the slot
  const ptrdiff_t next = current - places.begin() + step;
  if (next >= 0 && next < std::ssize(places)) Aim(places[next]);
}

// ---------------------------------------------------------------- cruisers and buildings

bool BattleHotkeys::IsFree(KeyCode key) const {
  const data::HotkeysModel& hotkeys = _args.hotkeys;
  const std::initializer_list<KeyCode> taken{
      hotkeys.PlayerCruiser, hotkeys.Overview, hotkeys.EnemyCruiser, hotkeys.PauseSpeed, hotkeys.SlowMotion,
      hotkeys.NormalSpeed, hotkeys.FastForward, hotkeys.ToggleSpeed, hotkeys.Factories, hotkeys.Defensives,
      hotkeys.Offensives, hotkeys.Tacticals, hotkeys.Ultras,
      // Checking one menu is enough, because the settings assign the same keys to the cards of every menu.
      hotkeys.DroneStation, hotkeys.AirFactory, hotkeys.NavalFactory, hotkeys.DroneStation4, hotkeys.DroneStation8};
  return std::ranges::find(taken, key) == taken.end();
}

// Zooms as if the mouse wheel were turned, so zooming is permitted whenever the wheel is.
void BattleHotkeys::CheckZoom() {
  constexpr float notchesPerS = 25;
  const bool zoomsIn = _args.input.IsHeld(keys::UpArrow) && IsFree(keys::UpArrow);
  const bool zoomsOut = _args.input.IsHeld(keys::DownArrow) && IsFree(keys::DownArrow);
  const bool areArrowsForMenu = ui::keys::WereUsedLast();
  if (zoomsIn == zoomsOut || areArrowsForMenu) return;

  const Screen& screen = Screen::Current();
  const Vector2 middle{static_cast<float>(screen.width) / 2, static_cast<float>(screen.height) / 2};
  const float notches = notchesPerS * _args.playerCruiser.GetScene().GetClock().UnscaledDeltaTime();
  const float turn = zoomsIn ? notches : -notches;
  _args.dragTracker.OnPointer({.kind = PointerEvent::Kind::Wheel, .position = middle, .delta = {0, turn}});
}

void BattleHotkeys::CheckBattlefield() {
  if (_aimedAt && (!_aimedAt->IsVisible() || !_aimedAt->IsFree())) Aim(nullptr);
  _args.details.HoldDeleteKey(_args.input.IsHeld(keys::Delete));
  if (IsFreePressed(keys::Backspace)) _args.uiManager.HideCurrentlyShownMenu();
  if (IsFreePressed(keys::I)) _args.details.ToggleFigures();
  CheckSelection();
}

void BattleHotkeys::CheckSelection() {
  const bool isReturnPressed = IsFreePressed(keys::Return) || IsFreePressed(keys::KeypadEnter);
  int step = 0;  // 1: to the next item on the right; -1: to the left
  if (IsFreePressed(keys::RightArrow)) ++step;
  if (IsFreePressed(keys::LeftArrow)) --step;
  if (IsFreePressed(keys::Tab)) {
    SelectNextUrgent();
  } else if (isReturnPressed || step != 0) {
    if (HighlightedSlots().empty()) {
      CheckTargets(isReturnPressed, step);
    } else {
      CheckSlots(isReturnPressed, step);
    }
  }
}

void BattleHotkeys::CheckTargets(bool isReturnPressed, int step) {
  ITarget* const selected = Selected();
  if (isReturnPressed) {
    if (selected && CanActOn(*selected)) return ActOn(*selected);
    const bool isWatchingEnemy = selected && selected->GetFaction() != _args.playerCruiser.GetFaction();
    if (isWatchingEnemy) return;  // selecting a building would move the view away from the enemy
    const bool isReturnForExplanation = _args.explanation.IsAsking();  // Return presses the explanation's button
    if (!isReturnForExplanation) SelectNextUrgent();
  }
  if (step != 0) SelectNeighbour(selected, step);
}

// Selects the next item in view, to the right or to the left. Begins at either end if nothing in view is selected.
void BattleHotkeys::SelectNeighbour(const ITarget* selected, int step) {
  const std::vector<ITarget*> targets = VisibleTargets();
  if (targets.empty()) return;
  const auto current = std::ranges::find(targets, selected);
  if (current == targets.end()) return Select(step > 0 ? *targets.front() : *targets.back());

  const ptrdiff_t number = std::ssize(targets);
  const ptrdiff_t next = current - targets.begin() + step;
  Select(*targets[(next + number) % number]);  // wraps around to the other end
}

ITarget* BattleHotkeys::Selected() const {
  ITarget* const selected = _args.details.SelectedItem().Value();
  return selected && selected->IsInScene() && !selected->IsDestroyed() ? selected : nullptr;
}

// Returns both cruisers and their buildings from left to right, without those that fog hides or that are out of view.
std::vector<ITarget*> BattleHotkeys::VisibleTargets() const {
  std::vector<ITarget*> targets;
  for (Cruiser* cruiser : {&_args.playerCruiser, &_args.enemyCruiser}) {
    if (!cruiser->IsAlive()) continue;
    targets.push_back(cruiser);
    if (cruiser == &_args.enemyCruiser && cruiser->Fog().IsActive()) continue;
    const std::vector<IBuilding*>& buildings = cruiser->BuildingMonitor().AliveBuildings();
    targets.insert(targets.end(), buildings.begin(), buildings.end());
  }
  const auto width = static_cast<float>(Screen::Current().width);
  std::erase_if(targets, [&](const ITarget* target) {
    const float middle = ScreenBoundsOf(*target).Centre().x;
    return middle < 0 || middle > width;
  });
  std::ranges::stable_sort(targets, {}, [](const ITarget* target) { return target->Position().x; });
  return targets;
}

// Returns the player's buildings that need attention, most urgent first: those that are waiting, quickest first; idle
// factories; factories that could build something else; and unfinished buildings that could use more builders.
std::vector<ITarget*> BattleHotkeys::UrgentTargets() const {
  std::vector<IBuilding*> waiting, idle, busy, unfinished;
  for (IBuilding* building : _args.playerCruiser.BuildingMonitor().AliveBuildings()) {
    if (WaitingMarks::Waits(_args.playerCruiser, *building)) {
      waiting.push_back(building);
    } else if (building->GetBuildableState() != BuildableState::Completed) {
      unfinished.push_back(building);
    } else if (const auto* const factory = dynamic_cast<const IFactory*>(building)) {
      const bool isBusy = factory->UnitWrapper() && !factory->IsUnitPaused().Value();
      (isBusy ? busy : idle).push_back(building);
    }
  }
  std::ranges::stable_sort(waiting, {}, &IBuilding::CostInDroneS);

  std::vector<ITarget*> targets;
  for (const std::vector<IBuilding*>* group : {&waiting, &idle, &busy, &unfinished}) {
    targets.insert(targets.end(), group->begin(), group->end());
  }
  return targets;
}

void BattleHotkeys::SelectNextUrgent() {
  const std::vector<ITarget*> targets = UrgentTargets();
  if (targets.empty()) return;
  auto next = std::find(targets.begin(), targets.end(), Selected());
  if (next != targets.end()) ++next;
  if (next == targets.end()) next = targets.begin();
  _args.playerCruiserFocusHelper.FocusOnPlayerCruiserIfNeeded();
  Select(**next);
}

// Does the same as clicking the target.
void BattleHotkeys::Select(ITarget& target) const {
  _args.uiManager.HideCurrentlyShownMenu();  // also drops the building that the player was about to place
  if (auto* const building = dynamic_cast<IBuilding*>(&target)) {
    _args.uiManager.SelectBuilding(*building);
    auto* const factory = dynamic_cast<IFactory*>(building);
    if (factory && &factory->ParentCruiser() == &_args.playerCruiser) _args.uiManager.ShowFactoryUnits(*factory);
  } else {
    _args.uiManager.ShowCruiserDetails(dynamic_cast<ICruiser&>(target));
  }
}

bool BattleHotkeys::CanActOn(ITarget& target) const {
  if (target.GetFaction() != _args.playerCruiser.GetFaction()) return CanBeChosen(target);
  auto* const buildable = dynamic_cast<IBuildable*>(&target);
  return (buildable && buildable->ToggleDroneConsumerFocusCommand().CanExecute()) ||
         target.RepairCommand().CanExecute();
}

// Does the same as double-clicking the target.
void BattleHotkeys::ActOn(ITarget& target) const { DoubleClickHandler(_args.commands).OnDoubleClick(target); }

// ---------------------------------------------------------------- display

// Return can only press the explanation's button if it does nothing on the battlefield. The explanation then frames its
// own button.
void BattleHotkeys::ShowUseOfReturn() const {
  const bool actsOnReturn = ActsOnReturn();
  _args.explanation.SetIgnoresReturn(actsOnReturn);
  const bool isReturnForExplanation = !actsOnReturn && _args.explanation.IsAsking();
  if (!isReturnForExplanation) FrameSelected();
}

bool BattleHotkeys::ActsOnReturn() const {
  if (_aimedAt) return true;
  ITarget* const selected = Selected();
  return selected && CanActOn(*selected);
}

// While the player is using the keyboard, frames the slot or the item that the next key applies to.
void BattleHotkeys::FrameSelected() const {
  if (_args.input.LastInputDevice() != InputDevice::Keys) return;
  if (_aimedAt) return ui::keys::MarkReturnTarget(ScreenBoundsOf(*_aimedAt));
  const ITarget* const selected = Selected();
  if (!selected) return;

  // The frame is drawn over everything, so it ends where the details cover a long ship.
  Bounds frame = ScreenBoundsOf(*selected);
  const Bounds details = ui::Rect::Of(dynamic_cast<Component&>(_args.details).GameObject()).ScreenBox();
  const bool isPartlyCovered = frame.Overlaps(details) && frame.min.x < details.min.x;
  if (isPartlyCovered) frame.max.x = details.min.x;
  ui::keys::MarkReturnTarget(frame);
}

static SceneObject& ObjectOf(IButton& button) { return dynamic_cast<Component&>(button).GameObject(); }

// Moves a wide key cap above its button, where it doesn't hide the icon, or below it if there is no room above.
static void MoveOffIcon(SceneObject& cap, SceneObject& button) {
  constexpr float width = 104, above = -34, below = 106;  // in display units, from the button's upper left corner
  constexpr float topOfScreen = 0.95f;                    // fraction of the screen's height
  const float upperEdge = ui::Rect::Of(button).ScreenBox().max.y;
  const bool isAtTopOfScreen = upperEdge > topOfScreen * static_cast<float>(Screen::Current().height);
  ui::Rect& rect = ui::Rect::Of(cap);
  rect.left = 0;
  rect.width = width;
  rect.top = isAtTopOfScreen ? below : above;
}

void BattleHotkeys::PutKeyCap(SceneObject& button, KeyCode key) {
  if (key == keys::None) return;
  SceneObject& cap = Templates::Clone(Templates::Load("BattleScene/Hud/KeyCap"), button);
  const std::string name = keys::ShortNameOf(key);
  cap.GetBelow<ui::Text>().SetText(name);
  const bool isWide = name.size() > 2;
  if (isWide) MoveOffIcon(cap, button);
  cap.SetActive(true);
  _keyCaps.push_back(&cap);
}

// Shows the key caps once the player has pressed a key, and keeps them, because many players also use the mouse.
void BattleHotkeys::ShowKeyCaps() {
  _areKeysUsed |= _args.input.LastInputDevice() == InputDevice::Keys;
  const bool shouldShow = _areKeysUsed && _args.hotkeyFilter.IsMatch();
  if (shouldShow && _keyCaps.empty()) PutFixedKeyCaps();
  if (shouldShow) PutKeyCapsOnOpenMenu();
  if (shouldShow == _areCapsShown) return;
  _areCapsShown = shouldShow;
  for (SceneObject* cap : _keyCaps) cap->SetActive(shouldShow);
}

void BattleHotkeys::PutKeyCapsOnOpenMenu() {
  const std::vector<IBuildableButton*> cards = _args.buildMenu.ShownButtons();
  if (cards.empty()) return;
  const bool hasCaps = std::ranges::find(_firstCardsWithCaps, cards.front()) != _firstCardsWithCaps.end();
  if (hasCaps) return;

  _firstCardsWithCaps.push_back(cards.front());
  const std::array<KeyCode, 5> keys = FindMenuKeys(cards);
  for (size_t i = 0; i < std::min(cards.size(), keys.size()); ++i) PutKeyCap(ObjectOf(*cards[i]), keys[i]);
}

void BattleHotkeys::PutFixedKeyCaps() {
  for (const auto& [key, category] : CategoryKeys()) {
    IBuildingCategoryButton* const button = _args.buildMenu.GetBuildingCategoryButton(category);
    if (button) PutKeyCap(ObjectOf(*button), key);
  }

  const data::HotkeysModel& hotkeys = _args.hotkeys;
  const NavigationButtonsPanel& views = _args.navigationButtons;
  PutKeyCap(views.PlayerCruiserButton(), hotkeys.PlayerCruiser);
  PutKeyCap(views.OverviewButton(), hotkeys.Overview);
  PutKeyCap(views.EnemyCruiserButton(), hotkeys.EnemyCruiser);
  for (const auto& [button, key] : _args.details.KeysOfButtons()) {
    if (IsFree(key)) PutKeyCap(button, key);
  }

  if (!_args.canChangeSpeed) return;
  PutKeyCap(ObjectOf(_args.speeds.PauseButton()), hotkeys.PauseSpeed);
  PutKeyCap(ObjectOf(_args.speeds.SlowMotionButton()), hotkeys.SlowMotion);
  PutKeyCap(ObjectOf(_args.speeds.NormalSpeedButton()), hotkeys.NormalSpeed);
  PutKeyCap(ObjectOf(_args.speeds.FastForwardButton()), hotkeys.FastForward);
}

}  // namespace warfleet::battle
