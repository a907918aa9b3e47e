// The game's view of time: how fast it runs, how long a frame took, how late it is.
#pragma once

#include "engine/clock.h"

namespace warfleet {

class IDeltaTimeProvider {
 public:
  virtual ~IDeltaTimeProvider() = default;
  virtual float DeltaTime() const = 0;  // game seconds of this frame; 0 while time stands still
};

// The clock of whoever compares points in time. Which one is handed out decides whether a pause counts.
class ITimeSinceGameStartProvider {
 public:
  virtual ~ITimeSinceGameStartProvider() = default;
  virtual float TimeSinceGameStartInS() const = 0;
};

class ITime : public virtual IDeltaTimeProvider {
 public:
  // 1 is normal speed, 0 a pause. The physics step grows and shrinks with it, so that fast forward costs no more steps.
  virtual float TimeScale() const = 0;
  virtual void SetTimeScale(float timeScale) = 0;
  virtual float TimeSinceGameStartInS() const = 0;
  virtual float UnscaledTimeSinceGameStartInS() const = 0;
  virtual float UnscaledDeltaTime() const = 0;
  virtual const ITimeSinceGameStartProvider& TimeSinceGameStartProvider() const = 0;
  virtual const ITimeSinceGameStartProvider& RealTimeSinceGameStartProvider() const = 0;
};

class TimeSinceGameStartProvider final : public ITimeSinceGameStartProvider {
 public:
  explicit TimeSinceGameStartProvider(const ITime& time) : _time(time) {}
  float TimeSinceGameStartInS() const override { return _time.TimeSinceGameStartInS(); }

 private:
  const ITime& _time;
};

class RealTimeSinceGameStartProvider final : public ITimeSinceGameStartProvider {
 public:
  explicit RealTimeSinceGameStartProvider(const ITime& time) : _time(time) {}
  float TimeSinceGameStartInS() const override { return _time.UnscaledTimeSinceGameStartInS(); }

 private:
  const ITime& _time;
};

// Reads a scene's clock. Make it while the clock runs at normal speed: it takes the usual physics step from there.
class TimeWF final : public ITime {
 public:
  explicit TimeWF(Clock& clock) : _clock(clock), _defaultStepLength(clock.StepLength()) {}

  float DeltaTime() const override { return _clock.DeltaTime(); }
  float TimeScale() const override { return _clock.TimeScale(); }
  void SetTimeScale(float timeScale) override {
    _clock.SetTimeScale(timeScale);
    _clock.SetStepLength(_defaultStepLength * _clock.TimeScale());
  }
  float TimeSinceGameStartInS() const override { return static_cast<float>(_clock.Time()); }
  float UnscaledTimeSinceGameStartInS() const override { return static_cast<float>(_clock.UnscaledTime()); }
  float UnscaledDeltaTime() const override { return _clock.UnscaledDeltaTime(); }
  const ITimeSinceGameStartProvider& TimeSinceGameStartProvider() const override { return _gameTime; }
  const ITimeSinceGameStartProvider& RealTimeSinceGameStartProvider() const override { return _realTime; }

  // The clock by which all scenes of the game run.
  static ITime& Instance();

 private:
  Clock& _clock;
  const float _defaultStepLength;
  const warfleet::TimeSinceGameStartProvider _gameTime{*this};
  const warfleet::RealTimeSinceGameStartProvider _realTime{*this};
};

}  // namespace warfleet
