// Monitors of a cruiser's buildings, units and damage, and the announcements that they trigger.
#pragma once

#include "battle/hulls/i_cruiser.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class AudioSource;
class IDebouncer;
class IPrioritisedSoundPlayer;
}  // namespace warfleet

namespace warfleet::battle {

// A building counts as alive from the start of its construction.
class CruiserBuildingMonitor final : public ICruiserBuildingMonitor, public Listener {
 public:
  explicit CruiserBuildingMonitor(ICruiserController& cruiser);
  const std::vector<IBuilding*>& AliveBuildings() const override { return _aliveBuildings; }
  const Event<BuildingStartedEventArgs>& BuildingStarted() const override { return _buildingStarted; }
  const Event<BuildingCompletedEventArgs>& BuildingCompleted() const override { return _buildingCompleted; }
  const Event<BuildingDestroyedEventArgs>& BuildingDestroyed() const override { return _buildingDestroyed; }

 private:
  void Watch(IBuilding& building);
  std::vector<IBuilding*> _aliveBuildings;
  Event<BuildingStartedEventArgs> _buildingStarted;
  Event<BuildingCompletedEventArgs> _buildingCompleted;
  Event<BuildingDestroyedEventArgs> _buildingDestroyed;
};

// A unit counts as alive from the moment its factory starts it, until it is destroyed or taken out of play.
class CruiserUnitMonitor final : public ICruiserUnitMonitor, public Listener {
 public:
  explicit CruiserUnitMonitor(ICruiserBuildingMonitor& buildingMonitor);
  const std::vector<IUnit*>& AliveUnits() const override { return _aliveUnits; }
  const Event<UnitStartedEventArgs>& UnitStarted() const override { return _unitStarted; }
  const Event<UnitCompletedEventArgs>& UnitCompleted() const override { return _unitCompleted; }
  const Event<UnitDestroyedEventArgs>& UnitDestroyed() const override { return _unitDestroyed; }
  void WatchUnit(IUnit& unit);  // also called for units that no factory has built

 private:
  struct WatchedUnit {
    IUnit* unit;
    Subscription destroyed, deactivated;
  };
  void WatchFactory(IFactory& factory);
  void Forget(IUnit& unit);
  std::vector<IUnit*> _aliveUnits;
  std::vector<WatchedUnit> _watched;  // in the same order as _aliveUnits
  Event<UnitStartedEventArgs> _unitStarted;
  Event<UnitCompletedEventArgs> _unitCompleted;
  Event<UnitDestroyedEventArgs> _unitDestroyed;
};

constexpr int POPULATION_LIMIT = 30;

class PopulationLimitMonitor final : public IPopulationLimitMonitor, public Listener {
 public:
  explicit PopulationLimitMonitor(ICruiserUnitMonitor& unitMonitor);
  const ObservableValue<bool>& IsPopulationLimitReached() const override { return _isReached; }

 private:
  ObservableValue<bool> _isReached;
};

class UnitTargets final : public IUnitTargets, public Listener {
 public:
  explicit UnitTargets(ICruiserUnitMonitor& unitMonitor);
  const std::vector<ITarget*>& Ships() const override { return _ships; }
  const std::vector<ITarget*>& Aircraft() const override { return _aircraft; }
  const std::vector<ITarget*>& ShipsAndAircraft() const override { return _shipsAndAircraft; }

 private:
  std::vector<ITarget*> _ships, _aircraft, _shipsAndAircraft;
};

class PopulationLimitAnnouncer final : public Listener {
 public:
  PopulationLimitAnnouncer(IPopulationLimitMonitor& monitor, IPrioritisedSoundPlayer& soundPlayer,
                           IDebouncer& debouncer, SceneObject* popLimitReachedFeedback);
};

// Warns that the enemy has started to build an ultra, with an announcement and, for players without sound, with a
// message on the screen.
class UltrasConstructionMonitor final : public Listener {
 public:
  UltrasConstructionMonitor(ICruiserController& cruiser, IPrioritisedSoundPlayer& soundPlayer, IDebouncer& debouncer,
                            const std::function<void()>& show);
};

// Plays a horn for each new ship and a whoosh for each new aircraft of the local player.
class UnitReadySignalInitialiser final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ICruiser& parentCruiser);

 private:
  AudioSource* _navalAudioSource = nullptr;
  AudioSource* _aircraftAudioSource = nullptr;
};

enum class HealthState { FullHealth, SlightlyDamaged, Damaged, SeverelyDamaged, NoHealth };

class IHealthStateMonitor {
 public:
  virtual ~IHealthStateMonitor() = default;
  virtual battle::HealthState HealthState() const = 0;
  virtual const Event<>& HealthStateChanged() const = 0;
};

class HealthStateMonitor final : public IHealthStateMonitor, public Listener {
 public:
  explicit HealthStateMonitor(IDamagable& damagable);
  battle::HealthState HealthState() const override { return _healthState; }
  const Event<>& HealthStateChanged() const override { return _healthStateChanged; }
  static battle::HealthState FindHealthState(float healthProportionRemaining);

 private:
  void SetHealthState(battle::HealthState state);
  battle::HealthState _healthState = battle::HealthState::FullHealth;
  Event<> _healthStateChanged;
};

class IHealthThresholdMonitor {
 public:
  virtual ~IHealthThresholdMonitor() = default;
  virtual const Event<>& DroppedBelowThreshold() const = 0;
  virtual const Event<>& RoseAboveThreshold() const = 0;
};

class HealthThresholdMonitor final : public IHealthThresholdMonitor, public Listener {
 public:
  HealthThresholdMonitor(IDamagable& damagable, float thresholdProportion);
  const Event<>& DroppedBelowThreshold() const override { return _droppedBelowThreshold; }
  const Event<>& RoseAboveThreshold() const override { return _roseAboveThreshold; }

 private:
  const float _threshold;
  bool _wasAboveThreshold = true;
  Event<> _droppedBelowThreshold;
  Event<> _roseAboveThreshold;
};

class ICruiserDamageMonitor {
 public:
  virtual ~ICruiserDamageMonitor() = default;
  virtual const Event<>& CruiserOrBuildingDamaged() const = 0;
};

class CruiserDamageMonitor final : public ICruiserDamageMonitor, public Listener {
 public:
  explicit CruiserDamageMonitor(ICruiser& cruiser);
  const Event<>& CruiserOrBuildingDamaged() const override { return _damaged; }

 private:
  Event<> _damaged;
};

// Warns that the player's own cruiser is under attack, or badly damaged.
class CruiserEventMonitor final : public Listener {
 public:
  CruiserEventMonitor(IHealthThresholdMonitor& cruiserHealthThresholdMonitor,
                      ICruiserDamageMonitor& cruiserDamageMonitor, IPrioritisedSoundPlayer& soundPlayer,
                      IDebouncer& damagedDebouncer);

 private:
  void WarnIfDue();
  void OnDamaged();
  IPrioritisedSoundPlayer& _soundPlayer;
  IDebouncer& _damagedDebouncer;
  bool _isWarningDue = false;  // whether to warn that the cruiser is badly damaged
};

}  // namespace warfleet::battle
