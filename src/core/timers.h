// Counts seconds up or down for whoever feeds it with time.
#pragma once

#include <functional>
#include <string>

#include "engine/base/event.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

struct TimerEventArgs {
  int SecondsElapsed;
};

// Tells of each new whole second, of several that passed together only the last. Stopped and started again, it goes on.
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

// Shows the seconds of a timer as a text in the world, on whose object it stands.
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
