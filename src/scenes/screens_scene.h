// The scene of all menus. It begins with the screen that fits how the player arrived.
#pragma once

#include <memory>

#include "battle/scene/music.h"
#include "core/fetchers.h"
#include "core/sound_players.h"
#include "engine/base/task.h"
#include "screens/screen_controller.h"

namespace warfleet::scenes {

class ScreensSceneGod : public Component, public screens::IScreensSceneGod {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override { Open(); }
  void ShowFrame(float deltaTime) override;
  void OnQuit() override;
  void OnRemoved() override;

  void GoToHomeScreen() override { GoToScreen(homeScreen); }
  void GoBack() override;
  void GoToLevelsScreen() override { GoToScreen(levelsScreen); }
  void GoToLoadoutScreen() override { GoToScreen(loadoutScreen); }
  void GotoHubScreen() override { GoToScreen(hubScreen ? hubScreen : homeScreen); }
  void GoToSettingsScreen() override { GoToScreen(settingsScreen); }
  void GoToChooseDifficultyScreen() override { GoToScreen(chooseDifficultyScreen); }
  void GoToSkirmishScreen() override { GoToScreen(skirmishScreen); }
  void GoToTrashScreen(int levelNum) override;
  void GoStraightToTrashScreen(int levelNum) override;
  void GoToSideQuestTrashScreen(int sideQuestID, int firstLevelOfStage) override;
  void GotoShopScreen() override { GoToScreen(shopPanelScreen); }
  void GoToBodykitsShop(const data::HullKey& hull) override;
  void LoadBattleScene() override;
  void LoadBattleSceneSideQuest(int sideQuestID) override;
  void LoadCreditsScene() override;
  void LoadCutsceneScene() override;
  void LoadPvPBattleScene() override;
  std::string Advice() override;

 protected:
  virtual void Begin();  // once all screens are set up
  void GoOnOrHome();     // from a chapter's picture to its first level
  void SelectLevel(int levelNum);
  void GoToScreen(screens::ScreenController* destination, bool playDefaultMusic = true);

  screens::ScreenController* postBattleScreen = nullptr;

 private:
  Task<> Open();
  Task<> Start();
  void OpenFirstScreen();
  int FindRandomBodykitForAI(int levelNum) const;

  screens::ScreenController* homeScreen = nullptr;
  screens::ScreenController* levelsScreen = nullptr;
  screens::ScreenController* loadoutScreen = nullptr;
  screens::ScreenController* settingsScreen = nullptr;
  screens::ScreenController* hubScreen = nullptr;
  screens::ScreenController* trashScreen = nullptr;
  screens::ScreenController* chooseDifficultyScreen = nullptr;
  screens::ScreenController* skirmishScreen = nullptr;
  screens::ScreenController* shopPanelScreen = nullptr;

  screens::ScreenController* _currentScreen = nullptr;
  screens::ScreenController* _before = nullptr;  // that was shown before this one
  screens::ScreenController* _port = nullptr;    // home or the harbour, whichever was seen last
  SoundFetcher _soundFetcher;
  PrefabFetcher _prefabFetcher;
  std::unique_ptr<IAudioSource> _audioSource;
  std::unique_ptr<SingleSoundPlayer> _soundPlayer;
  std::unique_ptr<IAudioSource> _ownMusicSource;  // when the menus were opened by themselves
  std::unique_ptr<SingleSoundPlayer> _ownMusicPlayer;
  std::unique_ptr<battle::MusicPlayer> _ownMusic;
  std::unique_ptr<screens::ScreenServices> _services;
};

}  // namespace warfleet::scenes
