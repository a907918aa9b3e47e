// How fast each side builds.
#pragma once

#include "battle/hulls/i_drones.h"
#include "data/content/game_kinds.h"

namespace warfleet::battle {

// These names only fit the tutorial. In other battles, InfinitelySlow is the usual speed, and the rest are cheats.
enum class BuildSpeed { InfinitelySlow, Normal, VeryFast };
constexpr BuildSpeed UsualSpeedOutsideTutorial = BuildSpeed::InfinitelySlow;

// Progress is proportional to the number of working drones, the buildable's boosts and the side's build multiplier.
class LinearCalculator final : public IBuildProgressCalculator {
 public:
  explicit LinearCalculator(float buildMultiplier) : _buildMultiplier(buildMultiplier) {}
  float CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const override;

 private:
  const float _buildMultiplier;
};

// Progress slows down towards 95 % and stops there. The tutorial uses this to keep a building unfinished.
class AsymptoticCalculator final : public IBuildProgressCalculator {
 public:
  float CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const override;
};

class IBuildSpeedController {
 public:
  virtual ~IBuildSpeedController() = default;
  virtual void SetBuildSpeed(BuildSpeed speed) = 0;
};

class CompositeCalculator final : public IBuildProgressCalculator, public IBuildSpeedController {
 public:
  CompositeCalculator(const IBuildProgressCalculator& slow, const IBuildProgressCalculator& normal,
                      const IBuildProgressCalculator& fast)
      : _calculators{&slow, &normal, &fast} {}
  void SetBuildSpeed(BuildSpeed speed) override { _current = static_cast<int>(speed); }
  float CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const override {
    return _calculators[_current]->CalculateBuildProgressInDroneS(buildable, deltaTime);
  }

 private:
  const IBuildProgressCalculator* const _calculators[3];
  int _current = static_cast<int>(BuildSpeed::Normal);
};

// The AI builds faster at higher difficulties and, except at the highest, a little faster with each level.
namespace BuildSpeedCalculator {
constexpr float PlayerBuildSpeed = 2;
constexpr float TurboBuildSpeed = 10;
float FindAIBuildSpeed(Difficulty difficulty);
float FindIncrementalAICruiserBuildSpeed(Difficulty difficulty, int levelNum, bool isSideQuest);
}  // namespace BuildSpeedCalculator

}  // namespace warfleet::battle
