/*
 * Carries out construction tasks in order of priority. TaskList reports a new highest task,
 * TaskConsumer subscribes to it and starts it, and after a short delay the PrioritisedTask starts
 * its ConstructBuildingTask. Completion travels back the same way: the consumer removes the task,
 * which makes the list report the next one. A task that was displaced stays on the list until it
 * is current again.
 */
#include "battle/ai/tasks.h"

#include "battle/factories.h"
#include "core/deferrers.h"
#include "data/content/prefab_keys.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

bool ConstructBuildingTask::Start() {
  const IBuilding& prefab = _buildingToConstruct.Buildable();
  if (!_parentCruiser.IsAlive()) return false;
  if (!_parentCruiser.SlotAccessor().IsSlotAvailable(prefab.GetSlotSpecification())) return false;
  if (!_parentCruiser.DroneManager().CanSupportDroneConsumer(prefab.NumOfDronesRequired())) return false;
  // The slot is dereferenced without a null check, which relies on the IsSlotAvailable check
  // above.
  ISlot& slot = *_parentCruiser.SlotAccessor().GetFreeSlot(prefab.GetSlotSpecification());
  IBuilding& building = _parentCruiser.ConstructBuilding(_buildingToConstruct, slot);
  Listen(building.CompletedBuildable(), [this] { Finish(); });
  Listen(building.Destroyed(), [this] { Finish(); });
  return true;
}

void ConstructBuildingTask::Finish() {
  // Without this, a building that is completed and later destroyed would raise Completed twice.
  StopListening();
  _completed.Raise();
}

PrioritisedTask::PrioritisedTask(TaskPriority priority, ITask& task, IConstantDeferrer& deferrer)
    : _priority(priority), _task(task), _deferrer(deferrer) {
  Listen(task.Completed(), [this] { Complete(); });
}

void PrioritisedTask::Start() {
  // Begin can complete the task at once and so change the list. Deferring it keeps that out of the
  // list event that led to this call.
  _deferrer.Defer(*this, [this] { Begin(); });
}

void PrioritisedTask::Begin() {
  switch (_state) {
    case State::Initial:
      // Set before the task starts, so that it can't overwrite the Completed state if the task
      // ends during Start.
      _state = State::InProgress;
      if (!_task.Start()) Complete();  // it can't be done, so the next task may begin
      break;
    case State::InProgress: break;
    case State::Completed:  // it completed while another task was current, so nobody was listening
      _completed.Raise();
      break;
  }
}

void PrioritisedTask::Complete() {
  _state = State::Completed;
  _completed.Raise();
}

void TaskList::Add(PrioritisedTask& task) {
  const bool wasEmpty = IsEmpty();
  // Inserts before the first task of equal or higher priority, so older equals stay nearer the
  // end. Adding a Normal task D to Low A, Normal B, High C gives A, D, B, C.
  const auto place = std::find_if(_tasks.begin(), _tasks.end(), [&task](const PrioritisedTask* other) {
    return other->Priority() >= task.Priority();
  });
  _tasks.insert(place, &task);
  if (HighestPriorityTask() == &task) _highestPriorityTaskChanged.Raise();
  if (wasEmpty) _isEmptyChanged.Raise();
}

void TaskList::Remove(PrioritisedTask& task) {
  const bool wasHighest = HighestPriorityTask() == &task;
  std::erase(_tasks, &task);
  // Raised before IsEmptyChanged, so the consumer has let go of the removed task by the time a
  // producer adds a new one.
  if (wasHighest) _highestPriorityTaskChanged.Raise();
  if (IsEmpty()) _isEmptyChanged.Raise();
}

TaskConsumer::TaskConsumer(TaskList& tasks) : _tasks(tasks) {
  SetCurrentTask(tasks.HighestPriorityTask());
  Listen(tasks.HighestPriorityTaskChanged(), [this] { SetCurrentTask(_tasks.HighestPriorityTask()); });
}

void TaskConsumer::SetCurrentTask(PrioritisedTask* task) {
  if (task == _currentTask) return;
  _currentTask = task;
  // From here on the previous task may finish unnoticed; its state remembers that for its next
  // Start.
  _currentTaskCompleted.End();
  if (!task) return;
  _currentTaskCompleted = task->Completed().Subscribe([this, task] { _tasks.Remove(*task); });
  task->Start();
}

void TaskConsumer::DisposeManagedState() {
  StopListening();
  _currentTaskCompleted.End();
}

// Checks neither slots nor drones, as these may change before the task starts.
PrioritisedTask& TaskFactory::CreateConstructBuildingTask(TaskPriority priority, const data::BuildingKey& buildingKey) {
  Scene& scene = _factoryProvider.Context().scene;
  ITask& task = scene.Make<ConstructBuildingTask>(
      _factoryProvider.PrefabFactory().GetBuildingWrapperPrefab(buildingKey), _cruiser);
  return scene.Make<PrioritisedTask>(priority, task, _deferrer);
}

}  // namespace warfleet::battle
