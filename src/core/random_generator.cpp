/*
 * Turns a base value into a random one nearby, and holds the shared generator.
 */
#include "core/random_generator.h"

namespace warfleet {

float IRandomGenerator::Randomise(float baseValue, float maxChangeByProportionOfBaseValue,
                                  ChangeDirection changeDirection) {
  // The absolute value keeps min below max for negative bases: -10 with 0.2 and Up gives -10 to
  // -8.
  const float maxChange = std::abs(baseValue) * maxChangeByProportionOfBaseValue;
  const float min = changeDirection == ChangeDirection::Up ? baseValue : baseValue - maxChange;
  const float max = changeDirection == ChangeDirection::Down ? baseValue : baseValue + maxChange;
  return _random.Uniform(min, max);
}

IRandomGenerator& IRandomGenerator::Instance() {
  static IRandomGenerator instance;
  return instance;
}

}  // namespace warfleet
