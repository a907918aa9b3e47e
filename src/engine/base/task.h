// Asynchronous work on the main thread. A task is a member function of something with a life: a component, a scene, a
// service. It starts at once, goes on in the same call when what it awaits is ready, and ends silently, together with
// whoever awaits it, when its owner's life has ended meanwhile.
#pragma once

#include <coroutine>
#include <exception>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/event.h"

namespace warfleet {

// Whoever may have tasks. A pooled object ends its life on its way back to the pool, and begins another one.
class TaskOwner {
 public:
  TaskOwner();
  TaskOwner(const TaskOwner&) {}
  TaskOwner& operator=(const TaskOwner&) { return *this; }
  virtual ~TaskOwner();

  void EndTasks();
  const std::shared_ptr<bool>& TasksLive() const;

 private:
  mutable std::shared_ptr<bool> _tasksLive;
};

template <class T>
class Task;

// What all running tasks have in common: who awaits them, and whether their owner still lives.
struct Running {
  std::coroutine_handle<> self;
  std::shared_ptr<bool> ownerLives;
  Running* awaiter = nullptr;
  bool detached = false;  // nobody holds the task: it frees itself
  bool lapsed = false;    // it ended with its owner
  std::exception_ptr error;

  // Goes on with a task that waited; ends it, and all that await it, when its owner has gone.
  static void Resume(Running& running);
  static void End(Running& running);
  static void ReportUnheard(std::exception_ptr error);
};

namespace detail {

// By value, or a reference to one of the game's own objects: anything else may be gone when the task goes on.
template <class Parameter>
constexpr bool OutlivesTask =
    !std::is_reference_v<Parameter> || std::is_polymorphic_v<std::remove_reference_t<Parameter>>;

struct PromiseBase : Running {
  std::suspend_never initial_suspend() noexcept { return {}; }
  void unhandled_exception() noexcept { error = std::current_exception(); }

  struct Final {
    bool await_ready() noexcept { return false; }
    template <class Promise>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<Promise> handle) noexcept {
      Running& running = handle.promise();
      if (Running* awaiter = running.awaiter) {
        if (*awaiter->ownerLives) return awaiter->self;
        Running::End(*awaiter);
      } else if (running.detached) {
        if (running.error) Running::ReportUnheard(running.error);
        handle.destroy();
      }
      return std::noop_coroutine();
    }
    void await_resume() noexcept {}
  };
  Final final_suspend() noexcept { return {}; }
};

template <class T>
struct PromiseValue : PromiseBase {
  std::optional<T> value;
  template <class U>
  void return_value(U&& result) {
    value.emplace(std::forward<U>(result));
  }
  T Take() { return std::move(*value); }
};
template <>
struct PromiseValue<void> : PromiseBase {
  void return_void() {}
  void Take() {}
};

template <class T>
struct Promise : PromiseValue<T> {
  template <class Owner, class... Parameters>
  explicit Promise(Owner& owner, Parameters&...) {
    this->self = std::coroutine_handle<Promise>::from_promise(*this);
    this->ownerLives = static_cast<const TaskOwner&>(owner).TasksLive();
  }
  Task<T> get_return_object() { return Task<T>(std::coroutine_handle<Promise>::from_promise(*this)); }
};

}  // namespace detail

template <class T = void>
class Task {
 public:
  using Promise = detail::Promise<T>;

  explicit Task(std::coroutine_handle<Promise> handle) : _handle(handle) {}
  Task(Task&& other) noexcept : _handle(std::exchange(other._handle, nullptr)) {}
  Task& operator=(Task&& other) noexcept {
    Release();
    _handle = std::exchange(other._handle, nullptr);
    return *this;
  }
  ~Task() { Release(); }

  bool IsDone() const { return _handle.done(); }

  bool await_ready() const { return _handle.done(); }
  template <class Awaiter>
  void await_suspend(std::coroutine_handle<Awaiter> awaiter) {
    if (_handle.promise().lapsed) {
      Running::End(awaiter.promise());
      return;
    }
    _handle.promise().awaiter = &awaiter.promise();
  }
  T await_resume() {
    if (const std::exception_ptr error = std::exchange(_handle.promise().error, nullptr)) std::rethrow_exception(error);
    return _handle.promise().Take();
  }

 private:
  void Release() {
    if (!_handle) return;
    Running& running = _handle.promise();
    if (_handle.done() && !running.awaiter && running.error) Running::ReportUnheard(running.error);
    if (_handle.done() || running.awaiter || running.lapsed) {
      _handle.destroy();
    } else {
      running.detached = true;
    }
    _handle = nullptr;
  }

  std::coroutine_handle<Promise> _handle;
};

// Something that is ready later: a file that loads, an answer that arrives. Whoever completes it does so from the main
// loop; those who await it go on in the order in which they came.
template <class T = NoArgs>
class Completion {
 public:
  Completion() : _state(std::make_shared<State>()) {}

  void Set(T value = {}) const {
    _state->value = std::move(value);
    Wake();
  }
  void Fail(std::exception_ptr error) const {
    _state->error = error;
    Wake();
  }
  // It will never come: those who wait end silently.
  void Abandon() const {
    const std::shared_ptr<State> state = _state;
    for (Running* running : std::exchange(state->waiting, {})) Running::End(*running);
  }
  bool IsDone() const { return _state->value || _state->error; }

  bool await_ready() const { return IsDone(); }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> handle) const {
    _state->waiting.push_back(&handle.promise());
  }
  T await_resume() const {
    if (_state->error) std::rethrow_exception(_state->error);
    return *_state->value;
  }

 private:
  struct State {
    std::optional<T> value;
    std::exception_ptr error;
    std::vector<Running*> waiting;
  };
  void Wake() const {
    const std::shared_ptr<State> state = _state;
    const std::vector<Running*> waiting = std::exchange(state->waiting, {});
    for (Running* running : waiting) Running::Resume(*running);
  }
  std::shared_ptr<State> _state;
};

// Ends when all have ended, then fails with the first error.
Task<> WhenAll(TaskOwner& owner, std::vector<Task<>> tasks);

}  // namespace warfleet

template <class T, class Owner, class... Parameters>
struct std::coroutine_traits<warfleet::Task<T>, Owner&, Parameters...> {
  static_assert(std::is_base_of_v<warfleet::TaskOwner, Owner>, "a task is a member function of something with a life");
  static_assert((warfleet::detail::OutlivesTask<Parameters> && ...),
                "a task takes copies, or references to the game's objects: others may be gone when it goes on");
  using promise_type = warfleet::detail::Promise<T>;
};
