// Factories, ships and their pools.
#include <gtest/gtest.h>

#include "battle/buildables/health_bar.h"
#include "battle/buildables/i_unit.h"
#include "battle/buildables/shields.h"
#include "battle/buildables/units/great_ships.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/scene/destruction_statistics.h"
#include "battle/scene/item_facts.h"
#include "engine/drawing/animation.h"
#include "engine/objects/physics.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Units = data::StaticPrefabKeys::Units;
using Buildings = data::StaticPrefabKeys::Buildings;

// Wraps a TestBattle for tests about units. The player has the Trident hull here, and the
// constructor of TestBattle overwrites the hulls in the rules, so another opponent must be passed
// as the second argument.
class Fleet {
 public:
  explicit Fleet(BattleRules rules = Rich(), const data::HullKey& opponentHull = data::StaticPrefabKeys::Hulls::Raptor)
      : battle(std::move(rules), data::StaticPrefabKeys::Hulls::Trident, opponentHull) {}
  // Tests that need variants or other settings start from a copy of these rules and change it
  // before they create the fleet.
  static BattleRules Rich() {
    BattleRules rules;
    rules.isRich = rules.isTurbo = true;
    return rules;
  }

  IFactory& BuildFactory(Faction faction = Faction::Blues) {
    // Build runs the whole battle until the factory stands, for up to 600 * 0.5 = 300 seconds, so
    // ships that are already at sea sail and fight meanwhile. The cast throws if the building is
    // no factory.
    return dynamic_cast<IFactory&>(battle.Build(Buildings::NavalFactory, faction));
  }
  const IBuildableWrapper<IUnit>& Prefab(const IPrefabKey& key) {
    return battle.battle->Factories().PrefabFactory().GetUnitWrapperPrefab(key);
  }
  const std::vector<IUnit*>& Alive(Faction faction = Faction::Blues) {
    // The list isn't copied here, so a loop over it must not create or destroy units.
    return battle.battle->Of(faction).UnitMonitor().AliveUnits();
  }
  // Runs until the factory has completed another unit, and returns that.
  IUnit& Next(IFactory& factory) {
    // Declared before the subscription, whose callback writes to it, so that it outlives the
    // callback. Units that were completed before this call don't count.
    IUnit* completed = nullptr;
    const Subscription subscription =
        factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) { completed = &args.CompletedUnit; });
    // Waits at most 600 * 0.2 = 120 seconds. A factory that is stuck then fails the test with an
    // exception instead of hanging it. The unit may have been out for up to 0.2 seconds when it is
    // returned.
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
  // One second must cover the distance of one second at full speed, so the ship may not lose time
  // getting under way.
  fleet.battle.Run(1);
  EXPECT_NEAR(x + first.MaxVelocityInMPerS(), first.Position().x, 0.1f);

  // Otherwise this factory would go on launching, and could take the first ship out of the pool
  // before the enemy does.
  factory.StopBuildingUnit();
  IFactory& enemyFactory = fleet.BuildFactory(Faction::Reds);
  first.Destroy();
  EXPECT_FALSE(first.GameObject().IsActiveInScene());
  EXPECT_TRUE(fleet.Alive().empty());
  enemyFactory.StartBuildingUnit(fleet.Prefab(Mine));
  // The same object now serves the other side, so its direction, faction and velocity must all
  // have been set anew.
  EXPECT_EQ(&first, &fleet.Next(enemyFactory));
  EXPECT_EQ(Direction::Left, first.FacingDirection());
  EXPECT_EQ(Faction::Reds, first.GetFaction());
  EXPECT_LT(first.Velocity().x, 0);
}

TEST(FactoryTest, InAMatchAPlayersVariantIsNotReusedForTheOpponent) {
  BattleRules rules = Fleet::Rich();
  rules.sides[0] = {.isPerson = true, .variants = {{"AttackBoat", 50}}};  // the robust variant
  rules.sides[1] = {.isPerson = true};
  Fleet fleet(rules);
  const auto launch = [&fleet](IFactory& factory) -> IUnit& {
    factory.StartBuildingUnit(fleet.Prefab(Units::AttackBoat));
    IUnit& boat = fleet.Next(factory);
    // A factory that went on would fetch the sunk boat from the pool while the other side's
    // factory is still being built.
    factory.StopBuildingUnit();
    return boat;
  };
  IFactory& mine = fleet.BuildFactory();
  IUnit& robust = launch(mine);
  const float usual = fleet.Prefab(Units::AttackBoat).Buildable().MaxHealth();
  EXPECT_GT(robust.MaxHealth(), usual);
  robust.Destroy();
  fleet.battle.Run(20);  // until it has sunk and returned to its pool
  // The robust boat is waiting in the pool, but the opponent must get one with the usual health.
  EXPECT_EQ(usual, launch(fleet.BuildFactory(Faction::Reds)).MaxHealth());
  // The checks below look at the old reference, so they mean something only if the player got this
  // very boat back.
  ASSERT_EQ(&robust, &launch(mine));
  robust.TakeDamage(1, nullptr);
  fleet.battle.Run(0.1);
  EXPECT_TRUE(robust.HealthBar().GameObject().Child("VariantIcon").IsActive())
      << "should still show the badge of its variant";
}

TEST(FactoryTest, RestsBetweenUnitsAndStopsAtThePopulationLimit) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Mine));
  fleet.Next(factory);
  EXPECT_EQ(nullptr, factory.UnitUnderConstruction());
  // Together with the check before it, this shows that the pause between two units lasts longer
  // than 0.4 seconds.
  fleet.battle.Run(0.4);
  EXPECT_EQ(nullptr, factory.UnitUnderConstruction());

  // Finished ships are moved out of the way, because the factory needs room in front of the bow.
  for (int i = 0; i < 400 && fleet.Alive().size() < 30; ++i) {
    fleet.battle.Run(0.5);
    for (IUnit* unit : fleet.Alive()) {
      // A ship that is still being built has to stay in its factory, hence the check of its state.
      if (unit->GetBuildableState() == BuildableState::Completed) unit->SetPosition({0, 500});
    }
  }
  EXPECT_TRUE(fleet.battle.player->PopulationLimitMonitor().IsPopulationLimitReached().Value());
  // Five more seconds must add nothing to the 30 ships, neither a finished one nor one under
  // construction.
  fleet.battle.Run(5);
  EXPECT_EQ(30, fleet.Alive().size());
  EXPECT_EQ(nullptr, factory.UnitUnderConstruction());
  // One loss makes room for one ship: 30 - 1 + 1, within a second and without a new order to the
  // factory.
  fleet.Alive().front()->Destroy();
  fleet.battle.Run(1);
  EXPECT_EQ(30, fleet.Alive().size());
}

// A cruiser that is being bombed must still be able to launch fighters. Friendly aircraft without a target also turn
// around above the factory.
TEST(FactoryTest, AircraftOverAnAirFactoryDoNotKeepItFromLaunching) {
  // The bomber belongs to the player in the first round and to the enemy in the second. The
  // factory under test is the player's in both.
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    Fleet fleet;
    const auto build = [&fleet](Faction faction) -> IFactory& {
      return dynamic_cast<IFactory&>(fleet.battle.Build(Buildings::AirFactory, faction));
    };
    IFactory& other = build(side);
    other.StartBuildingUnit(fleet.Prefab(Units::Bomber));
    IUnit& bomber = fleet.Next(other);
    other.StopBuildingUnit();
    IFactory& factory = build(Faction::Blues);
    factory.StartBuildingUnit(fleet.Prefab(Units::Fighter));
    for (int i = 0; i < 100 && !factory.UnitUnderConstruction(); ++i) {
      // The bomber would fly on by itself, so it is put back one factory height above the factory
      // before each step of 0.02 seconds. The factory has 100 such steps, two seconds, to begin
      // its fighter.
      bomber.SetPosition(factory.Position() + Vector2{0, factory.Size().y});
      fleet.battle.Run(0.02);
    }
    EXPECT_TRUE(factory.UnitUnderConstruction());
  }
}

// Both sides share a pool, so the factory's last aircraft may now fly for the enemy.
TEST(FactoryTest, AnAircraftThatIsReusedByTheEnemyDoesNotBlockItsOldFactory) {
  Fleet fleet;
  const auto launch = [&fleet](IFactory& factory) -> IUnit& {
    factory.StartBuildingUnit(fleet.Prefab(Units::Fighter));
    IUnit& fighter = fleet.Next(factory);
    factory.StopBuildingUnit();
    return fighter;
  };
  auto& factory = dynamic_cast<IFactory&>(fleet.battle.Build(Buildings::AirFactory));
  auto& theirs = dynamic_cast<IFactory&>(fleet.battle.Build(Buildings::AirFactory, Faction::Reds));
  IUnit& last = launch(factory);
  last.Destroy();
  fleet.battle.Run(20);  // until it has fallen and returned to its pool
  // If the enemy had received a different aircraft, the rest would prove nothing about a reused
  // one, so the test ends here.
  ASSERT_EQ(&last, &launch(theirs));
  factory.StartBuildingUnit(fleet.Prefab(Units::Bomber));
  for (int i = 0; i < 100 && !factory.UnitUnderConstruction(); ++i) {
    // Held in place above its old factory, the fighter would block the launch if the factory still
    // took it for its own last unit.
    last.SetPosition(factory.Position() + Vector2{0, factory.Size().y});
    fleet.battle.Run(0.02);
  }
  EXPECT_TRUE(factory.UnitUnderConstruction());
}

TEST(FactoryTest, PausesAndResumesAndForgetsAnUnfinishedShip) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::SiegeDestroyer));
  // Gives the factory time to lay down the ship, because the next line follows the pointer without
  // a check.
  fleet.battle.Run(0.5);
  IUnit& first = *factory.UnitUnderConstruction();
  EXPECT_GT(factory.NumOfDrones(), 0);
  factory.PauseBuildingUnit();
  // Pausing frees the builders at once, with no frame in between.
  EXPECT_EQ(0, factory.NumOfDrones());
  const float progress = first.BuildProgress();
  fleet.battle.Run(1);
  // Exact equality is intended: not even a rounding step of progress may be added during the
  // pause.
  EXPECT_EQ(progress, first.BuildProgress());
  EXPECT_EQ(BuildableState::Paused, first.GetBuildableState());
  factory.ResumeBuildingUnit();
  fleet.battle.Run(0.2);
  EXPECT_GT(first.BuildProgress(), progress);

  // An order for another kind scraps the unfinished ship immediately. The old reference can still
  // be read afterwards, because the object outlives its destruction.
  factory.StartBuildingUnit(fleet.Prefab(Units::Destroyer));
  EXPECT_TRUE(first.IsDestroyed());
  fleet.battle.Run(0.1);
  EXPECT_EQ("Destroyer", factory.UnitUnderConstruction()->PrefabName());
  // The ship on the slipway goes down with its factory, which leaves no unit alive.
  factory.Destroy();
  EXPECT_TRUE(fleet.Alive().empty());
}

// The factory must not keep the builders for itself once the ship has sailed.
TEST(FactoryTest, GoesOnWhenBuildersAreCalledToItsUnfinishedShip) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::Frigate));
  fleet.battle.Run(0.1);
  factory.PauseBuildingUnit();
  // Calling builders to the ship itself, past the factory, must also lift the factory's pause.
  factory.UnitUnderConstruction()->ToggleDroneConsumerFocusCommand().Execute();
  EXPECT_GT(factory.NumOfDrones(), 0);
  EXPECT_FALSE(factory.IsUnitPaused().Value());
  // The first call waits for the ship that was paused. The second shows that the factory then lets
  // its builders go and completes another one.
  fleet.Next(factory);
  fleet.Next(factory);
}

TEST(ShipTest, StopsBehindTheOneAheadAndShootsAtTheEnemyCruiser) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::AttackBoat));
  const IShip& first = dynamic_cast<IShip&>(fleet.Next(factory));
  const IShip& second = dynamic_cast<IShip&>(fleet.Next(factory));
  factory.StopBuildingUnit();
  fleet.battle.Run(20);
  EXPECT_FALSE(first.IsMoving());
  EXPECT_FALSE(second.IsMoving());
  // Both boats have the same length, so centres more than one length apart mean that the hulls
  // don't overlap. The player's ships sail towards greater x, hence the first boat has the greater
  // one.
  EXPECT_GT(first.Position().x - second.Position().x, first.Size().x);
  EXPECT_LT(fleet.battle.opponent->Health(), fleet.battle.opponent->MaxHealth());
}

TEST(ShipTest, FleetsFightUntilShipsSink) {
  Fleet fleet;
  const data::UnitKey* const kinds[] = {&Units::AttackBoat, &Units::Frigate, &Units::AttackRIB,
                                        &Units::Destroyer,  &Units::GunBoat, &Units::GlassCannoneer};
  IFactory& factory = fleet.BuildFactory();
  IFactory& enemyFactory = fleet.BuildFactory(Faction::Reds);
  // With invincible cruisers the battle can't be decided while the fleets are still fighting.
  fleet.battle.player->MakeInvincible();
  fleet.battle.opponent->MakeInvincible();
  int lost = 0, enemyLost = 0;
  const Subscription losses = fleet.battle.player->UnitMonitor().UnitDestroyed().Subscribe([&] { ++lost; });
  const Subscription enemyLosses = fleet.battle.opponent->UnitMonitor().UnitDestroyed().Subscribe([&] { ++enemyLost; });
  for (int i = 0; i < 18; ++i) {
    // The enemy goes through the list backwards, so attack boats meet glass cannoneers in the
    // first round. Three passes of six rounds with 12 seconds each make 216 seconds.
    factory.StartBuildingUnit(fleet.Prefab(*kinds[i % 6]));
    enemyFactory.StartBuildingUnit(fleet.Prefab(*kinds[5 - i % 6]));
    fleet.battle.Run(12);
  }
  EXPECT_GT(lost, 3);
  EXPECT_GT(enemyLost, 3);
}

TEST(ShipTest, ReusedShipsNeedNoMoreMemory) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::Destroyer));
  const auto lose = [&](int count) {
    for (int i = 0; i < count; ++i) fleet.Next(factory).Destroy();
    return fleet.battle.scene->GetArena().BytesAllocated();
  };
  // The first 20 ships fill the pools, so their memory is not judged. The next 20 may take less
  // than 20 * 200 = 4000 bytes together, which leaves room for small change but not for new ships.
  const size_t before = lose(20);
  const size_t after = lose(20);
  EXPECT_LT(after - before, 20 * 200);
}

TEST(ShipTest, TheArchonShootsAndSailsOnceItHasUnfolded) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::ArchonBattleship));
  auto& archon = dynamic_cast<IShip&>(fleet.Next(factory));
  factory.StopBuildingUnit();
  // The Archon still lies folded after four seconds and must be under way after seven.
  fleet.battle.Run(4);
  EXPECT_FALSE(archon.IsMoving());
  fleet.battle.Run(3);
  EXPECT_TRUE(archon.IsMoving());
  fleet.battle.Run(20);
  EXPECT_LT(fleet.battle.opponent->Health(), fleet.battle.opponent->MaxHealth());
}

TEST(ShipTest, NoShipSetsOffAfterTheVictory) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::ArchonBattleship));
  auto& archon = dynamic_cast<IShip&>(fleet.Next(factory));  // which has yet to unfold
  fleet.battle.opponent->Destroy();
  // Nine seconds are more than the seven after which the Archon sails in the test above, so only
  // the victory can be holding it back.
  fleet.battle.Run(9);
  EXPECT_FALSE(archon.IsMoving());
}

// A small turret that idle builders keep repairing must not occupy the Archon for the rest of the battle.
TEST(ShipTest, TheArchonAttacksTheHullThoughBuildersKeepRepairing) {
  Fleet fleet(BattleRules(), data::StaticPrefabKeys::Hulls::Trident);  // whose turret is just in range
  Cruiser& enemy = *fleet.battle.opponent;
  // These rules aren't the rich ones, so both sides are given 15 builders, enough for the enemy to
  // keep repairing its turret.
  for (Cruiser* side : {fleet.battle.player, &enemy}) side->DroneManager().SetNumOfDrones(15);
  fleet.battle.Build(Buildings::AntiShipTurret, Faction::Reds);
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::ArchonBattleship));
  fleet.Next(factory);
  factory.StopBuildingUnit();
  fleet.battle.Run(90);
  // If the Archon kept shooting at the turret, the hull would not lose more than 30% in 90
  // seconds.
  EXPECT_LT(enemy.Health(), 0.7f * enemy.MaxHealth());
}

// Each ship fights alone against a cruiser that does nothing.
TEST(ShipTest, ShipsThatAttackCruisersComeWithinRange) {
  for (const data::UnitKey* key :
       {&Units::AttackBoat, &Units::AttackRIB, &Units::GunBoat, &Units::Frigate, &Units::Destroyer,
        &Units::SiegeDestroyer, &Units::GlassCannoneer, &Units::RocketTurtle, &Units::ArchonBattleship}) {
    Fleet fleet;
    IFactory& factory = fleet.BuildFactory();
    factory.StartBuildingUnit(fleet.Prefab(*key));
    fleet.Next(factory);
    factory.StopBuildingUnit();
    int seconds = 0;
    // The first scratch ends the wait. A ship that stops out of range lets the count reach 60,
    // which the check below reports with the name of the ship.
    while (seconds < 60 && fleet.battle.opponent->Health() == fleet.battle.opponent->MaxHealth()) {
      fleet.battle.Run(1);
      ++seconds;
    }
    EXPECT_LT(seconds, 60) << key->PrefabName();
  }
}

// Shells once passed through ships that are drawn in several parts.
TEST(ShipTest, IsHitWhereverItIsSeen) {
  Fleet fleet;
  for (const data::UnitKey& key : Units::AllKeys()) {
    // The prefabs are measured, so no battle has to run. Aircraft are included, because the list
    // holds all units.
    const auto& unit = dynamic_cast<const Unit&>(fleet.Prefab(key).Buildable());
    const BoxCollider& collider = unit.GameObject().Get<BoxCollider>();
    // The box that shells collide with must cover at least 90% of the visible size in both
    // directions: a ship of length 10 needs a box of 9.
    EXPECT_GE(collider.size.x, 0.9f * unit.Size().x) << key.PrefabName();
    EXPECT_GE(collider.size.y, 0.9f * unit.Size().y) << key.PrefabName();
  }
}

TEST(ShipTest, KeepsTheDistanceThatItsGunsAllow) {
  for (const data::UnitKey* enemyKey : {&Units::AttackBoat, &Units::Frigate, &Units::GlassCannoneer}) {
    Fleet fleet;
    IFactory& enemyFactory = fleet.BuildFactory(Faction::Reds);
    enemyFactory.StartBuildingUnit(fleet.Prefab(*enemyKey));
    auto& enemy = dynamic_cast<IShip&>(fleet.Next(enemyFactory));
    enemyFactory.StopBuildingUnit();
    // The enemy is held still, so that the boat alone determines the distance at which the two end
    // up.
    enemy.DisableMovement();
    enemy.StopMoving();
    IFactory& factory = fleet.BuildFactory();
    factory.StartBuildingUnit(fleet.Prefab(Units::AttackBoat));
    const auto& boat = dynamic_cast<IShip&>(fleet.Next(factory));
    factory.StopBuildingUnit();
    for (int i = 0; i < 300 && boat.IsMoving(); ++i) fleet.battle.Run(0.1);
    // The range counts from the boat's centre to the near end of the enemy. With centres 30 apart
    // and an enemy of length 8, the distance is 30 - 8 / 2 = 26.
    const float distance = Distance(enemy.Position(), boat.Position()) - enemy.Size().x / 2;
    EXPECT_NEAR(boat.OptimalArmamentRangeInM(), distance, 0.5) << enemyKey->PrefabName();
  }
}

// Ships with a long range must not block their own factory, whatever shoots at them.
TEST(ShipTest, AFactoryGoesOnWhileItsShipsFight) {
  for (const data::UnitKey* key :
       {&Units::Frigate, &Units::Destroyer, &Units::SiegeDestroyer, &Units::GlassCannoneer, &Units::RocketTurtle}) {
    Fleet fleet;
    // The enemy has to last the full 90 seconds, or the ships would run out of a fight.
    fleet.battle.opponent->MakeInvincible();
    fleet.battle.Build(Buildings::AntiShipTurret, Faction::Reds);
    IFactory& factory = fleet.BuildFactory();
    factory.StartBuildingUnit(fleet.Prefab(*key));
    int finished = 0;
    const Subscription completions =
        factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs&) { ++finished; });
    fleet.battle.Run(90);
    // The second ship is the one that matters: it can't be completed while the first blocks the
    // way out.
    EXPECT_GE(finished, 2) << key->PrefabName();
  }
}

// Unless it is sunk, the first destroyer stays in front of the factory, and the next must reach the enemy from behind
// it.
TEST(ShipTest, ASecondDestroyerOfTheSameFactoryFightsToo) {
  using data::StaticPrefabKeys::Hulls;
  for (const data::UnitKey* key : {&Units::Destroyer, &Units::SiegeDestroyer}) {
    for (const data::HullKey& hull : Hulls::AllKeysExplicit()) {
      // The hulls vary on the player's side here, because the hull decides where the factory
      // stands and how far its ships have to shoot.
      TestBattle battle(Fleet::Rich(), hull);
      ICruiser& enemy = *battle.opponent;
      std::set<const ITarget*> shooters;
      const Subscription hits = enemy.Damaged().Subscribe([&] {
        // A set counts a ship once however often it hits, so two entries mean two different
        // attackers.
        shooters.insert(enemy.LastDamagedSource());
        // Healing the enemy completely after each hit keeps it afloat until the second ship has
        // had its turn.
        enemy.RepairCommand().Execute(enemy.MaxHealth());
      });
      battle.Produce(*key);
      battle.Run(100);
      EXPECT_GE(shooters.size(), 2u) << key->PrefabName() << " of " << hull.PrefabName();
    }
  }
}

// Builds a gun on the foremost slot of the enemy's deck.
static void BuildForemost(Fleet& fleet, const IPrefabKey& gun) {
  Cruiser& enemy = *fleet.battle.opponent;
  // At least one deck slot must be free, since the smallest element of an empty list can't be
  // dereferenced.
  const auto& places = enemy.SlotAccessor().GetFreeSlots(SlotType::Deck);
  const auto x = [](const ISlot* slot) { return slot->Position().x; };
  // The enemy faces left, so its foremost slot is the one with the smallest x. The gun is only
  // begun here; callers must run the battle for it to be finished and to shoot.
  enemy.ConstructBuilding(fleet.battle.Prefab(gun), **std::ranges::min_element(places, {}, x));
}

// If a gun on deck could hit ships under construction, two such guns would stop every fleet.
TEST(ShipTest, NoGunOnDeckReachesAShipThatIsBeingBuilt) {
  using data::StaticPrefabKeys::Hulls;
  for (const data::BuildingKey* gun : {&Buildings::AntiShipTurret, &Buildings::Mortar, &Buildings::Coastguard}) {
    for (const data::HullKey& hull : Hulls::AllKeysExplicit()) {
      Fleet fleet(Fleet::Rich(), hull);
      fleet.battle.opponent->MakeInvincible();
      IFactory& factory = fleet.BuildFactory();
      BuildForemost(fleet, *gun);
      factory.StartBuildingUnit(fleet.Prefab(Units::ArchonBattleship));  // the longest
      // The ship must exist before the builders are withdrawn, or there would be nothing to shoot
      // at.
      for (int i = 0; i < 100 && !factory.UnitUnderConstruction(); ++i) fleet.battle.Run(0.02);
      ASSERT_TRUE(factory.UnitUnderConstruction());
      IUnit& first = *factory.UnitUnderConstruction();
      // Without builders the ship stays unfinished for the whole 25 seconds, in which the enemy
      // completes its gun and could fire.
      fleet.battle.player->DroneManager().SetNumOfDrones(0);
      int hits = 0;
      const Subscription hit = first.Damaged().Subscribe([&] { ++hits; });
      fleet.battle.Run(25);
      EXPECT_EQ(0, hits) << gun->PrefabName() << " of " << hull.PrefabName();
    }
    const Fleet fleet;
    const IBuilding& plain =
        fleet.battle.battle->Factories().PrefabFactory().GetBuildingWrapperPrefab(*gun).Buildable();
    // The battles above use the plain gun. They speak for its variants too as long as none of
    // these reaches further.
    for (const int variant : FindVariantsOf(gun->PrefabName()))
      EXPECT_LE(StatsOf(plain, FindVariant(variant)).reach, StatsOf(plain, nullptr).reach) << variant;
  }
}

// On a slot that is too high, the gun couldn't aim at ships close to the bow; on one too far aft, it couldn't reach
// those that stay furthest away, such as variants with a longer range.
TEST(ShipTest, TheForemostGunHitsEveryShipThatHasArrived) {
  struct Fight {
    data::UnitKey ship;
    const data::BuildingKey& gun;
    // The plain ships keep -1, which is written into the rules like any other variant.
    int variant = -1;
  };
  std::vector<Fight> fights{{Units::AttackRIB, Buildings::Coastguard}, {Units::Destroyer, Buildings::AntiShipTurret}};
  for (const data::UnitKey& ship : Units::AllKeys()) {
    if (ship.GetUnitCategory() != UnitCategory::Naval) continue;
    for (const int variant : FindVariantsOf(ship.PrefabName())) {
      // Only variants that lengthen the range are added, since they may stop further away than the
      // plain ship; a range of exactly 1 changes nothing.
      if (FindVariant(variant)->stats.range > 1) fights.push_back({ship, Buildings::AntiShipTurret, variant});
    }
  }
  for (const auto& [ship, gun, variant] : fights) {
    for (const data::HullKey& hull : data::StaticPrefabKeys::Hulls::AllKeysExplicit()) {
      BattleRules rules = Fleet::Rich();
      rules.Of(Faction::Blues).variants[ship.PrefabName()] = variant;
      Fleet fleet(rules, hull);
      IFactory& factory = fleet.BuildFactory();
      factory.StartBuildingUnit(fleet.Prefab(ship));
      IUnit& arrived = fleet.Next(factory);
      factory.StopBuildingUnit();
      // The ship must not sink the cruiser before the gun has been tried on it.
      fleet.battle.opponent->MakeInvincible();
      for (int i = 0; i < 100 && dynamic_cast<IShip&>(arrived).IsMoving(); ++i) fleet.battle.Run(0.5);
      // The gun comes only after the ship has stopped, so hits during the approach can't hide that
      // it misses at the final distance.
      BuildForemost(fleet, gun);
      // This time includes the building of the gun. The ship must then have lost more than 30% of
      // its health.
      fleet.battle.Run(40);
      EXPECT_LT(arrived.Health(), 0.7f * arrived.MaxHealth())
          << ship.PrefabName() << ' ' << variant << " before " << hull.PrefabName();
    }
  }
}

TEST(ShipTest, ATurtleHidesBehindItsShield) {
  Fleet fleet;
  IFactory& factory = fleet.BuildFactory();
  factory.StartBuildingUnit(fleet.Prefab(Units::RocketTurtle));
  // The second life shows that a shield which went down with its turtle is up again, at full
  // strength, for the next one.
  for (int life = 0; life < 2; ++life) {
    IUnit& turtle = fleet.Next(factory);
    const auto& shield = turtle.GameObject().GetBelow<SectorShieldController>();
    EXPECT_TRUE(shield.GameObject().IsActive());
    EXPECT_EQ(shield.MaxHealth(), shield.Health());
    // The shield counts as a ship, so that weapons which pick their targets by type treat it like
    // the turtle.
    EXPECT_EQ(TargetType::Ships, shield.GetTargetType());
    EXPECT_FALSE(turtle.GameObject().Get<Animator>().Enabled()) << "a turtle should move only when it has arrived";
    turtle.Destroy();
    EXPECT_FALSE(shield.GameObject().IsActive());
  }
}

// Sinks the ship at different moments of a salvo.
TEST(BossTest, GunsFallSilentWithTheirShip) {
  for (int moment = 0; moment < 8; ++moment) {
    TestBattle battle({}, data::StaticPrefabKeys::Hulls::Trident, data::StaticPrefabKeys::Hulls::HuntressBoss);
    Cruiser& huntress = *battle.opponent;
    battle.Run(1);
    // A blow to the body wakes the Huntress, who would otherwise not attack.
    huntress.GameObject().GetBelow<HuntressUnit>().TakeDamage(1000, nullptr);
    int hits = 0;
    const Subscription hit = battle.player->Damaged().Subscribe([&] { ++hits; });
    for (int i = 0; i < 600 && hits < 3; ++i) battle.Run(0.1);
    EXPECT_EQ(3, hits);
    // The eight rounds sink her between 0 and 0.3 * 7 = 2.1 seconds after the third hit, to catch
    // guns before, during and after a shot.
    battle.Run(0.3 * moment);
    huntress.Destroy();
    // Shots that were still due come up in these ten seconds, which only have to pass without a
    // crash or an exception.
    battle.Run(10);
  }
}

TEST(BossTest, TheHullFollowsItsBodyAndTheHuntressWakesWhenSheIsHit) {
  TestBattle battle({}, data::StaticPrefabKeys::Hulls::ManOfWarBoss, data::StaticPrefabKeys::Hulls::HuntressBoss);
  Cruiser& manOfWar = *battle.player;
  Cruiser& huntress = *battle.opponent;
  // Must be read before the difficulty is adjusted, which cuts the health to a fifth.
  const float fullHealthOfHarder = manOfWar.MaxHealth();
  manOfWar.AdjustStatsByDifficulty(Difficulty::Normal);
  huntress.AdjustStatsByDifficulty(Difficulty::Normal);
  EXPECT_FALSE(huntress.IsCruiser());
  const float fullHealth = manOfWar.Health();
  EXPECT_FLOAT_EQ(0.2f * fullHealthOfHarder, fullHealth);
  EXPECT_EQ(20000, huntress.Health());

  // These blows land on the hulls, not on the bodies. The Man of War is back at full health a
  // moment later, while the Huntress keeps the loss: 20000 - 500 = 19500.
  manOfWar.TakeDamage(500, nullptr);
  huntress.TakeDamage(500, nullptr);
  battle.Run(0.1);
  EXPECT_EQ(fullHealth, manOfWar.Health());
  EXPECT_EQ(19500, huntress.Health());

  int rearings = 0;
  auto& body = huntress.GameObject().GetBelow<HuntressUnit>();
  const Subscription rearing = body.RearingStarted().Subscribe([&] { ++rearings; });
  // The blow to her hull has not woken her; only the one to her body below does.
  battle.Run(5);
  EXPECT_EQ(0, rearings);
  body.TakeDamage(1000, nullptr);
  battle.Run(18);
  EXPECT_EQ(1, rearings);
  EXPECT_LE(manOfWar.Health(), fullHealth - 2000);
  // The two blows account for 20000 - 500 - 1000 = 18500, so at least 1500 more must come from the
  // Man of War's guns.
  EXPECT_LE(huntress.Health(), 17000);

  body.Destroy();
  battle.Run(0.1);
  EXPECT_TRUE(huntress.IsDestroyed());
}

// The body of a boss is destroyed before its hull, and must not be counted as well.
TEST(BossTest, CountsOnceWithItsHullsWorth) {
  for (const data::HullKey* boss :
       {&data::StaticPrefabKeys::Hulls::ManOfWarBoss, &data::StaticPrefabKeys::Hulls::HuntressBoss}) {
    DestructionStatistics score;
    score.Reset(Difficulty::Normal, Faction::Blues);
    // The battle is put together by hand, because TestBattle takes no score.
    BattleRules rules;
    rules.Of(Faction::Blues).hull = data::StaticPrefabKeys::Hulls::Trident;
    rules.Of(Faction::Reds).hull = *boss;
    Scene scene("Boss");
    Battle battle(scene, BattleSetup{.rules = rules, .score = &score});
    battle.Theirs().AdjustStatsByDifficulty(Difficulty::Normal);
    // Read after the adjustment, because the difficulty changes the health and with it the worth.
    const float worth = battle.Theirs().MaxHealth();
    // Only the body is destroyed. The hull has to follow by itself within the second, and the
    // score must hold its worth once, without a share for the body.
    battle.Theirs().GameObject().GetBelow<GreatShip>().Destroy();
    scene.Run(1);
    EXPECT_TRUE(battle.Theirs().IsDestroyed());
    EXPECT_EQ(static_cast<int64_t>(worth), score.TotalScore());
  }
}

// Shells that were still in the air once sank the boss a moment after its victory.
TEST(BossTest, StaysAfloatOnceItHasWon) {
  for (const data::HullKey* boss :
       {&data::StaticPrefabKeys::Hulls::ManOfWarBoss, &data::StaticPrefabKeys::Hulls::HuntressBoss}) {
    TestBattle battle({}, data::StaticPrefabKeys::Hulls::Trident, *boss);
    auto& body = battle.opponent->GameObject().GetBelow<GreatShip>();
    const auto shell = [&] {
      // One such shell carries the body's full health, enough to destroy it at a single blow.
      body.TakeDamage(body.MaxHealth(), nullptr);
      battle.Run(0.1);
    };
    battle.opponent->MakeInvincible();
    shell();
    EXPECT_TRUE(battle.opponent->IsAlive() && !body.IsDestroyed()) << boss->PrefabName();
    // The same shell must now succeed, which proves that it was the hull's invincibility that had
    // saved the body.
    battle.opponent->MakeDamagable();
    shell();
    EXPECT_FALSE(battle.opponent->IsAlive()) << boss->PrefabName();
  }
}

TEST(BossTest, LooksWholeWithTheHealthOfItsDifficulty) {
  TestBattle battle({}, data::StaticPrefabKeys::Hulls::Trident, data::StaticPrefabKeys::Hulls::HuntressBoss);
  // Health and maximum must change together, or an untouched boss would look damaged and show its
  // bar.
  battle.opponent->AdjustStatsByDifficulty(Difficulty::Hard);
  const auto& bar = battle.opponent->GameObject().Child("Body").Child("HealthBar").Get<HealthBarController>();
  EXPECT_FALSE(bar.AreImagesEnabled());
  battle.opponent->GameObject().GetBelow<GreatShip>().TakeDamage(100, nullptr);
  EXPECT_TRUE(bar.AreImagesEnabled());
}

// Fire from afar must not lure a boss away from its buildings.
TEST(BossTest, TheBodyStaysAtItsHullAndFights) {
  for (const data::HullKey* boss :
       {&data::StaticPrefabKeys::Hulls::ManOfWarBoss, &data::StaticPrefabKeys::Hulls::HuntressBoss}) {
    TestBattle battle(Fleet::Rich(), data::StaticPrefabKeys::Hulls::Trident, *boss);
    battle.player->MakeInvincible();
    battle.Build(Buildings::Artillery);
    const auto& body = battle.opponent->GameObject().GetBelow<GreatShip>();
    // The position is compared exactly after three minutes: not even a short step towards the
    // artillery is allowed. The lost health proves that the boss really was under fire.
    const float x = body.Position().x, health = body.Health();
    battle.Run(180);
    EXPECT_EQ(x, body.Position().x) << boss->PrefabName();
    EXPECT_LT(body.Health(), health) << boss->PrefabName();
  }
}

// Turrets must not distract the boss from the hull.
TEST(BossTest, ItsOwnGunTearsTheHull) {
  for (const data::HullKey* boss :
       {&data::StaticPrefabKeys::Hulls::ManOfWarBoss, &data::StaticPrefabKeys::Hulls::HuntressBoss}) {
    TestBattle battle({}, data::StaticPrefabKeys::Hulls::Trident, *boss);
    battle.opponent->AdjustStatsByDifficulty(Difficulty::Harder);
    // A single point of damage is enough to rouse the boss and costs it next to nothing.
    battle.opponent->GameObject().GetBelow<GreatShip>().TakeDamage(1, nullptr);
    battle.Build(Buildings::AntiShipTurret);
    battle.Run(40);                                   // until it is awake
    battle.player->DroneManager().SetNumOfDrones(0);  // nobody repairs
    // Measured only now, so that neither the damage done while the boss woke nor any earlier
    // repair counts. More than 15% of the full health must go in the next two minutes.
    const float health = battle.player->Health();
    battle.Run(120);
    EXPECT_LT(battle.player->Health(), health - 0.15f * battle.player->MaxHealth()) << boss->PrefabName();
  }
}

}  // namespace
}  // namespace warfleet::battle
