// A battle between two cruisers, with real templates and a clock that only the test advances.
#pragma once

#include "battle/battle.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

class TestBattle {
 public:
  explicit TestBattle(BattleRules rules = {}, const data::HullKey& playerHull = data::StaticPrefabKeys::Hulls::Trident,
                      const data::HullKey& opponentHull = data::StaticPrefabKeys::Hulls::Raptor, uint64_t seed = 1)
      : scene(std::make_unique<Scene>("TestBattle")) {
    rules.Of(Faction::Blues).hull = playerHull;
    rules.Of(Faction::Reds).hull = opponentHull;
    battle = std::make_unique<Battle>(*scene, BattleSetup{.rules = rules, .seed = seed});
    player = &battle->Of(Faction::Blues);
    opponent = &battle->Of(Faction::Reds);
  }

  const IBuildableWrapper<IBuilding>& Prefab(const IPrefabKey& key) {
    return battle->Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
  }
  // Starts a building on the first free slot that fits it.
  IBuilding& Start(const IPrefabKey& key, Faction faction = Faction::Blues) {
    const IBuildableWrapper<IBuilding>& prefab = Prefab(key);
    Cruiser& cruiser = battle->Of(faction);
    return cruiser.ConstructBuilding(prefab,
                                     *cruiser.SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification()));
  }
  IBuilding& Build(const IPrefabKey& key, Faction faction = Faction::Blues) {
    IBuilding& building = Start(key, faction);
    for (int i = 0; i < 600 && building.GetBuildableState() != BuildableState::Completed && !building.IsDestroyed();
         ++i)
      scene->Run(0.5);
    return building;
  }
  // Builds a factory that produces this unit over and over.
  IFactory& Produce(const data::UnitKey& unit, Faction faction = Faction::Blues) {
    using data::StaticPrefabKeys::Buildings;
    const bool isShip = unit.GetUnitCategory() == UnitCategory::Naval;
    auto& factory = dynamic_cast<IFactory&>(Build(isShip ? Buildings::NavalFactory : Buildings::AirFactory, faction));
    factory.StartBuildingUnit(battle->Factories().PrefabFactory().GetUnitWrapperPrefab(unit));
    return factory;
  }
  // Builds a factory that produces a single unit, and returns that unit.
  IUnit& ProduceOne(const data::UnitKey& unit, Faction faction = Faction::Blues) {
    IFactory& factory = Produce(unit, faction);
    IUnit* first = nullptr;
    const Subscription completed = factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) {
      first = &args.CompletedUnit;
      factory.StopBuildingUnit();
    });
    while (!first) Run(0.1);
    return *first;
  }
  // Fires a projectile of the given building type for the player. `args` contains its position and velocity.
  ProjectileController& Shoot(const IPrefabKey& building, ProjectileKind kind, ProjectileActivationArgs args,
                              TargetTypes targets = {TargetType::Cruiser}) {
    args.ProjectileStats = &Prefab(building).GameObject().GetBelow<IProjectileStats>();
    args.TargetFilter = &battle->Factories().Targets().CreateTargetFilter(Faction::Reds, targets);
    args.Parent = player;
    return *battle->Factories().PoolProviders().ProjectilePoolProvider().GetPool(kind).GetItem(args);
  }
  void Run(double seconds) { scene->Run(seconds); }

  // Declared first so that it is destroyed last, because the scene owns everything that the battle has created.
  std::unique_ptr<Scene> scene;
  std::unique_ptr<Battle> battle;
  Cruiser* player = nullptr;
  Cruiser* opponent = nullptr;
};

}  // namespace warfleet::battle
