// Creates both cruisers of a battle and gives each what its side needs.
#pragma once

#include "battle/hulls/cruiser.h"
#include "battle/scene/i_camera.h"

namespace warfleet {
class IPrefabKey;
}

namespace warfleet::battle {

class IRankedTargetTracker;

// What a cruiser needs in addition to the setup of its side.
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

  // Create both cruisers before initialising either: each side's fog listens to the other's monitors.
  Cruiser& CreateCruiser(const IPrefabKey& hullKey, Faction faction);
  void InitialiseCruiser(Cruiser& cruiser, Cruiser& enemyCruiser, Faction faction, const CruiserParts& parts);
  ICruiserHelper& MakeHelper(Faction faction, ICameraFocuser& cameraFocuser);

 private:
  IDroneFocuser& MakeDroneFocuser(Faction faction, IDroneManager& droneManager) const;
  IFactoryProvider& _factoryProvider;
  IUIManager& _uiManager;
  const ISlotFilter& _highlightableFilter;
};

// When the player has started a building, highlights the slots of its type that are still free, or closes the menu if
// there are none.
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

// Double-clicking the player's own building or cruiser sends drones to build or repair it. Double-clicking an enemy's
// building or cruiser makes it the preferred target of all weapons.
class DoubleClickHandler final : public IDoubleClickHandler {
 public:
  explicit DoubleClickHandler(IPlayerCommands& mine) : _mine(mine) {}
  void OnDoubleClick(ITarget& target) override;

 private:
  IPlayerCommands& _mine;
};

}  // namespace warfleet::battle
