/*
 * Brings the main menu up to date from the game model each time it is presented. AddFields binds
 * the scene's objects and the buttons' operations, and must have run before OnPresenting, which
 * uses those objects. OnPresenting shows one of three layouts according to the player's progress,
 * fills in the captain's portrait, name and rank, and leaves the campaign's buttons to
 * ShowCampaignButtons. After that, the operations lead to the other screens, with Play looking at
 * the progress again to choose between two of them.
 */
#include "screens/home_screen.h"

#include "core/services.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/base/device.h"
#include "engine/objects/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/rect.h"
#include "engine/ui/texts.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/sdk.h"
#include "screens/arena_panel.h"
#include "ui/destruction_ranker.h"

namespace warfleet::screens {

static const RegisterComponents<HomeScreenController> registered;

void HomeScreenController::AddFields(Fields& fields) {
  fields.Add("firstTimeLayout", firstTimeLayout).Child("FirstTimeLayout");
  fields.Add("firstTimeNonTutorial", firstTimeNonTutorial).Child("FirstTimeNonTutorial");
  fields.Add("defaultLayout", defaultLayout).Child("DefaultLayout");
  fields.Add("continueButton", continueButton).Child("DefaultLayout/Continue");
  fields.Add("levelsButton", levelsButton).Child("DefaultLayout/Levels");
  fields.Add("lastBattleButton", lastBattleButton).Child("DefaultLayout/LastBattle");
  fields.Add("sideQuestsButton", sideQuestsButton).Child("DefaultLayout/SideQuests");
  fields.Add("captain", captain).Child("Captain");
  fields.Add("version", version).Child("Version");
  fields.Add("lumoCheckBtn", lumoCheckBtn).Child("CheckForUpdate");
  fields.Operation("Play", [this] { Play(); });
  fields.Operation("Continue", [this] { ContinueCampaign(); });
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

// Puts a line of text under a button's name and moves the name to make room. The offset is a fixed
// position, so repeating this on each presentation doesn't move the name any further.
static void ShowBelowName(SceneObject& button, const char* line, const std::string& text) {
  button.Child(line).Get<ui::Text>().SetText(text);
  ui::Rect::Of(button.Child("Label")).SetOffset({0, 13});
}

// Adds up the stars of the completed levels, each counted at its hardest difficulty. The maximum
// allows three stars for each standard level, so 10 such levels would make it 30.
static std::string StarsText(const data::GameModel& game) {
  constexpr int maxStars = 3 * data::StaticData::NUM_OF_STANDARD_LEVELS;
  int stars = 0;
  for (const data::CompletedLevel& level : game.CompletedLevels()) stars += StarsOf(level.HardestDifficulty);
  return texts::Fill(texts::Find("ScreensScene/UI/HomeScreen/Stars"),
                     {std::to_string(stars), std::to_string(maxStars)});
}

// Unfinished quests take precedence over stars: with 4 left the text gives that number, and at 0
// it gives the stars collected so far.
static std::string TextForSideQuests(int questsLeft, const data::GameModel& game) {
  if (questsLeft <= 0) return StarsText(game);
  return texts::Fill(texts::Find("ScreensScene/UI/HomeScreen/SideQuestsLeft"), {std::to_string(questsLeft)});
}

// Once the campaign is won, the menu offers the last battle again and the side quests instead of the next level.
void HomeScreenController::ShowCampaignButtons() {
  const bool isWon = IsCampaignWon();
  for (SceneObject* const button : {continueButton, levelsButton}) button->SetActive(!isWon);
  for (SceneObject* const button : {lastBattleButton, sideQuestsButton}) button->SetActive(isWon);
  // The texts and the mark below belong to buttons that stay hidden until the campaign is won.
  if (!isWon) return;

  // FindNextLevel returns the last level once all are won.
  const int lastBattle = data::NextLevelHelper(Services().application).FindNextLevel();
  const std::string& captainName = FindTrashTalk(lastBattle).EnemyName;
  ShowBelowName(*lastBattleButton, "Who",
                texts::Fill(texts::Find("ScreensScene/UI/HubScreen/SameCaptain"), {captainName}));

  const int questsLeft = Services().data.LockedInfo().NumOfSideQuestsLeft();
  ShowBelowName(*sideQuestsButton, "Left", TextForSideQuests(questsLeft, Services().data.GetGameModel()));
  sideQuestsButton->Child("New").SetActive(questsLeft > 0);
}

void HomeScreenController::OnPresenting() {
  const data::GameModel& game = Services().data.GetGameModel();
  // The tutorial is tested first, so a player who has tried neither it nor a real battle gets the
  // first layout. The default remains for players who are past both stages.
  const SceneObject* layout = defaultLayout;
  if (!game.HasAttemptedTutorial) {
    layout = firstTimeLayout;
  } else if (game.FirstNonTutorialBattle()) {
    layout = firstTimeNonTutorial;
  }
  // Sets all three, so that the layout of an earlier presentation disappears once the player's
  // progress has changed the choice.
  for (SceneObject* each : {firstTimeLayout, firstTimeNonTutorial, defaultLayout}) each->SetActive(each == layout);

  // Battles in the harbour are too hard for new players, so they only go there to meet friends.
  const bool canMeetFriends = warfleet::Services::Current().internet->IsSet() ||
                              ArenaSelectPanelScreenController::CanMeetPlayers(Services().data);
  // Both layouts are set, although at most one of them is visible. The default layout keeps its
  // button whatever the connection.
  for (const SceneObject* each : {firstTimeLayout, firstTimeNonTutorial}) each->Child("Hub").SetActive(canMeetFriends);

  // The rank is worked out from the lifetime score on each presentation, so it follows the score
  // without being stored here.
  const int rank = ui::DestructionRanker::CalculateRank(game.LifetimeDestructionScore);
  captain->Child("Portrait").Get<ui::Image>().SetSprite(PlayersCaptain());
  captain->Child("Name").Get<ui::Text>().SetText(data::DisplayName(game.PlayerName));
  captain->Child("Rank").Get<ui::Text>().SetText(ui::DestructionRanker::NameOf(rank));

  // This step and the next run for new players too. Their changes stay out of sight then, because
  // the buttons are children of the hidden default layout.
  ShowCampaignButtons();
  MarkShipyard(defaultLayout->Child("Loadout"));
  version->SetText(std::string("ver.") + Device::applicationVersion);
  lumoCheckBtn->SetActive(publisher::GameSetting::Instance().IsAndroid());
}

void HomeScreenController::Play() {
  // One attempt at the tutorial is enough to get the choice of difficulty from here on.
  if (Services().data.GetGameModel().HasAttemptedTutorial) return God().GoToChooseDifficultyScreen();
  StartTutorial();
}

void HomeScreenController::StartTutorial() {
  // The mode is set before the screen changes, so the screen for level 1 opens with the tutorial
  // already selected. Progress isn't checked here, which lets a player repeat the tutorial through
  // its own operation.
  Services().application.Mode = GameMode::Tutorial;
  God().GoToTrashScreen(1);
}

void HomeScreenController::Quit() { Application::AskToQuit(); }

}  // namespace warfleet::screens
