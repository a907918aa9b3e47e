/*
 * Runs queued tasks on a fixed set of threads, which share one queue under one mutex and sleep
 * while it is empty.
 */
#include "online/workers.h"

namespace warfleet::online {

Workers::Workers(int count) {
  for (int i = 0; i < count; ++i) _threads.emplace_back([this] { Work(); });
}

Workers::~Workers() {
  {
    const MutexLock lock(_mutex);
    _isStopping = true;
  }
  _wakeUp.notify_all();
}

bool Workers::TryDo(std::function<void()> work) {
  constexpr size_t maxQueueLength = 512;
  {
    const MutexLock lock(_mutex);
    if (_queue.size() == maxQueueLength) return false;
    _queue.push_back(std::move(work));
  }
  _wakeUp.notify_one();
  return true;
}

void Workers::Work() {
  MutexLock lock(_mutex);
  while (true) {
    _wakeUp.wait(lock.ForWaiting(), [this]() REQUIRES(_mutex) { return _isStopping || !_queue.empty(); });
    // Empty here means stopping; as long as tasks remain, the threads go on taking them.
    if (_queue.empty()) return;
    const std::function<void()> work = std::move(_queue.front());
    _queue.pop_front();
    // Lets other threads queue and take tasks while this one runs.
    lock.Unlock();
    work();
    lock.Lock();
  }
}

}  // namespace warfleet::online
