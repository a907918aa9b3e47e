// Makes both cruisers of a battle and gives each what its side needs.
#pragma once

#include "battle/hulls/cruiser.h"
#include "battle/scene/i_camera.h"

namespace warfleet {
class IPrefabKey;
}

namespace warfleet::battle {

class IRankedTargetTracker;

// What a cruiser is given beside its side's setup.
struct CruiserParts {
  const IBuildProgressCalculator& BuildProgressCalculator;
  IRankedTargetTracker& UserChosenTargetTracker;
  IPlayerCommands& Commands;
  IDoubleClickHandler& DoubleClickHandler;
  ICruiserHelper& Helper;
};

class CruiserFactory {
 public:
  CruiserFactory(IFactoryProvider& factoryProvider, IUIManager& uiManager, const ISlotFilter& highlightableFilter)
      : _factoryProvider(factoryProvider), _uiManager(uiManager), _highlightableFilter(highlightableFilter) {}

  // Both must exist before either is initialised: each side's fog listens to the other's monitors.
  Cruiser& CreateCruiser(const IPrefabKey& hullKey, Faction faction);
  void InitialiseCruiser(Cruiser& cruiser, Cruiser& enemyCruiser, Faction faction, const CruiserParts& parts);
  ICruiserHelper& MakeHelper(Faction faction, ICameraFocuser& cameraFocuser);

 private:
  IFactoryProvider& _factoryProvider;
  IUIManager& _uiManager;
  const ISlotFilter& _highlightableFilter;
};

// After the player starts a building, free places for another one stay lit; without any the menu closes.
class PlayerCruiserHelper final : public ICruiserHelper {
 public:
  PlayerCruiserHelper(IUIManager& uiManager, ICameraFocuser& cameraFocuser)
      : _uiManager(uiManager), _cameraFocuser(cameraFocuser) {}
  void FocusCameraOnCruiser() override { _cameraFocuser.FocusOnPlayerCruiser(); }
  void OnBuildingConstructionStarted(IBuilding& building, ISlotAccessor& slotAccessor,
                                     ISlotHighlighter& slotHighlighter) override;

 private:
  IUIManager& _uiManager;
  ICameraFocuser& _cameraFocuser;
};

class EnemyCruiserHelper final : public ICruiserHelper {
 public:
  explicit EnemyCruiserHelper(ICameraFocuser& cameraFocuser) : _cameraFocuser(cameraFocuser) {}
  void FocusCameraOnCruiser() override { _cameraFocuser.FocusOnEnemyCruiser(); }
  void OnBuildingConstructionStarted(IBuilding&, ISlotAccessor&, ISlotHighlighter&) override {}

 private:
  ICameraFocuser& _cameraFocuser;
};

// The tutorial moves the camera itself, and closes the menu after each building.
class TutorialPlayerCruiserHelper final : public ICruiserHelper {
 public:
  explicit TutorialPlayerCruiserHelper(IUIManager& uiManager) : _uiManager(uiManager) {}
  void FocusCameraOnCruiser() override {}
  void OnBuildingConstructionStarted(IBuilding&, ISlotAccessor&, ISlotHighlighter&) override;

 private:
  IUIManager& _uiManager;
};

class TutorialEnemyCruiserHelper final : public ICruiserHelper {
 public:
  void FocusCameraOnCruiser() override {}
  void OnBuildingConstructionStarted(IBuilding&, ISlotAccessor&, ISlotHighlighter&) override {}
};

// A double click on one's own sends drones to build or repair it; on an enemy's it names everybody's target.
class DoubleClickHandler final : public IDoubleClickHandler {
 public:
  explicit DoubleClickHandler(IPlayerCommands& mine) : _mine(mine) {}
  void OnDoubleClick(ITarget& target) override;

 private:
  IPlayerCommands& _mine;
};

}  // namespace warfleet::battle
