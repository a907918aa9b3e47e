// Decides what the display shows of the player's choice: details, menus and lit slots. Every press that selects or
// deselects something comes here.
#pragma once

#include <optional>
#include <variant>

#include "battle/i_ui_manager.h"

namespace warfleet {
class IPrioritisedSoundPlayer;
class ISingleSoundPlayer;
}  // namespace warfleet

namespace warfleet::battle {

class IBuildMenu;
class IHintDisplayer;
class IItemDetailsManager;
class IPlayerCommands;

struct ManagerArgs {
  ICruiser& PlayerCruiser;
  ICruiser& EnemyCruiser;
  IBuildMenu& BuildMenu;
  IItemDetailsManager& DetailsManager;
  IPrioritisedSoundPlayer& SoundPlayer;
  ISingleSoundPlayer& UISoundPlayer;
  IPlayerCommands& Commands;
};

class UIManager : public IUIManager {
 public:
  // The battle is given the manager first; what it manages comes later.
  void Initialise(const ManagerArgs& args);
  // Explains once how buildings are placed.
  void SetHintDisplayer(IHintDisplayer& hintDisplayer) { _hintDisplayer = &hintDisplayer; }

  void HideCurrentlyShownMenu() override;
  void SelectBuildingGroup(BuildingCategory category) override;
  void SelectBuildingFromMenu(const IBuildableWrapper<IBuilding>& buildingWrapper) override;
  void SelectBuilding(IBuilding& building) override;
  void ShowFactoryUnits(IFactory& factory) override;
  void ShowUnitDetails(IUnit& unit) override;
  void ShowCruiserDetails(ICruiser& cruiser) override;
  void HideItemDetails() override;
  void HideSlotsIfCannotAffordable() override;
  void PeakBuildingDetails(IBuilding& building) override;
  void PeakUnitDetails(IUnit& unit) override;
  void UnpeakUnitDetails() override { ShowSelected(); }
  void UnpeakBuildingDetails() override { ShowSelected(); }
  BuildingCategory GetBuildingCategory() const override { return _currentBuildingCategory; }
  // The player looks at something, or at nothing any more: other panels make room.
  const Event<>& TurnedElsewhere() const { return _turnedElsewhere; }
  // For the building that he would like to place.
  const Event<SlotType>& NoPlaceIsFree() const { return _noPlaceIsFree; }

 private:
  const ManagerArgs& Args() const { return _args.value(); }
  bool IsDecided() const;
  template <class TItem>
  void Select(TItem& item);
  void ShowSelected();
  void ForgetSelected();

  std::optional<ManagerArgs> _args;
  IHintDisplayer* _hintDisplayer = nullptr;
  std::variant<std::monostate, IBuilding*, IUnit*, ICruiser*> _selected;
  Subscription _selectedDestroyed, _selectedDeactivated, _droneNumChanged;
  Event<> _turnedElsewhere;
  Event<SlotType> _noPlaceIsFree;
  BuildingCategory _currentBuildingCategory = BuildingCategory::Factory;
};

// What the tutorial allows at the moment.
struct UIManagerPermissions {
  bool CanShowItemDetails = false;
  bool CanDismissItemDetails = false;
};

class LimitableUIManager final : public UIManager {
 public:
  explicit LimitableUIManager(const UIManagerPermissions& permissions) : _permissions(permissions) {}
  void HideItemDetails() override {
    if (_permissions.CanDismissItemDetails) UIManager::HideItemDetails();
  }
  void SelectBuilding(IBuilding& building) override {
    if (_permissions.CanShowItemDetails) UIManager::SelectBuilding(building);
  }
  void ShowUnitDetails(IUnit& unit) override {
    if (_permissions.CanShowItemDetails) UIManager::ShowUnitDetails(unit);
  }
  void ShowCruiserDetails(ICruiser& cruiser) override {
    if (_permissions.CanShowItemDetails) UIManager::ShowCruiserDetails(cruiser);
  }

 private:
  const UIManagerPermissions& _permissions;
};

}  // namespace warfleet::battle
