// Game time and real time. The time scale sets the pace of game time: 0 pauses it, 4 is fast forward.
#pragma once

#include <utility>

namespace warfleet {

class Clock {
 public:
  float TimeScale() const { return _timeScale; }
  void SetTimeScale(float scale) { _timeScale = scale < 0 ? 0 : scale; }

  // Length of a physics step in game seconds; 0 during a pause. Fast forward makes steps longer, not more frequent.
  float StepLength() const { return UsualStepLength * _timeScale; }

  // Length of the current frame or, during a physics step, of that step, in game seconds.
  float DeltaTime() const { return _inStep ? StepLength() : _deltaTime; }
  float UnscaledDeltaTime() const { return _unscaledDeltaTime; }
  // Seconds from the start to the current frame, in game time and in real time. Neither includes missed time.
  double Time() const { return _time; }
  double UnscaledTime() const { return _unscaledTime; }
  // Real time in seconds that was skipped before this frame, because the device was asleep or too slow.
  double MissedTime() const { return _missedTime; }
  void AddMissedTime(double realSeconds) { _missedNow += realSeconds; }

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
