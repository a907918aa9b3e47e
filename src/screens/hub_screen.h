// The harbour: every way into battle, and on its other panels who the player is and who is better.
#pragma once

#include <vector>

#include "engine/base/task.h"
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

// One of its panels: what leads into battle, and who waits there.
class BattlePanelScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { LookForService(); }
  void OnPresenting() override;
  data::MatchService Matches() const;

 protected:
  void OnInitialise() override;

 private:
  void ShowMatches();
  Task<> LookForService();
  ui::Image* nextCaptain = nullptr;
  ui::Text *continueTitle = nullptr, *continueSubtitle = nullptr, *levelsSubtitle = nullptr, *onlineSubtitle = nullptr;
  SceneObject* levelsMark = nullptr;         // something is left there
  SceneObject* serverStatusPanel = nullptr;  // nobody can be met there now
  SceneObject* howFriendsMeet = nullptr;     // but without a service they can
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

  void Continue();
  void GotoCoinBattle();        // against the computer, in a harbour that was won before, for coins
  void TellOfLostCoinBattle();  // and why, with another try
  void GotoPvPMode();           // against another player, or against the computer while nobody can be found
  void ShowNews();
  void ShowHowFriendsMeet();  // without a service

 protected:
  void OnInitialise() override;

 private:
  // Panels are screens within this one, each with its tab.
  void GoToScreen(ScreenController& destination);

  Task<> OpenAccount();  // and on to the arenas

  BattlePanelScreenController* battlePanel = nullptr;
  ScreenController *arenaSelectPanel = nullptr, *leaderboardPanel = nullptr, *profilePanel = nullptr;
  ui::CanvasGroupButton *battleHubButton = nullptr, *leaderboardButton = nullptr, *profileButton = nullptr;
  ScreenController* _currentScreen = nullptr;
};

}  // namespace warfleet::screens
