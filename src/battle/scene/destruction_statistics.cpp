#include "battle/scene/destruction_statistics.h"

namespace warfleet::battle {

DestructionStatistics& DestructionStatistics::Last() {
  static DestructionStatistics statistics;
  return statistics;
}

void DestructionStatistics::Reset(Difficulty difficulty, Faction localSide) {
  *this = {};
  _localSide = localSide;
  _difficultyMultiplier = difficulty == Difficulty::Harder ? 2 : difficulty == Difficulty::Hard ? 1.5f : 1;
}

// Counts nothing more once a cruiser on either side has sunk.
void DestructionStatistics::AddDeadBuildable(Faction side, TargetType type, int value) {
  const auto counter = _deadBuildables.find(type);
  if (_isGameOver || counter == _deadBuildables.end()) return;
  _isGameOver = type == TargetType::Cruiser;
  if (side != _localSide)
    counter->second.AddDeadBuildable(static_cast<int>(_difficultyMultiplier * static_cast<float>(value)));
}

void DestructionStatistics::AddPlayedTime(TargetType type, float seconds) {
  const auto counter = _deadBuildables.find(type);
  if (!_isGameOver && counter != _deadBuildables.end()) counter->second.AddPlayedTime(seconds);
}

int64_t DestructionStatistics::TotalScore() const {
  int64_t total = 0;
  for (const auto& [type, counter] : _deadBuildables) total += counter.GetTotalDamageInCredits();
  return total;
}

}  // namespace warfleet::battle
