// What the parts of the battle scene know of each other: camera, panels, build menu, computer opponent, end of battle.
#pragma once

#include "battle/buildables/i_building.h"
#include "core/commands.h"
#include "core/helper.h"

namespace warfleet {
class ICamera;
class IHighlightable;
}  // namespace warfleet

namespace warfleet::battle {

class ICameraFocuser;
class ICruiser;
class IFactory;
class ITarget;

// A running computer opponent: it can only be ended.
class IArtificialIntelligence : public virtual IManagedDisposable {};
class DummyArtificialIntelligence final : public IArtificialIntelligence {
 public:
  void DisposeManagedState() override {}
};

class ICruiserDeathCameraFocuser {
 public:
  virtual ~ICruiserDeathCameraFocuser() = default;
  virtual void FocusOnLosingCruiser(const ICruiser& losingCruiser) = 0;
};

class IWindManager : public virtual IManagedDisposable {
 public:
  virtual void Play() = 0;
  virtual void Stop() = 0;
};

class IBuildingCategoryPermitter {
 public:
  virtual ~IBuildingCategoryPermitter() = default;
  virtual void AllowSingleCategory(BuildingCategory buildingCategory) = 0;
  virtual void AllowAllCategories() = 0;
  virtual void AllowNoCategories() = 0;
};

class IToggleButtonGroup {
 public:
  virtual ~IToggleButtonGroup() = default;
  virtual void SelectDefaultButton() = 0;
};

class IPauseGameManager {
 public:
  virtual ~IPauseGameManager() = default;
  virtual const Event<>& GamePaused() const = 0;
  virtual const Event<>& GameResumed() const = 0;
  virtual void PauseGame() = 0;
  virtual void ResumeGame() = 0;
};

class IBattleCompletionHandler {
 public:
  virtual ~IBattleCompletionHandler() = default;
  virtual const Event<>& BattleCompleted() const = 0;
  virtual void CompleteBattle(bool wasVictory, bool retryLevel) = 0;  // left through the menu
  virtual void CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) = 0;
};

class IBuildMenu {
 public:
  virtual ~IBuildMenu() = default;
  virtual void ShowBuildingGroupMenu(BuildingCategory buildingCategory) = 0;
  virtual void ShowUnitsMenu(IFactory& factory) = 0;
  virtual void HideCurrentlyShownMenu() = 0;
};

}  // namespace warfleet::battle
