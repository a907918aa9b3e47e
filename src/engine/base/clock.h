// Game time and real time. Game time runs at a scale: 0 stands still, 4 is fast forward.
#pragma once

#include <utility>

namespace warfleet {

class Clock {
 public:
  float TimeScale() const { return _timeScale; }
  void SetTimeScale(float scale) { _timeScale = scale < 0 ? 0 : scale; }

  // Game seconds that one physics step covers; 0 means that there are none. It grows and shrinks with the time scale,
  // so that fast forward costs no more steps.
  float StepLength() const { return UsualStepLength * _timeScale; }

  // The scaled length of this frame or, within a physics step, of the step.
  float DeltaTime() const { return _inStep ? StepLength() : _deltaTime; }
  float UnscaledDeltaTime() const { return _unscaledDeltaTime; }
  // Seconds since the start as of this frame.
  double Time() const { return _time; }
  double UnscaledTime() const { return _unscaledTime; }
  // Real seconds before this frame that are in none: the device slept, or was too slow.
  double MissedTime() const { return _missedTime; }
  void Miss(double realSeconds) { _missedNow += realSeconds; }

  void BeginFrame(double realSeconds) {
    _unscaledDeltaTime = static_cast<float>(realSeconds);
    _deltaTime = _unscaledDeltaTime * _timeScale;
    _unscaledTime += realSeconds;
    _time += realSeconds * _timeScale;
    _missedTime = std::exchange(_missedNow, 0);
  }
  void SetInStep(bool inStep) { _inStep = inStep; }

 private:
  static constexpr float UsualStepLength = 0.02f;

  float _timeScale = 1;
  float _deltaTime = 0;
  float _unscaledDeltaTime = 0;
  double _time = 0;
  double _unscaledTime = 0;
  double _missedTime = 0, _missedNow = 0;
  bool _inStep = false;
};

}  // namespace warfleet
