// The user interface: layout, and which element gets the pointer's events.
#include <gtest/gtest.h>

#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/input/input.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"
#include "engine/objects/scenes.h"
#include "engine/ui/pointer.h"
#include "engine/ui/texts.h"
#include "engine/ui/tween.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {
namespace {

using Kind = PointerEvent::Kind;

// Records the pointer events that it gets, and consumes the kinds listed in `takes`.
class Ear final : public Component, public IPointerOffer {
 public:
  bool IsOffered() const override { return isOffered; }
  bool OnPointer(const PointerEvent& event) override {
    // The kind of an event serves as the index here, so the names must stay in the order of
    // PointerEvent::Kind.
    static constexpr const char* names[] = {"Enter",     "Exit", "Down",    "Up",   "Click",
                                            "BeginDrag", "Drag", "EndDrag", "Drop", "Wheel"};
    const std::string name = names[static_cast<int>(event.kind)];
    // An event that repeats the one just before it is not noted again: two Drags after a BeginDrag
    // give "BeginDrag Drag ". The blank before the name keeps the end of "BeginDrag " from passing
    // for a Drag.
    if (heard != name + " " && !heard.ends_with(" " + name + " ")) heard += name + " ";
    // Lets a test change or take away the button in the middle of its press.
    if (event.kind == Kind::Down && onDown) onDown();
    // `takes` is searched as plain text. So lists can be joined without a blank between them, and
    // an Ear that takes "BeginDrag" consumes Drag as well.
    return takes.find(name) != std::string::npos;
  }
  std::string takes = "Down Up Click";
  bool isOffered = false;
  std::string heard;
  std::function<void()> onDown;
};

// Records what is dragged over it.
class Place final : public Component {
 public:
  bool OnPointer(const PointerEvent& event) override {
    // Unlike Ear, this notes repeated events too, so the words in `seen` show how many events
    // came.
    seen += event.dragged ? event.dragged->name + " " : "nothing ";
    return true;
  }
  std::string seen;
};

// Gives each test a scene with one canvas on a fresh screen, and moves the pointer by handing
// changes to the router, as the player's mouse or finger would. Positions are pixels from the
// lower left corner. Screen, scenes and router are shared between tests, so the constructor resets
// the screen and parks the pointer, and the destructor removes the scenes.
class InterfaceTest : public testing::Test {
 protected:
  InterfaceTest() : scene(Scenes::Current().Make("Interface")) {
    Screen::Current() = {};
    canvas = &scene.AddObject("Canvas");
    canvas->Add<Canvas>();
    // The router lives on between tests. Parked in the upper right corner, away from the buttons,
    // the pointer enters the first one afresh.
    Move({1900, 1060});
  }
  ~InterfaceTest() override { Scenes::Current().RemoveAll(); }

  // Adds a child with an image at the given place in its parent. None leaves a measure open: the
  // size of a Row, for example, then follows from its cells.
  Rect& Add(SceneObject& parent, std::string name, float left, float bottom, float width, float height) {
    SceneObject& object = parent.AddChild(std::move(name));
    object.Add<Image>();
    Rect& rect = Rect::Of(object);
    rect.left = left;
    rect.bottom = bottom;
    rect.width = width;
    rect.height = height;
    // The measures are plain fields, so the layout learns of new values only through this call.
    // Code that assigns to them later has to call it too.
    rect.Changed();
    return rect;
  }
  Ear& AddEar(Rect& rect) { return rect.GameObject().Add<Ear>(); }

  void Route(PointerChange::Kind kind, Vector2 at, Vector2 wheel = {}) {
    // Simple gestures come from pointer 0. Tests with two fingers call the router themselves and
    // number the fingers 1 and 2.
    PointerRouter::Instance().Route({{kind, at, 0, 0, wheel}});
  }
  void Move(Vector2 at) { Route(PointerChange::Kind::Move, at); }
  // Moves there first, as a mouse does, so that an element hears Enter before Down. Up doesn't
  // move first: it is routed straight to its place.
  void Down(Vector2 at) { Move(at), Route(PointerChange::Kind::Down, at); }
  void Up(Vector2 at) { Route(PointerChange::Kind::Up, at); }
  void Click(Vector2 at) { Down(at), Up(at); }

  Scene& scene;
  SceneObject* canvas;
};

TEST_F(InterfaceTest, ACanvasMeasuresAtLeastItsReference) {
  Rect& corner = Add(*canvas, "Corner", 0, 0, 100, 100);
  // The smaller of the two ratios to 1920 x 1080 decides. 1440 / 1920 = 0.75 makes 75 pixels of
  // 100, the height keeps 2400 x 1080 at a factor of 1, and half of both measures gives 50.
  for (const auto& [width, height, pixels] :
       {std::tuple{1920, 1080, 100.0f}, {1440, 1080, 75.0f}, {2400, 1080, 100.0f}, {960, 540, 50.0f}}) {
    Screen::Current().width = width;
    Screen::Current().height = height;
    EXPECT_NEAR(pixels, corner.ScreenBox().Size().x, 0.01f) << width << "x" << height;
    EXPECT_NEAR(0, corner.ScreenBox().min.x, 0.01f);
  }
}

TEST_F(InterfaceTest, ARowClosesTheGapOfWhatIsHidden) {
  Rect& row = Add(*canvas, "Row", 10, 10, None, None);
  row.GameObject().Add<Row>().gap = 5;
  Rect* cells[3];
  for (Rect*& cell : cells) cell = &Add(row.GameObject(), "Cell", None, None, 50, 20);
  // Three cells of 50 and two gaps of 5 make 160. With one hidden, two cells and one gap make 105,
  // and the last cell begins at 10 + 50 + 5 = 65. Once the first is removed too, the last moves to
  // the row's own edge at 10.
  EXPECT_FLOAT_EQ(160, row.ScreenBox().Size().x);
  cells[1]->GameObject().SetActive(false);
  EXPECT_FLOAT_EQ(105, row.ScreenBox().Size().x);
  EXPECT_FLOAT_EQ(65, cells[2]->ScreenBox().min.x);
  cells[0]->GameObject().Remove();
  EXPECT_FLOAT_EQ(10, cells[2]->ScreenBox().min.x);
}

TEST_F(InterfaceTest, OnlyWhatChangedIsLaidOutAgain) {
  for (int i = 0; i < 20; ++i) Add(Add(*canvas, "Panel", 0, 0, 100, 100).GameObject(), "Cell", 0, 0, 10, 10);
  Rect& last = Add(canvas->Children().back()->AddChild("Group"), "Last", 0, 0, 10, 10);
  scene.Run(0.1);
  // The counter is shared by all rects, so only the difference between two readings counts. An
  // idle second must add nothing, and one new width at most 2, though there are more than forty
  // elements.
  const int before = Rect::refreshed;
  scene.Run(1);
  EXPECT_EQ(before, Rect::refreshed);
  last.SetWidth(20);
  scene.Run(1);
  EXPECT_LE(Rect::refreshed - before, 2);
}

// A sliding screen must not jump for a frame when a button appears on it.
TEST_F(InterfaceTest, WhatIsMovedStaysThereWhenItsNeighbourAppears) {
  Rect& moved = Add(*canvas, "Moved", 10, 10, 50, 50);
  Rect& neighbour = Add(*canvas, "Neighbour", 200, 10, 50, 50);
  neighbour.GameObject().SetActive(false);
  scene.Run(0.1);
  // Moves the object directly, as an animation does, without telling the layout. When the
  // neighbour appears, the element must stay at 10 + 30 = 40.
  moved.GameObject().at.y += 30;
  neighbour.GameObject().SetActive(true);
  EXPECT_FLOAT_EQ(40, moved.ScreenBox().min.y);
  moved.left = 20;
  // Places the element by `left` and `bottom` again. That drops the 30 from its height too,
  // although only `left` was altered.
  moved.Changed();
  EXPECT_FLOAT_EQ(10, moved.ScreenBox().min.y) << "a new layout should replace the offset";
  moved.GameObject().at.y += 30;
  moved.GameObject().SetActive(false);
  moved.GameObject().SetActive(true);
  EXPECT_FLOAT_EQ(10, moved.ScreenBox().min.y) << "showing the element again should reset its offset";
}

TEST_F(InterfaceTest, AMirroredPanelStandsOnTheOtherSide) {
  Rect& panel = Add(*canvas, "Panel", 10, 0, 200, 100);
  // The distance of 10 now counts from the right edge: 1920 - 10 - 200 = 1710. The icon is
  // mirrored along with its panel: it ends 5 before the panel's right edge at 1910, which is 1905.
  panel.mirrored = true;
  Rect& icon = Add(panel.GameObject(), "Icon", 5, 0, 50, 50);
  panel.Changed();
  EXPECT_FLOAT_EQ(1710, panel.ScreenBox().min.x);
  EXPECT_FLOAT_EQ(1905, icon.ScreenBox().max.x);
}

TEST_F(InterfaceTest, AClickIsDownAndUpOnTheSameButton) {
  Rect& one = Add(*canvas, "One", 0, 0, 100, 100);
  Rect& other = Add(*canvas, "Other", 200, 0, 100, 100);
  Ear &ear = AddEar(one), &otherEar = AddEar(other);
  Click({50, 50});
  EXPECT_EQ("Enter Down Up Click ", ear.heard);
  ear.heard.clear();
  Down({50, 50});
  // The Up goes to the button that was pressed, not to the one under the pointer, and brings no
  // Click because the pointer has left. The other button only hears that it was entered.
  Up({250, 50});
  EXPECT_EQ("Down Up Exit ", ear.heard);
  EXPECT_EQ("Enter ", otherEar.heard);
}

TEST_F(InterfaceTest, APressGetsItsUpWhateverBecomesOfTheButton) {
  // Fate 0 leaves the button alone, 1 disables its Ear, 2 hides it and 3 removes it, during the
  // Down itself. The Up must come in each case, so that nothing stays pressed, but the Click only
  // for 0.
  for (const int fate : {0, 1, 2, 3}) {
    Rect& button = Add(*canvas, "Button", 0, 0, 100, 100);
    Ear& ear = AddEar(button);
    ear.onDown = [&] {
      if (fate == 1) ear.SetEnabled(false);
      if (fate == 2) button.GameObject().SetActive(false);
      if (fate == 3) button.GameObject().Remove();
    };
    Down({50, 50});
    scene.Run(0.1);
    Up({50, 50});
    EXPECT_NE(std::string::npos, ear.heard.find("Up ")) << fate;
    EXPECT_EQ(fate == 0, ear.heard.find("Click") != std::string::npos) << fate;
    button.GameObject().Remove();
    scene.Run(0.1);
  }
}

TEST_F(InterfaceTest, AnEventThatIsNotConsumedGoesOnToTheParent) {
  Rect& panel = Add(*canvas, "Panel", 0, 0, 300, 300);
  Rect& label = Add(panel.GameObject(), "Label", 0, 0, 100, 100);
  Ear &outer = AddEar(panel), &inner = AddEar(label);
  // The label lies in front and is asked first, but consumes nothing, so the whole click reaches
  // the panel.
  inner.takes = "";
  Click({50, 50});
  EXPECT_EQ("Enter Down Up Click ", outer.heard);
}

TEST_F(InterfaceTest, WhateverIsDrawnAsideIsPressedWhereItIsSeen) {
  scene.AddObject("Camera").Add<Camera>().orthographicSize = 540;  // a pixel per metre, with (0, 0) in the middle
  SceneObject& plane = scene.AddObject("Plane");
  plane.Add<BoxCollider>().size = {40, 40};
  plane.Add<DrawnAside>().by = {100, 50};
  Ear& ear = plane.Add<Ear>();
  // The plane stands at (0, 0), which is pixel (960, 540) on the screen, but is drawn 100 further
  // right and 50 higher. So a click on its real place misses it, and one on (1060, 590) hits.
  Click({960, 540});
  EXPECT_EQ("", ear.heard);
  Click({1060, 590});
  EXPECT_EQ("Enter Down Up Click ", ear.heard);
}

// A free slot on deck can be pressed even where the long barrel of a gun covers it.
TEST_F(InterfaceTest, WhatIsOfferedComesBeforeWhatStandsInFrontOfIt) {
  scene.AddObject("Camera").Add<Camera>().orthographicSize = 540;  // a pixel per metre, with (0, 0) in the middle
  const auto add = [this](const char* name, int order) -> Ear& {
    SceneObject& object = scene.AddObject(name);
    object.order = order;
    object.Add<BoxCollider>().size = {40, 40};
    return object.Add<Ear>();
  };
  // Both stand in the same spot, and the order of 15 puts the gun in front, so the gun gets the
  // first click.
  Ear &place = add("Place", 0), &gun = add("Gun", 15);
  Click({960, 540});
  EXPECT_EQ("", place.heard);
  // Being offered outranks the order. The pointer comes back to the same spot, yet the gun hears
  // an Exit, because another object is now the one that is hit.
  place.isOffered = true;
  gun.heard.clear();
  Click({960, 540});
  EXPECT_EQ("Enter Down Up Click ", place.heard);
  EXPECT_EQ("Exit ", gun.heard);
}

TEST_F(InterfaceTest, AWidgetShieldsTheWorldAndTheWorldTheBackground) {
  scene.AddObject("Camera").Add<Camera>().orthographicSize = 540;  // a pixel per metre, with (0, 0) in the middle
  SceneObject& ship = scene.AddObject("Ship");
  ship.Add<BoxCollider>().size = {400, 400};
  ship.Add<CircleCollider>().radius = 200;  // both colliders are hit
  SceneObject& range = ship.AddChild("Range");
  // This circle reaches far beyond the screen and belongs to a child without an Ear. If its hits
  // were passed on to the ship, the click at (100, 100) would never get to the sea.
  range.Add<CircleCollider>().radius = 5000;
  Ear& shipEar = ship.Add<Ear>();
  SceneObject& sea = scene.AddObject("Sea");
  sea.Add<PointerBackground>();
  Ear& seaEar = sea.Add<Ear>();
  seaEar.takes += "BeginDrag Drag EndDrag Wheel";
  Rect& button = Add(*canvas, "Button", 960, 540, 100, 100);
  Ear& buttonEar = AddEar(button);

  // (1000, 600) lies on the button and on the ship behind it, (900, 500) on the ship alone, and
  // (100, 100) on neither, which leaves it to the background. The background hears no Enter.
  Click({1000, 600});
  EXPECT_EQ("Enter Down Up Click ", buttonEar.heard);
  EXPECT_EQ("", shipEar.heard);
  Click({900, 500});
  EXPECT_EQ("Enter Down Up Click ", shipEar.heard);
  EXPECT_EQ("", seaEar.heard);
  Click({100, 100});
  EXPECT_EQ("Down Up Click ", seaEar.heard);

  // A swipe that begins on the ship moves the view and doesn't count as a click.
  seaEar.heard = shipEar.heard = "";
  Down({900, 500});
  Move({850, 500});
  Move({800, 500});
  Up({800, 500});
  // The ship consumed the Down, so the sea doesn't hear of it, but it still gets the whole drag.
  EXPECT_EQ("BeginDrag Drag EndDrag ", seaEar.heard);
  EXPECT_EQ(std::string::npos, shipEar.heard.find("Click"));
  // A swipe that begins on a button doesn't move the view.
  seaEar.heard = "";
  Down({1000, 600});
  Move({100, 100});
  Up({100, 100});
  EXPECT_EQ("", seaEar.heard);
}

TEST_F(InterfaceTest, ASwipeMayBeginOnAPanelButNotOnADialog) {
  SceneObject& sea = scene.AddObject("Sea");
  sea.Add<PointerBackground>();
  Ear& ear = sea.Add<Ear>();
  ear.takes = "BeginDrag";
  // The panel has no Ear, so a swipe or a turn of the wheel over it passes on to the background.
  Add(*canvas, "Panel", 0, 0, 400, 400);
  const auto swipe = [&] {
    ear.heard = "";
    Down({100, 100});
    Move({150, 100});
    Up({200, 100});
    Route(PointerChange::Kind::Wheel, {100, 100}, {0, 1});
    return ear.heard;
  };
  EXPECT_EQ("BeginDrag Drag EndDrag Wheel ", swipe());
  // With its four measures left open, the curtain stretches over the canvas. Such a cover keeps
  // swipes and the wheel from the background, even though its order of -1 puts it behind the
  // panel.
  Rect& curtain = Add(*canvas, "Curtain", None, None, None, None);
  curtain.GameObject().order = -1;
  curtain.Changed();
  EXPECT_EQ("", swipe());
}

TEST_F(InterfaceTest, AFingerThatRestsDuringAPinchClicksNothing) {
  SceneObject& sea = scene.AddObject("Sea");
  sea.Add<PointerBackground>();
  Ear& ear = sea.Add<Ear>();
  ear.takes += "BeginDrag";
  using Change = PointerChange::Kind;
  PointerRouter& router = PointerRouter::Instance();
  // Finger 1 rests at (500, 500) while finger 2 moves 200 pixels away. Finger 1 is lifted where it
  // went down, which would be a click if it were alone, so the second finger has to rule that out.
  router.Route({{Change::Down, {500, 500}, 1}, {Change::Down, {700, 500}, 2}});
  router.Route({{Change::Move, {900, 500}, 2}});
  router.Route({{Change::Up, {900, 500}, 2}, {Change::Up, {500, 500}, 1}});
  EXPECT_EQ(std::string::npos, ear.heard.find("Click")) << ear.heard;
}

TEST_F(InterfaceTest, ElementsUnderADragKnowWhatIsDragged) {
  Rect& card = Add(*canvas, "Card", 0, 0, 100, 100);
  Rect& slot = Add(*canvas, "Slot", 500, 0, 100, 100);
  // The card consumes BeginDrag, which makes it the thing that is dragged.
  AddEar(card).takes = "Down Up BeginDrag";
  Place& place = slot.GameObject().Add<Place>();
  Down({50, 50});
  // Begins the drag while the pointer is still over the card, so that the slot already knows of
  // the card when the next move enters it.
  Move({80, 50});
  Move({550, 50});
  EXPECT_EQ("Card ", place.seen);
  Up({550, 50});
  EXPECT_EQ("Card Card Card nothing ", place.seen);  // Enter, Drop and Exit with the card, then Enter without it
}

TEST_F(InterfaceTest, AGroupCanLetThePointerThrough) {
  Rect& behind = Add(*canvas, "Behind", 0, 0, 100, 100);
  Rect& before = Add(*canvas, "Before", 0, 0, 100, 100);
  Ear &lower = AddEar(behind), &upper = AddEar(before);
  CanvasGroup& group = before.GameObject().Add<CanvasGroup>();
  // A group that is not interactable still catches the pointer: the click reaches neither its own
  // button nor the one behind. Only when blocksPointer is off as well does it fall through.
  group.interactable = false;
  Click({50, 50});
  EXPECT_EQ("", lower.heard + upper.heard);
  group.blocksPointer = false;
  Click({50, 50});
  EXPECT_EQ("Enter Down Up Click ", lower.heard);
}

TEST_F(InterfaceTest, TheFrontCanvasIsHitFirstAndASwitchedOffOneNotAtAll) {
  Ear& behind = AddEar(Add(*canvas, "Behind", 0, 0, 100, 100));
  SceneObject& dialog = scene.AddObject("Dialog");
  Canvas& front = dialog.Add<Canvas>();
  front.sortOrder = 5;
  Ear& before = AddEar(Add(dialog, "Before", 0, 0, 100, 100));
  // This canvas is empty and comes last, and must not keep the pointer from the others.
  scene.AddObject("Last").Add<Canvas>();
  Click({50, 50});
  EXPECT_EQ("", behind.heard);
  EXPECT_EQ("Enter Down Up Click ", before.heard);
  // Switches off the Canvas component alone. Its elements are no longer hit, although the object
  // stays active in the scene.
  front.SetEnabled(false);
  Click({50, 50});
  EXPECT_EQ("Enter Down Up Click ", behind.heard);
  EXPECT_TRUE(dialog.IsActiveInScene());
}

TEST_F(InterfaceTest, TwoFingersPressTwoButtons) {
  Ear &one = AddEar(Add(*canvas, "One", 0, 0, 100, 100)), &other = AddEar(Add(*canvas, "Other", 200, 0, 100, 100));
  using Change = PointerChange::Kind;
  PointerRouter& router = PointerRouter::Instance();
  // Each finger has a press of its own. Lifting finger 2 clicks its button and then leaves it,
  // since a lifted finger is nowhere, while the first button stays pressed.
  router.Route({{Change::Down, {50, 50}, 1, 0, {}}, {Change::Down, {250, 50}, 2, 0, {}}});
  router.Route({{Change::Up, {250, 50}, 2, 0, {}}});
  EXPECT_EQ("Enter Down ", one.heard);
  EXPECT_EQ("Enter Down Up Click Exit ", other.heard);
  // A cancelled touch still brings the Up, so that the button doesn't stay pressed, but the Exit
  // comes before it and there is no Click.
  router.Route({{Change::Cancel, {50, 50}, 1, 0, {}}});
  EXPECT_EQ("Enter Down Exit Up ", one.heard);
}

TEST_F(InterfaceTest, OnlyTheHoleOfAnInvertedMaskLetsThePointerThrough) {
  Rect& button = Add(*canvas, "Button", 100, 100, 100, 100);
  Ear& ear = AddEar(button);
  SceneObject& darkness = canvas->AddChild("Darkness");
  Mask& mask = darkness.Add<Mask>();
  mask.inverted = true;
  // The hole spans x from 100 to 150, the left half of the button. So (175, 150) meets the
  // darkness, and (125, 150) reaches the button through the hole.
  mask.SetHoleOnScreen({{100, 100}, {150, 200}});
  Click({175, 150});
  EXPECT_EQ("", ear.heard);
  Click({125, 150});
  EXPECT_EQ("Enter Down Up Click ", ear.heard);
}

TEST_F(InterfaceTest, AnElementKeepsItsPlaceInANewParent) {
  Rect& left = Add(*canvas, "Left", 0, 0, 300, 300);
  Rect& right = Add(*canvas, "Right", 1000, 0, 300, 300);
  Rect& moved = Add(left.GameObject(), "Moved", 10, 10, 50, 50);
  EXPECT_FLOAT_EQ(10, moved.ScreenBox().min.x);
  // `left` and `bottom` are kept and now count from the new parent: 1000 + 10 = 1010.
  moved.GameObject().SetParent(&right.GameObject());
  moved.Changed();
  EXPECT_FLOAT_EQ(1010, moved.ScreenBox().min.x);
}

TEST_F(InterfaceTest, TextsFitOrAreCutShort) {
  SceneObject& object = canvas->AddChild("Label");
  Text& text = object.Add<Text>();
  text.SetText("Battle");
  Rect& rect = Rect::Of(object);
  // A label without a set width is as wide as its text. A width set by hand takes precedence, and
  // the longer text then has to manage with 80.
  const float width = rect.ScreenBox().Size().x;
  text.SetText("Battle of the Seven Seas");
  EXPECT_GT(rect.ScreenBox().Size().x, 2 * width);
  rect.SetWidth(80);
  EXPECT_FLOAT_EQ(80, rect.ScreenBox().Size().x);
}

TEST_F(InterfaceTest, ALanguageMayWantLargerLettersInTheSameLines) {
  SceneObject& object = canvas->AddChild("Label");
  Text& text = object.Add<Text>();
  text.SetText("Battle of the Seven Seas");
  const Vector2 usual = Rect::Of(object).ScreenBox().Size();
  // Tables() gives access to settings that other tests share, so this copy is put back as soon as
  // the large text has been measured.
  const texts::Source before = texts::Tables();
  texts::Tables().look = [] { return texts::Look{.sizeFactor = 1.5f}; };
  // Differs from the first text in one letter, so that even a SetText that ignores equal texts has
  // to measure it again.
  text.SetText("Battle of the seven Seas");
  const Vector2 large = Rect::Of(object).ScreenBox().Size();
  texts::Tables() = before;
  EXPECT_NEAR(1.5f * usual.x, large.x, 0.03f * large.x);
  EXPECT_FLOAT_EQ(usual.y, large.y);
}

TEST_F(InterfaceTest, ANewTweenTakesOverFromTheOneUnderWay) {
  SceneObject& box = canvas->AddChild("Box");
  // The tweens must go on while the game's time stands still, because they run in real time.
  scene.GetClock().SetTimeScale(0);
  const Completion<> grown = ScaleTo(box, {2, 2}, 0.3f);
  scene.Run(0.1);
  EXPECT_GT(box.scale.x, 1.3f);
  // The new tween ends the old one at once and reports it as done, so that code waiting for
  // `grown` isn't left hanging. The box then shrinks from the size it has reached.
  const Completion<> shrunk = ScaleTo(box, {0, 0}, 0.2f);
  EXPECT_TRUE(grown.IsDone());
  EXPECT_FALSE(shrunk.IsDone());
  scene.Run(0.25);
  EXPECT_TRUE(shrunk.IsDone());
  EXPECT_FLOAT_EQ(0, box.scale.x);
  scene.GetClock().SetTimeScale(1);
}

TEST_F(InterfaceTest, CodeClicksLikeThePlayer) {
  Rect& button = Add(*canvas, "Button", 0, 0, 100, 100);
  Button& pressed = button.GameObject().Add<Button>();
  int clicks = 0;
  const Subscription subscription = pressed.Clicked().Subscribe([&] { ++clicks; });
  // A click from code and one from the pointer raise the same event, which makes two. When the
  // button isn't interactable, the pointer's click adds nothing.
  pressed.Click();
  Click({50, 50});
  EXPECT_EQ(2, clicks);
  pressed.SetInteractable(false);
  Click({50, 50});
  EXPECT_EQ(2, clicks);
}

}  // namespace
}  // namespace warfleet::ui
