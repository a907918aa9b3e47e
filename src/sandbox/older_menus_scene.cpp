// The menus of an earlier version of the game: adverts come first, and only campaign battles begin with a dialogue.
#include "core/i_scene_navigator.h"
#include "core/sound_players.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "scenes/screens_scene.h"
#include "screens/adverts.h"
#include "ui/buttons.h"

namespace warfleet::sandbox {

namespace {

class TempScreensSceneGod final : public scenes::ScreensSceneGod {
 public:
  void AddFields(Fields& fields) override {
    ScreensSceneGod::AddFields(fields);
    fields.Add("testShopScreen", testShopScreen);
  }
  void GoToTrashScreen(int levelNum) override {
    if (IsCampaign()) {
      ScreensSceneGod::GoToTrashScreen(levelNum);
    } else {
      GoStraightToTrashScreen(levelNum);
    }
  }
  void GoStraightToTrashScreen(int levelNum) override {
    if (IsCampaign()) return ScreensSceneGod::GoStraightToTrashScreen(levelNum);
    SelectLevel(levelNum);
    LoadBattleScene();
  }
  // Opens the campaign level with the side quest's number, but no level after the last unlocked one: winning such a
  // level would leave a gap in the campaign.
  void GoToSideQuestTrashScreen(int sideQuestID, int) override {
    const int open = Application().GetDataProvider().LockedInfo().NumOfLevelsUnlocked();
    ScreensSceneGod::GoToTrashScreen(std::clamp(sideQuestID, 1, open));
  }
  void LoadPvPBattleScene() override { GoToHomeScreen(); }  // this version had no matches yet

 protected:
  // Opens the same screen after every kind of battle. Doesn't go online, because the hub screen does that
  // when it is opened.
  void Begin() override {
    const bool wasFought = std::exchange(Application().ShowPostBattleScreen, false);
    if (testShopScreen) {
      GotoShopScreen();
    } else if (wasFought) {
      GoToScreen(postBattleScreen, /*playDefaultMusic=*/false);
    } else {
      ContinueOrGoHome();
    }
  }

 private:
  static data::ApplicationModel& Application() { return data::ApplicationModelProvider::ApplicationModel(); }
  static bool IsCampaign() { return Application().Mode == GameMode::Campaign; }

  bool testShopScreen = false;  // always opens the shop first
};

// Opens an advert whenever its screen is shown.
class OpensAdvert final : public Component {
 public:
  void OnSwitchedOn() override { screens::FullScreenAdverts::Current()->OpenAdvert(); }
};

// Changes scenes when the menus' scene was opened directly. Removes itself if there is already a scene navigator.
class WayToBattles final : public Component, public ISceneNavigator {
 public:
  void OnStart() override {
    if (IsThere()) return GameObject().Remove();  // the existing navigator stays in charge
    Scene& scene = GetScene();
    _menus = scene.name;
    _clicks = &scene.Make<SingleSoundPlayer>(scene.Make<SoundFetcher>(),
                                             scene.Make<AudioSourceWF>(GameObject().Get<AudioSource>()));
    Scenes::Current().Keep(GameObject());
    SetCurrent(this);
  }
  void OnRemoved() override {
    if (&Current() != this) return;
    SetCurrent(nullptr);
    ui::ElementWithClickSound::SharedSoundPlayer() = nullptr;
  }
  void GoToScene(const std::string& sceneName, bool) override {
    Scenes::Current().Load(sceneName == "ScreensScene" ? _menus : sceneName);
  }
  void SceneLoaded(const std::string& sceneName) override {
    log::Message(sceneName + " is ready.");
    ui::ElementWithClickSound::SharedSoundPlayer() = _clicks;  // the menus' own player is removed with them
  }
  void Tell(const std::string& message) override { log::Message(message); }
  void SceneFailed(const std::exception& reason) override {
    log::Exception(reason);
    if (!Scenes::Current().IsLoaded(_menus)) Scenes::Current().Load(_menus);
  }

 private:
  std::string _menus;
  ISingleSoundPlayer* _clicks = nullptr;
};

const RegisterComponents<TempScreensSceneGod, OpensAdvert, WayToBattles> registered;

}  // namespace

}  // namespace warfleet::sandbox
