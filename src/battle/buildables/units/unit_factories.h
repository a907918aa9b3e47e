// Factories: the buildings that produce units.
#pragma once

#include "battle/buildables/building.h"
#include "battle/buildables/i_unit.h"
#include "battle/hulls/i_drones.h"
#include "core/pool.h"

namespace warfleet::battle {

class Unit;

// Why a factory can't produce its chosen unit.
enum class LaunchTrouble {
  None,
  NoRoom,     // the last unit is still where the next one should be launched
  UnderFire,  // units are destroyed before they are finished
};

// Keeps building the chosen kind of unit, using the factory's own drones.
class IFactory : public Building, public IDroneConsumerProvider {
 public:
  void AddFields(Fields& fields) override;
  bool IsBoostable() const override { return true; }

  virtual UnitCategory GetUnitCategory() const = 0;
  virtual uint32_t UnitLayerMask() const = 0;
  int NumOfDrones() const { return DroneConsumer() ? DroneConsumer()->NumOfDrones() : 0; }
  // The template of the chosen unit; null: none.
  const IBuildableWrapper<IUnit>* UnitWrapper() const { return _unitWrapper; }
  IUnit* UnitUnderConstruction() const;
  Vector2 FindLaunchPosition() const { return FindSpawnPosition(_unitWrapper->Buildable()); }  // of the chosen unit
  const ObservableValue<bool>& IsUnitPaused() const { return _isUnitPaused; }
  LaunchTrouble GetLaunchTrouble() const;
  const AudioClip* SelectedSound() const { return selectedSound; }
  const AudioClip* UnitSelectedSound() const { return unitSelectedSound; }
  void StartBuildingUnit(const IBuildableWrapper<IUnit>& unit) { ChooseUnit(&unit); }
  void StopBuildingUnit() { ChooseUnit(nullptr); }
  void PauseBuildingUnit();
  void ResumeBuildingUnit();
  const Event<UnitStartedEventArgs>& UnitStarted() const { return _unitStarted; }
  const Event<UnitCompletedEventArgs>& UnitCompleted() const { return _unitCompleted; }
  const Event<>& NewUnitChosen() const { return _newUnitChosen; }
  const Event<>& UnitUnderConstructionDestroyed() const { return _unitUnderConstructionDestroyed; }

  // These apply a change that was decided by local rules or by the host.
  void ApplyChosenUnit(const IBuildableWrapper<IUnit>* unit);
  void ApplyIsUnitPaused(bool isPaused);
  void ApplyUnitUnderConstruction(Unit& unit);

  // Called by its units, which are built by the factory's own drones.
  IDroneConsumer& RequestDroneConsumer(int) override;
  void ActivateDroneConsumer(IDroneConsumer&) override {}
  void ReleaseDroneConsumer(IDroneConsumer&) override {}

 protected:
  virtual Vector2 FindSpawnPosition(const IUnit& unit) const = 0;
  void OnUpdate(float deltaTime) override;
  void OnDestroyed() override;
  void OnSingleClick() override;
  void ToggleDroneConsumerFocus() override;
  void EndEvents() override;

 private:
  void ChooseUnit(const IBuildableWrapper<IUnit>* unit);
  void AbandonUnit();
  void EnsureHighestPriority();
  int FindNumOfDronesFor(const IUnit& unit) const;
  bool IsResting() const;
  bool IsFleetFull() const;
  bool IsUnderFire() const;
  double FindPatience() const;
  bool HasNoRoom() const;
  bool ClearSpace(const IUnit& unit);
  bool IsInTheWay(const Unit& other, const IUnit& unit) const;
  void StartUnit();
  void DestroyUnitUnderConstruction();
  void CleanUpUnitUnderConstruction();

  const AudioClip* selectedSound = nullptr;
  const AudioClip* unitSelectedSound = nullptr;

  const IBuildableWrapper<IUnit>* _unitWrapper = nullptr;
  Pool<Unit, BuildableActivationArgs>* _unitPool = nullptr;
  Unit* _unitUnderConstruction = nullptr;
  Subscription _unitConstructionStarted, _unitBuilt, _unitDestroyed;
  ObservableValue<bool> _isUnitPaused;
  // In seconds of battle time.
  double _timeWhenLastUnitLeft = -1e9;  // when the last unit was finished or destroyed
  double _timeWhenUnitWasChosen = -1e9;
  std::weak_ptr<const void> _lastLaunched;  // the last launched unit's life; not the unit, which may be reused
  int _unitsLostInARow = 0;                 // number of units destroyed before they were finished

  Event<UnitStartedEventArgs> _unitStarted;
  Event<UnitCompletedEventArgs> _unitCompleted;
  Event<> _newUnitChosen, _unitUnderConstructionDestroyed;
};
using Factory = IFactory;

// Launches aircraft from its roof.
class AirFactory final : public Factory {
 public:
  UnitCategory GetUnitCategory() const override { return UnitCategory::Aircraft; }
  uint32_t UnitLayerMask() const override;

 protected:
  Vector2 FindSpawnPosition(const IUnit& unit) const override;
};

// Launches ships ahead of the bow.
class NavalFactory final : public Factory {
 public:
  UnitCategory GetUnitCategory() const override { return UnitCategory::Naval; }
  uint32_t UnitLayerMask() const override;

 protected:
  Vector2 FindSpawnPosition(const IUnit& unit) const override;
};

}  // namespace warfleet::battle
