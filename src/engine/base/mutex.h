// A mutex whose use clang checks: code that uses a GUARDED_BY field without holding the field's mutex doesn't compile.
#pragma once

#include <mutex>

#undef GUARDED_BY                                                    // gRPC's libraries define a macro of this name
#define GUARDED_BY(mutex) __attribute__((guarded_by(mutex)))         // a field that needs this mutex
#define REQUIRES(mutex) __attribute__((requires_capability(mutex)))  // a function whose caller holds this mutex
#define EXCLUDES(mutex) __attribute__((locks_excluded(mutex)))       // a function that locks this mutex itself

namespace warfleet {

class __attribute__((capability("mutex"))) Mutex {
 private:
  friend class MutexLock;
  std::mutex _mutex;
};

// Holds a mutex until the end of the block, except between Unlock and Lock.
class __attribute__((scoped_lockable)) MutexLock {
 public:
  explicit MutexLock(Mutex& mutex) __attribute__((acquire_capability(mutex))) : _lock(mutex._mutex) {}
  ~MutexLock() __attribute__((release_capability())) = default;
  MutexLock(const MutexLock&) = delete;
  MutexLock& operator=(const MutexLock&) = delete;

  void Lock() __attribute__((acquire_capability())) { _lock.lock(); }
  void Unlock() __attribute__((release_capability())) { _lock.unlock(); }
  // For std::condition_variable. A predicate needs REQUIRES, because clang can't see that the mutex is held:
  //   _wakeUp.wait(lock.ForWaiting(), [this]() REQUIRES(_mutex) { return _ends; });
  std::unique_lock<std::mutex>& ForWaiting() { return _lock; }

 private:
  std::unique_lock<std::mutex> _lock;
};

}  // namespace warfleet
