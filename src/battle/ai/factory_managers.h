// Keeps the computer opponent's factories busy. Each kind of factory has a manager, and a chooser that decides which
// unit to build next.
#pragma once

#include <vector>

#include "battle/ai/threats.h"

namespace warfleet {
class Random;
}
namespace warfleet::data {
class GameModel;
}

namespace warfleet::battle {

class IUnitChooser {
 public:
  virtual ~IUnitChooser() = default;
  virtual const IBuildableWrapper<IUnit>* ChosenUnit() const = 0;  // null when there are too few drones for any unit
  virtual const Event<>& ChosenUnitChanged() const = 0;
};

class UnitChooser : public IUnitChooser, public Listener {
 public:
  const IBuildableWrapper<IUnit>* ChosenUnit() const override { return _chosenUnit; }
  const Event<>& ChosenUnitChanged() const override { return _chosenUnitChanged; }

 protected:
  void SetChosenUnit(const IBuildableWrapper<IUnit>* unit);

 private:
  const IBuildableWrapper<IUnit>* _chosenUnit = nullptr;
  Event<> _chosenUnitChanged;
};

// Chooses ships: always the one that requires the most drones, out of those that can be built. In a tie, the first one
// wins.
class MostExpensiveUnitChooser final : public UnitChooser {
 public:
  MostExpensiveUnitChooser(std::vector<const IBuildableWrapper<IUnit>*> units, IDroneManager& droneManager);

 private:
  void ChooseUnit();
  const std::vector<const IBuildableWrapper<IUnit>*> _units;
  IDroneManager& _droneManager;
};

struct AircraftChoice {
  const IBuildableWrapper<IUnit>& defaultPlane;
  const IBuildableWrapper<IUnit>& lategamePlane;
  const IBuildableWrapper<IUnit>& antiAirPlane;
  const IBuildableWrapper<IUnit>& antiNavalPlane;
  const IBuildableWrapper<IUnit>& broadswordGunship;
  const IBuildableWrapper<IUnit>& stratBomber;
};

// Chooses aircraft: one that counters the player's aircraft or ships if their threat is high, otherwise a random one,
// usually the lategamePlane.
class AircraftUnitChooser final : public UnitChooser {
 public:
  AircraftUnitChooser(const AircraftChoice& planes, IDroneManager& droneManager, const IThreatMonitor& airThreatMonitor,
                      const IThreatMonitor& navalThreatMonitor, ThreatLevel threatLevelThreshold, Random& random);

 private:
  void ChooseUnit();
  const IBuildableWrapper<IUnit>& ChooseDesiredUnit() const;
  bool CanAffordUnit(const IBuildableWrapper<IUnit>& unit) const;

  const AircraftChoice _planes;
  IDroneManager& _droneManager;
  const IThreatMonitor& _airThreatMonitor;
  const IThreatMonitor& _navalThreatMonitor;
  const ThreatLevel _threatLevelThreshold;
  Random& _random;
};

// Starts the chosen unit in a factory when the factory is completed, after each unit, and when the choice changes while
// the factory is idle.
class FactoryManager final : public Listener {
 public:
  FactoryManager(UnitCategory factoryUnitCategory, ICruiserController& friendlyCruiser,
                 const IUnitChooser& unitChooser);

 private:
  void Manage(IFactory& factory);
  void StartIdleFactories();
  void StartBuildingUnit(IFactory& factory);
  std::vector<IFactory*> _factories;
  const IUnitChooser& _unitChooser;
};

struct FactoryManagerFactory {
  IFactoryProvider& factoryProvider;
  const data::GameModel& gameModel;

  FactoryManager& CreateNavalFactoryManager(ICruiserController& aiCruiser) const;
  FactoryManager& CreateAirfactoryManager(ICruiserController& aiCruiser,
                                          const ThreatMonitorFactory& threatMonitorFactory) const;

 private:
  AircraftChoice FindAircraft() const;
};

}  // namespace warfleet::battle
