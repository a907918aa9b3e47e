// Scene objects, and the components that give them their appearance and behaviour.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/maths.h"
#include "engine/base/task.h"

namespace warfleet {

class Arena;
class Collider;
class Component;
class Fields;
class Painter;
class Scene;
class SceneObject;
struct PointerEvent;

// What the engine knows about a component class.
struct ComponentType {
  std::string name;  // without its namespace
  Component* (*create)(Arena&);
  unsigned callbacks;
  size_t size;
};
template <class T>
const ComponentType& TypeOf();

// One aspect of a scene object. The `Simulate...` callbacks run the rules of the game, the `Show...` callbacks only
// present the result. A class pays only for the callbacks that it overrides.
class Component : public Listener, public TaskOwner {
 public:
  SceneObject& GameObject() const { return *_object; }
  Scene& GetScene() const;
  bool IsRemoved() const { return _removed; }
  bool IsInScene() const;  // false in a template

  // Switches only this component on or off. While it is off, it isn't updated or drawn, but its operations still work.
  bool Enabled() const { return _enabled; }
  void SetEnabled(bool enabled);
  bool IsActiveAndEnabled() const { return _on; }
  void Remove();
  // Called when the object returns to its pool: ends tasks, waits and deferred actions.
  void EndLife() { EndTasks(); }

  virtual void AddFields(Fields&) {}

  virtual void OnLoaded() {}      // the template has been read; called on the template, not on its copies in scenes
  virtual void OnCreated() {}     // once, during the call that first makes the object active
  virtual void OnSwitchedOn() {}  // each time it becomes active and enabled
  virtual void OnStart() {}       // once, before its first frame
  virtual void SimulateStep(float deltaTime) {}
  virtual void ShowStep(float deltaTime) {}
  virtual void SimulateFrame(float deltaTime) {}
  virtual void ShowFrame(float deltaTime) {}
  virtual void ShowLate(float deltaTime) {}  // after everything else in the frame
  // BeforeDraw and Draw are also called on templates that the interface shows; see engine/drawing/painter.h.
  virtual void BeforeDraw(Painter& painter) const {}  // changes how the object and its descendants are drawn
  virtual void Draw(Painter& painter) const {}
  virtual void OnSwitchedOff() {}
  virtual void OnRemoved() {}
  virtual void OnTriggerEnter(Collider& other) {}
  virtual void OnTriggerExit(Collider& other) {}
  virtual bool OnPointer(const PointerEvent& event) { return false; }  // returns true if it has handled the event
  virtual void OnPause(bool paused) {}                                 // the window was hidden or shown again
  virtual void OnQuit() {}  // the program is about to end; everything still exists

  const ComponentType& Type() const { return *_type; }

 protected:
  // Stops the step and frame callbacks until `Wake` is called. This saves time, because a battle has a thousand idle
  // sounds and clouds.
  void Sleep() { _sleeps = true; }
  void Wake();

 private:
  friend class SceneObject;
  friend class Scene;
  friend class Schedule;
  friend struct Cloner;
  void UpdateState();
  void Enlist();
  bool ReceivesFrames() const { return _on && !_sleeps; }

  SceneObject* _object = nullptr;
  const ComponentType* _type = nullptr;
  unsigned _sequence = 0;  // order of creation, in which callbacks run
  unsigned _scheduledCallbacks = 0;
  bool _enabled = true;
  bool _on = false;  // enabled, on an active object
  bool _sleeps = false;
  bool _created = false;  // OnCreated has been called
  bool _started = false;  // OnStart has been called
  bool _removed = false;
};

// What designers can set on an object itself. Its copies get the same values.
struct ObjectSettings {
  std::string tag;
  int layer = 0;

  // The transformation to the parent's coordinates, in this order: scaled, turned, mirrored left to right, moved.
  Vector2 at;
  float turn = 0;  // degrees, counter-clockwise
  bool mirrored = false;
  Vector2 scale{1, 1};
  float depth = 0;  // has no effect: the hierarchy decides what is drawn in front
  int order = 0;    // drawing order among its siblings or the scene's roots; below 0: behind the parent
};

// An object with a position, an active flag, children and components. Its memory stays valid until the scene ends.
class SceneObject final : public ObjectSettings {
 public:
  SceneObject(Scene& scene, std::string name) : name(std::move(name)), _scene(&scene) {}
  SceneObject(const SceneObject&) = delete;

  std::string name;
  std::string atPoint;  // in a template: the object is placed on the nearest picture's point of this name

  Affine ToParent() const;
  Affine ToWorld() const;
  Vector2 WorldPosition() const;
  void SetWorldPosition(Vector2 position);
  bool IsMirrored() const;      // in the world
  float WorldRotation() const;  // 0 to 360, before mirroring
  void SetWorldRotation(bool mirrored, float turn);
  Vector2 Right() const { return ToWorld().Vector({1, 0}).Normalised(); }
  Vector2 Up() const { return ToWorld().Vector({0, 1}).Normalised(); }

  // IsActive returns the object's own flag. IsActiveInScene also requires all parents to be active.
  bool IsActive() const { return _active; }
  bool IsActiveInScene() const { return _live; }
  void SetActive(bool active);

  Scene& GetScene() const { return *_scene; }
  bool IsInScene() const;
  bool IsRemoved() const { return _removed; }
  void Remove();   // switches the object off immediately, and takes it out of the hierarchy at the end of the frame
  void EndLife();  // ends tasks and deferred actions of this object and its descendants

  SceneObject* Parent() const { return _parent; }
  void SetParent(SceneObject* parent, bool keepWorldPlace = true);
  const std::vector<SceneObject*>& Children() const { return _children; }
  const std::vector<Component*>& Components() const { return _components; }
  void MoveToFront();  // last among its siblings, drawn over them
  SceneObject& AddChild(std::string name);

  // Return the child with this name or path ("Canvas/FillableImage"), even if it is inactive.
  SceneObject* FindChild(std::string_view path) const;
  SceneObject& Child(std::string_view path) const;  // throws if there is none

  template <class T>
  T& Add() {
    return static_cast<T&>(Add(TypeOf<T>()));
  }
  Component& Add(const ComponentType& type);

  // T may be a component class, a base class or an interface. The search is depth-first, parents before children.
  enum class Inactive { Included, LeftOut };
  template <class T>
  T* Find() const;
  template <class T>
  T& Get() const;  // throws if there is none
  template <class T>
  T* FindBelow(Inactive inactive = Inactive::Included) const;
  template <class T>
  T& GetBelow() const;
  template <class T>
  std::vector<T*> FindAllBelow(Inactive inactive = Inactive::Included) const;
  template <class T>
  T* FindAbove() const;  // on this object, or else on the nearest parent that has one

  const std::shared_ptr<bool>& Exists() const;      // turns false when the object is removed
  const std::shared_ptr<bool>& ActiveFlag() const;  // turns false when the object is switched off

 private:
  friend class Scene;
  friend class Component;
  friend struct Cloner;
  void UpdateLive();
  template <class T>
  void AddAllBelow(Inactive inactive, std::vector<T*>& found) const;
  Vector2 PointToParent(Vector2 point) const;
  [[noreturn]] void Missing(const std::type_info& type) const;

  Scene* _scene;
  SceneObject* _parent = nullptr;
  std::vector<SceneObject*> _children;
  std::vector<Component*> _components;
  bool _active = true;
  bool _live = false;
  bool _removed = false;
  mutable std::shared_ptr<bool> _exists;
  mutable std::shared_ptr<bool> _activeFlag;
  mutable SceneObject* _copy = nullptr;  // while a template is being cloned: the object made from this one
};

namespace detail {

// Casts a component to a class or interface. dynamic_cast is slow, but its result only depends on the component's
// class, so it is cached: whether components of that class are a T, and at which offset.
template <class T>
T* Cast(Component& component) {
  struct Answer {
    const ComponentType* type;
    bool isInstance;
    ptrdiff_t offset;
  };
  static constinit std::array<Answer, 256> answers{};  // without a lock: only the main thread uses components
  const ComponentType* const type = &component.Type();
  constexpr size_t alignment = 16;  // the lowest bits of all addresses are the same
  const size_t place = reinterpret_cast<uintptr_t>(type) / alignment % answers.size();
  Answer& answer = answers[place];  // the latest answer for any of the classes that share this place
  char* const start = reinterpret_cast<char*>(&component);
  if (answer.type == type) return answer.isInstance ? reinterpret_cast<T*>(start + answer.offset) : nullptr;
  T* const found = dynamic_cast<T*>(&component);
  answer = {type, found != nullptr, found ? reinterpret_cast<char*>(found) - start : 0};
  return found;
}

}  // namespace detail

template <class T>
T* SceneObject::Find() const {
  for (Component* component : _components) {
    if (component->IsRemoved()) continue;
    if (T* const found = detail::Cast<T>(*component)) return found;
  }
  return nullptr;
}

template <class T>
T& SceneObject::Get() const {
  if (T* const found = Find<T>()) return *found;
  Missing(typeid(T));
}

template <class T>
T* SceneObject::FindBelow(Inactive inactive) const {
  if (T* const found = Find<T>()) return found;
  for (const SceneObject* child : _children) {
    if (child->_removed || (inactive == Inactive::LeftOut && !child->_active)) continue;
    if (T* const found = child->FindBelow<T>(inactive)) return found;
  }
  return nullptr;
}

template <class T>
T& SceneObject::GetBelow() const {
  if (T* const found = FindBelow<T>()) return *found;
  Missing(typeid(T));
}

template <class T>
std::vector<T*> SceneObject::FindAllBelow(Inactive inactive) const {
  std::vector<T*> found;
  AddAllBelow(inactive, found);
  return found;
}

template <class T>
void SceneObject::AddAllBelow(Inactive inactive, std::vector<T*>& found) const {
  for (Component* component : _components) {
    if (component->IsRemoved()) continue;
    if (T* const match = detail::Cast<T>(*component)) found.push_back(match);
  }
  for (const SceneObject* child : _children) {
    if (!child->_removed && (inactive == Inactive::Included || child->_active)) child->AddAllBelow(inactive, found);
  }
}

template <class T>
T* SceneObject::FindAbove() const {
  for (const SceneObject* object = this; object; object = object->_parent) {
    if (T* const found = object->Find<T>()) return found;
  }
  return nullptr;
}

// A reference that may outlive its object. It becomes null when the object is removed.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T& object) : _object(&object) {
    if constexpr (std::is_same_v<std::remove_const_t<T>, SceneObject>) {
      _exists = object.Exists();
    } else {
      _exists = dynamic_cast<const Component&>(object).GameObject().Exists();
    }
  }
  Ref(T* object) : Ref(object ? Ref(*object) : Ref()) {}

  T* Get() const { return _exists && *_exists ? _object : nullptr; }
  explicit operator bool() const { return Get() != nullptr; }
  T* operator->() const { return Get(); }

 private:
  T* _object = nullptr;
  std::shared_ptr<bool> _exists;
};

}  // namespace warfleet
