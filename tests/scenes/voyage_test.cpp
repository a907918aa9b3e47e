// Plays from the first screen into a battle and back, with the player's own input.
#include <gtest/gtest.h>

#include "battle/buildables/build_speed.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/scene/battle_scene_god.h"
#include "core/i_scene_navigator.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/base/log.h"
#include "engine/drawing/screen.h"
#include "engine/files/preferences.h"
#include "engine/objects/templates.h"
#include "engine/ui/rect.h"
#include "engine/ui/texts.h"
#include "player.h"
#include "scenes/landing_scene.h"
#include "tutorial/tutorial.h"

namespace warfleet::scenes {
namespace {

// Drives the program's shared scenes and application model, so the constructor puts both into a
// known state and the destructor clears the scenes away. The tests press what a player would press
// and wait with limits, so a screen that never appears fails the test instead of hanging it.
class VoyageTest : public testing::Test {
 protected:
  explicit VoyageTest(bool isFirst = false) {
    // Clicks are aimed at positions on the screen, so a size left by another test must not remain.
    Screen::Current() = {};
    BeginAnew().Mode = GameMode::Campaign;
    // Without isFirst, the player is past the tutorial, has won level 1 and has level 2 selected.
    // The model must be complete before the landing scene is loaded at the end, since that scene
    // acts on it.
    if (!isFirst) {
      Game().HasAttemptedTutorial = true;
      Game().AddCompletedLevel({1, Difficulty::Normal});
      Game().LastBattleResult = data::BattleResult{.LevelNum = 1, .WasVictory = true};
      Game().SetSelectedLevel(2);
      Preferences::Current().Set("LumoShowActivityPanel", "");  // the invitation has been seen
    }
    Scenes::Current().Load("LandingScene");
  }
  ~VoyageTest() override {
    // A test can end while the battle's menu or its end has changed the speed of time, which would
    // slow down or stop the next test.
    Scenes::Current().GetClock().SetTimeScale(1);
    Scenes::Current().RemoveAll();
    Scenes::Current().Frame(0);
  }

  static data::GameModel& Game() {
    // Looks the model up each time, because a test may replace it, and a stored reference would
    // then point to the old one.
    return data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  }
  // Waits until an element can be pressed, and presses it. Returns false if it doesn't appear in time.
  bool Press(const std::string& path, double andWaits = 0.5) {
    // The first part of the path names an object in any loaded scene and the rest leads to a
    // child: "Menu/Menu/Buttons/Retry" looks for "Menu/Buttons/Retry" below "Menu". A path without
    // a slash, such as "Level11", is the object itself.
    const size_t slash = path.find('/');
    // Sixty tries of half a second make 30 seconds of play at most.
    for (int i = 0; i < 60; ++i) {
      SceneObject* object = Scenes::Current().FindObject(path.substr(0, slash));
      if (object && slash != std::string::npos) object = object->FindChild(path.substr(slash + 1));
      // Waits for the loading screen to go as well, which would otherwise lie over the element.
      if (object && object->IsActiveInScene() && !Scenes::Current().FindObject("Loading")) {
        const Vector2 at = ui::Rect::Of(*object).ScreenBox().Centre();
        // The click comes after 0.1 seconds, so andWaits has to be longer than that.
        PlayFor(andWaits, InputScript("0.1 click " + std::to_string(at.x) + " " + std::to_string(at.y)));
        return true;
      }
      PlayFor(0.5);
    }
    return false;
  }
  bool Reach(const char* scene) {
    // Returns at once if the scene is loaded already. When a scene is to be left and entered
    // again, some time has to pass first, or the old one is taken for the new one.
    for (int i = 0; i < 60 && !Scenes::Current().IsLoaded(scene); ++i) PlayFor(0.5);
    return Scenes::Current().IsLoaded(scene);
  }
};

// The player has won level 1, but closed the game before the results.
TEST_F(VoyageTest, TheMenusHandOverTheLootOfAVictoryWhoseResultsWereNotSeen) {
  // The fixture recorded the victory on level 1 but gave out none of its loot, so the menus have
  // to do that while they open.
  ASSERT_TRUE(Reach("ScreensScene"));
  for (const auto& item : data::StaticData().GetLevelLoot(1).Items())
    EXPECT_TRUE(item->IsUnlocked(Game())) << item->ItemKey().PrefabName();
}

TEST_F(VoyageTest, LeadsIntoABattleAndHomeWithTheSpoils) {
  log::Recorder log;
  ASSERT_TRUE(Press("DefaultLayout/Continue"));
  ASSERT_TRUE(Press("TrashScreen/Battle"));
  ASSERT_TRUE(Reach("BattleScene"));
  PlayFor(2);
  // Far more damage than a cruiser can take, dealt without naming an attacker, so the battle is
  // won at once.
  Scenes::Current().FindFirst<battle::BattleSceneGod>()->GetBattle().Theirs().TakeDamage(1e6f, nullptr);
  ASSERT_TRUE(Reach("DestructionScene"));
  EXPECT_GT(Game().LifetimeDestructionScore, 0);
  EXPECT_EQ((data::BattleResult{2, true}), Game().LastBattleResult);
  // Stricter than looking for errors: a mere warning on the whole way fails the test too.
  for (const log::Line& line : log.Lines()) EXPECT_EQ(log::Level::Message, line.level) << line.text;
}

TEST_F(VoyageTest, ABattleIsBegunAnewAndLeftByItsMenu) {
  ASSERT_TRUE(Press("DefaultLayout/Continue"));
  ASSERT_TRUE(Press("TrashScreen/Battle"));
  ASSERT_TRUE(Reach("BattleScene"));
  PlayFor(2);
  // Finds the cruiser anew at each call, because the restart replaces the battle and a stored
  // reference would be left dangling.
  const auto opponent = []() -> battle::Cruiser& {
    return Scenes::Current().FindFirst<battle::BattleSceneGod>()->GetBattle().Theirs();
  };
  // Marks the first battle, so that it can be told from the second one, where the opponent is
  // unharmed.
  opponent().TakeDamage(100, nullptr);
  ASSERT_TRUE(Press("Menu/Open"));
  ASSERT_TRUE(Press("Menu/Menu/Buttons/Retry"));
  EXPECT_LT(opponent().Health(), opponent().MaxHealth()) << "restarting should ask for confirmation first";
  ASSERT_TRUE(Press("Menu/Menu/Question/Leave"));
  // The old battle has the same name, so Reach would accept it if the restart were not given time
  // to begin.
  PlayFor(1);
  ASSERT_TRUE(Reach("BattleScene"));
  PlayFor(2);
  EXPECT_EQ(opponent().MaxHealth(), opponent().Health());
  EXPECT_EQ(1, Scenes::Current().GetClock().TimeScale());
  ASSERT_TRUE(Press("Menu/Open"));
  ASSERT_TRUE(Press("Menu/Menu/Buttons/EndGame"));
  ASSERT_TRUE(Press("Menu/Menu/Question/Leave"));
  ASSERT_TRUE(Reach("ScreensScene"));
  // Leaving through the menu counts as a defeat on level 2.
  EXPECT_EQ((data::BattleResult{2, false}), Game().LastBattleResult);
  EXPECT_TRUE(data::ApplicationModelProvider::ApplicationModel().LastCruiser)
      << "the player's own cruiser should be kept for the screen that shows it sinking";
}

// Starts a skirmish that hasn't been set up, to cause an error while the battle is loading.
TEST_F(VoyageTest, ABattleThatCannotBeginLeadsBackToPort) {
  log::Recorder log;
  ASSERT_TRUE(Reach("ScreensScene"));
  PlayFor(1);
  // The second round shows that a failed battle leaves nothing behind that would spoil the next
  // attempt.
  for (int i = 0; i < 2; ++i) {
    data::ApplicationModelProvider::ApplicationModel().Mode = GameMode::Skirmish;
    ISceneNavigator::Current().GoToScene("BattleScene", true);
    // The menus are still loaded when the battle is requested. This lets the attempt begin before
    // Reach looks for them.
    PlayFor(0.2);
    ASSERT_TRUE(Reach("ScreensScene"));
    PlayFor(2);
    EXPECT_TRUE(Scenes::Current().FindObject("HomeScreen"));
    EXPECT_FALSE(Scenes::Current().FindObject("Loading"));
    EXPECT_TRUE(log.Has("No skirmish was set up"));
    EXPECT_GT(Scenes::Current().FindObject("Plate")->scale.x, 0) << "a message should tell the player what went wrong";
  }
}

TEST_F(VoyageTest, GoingBackInTimeCancelsTheBattle) {
  ASSERT_TRUE(Press("DefaultLayout/Continue"));
  // Waits for a shorter time than usual, so that Back is pressed while the battle is still on its
  // way.
  ASSERT_TRUE(Press("TrashScreen/Battle", 0.3));
  ASSERT_TRUE(Press("TrashScreen/Back"));
  // Long enough for a battle that had not been cancelled to take the player away from the menus.
  PlayFor(2);
  EXPECT_TRUE(Scenes::Current().FindObject("HomeScreen"));
}

// Presses Escape in each of the first four frames.
TEST_F(VoyageTest, LeavingASearchAtOnceLeadsBackToPort) {
  for (int before = 1; before <= 4; ++before) {
    SCOPED_TRACE(before);
    ASSERT_TRUE(Reach("ScreensScene"));
    PlayFor(1);
    ISceneNavigator::Current().GoToScene("PvPBootScene", true);
    // Stops a millisecond short of a whole number of sixtieths, so rounding can't add a frame:
    // 0.0157 seconds for the first and 0.0323 for the second.
    PlayFor(before / 60.0 - 0.001);
    // The key goes down and up at the same moment, so even a press that is over within one frame
    // must be noticed.
    PlayFor(0.1, InputScript("0 key-down Escape\n0 key-up Escape"));
    PlayFor(2);
    ASSERT_TRUE(Scenes::Current().IsLoaded("ScreensScene"));
    EXPECT_FALSE(Scenes::Current().FindObject("Matchmaking"));
    EXPECT_FALSE(Scenes::Current().FindObject("PvPBootManager"));
  }
}

// The menus are reloaded in between.
TEST_F(VoyageTest, AfterAChaptersPictureBackLeadsToTheScreenBeforeIt) {
  // Together with level 1 from the fixture, seven levels are won, and Continue leads to level 8,
  // which opens with a picture.
  for (int level = 2; level <= 7; ++level) Game().AddCompletedLevel({level, Difficulty::Normal});
  const auto seePicture = [&] {
    EXPECT_TRUE(Reach("StageInterstitialScene"));
    // Return is pressed after 1.5 seconds, when the picture has had time to appear, and leads on
    // to the captains' talk.
    PlayFor(2, InputScript("1.5 key Return"));
    EXPECT_TRUE(Press("TrashScreen/Back"));
    PlayFor(0.5);
  };
  ASSERT_TRUE(Press("DefaultLayout/Continue"));
  seePicture();
  EXPECT_TRUE(Scenes::Current().FindObject("HomeScreen"));
  // Now level 11 is the next one and has a picture too. It is chosen from the list of levels this
  // time, so Back has to lead to that list and not home.
  for (int level = 8; level <= 10; ++level) Game().AddCompletedLevel({level, Difficulty::Normal});
  ASSERT_TRUE(Press("DefaultLayout/Levels"));
  ASSERT_TRUE(Press("Level11"));
  seePicture();
  EXPECT_TRUE(Scenes::Current().FindObject("LevelsScreen"));
  ASSERT_TRUE(Press("LevelsScreen/Back"));
  EXPECT_TRUE(Scenes::Current().FindObject("HomeScreen"));
}

TEST_F(VoyageTest, TheLoadingScreenMakesWayForEveryPartOfTheStory) {
  ASSERT_TRUE(Reach("ScreensScene"));
  for (const char* const scene : {"StageInterstitialScene", "HuntressCutscene", "LonelyCreditsScene"}) {
    ISceneNavigator::Current().GoToScene(scene, true);
    ASSERT_TRUE(Reach(scene));
    // The loading screen may take a moment to disappear after the scene has been loaded.
    PlayFor(1);
    EXPECT_FALSE(Scenes::Current().FindObject("Loading")) << scene;
  }
}

// A coin battle is fought against the computer when no opponent is found.
TEST_F(VoyageTest, ALostCoinBattleLeadsToTheHarbourWithTheOfferToRetry) {
  ASSERT_TRUE(Reach("ScreensScene"));
  PlayFor(1);
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  application.Mode = GameMode::CoinBattle;
  application.CoinBattleLevelNum = 1;
  // Loads the menus again, so that they open for the coin battle that has just been set. Press
  // then waits for its screen, as Reach would be content with the menus that are already there.
  ISceneNavigator::Current().GoToScene("ScreensScene", true);
  ASSERT_TRUE(Press("TrashScreen/Battle"));
  ASSERT_TRUE(Reach("BattleScene"));
  ASSERT_TRUE(Press("Menu/Open"));
  ASSERT_TRUE(Press("Menu/Menu/Buttons/EndGame"));
  ASSERT_TRUE(Press("Menu/Menu/Question/Leave"));
  ASSERT_TRUE(Reach("ScreensScene"));
  PlayFor(2);
  // The harbour comes first, with the message over it. The screen to fight again opens only when
  // the message is closed.
  EXPECT_TRUE(Scenes::Current().FindObject("HubScreen"));
  EXPECT_FALSE(Scenes::Current().FindObject("TrashScreen"));
  ASSERT_TRUE(Press("MessageBoxBig/Panel/Window/Buttons/Close"))
      << "a message should explain the defeat and offer another try";
  EXPECT_TRUE(Scenes::Current().FindObject("TrashScreen"));
}

TEST_F(VoyageTest, TheHintAboutChangingCruisersWaitsForASecondCruiser) {
  ASSERT_TRUE(Reach("ScreensScene"));
  const std::string advice = texts::Find("Common/Hints/HowToChangeCruiser");
  const auto isGiven = [&advice] {
    // One call gives just one of the possible hints, so a single miss proves little. After 200
    // calls a hint that can be given has almost surely come up.
    for (int i = 0; i < 200; ++i) {
      if (LandingSceneGod::Instance()->NewHint() == advice) return true;
    }
    return false;
  };
  EXPECT_FALSE(isGiven());
  Game().AddUnlockedHull(data::StaticPrefabKeys::Hulls::Raptor);
  EXPECT_TRUE(isGiven());
}

// After a hitch, several presses can arrive at once.
TEST_F(VoyageTest, OneSceneIsLoadedAtATime) {
  ASSERT_TRUE(Press("DefaultLayout/Continue"));
  // Three requests for the same scene and one for another arrive before a frame has passed. The
  // first one counts and the others are dropped.
  for (int i = 0; i < 3; ++i) ISceneNavigator::Current().GoToScene("BattleScene", true);
  ISceneNavigator::Current().GoToScene("LonelyCreditsScene", true);
  ASSERT_TRUE(Reach("BattleScene"));
  // Remembers the scene object itself, since a battle that was loaded a second time would have the
  // same name but be another object.
  const Scene* const battle = Scenes::Current().Find("BattleScene");
  PlayFor(2);
  EXPECT_EQ(battle, Scenes::Current().Find("BattleScene"));
  EXPECT_FALSE(Scenes::Current().FindObject("Loading"));
}

TEST_F(VoyageTest, AVictoryIsSafeAsSoonAsTheCruiserSinks) {
  ASSERT_TRUE(Press("DefaultLayout/Continue"));
  ASSERT_TRUE(Press("TrashScreen/Battle"));
  ASSERT_TRUE(Reach("BattleScene"));
  battle::Battle& battle = Scenes::Current().FindFirst<battle::BattleSceneGod>()->GetBattle();
  // Lets the building below be completed within the three seconds that follow.
  battle.BuildSpeedOf(battle::Faction::Blues).SetBuildSpeed(battle::BuildSpeed::VeryFast);
  const auto& bay =
      battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::DroneStation);
  // The slot is dereferenced without a check, so the cruiser must have a free one of the kind that
  // this building needs.
  battle.Mine().ConstructBuilding(bay,
                                  *battle.Mine().SlotAccessor().GetFreeSlot(bay.Buildable().GetSlotSpecification()));
  PlayFor(3);
  battle.Theirs().TakeDamage(1e6f, nullptr);
  // Read while the battle scene is still open: the victory must be recorded when the opponent
  // sinks, not when the player leaves.
  const auto& cruiser = data::ApplicationModelProvider::ApplicationModel().LastCruiser;
  ASSERT_TRUE(cruiser && cruiser->Buildings.size() == 1)
      << "the screens that follow need the cruiser with its building";
  EXPECT_TRUE(Templates::Exists(cruiser->Buildings.front().first));
  // The position is relative to the middle of the cruiser, so it must be less than half the
  // cruiser's length away on either side.
  EXPECT_LT(std::abs(cruiser->Buildings.front().second.x), battle.Mine().Size().x / 2)
      << "the building should stand on the cruiser's deck";
  // Level 1 from the fixture and the level 2 just won.
  EXPECT_EQ(2, Game().NumOfLevelsCompleted());
  EXPECT_GT(Game().LifetimeDestructionScore, 0);
  EXPECT_GT(Game().Credits, 0) << "the player should be paid before they can close the game";
  ASSERT_TRUE(Press("Menu/Open"));
  // After the victory no question follows, unlike in a battle that is still undecided, and leaving
  // doesn't turn the result into a defeat.
  ASSERT_TRUE(Press("Menu/Menu/Buttons/EndGame"));
  ASSERT_TRUE(Reach("DestructionScene"));
  EXPECT_EQ((data::BattleResult{2, true}), Game().LastBattleResult);
}

class FirstVoyageTest : public VoyageTest {
 protected:
  // Leaves the model without a tutorial, a victory or a selected level, so the landing scene
  // greets a new player.
  FirstVoyageTest() : VoyageTest(true) {}
};

TEST_F(FirstVoyageTest, ASkippedTutorialIsNeitherCelebratedNorRepeated) {
  ASSERT_TRUE(Press("FirstTimeLayout/Play"));
  ASSERT_TRUE(Reach("BattleScene"));
  ASSERT_TRUE(Press("Menu/Open"));
  ASSERT_TRUE(Press("Menu/Menu/Buttons/SkipTutorial"));
  ASSERT_TRUE(Reach("ScreensScene"));
  PlayFor(1);
  // The screen after the tutorial still appears, but without the fireworks and the beaten ship, as
  // nothing was won.
  const SceneObject& screen = *Scenes::Current().FindObject("PostBattleScreen");
  EXPECT_FALSE(screen.Child("Triumph/Fireworks").IsActiveInScene());
  EXPECT_FALSE(screen.Child("Triumph/Ships/Beaten").IsActiveInScene());

  // As if the player had closed the game here.
  Scenes::Current().RemoveAll();
  Scenes::Current().Frame(0);
  // The next model has to learn from what was saved that the tutorial was attempted. The landing
  // scene is loaded only afterwards, so it can't see the old one.
  data::ApplicationModelProvider::Reset();
  Scenes::Current().Load("LandingScene");
  ASSERT_TRUE(Press("FirstTimeNonTutorial/Play"));
  EXPECT_TRUE(Scenes::Current().FindObject("ChooseDifficultyScreen")) << "the tutorial should not begin again";
}

// The tutorial itself is played to its end elsewhere.
TEST_F(FirstVoyageTest, LeadsThroughTheTutorialToTheCampaign) {
  log::Recorder log;
  ASSERT_TRUE(Press("FirstTimeLayout/Play"));
  ASSERT_TRUE(Reach("BattleScene"));
  ASSERT_TRUE(Press("Explanation/Ok"));
  EXPECT_EQ("Steps/MainMenu", Scenes::Current().FindFirst<tutorial::Tutorial>()->CurrentStep());
  // Cuts the tutorial short after its first step by sinking the opponent, which must count as its
  // end.
  Scenes::Current().FindFirst<battle::BattleSceneGod>()->GetBattle().Theirs().TakeDamage(1e6f, nullptr);
  ASSERT_TRUE(Reach("DestructionScene"));
  PlayFor(1);
  PlayFor(0.5, InputScript("0.1 key Space"));
  ASSERT_TRUE(Press("PostBattleScreen/Foot/Buttons/Next"));
  ASSERT_TRUE(Press("ChooseDifficultyScreen/Choices/Normal"));
  ASSERT_TRUE(Press("Page/Next"));
  ASSERT_TRUE(Press("TrashScreen/Battle"));
  ASSERT_TRUE(Reach("BattleScene"));
  // The mode of the tutorial must not linger when the first battle of the campaign begins.
  EXPECT_EQ(GameMode::Campaign, data::ApplicationModelProvider::ApplicationModel().Mode);
  for (const log::Line& line : log.Lines()) EXPECT_EQ(log::Level::Message, line.level) << line.text;
}

}  // namespace
}  // namespace warfleet::scenes
