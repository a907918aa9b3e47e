#include "battle/buildables/build_speed.h"

#include "battle/buildables/i_boosts.h"

namespace warfleet::battle {

float LinearCalculator::CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const {
  return _buildMultiplier * buildable.BuildProgressBoostable().BoostMultiplier() * buildable.DroneConsumer()->NumOfDrones() *
         deltaTime;
}

float AsymptoticCalculator::CalculateBuildProgressInDroneS(const IBuildable& buildable, float deltaTime) const {
  constexpr float proportionOfRemainingProgress = 0.05f;
  constexpr float maxBuildProgress = 0.95f;
  if (buildable.BuildProgress() >= maxBuildProgress) return 0;
  return buildable.CostInDroneS() * (1 - buildable.BuildProgress()) * proportionOfRemainingProgress * deltaTime;
}

[[noreturn]] static void ThrowUnknown(Difficulty difficulty) {
  static constexpr const char* names[] = {"Easy", "Normal", "Hard", "Harder"};
  throw std::invalid_argument(std::string("Unkown difficulty: ") + names[static_cast<int>(difficulty)]);
}

float BuildSpeedCalculator::FindAIBuildSpeed(Difficulty difficulty) {
  switch (difficulty) {
    case Difficulty::Normal: return 1.4f;
    case Difficulty::Hard: return 2.0f;
    case Difficulty::Harder: return 2.5f;
    default: ThrowUnknown(difficulty);
  }
}

float BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(Difficulty difficulty, int levelNum, bool isSideQuest) {
  constexpr float boostPerLevel = 0.01f;
  const float levelBoost = boostPerLevel * (isSideQuest ? levelNum : levelNum - 1);
  switch (difficulty) {
    case Difficulty::Normal: return 1.3f + levelBoost;
    case Difficulty::Hard: return 1.86f + levelBoost;
    case Difficulty::Harder: return 2.5f;
    default: ThrowUnknown(difficulty);
  }
}

}  // namespace warfleet::battle
