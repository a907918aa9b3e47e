// A thread pool for tasks that may block, for example on the database. Refuses tasks while its queue is full.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <thread>
#include <vector>

#include "engine/base/mutex.h"

namespace warfleet::online {

class Workers {
 public:
  explicit Workers(int count);
  ~Workers();  // finishes the queued tasks first
  bool TryDo(std::function<void()> work);

 private:
  void Work();

  Mutex _mutex;
  std::condition_variable _wakeUp;
  std::deque<std::function<void()>> _queue GUARDED_BY(_mutex);
  bool _isStopping GUARDED_BY(_mutex) = false;
  std::vector<std::jthread> _threads;
};

}  // namespace warfleet::online
