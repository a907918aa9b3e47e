// Sets up the battle scene, in every mode but that of two players, and hands it to the player. Afterwards the battle runs by
// itself until the game-end monitor ends it.
#pragma once

#include "battle/battle.h"
#include "battle/scene/ui_manager.h"
#include "engine/task.h"

namespace warfleet::battle {

class BattleSceneHelper;
class GameEndMonitor;
class Hud;
class IArtificialIntelligence;

class BattleSceneGod final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override { SetUp(); }
  void OnQuit() override;

  // For the developers' cheat panel.
  void ToggleEnemyGodMode(bool isGodMode);

  Battle& GetBattle() const { return *_battle; }

  // When the scene is opened by itself: the level, or below 1 the side quest.
  int defaultLevel = 1;
  int defaultSideQuest = 0;
  bool isTutorial = false;

 private:
  Task<> SetUp();

  Hud* _hud = nullptr;
  UIManagerPermissions _uiManagerPermissions;
  std::unique_ptr<BattleSceneHelper> _helper;
  std::unique_ptr<Battle> _battle;
  IArtificialIntelligence* _ai = nullptr;
  GameEndMonitor* _gameEndMonitor = nullptr;
};

}  // namespace warfleet::battle
