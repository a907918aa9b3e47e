#include "core/random_generator.h"

namespace warfleet {

float IRandomGenerator::Randomise(float baseValue, float maxChangeByProportionOfBaseValue,
                                  ChangeDirection changeDirection) {
  const float change = std::abs(baseValue) * maxChangeByProportionOfBaseValue;
  return _random.Uniform(changeDirection == ChangeDirection::Up ? baseValue : baseValue - change,
                         changeDirection == ChangeDirection::Down ? baseValue : baseValue + change);
}

IRandomGenerator& IRandomGenerator::Instance() {
  static IRandomGenerator instance;
  return instance;
}

}  // namespace warfleet
