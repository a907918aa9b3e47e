// The panel in the lower right corner: the details of one building, unit or cruiser, its current health, and buttons
// for what the player can do with it.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/scene/i_battle_scene.h"
#include "engine/objects/scene_object.h"
#include "ui/buttons.h"

namespace warfleet::battle {

class ItemDetails;
class IPlayerCommands;
class IUIManager;
class IUserChosenTargetHelper;
struct SideSetup;

class ToggleDroneButtonController final : public ui::CanvasGroupButton, public virtual IButton {
 public:
  void TriggerClick() override { ClickableTogglable::TriggerClick(); }
};

class DeleteButtonController final : public ui::CanvasGroupButton {
 protected:
  const SoundKey* ClickSound() const override;
};

class ItemDetailsPanel final : public Component, public virtual IItemDetailsManager {
 public:
  struct Args {
    IUIManager& uiManager;
    IPlayerCommands& commands;
    const IUserChosenTargetHelper& userChosenTargetHelper;
    const ICruiser& cruiser;  // the local player's
    SceneObject& buildMenu;   // disabled while the delete button is held
    const SideSetup& rules;   // includes the player's variants
    const ButtonVisibilityFilters& filters;
    ISingleSoundPlayer& soundPlayer;
  };
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void SetPlace(const Picture& sky, const Colour& sea);  // shown behind the item
  void ShowFrame(float deltaTime) override;

  const ObservableValue<ITarget*>& SelectedItem() const override { return _selectedItem; }
  void ShowDetails(IBuilding& building) override { ShowBuildable(building); }
  void ShowDetails(IUnit& unit) override { ShowBuildable(unit); }
  void ShowDetails(ICruiser& cruiser) override;
  void HideDetails() override;
  void FoldDetails() override;
  IButton& ToggleDronesButton() const override { return *toggleDronesButton; }
  // Raised before the building is demolished.
  const Event<const IBuilding*>& Demolishing() const { return _demolishing; }
  const Event<>& ReleasedTooEarly() const { return _releasedTooEarly; }  // the delete button wasn't held long enough
  void HoldDeleteKey(bool isHeld) override;
  void ToggleFigures() override;
  void ShowFigures(bool areShown);
  std::vector<ButtonKey> KeysOfButtons() const override;

 private:
  template <class TBuildable>
  void ShowBuildable(TBuildable& buildable);
  void Select(ITarget& item);
  void ShowHealth(float maxHealth);
  void ShowButtons();
  void ShowPressedButtons(const ITarget& item, const IBuildable* buildable, bool canBeRepaired);
  void ShowMissingBuilders(int needed);
  void BeginDelete();
  void EndDelete();
  void ReleaseDelete();
  void DemolishIfDue();

  ItemDetails* details = nullptr;
  ui::Image* window = nullptr;
  ui::Slider* healthBar = nullptr;
  ui::Text* health = nullptr;
  ToggleDroneButtonController* toggleDronesButton = nullptr;
  ui::CanvasGroupButton *repairButton = nullptr, *chooseTargetButton = nullptr, *deleteButton = nullptr,
                        *extendButton = nullptr, *closeButton = nullptr;
  SceneObject* figures = nullptr;
  SceneObject* actions = nullptr;    // holds the buttons for what can be done with the selected item
  SceneObject* repairKey = nullptr;  // holds the repair button's key cap
  ui::Text* missing = nullptr;       // explains why the selected item can't be built
  ui::Image* deleteProgress = nullptr;
  float secondsToDelete = 0.75f;

  IUIManager* _uiManager = nullptr;
  IPlayerCommands* _commands = nullptr;
  const IUserChosenTargetHelper* _userChosenTargetHelper = nullptr;
  const SideSetup* _rules = nullptr;
  const ICruiser* _cruiser = nullptr;
  const ButtonVisibilityFilters* _filters = nullptr;
  SceneObject* _buildMenu = nullptr;
  ISingleSoundPlayer* _soundPlayer = nullptr;
  bool _isDeleteKeyHeld = false;
  std::optional<float> _deleteHeldFor;  // in seconds; empty: the delete button isn't held, or has already worked
  ObservableValue<ITarget*> _selectedItem;
  Event<const IBuilding*> _demolishing;
  Event<> _releasedTooEarly;
};

}  // namespace warfleet::battle
