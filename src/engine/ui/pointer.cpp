#include "engine/ui/pointer.h"

#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"
#include "engine/objects/scenes.h"
#include "engine/ui/graphics.h"
#include "engine/ui/keys.h"
#include "engine/ui/lists.h"
#include "engine/ui/rect.h"

namespace warfleet::ui {

static const RegisterComponents<PointerBackground> registered;

using Kind = PointerEvent::Kind;

static std::vector<PointerBackground*>& Backgrounds() {
  static std::vector<PointerBackground*> backgrounds;
  return backgrounds;
}
void PointerBackground::OnSwitchedOn() { Backgrounds().push_back(this); }
void PointerBackground::OnSwitchedOff() { std::erase(Backgrounds(), this); }

// ---------------------------------------------------------------- telling

static bool Hears(const Component& component) { return component.Type().callbacks & CallsOnPointer; }

static bool Tell(Component& component, const PointerEvent& event) {
  try {
    return component.OnPointer(event);
  } catch (const std::exception& exception) {
    log::Exception(exception, component.GameObject().name + " under the pointer");
    return true;
  }
}

// All components of the object hear it.
static bool TellObject(SceneObject& object, const PointerEvent& event, std::vector<Component*>* told = nullptr) {
  if (!object.IsActiveInScene()) return false;
  if (told) told->clear();
  bool isTaken = false;
  for (Component* component : std::vector(object.Components())) {
    if (!component->IsActiveAndEnabled() || !Hears(*component)) continue;
    if (told) told->push_back(component);
    isTaken |= Tell(*component, event);
  }
  return isTaken;
}

// The object that took it: this one or the nearest parent that did.
static SceneObject* TellUpwards(SceneObject* object, const PointerEvent& event,
                                std::vector<Component*>* told = nullptr) {
  for (; object; object = object->Parent()) {
    if (TellObject(*object, event, told)) return object;
  }
  return nullptr;
}

static SceneObject* TellBackground(const PointerEvent& event, std::vector<Component*>* told = nullptr) {
  const std::vector<PointerBackground*> backgrounds = Backgrounds();
  for (auto at = backgrounds.rbegin(); at != backgrounds.rend(); ++at) {
    if (TellObject((*at)->GameObject(), event, told)) return &(*at)->GameObject();
  }
  return nullptr;
}

bool IsWithin(const SceneObject* object, const SceneObject* above) {
  for (; object; object = object->Parent()) {
    if (object == above) return true;
  }
  return false;
}

PointerEvent PointerRouter::Make(Kind kind, int id, const Pointer& pointer, Vector2 delta) const {
  const int button = kind == Kind::Enter || kind == Kind::Exit
                         ? 0
                         : pointer.press.button;  // whichever is held, what it leaves goes dark
  return {kind, pointer.position, delta, id, button, pointer.dragged.Get()};
}

void Click(SceneObject& object) {
  const Bounds area = Rect::Of(object).OnScreen();
  PointerEvent event{Kind::Down, area.Centre(), {}, 0, 0, nullptr};
  for (const Kind kind : {Kind::Down, Kind::Up, Kind::Click}) {
    event.kind = kind;
    for (SceneObject* at = &object; at; at = at->Parent()) {
      bool isTaken = false;
      for (Component* component : std::vector(at->Components())) {
        if (!component->IsRemoved() && Hears(*component)) isTaken |= Tell(*component, event);
      }
      if (isTaken) break;
    }
  }
}

// ---------------------------------------------------------------- hitting

// The foremost element at a point that is given in the frame of the element's parent.
static SceneObject* HitElement(const Rect& rect, Vector2 point) {
  if (rect.group && !rect.group->blocksPointer) return nullptr;
  if (rect.GetCanvas() && &rect.GetCanvas()->GetRect() == &rect && !rect.GetCanvas()->Enabled()) return nullptr;
  point = rect.GameObject().ToParent().Inverse().Point(point);
  if (rect.clipping && !rect.clipping->LetsThrough(point)) return nullptr;
  const std::vector<Rect*>& children = rect.Children();
  size_t i = children.size();
  for (; i > 0 && children[i - 1]->GameObject().order >= 0; --i) {
    const Canvas* const own = children[i - 1]->GetCanvas();
    if (own && own->sortOrder != 0 && own->IsNested() && &own->GetRect() == children[i - 1]) continue;  // by itself
    if (SceneObject* const hit = HitElement(*children[i - 1], point)) return hit;
  }
  if (rect.Box().Contains(point)) {
    for (const Graphic* graphic : rect.Graphics()) {
      if (graphic->IsActiveAndEnabled() && graphic->IsHit(point)) return &rect.GameObject();
    }
  }
  for (; i > 0; --i) {
    if (SceneObject* const hit = HitElement(*children[i - 1], point)) return hit;
  }
  return nullptr;
}

// Whether one thing is drawn over another.
static bool IsInFront(const SceneObject& object, const SceneObject& other) {
  const auto pathOf = [](const SceneObject& from) {
    std::vector<const SceneObject*> path;
    for (const SceneObject* at = &from; at; at = at->Parent()) path.insert(path.begin(), at);
    return path;
  };
  const auto one = pathOf(object), two = pathOf(other);
  size_t i = 0;
  while (i < one.size() && i < two.size() && one[i] == two[i]) ++i;
  if (i == one.size()) return two[i]->order < 0;
  if (i == two.size()) return one[i]->order >= 0;
  if (one[i]->order != two[i]->order) return one[i]->order > two[i]->order;
  const std::vector<SceneObject*>& siblings = i > 0 ? one[i - 1]->Children() : object.GetScene().Roots();
  return std::find(siblings.begin(), siblings.end(), one[i]) > std::find(siblings.begin(), siblings.end(), two[i]);
}

static bool ComesFirst(const SceneObject& object, const SceneObject& other) {
  const auto isOffered = [](const SceneObject& thing) {
    const auto* const offer = thing.Find<IPointerOffer>();
    return offer && offer->IsOffered();
  };
  const bool isObjectOffered = isOffered(object);
  return isObjectOffered == isOffered(other) ? IsInFront(object, other) : isObjectOffered;
}

static SceneObject* HitWorld(Vector2 position) {
  for (Canvas* canvas : Canvas::All()) {
    if (!canvas->inWorld || !canvas->takesPointer) continue;
    const Vector2 own = canvas->ToScreen().Inverse().Point(position);
    if (SceneObject* const hit = HitElement(canvas->GetRect(), canvas->GameObject().ToParent().Point(own))) return hit;
  }
  const std::vector<Scene*>& scenes = Scenes::Current().All();
  static std::vector<Collider*> found;
  for (auto scene = scenes.rbegin(); scene != scenes.rend(); ++scene) {
    const Camera* const camera = Camera::Main(**scene);
    if (!camera) continue;
    const Vector2 point = camera->ScreenToWorld(position);
    const float furthestAside = DrawnElsewhere::Furthest();
    (*scene)->GetPhysics().FindInCircle(point, furthestAside, 0, found);
    if (furthestAside > 0) {
      std::erase_if(found, [&](const Collider* collider) {
        return !collider->Contains(point - DrawnElsewhere::WayOf(collider->GameObject(), point));
      });
    }
    SceneObject* foremost = nullptr;
    for (const Collider* collider : found) {
      // Ranges of guns and the like are no surfaces: only what itself hears the pointer is hit.
      const std::vector<Component*>& components = collider->GameObject().Components();
      const bool hears = std::any_of(components.begin(), components.end(),
                                     [](const Component* c) { return c->IsActiveAndEnabled() && Hears(*c); });
      if (hears && (!foremost || ComesFirst(collider->GameObject(), *foremost))) foremost = &collider->GameObject();
    }
    if (foremost) return foremost;
  }
  return nullptr;
}

SceneObject* HitOn(const Canvas& canvas, Vector2 position) {
  if (!canvas.IsActiveAndEnabled()) return nullptr;
  // Its frame's parent is the window, or for one within another whatever lies between.
  const Vector2 own = canvas.ToWindow().Inverse().Point(position);
  return HitElement(canvas.GetRect(), canvas.GameObject().ToParent().Point(own));
}

static SceneObject* HitInterface(Vector2 position) {
  const std::vector<Canvas*> canvases = Canvas::Overlays();
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas) {
    (*canvas)->Layout();
    if (SceneObject* const hit = HitOn(**canvas, position)) return hit;
  }
  return nullptr;
}

SceneObject* PointerRouter::Hit(Vector2 position) const {
  if (SceneObject* const hit = HitInterface(position)) return hit;
  return HitWorld(position);
}

// Nothing below a group that is out of reach hears the pointer.
static SceneObject* InReach(SceneObject* object) {
  for (SceneObject* at = object; at; at = at->Parent()) {
    const CanvasGroup* const group = at->Find<CanvasGroup>();
    if (group && !group->interactable) object = at->Parent();
  }
  return object;
}

// Whether something belongs to a dialog or menu that keeps the player from all that lies behind it.
static bool IsModal(const SceneObject* object) {
  const Canvas* canvas = object ? object->FindAbove<Canvas>() : nullptr;
  while (canvas && canvas->IsNested()) canvas = canvas->GameObject().Parent()->FindAbove<Canvas>();
  if (!canvas) return false;
  const auto isCurtain = [](const Rect& rect) {
    return std::any_of(rect.Graphics().begin(), rect.Graphics().end(),
                       [](const Graphic* graphic) { return graphic->takesPointer; });
  };
  const Rect& whole = canvas->GetRect();
  const Vector2 size = whole.Size();
  return canvas->takesKeys || isCurtain(whole) ||
         std::any_of(whole.Children().begin(), whole.Children().end(), [&](const Rect* child) {
           return child->Size().x >= size.x && child->Size().y >= size.y && isCurtain(*child);
         });
}

// ---------------------------------------------------------------- fingers

static bool IsPressable(const SceneObject& object) { return object.Find<IFocusable>() && !object.Find<ScrollView>(); }

static void AimAt(Rect& rect, const Canvas& canvas, Vector2 position, std::optional<Vector2>& aim) {
  constexpr float least = 0.104f;  // of the window's height: seven millimetres of a phone's
  if (rect.group && !rect.group->blocksPointer) return;
  if (!IsPressable(rect.GameObject())) {
    for (Rect* child : rect.Children()) AimAt(*child, canvas, position, aim);
    return;
  }
  const Bounds box = rect.OnScreen();
  const float wished = least * static_cast<float>(Screen::Current().height);
  const Vector2 room{std::max(box.Size().x, wished), std::max(box.Size().y, wished)};
  if (!Bounds::Around(box.Centre(), room).Contains(position)) return;
  const Vector2 edge = box.Size() / 4;  // others may lie over it there
  const Vector2 inside{Clamp(position.x, box.min.x + edge.x, box.max.x - edge.x),
                       Clamp(position.y, box.min.y + edge.y, box.max.y - edge.y)};
  const Vector2 way = inside - position;
  if (aim && aim->Length() <= way.Length()) return;
  if (IsWithin(HitOn(canvas, inside), &rect.GameObject())) aim = way;
}

// From where a finger touches to the button that it means: they are large enough for it even where they don't look so.
static Vector2 AimOf(Vector2 position) {
  SceneObject* const hit = HitInterface(position);
  for (const SceneObject* at = hit; at; at = at->Parent()) {
    if (IsPressable(*at)) return {};
  }
  if (!hit && HitWorld(position)) return {};
  std::optional<Vector2> aim;
  const std::vector<Canvas*> canvases = Canvas::Overlays();
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend() && !aim; ++canvas) {
    AimAt((*canvas)->GetRect(), **canvas, position, aim);
    if (hit && IsWithin(hit, &(*canvas)->GameObject())) break;  // nothing behind it is meant
  }
  return aim.value_or(Vector2{});
}

// ---------------------------------------------------------------- routing

PointerRouter& PointerRouter::Instance() {
  static PointerRouter router;
  return router;
}

static const bool isRouterSet = [] {
  Input::Current().router = &PointerRouter::Instance();
  return true;
}();

void PointerRouter::Route(const std::vector<PointerChange>& changes) {
  if (!changes.empty()) keys::Forget();
  keys::Run();
  for (PointerChange change : changes) {
    Pointer& pointer = _pointers[change.pointer];
    pointer.isSeen = true;
    if (change.pointer != 0 && change.kind == PointerChange::Kind::Down)
      pointer.aim = FindAwaited(change.pointer, change.position) ? Vector2{} : AimOf(change.position);
    change.position += pointer.aim;
    switch (change.kind) {
      case PointerChange::Kind::Move: Move(change.pointer, pointer, change.position); break;
      case PointerChange::Kind::Down: Down(change.pointer, pointer, change); break;
      case PointerChange::Kind::Up: Up(change.pointer, pointer, change); break;
      case PointerChange::Kind::Cancel:
        pointer.press.isClick = false;
        Leave(change.pointer, pointer, nullptr);
        Release(change.pointer, pointer);
        break;
      case PointerChange::Kind::Wheel: {
        pointer.position = change.position;
        const PointerEvent event{Kind::Wheel, change.position, change.wheel, change.pointer, 0, nullptr};
        SceneObject* const hit = Hit(change.position);
        if (!TellUpwards(InReach(hit), event) && !IsModal(hit)) TellBackground(event);
        break;
      }
    }
    // A finger that has left the glass points at nothing.
    if (change.pointer != 0 && !pointer.press.isDown) {
      Leave(change.pointer, pointer, nullptr);
      _pointers.erase(change.pointer);
    }
  }
  // What opens under a resting mouse while keys are used is not meant until it moves.
  const bool rests = changes.empty() && Input::Current().UsedMeans() == Means::Keys;
  for (auto& [id, pointer] : _pointers) keys::Lead() ? Leave(id, pointer, nullptr) : Hover(id, pointer, rests);
}

void PointerRouter::ForgoClick(int pointer) {
  if (const auto found = _pointers.find(pointer); found != _pointers.end()) found->second.press.isClick = false;
}

void PointerRouter::AwaitSecondClick(SceneObject& object, Vector2 position, double seconds) {
  _awaited = {&object, position, object.GetScene().GetClock().UnscaledTime() + seconds};
}

SceneObject* PointerRouter::FindAwaited(int id, Vector2 position) const {
  SceneObject* const object = _awaited.object.Get();
  if (!object || !object->IsActiveInScene() || object->GetScene().GetClock().UnscaledTime() > _awaited.until)
    return nullptr;
  const float reach = (id == 0 ? 0.01f : 0.03f) * static_cast<float>(Screen::Current().height);  // fingers are broad
  return Distance(position, _awaited.position) <= reach && !IsModal(HitInterface(position)) ? object : nullptr;
}

void PointerRouter::Leave(int id, Pointer& pointer, const SceneObject* hit) {
  std::vector<SceneObject*> left;
  for (size_t i = 0; i < pointer.entered.size();) {
    SceneObject* const object = pointer.entered[i].Get();
    if (object && hit && IsWithin(hit, object)) {
      ++i;
      continue;
    }
    if (object) left.push_back(object);
    pointer.entered.erase(pointer.entered.begin() + static_cast<ptrdiff_t>(i));
  }
  for (SceneObject* object : left) TellObject(*object, Make(Kind::Exit, id, pointer));
}

void PointerRouter::Hover(int id, Pointer& pointer, bool entersNothing) {
  if (!pointer.isSeen) return;
  SceneObject* const hit = InReach(Hit(pointer.position));
  Leave(id, pointer, hit);
  if (entersNothing) return;
  std::vector<Ref<SceneObject>> entered;
  for (SceneObject* object = hit; object; object = object->Parent()) {
    const auto known = std::find_if(pointer.entered.begin(), pointer.entered.end(),
                                    [&](const Ref<SceneObject>& e) { return e.Get() == object; });
    if (known != pointer.entered.end()) break;  // it and those above have heard of it
    entered.emplace_back(*object);
    if (TellObject(*object, Make(Kind::Enter, id, pointer))) break;
  }
  pointer.entered.insert(pointer.entered.begin(), entered.begin(), entered.end());
}

void PointerRouter::Down(int id, Pointer& pointer, const PointerChange& change) {
  if (pointer.press.isDown) return;  // a second button of the mouse
  pointer.position = change.position;
  pointer.press.button = change.button;
  Hover(id, pointer);
  SceneObject* const awaited = FindAwaited(id, change.position);
  _awaited = {};
  SceneObject* const onInterface = awaited ? nullptr : HitInterface(change.position);
  SceneObject* const hit = awaited ? awaited : onInterface ? InReach(onInterface) : HitWorld(change.position);
  pointer.press = {.isDown = true,
                   .button = change.button,
                   .start = change.position,
                   .hit = hit,
                   .isOnInterface = onInterface != nullptr,
                   .isOnBackground = !hit && !onInterface,
                   .isClick = true,
                   .isSecond = awaited != nullptr};
  const PointerEvent event = Make(Kind::Down, id, pointer);
  std::vector<Component*> told;
  SceneObject* holder = TellUpwards(hit, event, &told);
  if (!holder && !onInterface) holder = TellBackground(event, &told);
  if (!holder) return;
  if (holder->Find<IFocusable>()) keys::BeginAt(*holder);
  pointer.press.holder = holder;
  pointer.press.held = std::move(told);
  pointer.press.sceneLives = holder->GetScene().TasksLive();
}

// The release: whatever has become of those that took the press.
void PointerRouter::Release(int id, Pointer& pointer) {
  const PointerEvent event = Make(Kind::Up, id, pointer);
  const std::vector<Component*> held = std::exchange(pointer.press.held, {});
  const std::shared_ptr<bool> sceneLives = std::exchange(pointer.press.sceneLives, nullptr);
  for (Component* component : held) {
    if (*sceneLives) Tell(*component, event);
  }
  if (pointer.press.isDragging && pointer.dragged) {
    SceneObject* const dragged = pointer.dragged.Get();
    TellObject(*dragged, Make(Kind::EndDrag, id, pointer));
  }
  pointer.dragged = nullptr;
  pointer.press = {};
}

void PointerRouter::Move(int id, Pointer& pointer, Vector2 position) {
  const Vector2 delta = position - pointer.position;
  pointer.position = position;
  Press& press = pointer.press;
  if (!press.isDown) return;
  const float threshold = std::max(6.0f, static_cast<float>(Screen::Current().height) * 0.01f);
  if (!press.isDragging && (position - press.start).Length() >= threshold) {
    press.isDragging = true;
    PointerEvent event = Make(Kind::BeginDrag, id, pointer, position - press.start);
    event.position = press.start;
    SceneObject* taker = TellUpwards(press.hit.Get(), event);
    const bool isKept = press.isOnInterface && (press.holder || IsModal(press.hit.Get()));
    if (!taker && !isKept) taker = TellBackground(event);
    pointer.dragged = taker;
    if (taker && taker != press.holder.Get()) {
      // A swipe is no press: what lay under it is let go, and does not count as clicked.
      press.isClick = false;
      const std::vector<Component*> held = std::exchange(press.held, {});
      PointerEvent up = Make(Kind::Up, id, pointer);
      for (Component* component : held) {
        if (*press.sceneLives) Tell(*component, up);
      }
    }
  }
  if (press.isDragging && pointer.dragged) {
    Hover(id, pointer);
    if (SceneObject* const dragged = pointer.dragged.Get()) TellObject(*dragged, Make(Kind::Drag, id, pointer, delta));
  }
}

void PointerRouter::Up(int id, Pointer& pointer, const PointerChange& change) {
  if (!pointer.press.isDown || change.button != pointer.press.button) return;
  pointer.position = change.position;
  const Press press = pointer.press;
  SceneObject* const under = press.isSecond ? nullptr : HitInterface(change.position);
  SceneObject* const hit = press.isSecond ? press.hit.Get() : under ? InReach(under) : HitWorld(change.position);
  if (press.isDragging && pointer.dragged) {
    Hover(id, pointer);
    PointerEvent drop = Make(Kind::Drop, id, pointer);
    if (hit != pointer.dragged.Get()) TellUpwards(hit, drop);
    Leave(id, pointer, nullptr);  // those who pass it by have seen a drag, which is over
  }
  Release(id, pointer);
  if (!press.isClick) return;
  PointerEvent click = Make(Kind::Click, id, pointer);
  click.button = press.button;
  SceneObject* const pressed = press.hit.Get();
  if (press.isOnBackground) {
    if (!hit && !under) TellBackground(click);
    return;
  }
  // From the innermost object that was under both ends of the press.
  SceneObject* common = pressed;
  while (common && !IsWithin(hit, common)) common = common->Parent();
  if (!common || (press.holder && !IsWithin(common, press.holder.Get()))) return;
  if (!TellUpwards(common, click) && !press.isOnInterface) TellBackground(click);
}

}  // namespace warfleet::ui
