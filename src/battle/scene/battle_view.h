// Shows a battle to whoever holds this device: camera, display, sky, sounds and keys. It neither chooses the battle nor
// settles what its end is worth: that does whoever sets it up.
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
class IWindManager;
class LayeredMusicPlayer;
class MainMenuManager;
class NavigationButtonsPanel;
class SpecificSlotsFilter;
class TargetIndicatorController;
struct BattlePlace;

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

class BattleView final : public Component {
 public:
  struct Args {
    const BattlePlace& place;
    data::DataProvider& data;              // settings, keys, and the order of the build menu
    IBattleCompletionHandler& completion;  // when the battle has ended, or is left by the menu
    IArtificialIntelligence& ai;           // ends with the battle
    const DestructionStatistics& statistics;
    bool givesHints = false;
  };
  void AddFields(Fields& fields) override;
  // First what the battle asks of its display, then the battle itself.
  void Prepare(BattleSetup& setup, ISettingsManager& settingsManager);
  void Show(Battle& battle, const Args& args);
  TutorialParts PartsForTutorial();
  UIManager& GetUIManager() const { return *_uiManager; }
  IBroadcastingFilter& NavigationButtonsFilter() { return _navigation.NavigationButtonsFilter; }

 private:
  void ShowSky(const BattlePlace& place);
  IWindManager& StartWind();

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
  SpecificSlotsFilter* _slotPermitter = nullptr;  // only in the tutorial
  NavigationPermitters _navigation;
  std::optional<CameraComponents> _camera;
};

}  // namespace warfleet::battle
