// Calculates the rewards for battles.
#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace warfleet::data {

// Reward rules with the parameters from the online service, as stored in the game model. Missing parameters are 0.
struct RewardRules {
  explicit RewardRules(const std::map<std::string, int>& configs);

  // Returns a higher score for more damage in less time.
  int64_t CalculateScore(float seconds, int64_t damage) const;
  int CalculateCoins(int64_t score) const;
  int CalculateCredits(int64_t damage) const;

 private:
  static constexpr int maxCoins = 5;
  int scoreDivider, creditDivider, creditMax;
  int coinThresholds[maxCoins];  // the scores that earn 1, 2, 3, 4 and 5 coins
};

}  // namespace warfleet::data
