// Timers that count seconds up or down. Their owner advances them with `OnUpdate`.
#pragma once

#include <functional>
#include <string>

#include "engine/base/event.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

struct TimerEventArgs {
  int SecondsElapsed;
};

// Counts up and raises an event after each full second. If several seconds pass in one update, only the last one raises
// an event. A stopped timer continues its count when it is started again.
class Timer final {
 public:
  bool IsRunning() const { return _timerStarted; }
  const Event<TimerEventArgs>& OnSecondPassed() const { return _onSecondPassed; }
  void Start() { _timerStarted = true; }
  void Stop() { _timerStarted = false; }
  void OnUpdate(float timeInS);

 private:
  float _timeElapsedInS = 0;
  int _timeElapsedInFullS = 0;
  bool _timerStarted = false;
  Event<TimerEventArgs> _onSecondPassed;
};

struct CountdownEventArgs {
  int SecondsRemaining;
};

class Countdown final {
 public:
  const Event<CountdownEventArgs>& OnSecondPassed() const { return _onSecondPassed; }
  void Start(int durationInS, std::function<void()> onCompletion);
  void Cancel() { _countdownInProgress = false; }
  void OnUpdate(float timeInS);

 private:
  float _timeElapsedInS = 0;
  int _timeElapsedInFullS = 0;
  int _durationInS = 0;
  std::function<void()> _onCompletion;
  bool _countdownInProgress = false;
  Event<CountdownEventArgs> _onSecondPassed;
};

// Shows the seconds of a timer in the WorldText of the same object.
class TimerController final : public Component {
 public:
  void Initialise(std::string prefix, std::string suffix);
  void Begin() { _timer.Start(); }
  void Stop() { _timer.Stop(); }
  bool IsRunning() const { return _timer.IsRunning(); }
  void ShowFrame(float deltaTime) override { _timer.OnUpdate(deltaTime); }

 private:
  Timer _timer;
};

}  // namespace warfleet
