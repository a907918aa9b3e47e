// How a battle ends: it is noticed, frozen, written down, and left.
#pragma once

#include "battle/scene/i_battle_scene.h"

namespace warfleet {
class IDeferrer;
class ISceneNavigator;
class ITime;
}  // namespace warfleet
namespace warfleet::data {
class ApplicationModel;
}

namespace warfleet::battle {

class DestructionStatistics;
class ICruiserDestroyedMonitor;
class ITargetIndicator;
class IUIManager;
class NavigationPermitterManager;

// Records the result and moves on, each once: whatever else ends the same battle comes too late.
class BattleCompletionHandler final : public IBattleCompletionHandler {
 public:
  BattleCompletionHandler(data::ApplicationModel& applicationModel, ISceneNavigator& sceneNavigator, ITime& time)
      : _applicationModel(applicationModel), _sceneNavigator(sceneNavigator), _time(time) {}
  const Event<>& BattleCompleted() const override { return _battleCompleted; }
  bool IsDecided() const override { return _wasVictory.has_value(); }
  void Decide(bool wasVictory, int64_t destructionScore, const data::Downfall& downfall) override;
  void RememberCruisers(const ICruiser& mine, const ICruiser& theirs) override;
  void CompleteBattle(bool wasVictory, bool retryLevel) override;
  void CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) override;

 private:
  data::ApplicationModel& _applicationModel;
  ISceneNavigator& _sceneNavigator;
  ITime& _time;
  std::optional<bool> _wasVictory;
  bool _isCompleted = false;
  Event<> _battleCompleted;
};

// What the end of a battle has to quieten.
struct GameEndArgs {
  ICruiser& playerCruiser;
  ICruiser& enemyCruiser;
  IArtificialIntelligence& ai;
  IBattleCompletionHandler& battleCompletionHandler;
  IDeferrer& deferrer;  // of game time
  ICruiserDeathCameraFocuser& cameraFocuser;
  NavigationPermitterManager& navigation;
  IUIManager& uiManager;
  ITargetIndicator& targetIndicator;
  IWindManager& windManager;
  IBuildingCategoryPermitter& buildingCategoryPermitter;
  IToggleButtonGroup& speedButtonGroup;
};

// The loser's fleet goes down with it, the victor's stands still; between two players it follows a little later.
constexpr float VictorsFleetStaysForS = 5;
void FreezeBattlefield(ICruiser& winner, const ICruiser& loser);

// Remembers who has harmed a cruiser by how much: whoever looked elsewhere hears of it in the end.
class WorstEnemy final : public Listener {
 public:
  explicit WorstEnemy(const ICruiser& cruiser);
  data::Downfall GetDownfall();  // when it has sunk

 private:
  void Remember(const ITarget* source);
  void FindWhatIsLate();
  struct Enemy {
    std::string name, kind;
    float damage = 0;
  };
  const ICruiser& _cruiser;
  std::vector<Enemy> _enemies;
  float _health;  // before the next blow
  struct Defence {
    bool stands = false;
    const IBuilding* late = nullptr;  // it waits for builders
  };
  Defence _againstShips, _againstAircraft;
  const IBuilding* _lateForRepairs = nullptr;
};

class GameEndHandler final : public TaskOwner {
 public:
  explicit GameEndHandler(const GameEndArgs& args) : _args(args), _worstEnemy(args.playerCruiser) {}
  // Then the player has some seconds to watch.
  void HandleCruiserDestroyed(bool wasPlayerVictory, int64_t destructionScore);
  void HandleGameEnd();

 private:
  const GameEndArgs _args;
  WorstEnemy _worstEnemy;
  bool _handledCruiserDeath = false;
};

// Hears of a sunken cruiser, or of a battle that was left.
class GameEndMonitor final : public Listener {
 public:
  GameEndMonitor(ICruiserDestroyedMonitor& cruiserDestroyedMonitor, IBattleCompletionHandler& battleCompletionHandler,
                 GameEndHandler& gameEndHandler, const DestructionStatistics& statistics);
  const Event<>& GameEnded() const { return _gameEnded; }  // also a second time, when the battle is left

 private:
  Event<> _gameEnded;
};

}  // namespace warfleet::battle
