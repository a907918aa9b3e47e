#include "uses.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <span>

#include "battle/battle.h"
#include "battle/buildables/build_speed.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "core/i_prefab_key.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/scene.h"
#include "many_battles.h"
#include "plan_words.h"

namespace warfleet {

using namespace battle;

namespace {

// What a side has when a situation begins, and what it does from then on.
struct Forces {
  int drones = 10;
  std::vector<std::string> buildings;  // there from the start, and rebuilt when lost
  std::vector<std::string> later;      // built once none of the above is missing
  std::string ship, aircraft;          // made by its factories
  bool aims = false;                   // targets guns first, then the hull, unless fog hides them
  float hull = 1;                      // remaining fraction of its health
  int after = 0;                       // seconds before it builds anything; factories work from the start
};

struct Situation {
  std::string name;
  std::vector<std::string> hulls;  // both sides use the same hull; rounds alternate between these
  float seconds = 240;
  Forces own, enemy;
  int level = 100;  // of the campaign; anything unlocked later can't be chosen
};

// Choices for the same purpose, which are compared in the same situations.
struct Job {
  std::string name;
  int number = 1;  // how many of the chosen building are built
  std::vector<std::string> choices;
  std::vector<Situation> situations;
};

std::vector<std::string> Words(const std::string& text) {
  std::istringstream in(text);
  std::vector<std::string> words;
  for (std::string word; in >> word;) words.push_back(word);
  return words;
}

const data::BuildingKey* BuildingKeyOf(const std::string& name) {
  static const std::vector<data::BuildingKey> keys = data::StaticPrefabKeys::Buildings::AllKeys();
  return Find(keys, name);
}
const data::UnitKey* UnitKeyOf(const std::string& name) {
  static const std::vector<data::UnitKey> keys = data::StaticPrefabKeys::Units::AllKeys();
  return Find(keys, name);
}

int UnlockLevelOf(const std::string& name) {
  static const data::StaticData content;
  const data::BuildingKey* const building = BuildingKeyOf(name);
  return building ? content.BuildingUnlockLevel(*building) : content.UnitUnlockLevel(*UnitKeyOf(name));
}

void Make(Forces& forces, const std::string& unit) {
  const data::UnitKey* const key = UnitKeyOf(unit);
  if (!key) throw std::runtime_error("There is no unit " + unit);
  (key->GetUnitCategory() == UnitCategory::Naval ? forces.ship : forces.aircraft) = unit;
}

// Reads forces such as "12 Artillery*2 NavalFactory ~Frigate +Railgun aims".
Forces ReadForces(const std::string& text) {
  Forces forces;
  for (const std::string& word : Words(text)) {
    if (std::isdigit(word[0])) {
      forces.drones = std::stoi(word);
    } else if (word[0] == '~') {
      Make(forces, word.substr(1));
    } else if (word == "aims") {
      forces.aims = true;
    } else if (word.starts_with("after=")) {
      forces.after = std::stoi(word.substr(6));
    } else if (word.starts_with("hull=")) {
      forces.hull = std::stof(word.substr(5)) / 100;
    } else {
      const bool isLater = word[0] == '+';
      const std::vector<std::string> parts = Split(word.substr(isLater), '*');
      if (!BuildingKeyOf(parts[0])) throw std::runtime_error("There is no building " + parts[0]);
      std::vector<std::string>& list = isLater ? forces.later : forces.buildings;
      const int number = parts.size() > 1 ? std::stoi(parts[1]) : 1;
      list.insert(list.end(), number, parts[0]);
    }
  }
  return forces;
}

Situation ReadSituation(const std::vector<std::string>& parts) {
  Situation situation;
  for (const std::string& word : Words(parts.at(0))) {
    if (!situation.name.empty()) situation.name += " ";
    situation.name += word;
  }
  situation.hulls = Words(parts.at(1));
  situation.seconds = std::stof(parts.at(2));
  situation.own = ReadForces(parts.at(3));
  situation.enemy = ReadForces(parts.at(4));
  if (parts.size() > 5) situation.level = std::stoi(parts[5]);
  return situation;
}

std::vector<Job> ReadJobs(const std::string& file) {
  std::ifstream in(file);
  if (!in) throw std::runtime_error("There is no " + file);
  std::vector<Job> jobs;
  for (std::string line; std::getline(in, line);) {
    if (line.empty() || line[0] == '#') continue;
    const std::vector<std::string> parts = Split(line, '|');
    if (line[0] == ' ') {
      jobs.back().situations.push_back(ReadSituation(parts));
    } else {
      jobs.push_back({.name = parts.at(0), .number = std::stoi(parts.at(1)), .choices = Words(parts.at(2))});
    }
  }
  return jobs;
}

constexpr float secondsBetweenLooks = 0.5f;

// Plays one side.
class Captain final {
 public:
  Captain(Battle& battle, Faction side, const Forces& forces)
      : _battle(battle), _own(battle.Of(side)), _enemy(battle.Of(Opposite(side))), _forces(forces) {}

  // Builds everything that exists when the situation begins.
  void SetUp(Scene& scene) {
    _own.MakeInvincible();
    _own.DroneManager().SetNumOfDrones(100);
    _battle.BuildSpeedOf(_own.GetFaction()).SetBuildSpeed(BuildSpeed::VeryFast);
    for (const std::string& name : _forces.buildings) {
      IBuilding* const building = Build(name);
      for (int i = 0; building && i < 100 && building->GetBuildableState() != BuildableState::Completed; ++i)
        scene.Run(0.1, 0.1);
    }
  }

  void Begin(const std::string& choice, int number) {
    if (BuildingKeyOf(choice)) {
      _wishes.assign(number, choice);
    } else if (!choice.empty()) {
      Make(_forces, choice);
    }
    _wishes.insert(_wishes.end(), _forces.buildings.begin(), _forces.buildings.end());
    _wishes.insert(_wishes.end(), _forces.later.begin(), _forces.later.end());
    _own.DroneManager().SetNumOfDrones(_forces.drones);
    _battle.BuildSpeedOf(_own.GetFaction()).SetBuildSpeed(BuildSpeed::InfinitelySlow);
    _own.MakeDamagable();
    if (_forces.hull < 1) _own.TakeDamage((1 - _forces.hull) * _own.MaxHealth(), nullptr);
  }

  void Look() {
    ++_looks;
    if (_looks * secondsBetweenLooks > static_cast<float>(_forces.after)) BuildNext();
    SetFactoriesToWork();
    if (_forces.aims && !_enemy.Fog().IsActive()) Aim();
  }

  const Cruiser& Own() const { return _own; }

 private:
  void SetFactoriesToWork() {
    for (IBuilding* building : _own.BuildingMonitor().AliveBuildings()) {
      IFactory* const factory = dynamic_cast<IFactory*>(building);
      if (!factory || factory->GetBuildableState() != BuildableState::Completed || factory->UnitWrapper()) continue;
      const std::string& unit = factory->GetUnitCategory() == UnitCategory::Naval ? _forces.ship : _forces.aircraft;
      if (!unit.empty())
        factory->StartBuildingUnit(_battle.Factories().PrefabFactory().GetUnitWrapperPrefab(*UnitKeyOf(unit)));
    }
  }

  // Returns null if there is no free slot, or if the building needs more builders than the side has.
  IBuilding* Build(const std::string& name) {
    const auto& wrapper = _battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(*BuildingKeyOf(name));
    const IBuilding& prefab = wrapper.Buildable();
    const auto& place = prefab.GetSlotSpecification();
    std::vector<ISlot*> slots = _own.SlotAccessor().GetFreeSlots(place.Type);
    if (slots.empty() || !_own.DroneManager().CanSupportDroneConsumer(prefab.NumOfDronesRequired())) return nullptr;

    if (!place.PreferFromFront) std::reverse(slots.begin(), slots.end());  // guns prefer slots at the back
    const auto isWorse = [&](const ISlot* a, const ISlot* b) { return Suits(*a, prefab) < Suits(*b, prefab); };
    ISlot& best = **std::max_element(slots.begin(), slots.end(), isWorse);
    IBuilding& building = _own.ConstructBuilding(wrapper, best);
    _own.SlotHighlighter().UnhighlightSlots();
    return &building;
  }

  // Rates a slot: for a booster by the number of neighbours that it can boost, otherwise by whether it is meant for
  // such a building.
  static int Suits(const ISlot& slot, const IBuilding& building) {
    if (building.PrefabName() == "LocalBooster") {
      const std::vector<ISlot*>& neighbours = slot.NeighbouringSlots();
      return static_cast<int>(std::count_if(neighbours.begin(), neighbours.end(), [](const ISlot* neighbour) {
        return neighbour->Building().Value() && neighbour->Building().Value()->IsBoostable();
      }));
    }
    return slot.BuildingFunctionAffinity() == building.GetSlotSpecification().Function;
  }

  // Builds one building at a time, with all the builders that it needs.
  void BuildNext() {
    constexpr int looksUntilLaunched = 20;
    std::vector<std::string> standing;
    for (IBuilding* building : _own.BuildingMonitor().AliveBuildings()) {
      standing.push_back(building->PrefabName());
      if (building->GetBuildableState() != BuildableState::Completed) {
        CallBuilders(*building);
        return;
      }
      if (building->PrefabName() != "NukeLauncher") continue;
      ++_looksAtSilo;
      if (_looksAtSilo > looksUntilLaunched) {  // makes room for the next nuke
        _looksAtSilo = 0;
        building->Destroy();
        return;
      }
    }

    for (const std::string& name : _wishes) {
      const auto found = std::find(standing.begin(), standing.end(), name);
      if (found != standing.end()) {
        standing.erase(found);
      } else if (Build(name)) {
        return;
      }
    }
  }

  void CallBuilders(IBuilding& building) {
    IDroneConsumer* const consumer = building.DroneConsumer();
    if (consumer && consumer->State() == DroneConsumerState::Idle)
      _own.DroneManager().ToggleDroneConsumerFocus(*consumer);
  }

  void Aim() {
    ITarget* target = &_enemy;
    for (IBuilding* building : _enemy.BuildingMonitor().AliveBuildings()) {
      const bool isGun =
          building->Category() == BuildingCategory::Offence || building->Category() == BuildingCategory::Ultra;
      if (isGun && building->GetBuildableState() == BuildableState::Completed) target = building;
    }
    if (target != _target) _battle.CommandsOf(_own.GetFaction()).ToggleChosenTarget(*target);
    _target = target;
  }

  Battle& _battle;
  Cruiser& _own;
  Cruiser& _enemy;
  Forces _forces;
  std::vector<std::string> _wishes;
  ITarget* _target = nullptr;
  int _looks = 0, _looksAtSilo = 0;
};

struct Outcome {
  float worth = -100;  // -100: not played
  float seconds = 0, own = 0, enemy = 0;
};

// Returns the remaining health as a fraction.
float HealthOf(const Captain& captain) { return captain.Own().Health() / captain.Own().MaxHealth(); }

// Prints everything that a side has. Instead of its health, an unfinished building shows its progress as a negative
// percentage.
void Show(const Captain& captain, float seconds) {
  const Cruiser& cruiser = captain.Own();
  std::printf("%4.0f s  %4.0f %%, %2d drones:", seconds, 100 * HealthOf(captain), cruiser.DroneManager().NumOfDrones());
  for (const IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
    const bool isFinished = building->GetBuildableState() == BuildableState::Completed;
    std::printf(" %s %.0f", building->PrefabName().c_str(),
                isFinished ? building->Health() : -100 * building->BuildProgress());
  }
  for (const IUnit* unit : cruiser.UnitMonitor().AliveUnits()) std::printf(" ~%s", unit->PrefabName().c_str());
  std::printf("\n");
}

// Plays a situation with one choice. The choice is worth the remaining health of the side's own hull minus that of the
// enemy's hull, both as fractions. Sinking the enemy adds a bonus, and being sunk costs as much; both are greater the
// earlier it happens.
Outcome Play(const Situation& situation, const std::string& choice, int number, int round, uint64_t seed,
             float showEvery = 0) {
  const std::string& hull = situation.hulls[round % situation.hulls.size()];
  BattleRules rules;
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    rules.Of(side) = {
        .isPerson = true, .hull = data::HullKey(hull), .buildSpeedMultiplier = BuildSpeedCalculator::PlayerBuildSpeed};
  }
  Scene scene("Uses");
  Battle battle(scene, BattleSetup{.rules = rules, .seed = seed});
  const Faction ownSide = round % 2 == 0 ? Faction::Blues : Faction::Reds;
  Captain own(battle, ownSide, situation.own);
  Captain enemy(battle, Opposite(ownSide), situation.enemy);
  enemy.SetUp(scene);
  own.SetUp(scene);
  own.Begin(choice, number);
  enemy.Begin("", 0);

  const double start = scene.GetClock().Time();
  const auto elapsed = [&] { return static_cast<float>(scene.GetClock().Time() - start); };
  float nextShown = 0;
  while (elapsed() < situation.seconds && !own.Own().IsDestroyed() && !enemy.Own().IsDestroyed()) {
    own.Look();
    enemy.Look();
    scene.Run(secondsBetweenLooks, 0.1);
    if (showEvery > 0 && elapsed() >= nextShown) {
      nextShown += showEvery;
      Show(own, elapsed());
      Show(enemy, elapsed());
    }
  }

  Outcome outcome;
  outcome.seconds = elapsed();
  outcome.own = own.Own().IsDestroyed() ? 0 : HealthOf(own);
  outcome.enemy = enemy.Own().IsDestroyed() ? 0 : HealthOf(enemy);
  const float early = 1 + (situation.seconds - outcome.seconds) / situation.seconds;
  outcome.worth = outcome.own - outcome.enemy;
  if (enemy.Own().IsDestroyed()) outcome.worth += early;
  if (own.Own().IsDestroyed()) outcome.worth -= early;
  return outcome;
}

// Plays all situations of all jobs. Returns the outcomes of one situation after the other, each in the order that
// `Rate` expects.
std::vector<Outcome> PlayAll(const std::vector<Job>& jobs, int rounds, uint64_t seed, int processes) {
  struct Match {
    const Job* job;
    const Situation* situation;
    const std::string* choice;
    int round;
  };
  std::vector<Match> matches;
  for (const Job& job : jobs) {
    for (const Situation& situation : job.situations) {
      for (int round = 0; round < rounds; ++round) {
        for (const std::string& choice : job.choices) matches.push_back({&job, &situation, &choice, round});
      }
    }
  }
  return InProcesses<Outcome>(matches.size(), processes, [&](size_t i, Outcome& outcome) {
    const Match& match = matches[i];
    if (UnlockLevelOf(*match.choice) > match.situation->level) return;
    outcome = Play(*match.situation, *match.choice, match.job->number, match.round, seed * 1000 + match.round);
  });
}

// How well the choices of a job did in one situation, on average.
struct Rating {
  std::vector<double> best;  // percentage of rounds in which no other choice did better
  std::vector<double> worth;
  double seconds = 0;
};

// The outcomes are those of all choices in the first round, then those of the second round, and so on.
Rating Rate(std::span<const Outcome> outcomes, size_t choices) {
  const int rounds = static_cast<int>(outcomes.size() / choices);
  Rating rating{std::vector<double>(choices), std::vector<double>(choices)};
  for (; !outcomes.empty(); outcomes = outcomes.subspan(choices)) {
    const std::span<const Outcome> round = outcomes.first(choices);
    const float highestWorth = std::ranges::max(round, {}, &Outcome::worth).worth;
    const auto numOfBest = std::ranges::count(round, highestWorth, &Outcome::worth);
    for (size_t i = 0; i < choices; ++i) {
      if (round[i].worth == highestWorth) rating.best[i] += 100.0 / static_cast<double>(numOfBest) / rounds;
      rating.worth[i] += round[i].worth / rounds;
      rating.seconds += round[i].seconds / rounds / static_cast<double>(choices);
    }
  }
  return rating;
}

// Returns the index of the best choice in a situation, apart from this one.
size_t RivalOf(size_t choice, const Rating& rating) {
  size_t rival = choice == 0 ? 1 : 0;
  for (size_t other = 0; other < rating.best.size(); ++other) {
    if (other != choice && rating.best[other] > rating.best[rival]) rival = other;
  }
  return rival;
}

// Prints in which situation a choice has the greatest lead over all others.
void ShowBestUse(const Job& job, const std::vector<Rating>& ratings, size_t choice) {
  const auto lead = [&](const Rating& rating) { return rating.best[choice] - rating.best[RivalOf(choice, rating)]; };
  size_t best = 0;
  for (size_t situation = 1; situation < ratings.size(); ++situation) {
    if (lead(ratings[situation]) > lead(ratings[best])) best = situation;
  }
  const Rating& rating = ratings[best];
  const size_t rival = RivalOf(choice, rating);
  std::printf("%-22s %-10s %-44s %3.0f %%, %s %.0f %%\n", job.choices[choice].c_str(),
              lead(rating) > 0 ? "best" : "NOWHERE", job.situations[best].name.c_str(), rating.best[choice],
              job.choices[rival].c_str(), rating.best[rival]);
}

}  // namespace

void ShowUses(int rounds, uint64_t seed, int processes) {
  const char* const file = std::getenv("SITUATIONS");
  std::vector<Job> jobs = ReadJobs(file ? file : "tools/uses.txt");
  if (const char* const only = std::getenv("ONLY"))
    std::erase_if(jobs, [&](const Job& job) { return !job.name.starts_with(only); });
  const std::vector<Outcome> outcomes = PlayAll(jobs, rounds, seed, processes);

  std::span<const Outcome> remaining = outcomes;
  for (const Job& job : jobs) {
    const size_t choices = job.choices.size();
    const size_t numOfOutcomes = choices * rounds;  // per situation
    std::vector<Rating> ratings;
    std::printf("\n%s\n", job.name.c_str());
    for (const Situation& situation : job.situations) {
      const Rating& rating = ratings.emplace_back(Rate(remaining.first(numOfOutcomes), choices));
      remaining = remaining.subspan(numOfOutcomes);
      if (!std::getenv("DETAILS")) continue;
      std::printf("  %-44s %4.0f s ", situation.name.c_str(), rating.seconds);
      for (size_t i = 0; i < choices; ++i)
        std::printf(" %s %+.2f (%.0f)", job.choices[i].c_str(), rating.worth[i], rating.best[i]);
      std::printf("\n");
    }
    for (size_t i = 0; i < choices; ++i) ShowBestUse(job, ratings, i);
  }
}

}  // namespace warfleet
