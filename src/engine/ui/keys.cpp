#include "engine/ui/keys.h"

#include "engine/input.h"
#include "engine/ui/lists.h"
#include "engine/ui/pointer.h"

namespace warfleet::ui::keys {

static Ref<SceneObject>& Reached() {
  static Ref<SceneObject> reached;
  return reached;
}

// Where the keys were before a list or dialog opened: they go on from there when it has closed.
static Ref<SceneObject>& Left() {
  static Ref<SceneObject> left;
  return left;
}

SceneObject* Focused() {
  SceneObject* const object = Reached().Get();
  return object && object->IsActiveInScene() ? object : nullptr;
}

static void Focus(SceneObject* object) {
  if (SceneObject* const before = Reached().Get()) {
    if (before == object) return;
    if (object && before->FindAbove<Canvas>() != object->FindAbove<Canvas>()) Left() = before;
    if (IFocusable* const focusable = before->Find<IFocusable>()) focusable->SetFocused(false);
  }
  Reached() = object;
  if (!object) return;
  object->Get<IFocusable>().SetFocused(true);
  if (ScrollView* const view = object->FindAbove<ScrollView>()) view->Show(object->Get<Rect>());
}

void Forget() { Focus(nullptr); }

static void Collect(const Rect& rect, std::vector<SceneObject*>& found) {
  if (rect.group && !rect.group->interactable) return;
  const IFocusable* const focusable = rect.GameObject().Find<IFocusable>();
  if (focusable && focusable->CanFocus()) found.push_back(&rect.GameObject());
  for (const Rect* child : rect.Children()) Collect(*child, found);
}

// What a list shows of it: rows out of sight are reached only from within the list.
static Bounds SeenOf(SceneObject& object, const ScrollView* list) {
  Bounds box = object.Get<Rect>().OnScreen();
  if (!list) return box;
  const Bounds view = Rect::Of(list->GameObject()).OnScreen();
  box.min = {std::max(box.min.x, view.min.x), std::max(box.min.y, view.min.y)};
  box.max = {std::min(box.max.x, view.max.x), std::min(box.max.y, view.max.y)};
  return box;
}

// The nearest one in that direction, from edge to edge; what lies aside counts as farther.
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
  const auto across = [&](const Bounds& box) { return isUpright ? Span{box.min.x, box.max.x} : Span{box.min.y, box.max.y}; };
  SceneObject* best = nullptr;
  float least = 0;
  for (SceneObject* object : all) {
    const ScrollView* const list = object->FindAbove<ScrollView>();
    const Bounds box = SeenOf(*object, list == startList ? nullptr : list);
    if (object == &from || box.min.x >= box.max.x || box.min.y >= box.max.y) continue;
    if (along(box).low < along(start).Middle()) continue;
    const float ahead = std::max(0.0f, along(box).low - along(start).high);
    const float aside = std::max({0.0f, across(box).low - across(start).high, across(start).low - across(box).high});
    const float distance = ahead + 2.5f * aside + 0.2f * std::abs(across(box).Middle() - across(start).Middle());
    if (!best || distance < least) {
      best = object;
      least = distance;
    }
  }
  return best;
}

void Run() {
  using namespace warfleet::keys;
  const Input& input = Input::Current();
  const auto pressed = [&](int key) { return input.WentDown(key); };
  const bool anyKey = pressed(Tab) || pressed(Return) || pressed(KeypadEnter) || pressed(Space) || pressed(UpArrow) || pressed(DownArrow) || pressed(LeftArrow) ||
                      pressed(RightArrow) || input.WasReleased(Escape);
  if (!anyKey) return;
  const std::vector<Canvas*> canvases = Canvas::Overlays();
  const auto front = std::find_if(canvases.rbegin(), canvases.rend(), [](const Canvas* canvas) { return canvas->takesKeys || canvas->escape; });
  if (front == canvases.rend()) return;
  Canvas& canvas = **front;
  if (input.WasReleased(Escape) && canvas.escape && !input.isTextFieldActive) {
    Input::Current().UseUp(Escape);
    return canvas.escape.Run();
  }
  if (!canvas.takesKeys || (input.isTextFieldActive && !pressed(Tab))) return;

  std::vector<SceneObject*> all;
  canvas.Layout();
  Collect(canvas.GetRect(), all);
  if (all.empty()) return;
  SceneObject* const focused = Focused();
  const auto at = std::find(all.begin(), all.end(), focused);
  if (at == all.end()) {
    // From where they were, or else from what is selected, or from the first.
    auto start = std::find(all.begin(), all.end(), Left().Get());
    if (start == all.end() && canvas.IsNested()) {
      start = std::find_if(all.begin(), all.end(), [](const SceneObject* object) {
        const ButtonLook* const look = object->Find<ButtonLook>();
        return look && look->IsSelected();
      });
    }
    return Focus(start == all.end() ? all.front() : *start);
  }
  if (pressed(Tab)) {
    const bool isBack = input.IsHeld(RightShift) || input.IsHeld(LeftShift);
    const size_t place = static_cast<size_t>(at - all.begin());
    return Focus(all[(place + (isBack ? all.size() - 1 : 1)) % all.size()]);
  }
  if (pressed(Return) || pressed(KeypadEnter) || pressed(Space)) {
    Input::Current().ForgetHeldKeys();  // its release means nothing to whatever is opened
    return Click(*focused);
  }
  for (const auto& [key, direction] : {std::pair{UpArrow, Vector2{0, 1}}, {DownArrow, {0, -1}}, {RightArrow, {1, 0}}, {LeftArrow, {-1, 0}}}) {
    if (!pressed(key) || focused->Get<IFocusable>().OnKey(key)) continue;
    if (SceneObject* const next = Towards(all, *focused, direction)) Focus(next);
  }
}

}  // namespace warfleet::ui::keys
