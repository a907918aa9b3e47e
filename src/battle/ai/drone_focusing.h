// Decides which buildings the computer opponent's drones work on.
#pragma once

#include <vector>

#include "battle/hulls/i_cruiser.h"
#include "core/helper.h"

namespace warfleet::battle {

// Assigns all drones to each new factory while it builds its first units. Another building under construction gets its
// drones back in three cases:
// - A factory has built its first units, but still has drones.
// - A factory is blocked, because ships crowd the sea or there are too many units.
// - All drones are only repairing.
// A waiting defence doesn't depend on these cases: it gets its drones at the next check.
class DroneConsumerFocusManager final : public IManagedDisposable, public Listener, public TaskOwner {
 public:
  DroneConsumerFocusManager(ICruiserController& aiCruiser, IFactoryProvider& factoryProvider);
  void DisposeManagedState() override;

 private:
  struct FactoryMonitor {
    IFactory* factory;
    int desiredNumOfUnits;
    int numOfCompletedUnits = 0;
    double timeOfLastUnit = 0;
    bool hasStartedUnit = false;
    Subscription unitStarted, unitCompleted, destroyed;

    bool HasFactoryBuiltDesiredNumOfUnits() const { return numOfCompletedUnits >= desiredNumOfUnits; }
  };
  void Watch(IFactory& factory);
  void StopWatching(const IFactory& factory);
  FactoryMonitor& MonitorOf(const IFactory& factory);
  void OnUnitStarted(const IFactory& factory);
  void OnUnitCompleted(const IFactory& factory);
  void FocusOnNonFactoryDroneConsumer(const IBuilding* justStarted = nullptr);
  void GiveDronesToWaitingBuilding(const IBuilding* justStarted);
  void GiveDronesToWaitingDefence();
  void RecheckWhileBuildingsWait();
  void Recheck();
  bool AreAnyBuildingsWaiting() const;
  bool AreAnyFactoriesWronglyUsingDrones() const;
  bool AreAnyFactoriesBlocked() const;
  bool IsNothingBeingBuilt() const;
  IBuilding* FindAffordableInProgressNonFocused(const IBuilding* justStarted) const;

  ICruiserController& _aiCruiser;
  IFactoryProvider& _factoryProvider;
  std::vector<FactoryMonitor> _completedFactories;
  bool _willRecheck = false;
};

}  // namespace warfleet::battle
