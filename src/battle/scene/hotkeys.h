// The battle from the keyboard. Each key does what a press on its button does, and once keys are used, each button
// shows its own. What stands on the sea has none:
//
//   Left       to the next place where the chosen building fits, or else to the next thing that is seen;
//              Right does the same, Up and Down look closer and further away
//   Return     builds there; or calls the builders, has it repaired, makes it everybody's target
//   Tab        to whatever needs the player: what waits for builders, a factory that may build something
//   Delete     held: takes the building down
//   Backspace  lets go of what is selected
//   I          shows its exact figures
//
// A key that the player has given another meaning has only that.
#pragma once

#include <array>

#include "battle/hulls/i_slots.h"
#include "battle/scene/i_battle_scene.h"
#include "core/input.h"
#include "data/model/hotkeys_model.h"

namespace warfleet::battle {

class Cruiser;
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
    bool changeSpeed = true;  // not the time of two players
  };
  explicit BattleHotkeys(const Args& args);

 private:
  void Check();
  void CheckSpeeds();
  void CheckOpenMenu();
  std::array<KeyCode, 5> KeysBeside(const IBuildable& card) const;
  bool IsPressed(KeyCode key) const { return key != keys::None && _args.input.GetKeyUp(key); }

  // What has no button.
  void CheckZoom();
  void CheckSea();
  bool IsFree(KeyCode key) const;  // of the player's own meanings
  bool IsFreePressed(KeyCode key) const { return IsPressed(key) && IsFree(key); }
  void CheckPlaces(bool presses, int step);
  std::vector<ISlot*> LitPlaces() const;
  void AimAtBestPlace();
  void Aim(ISlot* place);
  void CheckThings(bool presses, int step);
  ITarget* Selected() const;  // on the sea, not a card
  std::vector<ITarget*> ThingsInSight() const;
  std::vector<ITarget*> ThingsInNeed() const;
  bool CanActOn(ITarget& thing) const;
  void Act(ITarget& thing) const;
  void SelectNextInNeed();
  void Select(ITarget& thing) const;
  Bounds SeenOf(const ITarget& thing) const;
  void ShowWhereReturnGoes() const;

  // The keys on the buttons.
  void ShowKeyCaps();
  void PutFixedKeyCaps();
  void PutKeyCap(SceneObject& button, KeyCode key);

  const Args _args;
  ISlot* _aimedAt = nullptr;
  std::vector<SceneObject*> _keyCaps;
  std::vector<const IBuildableButton*> _menusWithCaps;  // by their first card
  bool _areKeysUsed = false, _areCapsShown = false;
};

}  // namespace warfleet::battle
