#include "engine/particles.h"

#include <gtest/gtest.h>

#include "engine/scene.h"

namespace warfleet {
namespace {

// An explosion goes back to its pool when its last system has ended: one that begins late must not count as ended
// before.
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
  ends = 0;

  system.Play();
  for (int i = 0; i < 9; ++i) scene.Frame(0.1);
  EXPECT_TRUE(system.Particles().empty());
  EXPECT_TRUE(system.IsPlaying());
  for (int i = 0; i < 3; ++i) scene.Frame(0.1);
  EXPECT_EQ(5u, system.Particles().size());
  for (int i = 0; i < 10; ++i) scene.Frame(0.1);
  EXPECT_TRUE(system.Particles().empty());
  EXPECT_EQ(1, ends);
}

}  // namespace
}  // namespace warfleet
