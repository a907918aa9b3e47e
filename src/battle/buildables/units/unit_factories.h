// The buildings that units come from.
#pragma once

#include "battle/buildables/building.h"
#include "battle/buildables/i_unit.h"
#include "battle/hulls/i_drones.h"
#include "core/pool.h"

namespace warfleet::battle {

class Unit;

// Builds one chosen kind of unit, again and again, and lends each the drones that it has itself.
class Factory : public Building, public virtual IFactory, public IDroneConsumerProvider {
 public:
  void AddFields(Fields& fields) override;
  bool IsBoostable() const override { return true; }

  int NumOfDrones() const override { return DroneConsumer() ? DroneConsumer()->NumOfDrones() : 0; }
  const IBuildableWrapper<IUnit>* UnitWrapper() const override { return _unitWrapper; }
  IUnit* UnitUnderConstruction() const override;
  const ObservableValue<bool>& IsUnitPaused() const override { return _isUnitPaused; }
  const AudioClip* SelectedSound() const override { return selectedSound; }
  const AudioClip* UnitSelectedSound() const override { return unitSelectedSound; }
  void StartBuildingUnit(const IBuildableWrapper<IUnit>& unit) override { ChooseUnit(&unit); }
  void StopBuildingUnit() override { ChooseUnit(nullptr); }
  void PauseBuildingUnit() override;
  void ResumeBuildingUnit() override;
  const Event<UnitStartedEventArgs>& UnitStarted() const override { return _unitStarted; }
  const Event<UnitCompletedEventArgs>& UnitCompleted() const override { return _unitCompleted; }
  const Event<>& NewUnitChosen() const override { return _newUnitChosen; }
  const Event<>& UnitUnderConstructionDestroyed() const override { return _unitUnderConstructionDestroyed; }

  // Of its units: they are built by whatever drones the factory has.
  IDroneConsumer& RequestDroneConsumer(int) override { return *DroneConsumer(); }
  void ActivateDroneConsumer(IDroneConsumer&) override {}
  void ReleaseDroneConsumer(IDroneConsumer&) override {}

 protected:
  virtual Vector2 FindSpawnPosition(const IUnit& unit) const = 0;
  void OnUpdate(float deltaTime) override;
  void OnDestroyed() override;
  void OnSingleClick() override;
  void ToggleDroneConsumerFocus() override;

 private:
  void ChooseUnit(const IBuildableWrapper<IUnit>* unit);
  void EnsureHighestPriority();
  bool CanSpawnUnit(const IUnit& unit) const;
  bool IsSpaceFree(const IUnit& unit) const;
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
  // In seconds of the battle.
  double _timeWhenFactoryWasClear = -1e9;
  double _timeWhenUnitWasChosen = -1e9;

  Event<UnitStartedEventArgs> _unitStarted;
  Event<UnitCompletedEventArgs> _unitCompleted;
  Event<> _newUnitChosen, _unitUnderConstructionDestroyed;
};

// Aircraft rise from its roof.
class AirFactory final : public Factory {
 public:
  UnitCategory GetUnitCategory() const override { return UnitCategory::Aircraft; }
  uint32_t UnitLayerMask() const override;

 protected:
  Vector2 FindSpawnPosition(const IUnit& unit) const override;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  const PrioritisedSoundKey* ConstructionCompletedSoundKey() const override;
};

// Ships are launched before the bow.
class NavalFactory final : public Factory {
 public:
  UnitCategory GetUnitCategory() const override { return UnitCategory::Naval; }
  uint32_t UnitLayerMask() const override;

 protected:
  Vector2 FindSpawnPosition(const IUnit& unit) const override;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  const PrioritisedSoundKey* ConstructionCompletedSoundKey() const override;
};

}  // namespace warfleet::battle
