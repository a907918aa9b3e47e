// The scene with all menus. Which screen opens first depends on where the player comes from.
#pragma once

#include <memory>

#include "battle/scene/music.h"
#include "core/fetchers.h"
#include "core/sound_players.h"
#include "screens/screen_controller.h"

namespace warfleet::scenes {

class ScreensSceneGod : public Component, public screens::IScreensSceneGod {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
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
  virtual void Begin();     // called once all screens are set up
  void ContinueOrGoHome();  // after a chapter's picture, goes on to its first level; otherwise goes home
  void SelectLevel(int levelNum);
  void GoToScreen(screens::ScreenController* destination, bool playDefaultMusic = true);

  screens::ScreenController* postBattleScreen = nullptr;

 private:
  void CreateServices();
  void Open();
  void SetUpSound();
  void OpenFirstScreen();
  void StartOnline();
  void ReturnFromCoinBattle();
  bool MustShowChapter(int levelNum) const;
  void ShowChapter(int firstLevel);
  bool HasTrashTalk() const;  // whether battles of the current mode begin with trash talk
  int ChooseBodykitForAI(int levelNum) const;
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
  screens::ScreenController* _previousScreen = nullptr;  // displayed before the current one
  screens::ScreenController* _rootScreen = nullptr;      // home or the harbour, whichever was displayed last
  SoundFetcher _soundFetcher;
  PrefabFetcher _prefabFetcher;
  std::unique_ptr<IAudioSource> _audioSource;
  std::unique_ptr<SingleSoundPlayer> _soundPlayer;
  std::unique_ptr<IAudioSource> _ownMusicSource;  // only used if the game was started directly in this scene
  std::unique_ptr<SingleSoundPlayer> _ownMusicPlayer;
  std::unique_ptr<battle::MusicPlayer> _ownMusic;
  std::unique_ptr<screens::ScreenServices> _services;
};

}  // namespace warfleet::scenes
