#include "engine/ui/pointer.h"

#include <ranges>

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

// Sends the event to all components of the object, lists them in `receivers`, and returns whether any took the event.
static bool SendTo(SceneObject& object, const PointerEvent& event, std::vector<Component*>* receivers = nullptr) {
  if (receivers) receivers->clear();
  if (!object.IsActiveInScene()) return false;
  bool isTaken = false;
  for (Component* component : std::vector(object.Components())) {  // a copy: handlers may add components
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
  const std::vector<PointerBackground*> backgrounds = Backgrounds();  // a copy: handlers may add and remove some
  for (PointerBackground* background : std::views::reverse(backgrounds)) {
    SceneObject& object = background->GameObject();
    if (SendTo(object, event, receivers)) return &object;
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
  // Elements react only to button 0, but must always notice when the pointer enters or leaves them.
  const int button = kind == Kind::Enter || kind == Kind::Exit ? 0 : pointer.press.button;
  return {kind, pointer.position, delta, id, button, pointer.dragged.Get()};
}

// Like SendTo, but also reaches objects and components that are hidden or disabled.
static bool SendEvenIfHidden(SceneObject& object, const PointerEvent& event) {
  bool isTaken = false;
  for (Component* component : std::vector(object.Components())) {  // a copy: handlers may add components
    if (component->IsRemoved() || !HandlesPointer(*component)) continue;
    isTaken |= Send(*component, event);
  }
  return isTaken;
}

void Click(SceneObject& object) {
  const Vector2 centre = Rect::Of(object).ScreenBox().Centre();
  for (const Kind kind : {Kind::Down, Kind::Up, Kind::Click}) {
    const PointerEvent event{.kind = kind, .position = centre};
    for (SceneObject* receiver = &object; receiver; receiver = receiver->Parent()) {
      if (SendEvenIfHidden(*receiver, event)) break;
    }
  }
}

// ---------------------------------------------------------------- hit testing

static const Canvas* CanvasAt(const Rect& rect) {
  const Canvas* const canvas = rect.GetCanvas();
  return canvas && &canvas->GetRect() == &rect ? canvas : nullptr;
}

static bool IsNestedOverlay(const Rect& rect) {
  const Canvas* const canvas = CanvasAt(rect);
  return canvas && canvas->sortOrder != 0 && canvas->IsNested();
}

// Returns whether one of the element's own graphics is at the point, which is given in the element's frame.
static bool HasGraphicAt(const Rect& rect, Vector2 point) {
  if (!rect.Box().Contains(point)) return false;
  return std::ranges::any_of(rect.Graphics(), [point](const Graphic* graphic) {
    return graphic->IsActiveAndEnabled() && graphic->IsHit(point);
  });
}

// Children with a negative order are drawn behind their parent, all others over it.
static bool IsOverParent(const SceneObject& object) { return object.order >= 0; }

static SceneObject* HitElement(const Rect& rect, Vector2 pointInParent);

// Returns the frontmost element at a point among the children that are over their parent, or among those behind it.
static SceneObject* HitChildren(const Rect& rect, Vector2 point, bool areOverParent) {
  for (const Rect* child : std::views::reverse(rect.Children())) {
    if (IsOverParent(child->GameObject()) != areOverParent) continue;
    if (IsNestedOverlay(*child)) continue;  // HitInterface tests it separately
    if (SceneObject* const hit = HitElement(*child, point)) return hit;
  }
  return nullptr;
}

// Returns the frontmost element at a point, which is given in the frame of the parent of `rect`.
static SceneObject* HitElement(const Rect& rect, Vector2 pointInParent) {
  if (rect.group && !rect.group->blocksPointer) return nullptr;
  const Canvas* const canvas = CanvasAt(rect);
  if (canvas && !canvas->Enabled()) return nullptr;
  const Vector2 point = rect.GameObject().ToParent().Inverse().Point(pointInParent);
  if (rect.clipping && !rect.clipping->LetsThrough(point)) return nullptr;

  if (SceneObject* const hit = HitChildren(rect, point, /*areOverParent=*/true)) return hit;
  if (HasGraphicAt(rect, point)) return &rect.GameObject();
  return HitChildren(rect, point, /*areOverParent=*/false);
}

// Returns the object and everything above it, beginning at the root.
static std::vector<const SceneObject*> PathTo(const SceneObject& object) {
  std::vector<const SceneObject*> path;
  for (const SceneObject* step = &object; step; step = step->Parent()) path.insert(path.begin(), step);
  return path;
}

static bool IsOverSibling(const SceneObject& object, const SceneObject& sibling) {
  if (object.order != sibling.order) return object.order > sibling.order;
  const SceneObject* const parent = object.Parent();
  const std::vector<SceneObject*>& siblings = parent ? parent->Children() : object.GetScene().Roots();
  return std::ranges::find(siblings, &object) > std::ranges::find(siblings, &sibling);
}

// Returns whether `object` is drawn over `other`.
static bool IsInFront(const SceneObject& object, const SceneObject& other) {
  if (&object == &other) return false;
  const std::vector<const SceneObject*> path = PathTo(object);
  const std::vector<const SceneObject*> otherPath = PathTo(other);
  const auto [fork, otherFork] = std::ranges::mismatch(path, otherPath);  // where the paths part
  const bool isAncestorOfOther = fork == path.end();
  const bool isDescendantOfOther = otherFork == otherPath.end();
  if (isAncestorOfOther) return !IsOverParent(**otherFork);
  if (isDescendantOfOther) return IsOverParent(**fork);
  return IsOverSibling(**fork, **otherFork);
}

static bool IsOffered(const SceneObject& object) {
  const auto* const offer = object.Find<IPointerOffer>();
  return offer && offer->IsOffered();
}

static bool ComesFirst(const SceneObject& object, const SceneObject& other) {
  const bool isOffered = IsOffered(object);
  if (isOffered != IsOffered(other)) return isOffered;
  return IsInFront(object, other);
}

static SceneObject* HitCanvasInWorld(Vector2 position) {
  for (Canvas* canvas : Canvas::All()) {
    if (!canvas->inWorld || !canvas->takesPointer) continue;
    const Vector2 own = canvas->ToScreen().Inverse().Point(position);
    if (SceneObject* const hit = HitElement(canvas->GetRect(), canvas->GameObject().ToParent().Point(own))) return hit;
  }
  return nullptr;
}

// Fills `found` with the colliders that are drawn at this point of the world.
static void FindDrawnAt(Scene& scene, Vector2 point, std::vector<Collider*>& found) {
  const float furthestAside = DrawnElsewhere::MaxReach();
  scene.GetPhysics().FindInCircle(point, furthestAside, 0, found);
  if (furthestAside <= 0) return;
  std::erase_if(found, [&](const Collider* collider) {
    return !collider->Contains(point - DrawnElsewhere::Offset(collider->GameObject(), point));
  });
}

// Returns whether the object itself handles pointer events. A gun's range, for example, has a collider but doesn't.
static bool CanBeHit(const SceneObject& object) {
  return std::ranges::any_of(object.Components(), [](const Component* component) {
    return component->IsActiveAndEnabled() && HandlesPointer(*component);
  });
}

static SceneObject* HitCollider(Scene& scene, Vector2 point) {
  static std::vector<Collider*> found;  // static to reuse its memory
  FindDrawnAt(scene, point, found);
  SceneObject* foremost = nullptr;
  for (const Collider* collider : found) {
    SceneObject& object = collider->GameObject();
    if (!CanBeHit(object)) continue;
    if (!foremost || ComesFirst(object, *foremost)) foremost = &object;
  }
  return foremost;
}

static SceneObject* HitWorld(Vector2 position) {
  if (SceneObject* const hit = HitCanvasInWorld(position)) return hit;
  for (Scene* scene : std::views::reverse(Scenes::Current().All())) {
    const Camera* const camera = Camera::Main(*scene);
    if (!camera) continue;
    if (SceneObject* const hit = HitCollider(*scene, camera->ScreenToWorld(position))) return hit;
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
  for (Canvas* canvas : std::views::reverse(Canvas::Overlays())) {
    canvas->Layout();
    if (SceneObject* const hit = HitOn(*canvas, position)) return hit;
  }
  return nullptr;
}

SceneObject* PointerRouter::Hit(Vector2 position) const {
  if (SceneObject* const hit = HitInterface(position)) return hit;
  return HitWorld(position);
}

// Returns the object or, if it is in a CanvasGroup that isn't interactable, the parent of that group.
static SceneObject* FindReachable(SceneObject* object) {
  SceneObject* reachable = object;
  for (SceneObject* above = object; above; above = above->Parent()) {
    const CanvasGroup* const group = above->Find<CanvasGroup>();
    if (group && !group->interactable) reachable = above->Parent();
  }
  return reachable;
}

static const Canvas* FindOutermostCanvas(const SceneObject* object) {
  const Canvas* canvas = object ? object->FindAbove<Canvas>() : nullptr;
  while (canvas && canvas->IsNested()) canvas = canvas->GameObject().Parent()->FindAbove<Canvas>();
  return canvas;
}

static bool TakesPointer(const Rect& rect) { return std::ranges::any_of(rect.Graphics(), &Graphic::takesPointer); }

// Returns whether the canvas has a curtain: a graphic of its full size that takes the pointer.
static bool HasCurtain(const Canvas& canvas) {
  const Rect& root = canvas.GetRect();
  if (TakesPointer(root)) return true;
  const Vector2 size = root.Size();
  return std::ranges::any_of(root.Children(), [size](const Rect* child) {
    const bool coversAll = child->Size().x >= size.x && child->Size().y >= size.y;
    return coversAll && TakesPointer(*child);
  });
}

// Returns whether the object belongs to a modal dialog or menu, which keeps the pointer from everything behind it.
static bool IsModal(const SceneObject* object) {
  const Canvas* const canvas = FindOutermostCanvas(object);
  return canvas && (canvas->takesKeys || HasCurtain(*canvas));
}

// ---------------------------------------------------------------- touches

static bool IsPressable(const SceneObject& object) { return object.Find<IFocusable>() && !object.Find<ScrollView>(); }

// Returns how far a touch must be moved to hit this button, or nullopt if it can't have been meant for the button.
static std::optional<Vector2> OffsetTo(Rect& button, const Canvas& canvas, Vector2 touch) {
  constexpr float smallestTarget = 0.104f;  // as a fraction of the window's height: 7 mm on a phone
  const Bounds box = button.ScreenBox();
  const float minSize = smallestTarget * static_cast<float>(Screen::Current().height);
  const Vector2 touchableSize{std::max(box.Size().x, minSize), std::max(box.Size().y, minSize)};
  if (!Bounds::Around(box.Centre(), touchableSize).Contains(touch)) return {};

  // Aims at the nearest point in the inner half of the button, because something else may cover its edges.
  const Vector2 margin = box.Size() / 4;
  const Vector2 nearest{Clamp(touch.x, box.min.x + margin.x, box.max.x - margin.x),
                        Clamp(touch.y, box.min.y + margin.y, box.max.y - margin.y)};
  const bool isCovered = !IsWithin(HitOn(canvas, nearest), &button.GameObject());
  return isCovered ? std::nullopt : std::optional(nearest - touch);
}

// Returns the offset to the nearest button in `rect` that a touch can have been meant for, or nullopt if there is none.
static std::optional<Vector2> OffsetToNearest(Rect& rect, const Canvas& canvas, Vector2 touch) {
  if (rect.group && !rect.group->blocksPointer) return {};
  if (IsPressable(rect.GameObject())) return OffsetTo(rect, canvas, touch);
  std::optional<Vector2> nearest;
  for (Rect* child : rect.Children()) {
    const std::optional<Vector2> offset = OffsetToNearest(*child, canvas, touch);
    const bool isNearer = offset && (!nearest || offset->Length() < nearest->Length());
    if (isNearer) nearest = offset;
  }
  return nearest;
}

static bool IsInPressable(const SceneObject* object) {
  for (; object; object = object->Parent()) {
    if (IsPressable(*object)) return true;
  }
  return false;
}

// Returns how far a touch must be moved to hit the button that it was meant for. Small buttons are easy to miss.
static Vector2 FindAimOffset(Vector2 touch) {
  SceneObject* const element = HitInterface(touch);
  const bool isOnObject = !element && HitWorld(touch);
  if (IsInPressable(element) || isOnObject) return {};  // the finger hasn't missed

  for (Canvas* canvas : std::views::reverse(Canvas::Overlays())) {
    if (const auto offset = OffsetToNearest(canvas->GetRect(), *canvas, touch)) return *offset;
    const bool coversOthers = element && IsWithin(element, &canvas->GameObject());
    if (coversOthers) break;  // the touch can't have been meant for buttons on the canvases behind this one
  }
  return {};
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
  if (!changes.empty()) keys::RemoveFocus();  // the player has turned from the keys to the pointer
  keys::Run();
  for (const PointerChange& change : changes) Apply(change);

  // While the player uses keys, elements that appear under the resting mouse aren't hovered until it moves.
  const bool isResting = changes.empty() && Input::Current().LastInputDevice() == InputDevice::Keys;
  for (auto& [id, pointer] : _pointers) {
    if (keys::WereUsedLast()) {
      Leave(id, pointer, nullptr);  // only the keyboard's focus is shown
    } else {
      Hover(id, pointer, isResting);
    }
  }
}

// If a finger has just missed a small button, moves the touch onto it.
void PointerRouter::Aim(int id, Pointer& pointer, Vector2 touch) {
  const bool isSecondClick = FindDoubleClicked(id, touch);  // it hits the object of the first click without aiming
  if (!isSecondClick) pointer.aimOffset = FindAimOffset(touch);
}

void PointerRouter::Apply(PointerChange change) {
  const int id = change.pointer;
  const bool isFinger = id != PointerChange::Mouse;
  Pointer& pointer = _pointers[id];
  pointer.isSeen = true;
  if (isFinger && change.kind == PointerChange::Kind::Down) Aim(id, pointer, change.position);
  change.position += pointer.aimOffset;

  switch (change.kind) {
    case PointerChange::Kind::Move: Move(id, pointer, change.position); break;
    case PointerChange::Kind::Down: Down(id, pointer, change); break;
    case PointerChange::Kind::Up: Up(id, pointer, change); break;
    case PointerChange::Kind::Cancel:
      pointer.press.mayBecomeClick = false;
      Leave(id, pointer, nullptr);
      Release(id, pointer);
      break;
    case PointerChange::Kind::Wheel: Wheel(id, pointer, change); break;
  }

  // A lifted finger no longer points at anything.
  if (isFinger && !pointer.press.isDown) {
    Leave(id, pointer, nullptr);
    _pointers.erase(id);
  }
}

void PointerRouter::CancelClick(int pointer) {
  const auto found = _pointers.find(pointer);
  if (found != _pointers.end()) found->second.press.mayBecomeClick = false;
}

void PointerRouter::CancelClicksInWorld() {
  for (auto& [id, pointer] : _pointers) {
    if (!pointer.press.isOnInterface) pointer.press.mayBecomeClick = false;
  }
}

void PointerRouter::AwaitSecondClick(SceneObject& object, Vector2 position, double seconds) {
  _awaitedClick = {&object, position, object.GetScene().GetClock().UnscaledTime() + seconds};
}

// Returns the object that has been clicked once, if a press at this position makes that a double click.
SceneObject* PointerRouter::FindDoubleClicked(int id, Vector2 position) const {
  SceneObject* const object = _awaitedClick.object.Get();
  if (!object || !object->IsActiveInScene()) return nullptr;
  if (object->GetScene().GetClock().UnscaledTime() > _awaitedClick.until) return nullptr;

  const bool isMouse = id == PointerChange::Mouse;
  const float reachOfScreen = isMouse ? 0.01f : 0.03f;  // fingers are less precise
  const float reach = reachOfScreen * static_cast<float>(Screen::Current().height);
  if (Distance(position, _awaitedClick.position) > reach) return nullptr;
  const bool isBehindDialog = IsModal(HitInterface(position));  // the dialog has opened since the first click
  return isBehindDialog ? nullptr : object;
}

PointerRouter::Target PointerRouter::FindTarget(Vector2 position) {
  if (SceneObject* const element = HitInterface(position)) return {FindReachable(element), true};
  return {HitWorld(position), false};
}

// Sends the Exit to all entered objects except `hit` and those above it.
void PointerRouter::Leave(int id, Pointer& pointer, const SceneObject* hit) {
  std::vector<SceneObject*> left;
  for (auto entered = pointer.entered.begin(); entered != pointer.entered.end();) {
    SceneObject* const object = entered->Get();
    const bool isStillHit = object && hit && IsWithin(hit, object);
    if (isStillHit) {
      ++entered;
      continue;
    }
    if (object) left.push_back(object);
    entered = pointer.entered.erase(entered);
  }
  for (SceneObject* object : left) SendTo(*object, Make(Kind::Exit, id, pointer));
}

void PointerRouter::Hover(int id, Pointer& pointer, bool isResting) {
  if (!pointer.isSeen) return;
  SceneObject* const hit = FindReachable(Hit(pointer.position));
  Leave(id, pointer, hit);
  if (isResting) return;  // the mouse enters what has appeared under it only when it moves

  const auto wasEntered = [&](const SceneObject* object) {
    return std::ranges::any_of(pointer.entered, [&](const auto& entered) { return entered.Get() == object; });
  };
  // Sends Enter to the hit object and then to its parents, until one takes the event or was entered before.
  std::vector<Ref<SceneObject>> newlyEntered;
  for (SceneObject* object = hit; object && !wasEntered(object); object = object->Parent()) {
    newlyEntered.emplace_back(*object);
    const bool isTaken = SendTo(*object, Make(Kind::Enter, id, pointer));
    if (isTaken) break;
  }
  pointer.entered.insert(pointer.entered.begin(), newlyEntered.begin(), newlyEntered.end());  // innermost first
}

void PointerRouter::Down(int id, Pointer& pointer, const PointerChange& change) {
  if (pointer.press.isDown) return;  // a second mouse button
  pointer.position = change.position;
  Hover(id, pointer);

  SceneObject* const doubleClicked = FindDoubleClicked(id, change.position);
  _awaitedClick = {};  // only the first press after a click can make it a double click
  const Target target = doubleClicked ? Target{doubleClicked} : FindTarget(change.position);
  pointer.press = {.isDown = true,
                   .button = change.button,
                   .start = change.position,
                   .hit = target.object,
                   .isOnInterface = target.isOnInterface,
                   .isOnBackground = target.IsBackground(),
                   .mayBecomeClick = true,
                   .isSecondClick = doubleClicked != nullptr};
  SendPress(Make(Kind::Down, id, pointer), pointer.press);
}

// Sends the Down, and keeps its receivers for the Up.
void PointerRouter::SendPress(const PointerEvent& down, Press& press) {
  std::vector<Component*> receivers;  // filled while the event is sent
  SceneObject* takenBy = SendUpwards(press.hit.Get(), down, &receivers);
  if (!takenBy && !press.isOnInterface) takenBy = SendToBackground(down, &receivers);
  if (!takenBy) return;

  if (takenBy->Find<IFocusable>()) keys::SetFocusStart(*takenBy);
  press.takenBy = takenBy;
  press.receivers = std::move(receivers);
  press.sceneLives = takenBy->GetScene().AliveFlag();
}

// Sends the Up to the components that received the Down, even if they were deactivated or removed.
void PointerRouter::SendRelease(int id, Pointer& pointer) {
  const PointerEvent event = Make(Kind::Up, id, pointer);
  const std::vector<Component*> receivers = std::exchange(pointer.press.receivers, {});
  const std::shared_ptr<bool> sceneLives = std::exchange(pointer.press.sceneLives, nullptr);
  for (Component* component : receivers) {
    if (*sceneLives) Send(*component, event);
  }
}

// Ends the press and the drag.
void PointerRouter::Release(int id, Pointer& pointer) {
  SendRelease(id, pointer);
  if (SceneObject* const dragged = pointer.dragged.Get()) SendTo(*dragged, Make(Kind::EndDrag, id, pointer));
  pointer.dragged = nullptr;
  pointer.press = {};
}

// Returns how many pixels the pointer has to move before a press becomes a drag.
static float DragThreshold() {
  constexpr float minimum = 6, fractionOfScreen = 0.01f;
  return std::max(minimum, fractionOfScreen * static_cast<float>(Screen::Current().height));
}

void PointerRouter::Move(int id, Pointer& pointer, Vector2 position) {
  const Vector2 delta = position - pointer.position;
  pointer.position = position;
  if (!pointer.press.isDown) return;

  const bool isBeyondThreshold = Distance(position, pointer.press.start) >= DragThreshold();
  if (isBeyondThreshold && !pointer.press.isDragging) BeginDrag(id, pointer);
  if (!pointer.dragged) return;
  Hover(id, pointer);  // the object under the dragged one gets its Enter first, and may remove the dragged one
  if (SceneObject* const dragged = pointer.dragged.Get()) SendTo(*dragged, Make(Kind::Drag, id, pointer, delta));
}

// The player can swipe the view anywhere except on buttons and in dialogs.
bool PointerRouter::Press::AllowsSwipe() const {
  if (!isOnInterface) return true;
  return !takenBy && !IsModal(hit.Get());
}

void PointerRouter::BeginDrag(int id, Pointer& pointer) {
  Press& press = pointer.press;
  press.isDragging = true;
  const Vector2 moved = pointer.position - press.start;
  const PointerEvent event{Kind::BeginDrag, press.start, moved, id, press.button};
  SceneObject* dragged = SendUpwards(press.hit.Get(), event);
  if (!dragged && press.AllowsSwipe()) {
    dragged = SendToBackground(event);
    if (dragged) CancelClicksInWorld();  // when players pinch, one finger often rests
  }
  pointer.dragged = dragged;

  // The object under a swipe is released without a click. One that is dragged itself, such as a slider, stays pressed.
  if (dragged && dragged != press.takenBy.Get()) {
    press.mayBecomeClick = false;
    SendRelease(id, pointer);
  }
}

void PointerRouter::Drop(int id, Pointer& pointer, SceneObject* target) {
  Hover(id, pointer);  // an object gets its Enter before the Drop
  if (target != pointer.dragged.Get()) SendUpwards(target, Make(Kind::Drop, id, pointer));
  Leave(id, pointer, nullptr);  // hovering starts afresh, without the dragged object
}

void PointerRouter::Up(int id, Pointer& pointer, const PointerChange& change) {
  if (!pointer.press.isDown || change.button != pointer.press.button) return;
  pointer.position = change.position;
  const Press press = pointer.press;  // a copy, because Release clears the original
  // The second press of a double click stays on its object, even if a panel has opened over it.
  const Target target = press.isSecondClick ? Target{press.hit.Get()} : FindTarget(change.position);
  if (pointer.dragged) Drop(id, pointer, target.object);
  Release(id, pointer);

  const PointerEvent click{.kind = Kind::Click, .position = pointer.position, .pointer = id, .button = press.button};
  if (press.mayBecomeClick) SendClick(click, press, target);
}

// Returns the innermost object that was under both the Down and the Up, or null if there is none to click.
SceneObject* PointerRouter::Press::FindClicked(SceneObject* released) const {
  SceneObject* common = hit.Get();
  while (common && !IsWithin(released, common)) common = common->Parent();
  // A press that begins on a button and ends beside it must not click the panel around both.
  const bool isReleasedOutside = takenBy && !IsWithin(common, takenBy.Get());
  return isReleasedOutside ? nullptr : common;
}

// `target` is what the pointer was on when it was released.
void PointerRouter::SendClick(const PointerEvent& click, const Press& press, const Target& target) {
  if (press.isOnBackground) {
    if (target.IsBackground()) SendToBackground(click);
    return;
  }
  SceneObject* const clicked = press.FindClicked(target.object);
  if (!clicked) return;
  if (press.isSecondClick) {  // meant for this object, even if it ignores the click
    SendTo(*clicked, click);
    return;
  }
  const bool isTaken = SendUpwards(clicked, click);
  if (!isTaken && !press.isOnInterface) SendToBackground(click);  // as if the object weren't there
}

void PointerRouter::Wheel(int id, Pointer& pointer, const PointerChange& change) {
  pointer.position = change.position;
  const PointerEvent event{.kind = Kind::Wheel, .position = change.position, .delta = change.wheel, .pointer = id};
  SceneObject* const hit = Hit(change.position);
  if (!SendUpwards(FindReachable(hit), event) && !IsModal(hit)) SendToBackground(event);
}

}  // namespace warfleet::ui
