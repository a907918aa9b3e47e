// The things of a scene, and the components that make them what they are.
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

// What the engine knows of a class of components.
struct ComponentType {
  std::string name;  // without its namespace
  Component* (*create)(Arena&);
  unsigned callbacks;
  size_t size;
};
template <class T>
const ComponentType& TypeOf();

// One aspect of a scene object. What decides the game runs in the `Simulate...` callbacks, what only shows it in the
// `Show...` callbacks; a class pays for those alone that it overrides.
class Component : public Listener, public TaskOwner {
 public:
  SceneObject& GameObject() const { return *_object; }
  Scene& GetScene() const;
  bool IsRemoved() const { return _removed; }
  bool IsInScene() const;  // false in a template

  // A component can be switched off by itself; its operations still work, only its callbacks stop.
  bool Enabled() const { return _enabled; }
  void SetEnabled(bool enabled);
  bool IsActiveAndEnabled() const { return _on; }
  void Remove();
  // Ends tasks, waits and deferred actions: for an object that goes back to its pool.
  void EndLife() { EndTasks(); }

  virtual void AddFields(Fields&) {}

  virtual void OnLoaded() {}      // its template has been read; it stands in the template, not in a scene
  virtual void OnCreated() {}     // once, when the object is first active, inside the call that made it so
  virtual void OnSwitchedOn() {}  // each time it becomes active and enabled
  virtual void OnStart() {}       // once, before its first frame
  virtual void SimulateStep(float deltaTime) {}
  virtual void ShowStep(float deltaTime) {}
  virtual void SimulateFrame(float deltaTime) {}
  virtual void ShowFrame(float deltaTime) {}
  virtual void ShowLate(float deltaTime) {}  // after all other work of the frame
  // Both also in templates that are only shown; see engine/drawing/painter.h.
  virtual void BeforeDraw(Painter& painter) const {}  // changes how this object and all below it are drawn
  virtual void Draw(Painter& painter) const {}
  virtual void OnSwitchedOff() {}
  virtual void OnRemoved() {}
  virtual void OnTriggerEnter(Collider& other) {}
  virtual void OnTriggerExit(Collider& other) {}
  virtual bool OnPointer(const PointerEvent& event) { return false; }  // true when it took the event
  virtual void OnPause(bool paused) {}                                 // the window was hidden or shown again
  virtual void OnQuit() {}                                             // the program ends; everything still lives

  const ComponentType& Type() const { return *_type; }

 protected:
  // While it sleeps it hears of no steps and frames. Whoever gives it something to do wakes it: a battle has a thousand
  // sounds and clouds of smoke that wait for their moment.
  void Sleep() { _sleeps = true; }
  void Wake();

 private:
  friend class SceneObject;
  friend class Scene;
  friend class Schedule;
  friend struct Cloner;
  void Update();
  void Enlist();
  bool HearsOfFrames() const { return _on && !_sleeps; }

  SceneObject* _object = nullptr;
  const ComponentType* _type = nullptr;
  unsigned _sequence = 0;  // callbacks come in the order of creation
  unsigned _listed = 0;
  bool _enabled = true;
  bool _on = false;
  bool _sleeps = false;
  bool _created = false;
  bool _started = false;
  bool _removed = false;
};

// A named thing with a place, an active flag, children and components. Its memory stays readable until its scene ends.
class SceneObject final {
 public:
  SceneObject(Scene& scene, std::string name) : name(std::move(name)), _scene(&scene) {}
  SceneObject(const SceneObject&) = delete;

  std::string name;
  std::string tag;
  int layer = 0;

  // The place within the parent: moved, then mirrored left to right, turned and scaled.
  Vector2 at;
  float turn = 0;  // degrees, counter-clockwise
  bool mirrored = false;
  Vector2 scale{1, 1};
  float depth = 0;      // kept for whoever asks; the order of drawing is that of the hierarchy
  int order = 0;        // among siblings, or among the roots of a scene: below 0 behind the parent
  std::string atPoint;  // in a template: the named point of the nearest drawing on which it stands

  Affine ToParent() const;
  Affine ToWorld() const;
  Vector2 WorldPosition() const;
  void SetWorldPosition(Vector2 position);
  bool IsMirrored() const;  // in the world
  float WorldTurn() const;  // 0 to 360, in its own mirrored frame
  void SetWorldRotation(bool mirrored, float turn);
  Vector2 Right() const { return ToWorld().Vector({1, 0}).Normalised(); }
  Vector2 Up() const { return ToWorld().Vector({0, 1}).Normalised(); }

  // The own flag, and whether all parents are active too.
  bool IsActive() const { return _active; }
  bool IsActiveInScene() const { return _live; }
  void SetActive(bool active);

  Scene& GetScene() const { return *_scene; }
  bool IsInScene() const;
  bool IsRemoved() const { return _removed; }
  void Remove();   // switched off at once, gone from the hierarchy at the end of the frame
  void EndLife();  // ends tasks and deferred actions of all components here and below

  SceneObject* Parent() const { return _parent; }
  void SetParent(SceneObject* parent, bool keepWorldPlace = true);
  const std::vector<SceneObject*>& Children() const { return _children; }
  const std::vector<Component*>& Components() const { return _components; }
  void MoveToFront();  // last among its siblings, drawn over them
  SceneObject& AddChild(std::string name);

  // The child of that name or path ("Canvas/FillableImage"), inactive ones included.
  SceneObject* FindChild(std::string_view path) const;
  SceneObject& Child(std::string_view path) const;  // throws when there is none

  template <class T>
  T& Add() {
    return static_cast<T&>(Add(TypeOf<T>()));
  }
  Component& Add(const ComponentType& type);

  // T may be a component, a base of it or an interface. Depth first, parents before children.
  enum class Inactive { Included, LeftOut };
  template <class T>
  T* Find() const;
  template <class T>
  T& Get() const;  // throws when there is none
  template <class T>
  T* FindBelow(Inactive inactive = Inactive::Included) const;
  template <class T>
  T& GetBelow() const;
  template <class T>
  std::vector<T*> FindAllBelow(Inactive inactive = Inactive::Included) const;
  template <class T>
  T* FindAbove() const;  // on itself, else on the nearest parent that has one

  const std::shared_ptr<bool>& Exists() const;       // false from its removal on
  const std::shared_ptr<bool>& StaysActive() const;  // false once it is switched off

 private:
  friend class Scene;
  friend class Component;
  friend struct Cloner;
  void UpdateLive();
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
  mutable std::shared_ptr<bool> _staysActive;
  mutable SceneObject* _copy = nullptr;  // while a template is being cloned: the object made from this one
};

namespace detail {

// A cast to an interface takes long, and its answer is the same for all components of a class: where in them the
// interface lies, if they have it.
template <class T>
T* Cast(Component& component) {
  struct Answer {
    const ComponentType* type;
    bool isOne;
    ptrdiff_t offset;
  };
  static constinit std::array<Answer, 256> answers{};
  const ComponentType* const type = &component.Type();
  Answer& answer = answers[reinterpret_cast<uintptr_t>(type) / 16 % answers.size()];
  char* const start = reinterpret_cast<char*>(&component);
  if (type && answer.type == type) return answer.isOne ? reinterpret_cast<T*>(start + answer.offset) : nullptr;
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
  const auto search = [&](const auto& self, const SceneObject& object) -> void {
    for (Component* component : object._components) {
      if (component->IsRemoved()) continue;
      if (T* const match = detail::Cast<T>(*component)) found.push_back(match);
    }
    for (const SceneObject* child : object._children) {
      if (!child->_removed && (inactive == Inactive::Included || child->_active)) self(self, *child);
    }
  };
  search(search, *this);
  return found;
}

template <class T>
T* SceneObject::FindAbove() const {
  for (const SceneObject* object = this; object; object = object->_parent) {
    if (T* const found = object->Find<T>()) return found;
  }
  return nullptr;
}

// A reference that may outlive its scene: it reads as nothing once the object has been removed.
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
