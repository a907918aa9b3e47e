// Controls how fast a battle runs: the speed buttons, one of which is always selected, and the pause.
#pragma once

#include "battle/scene/i_battle_scene.h"
#include "ui/buttons.h"

namespace warfleet {
class ITime;
}

namespace warfleet::battle {

class GameSpeedButton final : public ui::CanvasGroupButton, public virtual IGameSpeedButton {
 public:
  static constexpr float DEFAULT_TIME_SCALE = 1;
  bool isKeyOnly = false;  // can only be selected by hotkey, and is hidden until then

  void AddFields(Fields& fields) override;
  using CanvasGroupButton::Initialise;
  void Initialise(ISingleSoundPlayer& soundPlayer, IBroadcastingFilter& shouldBeEnabledFilter, ITime* time);
  // Doesn't depend on whether the button is visible, because the pause button may be hidden.
  bool IsSelected() const override { return _isSelected; }
  void SetIsSelected(bool isSelected) override;
  void TriggerClick() override { ClickableTogglable::TriggerClick(); }

 private:
  float timeScale = DEFAULT_TIME_SCALE;
  bool _isSelected = false;
  ITime* _time = nullptr;
  std::unique_ptr<ui::FilterToggler> _isEnabledToggler;
};

class ToggleButtonGroup final : public IToggleButtonGroup, public Listener {
 public:
  ToggleButtonGroup(const std::vector<IGameSpeedButton*>& buttons, IGameSpeedButton& defaultButton);
  IGameSpeedButton* SelectedButton() const { return _selectedButton; }
  void SetSelectedButton(IGameSpeedButton* button);
  void SelectDefaultButton() override { SetSelectedButton(&_defaultButton); }

 private:
  IGameSpeedButton& _defaultButton;
  IGameSpeedButton* _selectedButton = nullptr;
};

class SpeedPanelController final : public Component, public virtual ISpeedComponents, public virtual IHighlightable {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ISingleSoundPlayer& soundPlayer, IBroadcastingFilter& shouldBeEnabledFilter, ITime& time,
                  GameMode mode);

  HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& factory) override;
  IHighlightable& SpeedButtonPanel() const override { return const_cast<SpeedPanelController&>(*this); }
  IToggleButtonGroup& SpeedButtonGroup() const override { return *_group; }
  IGameSpeedButton& PauseButton() const override { return *pause; }
  IGameSpeedButton& SlowMotionButton() const override { return *slowMotion; }
  IGameSpeedButton& NormalSpeedButton() const override { return *normalSpeed; }
  IGameSpeedButton& FastForwardButton() const override { return *fastForward; }

 private:
  GameSpeedButton *slowMotion = nullptr, *normalSpeed = nullptr, *fastForward = nullptr, *pause = nullptr;
  std::unique_ptr<ToggleButtonGroup> _group;
};

// For developers' scenes: doubles or halves the speed with two buttons, or with the keys = and -.
class GameSpeedController final : public Component {
 public:
  static constexpr float DEFAULT_MAX_GAME_SPEED = 4, DEFAULT_MIN_GAME_SPEED = 0.125f, SPEED_CHANGE_FACTOR = 2;

  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;

 private:
  void SetSpeed(float speed);
  ui::Text* gameSpeedText = nullptr;
  ui::ButtonController *increaseSpeedButton = nullptr, *decreaseSpeedButton = nullptr;
  float initialGameSpeed = 1, maxSpeed = DEFAULT_MAX_GAME_SPEED, minSpeed = DEFAULT_MIN_GAME_SPEED;
  ITime* _time = nullptr;
  ICommand *_increaseSpeedCommand = nullptr, *_decreaseSpeedCommand = nullptr;
};

class PauseGameManager final : public IPauseGameManager {
 public:
  explicit PauseGameManager(ITime& time, bool mayStop = true);  // mayStop: false in a match, which can't be paused
  bool IsGamePaused() const;
  const Event<>& GamePaused() const override { return _gamePaused; }
  const Event<>& GameResumed() const override { return _gameResumed; }
  void PauseGame() override;
  void ResumeGame() override;

 private:
  ITime& _time;
  const bool _mayStop;
  float _prePauseTimeScale = 0;
  Event<> _gamePaused, _gameResumed;
};

// Pauses all sounds while the game is paused.
class PausableAudioListener final : public Listener {
 public:
  explicit PausableAudioListener(IPauseGameManager& pauseGameManager);
  ~PausableAudioListener() override;
};

}  // namespace warfleet::battle
