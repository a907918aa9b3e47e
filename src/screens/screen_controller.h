// One screen of the menus. The menu scene's controller sets them all up, shows one at a time, and leads from one to the
// next.
#pragma once

#include <functional>
#include <string>

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class ILocTable;
class IPrefabFetcher;
class Picture;
class ISceneNavigator;
class ISingleSoundPlayer;
namespace battle {
class MusicPlayer;
}
namespace data {
class ApplicationModel;
class DataProvider;
class HullKey;
class TrashTalkData;
}  // namespace data
}  // namespace warfleet

namespace warfleet::screens {

// Where screens can lead.
class IScreensSceneGod {
 public:
  virtual ~IScreensSceneGod() = default;
  virtual void GoToHomeScreen() = 0;
  virtual void GoBack() = 0;  // home or to the harbour, from wherever the player set out
  virtual void GoToLevelsScreen() = 0;
  virtual void GoToLoadoutScreen() = 0;
  virtual void GotoHubScreen() = 0;
  virtual void GoToSettingsScreen() = 0;
  virtual void GoToChooseDifficultyScreen() = 0;
  virtual void GoToSkirmishScreen() = 0;
  virtual void GoToTrashScreen(int levelNum) = 0;          // the captains' quarrel before a battle
  virtual void GoStraightToTrashScreen(int levelNum) = 0;  // without the chapter's picture before it
  virtual void GoToSideQuestTrashScreen(int sideQuestID, int firstLevelOfStage) = 0;
  virtual void GotoShopScreen() = 0;
  virtual void GoToBodykitsShop(const data::HullKey& hull) = 0;  // for her paint
  virtual void LoadBattleScene() = 0;
  virtual void LoadBattleSceneSideQuest(int sideQuestID) = 0;
  virtual void LoadCreditsScene() = 0;
  virtual void LoadCutsceneScene() = 0;
  virtual void LoadPvPBattleScene() = 0;
  virtual std::string Advice() = 0;  // for the battle that comes next; empty: none
};

// What every screen is set up with. It outlives them.
struct ScreenServices {
  IScreensSceneGod& god;
  ISingleSoundPlayer& soundPlayer;
  battle::MusicPlayer& music;
  data::ApplicationModel& application;
  data::DataProvider& data;
  IPrefabFetcher& prefabs;
  const ILocTable& commonStrings;
  const ILocTable& screensStrings;
  const ILocTable& storyStrings;
};

// Shown by being switched on. A screen sets itself up in OnInitialise, once, and brings itself up to date in
// OnPresenting.
class ScreenController : public Component {
 public:
  void Initialise(const ScreenServices& services) {
    _services = &services;
    OnInitialise();
  }
  bool IsInitialised() const { return _services; }
  virtual void OnPresenting() {}
  virtual void OnDismissing() {}
  virtual void Cancel() {}  // the way back, by key
  void OnSwitchedOff() override { _isAboutToLeave = false; }

 protected:
  virtual void OnInitialise() {}
  const ScreenServices& Services() const { return *_services; }
  IScreensSceneGod& God() const { return _services->god; }
  // In half a second, so that the press is seen and heard; never when the player has gone elsewhere meanwhile.
  Task<> Leave(std::function<void()> action);
  const Picture* PlayersCaptain() const;
  // Who awaits the player at a level or side quest, and what he has to say.
  const data::TrashTalkData& TalkBefore(int number, bool isSideQuest = false) const;
  // Whether one has opened since the player last looked at the charts.
  bool IsSideQuestNew() const;
  void SetSideQuestsSeen() const;
  bool IsCampaignWon() const;
  // Then: how many side quests are left and where the first one is, or what else there is to be had.
  std::string WhatIsLeft() const;
  // Why the last battle was lost, with advice that fits.
  std::string WordsOnDefeat() const;
  // Where a cruiser is won. Empty: nowhere.
  std::string PlaceOfPrize(const data::HullKey& hull) const;

 private:
  int NumOfSideQuestsOpened() const;

  bool _isAboutToLeave = false;
  const ScreenServices* _services = nullptr;
};

}  // namespace warfleet::screens
