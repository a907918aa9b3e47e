// Tests how targets are detected and hit.
#include <gtest/gtest.h>

#include "battle/buildables/i_unit.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/beams.h"
#include "battle/combat/damage.h"
#include "battle/combat/detectors.h"
#include "battle/combat/effects.h"
#include "battle/combat/projectile_stats.h"
#include "battle/combat/projectiles.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"
#include "engine/sound/audio.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;

// A pooled ship keeps its detectors when it is reused.
TEST(DetectorTest, ForgetsWhatItSawWhenItIsSwitchedOff) {
  TestBattle battle;
  SceneObject& eye = battle.scene->AddObject("Eye");
  eye.at = battle.opponent->Position();
  // If the range grew with the scale, 30 would become 4 * 30 = 120 and could take in more than the
  // opponent, so that entered would rise by more than one in a life.
  eye.scale = {4, 4};
  eye.Add<CircleCollider>().isTrigger = true;
  auto& detector = eye.Add<CircleTargetDetectorController>();
  int entered = 0, exited = 0;
  const Subscription enters = detector.TargetEntered().Subscribe([&] { ++entered; });
  const Subscription exits = detector.TargetExited().Subscribe([&] { ++exited; });
  detector.Initialise(30);
  detector.StartDetecting();
  for (int life = 1; life <= 3; ++life) {
    eye.SetActive(true);
    battle.Run(0.1);
    EXPECT_EQ(life, entered) << "the detector's range should not grow with the scale of its object";
    // Switching off has to report the exit at once, as no time passes before the check. Otherwise
    // a reused detector would begin its next life with a target from the last.
    eye.SetActive(false);
    EXPECT_EQ(life, exited);
  }
  // The detector is off and has already let go of the cruiser, so its end must not be reported as
  // a second exit.
  battle.opponent->Destroy();
  EXPECT_EQ(3, exited);
}

// When the mortar is finished, the nearer ship is already too close for it.
TEST(MortarTest, DoesNotWaitForAShipThatIsTooNear) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  battle.opponent->MakeInvincible();
  IFactory& factory = battle.Produce(Units::Frigate, Faction::Reds);
  std::vector<IUnit*> ships;
  // Stops each ship as soon as it is completed, so that it stays where the test puts it.
  const Subscription completed = factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) {
    auto& ship = dynamic_cast<IShip&>(args.CompletedUnit);
    ship.DisableMovement();
    ship.StopMoving();
    ships.push_back(&ship);
  });
  ISlot& slot =
      *battle.player->SlotAccessor().GetFreeSlot(battle.Prefab(Buildings::Mortar).Buildable().GetSlotSpecification());
  // Waits up to 600 * 0.2 = 120 seconds for one more ship, then places it 2 or 30 away from the
  // slot. Taking the count beforehand keeps the second round from moving the first ship again.
  for (const float distance : {2.0f, 30.0f}) {
    const size_t count = ships.size();
    for (int i = 0; i < 600 && ships.size() == count; ++i) battle.Run(0.2);
    ships.back()->SetPosition({slot.GameObject().WorldPosition().x + distance, ships.back()->Position().y});
  }
  factory.StopBuildingUnit();
  // Built after both ships are in place, so the mortar finds the near one and the far one when it
  // starts.
  battle.Build(Buildings::Mortar);
  battle.Run(30);
  EXPECT_EQ(ships[0]->MaxHealth(), ships[0]->Health());
  EXPECT_LT(ships[1]->Health(), ships[1]->MaxHealth());
}

// The nearer boat lies so close below the gun that the barrel can't be lowered to it.
TEST(TurretTest, PassesOverTargetsThatItCannotAimAt) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  IFactory& factory = battle.Produce(Units::AttackBoat, Faction::Reds);
  std::vector<IUnit*> boats;
  const Subscription completed = factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) {
    auto& boat = dynamic_cast<IShip&>(args.CompletedUnit);
    boat.DisableMovement();
    boat.StopMoving();
    // Parks the boat high above the battle, out of the way until the gun is ready.
    boat.SetPosition({0, 500});
    boats.push_back(&boat);
  });
  for (int i = 0; i < 200 && boats.size() < 2; ++i) battle.Run(0.5);
  factory.StopBuildingUnit();
  ASSERT_LE(2u, boats.size());
  const Vector2 gun = battle.Build(Buildings::AntiShipTurret).Position();
  boats[0]->SetPosition({gun.x + 2, WaterLine});
  battle.Run(3);
  boats[1]->SetPosition({gun.x + 20, WaterLine});
  // Ends with the first hit, or after 15 seconds, so that the boat is still afloat when it moves
  // out of range.
  for (int i = 0; i < 150 && boats[1]->Health() == boats[1]->MaxHealth(); ++i) battle.Run(0.1);
  boats[1]->SetPosition({gun.x + 60, WaterLine});
  battle.Run(2);  // until earlier shells have fallen into the sea
  // Read after the pause for falling shells, so any later loss could come only from shots at a
  // boat 60 away.
  const float health = boats[1]->Health();
  battle.Run(10);
  EXPECT_EQ(health, boats[1]->Health()) << "a boat beyond the gun's range should not be hit";
  // Back at 20, the boat has to be destroyed although the nearer one is still there. A gun that
  // clung to the nearest target would never fire at it.
  boats[1]->SetPosition({gun.x + 20, WaterLine});
  battle.Run(15);
  EXPECT_FALSE(boats[0]->IsDestroyed());
  EXPECT_TRUE(boats[1]->IsDestroyed());
}

// A drone station is a better target than the hull, but may stand too far aft for the gun.
TEST(TurretTest, ShellsTheHullWhileABetterTargetIsTooFarAway) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  const IBuilding& bay = battle.Build(Buildings::DroneStation, Faction::Reds);
  // The gun is merely started here, so its shells can be slowed down before it is finished and
  // fires.
  const IBuilding& gun = battle.Start(Buildings::GatlingMortar);
  const float toHull = battle.opponent->Position().x - gun.Position().x, toBay = bay.Position().x - gun.Position().x;
  ASSERT_GT(toBay, toHull + 4);
  // On level ground a shell flies at most v * v / g, so this speed gives a range of toHull + 2.
  // With the hull 60 away, that is 62, while the station stands beyond 64: the hull can be reached
  // and the station can't.
  gun.GameObject().GetBelow<ProjectileStats>().maxVelocityInMPerS = std::sqrt(Gravity * (toHull + 2));
  battle.Run(60);
  EXPECT_EQ(bay.MaxHealth(), bay.Health());
  EXPECT_LT(battle.opponent->Health(), battle.opponent->MaxHealth() - 500);
}

// The climb is too short for the rocket to come near its first waypoint.
TEST(RocketTest, FliesOnWhenItHasMissedAPoint) {
  TestBattle battle;
  for (const float distance : {25.0f, 30.0f, 35.0f, 40.0f, 60.0f}) {
    // Read anew for each distance, because the damage of earlier rockets stays with the same
    // opponent.
    const float health = battle.opponent->Health();
    battle.Shoot(Buildings::RocketLauncher, ProjectileKind::Rocket,
                 {.Position = battle.opponent->Position() + Vector2{-distance, 3},
                  .InitialVelocityInMPerS = {2.5f, 4.3f},
                  .Target = battle.opponent,
                  .EnemyCruiser = battle.opponent});
    battle.Run(40);
    EXPECT_LT(battle.opponent->Health(), health) << distance;
  }
}

// The point of impact must not depend on the length of a simulation step.
TEST(ShellTest, ExplodesWhereItMeetsItsTarget) {
  for (const float timeScale : {1.0f, 4.0f}) {
    TestBattle battle;
    // At a scale of 4, more flight falls into the same stretch of real time, so a shell that was
    // checked only at the end of a step could get deep into the hull before it explodes.
    battle.scene->GetClock().SetTimeScale(timeScale);
    const Bounds hull = battle.opponent->GameObject().Get<Collider>().WorldBounds();
    ProjectileController& shell =
        battle.Shoot(Buildings::Mortar, ProjectileKind::ShellSmall,
                     {.Position = {hull.min.x - 10, hull.Centre().y}, .InitialVelocityInMPerS = {60, 0}});
    // Taken in the handler, at the moment the flight ends. The shell has 10 to go at a speed of
    // 60, about 0.17 seconds, so one second is ample.
    float x = 0;
    const Subscription ended =
        shell.FlightEnded().Subscribe([&](const FlightEnd&) { x = shell.GameObject().WorldPosition().x; });
    battle.Run(1);
    EXPECT_NEAR(hull.min.x, x, 0.2f) << timeScale;
  }
}

// A unit that is taken from its pool again may belong to the other side.
TEST(MissileTest, LosesATargetThatLeavesTheBattle) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  IFactory& factory = battle.Produce(Units::Bomber, Faction::Reds);
  IUnit* bomber = nullptr;
  const Subscription completion =
      factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) { bomber = &args.CompletedUnit; });
  for (int i = 0; i < 300 && !bomber; ++i) battle.Run(0.1);
  ASSERT_TRUE(bomber);
  ProjectileController& missile =
      battle.Shoot(Buildings::SamSite, ProjectileKind::MissileSmall,
                   {.Position = {0, 5}, .InitialVelocityInMPerS = {1, 1}, .Target = bomber}, {TargetType::Aircraft});
  EXPECT_EQ(bomber, missile.GetTarget());
  // The missile has to let go at once, without a frame in between. If it kept the pointer, it
  // would chase the same object in its next life, perhaps as a friend.
  bomber->RemoveFromScene();
  EXPECT_EQ(nullptr, missile.GetTarget());
}

// A missile that overshoots its target turns back above the water.
TEST(MissileTest, OfAPodSinksTheBoatThatItTurnsTo) {
  TestBattle battle;
  battle.Build(Buildings::MissilePod);
  IFactory& factory = battle.Produce(Units::AttackBoat, Faction::Reds);
  int sunk = 0;
  // Declared outside the handler, so that it is still held after the handler has returned.
  Subscription destroyed;
  const Subscription completed = factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) {
    destroyed = args.CompletedUnit.Destroyed().Subscribe([&] { ++sunk; });
    factory.StopBuildingUnit();
  });
  for (int i = 0; i < 200 && !sunk; ++i) battle.Run(0.5);
  EXPECT_EQ(1, sunk);
}

// If explosions damaged rockets, the first rocket of a salvo would destroy the others.
TEST(RocketTest, IsSparedByExplosions) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  battle.Build(Buildings::RocketLauncher);
  RocketTarget* rocket = nullptr;
  // The rocket exists only once the launcher has fired, so the scene is searched every 0.1 seconds
  // for up to 30 seconds.
  for (int i = 0; i < 300 && !rocket; ++i) {
    battle.Run(0.1);
    rocket = battle.scene->FindFirst<RocketTarget>();
  }
  ASSERT_TRUE(rocket);
  // Centred on the rocket itself, so distance can't be what spares it.
  ApplyAreaOfEffectDamage(battle.scene->GetPhysics(), DamageStats(100, 5), rocket->Position(), nullptr);
  EXPECT_FALSE(rocket->IsDestroyed());
}

// Shells must also sink without a display: on a server and in a simulated battle.
TEST(ShellTest, EndsInTheSeaWhenItHasMissed) {
  TestBattle battle;
  ProjectileController& shell = battle.Shoot(Buildings::Mortar, ProjectileKind::ShellSmall,
                                             {.Position = {0, 5}, .InitialVelocityInMPerS = {3, 4}});
  std::optional<FlightEnd> end;
  bool hasSplashed = false;
  // Looks for the splash inside the handler, because only there can the test tell whether it was
  // already visible when the flight ended.
  const Subscription ended = shell.FlightEnded().Subscribe([&](const FlightEnd& reason) {
    end = reason;
    const SceneObject* const splash = battle.scene->FindObject("SmallSplash(Clone)");
    hasSplashed = splash && splash->IsActive();
  });
  for (int i = 0; i < 50 && !end; ++i) battle.Run(0.1);
  // An empty optional equals no value, so this also fails if the shell is still flying after 5
  // seconds.
  EXPECT_EQ(FlightEnd::Sunk, end);
  EXPECT_TRUE(hasSplashed)
      << "the splash should come when the shell's nose touches the water, not after the shell has gone";
  EXPECT_TRUE(battle.scene->FindObject("SmallSplash(Clone)")) << "the splash should be visible";
  battle.Run(5);
  EXPECT_FALSE(shell.GameObject().IsActive());
}

// A barrier's body is immune behind its own shield, but stands a little in front of it: the beam must not stop there
// without effect.
TEST(BeamTest, HurtsABarrierThatStandsInItsWay) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  for (int i = 0; i < 2; ++i) battle.Build(Buildings::DroneStation, Faction::Reds);  // targets for the beam
  // Takes the first deck slot for the foremost, so the test depends on the order in which
  // GetSlots() returns them.
  ISlot& foremost = *battle.opponent->SlotAccessor().GetSlots({SlotType::Deck}).front();
  IBuilding& barrier = battle.opponent->ConstructBuilding(battle.Prefab(Buildings::GrapheneBarrier), foremost);
  bool isHurt = false;
  // Notes the event instead of comparing health at the end, so a hit counts whatever happens to
  // the barrier afterwards.
  const Subscription hurt = barrier.Damaged().Subscribe([&] { isHurt = true; });
  battle.Build(Buildings::Railgun);
  battle.Run(30);
  EXPECT_TRUE(isHurt);
}

// In a match, a barrier protects more buildings than its shield covers.
TEST(BeamTest, TurnsAwayFromAProtectedTargetThatItCannotHurt) {
  BattleRules rules{.combat = CombatRules::ForMatch()};
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules, data::StaticPrefabKeys::Hulls::Longbow);
  const IBuilding& bay = battle.Build(Buildings::DroneStation, Faction::Reds);
  battle.Build(Buildings::GrapheneBarrier, Faction::Reds);
  battle.Run(3);
  // Without this immunity the beam could simply destroy the station, and the test would say
  // nothing about the choice of target.
  ASSERT_TRUE(bay.IsBuildingImmune());
  battle.Build(Buildings::Railgun);
  battle.Run(30);
  // Damage to the hull shows that the gun has turned to something it can hurt, rather than firing
  // at the immune station for good.
  EXPECT_LT(battle.opponent->Health(), battle.opponent->MaxHealth());
}

TEST(BeamTest, FallsSilentWhileTheBattleStandsStill) {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  TestBattle battle(rules);
  const IBuilding& gun = battle.Start(Buildings::Railgun);
  const LaserEmitter& beam = gun.GameObject().GetBelow<LaserEmitter>();
  const AudioSource& sound = beam.GameObject().Get<AudioSource>();
  for (const bool isFiring : {false, true}) {  // an unfinished gun must not hum either
    // For false the loop ends immediately, as the gun is just started; for true it waits up to 60
    // seconds for the beam.
    for (int i = 0; i < 600 && beam.IsLaserFiring().Value() != isFiring; ++i) battle.Run(0.1);
    // Going from 1 to 0 and back checks that the sound stops with the clock and that a beam which
    // is still firing takes it up again.
    for (const float speed : {1.0f, 0.0f, 1.0f}) {
      battle.scene->GetClock().SetTimeScale(speed);
      battle.scene->Frame(0.02);
      EXPECT_EQ(isFiring && speed > 0, sound.IsPlaying());
    }
  }
}

// Both sides take their ships from the same pool, so a laser can change sides.
TEST(BeamTest, HasTheColourOfTheSideThatFires) {
  TestBattle battle;
  LaserEmitter& laser = battle.Start(Buildings::Railgun).GameObject().GetBelow<LaserEmitter>();
  const auto beamOf = [&](ITarget& shooter) {
    // The filter names the Reds in all three calls, so a change of texture can come only from the
    // shooter.
    laser.Initialise(battle.battle->Factories().Targets().CreateTargetFilter(Faction::Reds, {TargetType::Ships}), 1,
                     shooter);
    return laser.GameObject().Get<LineRenderer>().texture;
  };
  const Picture* const blue = beamOf(*battle.player);
  EXPECT_NE(blue, beamOf(*battle.opponent));
  EXPECT_EQ(blue, beamOf(*battle.player));
}

TEST(RecentHitsTest, LeaveLessRoomForSmokeWhereManyAre) {
  RecentHits hits;
  EXPECT_EQ(1, hits.FindSmokeScale({0, 5}, 0));
  // Twenty hits at a distance of 1 halve the scale. The same hits leave it at 1 for a place 29
  // away, and also at time 5, when they are no longer recent.
  for (int i = 0; i < 20; ++i) hits.Add({1, 5}, 0.1);
  EXPECT_EQ(0.5f, hits.FindSmokeScale({0, 5}, 0.2));
  EXPECT_EQ(1, hits.FindSmokeScale({30, 5}, 0.2));
  EXPECT_EQ(1, hits.FindSmokeScale({0, 5}, 5));
}

TEST(ScreenShakeTest, TheViewStandsStillAgainAfterAMoment) {
  Scene scene("Test");
  SceneObject& eye = scene.AddObject("Camera");
  eye.Add<Camera>();
  SceneObject& blast = scene.AddObject("Blast");
  blast.Add<ScreenShake>();
  // The second round reuses the same blast, as a pool would: waking it again has to start a new
  // shake, although the first one has run out.
  for (int explosion = 0; explosion < 2; ++explosion) {
    scene.Frame(0.02);
    EXPECT_NE(0, eye.turn);
    EXPECT_LE(std::abs(eye.turn), 0.7f);
    scene.Run(0.6);
    // Compared exactly, because a remainder of the turn would leave the view tilted and could add
    // up over many explosions.
    EXPECT_EQ(0, eye.turn);
    blast.SetActive(false);  // back to its pool
    blast.SetActive(true);
  }
}

}  // namespace
}  // namespace warfleet::battle
