/*
 * Checks the cheat components on their own in a small scene, without a battle. They remove their
 * object when it wakes, so the tests that call their methods add them to an inactive object, which
 * never wakes. The time scale and the application model are shared by the whole process, so the
 * tests put them back at the end.
 */
#include "battle/scene/cheats.h"

#include <gtest/gtest.h>

#include "core/time.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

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
  // Time stands still already, so this call must not count as the cheater's own pause. The later
  // pair of calls pauses at 2 and has to return to 2, not to 1.
  cheater.TogglePause();
  EXPECT_EQ(0, time.TimeScale());
  time.SetTimeScale(2);
  cheater.TogglePause();
  EXPECT_EQ(0, time.TimeScale());
  cheater.TogglePause();
  EXPECT_EQ(2, time.TimeScale());
  time.SetTimeScale(1);
}

TEST(CheatsTest, ThePanelOnlyAdds) {
  // Starts from a fresh model, so that the 300 coins are the whole balance and the change is
  // exactly -300.
  data::ApplicationModelProvider::Reset();
  Scene scene("Test");
  SceneObject& asleep = scene.AddObject("Asleep");
  asleep.SetActive(false);
  AdminPanel& panel = asleep.Add<AdminPanel>();
  data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  game.Coins = 300;
  panel.RemoveMoney();
  EXPECT_EQ(0, game.Coins);
  EXPECT_EQ(-300, game.CoinsChange);  // otherwise the online balance would bring the coins back
  panel.levelToUnlock = 0;
  panel.ResetToState();
  EXPECT_EQ(0, game.NumOfLevelsCompleted());
  EXPECT_TRUE(game.HasAttemptedTutorial && game.LastBattleResult);
  panel.UnlockEverything();
  EXPECT_EQ(40, game.NumOfLevelsCompleted());
  EXPECT_EQ(24, game.NumOfSideQuestsCompleted());
  panel.DvorakHotkeys();
  EXPECT_EQ(keys::Semicolon, game.Hotkeys->PlayerCruiser);
  EXPECT_EQ(keys::Y, game.Hotkeys->Broadsides);
  data::ApplicationModelProvider::Reset();
}

}  // namespace
}  // namespace warfleet::battle
