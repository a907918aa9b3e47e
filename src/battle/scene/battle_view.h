// Presents a battle to the local player: camera, display, sky, sounds and hotkeys. The component that sets up the scene
// chooses the battle and records its result.
#pragma once

#include "battle/battle.h"
#include "battle/scene/ui_manager.h"

namespace warfleet {
class AudioSource;
}
namespace warfleet::data {
class DataProvider;
}

namespace warfleet::battle {

class CameraInitialiser;
class CloudInitialiser;
class DestructionStatistics;
class GameEndMonitor;
class Hud;
class IArtificialIntelligence;
class IBattleCompletionHandler;
class IPlayerCruiserFocusHelper;
class IWindManager;
class LayeredMusicPlayer;
class MainMenuManager;
class NavigationButtonsPanel;
class SpecificSlotsFilter;
class TargetIndicatorController;
struct BattlePlace;

// The parts of a battle that the tutorial explains, unlocks or operates.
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

class BattleView final : public Component {
 public:
  struct Args {
    const BattlePlace& place;
    data::DataProvider& data;              // settings, hotkeys, and the order of the build menu
    IBattleCompletionHandler& completion;  // notified when the battle ends or the player leaves through the menu
    IArtificialIntelligence& ai;           // stopped when the battle ends
    const DestructionStatistics& statistics;
    bool givesHints = false;
  };
  void AddFields(Fields& fields) override;
  // Call Prepare before creating the battle, which needs parts of the display, and Show afterwards.
  void Prepare(BattleSetup& setup, ISettingsManager& settings);
  void Show(Battle& battle, const Args& args);
  TutorialParts PartsForTutorial();
  UIManager& GetUIManager() const { return *_uiManager; }
  IBroadcastingFilter& NavigationButtonsFilter() { return _navigation.NavigationButtonsFilter; }

 private:
  bool IsTutorial() const;
  bool IsMatch() const;
  void ConnectNavigationButtons();
  void ShowHud(const Args& args, IPlayerCruiserFocusHelper& focusHelper, NavigationPermitterManager& navigationManager,
               ITime& time);
  void ShowSky(const BattlePlace& place);
  void ShowMenu(const Args& args, NavigationPermitterManager& navigationManager, ITime& time);
  void StartAudio(const Args& args, ITime& time);
  IWindManager& StartWind();
  GameEndMonitor& WatchForEnd(const Args& args, NavigationPermitterManager& navigationManager, IWindManager& wind);
  void ListenToKeys(const Args& args, IPlayerCruiserFocusHelper& focusHelper);

  Hud* _hud = nullptr;
  MainMenuManager* _menu = nullptr;
  TargetIndicatorController* _targetIndicator = nullptr;
  CameraInitialiser* _cameraInitialiser = nullptr;
  NavigationButtonsPanel* _navigationButtons = nullptr;
  CloudInitialiser* _sky = nullptr;
  LayeredMusicPlayer* _music = nullptr;
  AudioSource* _wind = nullptr;

  Battle* _battle = nullptr;
  UIManager* _uiManager = nullptr;
  UIManagerPermissions _uiManagerPermissions;
  SpecificSlotsFilter* _slotPermitter = nullptr;  // null outside the tutorial
  NavigationPermitters _navigation;
  std::optional<CameraComponents> _camera;
};

}  // namespace warfleet::battle
