/*
 * Turns a battle's damage and duration into a score, the score into coins, and the damage into
 * credits. The constructor copies the divisors, the cap and the coin thresholds out of the
 * configuration, so later changes to that map have no effect. CalculateCoins expects a score on
 * the scale of CalculateScore.
 */
#include "data/model/rewards.h"

#include <algorithm>

namespace warfleet::data {

RewardRules::RewardRules(const std::map<std::string, int>& configs) {
  const auto find = [&](const std::string& key) {
    const auto found = configs.find(key);
    return found == configs.end() ? 0 : found->second;  // the functions below never divide by 0
  };
  scoreDivider = find("scoredivider");
  creditDivider = find("creditdivider");
  creditMax = find("creditmax");
  for (int coins = 1; coins <= maxCoins; ++coins)
    coinThresholds[coins - 1] = find("coin" + std::to_string(coins) + "threshold");
}

int64_t RewardRules::CalculateScore(float seconds, int64_t damage) const {
  constexpr int timeWeight = 250, damageWeight = 1000;
  if (damage < 1) return 0;
  int64_t weightedTime = 0;
  // With a divider of 50, 100 seconds weigh 25000 / 50 = 500, so 3000 damage scores 3000000 / 500
  // = 6000.
  if (scoreDivider != 0) weightedTime = static_cast<int64_t>(seconds * timeWeight) / scoreDivider;
  return damage * damageWeight / std::max<int64_t>(weightedTime, 1);
}

int RewardRules::CalculateCoins(int64_t score) const {
  // Starts at the highest reward, because a high score also passes the lower thresholds.
  for (int coins = maxCoins; coins > 0; --coins) {
    if (score >= coinThresholds[coins - 1]) return coins;
  }
  return 0;
}

int RewardRules::CalculateCredits(int64_t damage) const {
  if (creditDivider == 0) return 0;
  // The cap is applied in 64 bits, before the cast could cut off a large quotient.
  return static_cast<int>(std::min<int64_t>(damage / creditDivider, creditMax));
}

}  // namespace warfleet::data
