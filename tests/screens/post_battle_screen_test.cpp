/*
 * Records the result of a battle, opens the menus and checks what the screen shows and what has
 * been written into the game. OpenAfter does the first two steps, and the tests go on by clicking
 * and letting the scene run. The animation advances only with the scene, so the checks on the
 * crate depend on how many seconds have been run since the click.
 */
#include "screens/post_battle_screen.h"

#include <gtest/gtest.h>

#include "core/i_scene_navigator.h"
#include "data/model/settings.h"
#include "engine/base/log.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/pointer.h"
#include "engine/ui/texts.h"
#include "player.h"
#include "screens/cruiser_pictures.h"

namespace warfleet::screens {

// The menus as they open after a battle.
class PostBattleScreenTest : public testing::Test {
 protected:
  ~PostBattleScreenTest() override { BeginAnew(); }

  // The result has to be in the model before the scene is filled and run, since the screen
  // presents what it finds there.
  void OpenAfter(GameMode mode, int level, bool wasVictory) {
    application.Mode = mode;
    // Makes the menus open with this screen. It counts for one opening, so a test that opens them
    // twice sets it again.
    application.ShowPostBattleScreen = true;
    game.HasAttemptedTutorial = true;
    // Levels and side quests have separate selections, and only the one that fits the mode is
    // changed.
    mode == GameMode::SideQuest ? application.SetSelectedSideQuestID(level) : application.SetSelectedLevel(level);
    application.RecordResult(wasVictory, 0);
    Templates::Fill(scene, "ScreensScene");
    scene.Run(0.5);
    screen = scene.FindObject("PostBattleScreen");
    ASSERT_NE(nullptr, screen);
  }
  // Takes the parents into account: a child that is switched on below a hidden parent is not
  // shown.
  bool IsShown(const char* child) const { return screen->Child(child).IsActiveInScene(); }

  data::ApplicationModel& application = BeginAnew();
  data::GameModel& game = application.GetDataProvider().GetGameModel();
  Scene scene{"PostBattle"};
  SceneObject* screen = nullptr;
};

TEST_F(PostBattleScreenTest, AFirstVictoryIsWrittenDownAndItsLootIsSafeBeforeTheCrateIsOpened) {
  const size_t before = game.UnlockedBuildings().size() + game.UnlockedUnits().size() + game.UnlockedHulls().size();
  OpenAfter(GameMode::Campaign, 1, true);
  EXPECT_EQ(1, game.NumOfLevelsCompleted());
  EXPECT_EQ(2, data::NextLevelHelper(application).FindNextLevel());
  // The loot is counted before the crate is clicked, so players who quit at this point still keep
  // it.
  EXPECT_LT(before, game.UnlockedBuildings().size() + game.UnlockedUnits().size() + game.UnlockedHulls().size());
  EXPECT_FALSE(IsShown("Foot/Buttons"));
  ui::Click(screen->Child("Foot/Loot"));
  scene.Run(1);
  EXPECT_FALSE(IsShown("Foot/Buttons")) << "the buttons should not distract from the loot that rises out of the crate";
  // Together with the second above, 3.5 s have passed since the click, by which time the opening
  // is over.
  scene.Run(2.5);
  EXPECT_TRUE(IsShown("Foot/Buttons/Next"));
  EXPECT_FALSE(IsShown("Foot/Buttons/Retry"));
  EXPECT_TRUE(IsShown("UnlockedItems/Item1"));
}

TEST_F(PostBattleScreenTest, ALostSideQuestIsTriedAgain) {
  OpenAfter(GameMode::SideQuest, 3, false);
  // Trying again must lead to the same side quest, so both the mode and the number 3 have to
  // survive the defeat.
  ui::Click(screen->Child("Foot/Buttons/Retry"));
  scene.Run(0.5);
  EXPECT_EQ(GameMode::SideQuest, application.Mode);
  EXPECT_EQ(3, application.SelectedSideQuestID());
  EXPECT_TRUE(scene.FindObject("TrashScreen")->IsActiveInScene());
}

// A tap skips the animation at any moment, and what it skipped must not play later.
TEST_F(PostBattleScreenTest, ATapSkipsTheOpeningOfTheChest) {
  OpenAfter(GameMode::Campaign, 1, true);
  ui::Click(screen->Child("Foot/Loot"));
  // The tap area is still missing 0.2 s after the click and there after 0.4 s, so a quick second
  // tap finds nothing to hit.
  scene.Run(0.2);
  EXPECT_FALSE(IsShown("Hurry")) << "a double tap on the crate should not skip the animation";
  scene.Run(0.2);
  ASSERT_TRUE(IsShown("Hurry"));
  ui::Click(screen->Child("Hurry"));
  scene.Run(0.4);
  for (const char* shown : {"Foot/Buttons/Next", "UnlockedItems/Item1", "Triumph/Crate/Afloat/Chest/Gold"})
    EXPECT_TRUE(IsShown(shown)) << shown;
  EXPECT_FALSE(IsShown("Hurry"));
  EXPECT_EQ(texts::Find("ScreensScene/UI/PostBattleScreen/Unlocked"),
            screen->Child("TitlePlate/Title").Get<ui::Text>().GetText());
  // Runs longer than the 3.5 s in which an opening ends when it isn't skipped, so that a step left
  // over from it would have shown itself.
  scene.Run(4);
  EXPECT_TRUE(IsShown("Foot/Buttons/Next"));
}

TEST_F(PostBattleScreenTest, GoingBackOpensTheCrateFirst) {
  OpenAfter(GameMode::Campaign, 1, true);
  auto& controller = screen->Get<PostBattleScreenController>();
  // Going back has three stages here: the first call opens the crate, the second skips its
  // animation and the third leaves the screen.
  controller.Cancel();
  scene.Run(0.5);
  EXPECT_TRUE(IsShown("Triumph/Crate/Rattling")) << "going back should open the crate first";
  controller.Cancel();
  scene.Run(0.5);
  EXPECT_TRUE(IsShown("Foot/Buttons"));
  controller.Cancel();
  EXPECT_FALSE(screen->IsActive());
}

TEST_F(PostBattleScreenTest, ADefeatCanBeTriedAgainAndOpensNothing) {
  OpenAfter(GameMode::Campaign, 1, false);
  EXPECT_EQ(0, game.NumOfLevelsCompleted());
  EXPECT_TRUE(IsShown("Foot/Buttons/Retry"));
  EXPECT_FALSE(IsShown("Foot/Buttons/Next"));
}

// Players who skipped the choice of a difficulty play on Hard.
TEST_F(PostBattleScreenTest, ABeginnerWhoLosesOnARoughSeaHearsOfACalmerOne) {
  const std::string advice = texts::Find("ScreensScene/UI/PostBattleScreen/CalmerSea");
  // Reads the text through the screen pointer with each call, so it follows when that is set to
  // the second scene below.
  const auto words = [&] { return screen->Child("Foot/Appraisal/Text").Get<ui::Text>().GetText(); };
  OpenAfter(GameMode::Campaign, 1, false);
  EXPECT_TRUE(words().ends_with(advice)) << words();
  // On an easier difficulty, the same defeat must no longer bring the advice. The menus are built
  // again in a second scene, because the first has already presented its text.
  application.GetDataProvider().GetSettingsManager().SetAIDifficulty(Difficulty::Normal);
  application.ShowPostBattleScreen = true;
  Scene again{"Again"};
  Templates::Fill(again, "ScreensScene");
  again.Run(0.5);
  screen = again.FindObject("PostBattleScreen");
  EXPECT_EQ(texts::Find("ScreensScene/UI/PostBattleScreen/DefeatMessage"), words());
}

// The button for the next level leaves too little room for both pieces of advice.
TEST_F(PostBattleScreenTest, WhoeverHasWonTheLevelBeforeHearsOnlyWhyTheyLost) {
  // An earlier victory opens the way to the next level, so the button for it appears although this
  // battle was lost.
  game.AddCompletedLevel({1, Difficulty::Normal});
  OpenAfter(GameMode::Campaign, 1, false);
  EXPECT_TRUE(IsShown("Foot/Buttons/Onward"));
  EXPECT_EQ(texts::Find("ScreensScene/UI/PostBattleScreen/DefeatMessage"),
            screen->Child("Foot/Appraisal/Text").Get<ui::Text>().GetText());
}

// Every hull that a player can own has pictures of its wreck.
TEST_F(PostBattleScreenTest, TheLoserBurnsAndTheVictorFloats) {
  const auto& hulls = application.GetDataProvider().GetStaticData().HullKeys();
  SceneObject& sea = scene.AddObject("Sea");
  for (const data::HullKey& hull : hulls) {
    // Clones a wreck for each hull, so that a missing picture is reported with its hull and piece.
    SceneObject& wreck = Templates::Clone(Templates::Load("ScreensScene/_Wreck"), sea);
    wreck.Get<CruiserWreck>().Show({hull.PrefabName(), "opponent", "opponent", {}});
    for (const char* piece : {"Stern", "Middle", "Bow"})
      EXPECT_TRUE(wreck.Child(piece).Get<SpriteRenderer>().sprite) << hull.PrefabName() << " " << piece;
  }
  OpenAfter(GameMode::Campaign, 1, false);
  EXPECT_TRUE(IsShown("Downfall/Ships/Wreck"));
  EXPECT_FALSE(IsShown("Triumph"));
}

TEST_F(PostBattleScreenTest, TheWreckIsThatOfTheOpponent) {
  constexpr int lastLevel = data::StaticData::NUM_OF_STANDARD_LEVELS;
  // The player wins here, so the beaten cruiser belongs to the enemy of the last level and not to
  // the player.
  OpenAfter(GameMode::Campaign, lastLevel, true);
  const SceneObject& wreck = screen->Child("Triumph/Ships/Beaten");
  EXPECT_EQ(pictures::Find("wreck-HuntressUnit-0"), wreck.Child("Stern").Get<SpriteRenderer>().sprite);
}

TEST_F(PostBattleScreenTest, ASideQuestLeavesTheCampaignWhereItWas) {
  // A level other than the first is chosen, so that a side quest that reset the selection would be
  // noticed.
  application.SetSelectedLevel(7);
  OpenAfter(GameMode::SideQuest, 3, true);
  EXPECT_TRUE(game.IsSideQuestCompleted(3));
  EXPECT_EQ(0, game.NumOfLevelsCompleted());
  EXPECT_EQ(7, game.SelectedLevel());
  // OpenAfter has set the mode to SideQuest, so it must have been changed back since.
  EXPECT_EQ(GameMode::Campaign, application.Mode);
}

// The screen has room for three items.
TEST_F(PostBattleScreenTest, NoCrateIsTooLarge) {
  const data::StaticData& content = application.GetDataProvider().GetStaticData();
  // Levels are numbered from 1, side quests from 0.
  for (int level = 1; level <= 40; ++level) EXPECT_LE(content.GetLevelLoot(level).Items().size(), 3u) << level;
  for (int quest = 0; quest < data::StaticData::NUM_OF_SIDEQUESTS; ++quest)
    EXPECT_LE(content.GetSideQuestLoot(quest).Items().size(), 3u) << quest;
}

}  // namespace warfleet::screens
