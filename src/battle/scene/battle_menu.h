// The menu during a battle: resume, retry, change settings or leave.
#pragma once

#include "battle/scene/modal_manager.h"
#include "ui/settings_editor.h"

namespace warfleet::ui {
class LocalisedText;
}

namespace warfleet::battle {

class IBattleCompletionHandler;
class IPauseGameManager;

class MainMenuManager final : public Component {
 public:
  // The menu keeps a copy of this struct, but the references in it still point to the caller's
  // objects, which must exist as long as the menu is used.
  struct Args {
    NavigationPermitterManager& navigationPermitterManager;
    IPauseGameManager& pauseGameManager;
    IBattleCompletionHandler& battleCompletionHandler;
    ISettingsManager& settingsManager;
    bool isTutorial;
    bool isMatch = false;  // the battle continues behind the menu, and can't be retried
  };
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void ShowFrame(float deltaTime) override;  // opens or closes the menu with Escape
  void OnPause(bool paused) override;        // opens the menu when the window is hidden
  void OnRemoved() override;

  // The active state of the menu object is the only record of whether the menu is open. The field
  // must be bound before this is called.
  bool IsShown() const { return menu->IsActive(); }
  void ShowMenu();
  void DismissMenu();
  void ShowSettings();
  void QuitGame() { Leave(false); }
  void RetryLevel() { Leave(true); }
  // Raised when the menu closes and also when the battle is completed from it.
  const Event<>& Dismissed() const { return _dismissed; }
  SceneObject& OpenButton() const { return *openButton; }

 private:
  // Makes ShowModal and HideModal public, so that the menu can own a modal as a member instead of
  // deriving from ModalManager.
  class Modal final : public ModalManager {
   public:
    using ModalManager::HideModal;
    using ModalManager::ModalManager;
    using ModalManager::ShowModal;
  };
  void Leave(bool retryLevel);
  void Complete();
  void SaveSettings() { _editor.Save(); }

  SceneObject *openButton = nullptr, *menu = nullptr, *buttons = nullptr, *settings = nullptr, *question = nullptr,
              *saveButton = nullptr;
  ui::LocalisedText *title = nullptr, *questionTitle = nullptr, *questionText = nullptr, *leaveText = nullptr,
                    *backText = nullptr;
  SceneObject *retryButton = nullptr, *endGameButton = nullptr, *skipTutorialButton = nullptr, *keysOfBattle = nullptr;
  // Empty until Initialise, because the references have no default. This also serves as the sign
  // that the menu is ready.
  std::optional<Args> _args;
  std::optional<Modal> _modal;
  // Whether ShowMenu paused the battle itself, and DismissMenu must therefore resume it.
  bool _stoppedBattle = false;
  // The choice between retrying and leaving, kept from Leave until Complete.
  bool _isRetrying = false;
  ui::SettingsEditor _editor;
  Event<> _dismissed;
};

}  // namespace warfleet::battle
