/*
 * Checks that each resolution in the settings screen's list can be chosen, and that the saved one
 * comes back on Reset. The fixture stores an unusual size before it initialises the editor, the
 * tests choose through the Dropdown, and the results are read from Edited().
 */
#include "ui/settings_editor.h"

#include <gtest/gtest.h>

#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/lists.h"
#include "player.h"

namespace warfleet::ui {

class ResolutionTest : public testing::Test {
 protected:
  ResolutionTest() {
    data::SettingsModel values = settings.Values();
    values.ResolutionWidth = 1001;  // no standard size: it leaves the list as soon as another one is chosen
    values.ResolutionHeight = 601;
    settings.SetValues(values);
    editor.Initialise(screen, settings, {});
    editor.Reset();
  }

  // The members depend on each other in this order: the screen is cloned into the scene, and the
  // list is looked up in the screen.
  ISettingsManager& settings = BeginAnew().GetDataProvider().GetSettingsManager();
  Scene scene{"Settings"};
  SceneObject& screen = Templates::Clone(Templates::Load("SettingsScreen"), scene);
  SettingsEditor editor;
  Dropdown& list = screen.Child("Pages/Language/Rows/Window/Resolution/Choice").Get<Dropdown>();
};

TEST_F(ResolutionTest, EachOfTheListCanBeChosenAfterAnyOther) {
  // Copied before the first choice, because the list loses 1001x601 along the way; each index is
  // compared with the list as it was at the start.
  const std::vector<std::string> sizes = list.Options();
  ASSERT_GE(sizes.size(), 3u);
  for (int i = 0; i < static_cast<int>(sizes.size()); ++i) {
    list.Select(i);
    const data::SettingsModel& edited = editor.Edited();
    EXPECT_EQ(sizes[i], std::to_string(edited.ResolutionWidth) + "x" + std::to_string(edited.ResolutionHeight));
  }
}

TEST_F(ResolutionTest, TheSavedOneReturnsEvenIfTheListHasBecomeShorter) {
  EXPECT_FALSE(editor.HasChanges());
  list.Select(1);
  EXPECT_TRUE(editor.HasChanges());
  editor.Save();
  // Moves away from the saved size, so that Reset has something to undo.
  list.Select(static_cast<int>(list.Options().size()) - 1);
  editor.Reset();
  EXPECT_EQ(settings.Values().ResolutionWidth, editor.Edited().ResolutionWidth);
}

}  // namespace warfleet::ui
