/*
 * Switches between three panels of one menu: the buttons, the settings and the question before
 * leaving. ShowMenu and DismissMenu are a pair: what one does to the modal, the keys and the
 * clock, the other undoes. Leave and Complete end the battle instead. Initialise must come first,
 * and until then _args is empty, which the methods that the engine calls check for.
 */
#include "battle/scene/battle_menu.h"

#include "battle/scene/i_battle_scene.h"
#include "core/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::battle {

static const RegisterComponents<MainMenuManager> registered;

void MainMenuManager::AddFields(Fields& fields) {
  fields.Add("openButton", openButton).Child("Open");
  fields.Add("menu", menu).Child("Menu");
  fields.Add("buttons", buttons).Child("Menu/Buttons");
  fields.Add("title", title).Child("Menu/Buttons/Title");
  fields.Add("keysOfBattle", keysOfBattle).Child("Menu/Buttons/Keys");
  fields.Add("settings", settings).Child("Menu/Settings");
  fields.Add("question", question).Child("Menu/Question");
  fields.Add("questionTitle", questionTitle).Child("Menu/Question/Title");
  fields.Add("questionText", questionText).Child("Menu/Question/Price");
  fields.Add("leaveText", leaveText).Child("Menu/Question/Leave/Label");
  fields.Add("saveButton", saveButton).Child("Menu/Settings/Choice/Save");
  fields.Add("backText", backText).Child("Menu/Settings/Choice/Back/Label");
  fields.Add("retryButton", retryButton).Child("Menu/Buttons/Retry");
  fields.Add("endGameButton", endGameButton).Child("Menu/Buttons/EndGame");
  fields.Add("skipTutorialButton", skipTutorialButton).Child("Menu/Buttons/SkipTutorial");
  fields.Operation("ShowMenu", [this] { ShowMenu(); });
  fields.Operation("DismissMenu", [this] { DismissMenu(); });
  fields.Operation("ShowSettings", [this] { ShowSettings(); });
  fields.Operation("SaveSettings", [this] { SaveSettings(); });
  fields.Operation("QuitGame", [this] { QuitGame(); });
  fields.Operation("Complete", [this] { Complete(); });
  fields.Operation("RetryLevel", [this] { RetryLevel(); });
}

void MainMenuManager::Initialise(const Args& args) {
  _args.emplace(args);
  _modal.emplace(args.navigationPermitterManager);
  // The callback keeps the Save button and the label of the Back button in step with whether there
  // are unsaved changes.
  _editor.Initialise(*settings, args.settingsManager, [this] {
    const bool hasChanges = _editor.HasChanges();
    saveButton->Get<ui::Button>().SetInteractable(hasChanges);
    backText->SetKey(hasChanges ? "BattleScene/ResumeUnsaved" : "BattleScene/Resume");
  });

  // The tutorial can only be skipped, a match can only be left, and other battles can be retried
  // or left.
  retryButton->SetActive(!args.isTutorial && !args.isMatch);
  endGameButton->SetActive(!args.isTutorial);
  skipTutorialButton->SetActive(args.isTutorial);

  if (args.isMatch) {
    title->SetKey("BattleScene/GoesOn");
    openButton->Get<ui::Tooltip>().SetText(texts::Find("BattleScene/Tips/MenuOfMatch"));
  }
}

void MainMenuManager::ShowFrame(float) {
  if (!_args || !InputWF::Instance().GetKeyUp(keys::Escape)) return;
  if (IsShown()) {
    DismissMenu();
  } else {
    ShowMenu();
  }
}

// A match continues while the window is hidden, and a returning player wants to see the match, not the menu.
void MainMenuManager::OnPause(bool paused) {
  // Does nothing if the menu is already open, because ShowMenu checks that.
  if (paused && _args && !_args->isMatch) ShowMenu();
}

// Discards unsaved settings, because the battle may end while the player is trying out a different volume.
void MainMenuManager::OnRemoved() {
  // Without _args the editor was never initialised, so there is nothing to reset.
  if (_args && IsShown() && settings->IsActive()) _editor.Reset();
}

void MainMenuManager::ShowMenu() {
  // A second call must not get past this line. It would find the clock already stopped and set
  // _stoppedBattle to false, and DismissMenu would then leave the battle paused.
  if (!_args || IsShown()) return;
  _modal->ShowModal();
  _stoppedBattle = GetScene().GetClock().TimeScale() > 0;  // the player may have paused the battle already
  if (_stoppedBattle) _args->pauseGameManager.PauseGame();

  menu->SetActive(true);
  GameObject().Get<ui::Canvas>().takesKeys = true;
  buttons->SetActive(true);
  // The list of keys is only of use to someone who plays with them, so it depends on the device
  // that was used last.
  const bool usesKeys = InputWF::Instance().LastInputDevice() == InputDevice::Keys;
  keysOfBattle->SetActive(usesKeys && !_args->isTutorial);
  // The menu may have been closed from the settings or the question, so both are hidden to start
  // at the buttons again.
  settings->SetActive(false);
  question->SetActive(false);
}

void MainMenuManager::DismissMenu() {
  if (!IsShown()) return;
  if (settings->IsActive()) _editor.Reset();  // discards unsaved changes
  menu->SetActive(false);
  GameObject().Get<ui::Canvas>().takesKeys = false;  // keys control the battle again
  _modal->HideModal();
  // A battle that the player had paused before opening the menu stays paused.
  if (_stoppedBattle) _args->pauseGameManager.ResumeGame();
  _dismissed.Raise();
}

void MainMenuManager::ShowSettings() {
  buttons->SetActive(false);
  settings->SetActive(true);
  _editor.Reset();  // discards what wasn't saved last time
}

// Says what leaving costs and asks for confirmation, except in the tutorial and once the battle is decided.
void MainMenuManager::Leave(bool retryLevel) {
  // Stored now because Complete takes no argument and may only run later, when the player has
  // answered the question.
  _isRetrying = retryLevel;
  // Skips the question and leaves at once.
  if (_args->isTutorial || _args->battleCompletionHandler.IsDecided()) return Complete();

  if (retryLevel) {
    questionTitle->SetKey("BattleScene/StartingAgain");
    questionText->SetKey("BattleScene/StartingAgainCosts");
    leaveText->SetKey("BattleScene/Retry");
  } else {
    questionTitle->SetKey("BattleScene/Leaving");
    // Only leaving needs a separate text for matches, because the button for retrying is hidden in
    // them.
    questionText->SetKey(_args->isMatch ? "BattleScene/LeavingCosts" : "BattleScene/LeavingBattleCosts");
    leaveText->SetKey("BattleScene/EndGame");
  }
  buttons->SetActive(false);
  question->SetActive(true);
}

// Leaves the menu open until the next scene appears.
void MainMenuManager::Complete() {
  // Resumes whether or not the menu stopped the battle, unlike DismissMenu, so that a pause by the
  // player doesn't outlast the battle.
  _args->pauseGameManager.ResumeGame();
  _args->battleCompletionHandler.CompleteBattle(false, _isRetrying);
  // Listeners to Dismissed are told here too, although the menu is still visible and the modal
  // isn't hidden.
  _dismissed.Raise();
}

}  // namespace warfleet::battle
