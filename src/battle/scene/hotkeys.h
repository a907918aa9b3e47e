// Lets the player control the battle with the keyboard. Each button has a hotkey, which it displays once the player has
// used the keyboard. Cruisers and buildings have no buttons, so fixed keys select and control these items:
//
//   Left       highlights the previous slot while placing a building, otherwise selects the previous item in view
//   Right      does the same with the next slot or item
//   Up, Down   zoom in and out
//   Return     builds in the slot, calls builders to build or repair the selected item, or aims all guns at an enemy
//   Tab        selects a building that is waiting for builders, or a factory that could build something
//   Delete     demolishes the selected building when held
//   Backspace  deselects
//   I          shows exact figures for the selected item
//
// If the player has assigned one of these keys to another action, the key does only that.
#pragma once

#include <array>

#include "battle/hulls/i_slots.h"
#include "battle/scene/i_battle_scene.h"
#include "core/input.h"
#include "data/model/hotkeys_model.h"

namespace warfleet::battle {

class Cruiser;
class ICameraFocuser;
class IExplanationPanel;
class IPlayerCommands;
class IUIManager;
class IUpdater;
class NavigationButtonsPanel;
class TogglableDragTracker;

class BattleHotkeys final : public Listener {
 public:
  struct Args {
    const data::HotkeysModel& hotkeys;
    IInput& input;
    const IUpdater& updater;
    IBroadcastingFilter& hotkeyFilter;
    ICameraFocuser& cameraFocuser;
    TogglableDragTracker& dragTracker;
    ISpeedComponents& speeds;
    IBuildMenu& buildMenu;
    NavigationButtonsPanel& navigationButtons;
    IExplanationPanel& explanation;
    IItemDetailsManager& details;
    IUIManager& uiManager;
    IPlayerCommands& commands;
    IPlayerCruiserFocusHelper& playerCruiserFocusHelper;
    Cruiser& playerCruiser;
    Cruiser& enemyCruiser;
    bool canChangeSpeed = true;  // false in a match
  };
  explicit BattleHotkeys(const Args& args);

 private:
  void Check();
  void CheckViews();
  void CheckSpeeds();
  void CheckOpenMenu();
  void CheckCategories();
  std::array<std::pair<KeyCode, BuildingCategory>, 5> CategoryKeys() const;
  std::array<KeyCode, 5> FindMenuKeys(const std::vector<IBuildableButton*>& cards) const;
  bool IsPressed(KeyCode key) const { return key != keys::None && _args.input.GetKeyUp(key); }

  // Keys for actions that have no button.
  void CheckZoom();
  void CheckBattlefield();
  void CheckSelection();
  bool IsFree(KeyCode key) const;  // false if the player has assigned the key to another action
  bool IsFreePressed(KeyCode key) const { return IsPressed(key) && IsFree(key); }
  void CheckSlots(bool isReturnPressed, int step);
  void StepToSlot(int step);
  std::vector<ISlot*> HighlightedSlots() const;
  void AimAtBestSlot();
  void Aim(ISlot* place);
  void CheckTargets(bool isReturnPressed, int step);
  void SelectNeighbour(const ITarget* selected, int step);
  ITarget* Selected() const;  // null if nothing is selected, or only a card of the build menu
  std::vector<ITarget*> VisibleTargets() const;
  std::vector<ITarget*> UrgentTargets() const;
  bool CanActOn(ITarget& target) const;
  void ActOn(ITarget& target) const;
  void SelectNextUrgent();
  void Select(ITarget& target) const;
  void ShowUseOfReturn() const;
  bool ActsOnReturn() const;
  void FrameSelected() const;

  // Key caps: labels on the buttons that show their hotkeys.
  void ShowKeyCaps();
  void PutFixedKeyCaps();
  void PutKeyCapsOnOpenMenu();
  void PutKeyCap(SceneObject& button, KeyCode key);

  const Args _args;
  ISlot* _aimedAt = nullptr;
  std::vector<SceneObject*> _keyCaps;
  std::vector<const IBuildableButton*> _firstCardsWithCaps;  // the first card of each menu that has key caps
  bool _areKeysUsed = false, _areCapsShown = false;
};

}  // namespace warfleet::battle
