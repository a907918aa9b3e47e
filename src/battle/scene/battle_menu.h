// The menu over a standing battle: on again, anew, the settings, or away.
#pragma once

#include "battle/scene/modal_manager.h"
#include "engine/objects/scene_object.h"
#include "ui/settings_editor.h"

namespace warfleet::ui {
class Image;
class LocalisedText;
}  // namespace warfleet::ui

namespace warfleet::battle {

class IBattleCompletionHandler;
class IPauseGameManager;

class MainMenuManager final : public Component {
 public:
  struct Args {
    NavigationPermitterManager& navigationPermitterManager;
    IPauseGameManager& pauseGameManager;
    IBattleCompletionHandler& battleCompletionHandler;
    ISettingsManager& settingsManager;
    bool isTutorial;
    bool isMatch = false;      // the battle goes on meanwhile, and is not fought again
    bool isOnlyPause = false;  // no other button stops the battle: this one says that it does
  };
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void ShowFrame(float deltaTime) override;  // the key for it
  void OnPause(bool paused) override;        // whoever leaves the game finds it standing
  void OnRemoved() override;

  bool IsShown() const { return menu->IsActive(); }
  void ShowMenu();
  void DismissMenu();
  void ShowSettings();
  void QuitGame() { Leave(false); }
  void RetryLevel() { Leave(true); }
  const Event<>& Dismissed() const { return _dismissed; }
  SceneObject& OpenButton() const { return *openButton; }

 private:
  class Modal final : public ModalManager {
   public:
    using ModalManager::HideModal;
    using ModalManager::ModalManager;
    using ModalManager::ShowModal;
  };
  void Leave(bool retryLevel);
  void Complete();
  void SaveSettings();

  SceneObject *openButton = nullptr, *menu = nullptr, *buttons = nullptr, *settings = nullptr, *question = nullptr,
              *saveButton = nullptr;
  ui::Image* openIcon = nullptr;
  ui::LocalisedText *title = nullptr, *questionTitle = nullptr, *questionText = nullptr, *leaveText = nullptr,
                    *backText = nullptr;
  SceneObject *retryButton = nullptr, *endGameButton = nullptr, *skipTutorialButton = nullptr, *keysOfBattle = nullptr;
  std::optional<Args> _args;
  std::optional<Modal> _modal;
  bool _stoppedBattle = false;
  bool _isRetrying = false;
  ui::SettingsEditor _editor;
  Event<> _dismissed;
};

}  // namespace warfleet::battle
