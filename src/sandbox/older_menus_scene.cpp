// The menus as they once were: adverts come first, and only the campaign's captains talk before they fight.
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/objects/component_type.h"
#include "scenes/screens_scene.h"
#include "screens/adverts.h"

namespace warfleet::sandbox {

namespace {

class TempScreensSceneGod final : public scenes::ScreensSceneGod {
 public:
  void GoToTrashScreen(int levelNum) override {
    IsCampaign() ? ScreensSceneGod::GoToTrashScreen(levelNum) : GoStraightToTrashScreen(levelNum);
  }
  void GoStraightToTrashScreen(int levelNum) override {
    if (IsCampaign()) return ScreensSceneGod::GoStraightToTrashScreen(levelNum);
    SelectLevel(levelNum);
    LoadBattleScene();
  }
  // It is the level of that number, or the last one that is open: whoever won a later one would leave a gap.
  void GoToSideQuestTrashScreen(int sideQuestID, int) override {
    const int open = Application().GetDataProvider().LockedInfo().NumOfLevelsUnlocked();
    ScreensSceneGod::GoToTrashScreen(std::clamp(sideQuestID, 1, open));
  }
  void LoadPvPBattleScene() override {}  // there were no matches yet

 protected:
  // The same whatever was fought. Nothing is saved, and nobody goes online.
  void Begin() override {
    std::exchange(Application().ShowPostBattleScreen, false) ? GoToScreen(postBattleScreen, false) : GoOnOrHome();
  }

 private:
  static data::ApplicationModel& Application() { return data::ApplicationModelProvider::ApplicationModel(); }
  static bool IsCampaign() { return Application().Mode == GameMode::Campaign; }
};

// Whoever comes to this screen sees a poster first.
class OpensAdvert final : public Component {
 public:
  void OnSwitchedOn() override { screens::FullScreenAdverts::Current()->OpenAdvert(); }
};

const RegisterComponents<TempScreensSceneGod, OpensAdvert> registered;

}  // namespace

}  // namespace warfleet::sandbox
