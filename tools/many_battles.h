// Plays many battles in parallel processes, so that a crash costs only the battle that caused it.
#pragma once

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <new>
#include <stdexcept>
#include <type_traits>
#include <vector>

namespace warfleet {

// Calls `play` for every battle. Each process takes the next battle that hasn't been started yet. Battles that fail
// keep the default result.
template <class TResult, class TPlay>
std::vector<TResult> InProcesses(size_t count, int processes, const TPlay& play) {
  static_assert(std::is_trivially_copyable_v<TResult>);
  const size_t size = sizeof(std::atomic<size_t>) + count * sizeof(TResult);
  void* const shared = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) throw std::runtime_error("No memory for the results");
  auto& next = *new (shared) std::atomic<size_t>(0);
  TResult* const results = reinterpret_cast<TResult*>(&next + 1);
  for (size_t i = 0; i < count; ++i) new (results + i) TResult;
  std::fflush(stdout);
  for (int process = 0; process < processes; ++process) {
    if (fork() != 0) continue;
    for (size_t i; (i = next++) < count;) {
      try {
        play(i, results[i]);
      } catch (const std::exception& exception) {
        std::fprintf(stderr, "Battle %zu: %s\n", i, exception.what());
      }
    }
    _exit(0);
  }
  while (wait(nullptr) > 0) {
  }
  std::vector<TResult> copy(results, results + count);
  munmap(shared, size);
  return copy;
}

}  // namespace warfleet
