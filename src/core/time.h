// The game's clock: its speed, the length of a frame, and the time since the start.
#pragma once

#include "engine/base/clock.h"

namespace warfleet {

class ITime;

// The time since the game started, either in game time, which stops during a pause, or in real time.
class ITimeSinceGameStartProvider {
 public:
  virtual ~ITimeSinceGameStartProvider() = default;
  virtual float TimeSinceGameStartInS() const = 0;
};

class TimeSinceGameStartProvider final : public ITimeSinceGameStartProvider {
 public:
  explicit TimeSinceGameStartProvider(const ITime& time) : _time(time) {}
  float TimeSinceGameStartInS() const override;

 private:
  const ITime& _time;
};

class RealTimeSinceGameStartProvider final : public ITimeSinceGameStartProvider {
 public:
  explicit RealTimeSinceGameStartProvider(const ITime& time) : _time(time) {}
  float TimeSinceGameStartInS() const override;

 private:
  const ITime& _time;
};

// Wraps a scene's clock.
class ITime final {
 public:
  explicit ITime(Clock& clock) : _clock(clock) {}
  ITime(const ITime&) = delete;

  float DeltaTime() const { return _clock.DeltaTime(); }  // in game time; 0 during a pause
  // 1 is normal speed, 0 a pause.
  float TimeScale() const { return _clock.TimeScale(); }
  void SetTimeScale(float timeScale) { _clock.SetTimeScale(timeScale); }
  float TimeSinceGameStartInS() const { return static_cast<float>(_clock.Time()); }
  float UnscaledTimeSinceGameStartInS() const { return static_cast<float>(_clock.UnscaledTime()); }
  float UnscaledDeltaTime() const { return _clock.UnscaledDeltaTime(); }
  const ITimeSinceGameStartProvider& TimeSinceGameStartProvider() const { return _gameTime; }
  const ITimeSinceGameStartProvider& RealTimeSinceGameStartProvider() const { return _realTime; }

  // The clock that all scenes of the game share.
  static ITime& Instance();

 private:
  Clock& _clock;
  const warfleet::TimeSinceGameStartProvider _gameTime{*this};
  const warfleet::RealTimeSinceGameStartProvider _realTime{*this};
};
using TimeWF = ITime;

inline float TimeSinceGameStartProvider::TimeSinceGameStartInS() const { return _time.TimeSinceGameStartInS(); }
inline float RealTimeSinceGameStartProvider::TimeSinceGameStartInS() const {
  return _time.UnscaledTimeSinceGameStartInS();
}

}  // namespace warfleet
