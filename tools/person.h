// Simulates a player of the campaign, who gives at most one order every 1.2 s, through the same commands as a real
// player's taps. Such a player follows a plan, builds defences against coming attacks, and sends the builders to the
// building that will be finished first.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/battle.h"

namespace warfleet {

namespace data {
class GameModel;
}

// An entry of a plan, with template names. The first building that is unlocked and has a free slot is built. If it is a
// factory, it makes the first unit that is unlocked.
struct Wish {
  std::vector<std::string> buildings, units;
};

struct PersonsPlan {
  std::string name;
  std::string hull;  // used once it is unlocked; until then, or if empty, the newest hulls take turns
  std::vector<Wish> first, againstAircraft, againstShips, later;
};

// Reads one plan per line: name, hull | first | against aircraft | against ships | later.
std::vector<PersonsPlan> ReadPersonsPlans(const std::string& file);

class Person final {
 public:
  static constexpr float SecondsBetweenOrders = 1.2f;

  Person(battle::Battle& battle, const PersonsPlan& plan, const data::GameModel& unlocks);

  void Look();  // call this every SecondsBetweenOrders
  int NumOfOrders() const { return _numOfOrders; }
  // In seconds: the time since the last order, and the longest time without one.
  float Pause() const { return static_cast<float>(_looks - _lastOrder) * SecondsBetweenOrders; }
  float LongestPause() const;

 private:
  bool Order();
  bool FollowPlan();
  bool ClearEmptySilo();
  bool SetFactoriesToWork();
  bool CallBuilders();
  bool Answer(const std::string& danger, const std::vector<Wish>& answers);
  bool Place(const Wish& wish);
  bool IsUnlocked(const std::string& building) const;
  battle::Cruiser& Own() const { return _battle.Mine(); }

  battle::Battle& _battle;
  const PersonsPlan& _plan;
  const data::GameModel& _unlocks;
  std::map<const battle::IBuilding*, std::vector<std::string>> _makes;
  std::map<const battle::IBuilding*, int> _silos;  // number of calls of Look() since each silo was finished
  int _looks = 0, _numOfOrders = 0, _lastOrder = 0, _longestPause = 0;
};

}  // namespace warfleet
