/*
 * Calculates how much construction work a frame adds, in drone-seconds, which
 * Buildable::SimulateFrame sums up, and the multipliers for the AI's side.
 */
#include "battle/buildables/build_speed.h"

#include "battle/buildables/i_boosts.h"

namespace warfleet::battle {

// The buildable must have a drone consumer. With multiplier 2, boost 1.5 and 4 drones, 0.1 s adds
// 1.2 drone-seconds.
float LinearCalculator::CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const {
  const float boost = buildable.BuildProgressBoostable().BoostMultiplier();
  return _buildMultiplier * boost * buildable.DroneConsumer()->NumOfDrones() * deltaTime;
}

float AsymptoticCalculator::CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const {
  constexpr float proportionOfRemainingProgress = 0.05f, maxBuildProgress = 0.95f;
  if (buildable.BuildProgress() >= maxBuildProgress) return 0;
  // At a cost of 100 and half the progress, this adds 2.5 drone-seconds per second, whatever the
  // number of drones.
  return buildable.CostInDroneS() * (1 - buildable.BuildProgress()) * proportionOfRemainingProgress * deltaTime;
}

// Only old saved games contain "Easy", which counts as "Normal".
float BuildSpeedCalculator::FindAIBuildSpeed(Difficulty difficulty) {
  switch (difficulty) {
    case Difficulty::Easy:
    case Difficulty::Normal: return 1.4f;
    case Difficulty::Hard: return 2.0f;
    case Difficulty::Harder: return 2.5f;
  }
  return 1;
}

float BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(Difficulty difficulty, int levelNum, bool isSideQuest) {
  constexpr float boostPerLevel = 0.01f;
  // Level 11 and side quest 10 both count 10 levels, so on Hard they get 1.86 + 0.1 = 1.96.
  const int levelsBefore = isSideQuest ? levelNum : levelNum - 1;  // side quests are numbered from 0, levels from 1
  const float levelBoost = boostPerLevel * levelsBefore;
  switch (difficulty) {
    case Difficulty::Easy:
    case Difficulty::Normal: return 1.3f + levelBoost;
    case Difficulty::Hard: return 1.86f + levelBoost;
    case Difficulty::Harder: return 2.5f;  // on every level
  }
  return 1;
}

}  // namespace warfleet::battle
