// Events: raised by their owner, heard by whoever subscribes.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/recycled.h"

namespace warfleet {

struct NoArgs {};

// Keeps one handler subscribed for as long as it lives.
class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::shared_ptr<bool> live) : _live(std::move(live)) {}
  Subscription(Subscription&&) noexcept = default;
  Subscription& operator=(Subscription&& other) noexcept {
    End();
    _live = std::move(other._live);
    return *this;
  }
  ~Subscription() { End(); }

  void End() {
    if (_live) *_live = false;
    _live.reset();
  }
  bool IsLive() const { return _live && *_live; }

 private:
  std::shared_ptr<bool> _live;
};

// A raise calls the handlers in the order of subscription, as they stood when it began, except those ended since.
// Handlers may subscribe, end subscriptions and raise again meanwhile: the list is shared with the raise and copied
// before it changes.
template <class Args = NoArgs>
class Event {
 public:
  Event() = default;
  // A copied object is heard by nobody yet.
  Event(const Event&) {}
  Event& operator=(const Event&) { return *this; }

  template <class Handler>
  Subscription Subscribe(Handler handler) const {
    std::shared_ptr<Hook> hook;
    if constexpr (std::is_invocable_v<Handler&, const Args&>) {
      hook = std::allocate_shared<Hook>(Recycled<Hook>(), std::move(handler));
    } else {
      hook = std::allocate_shared<Hook>(Recycled<Hook>(), [handler = std::move(handler)](const Args&) mutable { handler(); });
    }
    Changeable().push_back(hook);
    return Subscription(std::shared_ptr<bool>(hook, &hook->live));
  }

  void Raise(const Args& args = {}) {
    if (!_hooks || _hooks->empty()) return;
    const std::shared_ptr<const std::vector<std::shared_ptr<Hook>>> hooks = _hooks;
    for (const std::shared_ptr<Hook>& hook : *hooks) {
      if (hook->live) hook->call(args);
    }
  }

  bool HasListeners() const {
    return _hooks && std::any_of(_hooks->begin(), _hooks->end(), [](const auto& hook) { return hook->live; });
  }

 private:
  struct Hook {
    explicit Hook(std::function<void(const Args&)> handler) : call(std::move(handler)) {}
    bool live = true;
    std::function<void(const Args&)> call;
  };

  // The list to change: the one at hand, cleared of ended handlers, or a copy while a raise walks it.
  std::vector<std::shared_ptr<Hook>>& Changeable() const {
    if (!_hooks) {
      _hooks = std::make_shared<std::vector<std::shared_ptr<Hook>>>();
    } else if (_hooks.use_count() > 1) {
      _hooks = std::make_shared<std::vector<std::shared_ptr<Hook>>>(*_hooks);
    }
    std::erase_if(*_hooks, [](const auto& hook) { return !hook->live; });
    return *_hooks;
  }

  mutable std::shared_ptr<std::vector<std::shared_ptr<Hook>>> _hooks;
};

// Something that listens to others until it ends.
class Listener {
 public:
  Listener() = default;
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;
  virtual ~Listener() = default;

 protected:
  template <class Args, class Handler>
  void Listen(const Event<Args>& event, Handler handler) {
    _subscriptions.push_back(event.Subscribe(std::move(handler)));
  }
  void StopListening() { _subscriptions.clear(); }

 private:
  std::vector<Subscription> _subscriptions;
};

}  // namespace warfleet
