// Every screen of the menus can be used with the keyboard alone.
#include "engine/ui/keys.h"

#include <gmock/gmock.h>

#include "core/services.h"
#include "data/content/static_data.h"
#include "engine/drawing/screen.h"
#include "engine/files/preferences.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rect.h"
#include "player.h"
#include "scenes/screens_scene.h"
#include "screens/card_draw.h"
#include "screens/edition.h"
#include "screens/home_screen.h"
#include "screens/hub_screen.h"
#include "screens/settings_screen.h"
#include "screens/shop_screen.h"
#include "ui/message_box.h"

namespace warfleet::screens {
namespace {

namespace keys = ui::keys;

// Fixture that opens the menus on a well-filled saved game and drives them through the shared
// Input. Press is the basis: PutAt uses it to give an object the focus, and ExpectAllInReach uses
// both to walk a screen and compares what it reached with what Pressable found. Screen, scenes,
// input and preferences are global, so one test would see what another left behind if the
// destructor didn't clear the scenes and the focus.
class KeysTest : public testing::Test {
 protected:
  KeysTest() {
    Screen::Current() = {};
    data::DataProvider& data = BeginAnew().GetDataProvider();
    data::GameModel& game = data.GetGameModel();
    // Wins levels 1 to 19 and unlocks their loot by hand, since recording a level as completed
    // doesn't hand out its items here.
    for (int won = 1; won < 20; ++won) {
      game.AddCompletedLevel({won, Difficulty::Normal});
      for (const auto& item : data.GetStaticData().GetLevelLoot(won).Items()) item->UnlockItem(game);
    }
    for (const int captain : {3, 7, 9, 12, 14, 20, 21, 22, 23, 24, 25, 26}) game.Captains[captain]->isOwned = true;
    game.HasAttemptedTutorial = true;
    Preferences::Current().Set("LumoShowActivityPanel", "");
    Scenes::Current().Load("ScreensScene");
    PlayFor(0.3);
  }
  ~KeysTest() override {
    // The focus is a pointer to an object in a scene, so it is dropped before the scenes go.
    keys::RemoveFocus();
    Scenes::Current().RemoveAll();
    BeginAnew();
  }
  // Works only while ScreensScene is loaded, because the result of the search is dereferenced
  // unchecked.
  scenes::ScreensSceneGod& God() { return *Scenes::Current().FindFirst<scenes::ScreensSceneGod>(); }

  // Presses and releases a key without letting time pass, and returns what has the focus afterwards.
  static SceneObject* Press(const char* key) {
    // Press and release fall into the same frame. The router is given one pass to react to them,
    // and EndFrame then closes the frame so that the next call starts with a new one.
    Input& input = Input::Current();
    input.Press(KeyNamed(key));
    input.Release(KeyNamed(key));
    input.router->Route({});
    input.EndFrame();
    return keys::Focused();
  }
  // Without a focus, the first arrow key takes up the starting point instead of moving away from
  // it, so Down should land on the object itself. Callers compare the result with the object to be
  // sure of that.
  static SceneObject* PutAt(SceneObject& object) {
    keys::RemoveFocus();
    keys::SetFocusStart(object);
    return Press("Down");
  }

  // Returns what reacts to a click, found by probing the screen for objects that hear the pointer.
  static std::set<SceneObject*> Pressable() {
    // Types of components that hear the pointer without being something to click. They are
    // compared with the type of a component, not with the name of its object.
    static const std::set<std::string> notClickable{"Tooltip", "ScrollView", "Tabs", "PointerBackground",
                                                    "CaptainItem"};
    std::set<SceneObject*> found;
    const Screen& screen = Screen::Current();
    // The probes are 20 pixels apart, at 10, 30, 50 and so on, so an uncovered object that
    // measures at least 20 pixels both ways can't slip between them.
    for (float x = 10; x < static_cast<float>(screen.width); x += 20) {
      for (float y = 10; y < static_cast<float>(screen.height); y += 20) {
        // Climbs from what was hit to the nearest object that hears the pointer. Stopping there
        // keeps the containers around it out of the result.
        for (SceneObject* at = ui::PointerRouter::Instance().Hit({x, y}); at; at = at->Parent()) {
          const std::vector<Component*>& components = at->Components();
          const bool hears = std::any_of(components.begin(), components.end(), [](const Component* component) {
            return component->IsActiveAndEnabled() && (component->Type().callbacks & CallsOnPointer) &&
                   !notClickable.contains(component->Type().name);
          });
          if (!hears) continue;
          found.insert(at);
          break;
        }
      }
    }
    return found;
  }

  // Expects that Tab reaches everything that can be clicked, and that the arrow keys lead to all of it, too.
  static void ExpectAllInReach(const std::string& screen) {
    SCOPED_TRACE(screen);
    keys::RemoveFocus();
    SceneObject* const first = Press("Tab");
    ASSERT_NE(nullptr, first);
    std::vector<SceneObject*> all{first};
    // Tab should lead round in a circle back to the first object. The limit of 400 ends the loop
    // if the circle closes somewhere else.
    for (SceneObject* next = Press("Tab"); next != first && all.size() < 400; next = Press("Tab")) all.push_back(next);
    for (SceneObject* const pressable : Pressable()) {
      bool isReached = false;
      // A parent that has been reached counts too, as the pointer may hit a part of a control
      // whose focus belongs to the whole.
      for (const SceneObject* at = pressable; at && !isReached; at = at->Parent())
        isReached = std::find(all.begin(), all.end(), at) != all.end();
      const auto* const look = pressable->Find<ui::ButtonLook>();
      if (look && !look->IsInteractable()) continue;
      EXPECT_TRUE(isReached) << pressable->Parent()->name << "/" << pressable->name
                             << " can be pressed with the pointer only";
    }
    // Walks the screen as a graph whose edges are the arrow keys. An object is put on the list
    // only when it is new to the set of walked ones, so its arrows are tried once and the walk
    // ends even though arrows lead back and forth.
    std::set<SceneObject*> walked{first};
    for (std::vector<SceneObject*> left{first}; !left.empty();) {
      SceneObject& from = *left.back();
      left.pop_back();
      for (const char* arrow : {"Down", "Up", "Right", "Left"}) {
        if (from.Find<ui::Slider>() && (arrow[0] == 'R' || arrow[0] == 'L')) continue;  // changes the slider's value
        // The previous arrow may have moved the focus, so it is put back before the next one is
        // tried.
        SceneObject* const at = PutAt(from);
        ASSERT_EQ(&from, at) << from.name << " should have the focus, not " << (at ? at->name : "nothing");
        SceneObject* const next = Press(arrow);
        if (walked.insert(next).second) left.push_back(next);
      }
    }
    // Whatever Tab visits must also have turned up in the walk, which started from the same first
    // object.
    for (const SceneObject* object : all)
      EXPECT_TRUE(walked.contains(const_cast<SceneObject*>(object)))
          << "no arrow leads to " << object->Parent()->name << "/" << object->name;
    keys::RemoveFocus();
  }
};

TEST_F(KeysTest, EveryScreenIsUsedWithKeysAlone) {
  const auto visit = [](const char* name) {
    PlayFor(0.4);
    ExpectAllInReach(name);
  };
  visit("home");
  God().GoToLevelsScreen();
  visit("levels");
  God().GoToSkirmishScreen();
  visit("skirmish");
  God().GoToSettingsScreen();
  visit("settings");
  God().GoToLoadoutScreen();
  visit("shipyard");
  God().GoToChooseDifficultyScreen();
  visit("difficulty");
  God().GoStraightToTrashScreen(3);
  visit("trash talk");
  God().GotoHubScreen();
  visit("harbour");
  auto& hub = Scenes::Current().FindFirst<BattleHubScreensController>()->GameObject().Get<BattleHubScreensController>();
  hub.OpenLeaderboard();
  visit("leaderboard");
  hub.OpenProfile();
  visit("profile");
  for (const char* popup : {"EditCaptain", "EditName"}) {
    ui::Click(hub.GameObject().Child(std::string("Profile/Plate/") + popup));
    visit(popup);
    // Closes the popup again, so that it doesn't cover what is probed next.
    Press("Escape");
  }
  hub.ShowNews();
  visit("news");
  Press("Escape");
  hub.ShowHowFriendsMeet();
  visit("offline");
  Press("Escape");
  LumoGachaStoreManager::OpenLumoShop();
  visit("lucky cards");
  Press("Escape");
  God().GotoShopScreen();
  // The tabs show different items in the same screen, so the walk is repeated for each of these
  // three.
  for (const auto tab : {ShopPanelScreenController::Tab::Captains, ShopPanelScreenController::Tab::Heckles,
                         ShopPanelScreenController::Tab::Bodykits}) {
    Scenes::Current().FindFirst<ShopPanelScreenController>()->Open(tab);
    visit("market");
  }
  Scenes::Current().Load("PvPInitializeScene");
  visit("search for an opponent");
}

// No Tab or arrow comes before Return, so the home screen must react without a focus having been
// chosen. It counts as left once its controller can't be found any more.
TEST_F(KeysTest, ReturnPressesTheButtonThatMattersMostAtOnce) {
  PlayFor(0.5);
  ASSERT_TRUE(Scenes::Current().FindFirst<HomeScreenController>());
  Press("Return");
  PlayFor(0.5);
  EXPECT_FALSE(Scenes::Current().FindFirst<HomeScreenController>());
}

TEST_F(KeysTest, AKeyIsChangedWithKeysAlone) {
  God().GoToSettingsScreen();
  PlayFor(0.4);
  auto& settings = *Scenes::Current().FindFirst<SettingsScreenController>();
  ui::Click(settings.GameObject().Child("Tabs/Keys"));
  PlayFor(0.1);
  HotkeyRow& row = *settings.GameObject().FindBelow<HotkeyRow>();
  SceneObject& key = row.GameObject().Child("Key");
  ASSERT_EQ(&key, PutAt(key));
  // Return comes 0.4 s into a run of 0.6 s. That the row still listens at the end shows that this
  // Return wasn't itself taken as the new key.
  PlayFor(0.6, InputScript("0.4 key Return"));
  EXPECT_TRUE(settings.IsListening(row));
  PlayFor(0.2, InputScript("0 key P"));
  EXPECT_FALSE(settings.IsListening(row));
  EXPECT_EQ(KeyNamed("P"), settings.EditedHotkeys().PlayerCruiser);
  // Once a key has been assigned, the arrows must move the focus again instead of being caught by
  // the row.
  EXPECT_NE(&key, Press("Down"));
  settings.ListenForKeys(&row);
  ui::Click(settings.GameObject().Child("Back"));
  EXPECT_TRUE(ui::MessageBoxBig::Current()->IsOpen()) << "Back should work even while a key is being assigned";
  ui::Click(settings.GameObject().Child("Save"));
  // Drops the model in memory, so that the check below reads what Save has stored and not the copy
  // that the screen was editing.
  data::ApplicationModelProvider::Reset();
  const data::GameModel& saved = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  EXPECT_EQ(KeyNamed("P"), saved.Hotkeys->PlayerCruiser);
}

TEST_F(KeysTest, ANameIsWrittenWithKeysAlone) {
  God().GotoHubScreen();
  auto& hub = Scenes::Current().FindFirst<BattleHubScreensController>()->GameObject().Get<BattleHubScreensController>();
  hub.OpenProfile();
  PlayFor(0.4);
  // A reference into the model, which therefore shows the new name after each round without being
  // fetched again.
  const std::string& name =
      data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().PlayerName;
  // Return at 0.1 s opens the popup and Return at 0.7 s confirms it. End puts the cursor behind
  // the present name, so " the Bold" is added to "Charlie". Typing without End replaces the whole
  // name, so "Charlie the Bold" becomes "Ann".
  for (const auto& [keys, expected] :
       {std::pair{"0.3 key End\n0.5 type \" the Bold\"", "Charlie the Bold"}, {"0.5 type \"Ann\"", "Ann"}}) {
    PutAt(hub.GameObject().Child("Profile/Plate/EditName"));
    PlayFor(1, InputScript(std::string("0.1 key Return\n") + keys + "\n0.7 key Return"));
    EXPECT_EQ(expected, name);
    EXPECT_FALSE(hub.GameObject().Child("NamePopup").IsActive());
  }
}

}  // namespace
}  // namespace warfleet::screens
