// Tests aiming with tables. A wrong arc or pause would otherwise show only in the outcome of a battle.
#include "battle/buildables/turrets/aiming.h"

#include <gtest/gtest.h>

#include "battle/assembly.h"
#include "battle/buildables/turrets/fire_interval.h"
#include "battle/buildables/turrets/turret_stats.h"
#include "battle/combat/i_movement.h"
#include "battle/combat/movement.h"
#include "battle/combat/projectile_stats.h"
#include "engine/base/random.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "sandbox/test_targets.h"

namespace warfleet::battle {
namespace {

using sandbox::NonMonoBehaviourTarget;

// The gun is deliberately not at the origin. Code that used a target's position instead of the way
// to it would give wrong angles.
constexpr Vector2 here{10, 5};

TEST(AimingTest, AnglesCountFromTheWayThatTheBarrelFaces) {
  // Facing left, the angle is 180 minus the one facing right, brought back into the range from 0
  // to 360. For the way {-5, -5}, 180 - 225 = -45 becomes 315. A target at the gun's own position
  // gives 0 for both.
  const struct {
    Vector2 way;
    float facingRight, facingLeft;
  } cases[] = {{{7, 0}, 0, 180},  {{3, 3}, 45, 135},    {{0, 9}, 90, 90},    {{-4, 4}, 135, 45},
               {{-2, 0}, 180, 0}, {{-5, -5}, 225, 315}, {{0, -1}, 270, 270}, {{0, 0}, 0, 0}};
  for (const auto& [way, facingRight, facingLeft] : cases) {
    EXPECT_NEAR(facingRight, FindAngle(here, here + way, false), 0.001f) << way.x << ' ' << way.y;
    EXPECT_NEAR(facingLeft, FindAngle(here, here + way, true), 0.001f) << way.x << ' ' << way.y;
    // The comparison is strict: a target straight above or below the gun is faced in neither
    // direction.
    EXPECT_EQ(way.x > 0, IsFacingTarget(here + way, here, false));
    EXPECT_EQ(way.x < 0, IsFacingTarget(here + way, here, true));
  }
}

TEST(AimingTest, BarrelsStopAtTheEndsOfTheirArcs) {
  // Angles run from 0 to 360, but an arc may reach below the horizontal. For Facing(), 300 means
  // -60, which is below the lower end of -30 and so becomes 330, while 340 means -20 and is left
  // alone. For AntiAir(), 350 means -10 and is raised to 30.
  const struct {
    AngleLimiter limiter;
    float desired, reached;
  } cases[] = {
      {AngleLimiter::Facing(), 45, 45},
      {AngleLimiter::Facing(), 120, 90},
      {AngleLimiter::Facing(), 300, 330},
      {AngleLimiter::Facing(), 340, 340},
      {AngleLimiter::AntiAir(), 0, 30},
      {AngleLimiter::AntiAir(), 170, 150},
      {AngleLimiter::AntiAir(), 350, 30},
      {AngleLimiter::CIWS(), 179, 179},
      {AngleLimiter::Fighter(), 60, 30},
      {AngleLimiter::GravityAffected(), 89, 85},
      {AngleLimiter::GravityAffected(), 270, 340},
      {AngleLimiter::Dummy(), 270, 270},
  };
  for (const auto& [limiter, desired, reached] : cases) {
    EXPECT_NEAR(reached, limiter.LimitAngle(desired), 0.001f)
        << desired << " between " << limiter.MinAngle << " and " << limiter.MaxAngle;
  }
}

// Returns how high above the gun a shell is when it has flown `distance` metres.
float HeightThere(const ProjectileStats& shell, float angleInDegrees, float distance) {
  // The horizontal speed gives the time of flight, and the height is the climb in that time minus
  // the fall due to gravity. The angle must not be vertical, as the cosine would then be zero.
  const float angle = angleInDegrees * std::numbers::pi_v<float> / 180;
  const float seconds = distance / (shell.maxVelocityInMPerS * std::cos(angle));
  return shell.maxVelocityInMPerS * std::sin(angle) * seconds - shell.gravityScale * Gravity * seconds * seconds / 2;
}

TEST(AimingTest, BothArcsOfAShellMeetTheTarget) {
  ProjectileStats shell;
  shell.maxVelocityInMPerS = 25;
  shell.gravityScale = 1;
  GravityAffectedAngleCalculator flat(shell, GravityAffectedAngleCalculator::Arc::Lower),
      steep(shell, GravityAffectedAngleCalculator::Arc::Upper);
  // Declared outside the loops, because the checks at the end compare with the last angles found,
  // those for the mirrored target at {-55, 0}.
  float flatAngle = 0, steepAngle = 0;
  for (const Vector2 way : {Vector2{10, 0}, Vector2{30, 4}, Vector2{40, -6}, Vector2{55, 0}}) {
    for (const bool isMirrored : {false, true}) {
      const Vector2 target = here + Vector2{isMirrored ? -way.x : way.x, way.y};
      flatAngle = flat.FindDesiredAngle(here, target, isMirrored);
      steepAngle = steep.FindDesiredAngle(here, target, isMirrored);
      // Uses `way.x` for the mirrored case as well, because angles count from the direction in
      // which the barrel faces.
      EXPECT_NEAR(way.y, HeightThere(shell, flatAngle, way.x), 0.01f) << way.x;
      EXPECT_NEAR(way.y, HeightThere(shell, steepAngle, way.x), 0.01f) << way.x;
      // A flat shot may point below the horizontal. An angle of 350 has to be compared as -10, or
      // it would seem steeper than the steep arc.
      EXPECT_LT(flatAngle > 180 ? flatAngle - 360 : flatAngle, steepAngle);
    }
  }
  // Out of reach or behind the gun: the angle stays as it was.
  EXPECT_EQ(flatAngle, flat.FindDesiredAngle(here, here + Vector2{200, 0}, false));
  EXPECT_EQ(steepAngle, steep.FindDesiredAngle(here, here + Vector2{-20, 0}, false));
}

TEST(AimingTest, ShotsStrayAsFarAsTheTurretIsInaccurate) {
  constexpr Vector2 margin{0, 1};
  constexpr float distance = 20;
  // The angle between the centre and the upper edge: atan(1 / 20), or about 2.9 degrees.
  const float halfAngle = FindAngle({}, {distance, 1}, false);  // of a target 2 m high
  const struct {
    float accuracy, widestInTargets;
  } cases[] = {{1, 1}, {0.5f, 2}, {0.25f, 4}, {0.001f, 20}};
  // The spread is the half angle divided by the accuracy. Accuracy 0.5 gives 2 half angles, about
  // 5.7 degrees to each side, and 0.25 gives 4. For 0.001 it would be 1000, but it is capped at
  // 20.
  for (const bool isMirrored : {false, true}) {
    for (const auto& [accuracy, widestInTargets] : cases) {
      AngleCalculator straight;
      TurretStats stats;
      stats.accuracy = accuracy;
      Random random;
      AccuracyAdjuster adjuster(straight, stats, random, margin);
      float lowest = 0, highest = 0;
      for (int shot = 0; shot < 1000; ++shot) {
        float angle =
            adjuster.FindAngleInDegrees(0, here, here + Vector2{isMirrored ? -distance : distance, 0}, isMirrored);
        // A shot just below the horizontal comes back as almost 360 and would otherwise be taken
        // for the highest one.
        if (angle > 180) angle -= 360;
        lowest = std::min(lowest, angle);
        highest = std::max(highest, angle);
      }
      const float widest = widestInTargets * halfAngle;
      // Checks both ways: no shot may stray further than allowed, and among 1000 shots some must
      // come within 2% of each limit.
      EXPECT_NEAR(-widest, lowest, 0.02f * widest) << accuracy;
      EXPECT_NEAR(widest, highest, 0.02f * widest) << accuracy;
    }
  }
}

TEST(AimingTest, WideTargetsAreHitAtTheirNearEnd) {
  const ClosestPositionFinder finder;
  NonMonoBehaviourTarget target(Faction::Reds, {50, 2});
  const struct {
    float width, gun, aimedAt;
  } cases[] = {{2, 0, 50}, {3, 0, 50}, {12, 0, 45}, {12, 90, 55}};
  // A target 12 m wide reaches from 44 to 56 and is aimed at 1 m inside its near end: at 45 from
  // the left, at 55 from the right. Narrow targets are aimed at in the middle.
  for (const auto& [width, gun, aimedAt] : cases) {
    target.size = {width, 4};
    EXPECT_EQ(Vector2(aimedAt, 2), finder.FindClosestAttackablePosition({gun, 0}, target)) << width;
  }
}

TEST(AimingTest, ShotsAreLedToWhereTheTargetWillBe) {
  constexpr float speed = 20;
  const Vector2 target{40, 5};
  for (const Vector2 velocity : {Vector2{0, 0}, Vector2{-5, 0}, Vector2{8, 0}, Vector2{0, 12}, Vector2{-30, 0}}) {
    const Vector2 there = PredictLinearly(here, target, velocity, speed);
    // Checks the prediction against itself: in the time the shot needs to get there, the target
    // must arrive at the same point. This also holds for the last velocity, where the target is
    // faster than the shot but approaches.
    const float seconds = Distance(here, there) / speed;
    EXPECT_LT(Distance(target + velocity * seconds, there), 0.01f) << velocity.x << ' ' << velocity.y;
  }
  EXPECT_EQ(target, PredictLinearly(here, target, {3, 3}, 0)) << "a shot without speed should not be led";
  // At 25 against 20 m/s the shot never catches up, so there is no meeting point to compare with.
  const Vector2 fleeing = PredictLinearly(here, target, {25, 0}, speed);
  EXPECT_TRUE(std::isfinite(fleeing.x) && fleeing.x > target.x)
      << "for a target that is faster than the shot, the aim should stay finite and ahead of the target";
}

TEST(AimingTest, MortarShellsComeDownWhereTheTargetWillBe) {
  Scene scene("Mortar");
  const ITargetPositionPredictor& predictor = MakeTargetPositionPredictorFactory(scene)->CreateMortarPredictor();
  NonMonoBehaviourTarget ship(Faction::Reds, {40, 1});
  ship.velocity = {-2, 0};
  constexpr float speed = 25, angle = 1.2f;
  const Vector2 there = predictor.PredictTargetPosition(here, ship.position, ship, speed, angle);
  // Recovers the time of flight from how far the ship was led. At that time the shell must be as
  // high above the gun as the ship is. The angle is in radians here.
  const float seconds = (there.x - ship.position.x) / ship.velocity.x;
  EXPECT_NEAR(ship.position.y - here.y, speed * std::sin(angle) * seconds - Gravity * seconds * seconds / 2, 0.01f);
  ship.position.y = 100;
  EXPECT_EQ(ship.position, predictor.PredictTargetPosition(here, ship.position, ship, speed, angle))
      << "a target out of reach should not be led";
}

// Returns one character for each tick of 0.1 s: x for a shot, a dot for none.
std::string FireFor(int ticks, FireIntervalManager& intervals, int firstTickWithTarget = 0) {
  std::string shots;
  for (int tick = 0; tick < ticks; ++tick) {
    intervals.ProcessTimeInterval(0.1f);
    // ShouldFire() is asked on every tick, even while there is no target, but OnFired() is called
    // only for a real shot.
    const bool fires = intervals.ShouldFire() && tick >= firstTickWithTarget;
    if (fires) intervals.OnFired();
    shots += fires ? 'x' : '.';
  }
  return shots;
}

TEST(AimingTest, PausesBetweenShots) {
  TurretStats gun;
  // An interval of 0.39 s is over on the fourth tick of 0.1 s. Staying just below a multiple of
  // the tick keeps rounding from delaying a shot by one tick.
  gun.fireRatePerS = 1 / 0.39f;
  FireIntervalManager ofGun(gun), ofLateGun(gun);
  EXPECT_EQ("x...x...x...", FireFor(12, ofGun));
  EXPECT_EQ("......x...x.", FireFor(12, ofLateGun, 6))
      << "time without a target must not be saved up for further shots";

  BurstFireTurretStats minigun;
  // Within a burst, 0.19 s take two ticks, so the shots fall on ticks 0, 2 and 4. The pause of
  // 0.59 s takes six, so the next burst begins on tick 10.
  minigun.fireRatePerS = 1 / 0.59f;
  minigun.burstFireRatePerS = 1 / 0.19f;
  minigun.burstSize = 3;
  minigun.Initialise();
  FireIntervalManager ofMinigun(minigun);
  EXPECT_EQ("x.x.x.....x.x.x.....", FireFor(20, ofMinigun));

  // The laser fires on each tick for 0.29 s, which makes three ticks, and then pauses for the
  // gun's 0.39 s, which makes four.
  FireIntervalManager ofLaser(gun, 0.29f);
  EXPECT_EQ("xxx....xxx....", FireFor(14, ofLaser));
}

}  // namespace
}  // namespace warfleet::battle
