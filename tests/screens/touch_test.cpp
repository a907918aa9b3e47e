// Plays the game with touch events alone, sent through SDL, on a phone of 6.5 inches.
#include <SDL.h>
#include <gmock/gmock.h>

#include "battle/hulls/i_cruiser.h"
#include "battle/scene/build_menu.h"
#include "engine/app.h"
#include "engine/base/device.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/files/preferences.h"
#include "engine/ui/keys.h"
#include "engine/ui/lists.h"
#include "engine/ui/pointer.h"
#include "network/meeting/connection_manager.h"
#include "player.h"
#include "scenes/screens_scene.h"
#include "screens/hub_screen.h"
#include "screens/shop_screen.h"

namespace warfleet::screens {
namespace {

// Fixture that turns positions on the screen into finger events and hands them to the application
// as SDL would. Tap and Swipe are built on Send, let the game run between events and end with the
// check that no button stays lit. Scenes, screen and device are global, so the destructor resets
// them for the tests that follow.
class TouchTest : public testing::Test {
 protected:
  static constexpr int width = 2400, height = 1080;
  // Pixels per millimetre. A screen of 6.5 inches with 2400 by 1080 pixels is about 67.7 mm high,
  // which makes nearly 16 pixels to the millimetre.
  static constexpr float millimetre = height / 67.7f;

  TouchTest() {
    Screen::Current() = {};
    Screen::Current().width = width;
    Screen::Current().height = height;
    Device::Current().isHandheld = true;
    // The position lies outside the window, so the mouse can't light up a button and disturb
    // ExpectNothingLit.
    Input::Current().Change({PointerChange::Kind::Move, {-1, -1}, 0, 0, {}});  // no mouse
    data::DataProvider& data = BeginAnew().GetDataProvider();
    data.GetGameModel().AddCompletedLevel({1, Difficulty::Normal});
    data.GetGameModel().HasAttemptedTutorial = true;
    // Adds the difference, so the balance is 1000 whatever it was: 300 gets 700 more, and 1200
    // would lose 200.
    data.GetWallet().Add(data::Currency::Credits, 1000 - data.GetWallet().Balance(data::Currency::Credits));
    Preferences::Current().Set("LumoShowActivityPanel", "");
  }
  ~TouchTest() override {
    Scenes::Current().RemoveAll();
    Screen::Current() = {};
    Device::Current().isHandheld = false;
    BeginAnew();
  }
  void Load(const char* scene) {
    Scenes::Current().Load(scene);
    Run(0.3);
  }
  static void Run(double seconds) { PlayFor(seconds); }

  // SDL gives the position of a finger as a fraction of the window, with y counted from the top,
  // whereas the game counts pixels from the bottom. The point (1200, 270) is therefore sent as
  // (0.5, 0.75).
  static void Send(SDL_EventType type, int finger, Vector2 at) {
    SDL_Event event{};
    event.type = type;
    event.tfinger.type = type;
    event.tfinger.touchId = 1;
    event.tfinger.fingerId = finger;
    event.tfinger.x = at.x / width;
    event.tfinger.y = 1 - at.y / height;
    Application::TakeInput(event);
  }
  // The finger stays down for 0.08 s, well short of the long press of 0.8 s that the battle test
  // uses.
  void Tap(Vector2 at) {
    Send(SDL_FINGERDOWN, 7, at);
    Run(0.08);
    Send(SDL_FINGERUP, 7, at);
    Run(0.2);
    ExpectNothingLit();
  }
  // The part before the first slash is searched for in the loaded scenes, and the rest is a path
  // below that object. A missing first part throws with the whole path, which fails the test with
  // a readable message.
  static SceneObject& Find(const std::string& path) {
    const size_t slash = path.find('/');
    SceneObject* const object = Scenes::Current().FindObject(path.substr(0, slash));
    if (!object) throw std::runtime_error("there is no " + path);
    return slash == std::string::npos ? *object : object->Child(path.substr(slash + 1));
  }
  static Vector2 MiddleOf(SceneObject& object) { return object.Get<ui::Rect>().ScreenBox().Centre(); }
  void Tap(const std::string& path) { Tap(MiddleOf(Find(path))); }
  // Moves a finger along each of these paths, all at the same time.
  void Swipe(const std::vector<std::pair<Vector2, Vector2>>& ways, double seconds = 0.3, bool areLifted = true) {
    // Sixty steps to the second: 0.3 s gives 18 steps, and 0.03 s gives 1.8, cut down to 1.
    // Anything below a sixtieth of a second would give no steps, and the fingers would not move.
    const int steps = static_cast<int>(seconds * 60);
    // These fingers are numbered from 1, in the order of their paths. Tap uses number 7, so the
    // two don't get mixed up.
    for (size_t i = 0; i < ways.size(); ++i) Send(SDL_FINGERDOWN, static_cast<int>(i) + 1, ways[i].first);
    for (int step = 1; step <= steps; ++step) {
      Run(0.01);
      // All fingers advance by the same share of their path before the game runs again. The last
      // step has the share 1 and so ends exactly on the target.
      for (size_t i = 0; i < ways.size(); ++i) {
        Send(SDL_FINGERMOTION, static_cast<int>(i) + 1,
             Lerp(ways[i].first, ways[i].second, static_cast<float>(step) / static_cast<float>(steps)));
      }
    }
    Run(0.05);
    if (!areLifted) return;
    for (size_t i = 0; i < ways.size(); ++i) Send(SDL_FINGERUP, static_cast<int>(i) + 1, ways[i].second);
    Run(0.2);
    ExpectNothingLit();
  }
  // Returns the looks of all buttons that can be pressed at the moment.
  static std::vector<const ui::ButtonLook*> Looks() {
    std::vector<const ui::ButtonLook*> looks;
    for (const ui::Canvas* canvas : ui::Canvas::Overlays()) {
      for (const ui::ButtonLook* look :
           canvas->GameObject().FindAllBelow<ui::ButtonLook>(SceneObject::Inactive::LeftOut)) {
        // A button counts only if a touch on its middle reaches it or something inside it. Those
        // covered by a popup or scrolled out of sight are left out.
        const SceneObject* at = ui::PointerRouter::Instance().Hit(MiddleOf(look->GameObject()));
        while (at && at != &look->GameObject()) at = at->Parent();
        if (at && look->IsInteractable()) looks.push_back(look);
      }
    }
    return looks;
  }
  // A finger must leave no highlight behind.
  static void ExpectNothingLit() {
    // Goes through all canvases and not just the overlays, so a highlight left on a covered screen
    // is found as well.
    for (ui::Canvas* canvas : ui::Canvas::All()) {
      for (const ui::ButtonLook* look :
           canvas->GameObject().FindAllBelow<ui::ButtonLook>(SceneObject::Inactive::LeftOut)) {
        EXPECT_FALSE(look->IsHovered() || look->IsPressed()) << look->GameObject().name;
      }
    }
  }
};

TEST_F(TouchTest, TheHarbourIsUsedWithFingers) {
  Load("ScreensScene");
  data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  Tap("DefaultLayout/Hub");
  Tap("HubScreen/Tabs/Shop");
  auto& list = Find("ShopPanelScreen/List").Get<ui::ScrollView>();
  const auto items = [] { return Find("ShopPanelScreen/List/Content").FindAllBelow<ShopItem>(); };
  const auto isSelected = [&](size_t item) {
    return items().at(item)->GameObject().Get<ui::ButtonLook>().IsSelected();
  };

  Tap(MiddleOf(items().at(2)->GameObject()));
  EXPECT_TRUE(isSelected(2));
  // Leaving a button before lifting the finger cancels the press.
  const Vector2 buy = MiddleOf(Find("ShopPanelScreen/Side/Buy"));
  // The finger goes down on the button and is lifted 200 pixels above it, so nothing is bought.
  // The tap that follows on the same spot does buy, which shows that the first attempt failed for
  // that reason alone.
  Swipe({{buy, buy + Vector2{0, 200}}});
  EXPECT_EQ(1u, game.GetExos().size());
  Tap(buy);
  EXPECT_EQ(2u, game.GetExos().size());

  Tap("ShopPanelScreen/Tabs/Bodykits");
  EXPECT_TRUE(isSelected(32)) << "the first bodykit that fits the player's cruiser should be selected";
  // Goes back to the start of the list, so that the swipe has somewhere to scroll to and any
  // movement shows as a position above 0.
  list.SetPosition(0);
  Run(0.1);
  const Vector2 row = MiddleOf(items().at(7)->GameObject());
  Swipe({{row, row + Vector2{0, 300}}}, 0.15);
  EXPECT_GT(list.Position(), 0);
  EXPECT_TRUE(isSelected(32)) << "a swipe must not select anything";
  // No result is expected of the second finger, but the list must cope with it: Swipe checks that
  // nothing stays lit, and the next tap has to work as usual.
  Swipe({{row, row + Vector2{0, 100}}, {row + Vector2{200, 0}, row + Vector2{200, 100}}});  // two fingers at once
  Tap("ShopPanelScreen/Back");
  EXPECT_TRUE(Find("HubScreen").IsActive());
  Tap("HubScreen/Tabs/Home");
  Tap("DefaultLayout/Last/Settings");
  const auto& zoom = Find("SettingsScreen/Pages/Game/Usual/Left/ZoomSpeed/Slider").Get<ui::Slider>();
  const Vector2 middle = MiddleOf(Find("SettingsScreen/Pages/Game/Usual/Left/ZoomSpeed/Slider"));
  Swipe({{middle, middle - Vector2{600, 0}}});
  EXPECT_EQ(2, zoom.Value());
}

// Each button reacts within an area of about 7 mm, even if it looks smaller.
TEST_F(TouchTest, ButtonsAreLargeEnoughForAFinger) {
  Load("ScreensScene");
  auto& god = *Scenes::Current().FindFirst<scenes::ScreensSceneGod>();
  const auto check = [&](const char* screen) {
    SCOPED_TRACE(screen);
    Run(0.3);
    for (const ui::ButtonLook* const look : Looks()) {
      SceneObject* const object = &look->GameObject();
      const Bounds box = object->Get<ui::Rect>().ScreenBox();
      // Tries four points 3.3 mm, or about 53 pixels, from the centre, which amounts to an area
      // 6.6 mm across. Points beyond the edge of the screen are passed over, as no finger can land
      // there.
      for (const Vector2 way : {Vector2{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        const Vector2 at = box.Centre() + way * (3.3f * millimetre);
        if (at.x < 0 || at.y < 0 || at.x > width || at.y > height) continue;
        // Buttons that stand side by side share the space between them.
        const SceneObject* const other = ui::PointerRouter::Instance().Hit(at);
        // Only buttons of more than 5 mm both ways, about 80 pixels, are excused like this. A
        // smaller one has to react even where a neighbour is close.
        if (other && std::min(box.Size().x, box.Size().y) > 5 * millimetre && other->FindAbove<ui::IFocusable>())
          continue;
        // A resting finger highlights the button below it.
        Send(SDL_FINGERDOWN, 1, at);
        // The highlight is updated as the game runs, so a moment must pass before it is checked.
        Run(0.01);
        EXPECT_TRUE(look->IsHovered()) << object->Parent()->name << "/" << object->name << " is "
                                       << box.Size().x / millimetre << " x " << box.Size().y / millimetre << " mm";
        // Swipe numbers its first finger 1 as well, so this drags the resting finger away and
        // lifts it near the upper edge. Lifting it in place would press the button and could leave
        // the screen under test.
        Swipe({{at, {width / 2, height - 2}}}, 0.03);
      }
    }
  };
  check("home");
  god.GotoHubScreen();
  check("harbour");
  god.GoToLoadoutScreen();
  check("shipyard");
  god.GoToSettingsScreen();
  check("settings");
  god.GotoShopScreen();
  check("market");
  god.GoToLevelsScreen();
  check("levels");
  Load("PvPInitializeScene");
  check("search for an opponent");
  // Ends what the search for an opponent may have begun before the battle is loaded.
  network::EndNetworkedPlay();
  Load("BattleScene");
  Run(3);
  // Opens a category first, so that the buttons of the build menu are among those checked.
  Tap("Categories/Factory");
  check("battle");
}

TEST_F(TouchTest, ABattleIsFoughtWithFingers) {
  Load("BattleScene");
  Run(3);
  const Camera& camera = *Camera::Main(Find("Hud").GetScene());
  const auto place = [&] { return camera.GameObject().WorldPosition().x; };

  // A long press shows what the button is for, and doesn't press it.
  const auto& menu = Find("BuildMenu").Get<battle::BuildMenu>();
  // The finger rests for 0.8 s and is lifted on the same button. The menu stays closed after that
  // but opens with the short tap below, so it is the time that makes the difference.
  Send(SDL_FINGERDOWN, 7, MiddleOf(Find("Categories/Factory")));
  Run(0.8);
  Send(SDL_FINGERUP, 7, MiddleOf(Find("Categories/Factory")));
  Run(0.2);
  EXPECT_FALSE(menu.IsOpen());
  Tap("Categories/Factory");
  EXPECT_TRUE(menu.IsOpen());
  Vector2 card = MiddleOf(Find("AirFactoryButton"));
  const SceneObject& slot = Find("slot-Deck-5-AntiAir");
  // Drags the card out of the menu and onto the deck. The slot is a place in the world, so the
  // camera converts it to a point on the screen, aimed one unit above the slot.
  Swipe({{card, camera.WorldToScreen(slot.WorldPosition() + Vector2{0, 1})}});
  EXPECT_NE(nullptr, Scenes::Current().FindObject("AirFactory(Clone)"));

  // A point at 70% of the height, away from the menu, where a swipe moves the view instead of
  // pressing something.
  const Vector2 sky{width / 2, height * 0.7f};
  Run(1);
  const float before = place();
  // The world follows the finger, so a swipe to the left takes the camera to the right and its x
  // grows. The second that follows lets the view come to rest before it is measured.
  Swipe({{sky, sky - Vector2{500, 0}}});
  Run(1);
  EXPECT_GT(place(), before + 1) << "the view should follow a swipe";

  const float size = camera.orthographicSize;
  // The fingers start 800 pixels apart and end 200 apart. A larger orthographic size shows more of
  // the world, so it has to grow.
  Swipe({{sky - Vector2{400, 0}, sky - Vector2{100, 0}}, {sky + Vector2{400, 0}, sky + Vector2{100, 0}}});
  Run(1);
  EXPECT_GT(camera.orthographicSize, size * 1.05f) << "fingers that close should zoom out";
  const float wide = camera.orthographicSize;
  // The same movement in reverse, from 200 pixels to 800, must bring the view closer again. It is
  // measured against the size reached by zooming out, not the one at the start.
  Swipe({{sky - Vector2{100, 0}, sky - Vector2{400, 0}}, {sky + Vector2{100, 0}, sky + Vector2{400, 0}}});
  Run(1);
  EXPECT_LT(camera.orthographicSize, wide * 0.95f);
}

}  // namespace
}  // namespace warfleet::screens
