/*
 * Calls subscribers from the frame loop, each at its own period. Subscribe and Unsubscribe only
 * queue a change; ShowFrame applies the queue in order and then makes the calls that are due. So a
 * callback can ask for changes while the list is being walked without shifting it.
 */
#include "network/meeting/update_runner.h"

#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet::network {

static const RegisterComponents<UpdateRunner> registered;

std::vector<UpdateRunner::Subscriber>::iterator UpdateRunner::Find(const Callback& callback) {
  return std::ranges::find_if(_subscribers, [&](const Subscriber& other) { return other.call == callback; });
}

void UpdateRunner::Subscribe(Callback onUpdate, float updatePeriod) {
  if (!onUpdate || Find(onUpdate) != _subscribers.end()) return;
  _pending.push_back([this, onUpdate, updatePeriod] {
    // Checked again, since two requests for the same callback within one frame both pass the check
    // above.
    if (Find(onUpdate) == _subscribers.end()) _subscribers.push_back({onUpdate, updatePeriod});
  });
}

void UpdateRunner::Unsubscribe(Callback onUpdate) {
  _pending.push_back([this, onUpdate] {
    std::erase_if(_subscribers, [&](const Subscriber& other) { return other.call == onUpdate; });
  });
}

void UpdateRunner::ShowFrame(float deltaTime) {
  while (!_pending.empty()) {
    const std::function<void()> change = std::move(_pending.front());
    _pending.pop_front();
    change();
  }
  const double now = GetScene().GetClock().Time();
  for (size_t i = 0; i < _subscribers.size(); ++i) {
    if (now < _subscribers[i].nextCallTime) continue;
    // Set before the call, which may empty the list. With a period of 1, a call at 5.3 makes the
    // next one due at 6.3, so missed calls aren't made up for.
    _subscribers[i].nextCallTime = now + _subscribers[i].period;
    _subscribers[i].call(deltaTime);  // may end the search or match, which empties the list and ends this loop
  }
}

void UpdateRunner::Clear() {
  _pending.clear();
  _subscribers.clear();
}

void UpdateRunner::DestroyNetworkObject() {
  Clear();
  GameObject().Remove();
}

}  // namespace warfleet::network
