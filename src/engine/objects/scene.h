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

// Components that receive a certain callback, in order of creation.
class Schedule {
 public:
  explicit Schedule(unsigned callback) : _callback(callback) {}
  void Add(Component& component);
  template <class Call>
  void Run(Call call) {
    Refresh();
    for (size_t i = 0; i < _components.size(); ++i) {
      if (Component& component = *_components[i]; component.ReceivesFrames()) call(component);
    }
  }

 private:
  void Refresh();
  unsigned _callback;
  std::vector<Component*> _components;
  std::vector<Component*> _new;
};

// Deferred actions and waiting tasks, earliest first. Those due at the same time run in the order of their creation.
class Agenda {
 public:
  ~Agenda();
  void Add(double due, std::shared_ptr<bool> live, std::function<void()> action);
  void Add(double due, std::shared_ptr<bool> live, Running& waiting);
  // Entries that are added after this call wait for a later frame, however short their delay.
  void BeginFrame() { _firstOfThisFrame = _sequence; }
  void RunDue(double now);

 private:
  struct Entry {
    double due;
    uint64_t sequence;
    std::shared_ptr<bool> live;
    std::function<void()> action;
    Running* waiting;
    bool operator<(const Entry& other) const {  // a heap has its greatest entry on top, so later ones are smaller
      return due != other.due ? due > other.due : sequence > other.sequence;
    }
  };
  std::vector<Entry> _entries;
  std::vector<Entry> _later;  // due, but added in this frame; empty except during RunDue
  uint64_t _sequence = 0;
  uint64_t _firstOfThisFrame = 0;
};

class Scene final : public TaskOwner {
 public:
  enum class Use { Live, Templates };  // objects in a template scene are never switched on

  explicit Scene(std::string name, Clock* clock = nullptr, Use use = Use::Live);
  ~Scene() override;

  std::string name;
  Clock& GetClock() const { return *_clock; }
  Physics& GetPhysics() const { return *_physics; }
  // Returns the fraction of the time until the next physics step that has already passed, 0 to 1.
  float ShareOfNextStep() const { return _shareOfNextStep; }
  bool IsLive() const { return _use == Use::Live; }

  // While false, the scene only shows a game that is simulated elsewhere: `Simulate...` callbacks and triggers stop,
  // but bodies keep moving.
  void SetSimulates(bool simulates) { _simulates = simulates; }
  bool Simulates() const { return _simulates; }

  SceneObject& AddObject(std::string name);
  const std::vector<SceneObject*>& Roots() const { return _roots; }

  // Creates a plain object that lives as long as the scene.
  template <class T, class... Arguments>
  T& Make(Arguments&&... arguments) {
    return _currentArena->Make<T>(std::forward<Arguments>(arguments)...);
  }
  Arena& GetArena() { return _arena; }

  // While this exists, `Make` allocates from another arena. A pooled object uses this for everything that it creates
  // anew each time it is reused. Scene objects and components always come from the scene's own arena.
  class MakingIn {
   public:
    MakingIn(Scene& scene, Arena& arena) : _scene(scene), _previous(std::exchange(scene._currentArena, &arena)) {}
    MakingIn(const MakingIn&) = delete;
    ~MakingIn() { _scene._currentArena = _previous; }

   private:
    Scene& _scene;
    Arena* const _previous;
  };

  // These functions only find active objects.
  SceneObject* FindObject(std::string_view name) const;
  std::vector<SceneObject*> FindAllWithTag(std::string_view tag) const;
  template <class T>
  T* FindFirst() const;

  // Runs an action after a delay in game time or real time, unless its owner is removed or returned to its pool first.
  template <class Action>
  void Defer(const TaskOwner& owner, float seconds, Action action) {
    _gameTime.Add(_clock->Time() + seconds, owner.AliveFlag(), std::move(action));
  }
  template <class Action>
  void DeferReal(const TaskOwner& owner, float seconds, Action action) {
    _realTime.Add(_clock->UnscaledTime() + seconds, owner.AliveFlag(), std::move(action));
  }

  // `co_await GetScene().Seconds(*this, 0.5f)` suspends a task, or ends it if the object is switched off meanwhile.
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

  // Runs one frame: physics steps, frame callbacks, due actions, late callbacks and removals. It doesn't draw anything.
  void Frame(double realSeconds);
  void FrameAfterClock();  // like Frame, but for a clock that has already begun the frame
  // Runs many short frames in one call: for tests and simulated battles.
  void Run(double seconds, double frameLength = 1.0 / 60);

  void Pause(bool paused);
  void Quit();

  // Immediately removes all root objects except for the survivors; see Scenes::Keep.
  void RemoveAllBut(const std::vector<SceneObject*>& survivors);
  void ClearRemoved();  // takes removed objects out of the hierarchy; called at the end of each frame

 private:
  friend class Component;
  friend class SceneObject;
  friend struct Cloner;
  void StartNewComponents();  // calls OnStart of new components
  void RunDueSteps();
  void Step(float step);  // runs one physics step of this length in seconds

  const Use _use;
  bool _simulates = true;
  std::unique_ptr<Clock> _ownClock;
  Clock* _clock;
  double _timeForSteps = 0;
  float _shareOfNextStep = 0;
  Arena _arena;
  Arena* _currentArena = &_arena;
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
