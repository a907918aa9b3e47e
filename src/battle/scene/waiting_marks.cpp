#include "battle/scene/waiting_marks.h"

#include "battle/battle_context.h"
#include "battle/buildables/health_bar.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/hulls/monitors.h"
#include "battle/i_ui_manager.h"
#include "engine/base/device.h"
#include "engine/base/enums.h"
#include "engine/drawing/camera.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::battle {

static const RegisterComponents<WaitingMark, WaitingMarks> registered;

void WaitingMark::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("words", words).Child("Words");
  fields.Add("caption", caption).Child("Words/Caption");
  fields.Add("advice", advice).Child("Words/Advice");
  fields.Add("icon", icon).Child("Icon");
  fields.Add("hourglass", hourglass);
  fields.Add("factory", factory);
  fields.Add("sizeWithWords", sizeWithWords);
  fields.Add("sizeWithout", sizeWithout);
  fields.Add("tip", tip).Child(".");
}

void WaitingMark::ShowWords(bool inWords) {
  words->SetActive(inWords);
  ui::Rect::Of(GameObject()).SetSize(inWords ? sizeWithWords : sizeWithout);
}

static const char* AdviceOn(WaitingMark::Cause cause) {
  using Cause = WaitingMark::Cause;
  switch (cause) {
    case Cause::Missing: return "BattleScene/Waits/BuildBay";
    case Cause::NoUnit: return "BattleScene/Waits/ChooseUnit";
    case Cause::NoRoom:
    case Cause::UnderFire:
    case Cause::NoSky: return "BattleScene/Waits/ChooseOther";
    default: return "BattleScene/Waits/Call";
  }
}

void WaitingMark::Show(Cause cause, const IBuilding* building) {
  const IDroneConsumer* const builders = waits->DroneConsumer();  // for a factory, the builders of its unit
  const Shown shown{cause, building, builders ? builders->NumOfDronesRequired() : 0};
  if (_shown == shown) return;
  _shown = shown;

  const std::string about = building ? building->Name() : std::to_string(shown.numOfDronesRequired);
  const std::string key = "BattleScene/Waits/" + std::string(NameOf(cause));
  caption->SetText(texts::Fill(texts::Find(key), {about}));
  icon->SetSprite(cause == Cause::NoUnit ? factory : hourglass);
  advice->SetText(texts::Find(AdviceOn(cause)));
  tip->SetText(texts::Fill(texts::Find(key + "Tip"), {about}));
}

void WaitingMarks::AddFields(Fields& fields) {
  fields.Add("mark", mark);
  fields.Add("givesWayTo", givesWayTo).Optional();
}

void WaitingMarks::Initialise(const ICruiser& cruiser, IPlayerCommands& commands, IUIManager& uiManager,
                              ISingleSoundPlayer& soundPlayer) {
  _cruiser = &cruiser;
  _commands = &commands;
  _uiManager = &uiManager;
  _soundPlayer = &soundPlayer;
}

// Returns whether a building, or the unit in a factory, is waiting for builders. Returns false if a factory has no room
// for its units or they are shot before they are finished, because more builders wouldn't help.
static bool WaitsForBuilders(const ICruiser& cruiser, const IBuilding& building) {
  const auto* const factory = dynamic_cast<const IFactory*>(&building);
  const bool launches = factory && factory->UnitWrapper();
  if (launches && (!factory->UnitUnderConstruction() || factory->GetLaunchTrouble() != LaunchTrouble::None))
    return false;
  const IDroneConsumer* const consumer = building.DroneConsumer();
  return consumer && consumer->State() == DroneConsumerState::Idle &&
         cruiser.DroneManager().HasDroneConsumer(*consumer);
}

bool WaitingMarks::Waits(const ICruiser& cruiser, const IBuilding& building) {
  const auto* const factory = dynamic_cast<const IFactory*>(&building);
  return WaitsForBuilders(cruiser, building) || (factory && factory->GetLaunchTrouble() != LaunchTrouble::None);
}

// Returns whether this is a finished factory without a chosen unit. Always false in the tutorial, which guides the
// player itself.
bool WaitingMarks::HasNoUnit(const IBuilding& building) const {
  const auto* const factory = dynamic_cast<const IFactory*>(&building);
  return factory && factory->GetBuildableState() == BuildableState::Completed && !factory->UnitWrapper() &&
         _cruiser->FactoryProvider().Context().rules.mode != GameMode::Tutorial;
}

WaitingMark& WaitingMarks::MarkOf(const IBuilding& building) {
  if (WaitingMark* const shown = FindMark(&building)) return *shown;
  WaitingMark* const unused = FindMark(nullptr);
  WaitingMark& chosen = unused ? *unused : AddMark();
  chosen.waits = &building;
  chosen.seconds = 0;
  return chosen;
}

WaitingMark* WaitingMarks::FindMark(const IBuilding* building) const {
  const auto found = std::ranges::find(_marks, building, &WaitingMark::waits);
  return found == _marks.end() ? nullptr : *found;
}

WaitingMark& WaitingMarks::AddMark() {
  WaitingMark& added = Templates::Clone(*mark.root, GameObject()).Get<WaitingMark>();
  added.GameObject().name = "Waits";
  added.Initialise(*_soundPlayer, [this, &added] { Press(added); });
  _marks.push_back(&added);
  return added;
}

void WaitingMarks::ShowLate(float) {
  if (!_cruiser) return;
  FreeUnneededMarks();
  const IBuilding* const quickest = FindQuickestToBuild();
  if (!quickest) return UpdateReminder(nullptr);

  _placed.clear();
  // The mark with words comes first, so that the other marks make room for it.
  const WaitingMark& markWithWords = ShowMark(*quickest, true);
  UpdateReminder(&markWithWords);
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    if (building != quickest && Waits(*building)) ShowMark(*building, false);
  }
}

void WaitingMarks::FreeUnneededMarks() {
  const std::vector<IBuilding*>& buildings = _cruiser->BuildingMonitor().AliveBuildings();
  for (WaitingMark* shown : _marks) {
    const bool isAlive = shown->waits && std::ranges::find(buildings, shown->waits) != buildings.end();
    const bool stillWaits = isAlive && Waits(*shown->waits);
    if (!stillWaits) shown->waits = nullptr;
    shown->GameObject().SetActive(stillWaits);
  }
}

WaitingMark& WaitingMarks::ShowMark(const IBuilding& building, bool inWords) {
  constexpr float delayInS = 0.6f;  // many buildings get builders right away, and need no mark
  WaitingMark& shown = MarkOf(building);
  shown.ShowWords(inWords);
  shown.seconds += GetScene().GetClock().UnscaledDeltaTime();
  ShowCause(shown);

  const bool givesWay = givesWayTo && givesWayTo->IsActive();
  const bool isShown = shown.seconds > delayInS && !givesWay;
  shown.GameObject().SetActive(isShown);
  if (isShown) Place(shown);
  return shown;
}

void WaitingMarks::UpdateReminder(const WaitingMark* quickest) {
  constexpr float intervalInS = 6;
  const bool canCall = quickest && quickest->CanCall();
  const bool couldCall = std::exchange(_couldCall, canCall);
  if (couldCall && !canCall) _callNotNeeded.Raise();

  _uncalledFor = canCall ? _uncalledFor + GetScene().GetClock().DeltaTime() : 0;
  if (_uncalledFor < intervalInS) return;
  _uncalledFor = 0;
  _callNeeded.Raise();
}

// Returns the waiting building that would be finished soonest, because builders are worth most there. A factory that
// isn't waiting for builders has a low priority. Among equals, returns the one ordered last.
const IBuilding* WaitingMarks::FindQuickestToBuild() const {
  constexpr float lowPriority = 1e6f;
  const IBuilding* quickest = nullptr;
  float leastEffort = 0;
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    if (!Waits(*building)) continue;
    const float effort = building->CostInDroneS() + (WaitsForBuilders(*_cruiser, *building) ? 0 : lowPriority);
    if (!quickest || effort <= leastEffort) {
      quickest = building;
      leastEffort = effort;
    }
  }
  return quickest;
}

static WaitingMark::Cause FindLaunchCause(const IFactory& factory) {
  if (factory.GetLaunchTrouble() == LaunchTrouble::UnderFire) return WaitingMark::Cause::UnderFire;
  const bool flies = factory.GetUnitCategory() == UnitCategory::Aircraft;
  return flies ? WaitingMark::Cause::NoSky : WaitingMark::Cause::NoRoom;
}

void WaitingMarks::ShowCause(WaitingMark& shown) const {
  using Cause = WaitingMark::Cause;
  const IBuilding& waiting = *shown.waits;
  if (!Waits(*_cruiser, waiting)) return shown.Show(Cause::NoUnit);
  if (!WaitsForBuilders(*_cruiser, waiting)) {
    return shown.Show(FindLaunchCause(dynamic_cast<const IFactory&>(waiting)));
  }

  const IDroneManager& drones = _cruiser->DroneManager();
  const bool canBeBuilt = waiting.DroneConsumer()->NumOfDronesRequired() <= drones.NumOfDrones();
  if (!canBeBuilt) return shown.Show(Cause::Missing);
  int mostBuilders = 0;
  for (const IDroneConsumer* consumer : drones.DroneConsumers().Items()) {
    mostBuilders = std::max(mostBuilders, consumer->NumOfDrones());
  }
  if (mostBuilders == 0) return shown.Show(Cause::Nobody);

  // In a tie, names the building ordered first, because a guest's device doesn't know which one has priority.
  const std::vector<IBuilding*>& buildings = _cruiser->BuildingMonitor().AliveBuildings();
  const auto busyBuilding = std::ranges::find_if(buildings, [mostBuilders](const IBuilding* building) {
    return building->DroneConsumer() && building->DroneConsumer()->NumOfDrones() == mostBuilders;
  });
  if (busyBuilding == buildings.end()) {
    shown.Show(Cause::Repair);
  } else {
    shown.Show(Cause::Building, *busyBuilding);
  }
}

void WaitingMarks::Press(WaitingMark& pressed) {
  if (!pressed.waits) return;
  IBuilding& waiting = const_cast<IBuilding&>(*pressed.waits);
  if (pressed.IsAboutLaunch()) {
    _uiManager->HideItemDetails();  // closes the details of any other item
    _uiManager->ShowFactoryUnits(dynamic_cast<IFactory&>(waiting));
  } else if (pressed.NeedsMoreBuilders()) {
    _uiManager->SelectBuildingGroup(BuildingCategory::Factory);
  } else {
    // Hides the mark at once: a guest's builders arrive a moment later, and a second press would call all of them.
    pressed.seconds = 0;
    _callNotNeeded.Raise();
    _commands->ToggleDroneFocus(waiting);
  }
}

// Places the mark above the building's health bar, and shrinks it in wider views. On the tallest buildings, the mark
// sits lower, so that the bar at the top of the display doesn't hide it.
void WaitingMarks::Place(WaitingMark& shown) {
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return;
  const ui::Rect& display = ui::Rect::Of(GameObject());
  const float unitsPerMetre = camera->PixelsPerMetre() / std::max(0.01f, display.PixelsPerUnit());
  const float unitsAtFullSize = Device::Current().isHandheld ? 26 : 40;  // marks are larger on a small screen
  const float scale = Clamp(unitsPerMetre / unitsAtFullSize, 0.65f, 1);
  ui::Rect& rect = ui::Rect::Of(shown.GameObject());
  const Vector2 size = rect.Size() * scale;

  constexpr float upperBar = 124;
  Bounds seen = display.Box();
  seen.max.y -= upperBar;
  const Vector2 top = shown.waits->Position() + Vector2{0, shown.waits->HealthBar().Offset().y + 0.3f};
  Vector2 middle = display.FromScreen(camera->WorldToScreen(top)) + Vector2{0, size.y / 2};
  middle.y = std::min(middle.y, seen.max.y - size.y / 2);
  const bool isInView = middle.x > seen.min.x && middle.x < seen.max.x;
  if (isInView) middle.x = Clamp(middle.x, seen.min.x + size.x / 2, seen.max.x - size.x / 2);
  middle = FindRoom(middle, size, seen);

  _placed.push_back(Bounds::Around(middle, size));
  rect.SetOffset(middle);
  shown.GameObject().scale = {scale, scale};
  FadeWhereInTheWay(shown);
}

void WaitingMarks::FadeWhereInTheWay(WaitingMark& shown) const {
  ui::CanvasGroup& group = shown.GameObject().Get<ui::CanvasGroup>();
  const Bounds box = ui::Rect::Of(shown.GameObject()).ScreenBox();
  const bool hidesSlot = HidesHighlightedSlot(box);
  group.blocksPointer = !hidesSlot;
  if (hidesSlot) {
    group.alpha = 0.3f;
  } else if (HidesConstruction(box)) {
    group.alpha = 0.6f;
  } else {
    group.alpha = 1;
  }
}

// Moves the mark above any marks that it overlaps, or next to them if there is no room above.
Vector2 WaitingMarks::FindRoom(Vector2 middle, Vector2 size, const Bounds& seen) const {
  const auto isInTheWay = [&](const Bounds& other) {
    constexpr float rounding = 0.5f;  // otherwise, a mark that was just moved next to another would move again, forever
    const Vector2 between = middle - other.Centre(), apart = (size + other.Size()) / 2;
    return std::abs(between.x) <= apart.x - rounding && std::abs(between.y) <= apart.y - rounding;
  };
  while (true) {
    const auto other = std::ranges::find_if(_placed, isInTheWay);
    if (other == _placed.end()) return middle;
    const Vector2 beyond = other->Centre() + (size + other->Size()) / 2;
    if (beyond.y + size.y / 2 <= seen.max.y) {
      middle.y = beyond.y;
    } else {
      middle.x = beyond.x;
    }
    if (middle.x > seen.max.x) return middle;
  }
}

// Returns whether the mark hides a building under construction, which the player wants to watch.
bool WaitingMarks::HidesConstruction(const Bounds& box) const {
  const Camera& camera = *Camera::Main(GetScene());
  return std::ranges::any_of(_cruiser->BuildingMonitor().AliveBuildings(), [&](const IBuilding* building) {
    const Vector2 middle = building->Position() + Vector2{0, building->Size().y / 2};
    return building->GetBuildableState() == BuildableState::InProgress && box.Contains(camera.WorldToScreen(middle));
  });
}

// Returns whether the mark hides a highlighted slot, where the player is about to build.
bool WaitingMarks::HidesHighlightedSlot(const Bounds& box) const {
  constexpr Vector2 toMiddle{0, 1.4f};
  const Camera& camera = *Camera::Main(GetScene());
  for (const SlotType type : {SlotType::Utility, SlotType::Mast, SlotType::Bow, SlotType::Platform, SlotType::Deck}) {
    for (const ISlot* slot : _cruiser->SlotAccessor().GetFreeSlots(type)) {
      if (slot->IsVisible() && box.Contains(camera.WorldToScreen(slot->Position() + toMiddle))) return true;
    }
  }
  return false;
}

}  // namespace warfleet::battle
