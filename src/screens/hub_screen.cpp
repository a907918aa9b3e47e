#include "screens/hub_screen.h"

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "engine/fields.h"
#include "engine/random.h"
#include "engine/scene.h"
#include "engine/texts.h"
#include "engine/ui/graphics.h"
#include "ui/destruction_ranker.h"

namespace warfleet::screens {

static const RegisterComponents<BattleHubScreensController> registered;

void BattleHubScreensController::AddFields(Fields& fields) {
  fields.Add("playerName", playerName).Child("Player/Name");
  fields.Add("coins", coins).Child("Player/Coins/Number");
  fields.Add("credits", credits).Child("Player/Credits/Number");
  fields.Add("ranker", ranker).Child("Player/Rank");
  const auto go = [&](const char* name, GameMode mode, void (IScreensSceneGod::*where)()) {
    fields.Operation(name, [this, mode, where] {
      Services().application.Mode = mode;
      (God().*where)();
    });
  };
  go("GoToLevelsScreen", GameMode::Campaign, &IScreensSceneGod::GoToLevelsScreen);
  go("GoToSkirmishScreen", GameMode::Skirmish, &IScreensSceneGod::GoToSkirmishScreen);
  fields.Operation("Continue", [this] { Continue(); });
  fields.Operation("GotoCoinBattle", [this] { GotoCoinBattle(); });
  fields.Operation("GotoPvPMode", [this] { GotoPvPMode(); });
  fields.Operation("OpenLoadout", [this] { God().GoToLoadoutScreen(); });
  fields.Operation("OpenShop", [this] { God().GotoShopScreen(); });
  fields.Operation("GoHome", [this] { Cancel(); });
}

void BattleHubScreensController::OnPresenting() {
  _isLeaving = false;
  const data::GameModel& game = Services().data.GetGameModel();
  playerName->SetText(game.PlayerName);
  coins->SetText(texts::Grouped(game.Coins));
  credits->SetText(texts::Grouped(game.Credits));
  ranker->DisplayRank(game.LifetimeDestructionScore);
}

void BattleHubScreensController::Continue() {
  Services().application.Mode = GameMode::Campaign;
  God().GoToTrashScreen(Services().data.GetGameModel().LastBattleResult ? data::NextLevelHelper(Services().application).FindNextLevel() : 1);
}

void BattleHubScreensController::GotoCoinBattle() {
  constexpr float delayInS = 0.5f;
  if (std::exchange(_isLeaving, true)) return;
  Services().application.Mode = GameMode::CoinBattle;
  GetScene().DeferReal(*this, delayInS, [this] {
    data::GameModel& game = Services().data.GetGameModel();
    game.CoinBattle = data::CoinBattleModel{Services().data.GetSettingsManager().AIDifficulty(), game.PlayerLoadout->Hull};
    Services().data.SaveGame();
    God().GoToTrashScreen(Random::Shared().Int(1, std::max(1, game.NumOfLevelsCompleted() - 1)));
  });
}

// Without a service that brings players together, the computer stands in for the other one.
void BattleHubScreensController::GotoPvPMode() { GotoCoinBattle(); }

}  // namespace warfleet::screens
