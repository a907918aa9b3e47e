// Where the computer opponent sends its drones.
#pragma once

#include <vector>

#include "battle/hulls/i_cruiser.h"
#include "core/helper.h"

namespace warfleet::battle {

class IFactoryProvider;

// Each new factory gets all drones for its first units. Once it has made a few, and still has drones, buildings under
// construction that have been left without any get theirs back. So they do when a factory can make none, because its
// ships crowd the sea or there are too many units already, and when all drones only repair. A defence that waits need
// not be so patient.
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
  FactoryMonitor& MonitorOf(const IFactory& factory);
  void OnUnitStarted(const IFactory& factory);
  void OnUnitCompleted(const IFactory& factory);
  void FocusOnNonFactoryDroneConsumer(const IBuilding* justStarted = nullptr);
  void GiveDronesToWaitingBuilding(const IBuilding* justStarted);
  void GiveDronesToWaitingDefence();
  void LookAgainWhileBuildingsWait();
  bool AreAnyFactoriesWronglyUsingDrones() const;
  bool AreAnyFactoriesBlocked() const;
  bool IsNothingBeingBuilt() const;
  IBuilding* FindAffordableInProgressNonFocused(const IBuilding* justStarted) const;

  ICruiserController& _aiCruiser;
  IFactoryProvider& _factoryProvider;
  std::vector<FactoryMonitor> _completedFactories;
  bool _willLookAgain = false;
};

}  // namespace warfleet::battle
