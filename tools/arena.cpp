// Plays battles between computer opponents, without a window, and prints tables of who wins them, for balancing the
// game. See tools/arena for usage.
#include <cctype>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <numeric>
#include <random>

#include "battle/ai/ai_manager.h"
#include "battle/battle.h"
#include "battle/buildables/build_speed.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/i_targeting.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "core/i_prefab_key.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/tempos.h"
#include "data/model/game_model.h"
#include "engine/base/enums.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "guns.h"
#include "many_battles.h"
#include "person.h"
#include "plan_words.h"
#include "uses.h"

using namespace warfleet;
using namespace warfleet::battle;
using Buildings = data::StaticPrefabKeys::Buildings;
using Entry = data::BuildOrderEntry;

static const data::StaticData& Content() {
  static const data::StaticData content;
  return content;
}
static constexpr int allUnlocked = 100;  // higher than any level of the campaign

// ---------------------------------------------------------------- one battle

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
  float buildSpeed = BuildSpeedCalculator::PlayerBuildSpeed;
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

static constexpr float maxBattleInS = 900;

struct FixedPlan final : data::IStrategyFactory {
  explicit FixedPlan(const Plan& plan) : plan(plan) {}
  data::Strategy GetAdaptiveStrategy() const override {
    static data::BuildOrder opening;  // the strategy reads it after this call returns, but before the next one
    static constexpr data::BaseStrategy base{[] { return opening; }};
    opening = plan.opening;
    return {&base, plan.attacks};
  }
  data::Strategy GetBasicStrategy() const override { return GetAdaptiveStrategy(); }
  const Plan& plan;
};

template <class TKey>
static bool IsUnlocked(const TKey& key, int level, int (data::StaticData::*unlockedIn)(const TKey&) const) {
  return level >= allUnlocked || (Content().*unlockedIn)(key) <= level;
}

static std::unique_ptr<data::GameModel> Unlocks(const Side& side) {
  auto game = std::make_unique<data::GameModel>();
  const data::BuildingKey* only = nullptr;
  for (const data::BuildingKey& key : Content().BuildingKeys()) {
    if (key.PrefabName() == side.only) only = &key;
  }
  for (const data::BuildingKey& key : Content().BuildingKeys()) {
    const bool isLeftOut = only && key.GetBuildingCategory() == only->GetBuildingCategory() && !(key == *only);
    if (!isLeftOut && (only == &key || IsUnlocked(key, side.level, &data::StaticData::BuildingUnlockLevel)))
      game->AddUnlockedBuilding(key);
  }
  for (const data::UnitKey& key : Content().UnitKeys()) {
    if (IsUnlocked(key, side.level, &data::StaticData::UnitUnlockLevel)) game->AddUnlockedUnit(key);
  }
  for (int won = 1; won < std::min(side.level, 31); ++won) game->AddCompletedLevel({won, Difficulty::Normal});
  return game;
}

// Prints everything that a side has at the moment, whether finished or not.
static void Show(const Cruiser& cruiser) {
  std::map<std::string, int> standing;
  for (const IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
    const bool isDone = building->GetBuildableState() == BuildableState::Completed;
    const std::string drones =
        building->DroneConsumer() ? " (" + std::to_string(building->DroneConsumer()->NumOfDrones()) + ")" : "";
    ++standing[building->PrefabName() +
               (isDone ? "" : " " + std::to_string(std::lround(100 * building->BuildProgress())) + " %") + drones];
  }
  for (const IUnit* unit : cruiser.UnitMonitor().AliveUnits()) {
    const bool isDone = unit->GetBuildableState() == BuildableState::Completed;
    const std::string place =
        unit->GetTargetType() == TargetType::Ships ? " at " + std::to_string(std::lround(unit->Position().x)) : "";
    ++standing["~" + unit->PrefabName() + place +
               (isDone ? "" : " " + std::to_string(std::lround(100 * unit->BuildProgress())) + " %")];
  }
  std::printf("  %s %.0f, %d drones:", cruiser.Name().c_str(), cruiser.Health(), cruiser.DroneManager().NumOfDrones());
  for (const auto& [name, count] : standing) std::printf(" %d %s", count, name.c_str());
  std::printf("\n");
}

// Helps the computer when it plays for the player. The AI is made for opponents: it builds only one defence against
// ships, no matter how many come, starts the most expensive ship even if that takes all builders for two minutes, and
// never chooses a target. This class does what any attentive player would do.
class PersonsEye final {
 public:
  PersonsEye(Battle& battle, const data::GameModel& unlocks)
      : _battle(battle), _own(battle.Mine()), _enemy(battle.Theirs()), _unlocks(unlocks) {
    _shipStarted = _own.UnitMonitor().UnitStarted().Subscribe(
        [this](const UnitStartedEventArgs& args) { Reconsider(args.StartedUnit); });
  }

  void Look() {
    Defend(TargetType::Ships, 1);
    Defend(TargetType::Aircraft, 2);
    KeepBuildersBusy();
    Aim();
  }

 private:
  IPrefabFactory& Prefabs() const { return _battle.Factories().PrefabFactory(); }

  static bool CanAttack(const ITarget& own, TargetType enemy) {
    return std::find(own.AttackCapabilities().begin(), own.AttackCapabilities().end(), enemy) !=
           own.AttackCapabilities().end();
  }

  void Defend(TargetType attackers, int attackersForEach) {
    const auto& units = _enemy.UnitMonitor().AliveUnits();
    const auto& buildings = _own.BuildingMonitor().AliveBuildings();
    const auto numOfAttackers = std::count_if(units.begin(), units.end(), [&](const IUnit* unit) {
      return unit->GetTargetType() == attackers && unit->GetBuildableState() == BuildableState::Completed;
    });
    int numOfDefences = 0;
    for (const IBuilding* building : buildings) {
      if (building->Category() != BuildingCategory::Defence || !CanAttack(*building, attackers)) continue;
      if (building->GetBuildableState() != BuildableState::Completed) return;  // builds one defence at a time
      ++numOfDefences;
    }
    if (numOfAttackers == 0 || numOfDefences * attackersForEach > numOfAttackers) return;
    BuildBest(BuildingCategory::Defence, attackers);
  }

  // Builds a gun if the builders have been idle for a while, regardless of the plan.
  void KeepBuildersBusy() {
    const auto& buildings = _own.BuildingMonitor().AliveBuildings();
    const bool anybodyWorks = std::any_of(buildings.begin(), buildings.end(), [](const IBuilding* building) {
      return building->DroneConsumer() && building->DroneConsumer()->NumOfDrones() > 0;
    });
    _idleLooks = anybodyWorks ? 0 : _idleLooks + 1;
    if (_idleLooks >= 3) BuildBest(BuildingCategory::Offence, TargetType::Cruiser);
  }

  void BuildBest(BuildingCategory category, TargetType enemy) {
    const IBuildableWrapper<IBuilding>* best = nullptr;
    for (const data::BuildingKey& key : _unlocks.GetUnlockedBuildings(category)) {
      const auto& wrapper = Prefabs().GetBuildingWrapperPrefab(key);
      const IBuilding& prefab = wrapper.Buildable();
      if (!CanAttack(prefab, enemy) || prefab.NumOfDronesRequired() > _own.DroneManager().NumOfDrones()) continue;
      if (_own.SlotAccessor().IsSlotAvailable(prefab.GetSlotSpecification())) best = &wrapper;  // keeps the newest one
    }
    if (best) _own.ConstructBuilding(*best, *_own.SlotAccessor().GetFreeSlot(best->Buildable().GetSlotSpecification()));
  }

  // Targets the enemy's guns first, then the cruiser.
  void Aim() {
    ITarget* target = &_enemy;
    for (IBuilding* building : _enemy.BuildingMonitor().AliveBuildings()) {
      const bool isGun = building->Category() == BuildingCategory::Offence &&
                         building->GetBuildableState() == BuildableState::Completed;
      if (isGun) target = building;
    }
    if (_battle.UserChosenTargetHelper().UserChosenTarget() != target)
      _battle.CommandsOf(_own.GetFaction()).ToggleChosenTarget(*target);
  }

  void Reconsider(const IUnit& started) {
    if (started.GetTargetType() != TargetType::Ships) return;
    const int maxDrones = std::max(2, 2 * _own.DroneManager().NumOfDrones() / 3);
    if (started.NumOfDronesRequired() <= maxDrones) return;
    const IBuildableWrapper<IUnit>* best = nullptr;
    for (const data::UnitKey& key : _unlocks.GetUnlockedUnits(UnitCategory::Naval)) {
      const auto& wrapper = Prefabs().GetUnitWrapperPrefab(key);
      const int numOfDrones = wrapper.Buildable().NumOfDronesRequired();
      if (numOfDrones <= maxDrones && (!best || numOfDrones > best->Buildable().NumOfDronesRequired())) best = &wrapper;
    }
    for (IBuilding* building : _own.BuildingMonitor().AliveBuildings()) {
      IFactory* const factory = dynamic_cast<IFactory*>(building);
      if (!best || !factory || factory->UnitUnderConstruction() != &started) continue;
      _own.GetScene().Defer(_own, 0, [factory, best] {
        if (!factory->IsDestroyed()) factory->StartBuildingUnit(*best);
      });
    }
  }

  Battle& _battle;
  Cruiser& _own;
  Cruiser& _enemy;
  const data::GameModel& _unlocks;
  Subscription _shipStarted;
  int _idleLooks = 0;
};

// Records which weapons damaged a cruiser by how much, and which buildings it lost.
class Wounds final {
 public:
  explicit Wounds(const Cruiser& cruiser) : _cruiser(cruiser), _health(cruiser.Health()) {
    _damaged = cruiser.Damaged().Subscribe([this](const DamagedEventArgs& args) {
      const auto* const by = dynamic_cast<const IBuildable*>(args.DamageSource);
      _lostTo[by ? by->PrefabName() : "others"] += std::max(0.0f, _health - _cruiser.Health());
      Look();
    });
    _buildingLost = cruiser.BuildingMonitor().BuildingDestroyed().Subscribe(
        [this](const BuildingDestroyedEventArgs& args) { ++_lostBuildings[args.DestroyedBuilding.PrefabName()]; });
  }
  void Look() { _health = _cruiser.Health(); }  // call this after repairs, which don't count as damage
  void Show() const {
    std::printf("  %s was hit by", _cruiser.Name().c_str());
    for (const auto& [name, health] : _lostTo) std::printf(" %s %.0f", name.c_str(), health);
    std::printf("; lost");
    for (const auto& [name, count] : _lostBuildings) std::printf(" %d %s", count, name.c_str());
    std::printf("\n");
  }

 private:
  const Cruiser& _cruiser;
  float _health;
  std::map<std::string, float> _lostTo;
  std::map<std::string, int> _lostBuildings;
  Subscription _damaged, _buildingLost;
};

static Result Play(const Match& match, uint64_t seed, float showEvery = 0) {
  const std::unique_ptr<data::GameModel> unlocks[] = {Unlocks(match.left), Unlocks(match.right)};
  BattleRules rules;
  if (std::getenv("MATCH")) rules.combat = CombatRules::ForMatch();
  rules.mode = match.quest >= 0 ? GameMode::SideQuest : GameMode::Campaign;
  rules.level = match.level;
  rules.sideQuest = match.quest;
  rules.difficulty = match.difficulty;
  if (const char* const delay = std::getenv("DELAY")) rules.aiTaskDelayInS = std::stof(delay);
  rules.Of(Faction::Blues) = {.isPerson = !match.isEven,
                              .hull = data::HullKey(match.left.hull),
                              .buildSpeedMultiplier = match.left.buildSpeed,
                              .tempo = match.headStart.playersTempo};
  rules.Of(Faction::Reds) = {.hull = data::HullKey(match.right.hull),
                             .buildSpeedMultiplier = match.right.buildSpeed,
                             .healthMultiplier = match.headStart.opponentsHealth,
                             .tempo = match.right.tempo};
  if (match.person) {
    rules.Of(Faction::Blues).buildings = Buildings::AllKeys();
    rules.Of(Faction::Blues).units = data::StaticPrefabKeys::Units::AllKeys();
  }
  Scene scene("Arena");
  Battle battle(scene, BattleSetup{.rules = rules, .seed = seed});
  if (!battle.Theirs().IsCruiser()) battle.Theirs().AdjustStatsByDifficulty(match.difficulty);

  std::vector<Subscription> listening;
  Result result{Result::Nobody};
  float lastEvent = 0;
  const auto happens = [&] {
    const float now = static_cast<float>(scene.GetClock().Time());
    result.dullest = std::max(result.dullest, now - lastEvent);
    lastEvent = now;
  };
  std::optional<Person> follower;
  if (match.person) follower.emplace(battle, *match.person, *unlocks[0]);
  Wounds wounds[] = {Wounds(battle.Mine()), Wounds(battle.Theirs())};
  float healthBefore = battle.Mine().Health();
  listening.push_back(battle.Mine().Damaged().Subscribe([&](const DamagedEventArgs&) {
    result.suffered += std::max(0.0f, healthBefore - battle.Mine().Health()) / battle.Mine().MaxHealth();
    healthBefore = battle.Mine().Health();
  }));
  for (const Faction faction : {Faction::Blues, Faction::Reds}) {
    const Side& side = faction == Faction::Blues ? match.left : match.right;
    Cruiser& cruiser = battle.Of(faction);
    if (follower && faction == Faction::Blues) continue;
    const auto& info = scene.Make<LevelInfo>(cruiser, battle.Of(Opposite(faction)), *unlocks[faction == Faction::Reds],
                                             battle.Factories().PrefabFactory());
    const FixedPlan plan(side.plan);
    AIManager(battle.Factories(), Content(), plan)
        .CreateAI(info, Difficulty::Normal);  // always the adaptive AI, regardless of the level's difficulty
    listening.push_back(cruiser.BuildingStarted().Subscribe([&] { cruiser.SlotHighlighter().UnhighlightSlots(); }));
    listening.push_back(cruiser.BuildingMonitor().BuildingCompleted().Subscribe(happens));
    listening.push_back(cruiser.BuildingMonitor().BuildingDestroyed().Subscribe(happens));
    listening.push_back(cruiser.UnitMonitor().UnitCompleted().Subscribe(happens));
    listening.push_back(cruiser.UnitMonitor().UnitDestroyed().Subscribe(happens));
    for (const data::UnitKey& key : Content().UnitKeys()) {  // the callback refers to these keys, which are never freed
      if (key.PrefabName() != side.unit) continue;
      const auto& wrapper = battle.Factories().PrefabFactory().GetUnitWrapperPrefab(key);
      listening.push_back(cruiser.UnitMonitor().UnitStarted().Subscribe([&](const UnitStartedEventArgs& args) {
        const bool isAffordable = wrapper.Buildable().NumOfDronesRequired() <= cruiser.DroneManager().NumOfDrones();
        if (!isAffordable || args.StartedUnit.PrefabName() == side.unit ||
            args.StartedUnit.Category() != key.GetUnitCategory())
          return;
        for (IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
          IFactory* const factory = dynamic_cast<IFactory*>(building);
          if (factory && factory->UnitUnderConstruction() == &args.StartedUnit) {
            scene.Defer(cruiser, 0, [factory, &wrapper] {
              if (!factory->IsDestroyed()) factory->StartBuildingUnit(wrapper);
            });
          }
        }
      }));
    }
  }

  // Only the first loss counts: shells in the air may still sink the winner.
  listening.push_back(battle.Mine().Destroyed().Subscribe([&] {
    if (result.winner == Result::Nobody) result.winner = Result::Right;
  }));
  listening.push_back(battle.Theirs().Destroyed().Subscribe([&] {
    if (result.winner == Result::Nobody) result.winner = Result::Left;
  }));

  std::optional<PersonsEye> person;
  if (!match.isEven && !follower && match.left.plan.name != "Bombers") person.emplace(battle, *unlocks[0]);
  const float moment = follower ? Person::SecondsBetweenOrders : 2;
  std::vector<float> leads;
  while (scene.GetClock().Time() < maxBattleInS && !battle.Mine().IsDestroyed() && !battle.Theirs().IsDestroyed()) {
    result.health[0] = battle.Mine().Health() / battle.Mine().MaxHealth();
    result.health[1] = battle.Theirs().Health() / battle.Theirs().MaxHealth();
    for (int side = 0; side < 2; ++side) result.lowest[side] = std::min(result.lowest[side], result.health[side]);
    leads.push_back(result.health[0] - result.health[1]);
    if (showEvery > 0 && std::fmod(scene.GetClock().Time(), showEvery) < moment) {
      std::printf("%.0f s", scene.GetClock().Time());
      if (follower) std::printf(", %d orders, the last one %.0f s ago", follower->NumOfOrders(), follower->Pause());
      std::printf("\n");
      Show(battle.Mine());
      Show(battle.Theirs());
    }
    if (person) person->Look();
    if (follower) follower->Look();
    healthBefore = battle.Mine().Health();  // repairs don't count as damage
    for (Wounds& side : wounds) side.Look();
    scene.Run(moment, 0.1);
  }
  if (follower) result.longestPause = follower->LongestPause();
  for (const Wounds& side : wounds) {
    if (showEvery > 0) side.Show();
  }
  happens();
  result.seconds = static_cast<float>(scene.GetClock().Time());
  result.lead = leads[leads.size() / 2];
  return result;
}

// ---------------------------------------------------------------- effects of single numbers

// A group of numbers in templates, which is raised in a random half of the battles and lowered in the others. All knobs
// vary independently, so one series of battles shows the effect of each. KNOBS=FILE names a file with one line per
// knob: its name, templates, fields and amount ("Bombs Bomber,StratBomber damage 0.2"). The field "perks" stands for a
// hull's talents, of which only the part above 1 is changed.
struct Knob {
  std::vector<float*> values;
  std::vector<float> usual;
  float amount = 0;
  bool isPerk = false;
};

static void Collect(Fields& fields, const std::vector<std::string>& names, std::vector<float*>& values) {
  for (const Field& field : fields.All()) {
    if (field.kind->type == Kind::Type::Float && std::find(names.begin(), names.end(), field.name) != names.end()) {
      values.push_back(static_cast<float*>(field.value));
    } else if (field.kind->type == Kind::Type::List && field.kind->element->addFields) {
      for (size_t i = 0; i < field.kind->size(field.value); ++i) {
        Fields below;
        field.kind->element->addFields(field.kind->item(field.value, i), below);
        Collect(below, names, values);
      }
    }
  }
}

static void Collect(SceneObject& object, const std::vector<std::string>& names, std::vector<float*>& values) {
  for (Component* component : object.Components()) {
    Fields fields;
    component->AddFields(fields);
    Collect(fields, names, values);
  }
  for (SceneObject* child : object.Children()) Collect(*child, names, values);
}

static std::vector<Knob> ReadKnobs() {
  std::vector<Knob> knobs;
  const char* const file = std::getenv("KNOBS");
  std::ifstream in(file ? file : "");
  for (std::string name, templates, fields; in >> name >> templates >> fields;) {
    Knob& knob = knobs.emplace_back();
    in >> knob.amount;
    knob.isPerk = fields == "perks";
    for (const std::string& one : Split(templates, ',')) {
      Collect(Templates::Load(one), knob.isPerk ? std::vector<std::string>{"by"} : Split(fields, ','), knob.values);
    }
    if (knob.values.empty()) throw std::runtime_error(name + " changes nothing");
    for (const float* value : knob.values) knob.usual.push_back(*value);
  }
  return knobs;
}

static void Turn(std::vector<Knob>& knobs, uint64_t raised) {
  for (size_t i = 0; i < knobs.size(); ++i) {
    const float factor = raised >> i & 1 ? 1 + knobs[i].amount : 1 / (1 + knobs[i].amount);
    for (size_t value = 0; value < knobs[i].values.size(); ++value) {
      const float base = knobs[i].isPerk ? 1.0f : 0.0f;
      *knobs[i].values[value] = base + (knobs[i].usual[value] - base) * factor;
    }
  }
}

// ---------------------------------------------------------------- many battles

static int s_processes = 4;
static uint64_t s_seed = 1;

// Appends one line per battle to a file, for analyses that the tables below don't cover.
static void WriteDown(const char* file, const std::vector<Match>& matches, const std::vector<Result>& results) {
  FILE* const out = std::fopen(file, "a");
  if (!out) throw std::runtime_error(std::string("Can't write ") + file);
  for (size_t i = 0; i < matches.size(); ++i) {
    for (const Side* side : {&matches[i].left, &matches[i].right}) {
      std::fprintf(out, "%s\t%s\t%d\t%s\t%s\t", side->hull.c_str(), side->plan.name.c_str(), side->level,
                   side->only.c_str(), side->unit.c_str());
    }
    std::fprintf(out, "%d\t%.0f\t%.3f\t%.3f\t%llx\n", results[i].winner, results[i].seconds, results[i].lead,
                 results[i].suffered, static_cast<unsigned long long>(results[i].raised));
  }
  std::fclose(out);
}

// Plays all matches in several processes. A battle that crashes counts as not played.
static std::vector<Result> PlayAll(const std::vector<Match>& matches) {
  const std::vector<Result> copy = InProcesses<Result>(matches.size(), s_processes, [&](size_t match, Result& result) {
    static std::vector<Knob> knobs = ReadKnobs();  // one copy per process
    const uint64_t raised = std::mt19937_64(s_seed * 100000 + match)();
    Turn(knobs, raised);
    result = Play(matches[match], s_seed * 100000 + match);
    result.raised = raised;
  });
  for (size_t i = 0; i < copy.size() && std::getenv("ENDLESS"); ++i) {  // prints the commands that replay these battles
    const auto& [left, right] = std::tie(matches[i].left, matches[i].right);
    if (copy[i].winner != Result::Nobody) continue;
    std::printf("arena watch %s %s %s %s %d %llu\n", left.hull.c_str(), left.plan.name.c_str(), right.hull.c_str(),
                right.plan.name.c_str(), left.level, static_cast<unsigned long long>(s_seed * 100000 + i));
  }
  if (const char* const file = std::getenv("RESULTS")) WriteDown(file, matches, copy);
  return copy;
}

struct Tally {
  int played = 0, won = 0, drawn = 0, missing = 0;
  double seconds = 0;
  void Add(const Result& result, bool left) {
    if (result.winner == Result::NotPlayed) {
      ++missing;
      return;
    }
    ++played;
    won += result.Won(left);
    drawn += result.winner == Result::Nobody;
    seconds += result.seconds;
  }
  double Share() const { return played ? 100 * (won + 0.5 * drawn) / played : 0; }  // a draw is half a win
  double Endless() const { return played ? 100.0 * drawn / played : 0; }
  double Minutes() const { return played ? seconds / played / 60 : 0; }
};

// Prints how long the battles lasted and how they developed.
static void ShowCourse(const char* title, const std::vector<Result>& results) {
  std::vector<float> lengths;
  Tally left;
  int behind = 0, comebacks = 0, missing = 0;
  double dull = 0;
  for (const Result& result : results) {
    if (result.winner == Result::NotPlayed) {
      ++missing;
      continue;
    }
    left.Add(result, true);
    lengths.push_back(result.seconds / 60);
    dull += result.dullest;
    if (result.winner == Result::Nobody || std::abs(result.lead) < 0.02f) continue;
    ++behind;
    comebacks += result.Won(result.lead < 0);
  }
  std::sort(lengths.begin(), lengths.end());
  if (lengths.empty()) return;
  const auto at = [&](double share) {
    return lengths[static_cast<size_t>(share * static_cast<double>(lengths.size() - 1))];
  };
  std::printf(
      "%s: %zu battles, left side wins %.0f %%, unfinished after 15 min %.1f %%,\n"
      "  minutes %.1f / %.1f / %.1f (10th, 50th and 90th percentile),\n"
      "  won by the side that was behind at half time %.0f %%, longest time without events %.0f s on average%s\n",
      title, lengths.size(), left.Share(), 100.0 * left.drawn / left.played, at(0.1), at(0.5), at(0.9),
      behind ? 100.0 * comebacks / behind : 0.0, dull / static_cast<double>(lengths.size()),
      missing ? (", CRASHED " + std::to_string(missing)).c_str() : "");
}

// ---------------------------------------------------------------- plans

using Type = data::OffensiveType;
static constexpr data::OffensiveRequest High(Type type) { return {type, data::OffensiveFocus::High}; }

static Plan MakePlan(const std::string& opening, const std::string& attack) {
  using Orders = data::StaticBuildOrders::Adaptive;
  const std::map<std::string, data::BuildOrder> openings{
      {"Rush", Orders::Rush()}, {"Balanced", Orders::Balanced()}, {"Boom", Orders::Boom()}};
  const std::map<std::string, std::vector<data::OffensiveRequest>> attacks{
      {"Ships", {High(Type::Naval), {Type::Buildings}}},
      {"Aircraft", {High(Type::Air), {Type::Buildings}}},
      {"Guns", {High(Type::Buildings)}},
      {"Ultras", {High(Type::Ultras), {Type::Buildings}}},
      {"Mixed", {{Type::Naval}, {Type::Air}, {Type::Buildings}}},
      {"ShipsAndUltra", {High(Type::Naval), High(Type::Ultras)}}};
  // "Ships+CIWS" builds two CIWS early on.
  const std::vector<std::string> words = Split(attack, '+');
  Plan plan{opening + " " + attack, openings.at(opening), attacks.at(words[0])};
  for (const data::BuildingKey& key : Content().BuildingKeys()) {
    if (words.size() < 2 || key.PrefabName() != words[1]) continue;
    const Entry extra{Entry::Kind::Building, &key};
    plan.opening.insert(plan.opening.begin() + (key.GetBuildingCategory() == BuildingCategory::Ultra ? 12 : 3),
                        {extra, extra});
  }
  return plan;
}

// This plan needs orders only for the first twenty seconds, so it must not be enough to win the campaign.
static Plan OnlyBombers() {
  using Kind = Entry::Kind;
  const Entry bay{Kind::Building, &Buildings::DroneStation}, airFactory{Kind::Building, &Buildings::AirFactory},
      antiAir{Kind::Building, &Buildings::AntiAirTurret};
  return {"Bombers", {bay, airFactory, bay, airFactory, antiAir, antiAir}, {}};
}

static const char* const s_openings[] = {"Rush", "Balanced", "Boom"};
static const char* const s_attacks[] = {"Ships", "Aircraft", "Guns", "Ultras"};

// ---------------------------------------------------------------- tables

static std::vector<std::string> PlayableHulls() {
  std::vector<std::string> names;
  for (const data::HullKey& key : Content().HullKeys()) {
    if (key.PrefabName() != "FortressPrime") names.push_back(key.PrefabName());
  }
  return names;
}

// Plays every hull against every other one, on both sides, with the unlocks of an early, a middle and a late level.
static std::vector<Result> Hulls(int rounds) {
  constexpr int stages[] = {5, 15, 31};
  const std::vector<std::string> names = PlayableHulls();
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (const std::string& left : names) {
      for (const std::string& right : names) {
        if (left == right) continue;
        for (int stage = 0; stage < 3; ++stage) {
          const Plan plan = MakePlan(s_openings[(matches.size() / 3 + round) % 3], "Mixed");
          matches.push_back({.left = {left, plan, stages[stage]},
                             .right = {right, plan, stages[stage]},
                             .level = stages[stage],
                             .group = stage});
        }
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);
  std::printf("\n1. Hulls: share of wins in %% (early, middle, late, all), minutes\n");
  for (const std::string& name : names) {
    Tally stage[3], all;
    for (size_t i = 0; i < matches.size(); ++i) {
      if (matches[i].left.hull != name && matches[i].right.hull != name) continue;
      const bool left = matches[i].left.hull == name;
      stage[matches[i].group].Add(results[i], left);
      all.Add(results[i], left);
    }
    std::printf("%-12s %4.0f %4.0f %4.0f  %4.0f   %4.1f\n", name.c_str(), stage[0].Share(), stage[1].Share(),
                stage[2].Share(), all.Share(), all.Minutes());
  }
  return results;
}

// Returns the hull for a battle. Both sides use the same one, because hulls differ in their slots. All hulls take
// turns.
static const std::string& HullOf(size_t battle) {
  static const std::vector<std::string> hulls = PlayableHulls();
  return hulls[battle * 7 % hulls.size()];
}

// Plays every plan against every other one. Rounds alternate between half of the unlocks and all of them.
static std::vector<Result> Plans(int rounds) {
  std::vector<Plan> plans;
  for (const char* opening : s_openings) {
    for (const char* attack : s_attacks) {
      const bool isAffordable = std::strcmp(opening, "Rush") != 0 || std::strcmp(attack, "Ultras") != 0;
      if (isAffordable) plans.push_back(MakePlan(opening, attack));
    }
  }
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (size_t left = 0; left < plans.size(); ++left) {
      for (size_t right = 0; right < plans.size(); ++right) {
        const int level = round % 2 == 0 ? 15 : allUnlocked;
        const std::string& hull = HullOf(matches.size());
        if (left != right)
          matches.push_back({.left = {hull, plans[left], level},
                             .right = {hull, plans[right], level},
                             .group = static_cast<int>(left * 100 + right)});
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);
  std::printf("\n2a. Plans: share of wins in %% against each attack, against all, minutes\n%-18s", "");
  for (const char* attack : s_attacks) std::printf(" %8s", attack);
  std::printf("      all   min  endless\n");
  for (size_t plan = 0; plan < plans.size(); ++plan) {
    Tally against[4], all;
    for (size_t i = 0; i < matches.size(); ++i) {
      const size_t left = matches[i].group / 100, right = matches[i].group % 100;
      if (left != plan && right != plan) continue;
      const std::string& other = plans[left == plan ? right : left].name;
      for (int attack = 0; attack < 4; ++attack) {
        if (other.ends_with(s_attacks[attack])) against[attack].Add(results[i], left == plan);
      }
      all.Add(results[i], left == plan);
    }
    std::printf("%-18s", plans[plan].name.c_str());
    for (const Tally& tally : against) std::printf(" %8.0f", tally.Share());
    std::printf(" %8.0f  %4.1f %7.0f%%\n", all.Share(), all.Minutes(), all.Endless());
  }
  return results;
}

// Measures how valuable each building and unit is. The tested side builds ships and a gun, while its opponent attacks
// with each kind of weapon in turn. If a weapon is tested, the side may build no other weapon of the same category. Of
// any other building, the side builds two early on.
static std::vector<Result> Buildables(int rounds) {
  std::vector<Match> matches;
  std::vector<std::string> names;
  const auto add = [&](const std::string& name, Side side) {
    for (int round = 0; round < rounds; ++round) {
      for (int attack = 0; attack < 4; ++attack) {
        side.hull = HullOf(matches.size());
        const Side other{side.hull, MakePlan("Balanced", s_attacks[attack])};
        const bool left = (round + attack) % 2 == 0;
        matches.push_back({.left = left ? side : other,
                           .right = left ? other : side,
                           .group = static_cast<int>(names.size() * 10 + attack * 2 + left)});
      }
    }
    names.push_back(name);
  };
  add("(ships and a gun)", {.plan = MakePlan("Balanced", "Ships")});
  static const std::vector<data::BuildingKey> keys = Buildings::AllKeys();
  for (const data::BuildingKey& key : keys) {
    const BuildingCategory category = key.GetBuildingCategory();
    const bool isWeapon =
        category == BuildingCategory::Offence ||
        (category == BuildingCategory::Ultra && key.PrefabName() != "GlobeShield" &&
         key.PrefabName() != "KamikazeSignal" && key.PrefabName() != "Ultralisk" && key.PrefabName() != "UltraCIWS");
    Side side{.plan =
                  MakePlan("Balanced", category == BuildingCategory::Ultra && isWeapon ? "ShipsAndUltra" : "Ships")};
    if (isWeapon) {
      side.only = key.PrefabName();
    } else {
      const Entry extra{Entry::Kind::Building, &key};
      side.plan.opening.insert(side.plan.opening.begin() + (category == BuildingCategory::Ultra ? 12 : 3),
                               {extra, extra});
    }
    if (category != BuildingCategory::Factory) add(key.PrefabName(), side);
  }
  for (const data::UnitKey& key : Content().UnitKeys()) {
    add(key.PrefabName(),
        {.plan = MakePlan("Balanced", key.GetUnitCategory() == UnitCategory::Naval ? "Ships" : "Aircraft"),
         .unit = key.PrefabName()});
  }
  const std::vector<Result> results = PlayAll(matches);
  std::printf(
      "\n2b. Buildings and units: share of wins in %% of the side that uses them, by the opponent's attack\n%-18s", "");
  for (const char* attack : s_attacks) std::printf(" %8s", attack);
  std::printf("      all   min  endless\n");
  for (size_t name = 0; name < names.size(); ++name) {
    Tally against[4], all;
    for (size_t i = 0; i < matches.size(); ++i) {
      if (matches[i].group / 10 != static_cast<int>(name)) continue;
      const bool left = matches[i].group % 2;
      against[matches[i].group % 10 / 2].Add(results[i], left);
      all.Add(results[i], left);
    }
    std::printf("%-18s", names[name].c_str());
    for (const Tally& tally : against) std::printf(" %8.0f", tally.Share());
    std::printf(" %8.0f  %4.1f %7.0f%%\n", all.Share(), all.Minutes(), all.Endless());
  }
  return results;
}

constexpr int s_levels = 31;

// Returns the level that must be won to unlock a side quest. If other quests must be completed first, their levels
// count, too.
static int LevelThatOpens(int quest) {
  int level = 1;
  for (; quest >= 0; quest = Content().SideQuests()[quest].RequiredSideQuestID)
    level = std::max(level, std::min(Content().SideQuests()[quest].UnlockRequirementLevel, s_levels));
  return level;
}

// Returns the favourite hull if it is unlocked at this level. Otherwise, returns the newest hull of the campaign, or
// the one that is `older` steps before it.
static std::string HullFor(int level, int older, const std::string& favourite) {
  std::vector<std::string> hulls;
  for (int reached = 1; reached <= level; ++reached) {
    for (const data::HullKey& key : Content().GetHullsUnlockedInLevel(reached)) hulls.push_back(key.PrefabName());
  }
  if (std::ranges::find(hulls, favourite) != hulls.end()) return favourite;
  for (int quest = 0; quest < data::StaticData::NUM_OF_SIDEQUESTS; ++quest) {
    if (LevelThatOpens(quest) >= level) continue;
    for (const data::HullKey& key : Content().GetHullsUnlockedInSideQuest(quest)) {
      if (key.PrefabName() == favourite) return favourite;
    }
  }
  return hulls[hulls.size() - 1 - std::min<size_t>(older, hulls.size() - 1)];
}

// Returns a battle against the opponent of a level or side quest. The player has one of the newest hulls and everything
// that the campaign has unlocked so far.
static Match CampaignMatch(int number, bool isQuest, Difficulty difficulty, const Plan& plan, int olderHull = 0,
                           const PersonsPlan* person = nullptr) {
  const int reached = isQuest ? LevelThatOpens(number) : number;
  const data::ILevelStrategies& strategies = isQuest ? Content().SideQuestStrategies() : Content().Strategies();
  const data::Strategy strategy = strategies.GetAdaptiveStrategy(number);
  const data::HullKey& hull = isQuest ? Content().SideQuests()[number].Hull : Content().Levels()[number - 1].Hull;
  return {
      .left = {HullFor(reached, olderHull, person ? person->hull : ""), person ? Plan{person->name} : plan, reached},
      .right = {.hull = hull.PrefabName(),
                .plan = {"Its own", strategy.BaseStrategy->BuildOrder(), strategy.Offensives},
                .level = reached,
                .buildSpeed = BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(difficulty, number, isQuest),
                .tempo = data::TempoOf(number, isQuest)},
      .isEven = false,
      .level = isQuest ? reached : number,
      .quest = isQuest ? number : -1,
      .difficulty = difficulty,
      .person = person};
}

static std::vector<Plan> SensiblePlans() {
  return {MakePlan("Balanced", "Guns"), MakePlan("Balanced", "Mixed"), MakePlan("Boom", "Guns"),
          MakePlan("Balanced", "Ships")};
}

static std::string NameOfBattle(int i) {
  return i < s_levels ? "level " + std::to_string(i + 1) : "quest " + std::to_string(i - s_levels);
}

// Returns all levels and side quests, or only those that the environment variable ONLY lists.
static std::vector<int> BattlesOfCampaign() {
  std::vector<int> battles(s_levels + data::StaticData::NUM_OF_SIDEQUESTS);
  std::iota(battles.begin(), battles.end(), 0);
  if (const char* const only = std::getenv("ONLY")) {
    const std::vector<std::string> names = Split(only, ',');
    std::erase_if(battles, [&](int i) { return std::ranges::find(names, NameOfBattle(i)) == names.end(); });
  }
  return battles;
}

// Plays the campaign with each plan in turn, and alternates between the three newest hulls.
static std::vector<Result> Campaign(int rounds, const std::vector<Difficulty>& difficulties,
                                    const std::vector<Plan>& plans) {
  const std::vector<int> battles = BattlesOfCampaign();
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (size_t difficulty = 0; difficulty < difficulties.size(); ++difficulty) {
      for (const int i : battles) {
        const bool isQuest = i >= s_levels;
        matches.push_back(CampaignMatch(isQuest ? i - s_levels : i + 1, isQuest, difficulties[difficulty],
                                        plans[round % plans.size()], round % 3));
        matches.back().group = static_cast<int>(difficulty) * 100 + i;
        if (plans.size() == 1) matches.back().left.unit = "Bomber";
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);
  std::printf("\n3. Campaign: the player's share of wins in %%, and minutes, on");
  for (const Difficulty difficulty : difficulties) std::printf(" %s", std::string(NameOf(difficulty)).c_str());
  std::printf("\n");
  for (size_t row = 0; row < battles.size(); ++row) {
    const int i = battles[row];
    std::printf("%-8s %-13s", NameOfBattle(i).c_str(), matches[row].right.hull.c_str());
    for (size_t difficulty = 0; difficulty < difficulties.size(); ++difficulty) {
      Tally tally;
      for (size_t match = 0; match < matches.size(); ++match) {
        if (matches[match].group == static_cast<int>(difficulty) * 100 + i) tally.Add(results[match], true);
      }
      std::printf("  %4.0f %4.1f", tally.Share(), tally.Minutes());
    }
    std::printf("\n");
  }
  return results;
}

// Simulates players who stick to one plan. No plan should win the whole campaign, and a victory should cost some
// health.
static std::vector<Result> Persons(int rounds) {
  constexpr Difficulty difficulties[] = {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder};
  constexpr int firstLevel = 10;  // by then the buildings of the plans are unlocked
  const char* const file = std::getenv("PERSONS");
  const std::vector<PersonsPlan> plans = ReadPersonsPlans(file ? file : "tools/persons.txt");
  const auto isCounted = [](int level) {
    return level >= firstLevel && level != 15 && level != s_levels;
  };  // no bosses
  const char* const only = std::getenv("ONLY");
  const std::vector<std::string> names = Split(only ? only : "", ',');
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (size_t plan = 0; plan < plans.size(); ++plan) {
      for (const Difficulty difficulty : difficulties) {
        for (int level = 1; level <= s_levels; ++level) {
          if (only && std::ranges::find(names, "level " + std::to_string(level)) == names.end()) continue;
          Match& match = matches.emplace_back(CampaignMatch(level, false, difficulty, {}, round % 3, &plans[plan]));
          match.group = static_cast<int>(plan);
          match.headStart = data::HeadStartIn(level, difficulty);
        }
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);
  std::printf("\n5. One plan for all levels: wins on 20 ordinary levels from %d on, on Normal and Harder;\n",
              firstLevel);
  std::printf(
      "   victories that cost a tenth of the health or more, in %%; longest time without an order, in s; minutes\n");
  const auto show = [&](const char* name, const auto& isMeant) {
    double won[2] = {}, played[2] = {}, fights = 0, pause = 0, seconds = 0;
    for (size_t i = 0; i < matches.size(); ++i) {
      if (!isMeant(matches[i]) || !isCounted(matches[i].level) || matches[i].difficulty == Difficulty::Hard) continue;
      const int harder = matches[i].difficulty == Difficulty::Harder;
      ++played[harder];
      if (!results[i].Won(true)) continue;
      ++won[harder];
      fights += results[i].suffered >= 0.1f;
      pause += results[i].longestPause;
      seconds += results[i].seconds;
    }
    const double all = std::max(1.0, won[0] + won[1]);
    std::printf("%-10s %5.1f %5.1f %6.0f %6.0f %6.1f\n", name, 20 * won[0] / std::max(1.0, played[0]),
                20 * won[1] / std::max(1.0, played[1]), 100 * fights / all, pause / all, seconds / all / 60);
  };
  for (size_t plan = 0; plan < plans.size(); ++plan)
    show(plans[plan].name.c_str(), [&](const Match& match) { return match.group == static_cast<int>(plan); });
  show("all", [](const Match&) { return true; });
  std::printf(
      "   by level: player's wins, close battles (winner down to half) and the winner's lowest health, in %%;\n"
      "   minutes; initials of the plans that won\n");
  for (const Difficulty difficulty : difficulties) {
    for (int level = 1; level <= s_levels; ++level) {
      Tally tally;
      std::string winners;
      float close = 0, lowest = 0;
      for (size_t i = 0; i < matches.size(); ++i) {
        if (matches[i].level != level || matches[i].difficulty != difficulty) continue;
        tally.Add(results[i], true);
        close += results[i].WinnersLowest() <= 0.5f;
        lowest += results[i].WinnersLowest();
        if (results[i].Won(true)) winners += matches[i].person->name[0];
      }
      if (tally.played == 0) continue;
      std::printf("%-6s %2d %4.0f %4.0f %4.0f  %4.1f min  %s\n", std::string(NameOf(difficulty)).c_str(), level,
                  tally.Share(), 100 * close / tally.played, 100 * lowest / tally.played, tally.Minutes(),
                  winners.c_str());
    }
  }
  return results;
}

// Returns the percentage of battles that the player should win on Hard, which falls from level to level. On Normal and
// Harder, the percentage follows from the build speed of all opponents there.
static double WantedShare(int reached) {
  constexpr double first = 80, last = 35;
  return first + (last - first) * (reached - 1.0) / (s_levels - 1);
}

// Estimates how fast an opponent should build. The player's chance of winning falls with the logarithm of the
// opponent's speed, along a logistic curve of unknown height and slope. All difficulties share the curve, because they
// differ only in speed. The current table serves as a weak prior.
class OpponentsCurve final {
 public:
  void Believe(double speed, double wantedShare) {
    ++_beliefs;
    _middle += (std::log(speed) - _middle) / _beliefs;
    _usualHeight += (LogOdds(wantedShare) - _usualHeight) / _beliefs;
  }
  void Add(double speed, double won) { _battles.push_back({std::log(speed), won}); }

  void Fit() {
    // The prior's slope and standard deviations.
    constexpr double heightDeviation = 1.5, usualSlope = 4, slopeDeviation = 1.5;
    _height = _usualHeight, _slope = usualSlope;
    for (int step = 0; step < 40; ++step) {  // damped Newton steps
      double hh = 1 / (heightDeviation * heightDeviation), ss = 1 / (slopeDeviation * slopeDeviation), hs = 0;
      double byHeight = (_usualHeight - _height) * hh, bySlope = (usualSlope - _slope) * ss;
      for (const auto& [speed, won] : _battles) {
        const double x = speed - _middle, chance = 1 / (1 + std::exp(_slope * x - _height)),
                     weight = chance * (1 - chance);
        byHeight += won - chance;
        bySlope -= (won - chance) * x;
        hh += weight;
        ss += weight * x * x;
        hs -= weight * x;
      }
      const double determinant = hh * ss - hs * hs;
      _height += 0.7 * (ss * byHeight - hs * bySlope) / determinant;
      _slope += 0.7 * (hh * bySlope - hs * byHeight) / determinant;
    }
  }
  double SpeedFor(double wantedShare) const {
    constexpr double flattest = 1.5;
    return std::exp(_middle + (_height - LogOdds(wantedShare)) / std::max(flattest, _slope));
  }

 private:
  static double LogOdds(double share) { return std::log(share / (100 - share)); }
  int _beliefs = 0;
  double _middle = 0, _usualHeight = 0, _height = 0, _slope = 0;
  std::vector<std::pair<double, double>> _battles;
};

// Writes the new tempos into the table in the source code.
static void WriteTempos(const std::vector<float>& tempos) {
  const std::string file = "src/data/content/tempos.cpp";
  std::ifstream in(file);
  std::vector<std::string> lines;
  for (std::string line; std::getline(in, line);) {
    const bool isRow = line.starts_with("    ") && std::isdigit(line[4]);
    if (!isRow) lines.push_back(line);
  }
  std::ofstream out(file);
  for (const std::string& line : lines) {
    out << line << "\n";
    const bool isQuests = line.find("float sideQuests[]") != line.npos;
    if (!isQuests && line.find("float levels[]") == line.npos) continue;
    const size_t first = isQuests ? s_levels : 0, end = isQuests ? tempos.size() : s_levels;
    for (size_t i = first; i < end; ++i) {
      const size_t place = i - first;
      char text[40];
      std::snprintf(text, sizeof text, "%s%.2ff,", place % 5 == 0 ? "    " : " ", tempos[i]);
      out << text;
      if (place % 5 == 4) out << "  // " << (isQuests ? place : place + 1) << "\n";
    }
    if ((end - first) % 5 != 0) out << "\n";
  }
  if (!out) throw std::runtime_error("Can't write " + file);
}

// Lets simulated persons with different plans play each battle of the campaign many times per round, and adjusts the
// opponent's tempo until they win as often as they should.
static void FindTempos(int rounds) {
  constexpr Difficulty difficulties[] = {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder};
  constexpr double slowest = 0.65, fastest = 1.6;  // tempo is a captain's trait, not a second difficulty
  constexpr int lastUnhurriedLevel = 4;            // players are still learning: tempo 1 at most
  constexpr int lastCalmLevel = 6;                 // players get used to pressure: tempo 1.15 at most
  const std::vector<PersonsPlan> plans = ReadPersonsPlans("tools/persons.txt");
  std::vector<float> tempos;
  const int numOfOpponents = s_levels + data::StaticData::NUM_OF_SIDEQUESTS;
  const std::vector<int> opponents = BattlesOfCampaign();
  const auto matchOf = [&](int opponent, Difficulty difficulty, size_t battle) {
    const bool isQuest = opponent >= s_levels;
    return CampaignMatch(isQuest ? opponent - s_levels : opponent + 1, isQuest, difficulty, {},
                         static_cast<int>(battle % 3), &plans[battle % plans.size()]);
  };
  std::vector<OpponentsCurve> curves(numOfOpponents);
  for (int opponent = 0; opponent < numOfOpponents; ++opponent) {
    const bool isQuest = opponent >= s_levels;
    tempos.push_back(data::TempoOf(isQuest ? opponent - s_levels : opponent + 1, isQuest));
    const Match match = matchOf(opponent, Difficulty::Hard, 0);
    curves[opponent].Believe(match.right.buildSpeed * match.right.tempo, WantedShare(match.left.level));
  }
  for (int round = 0; round < rounds; ++round, ++s_seed) {
    std::vector<Match> matches;
    for (size_t battle = 0; battle < 2 * plans.size(); ++battle) {
      for (const int opponent : opponents) {
        for (const Difficulty difficulty : difficulties) {
          const bool isBoss = matchOf(opponent, difficulty, battle).right.hull.ends_with("Boss");
          // Bosses are only played on Hard, because the difficulty changes more than their speed.
          if (isBoss && difficulty != Difficulty::Hard) continue;
          Match& match = matches.emplace_back(matchOf(opponent, difficulty, battle));
          // Tries tempos on both sides of the current one, to learn the slope.
          const bool isFaster = (battle / plans.size() + battle + round) % 2 == 0;
          match.right.tempo = tempos[opponent] * (isFaster ? 1.15f : 1 / 1.15f);
          match.group = opponent;
        }
      }
    }
    const std::vector<Result> results = PlayAll(matches);
    for (size_t i = 0; i < matches.size(); ++i) {
      if (results[i].winner == Result::NotPlayed) continue;
      const double won = results[i].winner == Result::Left ? 1 : results[i].winner == Result::Nobody ? 0.5 : 0;
      curves[matches[i].group].Add(matches[i].right.buildSpeed * matches[i].right.tempo, won);
    }
    for (OpponentsCurve& curve : curves) curve.Fit();
    double moved = 0;
    for (const int opponent : opponents) {
      const Match match = matchOf(opponent, Difficulty::Hard, 0);
      const double limit = opponent < lastUnhurriedLevel ? 1 : opponent < lastCalmLevel ? 1.15 : fastest;
      const double speed = curves[opponent].SpeedFor(WantedShare(match.left.level));
      const double found = std::clamp(speed / match.right.buildSpeed, slowest, limit);
      moved += std::abs(std::log(found / tempos[opponent])) / static_cast<double>(opponents.size());
      tempos[opponent] = static_cast<float>(std::round(100 * found) / 100);
    }
    WriteTempos(tempos);
    std::printf("Round %d: tempos moved by %.0f %% on average\n", round + 1, 100 * moved);
  }
}

// Plays the battles that a file lists, one per line, `rounds` times. A line describes the left side and then the right
// side: hull, plan, level, only building of its category, and only unit. They are separated by tabs, as in the file
// that RESULTS names.
static std::vector<Result> Listed(const std::string& file, int rounds) {
  std::vector<Match> once, matches;
  std::ifstream in(file);
  if (!in) throw std::runtime_error("There is no " + file);
  const auto side = [](const std::vector<std::string>& words, size_t first) {
    const std::vector<std::string> plan = Split(words.at(first + 1), ' ');
    return Side{.hull = words.at(first),
                .plan = MakePlan(plan.at(0), plan.at(1)),
                .level = std::stoi(words.at(first + 2)),
                .only = words.at(first + 3),
                .unit = words.at(first + 4)};
  };
  for (std::string line; std::getline(in, line);) {
    const std::vector<std::string> words = Split(line + "\t.", '\t');
    once.push_back({.left = side(words, 0), .right = side(words, 5)});
  }
  for (int round = 0; round < rounds; ++round) matches.insert(matches.end(), once.begin(), once.end());
  return PlayAll(matches);
}

// Plays one battle and prints its course.
static int Watch(const std::vector<std::string>& words) {
  const auto word = [&](size_t i, const char* otherwise) {
    return i < words.size() ? words[i] : std::string(otherwise);
  };
  Match match;
  size_t next = 4;
  if (word(0, "") == "level" || word(0, "") == "quest") {
    const bool isBombers = word(3, "") == "Bombers", isPerson = word(3, "") == "person";
    const PersonsPlan* person = nullptr;
    if (isPerson) {
      next = 5;
      const char* const file = std::getenv("PERSONS");
      static const std::vector<PersonsPlan> plans = ReadPersonsPlans(file ? file : "tools/persons.txt");
      const auto plan = std::ranges::find(plans, word(4, ""), &PersonsPlan::name);
      if (plan == plans.end()) throw std::runtime_error("There is no plan " + word(4, ""));
      person = &*plan;
    }
    match =
        CampaignMatch(std::stoi(word(1, "1")), words[0] == "quest", static_cast<Difficulty>(std::stoi(word(2, "1"))),
                      isBombers  ? OnlyBombers()
                      : isPerson ? Plan{}
                                 : MakePlan("Balanced", word(3, "Mixed")),
                      0, person);
    if (isBombers) match.left.unit = "Bomber";
    if (isPerson && match.quest < 0) match.headStart = data::HeadStartIn(match.level, match.difficulty);
    if (const char* const hull = std::getenv("HULL")) match.left.hull = hull;
  } else {
    const int level = std::stoi(word(6, "100"));
    match = {.left = {word(0, "Trident"), MakePlan(word(1, "Balanced"), word(2, "Mixed")), level},
             .right = {word(3, "Trident"), MakePlan(word(4, "Balanced"), word(5, "Mixed")), level}};
    next = 7;
  }
  std::vector<Knob> knobs = ReadKnobs();
  Turn(knobs, ~0ull);
  const Result result = Play(match, std::stoi(word(next, "1")), std::stof(word(next + 1, "30")));
  std::printf("%s after %.0f s; lowest health of the left cruiser %.0f %%; longest pause %.0f s\n",
              result.winner == Result::Left    ? "Left wins"
              : result.winner == Result::Right ? "Right wins"
                                               : "Nobody wins",
              result.seconds, 100 * result.lowest[0], match.person ? result.longestPause : result.dullest);
  return 0;
}

int main(int count, char** arguments) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  const std::string what = count > 1 ? arguments[1] : "all";
  if (what == "watch") return Watch({arguments + 2, arguments + count});
  if (what == "tempo") {
    if (count > 3) s_seed = std::strtoull(arguments[3], nullptr, 10);
    if (const char* const processes = std::getenv("PROCESSES")) s_processes = std::atoi(processes);
    FindTempos(count > 2 ? std::atoi(arguments[2]) : 2);
    return 0;
  }
  const bool isListed = what == "list" && count > 2;
  const int rounds = isListed ? (count > 3 ? std::atoi(arguments[3]) : 1) : count > 2 ? std::atoi(arguments[2]) : 1;
  if (count > 3 + isListed) s_seed = std::strtoull(arguments[3 + isListed], nullptr, 10);
  if (const char* const processes = std::getenv("PROCESSES")) s_processes = std::atoi(processes);
  if (what == "guns") return ShowGuns(s_processes) ? 0 : 1;
  if (what == "uses") {
    ShowUses(rounds, s_seed, s_processes);
    return 0;
  }
  const bool all = what == "all";
  std::vector<std::pair<const char*, std::vector<Result>>> played;
  if (isListed) played.push_back({"Listed", Listed(arguments[2], rounds)});
  if (all || what == "hulls") played.push_back({"Hulls", Hulls(rounds)});
  if (all || what == "plans") played.push_back({"Plans", Plans(2 * rounds)});
  if (all || what == "buildables") played.push_back({"Buildables", Buildables(4 * rounds)});
  if (all || what == "campaign")
    played.push_back({"Campaign", Campaign(12 * rounds, {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder},
                                           SensiblePlans())});
  if (what == "normal")
    played.push_back({"Campaign on Normal", Campaign(12 * rounds, {Difficulty::Normal}, SensiblePlans())});
  if (all || what == "person") played.push_back({"One plan for all levels", Persons(rounds)});
  if (all || what == "bombers")
    played.push_back(
        {"Bombers and nothing else", Campaign(3 * rounds, {Difficulty::Normal, Difficulty::Hard}, {OnlyBombers()})});
  std::printf("\n4. Course of the battles\n");
  for (const auto& [title, results] : played) ShowCourse(title, results);
}
