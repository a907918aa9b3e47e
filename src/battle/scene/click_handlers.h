// Decides what happens when a card in the build menu is pressed, and which buttons are enabled.
#pragma once

#include <optional>

#include "battle/battle_context.h"
#include "battle/hulls/i_drones.h"
#include "battle/scene/i_battle_scene.h"

namespace warfleet {
class AudioClip;
class IPrioritisedSoundPlayer;
class ISingleSoundPlayer;
}  // namespace warfleet

namespace warfleet::battle {

class IPopulationLimitMonitor;
class IPrefabFactory;
class IUIManager;

// Permits everything that the cruiser has enough drones for, even if they are busy.
class AffordableBuildableFilter final : public IBuildableFilter {
 public:
  explicit AffordableBuildableFilter(const IDroneManager& droneManager) : _droneManager(droneManager) {
    _droneNumChanged = droneManager.DroneNumChanged().Subscribe([this] { _potentialMatchChange.Raise(); });
  }
  bool IsMatch(const IBuildable& buildable, const Variant* variant) const override {
    return HasDronesFor(buildable, variant);
  }
  bool HasDronesFor(const IBuildable& buildable, const Variant* variant) const override;
  const Event<>& PotentialMatchChange() const override { return _potentialMatchChange; }

 private:
  const IDroneManager& _droneManager;
  Subscription _droneNumChanged;
  Event<> _potentialMatchChange;
};

// Permits no categories at first.
class BuildingCategoryFilter final : public IElementFilter<BuildingCategory>, public IBuildingCategoryPermitter {
 public:
  bool IsMatch(const BuildingCategory& category) const override { return _allowAll || category == _permittedCategory; }
  const Event<>& PotentialMatchChange() const override { return _potentialMatchChange; }
  void AllowSingleCategory(BuildingCategory category) override { Allow(false, category); }
  void AllowAllCategories() override { Allow(true, {}); }
  void AllowNoCategories() override { Allow(false, {}); }

 private:
  void Allow(bool all, std::optional<BuildingCategory> category);
  bool _allowAll = false;
  std::optional<BuildingCategory> _permittedCategory;
  Event<> _potentialMatchChange;
};

// Only permits the building that the tutorial asks for.
class BuildingNameFilter final : public IBuildableFilter {
 public:
  explicit BuildingNameFilter(IPrefabFactory& prefabFactory) : _prefabFactory(prefabFactory) {}
  void SetPermittedBuilding(const IPrefabKey* key);  // null: permits no building
  bool IsMatch(const IBuildable& buildable, const Variant* variant) const override;
  const Event<>& PotentialMatchChange() const override { return _potentialMatchChange; }

 private:
  IPrefabFactory& _prefabFactory;
  const IBuilding* _permittedBuilding = nullptr;
  Event<> _potentialMatchChange;
};

// Permits enemy buildings and cruisers, which the player can choose as the target of all guns.
class ChooseTargetButtonVisibilityFilter final : public IFilter<ITarget> {
 public:
  explicit ChooseTargetButtonVisibilityFilter(LocalSide localSide) : _localSide(localSide) {}
  bool IsMatch(const ITarget& target) const override;

 private:
  const LocalSide _localSide;
};

class DeleteButtonVisibilityFilter final : public IFilter<ITarget> {
 public:
  explicit DeleteButtonVisibilityFilter(LocalSide localSide) : _localSide(localSide) {}
  bool IsMatch(const ITarget& target) const override;

 private:
  const LocalSide _localSide;
};

// The filters that enable the battle's buttons. In the tutorial, all buttons are disabled at first, and the script
// enables them one at a time.
class HudFilters final {
 public:
  HudFilters(ICruiser& playerCruiser, bool isTutorial);
  const ButtonVisibilityFilters& All() const { return *_all; }
  BuildingCategoryFilter& Categories() { return _categories; }
  BuildingNameFilter* TutorialBuilding() { return _tutorialBuilding.get(); }  // null outside the tutorial
  BroadcastingFilter& DismissButton() { return _dismissButton; }
  BroadcastingFilter& SpeedButtons() { return _speedButtons; }

 private:
  BuildingCategoryFilter _categories;
  std::unique_ptr<BuildingNameFilter> _tutorialBuilding;
  std::unique_ptr<AffordableBuildableFilter> _affordable;
  BroadcastingFilter _dismissButton, _speedButtons;
  ChooseTargetButtonVisibilityFilter _chooseTarget;
  DeleteButtonVisibilityFilter _delete;
  StaticFilter<ITarget> _never{false};
  std::optional<ButtonVisibilityFilters> _all;
};

class BuildingClickHandler final {
 public:
  BuildingClickHandler(IUIManager& uiManager, IPlayerCommands& commands, const ICruiser& playerCruiser,
                       IPrioritisedSoundPlayer& eventSoundPlayer, ISingleSoundPlayer& uiSoundPlayer,
                       IPlayerCruiserFocusHelper& playerCruiserFocusHelper, const AudioClip* buildingSelectedSound)
      : _uiManager(uiManager),
        _commands(commands),
        _playerCruiser(playerCruiser),
        _eventSoundPlayer(eventSoundPlayer),
        _uiSoundPlayer(uiSoundPlayer),
        _playerCruiserFocusHelper(playerCruiserFocusHelper),
        _buildingSelectedSound(buildingSelectedSound) {}
  void HandleClick(bool canAffordBuildable, const IBuildableWrapper<IBuilding>& buildingClicked);
  void HandleHover(const IBuildableWrapper<IBuilding>& building);
  void HandleHoverExit();
  // Returns the highlighted slot that a dragged building is aimed at, or null. The player can aim with the finger or
  // with the picture above it, because the finger hides the slot. Both positions are in the battle, not on the screen.
  ISlot* FindPlace(const IBuildableWrapper<IBuilding>& building, Vector2 fingerPosition, Vector2 picturePosition) const;
  void HandleDrop(const IBuildableWrapper<IBuilding>& building, ISlot& slot) { _commands.Construct(slot, building); }

 private:
  IUIManager& _uiManager;
  IPlayerCommands& _commands;
  const ICruiser& _playerCruiser;
  IPrioritisedSoundPlayer& _eventSoundPlayer;
  ISingleSoundPlayer& _uiSoundPlayer;
  IPlayerCruiserFocusHelper& _playerCruiserFocusHelper;
  const AudioClip* _buildingSelectedSound;
};

class UnitClickHandler final {
 public:
  UnitClickHandler(IUIManager& uiManager, IPlayerCommands& commands, IPrioritisedSoundPlayer& eventSoundPlayer,
                   ISingleSoundPlayer& uiSoundPlayer, const IPopulationLimitMonitor& populationLimitMonitor)
      : _uiManager(uiManager),
        _commands(commands),
        _eventSoundPlayer(eventSoundPlayer),
        _uiSoundPlayer(uiSoundPlayer),
        _populationLimitMonitor(populationLimitMonitor) {}
  // Starts building the unit. If the factory is already building this unit, pauses or resumes the work.
  void HandleClick(bool canAffordBuildable, const IBuildableWrapper<IUnit>& unitClicked, IFactory& factory);
  void HandleHover(const IBuildableWrapper<IUnit>& unit);
  void HandleHoverExit();

 private:
  void StartOrResume(const IBuildableWrapper<IUnit>& unit, IFactory& factory);
  bool ShouldPlayPopulationLimitReachedWarning(const IFactory& factory) const;
  IUIManager& _uiManager;
  IPlayerCommands& _commands;
  IPrioritisedSoundPlayer& _eventSoundPlayer;
  ISingleSoundPlayer& _uiSoundPlayer;
  const IPopulationLimitMonitor& _populationLimitMonitor;
};

}  // namespace warfleet::battle
