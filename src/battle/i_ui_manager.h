// Lets the battle control the player's user interface. A battle without one uses DummyUIManager.
#pragma once

#include "battle/buildables/i_building.h"

namespace warfleet::battle {

// Declarations are enough, because the methods take these types only by reference.
class ICruiser;
class IFactory;
class IUnit;

// Apart from the destructor, each method is pure virtual. A new one must therefore also be added
// to DummyUIManager, which couldn't be instantiated without it.
class IUIManager {
 public:
  // Virtual, so that an implementation can be deleted through a pointer to this interface.
  virtual ~IUIManager() = default;
  virtual void HideCurrentlyShownMenu() = 0;
  virtual void SelectBuildingGroup(BuildingCategory category) = 0;
  virtual void SelectBuildingFromMenu(const IBuildableWrapper<IBuilding>& buildingWrapper) = 0;
  virtual void SelectBuilding(IBuilding& building) = 0;
  virtual void ShowFactoryUnits(IFactory& factory) = 0;
  virtual void ShowUnitDetails(IUnit& unit) = 0;
  virtual void ShowCruiserDetails(ICruiser& cruiser) = 0;
  virtual void HideItemDetails() = 0;
  virtual void HideSlotsIfCannotAffordable() = 0;
  virtual void PeakBuildingDetails(IBuilding& building) = 0;
  virtual void PeakUnitDetails(IUnit& unit) = 0;
  virtual void UnpeakUnitDetails() = 0;
  virtual void UnpeakBuildingDetails() = 0;
  virtual BuildingCategory GetBuildingCategory() const = 0;
};

// Does nothing, for battles without a user interface.
class DummyUIManager final : public IUIManager {
 public:
  // The empty bodies let callers use the interface without first asking whether there is one. No
  // call leaves any state behind.
  void HideCurrentlyShownMenu() override {}
  void SelectBuildingGroup(BuildingCategory) override {}
  void SelectBuildingFromMenu(const IBuildableWrapper<IBuilding>&) override {}
  void SelectBuilding(IBuilding&) override {}
  void ShowFactoryUnits(IFactory&) override {}
  void ShowUnitDetails(IUnit&) override {}
  void ShowCruiserDetails(ICruiser&) override {}
  void HideItemDetails() override {}
  void HideSlotsIfCannotAffordable() override {}
  void PeakBuildingDetails(IBuilding&) override {}
  void PeakUnitDetails(IUnit&) override {}
  void UnpeakUnitDetails() override {}
  void UnpeakBuildingDetails() override {}
  // Something must be returned, so this is a fixed value. A caller can't tell it from a real
  // choice of the Factory category.
  BuildingCategory GetBuildingCategory() const override { return BuildingCategory::Factory; }
};

}  // namespace warfleet::battle
