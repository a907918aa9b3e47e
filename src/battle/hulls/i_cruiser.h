// A side's cruiser: its hull, slots, drones, and all that it builds.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/hulls/i_drones.h"
#include "battle/hulls/i_slots.h"

namespace warfleet::battle {

class CruiserDeathExplosion;
class IPlayerCommands;

// Where the sea begins.
constexpr float WaterLine = -1.4f;

struct BuildingStartedEventArgs {
  IBuilding& StartedBuilding;
};
struct BuildingCompletedEventArgs {
  IBuilding& CompletedBuilding;
};
struct BuildingDestroyedEventArgs {
  IBuilding& DestroyedBuilding;
};
struct UnitDestroyedEventArgs {
  IUnit& DestroyedUnit;
};

// The living buildings of a cruiser, in the order in which they were started.
class ICruiserBuildingMonitor {
 public:
  virtual ~ICruiserBuildingMonitor() = default;
  virtual const std::vector<IBuilding*>& AliveBuildings() const = 0;
  virtual const Event<BuildingStartedEventArgs>& BuildingStarted() const = 0;
  virtual const Event<BuildingCompletedEventArgs>& BuildingCompleted() const = 0;
  virtual const Event<BuildingDestroyedEventArgs>& BuildingDestroyed() const = 0;
};

class ICruiserUnitMonitor {
 public:
  virtual ~ICruiserUnitMonitor() = default;
  virtual const std::vector<IUnit*>& AliveUnits() const = 0;
  virtual const Event<UnitStartedEventArgs>& UnitStarted() const = 0;
  virtual const Event<UnitCompletedEventArgs>& UnitCompleted() const = 0;
  virtual const Event<UnitDestroyedEventArgs>& UnitDestroyed() const = 0;
};

class IPopulationLimitMonitor {
 public:
  virtual ~IPopulationLimitMonitor() = default;
  virtual const ObservableValue<bool>& IsPopulationLimitReached() const = 0;
};

// The completed units that polled detectors look through.
class IUnitTargets {
 public:
  virtual ~IUnitTargets() = default;
  virtual const std::vector<ITarget*>& Ships() const = 0;
  virtual const std::vector<ITarget*>& Aircraft() const = 0;
  virtual const std::vector<ITarget*>& ShipsAndAircraft() const = 0;
};

// What the player's interface, the computer opponent and the tutorial use of a cruiser.
class ICruiserController {
 public:
  virtual ~ICruiserController() = default;
  virtual bool IsAlive() const = 0;
  virtual ISlotAccessor& SlotAccessor() const = 0;
  virtual ISlotHighlighter& SlotHighlighter() const = 0;
  virtual ISlotNumProvider& SlotNumProvider() const = 0;
  virtual IDroneManager& DroneManager() const = 0;
  virtual IDroneFocuser& DroneFocuser() const = 0;
  virtual ICruiserBuildingMonitor& BuildingMonitor() const = 0;
  virtual ICruiserUnitMonitor& UnitMonitor() const = 0;
  virtual IPopulationLimitMonitor& PopulationLimitMonitor() const = 0;
  virtual IUnitTargets& UnitTargets() const = 0;
  virtual class ITargetTracker& BlockedShipsTracker() const = 0;
  virtual const Event<BuildingStartedEventArgs>& BuildingStarted() const = 0;
  virtual IBuilding& ConstructBuilding(const IBuildableWrapper<IBuilding>& buildingPrefab, ISlot& slot) = 0;
};

class ICruiser : public virtual ICruiserController,
                 public virtual ITarget,
                 public virtual IComparableItem,
                 public virtual IClickableEmitter {
 public:
  virtual const IBuildableWrapper<IBuilding>* SelectedBuildingPrefab() const = 0;  // what the next construction makes
  virtual void SetSelectedBuildingPrefab(const IBuildableWrapper<IBuilding>* building) = 0;
  virtual IDroneConsumerProvider& DroneConsumerProvider() const = 0;
  virtual Direction GetDirection() const = 0;
  virtual float YAdjustmentInM() const = 0;
  virtual Vector2 TrashTalkScreenPosition() const = 0;
  virtual SceneObject& Fog() const = 0;
  virtual IRepairManager& RepairManager() const = 0;
  virtual int NumOfDrones() const = 0;
  virtual const IBuildProgressCalculator& BuildProgressCalculator() const = 0;
  virtual IFactoryProvider& FactoryProvider() const = 0;
  virtual ICruiserSpecificFactories& CruiserSpecificFactories() const = 0;
  virtual IPlayerCommands& Commands() const = 0;
  virtual IBuilding& ConstructSelectedBuilding(ISlot& slot) = 0;
  virtual void MakeInvincible() = 0;
  virtual void AdjustStatsByDifficulty(Difficulty difficulty) = 0;
  virtual bool IsCruiser() const = 0;  // not so the two bosses
};

}  // namespace warfleet::battle
