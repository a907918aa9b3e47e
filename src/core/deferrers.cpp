#include "core/deferrers.h"

#include "engine/component_type.h"
#include "engine/scene.h"

namespace warfleet {

static const RegisterComponents<TimeScaleDeferrer, RealTimeDeferrer, CoroutineStarter> registered;

// The scene asks for one life; a deferred action of someone else hangs on that of the deferrer too.
static auto WhileAlive(const TaskOwner& deferrer, std::function<void()> action) {
  return [live = deferrer.TasksLive(), action = std::move(action)] {
    if (*live) action();
  };
}

void TimeScaleDeferrer::Defer(std::function<void()> action, float delayInS) {
  GetScene().Defer(*this, delayInS, std::move(action));
}
void TimeScaleDeferrer::Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) {
  GetScene().Defer(owner, delayInS, WhileAlive(*this, std::move(action)));
}

void RealTimeDeferrer::Defer(std::function<void()> action, float delayInS) {
  GetScene().DeferReal(*this, delayInS, std::move(action));
}
void RealTimeDeferrer::Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) {
  GetScene().DeferReal(owner, delayInS, WhileAlive(*this, std::move(action)));
}

void CoroutineStarter::StartRoutine(std::function<bool()> step) {
  if (step()) _routines.push_back(std::make_shared<std::function<bool()>>(std::move(step)));
}

void CoroutineStarter::SimulateFrame(float) {
  // A step may start others, or switch this object off.
  for (const auto& routine : std::vector(_routines)) {
    if (!(*routine)()) std::erase(_routines, routine);
    if (!IsActiveAndEnabled()) return;
  }
}

void Debouncer::Debounce(std::function<void()> action) {
  if (_time.TimeSinceGameStartInS() - _lastChangeTimestamp < _debounceTimeInS) return;
  action();
  _lastChangeTimestamp = _time.TimeSinceGameStartInS();
}

void DeferredDebouncer::Debounce(std::function<void()> action) {
  _latest = std::make_shared<std::function<void()>>(std::move(action));
  // Only the check of the last request still finds its action: the others have been replaced.
  _deferrer.Defer(
      [latest = std::weak_ptr(_latest)] {
        if (const auto action = latest.lock()) (*action)();
      },
      _debounceTimeInS);
}

}  // namespace warfleet
