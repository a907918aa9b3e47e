// They decide what the computer opponent builds: what its order says, what a threat calls for, and what it has lost.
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

// Follows the build order whenever there is nothing else to do, until its end.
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

// How many places a threat is worth.
struct SlotNumCalculator {
  int roofSlotNum;
  int slotsForLowThreat;
  int slotsForHighThreat;

  static SlotNumCalculator AntiUnit(int roofSlotNum) { return {roofSlotNum, 2, 4}; }
  static SlotNumCalculator Static(int numOfSlots) { return {numOfSlots, numOfSlots, numOfSlots}; }
  int FindSlotNum(ThreatLevel threatLevel) const;
};

// Builds defences one by one, as many in the whole battle as the worst threat so far was worth.
class AntiThreatTaskProducer final : public TaskProducer {
 public:
  AntiThreatTaskProducer(TaskList& tasks, TaskFactory& taskFactory, IDynamicBuildOrder& antiThreatBuildOrder,
                         const IThreatMonitor& threatMonitor, SlotNumCalculator slotNumCalculator);

 private:
  void CreateNextTask();
  IDynamicBuildOrder& _antiThreatBuildOrder;
  int _targetNumOfSlotsToUse = 0;
  int _numOfTasksCompleted = 0;
  PrioritisedTask* _currentTask = nullptr;
  Subscription _currentTaskCompleted;
};

// Drone stations are missed the most.
class ReplaceDestroyedBuildingsTaskProducer final : public TaskProducer {
 public:
  ReplaceDestroyedBuildingsTaskProducer(TaskList& tasks, TaskFactory& taskFactory, ICruiserController& cruiser);
};

}  // namespace warfleet::battle
