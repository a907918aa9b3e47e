// A player as the campaign meets him: one order every 1.2 s, through the same commands as taps. He follows a plan of
// his own, answers what he sees coming, and calls his builders to what is done sooner.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/battle.h"

namespace warfleet {

namespace data {
class GameModel;
}

// What is built, by template name; several names: the first one that he has. A factory also says what it makes.
struct Wish {
  std::vector<std::string> buildings, units;
};

struct PersonsPlan {
  std::string name;
  std::string hull;  // that he sails as soon as he has it; otherwise one of the newest
  std::vector<Wish> first, againstAircraft, againstShips, later;
};

// A line each: name, hull | first | against aircraft | against ships | later.
std::vector<PersonsPlan> ReadPersonsPlans(const std::string& file);

class Person final {
 public:
  static constexpr float SecondsBetweenOrders = 1.2f;

  Person(battle::Battle& battle, const PersonsPlan& plan, const data::GameModel& unlocks);

  void Look();  // every 1.2 s
  int NumOfOrders() const { return _numOfOrders; }
  // Without an order, in seconds: now, and at worst.
  float Pause() const { return static_cast<float>(_looks - _lastOrder) * SecondsBetweenOrders; }
  float LongestPause() const;

 private:
  bool Order();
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
  std::map<const battle::IBuilding*, int> _silos;  // for how many looks they have been finished
  int _looks = 0, _numOfOrders = 0, _lastOrder = 0, _longestPause = 0;
};

}  // namespace warfleet
