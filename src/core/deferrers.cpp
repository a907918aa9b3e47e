#include "core/deferrers.h"

#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<TimeScaleDeferrer, RealTimeDeferrer, CoroutineStarter> registered;

// The scene drops an action if its owner has gone. This wrapper also drops the action if the deferrer has gone.
static auto WhileAlive(const TaskOwner& deferrer, std::function<void()> action) {
  return [live = deferrer.AliveFlag(), action = std::move(action)] {
    if (*live) action();
  };
}

void TimeScaleDeferrer::Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) {
  GetScene().Defer(owner, delayInS, WhileAlive(*this, std::move(action)));
}

void RealTimeDeferrer::Defer(const TaskOwner& owner, std::function<void()> action, float delayInS) {
  GetScene().DeferReal(owner, delayInS, WhileAlive(*this, std::move(action)));
}

void CoroutineStarter::StartRoutine(std::function<bool()> step) {
  if (step()) _routines.push_back(std::make_shared<std::function<bool()>>(std::move(step)));
}

void CoroutineStarter::SimulateFrame(float) {
  // Iterates over a copy, because a step may start another routine or deactivate this object.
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
  EndTasks();  // drops the earlier requests
  _deferrer.Defer(*this, std::move(action), _debounceTimeInS);
}

}  // namespace warfleet
