/*
 * Checks what a particle system emits over time, and when it ends. Each test builds its systems in
 * a scene of its own, sets their fields, calls Play and advances the scene in fixed steps before
 * it counts or measures the particles. Ranges with two equal ends, such as a lifetime of {9, 9},
 * take chance out of the results.
 */
#include "engine/drawing/particles.h"

#include <gtest/gtest.h>

#include "engine/objects/scene.h"

namespace warfleet {
namespace {

// An explosion returns to its pool when its last particle system has ended, so a system must not count as ended during
// its start delay.
TEST(ParticleSystemTest, WithADelayItBeginsLateAndEndsOnce) {
  Scene scene("Test");
  auto& system = scene.AddObject("Blow").Add<ParticleSystem>();
  int ends = 0;
  const Subscription stopped = system.Stopped().Subscribe([&] { ++ends; });
  system.startDelay = 1;
  system.duration = 0.1f;
  system.burstCount = 5;
  system.startLifetime = {0.5f, 0.5f};
  system.StopAndClear();
  scene.Frame(0.1);
  // Forgets any end that was reported before Play, so that only the run below counts.
  ends = 0;

  system.Play();
  // 0.9 s lie within the delay of 1 s. At 1.2 s the five particles are there, and at 2.2 s their
  // lives of 0.5 s are over and the system has ended, once.
  for (int i = 0; i < 9; ++i) scene.Frame(0.1);
  EXPECT_TRUE(system.Particles().empty());
  EXPECT_TRUE(system.IsPlaying());
  for (int i = 0; i < 3; ++i) scene.Frame(0.1);
  EXPECT_EQ(5u, system.Particles().size());
  for (int i = 0; i < 10; ++i) scene.Frame(0.1);
  EXPECT_TRUE(system.Particles().empty());
  EXPECT_EQ(1, ends);
}

TEST(ParticleSystemTest, WhatHasBeenBurningForLongIsThereAtOnceEvenAfterADelay) {
  Scene scene("Test");
  auto& smoke = scene.AddObject("Smoke").Add<ParticleSystem>();
  smoke.startDelay = 0.15f;
  smoke.looping = smoke.prewarm = true;
  smoke.rateOverTime = 10;
  smoke.startLifetime = {4, 4};
  smoke.Play();
  scene.Frame(0.1);
  EXPECT_TRUE(smoke.Particles().empty());
  scene.Frame(0.1);
  // Ten particles a second that live 4 s each make 40 at any time. A prewarmed system must show
  // them in the first frame after its delay of 0.15 s.
  EXPECT_NEAR(40, static_cast<double>(smoke.Particles().size()), 2);
}

TEST(ParticleSystemTest, AFireThatGoesOutSmokesEverLess) {
  Scene scene("Test");
  auto& smoke = scene.AddObject("Smoke").Add<ParticleSystem>();
  smoke.duration = 2;
  smoke.dwindlesFrom = 0.5f;
  smoke.rateOverTime = 10;
  smoke.startLifetime = {9, 9};
  smoke.startSize = {1, 1};
  smoke.Play();
  for (int i = 0; i < 25; ++i) scene.Frame(0.1);
  // None has died yet after 2.5 s, so these are the 10 a second of the whole 2 s. Dwindling makes
  // the late ones smaller and shorter-lived but not fewer.
  ASSERT_NEAR(20, static_cast<double>(smoke.Particles().size()), 1);
  EXPECT_FLOAT_EQ(1, smoke.Particles()[5].size);
  EXPECT_LT(smoke.Particles().back().size, 0.6f);
  EXPECT_LT(smoke.Particles().back().lifetime, smoke.Particles()[5].lifetime);
}

TEST(ParticleSystemTest, ATrailIsEvenHoweverFewParticlesAFrameBrings) {
  Scene scene("Test");
  auto& smoke = scene.AddObject("Smoke").Add<ParticleSystem>();
  smoke.looping = true;
  smoke.rateOverDistance = 3.1f;
  smoke.startLifetime = {9, 9};
  smoke.startSpeed = {0, 0};
  smoke.Play();
  // A step of 0.12 brings about 0.37 particles, so many frames bring none and the remainder has to
  // be carried over. The particles must lie 1 / 3.1, about 0.32, apart along the way, not where
  // the frames happened to end.
  for (int i = 0; i < 50; ++i) {
    smoke.GameObject().at.x += 0.12f;
    scene.Frame(0.02);
  }
  const auto& particles = smoke.Particles();
  ASSERT_GT(particles.size(), 10u);
  for (size_t i = 1; i < particles.size(); ++i) EXPECT_NEAR(1 / 3.1f, particles[i].at.x - particles[i - 1].at.x, 0.01f);
}

TEST(ParticleSystemTest, AFunnelPuffsWhereItIsHoweverFastItSails) {
  Scene scene("Test");
  auto& smoke = scene.AddObject("Smoke").Add<ParticleSystem>();
  smoke.looping = true;
  smoke.puffsEachS = 1;
  smoke.rateOverTime = 4;
  smoke.rateOverDistance = 100;
  smoke.startLifetime = {9, 9};
  smoke.startSpeed = {0, 0};
  smoke.Play();
  std::set<float> places;
  for (int i = 0; i < 35; ++i) {
    smoke.GameObject().at.x += 0.2f;
    scene.Frame(0.1);
  }
  // Particles without speed stay where they came out, so the number of different places is the
  // number of puffs: three in 3.5 s. The 7 units of way at 100 particles each would give 700, and
  // must not add to the puffs.
  for (const ParticleSystem::Particle& particle : smoke.Particles()) places.insert(particle.at.x);
  EXPECT_EQ(3u, places.size());
  EXPECT_LT(smoke.Particles().size(), 30u);
}

TEST(ParticleSystemTest, WhatFallsIntoTheSeaSplashesWhereItMeetsIt) {
  Scene scene("Test");
  auto& coins = scene.AddObject("Coins").Add<ParticleSystem>();
  auto& splashes = scene.AddObject("Splashes").Add<ParticleSystem>();
  // Stands far from the coins, which fall near x = 0, so that a splash in the wrong place would be
  // noticed.
  splashes.GameObject().at = {50, -1};
  splashes.StopAndClear();
  scene.Frame(0.1);
  splashes.burstCount = 2;
  splashes.startSpeed = {0, 0};
  splashes.startLifetime = {0.5f, 0.5f};
  coins.splash = &splashes;
  coins.burstCount = 3;
  coins.startSpeed = {5, 5};
  coins.startLifetime = {9, 9};
  coins.gravityScale = 1;
  coins.shapeWidth = 4;
  coins.Play();
  for (int i = 0; i < 10; ++i) scene.Frame(0.1);
  EXPECT_EQ(3u, coins.Particles().size()) << "the coins should still be falling";
  for (int i = 0; i < 3; ++i) scene.Frame(0.1);
  EXPECT_TRUE(coins.Particles().empty());
  // Each of the three coins sets off a burst of two at the place where it vanished, within half
  // the shape's width of 4.
  ASSERT_EQ(6u, splashes.Particles().size());
  EXPECT_FLOAT_EQ(-1, splashes.Particles()[0].at.y);
  EXPECT_NEAR(0, splashes.Particles()[0].at.x, 2);
  // 0.6 s outlast the 0.5 s that a splash lives.
  for (int i = 0; i < 6; ++i) scene.Frame(0.1);
  EXPECT_TRUE(splashes.Particles().empty());
}

}  // namespace
}  // namespace warfleet
