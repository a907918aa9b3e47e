#include "battle/scene/waiting_marks.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/monitors.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/build_menu.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/item_facts.h"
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
  fields.Add("picture", picture).Child("Picture").Optional();
  fields.Add("name", name).Child("Words/Name").Optional();
  fields.Add("caption", caption).Child("Words/Caption").Optional();
  fields.Add("advice", advice).Child("Words/Advice").Optional();
  fields.Add("icon", icon).Child("Icon");
  fields.Add("tail", tail).Child("Tail").Optional();
  fields.Add("waitingLook", waitingLook).Child("Waiting").Optional();
  fields.Add("readyLook", readyLook).Child("Ready").Optional();
  fields.Add("hourglass", hourglassIcon);
  fields.Add("factory", factoryIcon);
  fields.Add("tip", tip).Child(".");
}

void WaitingMark::PointAt(float x) {
  ui::Rect& rect = ui::Rect::Of(*tail);
  const float furthest = (ui::Rect::Of(GameObject()).Size().x - rect.Size().x) / 2;
  tail->SetActive(std::abs(x) <= furthest);
  rect.SetOffset({x, 0});
}

static std::string KeyOf(WaitingMark::Cause cause) { return "BattleScene/Waits/" + std::string(NameOf(cause)); }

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

void WaitingMark::Show(const Reason& reason) {
  const IDroneConsumer* const consumer = waitingBuilding->DroneConsumer();
  const int numOfDronesRequired = consumer ? consumer->NumOfDronesRequired() : 0;
  const Shown shown{.building = waitingBuilding, .reason = reason, .numOfDronesRequired = numOfDronesRequired};
  if (_shown == shown) return;
  _shown = shown;

  // The texts say either where the builders are or how many are needed.
  const IBuilding* const busy = reason.busyBuilding;
  const std::string detail = busy ? busy->Name() : std::to_string(numOfDronesRequired);
  const bool isReady = reason.cause == Cause::NoUnit;
  icon->SetSprite(isReady ? factoryIcon : hourglassIcon);
  if (readyLook) {
    GameObject().Get<ui::ButtonLook>().LookLike(isReady ? *readyLook : *waitingLook);
    icon->SetColour(isReady ? ui::DarkInk : ui::Brass);
  }
  tip->SetText(texts::Fill(texts::Find(KeyOf(reason.cause) + "Tip"), {detail}));
  if (caption) ShowWords(detail);
}

void WaitingMark::ShowWords(const std::string& detail) {
  const Reason& reason = _shown->reason;
  std::string why = texts::Fill(texts::Find(KeyOf(reason.cause)), {detail});
  if (reason.busyWaitsFor) why += "\n" + texts::Find(KeyOf(*reason.busyWaitsFor));
  name->SetText(waitingBuilding->Name());
  caption->SetText(why);
  advice->SetText(texts::Find(AdviceOn(reason.cause)));
  picture->look = LookOf(waitingBuilding->GetFaction());
  picture->shows = &TemplateOf(*waitingBuilding);
}

void WaitingMarks::AddFields(Fields& fields) {
  fields.Add("mark", mark);
  fields.Add("callOut", callOut);
  fields.Add("labels", labels);
  fields.Add("callOutGivesWayTo", callOutGivesWayTo);
  fields.Add("buildMenu", buildMenu);
  fields.Add("notice", notice);
}

void WaitingMarks::Initialise(const ICruiser& cruiser, IPlayerCommands& commands, IUIManager& uiManager,
                              ISingleSoundPlayer& soundPlayer) {
  _cruiser = &cruiser;
  _commands = &commands;
  _uiManager = &uiManager;
  _soundPlayer = &soundPlayer;
  callOut->Initialise(soundPlayer, [this] { Press(*callOut); });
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

WaitingMark& WaitingMarks::MarkOf(IBuilding& building) {
  if (WaitingMark* const shown = FindMark(&building)) return *shown;
  WaitingMark* const unused = FindMark(nullptr);
  WaitingMark& chosen = unused ? *unused : AddMark();
  chosen.waitingBuilding = &building;
  chosen.waitedForS = 0;
  return chosen;
}

WaitingMark* WaitingMarks::FindMark(const IBuilding* building) const {
  const auto found = std::ranges::find(_marks, building, &WaitingMark::waitingBuilding);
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
  _takenAreas.clear();  // UpdateMark adds its mark's area
  for (IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    if (Waits(*building)) UpdateMark(*building);
  }

  const IBuilding* const quickest = FindQuickestToBuild();
  const WaitingMark* const itsMark = quickest ? FindMark(quickest) : nullptr;
  UpdateReminder(itsMark);
  UpdateCallOut(itsMark);
}

void WaitingMarks::FreeUnneededMarks() {
  const std::vector<IBuilding*>& buildings = _cruiser->BuildingMonitor().AliveBuildings();
  for (WaitingMark* existing : _marks) {
    const IBuilding* const building = existing->waitingBuilding;
    const bool isAlive = building && std::ranges::find(buildings, building) != buildings.end();
    if (isAlive && Waits(*building)) continue;
    existing->waitingBuilding = nullptr;
    existing->GameObject().SetActive(false);
  }
}

void WaitingMarks::UpdateMark(IBuilding& building) {
  constexpr float delayInS = 0.6f;  // many buildings get builders right away, and need no mark
  WaitingMark& itsMark = MarkOf(building);
  itsMark.waitedForS += GetScene().GetClock().UnscaledDeltaTime();
  itsMark.Show(FindReason(building));

  const bool isShown = itsMark.waitedForS > delayInS && !labels->IsActive();
  itsMark.GameObject().SetActive(isShown);
  if (isShown) Place(itsMark);
}

// Shows the call-out for the building with this mark, unless the player is reading something else, is choosing what the
// factory builds next, or doesn't see the building.
void WaitingMarks::UpdateCallOut(const WaitingMark* quickest) {
  const bool isMarked = quickest && quickest->GameObject().IsActive();
  const bool isChoosing = isMarked && quickest->IsAboutLaunch() && buildMenu->OffersUnits();
  const bool isShown = isMarked && !isChoosing && IsInView(*quickest) && !notice->IsShown() &&
                       std::ranges::none_of(callOutGivesWayTo, &SceneObject::IsActive);
  if (!isShown) return HideCallOut();
  callOut->GameObject().SetActive(true);
  callOut->waitingBuilding = quickest->waitingBuilding;
  const WaitingMark::Reason reason = FindReason(*quickest->waitingBuilding);
  callOut->Show(reason);
  _awaitedBuilding.SetValue(reason.busyBuilding);
}

void WaitingMarks::HideCallOut() {
  callOut->GameObject().SetActive(false);
  _awaitedBuilding.SetValue(nullptr);
}

// The call-out isn't a part of this object, so it would stay.
void WaitingMarks::OnSwitchedOff() { HideCallOut(); }

bool WaitingMarks::IsInView(const WaitingMark& shown) const {
  return ui::Rect::Of(GameObject()).Box().Contains(ui::Rect::Of(shown.GameObject()).Offset());
}

void WaitingMarks::UpdateReminder(const WaitingMark* quickest) {
  constexpr float intervalInS = 6;
  const bool couldCall = _canCall;
  _canCall = quickest && quickest->CanCall();
  if (!_canCall) {
    _sinceReminderInS = 0;
    if (couldCall) _reminderObsolete.Raise();
    return;
  }
  _sinceReminderInS += GetScene().GetClock().DeltaTime();
  if (_sinceReminderInS < intervalInS) return;
  _sinceReminderInS = 0;
  _reminderDue.Raise();
}

// Returns the waiting building that would be finished soonest, because calling builders there helps soonest. Factories
// that aren't waiting for builders come last. Among equals, returns the one ordered last.
IBuilding* WaitingMarks::FindQuickestToBuild() const {
  IBuilding* quickest = nullptr;
  std::pair<bool, float> leastRank;
  for (IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    if (!Waits(*building)) continue;
    const bool comesLast = !WaitsForBuilders(*_cruiser, *building);
    const std::pair rank(comesLast, building->CostInDroneS());  // false ranks before true
    if (!quickest || rank <= leastRank) {                       // <=, so that the last of several equals wins
      quickest = building;
      leastRank = rank;
    }
  }
  return quickest;
}

static WaitingMark::Cause CauseOfNoRoom(const IFactory& factory) {
  const bool launchesAircraft = factory.GetUnitCategory() == UnitCategory::Aircraft;
  return launchesAircraft ? WaitingMark::Cause::NoSky : WaitingMark::Cause::NoRoom;
}

WaitingMark::Reason WaitingMarks::FindReason(const IBuilding& waiting) const {
  using Cause = WaitingMark::Cause;
  if (WaitsForBuilders(*_cruiser, waiting)) return FindWhyNobodyBuilds(waiting);

  const auto& factory = dynamic_cast<const IFactory&>(waiting);  // other buildings only ever wait for builders
  const LaunchTrouble trouble = factory.GetLaunchTrouble();
  if (trouble == LaunchTrouble::None) return {Cause::NoUnit};
  if (trouble == LaunchTrouble::UnderFire) return {Cause::UnderFire};
  return {CauseOfNoRoom(factory)};
}

// Returns why the builders at this building do nothing, or nullopt if they are working. A factory without room for its
// next unit keeps its builders.
static std::optional<WaitingMark::Cause> FindWhyBuildersAreIdle(const IBuilding& busy) {
  const auto* const factory = dynamic_cast<const IFactory*>(&busy);
  if (!factory || factory->GetLaunchTrouble() != LaunchTrouble::NoRoom) return {};
  return CauseOfNoRoom(*factory);
}

// Returns the largest number of builders on one job, which may be a repair instead of a building.
static int FindMostBuilders(const IDroneManager& drones) {
  int most = 0;
  for (const IDroneConsumer* work : drones.DroneConsumers().Items()) most = std::max(most, work->NumOfDrones());
  return most;
}

// Returns where most builders are working instead, or that the cruiser has too few. In a tie, names the building
// ordered first, because a guest's device doesn't know which one has priority.
WaitingMark::Reason WaitingMarks::FindWhyNobodyBuilds(const IBuilding& waiting) const {
  using Cause = WaitingMark::Cause;
  const IDroneManager& drones = _cruiser->DroneManager();
  const bool canBeBuilt = waiting.DroneConsumer()->NumOfDronesRequired() <= drones.NumOfDrones();
  if (!canBeBuilt) return {Cause::Missing};

  const int mostBuilders = FindMostBuilders(drones);
  if (mostBuilders == 0) return {Cause::Nobody};

  const std::vector<IBuilding*>& buildings = _cruiser->BuildingMonitor().AliveBuildings();
  const auto busiest = std::ranges::find_if(buildings, [mostBuilders](const IBuilding* building) {
    return building->DroneConsumer() && building->DroneConsumer()->NumOfDrones() == mostBuilders;
  });
  if (busiest == buildings.end()) return {Cause::Repair};  // no building has that many, so they must be repairing
  return {Cause::Building, *busiest, FindWhyBuildersAreIdle(**busiest)};
}

void WaitingMarks::Press(WaitingMark& pressed) {
  if (!pressed.waitingBuilding) return;
  if (pressed.IsAboutLaunch()) {
    _uiManager->HideItemDetails();  // closes the details of any other item
    _uiManager->ShowFactoryUnits(dynamic_cast<IFactory&>(*pressed.waitingBuilding));
  } else if (pressed.NeedsMoreBuilders()) {
    _uiManager->SelectBuildingGroup(BuildingCategory::Factory);
  } else {
    // Hides the mark immediately: a guest's builders arrive a moment later, and a second press would call all of them.
    MarkOf(*pressed.waitingBuilding).waitedForS = 0;
    _reminderObsolete.Raise();
    _commands->ToggleDroneFocus(*pressed.waitingBuilding);
  }
}

void WaitingMarks::Place(WaitingMark& shown) {
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return;
  ui::Rect& rect = ui::Rect::Of(shown.GameObject());
  const float scale = FindScale(*camera);
  const Vector2 size = rect.Size() * scale;
  const Vector2 top = FindTop(*shown.waitingBuilding, *camera);
  const Bounds area = FindArea(top.x);
  const Vector2 middle = FindRoom(FindPlaceAbove(top, size, area), size, area);

  _takenAreas.push_back(Bounds::Around(middle, size));
  rect.SetOffset(middle);
  shown.GameObject().scale = {scale, scale};
  shown.PointAt((top.x - middle.x) / scale);
  FadeWhereInTheWay(shown);
}

// Returns how large the marks are. They shrink in wider views, but less on a small screen.
float WaitingMarks::FindScale(const Camera& camera) const {
  constexpr float leastScale = 0.65f;
  const float unitsPerMetreAtFullSize = Device::Current().isHandheld ? 26 : 40;
  const float unitsPerMetre = UnitsPerMetre(ui::Rect::Of(GameObject()), camera);
  return Clamp(unitsPerMetre / unitsPerMetreAtFullSize, leastScale, 1);
}

// Returns the part of the display that the mark of a building at `x` may cover, in display units. Notices are shown
// only in the middle. Elsewhere, marks may reach up to the bar, because lower ones would hide the cruiser in a phone's
// widest view.
Bounds WaitingMarks::FindArea(float x) const {
  constexpr float upperBar = 124, barWithNotices = 200, notices = 840;
  Bounds area = ui::Rect::Of(GameObject()).Box();
  const bool isBelowNotices = std::abs(x - area.Centre().x) < notices / 2;
  area.max.y -= isBelowNotices ? barWithNotices : upperBar;
  return area;
}

// Returns the place at which the building's mark points, in display units. It is below the building's highest parts,
// such as a crane, so that the mark doesn't cover a neighbour that stands higher.
Vector2 WaitingMarks::FindTop(const IBuilding& building, const Camera& camera) const {
  constexpr float shareOfHeight = 0.65f;
  const Vector2 top = building.Position() + Vector2{0, shareOfHeight * building.Size().y};
  return ui::Rect::Of(GameObject()).FromScreen(camera.WorldToScreen(top));
}

// Returns the middle of a mark whose tail points at the top of a building. On the tallest buildings, the mark sits
// lower, so that it stays within the area.
Vector2 WaitingMarks::FindPlaceAbove(Vector2 top, Vector2 size, const Bounds& area) {
  const Vector2 halfSize = size / 2;
  const float tail = size.y / 4;  // how far it sticks out
  const float y = std::min(top.y + tail + halfSize.y, area.max.y - halfSize.y);

  const bool isBuildingInView = top.x > area.min.x && top.x < area.max.x;
  if (!isBuildingInView) return {top.x, y};  // the mark stays with its building
  return {Clamp(top.x, area.min.x + halfSize.x, area.max.x - halfSize.x), y};
}

// Returns the area of an earlier mark that a mark of this size would overlap, or null.
const Bounds* WaitingMarks::FindOverlapped(Vector2 middle, Vector2 size) const {
  const auto overlaps = [middle, size](const Bounds& other) {
    constexpr float tolerance = 0.5f;  // otherwise, marks that were just moved apart would still overlap
    const Vector2 distance = middle - other.Centre(), leastDistance = (size + other.Size()) / 2;
    return std::abs(distance.x) <= leastDistance.x - tolerance && std::abs(distance.y) <= leastDistance.y - tolerance;
  };
  const auto found = std::ranges::find_if(_takenAreas, overlaps);
  return found == _takenAreas.end() ? nullptr : &*found;
}

// Moves the mark above any marks that it overlaps, or to their right if there is no room above.
Vector2 WaitingMarks::FindRoom(Vector2 middle, Vector2 size, const Bounds& area) const {
  while (const Bounds* const other = FindOverlapped(middle, size)) {
    const Vector2 distance = (size + other->Size()) / 2;  // at which the marks touch
    const float above = other->Centre().y + distance.y, toTheRight = other->Centre().x + distance.x;
    if (above + size.y / 2 <= area.max.y) {
      middle.y = above;
    } else {
      middle.x = toTheRight;
    }
    if (middle.x > area.max.x) break;  // out of view
  }
  return middle;
}

void WaitingMarks::FadeWhereInTheWay(WaitingMark& shown) const {
  constexpr float alphaOverSlot = 0.3f, alphaOverConstruction = 0.6f;
  ui::CanvasGroup& group = shown.GameObject().Get<ui::CanvasGroup>();
  const Bounds box = ui::Rect::Of(shown.GameObject()).ScreenBox();
  const bool hidesSlot = HidesHighlightedSlot(box);
  group.blocksPointer = !hidesSlot;
  if (hidesSlot) {
    group.alpha = alphaOverSlot;
  } else if (HidesConstruction(box)) {
    group.alpha = alphaOverConstruction;
  } else {
    group.alpha = 1;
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
  constexpr Vector2 toMiddle{0, 1.4f};  // from a slot to the middle of its future building
  const Camera& camera = *Camera::Main(GetScene());
  for (const SlotType type : {SlotType::Utility, SlotType::Mast, SlotType::Bow, SlotType::Platform, SlotType::Deck}) {
    for (const ISlot* slot : _cruiser->SlotAccessor().GetFreeSlots(type)) {
      const bool isHighlighted = slot->IsVisible();
      if (isHighlighted && box.Contains(camera.WorldToScreen(slot->Position() + toMiddle))) return true;
    }
  }
  return false;
}

}  // namespace warfleet::battle
