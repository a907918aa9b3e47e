// What the player destroyed, and how long it took: the score at the end of a battle.
#pragma once

#include <map>
#include <string>

#include "battle/battle_context.h"

namespace warfleet::battle {

class DeadBuildableCounter {
 public:
  int64_t GetTotalDestroyed() const { return _count; }
  int64_t GetTotalDamageInCredits() const { return _credits; }
  float GetPlayedTime() const { return _playedTime; }
  void AddDeadBuildable(int value) {
    ++_count;
    _credits += value;
  }
  void AddPlayedTime(float seconds) { _playedTime += seconds; }
  void Set(int64_t count, int64_t credits, float playedTime) {
    _count = count;
    _credits = credits;
    _playedTime = playedTime;
  }

 private:
  int64_t _count = 0;
  int64_t _credits = 0;
  float _playedTime = 0;
};

// There is one instance for the whole program, because the score is shown after the battle's scene is gone. Each battle
// resets it.
class DestructionStatistics final : public IBattleScore {
 public:
  static DestructionStatistics& Last();

  void Reset(Difficulty difficulty, Faction localSide);
  Faction LocalSide() const { return _localSide; }
  void AddDeadBuildable(Faction side, TargetType type, int value) override;
  void AddPlayedTime(TargetType type, float seconds) override;

  const DeadBuildableCounter& Of(TargetType type) const { return _deadBuildables.at(type); }
  int64_t TotalScore() const;
  // Overwrites a counter with the values that another device has counted.
  void Set(TargetType type, int64_t count, int64_t credits, float playedTime = 0) {
    _deadBuildables.at(type).Set(count, credits, playedTime);
  }
  std::string enemyHull;  // template name, such as "Trident"
  int enemyBodykit = -1;  // -1: none

 private:
  std::map<TargetType, DeadBuildableCounter> _deadBuildables{{TargetType::Aircraft, {}},
                                                             {TargetType::Ships, {}},
                                                             {TargetType::Cruiser, {}},
                                                             {TargetType::Buildings, {}},
                                                             {TargetType::PlayedTime, {}}};
  Faction _localSide = Faction::Blues;
  float _difficultyMultiplier = 1;
  bool _isGameOver = false;
};

}  // namespace warfleet::battle
