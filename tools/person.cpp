/*
 * Reads plans from a text file and plays one side of a battle by them, with at most one order for
 * each call of Look(). Order() tries the possible orders in a fixed sequence and stops at the
 * first that a command accepts, so upkeep of what stands comes before defences, and those before
 * the plan. The buildings are looked up again at each call. Between calls, the class keeps
 * counters, the age of finished launchers, and the units that each building should make, which
 * Place() stores and SetFactoriesToWork() uses.
 */
#include "person.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/user_target.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "plan_words.h"

namespace warfleet {

using namespace battle;

// Reads wishes such as "EngineeringBay*2 NukeLauncher/Artillery AirFactory=StratBomber/Bomber".
static std::vector<Wish> ReadWishes(const std::string& text) {
  static const std::vector<data::BuildingKey> keys = data::StaticPrefabKeys::Buildings::AllKeys();
  std::vector<Wish> wishes;
  std::istringstream in(text);
  for (std::string word; in >> word;) {
    // Without a sign, find() returns npos, the largest size_t, so the minimum below cuts at
    // whichever sign comes first or takes the whole word.
    const size_t times = word.find('*'), makes = word.find('=');
    Wish wish;
    wish.buildings = Split(word.substr(0, std::min(times, makes)), '/');
    if (makes != word.npos) wish.units = Split(word.substr(makes + 1), '/');
    for (const std::string& building : wish.buildings) {
      if (!Find(keys, building)) throw std::runtime_error("There is no building " + building);
    }
    // stoi stops at the first character that is not a digit, so "AirFactory*2=Bomber" gives 2. The
    // wish is then stored twice, and FollowPlan() counts each copy separately.
    const int number = times == word.npos ? 1 : std::stoi(word.substr(times + 1));
    wishes.insert(wishes.end(), number, wish);
  }
  return wishes;
}

// Throws if the file, a hull, a building or one of the five fields is missing. Split() yields no
// part after a final bar, so an empty last field still needs a space there.
std::vector<PersonsPlan> ReadPersonsPlans(const std::string& file) {
  std::ifstream in(file);
  if (!in) throw std::runtime_error("There is no " + file);
  const std::vector<data::HullKey> hulls = data::StaticPrefabKeys::Hulls::AllKeysExplicit();
  std::vector<PersonsPlan> plans;
  for (std::string line; std::getline(in, line);) {
    if (line.empty() || line[0] == '#') continue;
    const std::vector<std::string> parts = Split(line, '|');
    PersonsPlan& plan = plans.emplace_back();
    std::istringstream(parts.at(0)) >> plan.name >> plan.hull;
    if (!plan.hull.empty() && !Find(hulls, plan.hull)) throw std::runtime_error("There is no hull " + plan.hull);
    plan.first = ReadWishes(parts.at(1));
    plan.againstAircraft = ReadWishes(parts.at(2));
    plan.againstShips = ReadWishes(parts.at(3));
    plan.later = ReadWishes(parts.at(4));
  }
  return plans;
}

// Keeps references only, so the battle, the plan and the unlocks must outlive this object.
Person::Person(Battle& battle, const PersonsPlan& plan, const data::GameModel& unlocks)
    : _battle(battle), _plan(plan), _unlocks(unlocks) {}

// Look() updates _longestPause only when an order succeeds, so the pause that is still running is
// compared here. With the last order at look 3 and now look 13, it counts as 12 s.
float Person::LongestPause() const {
  return static_cast<float>(std::max(_longestPause, _looks - _lastOrder)) * SecondsBetweenOrders;
}

void Person::Look() {
  ++_looks;
  if (!Order()) return;
  // Must come before _lastOrder is overwritten, or the pause would always be zero.
  _longestPause = std::max(_longestPause, _looks - _lastOrder);
  _lastOrder = _looks;
  ++_numOfOrders;
}

bool Person::IsUnlocked(const std::string& building) const {
  static const std::vector<data::BuildingKey> keys = data::StaticPrefabKeys::Buildings::AllKeys();
  // Find() returns null for an unknown name. The dereference relies on ReadWishes() having
  // rejected such names.
  return _unlocks.IsBuildingUnlocked(*Find(keys, building));
}

static bool Includes(const Wish& wish, const std::string& building) {
  return std::ranges::find(wish.buildings, building) != wish.buildings.end();
}

bool Person::Order() {
  if (!Own().IsAlive() || !_battle.Theirs().IsAlive()) return false;
  if (ClearEmptySilo() || SetFactoriesToWork() || CallBuilders()) return true;

  const auto numUnderWay = std::ranges::count_if(
      Own().BuildingMonitor().AliveBuildings(),
      [](const IBuilding* building) { return building->GetBuildableState() != BuildableState::Completed; });
  // A defence may start beside one unfinished building, but the plan waits until nothing is under
  // way.
  if (numUnderWay < 2) {
    if (Answer("AirFactory", _plan.againstAircraft)) return true;
    if (Answer("NavalFactory", _plan.againstShips)) return true;
  }
  if (numUnderWay > 0) return false;

  if (FollowPlan()) return true;
  return !_battle.UserChosenTargetHelper().UserChosenTarget() && Own().Commands().ToggleChosenTarget(_battle.Theirs());
}

// Builds the next building of the plan, or one that has been lost.
bool Person::FollowPlan() {
  // Each standing building fulfils one wish at most, so its name is erased once matched. With two
  // wishes for the same building and one standing, the first takes it and the second is built.
  // Wishes that cannot be placed now are passed over.
  std::vector<std::string> standing;
  for (const IBuilding* building : Own().BuildingMonitor().AliveBuildings()) standing.push_back(building->PrefabName());
  for (const Wish& wish : _plan.first) {
    const auto fulfilled =
        std::ranges::find_if(standing, [&](const std::string& building) { return Includes(wish, building); });
    if (fulfilled != standing.end()) {
      standing.erase(fulfilled);
    } else if (Place(wish)) {
      return true;
    }
  }
  // These wishes are not compared with what stands, so they repeat for as long as Place()
  // succeeds.
  return std::ranges::any_of(_plan.later, [this](const Wish& wish) { return Place(wish); });
}

// Demolishes a launcher that has fired its nuke, to make room for the next one.
bool Person::ClearEmptySilo() {
  constexpr int looksUntilLaunched = 8;
  for (IBuilding* building : Own().BuildingMonitor().AliveBuildings()) {
    if (building->PrefabName() != "NukeLauncher") continue;
    const bool isFinished = building->GetBuildableState() == BuildableState::Completed;
    int& looks = _silos[building];
    // Starting from zero while unfinished makes the eighth look at the finished launcher the one
    // that demolishes it, 8.4 s after the first.
    looks = isFinished ? looks + 1 : 0;
    if (looks == looksUntilLaunched) return Own().Commands().Demolish(*building);
  }
  return false;
}

bool Person::SetFactoriesToWork() {
  static const std::vector<data::UnitKey> keys = data::StaticPrefabKeys::Units::AllKeys();
  for (IBuilding* building : Own().BuildingMonitor().AliveBuildings()) {
    IFactory* const factory = dynamic_cast<IFactory*>(building);
    if (!factory || factory->GetBuildableState() != BuildableState::Completed || factory->UnitWrapper()) continue;
    // The units are in order of preference: one that is locked or refused gives way to the next.
    // Their names are first checked here.
    for (const std::string& unit : _makes[building]) {
      const data::UnitKey* const key = Find(keys, unit);
      if (!key) throw std::runtime_error("There is no unit " + unit);
      if (_unlocks.IsUnitUnlocked(*key) &&
          Own().Commands().StartUnit(*factory, _battle.Factories().PrefabFactory().GetUnitWrapperPrefab(*key)))
        return true;
    }
  }
  return false;
}

// Calls the builders to a waiting building if they are idle or busy with something that takes much longer.
bool Person::CallBuilders() {
  IBuilding* waiting = nullptr;
  // Stays infinite if no building is being worked on, so that the cheapest idle one is then called
  // to whatever it costs.
  float leastAtWork = std::numeric_limits<float>::infinity();
  for (IBuilding* building : Own().BuildingMonitor().AliveBuildings()) {
    if (building->GetBuildableState() == BuildableState::Completed || !building->DroneConsumer()) continue;
    if (building->DroneConsumer()->State() != DroneConsumerState::Idle) {
      leastAtWork = std::min(leastAtWork, building->CostInDroneS());
    } else if (!waiting || building->CostInDroneS() < waiting->CostInDroneS()) {
      waiting = building;
    }
  }
  // The margin keeps builders from switching between similar jobs: if the cheapest job at work
  // costs 100, a waiting one must cost less than 60.
  return waiting && waiting->CostInDroneS() < 0.6f * leastAtWork && Own().Commands().ToggleDroneFocus(*waiting);
}

// Builds one more defence than the enemy has factories of this kind, but no more than three.
bool Person::Answer(const std::string& danger, const std::vector<Wish>& answers) {
  const auto numOfDangers =
      std::ranges::count(_battle.Theirs().BuildingMonitor().AliveBuildings(), danger, &IBuilding::PrefabName);
  if (numOfDangers == 0) return false;

  const auto isAnswer = [&](const IBuilding* building) {
    return std::ranges::any_of(answers, [&](const Wish& wish) { return Includes(wish, building->PrefabName()); });
  };
  const auto numOfAnswers = std::ranges::count_if(Own().BuildingMonitor().AliveBuildings(), isAnswer);
  // With one enemy factory, zero or one defence lets another be built and two stop it; from two
  // factories on, three stop it. Unfinished defences count too.
  if (numOfAnswers > std::min<long>(numOfDangers, 2)) return false;
  return std::ranges::any_of(answers, [this](const Wish& wish) { return Place(wish); });
}

bool Person::Place(const Wish& wish) {
  static const std::vector<data::BuildingKey> keys = data::StaticPrefabKeys::Buildings::AllKeys();
  for (const std::string& name : wish.buildings) {
    if (!IsUnlocked(name)) continue;
    const auto& wrapper = _battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(*Find(keys, name));
    const SlotSpecification& place = wrapper.Buildable().GetSlotSpecification();
    if (!Own().SlotAccessor().IsSlotAvailable(place)) continue;
    if (!Own().Commands().Construct(*Own().SlotAccessor().GetFreeSlot(place), wrapper)) continue;
    // Takes the last building in the list for the new one, so this relies on Construct() appending
    // it. Even an empty list is stored, replacing any entry left under the same address.
    _makes[Own().BuildingMonitor().AliveBuildings().back()] = wish.units;
    return true;
  }
  return false;
}

}  // namespace warfleet
