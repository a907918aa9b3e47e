/*
 * Keeps the score of a battle: destroyed enemy targets add credits scaled by difficulty, and
 * played time is added by target type, until a cruiser sinks. Last returns the same object for the
 * whole program, so Reset has to run before each battle to clear the previous one.
 */
#include "battle/scene/destruction_statistics.h"

namespace warfleet::battle {

DestructionStatistics& DestructionStatistics::Last() {
  static DestructionStatistics statistics;
  return statistics;
}

static float ScoreMultiplierOf(Difficulty difficulty) {
  switch (difficulty) {
    case Difficulty::Harder: return 2;
    case Difficulty::Hard: return 1.5f;
    default: return 1;
  }
}

void DestructionStatistics::Reset(Difficulty difficulty, Faction localSide) {
  *this = {};
  _localSide = localSide;
  _difficultyMultiplier = ScoreMultiplierOf(difficulty);
}

// Counts nothing more once a cruiser on either side has sunk.
void DestructionStatistics::AddDeadBuildable(Faction side, TargetType type, int value) {
  const auto counter = _deadBuildables.find(type);
  if (_isGameOver || counter == _deadBuildables.end()) return;
  // Set before the side check, so losing the player's own cruiser also ends the counting. The
  // enemy's cruiser still scores, because the flag was tested before it changed.
  _isGameOver = type == TargetType::Cruiser;
  if (side == _localSide) return;
  const float credits = _difficultyMultiplier * static_cast<float>(value);
  // The cast drops the fraction: on Hard, a value of 101 gives 151.5 and counts as 151.
  counter->second.AddDeadBuildable(static_cast<int>(credits));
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
