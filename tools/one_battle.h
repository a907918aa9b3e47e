// Plays a battle between two computer opponents, or against a simulated person.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "battle/buildables/build_speed.h"
#include "data/content/game_kinds.h"
#include "data/content/static_data.h"
#include "data/content/strategies.h"
#include "data/content/tempos.h"
#include "person.h"

namespace warfleet {

const data::StaticData& Content();
constexpr int allUnlocked = 100;  // higher than any level of the campaign

// An opening build order, and the attacks that follow it.
struct Plan {
  std::string name;
  data::BuildOrder opening;
  std::vector<data::OffensiveRequest> attacks;
};

struct Side {
  std::string hull;
  Plan plan;
  int level = allUnlocked;  // the side has everything that the campaign unlocks up to this level
  std::string only;         // if set, the only building of its category that this side may build
  std::string unit;         // if set, the unit that its factories build instead of the computer's choice
  float buildSpeed = battle::BuildSpeedCalculator::PlayerBuildSpeed;
  float tempo = 1;
};

struct Match {
  Side left, right;
  bool isEven = true;  // false: the left side is a player, who can also repair the hull
  int level = 1, quest = -1;
  Difficulty difficulty = Difficulty::Normal;
  int group = 0;                        // row or column of the result table
  const PersonsPlan* person = nullptr;  // simulated person on the left side; null: the computer
  data::HeadStart headStart = {};       // help for new players in the first levels
};

struct Result {
  enum Winner : int { Nobody, Left, Right, NotPlayed } winner = NotPlayed;
  float seconds = 0, dullest = 0;  // dullest: longest time without anything finished or destroyed
  float lead = 0;                  // of the left side halfway through the battle, as a fraction of cruiser health
  float health[2] = {};
  float lowest[2] = {1, 1};  // lowest health, as a fraction
  float suffered = 0;        // damage to the left cruiser as a fraction of its health, even if repaired later
  float longestPause = 0;    // longest time without an order from a simulated person
  uint64_t raised = 0;       // bit mask of the knobs that were turned up
  bool Won(bool left) const { return winner == (left ? Left : Right); }
  float WinnersLowest() const { return winner == Left ? lowest[0] : winner == Right ? lowest[1] : 1; }
};

// With `showEvery`, prints the state of the battle whenever so many seconds have passed.
Result Play(const Match& match, uint64_t seed, float showEvery = 0);

}  // namespace warfleet
