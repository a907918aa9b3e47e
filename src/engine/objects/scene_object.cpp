/*
 * Keeps the state and the place of objects in the hierarchy. Each object has a derived flag,
 * _live, and each component has one, _on. Changes of activity, parent or removal reach UpdateLive,
 * which works down the tree and lets UpdateState switch the components and call their callbacks.
 * Places are stored relative to the parent, so world values come from walking up the parents.
 * Removal only marks objects and lists them in the scene, so pointers to them stay valid during
 * the frame.
 */
#include "engine/objects/scene_object.h"

#include <cxxabi.h>

#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet {

Scene& Component::GetScene() const { return _object->GetScene(); }
bool Component::IsInScene() const { return _object && _object->IsInScene(); }

void Component::SetEnabled(bool enabled) {
  if (enabled == _enabled) return;
  _enabled = enabled;
  UpdateState();
}

// The flag is set first, so that UpdateState switches the component off before OnRemoved, and a
// nested call returns at once. A component whose object was never live gets OnRemoved without
// OnCreated.
void Component::Remove() {
  if (_removed) return;
  _removed = true;
  UpdateState();
  OnRemoved();
  EndTasks();
  StopListening();
}

// OnCreated needs only a live object, so it also runs for a disabled component. Both _created and
// _on change before their callbacks, so that a nested call sees the new state and doesn't repeat
// them.
void Component::UpdateState() {
  if (_object->_live && !_removed && !_created) {
    _created = true;
    OnCreated();
  }

  const bool on = _object->_live && _enabled && !_removed;  // OnCreated may have changed any of these
  if (on == _on) return;
  _on = on;
  if (!on) {
    OnSwitchedOff();
    return;
  }

  if (!_started) GetScene()._starting.push_back(this);  // if it is listed twice, it still starts once
  if (!_sleeps) Enlist();
  OnSwitchedOn();
}

// Nothing is taken out of a schedule here when a component goes off or sleeps; Schedule::Run
// checks ReceivesFrames before each call instead.
void Component::Enlist() {
  Scene& scene = GetScene();
  const unsigned callbacks = _type->callbacks;
  if (callbacks & CallsSimulateStep) scene._simulateStep.Add(*this);
  if (callbacks & CallsShowStep) scene._showStep.Add(*this);
  if (callbacks & CallsSimulateFrame) scene._simulateFrame.Add(*this);
  if (callbacks & CallsShowFrame) scene._showFrame.Add(*this);
  if (callbacks & CallsShowLate) scene._showLate.Add(*this);
}

void Component::Wake() {
  if (!_sleeps) return;
  _sleeps = false;
  // If it is off, clearing _sleeps is enough: UpdateState enlists it when it is switched on.
  if (_on) Enlist();
}

Affine SceneObject::ToParent() const {
  const float cosine = turn == 0 ? 1 : std::cos(ToRadians(turn));
  const float sine = turn == 0 ? 0 : std::sin(ToRadians(turn));
  const float side = mirrored ? -1.0f : 1.0f;
  // Mirroring comes after turning, so it flips both x results and no y result. With a turn of 90,
  // mirrored and scale 1, the point (0, 1) turns to (-1, 0) and ends at (1, 0), plus the offset.
  return {side * cosine * scale.x, sine * scale.x, -side * sine * scale.y, cosine * scale.y, at.x, at.y};
}

Affine SceneObject::ToWorld() const {
  Affine frame = ToParent();
  for (const SceneObject* parent = _parent; parent; parent = parent->_parent) {
    if (parent->turn == 0 && !parent->mirrored && parent->scale == Vector2{1, 1}) {  // the usual case
      frame.tx += parent->at.x;
      frame.ty += parent->at.y;
    } else {
      frame = parent->ToParent() * frame;
    }
  }
  return frame;
}

// Faster equivalent of ToParent().Point(): most objects aren't turned, and positions are needed all the time.
Vector2 SceneObject::PointToParent(Vector2 point) const {
  if (turn != 0) return ToParent().Point(point);
  return {(mirrored ? -scale.x : scale.x) * point.x + at.x, scale.y * point.y + at.y};
}

Vector2 SceneObject::WorldPosition() const {
  // The object's own turn and scale don't move its origin, so only the parents' transformations
  // apply.
  Vector2 position = at;
  for (const SceneObject* parent = _parent; parent; parent = parent->_parent)
    position = parent->PointToParent(position);
  return position;
}

void SceneObject::SetWorldPosition(Vector2 position) {
  at = _parent ? _parent->ToWorld().Inverse().Point(position) : position;
}

bool SceneObject::IsMirrored() const {
  bool result = false;
  for (const SceneObject* object = this; object; object = object->_parent) result ^= object->mirrored;
  return result;
}

// Adds up the turns of this object and all its parents. A parent's turn is subtracted if an odd number of the objects
// from its child down to this one are mirrored.
float SceneObject::WorldRotation() const {
  // A child turned by 30 and mirrored, in an unmirrored root turned by 90, gives 30 - 90 = -60,
  // wrapped to 300.
  float result = turn;
  bool insideMirror = mirrored;
  for (const SceneObject* parent = _parent; parent; parent = parent->_parent) {
    result += insideMirror ? -parent->turn : parent->turn;
    insideMirror ^= parent->mirrored;
  }
  return WrapAngle(result);
}

void SceneObject::SetWorldRotation(bool worldMirrored, float worldTurn) {
  const bool parentMirrored = _parent && _parent->IsMirrored();
  // This must precede the turn, whose sign depends on it. To reach 300 mirrored under an
  // unmirrored parent at 90, the turn becomes 300 + 90 = 390, wrapped to 30.
  mirrored = worldMirrored != parentMirrored;
  const float parentTurn = _parent ? _parent->WorldRotation() : 0;
  turn = WrapAngle(worldTurn - (mirrored ? -parentTurn : parentTurn));
}

bool SceneObject::IsInScene() const { return _scene->IsLive() && !_removed; }

void SceneObject::SetActive(bool active) {
  if (active == _active) return;
  _active = active;
  UpdateLive();
}

void SceneObject::UpdateLive() {
  const bool live = _active && !_removed && _scene->IsLive() && (!_parent || _parent->_live);
  if (live == _live) return;
  // Set before the loops, because children read their parent's _live.
  _live = live;
  if (!live && _activeFlag) {  // shared with waiting tasks, which then end
    *_activeFlag = false;
    // The next call of ActiveFlag makes a new flag, so tasks that held the old one stay ended when
    // the object is switched on again.
    _activeFlag.reset();
  }
  // Callbacks may add components and children. If one of them switches this object back, a nested call of this function
  // updates everything, and this call stops.
  const auto isCurrent = [&] { return _live == live; };
  // Indices stay valid when a callback adds to these vectors; iterators might not.
  for (size_t i = 0; i < _components.size() && isCurrent(); ++i) _components[i]->UpdateState();
  for (size_t i = 0; i < _children.size() && isCurrent(); ++i) _children[i]->UpdateLive();
}

void SceneObject::Remove() {
  if (_removed) return;
  _removed = true;
  // Switches off the whole subtree before the first OnRemoved. References still work in
  // OnSwitchedOff, but are null in OnRemoved.
  UpdateLive();
  if (_exists) *_exists = false;
  for (size_t i = 0; i < _components.size(); ++i) _components[i]->Remove();
  for (size_t i = 0; i < _children.size(); ++i) _children[i]->Remove();
  _scene->_removed.push_back(this);
}

void SceneObject::EndLife() {
  for (Component* component : _components) component->EndLife();
  for (SceneObject* child : _children) child->EndLife();
}

void SceneObject::SetParent(SceneObject* parent, bool keepWorldPlace) {
  if (parent == _parent) return;
  // A cycle would make every walk up the parents endless. The check comes before any change, so a
  // failed call leaves the hierarchy as it was.
  for (const SceneObject* above = parent; above; above = above->_parent) {
    if (above == this) throw std::invalid_argument(name + " cannot be moved into itself or one of its own descendants");
  }
  // Measured before the move, while the old parents still apply. Scale isn't preserved: an object
  // that leaves a parent of scale 2 for the roots appears at half its size.
  const Vector2 position = WorldPosition();
  const bool worldMirrored = IsMirrored();
  const float worldTurn = WorldRotation();

  std::vector<SceneObject*>& oldSiblings = _parent ? _parent->_children : _scene->_roots;
  std::vector<SceneObject*>& newSiblings = parent ? parent->_children : _scene->_roots;
  std::erase(oldSiblings, this);
  _parent = parent;
  newSiblings.push_back(this);

  if (keepWorldPlace) {
    SetWorldPosition(position);
    SetWorldRotation(worldMirrored, worldTurn);
  }
  // The new parent may differ from the old one in being live.
  UpdateLive();
}

void SceneObject::MoveToFront() {
  std::vector<SceneObject*>& siblings = _parent ? _parent->_children : _scene->_roots;
  std::erase(siblings, this);
  siblings.push_back(this);
}

SceneObject& SceneObject::AddChild(std::string childName) {
  SceneObject& child = _scene->GetArena().Make<SceneObject>(*_scene, std::move(childName));
  child._parent = this;
  _children.push_back(&child);
  // Needs _parent, as a child of an inactive object must not become live.
  child.UpdateLive();
  return child;
}

SceneObject* SceneObject::FindChild(std::string_view path) const {
  const size_t slash = path.find('/');
  const std::string_view first = path.substr(0, slash);
  for (SceneObject* child : _children) {
    if (child->_removed || child->name != first) continue;
    // Only the first child with a matching name is searched further: for "A/B", a second "A" isn't
    // tried if the first has no "B".
    return slash == std::string_view::npos ? child : child->FindChild(path.substr(slash + 1));
  }
  return nullptr;
}

SceneObject& SceneObject::Child(std::string_view path) const {
  if (SceneObject* const child = FindChild(path)) return *child;
  throw std::runtime_error(name + " has no child \"" + std::string(path) + "\"");
}

Component& SceneObject::Add(const ComponentType& type) {
  Component& component = *type.create(_scene->GetArena());
  component._object = this;
  component._type = &type;
  component._sequence = _scene->_nextSequence++;
  _components.push_back(&component);
  // The fields above must be set by now, because OnCreated may use them. On an inactive object,
  // this waits for UpdateLive.
  if (_live) component.UpdateState();
  return component;
}

const std::shared_ptr<bool>& SceneObject::Exists() const {
  // Made on first use. For an object that is already removed it starts as false, so a late
  // reference is null from the beginning.
  if (!_exists) _exists = std::make_shared<bool>(!_removed);
  return _exists;
}

const std::shared_ptr<bool>& SceneObject::ActiveFlag() const {
  if (!_activeFlag) _activeFlag = std::make_shared<bool>(_live);
  return _activeFlag;
}

void SceneObject::Missing(const std::type_info& type) const {
  int status = 0;
  // The demangled name is allocated with malloc, hence std::free. If demangling fails, the message
  // uses the raw name.
  const std::unique_ptr<char, void (*)(void*)> readable(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                        std::free);
  throw std::runtime_error(name + " has no " + (status == 0 ? readable.get() : type.name()));
}

}  // namespace warfleet
