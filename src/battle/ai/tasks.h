// What the computer opponent is about to do, the most important first. All that it does to its cruiser is to construct
// buildings, one after the other.
#pragma once

#include <vector>

#include "battle/hulls/i_cruiser.h"

namespace warfleet {
class IConstantDeferrer;
}
namespace warfleet::data {
class BuildingKey;
}

namespace warfleet::battle {

class IFactoryProvider;

enum class TaskPriority { Low, Normal, High };

class ITask {
 public:
  virtual ~ITask() = default;
  virtual const Event<>& Completed() const = 0;
  virtual bool Start() = 0;  // false: it cannot be done
};

// Done when the building stands, or has been destroyed.
class ConstructBuildingTask final : public ITask, public Listener {
 public:
  ConstructBuildingTask(const IBuildableWrapper<IBuilding>& buildingToConstruct, ICruiserController& parentCruiser)
      : _buildingToConstruct(buildingToConstruct), _parentCruiser(parentCruiser) {}
  const Event<>& Completed() const override { return _completed; }
  bool Start() override;

 private:
  void Finish();
  const IBuildableWrapper<IBuilding>& _buildingToConstruct;
  ICruiserController& _parentCruiser;
  Event<> _completed;
};

// A task on the list. It begins a moment after it was started, and then goes on whatever else is started: drones finish
// what they have begun.
class PrioritisedTask final : public Listener, public TaskOwner {
 public:
  PrioritisedTask(TaskPriority priority, ITask& task, IConstantDeferrer& deferrer);
  TaskPriority Priority() const { return _priority; }
  const Event<>& Completed() const { return _completed; }  // also for a task that could not be done
  void Start();                                            // of a completed one: tells so once more

 private:
  enum class State { Initial, InProgress, Completed };
  void Begin();
  void Complete();

  const TaskPriority _priority;
  ITask& _task;
  IConstantDeferrer& _deferrer;
  State _state = State::Initial;
  Event<> _completed;
};

// Among equals the oldest comes first.
class TaskList final {
 public:
  bool IsEmpty() const { return _tasks.empty(); }
  PrioritisedTask* HighestPriorityTask() const { return _tasks.empty() ? nullptr : _tasks.back(); }
  const Event<>& HighestPriorityTaskChanged() const { return _highestPriorityTaskChanged; }
  const Event<>& IsEmptyChanged() const { return _isEmptyChanged; }
  void Add(PrioritisedTask& task);
  void Remove(PrioritisedTask& task);

 private:
  std::vector<PrioritisedTask*> _tasks;  // the most important last
  Event<> _highestPriorityTaskChanged;
  Event<> _isEmptyChanged;
};

// Works on the first task of the list. A more important one takes its place at once.
class TaskConsumer final : public Listener {
 public:
  explicit TaskConsumer(TaskList& tasks);
  PrioritisedTask* CurrentTask() const { return _currentTask; }
  void DisposeManagedState();

 private:
  void SetCurrentTask(PrioritisedTask* task);
  TaskList& _tasks;
  PrioritisedTask* _currentTask = nullptr;
  Subscription _currentTaskCompleted;
};

class TaskFactory final {
 public:
  TaskFactory(IFactoryProvider& factoryProvider, ICruiserController& cruiser, IConstantDeferrer& deferrer)
      : _factoryProvider(factoryProvider), _cruiser(cruiser), _deferrer(deferrer) {}
  PrioritisedTask& CreateConstructBuildingTask(TaskPriority priority, const data::BuildingKey& buildingKey);

 private:
  IFactoryProvider& _factoryProvider;
  ICruiserController& _cruiser;
  IConstantDeferrer& _deferrer;
};

}  // namespace warfleet::battle
