// Decides what the display shows for the player's selection: details, menus and highlighted slots. Every press that
// selects or deselects something ends up here.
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
  // Separate from the constructor, because the battle needs the manager before the panels exist.
  void Initialise(const ManagerArgs& args);
  // Makes the manager show a hint on how to place a building.
  void SetHintDisplayer(IHintDisplayer& hintDisplayer) { _hintDisplayer = &hintDisplayer; }

  void HideCurrentlyShownMenu() override;
  void SelectBuildingGroup(BuildingCategory category) override;
  void SelectBuildingFromMenu(const IBuildableWrapper<IBuilding>& buildingWrapper) override;
  void SelectBuilding(IBuilding& building) override;
  void ShowFactoryUnits(IFactory& factory) override;
  void ShowUnitDetails(IUnit& unit) override;
  void ShowCruiserDetails(ICruiser& cruiser) override;
  void HideItemDetails() override;
  void HideSlotsIfCannotAffordable() override { HideSlots(); }
  void PeakBuildingDetails(IBuilding& building) override;
  void PeakUnitDetails(IUnit& unit) override;
  void UnpeakUnitDetails() override { ShowSelected(); }
  void UnpeakBuildingDetails() override { ShowSelected(); }
  BuildingCategory GetBuildingCategory() const override { return _currentBuildingCategory; }
  // Raised when the selection changes or ends, so that other panels can make way for the details.
  const Event<>& SelectionChanged() const { return _selectionChanged; }
  // Raised when no slot is free for the chosen building.
  const Event<SlotType>& NoSlotIsFree() const { return _noSlotIsFree; }

 private:
  const ManagerArgs& Args() const { return _args.value(); }
  bool IsDecided() const;
  bool IsSelected(const IBuilding& building) const;
  void HideSlots();
  template <class TItem>
  void Select(TItem& item);
  void ShowSelected();
  void ForgetSelected();
  void OnDroneNumChanged();
  void FoldCardOf(const IBuilding& placed);

  std::optional<ManagerArgs> _args;
  IHintDisplayer* _hintDisplayer = nullptr;
  std::variant<std::monostate, IBuilding*, IUnit*, ICruiser*> _selected;
  bool _isFolded = false;  // whether the selected card's details are hidden
  Subscription _selectedDestroyed, _selectedDeactivated, _droneNumChanged, _buildingStarted;
  Event<> _selectionChanged;
  Event<SlotType> _noSlotIsFree;
  BuildingCategory _currentBuildingCategory = BuildingCategory::Factory;
};

// What the tutorial currently allows.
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
