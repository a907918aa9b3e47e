#include "battle/scene/game_end.h"

#include "battle/buildables/i_unit.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/user_target.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/destruction_statistics.h"
#include "core/deferrers.h"
#include "core/i_scene_navigator.h"
#include "core/i_sound_players.h"
#include "core/time.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/log.h"
#include "engine/scene.h"

namespace warfleet::battle {

bool BattleCompletionHandler::Begin(bool wasVictory) {
  if (std::exchange(_isCompleted, true)) return false;
  _battleCompleted.Raise();
  data::GameModel& game = _applicationModel.GetDataProvider().GetGameModel();
  switch (_applicationModel.Mode) {
    case GameMode::Campaign: game.LastBattleResult = data::BattleResult{_applicationModel.SelectedLevel(), wasVictory}; break;
    case GameMode::SideQuest: game.LastBattleResult = data::BattleResult{_applicationModel.SelectedSideQuestID(), wasVictory}; break;
    case GameMode::Skirmish:
    case GameMode::CoinBattle: _applicationModel.UserWonSkirmish = wasVictory; break;
    default: break;
  }
  _applicationModel.ShowPostBattleScreen = _applicationModel.Mode != GameMode::CoinBattle;
  return true;
}

void BattleCompletionHandler::Leave(const std::string& nextScene) {
  _time.SetTimeScale(1);
  _sceneNavigator.GoToScene(nextScene, true);
}

void BattleCompletionHandler::CompleteBattle(bool wasVictory, bool retryLevel) {
  if (!Begin(wasVictory)) return;
  _applicationModel.GetDataProvider().SaveGame();
  Leave(retryLevel ? "BattleScene" : "ScreensScene");
}

void BattleCompletionHandler::CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) {
  if (!Begin(wasVictory)) return;
  if (wasVictory && !retryLevel) {
    data::GameModel& game = _applicationModel.GetDataProvider().GetGameModel();
    game.LifetimeDestructionScore += destructionScore;
    game.BestDestructionScore = std::max(game.BestDestructionScore, destructionScore);
  }
  // A defeat is written down as well: a game that ends in the menus must not forget it.
  _applicationModel.GetDataProvider().SaveGame();
  Leave(retryLevel ? "BattleScene" : wasVictory ? "DestructionScene" : "ScreensScene");
}

void GameEndHandler::HandleCruiserDestroyed(bool wasPlayerVictory, int64_t destructionScore) {
  _handledCruiserDeath = true;
  ICruiser& winner = wasPlayerVictory ? _args.playerCruiser : _args.enemyCruiser;
  ICruiser& loser = wasPlayerVictory ? _args.enemyCruiser : _args.playerCruiser;

  for (const SceneObject* root : loser.GameObject().GetScene().Roots()) {
    for (SmartMissileController* missile : root->FindAllBelow<SmartMissileController>()) missile->SetEnabled(false);
  }
  _args.playerCruiser.FactoryProvider().Sound().PrioritisedSoundPlayer().SetEnabled(false);
  _args.ai.DisposeManagedState();
  winner.MakeInvincible();
  _args.navigationPermitter.SetIsMatch(false);
  _args.cameraFocuser.FocusOnLosingCruiser(loser);

  for (IBuilding* building : std::vector(loser.BuildingMonitor().AliveBuildings())) {
    if (!building->IsDestroyed()) building->Destroy();
  }
  for (IUnit* unit : std::vector(loser.UnitMonitor().AliveUnits())) {
    if (!unit->IsDestroyed()) unit->Destroy();
  }
  for (IUnit* unit : winner.UnitMonitor().AliveUnits()) {
    if (IShip* const ship = dynamic_cast<IShip*>(unit)) {
      ship->DisableMovement();
      ship->StopMoving();
    }
  }

  _args.uiManager.HideCurrentlyShownMenu();
  _args.uiManager.HideItemDetails();
  _args.targetIndicator.Hide();
  _args.windManager.Stop();
  _args.buildingCategoryPermitter.AllowNoCategories();
  _args.speedButtonGroup.SelectDefaultButton();

  constexpr float postGameWaitTimeInS = 10;
  _args.deferrer.Defer(
      [&handler = _args.battleCompletionHandler, wasPlayerVictory, destructionScore] {
        handler.CompleteBattle(wasPlayerVictory, false, destructionScore);
      },
      postGameWaitTimeInS);
}

void GameEndHandler::HandleGameEnd() {
  if (!_handledCruiserDeath) _args.ai.DisposeManagedState();
  _args.windManager.DisposeManagedState();
}

GameEndMonitor::GameEndMonitor(ICruiserDestroyedMonitor& cruiserDestroyedMonitor, IBattleCompletionHandler& battleCompletionHandler,
                               GameEndHandler& gameEndHandler, const DestructionStatistics& statistics) {
  Listen(cruiserDestroyedMonitor.CruiserDestroyed(), [this, &gameEndHandler, &statistics](const CruiserDestroyedEventArgs& args) {
    gameEndHandler.HandleCruiserDestroyed(args.WasPlayerVictory, statistics.TotalScore());
    _gameEnded.Raise();
  });
  Listen(battleCompletionHandler.BattleCompleted(), [this, &gameEndHandler] {
    StopListening();
    gameEndHandler.HandleGameEnd();
    _gameEnded.Raise();
  });
}

}  // namespace warfleet::battle
