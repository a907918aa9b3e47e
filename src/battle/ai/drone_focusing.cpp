/*
 * Shifts the computer opponent's drones between its factories and its other buildings. A factory
 * gets the focus when it starts its first unit, and once it has built enough units, waiting
 * buildings may take the drones. Starts of buildings and units trigger this check. While buildings
 * wait, a timed recheck also runs, which covers blocked factories, idle drones and waiting
 * defences. The list of completed factories holds the progress of each, and _willRecheck keeps the
 * timer from being started twice.
 */
#include "battle/ai/drone_focusing.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "core/deferrers.h"
#include "engine/base/random.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

// Serves both as the time between two checks and as the time without a new unit after which a
// factory can count as blocked.
constexpr float RecheckDelayInS = 3;

DroneConsumerFocusManager::DroneConsumerFocusManager(ICruiserController& aiCruiser, IFactoryProvider& factoryProvider)
    : _aiCruiser(aiCruiser), _factoryProvider(factoryProvider) {
  Listen(aiCruiser.BuildingMonitor().BuildingStarted(),
         [this](const BuildingStartedEventArgs& args) { FocusOnNonFactoryDroneConsumer(&args.StartedBuilding); });
  Listen(aiCruiser.BuildingMonitor().BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    // The cast gives null for buildings that aren't factories, and these aren't watched.
    if (IFactory* const factory = dynamic_cast<IFactory*>(&args.CompletedBuilding)) Watch(*factory);
  });
}

void DroneConsumerFocusManager::DisposeManagedState() {
  // Stops the building events first, then the deferred recheck. Clearing the list then destroys
  // the subscriptions to the factories along with their monitors.
  StopListening();
  EndTasks();
  _completedFactories.clear();
}

void DroneConsumerFocusManager::Watch(IFactory& factory) {
  constexpr int minUnits = 2, maxUnits = 4;
  _completedFactories.push_back(
      {.factory = &factory,
       .desiredNumOfUnits = _factoryProvider.Context().random.Int(minUnits, maxUnits),
       .unitStarted = factory.UnitStarted().Subscribe([this, &factory] { OnUnitStarted(factory); }),
       .unitCompleted = factory.UnitCompleted().Subscribe([this, &factory] { OnUnitCompleted(factory); }),
       .destroyed = factory.Destroyed().Subscribe([this, &factory] { StopWatching(factory); })});
}

void DroneConsumerFocusManager::StopWatching(const IFactory& factory) {
  std::erase_if(_completedFactories, [&](const FactoryMonitor& monitor) { return monitor.factory == &factory; });
}

DroneConsumerFocusManager::FactoryMonitor& DroneConsumerFocusManager::MonitorOf(const IFactory& factory) {
  // The factory must be in the list, since the result of the search is used unchecked. The callers
  // are handlers whose subscriptions are stored in the monitor itself. The returned reference is
  // valid only until a monitor is added or removed.
  return *std::find_if(_completedFactories.begin(), _completedFactories.end(),
                       [&](const FactoryMonitor& monitor) { return monitor.factory == &factory; });
}

void DroneConsumerFocusManager::OnUnitStarted(const IFactory& factory) {
  FactoryMonitor& monitor = MonitorOf(factory);
  const bool isFirstUnit = !monitor.hasStartedUnit;
  monitor.hasStartedUnit = true;
  // Done for the first unit only, because this call toggles: repeating it for later units could
  // take the focus away again.
  if (isFirstUnit) _aiCruiser.DroneManager().ToggleDroneConsumerFocus(*factory.DroneConsumer());
  // Runs for each unit. If 3 units are desired, the start of the fourth is the first one at which
  // 3 are completed, and the drones can then go to a waiting building.
  FocusOnNonFactoryDroneConsumer();
}

void DroneConsumerFocusManager::OnUnitCompleted(const IFactory& factory) {
  FactoryMonitor& monitor = MonitorOf(factory);
  ++monitor.numOfCompletedUnits;
  // AreAnyFactoriesBlocked compares this time with the present to see how long the factory has
  // produced nothing.
  monitor.timeOfLastUnit = _factoryProvider.Context().scene.GetClock().Time();
}

void DroneConsumerFocusManager::FocusOnNonFactoryDroneConsumer(const IBuilding* justStarted) {
  if (AreAnyFactoriesWronglyUsingDrones()) GiveDronesToWaitingBuilding(justStarted);
  // Called even if no drones were moved, so that a building that is still waiting gets another
  // chance.
  RecheckWhileBuildingsWait();
}

// Ignores a building that has just been started. It gets its drones in a later call.
void DroneConsumerFocusManager::GiveDronesToWaitingBuilding(const IBuilding* justStarted) {
  const IBuilding* const building = FindAffordableInProgressNonFocused(justStarted);
  // The building found may already have drones without being focused. Nothing is changed then, and
  // younger buildings aren't tried in this call.
  if (building && building->DroneConsumer()->State() == DroneConsumerState::Idle) {
    _aiCruiser.DroneManager().ToggleDroneConsumerFocus(*building->DroneConsumer());
  }
}

// A defence is needed before the attack comes, so it doesn't wait for a factory's first units.
void DroneConsumerFocusManager::GiveDronesToWaitingDefence() {
  IDroneManager& droneManager = _aiCruiser.DroneManager();
  for (const IBuilding* building : _aiCruiser.BuildingMonitor().AliveBuildings()) {
    if (building->Category() != BuildingCategory::Defence) continue;
    if (building->GetBuildableState() == BuildableState::Completed) continue;

    IDroneConsumer* const consumer = building->DroneConsumer();
    const bool isWaiting = consumer && consumer->State() == DroneConsumerState::Idle;
    // A defence that needs more drones than the cruiser has is passed over, so a cheaper one
    // behind it can still be chosen.
    if (!isWaiting || consumer->NumOfDronesRequired() > droneManager.NumOfDrones()) continue;
    droneManager.ToggleDroneConsumerFocus(*consumer);  // gives an idle consumer the drones that it requires
    // Only one defence is served per check. Others that wait are left for the next one.
    return;
  }
}

// Schedules another check, because there may be no event that triggers one: a blocked factory starts no unit, and
// repairs may go on forever.
void DroneConsumerFocusManager::RecheckWhileBuildingsWait() {
  // At most one check is pending: three buildings started within a second share it. The chain ends
  // once no building waits, and the next start of a building or unit can begin it again.
  if (_willRecheck || !AreAnyBuildingsWaiting()) return;
  _willRecheck = true;
  _factoryProvider.DeferrerProvider().Deferrer().Defer(*this, [this] { Recheck(); }, RecheckDelayInS);
}

void DroneConsumerFocusManager::Recheck() {
  // Reset first, because the last call below would otherwise see a pending check and schedule no
  // other.
  _willRecheck = false;
  if (AreAnyFactoriesBlocked() || IsNothingBeingBuilt()) GiveDronesToWaitingBuilding(nullptr);
  // Unlike the step before, this doesn't depend on what the factories are doing.
  GiveDronesToWaitingDefence();
  RecheckWhileBuildingsWait();
}

bool DroneConsumerFocusManager::AreAnyBuildingsWaiting() const {
  return std::ranges::any_of(_aiCruiser.BuildingMonitor().AliveBuildings(), [](const IBuilding* building) {
    const BuildableState state = building->GetBuildableState();
    return state == BuildableState::NotStarted || state == BuildableState::Paused;
  });
}

bool DroneConsumerFocusManager::AreAnyFactoriesWronglyUsingDrones() const {
  return std::any_of(_completedFactories.begin(), _completedFactories.end(), [](const FactoryMonitor& monitor) {
    const IDroneConsumer* const consumer = monitor.factory->DroneConsumer();
    // An idle factory holds no drones that could be given away, so it doesn't count even after its
    // last desired unit.
    return monitor.HasFactoryBuiltDesiredNumOfUnits() && consumer && consumer->State() != DroneConsumerState::Idle;
  });
}

bool DroneConsumerFocusManager::AreAnyFactoriesBlocked() const {
  const double longAgo = _factoryProvider.Context().scene.GetClock().Time() - RecheckDelayInS;
  return std::any_of(_completedFactories.begin(), _completedFactories.end(), [longAgo](const FactoryMonitor& monitor) {
    // If the time is 20, a factory without a unit under construction is blocked when its last unit
    // was completed at 16, but not when it was completed at 18.
    return monitor.hasStartedUnit && !monitor.factory->UnitUnderConstruction() && monitor.timeOfLastUnit < longAgo;
  });
}

bool DroneConsumerFocusManager::IsNothingBeingBuilt() const {
  const std::vector<IBuilding*>& buildings = _aiCruiser.BuildingMonitor().AliveBuildings();
  return std::none_of(buildings.begin(), buildings.end(), [](const IBuilding* building) {
    // Completed buildings count too, so a factory that uses drones for its units makes the result
    // false.
    return building->DroneConsumer() && building->DroneConsumer()->NumOfDrones() > 0;
  });
}

// Returns the oldest unfinished building that isn't focused yet and for which there are enough drones.
IBuilding* DroneConsumerFocusManager::FindAffordableInProgressNonFocused(const IBuilding* justStarted) const {
  const int numOfDrones = _aiCruiser.DroneManager().NumOfDrones();
  for (IBuilding* building : _aiCruiser.BuildingMonitor().AliveBuildings()) {
    if (building == justStarted || building->GetBuildableState() == BuildableState::Completed) continue;
    const IDroneConsumer* const consumer = building->DroneConsumer();
    if (!consumer || consumer->State() == DroneConsumerState::Focused) continue;
    // The search goes on past buildings that are too expensive. With 6 drones, a building that
    // needs 8 is passed over for a younger one that needs 4.
    if (consumer->NumOfDronesRequired() <= numOfDrones) return building;
  }
  return nullptr;
}

}  // namespace warfleet::battle
