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

// ---------------------------------------------------------------- sending events

static bool HandlesPointer(const Component& component) { return component.Type().callbacks & CallsOnPointer; }

static bool Send(Component& component, const PointerEvent& event) {
  try {
    return component.OnPointer(event);
  } catch (const std::exception& exception) {
    log::Exception(exception, component.GameObject().name + " under the pointer");
    return true;
  }
}

// Sends the event to all components of the object, and returns whether any of them took it.
static bool SendTo(SceneObject& object, const PointerEvent& event, std::vector<Component*>* receivers = nullptr) {
  if (!object.IsActiveInScene()) return false;
  if (receivers) receivers->clear();
  bool isTaken = false;
  for (Component* component : std::vector(object.Components())) {
    if (!component->IsActiveAndEnabled() || !HandlesPointer(*component)) continue;
    if (receivers) receivers->push_back(component);
    isTaken |= Send(*component, event);
  }
  return isTaken;
}

// Sends the event to the object, then to one parent after another until one takes it. Returns the object that took it.
static SceneObject* SendUpwards(SceneObject* object, const PointerEvent& event,
                                std::vector<Component*>* receivers = nullptr) {
  for (; object; object = object->Parent()) {
    if (SendTo(*object, event, receivers)) return object;
  }
  return nullptr;
}

static SceneObject* SendToBackground(const PointerEvent& event, std::vector<Component*>* receivers = nullptr) {
  const std::vector<PointerBackground*> backgrounds = Backgrounds();
  for (auto at = backgrounds.rbegin(); at != backgrounds.rend(); ++at) {
    if (SendTo((*at)->GameObject(), event, receivers)) return &(*at)->GameObject();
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
  // Elements ignore events of other buttons, but must always notice when the pointer enters or leaves them.
  const int button = kind == Kind::Enter || kind == Kind::Exit ? 0 : pointer.press.button;
  return {kind, pointer.position, delta, id, button, pointer.dragged.Get()};
}

void Click(SceneObject& object) {
  const Bounds area = Rect::Of(object).ScreenBox();
  PointerEvent event{Kind::Down, area.Centre(), {}, 0, 0, nullptr};
  for (const Kind kind : {Kind::Down, Kind::Up, Kind::Click}) {
    event.kind = kind;
    for (SceneObject* at = &object; at; at = at->Parent()) {
      bool isTaken = false;
      for (Component* component : std::vector(at->Components())) {
        if (!component->IsRemoved() && HandlesPointer(*component)) isTaken |= Send(*component, event);
      }
      if (isTaken) break;
    }
  }
}

// ---------------------------------------------------------------- hit testing

// Returns the frontmost element at a point, which is given in the frame of the parent of `rect`.
static SceneObject* HitElement(const Rect& rect, Vector2 point) {
  if (rect.group && !rect.group->blocksPointer) return nullptr;
  if (rect.GetCanvas() && &rect.GetCanvas()->GetRect() == &rect && !rect.GetCanvas()->Enabled()) return nullptr;
  point = rect.GameObject().ToParent().Inverse().Point(point);
  if (rect.clipping && !rect.clipping->LetsThrough(point)) return nullptr;
  const std::vector<Rect*>& children = rect.Children();
  size_t i = children.size();
  for (; i > 0 && children[i - 1]->GameObject().order >= 0; --i) {
    const Canvas* const own = children[i - 1]->GetCanvas();
    // A nested overlay is tested separately.
    if (own && own->sortOrder != 0 && own->IsNested() && &own->GetRect() == children[i - 1]) continue;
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

// Returns whether `object` is drawn over `other`.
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
    const float furthestAside = DrawnElsewhere::MaxReach();
    (*scene)->GetPhysics().FindInCircle(point, furthestAside, 0, found);
    if (furthestAside > 0) {
      std::erase_if(found, [&](const Collider* collider) {
        return !collider->Contains(point - DrawnElsewhere::Offset(collider->GameObject(), point));
      });
    }
    SceneObject* foremost = nullptr;
    for (const Collider* collider : found) {
      // A collider such as a gun's range can't be hit: the collider's own object must handle pointer events.
      const std::vector<Component*>& components = collider->GameObject().Components();
      const bool canBeHit = std::any_of(components.begin(), components.end(), [](const Component* c) {
        return c->IsActiveAndEnabled() && HandlesPointer(*c);
      });
      if (canBeHit && (!foremost || ComesFirst(collider->GameObject(), *foremost))) foremost = &collider->GameObject();
    }
    if (foremost) return foremost;
  }
  return nullptr;
}

SceneObject* HitOn(const Canvas& canvas, Vector2 position) {
  if (!canvas.IsActiveAndEnabled()) return nullptr;
  // HitElement expects a point in the parent's frame: that of the window or, if nested, of the object above.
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

// Returns the object or, if it is in a CanvasGroup that isn't interactable, the parent of that group.
static SceneObject* FindReachable(SceneObject* object) {
  for (SceneObject* at = object; at; at = at->Parent()) {
    const CanvasGroup* const group = at->Find<CanvasGroup>();
    if (group && !group->interactable) object = at->Parent();
  }
  return object;
}

// Returns whether the object belongs to a modal dialog or menu, which keeps the pointer from everything behind it.
static bool IsModal(const SceneObject* object) {
  const Canvas* canvas = object ? object->FindAbove<Canvas>() : nullptr;
  while (canvas && canvas->IsNested()) canvas = canvas->GameObject().Parent()->FindAbove<Canvas>();
  if (!canvas) return false;
  const auto isCurtain = [](const Rect& rect) {
    return std::any_of(rect.Graphics().begin(), rect.Graphics().end(),
                       [](const Graphic* graphic) { return graphic->takesPointer; });
  };
  const Rect& root = canvas->GetRect();
  const Vector2 size = root.Size();
  return canvas->takesKeys || isCurtain(root) ||
         std::any_of(root.Children().begin(), root.Children().end(), [&](const Rect* child) {
           return child->Size().x >= size.x && child->Size().y >= size.y && isCurtain(*child);
         });
}

// ---------------------------------------------------------------- touches

static bool IsPressable(const SceneObject& object) { return object.Find<IFocusable>() && !object.Find<ScrollView>(); }

static void AimAt(Rect& rect, const Canvas& canvas, Vector2 position, std::optional<Vector2>& aim) {
  constexpr float smallestTarget = 0.104f;  // as a fraction of the window's height: 7 mm on a phone
  if (rect.group && !rect.group->blocksPointer) return;
  if (!IsPressable(rect.GameObject())) {
    for (Rect* child : rect.Children()) AimAt(*child, canvas, position, aim);
    return;
  }
  const Bounds box = rect.ScreenBox();
  const float minSize = smallestTarget * static_cast<float>(Screen::Current().height);
  const Vector2 room{std::max(box.Size().x, minSize), std::max(box.Size().y, minSize)};
  if (!Bounds::Around(box.Centre(), room).Contains(position)) return;
  const Vector2 edge = box.Size() / 4;  // aims away from the edges, which something else may cover
  const Vector2 inside{Clamp(position.x, box.min.x + edge.x, box.max.x - edge.x),
                       Clamp(position.y, box.min.y + edge.y, box.max.y - edge.y)};
  const Vector2 offset = inside - position;
  if (aim && aim->Length() <= offset.Length()) return;
  if (IsWithin(HitOn(canvas, inside), &rect.GameObject())) aim = offset;
}

// Returns the offset from a touch to the button that it was meant for. For touches, small buttons are larger than they
// look.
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
    if (hit && IsWithin(hit, &(*canvas)->GameObject())) break;  // the element that was hit covers all canvases behind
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
        if (!SendUpwards(FindReachable(hit), event) && !IsModal(hit)) SendToBackground(event);
        break;
      }
    }
    // A lifted finger no longer points at anything.
    if (change.pointer != 0 && !pointer.press.isDown) {
      Leave(change.pointer, pointer, nullptr);
      _pointers.erase(change.pointer);
    }
  }
  // While the player uses the keyboard, elements that appear under the resting mouse aren't hovered until it moves.
  const bool rests = changes.empty() && Input::Current().LastInputDevice() == InputDevice::Keys;
  for (auto& [id, pointer] : _pointers) keys::WereUsedLast() ? Leave(id, pointer, nullptr) : Hover(id, pointer, rests);
}

void PointerRouter::CancelClick(int pointer) {
  if (const auto found = _pointers.find(pointer); found != _pointers.end()) found->second.press.isClick = false;
}

void PointerRouter::AwaitSecondClick(SceneObject& object, Vector2 position, double seconds) {
  _awaited = {&object, position, object.GetScene().GetClock().UnscaledTime() + seconds};
}

SceneObject* PointerRouter::FindAwaited(int id, Vector2 position) const {
  SceneObject* const object = _awaited.object.Get();
  if (!object || !object->IsActiveInScene() || object->GetScene().GetClock().UnscaledTime() > _awaited.until)
    return nullptr;
  // Fingers are less precise.
  const float reach = (id == 0 ? 0.01f : 0.03f) * static_cast<float>(Screen::Current().height);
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
  for (SceneObject* object : left) SendTo(*object, Make(Kind::Exit, id, pointer));
}

void PointerRouter::Hover(int id, Pointer& pointer, bool entersNothing) {
  if (!pointer.isSeen) return;
  SceneObject* const hit = FindReachable(Hit(pointer.position));
  Leave(id, pointer, hit);
  if (entersNothing) return;
  std::vector<Ref<SceneObject>> entered;
  for (SceneObject* object = hit; object; object = object->Parent()) {
    const auto known = std::find_if(pointer.entered.begin(), pointer.entered.end(),
                                    [&](const Ref<SceneObject>& e) { return e.Get() == object; });
    if (known != pointer.entered.end()) break;  // this object and all its parents have already been entered
    entered.emplace_back(*object);
    if (SendTo(*object, Make(Kind::Enter, id, pointer))) break;
  }
  pointer.entered.insert(pointer.entered.begin(), entered.begin(), entered.end());
}

void PointerRouter::Down(int id, Pointer& pointer, const PointerChange& change) {
  if (pointer.press.isDown) return;  // a second mouse button
  pointer.position = change.position;
  pointer.press.button = change.button;
  Hover(id, pointer);
  SceneObject* const awaited = FindAwaited(id, change.position);
  _awaited = {};
  SceneObject* const onInterface = awaited ? nullptr : HitInterface(change.position);
  SceneObject* const hit = awaited ? awaited : onInterface ? FindReachable(onInterface) : HitWorld(change.position);
  pointer.press = {.isDown = true,
                   .button = change.button,
                   .start = change.position,
                   .hit = hit,
                   .isOnInterface = onInterface != nullptr,
                   .isOnBackground = !hit && !onInterface,
                   .isClick = true,
                   .isSecond = awaited != nullptr};
  const PointerEvent event = Make(Kind::Down, id, pointer);
  std::vector<Component*> receivers;
  SceneObject* holder = SendUpwards(hit, event, &receivers);
  if (!holder && !onInterface) holder = SendToBackground(event, &receivers);
  if (!holder) return;
  if (holder->Find<IFocusable>()) keys::SetFocusStart(*holder);
  pointer.press.holder = holder;
  pointer.press.held = std::move(receivers);
  pointer.press.sceneLives = holder->GetScene().AliveFlag();
}

// Sends the Up to the components that received the Down, even if they were deactivated or removed, and ends the drag.
void PointerRouter::Release(int id, Pointer& pointer) {
  const PointerEvent event = Make(Kind::Up, id, pointer);
  const std::vector<Component*> held = std::exchange(pointer.press.held, {});
  const std::shared_ptr<bool> sceneLives = std::exchange(pointer.press.sceneLives, nullptr);
  for (Component* component : held) {
    if (*sceneLives) Send(*component, event);
  }
  if (pointer.press.isDragging && pointer.dragged) {
    SceneObject* const dragged = pointer.dragged.Get();
    SendTo(*dragged, Make(Kind::EndDrag, id, pointer));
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
    SceneObject* taker = SendUpwards(press.hit.Get(), event);
    const bool isKept = press.isOnInterface && (press.holder || IsModal(press.hit.Get()));
    if (!taker && !isKept) taker = SendToBackground(event);
    pointer.dragged = taker;
    if (taker && taker != press.holder.Get()) {
      // A swipe is not a press: the object under it is released without a click.
      press.isClick = false;
      const std::vector<Component*> held = std::exchange(press.held, {});
      PointerEvent up = Make(Kind::Up, id, pointer);
      for (Component* component : held) {
        if (*press.sceneLives) Send(*component, up);
      }
    }
  }
  if (press.isDragging && pointer.dragged) {
    Hover(id, pointer);
    if (SceneObject* const dragged = pointer.dragged.Get()) SendTo(*dragged, Make(Kind::Drag, id, pointer, delta));
  }
}

void PointerRouter::Up(int id, Pointer& pointer, const PointerChange& change) {
  if (!pointer.press.isDown || change.button != pointer.press.button) return;
  pointer.position = change.position;
  const Press press = pointer.press;
  SceneObject* const under = press.isSecond ? nullptr : HitInterface(change.position);
  SceneObject* const hit = press.isSecond ? press.hit.Get() : under ? FindReachable(under) : HitWorld(change.position);
  if (press.isDragging && pointer.dragged) {
    Hover(id, pointer);
    PointerEvent drop = Make(Kind::Drop, id, pointer);
    if (hit != pointer.dragged.Get()) SendUpwards(hit, drop);
    Leave(id, pointer, nullptr);  // hovering starts afresh, without the dragged object
  }
  Release(id, pointer);
  if (!press.isClick) return;
  PointerEvent click = Make(Kind::Click, id, pointer);
  click.button = press.button;
  SceneObject* const pressed = press.hit.Get();
  if (press.isOnBackground) {
    if (!hit && !under) SendToBackground(click);
    return;
  }
  // The click goes to the innermost object that was under both the Down and the Up.
  SceneObject* common = pressed;
  while (common && !IsWithin(hit, common)) common = common->Parent();
  if (!common || (press.holder && !IsWithin(common, press.holder.Get()))) return;
  if (!SendUpwards(common, click) && !press.isOnInterface) SendToBackground(click);
}

}  // namespace warfleet::ui
