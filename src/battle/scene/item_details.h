// The details of one building, unit or cruiser in the lower right corner, its health as it is now, and what can be done
// with it.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/scene/i_battle_scene.h"
#include "engine/objects/scene_object.h"
#include "ui/buttons.h"

namespace warfleet {
class ISingleSoundPlayer;
}
namespace warfleet::ui {
class Image;
class Slider;
class Text;
}  // namespace warfleet::ui

namespace warfleet::battle {

class ItemDetails;
class IPlayerCommands;
class IUIManager;
class IUserChosenTargetHelper;
class LocalSide;
struct SideSetup;
struct Variant;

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
    const ICruiser& cruiser;  // of this device's player
    SceneObject& buildMenu;   // takes no input while a building is taken down
    const SideSetup& rules;   // with the player's variants
    ISingleSoundPlayer& soundPlayer;
    bool isTutorial;  // no targets are chosen, and nothing is taken down
  };
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void ShowFrame(float deltaTime) override;

  const ObservableValue<ITarget*>& SelectedItem() const override { return _selectedItem; }
  void ShowDetails(IBuilding& building) override { ShowBuildable(building); }
  void ShowDetails(IUnit& unit) override { ShowBuildable(unit); }
  void ShowDetails(ICruiser& cruiser) override;
  void HideDetails() override;
  IButton& ToggleDronesButton() const override { return *toggleDronesButton; }
  const Event<const IBuilding*>& TakenDown() const { return _takenDown; }  // told before
  const Event<>& LetGoEarly() const { return _letGoEarly; }                // of the button that takes it down
  void HoldDeleteKey(bool isHeld) override;
  void ToggleFigures() override;
  std::vector<ButtonKey> KeysOfButtons() const override;

 private:
  template <class TBuildable>
  void ShowBuildable(TBuildable& buildable);
  void Select(ITarget& item);
  void ShowHealth();
  void ShowButtons();
  void MakeRoomForDelete();
  void ShowMissing(const ITarget& item);
  void BeginDelete();
  void EndDelete();
  void LetGoOfDelete();
  void HoldDelete();

  ItemDetails* details = nullptr;
  ui::Slider* healthBar = nullptr;
  ui::Text* health = nullptr;
  ToggleDroneButtonController* toggleDronesButton = nullptr;
  ui::CanvasGroupButton *repairButton = nullptr, *chooseTargetButton = nullptr, *deleteButton = nullptr,
                        *extendButton = nullptr, *closeButton = nullptr;
  SceneObject* repairKey = nullptr;  // stands where its key is shown
  ui::Text* missing = nullptr;       // why it can't be built
  ui::Image* deleteProgress = nullptr;
  float secondsToDelete = 0.75f;

  IUIManager* _uiManager = nullptr;
  IPlayerCommands* _commands = nullptr;
  const IUserChosenTargetHelper* _userChosenTargetHelper = nullptr;
  const SideSetup* _rules = nullptr;
  const ICruiser* _cruiser = nullptr;
  SceneObject* _buildMenu = nullptr;
  ISingleSoundPlayer* _soundPlayer = nullptr;
  bool _isTutorial = false, _isDeleteKeyHeld = false;
  float _heldFor = -1;  // the delete button; below 0: not, or it has done its work
  ObservableValue<ITarget*> _selectedItem;
  Event<const IBuilding*> _takenDown;
  Event<> _letGoEarly;
};

}  // namespace warfleet::battle
