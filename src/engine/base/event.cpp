#include "engine/base/event.h"

namespace warfleet {

Subscription::Subscription(std::shared_ptr<bool> live) : _live(std::move(live)) {}
Subscription::Subscription(Subscription&&) noexcept = default;
Subscription& Subscription::operator=(Subscription&& other) noexcept {
  End();
  _live = std::move(other._live);
  return *this;
}
Subscription::~Subscription() { End(); }

void Subscription::End() {
  if (_live) *_live = false;
  _live.reset();
}

namespace detail {

struct Hooks::Hook {
  explicit Hook(std::function<void(const void*)> handler) : call(std::move(handler)) {}
  bool live = true;
  std::function<void(const void*)> call;
};

// Removes the handlers whose subscriptions have ended.
static void RemoveEnded(auto& hooks) {
  std::erase_if(hooks, [](const auto& hook) { return !hook->live; });
}

// Whether the handlers are being called: each call that is still running shares ownership of their list.
static bool IsBeingRaised(const auto& hooks) { return hooks.use_count() > 1; }

Hooks::Hooks() = default;
Hooks::~Hooks() = default;

Subscription Hooks::Add(std::function<void(const void*)> call) {
  if (!_hooks) _hooks = std::make_shared<List>();
  if (!IsBeingRaised(_hooks)) RemoveEnded(*_hooks);
  const std::shared_ptr<Hook> hook = std::make_shared<Hook>(std::move(call));
  _hooks->push_back(hook);
  return Subscription(std::shared_ptr<bool>(hook, &hook->live));
}

// Skips handlers that are added during the calls, or whose subscriptions end before their turn.
static void CallEach(const auto& hooks, const void* args) {
  const size_t count = hooks.size();
  for (size_t i = 0; i < count; ++i) {
    const auto& hook = *hooks[i];
    if (hook.live) hook.call(args);
  }
}

void Hooks::CallAll(const void* args) const {
  if (_hooks->empty()) return;
  // If the list is already shared, an outer call is still running. Check this before sharing the list again.
  const bool isNested = IsBeingRaised(_hooks);
  const std::shared_ptr<List> hooks = _hooks;  // keeps the list alive, because a handler may destroy the event
  CallEach(*hooks, args);
  if (isNested) return;  // the outer call is still going through the list
  RemoveEnded(*hooks);   // frees their memory now, because an event like "destroyed" is never raised again
  if (hooks->empty()) hooks->shrink_to_fit();
}

bool Hooks::HasListeners() const {
  return _hooks && std::any_of(_hooks->begin(), _hooks->end(), [](const auto& hook) { return hook->live; });
}

void Hooks::End() {
  if (!_hooks) return;
  for (const auto& hook : *_hooks) hook->live = false;
  _hooks.reset();
}

}  // namespace detail

Listener::Listener() = default;
Listener::~Listener() = default;
void Listener::StopListening() { _subscriptions.clear(); }
void Listener::Keep(Subscription subscription) {
  const bool isFull = _subscriptions.size() == _subscriptions.capacity();
  if (isFull) std::erase_if(_subscriptions, [](const Subscription& old) { return !old.IsLive(); });
  _subscriptions.push_back(std::move(subscription));
}

}  // namespace warfleet
