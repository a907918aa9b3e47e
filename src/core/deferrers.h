// Runs actions later, or less often than requested.
#pragma once

#include <functional>

#include "core/time.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

class IDeferrer {
 public:
  virtual ~IDeferrer() = default;
  // Runs the action once, in a later frame even if the delay is 0. The action is dropped if its owner has been
  // destroyed or returned to its pool by then.
  virtual void Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) = 0;
};

// Measures delays in game time, which stops during a pause. Drops its pending actions when its object is deactivated or
// removed.
class TimeScaleDeferrer final : public Component, public IDeferrer {
 public:
  void Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) override;
  void OnSwitchedOff() override { EndLife(); }
};

// Measures delays in real time, which continues during a pause.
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

// Defers every action by the same delay.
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

// Runs actions immediately.
class DummyConstantDeferrer final : public IConstantDeferrer {
 public:
  void Defer(const TaskOwner&, std::function<void()> action) override { action(); }
};

// Runs work that is spread over several frames, on behalf of classes that aren't components.
class ICoroutineStarter {
 public:
  virtual ~ICoroutineStarter() = default;
  // Calls `step` immediately, then once per frame until it returns false.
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

// Runs the first of several requests in quick succession and drops the others.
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

// Runs only the last of several requests in quick succession, once `debounceTimeInS` has passed without another.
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
