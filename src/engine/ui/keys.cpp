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
constexpr KeyCode NoKey = warfleet::keys::None;  // here the bare name is that of a side that is not held

namespace {
struct State {
  Ref<SceneObject> reached;
  std::vector<Ref<SceneObject>> visited;  // the latest last: after a list, a dialog or a screen the keys go on there
  bool lead = false;
  bool cameFromBattle = false;  // or from another scene: where the next menu has them is seen at once
  double cameAt = -1;  // when they were put on a new screen; a second press that was meant for the old one does nothing
  std::optional<Bounds> pointed;  // beyond all canvases
  KeyCode held = NoKey;
  float heldFor = 0;
};
}  // namespace
static State& Now() {
  static State state;
  return state;
}

SceneObject* Focused() {
  SceneObject* const object = Now().reached.Get();
  return object && object->IsActiveInScene() ? object : nullptr;
}

void PointAt(const Bounds& pixels) { Now().pointed = pixels; }

bool Lead() { return Now().lead; }

void BeginAt(SceneObject& object) {
  constexpr size_t most = 32;
  std::vector<Ref<SceneObject>>& visited = Now().visited;
  std::erase_if(visited, [&](const Ref<SceneObject>& other) { return !other || other.Get() == &object; });
  if (visited.size() == most) visited.erase(visited.begin());
  visited.emplace_back(object);
}

// ---------------------------------------------------------------- what can be reached

// An element may have a look and a button that do not know of each other: all must agree.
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

// What a list shows of it.
static Bounds SeenOf(SceneObject& object, const ScrollView* list) {
  Bounds box = object.Get<Rect>().OnScreen();
  if (!list) return box;
  const Bounds view = Rect::Of(list->GameObject()).OnScreen();
  box.min = {std::max(box.min.x, view.min.x), std::max(box.min.y, view.min.y)};
  box.max = {std::min(box.max.x, view.max.x), std::min(box.max.y, view.max.y)};
  return box;
}
static bool IsEmpty(const Bounds& box) { return box.min.x >= box.max.x || box.min.y >= box.max.y; }

// Nothing else lies over it. Rows out of sight are as free as their list.
static bool IsFree(SceneObject& object, const Canvas& canvas) {
  ScrollView* const list = object.FindAbove<ScrollView>();
  SceneObject* shown = &object;
  Bounds box = SeenOf(object, list);
  if (list && IsEmpty(box)) {
    shown = &list->GameObject();
    box = Rect::Of(*shown).OnScreen();
  }
  const Vector2 quarter = box.Size() / 4;
  for (const Vector2 aside : {Vector2{0, 0}, {0, quarter.y}, {0, -quarter.y}, {quarter.x, 0}, {-quarter.x, 0}}) {
    if (IsWithin(HitOn(canvas, box.Centre() + aside), shown)) return true;
  }
  return false;
}

// In the order of the file. A card's own tick is no stop of its own, and a list is one only when nothing in it is.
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

// Where they were, or where the screen wants them to begin; in a list that has opened at what is selected.
static SceneObject* StartOf(const std::vector<SceneObject*>& all, const Canvas& canvas) {
  const std::vector<Ref<SceneObject>>& visited = Now().visited;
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
  if (SceneObject* const before = Now().reached.Get()) {
    if (before == object) return;
    for (IFocusable* focusable : FocusablesOf(*before)) focusable->SetFocused(false);
    if (Tooltip* const tip = before->FindAbove<Tooltip>()) tip->SetFocused(nullptr);
  }
  Now().reached = object;
  if (!object) return;
  BeginAt(*object);
  for (IFocusable* focusable : FocusablesOf(*object)) focusable->SetFocused(true);
  if (ScrollView* const view = object->FindAbove<ScrollView>(); view && &view->GameObject() != object)
    view->Show(object->Get<Rect>());
  if (Tooltip* const tip = object->FindAbove<Tooltip>()) tip->SetFocused(object);
}

void Forget() {
  Now().lead = false;
  Focus(nullptr);
}

// What was chosen in a list is bought or taken there.
static SceneObject* MainBesideList(const std::vector<SceneObject*>& all) {
  const auto main = std::ranges::find_if(
      all, [](const SceneObject* object) { return object->Find<KeysBegin>() && !object->FindAbove<ScrollView>(); });
  return main == all.end() ? nullptr : *main;
}

// With the words before it: whoever goes down through settings goes from line to line.
static Bounds LineOf(SceneObject& object, const Bounds& own) {
  Rect* const line = object.Parent() ? object.Parent()->Find<Rect>() : nullptr;
  const auto isStop = [](const Rect* other) { return !FocusablesOf(other->GameObject()).empty(); };
  if (!line || std::ranges::count_if(line->Children(), isStop) != 1) return own;
  const Bounds whole = line->OnScreen();
  return whole.Size().y < 2 * own.Size().y ? whole : own;
}

// The nearest one in that direction, from edge to edge, in the same row or column if there is any near. Rows out of
// sight are reached only from within their list.
static SceneObject* Towards(const std::vector<SceneObject*>& all, SceneObject& from, Vector2 direction) {
  const Bounds start = from.Get<Rect>().OnScreen();
  const ScrollView* const startList = from.FindAbove<ScrollView>();
  const bool isUpright = direction.y != 0, isBackwards = direction.x + direction.y < 0;
  struct Span {
    float low, high;
    float Middle() const { return (low + high) / 2; }
  };
  const auto along = [&](const Bounds& box) {  // as if it went to the right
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
  float least = 0;
  for (SceneObject* object : all) {
    const ScrollView* const list = object->FindAbove<ScrollView>();
    const Bounds box = SeenOf(*object, list == startList ? nullptr : list);
    if (object == &from || IsEmpty(box)) continue;
    if (along(box).low < along(start).Middle()) continue;
    const float ahead = std::max(0.0f, along(box).low - along(start).high);
    const Span other = across(*object, box);
    const float aside = std::max({0.0f, other.low - side.high, side.low - other.high});
    const float distance =
        ahead + 2.5f * aside + (aside > 0 ? detour : 0) + 0.2f * std::abs(other.Middle() - side.Middle());
    if (!best || distance < least) {
      best = object;
      least = distance;
    }
  }
  if (!best || isUpright || !startList || best->FindAbove<ScrollView>() == startList) return best;
  SceneObject* const main = MainBesideList(all);
  return main && along(main->Get<Rect>().OnScreen()).low >= along(start).Middle() ? main : best;
}

// As far as the list shows at once, or to its end.
static SceneObject* Leap(const std::vector<SceneObject*>& all, SceneObject& from, KeyCode key) {
  const ScrollView* const list = from.FindAbove<ScrollView>();
  std::vector<SceneObject*> rows;
  std::copy_if(all.begin(), all.end(), std::back_inserter(rows),
               [&](const SceneObject* object) { return object->FindAbove<ScrollView>() == list; });
  if (!list || rows.empty()) return nullptr;
  if (key == Home) return rows.front();
  if (key == End) return rows.back();
  const Vector2 start = from.Get<Rect>().OnScreen().Centre();
  const float page = Rect::Of(list->GameObject()).OnScreen().Size().y;
  SceneObject* at = &from;
  while (SceneObject* const next = Towards(rows, *at, {0, key == PageUp ? 1.0f : -1.0f})) {
    if (at != &from && std::abs(next->Get<Rect>().OnScreen().Centre().y - start.y) > page) break;
    at = next;
  }
  return at;
}

// ---------------------------------------------------------------- keys

static bool IsPress(KeyCode key) { return key == Return || key == KeypadEnter || key == Space; }

// Held arrows go on, like those of a text.
static KeyCode Pressed() {
  constexpr float patience = 0.4f, pace = 0.09f;
  State& state = Now();
  const Input& input = Input::Current();
  for (const KeyCode key :
       {UpArrow, DownArrow, LeftArrow, RightArrow, Tab, PageUp, PageDown, Home, End, Return, KeypadEnter, Space}) {
    if (!input.WentDown(key)) continue;
    state.held = IsPress(key) ? NoKey : key;
    state.heldFor = pace - patience;
    return key;
  }
  if (!input.IsHeld(state.held)) state.held = NoKey;
  if (state.held == NoKey) return NoKey;
  state.heldFor += Scenes::Current().GetClock().UnscaledDeltaTime();
  if (state.heldFor < pace) return NoKey;
  state.heldFor = 0;
  return state.held;
}

// Sooner than that a press was meant for what was there before.
constexpr double settles = 0.3;

static void Press(const std::vector<SceneObject*>& all, SceneObject& focused, KeyCode key) {
  if (!Holds(all, &focused) || Scenes::Current().GetClock().UnscaledTime() - Now().cameAt < settles) return;
  if (IsSelected(focused) && focused.FindAbove<ScrollView>()) {
    if (SceneObject* const main = MainBesideList(all)) return Focus(main);
  }
  Input& input = Input::Current();
  input.UseUp(key);  // neither the press nor its release means anything to whatever is opened
  input.ForgetHeldKeys();
  Click(focused);
}

static SceneObject* InTurn(const std::vector<SceneObject*>& all, const SceneObject& from) {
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
    default: return Leap(all, from, key);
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
  State& state = Now();
  state.pointed.reset();
  const KeyCode key = Pressed();
  const bool escapes = input.WasReleased(Escape);
  if (input.UsedMeans() != Means::Keys) state.cameFromBattle = false;
  const bool areUsed = state.lead || state.cameFromBattle;
  if (key == NoKey && !escapes && !areUsed) return;
  Canvas* const canvas = Front();
  if (!canvas) {
    if (state.lead) Forget();  // they belong to the battle
    state.cameFromBattle = true;
    return;
  }
  TextInput* writing = TextInput::Writing();
  if (writing && !IsWithin(&writing->GameObject(), &canvas->GameObject())) {
    writing->End();  // something has come over it
    writing = nullptr;
  }
  if (escapes && canvas->escape && (!input.isTextFieldActive || writing)) {
    input.UseUp(Escape);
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
  if (leavesText) state.reached = focused = &writing->GameObject();  // whoever began it
  state.lead = true;
  state.cameFromBattle = false;
  if (!focused) {
    const double now = Scenes::Current().GetClock().UnscaledTime();
    if (key == NoKey) state.cameAt = now;
    focused = StartOf(all, *canvas);
    Focus(focused);
    // What has come over the screen was perhaps not meant.
    const bool isExpected = !canvas->escape && now - canvas->ShownAt() >= settles;
    if (!IsPress(key) || !isExpected || !focused->Find<KeysBegin>()) return;
  }

  if (key == Tab) return Focus(Holds(all, focused) ? InTurn(all, *focused) : StartOf(all, *canvas));
  for (IFocusable* focusable : FocusablesOf(*focused)) {
    if (focusable->OnKey(key)) return;
  }
  if (IsPress(key)) return Press(all, *focused, key);
  if (SceneObject* const next = NextOf(all, *focused, key)) Focus(next);
}

// ---------------------------------------------------------------- what is seen of it

static void DrawAround(Painter& painter, const Bounds& box, float scale) {
  const float air =
      5 + 2 * std::sin(static_cast<float>(std::fmod(Scenes::Current().GetClock().UnscaledTime(), 1.6) / 1.6 * 2 * Pi));
  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{scale, 0, 0, scale, 0, 0};
  painter.Plate(*pictures::Find("focus"), {box.min / scale - Vector2{air, air}, box.max / scale + Vector2{air, air}});
  painter.state = before;
}

void DrawFrame(Painter& painter) {
  SceneObject* const object = Now().lead ? Focused() : nullptr;
  if (!object && Now().pointed) {
    constexpr float unitsOfScreen = 900;
    return DrawAround(painter, *Now().pointed, static_cast<float>(Screen::Current().height) / unitsOfScreen);
  }
  const TextInput* const writing = TextInput::Writing();
  if (!object || (writing && &writing->GameObject() != object))
    return;  // a field shows by itself that it is written into
  const ScrollView* const list = object->FindAbove<ScrollView>();
  const Bounds box = SeenOf(*object, list && &list->GameObject() != object ? list : nullptr);
  if (IsEmpty(box)) return;
  DrawAround(painter, box, std::max(0.01f, object->Get<Rect>().PixelsPerUnit()));
}

}  // namespace keys
}  // namespace warfleet::ui
