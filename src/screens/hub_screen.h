// The battle hub: who the player is, what he owns, and all ways into battle.
#pragma once

#include "screens/screen_controller.h"

namespace warfleet::ui {
class DestructionRanker;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

class BattleHubScreensController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override { God().GoToHomeScreen(); }

  void Continue();
  void GotoCoinBattle();  // against the computer, in a harbour that was won before, for coins
  void GotoPvPMode();

 private:
  ui::Text *playerName = nullptr, *coins = nullptr, *credits = nullptr;
  ui::DestructionRanker* ranker = nullptr;
  bool _isLeaving = false;
};

}  // namespace warfleet::screens
