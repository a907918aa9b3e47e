// Turns a number into zero to five stars, for the details of cruisers, buildings and units.
#pragma once

#include <array>
#include <memory>

namespace warfleet {

// One star for each threshold that the value reaches.
class ValueToStarsConverter {
 public:
  static constexpr int MIN_NUM_OF_STARS = 0, MAX_NUM_OF_STARS = 5;
  using Thresholds = std::array<float, MAX_NUM_OF_STARS>;

  explicit ValueToStarsConverter(const Thresholds& categoryThresholds) : _categoryThresholds(categoryThresholds) {}
  int ConvertValueToStars(float value) const {
    int stars = MAX_NUM_OF_STARS;
    while (stars > MIN_NUM_OF_STARS && _categoryThresholds[stars - 1] > value) --stars;
    return stars;
  }

 private:
  const Thresholds _categoryThresholds;
};

struct UnitMovementSpeedToStarsConverter final : ValueToStarsConverter {  // metres per second
  UnitMovementSpeedToStarsConverter() : ValueToStarsConverter({1.5f, 2, 4, 6, 8}) {}
};
struct BuildableHealthToStarsConverter final : ValueToStarsConverter {
  BuildableHealthToStarsConverter() : ValueToStarsConverter({1, 200, 400, 600, 1000}) {}
};
struct CruiserHealthToStarsConverter final : ValueToStarsConverter {
  CruiserHealthToStarsConverter() : ValueToStarsConverter({1, 2400, 3600, 4800, 6000}) {}
};
// Damage per second against each kind of target.
struct AntiAirDamageToStarsConverter final : ValueToStarsConverter {
  AntiAirDamageToStarsConverter() : ValueToStarsConverter({1, 10, 23, 27, 50}) {}
};
struct AntiShipDamageToStarsConverter final : ValueToStarsConverter {
  AntiShipDamageToStarsConverter() : ValueToStarsConverter({1, 24, 50, 87, 119}) {}
};
struct AntiCruiserDamageToStarsConverter final : ValueToStarsConverter {
  AntiCruiserDamageToStarsConverter() : ValueToStarsConverter({1, 15, 30, 50, 70}) {}
};

}  // namespace warfleet
