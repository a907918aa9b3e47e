/*
 * Turns the named points of a hull's drawing into slots and runs them from the player's tap to the
 * building's ruin. Loading clones a slot for each matching point. StaticInitialise then sorts the
 * slots and groups them by type, and Initialise, which relies on that order, gives them their
 * cruiser and neighbours. A click on a visible slot sends a construction order, and an outline can
 * preview the building until SetBuilding places the real one. When that building is destroyed, the
 * slot starts its ruin and becomes free at once or after a delay. The highlighter makes slots
 * visible by specification, and so decides which clicks count as orders.
 */
#include "battle/hulls/slots.h"

#include <fmt/format.h>

#include "battle/buildables/health_bar.h"
#include "battle/combat/effects.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/hulls/ruins.h"
#include "core/i_sound_players.h"
#include "engine/base/enums.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/particles.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<Slot, SlotWrapperController, SlotBoostFeedbackMonitor, PlacementOutline> registered;

// Copies the slot's mirroring and rotation to the building, moves it to the slot, and adapts its
// health bar to the side that the slot faces.
void BuildingPlacer::PlaceBuilding(IBuilding& building, const ISlot& slot) const {
  building.GameObject().SetWorldRotation(slot.GameObject().IsMirrored(), slot.GameObject().WorldRotation());
  building.SetPosition(FindSpawnPosition(building, slot));
  building.HealthBar().SetOffset(FindHealthBarOffset(building.HealthBar().Offset(), slot));
}

// Shifts the building so that its root point, rather than its origin, lands on the slot's
// placement point. The shift follows the slot's own axes, so it also holds on a tilted slot. A
// root point of (0, -0.5) puts the building 0.5 along the slot's Up().
Vector2 BuildingPlacer::FindSpawnPosition(const IBuilding& building, const ISlot& slot) {
  const Vector2 fromRoot = -building.PuzzleRootPoint();  // an offset, because templates and new buildings are at (0, 0)
  const SceneObject& place = slot.GameObject();
  return slot.BuildingPlacementPoint() + place.Up() * fromRoot.y + place.Right() * fromRoot.x;
}

Vector2 BuildingPlacer::FindHealthBarOffset(Vector2 offset, const ISlot& slot) {
  return slot.GameObject().IsMirrored() ? Vector2{-offset.x, offset.y} : offset;
}

void Slot::AddFields(Fields& fields) {
  fields.Add("type", type);
  fields.Add("buildingFunctionAffinity", buildingFunctionAffinity);
  fields.Add("direction", direction);
  fields.Add("index", index);
  fields.Add("slotImage", _slotImage).Child("SlotImage");
  fields.Add("placementPoint", _placementPoint).Child("BuildingPlacementPoint");
  fields.Add("placementFeedback", _placementFeedback).Child("SlotImage/BuildingPlacedFeedback").Optional();
  fields.Add("placementBeacon", _placementBeacon).Child("SlotImage/BuildingPlacementBeacon").Optional();
  fields.Add("outline", _outline).Child("Outline");
  fields.Add("ruin", _ruin).Child("Ruin");
}

// Throws on an unknown name instead of falling back to a default, so a misspelt point in a drawing
// stops the loading.
template <class T>
static T NamedValue(std::string_view name) {
  int64_t value = 0;
  if (!EnumNumber(NamesOf(T{}), name, value))
    throw std::invalid_argument("There is no kind of slot called \"" + std::string(name) + "\"");
  return static_cast<T>(value);
}

// Removes the text up to the next '-' and returns it.
static std::string TakeWord(std::string_view& text) {
  const std::string word(text.substr(0, text.find('-')));
  // Also drops the '-'. The last word has none after it, so the minimum keeps the length within
  // the text: for "1" it removes one character, not two.
  text.remove_prefix(std::min(text.size(), word.size() + 1));
  return word;
}

// The check for empty text is needed because all_of is true for an empty range. Signs and decimal
// points are refused too, so std::stof gets plain digits.
static bool IsNumber(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

// Reads the slot's type, its number and, if there is one, its function, as in "Deck-1" or "Deck-2-AntiAir".
void Slot::SetKind(std::string_view kind) {
  std::string_view rest = kind;
  const std::string typeName = TakeWord(rest);
  const std::string number = TakeWord(rest);
  // Without this check, "Deck-1-" would pass as "Deck-1", because the rest is empty for both once
  // the number has been taken.
  const bool hasEmptyFunction = kind.ends_with('-');  // as in "Deck-1-"
  if (!IsNumber(number) || hasEmptyFunction)
    throw std::invalid_argument("\"" + std::string(kind) + "\" is not a slot, such as \"Deck-1\"");

  type = NamedValue<SlotType>(typeName);
  index = std::stof(number);
  // After "Deck-2-AntiAir" has lost its first two words, the rest is "AntiAir". For "Deck-1" it is
  // empty, which makes the slot generic.
  buildingFunctionAffinity = rest.empty() ? BuildingFunction::Generic : NamedValue<BuildingFunction>(rest);
  const Picture* const marker = pictures::Find("marker-" + typeName);
  _slotImage->Get<SpriteRenderer>().sprite = marker;
  BoxCollider& collider = GameObject().Get<BoxCollider>();
  collider.size.x = std::max(collider.size.x, marker->box.Size().x);  // so that a press anywhere on the mark counts
}

// Must come before clicks, outlines and SetBuilding(nullptr), which all use the cruiser that is
// stored here. The slot starts out hidden, until something highlights it.
void Slot::Initialise(ICruiser& parentCruiser, std::vector<ISlot*> neighbouringSlots) {
  _parentCruiser = &parentCruiser;
  _neighbouringSlots = std::move(neighbouringSlots);
  if (SlotBoostFeedbackMonitor* const monitor = GameObject().FindBelow<SlotBoostFeedbackMonitor>())
    monitor->Initialise(*this);
  SetIsVisible(false);
}

Vector2 Slot::Size() const {
  const SpriteRenderer* const renderer = _slotImage->Find<SpriteRenderer>();
  return renderer ? renderer->WorldBounds().Size() : Vector2{1, 1};
}

// Puts a building here, or frees the slot if given null. Freeing leaves the ruin alone, so it goes
// on smoking until the next building clears it.
void Slot::SetBuilding(IBuilding* building) {
  // Stops listening to the previous building, so that its destruction can't affect a slot that has
  // moved on.
  _buildingDestroyed.End();
  if (building) {
    _ruin->Clear();
    BuildingPlacer().PlaceBuilding(*building, *this);
    _buildingDestroyed = building->Destroyed().Subscribe([this, building] { OnBuildingDestroyed(*building); });
  }
  // Comes after the placing, so that listeners to this value find the new building already in
  // position. It also comes before the highlighting below, so that the slot already counts as
  // empty there.
  _building.SetValue(building);
  if (building) return;

  // Highlights the slot, now that it is free, if the player is placing a building of its type.
  ISlotHighlighter& highlighter = _parentCruiser->SlotHighlighter();
  if (highlighter.AreHighlighted(type)) highlighter.HighlightAvailableSlotsCurrent();
}

// Starts the ruin first, while the building still stands in the slot and its parts can be read.
void Slot::OnBuildingDestroyed(const IBuilding& building) {
  IFactoryProvider& factories = _parentCruiser->FactoryProvider();
  _ruin->Fall(building, factories.PoolProviders().ExplosionPoolProvider());

  const float timeUntilFreeInS = factories.Context().rules.combat.slotReleaseDelayInS;
  if (timeUntilFreeInS <= 0) {
    SetBuilding(nullptr);  // so that listeners that are called after this one can already build here
    return;
  }
  // After this delay, another building may stand here. The destroyed one stays readable until its scene ends.
  GetScene().Defer(*this, timeUntilFreeInS, [this, &building] {
    // The slot may have changed hands during the delay. Comparing addresses makes sure that a
    // newer building isn't removed in place of the destroyed one.
    if (_building.Value() == &building) SetBuilding(nullptr);
  });
}

bool Slot::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click) return false;
  // Read once before the order is sent, so that the result stays the same even if the order
  // changes the slot's visibility.
  const bool isOffered = IsVisible();  // a hidden slot passes the click on to the cruiser
  if (isOffered && !HasOutline()) _parentCruiser->Commands().Construct(*this);  // ignores repeated taps
  const bool isFinger = event.pointer != PointerChange::Mouse;
  constexpr float secondsToIgnore = 0.5f;  // otherwise, a hasty second tap could build at the next slot
  if (isOffered && isFinger)
    ui::PointerRouter::Instance().AwaitSecondClick(GameObject(), event.position, secondsToIgnore);
  // Listeners hear of clicks on hidden slots as well, although those return false and order
  // nothing.
  _clicked.Raise();
  return isOffered;
}

void Slot::ShowPlacementBeacon(bool isShown) {
  if (_placementBeacon) _placementBeacon->SetActive(isShown);
}

// Shows or hides the slot's image together with the placement effect. Without such an effect no
// timer is started, and the image stays as it was set here.
void Slot::SetPlacementFeedbackActive(bool isActive) {
  _slotImage->SetActive(isActive);
  if (_placementBeacon) _placementBeacon->SetActive(false);
  if (!_placementFeedback) return;
  _placementFeedback->GameObject().SetActive(isActive);
  // The timer lasts as long as the effect does, and then gives the image back to the highlighting.
  GetScene().Defer(*this, _placementFeedback->duration, [this] { StopBuildingPlacementFeedback(); });
}

// Restores the image from _isLit instead of just hiding it, so a slot that was lit while the
// effect ran stays visible when it ends. HighlightAvailableSlots also calls this to cut the effect
// short.
void Slot::StopBuildingPlacementFeedback() {
  if (_placementFeedback) _placementFeedback->GameObject().SetActive(false);
  _slotImage->SetActive(_isLit);
}

void Slot::ShowOutline(const IBuildableWrapper<IBuilding>& ordered) {
  const IBuilding& building = ordered.Buildable();
  // This position is relative to the slot, so unlike FindSpawnPosition it needs no axes. With the
  // placement point at (0, 0.5) and the root point at (0.2, -0.3), the outline goes to (-0.2,
  // 0.8).
  _outline->Show(ordered.GameObject(), _placementPoint->at - building.PuzzleRootPoint());
  if (const AudioClip* const sound = building.PlacementSound()) {
    _parentCruiser->FactoryProvider().Sound().UISoundPlayer().PlaySound(*sound);
  }
}

// While this is true, OnPointer sends no further order for the slot. It turns false when the
// outline is hidden or its time runs out.
bool Slot::HasOutline() const { return _outline && _outline->GameObject().IsActive(); }
void Slot::HideOutline() { _outline->GameObject().SetActive(false); }

// Keeps a pointer to the ordered object, not a copy, so that object must exist for as long as the
// outline may be drawn. Showing it again restarts the countdown.
void PlacementOutline::Show(const SceneObject& ordered, Vector2 at) {
  constexpr float maxTimeInS = 2;  // in case the host has refused the order
  _ordered = &ordered;
  _remainingTimeInS = maxTimeInS;
  GameObject().at = at;
  GameObject().SetActive(true);
}

void PlacementOutline::ShowFrame(float deltaTime) {
  _remainingTimeInS -= deltaTime;
  if (_remainingTimeInS <= 0) GameObject().SetActive(false);
}

void PlacementOutline::Draw(Painter& painter) const {
  // Nothing has been ordered here before the first call of Show.
  if (!_ordered) return;
  painter.state.isPreview = true;
  painter.state.sky = {};
  painter.BranchAtOrigin(*_ordered);
}

void SlotBoostFeedbackMonitor::AddFields(Fields& fields) {
  fields.Add("singleBoostEffect", _singleBoostEffect).Child("SingleBoostEffect");
  fields.Add("doubleBoostEffect", _doubleBoostEffect).Child("DoubleBoostEffect");
}

// Both the building and the boosters decide the state, so a change of either one recalculates it.
// The last call sets the effects for what is already there.
void SlotBoostFeedbackMonitor::Initialise(ISlot& slot) {
  _slot = &slot;
  Listen(slot.Building().ValueChanged(), [this] { Update(); });
  Listen(slot.BoostProviders().CollectionChanged(), [this] { Update(); });
  Update();
}

// Boosters have no effect on an empty slot or on a building that can't be boosted. Two or more
// count as double, so a third one changes nothing here.
BoostState SlotBoostFeedbackMonitor::FindState(size_t numOfLocalBoosters, const IBuilding* building) {
  if (!building || !building->IsBoostable() || numOfLocalBoosters == 0) return BoostState::Off;
  return numOfLocalBoosters == 1 ? BoostState::Single : BoostState::Double;
}

// Sets both effects every time, so that a switch from single to double also turns the single one
// off.
void SlotBoostFeedbackMonitor::Update() {
  const BoostState state = FindState(_slot->BoostProviders().Count(), _slot->Building().Value());
  _singleBoostEffect->SetActive(state == BoostState::Single);
  _doubleBoostEffect->SetActive(state == BoostState::Double);
}

void SlotWrapperController::AddFields(Fields& fields) { fields.Add("slot", _slot).Main(); }

// Throws if the hull has too few slots. With this minimum, the player can place every building that they own.
static void CheckSlotPoints(const Picture& drawing) {
  constexpr std::pair<SlotType, int> minCounts[] = {
      {SlotType::Bow, 1}, {SlotType::Deck, 4}, {SlotType::Mast, 2}, {SlotType::Utility, 2}, {SlotType::Platform, 1}};
  std::string missing;
  for (const auto& [type, count] : minCounts) {
    // The final '-' keeps a type from also counting points of another type whose name merely
    // begins the same way.
    const std::string prefix = "slot-" + NameOf(type) + "-";
    const auto hasPrefix = [&prefix](const auto& point) { return std::string_view(point.first).starts_with(prefix); };
    const auto drawn = std::ranges::count_if(drawing.points, hasPrefix);
    // Collects all shortages before throwing, so that one message names them all. A hull with
    // three deck slots adds " slot-Deck-… (3 of 4)".
    if (drawn < count) missing += fmt::format(" {}… ({} of {})", prefix, drawn, count);
  }
  if (!missing.empty()) throw std::invalid_argument("The hull's drawing lacks points:" + missing);
}

// The hull's drawing has a point for each slot: "slot-Deck-2-AntiAir".
void SlotWrapperController::OnLoaded() {
  constexpr std::string_view prefix = "slot-";
  const Picture* const hull = PictureOf(GameObject().Parent());
  const bool hasSlots = !GameObject().Children().empty();  // inherited from the template that this one extends
  if (!hull || hasSlots) return;

  // Runs before the first clone, so a hull with too few points throws without having gained any
  // slots.
  CheckSlotPoints(*hull);
  for (const auto& [name, at] : hull->points) {
    if (!name.starts_with(prefix)) continue;
    SceneObject& place = Templates::Clone(*_slot.root, GameObject());
    place.name = name;
    place.at = at;
    // SetKind gets the name without its prefix: "slot-Deck-2-AntiAir" becomes "Deck-2-AntiAir".
    place.Get<Slot>().SetKind(std::string_view(name).substr(prefix.size()));
  }
}

// Must run before Initialise and before the lookups by type, which read the lists that are filled
// here. Clearing them first means that a second call doesn't enter slots twice.
void SlotWrapperController::StaticInitialise() {
  _slots = GameObject().FindAllBelow<Slot>();
  // Slots of different types can share a number, such as Bow-1 and Deck-1. The stable sort leaves
  // those in the order in which they were found.
  std::stable_sort(_slots.begin(), _slots.end(), [](const Slot* a, const Slot* b) { return a->Index() < b->Index(); });
  for (std::vector<ISlot*>& slots : _slotsByType) slots.clear();
  for (Slot* slot : _slots) _slotsByType[static_cast<int>(slot->Type())].push_back(slot);
}

// Neighbours are adjacent in the sorted list of all types, not just of the slot's own. The first
// and last slots have one neighbour each, and a lone slot has none.
void SlotWrapperController::Initialise(ICruiser& parentCruiser) {
  for (size_t i = 0; i < _slots.size(); ++i) {
    std::vector<ISlot*> neighbours;
    if (i > 0) neighbours.push_back(_slots[i - 1]);
    if (i + 1 < _slots.size()) neighbours.push_back(_slots[i + 1]);
    _slots[i]->Initialise(parentCruiser, std::move(neighbours));
  }
}

const std::vector<ISlot*>& SlotWrapperController::GetSlots(const SlotSpecification& specification) const {
  return _slotsByType[static_cast<int>(specification.Type)];
}

// A generic building suits any free slot of its type, but one with a function needs a slot with
// that same function: an AntiAir building doesn't suit a generic slot.
static bool Suits(const ISlot& slot, const SlotSpecification& specification) {
  const bool suitsFunction =
      specification.Function == BuildingFunction::Generic || specification.Function == slot.BuildingFunctionAffinity();
  return suitsFunction && slot.IsFree();
}

bool SlotWrapperController::IsSlotAvailable(const SlotSpecification& specification) const {
  const std::vector<ISlot*>& slots = GetSlots(specification);
  return std::any_of(slots.begin(), slots.end(), [&](const ISlot* slot) { return Suits(*slot, specification); });
}

// Looser than IsSlotAvailable, because it ignores the function: a free "Deck-1" is enough for an
// AntiAir deck building.
bool SlotWrapperController::IsSlotAvailableForPlayer(const SlotSpecification& specification) const {
  const std::vector<ISlot*>& slots = GetSlots(specification);
  return std::any_of(slots.begin(), slots.end(), [](const ISlot* slot) { return slot->IsFree(); });
}

std::vector<ISlot*> SlotWrapperController::GetFreeSlots(SlotType type) const {
  // A copy, because the used slots are erased from it and the stored list must stay complete.
  std::vector<ISlot*> slots = _slotsByType[static_cast<int>(type)];
  std::erase_if(slots, [](const ISlot* slot) { return !slot->IsFree(); });
  return slots;
}

// Throws if nothing suits, so callers should ask IsSlotAvailable first, which applies the same
// test. If slots 1 and 3 are free and suitable, the result is 1 when the front is preferred and 3
// otherwise.
ISlot* SlotWrapperController::GetFreeSlot(const SlotSpecification& specification) const {
  std::vector<ISlot*> suitable = GetSlots(specification);  // from bow to stern
  std::erase_if(suitable, [&](const ISlot* slot) { return !Suits(*slot, specification); });
  if (suitable.empty()) throw std::logic_error("No slot is free for this building");
  return specification.PreferFromFront ? suitable.front() : suitable.back();
}

// Searches just the slots of the building's own type, and returns null if it stands in none of
// them.
ISlot* SlotWrapperController::GetSlot(const IBuilding& building) const {
  for (ISlot* slot : GetSlots(building.GetSlotSpecification())) {
    if (slot->Building().Value() == &building) return slot;
  }
  return nullptr;
}

// Also works before StaticInitialise has filled the list, by searching the objects below instead.
int SlotWrapperController::GetSlotCount(SlotType type) const {
  const std::vector<Slot*> slots = _slots.empty() ? GameObject().FindAllBelow<Slot>() : _slots;  // empty in a template
  return static_cast<int>(
      std::count_if(slots.begin(), slots.end(), [&](const Slot* slot) { return slot->Type() == type; }));
}

// Takes a copy, because the caller may pass _highlighted, which is reset here.
bool SlotHighlighter::HighlightAvailableSlots(SlotSpecification specification) {
  UnhighlightSlots();
  // Remembered even if no slot matches now, so that one that becomes free later can still be lit
  // by HighlightAvailableSlotsCurrent.
  _highlighted = specification;
  bool isAnyShown = false;
  for (ISlot* slot : _slotAccessor.GetSlots(specification)) {
    if (!_highlightableFilter.IsMatch(*slot)) continue;
    // Ends a running placement effect first, so that the slot shows its plain highlight.
    slot->StopBuildingPlacementFeedback();
    slot->SetIsVisible(true);
    isAnyShown = true;
  }
  return isAnyShown;
}

// Lights all slots of the type, whether or not the filter would accept them.
void SlotHighlighter::HighlightSlots(SlotSpecification specification) {
  UnhighlightSlots();
  _highlighted = specification;
  for (ISlot* slot : _slotAccessor.GetSlots(specification)) slot->SetIsVisible(true);
}

void SlotHighlighter::UnhighlightSlots() {
  if (_highlighted) {
    // The slots to hide are found through the remembered specification, so it may only be reset
    // afterwards.
    for (ISlot* slot : _slotAccessor.GetSlots(*_highlighted)) slot->SetIsVisible(false);
    _highlighted.reset();
  }
  HighlightSlot(nullptr);
}

void SlotHighlighter::HighlightAvailableSlotsCurrent() {
  if (_highlighted) HighlightAvailableSlots(*_highlighted);
}

// Hides the previous slot before showing the new one, so passing the same slot twice leaves it
// visible. Null just ends the single highlight.
void SlotHighlighter::HighlightSlot(ISlot* slot) {
  if (_highlightedSlot) _highlightedSlot->SetIsVisible(false);
  _highlightedSlot = slot;
  if (slot) slot->SetIsVisible(true);
}

}  // namespace warfleet::battle
