// A scene: its objects, its memory and the order in which a frame runs.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/clock.h"
#include "engine/objects/arena.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

class Physics;

// Components that take one kind of callback, in order of creation.
class Schedule {
 public:
  explicit Schedule(unsigned callback) : _callback(callback) {}
  void Add(Component& component);
  template <class Call>
  void Run(Call call) {
    Refresh();
    for (size_t i = 0; i < _components.size(); ++i) {
      if (Component& component = *_components[i]; component.HearsOfFrames()) call(component);
    }
  }

 private:
  void Refresh();
  unsigned _callback;
  std::vector<Component*> _components;
  std::vector<Component*> _new;
};

// Things to do at a later time, the earliest first and equal times in the order in which they were asked for.
class Agenda {
 public:
  ~Agenda();
  void Add(double due, std::shared_ptr<bool> live, std::function<void()> action);
  void Add(double due, std::shared_ptr<bool> live, Running& waiting);
  // What is asked for from here on waits for a later frame, however short its delay.
  void BeginFrame() { _frameStart = _sequence; }
  void RunDue(double now);

 private:
  struct Entry {
    double due;
    uint64_t sequence;
    std::shared_ptr<bool> live;
    std::function<void()> action;
    Running* waiting;
    bool operator<(const Entry& other) const {  // the heap has its greatest on top
      return due != other.due ? due > other.due : sequence > other.sequence;
    }
  };
  std::vector<Entry> _entries;
  std::vector<Entry> _later;  // memory for those that are due already, but not in this frame
  uint64_t _sequence = 0;
  uint64_t _frameStart = 0;
};

class Scene final : public TaskOwner {
 public:
  enum class Use { Live, Templates };  // the objects of templates are never switched on

  explicit Scene(std::string name, Clock* clock = nullptr, Use use = Use::Live);
  ~Scene() override;

  std::string name;
  Clock& GetClock() const { return *_clock; }
  Physics& GetPhysics() const { return *_physics; }
  // How much of the time until the next physics step has passed: 0 to 1.
  float ShareOfNextStep() const { return _shareOfNextStep; }
  bool IsLive() const { return _use == Use::Live; }

  // A scene that only shows what is decided elsewhere: `Simulate...` callbacks rest and nobody hears of contacts, but
  // bodies move on.
  void SetSimulates(bool simulates) { _simulates = simulates; }
  bool Simulates() const { return _simulates; }

  SceneObject& AddObject(std::string name);
  const std::vector<SceneObject*>& Roots() const { return _roots; }

  // A plain object that lives as long as the scene.
  template <class T, class... Arguments>
  T& Make(Arguments&&... arguments) {
    return _making->Make<T>(std::forward<Arguments>(arguments)...);
  }
  Arena& GetArena() { return _arena; }

  // While it stands, plain objects are made in another arena, and go with that one: for all that a pooled object makes
  // anew in each of its lives. Scene objects and components always stay with the scene.
  class MakingIn {
   public:
    MakingIn(Scene& scene, Arena& arena) : _scene(scene), _before(std::exchange(scene._making, &arena)) {}
    MakingIn(const MakingIn&) = delete;
    ~MakingIn() { _scene._making = _before; }

   private:
    Scene& _scene;
    Arena* const _before;
  };

  // Active objects only.
  SceneObject* FindObject(std::string_view name) const;
  std::vector<SceneObject*> FindAllWithTag(std::string_view tag) const;
  template <class T>
  T* FindFirst() const;

  // Runs an action after some game time, or real time; it lapses when its owner has gone or returned to its pool.
  template <class Action>
  void Defer(const TaskOwner& owner, float seconds, Action action) {
    _gameTime.Add(_clock->Time() + seconds, owner.TasksLive(), std::move(action));
  }
  template <class Action>
  void DeferReal(const TaskOwner& owner, float seconds, Action action) {
    _realTime.Add(_clock->UnscaledTime() + seconds, owner.TasksLive(), std::move(action));
  }

  // co_await GetScene().Seconds(*this, 0.5f): ends for good when the object is switched off meanwhile.
  struct Wait {
    Agenda& agenda;
    double due;
    std::shared_ptr<bool> live;
    bool await_ready() const { return false; }
    template <class Promise>
    void await_suspend(std::coroutine_handle<Promise> handle) {
      agenda.Add(due, live, handle.promise());
    }
    void await_resume() {}
  };
  Wait Seconds(const Component& owner, float seconds);
  Wait RealSeconds(const Component& owner, float seconds);
  Wait NextFrame(const Component& owner) { return RealSeconds(owner, 0); }

  // One frame: physics steps, frame callbacks, due actions, late callbacks, removals. Drawing is the renderer's.
  void Frame(double realSeconds);
  void FrameAfterClock();  // the same, when the clock has begun the frame already
  // Runs many short frames in one call: for tests and simulated battles.
  void Run(double seconds, double frameLength = 1.0 / 60);

  void Pause(bool paused);
  void Quit();

  // All other objects go at once; see Scenes::Keep.
  void RemoveAllBut(const std::vector<SceneObject*>& survivors);
  void ClearRemoved();  // takes removed objects out of the hierarchy; each frame ends with it

 private:
  friend class Component;
  friend class SceneObject;
  friend struct Cloner;
  void Start();

  const Use _use;
  bool _simulates = true;
  std::unique_ptr<Clock> _ownClock;
  Clock* _clock;
  double _timeForSteps = 0;
  float _shareOfNextStep = 0;
  Arena _arena;
  Arena* _making = &_arena;
  std::unique_ptr<Physics> _physics;
  std::vector<SceneObject*> _roots;
  std::vector<Component*> _starting;
  std::vector<SceneObject*> _removed;
  unsigned _nextSequence = 0;
  Schedule _simulateStep, _showStep, _simulateFrame, _showFrame, _showLate;
  Agenda _gameTime, _realTime;
};

template <class T>
T* Scene::FindFirst() const {
  for (const SceneObject* root : _roots) {
    if (!root->IsActive() || root->IsRemoved()) continue;
    if (T* const found = root->FindBelow<T>(SceneObject::Inactive::LeftOut)) return found;
  }
  return nullptr;
}

}  // namespace warfleet
