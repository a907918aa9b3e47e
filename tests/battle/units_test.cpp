// Factories, ships and their pools.
#include <gtest/gtest.h>

#include "battle/buildables/i_unit.h"
#include "core/prefab.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Units = data::StaticPrefabKeys::Units;
using Buildings = data::StaticPrefabKeys::Buildings;

class Fleet {
 public:
  explicit Fleet(BattleRules rules = Rich()) : battle(std::move(rules)) {}
  static BattleRules Rich() {
    BattleRules rules;
    rules.isRich = rules.isTurbo = true;
    return rules;
  }

  IFactory& BuildFactory(Faction faction = Faction::Blues) { return dynamic_cast<IFactory&>(battle.Build(Buildings::NavalFactory, faction)); }
  const IBuildableWrapper<IUnit>& Prefab(const IPrefabKey& key) { return battle.battle->Factories().PrefabFactory().GetUnitWrapperPrefab(key); }
  const std::vector<IUnit*>& Alive(Faction faction = Faction::Blues) { return battle.battle->Of(faction).UnitMonitor().AliveUnits(); }
  // Runs until the factory has completed another unit.
  IUnit& Next(IFactory& factory) {
    IUnit* completed = nullptr;
    const Subscription subscription =
        factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) { completed = &args.CompletedUnit; });
    for (int i = 0; i < 600 && !completed; ++i) battle.Run(0.2);
    if (!completed) throw std::runtime_error("no unit came");
    return *completed;
  }

  TestBattle battle;
};

const data::UnitKey Mine(UnitCategory::Naval, "PaddleMine");

TEST(FactoryTest, LaunchesShipsThatSailAndComeBackFromTheirPool) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Mine));
  IUnit& first = fleet.Next(factory);
  EXPECT_EQ(Direction::Right, first.FacingDirection());
  EXPECT_EQ(first.MaxHealth(), first.Health());
  const float x = first.Position().x;
  fleet.battle.Run(1);
  EXPECT_NEAR(x + first.MaxVelocityInMPerS(), first.Position().x, 0.1f);

  factory.StopBuildingUnit();
  IFactory& enemyFactory = fleet.BuildFactory(Faction::Reds);
  first.Destroy();
  EXPECT_FALSE(first.GameObject().IsActiveInScene());
  EXPECT_TRUE(fleet.Alive().empty());
  enemyFactory.StartBuildingUnit(fleet.Prefab(Mine));
  EXPECT_EQ(&first, &fleet.Next(enemyFactory));
  EXPECT_EQ(Direction::Left, first.FacingDirection());
  EXPECT_EQ(Faction::Reds, first.GetFaction());
  EXPECT_LT(first.Velocity().x, 0);
}

}  // namespace
}  // namespace warfleet::battle
