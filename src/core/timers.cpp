/*
 * Turns frame times into whole seconds: each update adds to a running total, and listeners are
 * told only when its integer part changes. The countdown also calls its completion function at the
 * end, and the component writes its timer's count into a text.
 */
#include "core/timers.h"

#include "engine/drawing/sprites.h"
#include "engine/objects/component_type.h"

namespace warfleet {

static const RegisterComponents<TimerController> registered;

void Timer::OnUpdate(float timeInS) {
  if (!_timerStarted) return;
  _timeElapsedInS += timeInS;
  const int fullSeconds = static_cast<int>(_timeElapsedInS);
  if (fullSeconds == _timeElapsedInFullS) return;
  _timeElapsedInFullS = fullSeconds;
  _onSecondPassed.Raise({fullSeconds});
}

void Countdown::Start(int durationInS, std::function<void()> onCompletion) {
  _durationInS = durationInS;
  _onCompletion = std::move(onCompletion);
  _timeElapsedInS = 0;
  _timeElapsedInFullS = 0;
  _countdownInProgress = true;
}

void Countdown::OnUpdate(float timeInS) {
  if (!_countdownInProgress) return;
  _timeElapsedInS += timeInS;
  const int fullSeconds = static_cast<int>(_timeElapsedInS);
  if (fullSeconds != _timeElapsedInFullS) {
    _timeElapsedInFullS = fullSeconds;
    // With a duration of 10 and 3.2 seconds elapsed, this raises 7.
    _onSecondPassed.Raise({_durationInS - fullSeconds});
  }

  // A listener may have cancelled or restarted the countdown.
  if (!_countdownInProgress || _timeElapsedInS < static_cast<float>(_durationInS)) return;
  // Cleared before the call, so that a countdown started by the callback stays in progress.
  _countdownInProgress = false;
  const std::function<void()> onCompletion = _onCompletion;  // copied, because the call may start another countdown
  onCompletion();
}

void TimerController::Initialise(std::string prefix, std::string suffix) {
  GameObject().SetActive(true);
  WorldText& text = GameObject().Get<WorldText>();
  const auto show = [=, &text](const TimerEventArgs& args) {
    text.text = prefix + std::to_string(args.SecondsElapsed) + suffix;
  };
  show({0});
  // Drops the listener of an earlier call, which would still write the old prefix and suffix.
  StopListening();
  Listen(_timer.OnSecondPassed(), show);
}

}  // namespace warfleet
