// Chance as the game asks for it.
#pragma once

#include <vector>

#include "core/collections.h"
#include "engine/random.h"

namespace warfleet {

enum class ChangeDirection { Down, Up, Both };

class IRandomGenerator {
 public:
  virtual ~IRandomGenerator() = default;
  virtual float Value() = 0;  // 0 to 1, both possible
  virtual bool NextBool() = 0;
  virtual float RangeFromCenter(float center, float radius) = 0;
  virtual float Range(const warfleet::Range<float>& range) = 0;
  virtual float Range(float minInclusive, float maxInclusive) = 0;
  virtual int Range(int minInclusive, int maxInclusive) = 0;
  // Changes a value by at most a share of itself.
  virtual float Randomise(float baseValue, float maxChangeByProportionOfBaseValue, ChangeDirection changeDirection) = 0;

  template <class TItem>
  const TItem& RandomItem(const std::vector<TItem>& items) {
    if (items.empty()) throw std::invalid_argument("RandomItem needs items");
    return items[Range(0, static_cast<int>(items.size()) - 1)];
  }
};

// Draws from the source of a battle, or from the one that all share.
class RandomGenerator final : public IRandomGenerator {
 public:
  explicit RandomGenerator(Random& random = Random::Shared()) : _random(random) {}

  float Value() override { return _random.Uniform(); }
  bool NextBool() override { return _random.Bool(); }
  float RangeFromCenter(float center, float radius) override { return _random.Uniform(center - radius, center + radius); }
  float Range(const warfleet::Range<float>& range) override { return _random.Uniform(range.Min, range.Max); }
  float Range(float minInclusive, float maxInclusive) override { return _random.Uniform(minInclusive, maxInclusive); }
  int Range(int minInclusive, int maxInclusive) override { return _random.Int(minInclusive, maxInclusive); }
  float Randomise(float baseValue, float maxChangeByProportionOfBaseValue, ChangeDirection changeDirection) override;

  static IRandomGenerator& Instance();

 private:
  Random& _random;
};

}  // namespace warfleet
