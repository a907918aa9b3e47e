// How the older menus differ from today's.
#include <gtest/gtest.h>

#include "core/i_scene_navigator.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "player.h"
#include "screens/screen_controller.h"

namespace warfleet::sandbox {
namespace {

// Loads no scene, and only remembers which one was requested.
struct Navigator final : ISceneNavigator {
  // Becomes the current navigator for as long as it lives. The destructor clears the pointer
  // again, so nobody can reach a navigator that is gone.
  Navigator() { SetCurrent(this); }
  ~Navigator() override { SetCurrent(nullptr); }
  // Keeps only the latest request, so a test with several requests has to clear the target in
  // between.
  void GoToScene(const std::string& sceneName, bool) override { target = sceneName; }
  void SceneLoaded(const std::string&) override {}
  void Tell(const std::string&) override {}
  void SceneFailed(const std::exception& reason) override { ADD_FAILURE() << reason.what(); }
  std::string target;
};

class OlderMenusTest : public testing::Test {
 protected:
  ~OlderMenusTest() override { BeginAnew(); }
  // Opens the menus as the application model stands now, so the mode and flags have to be set
  // before. Calling it again destroys the previous scene, and with it the object that was
  // returned.
  screens::IScreensSceneGod& Open() {
    scene.emplace("OlderMenus");
    Templates::Fill(*scene, scene->name);
    // Gives the scene a moment to start up and choose its first screen.
    scene->Run(0.1);
    return *scene->FindFirst<screens::IScreensSceneGod>();
  }
  bool Shows(const char* screen) const { return scene->FindObject(screen); }

  // The order of these members matters: the model is renewed before a scene can read it, and the
  // scene is destroyed first, while the navigator is still there.
  data::ApplicationModel& application = BeginAnew();
  Navigator navigator;
  std::optional<Scene> scene;
};

}  // namespace

// The flag alone decides: each of the three modes is opened with it off and on, and the mode must
// make no difference.
TEST_F(OlderMenusTest, BeginAtHomeOrWithTheResultsWhateverWasFought) {
  for (const GameMode mode : {GameMode::Campaign, GameMode::CoinBattle, GameMode::PvP_1VS1}) {
    for (const bool showsResults : {false, true}) {
      SCOPED_TRACE(NameOf(mode));
      application.Mode = mode;
      application.ShowPostBattleScreen = showsResults;
      Open();
      EXPECT_EQ(showsResults, Shows("PostBattleScreen"));
      EXPECT_EQ(!showsResults, Shows("HomeScreen"));
      EXPECT_TRUE(Shows("Posters")) << "an advert should be shown first";
    }
  }
}

TEST_F(OlderMenusTest, OnlyTheCampaignsCaptainsTalkBeforeTheyFight) {
  application.GetDataProvider().GetGameModel().AddCompletedLevel({1, Difficulty::Normal});
  screens::IScreensSceneGod& menus = Open();
  // Both methods have the same signature, so one loop can hold them to the same expectations.
  for (const auto way :
       {&screens::IScreensSceneGod::GoToTrashScreen, &screens::IScreensSceneGod::GoStraightToTrashScreen}) {
    for (const GameMode mode : {GameMode::Campaign, GameMode::Tutorial, GameMode::Skirmish, GameMode::PvP_1VS1,
                                GameMode::CoinBattle, GameMode::SideQuest}) {
      SCOPED_TRACE(NameOf(mode));
      // Undoes the previous round. Otherwise the second way would begin with the "BattleScene"
      // that the side quest had requested, while the campaign expects no request.
      menus.GoToHomeScreen();
      navigator.target.clear();
      application.Mode = mode;
      (menus.*way)(2);
      EXPECT_EQ(mode == GameMode::Campaign, Shows("TrashScreen"));
      EXPECT_EQ(mode == GameMode::Campaign ? "" : "BattleScene", navigator.target);
    }
  }
}

TEST_F(OlderMenusTest, ASideQuestIsALevelThatIsOpen) {
  for (const int won : {1, 2})
    application.GetDataProvider().GetGameModel().AddCompletedLevel({won, Difficulty::Normal});
  screens::IScreensSceneGod& menus = Open();
  // With levels 1 and 2 won, level 3 is the next. Quest 2 selects level 2 as asked, but quest 9
  // lies too far ahead and selects level 3.
  for (const auto& [quest, level] : {std::pair(2, 2), std::pair(9, 3)}) {
    menus.GoToSideQuestTrashScreen(quest, 7);
    EXPECT_EQ(level, application.SelectedLevel());
  }
  // In this mode the choice goes into a field of its own, and a quest of 0 has to end up as level
  // 1.
  application.Mode = GameMode::CoinBattle;
  menus.GoToSideQuestTrashScreen(0, 7);
  EXPECT_EQ(1, application.CoinBattleLevel);
}

TEST_F(OlderMenusTest, KnowNoMatchesAndLeadHomeInstead) {
  screens::IScreensSceneGod& menus = Open();
  menus.GotoHubScreen();
  menus.LoadPvPBattleScene();
  EXPECT_TRUE(Shows("HomeScreen"));
  EXPECT_EQ("", navigator.target);
}

// Uses the scene's own navigator instead of the fake one.
TEST_F(OlderMenusTest, ABattleThatCannotBeginLeadsBackToThem) {
  const log::Recorder log;
  // Takes the fixture's fake out of use, which would only remember the request and never load a
  // battle.
  ISceneNavigator::SetCurrent(nullptr);
  Scenes& scenes = Scenes::Current();
  scenes.Load("OlderMenus");
  PlayFor(0.1);
  application.Mode = GameMode::Skirmish;
  scenes.FindFirst<screens::IScreensSceneGod>()->LoadBattleScene();
  PlayFor(1);
  EXPECT_TRUE(log.Has("No skirmish was set up"));
  EXPECT_TRUE(scenes.FindObject("HomeScreen"));
  // These scenes don't belong to the fixture's own scene member, so they have to be removed here.
  scenes.RemoveAll();
}

}  // namespace warfleet::sandbox
