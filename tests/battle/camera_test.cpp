/*
 * Drives the battle camera as a player would, through pointer events, touches, window sizes and
 * focus calls, and checks where the view ends up. The fixture builds a battle with a camera; input
 * reaches it by way of the drag tracker or the global Input. The camera takes time to arrive, so a
 * test gives input, runs the battle and then compares position and size. Device, Screen and Input
 * are shared globals, which the fixture saves and restores. The last two tests need no battle and
 * check calculations alone.
 */
#include "battle/scene/camera.h"

#include <gtest/gtest.h>

#include "battle/scene/battle_audio.h"
#include "core/audio_source.h"
#include "core/camera.h"
#include "data/model/settings.h"
#include "engine/base/device.h"
#include "engine/drawing/screen.h"
#include "engine/drawing/sprites.h"
#include "engine/input/input.h"
#include "engine/ui/rect.h"
#include "test_battle.h"

namespace warfleet::battle {

namespace {

class Settings final : public ISettingsManager {
 public:
  Settings() : ISettingsManager(_model) {}
  void Save() override { _settingsSaved.Raise(); }

 private:
  data::SettingsModel _model;
};

// A battle seen through its camera, which starts at the player's cruiser.
class CameraTest : public testing::Test {
 protected:
  explicit CameraTest(bool isHandheld = false) {
    Device::Current().isHandheld = isHandheld;
    SetScreen(1778, 1000);
    SceneObject& object = battle.scene->AddObject("Camera");
    auto& initialiser = object.Add<CameraInitialiser>();
    initialiser.mainCamera = &object.Add<Camera>();
    initialiser.dragTracker = tracker = &object.Add<TogglableDragTracker>();
    parts.emplace(initialiser.Initialise(settings, *battle.player, *battle.opponent, permitters,
                                         battle.battle->Factories().UpdaterProvider()));
    battle.Run(2);
  }
  ~CameraTest() override {
    Device::Current() = _device;
    Screen::Current() = _screen;
    Input::Current() = _input;
  }

  static void SetScreen(int width, int height) {
    Screen::Current().width = width;
    Screen::Current().height = height;
  }
  ICamera& View() { return parts->MainCamera; }
  float X() { return View().Position().x; }
  void Frame() { battle.Run(1 / 60.0); }
  // Splits the distance evenly over the frames: Swipe(-200) sends ten drags of -20 pixels, with a
  // frame after each, and moves the view to the right. The drag stays open until Release() ends
  // it.
  void Swipe(float pixels, int frames = 10) {
    tracker->OnPointer({PointerEvent::Kind::BeginDrag, {900, 500}, {}});
    for (int i = 0; i < frames; ++i) {
      tracker->OnPointer({PointerEvent::Kind::Drag, {900, 500}, {pixels / frames, 0}});
      Frame();
    }
  }
  void Release() {
    tracker->OnPointer({PointerEvent::Kind::EndDrag, {900, 500}, {}});
    battle.Run(1);
  }
  void Wheel(float turn, Vector2 at) {
    tracker->OnPointer({PointerEvent::Kind::Wheel, at, {0, turn}});
    battle.Run(1);
  }
  // The limit lies just above the 50.654 of CameraVisibleXRange() to allow for rounding. In the
  // widest view at 1778 by 1000, half the width is 28.49 * 1.778 = 50.65, so the camera has to
  // stand almost exactly at 0.
  bool ShowsOnlySea() {
    constexpr float halfSea = 50.7f;
    const Vector2 size = View().GetSize();
    return X() - size.x / 2 >= -halfSea && X() + size.x / 2 <= halfSea;
  }

  TestBattle battle;
  Settings settings;
  NavigationPermitters permitters;
  TogglableDragTracker* tracker;
  // Empty until the constructor's body has made the objects that Initialise() needs. Declared
  // after the battle, settings and permitters, it is destroyed before them.
  std::optional<CameraComponents> parts;

 private:
  // Default member initialisers run before the constructor's body, so these hold the globals as
  // they were before the body changed them.
  const Device _device = Device::Current();
  const Screen _screen = Screen::Current();
  const Input _input = Input::Current();
};

class HandheldCameraTest : public CameraTest {
 protected:
  HandheldCameraTest() : CameraTest(true) {}
  void Touch(std::vector<Vector2> places) {
    Input::Current().touches.clear();
    // Numbers the touches from 1 in the order of the places, so a finger keeps its number from
    // call to call if the order stays the same.
    for (const Vector2 place : places)
      Input::Current().touches.push_back({static_cast<int>(Input::Current().touches.size()) + 1, place});
    Frame();
  }
};

}  // namespace

TEST_F(CameraTest, GoesFromOneCruiserToTheOtherByWayOfTheOverview) {
  EXPECT_LT(X(), -25);
  parts->CameraFocuser.FocusOnEnemyCruiser();
  // The handler keeps the largest size so far in its own state. Once the view is past x = 5, it
  // must have been wider than 24, which a straight pan at a cruiser's close size would not reach.
  const Subscription moved = View().PositionChanged().Subscribe([&, largest = 0.0f]() mutable {
    largest = std::max(largest, View().OrthographicSize());
    if (X() > 5) EXPECT_GT(largest, 24);
  });
  battle.Run(3);
  EXPECT_GT(X(), 25);

  parts->CameraFocuser.FocusOnOverview();
  battle.Run(2);
  EXPECT_NEAR(28.49f, View().OrthographicSize(), 0.01f);
  EXPECT_NEAR(7.05f, View().Position().y, 0.01f);
  EXPECT_EQ(0, X());
}

TEST_F(CameraTest, ASwipeLeadsUntilItEndsAndTheViewStaysThere) {
  const float before = X();
  Swipe(-200);
  EXPECT_GT(X(), before + 2);
  parts->CameraFocuser.FocusOnOverview();  // ignored during a swipe
  Release();
  // Had the overview been accepted, the size would have gone towards 28.49.
  const float after = X(), size = View().OrthographicSize();
  EXPECT_LT(size, 18);
  battle.Run(1);
  EXPECT_EQ(after, X());

  parts->CameraFocuser.FocusOnPlayerCruiser();
  battle.Run(2);
  EXPECT_NEAR(before, X(), 0.01f);
}

// The view of a cruiser reaches further out than the player can move the camera.
TEST_F(CameraTest, TheViewOfACruiserDoesNotJumpWhenThePlayerTakesOver) {
  const float before = X();
  // Ten drags of -0.2 pixels hardly move anything, yet they hand control to the player. Forcing
  // the camera into the player's narrower range at that moment would show as a jump in X.
  Swipe(-2);
  Release();
  EXPECT_NEAR(before, X(), 1);
  Wheel(-0.1f, {900, 500});
  EXPECT_NEAR(before, X(), 4);
  // Zoomed out fully, the view is as wide as the sea, which leaves 0 as the one place for the
  // camera.
  Wheel(-1000, {900, 500});
  EXPECT_NEAR(0, X(), 0.1f);
}

TEST_F(CameraTest, TheWheelZoomsTowardsThePointerAndNeverBeyondTheSea) {
  parts->CameraFocuser.FocusOnOverview();
  battle.Run(2);
  const Vector2 pointer{1400, 500};
  const float pointedAt = View().ScreenToWorldPoint(pointer).x;
  Wheel(3, pointer);
  EXPECT_LT(View().OrthographicSize(), 25);
  EXPECT_NEAR(pointedAt, View().ScreenToWorldPoint(pointer).x, 0.5f);

  // Pixel 1777 is the last column of the screen, so zooming in there pushes the view towards the
  // edge of the sea. The size stops at exactly 5, however far the wheel turns.
  for (int i = 0; i < 20; ++i) Wheel(5, {1777, 500});
  EXPECT_EQ(5, View().OrthographicSize());
  EXPECT_TRUE(ShowsOnlySea());
  for (int i = 0; i < 20; ++i) Wheel(-5, pointer);
  EXPECT_NEAR(28.49f, View().OrthographicSize(), 0.01f);
  EXPECT_TRUE(ShowsOnlySea());
}

TEST_F(CameraTest, ScrollsWhileThePointerRestsAtTheEdgeOfTheScreen) {
  Input::Current().pointerPosition = {1776, 500};
  battle.Run(5);
  EXPECT_GT(X(), 19);
  EXPECT_TRUE(ShowsOnlySea());
  // Negative coordinates must not be taken for the left edge, which would scroll the view back.
  Input::Current().pointerPosition = {-1, -1};  // it has left the window
  const float x = X();
  battle.Run(1);
  EXPECT_NEAR(x, X(), 0.01f);
}

TEST_F(CameraTest, APointerAtTheEdgeOfTheScreenHoldsNothingOnceScrollingIsForbidden) {
  Input::Current().pointerPosition = {1776, 500};
  battle.Run(5);
  // The wheel's filter also governs scrolling at the edge. The pointer still rests at pixel 1776,
  // so the view could not return to the player's cruiser if the edge kept its hold.
  permitters.ScrollWheelAndPinchZoomFilter.SetIsMatch(false);
  parts->CameraFocuser.FocusOnPlayerCruiser();
  battle.Run(3);
  EXPECT_LT(X(), -25);
}

TEST_F(CameraTest, WhatIsNotPermittedMovesNothing) {
  NavigationPermitterManager manager(permitters);
  // Forbidden before the pause, so that the saved state is mixed: restoring has to bring back the
  // buttons but leave swipes forbidden.
  permitters.SwipeFilter.SetIsMatch(false);
  const NavigationPermittersState state = manager.PauseNavigation();
  const float x = X(), size = View().OrthographicSize();
  Swipe(-200);
  Release();
  Wheel(-3, {900, 500});
  EXPECT_EQ(x, X());
  EXPECT_EQ(size, View().OrthographicSize());

  manager.RestoreNavigation(state);
  EXPECT_TRUE(permitters.NavigationButtonsFilter.IsMatch());
  EXPECT_FALSE(permitters.SwipeFilter.IsMatch());
  Wheel(-3, {900, 500});
  EXPECT_GT(View().OrthographicSize(), size);
}

TEST_F(CameraTest, TheEndOfACruiserComesBeforeAllElse) {
  battle.opponent->Destroy();
  parts->CruiserDeathCameraFocuser.FocusOnLosingCruiser(*battle.opponent);
  battle.Run(4);
  EXPECT_NEAR(battle.opponent->Position().x, X(), 0.1f);
  EXPECT_EQ(10, View().OrthographicSize());
  Swipe(400);
  Release();
  parts->CameraFocuser.FocusOnPlayerCruiser();
  battle.Run(2);
  EXPECT_NEAR(battle.opponent->Position().x, X(), 0.1f);
}

// The event is raised again while the view stays at its target: not in the first frame, but later
// exactly once more for one more frame. A listener that wants a single arrival has to see to that
// itself.
TEST_F(CameraTest, TellsWhenItHasArrived) {
  int arrivals = 0;
  const Subscription arrived = parts->CameraAdjuster.CompletedAdjustment().Subscribe([&] { ++arrivals; });
  parts->CameraFocuser.FocusOnOverview();
  Frame();
  EXPECT_EQ(0, arrivals);
  battle.Run(2);
  const int soFar = arrivals;
  Frame();
  EXPECT_EQ(soFar + 1, arrivals);
}

TEST_F(CameraTest, KeepsToTheSeaWhenTheWindowChangesItsShape) {
  parts->CameraFocuser.FocusOnOverview();
  battle.Run(2);
  // An unchanged size would show 28.49 * 2.4 = 68.4 to either side, far beyond the sea. It has to
  // shrink to about 50.654 / 2.4 = 21.1, which makes the full width 2 * 50.654 = 101.3.
  SetScreen(2400, 1000);
  battle.Run(2);
  EXPECT_TRUE(ShowsOnlySea());
  parts->CameraFocuser.FocusOnOverview();
  battle.Run(2);
  EXPECT_NEAR(101.3f, View().GetSize().x, 0.1f);
  battle.opponent->Destroy();
  SetScreen(1778, 1000);
  battle.Run(2);
  EXPECT_TRUE(ShowsOnlySea()) << "should keep to the sea while a cruiser sinks, too";
}

TEST_F(CameraTest, NoPanelHidesACruiserInTheWidestView) {
  SceneObject& display = battle.scene->AddObject("Display");
  display.Add<ui::Canvas>();
  ui::Rect& panel = ui::Rect::Of(display.AddChild("Panel"));
  panel.right = panel.bottom = 0;
  panel.width = panel.height = 500;
  auto& lift = battle.scene->FindFirst<Camera>()->GameObject().Add<ViewLift>();
  lift.camera = battle.scene->FindFirst<Camera>();
  lift.panels = {&panel.GameObject()};
  const auto waterLine = [&] { return View().WorldToScreenPoint({35, WaterLine}).y; };
  battle.Run(2);
  EXPECT_EQ(0, lift.camera->lift);
  parts->CameraFocuser.FocusOnOverview();
  battle.Run(3);
  EXPECT_GT(waterLine(), panel.ScreenBox().max.y);
  EXPECT_LT(View().WorldToScreenPoint({battle.opponent->Position().x + battle.opponent->Size().x / 2, 0}).x, 1760);
  panel.GameObject().SetActive(false);
  battle.Run(3);
  EXPECT_NEAR(355, waterLine(), 10);

  parts->CameraFocuser.FocusOnPlayerCruiser();
  battle.Run(3);
  // Now the panel is tall enough to reach above the water line in this view, too. As the
  // explanation, it has to lift the view even where it left the lift at 0 before.
  panel.height = waterLine() + 20;
  panel.Changed();
  lift.explanation = &panel.GameObject();
  panel.GameObject().SetActive(true);
  battle.Run(3);
  EXPECT_GT(waterLine(), panel.ScreenBox().max.y) << "an explanation should not hide the cruiser in any view";
}

TEST_F(CameraTest, TheDetailsInTheRightCornerHideNoCruiserOnThatSide) {
  SceneObject& object = battle.scene->AddObject("RightCamera");
  auto& initialiser = object.Add<CameraInitialiser>();
  initialiser.mainCamera = &object.Add<Camera>();
  initialiser.dragTracker = &object.Add<TogglableDragTracker>();
  object.Add<ViewLift>().camera = initialiser.mainCamera;
  // The cruisers change places, so for this camera FocusOnPlayerCruiser() goes to the opponent.
  const CameraComponents right = initialiser.Initialise(settings, *battle.opponent, *battle.player, permitters,
                                                        battle.battle->Factories().UpdaterProvider());
  right.CameraFocuser.FocusOnPlayerCruiser();
  battle.Run(3);
  const float stern = battle.opponent->Position().x + battle.opponent->Size().x / 2;
  EXPECT_LT(initialiser.mainCamera->WorldToViewport({stern, 0}).x, 0.75f);
  right.CameraFocuser.FocusOnOverview();
  battle.Run(3);
  EXPECT_NEAR(0, initialiser.mainCamera->aside, 0.01f) << "the overview should be centred";
}

TEST_F(CameraTest, FindsBackFromTheStrangestWindows) {
  const float x = X(), size = View().OrthographicSize();
  // The third window has the original shape again, so after aspect ratios of 0.6 and 6.3 the view
  // should be back where it began.
  for (const auto& [width, height] : {std::pair{600, 1000}, {1900, 300}, {1778, 1000}}) {
    SetScreen(width, height);
    battle.Run(2);
  }
  EXPECT_NEAR(x, X(), 0.2f);
  EXPECT_NEAR(size, View().OrthographicSize(), 0.2f);
  Swipe(-200);  // away from the predefined views
  Release();
  const float elsewhere = X();
  for (const auto& [width, height] : {std::pair{600, 1000}, {1900, 300}, {1778, 1000}}) {
    SetScreen(width, height);
    battle.Run(2);
  }
  EXPECT_NEAR(elsewhere, X(), 15);
  EXPECT_NEAR(size, View().OrthographicSize(), 8);
}

// At any aspect ratio, the view shows the whole ship and, below the upper bar, leaves room for a building on its
// highest mast.
TEST_F(CameraTest, TheOwnCruisersViewShowsAllThatCanBePressed) {
  for (const auto& [width, height] : {std::pair{1778, 1000}, {1440, 1080}, {2400, 1080}}) {
    SetScreen(width, height);
    battle.Run(2);
    const Bounds ship = battle.player->GameObject().Get<SpriteRenderer>().WorldBounds();
    // The first slot that GetSlots() returns is taken for the highest, so the check depends on
    // that order.
    const float highest =
        battle.player->SlotAccessor().GetSlots({SlotType::Mast, BuildingFunction::Generic, true})[0]->Position().y +
        3.8f;
    EXPECT_GT(View().WorldToScreenPoint(ship.min).x, 0) << width;
    EXPECT_LT(View().WorldToScreenPoint(ship.max).x, width) << width;
    // The bar's height of 120 is scaled by the tighter of the two ratios. At 1440 by 1080 that is
    // min(0.75, 1) = 0.75, so the bar takes 90 pixels and the limit is 990; at 2400 by 1080 it is
    // 1080 - 120 = 960.
    const float unit = std::min(static_cast<float>(width) / 1920, static_cast<float>(height) / 1080);
    EXPECT_LE(View().WorldToScreenPoint({0, highest}).y, static_cast<float>(height) - 120 * unit) << width;
  }
}

TEST_F(HandheldCameraTest, TwoFingersZoomAndAThirdEndsIt) {
  const float size = View().OrthographicSize();
  for (float apart = 600; apart > 300; apart -= 30) Touch({{900, 500}, {900 + apart, 500}});
  battle.Run(1);
  const float zoomedOut = View().OrthographicSize();
  EXPECT_GT(zoomedOut, size + 1);
  // Spreading two fingers would zoom in again; with a third on the screen, the size must stay
  // exactly the same.
  for (float apart = 300; apart < 600; apart += 30) Touch({{900, 500}, {900 + apart, 500}, {100, 100}});
  EXPECT_EQ(zoomedOut, View().OrthographicSize());
}

TEST_F(HandheldCameraTest, ASteepStrokeZooms) {
  const float size = View().OrthographicSize();
  // Three times as much movement upwards or downwards as sideways counts as a zoom. A step of -3
  // zooms out, and the opposite stroke returns to within 6% of the first size.
  tracker->OnPointer({PointerEvent::Kind::Drag, {900, 500}, {1, -3}});
  Release();
  EXPECT_GT(View().OrthographicSize(), size + 0.5f);
  tracker->OnPointer({PointerEvent::Kind::Drag, {900, 500}, {1, 3}});
  Release();
  EXPECT_NEAR(size, View().OrthographicSize(), 0.06f * size);
}

TEST_F(CameraTest, TheWindIsLoudestWhereMostIsSeen) {
  auto& source = battle.scene->AddObject("Wind").Add<AudioSource>();
  AudioSourceWF wrapper(source);
  const WindManager wind(wrapper, View(), parts->Settings);
  const struct {
    float size, volume;
  } views[] = {{4, 0}, {5, 0}, {16.75f, 0.5f}, {28.49f, 1}, {30, 1}};
  // The volume rises evenly from size 5 to 28.49 and is clamped outside: (16.75 - 5) / (28.49 - 5)
  // = 0.5. No frame runs in between, so the wind has to follow the change of size at once.
  for (const auto& view : views) {
    View().SetOrthographicSize(view.size);
    EXPECT_NEAR(view.volume, source.volume, 0.01f);
  }
}

// Whatever the screen, the same stretch of sea can be seen.
TEST(CameraCalculatorSettingsTest, TheWidestViewFitsTheScreen) {
  // Aspect ratio times largest size is nearly constant, being half the width of the sea: 1.333 *
  // 38 and 2 * 25.33 both give about 50.65.
  const struct {
    float aspect, largestSize;
  } screens[] = {{1.333f, 38}, {1.6f, 31.66f}, {1.778f, 28.49f}, {2, 25.33f}, {2.333f, 21.71f}};
  for (const auto& screen : screens) {
    const CameraCalculatorSettings settings(screen.aspect);
    EXPECT_NEAR(screen.largestSize, settings.ValidOrthographicSizes().Max, 0.01f);
    EXPECT_NEAR(50.654f, settings.CameraVisibleXRange().Max, 0.001f);
  }
}

TEST(SpeedLevelTest, LevelsOutOfRangeAreClamped) {
  EXPECT_EQ(2, ZoomLevelConverter::LevelToMultiplier(7));
  EXPECT_EQ(0.1f, ZoomLevelConverter::LevelToMultiplier(-3));
  EXPECT_EQ(0.2f, ScrollLevelConverter::LevelToMultiplier(0));
  EXPECT_EQ(8, ScrollLevelConverter::LevelToMultiplier(10));
}

}  // namespace warfleet::battle
