// Events: raised by their owner, handled by subscribers.
#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace warfleet {

struct NoArgs {};

// Keeps a handler subscribed to an event for as long as this object lives.
class [[nodiscard]] Subscription {
 public:
  Subscription() = default;
  explicit Subscription(std::shared_ptr<bool> live);
  Subscription(Subscription&&) noexcept;
  Subscription& operator=(Subscription&& other) noexcept;
  ~Subscription();

  void End();
  bool IsLive() const { return _live && *_live; }

 private:
  std::shared_ptr<bool> _live;
};

namespace detail {

// The subscribers of an event, independent of the type of its arguments. Most source files subscribe to events, so only
// the call of the handler is a template, which keeps builds fast.
class Hooks {
 public:
  Hooks();
  ~Hooks();
  Hooks(const Hooks&) = delete;
  Hooks& operator=(const Hooks&) = delete;

  Subscription Add(std::function<void(const void*)> call);
  void Call(const void* args) const {
    if (_hooks) CallAll(args);
  }
  bool HasListeners() const;
  void End();

 private:
  struct Hook;
  using List = std::vector<std::shared_ptr<Hook>>;
  void CallAll(const void* args) const;
  std::shared_ptr<List> _hooks;
};

}  // namespace detail

// `Raise` calls the handlers in the order of subscription, but skips those that are added or unsubscribed meanwhile.
// Handlers may subscribe, end subscriptions, raise the event again or even destroy it.
template <class Args = NoArgs>
class Event {
 public:
  Event() = default;
  // A copy starts without subscribers.
  Event(const Event&) {}
  Event& operator=(const Event&) { return *this; }

  template <class Handler>
  Subscription Subscribe(Handler handler) const {
    return _hooks.Add([handler = std::move(handler)](const void* args) mutable {
      if constexpr (std::is_invocable_v<Handler&, const Args&>) {
        handler(*static_cast<const Args*>(args));
      } else {
        handler();
      }
    });
  }
  void Raise(const Args& args = {}) { _hooks.Call(&args); }
  bool HasListeners() const { return _hooks.HasListeners(); }
  // Ends all subscriptions. Call this when the event will never be raised again.
  void End() { _hooks.End(); }

 private:
  mutable detail::Hooks _hooks;
};

// Base class for objects that subscribe to events until they are destroyed.
class Listener {
 public:
  Listener();
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;
  virtual ~Listener();

 protected:
  template <class Args, class Handler>
  void Listen(const Event<Args>& event, Handler handler) {
    Keep(event.Subscribe(std::move(handler)));
  }
  void StopListening();

 private:
  void Keep(Subscription subscription);
  std::vector<Subscription> _subscriptions;
};

}  // namespace warfleet
