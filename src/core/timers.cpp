#include "core/timers.h"

#include "engine/drawing/sprites.h"
#include "engine/objects/component_type.h"

namespace warfleet {

static const RegisterComponents<TimerController> registered;

void Timer::OnUpdate(float timeInS) {
  if (!_timerStarted) return;
  _timeElapsedInS += timeInS;
  const int whole = static_cast<int>(_timeElapsedInS);
  if (whole == _timeElapsedInFullS) return;
  _timeElapsedInFullS = whole;
  _onSecondPassed.Raise({whole});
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
  const int whole = static_cast<int>(_timeElapsedInS);
  if (whole != _timeElapsedInFullS) {
    _timeElapsedInFullS = whole;
    _onSecondPassed.Raise({_durationInS - whole});
  }
  // A listener may have cancelled it, or started it anew.
  if (!_countdownInProgress || _timeElapsedInS < static_cast<float>(_durationInS)) return;
  _countdownInProgress = false;
  const std::function<void()> onCompletion = _onCompletion;  // which may start the next countdown
  onCompletion();
}

void TimerController::Initialise(std::string prefix, std::string suffix) {
  GameObject().SetActive(true);
  WorldText& text = GameObject().Get<WorldText>();
  const auto show = [=, &text](const TimerEventArgs& args) {
    text.text = prefix + std::to_string(args.SecondsElapsed) + suffix;
  };
  show({0});
  StopListening();
  Listen(_timer.OnSecondPassed(), show);
}

}  // namespace warfleet
