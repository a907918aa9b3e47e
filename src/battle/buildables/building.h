// Buildings, which stand on the slots of a cruiser.
#pragma once

#include "battle/buildables/buildable.h"
#include "battle/buildables/i_building.h"
#include "engine/objects/template.h"

namespace warfleet {
class BoxCollider;
}

namespace warfleet::battle {

class IUnit;

class Building : public Buildable, public virtual IBuilding {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Activate(const BuildingActivationArgs& args) override;
  void StartConstruction() override;

  TargetType GetTargetType() const override { return TargetType::Buildings; }
  TargetValue GetTargetValue() const override { return targetValue; }
  BuildingCategory Category() const override { return category; }
  const SlotSpecification& GetSlotSpecification() const override { return _slotSpecification; }
  Vector2 PuzzleRootPoint() const override { return _puzzleRootPoint; }
  const AudioClip* PlacementSound() const override { return placementSound; }
  bool IsBoostable() const override { return isBoostable; }
  void SetBuildingImmunity(bool isCovered) override { _numOfShields += isCovered ? 1 : -1; }
  bool IsBuildingImmune() const override { return _numOfShields > 0; }
  ISlot& ParentSlot() const { return *_parentSlot; }

 protected:
  virtual void OnActivated(const BuildingActivationArgs& args) {}
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global) override;
  void ShowConstruction() override;
  void OnSingleClick() override;
  void OnDoubleClick() override;
  void Deactivate() override;

 private:
  BoxCollider* touchArea = nullptr;  // covers the whole building, while shells only hit its base
  const AudioClip* placementSound = nullptr;
  BuildingFunction function = BuildingFunction::Generic;
  bool preferCruiserFront = false;
  SlotType slotType = SlotType::Deck;
  BuildingCategory category = BuildingCategory::Factory;
  TargetValue targetValue = TargetValue::Low;
  bool isBoostable = false;

  IDoubleClickHandler* _doubleClickHandler = nullptr;
  ISlot* _parentSlot = nullptr;
  SlotSpecification _slotSpecification;
  Vector2 _puzzleRootPoint;
  int _numOfShields = 0;  // number of shields that cover this building
};

// The area in which a click selects the building.
class BuildingTouchArea final : public Component {
 public:
  bool OnPointer(const PointerEvent& event) override { return false; }  // passes events on to the building
};

class BuildingWrapper final : public BuildableWrapper<IBuilding> {};

// Launches a satellite when construction is completed. The satellite is destroyed together with its launcher.
class SatelliteLauncherController : public Building {
 public:
  void AddFields(Fields& fields) override;

 protected:
  void OnBuildableCompleted() override;
  void OnDestroyed() override;
  const Template<IUnit>& SatellitePrefab() const { return _satellitePrefab; }

 private:
  Template<IUnit> _satellitePrefab;
  SceneObject* _launchPoint = nullptr;
  IUnit* _satellite = nullptr;
};

}  // namespace warfleet::battle
