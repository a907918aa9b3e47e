#include "engine/base/task.h"

#include "engine/base/log.h"

namespace warfleet {

TaskOwner::TaskOwner() = default;
TaskOwner::~TaskOwner() { EndTasks(); }

void TaskOwner::EndTasks() {
  if (_aliveFlag) *_aliveFlag = false;
  _aliveFlag.reset();
}

const std::shared_ptr<bool>& TaskOwner::AliveFlag() const {
  if (!_aliveFlag) _aliveFlag = std::make_shared<bool>(true);
  return _aliveFlag;
}

void Running::Resume(Running& running) {
  if (*running.ownerLives) {
    running.self.resume();
  } else {
    End(running);
  }
}

void Running::End(Running& running) {
  Running* outermost = &running;
  while (outermost->awaiter) outermost = outermost->awaiter;
  if (outermost->detached) {
    outermost->self.destroy();
  } else {
    outermost->endedEarly = true;  // its Task object frees it; if another task awaits it later, that one ends as well
  }
}

void Running::ReportUnhandled(std::exception_ptr error) {
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& exception) {
    log::Exception(exception);
  } catch (...) {
    log::Error("An unknown error ended a task.");
  }
}

// The task belongs to `owner`, because that is its first parameter; see std::coroutine_traits in task.h.
Task<> WhenAll(TaskOwner& owner, std::vector<Task<>> tasks) {
  std::exception_ptr first;
  for (Task<>& task : tasks) {
    try {
      co_await task;
    } catch (...) {
      if (!first) first = std::current_exception();
    }
  }
  if (first) std::rethrow_exception(first);
}

}  // namespace warfleet
