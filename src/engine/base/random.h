// Random numbers. Each battle has its own generator, so that the same seed always gives the same battle.
#pragma once

#include <cstdint>
#include <vector>

namespace warfleet {

class Random {
 public:
  explicit Random(uint64_t seed = 1) { Seed(seed); }
  void Seed(uint64_t seed);

  float Uniform();                       // 0 to 1, both inclusive
  float Uniform(float low, float high);  // both inclusive
  int Int(int low, int high);            // both inclusive
  int Below(int bound) { return Int(0, bound - 1); }
  bool Bool() { return Uniform() > 0.5f; }
  template <class T>
  const T& Item(const std::vector<T>& items) {
    return items[Below(static_cast<int>(items.size()))];
  }

  // The generator for everything that doesn't have its own, such as menus and effects.
  static Random& Shared();

 private:
  uint32_t Next();
  uint64_t _state = 0;
};

}  // namespace warfleet
