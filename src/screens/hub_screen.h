// The harbour screen: the types of battle, the choice of an arena, the leaderboard, and the player's profile.
#pragma once

#include "screens/screen_controller.h"

namespace warfleet::ui {
class CanvasGroupButton;
class Image;
class Text;
}  // namespace warfleet::ui

namespace warfleet::data {
enum class MatchService;
}

namespace warfleet::screens {

// The panel from which the player starts battles. Shows the next opponent.
class BattlePanelScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { PollService(); }
  void OnPresenting() override;
  data::MatchService Matches() const;

 protected:
  void OnInitialise() override;

 private:
  void ShowMatches();
  Task<> PollService();
  ui::Image* nextCaptain = nullptr;
  ui::Text *continueTitle = nullptr, *continueSubtitle = nullptr, *levelsSubtitle = nullptr, *onlineSubtitle = nullptr;
  SceneObject* levelsMark = nullptr;         // visible if side quests are new or, after the campaign, not won yet
  SceneObject* serverStatusPanel = nullptr;  // lock on the online card, if matches are closed or need an update
  SceneObject* howFriendsMeet = nullptr;     // button that explains how to play with friends without the service
};

class BattleHubScreensController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void OnDismissing() override;
  void Cancel() override;

  void OpenBattleHub() { GoToScreen(*battlePanel); }
  void OpenLeaderboard() { GoToScreen(*leaderboardPanel); }
  void OpenProfile() { GoToScreen(*profilePanel); }

  void GotoCoinBattle();        // starts a battle for coins against the computer, on a completed level
  void ShowCoinBattleDefeat();  // explains the defeat and offers a retry
  void GotoPvPMode();           // opens the choice of an arena, or starts a coin battle if the service is unavailable
  void ShowNews();
  void ShowHowFriendsMeet();  // explains how to play with friends without the service

 protected:
  void OnInitialise() override;

 private:
  // Switches to another panel. Panels are screens within this screen.
  void GoToScreen(ScreenController& destination);
  void GoHome();

  Task<> OpenAccount();  // creates an online account, then shows the panel with the arenas

  BattlePanelScreenController* battlePanel = nullptr;
  ScreenController *arenaSelectPanel = nullptr, *leaderboardPanel = nullptr, *profilePanel = nullptr;
  ui::CanvasGroupButton *battleHubButton = nullptr, *leaderboardButton = nullptr, *profileButton = nullptr;
  ScreenController* _currentScreen = nullptr;
};

}  // namespace warfleet::screens
