/*
 * Turns build orders, threat changes and losses into construction tasks on one shared TaskList.
 * The producers don't call each other: the list sorts their tasks by priority, so replacements and
 * defences go before the basic build order. BasicTaskProducer is driven by the list becoming
 * empty, AntiThreatTaskProducer by threat changes and its own completed tasks, and the replacing
 * one by destroyed buildings.
 */
#include "battle/ai/task_producers.h"

#include "battle/ai/build_orders.h"
#include "battle/factories.h"
#include "battle/name_to_key.h"
#include "data/content/static_prefab_keys.h"

namespace warfleet::battle {

BasicTaskProducer::BasicTaskProducer(TaskList& tasks, TaskFactory& taskFactory, ICruiserController& cruiser,
                                     IPrefabFactory& prefabFactory, IDynamicBuildOrder& buildOrder)
    : TaskProducer(tasks, taskFactory), _cruiser(cruiser), _prefabFactory(prefabFactory), _buildOrder(buildOrder) {
  Listen(tasks.IsEmptyChanged(), [this] { AddNextTask(); });
  AddNextTask();
}

void BasicTaskProducer::AddNextTask() {
  // The list also raises IsEmptyChanged when it gets its first task, including the one added
  // below, so that call must end here.
  if (!_tasks.IsEmpty()) return;
  if (PrioritisedTask* const task = CreateTask()) {
    _tasks.Add(*task);
  } else {
    StopListening();
  }
}

PrioritisedTask* BasicTaskProducer::CreateTask() {
  // An entry without an available slot is skipped for good, because MoveNext has already passed
  // it. Null means that the order has ended.
  while (const data::BuildingKey* const key = _buildOrder.MoveNext()) {
    const IBuilding& prefab = _prefabFactory.GetBuildingWrapperPrefab(*key).Buildable();
    if (_cruiser.SlotAccessor().IsSlotAvailable(prefab.GetSlotSpecification())) {
      return &_taskFactory.CreateConstructBuildingTask(TaskPriority::Low, *key);
    }
  }
  return nullptr;
}

// AntiUnit(3) gives 0 slots for no threat, 2 for Low and 3 for High, where the roof limits the
// wanted 4.
int SlotNumCalculator::FindSlotNum(ThreatLevel threatLevel) const {
  int wanted = 0;
  if (threatLevel == ThreatLevel::Low) wanted = slotsForLowThreat;
  if (threatLevel == ThreatLevel::High) wanted = slotsForHighThreat;
  return std::min(roofSlotNum, wanted);
}

AntiThreatTaskProducer::AntiThreatTaskProducer(TaskList& tasks, TaskFactory& taskFactory,
                                               IDynamicBuildOrder& antiThreatBuildOrder,
                                               const IThreatMonitor& threatMonitor, SlotNumCalculator slotNumCalculator)
    : TaskProducer(tasks, taskFactory), _antiThreatBuildOrder(antiThreatBuildOrder) {
  Listen(threatMonitor.ThreatLevelChanged(), [this, &threatMonitor, slotNumCalculator] {
    _targetNumOfSlotsToUse = slotNumCalculator.FindSlotNum(threatMonitor.CurrentThreatLevel());
    CreateNextTask();
  });
}

void AntiThreatTaskProducer::CreateNextTask() {
  // Allows one task at a time. A lower target doesn't cancel the current task, and finished ones
  // stay counted: after 2 completed tasks, a rise of the target to 4 adds only 2 more.
  if (_currentTask || _numOfTasksCompleted >= _targetNumOfSlotsToUse) return;
  const data::BuildingKey* const key = _antiThreatBuildOrder.MoveNext();
  if (!key) return;
  _currentTask = &_taskFactory.CreateConstructBuildingTask(TaskPriority::Normal, *key);
  _currentTaskCompleted = _currentTask->Completed().Subscribe([this] { OnTaskCompleted(); });
  _tasks.Add(*_currentTask);
}

void AntiThreatTaskProducer::OnTaskCompleted() {
  // A PrioritisedTask can raise Completed twice, so the subscription ends here to count it once.
  // _currentTask must be cleared before CreateNextTask, which otherwise returns at once.
  _currentTaskCompleted.End();
  _currentTask = nullptr;
  ++_numOfTasksCompleted;
  CreateNextTask();
}

ReplaceDestroyedBuildingsTaskProducer::ReplaceDestroyedBuildingsTaskProducer(TaskList& tasks, TaskFactory& taskFactory,
                                                                             ICruiserController& cruiser)
    : TaskProducer(tasks, taskFactory) {
  Listen(cruiser.BuildingMonitor().BuildingDestroyed(), [this](const BuildingDestroyedEventArgs& args) {
    const data::BuildingKey key = BuildableKeyFactory::CreateBuildingKey(args.DestroyedBuilding);
    const bool isDroneStation = key == data::StaticPrefabKeys::Buildings::DroneStation;
    // Even Normal puts a replacement ahead of the Low tasks of BasicTaskProducer.
    const TaskPriority priority = isDroneStation ? TaskPriority::High : TaskPriority::Normal;
    _tasks.Add(_taskFactory.CreateConstructBuildingTask(priority, key));
  });
}

}  // namespace warfleet::battle
