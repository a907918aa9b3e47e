// A side's cruiser: its hull, slots, drones, and everything that it builds.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/hulls/i_drones.h"
#include "battle/hulls/i_slots.h"

namespace warfleet::battle {

// Declares the interfaces through which the battle code sees a cruiser. Monitors keep lists of its
// living buildings and units and raise events when these change; the population limit and the
// detectors' target lists are derived from the unit monitor. ICruiserController gathers these
// parts with the slots and drones, and ICruiser adds what is needed to treat the cruiser as a
// target and to build, repair and set it up.
class IPlayerCommands;

// The y coordinate of the sea's surface.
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
  // This is a reference to the live list, which shrinks when a building is destroyed. Copy it
  // before a loop whose body might destroy buildings.
  virtual const std::vector<IBuilding*>& AliveBuildings() const = 0;
  virtual const Event<BuildingStartedEventArgs>& BuildingStarted() const = 0;
  virtual const Event<BuildingCompletedEventArgs>& BuildingCompleted() const = 0;
  virtual const Event<BuildingDestroyedEventArgs>& BuildingDestroyed() const = 0;
};

// Units under construction count as alive here. UnitDestroyed is also raised for a unit that is
// deactivated rather than destroyed, so it means that the unit has left the list.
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
  // Changes when a unit is completed or lost, not when one is started.
  virtual const ObservableValue<bool>& IsPopulationLimitReached() const = 0;
};

// The units that detectors search when they poll for targets, including units under construction.
class IUnitTargets {
 public:
  virtual ~IUnitTargets() = default;
  virtual const std::vector<ITarget*>& Ships() const = 0;
  virtual const std::vector<ITarget*>& Aircraft() const = 0;
  // Holds the members of both other lists in the order in which they were started, so a detector
  // for both kinds needn't merge them.
  virtual const std::vector<ITarget*>& ShipsAndAircraft() const = 0;
};

// The part of a cruiser that the user interface, the AI and the tutorial use.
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
  // The word class declares ITargetTracker on the spot, in this namespace, so no separate forward
  // declaration is needed.
  virtual class ITargetTracker& BlockedShipsTracker() const = 0;
  // The building monitor listens to this event and raises its own after it has updated its list.
  // Code that also reads AliveBuildings should use the monitor's event, since a listener here may
  // run before the update.
  virtual const Event<BuildingStartedEventArgs>& BuildingStarted() const = 0;
  // Takes the prefab directly, so it doesn't depend on the selected building as
  // ConstructSelectedBuilding does.
  virtual IBuilding& ConstructBuilding(const IBuildableWrapper<IBuilding>& buildingPrefab, ISlot& slot) = 0;
};

// The bases are virtual so that a class which reaches one of them by several paths still contains
// it only once.
class ICruiser : public virtual ICruiserController,
                 public virtual ITarget,
                 public virtual IComparableItem,
                 public virtual IClickableEmitter {
 public:
  virtual const IBuildableWrapper<IBuilding>* SelectedBuildingPrefab() const = 0;  // for ConstructSelectedBuilding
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
  virtual bool IsCruiser() const = 0;  // false for the two bosses
};

}  // namespace warfleet::battle
