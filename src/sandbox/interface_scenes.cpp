// Scenes with single parts of the user interface: buttons, a sliding panel, the dialogue before a battle, the target
// indicator and the tutorial's highlights.
#include "battle/scene/hud_panels.h"
#include "core/camera.h"
#include "core/sound_players.h"
#include "data/content/levels.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/input/input.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "sandbox/test_god.h"
#include "screens/screen_controller.h"
#include "tutorial/highlighters.h"
#include "ui/buttons.h"
#include "ui/panels.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Each button logs its clicks and shows a star beside it.
class ButtonsReceiveEventsTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    // The search runs at each use, so buttons added after the start are clicked too.
    fields.Operation("ClickAll", [this] {
      for (ui::CanvasGroupButton* button : FindAll<ui::CanvasGroupButton>(GetScene())) button->TriggerClick();
    });
  }
  void OnStart() override {
    // The player is static because the buttons are clicked long after this method has returned,
    // when a local player would be gone.
    static SilentSoundPlayer silence;
    for (ui::CanvasGroupButton* button : FindAll<ui::CanvasGroupButton>(GetScene())) {
      // The button is captured by value, since the loop variable ends with each pass. The star is
      // only ever switched on, so from the second click on only the log shows that a click
      // arrived.
      button->Initialise(silence, [button] {
        log::Message("SweetAction");
        button->GameObject().Child("Clicked").SetActive(true);
      });
    }
  }
};

// Slides a panel in and out until a button is pressed.
class SlidingPanelTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("panel", panel);
    fields.Operation("Show", [this] { Choose(true); });
    fields.Operation("Hide", [this] { Choose(false); });
  }
  void OnStart() override {
    // The panel is initialised before Slide() first shows it.
    panel->Initialise();
    // Shows the panel at once and starts the cycle: hidden after 2 s, shown again after 4 s, and
    // so on until Choose() is called.
    Slide(true);
  }

 private:
  void SetShown(bool isShown) {
    if (isShown) {
      panel->Show();
    } else {
      panel->Hide();
    }
  }
  // Setting the flag ends the cycle for good. A deferred Slide() may still be pending; it finds
  // the flag set and neither moves the panel nor schedules another call.
  void Choose(bool isShown) {
    _isChosen = true;
    SetShown(isShown);
  }
  void Slide(bool isShown) {
    constexpr float intervalInS = 2;
    // This check has to come before SetShown(), or the pending call would undo the user's choice
    // up to 2 s later.
    if (_isChosen) return;
    SetShown(isShown);
    GetScene().Defer(*this, intervalInS, [this, isShown] { Slide(!isShown); });
  }
  ui::SlidingPanel* panel = nullptr;
  bool _isChosen = false;
};

// Shows the dialogue before a level's battle. Buttons choose the level.
class StoryDialogTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("levelButtons", levelButtons);
    fields.Add("startingLevelNum", startingLevelNum).Within(1, 100);
  }

 protected:
  void Setup(Helper&) override {
    constexpr float menusReadyAfterS = 0.5f;
    for (const data::Level& level : data::CreateLevels()) {
      // Each button keeps its own copy of the number, as the level is out of scope by the time the
      // button is pressed.
      AddButton(*levelButtons, "TestNumber", std::to_string(level.Num), [this, number = level.Num] { Show(number); });
    }
    // The menus are looked up inside Show(), so nothing here touches them until the delay is over.
    GetScene().Defer(*this, menusReadyAfterS, [this] { Show(startingLevelNum); });
  }

 private:
  // Goes through the home screen each time, so that every level is opened by the same path,
  // whichever dialogue was showing before.
  void Show(int levelNum) {
    auto& menus = First<screens::IScreensSceneGod>();
    menus.GoToHomeScreen();
    menus.GoStraightToTrashScreen(levelNum);
  }
  SceneObject* levelButtons = nullptr;
  int startingLevelNum = 2;
};

// Shows the drone's comment after a victory. Buttons choose the level.
class AppraisalsTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("levelButtons", levelButtons);
    fields.Add("appraisal", appraisal);
  }

 protected:
  void Setup(Helper&) override {
    for (const data::Level& level : data::CreateLevels()) {
      const std::string number = std::to_string(level.Num);
      const std::string levelKey = "Level" + number;
      // Level 3, for example, gives "StoryTable/Level3/DroneText". The text itself is looked up
      // when the button is pressed, and the label stays as the scene set it until then.
      const std::string key = "StoryTable/" + levelKey + "/DroneText";
      AddButton(*levelButtons, "TestNumber", number, [this, key] { appraisal->SetText(texts::Find(key)); });
    }
  }

 private:
  SceneObject* levelButtons = nullptr;
  ui::Text* appraisal = nullptr;
};

// When this object is clicked, shows the target indicator at the object's position.
class TargetButton final : public Component {
 public:
  void Initialise(ITargetIndicator& indicator) { _indicator = &indicator; }
  // Returns true only for a click; other pointer events leave the indicator alone. Initialise()
  // must have run before the first click, as the indicator is null until then.
  bool OnPointer(const PointerEvent& event) override {
    if (event.kind != PointerEvent::Kind::Click) return false;
    _indicator->Show(GameObject().WorldPosition());
    return true;
  }

 private:
  ITargetIndicator* _indicator = nullptr;
};

// Places the target indicator on the first button during setup, then lets each button move it to
// itself when clicked. The scene needs at least one TargetButton, because Setup() takes the front
// of the list.
class TargetIndicatorTestGod final : public NavigationTestGod {
 public:
  void AddFields(Fields& fields) override {
    NavigationTestGod::AddFields(fields);
    fields.Add("targetIndicator", targetIndicator);
    fields.Operation("HideTargetIndicator", [this] { targetIndicator->Hide(); });
  }

 protected:
  void Setup(Helper& helper) override {
    NavigationTestGod::Setup(helper);
    const std::vector<TargetButton*> buttons = All<TargetButton>();
    for (TargetButton* button : buttons) button->Initialise(*targetIndicator);
    targetIndicator->Show(buttons.front()->GameObject().WorldPosition());
  }

 private:
  TargetIndicatorController* targetIndicator = nullptr;
};

// Moves the tutorial's highlight from one object to the next. The scene tests the complete highlighter or one of its
// parts.
class MovingHighlightableTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("canvas", canvas);
    fields.Add("objects", objects);
  }
  void OnStart() override {
    // The camera comes first because both the highlighter and the highlight arguments are created
    // from it.
    _camera = &GetScene().Make<CameraWF>(*Camera::Main(GetScene()));
    // If the canvas contains an initialiser, it builds the complete highlighter. Otherwise the
    // scene tests a single part, and the first highlighter below the canvas is used directly.
    tutorial::HighlighterInitialiser* const initialiser = canvas->FindBelow<tutorial::HighlighterInitialiser>();
    _highlighter =
        initialiser ? &initialiser->CreateHighlighter(*_camera) : canvas->FindBelow<tutorial::ICoreHighlighter>();
    HighlightNext();
  }

 private:
  // Highlights one object, advances the index and schedules itself again in 2 s. The list must not
  // be empty, since the index is used at once and then wrapped by the list's size.
  void HighlightNext() {
    constexpr float intervalInS = 2;
    const SceneObject& object = *objects[_next];
    tutorial::HighlightArgsFactory factory(*_camera);
    // An object with a rectangle is treated as part of the canvas. Any other object needs a
    // sprite, whose world bounds supply the centre and size of the highlight.
    if (ui::Rect* const rect = object.Find<ui::Rect>()) {
      _highlighter->Highlight(factory.CreateForOnCanvasObject(*rect, /*sizeMultiplier=*/1));
    } else {
      const Bounds box = object.Get<SpriteRenderer>().WorldBounds();
      _highlighter->Highlight(factory.CreateForInGameObject(box.Centre(), box.Size()));
    }
    // With three objects the index runs 0, 1, 2, 0.
    _next = (_next + 1) % objects.size();
    GetScene().Defer(*this, intervalInS, [this] { HighlightNext(); });
  }
  SceneObject* canvas = nullptr;  // contains the highlighter
  std::vector<SceneObject*> objects;
  const CameraWF* _camera = nullptr;
  tutorial::ICoreHighlighter* _highlighter = nullptr;
  size_t _next = 0;
};

const RegisterComponents<ButtonsReceiveEventsTestGod, SlidingPanelTestGod, StoryDialogTestGod, AppraisalsTestGod,
                         TargetButton, TargetIndicatorTestGod, MovingHighlightableTestGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
