// Asynchronous work on the main thread. A task is a coroutine that is a member function of a TaskOwner, such as a
// component, a scene or a service. It starts immediately, and only suspends if the result that it awaits isn't ready
// yet. If its owner is removed or returns to its pool by then, the task ends silently, as do all tasks that await it.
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

// Base class for objects that run tasks. The tasks of a pooled object end when it returns to the pool.
class TaskOwner {
 public:
  TaskOwner();
  TaskOwner(const TaskOwner&) {}
  TaskOwner& operator=(const TaskOwner&) { return *this; }
  virtual ~TaskOwner();

  void EndTasks();
  const std::shared_ptr<bool>& AliveFlag() const;

 private:
  mutable std::shared_ptr<bool> _aliveFlag;
};

template <class T>
class Task;

// The part of a running task that doesn't depend on its result type.
struct Running {
  std::coroutine_handle<> self;
  std::shared_ptr<bool> ownerLives;
  Running* awaiter = nullptr;
  bool detached = false;    // no Task object is left, so the coroutine frees itself
  bool endedEarly = false;  // without a result, because its owner is gone or what it awaited will never finish
  std::exception_ptr error;

  // Resumes a waiting task. If its owner is gone, ends it and all tasks that await it instead.
  static void Resume(Running& running);
  static void End(Running& running);
  static void ReportUnhandled(std::exception_ptr error);
};

namespace detail {

// True for values and for references to polymorphic objects. Other references may dangle when the task resumes.
template <class Parameter>
constexpr bool OutlivesTask =
    !std::is_reference_v<Parameter> || std::is_polymorphic_v<std::remove_reference_t<Parameter>>;

struct PromiseBase : Running {
  std::suspend_never initial_suspend() noexcept { return {}; }
  void unhandled_exception() noexcept { error = std::current_exception(); }

  struct Final {
    bool await_ready() noexcept { return false; }
    // Continues with the awaiting task, or ends it if its owner is gone. A task without a Task object frees itself.
    template <class Promise>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<Promise> handle) noexcept {
      Running& running = handle.promise();
      if (Running* awaiter = running.awaiter) {
        if (*awaiter->ownerLives) return awaiter->self;  // resumes it
        Running::End(*awaiter);  // the awaiter also holds the Task object that frees this coroutine
      } else if (running.detached) {
        if (running.error) Running::ReportUnhandled(running.error);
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
    this->ownerLives = static_cast<const TaskOwner&>(owner).AliveFlag();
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
    if (_handle.promise().endedEarly) {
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
    const bool isAwaited = running.awaiter != nullptr;
    if (_handle.done() && !isAwaited && running.error) Running::ReportUnhandled(running.error);
    const bool mayContinue = !_handle.done() && !isAwaited && !running.endedEarly;
    if (mayContinue) {
      running.detached = true;
    } else {
      _handle.destroy();  // it has ended, perhaps early, or its awaiter is ending
    }
    _handle = nullptr;
  }

  std::coroutine_handle<Promise> _handle;
};

// A result that arrives later, such as a loaded file or the response of a server. `Set` and `Fail` must be called from
// the main loop. Waiting tasks resume in the order in which they began to wait.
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
  // Ends the waiting tasks silently, because there will never be a result.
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

// Belongs to a task that brings the result of a Completion. If that task ends early, so do the tasks that await the
// result.
template <class T>
class AbandonAtEnd {
 public:
  explicit AbandonAtEnd(Completion<T> result) : _result(std::move(result)) {}
  ~AbandonAtEnd() { _result.Abandon(); }  // does nothing if there is a result

 private:
  const Completion<T> _result;
};

// Completes when all tasks have ended, and then rethrows the first error, if any.
Task<> WhenAll(TaskOwner& owner, std::vector<Task<>> tasks);

}  // namespace warfleet

template <class T, class Owner, class... Parameters>
struct std::coroutine_traits<warfleet::Task<T>, Owner&, Parameters...> {
  static_assert(std::is_base_of_v<warfleet::TaskOwner, Owner>, "a task must be a member function of a TaskOwner");
  static_assert((warfleet::detail::OutlivesTask<Parameters> && ...),
                "a task may only take copies and references to game objects: others may be gone when it continues");
  using promise_type = warfleet::detail::Promise<T>;
};
