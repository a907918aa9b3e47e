// Sets up the battle scene, in every mode but that of two players, and hands it to the player. Afterwards the battle runs by
// itself until the game-end monitor ends it.
#pragma once

#include "battle/battle.h"
#include "battle/scene/ui_manager.h"
#include "engine/task.h"

namespace warfleet {
class AudioSource;
}

namespace warfleet::battle {

class BattleSceneHelper;
class CameraInitialiser;
class CloudInitialiser;
class GameEndMonitor;
class Hud;
class MainMenuManager;
class TargetIndicatorController;
class IArtificialIntelligence;
class IWindManager;
class LayeredMusicPlayer;
class NavigationButtonsPanel;
struct NavigationPermitters;
class SpecificSlotsFilter;
struct BattlePlace;
struct CameraComponents;

// What the tutorial shows, permits and presses.
struct TutorialParts {
  Battle& battle;
  Hud& hud;
  MainMenuManager& menu;
  const CameraComponents& camera;
  NavigationPermitters& navigation;
  NavigationButtonsPanel& navigationButtons;
  IUIManager& uiManager;
  UIManagerPermissions& uiManagerPermissions;
  SpecificSlotsFilter& slotPermitter;
};

class BattleSceneGod final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override { SetUp(); }
  void OnQuit() override;

  // For the developers' cheat panel.
  void ToggleEnemyGodMode(bool isGodMode);

  Battle& GetBattle() const { return *_battle; }
  const Event<TutorialParts>& TutorialBegins() const { return _tutorialBegins; }

  // When the scene is opened by itself: the level, or below 1 the side quest.
  int defaultLevel = 1;
  int defaultSideQuest = 0;
  bool isTutorial = false;

 private:
  Task<> SetUp();
  void ShowSky(const BattlePlace& place);
  IWindManager& StartWind(const CameraComponents& camera);

  Hud* _hud = nullptr;
  MainMenuManager* _menu = nullptr;
  TargetIndicatorController* _targetIndicator = nullptr;
  UIManagerPermissions _uiManagerPermissions;
  Event<TutorialParts> _tutorialBegins;
  CameraInitialiser* _camera = nullptr;
  NavigationButtonsPanel* _navigationButtons = nullptr;
  CloudInitialiser* _sky = nullptr;
  LayeredMusicPlayer* _music = nullptr;
  AudioSource* _wind = nullptr;
  std::unique_ptr<BattleSceneHelper> _helper;
  std::unique_ptr<Battle> _battle;
  IArtificialIntelligence* _ai = nullptr;
  GameEndMonitor* _gameEndMonitor = nullptr;
};

}  // namespace warfleet::battle
