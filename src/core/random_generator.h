// Random numbers for the game.
#pragma once

#include <vector>

#include "core/collections.h"
#include "engine/base/random.h"

namespace warfleet {

enum class ChangeDirection { Down, Up, Both };

// Draws random numbers from a battle's own generator or from the shared one.
class IRandomGenerator final {
 public:
  explicit IRandomGenerator(Random& random = Random::Shared()) : _random(random) {}

  float Value() { return _random.Uniform(); }  // 0 to 1, both included
  bool NextBool() { return _random.Bool(); }
  float RangeFromCenter(float center, float radius) { return _random.Uniform(center - radius, center + radius); }
  float Range(const warfleet::Range<float>& range) { return _random.Uniform(range.Min, range.Max); }
  float Range(float minInclusive, float maxInclusive) { return _random.Uniform(minInclusive, maxInclusive); }
  int Range(int minInclusive, int maxInclusive) { return _random.Int(minInclusive, maxInclusive); }
  // Returns the value, changed at random by at most the given fraction of it.
  float Randomise(float baseValue, float maxChangeByProportionOfBaseValue, ChangeDirection changeDirection);

  template <class TItem>
  const TItem& RandomItem(const std::vector<TItem>& items) {
    if (items.empty()) throw std::invalid_argument("RandomItem needs items");
    return items[Range(0, static_cast<int>(items.size()) - 1)];
  }

  static IRandomGenerator& Instance();

 private:
  Random& _random;
};
using RandomGenerator = IRandomGenerator;

}  // namespace warfleet
