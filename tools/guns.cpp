/*
 * Lets weapons that can hit a cruiser or its buildings fire at hulls, bare and behind protective
 * buildings, and prints the damage per minute as a table. ShowGuns collects weapons and covers
 * from the prefabs, combines them with the hulls and hands each combination to a child process.
 * There, Try sets up a fresh Range, builds the defence first and then measures the weapon.
 * Combinations point into the lists of ShowGuns, so these mustn't change once the combinations
 * exist.
 */
#include "guns.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <optional>

#include "battle/battle.h"
#include "battle/buildables/build_speed.h"
#include "battle/buildables/shields.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "core/i_prefab_key.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/scene.h"
#include "many_battles.h"

namespace warfleet {

using namespace battle;
using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;
using Hulls = data::StaticPrefabKeys::Hulls;

namespace {

constexpr float minutes = 5;

// A gun on deck, or a few ships or aircraft.
struct Weapon {
  std::string name;
  // Exactly one of gun and unit is set. Attack takes the unit for granted if there is no gun.
  std::optional<data::BuildingKey> gun;
  std::optional<data::UnitKey> unit;
};

// A shield, or a defence that shoots down rockets.
struct Cover {
  data::BuildingKey key;
  bool isAgainstAircraft;
};

// The health lost behind the protection, and by the protection itself, which may break in the end.
struct Damage {
  // Has to stay trivially copyable, since InProcesses passes it through shared memory.
  float behind = 0, shields = 0;
  float minutes = 0;  // 0: not played
  bool breaksThrough = false;
};

BattleRules Rules(const data::HullKey& attacker, const data::HullKey& defender) {
  BattleRules rules;
  if (std::getenv("MATCH")) rules.combat = CombatRules::ForMatch();
  rules.isRich = true;  // everything costs one drone
  rules.Of(Faction::Blues) = {.isPerson = true, .hull = attacker};
  rules.Of(Faction::Reds) = {.isPerson = true, .hull = defender};
  return rules;
}

// A battle in which both sides can build anything immediately.
class Range final {
 public:
  Range(const data::HullKey& attacker, const data::HullKey& defender)
      : _battle(_scene, BattleSetup{.rules = Rules(attacker, defender)}) {
    for (const Faction side : {Faction::Blues, Faction::Reds}) {
      _battle.BuildSpeedOf(side).SetBuildSpeed(BuildSpeed::VeryFast);
      _battle.Of(side).DroneManager().SetNumOfDrones(100);
    }
  }

  // Waits up to 60 simulated seconds (600 steps of 0.1 s). Returns null if no slot is free or the
  // building isn't completed in time.
  IBuilding* Build(Faction side, const data::BuildingKey& key) {
    Cruiser& cruiser = _battle.Of(side);
    const auto& prefab = _battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
    if (!cruiser.SlotAccessor().IsSlotAvailable(prefab.Buildable().GetSlotSpecification())) return nullptr;
    IBuilding& building = cruiser.ConstructBuilding(
        prefab, *cruiser.SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification()));
    for (int i = 0; i < 600 && building.GetBuildableState() != BuildableState::Completed; ++i) _scene.Run(0.1, 0.1);
    return building.GetBuildableState() == BuildableState::Completed ? &building : nullptr;
  }

  // A gun is complete when this returns true, but units are only about to be built by their new
  // factory.
  bool Attack(const Weapon& weapon) {
    if (weapon.gun) return Build(Faction::Blues, *weapon.gun);
    const bool isShip = weapon.unit->GetUnitCategory() == UnitCategory::Naval;
    IFactory* const factory =
        dynamic_cast<IFactory*>(Build(Faction::Blues, isShip ? Buildings::NavalFactory : Buildings::AirFactory));
    if (!factory) return false;
    constexpr int numOfUnits = 5;
    // Counts completed units, not living ones, so losses after the fifth aren't replaced. The
    // subscription is a member because it has to outlive this call.
    _made = factory->UnitCompleted().Subscribe([this, factory](const UnitCompletedEventArgs&) {
      if (++_numOfUnits == numOfUnits) factory->PauseBuildingUnit();
    });
    factory->StartBuildingUnit(_battle.Factories().PrefabFactory().GetUnitWrapperPrefab(*weapon.unit));
    return true;
  }

  // Call this when all defences stand: it takes away the defender's builders and watches only
  // buildings that exist by now. The clock starts after Attack, so building a gun or factory takes
  // no measured time, but building the units does.
  Damage Measure(const Weapon& weapon) {
    Damage damage;
    std::vector<Subscription> listening;
    // Adds up losses only: health going from 100 to 80, 90 and 70 adds 20, 0 and 20.
    const auto watch = [&listening](ITarget& target, float& lost) {
      listening.push_back(target.HealthChanged().Subscribe([&target, &lost, before = target.Health()]() mutable {
        lost += std::max(0.0f, before - target.Health());
        before = target.Health();
      }));
    };
    Cruiser& defender = _battle.Theirs();
    defender.DroneManager().SetNumOfDrones(0);  // prevents repairs
    watch(defender, damage.behind);
    for (IBuilding* building : defender.BuildingMonitor().AliveBuildings()) {
      // A building with a shield counts as protection, like the shield itself. Other buildings,
      // even defences against rockets, count as what lies behind.
      Shield* const shield = building->GameObject().FindBelow<Shield>();
      watch(*building, shield ? damage.shields : damage.behind);
      if (!shield) continue;
      watch(*shield, damage.shields);
      for (const ITarget* broken : {static_cast<const ITarget*>(shield), static_cast<const ITarget*>(building)})
        listening.push_back(broken->Destroyed().Subscribe([&damage] { damage.breaksThrough = true; }));
    }
    // Comes after the subscriptions, so that the first shot is recorded too.
    if (!Attack(weapon)) return {};
    // Each round is one second. The minutes are those really played, so a hull destroyed after 2
    // minutes by 3000 damage shows 1500 per minute, not 600.
    for (; damage.minutes < minutes && !defender.IsDestroyed(); damage.minutes += 1.0f / 60) _scene.Run(1, 0.1);
    return damage;
  }

 private:
  Scene _scene{"Range"};
  Battle _battle;
  Subscription _made;
  int _numOfUnits = 0;
};

bool Attacks(const IBuildable& buildable, TargetType type) {
  return std::ranges::find(buildable.AttackCapabilities(), type) != buildable.AttackCapabilities().end();
}
bool AttacksHulls(const IBuildable& buildable) {
  return Attacks(buildable, TargetType::Cruiser) || Attacks(buildable, TargetType::Buildings);
}

// Nothing is fought here: the battle only gives access to the prefabs, whose capabilities decide.
// A building can end up in both lists.
void FindWeapons(std::vector<Weapon>& weapons, std::vector<Cover>& covers) {
  Scene scene("Prefabs");
  Battle battle(scene, BattleSetup{.rules = Rules(Hulls::Trident, Hulls::Trident)});
  IPrefabFactory& prefabs = battle.Factories().PrefabFactory();
  for (const data::BuildingKey& key : Buildings::AllKeys()) {
    const IBuilding& building = prefabs.GetBuildingWrapperPrefab(key).Buildable();
    if (building.GameObject().FindBelow<Shield>() || Attacks(building, TargetType::Rocket))
      covers.push_back({key, Attacks(building, TargetType::Aircraft)});
    if (AttacksHulls(building)) weapons.push_back({key.PrefabName(), key, {}});
  }
  for (const data::UnitKey& key : Units::AllKeys()) {
    if (AttacksHulls(prefabs.GetUnitWrapperPrefab(key).Buildable())) weapons.push_back({key.PrefabName(), {}, key});
  }
}

// One cell of the table.
struct Combination {
  const Weapon* weapon;
  const data::HullKey* hull;
  const Cover* cover;  // null: unprotected
};

// Returns no damage if the combination can't be tested.
Damage Try(const Combination& combination) {
  const Weapon& weapon = *combination.weapon;
  const Cover* const cover = combination.cover;
  const bool isAircraft = weapon.unit && weapon.unit->GetUnitCategory() == UnitCategory::Aircraft;
  if (cover && cover->isAgainstAircraft && isAircraft) return {};  // this defence would shoot down all aircraft
  Range range(Hulls::Longbow, *combination.hull);                  // Longbow has slots for everything
  // Also gives weapons that attack only buildings something to hit on a bare hull.
  if (!range.Build(Faction::Reds, Buildings::DroneStation)) return {};
  if (cover && !range.Build(Faction::Reds, cover->key)) return {};
  return range.Measure(weapon);
}

// The limit of 1 applies to the whole battle, not to a minute. 4000 damage to a shield that holds,
// with 0.5 behind it, is useless. It isn't if the shield breaks.
bool IsUseless(const Damage& damage) { return damage.minutes > 0 && damage.behind < 1 && !damage.breaksThrough; }

// 6000 behind and 1500 to the protection in 5 minutes appear as "1200 (300)".
void ShowCell(const Damage& damage, int width) {
  char cell[40] = "-";  // not played
  if (damage.minutes > 0) {
    std::snprintf(cell, sizeof(cell), "%s%.0f (%.0f)", IsUseless(damage) ? "NOTHING " : "",
                  damage.behind / damage.minutes, damage.shields / damage.minutes);
  }
  std::printf("%*s", width, cell);
}

}  // namespace

bool ShowGuns(int processes) {
  std::vector<Weapon> weapons;
  std::vector<Cover> covers;
  FindWeapons(weapons, covers);
  // ONLY is an exact prefab name. Weapons have to be removed before combinations point to them.
  if (const char* const only = std::getenv("ONLY"))
    std::erase_if(weapons, [&](const Weapon& weapon) { return weapon.name != only; });
  const std::vector<data::HullKey> hulls = Hulls::AllKeysExplicit();
  std::vector<Combination> combinations;
  for (const Weapon& weapon : weapons) {
    for (const data::HullKey& hull : hulls) {
      // The bare hull comes first, because the printing below starts a new row wherever the cover
      // is null. With 3 covers, each row has 4 cells.
      combinations.push_back({&weapon, &hull, nullptr});
      for (const Cover& cover : covers) combinations.push_back({&weapon, &hull, &cover});
    }
  }
  // Try runs in a child process, so only the damage gets back here. A battle that crashes keeps
  // the default and is shown as "-".
  const std::vector<Damage> damages = InProcesses<Damage>(
      combinations.size(), processes, [&](size_t i, Damage& damage) { damage = Try(combinations[i]); });

  std::printf(
      "Damage per minute to a hull with a builder bay, over %.0f minutes; in brackets: to its protection\n%-34s%14s",
      minutes, "", "bare");
  for (const Cover& cover : covers) std::printf("%20s", cover.key.PrefabName().c_str());
  for (size_t i = 0; i < damages.size(); ++i) {
    const bool isFirstOfRow = !combinations[i].cover;
    if (isFirstOfRow)
      std::printf("\n%-18s%-16s", combinations[i].weapon->name.c_str(), combinations[i].hull->PrefabName().c_str());
    ShowCell(damages[i], isFirstOfRow ? 14 : 20);
  }
  const auto numOfUseless = std::ranges::count_if(damages, IsUseless);
  std::printf("\n%d combinations do no damage\n", static_cast<int>(numOfUseless));
  return numOfUseless == 0;
}

}  // namespace warfleet
