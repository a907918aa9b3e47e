// The computer opponent's tasks and their priorities. Each task constructs one building.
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

enum class TaskPriority { Low, Normal, High };

class ITask {
 public:
  virtual ~ITask() = default;
  virtual const Event<>& Completed() const = 0;
  virtual bool Start() = 0;  // returns false if the task can't be done
};

// Completes when the building is finished or destroyed.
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

// A task on the task list. It begins shortly after Start. Once begun, it continues even when another task is started,
// because drones finish what they have begun.
class PrioritisedTask final : public Listener, public TaskOwner {
 public:
  PrioritisedTask(TaskPriority priority, ITask& task, IConstantDeferrer& deferrer);
  TaskPriority Priority() const { return _priority; }
  const Event<>& Completed() const { return _completed; }  // also raised if the task couldn't be done
  void Start();                                            // if the task is already completed, raises Completed again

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

// Sorts tasks by priority. Among tasks with the same priority, the oldest is done first.
class TaskList final {
 public:
  bool IsEmpty() const { return _tasks.empty(); }
  PrioritisedTask* HighestPriorityTask() const { return _tasks.empty() ? nullptr : _tasks.back(); }
  const Event<>& HighestPriorityTaskChanged() const { return _highestPriorityTaskChanged; }
  const Event<>& IsEmptyChanged() const { return _isEmptyChanged; }
  void Add(PrioritisedTask& task);
  void Remove(PrioritisedTask& task);

 private:
  std::vector<PrioritisedTask*> _tasks;  // in ascending priority, so the next one to do is the last
  Event<> _highestPriorityTaskChanged;
  Event<> _isEmptyChanged;
};

// Works on the task with the highest priority. When a more important task is added, switches to that task immediately.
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
