// What battles earn.
#pragma once

#include <cstdint>
#include <map>
#include <string>

namespace warfleet::data {

// The operators' rules, as they stand in the game model. What they leave out is 0.
struct RewardRules {
  explicit RewardRules(const std::map<std::string, int>& configs);

  // The more was destroyed in the less time, the better.
  int64_t CalculateScore(float seconds, int64_t damage) const;
  int CalculateCoins(int64_t score) const;
  int CalculateCredits(int64_t damage) const;

 private:
  int scoreDivider, creditDivider, creditMax;
  int coinThresholds[5];
};

}  // namespace warfleet::data
