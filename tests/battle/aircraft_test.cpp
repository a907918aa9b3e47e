// Aircraft: patrols, bombing runs, hunts, dives and falls.
#include "battle/buildables/aircraft/aircraft.h"

#include <gtest/gtest.h>

#include "battle/buildables/aircraft/aircraft_provider.h"
#include "battle/buildables/stat_variant.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/target_chain.h"
#include "battle/scene/item_facts.h"
#include "core/prefab.h"
#include "engine/base/random.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/physics.h"
#include "engine/objects/templates.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Units = data::StaticPrefabKeys::Units;

// Provides a battle in which a test can have finished aircraft wherever it wants, without building
// a factory first. The hull that the tests choose is the opponent's, and the player has a Trident.
class Sky {
 public:
  explicit Sky(const data::HullKey& opponentHull = data::StaticPrefabKeys::Hulls::Raptor)
      : battle(Rules(), data::StaticPrefabKeys::Hulls::Trident, opponentHull) {}

  // Takes a finished aircraft from its pool and puts it at `at`.
  AircraftController& Launch(const IPrefabKey& key, Vector2 at, Faction faction = Faction::Blues) {
    IFactoryProvider& factories = battle.battle->Factories();
    // Taking the aircraft from the pool bypasses the factories, so unit monitors do not know it.
    // Tests that need a known unit use Produce() or ProduceOne() instead.
    auto& pool =
        factories.PoolProviders().UnitPoolProvider().GetPool(factories.PrefabFactory().GetUnitWrapperPrefab(key));
    Cruiser& own = battle.battle->Of(faction);
    Cruiser& enemy = battle.battle->Of(Opposite(faction));
    // The cast throws if the key does not belong to an aircraft.
    auto& aircraft = dynamic_cast<AircraftController&>(*pool.GetItem({own, enemy, own.CruiserSpecificFactories()}));
    aircraft.SetPosition(at);
    aircraft.StartConstruction();
    // Runs the whole battle for up to 30 s until the aircraft is complete. Aircraft launched
    // earlier move on meanwhile, so tests that depend on positions set them again.
    for (int i = 0; i < 300 && aircraft.GetBuildableState() != BuildableState::Completed; ++i) battle.Run(0.1);
    return aircraft;
  }

  TestBattle battle;

 private:
  // Static, because it is called while `battle`, the member it helps to create, is still being
  // constructed.
  static BattleRules Rules() {
    BattleRules rules;
    rules.isRich = rules.isTurbo = true;
    return rules;
  }
};

TEST(AircraftProviderTest, MirrorsItsPointsForTheOtherSide) {
  Random random(1);
  const AircraftProvider left({-35, 0}, {35, 0}, random, true), right({35, 0}, {-35, 0}, random, true);
  EXPECT_EQ((Bounds{{-45, 10}, {10, 25}}), left.FighterSafeZone());
  // Mirroring changes the sign of x and also swaps the two ends. The zone from -45 to 10 becomes
  // the one from -10 to 45, while the heights stay the same.
  EXPECT_EQ((Bounds{{-10, 10}, {45, 25}}), right.FighterSafeZone());
  EXPECT_EQ((std::vector<Vector2>{{-25, 16}, {25, 16}}), left.FindBomberPatrolPoints(20));
  EXPECT_EQ((std::vector<Vector2>{{25, 16}, {-25, 16}}), right.FindBomberPatrolPoints(20));
  EXPECT_EQ(40, right.FindFighterPatrolPoints(15).front().x);
  // The path begins 1.5 m above the given position, climbs straight up to the requested height and
  // then crosses to the other side.
  EXPECT_EQ((std::vector<Vector2>{{-30, 4.5f}, {-30, 20}, {40, 20}, {30, 20}}),
            left.FindVuravedivPatrolPoints({-30, 3}, 20));
}

TEST(AirspaceTest, ACrowdIsDrawnApartButALoneAircraftAtItsRealPlace) {
  Sky sky;
  std::vector<AircraftController*> crowd;
  for (int i = 0; i < 15; ++i) crowd.push_back(&sky.Launch(Units::Fighter, {0, 20}));
  AircraftController& alone = sky.Launch(Units::Fighter, {-40, 20}, Faction::Reds);
  // All aircraft are put back to their places before each frame, for 3 s in total. Their real
  // positions thus stay equal, and any distance between them comes from the drawing.
  for (int i = 0; i < 180; ++i) {
    for (AircraftController* fighter : crowd) fighter->SetPosition({0, 20});
    alone.SetPosition({-40, 20});
    sky.battle.scene->Frame(1 / 60.0);
  }
  // What the viewer sees is the real position plus the offset of the drawing.
  const auto seen = [](const AircraftController& plane) {
    return plane.Position() + DrawnElsewhere::Offset(plane.GameObject(), plane.Position());
  };
  // Compares each pair of the crowd, and also makes sure that nobody is pushed down into the
  // water.
  for (const AircraftController* one : crowd) {
    for (const AircraftController* other : crowd) {
      if (one != other) EXPECT_GT(Distance(seen(*one), seen(*other)), 1);
    }
    EXPECT_GT(seen(*one).y, WaterLine);
  }
  EXPECT_LT(Distance(seen(alone), alone.Position()), 0.01f);
  const auto isBehind = [](const AircraftController* plane) {
    return plane->GameObject().FindAbove<DrawnAside>()->behind > 0.4f;
  };
  EXPECT_FALSE(isBehind(&alone));
  // Between 4 and 11 of the 15 must be drawn further back, so neither almost all of them nor
  // almost none.
  const auto numBehind = std::ranges::count_if(crowd, isBehind);
  EXPECT_TRUE(numBehind > 3 && numBehind < 12) << "some of the crowd should fly behind the others";
}

// Only the drawing moves: guns still aim at the aircraft's real place.
TEST(AirspaceTest, AnAircraftBehindTheUpperBarIsDrawnBelowIt) {
  Sky sky;
  SceneObject& eye = sky.battle.scene->AddObject("Eye");
  eye.tag = "MainCamera";
  eye.at = {-35, 3.5f};
  Camera& camera = eye.Add<Camera>();
  camera.orthographicSize = 17;  // shows a whole cruiser
  AircraftController& copter = sky.Launch(Units::SteamCopter, {-35, 16});
  // Holds the aircraft in place for 3 s, so that the drawing has time to settle, and then returns
  // the height at which its upper edge is seen.
  const auto top = [&] {
    for (int i = 0; i < 180; ++i) {
      copter.SetPosition({-35, 16});
      sky.battle.scene->Frame(1 / 60.0);
    }
    return 16 + DrawnElsewhere::Offset(copter.GameObject(), copter.Position()).y + copter.Size().y / 2;
  };
  // The share of the screen's height that the bar covers, about 0.115. What lies below the bar
  // reaches up to 0.5 - 0.115 = 0.385 of the view's height above the camera.
  constexpr float bar = 124.0f / 1080;
  EXPECT_LT(top(), eye.at.y + (0.5f - bar) * camera.Height());
  // The view now reaches so much higher that the aircraft's real place is below the bar, and the
  // offset has to disappear again.
  camera.orthographicSize = 28;
  eye.at.y = 7;
  EXPECT_NEAR(16 + copter.Size().y / 2, top(), 0.01f) << "should be drawn at its real place while that is in view";
}

TEST(BomberTest, DropsItsBombsOnTheEnemyCruiserAndComesRoundAgain) {
  Sky sky;
  AircraftController& bomber = sky.Launch(Units::Bomber, {-30, 12});
  const float before = sky.battle.opponent->Health();
  int hits = 0, turns = 0;
  const Subscription hit = sky.battle.opponent->Damaged().Subscribe(
      [&](const DamagedEventArgs& args) { hits += args.DamageSource == &bomber; });
  Direction facing = bomber.FacingDirection();
  for (int i = 0; i < 500; ++i) {
    sky.battle.Run(0.1);
    // Compares the direction with that of 0.1 s before. Over 50 s, two turns and two hits show
    // that the bomber comes back after its first run.
    if (facing != bomber.FacingDirection()) ++turns;
    facing = bomber.FacingDirection();
  }
  EXPECT_GE(hits, 2);
  EXPECT_GE(turns, 2);
  EXPECT_LT(sky.battle.opponent->Health(), before);
}

TEST(AircraftTest, DoAsMuchDamageASecondAsTheirCardsSay) {
  for (const IPrefabKey* const key : {&Units::Bomber, &Units::StratBomber, &Units::Zedovavudo}) {
    Sky sky;
    Cruiser& ship = *sky.battle.opponent;
    ship.DroneManager().SetNumOfDrones(0);  // nobody repairs
    const ItemStats card = StatsOf(sky.Launch(*key, {0, 12}), nullptr);
    // The health is read after the launch, so damage done before the measurement starts does not
    // count. The card may state separate values for cruisers and ships, and the larger one is
    // expected here.
    const float promised = std::max(card.cruiserDamage, card.shipDamage), before = ship.Health();
    constexpr float seconds = 120;
    sky.battle.Run(seconds);
    // The average over 120 s may differ by a fifth from the promise: for a promised 10, anything
    // from 8 to 12 passes.
    EXPECT_NEAR(promised, (before - ship.Health()) / seconds, 0.2f * promised) << key->PrefabName();
  }
}

// Bombs aimed at a cruiser must hit the hull, however many buildings stand on its deck.
TEST(BomberTest, HitsTheHullBetweenItsBuildings) {
  using Buildings = data::StaticPrefabKeys::Buildings;
  using Hulls = data::StaticPrefabKeys::Hulls;
  for (const data::HullKey* const hull : {&Hulls::Trident, &Hulls::Raptor, &Hulls::Rickshaw}) {
    for (const IPrefabKey* const key : {&Units::Bomber, &Units::StratBomber}) {
      Sky sky(*hull);
      Cruiser& ship = *sky.battle.opponent;
      // The opponent gets artillery and mortars in this test, and the player's cruiser must last
      // through the 90 s.
      sky.battle.player->MakeInvincible();
      for (const IPrefabKey* const building :
           {&Buildings::Artillery, &Buildings::ControlTower, &Buildings::Mortar, &Buildings::DroneStation}) {
        // Builds the same building until no slot is left for it, then goes on to the next kind, so
        // that the deck is as crowded as possible. The loop ends because each building occupies a
        // slot.
        while (ship.SlotAccessor().IsSlotAvailable(sky.battle.Prefab(*building).Buildable().GetSlotSpecification()))
          sky.battle.Build(*building, Faction::Reds);
      }
      ship.DroneManager().SetNumOfDrones(0);  // nobody repairs
      sky.battle.battle->UserChosenTargetHelper().ToggleChosenTarget(ship);
      int hits = 0;
      // Damaged() belongs to the cruiser itself, so bombs that hit a building on its deck are not
      // counted.
      const Subscription hit = ship.Damaged().Subscribe([&](const DamagedEventArgs&) { ++hits; });
      for (const float x : {-40.0f, -30.0f, -20.0f}) sky.Launch(*key, {x, 15});
      sky.battle.Run(90);
      // Three aircraft drop bombs for 90 s, so this asks for three hits from each on average.
      EXPECT_GE(hits, 9) << hull->PrefabName() << " under a " << key->PrefabName();
    }
  }
}

TEST(FighterTest, ChasesAnIntruderShootsItDownAndGoesBackToItsPatrol) {
  Sky sky;
  AircraftController& fighter = sky.Launch(Units::Fighter, {30, 12}, Faction::Reds);
  // Unit monitors know only aircraft that a factory has built, so the intruder comes from one.
  IFactory& factory = sky.battle.Produce(Units::Bomber);
  IUnit* intruder = nullptr;
  // Production stops with the first bomber, so that the fighter has a single intruder to deal with
  // and can return to its patrol afterwards.
  const Subscription completed = factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) {
    intruder = &args.CompletedUnit;
    factory.StopBuildingUnit();
  });
  // `intruder` is null until the factory has finished the bomber, and the loop allows 60 s for
  // production and hunt together.
  for (int i = 0; i < 600 && !(intruder && intruder->IsDestroyed()); ++i) {
    sky.battle.Run(0.1);
    ASSERT_EQ(&fighter, fighter.GetTarget());  // GetTarget() returns who takes the hits, not whom it chases
  }
  ASSERT_TRUE(intruder && intruder->IsDestroyed());
  EXPECT_EQ(&fighter, intruder->LastDamagedSource());
  sky.battle.Run(6);
  // On patrol the fighter flies at about half its top speed or less, so a higher speed would mean
  // that it is still chasing.
  EXPECT_LE(fighter.Velocity().Length(), 0.55f * fighter.VelocityInMPerS());
}

// Tests ten fighters, because a single one may fly a favourable course and do 50% more damage.
TEST(FighterTest, TenDoAsMuchDamageASecondAsTheirCardsSay) {
  Sky sky;
  float promised = 0;
  // Launches one fighter at each x from 20 to 29 and adds up what their cards promise.
  for (float x = 20; x < 30; ++x)
    promised += StatsOf(sky.Launch(Units::Fighter, {x, 12}, Faction::Reds), nullptr).airDamage;
  IUnit& intruder = sky.battle.ProduceOne(Units::Bomber);
  // The bomber needs enough health to survive the whole measurement, as damage could no longer be
  // counted once it was destroyed.
  intruder.ApplyVariantStats({.max_health = 100});
  while (intruder.Health() == intruder.MaxHealth()) sky.battle.Run(0.1);
  // The loop above has waited for the first hit, so the fighters' approach does not lower the
  // average.
  constexpr float seconds = 180;
  sky.battle.Run(seconds);
  EXPECT_NEAR(promised, (intruder.MaxHealth() - intruder.Health()) / seconds, 0.5f * promised);
}

TEST(GunshipTest, HoversOverAShipUntilThatIsDestroyed) {
  Sky sky;
  IUnit& boat = sky.battle.ProduceOne(Units::AttackBoat, Faction::Reds);
  // With this much health the boat stays afloat while the gunship is watched.
  boat.ApplyVariantStats({.max_health = 100});
  AircraftController& gunship = sky.Launch(Units::Gunship, {0, 12});
  // Measures the largest horizontal distance within 20 s rather than the last one, so a gunship
  // that merely passes over the boat does not count as hovering.
  const auto farthestFromBoat = [&] {
    float farthest = 0;
    for (int second = 0; second < 20; ++second) {
      sky.battle.Run(1);
      farthest = std::max(farthest, std::abs(gunship.Position().x - boat.Position().x));
    }
    return farthest;
  };
  farthestFromBoat();  // on its way there
  EXPECT_LT(farthestFromBoat(), 5);
  boat.Destroy();
  // With its target gone, the gunship should move away from where the boat was destroyed.
  EXPECT_GT(farthestFromBoat(), 15);
}

TEST(AircraftTest, FallsIntoTheSeaAndFliesAgainForTheOtherSide) {
  Sky sky;
  AircraftController& first = sky.Launch(Units::Bomber, {0, 15});
  sky.battle.Run(2);
  first.Destroy();
  // A destroyed aircraft stays in the scene while it falls, and is removed only later.
  EXPECT_TRUE(first.GameObject().IsActiveInScene());
  sky.battle.Run(1.5);
  const Vector2 fall = first.GameObject().Get<Rigidbody>().velocity;
  EXPECT_LT(fall.y, 0);
  // Compares the aircraft's own forward axis with its direction of fall. A product above 0.9 means
  // that they differ by less than 26 degrees.
  EXPECT_GT(Dot(first.GameObject().ToWorld().Vector({1, 0}).Normalised(), fall.Normalised()), 0.9)
      << "should fall nose first";
  sky.battle.Run(2.5);
  EXPECT_LT(first.Position().y, 15);
  sky.battle.Run(20);
  EXPECT_FALSE(first.GameObject().IsActiveInScene());

  AircraftController& second = sky.Launch(Units::Bomber, {0, 13}, Faction::Reds);
  // The pool must hand out the very same object, or the checks below would say nothing about what
  // is left over from the fall.
  ASSERT_EQ(&first, &second);
  // The fall has turned the aircraft nose down, and reuse has to undo that.
  EXPECT_LT(std::abs(second.GameObject().turn), 1);
  const float x = second.Position().x;
  sky.battle.Run(2);
  EXPECT_GT(second.Position().x, x);  // towards its first patrol point, ahead of its cruiser
  EXPECT_LT(std::abs(second.Position().y - 16), 3);
}

TEST(EdgesTest, WhatFliesBeyondThemIsOutOfPlay) {
  Sky sky;
  Templates::Clone(Templates::Load("Edges"), *sky.battle.scene);
  AircraftController& fighter = sky.Launch(Units::Fighter, {30, 12});
  // The shell starts within the edges and flies 20 m in the half second below, to about x = 195.
  // The fighter is put at x = 190 directly.
  const ProjectileController& shell =
      sky.battle.Shoot(data::StaticPrefabKeys::Buildings::Mortar, ProjectileKind::ShellSmall,
                       {.Position = {175, 60}, .InitialVelocityInMPerS = {40, 0}});
  // Both must still be in play at this point, or the checks at the end would pass for the wrong
  // reason.
  ASSERT_TRUE(fighter.GameObject().IsActiveInScene() && shell.IsFlying());
  fighter.SetPosition({190, 12});
  sky.battle.Run(0.5);
  EXPECT_FALSE(fighter.GameObject().IsActiveInScene());
  EXPECT_FALSE(shell.IsFlying());
}

TEST(KamikazeTest, SpendsItsHealthAsDamage) {
  Sky sky;
  AircraftController& aircraft = sky.Launch(Units::Fighter, {20, 15});
  const float before = sky.battle.opponent->Health();
  aircraft.Kamikaze(*sky.battle.opponent);
  for (int i = 0; i < 200 && !aircraft.IsDestroyed(); ++i) sky.battle.Run(0.1);
  EXPECT_TRUE(aircraft.IsDestroyed());
  EXPECT_FALSE(aircraft.GameObject().IsActiveInScene());
  // The cruiser should lose as much health as the aircraft had when undamaged, give or take 1 for
  // rounding.
  EXPECT_NEAR(before - aircraft.MaxHealth(), sky.battle.opponent->Health(), 1);
}

// After hitting a turret, some aircraft once had too little damage left, due to rounding, to affect a hull. They stayed
// stuck in the hull forever.
TEST(KamikazeTest, DisappearsOnceItHasDoneItsDamage) {
  for (const float healthOfTurret : {20.3f, 33.7f, 50.1f, 77.9f}) {
    Sky sky;
    IBuilding& turret = sky.battle.Build(data::StaticPrefabKeys::Buildings::AntiShipTurret, Faction::Reds);
    AircraftController& aircraft = sky.Launch(Units::Bomber, {-40, 15});
    // Leaves the turret with exactly the chosen health. The values have odd fractions, so that
    // subtracting them from the aircraft's health involves rounding.
    turret.TakeDamage(turret.Health() - healthOfTurret, nullptr);
    // Directly above the turret, so that the aircraft hits this first and has to spend what
    // remains on the hull.
    aircraft.SetPosition(turret.Position() + Vector2{0, turret.Size().y});
    aircraft.Kamikaze(*sky.battle.opponent);
    sky.battle.Run(15);
    EXPECT_TRUE(turret.IsDestroyed());
    EXPECT_TRUE(aircraft.IsDestroyed()) << aircraft.Health();
  }
}

TEST(KamikazeTest, AnEnemyAircraftTurnsAgainstItsOwnCruiser) {
  Sky sky;
  AircraftController& traitor = sky.Launch(Units::Bomber, {20, 15}, Faction::Reds);
  traitor.Kamikaze(*sky.battle.opponent);
  // The change of sides takes effect at once, before the battle runs on.
  EXPECT_EQ(Faction::Blues, traitor.GetFaction());
  const float before = sky.battle.opponent->Health();
  sky.battle.Run(15);
  EXPECT_LT(sky.battle.opponent->Health(), before);
}

TEST(KamikazeTest, MissilesSpareAnAircraftThatHasChangedSides) {
  Sky sky;
  // This aircraft comes from a factory, unlike those of Launch(), so that unit monitors know about
  // it.
  auto& aircraft = dynamic_cast<AircraftController&>(sky.battle.ProduceOne(Units::Bomber, Faction::Reds));
  aircraft.SetPosition({0, 20});
  // Fires a new missile from 12 m beside the aircraft, aimed at the cruiser, and returns whom it
  // pursues after 0.3 s. While the aircraft is an enemy, the missile turns to it. After the change
  // of sides it must keep to the cruiser.
  const auto huntedOnTheWay = [&] {
    const ProjectileController& missile =
        sky.battle.Shoot(data::StaticPrefabKeys::Buildings::MissilePod, ProjectileKind::MissileSmart,
                         {.Position = aircraft.Position() - Vector2{12, 0},
                          .Target = sky.battle.opponent,
                          .EnemyCruiser = sky.battle.opponent},
                         {TargetType::Aircraft, TargetType::Cruiser});
    sky.battle.Run(0.3);
    return missile.GetTarget();
  };
  EXPECT_EQ(&aircraft, huntedOnTheWay());
  aircraft.Kamikaze(*sky.battle.opponent);
  EXPECT_EQ(sky.battle.opponent, huntedOnTheWay());
}

TEST(KamikazeTest, ExplodesInTheAirWhenItsTargetIsDestroyedFirst) {
  Sky sky;
  IBuilding& target = sky.battle.Build(data::StaticPrefabKeys::Buildings::AntiShipTurret, Faction::Reds);
  AircraftController& aircraft = sky.Launch(Units::Fighter, {-20, 15});
  aircraft.Kamikaze(target);
  sky.battle.Run(1);
  target.Destroy();
  // The battle does not run between the two calls, so the explosion has to happen while the target
  // is being destroyed.
  EXPECT_FALSE(aircraft.GameObject().IsActiveInScene());
}

TEST(SatelliteTest, WaitsForItsWingsClimbsAndFallsWithItsLauncher) {
  Sky sky;
  IBuilding& launcher = sky.battle.Build(data::StaticPrefabKeys::Buildings::VuravedivLauncher);
  auto& satellite = sky.battle.scene->FindObject("Vuravediv(Clone)")->GetBelow<AircraftController>();
  EXPECT_EQ(satellite.MaxHealth(), satellite.Health());
  EXPECT_EQ(0, StatsOf(satellite, nullptr).buildTime) << "the launcher's card should state the build time";
  const float above = satellite.Position().y;
  // During the first 3 s the satellite rises by less than 3 m, because it waits for its wings. The
  // long climb comes in the 30 s after that.
  sky.battle.Run(3);
  const float waitingAt = satellite.Position().y;
  EXPECT_GT(waitingAt, above);
  EXPECT_LT(waitingAt, above + 3);
  sky.battle.Run(30);
  EXPECT_NEAR(25, satellite.Position().y, 0.5f);
  EXPECT_GT(satellite.Position().x, 20);
  launcher.Destroy();
  // The satellite is lost in the same call that destroys its launcher, and then falls from its
  // height of about 25 m.
  EXPECT_TRUE(satellite.IsDestroyed());
  sky.battle.Run(5);
  EXPECT_LT(satellite.Position().y, 20);
}

}  // namespace
}  // namespace warfleet::battle
