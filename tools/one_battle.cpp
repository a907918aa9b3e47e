/*
 * Plays one battle between two sides and returns who won and how it went. Play sets up the battle,
 * gives computer players their fixed plans, and then alternates between a look and a short run of
 * the scene until a cruiser is destroyed or the time is up. At each look, helpers measure, act for
 * the left player and note the current health; during the run, they collect damage and losses
 * through subscriptions. These keep the addresses of helpers and cruisers, so none of those may
 * move while subscribed.
 */
#include "one_battle.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "battle/ai/ai_manager.h"
#include "battle/battle.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/i_targeting.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/objects/scene.h"
#include "plan_words.h"

namespace warfleet {

using namespace battle;
using Buildings = data::StaticPrefabKeys::Buildings;

// Built on first use and then shared, so the keys stay at the same addresses for all callers.
const data::StaticData& Content() {
  static const data::StaticData content;
  return content;
}

static constexpr float maxBattleInS = 900;

// Gives the AI the same plan, whichever strategy it asks for. It keeps only a reference, so the
// plan has to outlive it.
struct FixedPlan final : data::IStrategyFactory {
  explicit FixedPlan(const Plan& plan) : plan(plan) {}
  data::Strategy GetAdaptiveStrategy() const override {
    static data::BuildOrder opening;  // the strategy reads it after this call returns, but before the next one
    // This constant is shared by all plans, so its lambda can't hold one of them and reads the
    // static variable instead.
    static constexpr data::BaseStrategy base{[] { return opening; }};
    opening = plan.opening;
    return {&base, plan.attacks};
  }
  data::Strategy GetBasicStrategy() const override { return GetAdaptiveStrategy(); }
  const Plan& plan;
};

// The pointer to a member function lets buildings and units share this test. From allUnlocked on,
// the key's own level no longer matters.
template <class TKey>
static bool IsUnlocked(const TKey& key, int level, int (data::StaticData::*unlockedIn)(const TKey&) const) {
  return level >= allUnlocked || (Content().*unlockedIn)(key) <= level;
}

// If `side.only` names a building, the others of its category are left out, and it is added even
// if the side's level hasn't unlocked it.
static std::unique_ptr<data::GameModel> Unlocks(const Side& side) {
  auto game = std::make_unique<data::GameModel>();
  const data::BuildingKey* const only = Find(Content().BuildingKeys(), side.only);
  for (const data::BuildingKey& key : Content().BuildingKeys()) {
    const bool isLeftOut = only && key.GetBuildingCategory() == only->GetBuildingCategory();
    const bool isUnlocked = IsUnlocked(key, side.level, &data::StaticData::BuildingUnlockLevel);
    // Compares addresses, so `only` has to point into the very list that this loop walks through.
    if (&key == only || (isUnlocked && !isLeftOut)) game->AddUnlockedBuilding(key);
  }
  for (const data::UnitKey& key : Content().UnitKeys()) {
    if (IsUnlocked(key, side.level, &data::StaticData::UnitUnlockLevel)) game->AddUnlockedUnit(key);
  }
  // A side at level 5 has won levels 1 to 4. From level 31 on, it stays at 1 to 30.
  for (int won = 1; won < std::min(side.level, 31); ++won) game->AddCompletedLevel({won, Difficulty::Normal});
  return game;
}

// Returns how far something has been built, or nothing if it is finished.
static std::string ProgressOf(const IBuildable& buildable) {
  // A progress of 0.456 gives " 46 %".
  if (buildable.GetBuildableState() == BuildableState::Completed) return "";
  return " " + std::to_string(std::lround(100 * buildable.BuildProgress())) + " %";
}

// Prints everything that a side has at the moment, whether finished or not.
static void Show(const Cruiser& cruiser) {
  // Equal descriptions are counted together, so two ships share an entry only if their rounded
  // positions and progress agree too. The map sorts by text, and "~" comes after all letters in
  // ASCII, which puts the units behind the buildings.
  std::map<std::string, int> standing;
  for (const IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
    std::string description = building->PrefabName() + ProgressOf(*building);
    if (building->DroneConsumer()) description += " (" + std::to_string(building->DroneConsumer()->NumOfDrones()) + ")";
    ++standing[description];
  }
  for (const IUnit* unit : cruiser.UnitMonitor().AliveUnits()) {
    std::string description = "~" + unit->PrefabName();
    if (unit->GetTargetType() == TargetType::Ships)
      description += " at " + std::to_string(std::lround(unit->Position().x));
    ++standing[description + ProgressOf(*unit)];
  }

  std::printf("  %s %.0f, %d drones:", cruiser.Name().c_str(), cruiser.Health(), cruiser.DroneManager().NumOfDrones());
  for (const auto& [name, count] : standing) std::printf(" %d %s", count, name.c_str());
  std::printf("\n");
}

// Makes the factory that has just started a unit build another one instead.
static void Replace(Cruiser& cruiser, const IUnit& started, const IBuildableWrapper<IUnit>& wrapper) {
  // Finds the factory by the unit it is working on. The started unit raises this event again for
  // its replacement, so callers have to accept the replacement, or the exchange would never end.
  for (IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
    IFactory* const factory = dynamic_cast<IFactory*>(building);
    if (!factory || factory->UnitUnderConstruction() != &started) continue;
    // Deferred, because this runs while the start of the old unit is still being reported. The
    // factory may be destroyed by then, hence the second check. The wrapper is kept by reference
    // and has to live until then.
    cruiser.GetScene().Defer(cruiser, 0, [factory, &wrapper] {
      if (!factory->IsDestroyed()) factory->StartBuildingUnit(wrapper);
    });
  }
}

// Helps the computer when it plays for the player. The AI is made for opponents: it builds only one defence against
// ships, no matter how many come, starts the most expensive ship even if that takes all builders for two minutes, and
// never chooses a target. This class does what any attentive player would do.
class PersonsEye final {
 public:
  // Ships are judged as soon as they are started, even between two looks. Everything else waits
  // for Look.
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

  // Only finished attackers count, so units still under construction don't trigger a defence.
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
    // Keeps a small lead. Against ships, 1 defence isn't enough for 1 ship (1 > 1 is false), so a
    // second follows. Against aircraft, 1 defence is enough for 1 (2 > 1), but 2 aircraft call for
    // a second.
    if (numOfAttackers == 0 || numOfDefences * attackersForEach > numOfAttackers) return;
    BuildBest(BuildingCategory::Defence, attackers);
  }

  // Builds a gun if the builders have been idle for a while, regardless of the plan.
  void KeepBuildersBusy() {
    const auto& buildings = _own.BuildingMonitor().AliveBuildings();
    const bool anybodyWorks = std::any_of(buildings.begin(), buildings.end(), [](const IBuilding* building) {
      return building->DroneConsumer() && building->DroneConsumer()->NumOfDrones() > 0;
    });
    // A single working builder starts the count again. With 2 s between looks, the third idle look
    // comes 4 s after the first.
    _idleLooks = anybodyWorks ? 0 : _idleLooks + 1;
    if (_idleLooks >= 3) BuildBest(BuildingCategory::Offence, TargetType::Cruiser);
  }

  // Relies on the unlocked buildings being listed from old to new. Builds nothing if none can
  // attack this enemy, is affordable and has a free slot. The slot check also makes sure that
  // GetFreeSlot has something to return below.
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
    // If several guns are finished, the last one in the list is chosen.
    ITarget* target = &_enemy;
    for (IBuilding* building : _enemy.BuildingMonitor().AliveBuildings()) {
      const bool isGun = building->Category() == BuildingCategory::Offence &&
                         building->GetBuildableState() == BuildableState::Completed;
      if (isGun) target = building;
    }
    // The command is a toggle, so it is given only when the target changes. Repeating it at each
    // look could undo the choice.
    if (_battle.UserChosenTargetHelper().UserChosenTarget() != target)
      _battle.CommandsOf(_own.GetFaction()).ToggleChosenTarget(*target);
  }

  // Replaces a ship that would take too many builders with the best one that doesn't.
  void Reconsider(const IUnit& started) {
    if (started.GetTargetType() != TargetType::Ships) return;
    // With 12 drones, a ship may take 8; with 7, it may take 4, since 14 / 3 is rounded down; with
    // 2 or fewer, it may take 2. The replacement keeps to the same limit, so it passes this check
    // when it is started itself.
    const int maxDrones = std::max(2, 2 * _own.DroneManager().NumOfDrones() / 3);
    if (started.NumOfDronesRequired() <= maxDrones) return;

    const IBuildableWrapper<IUnit>* best = nullptr;
    for (const data::UnitKey& key : _unlocks.GetUnlockedUnits(UnitCategory::Naval)) {
      const auto& wrapper = Prefabs().GetUnitWrapperPrefab(key);
      const int numOfDrones = wrapper.Buildable().NumOfDronesRequired();
      if (numOfDrones > maxDrones) continue;
      // The number of drones serves as the measure of quality. If two ships need the same, the
      // first one stays. If none fits, the started ship is kept.
      if (!best || numOfDrones > best->Buildable().NumOfDronesRequired()) best = &wrapper;
    }
    if (best) Replace(_own, started, *best);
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
      // A source that isn't a buildable, or is null, makes the cast return null, and its damage
      // goes to "others".
      const auto* const by = dynamic_cast<const IBuildable*>(args.DamageSource);
      _lostTo[by ? by->PrefabName() : "others"] += std::max(0.0f, _health - _cruiser.Health());
      // Moves the starting point, so that the next hit is charged only with its own loss.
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

static BattleRules RulesOf(const Match& match) {
  BattleRules rules;
  if (std::getenv("MATCH")) rules.combat = CombatRules::ForMatch();
  rules.mode = match.quest >= 0 ? GameMode::SideQuest : GameMode::Campaign;
  rules.level = match.level;
  rules.sideQuest = match.quest;
  rules.difficulty = match.difficulty;
  // Throws if DELAY isn't a number.
  if (const char* const delay = std::getenv("DELAY")) rules.aiTaskDelayInS = std::stof(delay);
  // Assigning a whole setup resets whatever isn't named here, so the lists of buildings and units
  // have to be filled in afterwards.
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
  return rules;
}

static void LetComputerPlay(Battle& battle, Faction faction, const Plan& plan, const data::GameModel& unlocks) {
  // The AI sees the battle from its own side: first its cruiser, then the enemy's.
  const auto& info = battle.Of(faction).GetScene().Make<LevelInfo>(battle.Of(faction), battle.Of(Opposite(faction)),
                                                                   unlocks, battle.Factories().PrefabFactory());
  const FixedPlan strategies(plan);
  // Always the adaptive AI, regardless of the level's difficulty.
  AIManager(battle.Factories(), Content(), strategies).CreateAI(info, Difficulty::Normal);
}

// Makes the factories of a side build this unit, once it is affordable, instead of others of its category.
static Subscription Prefer(const data::UnitKey& key, Cruiser& cruiser, IPrefabFactory& prefabs) {
  const auto& wrapper = prefabs.GetUnitWrapperPrefab(key);
  // The preference lasts as long as the caller keeps the returned subscription. The cruiser and
  // the wrapper are kept by reference and have to live at least as long.
  return cruiser.UnitMonitor().UnitStarted().Subscribe([key, &cruiser, &wrapper](const UnitStartedEventArgs& args) {
    const IUnit& started = args.StartedUnit;
    const bool isAffordable = wrapper.Buildable().NumOfDronesRequired() <= cruiser.DroneManager().NumOfDrones();
    // While the unit is too expensive, the AI's own choice stands. The comparison of names lets
    // the preferred unit through, which would otherwise replace itself again and again.
    if (!isAffordable || started.PrefabName() == key.PrefabName()) return;
    if (started.Category() == key.GetUnitCategory()) Replace(cruiser, started, wrapper);
  });
}

// Records the result of a battle and how it came about.
class Course final {
 public:
  explicit Course(Battle& battle) : _battle(battle), _health(battle.Mine().Health()) {
    _listening.push_back(battle.Mine().Damaged().Subscribe([this](const DamagedEventArgs&) {
      const Cruiser& left = _battle.Mine();
      // Adds up fractions of the full health: two hits of 250 on a cruiser with 1000 give 0.5.
      // Health that was repaired can be lost again, so the sum may exceed 1.
      _result.suffered += std::max(0.0f, _health - left.Health()) / left.MaxHealth();
      _health = left.Health();
    }));
    _listening.push_back(battle.Mine().Destroyed().Subscribe([this] { Win(Result::Right); }));
    _listening.push_back(battle.Theirs().Destroyed().Subscribe([this] { Win(Result::Left); }));
  }

  // Counts everything that a side finishes or loses as an event.
  void Follow(Cruiser& cruiser) {
    const auto happens = [this] { Happens(); };
    _listening.push_back(cruiser.BuildingMonitor().BuildingCompleted().Subscribe(happens));
    _listening.push_back(cruiser.BuildingMonitor().BuildingDestroyed().Subscribe(happens));
    _listening.push_back(cruiser.UnitMonitor().UnitCompleted().Subscribe(happens));
    _listening.push_back(cruiser.UnitMonitor().UnitDestroyed().Subscribe(happens));
  }

  // Call this at regular intervals, because Finish reads the leads as a record over time. A lead
  // is positive if the left side is better off: 0.8 against 0.5 gives 0.3.
  void Measure() {
    const Cruiser* const cruisers[] = {&_battle.Mine(), &_battle.Theirs()};
    for (int side = 0; side < 2; ++side) {
      _result.health[side] = cruisers[side]->Health() / cruisers[side]->MaxHealth();
      _result.lowest[side] = std::min(_result.lowest[side], _result.health[side]);
    }
    _leads.push_back(_result.health[0] - _result.health[1]);
  }

  void Look() { _health = _battle.Mine().Health(); }  // call this after repairs, which don't count as damage

  // Needs at least one earlier Measure. The last call of Happens closes the quiet time before the
  // end.
  Result Finish() {
    Happens();
    _result.seconds = Now();
    // The leads are in order of time, so this is the one from halfway through the battle: of 200,
    // the one with index 100.
    _result.lead = _leads[_leads.size() / 2];
    return _result;
  }

 private:
  float Now() const { return static_cast<float>(_battle.Mine().GetScene().GetClock().Time()); }

  // Keeps the longest time between two events, starting from the beginning of the battle. Events
  // at 40 and 100 s and an end at 250 s give 150.
  void Happens() {
    _result.dullest = std::max(_result.dullest, Now() - _lastEvent);
    _lastEvent = Now();
  }

  // Only the first loss counts: shells in the air may still sink the winner.
  void Win(Result::Winner winner) {
    if (_result.winner == Result::Nobody) _result.winner = winner;
  }

  Battle& _battle;
  Result _result{Result::Nobody};
  float _health;  // of the left cruiser, when it was last damaged or repaired
  float _lastEvent = 0;
  std::vector<float> _leads;
  std::vector<Subscription> _listening;
};

Result Play(const Match& match, uint64_t seed, float showEvery) {
  // Declared before the battle, so that they still exist while the battle is being destroyed.
  const std::unique_ptr<data::GameModel> unlocks[] = {Unlocks(match.left), Unlocks(match.right)};
  Scene scene("Arena");
  Battle battle(scene, BattleSetup{.rules = RulesOf(match), .seed = seed});
  // Comes before Wounds, which takes the cruiser's health at that moment as its starting point.
  if (!battle.Theirs().IsCruiser()) battle.Theirs().AdjustStatsByDifficulty(match.difficulty);

  std::optional<Person> follower;
  if (match.person) follower.emplace(battle, *match.person, *unlocks[0]);
  // Both are constructed directly in the array and never moved, which their subscriptions rely on.
  Wounds wounds[] = {Wounds(battle.Mine()), Wounds(battle.Theirs())};
  Course course(battle);
  std::vector<Subscription> listening;
  for (const Faction faction : {Faction::Blues, Faction::Reds}) {
    // The follower plays the left side itself, so that side gets no AI and no preferred unit, and
    // what it builds or loses isn't counted as an event.
    if (follower && faction == Faction::Blues) continue;
    const Side& side = faction == Faction::Blues ? match.left : match.right;
    Cruiser& cruiser = battle.Of(faction);
    LetComputerPlay(battle, faction, side.plan, *unlocks[faction == Faction::Reds]);
    listening.push_back(
        cruiser.BuildingStarted().Subscribe([&cruiser] { cruiser.SlotHighlighter().UnhighlightSlots(); }));
    course.Follow(cruiser);
    if (const data::UnitKey* const unit = Find(Content().UnitKeys(), side.unit))
      listening.push_back(Prefer(*unit, cruiser, battle.Factories().PrefabFactory()));
  }
  std::optional<PersonsEye> person;
  if (!match.isEven && !follower && match.left.plan.name != "Bombers") person.emplace(battle, *unlocks[0]);

  const float secondsBetweenLooks = follower ? Person::SecondsBetweenOrders : 2;
  // If the time runs out first, the winner remains Nobody, since only the loss of a cruiser
  // decides a battle.
  while (scene.GetClock().Time() < maxBattleInS && !battle.Mine().IsDestroyed() && !battle.Theirs().IsDestroyed()) {
    course.Measure();
    // With 60 s between reports and 2 s between looks, the look at 60 s is shown (0 < 2), but the
    // one at 62 s isn't (2 < 2). The first report comes at 0 s.
    if (showEvery > 0 && std::fmod(scene.GetClock().Time(), showEvery) < secondsBetweenLooks) {
      std::printf("%.0f s", scene.GetClock().Time());
      if (follower) std::printf(", %d orders, the last one %.0f s ago", follower->NumOfOrders(), follower->Pause());
      std::printf("\n");
      Show(battle.Mine());
      Show(battle.Theirs());
    }

    if (person) person->Look();
    if (follower) follower->Look();
    // The health is noted again just before time goes on, so that earlier repairs don't hide a
    // part of the next damage.
    course.Look();
    for (Wounds& side : wounds) side.Look();
    scene.Run(secondsBetweenLooks, 0.1);
  }

  if (showEvery > 0) {
    for (const Wounds& side : wounds) side.Show();
  }
  Result result = course.Finish();
  if (follower) result.longestPause = follower->LongestPause();
  return result;
}

}  // namespace warfleet
