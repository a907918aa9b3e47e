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

// Both the card and its press go by it.
data::MatchService BattlePanelScreenController::Matches() const {
  using enum data::MatchService;
  const data::MatchService matches = Services().application.Online().Matches().Value();
  const bool canMeetPlayers = ArenaSelectPanelScreenController::CanMeetPlayers(Services().data);
  if ((matches == Offline || matches == Untrusted) && canMeetPlayers) return Available;  // without a service
  if (matches == Available && !canMeetPlayers) return Offline;                           // signed out meanwhile
  return matches;
}

// Who will be the opponent.
void BattlePanelScreenController::ShowMatches() {
  using enum data::MatchService;
  const data::MatchService matches = Matches();
  serverStatusPanel->SetActive(matches == Unavailable || matches == UpdateNeeded);
  howFriendsMeet->SetActive(matches == Offline && !Device::Current().isHandheld);  // a phone has no command line
  onlineSubtitle->SetText(texts::Find(matches == Available        ? "Common/BattleOnline"
                                      : matches == UpdateNeeded   ? "ScreensScene/UpdateForMatches"
                                      : matches == Unavailable    ? "Common/CoinBattleDescription"
                                      : matches == SignedOut      ? "Common/BattleSignedOut"
                                      : matches == OpeningAccount ? "Common/BattleOpeningAccount"
                                      : matches == Untrusted      ? "Common/BattleUntrusted"
                                                                  : "Common/BattleBots"));
}

// It may be back, also while the player stands here.
Task<> BattlePanelScreenController::LookForService() {
  constexpr float betweenLooksInS = 10;
  while (true) {
    if (Matches() == data::MatchService::Offline) Services().application.Online().Begin();
    co_await GetScene().RealSeconds(*this, betweenLooksInS);
  }
}

void BattlePanelScreenController::OnPresenting() {
  const int level = data::NextLevelHelper(Services().application).FindNextLevel();
  const data::TrashTalkData& talk = TalkBefore(level);
  nextCaptain->SetSprite(talk.EnemySprite());
  continueTitle->SetText(
      texts::Find(IsCampaignWon() ? "ScreensScene/UI/HubScreen/LastBattle" : "ScreensScene/ContinueCampaign"));
  continueSubtitle->SetText(texts::Fill(
      texts::Find(IsCampaignWon() ? "ScreensScene/UI/HubScreen/SameCaptain" : "ScreensScene/UI/HubScreen/NextCaptain"),
      {talk.EnemyName}));
  levelsSubtitle->SetText(IsCampaignWon() ? WhatIsLeft() : texts::Find("ScreensScene/UI/HubScreen/Levels"));
  // Whoever goes on from battle to battle passes no chart on which somebody new waits.
  levelsMark->SetActive(IsSideQuestNew() ||
                        (IsCampaignWon() && !Services().data.LockedInfo().SideQuestsLeft().empty()));
}

void BattleHubScreensController::AddFields(Fields& fields) {
  fields.Add("battlePanel", battlePanel).Child("Battle");
  fields.Add("arenaSelectPanel", arenaSelectPanel).Child("Arenas");
  fields.Add("leaderboardPanel", leaderboardPanel).Child("Leaderboard");
  fields.Add("profilePanel", profilePanel).Child("Profile");
  fields.Add("battleHubButton", battleHubButton).Child("Tabs/Harbour");
  fields.Add("leaderboardButton", leaderboardButton).Child("Tabs/Leaderboard");
  fields.Add("profileButton", profileButton).Child("Tabs/Profile");
  const auto go = [&](const char* name, GameMode mode, void (IScreensSceneGod::*where)()) {
    fields.Operation(name, [this, mode, where] {
      Services().application.Mode = mode;
      (God().*where)();
    });
  };
  go("GoToLevelsScreen", GameMode::Campaign, &IScreensSceneGod::GoToLevelsScreen);
  go("GoToSkirmishScreen", GameMode::Skirmish, &IScreensSceneGod::GoToSkirmishScreen);
  fields.Operation("OpenBattleHub", [this] { OpenBattleHub(); });
  fields.Operation("OpenLeaderboard", [this] { OpenLeaderboard(); });
  fields.Operation("OpenProfile", [this] { OpenProfile(); });
  fields.Operation("OpenLoadout", [this] { God().GoToLoadoutScreen(); });
  fields.Operation("OpenShop", [this] { God().GotoShopScreen(); });
  fields.Operation("Continue", [this] { Continue(); });
  fields.Operation("GotoCoinBattle", [this] { GotoCoinBattle(); });
  fields.Operation("GotoPvPMode", [this] { GotoPvPMode(); });
  fields.Operation("ShowNews", [this] { ShowNews(); });
  fields.Operation("ShowHowFriendsMeet", [this] { ShowHowFriendsMeet(); });
  fields.Operation("GoHome", [this] { _currentScreen == arenaSelectPanel ? OpenBattleHub() : God().GoToHomeScreen(); });
}

void BattleHubScreensController::OnInitialise() {
  for (ScreenController* const panel :
       std::initializer_list<ScreenController*>{battlePanel, arenaSelectPanel, leaderboardPanel, profilePanel})
    panel->Initialise(Services());
}

void BattleHubScreensController::OnPresenting() { OpenBattleHub(); }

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

// From another panel the way leads over the first one.
void BattleHubScreensController::Cancel() {
  if (_currentScreen != battlePanel) return OpenBattleHub();
  God().GoToHomeScreen();
}

void BattleHubScreensController::Continue() {
  Services().application.Mode = GameMode::Campaign;
  God().GoToTrashScreen(data::NextLevelHelper(Services().application).FindNextLevel());
}

void BattleHubScreensController::GotoCoinBattle() {
  Leave([this] {
    if (_currentScreen != battlePanel) return;  // the player has gone elsewhere
    Services().application.Mode = GameMode::CoinBattle;
    data::GameModel& game = Services().data.GetGameModel();
    game.CoinBattle =
        data::CoinBattleModel{Services().data.GetSettingsManager().AIDifficulty(), game.PlayerLoadout->Hull};
    Services().data.SaveGame();
    God().GoToTrashScreen(Random::Shared().Int(1, std::max(1, game.NumOfLevelsCompleted() - 1)));
  });
}

void BattleHubScreensController::TellOfLostCoinBattle() {
  ui::MessageBoxBig* const box = ui::MessageBoxBig::Current();
  if (!box) return;
  box->ShowMessage(
      texts::Find("ScreensScene/UI/PostBattleScreen/Title/Defeat"),
      WordsOnDefeat() + "\n\n" + texts::Find("ScreensScene/UI/HubScreen/CoinBattleLost"),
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

void BattleHubScreensController::GotoPvPMode() {
  switch (battlePanel->Matches()) {
    case data::MatchService::Available: return GoToScreen(*arenaSelectPanel);
    case data::MatchService::SignedOut: OpenAccount(); return;
    case data::MatchService::OpeningAccount: return;  // its card says so
    case data::MatchService::UpdateNeeded:
      ui::MessageBox::Tell(texts::Find("ScreensScene/UpdateForMatches"));
      return publisher::OrbSDKManager::Instance().Interface().updateApk();  // where the channel brings newer versions
    case data::MatchService::Untrusted: {
      const char* const file = std::getenv("WARFLEET_SERVICE_CERTIFICATE");
      if (!file || !*file) return ShowPage("ScreensScene/OfflineOnlySubtitle", "Common/MissingCertificate");
      std::string path = std::filesystem::absolute(file).string();
      constexpr size_t enough = 40;  // for a line of the page; the next folder still fits into it
      for (size_t i = enough; (i = path.find('/', i)) != std::string::npos; i += enough) path.insert(++i, "\n");
      return ShowPage("ScreensScene/OfflineOnlySubtitle", "Common/WrongCertificate", path);
    }
    case data::MatchService::Offline:
    case data::MatchService::Unavailable: return GotoCoinBattle();
  }
}

Task<> BattleHubScreensController::OpenAccount() {
  co_await Services().application.Online().OpenAccount();
  const bool isStillHere = _currentScreen == battlePanel && GameObject().IsActiveInScene();
  if (isStillHere && battlePanel->Matches() == data::MatchService::Available) GoToScreen(*arenaSelectPanel);
}

void BattleHubScreensController::ShowNews() { ShowPage("ScreensScene/UpdateTitle", "ScreensScene/UpdateDescription"); }
void BattleHubScreensController::ShowHowFriendsMeet() {
  ShowPage("ScreensScene/OfflineOnlySubtitle", "Common/HowFriendsMeet");
}

}  // namespace warfleet::screens
