// Events: raised by their owner, heard by whoever subscribes.
#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace warfleet {

struct NoArgs {};

// Keeps one handler subscribed for as long as it lives.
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

// Who listens to an event, whatever it tells. Most sources subscribe to something, so only a handler's call is a
// template.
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

// A raise calls the handlers in the order of subscription, as they stood when it began, except those ended since.
// Handlers may subscribe, end subscriptions and raise again meanwhile, or end the event itself: the list is shared with
// the raise, and only grows until that is over.
template <class Args = NoArgs>
class Event {
 public:
  Event() = default;
  // A copied object is heard by nobody yet.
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
  // It has told its last: whoever listened keeps nothing of it.
  void End() { _hooks.End(); }

 private:
  mutable detail::Hooks _hooks;
};

// Something that listens to others until it ends.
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
