// Counts seconds up or down for whoever feeds it with time.
#pragma once

#include <functional>
#include <string>

#include "engine/event.h"
#include "engine/scene_object.h"

namespace warfleet {

struct TimerEventArgs {
  int SecondsElapsed;
};

class ITimer {
 public:
  virtual ~ITimer() = default;
  virtual bool IsRunning() const = 0;
  virtual const Event<TimerEventArgs>& OnSecondPassed() const = 0;
  virtual void Start() = 0;
  virtual void Stop() = 0;
  virtual void OnUpdate(float timeInS) = 0;
};

// Tells of each new whole second, of several that passed together only the last. Stopped and started again, it goes on.
class Timer final : public ITimer {
 public:
  bool IsRunning() const override { return _timerStarted; }
  const Event<TimerEventArgs>& OnSecondPassed() const override { return _onSecondPassed; }
  void Start() override { _timerStarted = true; }
  void Stop() override { _timerStarted = false; }
  void OnUpdate(float timeInS) override;

 private:
  float _timeElapsedInS = 0;
  int _timeElapsedInFullS = 0;
  bool _timerStarted = false;
  Event<TimerEventArgs> _onSecondPassed;
};

struct CountdownEventArgs {
  int SecondsRemaining;
};

class ICountdown {
 public:
  virtual ~ICountdown() = default;
  virtual const Event<CountdownEventArgs>& OnSecondPassed() const = 0;
  virtual void Start(int durationInS, std::function<void()> onCompletion) = 0;
  virtual void Cancel() = 0;
  virtual void OnUpdate(float timeInS) = 0;
};

class Countdown final : public ICountdown {
 public:
  const Event<CountdownEventArgs>& OnSecondPassed() const override { return _onSecondPassed; }
  void Start(int durationInS, std::function<void()> onCompletion) override;
  void Cancel() override { _countdownInProgress = false; }
  void OnUpdate(float timeInS) override;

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
