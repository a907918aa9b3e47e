/*
 * Keeps handlers in a shared list and lets each be ended on its own. Adding a handler returns a
 * Subscription that shares the handler's live flag. Ending it clears the flag but leaves the list
 * alone: a raise skips such handlers, and the next addition removes them.
 */
#include "engine/event.h"

#include "engine/recycled.h"

namespace warfleet {

Subscription::Subscription(std::shared_ptr<bool> live) : _live(std::move(live)) {}
Subscription::Subscription(Subscription&&) noexcept = default;
Subscription& Subscription::operator=(Subscription&& other) noexcept {
  // Ends the subscription held so far; otherwise its handler would stay live with nothing left
  // here to end it.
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

Hooks::Hooks() = default;
Hooks::~Hooks() = default;

// The list to change is the one at hand, cleared of ended handlers, or a copy while a raise walks it.
Subscription Hooks::Add(std::function<void(const void*)> call) {
  if (!_hooks) {
    _hooks = std::make_shared<List>();
  } else if (_hooks.use_count() > 1) {
    _hooks = std::make_shared<List>(*_hooks);
  }
  std::erase_if(*_hooks, [](const auto& hook) { return !hook->live; });
  const std::shared_ptr<Hook> hook = std::allocate_shared<Hook>(Recycled<Hook>(), std::move(call));
  _hooks->push_back(hook);
  // The pointer leads to the flag but owns the whole hook, so the flag stays valid after the hook
  // has left the list.
  return Subscription(std::shared_ptr<bool>(hook, &hook->live));
}

void Hooks::CallAll(const void* args) const {
  if (_hooks->empty()) return;
  // This second reference makes Add copy the list instead of changing the one walked here.
  const std::shared_ptr<const List> hooks = _hooks;
  for (const std::shared_ptr<Hook>& hook : *hooks) {
    if (hook->live) hook->call(args);
  }
}

bool Hooks::HasListeners() const {
  return _hooks && std::any_of(_hooks->begin(), _hooks->end(), [](const auto& hook) { return hook->live; });
}

}  // namespace detail

Listener::Listener() = default;
Listener::~Listener() = default;
void Listener::StopListening() { _subscriptions.clear(); }
void Listener::Keep(Subscription subscription) { _subscriptions.push_back(std::move(subscription)); }

}  // namespace warfleet
