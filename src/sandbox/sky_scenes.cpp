// Scenes that show the skies of the battles and the coasts of their levels.
#include "battle/scene/sky.h"
#include "core/fetchers.h"
#include "data/content/prefab_keys.h"
#include "data/content/static_data.h"
#include "engine/drawing/camera.h"
#include "engine/ui/graphics.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Has a button for each sky and each level, or a single button that steps through the skies.
class SkyTestGod final : public NavigationTestGod {
 public:
  void AddFields(Fields& fields) override {
    NavigationTestGod::AddFields(fields);
    fields.Add("clouds", clouds);
    fields.Add("skyName", skyName);
    fields.Add("skyButtons", skyButtons).Optional();
    fields.Add("levelButtons", levelButtons).Optional();
    fields.Add("startingLevelNum", startingLevelNum).Within(1, 100);
    fields.Operation("ChangeSky", [this] { ShowNextSky(); });
  }

 protected:
  // The order matters, since ShowSky dereferences both the updater and the coast: the updater is
  // stored first, then ShowLevel picks the coast. Without sky buttons, ShowNextSky at once
  // replaces the starting level's sky with the first of SkyNames, but the level's coast stays.
  void Setup(Helper& helper) override {
    NavigationTestGod::Setup(helper);
    _updater = &helper.FactoryProvider().UpdaterProvider().PerFrameUpdater();
    // Level numbers start at 1 and indices at 0, so the default of 1 picks the element at index 0.
    ShowLevel(_content.Levels().at(startingLevelNum - 1));
    if (skyButtons) {
      AddSkyButtons();
    } else {
      ShowNextSky();
    }
    if (levelButtons) AddLevelButtons();
  }

 private:
  static constexpr const char* SkyNames[] = {"Skybox5-Midday", "Skybox4-Cold",    "Skybox2-Sunrise", "Skybox3-Purple",
                                             "Skybox6-Dusk",   "Skybox1-Morning", "Skybox7-Midnight"};

  void AddSkyButtons() {
    for (const char* name : SkyNames) AddButton(*skyButtons, "TestButton", name, [this, name] { ShowSky(name); });
  }
  void AddLevelButtons() {
    // Each button keeps a reference to its level, not a copy, so the levels must live as long as
    // the buttons.
    for (const data::Level& level : _content.Levels())
      AddButton(*levelButtons, "TestNumber", std::to_string(level.Num), [this, &level] { ShowLevel(level); });
  }
  // Sets the coast before ShowSky reads it. Skies chosen later are shown with the same coast until
  // another level is picked.
  void ShowLevel(const data::Level& level) {
    _coast = &PrefabFetcher().GetPrefab(data::LevelBackgroundImageStatsKey(level.Num)).Get<BackgroundImageStats>();
    ShowSky(level.SkyMaterialName);
  }
  void ShowNextSky() {
    ShowSky(SkyNames[_next]);
    // Wraps round after the last of the seven skies: from index 6, (6 + 1) % 7 gives 0.
    _next = (_next + 1) % std::size(SkyNames);
  }
  void ShowSky(const std::string& name) {
    clouds->Initialise(*Camera::Main(GetScene()), name, *_coast, *_updater);
    skyName->SetText(name);
  }

  CloudInitialiser* clouds = nullptr;
  ui::Text* skyName = nullptr;
  SceneObject *skyButtons = nullptr, *levelButtons = nullptr;
  int startingLevelNum = 1;
  const data::StaticData _content;
  const BackgroundImageStats* _coast = nullptr;
  IUpdater* _updater = nullptr;
  // Index of the sky that the next step will show, not of the one on screen.
  size_t _next = 0;
};

const RegisterComponents<SkyTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
