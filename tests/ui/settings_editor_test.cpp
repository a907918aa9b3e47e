#include "ui/settings_editor.h"

#include <gtest/gtest.h>

#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/lists.h"
#include "player.h"

namespace warfleet::ui {

TEST(SettingsEditorTest, EachResolutionOfTheListCanBeChosenAfterAnyOther) {
  ISettingsManager& settings = BeginAnew().GetDataProvider().GetSettingsManager();
  data::SettingsModel values = settings.Values();
  values.ResolutionWidth = 1001;  // no standard size: it leaves the list as soon as another one is chosen
  values.ResolutionHeight = 601;
  settings.SetValues(values);
  Scene scene("Settings");
  SceneObject& screen = Templates::Clone(Templates::Load("SettingsScreen"), scene);
  SettingsEditor editor;
  editor.Initialise(screen, settings, {});
  editor.Reset();
  auto& list = screen.Child("Pages/Language/Right/Resolution/Choice").Get<Dropdown>();
  const std::vector<std::string> sizes = list.Options();
  ASSERT_GE(sizes.size(), 3u);
  for (int i = 0; i < static_cast<int>(sizes.size()); ++i) {
    list.Select(i);
    const data::SettingsModel& edited = editor.Edited();
    EXPECT_EQ(sizes[i], std::to_string(edited.ResolutionWidth) + "x" + std::to_string(edited.ResolutionHeight));
  }
}

}  // namespace warfleet::ui
