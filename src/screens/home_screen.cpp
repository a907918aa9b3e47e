#include "screens/home_screen.h"

#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/device.h"
#include "engine/fields.h"
#include "engine/texts.h"
#include "engine/ui/graphics.h"
#include "engine/ui/rect.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/sdk.h"
#include "ui/destruction_ranker.h"

namespace warfleet::screens {

static const RegisterComponents<HomeScreenController> registered;

void HomeScreenController::AddFields(Fields& fields) {
  fields.Add("firstTimeLayout", firstTimeLayout).Child("FirstTimeLayout");
  fields.Add("firstTimeNonTutorial", firstTimeNonTutorial).Child("FirstTimeNonTutorial");
  fields.Add("defaultLayout", defaultLayout).Child("DefaultLayout");
  fields.Add("sameCaptain", sameCaptain).Child("DefaultLayout/Continue/Who");
  fields.Add("sideQuestsLeft", sideQuestsLeft).Child("DefaultLayout/Levels/Left");
  fields.Add("captain", captain).Child("Captain");
  fields.Add("version", version).Child("Version");
  fields.Add("lumoCheckBtn", lumoCheckBtn).Child("CheckForUpdate");
  fields.Operation("Play", [this] { Play(); });
  fields.Operation("Continue", [this] { Continue(); });
  fields.Operation("StartTutorial", [this] { StartTutorial(); });
  fields.Operation("StartBattleHub", [this] { God().GotoHubScreen(); });
  fields.Operation("GoToLevelsScreen", [this] { God().GoToLevelsScreen(); });
  fields.Operation("GoToSettingsScreen", [this] { God().GoToSettingsScreen(); });
  fields.Operation("GoToLoadoutScreen", [this] { God().GoToLoadoutScreen(); });
  fields.Operation("GoToSkirmishScreen", [this] { God().GoToSkirmishScreen(); });
  fields.Operation("GoToMultiplayScreen", [this] { God().LoadPvPBattleScene(); });
  fields.Operation("CheckForUpdate", [] { publisher::OrbSDKManager::Instance().Interface().updateApk(); });
  fields.Operation("Quit", [this] { Quit(); });
}

static void ShowBelowName(SceneObject& line, bool isShown, const char* key, const std::string& what) {
  line.SetActive(isShown);
  line.Get<ui::Text>().SetText(texts::Fill(texts::Find(key), {what}));
  ui::Rect::Of(line.Parent()->Child("Label")).SetOffset({0, isShown ? 13.0f : 0.0f});
}

void HomeScreenController::OnPresenting() {
  const data::GameModel& game = Services().data.GetGameModel();
  const SceneObject* const layout = !game.HasAttemptedTutorial      ? firstTimeLayout
                                    : game.FirstNonTutorialBattle() ? firstTimeNonTutorial
                                                                    : defaultLayout;
  for (SceneObject* each : {firstTimeLayout, firstTimeNonTutorial, defaultLayout}) each->SetActive(each == layout);
  captain->Child("Portrait").Get<ui::Image>().SetSprite(PlayersCaptain());
  captain->Child("Name").Get<ui::Text>().SetText(game.PlayerName);
  captain->Child("Rank").Get<ui::Text>().SetText(
      ui::DestructionRanker::NameOf(ui::DestructionRanker::CalculateRank(game.LifetimeDestructionScore)));
  const int next = data::NextLevelHelper(Services().application).FindNextLevel();
  const size_t left = Services().data.LockedInfo().SideQuestsLeft().size();
  ShowBelowName(*sameCaptain, IsCampaignWon(), "ScreensScene/UI/HubScreen/SameCaptain", TalkBefore(next).EnemyName);
  ShowBelowName(*sideQuestsLeft, IsCampaignWon() && left > 0, "ScreensScene/UI/HomeScreen/SideQuestsLeft",
                std::to_string(left));
  version->SetText(std::string("ver.") + Device::applicationVersion);
  lumoCheckBtn->SetActive(publisher::GameSetting::Instance().IsAndroid());
}

void HomeScreenController::Play() {
  if (Services().data.GetGameModel().HasAttemptedTutorial) {
    God().GoToChooseDifficultyScreen();
  } else {
    StartTutorial();
  }
}

void HomeScreenController::Continue() {
  Services().application.Mode = GameMode::Campaign;
  God().GoToTrashScreen(data::NextLevelHelper(Services().application).FindNextLevel());
}

void HomeScreenController::StartTutorial() {
  Services().application.Mode = GameMode::Tutorial;
  God().GoToTrashScreen(1);
}

void HomeScreenController::Quit() { Application::AskToQuit(); }

}  // namespace warfleet::screens
