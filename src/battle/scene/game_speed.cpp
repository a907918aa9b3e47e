/*
 * Changes the time scale of a battle by buttons, by developers' commands and by pausing. A click
 * goes through ToggleButtonGroup, which deselects the old button before it selects the new one,
 * and each button sets the scale itself. GameSpeedController multiplies or divides the current
 * scale, within limits. PauseGameManager saves the scale, sets it to zero and later restores it,
 * and its events tell PausableAudioListener to silence or resume the sounds.
 */
#include "battle/scene/game_speed.h"

#include "core/audio_source.h"
#include "core/sound_players.h"
#include "core/time.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"

namespace warfleet::battle {

static const RegisterComponents<GameSpeedButton, SpeedPanelController, GameSpeedController> registered;

void GameSpeedButton::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("timeScale", timeScale).Within(0, 100);
}

// If time is null, the button can still be selected but leaves the speed alone. The time is stored
// before SetIsSelected(false), which already sets the default scale through it.
void GameSpeedButton::Initialise(ISingleSoundPlayer& soundPlayer, IBroadcastingFilter& shouldBeEnabledFilter,
                                 ITime* time) {
  CanvasGroupButton::Initialise(soundPlayer);
  _time = time;
  SetIsSelected(false);
  _isEnabledToggler = std::make_unique<ui::FilterToggler>(shouldBeEnabledFilter, std::vector<ui::ITogglable*>{this});
}

void GameSpeedButton::SetIsSelected(bool isSelected) {
  _isSelected = isSelected;
  ClickableTogglable::SetIsSelected(isSelected);
  if (isKeyOnly) GameObject().SetActive(isSelected);
  // Deselecting also sets a scale, the default one, so a group must deselect the old button before
  // it selects the new one.
  if (_time) _time->SetTimeScale(isSelected ? timeScale : DEFAULT_TIME_SCALE);
}

// Selects the default button at once, so the group starts with a selection and the speed that
// belongs to it.
ToggleButtonGroup::ToggleButtonGroup(const std::vector<IGameSpeedButton*>& buttons, IGameSpeedButton& defaultButton)
    : _defaultButton(defaultButton) {
  for (IGameSpeedButton* button : buttons) Listen(button->Clicked(), [this, button] { SetSelectedButton(button); });
  SelectDefaultButton();
}

void ToggleButtonGroup::SetSelectedButton(IGameSpeedButton* button) {
  // In the opposite order, the old button would reset the scale to 1 after the new one had set its
  // own. Null only clears the selection, which leaves normal speed.
  if (_selectedButton) _selectedButton->SetIsSelected(false);
  _selectedButton = button;
  if (button) button->SetIsSelected(true);
}

void SpeedPanelController::AddFields(Fields& fields) {
  fields.Add("slowMotion", slowMotion).Child("SlowMotion");
  fields.Add("normalSpeed", normalSpeed).Child("NormalSpeed");
  fields.Add("fastForward", fastForward).Child("FastForward");
  fields.Add("pause", pause).Child("Pause");
}

void SpeedPanelController::Initialise(ISingleSoundPlayer& soundPlayer, IBroadcastingFilter& shouldBeEnabledFilter,
                                      ITime& time, GameMode mode) {
  const bool isMatch = mode == GameMode::PvP_1VS1;
  ITime* const timeToControl = isMatch ? nullptr : &time;  // null: neither player may change the speed
  // Must be set before Initialise, which deselects the button and thereby hides it if it is
  // key-only.
  pause->isKeyOnly = mode != GameMode::Skirmish;           // only skirmishes show this button all the time

  const std::vector<GameSpeedButton*> buttons{slowMotion, normalSpeed, fastForward, pause};
  for (GameSpeedButton* button : buttons) button->Initialise(soundPlayer, shouldBeEnabledFilter, timeToControl);
  GameObject().SetActive(!isMatch);
  const std::vector<IGameSpeedButton*> members(buttons.begin(), buttons.end());
  // Created after the buttons are initialised, because Initialise deselects each of them. A match
  // gets a group too, so SpeedButtonGroup() can be dereferenced there, although its buttons don't
  // change the speed.
  _group = std::make_unique<ToggleButtonGroup>(members, *normalSpeed);
}

HighlightArgs SpeedPanelController::CreateHighlightArgs(IHighlightArgsFactory& factory) {
  return factory.CreateForOnCanvasObject(ui::Rect::Of(GameObject()), 1);
}

void GameSpeedController::AddFields(Fields& fields) {
  fields.Add("gameSpeedText", gameSpeedText).Child("Speed");
  fields.Add("increaseSpeedButton", increaseSpeedButton).Child("IncreaseSpeedButton");
  fields.Add("decreaseSpeedButton", decreaseSpeedButton).Child("DecreaseSpeedButton");
  fields.Add("initialGameSpeed", initialGameSpeed).Within(0, 100);
  fields.Add("maxSpeed", maxSpeed);
  fields.Add("minSpeed", minSpeed);
}

void GameSpeedController::OnStart() {
  Scene& scene = GetScene();
  _time = &scene.Make<TimeWF>(scene.GetClock());

  const auto speedUp = [this] {
    const float speed = _time->TimeScale();
    // Doubling zero would leave the game stopped, so it restarts at the minimum speed.
    SetSpeed(speed == 0 ? minSpeed : speed * SPEED_CHANGE_FACTOR);
  };
  const auto slowDown = [this] { SetSpeed(_time->TimeScale() / SPEED_CHANGE_FACTOR); };
  // With the default limits, speeds from 1 go up to 2 and 4, where 4 < 4 is false, and down to
  // 0.5, 0.25 and 0.125.
  _increaseSpeedCommand = &scene.Make<Command>(speedUp, [this] { return _time->TimeScale() < maxSpeed; });
  _decreaseSpeedCommand = &scene.Make<Command>(slowDown, [this] { return _time->TimeScale() > minSpeed; });

  ISingleSoundPlayer& silence = scene.Make<SilentSoundPlayer>();
  increaseSpeedButton->Initialise(silence, *_increaseSpeedCommand);
  decreaseSpeedButton->Initialise(silence, *_decreaseSpeedCommand);
  // Comes after both commands exist, because SetSpeed uses them.
  SetSpeed(initialGameSpeed);
}

// The scale is changed first, because the commands compare it with the limits when they are asked
// whether they can run.
void GameSpeedController::SetSpeed(float speed) {
  _time->SetTimeScale(speed);
  gameSpeedText->SetText("x" + texts::Number(speed, 3));
  _increaseSpeedCommand->EmitCanExecuteChanged();
  _decreaseSpeedCommand->EmitCanExecuteChanged();
}

void GameSpeedController::ShowFrame(float) {
  const Input& input = Input::Current();
  // If both keys are released in the same frame, only the increase takes effect.
  if (input.WasReleased('=')) {
    _increaseSpeedCommand->ExecuteIfPossible();
  } else if (input.WasReleased('-')) {
    _decreaseSpeedCommand->ExecuteIfPossible();
  }
}

PauseGameManager::PauseGameManager(ITime& time, bool mayStop) : _time(time), _mayStop(mayStop) {
  if (mayStop) time.SetTimeScale(1);
}

// Judges by the time scale rather than by a flag, so a game stopped by other means counts as
// paused too.
bool PauseGameManager::IsGamePaused() const { return _time.TimeScale() < 1e-6f; }

PausableAudioListener::PausableAudioListener(IPauseGameManager& pauseGameManager) {
  Listen(pauseGameManager.GamePaused(), [] { AudioListenerWF().Pause(); });
  Listen(pauseGameManager.GameResumed(), [] { AudioListenerWF().Resume(); });
}

// If the menu paused the battle in the very frame in which the player left, the next scene would otherwise be silent.
PausableAudioListener::~PausableAudioListener() { AudioListenerWF().Resume(); }

void PauseGameManager::PauseGame() {
  // Without the second check, a repeated call would save 0 as the previous scale, and resuming
  // would leave the game stopped. Paused once at 2, it resumes at 2.
  if (!_mayStop || IsGamePaused()) return;
  _prePauseTimeScale = _time.TimeScale();
  _time.SetTimeScale(0);
  _gamePaused.Raise();
}

void PauseGameManager::ResumeGame() {
  if (!_mayStop || !IsGamePaused()) return;
  // Restored before the event, so listeners already find the game running.
  _time.SetTimeScale(_prePauseTimeScale);
  _gameResumed.Raise();
}

}  // namespace warfleet::battle
