/*
 * Drives a scene through its frames and holds the lists of what must run in them. A frame advances
 * the clock, runs the fixed steps that have become due, starts new components, calls the frame
 * callbacks, runs due timed work between ShowFrame and ShowLate, and finally drops removed objects
 * from the tree. A Schedule lists the components for one callback in order of creation, while an
 * Agenda keeps delayed actions and waiting tasks in a heap. The scene has one agenda for game time
 * and one for real time.
 */
#include "engine/objects/scene.h"

#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"

namespace warfleet {

// The component's bit for this callback stays set while it is listed or waiting in _new, so adding
// it twice has no effect.
void Schedule::Add(Component& component) {
  if (component._scheduledCallbacks & _callback) return;
  component._scheduledCallbacks |= _callback;
  _new.push_back(&component);
}

// Merges two sorted lists from the end, without the memory that std::inplace_merge would need.
template <class IsOlder>
static void Merge(const std::vector<Component*>& added, std::vector<Component*>& listed, const IsOlder& isOlder) {
  size_t listedLeft = listed.size();
  size_t addedLeft = added.size();
  listed.resize(listedLeft + addedLeft);
  // With 2, 5 listed and 3 added, 5 moves to the last place, then 3 goes before it, and 2 already
  // stands right. Filling from the end never overwrites a listed entry that is still to be read.
  while (addedLeft > 0) {
    const size_t place = listedLeft + addedLeft - 1;
    const bool isListedNewer = listedLeft > 0 && isOlder(added[addedLeft - 1], listed[listedLeft - 1]);
    if (isListedNewer) {
      --listedLeft;
      listed[place] = listed[listedLeft];
    } else {
      --addedLeft;
      listed[place] = added[addedLeft];
    }
  }
}

// Components are listed in the order of their creation. New ones can't just be appended, because those from a pool are
// older than many that are already listed.
void Schedule::Refresh() {
  std::erase_if(_components, [this](Component* component) {
    if (component->ReceivesFrames()) return false;
    component->_scheduledCallbacks &= ~_callback;  // marks it as no longer listed
    return true;
  });
  if (_new.empty()) return;

  const auto isOlder = [](const Component* a, const Component* b) { return a->_sequence < b->_sequence; };
  // Merge needs both lists sorted, and _new is in the order of the calls to Add.
  std::sort(_new.begin(), _new.end(), isOlder);
  Merge(_new, _components, isOlder);
  _new.clear();
}

// Tasks that still wait are ended, and plain actions are dropped without running. The list is
// taken out first, so an entry added meanwhile can't disturb the loop.
Agenda::~Agenda() {
  for (Entry& entry : std::exchange(_entries, {})) {
    if (entry.waiting) Running::End(*entry.waiting);
  }
}

void Agenda::Add(double due, std::shared_ptr<bool> live, std::function<void()> action) {
  _entries.push_back({due, _sequence++, std::move(live), std::move(action), nullptr});
  std::push_heap(_entries.begin(), _entries.end());
}

// Only a pointer to the task is kept, so the task must exist until it is resumed or ended.
void Agenda::Add(double due, std::shared_ptr<bool> live, Running& waiting) {
  _entries.push_back({due, _sequence++, std::move(live), nullptr, &waiting});
  std::push_heap(_entries.begin(), _entries.end());
}

static void CallAndLogErrors(const auto& action, std::string_view where = {}) {
  try {
    action();
  } catch (const std::exception& exception) {
    log::Exception(exception, where);
  }
}

// Runs an action or continues a task, unless it has been cancelled.
static void Run(const auto& entry) {
  // A cancelled action is simply dropped, but a cancelled task must still be ended.
  const bool isLive = *entry.live;
  if (isLive && entry.waiting) {
    Running::Resume(*entry.waiting);
  } else if (isLive) {
    CallAndLogErrors(entry.action);
  } else if (entry.waiting) {
    Running::End(*entry.waiting);
  }
}

void Agenda::RunDue(double now) {
  while (!_entries.empty() && _entries.front().due <= now) {
    std::pop_heap(_entries.begin(), _entries.end());
    // The entry leaves the heap before it runs, because running it may add entries and move the
    // others in memory.
    Entry entry = std::move(_entries.back());
    _entries.pop_back();
    const bool isFromThisFrame = entry.sequence >= _firstOfThisFrame;
    if (isFromThisFrame) {
      _later.push_back(std::move(entry));  // otherwise, an action that adds itself again would keep this loop going
    } else {
      Run(entry);
    }
  }

  // Entries put aside go back only after the loop, so they run in a later call at the earliest,
  // even if they are already due.
  for (Entry& entry : _later) {
    _entries.push_back(std::move(entry));
    std::push_heap(_entries.begin(), _entries.end());
  }
  _later.clear();
}

// A clock that is passed in is not owned and must outlive the scene. _clock reads _ownClock, which
// must therefore be declared before it.
Scene::Scene(std::string name, Clock* clock, Use use)
    : name(std::move(name)),
      _use(use),
      _ownClock(clock ? nullptr : std::make_unique<Clock>()),
      _clock(clock ? clock : _ownClock.get()),
      _physics(std::make_unique<Physics>()),
      _simulateStep(CallsSimulateStep),
      _showStep(CallsShowStep),
      _simulateFrame(CallsSimulateFrame),
      _showFrame(CallsShowFrame),
      _showLate(CallsShowLate) {}

Scene::~Scene() {
  // Tasks end while the objects still exist; the arena is cleared last.
  EndTasks();
  if (IsLive()) RemoveAllBut({});
  _arena.Clear();
}

SceneObject& Scene::AddObject(std::string objectName) {
  SceneObject& object = _arena.Make<SceneObject>(*this, std::move(objectName));
  _roots.push_back(&object);
  object.UpdateLive();
  return object;
}

// Searches depth first, so a match below the first root wins over a later root. An inactive or
// removed object hides everything below it.
static SceneObject* FindNamed(const std::vector<SceneObject*>& objects, std::string_view name) {
  for (SceneObject* object : objects) {
    if (!object->IsActive() || object->IsRemoved()) continue;
    if (object->name == name) return object;
    if (SceneObject* const found = FindNamed(object->Children(), name)) return found;
  }
  return nullptr;
}

static void CollectTagged(const std::vector<SceneObject*>& objects, std::string_view tag,
                          std::vector<SceneObject*>& found) {
  for (SceneObject* object : objects) {
    if (!object->IsActive() || object->IsRemoved()) continue;
    if (object->tag == tag) found.push_back(object);
    CollectTagged(object->Children(), tag, found);
  }
}

SceneObject* Scene::FindObject(std::string_view wanted) const { return FindNamed(_roots, wanted); }

std::vector<SceneObject*> Scene::FindAllWithTag(std::string_view tag) const {
  std::vector<SceneObject*> found;
  CollectTagged(_roots, tag, found);
  return found;
}

// The wait carries the active flag of the owner's object, which the agenda reads when the time
// comes.
Scene::Wait Scene::Seconds(const Component& owner, float seconds) {
  return {_gameTime, _clock->Time() + seconds, owner.GameObject().ActiveFlag()};
}

Scene::Wait Scene::RealSeconds(const Component& owner, float seconds) {
  return {_realTime, _clock->UnscaledTime() + seconds, owner.GameObject().ActiveFlag()};
}

void Scene::Frame(double realSeconds) {
  _clock->BeginFrame(realSeconds);
  FrameAfterClock();
}

void Scene::RunDueSteps() {
  constexpr int maxStepsPerFrame = 8;  // longer frames slow the battle down: it doesn't catch up
  const float step = _clock->StepLength();
  // A step length of zero would keep the loop below running forever.
  if (step <= 0) return;
  // With steps of 0.25 s, a frame of 0.6 s gives two steps and leaves 0.1 s, a share of 0.4. A
  // frame of 3 s is cut to 2 s, which is eight steps.
  _timeForSteps = std::min<double>(_timeForSteps + _clock->DeltaTime(), step * maxStepsPerFrame);
  for (; _timeForSteps >= step; _timeForSteps -= step) Step(step);
  _shareOfNextStep = static_cast<float>(_timeForSteps / step);
}

// Expects that the clock has already begun this frame.
void Scene::FrameAfterClock() {
  _clock->SetInStep(false);  // the last frame may have ended with an exception
  _gameTime.BeginFrame();
  _realTime.BeginFrame();
  RunDueSteps();
  // Needed even after the steps, since a short frame may have none and a step may create
  // components.
  StartNewComponents();
  const float deltaTime = _clock->DeltaTime();
  if (_simulates) _simulateFrame.Run([deltaTime](Component& component) { component.SimulateFrame(deltaTime); });
  _showFrame.Run([deltaTime](Component& component) { component.ShowFrame(deltaTime); });
  _gameTime.RunDue(_clock->Time());
  _realTime.RunDue(_clock->UnscaledTime());
  _showLate.Run([deltaTime](Component& component) { component.ShowLate(deltaTime); });
  // Removed objects stay in the lists until here, which is why the searches check IsRemoved.
  ClearRemoved();
}

void Scene::Step(float step) {
  StartNewComponents();
  _clock->SetInStep(true);
  if (_simulates) _simulateStep.Run([step](Component& component) { component.SimulateStep(step); });
  _showStep.Run([step](Component& component) { component.ShowStep(step); });
  StartNewComponents();  // components must have started before they receive trigger callbacks
  // Bodies move even if the scene doesn't simulate, but then contacts are ignored.
  _physics->Step(step, _simulates ? Physics::Contacts::Reported : Physics::Contacts::Ignored);
  _clock->SetInStep(false);
}

void Scene::Run(double seconds, double frameLength) {
  // Rounds to whole frames: 1 s in frames of 0.3 s gives three. frameLength must not be zero.
  const long frames = std::lround(seconds / frameLength);
  for (long i = 0; i < frames; ++i) Frame(frameLength);
}

void Scene::StartNewComponents() {
  // Components that are created in the meantime start in the same frame.
  for (size_t i = 0; i < _starting.size(); ++i) {
    // OnStart may lengthen _starting and move its storage, hence the loop by index and a reference
    // to the component itself.
    Component& component = *_starting[i];
    if (!component._on || component._started) continue;
    // Set before the call, so a component that is listed twice, or whose OnStart throws, isn't
    // started again.
    component._started = true;
    component.OnStart();
  }
  _starting.clear();  // a component that is switched off will be added again when it is switched on
}

void Scene::ClearRemoved() {
  for (SceneObject* object : _removed) {
    std::vector<SceneObject*>& siblings = object->_parent ? object->_parent->_children : _roots;
    std::erase(siblings, object);
  }
  _removed.clear();
}

void Scene::Pause(bool paused) {
  // Loops over a copy, because callbacks may change the roots.
  for (SceneObject* root : std::vector(_roots)) {
    for (Component* component : root->FindAllBelow<Component>(SceneObject::Inactive::LeftOut))
      component->OnPause(paused);
  }
}

// Errors are logged for each component, so one that fails doesn't keep the others from getting
// OnQuit.
void Scene::Quit() {
  for (SceneObject* root : std::vector(_roots)) {
    for (Component* component : root->FindAllBelow<Component>(SceneObject::Inactive::LeftOut))
      CallAndLogErrors([component] { component->OnQuit(); }, "while quitting");
  }
}

// Only roots are compared: a survivor that is a child goes with its root.
void Scene::RemoveAllBut(const std::vector<SceneObject*>& survivors) {
  for (SceneObject* root : std::vector(_roots)) {
    const bool survives = std::find(survivors.begin(), survivors.end(), root) != survivors.end();
    if (!survives) root->Remove();
  }
  ClearRemoved();
}

}  // namespace warfleet
