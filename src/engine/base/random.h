// Where chance comes from. A battle has a source of its own, so that equal seeds give equal battles.
#pragma once

#include <cstdint>
#include <vector>

namespace warfleet {

class Random {
 public:
  explicit Random(uint64_t seed = 1) { Seed(seed); }
  void Seed(uint64_t seed);

  float Uniform();                       // 0 to 1, both ends possible
  float Uniform(float low, float high);  // both ends possible
  int Int(int low, int high);            // both ends included
  int Below(int bound) { return Int(0, bound - 1); }
  bool Bool() { return Uniform() > 0.5f; }
  template <class T>
  const T& Item(const std::vector<T>& items) {
    return items[Below(static_cast<int>(items.size()))];
  }

  // The source that all share who have none of their own.
  static Random& Shared();

 private:
  uint32_t Next();
  uint64_t _state = 0;
};

}  // namespace warfleet
