#include "battle/ai/drone_focusing.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "core/deferrers.h"
#include "engine/base/random.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

constexpr float TimeUntilNextLookInS = 3;

DroneConsumerFocusManager::DroneConsumerFocusManager(ICruiserController& aiCruiser, IFactoryProvider& factoryProvider)
    : _aiCruiser(aiCruiser), _factoryProvider(factoryProvider) {
  Listen(aiCruiser.BuildingMonitor().BuildingStarted(),
         [this](const BuildingStartedEventArgs& args) { FocusOnNonFactoryDroneConsumer(&args.StartedBuilding); });
  Listen(aiCruiser.BuildingMonitor().BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (IFactory* const factory = dynamic_cast<IFactory*>(&args.CompletedBuilding)) Watch(*factory);
  });
}

void DroneConsumerFocusManager::DisposeManagedState() {
  StopListening();
  EndTasks();
  _completedFactories.clear();
}

void DroneConsumerFocusManager::Watch(IFactory& factory) {
  _completedFactories.push_back(
      {.factory = &factory,
       .desiredNumOfUnits = _factoryProvider.Context().random.Int(2, 4),
       .unitStarted = factory.UnitStarted().Subscribe([this, &factory] { OnUnitStarted(factory); }),
       .unitCompleted = factory.UnitCompleted().Subscribe([this, &factory] { OnUnitCompleted(factory); }),
       .destroyed = factory.Destroyed().Subscribe([this, &factory] {
         std::erase_if(_completedFactories, [&](const FactoryMonitor& monitor) { return monitor.factory == &factory; });
       })});
}

DroneConsumerFocusManager::FactoryMonitor& DroneConsumerFocusManager::MonitorOf(const IFactory& factory) {
  return *std::find_if(_completedFactories.begin(), _completedFactories.end(),
                       [&](const FactoryMonitor& monitor) { return monitor.factory == &factory; });
}

void DroneConsumerFocusManager::OnUnitStarted(const IFactory& factory) {
  const bool isFirstUnit = !std::exchange(MonitorOf(factory).hasStartedUnit, true);
  if (isFirstUnit) _aiCruiser.DroneManager().ToggleDroneConsumerFocus(*factory.DroneConsumer());
  FocusOnNonFactoryDroneConsumer();
}

void DroneConsumerFocusManager::OnUnitCompleted(const IFactory& factory) {
  FactoryMonitor& monitor = MonitorOf(factory);
  ++monitor.numOfCompletedUnits;
  monitor.timeOfLastUnit = _factoryProvider.Context().scene.GetClock().Time();
}

void DroneConsumerFocusManager::FocusOnNonFactoryDroneConsumer(const IBuilding* justStarted) {
  if (AreAnyFactoriesWronglyUsingDrones()) GiveDronesToWaitingBuilding(justStarted);
  LookAgainWhileBuildingsWait();
}

// A building that has just been started waits for the next occasion.
void DroneConsumerFocusManager::GiveDronesToWaitingBuilding(const IBuilding* justStarted) {
  const IBuilding* const building = FindAffordableInProgressNonFocused(justStarted);
  if (building && building->DroneConsumer()->State() == DroneConsumerState::Idle) {
    _aiCruiser.DroneManager().ToggleDroneConsumerFocus(*building->DroneConsumer());
  }
}

// A defence is wanted before the attack comes, not after a factory's first units.
void DroneConsumerFocusManager::GiveDronesToWaitingDefence() {
  for (const IBuilding* building : _aiCruiser.BuildingMonitor().AliveBuildings()) {
    if (building->Category() != BuildingCategory::Defence || building->GetBuildableState() == BuildableState::Completed)
      continue;
    IDroneConsumer* const consumer = building->DroneConsumer();
    if (!consumer || consumer->State() != DroneConsumerState::Idle ||
        consumer->NumOfDronesRequired() > _aiCruiser.DroneManager().NumOfDrones()) {
      continue;
    }
    _aiCruiser.DroneManager().ToggleDroneConsumerFocus(*consumer);
    return;
  }
}

// A blocked factory starts no unit, and repairs may go on for ever, so nothing else would remind anybody of those who
// wait for their drones.
void DroneConsumerFocusManager::LookAgainWhileBuildingsWait() {
  const std::vector<IBuilding*>& buildings = _aiCruiser.BuildingMonitor().AliveBuildings();
  const bool anyWaits = std::any_of(buildings.begin(), buildings.end(), [](const IBuilding* building) {
    return building->GetBuildableState() == BuildableState::NotStarted ||
           building->GetBuildableState() == BuildableState::Paused;
  });
  if (_willLookAgain || !anyWaits) return;
  _willLookAgain = true;
  _factoryProvider.DeferrerProvider().Deferrer().Defer(
      *this,
      [this] {
        _willLookAgain = false;
        if (AreAnyFactoriesBlocked() || IsNothingBeingBuilt()) GiveDronesToWaitingBuilding(nullptr);
        GiveDronesToWaitingDefence();
        LookAgainWhileBuildingsWait();
      },
      TimeUntilNextLookInS);
}

bool DroneConsumerFocusManager::AreAnyFactoriesWronglyUsingDrones() const {
  return std::any_of(_completedFactories.begin(), _completedFactories.end(), [](const FactoryMonitor& monitor) {
    const IDroneConsumer* const consumer = monitor.factory->DroneConsumer();
    return monitor.HasFactoryBuiltDesiredNumOfUnits() && consumer && consumer->State() != DroneConsumerState::Idle;
  });
}

bool DroneConsumerFocusManager::AreAnyFactoriesBlocked() const {
  const double longAgo = _factoryProvider.Context().scene.GetClock().Time() - TimeUntilNextLookInS;
  return std::any_of(_completedFactories.begin(), _completedFactories.end(), [longAgo](const FactoryMonitor& monitor) {
    return monitor.hasStartedUnit && !monitor.factory->UnitUnderConstruction() && monitor.timeOfLastUnit < longAgo;
  });
}

bool DroneConsumerFocusManager::IsNothingBeingBuilt() const {
  const std::vector<IBuilding*>& buildings = _aiCruiser.BuildingMonitor().AliveBuildings();
  return std::none_of(buildings.begin(), buildings.end(), [](const IBuilding* building) {
    return building->DroneConsumer() && building->DroneConsumer()->NumOfDrones() > 0;
  });
}

// The oldest of them.
IBuilding* DroneConsumerFocusManager::FindAffordableInProgressNonFocused(const IBuilding* justStarted) const {
  for (IBuilding* building : _aiCruiser.BuildingMonitor().AliveBuildings()) {
    if (building == justStarted || building->GetBuildableState() == BuildableState::Completed) continue;
    const IDroneConsumer* const consumer = building->DroneConsumer();
    if (consumer && consumer->State() != DroneConsumerState::Focused &&
        consumer->NumOfDronesRequired() <= _aiCruiser.DroneManager().NumOfDrones()) {
      return building;
    }
  }
  return nullptr;
}

}  // namespace warfleet::battle
