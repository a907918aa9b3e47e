// A mutex whose use clang checks: code that uses a GUARDED_BY field without holding the field's mutex doesn't compile.
#pragma once

#include <mutex>

#ifdef __clang__
#define CHECKED(rule) __attribute__((rule))
#else
#define CHECKED(rule)  // other compilers don't know these rules
#endif
#undef GUARDED_BY                                            // gRPC's libraries define a macro of this name
#define GUARDED_BY(mutex) CHECKED(guarded_by(mutex))         // a field that needs this mutex
#define REQUIRES(mutex) CHECKED(requires_capability(mutex))  // a function whose caller holds this mutex
#define EXCLUDES(mutex) CHECKED(locks_excluded(mutex))       // a function that locks this mutex itself

namespace warfleet {

class CHECKED(capability("mutex")) Mutex {
 private:
  friend class MutexLock;
  std::mutex _mutex;
};

// Holds a mutex until the end of the block, except between Unlock and Lock.
class CHECKED(scoped_lockable) MutexLock {
 public:
  explicit MutexLock(Mutex& mutex) CHECKED(acquire_capability(mutex)) : _lock(mutex._mutex) {}
  ~MutexLock() CHECKED(release_capability()) = default;
  MutexLock(const MutexLock&) = delete;
  MutexLock& operator=(const MutexLock&) = delete;

  void Lock() CHECKED(acquire_capability()) { _lock.lock(); }
  void Unlock() CHECKED(release_capability()) { _lock.unlock(); }
  // For std::condition_variable. A predicate needs REQUIRES, because clang can't see that the mutex is held:
  //   _wakeUp.wait(lock.ForWaiting(), [this]() REQUIRES(_mutex) { return _ends; });
  std::unique_lock<std::mutex>& ForWaiting() { return _lock; }

 private:
  std::unique_lock<std::mutex> _lock;
};

}  // namespace warfleet
