#include "uses.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <optional>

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
      list.insert(list.end(), parts.size() > 1 ? std::stoi(parts[1]) : 1, parts[0]);
    }
  }
  return forces;
}

std::vector<Job> ReadJobs(const std::string& file) {
  std::ifstream in(file);
  if (!in) throw std::runtime_error("There is no " + file);
  std::vector<Job> jobs;
  for (std::string line; std::getline(in, line);) {
    if (line.empty() || line[0] == '#') continue;
    const std::vector<std::string> parts = Split(line, '|');
    if (line[0] != ' ') {
      jobs.push_back({.name = parts.at(0), .number = std::stoi(parts.at(1)), .choices = Words(parts.at(2))});
    } else {
      const std::vector<std::string> name = Words(parts.at(0));
      std::string joined;
      for (const std::string& word : name) joined += (joined.empty() ? "" : " ") + word;
      jobs.back().situations.push_back(
          {joined, Words(parts.at(1)), std::stof(parts.at(2)), ReadForces(parts.at(3)), ReadForces(parts.at(4))});
      if (parts.size() > 5) jobs.back().situations.back().level = std::stoi(parts[5]);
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
    if (++_looks * secondsBetweenLooks > static_cast<float>(_forces.after)) BuildNext();
    for (IBuilding* building : _own.BuildingMonitor().AliveBuildings()) {
      IFactory* const factory = dynamic_cast<IFactory*>(building);
      if (!factory || factory->GetBuildableState() != BuildableState::Completed || factory->UnitWrapper()) continue;
      const std::string& unit = factory->GetUnitCategory() == UnitCategory::Naval ? _forces.ship : _forces.aircraft;
      if (!unit.empty())
        factory->StartBuildingUnit(_battle.Factories().PrefabFactory().GetUnitWrapperPrefab(*UnitKeyOf(unit)));
    }
    if (_forces.aims && !_enemy.Fog().IsActive()) Aim();
  }

  const Cruiser& Own() const { return _own; }

 private:
  IBuilding* Build(const std::string& name) {
    const auto& prefab = _battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(*BuildingKeyOf(name));
    std::vector<ISlot*> slots = _own.SlotAccessor().GetFreeSlots(prefab.Buildable().GetSlotSpecification().Type);
    if (slots.empty() || !_own.DroneManager().CanSupportDroneConsumer(prefab.Buildable().NumOfDronesRequired()))
      return nullptr;
    if (!prefab.Buildable().GetSlotSpecification().PreferFromFront)
      std::reverse(slots.begin(), slots.end());  // guns prefer slots at the back
    const auto worse = [&](const ISlot* a, const ISlot* b) {
      return Suits(*a, prefab.Buildable()) < Suits(*b, prefab.Buildable());
    };
    IBuilding& building = _own.ConstructBuilding(prefab, **std::max_element(slots.begin(), slots.end(), worse));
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
    std::vector<std::string> standing;
    for (IBuilding* building : _own.BuildingMonitor().AliveBuildings()) {
      standing.push_back(building->PrefabName());
      if (building->GetBuildableState() == BuildableState::Completed) {
        if (building->PrefabName() == "NukeLauncher" && ++_looksAtSilo > 20) {  // the nuke has been launched
          _looksAtSilo = 0;
          building->Destroy();
          return;
        }
        continue;
      }
      IDroneConsumer* const consumer = building->DroneConsumer();
      if (consumer && consumer->State() == DroneConsumerState::Idle)
        _own.DroneManager().ToggleDroneConsumerFocus(*consumer);
      return;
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

// Plays a situation with one choice. The choice is worth the remaining health of the own hull minus the enemy's, both
// as fractions. Sinking the enemy adds a bonus, and losing the own hull costs as much; both are greater the earlier it
// happens.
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
  const bool isLeft = round % 2 == 0;
  Captain own(battle, isLeft ? Faction::Blues : Faction::Reds, situation.own);
  Captain enemy(battle, isLeft ? Faction::Reds : Faction::Blues, situation.enemy);
  enemy.SetUp(scene);
  own.SetUp(scene);
  own.Begin(choice, number);
  enemy.Begin("", 0);
  const double start = scene.GetClock().Time();
  Outcome outcome;
  const auto elapsed = [&] { return static_cast<float>(scene.GetClock().Time() - start); };
  const auto health = [](const Captain& captain) { return captain.Own().Health() / captain.Own().MaxHealth(); };
  for (float shown = 0; elapsed() < situation.seconds && !own.Own().IsDestroyed() && !enemy.Own().IsDestroyed();) {
    own.Look();
    enemy.Look();
    scene.Run(secondsBetweenLooks, 0.1);
    if (showEvery > 0 && elapsed() >= shown) {
      shown += showEvery;
      for (const Captain* captain : {&own, &enemy}) {
        std::printf("%4.0f s  %4.0f %%, %2d drones:", elapsed(), 100 * health(*captain),
                    captain->Own().DroneManager().NumOfDrones());
        for (const IBuilding* building : captain->Own().BuildingMonitor().AliveBuildings()) {
          std::printf(" %s %.0f", building->PrefabName().c_str(),
                      building->GetBuildableState() == BuildableState::Completed ? building->Health()
                                                                                 : -100 * building->BuildProgress());
        }
        for (const IUnit* unit : captain->Own().UnitMonitor().AliveUnits())
          std::printf(" ~%s", unit->PrefabName().c_str());
        std::printf("\n");
      }
    }
  }
  outcome.seconds = elapsed();
  outcome.own = own.Own().IsDestroyed() ? 0 : health(own);
  outcome.enemy = enemy.Own().IsDestroyed() ? 0 : health(enemy);
  const float early = 1 + (situation.seconds - outcome.seconds) / situation.seconds;
  outcome.worth =
      outcome.own - outcome.enemy + (enemy.Own().IsDestroyed() ? early : 0) - (own.Own().IsDestroyed() ? early : 0);
  return outcome;
}

}  // namespace

void ShowUses(int rounds, uint64_t seed, int processes) {
  const char* const file = std::getenv("SITUATIONS");
  std::vector<Job> jobs = ReadJobs(file ? file : "tools/uses.txt");
  if (const char* const only = std::getenv("ONLY"))
    std::erase_if(jobs, [&](const Job& job) { return !job.name.starts_with(only); });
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
  const std::vector<Outcome> outcomes =
      InProcesses<Outcome>(matches.size(), processes, [&](size_t i, Outcome& outcome) {
        const Match& match = matches[i];
        if (UnlockLevelOf(*match.choice) > match.situation->level) return;
        outcome = Play(*match.situation, *match.choice, match.job->number, match.round, seed * 1000 + match.round);
      });

  size_t next = 0;
  for (const Job& job : jobs) {
    const size_t choices = job.choices.size();
    std::vector<std::vector<double>> shares;  // percentages of rounds in which no other choice did better
    std::printf("\n%s\n", job.name.c_str());
    for (const Situation& situation : job.situations) {
      std::vector<double> best(choices), worth(choices);
      double seconds = 0;
      for (int round = 0; round < rounds; ++round, next += choices) {
        float highestWorth = -100;
        for (size_t i = 0; i < choices; ++i) highestWorth = std::max(highestWorth, outcomes[next + i].worth);
        const auto equal = std::count_if(&outcomes[next], &outcomes[next] + choices,
                                         [&](const Outcome& outcome) { return outcome.worth == highestWorth; });
        for (size_t i = 0; i < choices; ++i) {
          if (outcomes[next + i].worth == highestWorth) best[i] += 100.0 / static_cast<double>(equal) / rounds;
          worth[i] += outcomes[next + i].worth / rounds;
          seconds += outcomes[next + i].seconds / rounds / static_cast<double>(choices);
        }
      }
      shares.push_back(best);
      if (std::getenv("DETAILS")) {
        std::printf("  %-44s %4.0f s ", situation.name.c_str(), seconds);
        for (size_t i = 0; i < choices; ++i) std::printf(" %s %+.2f (%.0f)", job.choices[i].c_str(), worth[i], best[i]);
        std::printf("\n");
      }
    }
    for (size_t i = 0; i < choices; ++i) {
      size_t where = 0;
      const auto lead = [&](size_t situation) {
        double others = 0;
        for (size_t other = 0; other < choices; ++other)
          others = std::max(others, other == i ? 0 : shares[situation][other]);
        return shares[situation][i] - others;
      };
      for (size_t situation = 1; situation < shares.size(); ++situation) {
        if (lead(situation) > lead(where)) where = situation;
      }
      size_t second = i == 0 ? 1 : 0;
      for (size_t other = 0; other < choices; ++other) {
        if (other != i && shares[where][other] > shares[where][second]) second = other;
      }
      std::printf("%-22s %-10s %-44s %3.0f %%, %s %.0f %%\n", job.choices[i].c_str(),
                  lead(where) > 0 ? "best" : "NOWHERE", job.situations[where].name.c_str(), shares[where][i],
                  job.choices[second].c_str(), shares[where][second]);
    }
  }
}

}  // namespace warfleet
