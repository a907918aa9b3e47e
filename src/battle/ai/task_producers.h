// Task producers decide what the computer opponent builds: the next entry of its build order, a defence against a
// threat, or a replacement for what it has lost.
#pragma once

#include "battle/ai/tasks.h"
#include "battle/ai/threats.h"
#include "core/helper.h"

namespace warfleet::battle {

class IDynamicBuildOrder;
class IPrefabFactory;

class TaskProducer : public IManagedDisposable, public Listener {
 public:
  TaskProducer(TaskList& tasks, TaskFactory& taskFactory) : _tasks(tasks), _taskFactory(taskFactory) {}
  void DisposeManagedState() override { StopListening(); }

 protected:
  TaskList& _tasks;
  TaskFactory& _taskFactory;
};

// Whenever the task list is empty, adds the next building of the build order, until the order ends.
class BasicTaskProducer final : public TaskProducer {
 public:
  BasicTaskProducer(TaskList& tasks, TaskFactory& taskFactory, ICruiserController& cruiser,
                    IPrefabFactory& prefabFactory, IDynamicBuildOrder& buildOrder);

 private:
  void AddNextTask();
  PrioritisedTask* CreateTask();
  ICruiserController& _cruiser;
  IPrefabFactory& _prefabFactory;
  IDynamicBuildOrder& _buildOrder;
};

// Calculates how many slots to use against a threat, up to roofSlotNum.
struct SlotNumCalculator {
  int roofSlotNum;
  int slotsForLowThreat;
  int slotsForHighThreat;

  static SlotNumCalculator AntiUnit(int roofSlotNum) { return {roofSlotNum, 2, 4}; }
  static SlotNumCalculator Static(int numOfSlots) { return {numOfSlots, numOfSlots, numOfSlots}; }
  int FindSlotNum(ThreatLevel threatLevel) const;
};

// Builds defences one by one until there are enough for the current threat. Destroyed defences still count, because
// ReplaceDestroyedBuildingsTaskProducer rebuilds them.
class AntiThreatTaskProducer final : public TaskProducer {
 public:
  AntiThreatTaskProducer(TaskList& tasks, TaskFactory& taskFactory, IDynamicBuildOrder& antiThreatBuildOrder,
                         const IThreatMonitor& threatMonitor, SlotNumCalculator slotNumCalculator);

 private:
  void CreateNextTask();
  void OnTaskCompleted();
  IDynamicBuildOrder& _antiThreatBuildOrder;
  int _targetNumOfSlotsToUse = 0;
  int _numOfTasksCompleted = 0;
  PrioritisedTask* _currentTask = nullptr;
  Subscription _currentTaskCompleted;
};

// Rebuilds all destroyed buildings. Drone stations have the highest priority.
class ReplaceDestroyedBuildingsTaskProducer final : public TaskProducer {
 public:
  ReplaceDestroyedBuildingsTaskProducer(TaskList& tasks, TaskFactory& taskFactory, ICruiserController& cruiser);
};

}  // namespace warfleet::battle
