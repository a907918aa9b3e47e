// Doing things later, or less often than asked.
#pragma once

#include <functional>

#include "core/time.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

class IDeferrer {
 public:
  virtual ~IDeferrer() = default;
  // Once, in a later frame, even without any delay. It lapses when its owner has gone by then, or returned to its pool.
  virtual void Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) = 0;
};

// In game time: a pause holds it up. What it has been asked to do lapses when its object is switched off or removed.
class TimeScaleDeferrer final : public Component, public IDeferrer {
 public:
  void Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) override;
  void OnSwitchedOff() override { EndLife(); }
};

// In real time, through every pause.
class RealTimeDeferrer final : public Component, public IDeferrer {
 public:
  void Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) override;
  void OnSwitchedOff() override { EndLife(); }
};

class IDeferrerProvider final {
 public:
  IDeferrerProvider(IDeferrer& deferrer, IDeferrer& realTimeDeferrer)
      : _deferrer(deferrer), _realTimeDeferrer(realTimeDeferrer) {}
  IDeferrer& Deferrer() const { return _deferrer; }
  IDeferrer& RealTimeDeferrer() const { return _realTimeDeferrer; }

 private:
  IDeferrer& _deferrer;
  IDeferrer& _realTimeDeferrer;
};
using DeferrerProvider = IDeferrerProvider;

// Always the same delay.
class IConstantDeferrer {
 public:
  virtual ~IConstantDeferrer() = default;
  virtual void Defer(const TaskOwner& owner, std::function<void()> action) = 0;
};

class ConstantDeferrer final : public IConstantDeferrer {
 public:
  ConstantDeferrer(IDeferrer& deferrer, float delayInS) : _deferrer(deferrer), _delayInS(delayInS) {}
  void Defer(const TaskOwner& owner, std::function<void()> action) override {
    _deferrer.Defer(owner, std::move(action), _delayInS);
  }

 private:
  IDeferrer& _deferrer;
  const float _delayInS;
};

// At once.
class DummyConstantDeferrer final : public IConstantDeferrer {
 public:
  void Defer(const TaskOwner&, std::function<void()> action) override { action(); }
};

// Runs work that goes on from frame to frame, for those who are no components.
class ICoroutineStarter {
 public:
  virtual ~ICoroutineStarter() = default;
  // The first step is taken at once, the others one a frame, until a step answers false.
  virtual void StartRoutine(std::function<bool()> step) = 0;
};

class CoroutineStarter final : public Component, public ICoroutineStarter {
 public:
  void StartRoutine(std::function<bool()> step) override;
  void SimulateFrame(float deltaTime) override;
  void OnSwitchedOff() override { _routines.clear(); }

 private:
  std::vector<std::shared_ptr<std::function<bool()>>> _routines;
};

class IDebouncer {
 public:
  virtual ~IDebouncer() = default;
  virtual void Debounce(std::function<void()> action) = 0;
};

// Does the first of several quick requests and drops the rest.
class Debouncer final : public IDebouncer {
 public:
  Debouncer(const ITimeSinceGameStartProvider& time, float debounceTimeInS)
      : _time(time), _debounceTimeInS(debounceTimeInS) {}
  void Debounce(std::function<void()> action) override;

 private:
  const ITimeSinceGameStartProvider& _time;
  const float _debounceTimeInS;
  float _lastChangeTimestamp = std::numeric_limits<float>::lowest();
};

// Does the last of several quick requests, once no more have come for a while.
class DeferredDebouncer final : public IDebouncer, public TaskOwner {
 public:
  DeferredDebouncer(IDeferrer& deferrer, float debounceTimeInS)
      : _deferrer(deferrer), _debounceTimeInS(debounceTimeInS) {}
  void Debounce(std::function<void()> action) override;

 private:
  IDeferrer& _deferrer;
  const float _debounceTimeInS;
};

}  // namespace warfleet
