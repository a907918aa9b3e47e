// Aids for developers: they win, hurry and look behind the scenery. In the game that players get, each removes its own
// object as soon as it wakes; so it does in any other, unless "-Cheats" was said on the command line.
#pragma once

#include "core/deferrers.h"
#include "core/input.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

class Battle;
enum class BuildSpeed;

class CheaterBase : public Component {
 public:
  void OnCreated() override;
};

// For the menus: progress, keys and money. A click on the panel shows or hides its buttons.
class AdminPanel final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  bool OnPointer(const PointerEvent& event) override;

  void UnlockEverything();
  void ResetToState();  // wins all levels up to one; despite its name it takes nothing away
  void Reset();
  void DvorakHotkeys();
  void AddMoney();
  void RemoveMoney();

  SceneObject* buttons = nullptr;
  int levelToUnlock = 1;
};

class ICheater {
 public:
  virtual ~ICheater() = default;
  virtual void AddBuilders() = 0;
  virtual void Win() = 0;
  virtual void Lose() = 0;
  virtual void ShowNuke() = 0;
  virtual void TogglePause() = 0;
  virtual void ToggleUI() = 0;
  virtual void SetSpeedNormal() = 0;
  virtual void SetSpeedFast() = 0;
  virtual void SetSpeedVeryFast() = 0;
  virtual void ToggleCursor() = 0;
};

// The buttons of the battle's cheat panel call its operations.
class Cheater final : public CheaterBase, public ICheater {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(Battle& battle);

  void AddBuilders() override;
  void Win() override;
  void Lose() override;
  void ShowNuke() override;
  void TogglePause() override;
  void ToggleUI() override;
  void SetSpeedNormal() override;
  void SetSpeedFast() override;
  void SetSpeedVeryFast() override;
  void ToggleCursor() override;
  void ToggleEnemyGodMode();

  int droneBoostNumber = 0;
  SceneObject* hudCanvas = nullptr;

 private:
  void SetBuildSpeed(BuildSpeed speed, float aiTaskDelayInS);

  Battle* _battle = nullptr;
  float _lastGameSpeed = 0;  // while paused by this
  bool _isEnemyGodMode = false;
};

// F4 hides the interface and the pointer: for pictures.
class KeyboardCheater final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;
  Cheater* cheater = nullptr;
};

// Hurts all around the pointer.
class AreaDamageApplier final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void SimulateFrame(float deltaTime) override;
  float damage = 0;
  float damageRadiusInM = 0;
  KeyCode hotkey = keys::None;
};

// C tells what lies under the pointer.
class RaycastFromCameraHelper final : public CheaterBase {
 public:
  void ShowFrame(float deltaTime) override;
};

// Four fingers at once, or F3, open and close the cheat panel.
class CheaterButtonsPanelToggler final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void ToggleCheatersUI();

  float debounceTimeInS = 1;
  int numOfContactPoints = 4;
  SceneObject* cheaterButtonsPanel = nullptr;

 private:
  std::unique_ptr<IDebouncer> _debouncer;
};

// Begins the scene anew.
class RestartScene final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void Restart();
};

// Marks what only stands in a scene for those who build it.
class EditorOnlyGameObject final : public Component {};

}  // namespace warfleet::battle
