// The display and the menu of a battle, and playing it from the keyboard.
#include <gtest/gtest.h>

#include "battle/buildables/build_speed.h"
#include "battle/buildables/i_boosts.h"
#include "battle/buildables/i_unit.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/user_target.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/slots.h"
#include "battle/scene/battle_menu.h"
#include "battle/scene/battle_scene_god.h"
#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/explanation_panel.h"
#include "battle/scene/game_end.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/i_battle_scene.h"
#include "battle/scene/music.h"
#include "core/fetchers.h"
#include "core/string_tables.h"
#include "data/content/prioritised_sound_keys.h"
#include "data/content/tempos.h"
#include "data/model/game_model.h"
#include "data/model/hotkeys_model.h"
#include "data/model/settings.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/sound/audio.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "player.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

// Plays a whole campaign battle through the global singletons: the screen, the application model,
// the scenes and the input. The constructor puts them into a known state and lets the scene run
// until its menu and its hud can be looked up, and the destructor undoes what a test may leave
// behind. Both pointers are borrowed from the loaded scene, so a test that removes the scenes must
// not use them afterwards.
class BattleSceneTest : public testing::Test {
 protected:
  BattleSceneTest() {
    Screen::Current() = {};
    data::ApplicationModelProvider::Reset();
    // The mode is set between the reset, which would discard it, and the loading of the scene that
    // is to be played in it.
    data::ApplicationModelProvider::ApplicationModel().Mode = GameMode::Campaign;
    Scenes::Current().Load("BattleScene");
    PlayFor(3);
    menu = Scenes::Current().FindFirst<MainMenuManager>();
    hud = Scenes::Current().FindFirst<Hud>();
  }
  ~BattleSceneTest() override {
    // A test may end in a pause or at another speed. The clock belongs to the global scenes, so it
    // would go on like that in the next test.
    Scenes::Current().GetClock().SetTimeScale(1);
    Scenes::Current().RemoveAll();
    // This position lies outside the screen, so no button of the next scene finds the pointer
    // above it after a test that clicked.
    Input::Current().pointerPosition = {-1, -1};
    Screen::Current() = {};
  }

  // The key comes after 0.1 s, which leaves 0.4 s for the reaction. This works during a pause,
  // too, since the tests close the menu with it while the time scale is 0.
  static void Press(const std::string& key) { PlayFor(0.5, InputScript("0.1 key " + key)); }
  static float Speed() { return Scenes::Current().GetClock().TimeScale(); }

  MainMenuManager* menu = nullptr;
  Hud* hud = nullptr;
};

// Opening the menu has to remember the speed and closing it has to bring back that very speed. The
// middle case matters most: a battle that was already paused must still be paused after the menu
// closes, instead of starting to run.
TEST_F(BattleSceneTest, GoesOnAfterTheMenuAsItWasBefore) {
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().Hotkeys->PauseSpeed =
      KeyNamed("P");
  for (const auto& [key, isStill] : {std::pair{"3", false}, {"P", true}, {"1", false}}) {
    Press(key);
    const float before = Speed();
    EXPECT_EQ(isStill, before == 0) << key;
    Press("Escape");
    EXPECT_TRUE(menu->IsShown());
    EXPECT_EQ(0, Speed());
    Press("2");  // no key reaches the battle now
    EXPECT_EQ(0, Speed());
    Press("Escape");
    EXPECT_FALSE(menu->IsShown());
    EXPECT_EQ(before, Speed()) << key;
  }
}

// The audio device outlives the scene. A battle removed while its menu is open therefore has to
// lift the pause of the effects itself, or the next scene would be without them.
TEST_F(BattleSceneTest, SoundsGoOnAfterABattleThatEndedInAPause) {
  Press("Escape");
  EXPECT_TRUE(Audio::Device().IsPaused(SoundKind::Effect));
  Scenes::Current().RemoveAll();
  EXPECT_FALSE(Audio::Device().IsPaused(SoundKind::Effect));
}

// A message about drones is started just before the first hit, which takes 80% of the hull and so
// gives cause for a warning that has to wait. The three hits of one point do hardly any damage,
// but give the delayed warnings a chance to be spoken. In the end, four hits have led to two
// warnings, each heard once.
TEST_F(BattleSceneTest, WarningsThatCouldNotBeSpokenFollowAtALaterHit) {
  Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  Cruiser& player = battle.Mine();
  std::vector<std::string> heard;
  // The filter keeps music and effects out of the list, so that the comparison at the end covers
  // spoken events alone.
  Audio::Device().onStart = [&](const AudioClip& clip) {
    if (clip.name.starts_with("Events/")) heard.push_back(clip.name);
  };
  battle.Factories().Sound().PrioritisedSoundPlayer().PlaySound(data::PrioritisedSoundKeys::Events::Drones::AllFocused);
  for (const float damage : {player.MaxHealth() * 0.8f, 1.0f, 1.0f, 1.0f}) {
    player.TakeDamage(damage, &battle.Theirs());
    PlayFor(4);
  }
  // The callback refers to a local list, while the device lives on after this test, so it has to
  // be removed before the list goes out of scope.
  Audio::Device().onStart = nullptr;
  EXPECT_EQ((std::vector<std::string>{"Events/drones-all-focused", "Events/cruiser-significantly-damaged",
                                      "Events/cruiser-under-attack"}),
            heard);
}

TEST_F(BattleSceneTest, ButtonsShowEitherCruiserOrBoth) {
  const Camera& camera = *Camera::Main(hud->GetScene());
  const SceneObject& buttons = hud->GetScene().FindObject("Navigation")->Child("Buttons");
  // Returns where the camera stands after it has had three seconds to travel. The own cruiser lies
  // at negative x and the enemy at positive x, with the overview around 0.
  const auto press = [&](const char* button) {
    ui::Click(buttons.Child(button));
    PlayFor(3);
    return camera.GameObject().at.x;
  };
  EXPECT_GT(press("EnemyCruiser"), 10);
  EXPECT_LT(press("PlayerCruiser"), -10);
  EXPECT_NEAR(0, press("Overview"), 5);
}

// The steps build on each other: a letter opens a group of buildings, another one chooses from it,
// the arrows move to another slot and Return places the building. Changing one step therefore
// changes what the later ones start from.
TEST_F(BattleSceneTest, IsPlayedFromTheKeyboard) {
  const SceneObject& camera = Camera::Main(hud->GetScene())->GameObject();
  Press("C");
  PlayFor(3);
  EXPECT_GT(camera.at.x, 0);  // the enemy lies to the right
  Press("Z");
  PlayFor(3);
  EXPECT_LT(camera.at.x, 0);

  // The slots are collected once, since they belong to the hull and stay there while buildings
  // come and go.
  const std::vector<Slot*> slots =
      Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle().Mine().GameObject().FindAllBelow<Slot>();
  const auto isAnyPlaceLit = [&] {
    return std::any_of(slots.begin(), slots.end(), [](const Slot* slot) { return slot->IsVisible(); });
  };
  Press("Q");
  EXPECT_FALSE(isAnyPlaceLit());  // no build menu is open yet
  // The same key is pressed with the popup and again after its removal. That it works the second
  // time shows that the popup had held it back.
  SceneObject& popup = Templates::Clone(Templates::Load("Network/PopupPanel"), hud->GetScene());
  popup.SetActive(true);
  Press("A");
  EXPECT_TRUE(hud->GetBuildMenu().ShownButtons().empty())
      << "keys should not reach the battle while a message covers it";
  popup.Remove();
  Press("A");
  EXPECT_FALSE(hud->GetBuildMenu().ShownButtons().empty());
  Press("Q");
  EXPECT_TRUE(isAnyPlaceLit());
  const auto taken = [&] {
    std::vector<float> places;
    for (const Slot* slot : slots) {
      if (!slot->IsFree()) places.push_back(slot->Position().x);
    }
    return places;
  };
  Press("W");  // there is room for several of these
  Press("Return");
  ASSERT_EQ(1u, taken().size());
  // The choice made with W is still in force after the first building was placed, so an arrow and
  // Return are enough for the second.
  Press("Left");
  Press("Return");
  EXPECT_EQ(2u, taken().size());
  // The key that opened the group also closes it, and the choice of a building goes with it.
  // Return then has nothing to place, and the count stays at two.
  Press("A");
  EXPECT_TRUE(hud->GetBuildMenu().ShownButtons().empty());
  Press("Return");  // no building is selected any more
  EXPECT_EQ(2u, taken().size());
}

// A guest's building only starts once the host has answered. Until then, an outline shows where it was ordered.
TEST_F(BattleSceneTest, ArrowsLeaveASlotThatTheMouseHasJustUsed) {
  const Cruiser& player = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle().Mine();
  Press("A");
  Press("W");
  // The two keys have chosen this building, and its specification decides which slots come into
  // question.
  const IBuildableWrapper<IBuilding>& chosen = *player.SelectedBuildingPrefab();
  const SlotSpecification& wanted = chosen.Buildable().GetSlotSpecification();
  ISlot& ordered = *player.SlotAccessor().GetFreeSlot(wanted);  // the keys aim at this slot first
  // An outline does not occupy the slot, which still counts as free. The keys must therefore look
  // at more than that to avoid ordering a second building in the same place.
  ordered.ShowOutline(chosen);
  // This is counted after the outline is shown and before the keys are used, so the difference at
  // the end is due to the keys alone.
  const size_t numOfFree = player.SlotAccessor().GetFreeSlots(wanted.Type).size();
  Press("Right");
  Press("Return");
  // Both checks are needed: the first shows that the outlined slot was left alone, the second that
  // Return did place a building in exactly one other slot.
  EXPECT_TRUE(ordered.IsFree());
  EXPECT_EQ(numOfFree - 1, player.SlotAccessor().GetFreeSlots(wanted.Type).size());
}

// One long game in which Tab goes to what needs attention, the arrows step through what stands in
// the view, and Return does what suits the selection: it sends builders, repairs or chooses a
// target. The phases share the selection and the buildings, so their order can't be changed
// freely.
TEST_F(BattleSceneTest, KeysReachWhatStandsOnTheSea) {
  using Buildings = data::StaticPrefabKeys::Buildings;
  Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  Cruiser& player = battle.Mine();
  // At this speed the first building can't be finished, so it keeps its builders and the second
  // one is still waiting when Tab looks for it.
  battle.BuildSpeedOf(Faction::Blues).SetBuildSpeed(BuildSpeed::InfinitelySlow);
  // Takes a free slot that suits the building. There has to be one, since the result is
  // dereferenced without a check.
  const auto start = [&](const IPrefabKey& key) -> IBuilding& {
    const auto& building = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
    return player.ConstructBuilding(building,
                                    *player.SlotAccessor().GetFreeSlot(building.Buildable().GetSlotSpecification()));
  };
  const IBuilding& first = start(Buildings::DroneStation);
  const IBuilding& second = start(Buildings::Artillery);  // has to wait
  PlayFor(0.5);
  // The step with Return would prove nothing if the second building already had builders here.
  ASSERT_EQ(0, second.DroneConsumer()->NumOfDrones());
  const ObservableValue<ITarget*>& selected = hud->ItemDetails().SelectedItem();
  Press("Tab");
  EXPECT_EQ(&second, selected.Value());
  Press("Return");
  EXPECT_LT(0, second.DroneConsumer()->NumOfDrones());
  Press("Left");
  EXPECT_NE(&second, selected.Value());

  // Now both buildings are to be finished, so that Tab no longer stops at one that waits for
  // builders and can reach the new factory instead.
  battle.BuildSpeedOf(Faction::Blues).SetBuildSpeed(BuildSpeed::VeryFast);
  PlayFor(20);
  start(Buildings::NavalFactory);
  PlayFor(20);
  Press("Tab");
  ASSERT_EQ(1u, hud->GetBuildMenu().ShownButtons().size());
  EXPECT_TRUE(dynamic_cast<const IUnit*>(hud->GetBuildMenu().ShownButtons().front()->Buildable()));
  // Kept as a reference, because the selection is compared with it after a ship has been ordered.
  ITarget& factory = *selected.Value();
  // A tenth of the health is left, so the factory survives and has something to repair. No ship is
  // ordered yet, so Return is still free for the repair button.
  factory.TakeDamage(0.9f * factory.MaxHealth(), nullptr);
  const SceneObject& key = hud->GameObject().Child("Details/Actions/Repair/Key");
  PlayFor(0.2);
  EXPECT_TRUE(key.IsActiveInScene()) << "the Return key should be shown on the repair button";
  hud->GetBuildMenu().ShownButtons().front()->TriggerClick();
  Press("Tab");
  ASSERT_EQ(&factory, selected.Value());
  EXPECT_FALSE(key.IsActiveInScene())
      << "Return now calls builders to the factory's ship, so the repair button should not show the key";

  // The arrows go by what the view shows. With the enemy in view, the same two keys that served
  // the own buildings now choose a target there.
  Press("C");
  PlayFor(3);
  Press("Right");
  Press("Return");
  const ITarget* const target = battle.UserChosenTargetHelper().UserChosenTarget();
  ASSERT_TRUE(target);
  EXPECT_EQ(Faction::Reds, target->GetFaction());

  Press("Z");
  PlayFor(3);
  // How many steps lie between the current selection and the first building is left open. The
  // limit ends the search if it can't be reached, and the next line then reports it.
  for (int i = 0; i < 9 && selected.Value() != &first; ++i) Press("Right");
  ASSERT_EQ(&first, selected.Value());
  Press("Delete");  // a short press is not enough
  EXPECT_FALSE(first.IsDestroyed());
  // The key is held from 0.1 s to 1.2 s, thus for 1.1 s, and the remaining 0.3 s are for the
  // destruction to take effect.
  PlayFor(1.5, InputScript("0.1 key-down Delete\n1.2 key-up Delete"));
  EXPECT_TRUE(first.IsDestroyed());
}

// The player has assigned other actions to Tab and Space. When Space closes a hint, it still performs its action, too.
TEST_F(BattleSceneTest, AKeyHasOneMeaning) {
  // The fixture resets the model before it loads the scene, so these assignments don't reach its
  // next test.
  data::HotkeysModel& hotkeys =
      *data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().Hotkeys;
  hotkeys.Factories = KeyNamed("Tab");
  hotkeys.ToggleSpeed = KeyNamed("Space");
  // The hint has to be one that waits for an answer, since otherwise Space would have no second
  // meaning that could get in the way of its action.
  hud->Explanation().DisplayText("A hint");
  hud->Explanation().OkButton().SetEnabled(true);
  PlayFor(0.5);
  ASSERT_TRUE(hud->Explanation().IsAsking());
  Press("Space");
  // Space has toggled the speed from running to paused, although it was also the key that answers
  // the hint.
  EXPECT_EQ(0, Speed());
  Press("Right");
  // Something must be selected before Tab is pressed. If Tab still had its usual meaning, it would
  // select a building, whereas here it opens a group of buildings and the selection is gone.
  const ITarget* const before = hud->ItemDetails().SelectedItem().Value();
  ASSERT_TRUE(before);
  Press("Tab");
  EXPECT_FALSE(hud->GetBuildMenu().ShownButtons().empty());
  EXPECT_FALSE(hud->ItemDetails().SelectedItem().Value());
}

TEST_F(BattleSceneTest, ABomberStaysBelowTheUpperBarOfAPhoneWhileTheNextShipIsDescribed) {
  // The size changes after the scene was loaded for the usual screen, so the view has to adapt
  // while the battle runs. The destructor restores the usual size.
  Screen::Current() = {.width = 2340, .height = 1080};
  const Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  const data::UnitKey& boat = data::StaticPrefabKeys::Units::AttackBoat;
  hud->ItemDetails().ShowDetails(battle.Factories().PrefabFactory().GetUnitWrapperPrefab(boat).Buildable());
  PlayFor(4);
  const Camera& camera = *Camera::Main(hud->GetScene());
  // Heights in the viewport grow upwards from 0 to 1. On this screen, 0.87 means 0.87 * 1080, or
  // about 940 pixels from the lower edge, which leaves some 140 pixels for the bar.
  constexpr float bombersInM = 15, belowBar = 0.87f;
  // Without a lift, the details would not have moved the view, and the check of the bomber's
  // height would say nothing about them.
  EXPECT_GT(camera.lift, 0);
  EXPECT_LT(camera.WorldToViewport({0, bombersInM}).y, belowBar);
}

TEST_F(BattleSceneTest, HintsMoveNoSlotAwayFromAFingerOnAPhone) {
  Screen::Current() = {.width = 2340, .height = 1080};
  const Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  const data::BuildingKey& turret = data::StaticPrefabKeys::Buildings::AntiShipTurret;
  IBuilding& chosen = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(turret).Buildable();
  constexpr const char* hint = "A hint that needs several lines, since it says where the next building should stand.";
  hud->GetBuildMenu().ShowBuildingGroupMenu(BuildingCategory::Defence);
  // The hint is hidden while the view settles, so that its appearance further down is the one
  // change that could move a slot.
  hud->Explanation().SetIsVisible(false);
  PlayFor(3);
  hud->ItemDetails().ShowDetails(chosen);

  const Camera& camera = *Camera::Main(hud->GetScene());
  const Vector2 slot = battle.Mine().SlotAccessor().GetFreeSlot(chosen.GetSlotSpecification())->Position();
  // This is where the finger is heading. The point on the screen is kept, and after the hint has
  // appeared it is turned back into a place in the world, which must still be within reach of the
  // slot.
  const Vector2 aimedAt = camera.WorldToScreen(slot);
  hud->Explanation().DisplayText(hint);
  PlayFor(0.3);
  constexpr float reachOfSlotInM = 1.5f;
  EXPECT_LT(Distance(slot, camera.ScreenToWorld(aimedAt)), reachOfSlotInM);

  // After the short moment in which a finger might land, the view gets time to come to rest, so
  // that the lift can serve as a reference.
  PlayFor(5);
  const float lift = camera.lift;
  EXPECT_GT(lift, 0);
  hud->Explanation().SetIsVisible(false);
  PlayFor(3);
  // Closing the hint must not move the view either. It returns to its usual height once the
  // details are hidden, as the last lines check.
  EXPECT_NEAR(lift, camera.lift, 0.001f);
  hud->ItemDetails().HideDetails();
  PlayFor(3);
  EXPECT_NEAR(0, camera.lift, 0.001f);
}

TEST_F(BattleSceneTest, TheViewKeepsStillWhileADescribedFactoryLaunchesShips) {
  const Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  IPrefabFactory& prefabs = battle.Factories().PrefabFactory();
  const auto& prefab = prefabs.GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::NavalFactory);
  Cruiser& mine = battle.Mine();
  ISlot& slot = *mine.SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification());
  auto& factory = dynamic_cast<IFactory&>(mine.ConstructBuilding(prefab, slot));
  // Waits in steps of a second and gives up after a minute, so a factory that is never finished
  // makes the test fail instead of hang.
  for (int i = 0; i < 60 && factory.GetBuildableState() != BuildableState::Completed; ++i) PlayFor(1);
  factory.StartBuildingUnit(prefabs.GetUnitWrapperPrefab(data::StaticPrefabKeys::Units::AttackBoat));
  // Declared before the subscription, whose callback writes to it, so that it outlives the
  // callback.
  int launched = 0;
  const Subscription launch = factory.UnitCompleted().Subscribe([&launched] { ++launched; });

  hud->ItemDetails().ShowDetails(factory);
  PlayFor(3);
  const Camera& camera = *Camera::Main(hud->GetScene());
  const float lift = camera.lift;
  EXPECT_GT(lift, 0);
  // These are 40 steps of 0.5 s, thus 20 s. The lift is compared after each step, since a brief
  // jerk at a launch would be missed by a single look at the end.
  for (int i = 0; i < 40; ++i) {
    PlayFor(0.5);
    ASSERT_NEAR(lift, camera.lift, 0.001f);
  }
  // At least two launches have to fall into that time, or the still view would prove nothing.
  EXPECT_GT(launched, 1);
}

// Covers the start of a battle against an opponent that is no cruiser: while nothing has been
// damaged, the second layer of the music has to be silent.
TEST(BossSceneTest, SoundsDangerousOnlyWhileACruiserIsNearlySunk) {
  data::ApplicationModel& application = BeginAnew();
  application.Mode = GameMode::Campaign;
  application.GetDataProvider().GetSettingsManager().SetAIDifficulty(Difficulty::Normal);
  Scenes::Current().Load("BattleScene");
  // A frame without any time is enough to make the scene's objects available. The level can then
  // be set before the battle goes on in earnest.
  Scenes::Current().Frame(0);
  Scenes::Current().FindFirst<BattleSceneGod>()->defaultLevel = 15;
  PlayFor(3);
  EXPECT_FALSE(Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle().Theirs().IsCruiser());
  EXPECT_EQ(0, Scenes::Current().FindFirst<LayeredMusicPlayer>()->secondarySource->volume);
  Scenes::Current().RemoveAll();
}

// The first half follows the tempo from the selected level into the rules for the opponent. The
// second half shows what such a tempo does in a battle.
TEST(OpponentsTempoTest, ComesFromTheLevelAndHurriesAllThatTheOpponentBuilds) {
  data::ApplicationModel& model = BeginAnew();
  model.Mode = GameMode::Campaign;
  model.SetSelectedLevel(20);
  PrefabFetcher fetcher;
  // The table is taken straight from the awaitable, without a coroutine that could wait for it, so
  // it has to be ready at once.
  const SideSetup opponent =
      NormalHelper(model, fetcher, *LocTableFactory::Instance().LoadStoryTableAsync().await_resume())
          .Rules()
          .Of(Faction::Reds);
  EXPECT_EQ(data::TempoOf(20, false), opponent.tempo);

  BattleRules rules;
  rules.Of(Faction::Reds).tempo = 1.5f;
  // Both sides get the same hull and begin the same building, so that the tempo makes the
  // difference. If the player's factory is at 0.02 after a second, the opponent's should be at
  // 0.03.
  TestBattle battle(rules, data::StaticPrefabKeys::Hulls::Trident, data::StaticPrefabKeys::Hulls::Trident);
  const IBuilding& mine = battle.Start(data::StaticPrefabKeys::Buildings::NavalFactory);
  const IBuilding& theirs = battle.Start(data::StaticPrefabKeys::Buildings::NavalFactory, Faction::Reds);
  battle.Run(1);
  // Guards the division in the next line against a building that has not been begun.
  EXPECT_GT(mine.BuildProgress(), 0);
  EXPECT_NEAR(1.5f, theirs.BuildProgress() / mine.BuildProgress(), 0.01f);
}

TEST(WelcomeTest, HurriesBuildingsButNoAircraft) {
  // Counts the boosts that a tempo brings for one kind of buildable, not their strength. Comparing
  // with a tempo of 1 leaves out boosts that are there anyway.
  const auto boosts = [](float tempo, Boost of) {
    BattleRules rules;
    rules.Of(Faction::Blues).isPerson = true;
    rules.Of(Faction::Blues).tempo = tempo;
    TestBattle battle(rules);
    return battle.player->CruiserSpecificFactories().GlobalBoostProviders().Of(of).Count();
  };
  EXPECT_GT(boosts(2, Boost::AllBuildings), boosts(1, Boost::AllBuildings));
  EXPECT_EQ(boosts(2, Boost::Aircraft), boosts(1, Boost::Aircraft));
}

TEST(WelcomeTest, HelpsThePlayerInTheFirstLevelsOnACalmSea) {
  data::ApplicationModel& model = BeginAnew();
  PrefabFetcher fetcher;
  const ILocTable& story = *LocTableFactory::Instance().LoadStoryTableAsync().await_resume();
  // Puts both kinds of help into one number: a faster tempo for the player and weaker health for
  // the opponent both raise it. A tempo of 1.2 against a health of 0.8 gives 1.5, and 1 stands for
  // no advantage.
  const auto help = [&](GameMode mode, int level, Difficulty difficulty) {
    model.Mode = mode;
    model.SetSelectedLevel(level);
    model.GetDataProvider().GetSettingsManager().SetAIDifficulty(difficulty);
    BattleRules rules = CreateHelper(model, fetcher, story)->Rules();
    return rules.Of(Faction::Blues).tempo / rules.Of(Faction::Reds).healthMultiplier;
  };
  // The help shrinks from level to level and is gone by level 7. On Hard it is limited to the
  // first level, and Harder and the coin battle get none.
  EXPECT_GT(help(GameMode::Campaign, 1, Difficulty::Normal), help(GameMode::Campaign, 3, Difficulty::Normal));
  EXPECT_GT(help(GameMode::Campaign, 3, Difficulty::Normal), 1);
  EXPECT_EQ(1, help(GameMode::Campaign, 7, Difficulty::Normal));
  EXPECT_GT(help(GameMode::Campaign, 1, Difficulty::Hard), 1);
  EXPECT_EQ(1, help(GameMode::Campaign, 2, Difficulty::Hard));
  EXPECT_EQ(1, help(GameMode::Campaign, 1, Difficulty::Harder));
  EXPECT_EQ(1, help(GameMode::CoinBattle, 1, Difficulty::Normal));
}

TEST_F(BattleSceneTest, MarksAttackersOutsideTheView) {
  Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  Cruiser& enemy = battle.Theirs();
  // Many builders and a high speed are there to finish the artillery within the three seconds
  // below, since the enemy needs a working gun to be marked.
  enemy.DroneManager().SetNumOfDrones(50);
  battle.BuildSpeedOf(Faction::Reds).SetBuildSpeed(BuildSpeed::VeryFast);
  const auto& gun =
      battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::Artillery);
  enemy.ConstructBuilding(gun, *enemy.SlotAccessor().GetFreeSlot(gun.Buildable().GetSlotSpecification()));
  PlayFor(3);
  // Counts the active marks among the children, since unused ones may remain there inactive.
  const auto shown = [&] {
    const std::vector<SceneObject*>& marks = hud->GameObject().Child("Attackers").Children();
    return std::ranges::count_if(marks, &SceneObject::IsActive);
  };
  EXPECT_EQ(1, shown());
  IPrefabFactory& prefabs = battle.Factories().PrefabFactory();
  const auto& launcher = prefabs.GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::VuravedivLauncher);
  enemy.ConstructBuilding(launcher, *enemy.SlotAccessor().GetFreeSlot(launcher.Buildable().GetSlotSpecification()));
  // No time passes between the order and this check, so the notice has to appear as soon as the
  // building is begun.
  EXPECT_EQ("The enemy is building an ultra weapon!",
            hud->GameObject().Child("Notice/Message").Get<ui::Text>().GetText());
  for (int i = 0; i < 60 && shown() == 1; ++i) PlayFor(1);
  EXPECT_EQ(2, shown()) << "the launcher of the satellite should be marked, too";

  hud->ItemDetails().ShowDetails(battle.Mine());
  ui::Rect& details = ui::Rect::Of(hud->GameObject().Child("Details"));
  // Moves the edge of the details so that they lie over a mark. The old value is kept, because the
  // last check of this part needs the usual layout again.
  const float usualBottom = std::exchange(details.bottom, 500);
  details.Changed();
  PlayFor(1);
  EXPECT_GT(2, shown()) << "the details should cover no mark";
  details.bottom = usualBottom;
  hud->ItemDetails().HideDetails();
  PlayFor(1);
  EXPECT_EQ(2, shown());

  // With the enemy in view, both attackers can be seen directly, so their marks have to disappear.
  Press("C");
  PlayFor(3);
  EXPECT_EQ(0, shown());

  const auto& airfield = prefabs.GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::AirFactory);
  IBuilding& factory =
      enemy.ConstructBuilding(airfield, *enemy.SlotAccessor().GetFreeSlot(airfield.Buildable().GetSlotSpecification()));
  PlayFor(3);
  // The airfield has to be finished by now, since it is told to produce at once.
  dynamic_cast<IFactory&>(factory).StartBuildingUnit(
      prefabs.GetUnitWrapperPrefab(data::StaticPrefabKeys::Units::Bomber));
  for (int i = 0; i < 60 && shown() == 0; ++i) PlayFor(1);  // until the bomber has left the view, which shows the enemy
  EXPECT_EQ(1, shown());
  Press("X");
  PlayFor(3);
  // The bomber keeps moving, so it is checked once a second for half a minute instead of at a
  // single place.
  for (int i = 0; i < 30; ++i) {
    PlayFor(1);
    EXPECT_EQ(0, shown()) << "a bomber that is drawn inside the view needs no mark";
  }
}

TEST_F(BattleSceneTest, ADoubleClickMeansOneTargetThoughTheViewMovesMeanwhile) {
  Battle& battle = Scenes::Current().FindFirst<BattleSceneGod>()->GetBattle();
  const auto& gun =
      battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::Artillery);
  Cruiser& enemy = battle.Theirs();
  enemy.DroneManager().SetNumOfDrones(50);
  IBuilding& target =
      enemy.ConstructBuilding(gun, *enemy.SlotAccessor().GetFreeSlot(gun.Buildable().GetSlotSpecification()));
  Press("X");
  PlayFor(3);
  const Camera& camera = *Camera::Main(hud->GetScene());
  // Aims one metre above the building's position and is evaluated anew at each call, so it follows
  // the building as the view moves.
  const auto place = [&] { return camera.WorldToScreen(target.Position() + Vector2{0, 1}); };
  const Vector2 before = place();
  const std::string click = " click " + std::to_string(before.x) + " " + std::to_string(before.y);
  // Both clicks go to the same point of the screen, 0.4 s apart. The first one opens the details
  // and moves the view, so the second no longer hits the same place in the world.
  PlayFor(1, InputScript("0.1" + click + "\n0.5" + click));
  // Heights on the screen grow downwards, so a view that moves up makes the building appear at a
  // larger y.
  EXPECT_GT(place().y, before.y + 5) << "the view should have moved up, above the details";
  EXPECT_EQ(&target, battle.UserChosenTargetHelper().UserChosenTarget());
}

// The worst enemy did most of the damage, even if something else struck last.
TEST(WorstEnemyTest, DidMostOfTheDamage) {
  for (const bool comesNuke : {false, true}) {
    TestBattle battle;
    // The prefabs serve as attackers, so no enemy building has to be constructed. The cast is
    // needed because the source of damage is not const.
    const auto enemy = [&](const data::BuildingKey& key) {
      return const_cast<IBuilding*>(&battle.Prefab(key).Buildable());
    };
    using data::StaticPrefabKeys::Buildings;
    WorstEnemy worst(*battle.player);
    battle.player->TakeDamage(1000, enemy(Buildings::Artillery));
    battle.player->TakeDamage(300, enemy(Buildings::Railgun));
    // Leaves 100 or 2000 points for the last blow, which counts for no more than it can still
    // take. The railgun thus comes to 300 + 100 = 400, less than the artillery's 1000, while the
    // nuke comes to 2000 and is the worst. Damage without a source is blamed on nobody.
    battle.player->TakeDamage(battle.player->Health() - (comesNuke ? 2000 : 100), nullptr);
    data::Downfall downfall;
    // The question is asked at the moment of destruction, when the last blow has been counted.
    const Subscription end = battle.player->Destroyed().Subscribe([&] { downfall = worst.GetDownfall(); });
    battle.player->TakeDamage(5000, enemy(comesNuke ? Buildings::NukeLauncher : Buildings::Railgun));
    EXPECT_EQ(comesNuke ? "Nuke" : "Guns", downfall.kind);
    EXPECT_EQ(enemy(comesNuke ? Buildings::NukeLauncher : Buildings::Artillery)->Name(), downfall.by);
  }
}

TEST(WorstEnemyTest, WouldHaveBeenStoppedByATurretThatWaitedForBuilders) {
  using data::StaticPrefabKeys::Buildings;
  using data::StaticPrefabKeys::Units;
  for (const bool isAnswer : {true, false}) {
    TestBattle battle;
    WorstEnemy worst(*battle.player);
    battle.Start(Buildings::Artillery);  // has all builders
    // The artillery was begun first and holds the builders, so this turret has to wait. It counts
    // as late if it could have stopped boats, which a turret against aircraft could not.
    battle.Start(isAnswer ? Buildings::AntiShipTurret : Buildings::AntiAirTurret);
    const auto& boat = battle.battle->Factories().PrefabFactory().GetUnitWrapperPrefab(Units::AttackBoat).Buildable();
    data::Downfall downfall;
    const Subscription end = battle.player->Destroyed().Subscribe([&] { downfall = worst.GetDownfall(); });
    // The first blow leaves the cruiser afloat and the second is far larger than its health, so
    // the boat has attacked before it sinks the ship.
    for (const float blow : {1e3f, 1e6f}) battle.player->TakeDamage(blow, const_cast<IUnit*>(&boat));
    EXPECT_EQ("Boats", downfall.kind);
    EXPECT_EQ(isAnswer, !downfall.late.empty());
  }
}

// The advice names a building that had to wait while all builders repaired the hull, but only if there was a defence
// against aircraft: a missing defence is the better advice. A paused unit and a building that needs more builders than
// there are don't count.
TEST(WorstEnemyTest, NamesABuildingDelayedByRepairsUnlessADefenceWasMissing) {
  using data::StaticPrefabKeys::Buildings;
  using data::StaticPrefabKeys::Units;
  // The first case lacks a defence, the second has one and a building that could have been begun,
  // and the third has one and a building that needs too many builders.
  for (const auto& [isDefended, waiting, isLate] :
       {std::tuple(false, &Buildings::Artillery, false), std::tuple(true, &Buildings::Artillery, true),
        std::tuple(true, &Buildings::NukeLauncher, false)}) {
    TestBattle battle;
    WorstEnemy worst(*battle.player);
    if (isDefended) battle.Build(Buildings::AntiAirTurret);
    // Paused at once, so the unit is unfinished without waiting for builders. It must not appear
    // in the advice.
    battle.Produce(Units::AttackBoat).PauseBuildingUnit();
    auto* const bomber =
        const_cast<IUnit*>(&battle.battle->Factories().PrefabFactory().GetUnitWrapperPrefab(Units::Bomber).Buildable());
    // The order matters: the damage gives the builders work on the hull, the second that follows
    // lets them take it up, and the building begun after that finds none of them free.
    battle.player->TakeDamage(1000, bomber);
    battle.Run(1);  // all builders repair
    battle.Start(*waiting);
    data::Downfall downfall;
    const Subscription end = battle.player->Destroyed().Subscribe([&] { downfall = worst.GetDownfall(); });
    for (const float blow : {1e3f, 1e6f}) battle.player->TakeDamage(blow, bomber);
    EXPECT_EQ("Aircraft", downfall.kind);
    EXPECT_EQ(isLate ? battle.Prefab(*waiting).Buildable().Name() : "", downfall.late);
  }
}

// The guest plays the cruiser on the right, so the view starts at positive x and C, which shows
// the enemy, leads to the left. The rest checks what differs in a match that can't be stopped.
TEST(MatchGuestTest, StartsAtTheOwnCruiserAndMustConfirmLeaving) {
  // This test has no fixture, so it resets the same global state itself.
  Screen::Current() = {};
  data::ApplicationModelProvider::Reset();
  Scenes& scenes = Scenes::Current();
  scenes.Load("MatchGuestScene");
  PlayFor(3);
  MainMenuManager& menu = *scenes.FindFirst<MainMenuManager>();
  const SceneObject& camera = Camera::Main(menu.GetScene())->GameObject();
  EXPECT_GT(camera.at.x, 0);
  PlayFor(3, InputScript("0.1 key C"));
  EXPECT_LT(camera.at.x, 0);

  menu.OnPause(true);
  EXPECT_FALSE(menu.IsShown()) << "the match went on, so its player should come back to the battle, not to the menu";
  menu.ShowMenu();
  // In a campaign the menu stops the clock. Here the other player goes on, so time has to run
  // behind the open menu.
  EXPECT_EQ(1, scenes.GetClock().TimeScale());
  const SceneObject& question = menu.GameObject().Child("Menu/Question");
  EXPECT_FALSE(question.IsActive());
  menu.QuitGame();
  EXPECT_TRUE(question.IsActive());
  // Closing the menu also withdraws the question, so that an old one does not await the player
  // when the menu is opened again.
  menu.DismissMenu();
  menu.ShowMenu();
  EXPECT_FALSE(question.IsActive());

  menu.ShowSettings();
  const SceneObject& page = menu.GameObject().Child("Menu/Settings");
  const auto& back = page.Child("Choice/Back/Label").Get<ui::Text>();
  // The label is compared with its own earlier text, so the test does not depend on the wording.
  const std::string before = back.GetText();
  auto& hasTips = page.Child("Groups/View/ToolTips/Toggle").Get<ui::Toggle>();
  hasTips.SetOn(!hasTips.IsOn());
  EXPECT_NE(before, back.GetText()) << "Back should say that the change is lost";
  const float saved = Audio::Device().Volume(SoundKind::Music);
  // The player tries out a volume without saving it, and the battle ends.
  Audio::Device().SetVolume(SoundKind::Music, 0);
  // The scene is removed with the settings still open, so they have no other occasion to take back
  // the volume that was tried out.
  scenes.RemoveAll();
  EXPECT_EQ(saved, Audio::Device().Volume(SoundKind::Music));
}

}  // namespace
}  // namespace warfleet::battle
