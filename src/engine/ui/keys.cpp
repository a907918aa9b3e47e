#include "engine/ui/keys.h"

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
  Ref<SceneObject> reached;
  // Elements that have been focused or pressed, the latest last. The focus returns to them when a list, dialog or
  // screen closes.
  std::vector<Ref<SceneObject>> visited;
  bool wereUsedLast = false;
  bool cameFromBattle = false;  // keys were used in a battle or another scene: the next menu shows the focus at once
  // When the focus last moved to a new screen by itself. Return or Space just after that was meant for the previous
  // screen and is ignored.
  double movedAt = -1;
  std::optional<Bounds> pointed;  // what Return would press in the battle, in pixels
  KeyCode held = NoKey;
  float heldFor = 0;
};
}  // namespace
static State& GetState() {
  static State state;
  return state;
}

SceneObject* Focused() {
  SceneObject* const object = GetState().reached.Get();
  return object && object->IsActiveInScene() ? object : nullptr;
}

void MarkReturnTarget(const Bounds& pixels) { GetState().pointed = pixels; }

bool WereUsedLast() { return GetState().wereUsedLast; }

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

static bool CanFocus(const SceneObject& object) {
  const std::vector<IFocusable*> focusables = FocusablesOf(object);
  return !focusables.empty() && std::all_of(focusables.begin(), focusables.end(),
                                            [](const IFocusable* focusable) { return focusable->CanFocus(); });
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
// as uncovered if its list is.
static bool IsFree(SceneObject& object, const Canvas& canvas) {
  ScrollView* const list = object.FindAbove<ScrollView>();
  SceneObject* shown = &object;
  Bounds box = VisibleBoxOf(object, list);
  if (list && IsEmpty(box)) {
    shown = &list->GameObject();
    box = Rect::Of(*shown).ScreenBox();
  }
  const Vector2 quarter = box.Size() / 4;
  for (const Vector2 aside : {Vector2{0, 0}, {0, quarter.y}, {0, -quarter.y}, {quarter.x, 0}, {-quarter.x, 0}}) {
    if (IsWithin(HitOn(canvas, box.Centre() + aside), shown)) return true;
  }
  return false;
}

// Collects the elements that can be focused, in the order of their file. Elements inside another focusable element are
// left out, such as the tick on a card. A list is only included if nothing inside it can be focused.
static void Collect(const Rect& rect, const Canvas& canvas, std::vector<SceneObject*>& found) {
  if (rect.group && !rect.group->interactable) return;
  SceneObject& object = rect.GameObject();
  const bool isList = object.Find<ScrollView>();
  if (!isList && !FocusablesOf(object).empty()) {
    if (CanFocus(object) && IsFree(object, canvas)) found.push_back(&object);
    return;
  }
  const size_t before = found.size();
  for (const Rect* child : rect.Children()) Collect(*child, canvas, found);
  if (isList && found.size() == before && CanFocus(object) && IsFree(object, canvas)) found.push_back(&object);
}

static bool Holds(const std::vector<SceneObject*>& all, const SceneObject* object) {
  return std::find(all.begin(), all.end(), object) != all.end();
}

static bool IsSelected(const SceneObject& object) {
  const ButtonLook* const look = object.Find<ButtonLook>();
  return look && look->IsSelected();
}

// Returns the element that was focused last, or else the one where the screen wants the focus to begin. A dropdown
// list, which is a nested canvas, begins at its selected option.
static SceneObject* StartOf(const std::vector<SceneObject*>& all, const Canvas& canvas) {
  const std::vector<Ref<SceneObject>>& visited = GetState().visited;
  for (auto at = visited.rbegin(); at != visited.rend(); ++at) {
    if (Holds(all, at->Get())) return at->Get();
  }
  SceneObject* first = nullptr;
  for (SceneObject* object : all) {
    if (!canvas.IsNested() && !object->Find<KeysBegin>()) continue;
    if (IsSelected(*object)) return object;
    if (!first && object->Find<KeysBegin>()) first = object;
  }
  if (first) return first;
  const auto selected =
      std::find_if(all.begin(), all.end(), [](const SceneObject* object) { return IsSelected(*object); });
  return selected == all.end() ? all.front() : *selected;
}

// ---------------------------------------------------------------- the focus

static void Focus(SceneObject* object) {
  if (SceneObject* const before = GetState().reached.Get()) {
    if (before == object) return;
    for (IFocusable* focusable : FocusablesOf(*before)) focusable->SetFocused(false);
    if (Tooltip* const tip = before->FindAbove<Tooltip>()) tip->SetFocused(nullptr);
  }
  GetState().reached = object;
  if (!object) return;
  SetFocusStart(*object);
  for (IFocusable* focusable : FocusablesOf(*object)) focusable->SetFocused(true);
  if (ScrollView* const view = object->FindAbove<ScrollView>(); view && &view->GameObject() != object)
    view->Show(object->Get<Rect>());
  if (Tooltip* const tip = object->FindAbove<Tooltip>()) tip->SetFocused(object);
}

void Forget() {
  GetState().wereUsedLast = false;
  Focus(nullptr);
}

// Returns the button outside the lists that applies to the selected row, for example to buy that item.
static SceneObject* FindListAction(const std::vector<SceneObject*>& all) {
  const auto main = std::ranges::find_if(
      all, [](const SceneObject* object) { return object->Find<KeysBegin>() && !object->FindAbove<ScrollView>(); });
  return main == all.end() ? nullptr : *main;
}

// Returns the box of a control together with its label, so that the arrow keys go through settings line by line.
static Bounds LineOf(SceneObject& object, const Bounds& own) {
  Rect* const line = object.Parent() ? object.Parent()->Find<Rect>() : nullptr;
  const auto isStop = [](const Rect* other) { return !FocusablesOf(other->GameObject()).empty(); };
  if (!line || std::ranges::count_if(line->Children(), isStop) != 1) return own;
  const Bounds whole = line->ScreenBox();
  return whole.Size().y < 2 * own.Size().y ? whole : own;
}

// Returns the nearest element in a direction, measured from edge to edge. Elements in the same row or column are
// preferred. Rows that are scrolled out of sight are reached only from within their list.
static SceneObject* Towards(const std::vector<SceneObject*>& all, SceneObject& from, Vector2 direction) {
  const Bounds start = from.Get<Rect>().ScreenBox();
  const ScrollView* const startList = from.FindAbove<ScrollView>();
  const bool isUpright = direction.y != 0, isBackwards = direction.x + direction.y < 0;
  struct Span {
    float low, high;
    float Middle() const { return (low + high) / 2; }
  };
  const auto along = [&](const Bounds& box) {  // mirrored for left and down, so that larger is always further ahead
    const Span span = isUpright ? Span{box.min.y, box.max.y} : Span{box.min.x, box.max.x};
    return isBackwards ? Span{-span.high, -span.low} : span;
  };
  const auto across = [&](SceneObject& object, const Bounds& box) {
    const Bounds line = isUpright ? LineOf(object, box) : box;
    return isUpright ? Span{line.min.x, line.max.x} : Span{line.min.y, line.max.y};
  };
  const Span side = across(from, start);
  const float detour = 0.25f * static_cast<float>(Screen::Current().height);
  SceneObject* best = nullptr;
  float shortest = 0;
  for (SceneObject* object : all) {
    const ScrollView* const list = object->FindAbove<ScrollView>();
    const Bounds box = VisibleBoxOf(*object, list == startList ? nullptr : list);
    if (object == &from || IsEmpty(box)) continue;
    if (along(box).low < along(start).Middle()) continue;
    const float ahead = std::max(0.0f, along(box).low - along(start).high);
    const Span other = across(*object, box);
    const float aside = std::max({0.0f, other.low - side.high, side.low - other.high});
    const float distance =
        ahead + 2.5f * aside + (aside > 0 ? detour : 0) + 0.2f * std::abs(other.Middle() - side.Middle());
    if (!best || distance < shortest) {
      best = object;
      shortest = distance;
    }
  }
  if (!best || isUpright || !startList || best->FindAbove<ScrollView>() == startList) return best;
  SceneObject* const main = FindListAction(all);
  return main && along(main->Get<Rect>().ScreenBox()).low >= along(start).Middle() ? main : best;
}

// Returns the row that is one page up or down in the list or, for Home and End, the first or last row.
static SceneObject* JumpByPage(const std::vector<SceneObject*>& all, SceneObject& from, KeyCode key) {
  const ScrollView* const list = from.FindAbove<ScrollView>();
  std::vector<SceneObject*> rows;
  std::copy_if(all.begin(), all.end(), std::back_inserter(rows),
               [&](const SceneObject* object) { return object->FindAbove<ScrollView>() == list; });
  if (!list || rows.empty()) return nullptr;
  if (key == Home) return rows.front();
  if (key == End) return rows.back();
  const Vector2 start = from.Get<Rect>().ScreenBox().Centre();
  const float page = Rect::Of(list->GameObject()).ScreenBox().Size().y;
  SceneObject* at = &from;
  while (SceneObject* const next = Towards(rows, *at, {0, key == PageUp ? 1.0f : -1.0f})) {
    if (at != &from && std::abs(next->Get<Rect>().ScreenBox().Centre().y - start.y) > page) break;
    at = next;
  }
  return at;
}

// ---------------------------------------------------------------- keys

static bool IsPress(KeyCode key) { return key == Return || key == KeypadEnter || key == Space; }

// Returns the key that was pressed in this frame. Keys that move the focus repeat while they are held.
static KeyCode Pressed() {
  constexpr float repeatDelayInS = 0.4f, repeatIntervalInS = 0.09f;
  State& state = GetState();
  const Input& input = Input::Current();
  for (const KeyCode key :
       {UpArrow, DownArrow, LeftArrow, RightArrow, Tab, PageUp, PageDown, Home, End, Return, KeypadEnter, Space}) {
    if (!input.WentDown(key)) continue;
    state.held = IsPress(key) ? NoKey : key;
    state.heldFor = repeatIntervalInS - repeatDelayInS;
    return key;
  }
  if (!input.IsHeld(state.held)) state.held = NoKey;
  if (state.held == NoKey) return NoKey;
  state.heldFor += Scenes::Current().GetClock().UnscaledDeltaTime();
  if (state.heldFor < repeatIntervalInS) return NoKey;
  state.heldFor = 0;
  return state.held;
}

// Return or Space within this time after a screen has appeared was meant for the previous screen.
constexpr double settleTimeInS = 0.3;

static void Press(const std::vector<SceneObject*>& all, SceneObject& focused, KeyCode key) {
  if (!Holds(all, &focused) || Scenes::Current().GetClock().UnscaledTime() - GetState().movedAt < settleTimeInS) return;
  if (IsSelected(focused) && focused.FindAbove<ScrollView>()) {
    if (SceneObject* const main = FindListAction(all)) return Focus(main);
  }
  Input& input = Input::Current();
  input.Consume(key);  // what the click opens must receive neither the press nor the release
  input.ForgetHeldKeys();
  Click(focused);
}

static SceneObject* NextInTabOrder(const std::vector<SceneObject*>& all, const SceneObject& from) {
  const Input& input = Input::Current();
  const bool isBack = input.IsHeld(RightShift) || input.IsHeld(LeftShift);
  const auto place = static_cast<size_t>(std::ranges::find(all, &from) - all.begin());
  return all[(place + (isBack ? all.size() - 1 : 1)) % all.size()];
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
  const std::vector<Canvas*> canvases = Canvas::Overlays();
  const auto front = std::find_if(canvases.rbegin(), canvases.rend(),
                                  [](const Canvas* canvas) { return canvas->takesKeys || canvas->escape; });
  return front == canvases.rend() ? nullptr : *front;
}

bool AreTaken() { return Front(); }

void Run() {
  Input& input = Input::Current();
  State& state = GetState();
  state.pointed.reset();
  const KeyCode key = Pressed();
  const bool escapes = input.WasReleased(Escape);
  if (input.LastInputDevice() != InputDevice::Keys) state.cameFromBattle = false;
  const bool areUsed = state.wereUsedLast || state.cameFromBattle;
  if (key == NoKey && !escapes && !areUsed) return;
  Canvas* const canvas = Front();
  if (!canvas) {
    if (state.wereUsedLast) Forget();  // the battle gets the keys now
    state.cameFromBattle = true;
    return;
  }
  TextInput* writing = TextInput::Writing();
  if (writing && !IsWithin(&writing->GameObject(), &canvas->GameObject())) {
    writing->End();  // a dialog has opened in front of the text field
    writing = nullptr;
  }
  if (escapes && canvas->escape && (!input.isTextFieldActive || writing)) {
    input.Consume(Escape);
    return canvas->escape.Run();
  }
  const bool leavesText = writing && (key == Tab || key == UpArrow || key == DownArrow);
  if (!canvas->takesKeys || (input.isTextFieldActive && !leavesText)) return;

  SceneObject* focused = Focused();
  if (focused && !IsWithin(focused, &canvas->GameObject())) focused = nullptr;
  if (key == NoKey && (focused || !areUsed)) return;
  canvas->Layout();
  std::vector<SceneObject*> all;
  Collect(canvas->GetRect(), *canvas, all);
  if (all.empty()) return;
  // A text field that was activated by a click does not have the focus yet.
  if (leavesText) state.reached = focused = &writing->GameObject();
  state.wereUsedLast = true;
  state.cameFromBattle = false;
  if (!focused) {
    const double now = Scenes::Current().GetClock().UnscaledTime();
    if (key == NoKey) state.movedAt = now;
    focused = StartOf(all, *canvas);
    Focus(focused);
    // A press on a dialog, or on a screen that has only just appeared, may have been meant for the previous screen.
    const bool isExpected = !canvas->escape && now - canvas->ShownAt() >= settleTimeInS;
    if (!IsPress(key) || !isExpected || !focused->Find<KeysBegin>()) return;
  }

  if (key == Tab) return Focus(Holds(all, focused) ? NextInTabOrder(all, *focused) : StartOf(all, *canvas));
  for (IFocusable* focusable : FocusablesOf(*focused)) {
    if (focusable->OnKey(key)) return;
  }
  if (IsPress(key)) return Press(all, *focused, key);
  if (SceneObject* const next = NextOf(all, *focused, key)) Focus(next);
}

// ---------------------------------------------------------------- drawing

static void DrawAround(Painter& painter, const Bounds& box, float scale) {
  const float padding =
      5 + 2 * std::sin(static_cast<float>(std::fmod(Scenes::Current().GetClock().UnscaledTime(), 1.6) / 1.6 * 2 * Pi));
  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{scale, 0, 0, scale, 0, 0};
  painter.Plate(*pictures::Find("focus"),
                {box.min / scale - Vector2{padding, padding}, box.max / scale + Vector2{padding, padding}});
  painter.state = before;
}

void DrawFrame(Painter& painter) {
  SceneObject* const object = GetState().wereUsedLast ? Focused() : nullptr;
  if (!object && GetState().pointed) {
    constexpr float unitsOfScreen = 900;
    return DrawAround(painter, *GetState().pointed, static_cast<float>(Screen::Current().height) / unitsOfScreen);
  }
  const TextInput* const writing = TextInput::Writing();
  if (!object || (writing && &writing->GameObject() != object)) return;  // a text field itself shows that it is active
  const ScrollView* const list = object->FindAbove<ScrollView>();
  const Bounds box = VisibleBoxOf(*object, list && &list->GameObject() != object ? list : nullptr);
  if (IsEmpty(box)) return;
  DrawAround(painter, box, std::max(0.01f, object->Get<Rect>().PixelsPerUnit()));
}

}  // namespace keys
}  // namespace warfleet::ui
