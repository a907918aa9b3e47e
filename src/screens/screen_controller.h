// The base class of all menu screens. The menu scene's controller sets the screens up, shows one at a time, and
// switches between them.
#pragma once

#include <functional>
#include <string>

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class ILocTable;
class IPrefabFetcher;
class Picture;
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

// Opens other screens and scenes. The menu scene's controller implements it.
class IScreensSceneGod {
 public:
  virtual ~IScreensSceneGod() = default;
  virtual void GoToHomeScreen() = 0;
  virtual void GoBack() = 0;  // to the home screen, the harbour or the charts, depending on where the player came from
  virtual void GoToLevelsScreen() = 0;
  virtual void GoToLoadoutScreen() = 0;
  virtual void GotoHubScreen() = 0;
  virtual void GoToSettingsScreen() = 0;
  virtual void GoToChooseDifficultyScreen() = 0;
  virtual void GoToSkirmishScreen() = 0;
  virtual void GoToTrashScreen(int levelNum) = 0;          // the captains' trash talk before a battle
  virtual void GoStraightToTrashScreen(int levelNum) = 0;  // skips the chapter's picture
  static constexpr int SameStage = -1;  // as firstLevelOfStage, which counts from 0: stays in the current stage
  virtual void GoToSideQuestTrashScreen(int sideQuestID, int firstLevelOfStage) = 0;
  virtual void GotoShopScreen() = 0;
  virtual void GoToBodykitsShop(const data::HullKey& hull) = 0;  // shows the market's paint for this hull
  virtual void LoadBattleScene() = 0;
  virtual void LoadBattleSceneSideQuest(int sideQuestID) = 0;
  virtual void LoadCreditsScene() = 0;
  virtual void LoadCutsceneScene() = 0;
  virtual void LoadPvPBattleScene() = 0;
  virtual std::string Advice() = 0;  // returns a hint for the next battle; empty: none
};

// Services that all screens use. This object outlives the screens.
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

// A screen's object is active only while the screen is shown. OnInitialise sets the screen up once; OnPresenting
// updates it each time it is shown.
class ScreenController : public Component {
 public:
  void Initialise(const ScreenServices& services) {
    _services = &services;
    OnInitialise();
  }
  bool IsInitialised() const { return _services; }
  virtual void OnPresenting() {}
  virtual void OnDismissing() {}
  virtual void Cancel() {}  // goes back; also called when the player presses Escape
  void OnSwitchedOff() override { _isAboutToLeave = false; }

 protected:
  virtual void OnInitialise() {}
  const ScreenServices& Services() const { return *_services; }
  IScreensSceneGod& God() const { return _services->god; }
  // Runs the action after half a second, so that the player notices the button press. Does nothing if the player has
  // left the screen by then.
  Task<> Leave(std::function<void()> action);
  void ContinueCampaign();  // goes to the next level
  const Picture* PlayersCaptain() const;
  // Returns the opponent of a level or side quest, and what both captains say before the battle.
  const data::TrashTalkData& FindTrashTalk(int number, bool isSideQuest = false) const;
  void MarkShipyard(const SceneObject& button) const;  // while a cruiser that was won waits there to be looked at
  // Returns whether a new side quest has opened since the player last looked at the charts.
  bool IsSideQuestNew() const;
  void SetSideQuestsSeen() const;
  bool IsCampaignWon() const;
  static void ShowStars(const SceneObject& row, int stars);  // stars: 0 to 3
  // Describes what is left after the campaign: the number of side quests and where the next one is, or, after the last
  // side quest, what else can still be won.
  std::string RemainingGoalsText() const;
  // Explains why the last battle was lost, with advice for the next one.
  std::string DefeatExplanation() const;
  // Describes where this cruiser can be won. Returns an empty string if it can't be won.
  std::string WhereToWin(const data::HullKey& hull) const;

 private:
  int NumOfSideQuestsOpened() const;

  bool _isAboutToLeave = false;
  const ScreenServices* _services = nullptr;
};

}  // namespace warfleet::screens
