// Plays scripted pointer and key input to the developers' scenes.
#include <gtest/gtest.h>

#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/ui/keys.h"
#include "engine/ui/lists.h"
#include "engine/ui/text_input.h"
#include "player.h"

namespace warfleet::ui {
namespace {

static std::string Written(Vector2 point) { return std::to_string(point.x) + " " + std::to_string(point.y); }

class WidgetsTest : public testing::Test {
 protected:
  // The scenes and their clock outlive a test, so a speed set in the battle would otherwise affect
  // the next one.
  ~WidgetsTest() override {
    Scenes::Current().GetClock().SetTimeScale(1);
    Scenes::Current().RemoveAll();
  }

  // The default screen is restored first, because many scripts use fixed pixel positions. The
  // frame of zero length lets the loaded scene start before it is used.
  void Load(const char* scene) {
    Screen::Current() = {};
    Scenes::Current().Load(scene);
    Scenes::Current().Frame(0);
  }
  // Looks up a scene object by the part before the first slash and its descendant by the rest.
  // Throws for an unknown object, so that a mistyped path names itself in the test's failure.
  static SceneObject& Find(const std::string& path) {
    const size_t slash = path.find('/');
    SceneObject* const object = Scenes::Current().FindObject(path.substr(0, slash));
    if (!object) throw std::runtime_error("there is no " + path);
    return slash == std::string::npos ? *object : object->Child(path.substr(slash + 1));
  }
  template <class T>
  static T& Get(const std::string& path) {
    return Find(path).Get<T>();
  }
  // Plays a script and one more second, in which movements can finish. Tests that need an earlier
  // moment call PlayFor themselves, but then without object names, which only this method
  // resolves, to the centre of the object's box.
  void Play(std::string_view text) {
    InputScript script(text);
    script.findObject = [](const std::string& name) {
      return std::optional(Rect::Of(Find(name)).ScreenBox().Centre());
    };
    // Read before the script is moved from in the next line.
    const double length = script.Length();
    PlayFor(length + 1, std::move(script));
  }
};

TEST_F(WidgetsTest, TheGalleryCanBeUsed) {
  Load("GalleryScene");
  Slider& volume = Get<Slider>("Volume/Slider");
  Play("0 drag-object Volume/Slider Scrap 0.2");  // to a place far left of the slider
  EXPECT_FLOAT_EQ(0, volume.Value());

  Toggle& toggle = Get<Toggle>("Subtitles/Off");
  Play("0 tap-object Subtitles/Off");
  EXPECT_TRUE(toggle.IsOn());

  Dropdown& language = Get<Dropdown>("Choice");
  Play("0 tap-object Choice");
  ASSERT_TRUE(language.IsOpen());
  // Taken while the list is open. After the wheel has scrolled, a click in the middle of the view
  // must hit a later entry than the first.
  const Vector2 third = Get<Rect>("Choice/Popup/List/View").ScreenBox().Centre();
  Play("0 wheel 0 -20\n0.5 click " + std::to_string(third.x) + " " + std::to_string(third.y));
  EXPECT_FALSE(language.IsOpen());
  EXPECT_GT(language.Selected(), 0);
  const int selected = language.Selected();
  Play("0 tap-object Choice\n0.2 click 100 500");  // beside the list
  EXPECT_FALSE(language.IsOpen());
  EXPECT_EQ(selected, language.Selected());

  Play("0 tap-object Harbour");
  EXPECT_FALSE(Find("Panel").Child("Ships").IsActive());
  EXPECT_TRUE(Find("Panel").Child("Harbour").IsActive());
}

TEST_F(WidgetsTest, ATextFieldKeepsToItsLengthAndToWholeCharacters) {
  Load("GalleryScene");
  TextInput& field = Get<TextInput>("Field");
  // The keys must step over and delete whole characters, although in UTF-8 ä and ü take two bytes
  // each and Ⅷ takes three.
  Play(
      "0 tap-object Field\n0.1 type \"Käpt'n Ⅷ\"\n0.2 key Left\n0.3 key Backspace\n0.4 key Left\n0.4 key Left\n0.5 key "
      "Delete\n0.6 type \"ü\"");
  EXPECT_EQ("Käpt'üⅧ", field.GetText());
  EXPECT_TRUE(Input::Current().isTextFieldActive);
  // The caret still stands behind the ü, so the text goes in before the Ⅷ. Only "and much " fits:
  // 6 + 9 + 1 characters make 16.
  Play("0 type \"and much more than fits\"\n0.2 key Return");
  EXPECT_EQ("Käpt'üand much Ⅷ", field.GetText());
  EXPECT_FALSE(Input::Current().isTextFieldActive);
}

TEST_F(WidgetsTest, WhateverIsTypedWithinOneFrameKeepsItsOrder) {
  Load("GalleryScene");
  TextInput& field = Get<TextInput>("Field");
  field.SetText("Charlie");
  field.Begin();
  // All five arrive at time 0. The first Backspace clears the whole name, "Adam" follows, two more
  // leave "Ad", and the last letter makes "Ada". Handling keys and text separately would give
  // another result.
  Play("0 key Backspace\n0 type \"Adam\"\n0 key Backspace\n0 key Backspace\n0 type \"a\"");
  EXPECT_EQ("Ada", field.GetText());
}

TEST_F(WidgetsTest, TheCaretFollowsTheReadingDirectionOfAnArabicName) {
  Load("GalleryScene");
  TextInput& field = Get<TextInput>("Field");
  // In text that runs from right to left, Right leads towards the start of the string. The caret
  // passes the 7, so the 1 lands before it.
  Play("0 tap-object Field\n0.1 type \"سالم 7\"\n0.2 key Right\n0.3 type \"1\"");
  EXPECT_EQ("سالم 17", field.GetText());
  const Text& label = Get<Text>("Field/Label");
  // The start of the name lies farther right than its end.
  EXPECT_GT(label.CaretAt(0), label.CaretAt(field.GetText().size()));
}

TEST_F(WidgetsTest, TheCaretStaysInTheFieldBesideALongName) {
  Load("GalleryScene");
  Play("0 tap-object Field");
  Get<TextInput>("Field").SetText("WWWWWWWWWWWWWWWWWWWW");  // shrinks to fit
  const Text& label = Get<Text>("Field/Label");
  // The caret behind the last letter may pass the label's edge by at most one unit, for rounding.
  EXPECT_LE(label.CaretAt(label.GetText().size()), Rect::Of(label.GameObject()).Box().max.x + 1);
}

TEST_F(WidgetsTest, ALongListRunsOnAndStopsAtItsEnd) {
  Load("GalleryScene");
  ScrollView& list = Get<ScrollView>("Panel/Ships");
  EXPECT_EQ(0, list.Position());
  Play("0 drag 1650 300 1650 800 0.1");
  const float afterSwipe = list.Position();
  // Position() is a fraction from 0 to 1. Multiplied by 300 rows of 104 units it becomes a
  // distance: 0.016 would be about 499, just short of the 500 the finger travelled.
  EXPECT_GT(afterSwipe * 300 * 104, 500);  // farther than the finger went
  list.SetPosition(1);
  // The late move only lengthens the script, so that the list has time to come to rest.
  Play("0 drag 1650 300 1650 800 0.1\n2 move 0 0");
  EXPECT_FLOAT_EQ(1, list.Position());
  Play("0 tap-object Panel/Ships/Content/Ship300");
  EXPECT_FLOAT_EQ(1, list.Position());
}

TEST_F(WidgetsTest, AMovingListStopsToShowARow) {
  Load("GalleryScene");
  ScrollView& list = Get<ScrollView>("Panel/Ships");
  Play("0 drag 1650 300 1650 800 0.1");
  const float atShow = list.Position();
  // Picks a row that is already in view: at 0.051, 15 rows have gone by and Ship18 is chosen. Show
  // then has no reason to scroll, but must still end the swipe's momentum, or the list would drift
  // on during the next second.
  const int numOfRows = 300, visible = static_cast<int>(atShow * numOfRows) + 3;
  list.Show(Get<Rect>("Panel/Ships/Content/Ship" + std::to_string(visible)));
  PlayFor(1);
  EXPECT_FLOAT_EQ(atShow, list.Position());
}

TEST_F(WidgetsTest, ADraggedListDoesNotReturnToWhereTheWheelHasSentIt) {
  Load("GalleryScene");
  const ScrollView& list = Get<ScrollView>("Panel/Ships");
  // The wheel starts a short scroll that the drag overtakes. If its target still counted, it would
  // pull the list back.
  PlayFor(0.3, InputScript("0 move 1650 340\n0 wheel 0 -1\n0.05 drag 1650 340 1650 840 0.1"));
  EXPECT_GT(list.Position() * 300 * 104, 500);
}

TEST_F(WidgetsTest, AListStaysWhereAFingerHasHeldItStill) {
  Load("GalleryScene");
  const ScrollView& list = Get<ScrollView>("Panel/Ships");
  // There is no release in this script, so the finger rests for the remaining time. Lifting it
  // afterwards must not set off the speed of the earlier movement.
  PlayFor(1, InputScript("0 down 1650 340\n0.02 move 1650 440\n0.04 move 1650 540\n0.06 move 1650 640"));
  const float atRelease = list.Position();
  PlayFor(1, InputScript("0 up 1650 640"));
  EXPECT_NEAR(atRelease, list.Position(), 0.0001f);
}

TEST_F(WidgetsTest, NothingStaysLitWhenTheRightButtonGoesDownElsewhere) {
  Load("GalleryScene");
  const ButtonLook& scrap = Get<ButtonLook>("Scrap");
  Play("0 move " + Written(Get<Rect>("Scrap").ScreenBox().Centre()));
  EXPECT_TRUE(scrap.IsHovered());
  Play("0 right-click 5 5");
  EXPECT_FALSE(scrap.IsHovered());
}

TEST_F(WidgetsTest, WhatOpensUnderARestingMouseWhileKeysAreUsedIsLitOnceItMoves) {
  Load("GalleryScene");
  const ButtonLook& scrap = Get<ButtonLook>("Scrap");
  const Vector2 at = Get<Rect>("Scrap").ScreenBox().Centre();
  SceneObject& button = Find("Scrap");
  // Hidden while the mouse arrives, and shown again after a key has been used, so the button
  // appears under a mouse that has not moved since.
  button.SetActive(false);
  Play("0 move " + Written(at) + "\n0.1 key F1");
  button.SetActive(true);
  PlayFor(0.1);
  EXPECT_FALSE(scrap.IsHovered());
  Play("0 move " + Written(at + Vector2{1, 0}));
  EXPECT_TRUE(scrap.IsHovered());
}

TEST_F(WidgetsTest, ADialogIsAnsweredWithKeysAlone) {
  Load("GalleryScene");
  // The mouse leaves for the corner, so that only keys can choose an answer.
  Play("0 tap-object Scrap\n0.2 move 5 5");
  SceneObject& question = Find("Question");
  Play("0 key Tab\n0.1 key Right");
  ASSERT_NE(nullptr, keys::Focused());
  EXPECT_EQ("Yes", keys::Focused()->name);
  Play("0 key Return");
  EXPECT_FALSE(question.IsActive());
  Play("0 tap-object Scrap\n0.2 key Escape");
  EXPECT_FALSE(question.IsActive());
}

TEST_F(WidgetsTest, ArrowsReachTheNearestWhateverItsLength) {
  Load("GalleryScene");
  SceneObject& all = Find("Panel").GetScene().AddObject("Counter");
  Canvas& canvas = all.Add<Canvas>();
  // Puts this canvas on top and lets it take the keys, so that Tab starts at the shelf and not in
  // the gallery.
  canvas.sortOrder = 2000;
  canvas.takesKeys = true;
  const auto add = [&](const char* name, float left, float top, float width) {
    SceneObject& object = all.AddChild(name);
    Rect& rect = Rect::Of(object);
    rect.left = left;
    rect.top = top;
    rect.width = width;
    rect.height = 100;
    object.Add<Image>();
    object.Add<ButtonLook>();
  };
  add("Shelf", 100, 100, 100);
  // Spans 100 to 1600, so its middle at 850 is 700 to the right of the shelf's, though its top
  // edge is only 20 below the shelf.
  add("Buy", 100, 220, 1500);    // its middle is far away
  // Covers heights 130 to 230 and so overlaps the shelf's 100 to 200: it counts as beside it, and
  // Down must pass it over.
  add("Beside", 260, 130, 100);  // a little lower, but not below the shelf
  add("Far", 100, 900, 100);
  Play("0 key Tab\n0.1 key Down");
  EXPECT_EQ("Buy", keys::Focused()->name);
  Play("0 key Up\n0.1 key Right");
  EXPECT_EQ("Beside", keys::Focused()->name);
  Play("0 key Left\n0.1 key Down\n0.2 key Down");
  EXPECT_EQ("Far", keys::Focused()->name);
}

TEST_F(WidgetsTest, KeysChooseFromAListAndReturnToItsButton) {
  Load("GalleryScene");
  Dropdown& language = Get<Dropdown>("Choice");
  Play("0 move 5 5\n0.1 key Tab");
  // The limit keeps the test from running forever if Tab never reaches the list; the assertion
  // then reports it.
  for (int i = 0; i < 40 && keys::Focused() != &language.GameObject(); ++i) Play("0 key Tab");
  ASSERT_EQ(&language.GameObject(), keys::Focused());
  Play("0 key Return\n0.4 key Down\n0.6 key Down\n0.8 key Return");  // the keys begin at the selected entry
  EXPECT_EQ(2, language.Selected());
  EXPECT_FALSE(language.IsOpen());
  EXPECT_EQ(&language.GameObject(), keys::Focused());
  Play("0 key Return\n0.2 key Escape");
  EXPECT_FALSE(language.IsOpen());
}

TEST_F(WidgetsTest, ABuildingIsDraggedFromTheMenuOntoTheCruiser) {
  Load("BattleScene");
  Play("0 tap-object Categories/Factory\n0.5 tap-object AirFactoryButton");
  const SceneObject& place = Find("slot-Deck-5-AntiAir");
  // Aims one world unit above the slot's position, converted to pixels for the script.
  const Vector2 at = Camera::Main(place.GetScene())->WorldToScreen(place.WorldPosition() + Vector2{0, 1});
  // Letting go over the speed buttons must build nothing. This comes first, since the clone sought
  // below would hide such a mistake.
  Play("0 drag-object AirFactoryButton Speeds 0.2");
  EXPECT_EQ(nullptr, Scenes::Current().FindObject("AirFactory(Clone)"));
  const Vector2 card = Rect::Of(Find("AirFactoryButton")).ScreenBox().Centre();
  Play("0 drag " + Written(card) + " " + Written(at) + " 0.3");
  EXPECT_NE(nullptr, Scenes::Current().FindObject("AirFactory(Clone)"));
  Play("0 tap-object FastForward");
  EXPECT_GT(Scenes::Current().GetClock().TimeScale(), 1);
}

}  // namespace
}  // namespace warfleet::ui
