// Cheats for developers. In release builds, each of these components removes its own object as soon as it is created.
// Other builds do the same unless they are started with "-Cheats".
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

// Cheats in the menus: progress, hotkeys and money. Clicking the panel shows or hides its buttons.
class AdminPanel final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  bool OnPointer(const PointerEvent& event) override;

  void UnlockEverything();
  void ResetToState();  // despite its name, only completes levels, up to levelToUnlock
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

// Cheats in a battle. The buttons of the cheat panel call them by name.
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
  float _lastGameSpeed = 0;  // to restore after TogglePause; 0 if TogglePause didn't pause the battle
  bool _isEnemyGodMode = false;
};

// F4 hides the interface and the pointer, for screenshots.
class KeyboardCheater final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;
  Cheater* cheater = nullptr;
};

// Damages everything around the pointer when the hotkey is pressed.
class AreaDamageApplier final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void SimulateFrame(float deltaTime) override;
  float damage = 0;
  float damageRadiusInM = 0;
  KeyCode hotkey = keys::None;
};

// Pressing C logs the object under the pointer.
class RaycastFromCameraHelper final : public CheaterBase {
 public:
  void ShowFrame(float deltaTime) override;
};

// Opens or closes the cheat panel when four fingers touch the screen at once, or when F3 is pressed.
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

class RestartScene final : public CheaterBase {
 public:
  void AddFields(Fields& fields) override;
  void Restart();
};

// Marks objects that only help the designers of a scene.
class EditorOnlyGameObject final : public Component {};

}  // namespace warfleet::battle
