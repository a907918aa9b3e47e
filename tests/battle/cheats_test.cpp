#include "battle/scene/cheats.h"

#include <gtest/gtest.h>

#include "core/time.h"
#include "engine/component_type.h"
#include "engine/scene.h"

namespace warfleet::battle {
namespace {

TEST(CheatsTest, VanishWhenTheyWake) {
  Scene scene("Test");
  SceneObject& cheats = scene.AddObject("Cheats");
  cheats.Add<Cheater>();
  SceneObject& asleep = scene.AddObject("Asleep");
  asleep.SetActive(false);
  asleep.Add<Cheater>();
  scene.Frame(0.02);
  EXPECT_TRUE(cheats.IsRemoved());
  EXPECT_FALSE(asleep.IsRemoved());
}

TEST(CheatsTest, OnlyEndsItsOwnPause) {
  Scene scene("Test");
  SceneObject& asleep = scene.AddObject("Asleep");
  asleep.SetActive(false);
  Cheater& cheater = asleep.Add<Cheater>();
  ITime& time = TimeWF::Instance();
  time.SetTimeScale(0);
  cheater.TogglePause();
  EXPECT_EQ(0, time.TimeScale());
  time.SetTimeScale(2);
  cheater.TogglePause();
  EXPECT_EQ(0, time.TimeScale());
  cheater.TogglePause();
  EXPECT_EQ(2, time.TimeScale());
  time.SetTimeScale(1);
}

}  // namespace
}  // namespace warfleet::battle
