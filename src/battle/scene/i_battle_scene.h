// The interfaces between the parts of the battle scene: camera, panels, build menu, computer opponent, end of battle.
#pragma once

#include "battle/buildables/i_building.h"
#include "core/commands.h"
#include "core/helper.h"
#include "core/highlightable.h"
#include "core/observable.h"
#include "engine/input/input.h"

namespace warfleet::data {
struct Downfall;
}
namespace warfleet::ui {
class ISlidingPanel;
}

namespace warfleet::battle {

class ICruiser;
class IFactory;
class ITarget;
class IUnit;
struct Variant;

// A running computer opponent, which can only be stopped.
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
  virtual bool IsDecided() const = 0;  // once the battle is decided, leaving costs nothing
  // Records the result when a cruiser has sunk. The result can't change afterwards.
  virtual void Decide(bool wasVictory, int64_t destructionScore, const data::Downfall& downfall) = 0;
  // Remembers how both cruisers look, for the pictures on the following screens.
  virtual void RememberCruisers(const ICruiser& /*mine*/, const ICruiser& /*theirs*/) {}
  virtual void CompleteBattle(bool wasVictory, bool retryLevel) = 0;  // for a player who leaves through the menu
  virtual void CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) = 0;
};

// Moves the camera to the player's own cruiser, unless it is already close.
class IPlayerCruiserFocusHelper {
 public:
  virtual ~IPlayerCruiserFocusHelper() = default;
  virtual void FocusOnPlayerCruiserIfNeeded() = 0;
  virtual void FocusOnPlayerBowSlotIfNeeded() = 0;
};

// A button that the tutorial can highlight and the keyboard can press.
class IButton : public virtual IClickableEmitter, public virtual IHighlightable {
 public:
  virtual void TriggerClick() = 0;
};

// The card of a building or unit in the build menu.
class IBuildableButton : public virtual IButton {
 public:
  virtual const IBuildable* Buildable() const = 0;
  virtual void SetIsSelected(bool isSelected) = 0;
};

class IBuildingCategoryButton : public virtual IButton {
 public:
  virtual BuildingCategory Category() const = 0;
  virtual void SetIsActiveFeedbackVisible(bool isVisible) = 0;
};

class IBuildMenuButtons {
 public:
  virtual ~IBuildMenuButtons() = default;
  // These return null or an empty list if there is no such category, or no menu is open.
  virtual std::vector<IBuildableButton*> BuildableButtons() const = 0;
  virtual std::vector<IBuildableButton*> ShownButtons() const = 0;  // of the open menu
  virtual IBuildingCategoryButton* GetBuildingCategoryButton(BuildingCategory category) const = 0;
  virtual std::vector<IBuildableButton*> GetBuildingButtons(BuildingCategory category) const = 0;
};

// Only one menu can be open at a time: the buildings of a category, or the units of a factory.
class IBuildMenu : public virtual IBuildMenuButtons {
 public:
  virtual ui::ISlidingPanel& SelectorPanel() const = 0;
  virtual void ShowBuildingGroupMenu(BuildingCategory buildingCategory) = 0;  // closes the menu if it is already open
  virtual bool ShowUnitsMenu(IFactory& factory) = 0;                          // false: the player has no such units
  virtual void HideCurrentlyShownMenu() = 0;
};

// The panel with the details of the selected building, unit or cruiser.
class IItemDetailsManager {
 public:
  virtual ~IItemDetailsManager() = default;
  virtual const ObservableValue<ITarget*>& SelectedItem() const = 0;
  virtual void ShowDetails(IBuilding& building) = 0;
  virtual void ShowDetails(IUnit& unit) = 0;
  virtual void ShowDetails(ICruiser& cruiser) = 0;
  virtual void HideDetails() = 0;
  virtual void FoldDetails() = 0;                   // hides only the panel: the item stays selected
  virtual IButton& ToggleDronesButton() const = 0;  // sends more drones to build the selected item
  virtual void HoldDeleteKey(bool isHeld) = 0;      // does the same as holding the delete button
  virtual void ToggleFigures() = 0;
  struct ButtonKey {
    SceneObject& button;
    KeyCode key;
  };
  virtual std::vector<ButtonKey> KeysOfButtons() const = 0;
};

// Sets the battle's time scale. One of these buttons is always selected.
class IGameSpeedButton : public virtual IButton {
 public:
  virtual bool IsSelected() const = 0;
  virtual void SetIsSelected(bool isSelected) = 0;
};

class ISpeedComponents {
 public:
  virtual ~ISpeedComponents() = default;
  virtual IHighlightable& SpeedButtonPanel() const = 0;
  virtual IToggleButtonGroup& SpeedButtonGroup() const = 0;
  virtual IGameSpeedButton& PauseButton() const = 0;
  virtual IGameSpeedButton& SlowMotionButton() const = 0;
  virtual IGameSpeedButton& NormalSpeedButton() const = 0;
  virtual IGameSpeedButton& FastForwardButton() const = 0;
};

// Decides whether the player may currently choose a building or unit, in the variant that they use.
class IBuildableFilter {
 public:
  virtual ~IBuildableFilter() = default;
  virtual bool IsMatch(const IBuildable& buildable, const Variant* variant = nullptr) const = 0;
  // Returns whether the cruiser has enough drones, even if they are busy.
  virtual bool HasDronesFor(const IBuildable& buildable, const Variant* variant) const { return true; }
  virtual const Event<>& PotentialMatchChange() const = 0;
};

// The filters that enable or hide the display's buttons, depending on the game mode.
struct ButtonVisibilityFilters {
  IBuildableFilter& BuildableButtonVisibilityFilter;
  IElementFilter<BuildingCategory>& CategoryButtonVisibilityFilter;
  IFilter<ITarget>& ChooseTargetButtonVisiblityFilter;
  IFilter<ITarget>& DeletButtonVisiblityFilter;
  IBroadcastingFilter& DismissButtonVisibilityFilter;
  IBroadcastingFilter& SpeedButtonsEnabledFilter;
};

}  // namespace warfleet::battle
