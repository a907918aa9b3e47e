#include "engine/ui/keys.h"

#include <ranges>

#include "engine/drawing/painter.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scenes.h"
#include "engine/ui/lists.h"
#include "engine/ui/pointer.h"
#include "engine/ui/text_input.h"

namespace warfleet::ui {

static const RegisterComponents<KeysBegin> registered;

namespace keys {

using namespace warfleet::keys;
constexpr KeyCode NoKey = warfleet::keys::None;  // plain None would be ui::None here

namespace {
struct State {
  Ref<SceneObject> focused;
  // Elements that were focused or pressed, the latest last. The focus returns to them when a dialog or screen closes.
  std::vector<Ref<SceneObject>> visited;
  bool keysWereUsedLast = false;
  bool cameFromBattle = false;  // keys were used in a battle or another scene: the next menu shows the focus at once
  // When the focus last followed the player to a new screen. Just after that, Return and Space are ignored.
  double newScreenAt = -1;
  std::optional<Bounds> pointed;  // what Return would press in the battle, in pixels
  KeyCode held = NoKey;           // the key that is held down, if it is one that repeats
  float sinceRepeat = 0;          // seconds; below 0 during the extra delay before the first repetition
};
}  // namespace
static State& GetState() {
  static State state;
  return state;
}

SceneObject* Focused() {
  SceneObject* const object = GetState().focused.Get();
  return object && object->IsActiveInScene() ? object : nullptr;
}

void MarkReturnTarget(const Bounds& pixels) { GetState().pointed = pixels; }

bool WereUsedLast() { return GetState().keysWereUsedLast; }

void SetFocusStart(SceneObject& object) {
  constexpr size_t maxVisited = 32;
  std::vector<Ref<SceneObject>>& visited = GetState().visited;
  std::erase_if(visited, [&](const Ref<SceneObject>& other) { return !other || other.Get() == &object; });
  if (visited.size() == maxVisited) visited.erase(visited.begin());
  visited.emplace_back(object);
}

// ---------------------------------------------------------------- what can be focused

// An element may have several focusable components that don't know each other, such as a ButtonLook and a Button. The
// element can be focused only if all of them allow it.
static std::vector<IFocusable*> FocusablesOf(const SceneObject& object) {
  std::vector<IFocusable*> found;
  for (Component* component : object.Components()) {
    IFocusable* const focusable = component->IsRemoved() ? nullptr : dynamic_cast<IFocusable*>(component);
    if (focusable) found.push_back(focusable);
  }
  return found;
}

static bool AllowsFocus(const SceneObject& object) {
  const std::vector<IFocusable*> focusables = FocusablesOf(object);
  return !focusables.empty() && std::ranges::all_of(focusables, &IFocusable::CanFocus);
}

// Returns the part of the element that isn't scrolled out of sight. `list` is the scroll view around it, or null.
static Bounds VisibleBoxOf(SceneObject& object, const ScrollView* list) {
  Bounds box = object.Get<Rect>().ScreenBox();
  if (!list) return box;
  const Bounds view = Rect::Of(list->GameObject()).ScreenBox();
  box.min = {std::max(box.min.x, view.min.x), std::max(box.min.y, view.min.y)};
  box.max = {std::min(box.max.x, view.max.x), std::min(box.max.y, view.max.y)};
  return box;
}
static bool IsEmpty(const Bounds& box) { return box.min.x >= box.max.x || box.min.y >= box.max.y; }

// Returns whether at least a part of the element is not covered by others. A row that is scrolled out of sight counts
// as uncovered if its list is uncovered.
static bool IsFree(SceneObject& object, const Canvas& canvas) {
  ScrollView* const list = object.FindAbove<ScrollView>();
  SceneObject* target = &object;
  Bounds box = VisibleBoxOf(object, list);
  if (list && IsEmpty(box)) {
    target = &list->GameObject();
    box = Rect::Of(*target).ScreenBox();
  }

  // Tries the centre and four points around it.
  const Vector2 quarter = box.Size() / 4;
  for (const Vector2 aside : {Vector2{0, 0}, {0, quarter.y}, {0, -quarter.y}, {quarter.x, 0}, {-quarter.x, 0}}) {
    if (IsWithin(HitOn(canvas, box.Centre() + aside), target)) return true;
  }
  return false;
}

static bool CanFocus(SceneObject& object, const Canvas& canvas) {
  return AllowsFocus(object) && IsFree(object, canvas);
}

// Collects the elements that can be focused, in the order in which their template lists them.
static void Collect(const Rect& rect, const Canvas& canvas, std::vector<SceneObject*>& found) {
  if (rect.group && !rect.group->interactable) return;
  SceneObject& object = rect.GameObject();
  const bool isList = object.Find<ScrollView>();
  const bool isControl = !isList && !FocusablesOf(object).empty();
  if (isControl) {  // what is inside it, such as the tick on a card, is left out
    if (CanFocus(object, canvas)) found.push_back(&object);
    return;
  }
  const size_t before = found.size();
  for (const Rect* child : rect.Children()) Collect(*child, canvas, found);
  const bool foundNothing = found.size() == before;
  if (isList && foundNothing && CanFocus(object, canvas)) found.push_back(&object);
}

static bool Contains(const std::vector<SceneObject*>& all, const SceneObject* object) {
  return std::find(all.begin(), all.end(), object) != all.end();
}

template <class Condition>
static SceneObject* FindFirst(const std::vector<SceneObject*>& all, Condition holds) {
  const auto found = std::ranges::find_if(all, [&](const SceneObject* object) { return holds(*object); });
  return found == all.end() ? nullptr : *found;
}

static bool IsSelected(const SceneObject& object) {
  const ButtonLook* const look = object.Find<ButtonLook>();
  return look && look->IsSelected();
}

static bool IsMarked(const SceneObject& object) { return object.Find<KeysBegin>(); }

// Returns the element that is marked as the start of the focus. If all cards of a list are marked, the selected one.
static SceneObject* FindMarked(const std::vector<SceneObject*>& all) {
  const auto isStart = [](const SceneObject& object) { return IsMarked(object) && IsSelected(object); };
  SceneObject* const selected = FindFirst(all, isStart);
  return selected ? selected : FindFirst(all, IsMarked);
}

static SceneObject* FindVisitedLast(const std::vector<SceneObject*>& all) {
  for (const Ref<SceneObject>& latest : std::views::reverse(GetState().visited)) {
    if (Contains(all, latest.Get())) return latest.Get();
  }
  return nullptr;
}

// Returns the element that was focused last, or else the one where the screen wants the focus to begin.
static SceneObject* StartOf(const std::vector<SceneObject*>& all, const Canvas& canvas) {
  if (SceneObject* const last = FindVisitedLast(all)) return last;
  SceneObject* const selected = FindFirst(all, IsSelected);
  const bool isDropdown = canvas.IsNested();
  if (isDropdown && selected) return selected;
  if (SceneObject* const marked = FindMarked(all)) return marked;
  return selected ? selected : all.front();
}

// ---------------------------------------------------------------- the focus

static void Unfocus(SceneObject& object) {
  for (IFocusable* focusable : FocusablesOf(object)) focusable->SetFocused(false);
  if (Tooltip* const tip = object.FindAbove<Tooltip>()) tip->SetFocused(nullptr);
}

static void Focus(SceneObject* object) {
  SceneObject* const before = GetState().focused.Get();
  if (before == object) return;
  if (before) Unfocus(*before);
  GetState().focused = object;
  if (!object) return;

  SetFocusStart(*object);
  for (IFocusable* focusable : FocusablesOf(*object)) focusable->SetFocused(true);
  ScrollView* const list = object->FindAbove<ScrollView>();
  if (list && &list->GameObject() != object) list->Show(object->Get<Rect>());
  if (Tooltip* const tip = object->FindAbove<Tooltip>()) tip->SetFocused(object);
}

void RemoveFocus() {
  GetState().keysWereUsedLast = false;
  Focus(nullptr);
}

// Returns the button outside the lists that applies to the selected row, for example to buy that item.
static SceneObject* FindListAction(const std::vector<SceneObject*>& all) {
  return FindFirst(all, [](const SceneObject& object) { return IsMarked(object) && !object.FindAbove<ScrollView>(); });
}

static bool HasControlsBeside(const SceneObject& object, const Rect& parent) {
  return std::ranges::any_of(parent.Children(), [&](const Rect* child) {
    return &child->GameObject() != &object && !FocusablesOf(child->GameObject()).empty();
  });
}

// Returns the box of a control together with its label, so that the arrow keys go through settings line by line.
static Bounds LineOf(SceneObject& object, const Bounds& own) {
  Rect* const parent = object.Parent() ? object.Parent()->Find<Rect>() : nullptr;
  if (!parent || HasControlsBeside(object, *parent)) return own;
  const Bounds line = parent->ScreenBox();
  const bool isSingleLine = line.Size().y < 2 * own.Size().y;
  return isSingleLine ? line : own;
}

namespace {
struct Span {
  float low, high;
  float Middle() const { return (low + high) / 2; }
};

// Where an element lies as seen in the direction of an arrow key.
struct Place {
  Span along;   // mirrored for left and down, so that larger is always further ahead
  Span across;  // at right angles to that direction

  Place(SceneObject& object, const Bounds& box, Vector2 direction) {
    const bool isUpright = direction.y != 0;
    const bool isBackwards = direction.x + direction.y < 0;
    along = isUpright ? Span{box.min.y, box.max.y} : Span{box.min.x, box.max.x};
    if (isBackwards) along = {-along.high, -along.low};
    const Bounds line = isUpright ? LineOf(object, box) : box;
    across = isUpright ? Span{line.min.x, line.max.x} : Span{line.min.y, line.max.y};
  }

  bool IsAheadOf(const Place& start) const { return along.low >= start.along.Middle(); }

  // Returns the distance from edge to edge. Elements to the side count as further away.
  float DistanceFrom(const Place& start) const {
    constexpr float asideWeight = 2.5f, offCentreWeight = 0.2f;
    constexpr float detourOfScreen = 0.25f;  // as a fraction of the window's height
    const float ahead = std::max(0.0f, along.low - start.along.high);
    const float aside = std::max({0.0f, across.low - start.across.high, start.across.low - across.high});
    const float detour = aside > 0 ? detourOfScreen * static_cast<float>(Screen::Current().height) : 0;
    const float offCentre = std::abs(across.Middle() - start.across.Middle());
    return ahead + asideWeight * aside + detour + offCentreWeight * offCentre;
  }
};
}  // namespace

// Returns the part of an element that the arrow keys can reach. Rows that are scrolled out of sight are reached only
// from within their list.
static Bounds ReachableBoxOf(SceneObject& object, const ScrollView* startList) {
  const ScrollView* const list = object.FindAbove<ScrollView>();
  return VisibleBoxOf(object, list == startList ? nullptr : list);
}

// Returns the nearest element in a direction. Elements in the same row or column are preferred.
static SceneObject* NearestTowards(const std::vector<SceneObject*>& all, SceneObject& from, Vector2 direction) {
  const Place start(from, from.Get<Rect>().ScreenBox(), direction);
  const ScrollView* const startList = from.FindAbove<ScrollView>();
  SceneObject* nearest = nullptr;
  float shortest = 0;
  for (SceneObject* object : all) {
    if (object == &from) continue;
    const Bounds box = ReachableBoxOf(*object, startList);
    if (IsEmpty(box)) continue;
    const Place place(*object, box, direction);
    if (!place.IsAheadOf(start)) continue;
    const float distance = place.DistanceFrom(start);
    if (!nearest || distance < shortest) {
      nearest = object;
      shortest = distance;
    }
  }
  return nearest;
}

// Returns the element that an arrow key reaches. A key that leaves a list sideways goes to the button that applies to
// the selected row, even if another element is nearer.
static SceneObject* Towards(const std::vector<SceneObject*>& all, SceneObject& from, Vector2 direction) {
  SceneObject* const nearest = NearestTowards(all, from, direction);
  const ScrollView* const list = from.FindAbove<ScrollView>();
  const bool leavesList = nearest && list && nearest->FindAbove<ScrollView>() != list;
  const bool leavesListSideways = leavesList && direction.y == 0;
  if (!leavesListSideways) return nearest;

  SceneObject* const action = FindListAction(all);
  if (!action) return nearest;
  const Place start(from, from.Get<Rect>().ScreenBox(), direction);
  const Place actionPlace(*action, action->Get<Rect>().ScreenBox(), direction);
  return actionPlace.IsAheadOf(start) ? action : nearest;
}

// Goes up or down from row to row until the next one is more than a page away, but moves by at least one row.
static SceneObject* TurnPage(const std::vector<SceneObject*>& rows, SceneObject& from, float pageHeight, KeyCode key) {
  const Vector2 direction{0, key == PageUp ? 1.0f : -1.0f};
  const float startY = from.Get<Rect>().ScreenBox().Centre().y;
  SceneObject* reached = NearestTowards(rows, from, direction);
  if (!reached) return &from;
  while (SceneObject* const next = NearestTowards(rows, *reached, direction)) {
    const float distance = std::abs(next->Get<Rect>().ScreenBox().Centre().y - startY);
    if (distance > pageHeight) break;
    reached = next;
  }
  return reached;
}

// Returns the row that is one page up or down in the list or, for Home and End, the first or last row.
static SceneObject* JumpByPage(const std::vector<SceneObject*>& all, SceneObject& from, KeyCode key) {
  const ScrollView* const list = from.FindAbove<ScrollView>();
  if (!list) return nullptr;
  std::vector<SceneObject*> rows;
  std::copy_if(all.begin(), all.end(), std::back_inserter(rows),
               [&](const SceneObject* object) { return object->FindAbove<ScrollView>() == list; });
  if (rows.empty()) return nullptr;
  if (key == Home) return rows.front();
  if (key == End) return rows.back();
  const float pageHeight = Rect::Of(list->GameObject()).ScreenBox().Size().y;
  return TurnPage(rows, from, pageHeight, key);
}

// ---------------------------------------------------------------- keys

static bool IsClickKey(KeyCode key) { return key == Return || key == KeypadEnter || key == Space; }

// Returns the held key if it repeats in this frame.
static KeyCode Repeated() {
  constexpr float repeatIntervalInS = 0.09f;
  State& state = GetState();
  if (!Input::Current().IsHeld(state.held)) state.held = NoKey;
  if (state.held == NoKey) return NoKey;
  state.sinceRepeat += Scenes::Current().GetClock().UnscaledDeltaTime();
  if (state.sinceRepeat < repeatIntervalInS) return NoKey;
  state.sinceRepeat = 0;
  return state.held;
}

// Returns the key that was pressed in this frame. Keys that move the focus repeat while they are held.
static KeyCode Pressed() {
  constexpr float extraDelayInS = 0.31f;  // before the first repetition
  State& state = GetState();
  const Input& input = Input::Current();
  for (const KeyCode key :
       {UpArrow, DownArrow, LeftArrow, RightArrow, Tab, PageUp, PageDown, Home, End, Return, KeypadEnter, Space}) {
    if (!input.WentDown(key)) continue;
    const bool repeats = !IsClickKey(key);
    state.held = repeats ? key : NoKey;
    state.sinceRepeat = -extraDelayInS;  // postpones the first repetition
    return key;
  }
  return Repeated();
}

// Return or Space right after a screen has appeared was meant for the previous screen.
static bool HasSettled(double shownAt) {
  constexpr double settleTimeInS = 0.3;
  return Scenes::Current().GetClock().UnscaledTime() - shownAt >= settleTimeInS;
}

// Clicks the focused element. On the selected row of a list, moves the focus to the button that applies to it instead.
static void Press(const std::vector<SceneObject*>& all, SceneObject& focused, KeyCode key) {
  if (!Contains(all, &focused) || !HasSettled(GetState().newScreenAt)) return;
  const bool isSelectedRow = IsSelected(focused) && focused.FindAbove<ScrollView>();
  SceneObject* const action = isSelectedRow ? FindListAction(all) : nullptr;
  if (action) return Focus(action);

  Input& input = Input::Current();
  input.Consume(key);  // what the click opens must receive neither the press nor the release
  input.ForgetHeldKeys();
  Click(focused);
}

static SceneObject* NextInTabOrder(const std::vector<SceneObject*>& all, const Canvas& canvas, SceneObject& from) {
  if (!Contains(all, &from)) return StartOf(all, canvas);
  const Input& input = Input::Current();
  const bool isBack = input.IsHeld(RightShift) || input.IsHeld(LeftShift);
  const auto index = static_cast<size_t>(std::ranges::find(all, &from) - all.begin());
  const size_t step = isBack ? all.size() - 1 : 1;
  return all[(index + step) % all.size()];
}

static SceneObject* NextOf(const std::vector<SceneObject*>& all, SceneObject& from, KeyCode key) {
  switch (key) {
    case UpArrow: return Towards(all, from, {0, 1});
    case DownArrow: return Towards(all, from, {0, -1});
    case RightArrow: return Towards(all, from, {1, 0});
    case LeftArrow: return Towards(all, from, {-1, 0});
    default: return JumpByPage(all, from, key);
  }
}

static Canvas* Front() {
  for (Canvas* canvas : std::views::reverse(Canvas::Overlays())) {
    if (canvas->takesKeys || canvas->escape) return canvas;
  }
  return nullptr;
}

bool AreTaken() { return Front(); }

// Ends the editing of a text field if this canvas, such as a dialog, has opened in front of it.
static void EndWritingBehind(const Canvas& canvas) {
  TextInput* const writing = TextInput::Writing();
  if (writing && !IsWithin(&writing->GameObject(), &canvas.GameObject())) writing->End();
}

static SceneObject* FocusedIn(const Canvas& canvas) {
  SceneObject* const focused = Focused();
  return IsWithin(focused, &canvas.GameObject()) ? focused : nullptr;
}

// Returns whether the key presses the main button of a screen that doesn't show the focus yet. A press on a dialog, or
// on a screen that has only just appeared, may have been meant for the previous screen.
static bool PressesMainButton(const Canvas& canvas, const SceneObject& start, KeyCode key) {
  const bool isExpected = !canvas.escape && HasSettled(canvas.ShownAt());
  return IsClickKey(key) && isExpected && start.Find<KeysBegin>();
}

// Moves the focus, or lets the focused element use the key.
static void UseKey(const std::vector<SceneObject*>& all, const Canvas& canvas, SceneObject& focused, KeyCode key) {
  if (key == Tab) return Focus(NextInTabOrder(all, canvas, focused));
  for (IFocusable* focusable : FocusablesOf(focused)) {
    if (focusable->OnKey(key)) return;
  }
  if (IsClickKey(key)) {
    Press(all, focused, key);
  } else if (SceneObject* const next = NextOf(all, focused, key)) {
    Focus(next);
  }
}

// Shows where the focus begins on a screen. Without a key press (`key` is NoKey), the focus has followed the player
// from another screen.
static void BeginFocus(const std::vector<SceneObject*>& all, const Canvas& canvas, KeyCode key) {
  const bool hasFollowed = key == NoKey;
  if (hasFollowed) GetState().newScreenAt = Scenes::Current().GetClock().UnscaledTime();
  SceneObject& start = *StartOf(all, canvas);
  Focus(&start);
  if (PressesMainButton(canvas, start, key)) UseKey(all, canvas, start, key);  // other keys only show the focus
}

// Lets the current element use the key or, if there is none, shows where the focus begins.
static void UseOnScreen(Canvas& canvas, SceneObject* current, KeyCode key) {
  canvas.Layout();
  std::vector<SceneObject*> all;
  Collect(canvas.GetRect(), canvas, all);
  if (all.empty()) return;

  State& state = GetState();
  state.keysWereUsedLast = true;
  state.cameFromBattle = false;
  if (!current) return BeginFocus(all, canvas, key);
  state.focused = current;  // a text field that was activated by a click does not have the focus yet
  UseKey(all, canvas, *current, key);
}

static void LeaveKeysToBattle() {
  if (GetState().keysWereUsedLast) RemoveFocus();
  GetState().cameFromBattle = true;
}

// Sends the key to the focused element of a menu. An active text field keeps all keys except those that leave it.
static void SendToMenu(Canvas& canvas, KeyCode key, bool mustShowFocus) {
  TextInput* const writing = TextInput::Writing();
  const bool leavesText = writing && (key == Tab || key == UpArrow || key == DownArrow);
  const bool isTyping = Input::Current().isTextFieldActive && !leavesText;
  if (!canvas.takesKeys || isTyping) return;
  SceneObject* const focused = leavesText ? &writing->GameObject() : FocusedIn(canvas);
  const bool isFocusMissing = mustShowFocus && !focused;
  if (key != NoKey || isFocusMissing) UseOnScreen(canvas, focused, key);
}

// Returns whether the keys are read by something that isn't a text field, such as a menu that waits for a hotkey.
static bool AreReadElsewhere() { return Input::Current().isTextFieldActive && !TextInput::Writing(); }

// Sends the key of this frame to the frontmost menu or dialog. If there is none, the battle reads the keys itself.
void Run() {
  Input& input = Input::Current();
  State& state = GetState();
  state.pointed.reset();
  if (input.LastInputDevice() != InputDevice::Keys) state.cameFromBattle = false;

  const KeyCode key = Pressed();
  const bool escapes = input.WasReleased(Escape);
  // Players who use the keys, in menus or in battle, see where the focus is as soon as a new screen appears.
  const bool mustShowFocus = state.keysWereUsedLast || state.cameFromBattle;
  if (key == NoKey && !escapes && !mustShowFocus) return;

  Canvas* const canvas = Front();
  if (!canvas) return LeaveKeysToBattle();
  EndWritingBehind(*canvas);
  if (escapes && canvas->escape && !AreReadElsewhere()) {
    input.Consume(Escape);
    canvas->escape.Run();
  } else {
    SendToMenu(*canvas, key, mustShowFocus);
  }
}

// ---------------------------------------------------------------- drawing

// Draws the frame around a box in pixels. `scale` is the number of pixels per unit of the interface.
static void DrawAround(Painter& painter, const Bounds& box, float scale) {
  constexpr Vector2 padding{9, 9};  // in units

  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{scale, 0, 0, scale, 0, 0};  // from units to pixels
  painter.Plate(*pictures::Find("focus"), {box.min / scale - padding, box.max / scale + padding});
  painter.state = before;
}

// Draws a frame around the visible part of the focused element.
static void DrawFocus(Painter& painter, SceneObject& focused) {
  const TextInput* const writing = TextInput::Writing();
  const bool isTypingElsewhere = writing && &writing->GameObject() != &focused;
  if (isTypingElsewhere) return;

  const ScrollView* const list = focused.FindAbove<ScrollView>();
  const bool isInList = list && &list->GameObject() != &focused;
  const Bounds box = VisibleBoxOf(focused, isInList ? list : nullptr);
  if (IsEmpty(box)) return;
  DrawAround(painter, box, focused.Get<Rect>().PixelsPerUnit());
}

void DrawFrame(Painter& painter) {
  const State& state = GetState();
  if (SceneObject* const focused = state.keysWereUsedLast ? Focused() : nullptr) {
    DrawFocus(painter, *focused);
  } else if (state.pointed) {
    constexpr float unitsOfScreen = 900;  // fewer than in menus, so that the frame is wider
    DrawAround(painter, *state.pointed, static_cast<float>(Screen::Current().height) / unitsOfScreen);
  }
}

}  // namespace keys
}  // namespace warfleet::ui
