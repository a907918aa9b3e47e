// Detects the end of a battle, freezes the fleets, records the result and leaves the scene.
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

// Records the result and leaves the scene, each only once. Later attempts to end the same battle are ignored.
class BattleCompletionHandler final : public IBattleCompletionHandler {
 public:
  BattleCompletionHandler(data::ApplicationModel& applicationModel, ISceneNavigator& sceneNavigator, ITime& time)
      : _applicationModel(applicationModel), _sceneNavigator(sceneNavigator), _time(time) {}
  const Event<>& BattleCompleted() const override { return _battleCompleted; }
  bool IsDecided() const override { return _wasVictory.has_value(); }
  void Decide(bool wasVictory, int64_t destructionScore, const data::Downfall& downfall) override;
  void RememberCruisers(const ICruiser& mine, const ICruiser& theirs) override;
  void CompleteBattle(bool wasVictory, bool retryLevel) override { CompleteBattle(wasVictory, retryLevel, 0); }
  void CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) override;

 private:
  void LeaveScene(bool retryLevel);

  data::ApplicationModel& _applicationModel;
  ISceneNavigator& _sceneNavigator;
  ITime& _time;
  std::optional<bool> _wasVictory;
  bool _isCompleted = false;
  Event<> _battleCompleted;
};

// Everything that has to stop or react when a battle ends.
struct GameEndArgs {
  ICruiser& playerCruiser;
  ICruiser& enemyCruiser;
  IArtificialIntelligence& ai;
  IBattleCompletionHandler& battleCompletionHandler;
  IDeferrer& deferrer;  // runs in game time
  ICruiserDeathCameraFocuser& cameraFocuser;
  NavigationPermitterManager& navigation;
  IUIManager& uiManager;
  ITargetIndicator& targetIndicator;
  IWindManager& windManager;
  IBuildingCategoryPermitter& buildingCategoryPermitter;
  IToggleButtonGroup& speedButtonGroup;
};

constexpr float VictorsFleetStaysForS = 5;
// Destroys the loser's fleet and stops the winner's. In a match, the winner's fleet is also destroyed, after
// VictorsFleetStaysForS seconds.
void FreezeBattlefield(ICruiser& winner, const ICruiser& loser);

// Adds up how much damage each enemy has done to a cruiser, so that the player learns after a defeat what caused it.
class WorstEnemy final : public Listener {
 public:
  explicit WorstEnemy(const ICruiser& cruiser);
  data::Downfall GetDownfall();  // only valid once the cruiser has sunk

 private:
  void Remember(const ITarget* source);
  void NoteLateBuildings();
  bool IsLate(const IBuilding& building) const;
  const IBuilding* FindLateBuilding(const std::string& kindOfEnemy) const;
  struct Enemy {
    std::string name, kind;
    float damage = 0;
  };
  const ICruiser& _cruiser;
  std::vector<Enemy> _enemies;
  float _health;  // the cruiser's health before the next hit
  struct Defence {
    bool stands = false;
    const IBuilding* late = nullptr;  // a defence that is still waiting for builders, or null
  };
  const Defence* DefenceAgainst(const std::string& kindOfEnemy) const;  // null: no kind of building defends against it
  Defence* DefenceOf(const IBuilding& building);                        // null if the building isn't a defence
  Defence _againstShips, _againstAircraft;
  const IBuilding* _lateForRepairs = nullptr;
};

class GameEndHandler final : public TaskOwner {
 public:
  explicit GameEndHandler(const GameEndArgs& args) : _args(args), _worstEnemy(args.playerCruiser) {}
  // Leaves the scene after a few seconds, so that the player can watch the end.
  void HandleCruiserDestroyed(bool wasPlayerVictory, int64_t destructionScore);
  void HandleGameEnd();

 private:
  const GameEndArgs _args;
  WorstEnemy _worstEnemy;
  bool _handledCruiserDeath = false;
};

// Reacts when a cruiser sinks or the player leaves the battle.
class GameEndMonitor final : public Listener {
 public:
  GameEndMonitor(ICruiserDestroyedMonitor& cruiserDestroyedMonitor, IBattleCompletionHandler& battleCompletionHandler,
                 GameEndHandler& gameEndHandler, const DestructionStatistics& statistics);
  // Raised when a cruiser sinks, and again when the scene is left, so listeners must expect it twice.
  const Event<>& GameEnded() const { return _gameEnded; }

 private:
  Event<> _gameEnded;
};

}  // namespace warfleet::battle
