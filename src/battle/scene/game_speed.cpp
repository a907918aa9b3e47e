#include "battle/scene/game_speed.h"

#include "core/time.h"
#include "engine/component_type.h"
#include "engine/fields.h"

namespace warfleet::battle {

static const RegisterComponents<GameSpeedButton, SpeedPanelController> registered;

void GameSpeedButton::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("timeScale", timeScale).Within(0, 100);
}

void GameSpeedButton::Initialise(ISingleSoundPlayer& soundPlayer, IBroadcastingFilter& shouldBeEnabledFilter, ITime& time) {
  CanvasGroupButton::Initialise(soundPlayer);
  _time = &time;
  SetIsSelected(false);
  _isEnabledToggler = std::make_unique<ui::FilterToggler>(shouldBeEnabledFilter, std::vector<ui::ITogglable*>{this});
}

void GameSpeedButton::SetIsSelected(bool isSelected) {
  _isSelected = isSelected;
  ClickableTogglable::SetIsSelected(isSelected);
  _time->SetTimeScale(isSelected ? timeScale : DEFAULT_TIME_SCALE);
}

ToggleButtonGroup::ToggleButtonGroup(const std::vector<IGameSpeedButton*>& buttons, IGameSpeedButton& defaultButton) : _defaultButton(defaultButton) {
  for (IGameSpeedButton* button : buttons) Listen(button->Clicked(), [this, button] { SetSelectedButton(button); });
  SelectDefaultButton();
}

void ToggleButtonGroup::SetSelectedButton(IGameSpeedButton* button) {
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

void SpeedPanelController::Initialise(ISingleSoundPlayer& soundPlayer, IBroadcastingFilter& shouldBeEnabledFilter, ITime& time, GameMode mode) {
  const std::vector<GameSpeedButton*> buttons{slowMotion, normalSpeed, fastForward, pause};
  for (GameSpeedButton* button : buttons) button->Initialise(soundPlayer, shouldBeEnabledFilter, time);
  pause->GameObject().SetActive(mode == GameMode::Skirmish);  // elsewhere the menu and the keyboard stop the battle
  _group = std::make_unique<ToggleButtonGroup>(std::vector<IGameSpeedButton*>(buttons.begin(), buttons.end()), *normalSpeed);
}

HighlightArgs SpeedPanelController::CreateHighlightArgs(IHighlightArgsFactory& factory) {
  return factory.CreateForOnCanvasObject(ui::Rect::Of(GameObject()), 1);
}

PauseGameManager::PauseGameManager(ITime& time) : _time(time) { time.SetTimeScale(1); }

bool PauseGameManager::IsGamePaused() const { return _time.TimeScale() < 1e-6f; }

void PauseGameManager::PauseGame() {
  if (IsGamePaused()) return;
  _prePauseTimeScale = _time.TimeScale();
  _time.SetTimeScale(0);
  _gamePaused.Raise();
}

void PauseGameManager::ResumeGame() {
  if (!IsGamePaused()) return;
  _time.SetTimeScale(_prePauseTimeScale);
  _gameResumed.Raise();
}

}  // namespace warfleet::battle
