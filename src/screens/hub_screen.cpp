#include "screens/hub_screen.h"

#include <cstdlib>
#include <filesystem>

#include "core/i_sound_players.h"
#include "core/services.h"
#include "data/content/static_sound_keys.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/online_start.h"
#include "engine/base/device.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/sdk.h"
#include "screens/arena_panel.h"
#include "ui/buttons.h"
#include "ui/message_box.h"

namespace warfleet::screens {

static const RegisterComponents<BattleHubScreensController, BattlePanelScreenController> registered;

void BattlePanelScreenController::AddFields(Fields& fields) {
  fields.Add("nextCaptain", nextCaptain).Child("All/Ways/Continue/Picture");
  fields.Add("continueTitle", continueTitle).Child("All/Ways/Continue/Title");
  fields.Add("continueSubtitle", continueSubtitle).Child("All/Ways/Continue/Text");
  fields.Add("levelsSubtitle", levelsSubtitle).Child("All/Ways/Levels/Text");
  fields.Add("levelsMark", levelsMark).Child("All/Ways/Levels/New");
  fields.Add("onlineSubtitle", onlineSubtitle).Child("All/Ways/Online/Text");
  fields.Add("serverStatusPanel", serverStatusPanel).Child("All/Ways/Online/Closed");
  fields.Add("howFriendsMeet", howFriendsMeet).Child("All/Ways/Online/Friends");
}

void BattlePanelScreenController::OnInitialise() {
  Listen(Services().application.Online().Matches().ValueChanged(), [this] { ShowMatches(); });
  IAuthentication& authentication = *warfleet::Services::Current().authentication;
  Listen(authentication.SignedIn(), [this] { ShowMatches(); });
  Listen(authentication.SignedOut(), [this] { ShowMatches(); });
  ShowMatches();
}

// Returns the state of the online service, corrected for direct connections and for players who have signed out. The
// online card displays this state, and GotoPvPMode acts on it.
data::MatchService BattlePanelScreenController::Matches() const {
  using enum data::MatchService;
  const data::MatchService matches = Services().application.Online().Matches().Value();
  const bool canMeetPlayers = ArenaSelectPanelScreenController::CanMeetPlayers(Services().data);
  if ((matches == Offline || matches == Untrusted) && canMeetPlayers) return Available;  // through a direct connection
  if (matches == Available && !canMeetPlayers) return Offline;  // signed out since the last check
  return matches;
}

static const char* OnlineCardTextKey(data::MatchService matches) {
  switch (matches) {
    case data::MatchService::Available: return "Common/BattleOnline";
    case data::MatchService::UpdateNeeded: return "ScreensScene/UpdateForMatches";
    case data::MatchService::Unavailable: return "Common/CoinBattleDescription";
    case data::MatchService::SignedOut: return "Common/BattleSignedOut";
    case data::MatchService::OpeningAccount: return "Common/BattleOpeningAccount";
    case data::MatchService::Untrusted: return "Common/BattleUntrusted";
    case data::MatchService::Offline: break;
  }
  return "Common/BattleBots";
}

// Shows on the online card who the opponent will be, or why matches aren't available.
void BattlePanelScreenController::ShowMatches() {
  using enum data::MatchService;
  const data::MatchService matches = Matches();
  serverStatusPanel->SetActive(matches == Unavailable || matches == UpdateNeeded);
  // Playing with friends without the service needs a command line, which phones lack.
  howFriendsMeet->SetActive(matches == Offline && !Device::Current().isHandheld);
  onlineSubtitle->SetText(texts::Find(OnlineCardTextKey(matches)));
}

// Checks regularly whether the service is back while the harbour is open.
Task<> BattlePanelScreenController::PollService() {
  constexpr float checkIntervalInS = 10;
  while (true) {
    if (Matches() == data::MatchService::Offline) Services().application.Online().Begin();
    co_await GetScene().RealSeconds(*this, checkIntervalInS);
  }
}

void BattlePanelScreenController::OnPresenting() {
  const int level = data::NextLevelHelper(Services().application).FindNextLevel();
  const data::TrashTalkData& talk = FindTrashTalk(level);
  nextCaptain->SetSprite(talk.EnemySprite());

  const bool isWon = IsCampaignWon();
  const char* const title = isWon ? "ScreensScene/UI/HubScreen/LastBattle" : "ScreensScene/ContinueCampaign";
  const char* const subtitle =
      isWon ? "ScreensScene/UI/HubScreen/SameCaptain" : "ScreensScene/UI/HubScreen/NextCaptain";
  continueTitle->SetText(texts::Find(title));
  continueSubtitle->SetText(texts::Fill(texts::Find(subtitle), {talk.EnemyName}));
  levelsSubtitle->SetText(isWon ? RemainingGoalsText() : texts::Find("ScreensScene/UI/HubScreen/Levels"));

  // Players who always press Continue never open the charts, so this mark points out new side quests.
  const bool areQuestsLeft = isWon && !Services().data.LockedInfo().SideQuestsLeft().empty();
  levelsMark->SetActive(areQuestsLeft || IsSideQuestNew());
}

void BattleHubScreensController::AddFields(Fields& fields) {
  fields.Add("battlePanel", battlePanel).Child("Battle");
  fields.Add("arenaSelectPanel", arenaSelectPanel).Child("Arenas");
  fields.Add("leaderboardPanel", leaderboardPanel).Child("Leaderboard");
  fields.Add("profilePanel", profilePanel).Child("Profile");
  fields.Add("battleHubButton", battleHubButton).Child("Tabs/Harbour");
  fields.Add("leaderboardButton", leaderboardButton).Child("Tabs/Leaderboard");
  fields.Add("profileButton", profileButton).Child("Tabs/Profile");
  fields.Operation("GoToLevelsScreen", [this] {
    Services().application.Mode = GameMode::Campaign;
    God().GoToLevelsScreen();
  });
  fields.Operation("GoToSkirmishScreen", [this] {
    Services().application.Mode = GameMode::Skirmish;
    God().GoToSkirmishScreen();
  });
  fields.Operation("OpenBattleHub", [this] { OpenBattleHub(); });
  fields.Operation("OpenLeaderboard", [this] { OpenLeaderboard(); });
  fields.Operation("OpenProfile", [this] { OpenProfile(); });
  fields.Operation("OpenLoadout", [this] { God().GoToLoadoutScreen(); });
  fields.Operation("OpenShop", [this] { God().GotoShopScreen(); });
  fields.Operation("Continue", [this] { ContinueCampaign(); });
  fields.Operation("GotoCoinBattle", [this] { GotoCoinBattle(); });
  fields.Operation("GotoPvPMode", [this] { GotoPvPMode(); });
  fields.Operation("ShowNews", [this] { ShowNews(); });
  fields.Operation("ShowHowFriendsMeet", [this] { ShowHowFriendsMeet(); });
  fields.Operation("GoHome", [this] { GoHome(); });
}

void BattleHubScreensController::OnInitialise() {
  battlePanel->Initialise(Services());
  arenaSelectPanel->Initialise(Services());
  leaderboardPanel->Initialise(Services());
  profilePanel->Initialise(Services());
}

void BattleHubScreensController::OnPresenting() {
  MarkShipyard(GameObject().Child("Tabs/Loadout"));
  OpenBattleHub();
}

void BattleHubScreensController::OnDismissing() {
  if (_currentScreen) _currentScreen->OnDismissing();
}

void BattleHubScreensController::GoToScreen(ScreenController& destination) {
  battleHubButton->SetIsSelected(&destination == battlePanel || &destination == arenaSelectPanel);
  leaderboardButton->SetIsSelected(&destination == leaderboardPanel);
  profileButton->SetIsSelected(&destination == profilePanel);
  if (&destination != _currentScreen && _currentScreen) {
    _currentScreen->OnDismissing();
    _currentScreen->GameObject().SetActive(false);
    Services().soundPlayer.PlaySound(data::SoundKeys::UI::ScreenChange);
  }
  _currentScreen = &destination;
  destination.GameObject().SetActive(true);
  destination.OnPresenting();
}

// Returns to the first panel or, if that is already open, leaves the harbour.
void BattleHubScreensController::Cancel() {
  if (_currentScreen != battlePanel) return OpenBattleHub();
  God().GoToHomeScreen();
}

// Leaves the harbour from any panel except the choice of an arena, which leads back to the first panel.
void BattleHubScreensController::GoHome() {
  if (_currentScreen == arenaSelectPanel) return OpenBattleHub();
  God().GoToHomeScreen();
}

void BattleHubScreensController::GotoCoinBattle() {
  Leave([this] {
    if (_currentScreen != battlePanel) return;  // the player has switched to another panel
    Services().application.Mode = GameMode::CoinBattle;
    data::GameModel& game = Services().data.GetGameModel();
    const Difficulty difficulty = Services().data.GetSettingsManager().AIDifficulty();
    game.CoinBattle = data::CoinBattleModel{difficulty, game.PlayerLoadout->Hull};
    Services().data.SaveGame();

    // Repeats any completed level except the latest one.
    const int lastLevelToRepeat = std::max(1, game.NumOfLevelsCompleted() - 1);
    const int level = Random::Shared().Int(1, lastLevelToRepeat);
    God().GoToTrashScreen(level);
  });
}

void BattleHubScreensController::ShowCoinBattleDefeat() {
  ui::MessageBoxBig* const box = ui::MessageBoxBig::Current();
  if (!box) return;
  box->ShowMessage(
      texts::Find("ScreensScene/UI/PostBattleScreen/Title/Defeat"),
      DefeatExplanation() + "\n\n" + texts::Find("ScreensScene/UI/HubScreen/CoinBattleLost"),
      [this] {
        Services().application.Mode = GameMode::CoinBattle;
        God().GoToTrashScreen(Services().application.CoinBattleLevel);
      },
      texts::Find("ScreensScene/UI/PostBattleScreen/Retry"));
}

static void ShowPage(const char* title, const char* text, const std::string& part = {}) {
  if (ui::MessageBoxBig* const box = ui::MessageBoxBig::Current())
    box->ShowMessage(texts::Find(title), texts::Fill(texts::Find(text), {part}));
}

// Breaks a long path into lines. A line ends at a slash, so that the names of folders stay whole.
static std::string BreakIntoLines(std::string path) {
  constexpr size_t minLineLength = 40;  // leaves room for the rest of the folder's name
  size_t slash = path.find('/', minLineLength);
  while (slash != std::string::npos) {
    const size_t nextLine = slash + 1;
    path.insert(nextLine, "\n");
    slash = path.find('/', nextLine + minLineLength);
  }
  return path;
}

// Explains why the game doesn't trust the service: its certificate is missing, or is the wrong one.
static void ShowCertificateHelp() {
  const char* const file = std::getenv("WARFLEET_SERVICE_CERTIFICATE");
  if (!file || !*file) return ShowPage("ScreensScene/OfflineOnlySubtitle", "Common/MissingCertificate");
  const std::string path = std::filesystem::absolute(file).string();
  ShowPage("ScreensScene/OfflineOnlySubtitle", "Common/WrongCertificate", BreakIntoLines(path));
}

void BattleHubScreensController::GotoPvPMode() {
  switch (battlePanel->Matches()) {
    case data::MatchService::Available: return GoToScreen(*arenaSelectPanel);
    case data::MatchService::SignedOut: OpenAccount(); return;
    case data::MatchService::OpeningAccount: return;  // the online card already shows this
    case data::MatchService::UpdateNeeded:
      ui::MessageBox::Tell(texts::Find("ScreensScene/UpdateForMatches"));
      return publisher::OrbSDKManager::Instance().Interface().updateApk();  // does nothing on the desktop
    case data::MatchService::Untrusted: return ShowCertificateHelp();
    case data::MatchService::Offline:
    case data::MatchService::Unavailable: return GotoCoinBattle();  // against the computer
  }
}

Task<> BattleHubScreensController::OpenAccount() {
  co_await Services().application.Online().OpenAccount();
  const bool isStillHere = _currentScreen == battlePanel && GameObject().IsActiveInScene();
  if (isStillHere && battlePanel->Matches() == data::MatchService::Available) GoToScreen(*arenaSelectPanel);
}

// Shows the news under a picture of the boat that brings them.
void BattleHubScreensController::ShowNews() {
  ui::MessageBoxBig* const box = ui::MessageBoxBig::Current();
  if (!box) return;
  const auto find = [](const std::string& key) { return texts::Find("ScreensScene/" + key); };
  box->ShowMessage(find("UpdateTitle"), find("UpdateDescription"));
  constexpr float pictureHeight = 200;  // leaves room for the list
  box->ShowPicture(Templates::Load("BattleScene/Buildables/Units/Naval/AttackBoat"), "player", pictureHeight);
  box->ShowItems({{
      {"i-Shop", find("UI/HubScreen/Shop"), find("News/Market")},
      {"i-Cards", find("UI/CardScreen/Title"), find("News/LuckyCards")},
      {"i-Coin", find("UI/HubScreen/CoinBattleTitle"), find("News/CoinBattle")},
  }});
}

// Suggests what works without the service. Players who want a friend as opponent find the commands on a page of their
// own.
void BattleHubScreensController::ShowHowFriendsMeet() {
  ui::MessageBoxBig* const box = ui::MessageBoxBig::Current();
  if (!box) return;
  box->ShowMessage(
      texts::Find("ScreensScene/OfflineOnlySubtitle"), texts::Find("Common/WhileOffline"), [this] { GotoCoinBattle(); },
      texts::Find("ScreensScene/UI/HubScreen/CoinBattleTitle"));
  box->ShowOtherButton(texts::Find("Common/PlayWithFriend"),
                       [] { ShowPage("Common/PlayWithFriend", "Common/HowFriendsMeet"); });
}

}  // namespace warfleet::screens
