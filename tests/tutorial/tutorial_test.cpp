/*
 * Plays the tutorial in the battle scene with scripted input and checks which step it reaches and
 * which buttons it shows. The fixture selects the tutorial mode, loads the scene and runs one
 * frame of zero length before it looks up the Tutorial. Each test then feeds InputScript lines,
 * which start with a time in seconds, to PlayFor and reads CurrentStep(). The screen, the
 * application model and the scenes are shared by the whole process, so each test has to set them
 * up anew and clean up afterwards.
 */
#include "tutorial/tutorial.h"

#include <gtest/gtest.h>

#include "battle/scene/battle_scene_god.h"
#include "data/model/game_model.h"
#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/ui/rect.h"
#include "player.h"

namespace warfleet::tutorial {
namespace {

class TutorialTest : public testing::Test {
 protected:
  TutorialTest() {
    Screen::Current() = {};
    data::ApplicationModelProvider::Reset();
    // Set after the model is reset and before the scene loads, so that the battle starts in this
    // mode.
    data::ApplicationModelProvider::ApplicationModel().Mode = GameMode::Tutorial;
    Scenes::Current().Load("BattleScene");
    Scenes::Current().Frame(0);
    tutorial = Scenes::Current().FindFirst<Tutorial>();
  }
  ~TutorialTest() override {
    // A test may end while the battle runs faster, and the shared clock would carry that speed
    // into the next one.
    Scenes::Current().GetClock().SetTimeScale(1);
    Scenes::Current().RemoveAll();
    data::ApplicationModelProvider::ApplicationModel().Mode = GameMode::Campaign;
  }

  // Returns the screen centre of the first listed button that is active, so earlier paths take
  // precedence, or nothing if none is. Each path is split at its first slash:
  // "Menu/Menu/Buttons/Resume" looks for the child "Menu/Buttons/Resume" of the object "Menu". A
  // path without a slash would be used whole for both lookups.
  static std::optional<Vector2> ButtonAt(std::initializer_list<const char*> paths) {
    for (const std::string path : paths) {
      const size_t slash = path.find('/');
      SceneObject* const object = Scenes::Current().FindObject(path.substr(0, slash));
      SceneObject* const button = object ? object->FindChild(path.substr(slash + 1)) : nullptr;
      if (button && button->IsActiveInScene()) return ui::Rect::Of(*button).ScreenBox().Centre();
    }
    return std::nullopt;
  }

  Tutorial* tutorial = nullptr;
};

// Plays a player who reads everything and presses whatever is highlighted, and who also tries other keys while the keys
// that move the view are allowed.
TEST_F(TutorialTest, LeadsANewPlayerToTheFirstVictory) {
  log::Recorder log;
  std::string last;
  bool byKey = false;
  for (int presses = 0; presses < 900 && !tutorial->IsCompleted(); ++presses) {
    // Counts the presses within one step, not in total: the test gives up after 900 rounds without
    // progress, about 630 seconds of play. The value 0 also marks the first round of a step, in
    // which the extra input below is played once.
    if (last != tutorial->CurrentStep()) presses = 0;
    last = tutorial->CurrentStep();
    if (presses == 0 && last == "Steps/NavigationButtons/MouseInstructions")
      PlayFor(0.5, InputScript("0.1 key A\n0.2 key 1"));
    if (presses == 0 && last == "Steps/ScrollWheel") PlayFor(1.5, InputScript("0.1 wheel 0 -30"));
    if (presses == 0 && last == "Steps/MousePan") {  // the whole sea was in view, where dragging does nothing
      const Vector2 before = Camera::Main(tutorial->GetScene())->ScreenToWorld({});
      PlayFor(0.5, InputScript("0.1 drag 900 500 500 500 0.3"));
      // Dragging 400 pixels to the left must move the view to the right, so the world position at
      // the screen's origin grows.
      EXPECT_GT(Camera::Main(tutorial->GetScene())->ScreenToWorld({}).x, before.x + 5);
    }
    // Flips the flag and tests its old value, so rounds alternate between a click and Return,
    // beginning with a click.
    if (std::exchange(byKey, !byKey)) {  // Return does the same as a click
      PlayFor(0.7, InputScript("0.1 key Return"));
      continue;
    }
    // An open explanation or menu is answered before the highlighted place is pressed. With
    // neither, the script is empty and the round just lets 0.7 seconds pass.
    std::optional<Vector2> place = ButtonAt({"Explanation/Ok", "Explanation/Done", "Menu/Menu/Buttons/Resume"});
    if (!place) place = tutorial->PlaceToPress();
    PlayFor(0.7, InputScript(place ? "0.1 click " + std::to_string(place->x) + " " + std::to_string(place->y) : ""));
  }
  EXPECT_TRUE(tutorial->IsCompleted()) << "stuck at " << tutorial->CurrentStep();
  EXPECT_TRUE(data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().HasAttemptedTutorial);
  for (const log::Line& line : log.Lines()) EXPECT_EQ(log::Level::Message, line.level) << line.text;
}

// Space closes the explanation, and must not press the button that is highlighted next as well.
TEST_F(TutorialTest, OnePressIsOneStep) {
  // The half second left after the key gives a wrongly repeated press time to show itself.
  PlayFor(2, InputScript("1.5 key Space"));
  EXPECT_EQ("Steps/MainMenu", tutorial->CurrentStep());
  EXPECT_FALSE(ButtonAt({"Menu/Menu/Buttons/Resume"})) << "the menu opened before its explanation was read";
}

TEST_F(TutorialTest, ButtonsAppearWhenAStepNeedsThemOrAKeyPressesThem) {
  // Judges by transparency, because a group can be active and still invisible at alpha 0.
  const auto isShown = [](const char* parent, const char* buttons) {
    return Scenes::Current().FindObject(parent)->Child(buttons).Get<ui::CanvasGroup>().alpha > 0;
  };
  PlayFor(2, InputScript("1.5 key Space"));
  EXPECT_FALSE(isShown("Navigation", "Buttons") || isShown("Hud", "Speeds") || isShown("Hud", "BuildMenu"));
  PlayFor(3, InputScript("0.1 key Return\n1 key Escape"));
  // The checks below only hold in this step, so the test stops here if the keys have led
  // elsewhere.
  ASSERT_EQ("Steps/NavigationButtons/Buttons", tutorial->CurrentStep());
  EXPECT_TRUE(isShown("Navigation", "Buttons"));
  EXPECT_FALSE(isShown("Hud", "Speeds"));
  PlayFor(1, InputScript("0.1 key 3"));
  EXPECT_TRUE(isShown("Hud", "Speeds")) << "the player should see why the battle runs faster";
}

}  // namespace
}  // namespace warfleet::tutorial
