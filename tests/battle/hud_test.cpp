/*
 * Plays battles with the game's own prefabs and display, and checks that what the player presses,
 * what the battle does and what the display shows agree. The fixture creates the battle first,
 * clones the display into the same scene and connects the two; tests then act through cards,
 * buttons, slots, the UI manager or the battle's commands. Effects that need time are checked
 * after scene.Run or scene.Frame. HudTest is run for either side, so its tests speak of Mine and
 * Theirs rather than of colours. The last three tests need no battle.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "battle/battle.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/slots.h"
#include "battle/player_commands.h"
#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/build_menu.h"
#include "battle/scene/click_handlers.h"
#include "battle/scene/explanation_panel.h"
#include "battle/scene/game_speed.h"
#include "battle/scene/hints.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/i_camera.h"
#include "battle/scene/losses.h"
#include "battle/scene/ui_manager.h"
#include "battle/scene/waiting_marks.h"
#include "core/click_handler.h"
#include "core/fetchers.h"
#include "core/time.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/drawing/sprites.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"
#include "engine/input/input.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "ui/buttons.h"
#include "ui/panels.h"

namespace warfleet::battle {
namespace {

using data::StaticPrefabKeys::Buildings;
using data::StaticPrefabKeys::Units;
using Kind = PointerEvent::Kind;

// Moves nothing, but writes down each request with a space behind it. A test can therefore compare
// which requests came, in which order and how often.
struct StillCamera final : IPlayerCruiserFocusHelper {
  void FocusOnPlayerCruiserIfNeeded() override { moves += "cruiser "; }
  void FocusOnPlayerBowSlotIfNeeded() override { moves += "bow "; }
  std::string moves;
};

// A new player's first battle with its display, seen from the left side and, as in half of all matches, from the right.
class HudTest : public testing::TestWithParam<Faction> {
 protected:
  // The side under test gets the loadout of a new game, the other one a Raptor with default
  // settings. The battle must exist before the display is initialised, as the display is given a
  // reference to it. The short run lets some frames pass before a test looks at anything.
  HudTest() {
    BattleRules rules;
    rules.mode = GameMode::Campaign;
    rules.Of(GetParam()) = SetupOf(*staticData.InitialGameModel()->PlayerLoadout, prefabFetcher);
    rules.Of(Opposite(GetParam())) = {.hull = data::StaticPrefabKeys::Hulls::Raptor};
    battle =
        std::make_unique<Battle>(scene, BattleSetup{.rules = rules, .localSide = GetParam(), .uiManager = &manager});
    hud = &Templates::Clone(Templates::Load("BattleScene/Hud/Hud"), scene).Get<Hud>();
    hud->Initialise({*battle, manager, {"Somebody"}, {"Nobody"}, staticData, camera, focuser, navigationManager, time});
    scene.Run(0.1);
  }

  // Finds a card by the name of what it builds, be it a building or a unit, and whether or not its
  // menu is open. An unknown name throws, so a mistyped test fails with that name and not on a
  // null pointer.
  IBuildableButton& Card(const std::string& name) {
    for (IBuildableButton* button : hud->GetBuildMenu().BuildableButtons()) {
      if (button->Buildable()->PrefabName() == name) return *button;
    }
    throw std::invalid_argument("there is no card for " + name);
  }
  // Cards are known by an interface that has no scene object. The cast reaches the component
  // behind it, and throws if there is none.
  static SceneObject& ObjectOf(IBuildableButton& card) { return dynamic_cast<Component&>(card).GameObject(); }
  static bool IsPale(IBuildableButton& card) { return !dynamic_cast<ui::ITogglable&>(card).Enabled(); }
  const IBuildableWrapper<IBuilding>& Prefab(const IPrefabKey& key) {
    return battle->Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
  }
  const IBuildableWrapper<IUnit>& UnitPrefab(const IPrefabKey& key) {
    return battle->Factories().PrefabFactory().GetUnitWrapperPrefab(key);
  }
  // Looks at the local cruiser only. The list is a snapshot, so it must be fetched again after a
  // step that lights or hides slots. A lit slot need not be free: if no place is free, the one
  // that is taken is lit.
  std::vector<ISlot*> LitSlots() {
    std::vector<ISlot*> lit;
    for (Slot* slot : battle->Mine().GameObject().FindAllBelow<Slot>()) {
      if (slot->IsVisible()) lit.push_back(slot);
    }
    return lit;
  }
  // Hands the click straight to the slot, past the pointer router. It therefore arrives even if
  // the slot is hidden, and the slot has to decide whether it counts.
  static void Click(ISlot& slot) { dynamic_cast<Component&>(slot).OnPointer({Kind::Click, {}, {}, 0, 0, nullptr}); }
  IFactory& BuildFactory(const IPrefabKey& key) { return dynamic_cast<IFactory&>(Build(key)); }
  // Orders a building by the player's commands and runs the battle until it is completed, for at
  // most 600 * 0.5 = 300 seconds. The key must be in the loadout, a fitting slot must be free and
  // there must be enough drones. To see a building that still waits or is in progress, use the
  // commands directly.
  IBuilding& Build(const IPrefabKey& key) {
    ISlot* const slot = battle->Mine().SlotAccessor().GetFreeSlot(Prefab(key).Buildable().GetSlotSpecification());
    EXPECT_TRUE(battle->CommandsOf(GetParam()).Construct(*slot, Prefab(key)));
    IBuilding& building = *slot->Building().Value();
    for (int i = 0; i < 600 && building.GetBuildableState() != BuildableState::Completed; ++i) scene.Run(0.5);
    return building;
  }

  // Returns the words of the call-out, or nothing if it is hidden.
  std::string CallOut() {
    const SceneObject& callOut = hud->GameObject().Child("CallOut");
    return callOut.IsActiveInScene() ? callOut.Child("Words/Caption").Get<ui::Text>().GetText() : "";
  }

  // The order of these members matters. They are created from top to bottom, so the scene exists
  // before the clock is taken from it. They are destroyed from bottom to top, so the battle goes
  // before the scene and the manager that it refers to.
  const data::StaticData staticData;
  PrefabFetcher prefabFetcher;
  Scene scene{"Hud"};
  TimeWF time{scene.GetClock()};
  StillCamera camera;
  DummyCameraFocuser focuser;
  NavigationPermitters navigation;
  NavigationPermitterManager navigationManager{navigation};
  UIManager manager;
  std::unique_ptr<Battle> battle;
  // Points to a component of the cloned display in the scene. It is set in the constructor and
  // must not be used after the scene is gone.
  Hud* hud = nullptr;
};

// Follows the whole path of an order: a category opens the selector panel, a card selects its
// building and lights the places where it fits, and a press on such a place builds it.
TEST_P(HudTest, ACategoryACardAndALitPlaceMakeABuilding) {
  IBuildMenu& menu = hud->GetBuildMenu();
  menu.GetBuildingCategoryButton(BuildingCategory::Factory)->TriggerClick();
  EXPECT_EQ(ui::PanelState::Shown, menu.SelectorPanel().TargetState());
  Card("NavalFactory").TriggerClick();
  // Equality, not a search, so that a second request or one for the whole cruiser would be
  // noticed.
  EXPECT_EQ("bow ", camera.moves);
  // Before anything is built, the details show the prefab itself, which is why the pointers can be
  // compared.
  EXPECT_EQ(Card("NavalFactory").Buildable(), dynamic_cast<IBuildable*>(hud->ItemDetails().SelectedItem().Value()));
  ASSERT_EQ(1u, LitSlots().size());

  // The list is a temporary, but the slot that it points to belongs to the cruiser and stays
  // valid.
  ISlot& slot = *LitSlots()[0];
  Click(slot);
  ASSERT_FALSE(slot.IsFree());
  EXPECT_EQ("NavalFactory", slot.Building().Value()->PrefabName());
  // That was the last free slot of its kind, so the menu closes.
  EXPECT_EQ(ui::PanelState::Hidden, menu.SelectorPanel().TargetState());
  EXPECT_EQ(nullptr, hud->ItemDetails().SelectedItem().Value());
}

// A short hint is beside the cards, a long one above them.
TEST_P(HudTest, AHintDoesNotCoverTheOpenMenu) {
  const auto boxOf = [&](const char* path) { return ui::Rect::Of(hud->GameObject().Child(path)).ScreenBox(); };
  hud->GetBuildMenu().GetBuildingCategoryButton(BuildingCategory::Factory)->TriggerClick();
  for (const char* const text : {"Build!", "A hint that has so many words that it won't fit beside all of the cards"}) {
    hud->Explanation().DisplayText(text);
    scene.Run(1);
    const Bounds hint = boxOf("Explanation"), menu = boxOf("BuildMenu/SelectorPanel");
    // The boxes are apart if the hint begins to the right of the menu's right edge or above its
    // top edge. One of the two is enough, so the same check serves for short and long texts.
    EXPECT_TRUE(hint.min.x >= menu.max.x || hint.min.y >= menu.max.y) << text;
  }
}

// A finger hides the slot, so a card is dropped where the picture above the finger is.
TEST_P(HudTest, ACardIsDraggedOntoALitPlace) {
  // Pointer events carry screen positions, and a camera is needed to turn them into places in the
  // world. The fixture's StillCamera can't do that, so the test adds a real camera with the tag of
  // the main one.
  SceneObject& view = scene.AddObject("MainCamera");
  view.tag = "MainCamera";
  const Camera& eye = view.Add<Camera>();
  IBuildableButton& card = Card("AirFactory");
  card.TriggerClick();
  const std::vector<ISlot*> places = LitSlots();
  ASSERT_GT(places.size(), 2u);
  // Drags to a place in the world and lets go there, with the same pointer in both events. Pointer
  // 0 drops where it is; pointer 1 is treated as a finger, whose drop counts higher up.
  const auto drop = [&](Vector2 world, int pointer) {
    const Vector2 at = eye.WorldToScreen(world);
    Component& component = dynamic_cast<Component&>(card);
    component.OnPointer({Kind::Drag, at, {}, pointer, 0, &component.GameObject()});
    component.OnPointer({Kind::EndDrag, at, {}, pointer, 0, &component.GameObject()});
  };
  drop(places[0]->Position() + Vector2{0, 30}, 0);  // the sky
  EXPECT_TRUE(places[0]->IsFree());
  drop(places[0]->Position(), 0);
  EXPECT_FALSE(places[0]->IsFree());
  // The picture is a fifth of the screen's height above the finger, here 1080 / 5 = 216 pixels.
  // The difference of two converted points turns this into world units and doesn't depend on where
  // the camera is.
  const float raised = eye.ScreenToWorld({0, 1080.0f / 5}).y - eye.ScreenToWorld({0, 0}).y;
  // The finger is put lower by exactly that distance, so that the picture above it is on the slot.
  drop(places[1]->Position() - Vector2{0, raised}, 1);
  EXPECT_FALSE(places[1]->IsFree());
  // The next building can be placed at once.
  scene.Run(0.1);
  // The card is still selected after two drops, so its places are still lit, and two fewer of them
  // are free.
  EXPECT_EQ(places.size() - 2, std::ranges::count_if(LitSlots(), [](ISlot* lit) { return lit->IsFree(); }));
}

// The card is selected while the place is taken. After the loss the place must light up by itself,
// without another press on the card.
TEST_P(HudTest, ASlotWhoseBuildingIsLostIsOfferedToTheSelectedCard) {
  IBuilding& lost = Build(Buildings::AntiShipTurret);
  ISlot& place = *battle->Mine().SlotAccessor().GetSlot(lost);
  Card("AntiShipTurret").TriggerClick();
  EXPECT_FALSE(place.IsVisible());
  lost.TakeDamage(1e6f, nullptr);
  // A place isn't free at the moment its building is lost, so some time has to pass before it can
  // be offered.
  scene.Run(1.5);
  EXPECT_TRUE(place.IsVisible());
  Click(place);
  EXPECT_FALSE(place.IsFree());
}

// Opens another menu in the middle of a drag. No EndDrag is sent, so closing the menu alone has to
// put away both the picture at the pointer and the beacon at the place.
TEST_P(HudTest, ADraggedCardIsPutAwayWithItsMenu) {
  SceneObject& view = scene.AddObject("MainCamera");
  view.tag = "MainCamera";
  const Camera& eye = view.Add<Camera>();
  IBuildMenu& menu = hud->GetBuildMenu();
  menu.GetBuildingCategoryButton(BuildingCategory::Defence)->TriggerClick();
  Card("AntiShipTurret").TriggerClick();
  ISlot& place = *LitSlots().at(0);
  Component& card = dynamic_cast<Component&>(Card("AntiShipTurret"));
  card.OnPointer({Kind::Drag, eye.WorldToScreen(place.Position()), {}, 0, 0, &card.GameObject()});
  const SceneObject& picture = dynamic_cast<Component&>(menu).GameObject().Child("ClickAndDragIcon");
  const SceneObject& beacon = place.GameObject().Child("SlotImage/BuildingPlacementBeacon");
  ASSERT_TRUE(picture.IsActive());
  ASSERT_TRUE(beacon.IsActive());
  menu.GetBuildingCategoryButton(BuildingCategory::Factory)->TriggerClick();  // by its key, while the card is dragged
  EXPECT_FALSE(picture.IsActive());
  EXPECT_FALSE(beacon.IsActive()) << "the beacon would still shine when the slots are lit again";
}

// Changes the number of drones while a card is selected, and expects cards and slots to follow
// without a press. Three drones are too few for the AirFactory but enough for the EngineeringBay;
// with four the AirFactory can be built as well.
TEST_P(HudTest, WhatTheDronesCannotBuildIsPaleAndLightsNoPlace) {
  IDroneManager& drones = battle->Mine().DroneManager();
  Card("AirFactory").TriggerClick();
  EXPECT_FALSE(LitSlots().empty());
  drones.SetNumOfDrones(3);
  EXPECT_TRUE(LitSlots().empty()) << "no slot should be lit while there are too few drones";
  EXPECT_TRUE(IsPale(Card("AirFactory")));
  EXPECT_FALSE(IsPale(Card("EngineeringBay")));
  Card("AirFactory").TriggerClick();
  EXPECT_TRUE(LitSlots().empty());
  EXPECT_NE(nullptr, hud->ItemDetails().SelectedItem().Value());  // its details are still shown
  drones.SetNumOfDrones(4);
  EXPECT_FALSE(IsPale(Card("AirFactory")));
  EXPECT_FALSE(LitSlots().empty()) << "the selected card should light its slots again";
  // The selection changes while no slot is lit. There is nothing to put out at that moment, but
  // the card must be forgotten all the same, or the fourth drone would light its slots again.
  drones.SetNumOfDrones(3);
  manager.ShowCruiserDetails(battle->Mine());
  drones.SetNumOfDrones(4);
  EXPECT_TRUE(LitSlots().empty()) << "a card that is no longer selected should not light any slots";
}

// For a selected factory one card does three things in turn: the first press starts its unit, the
// second pauses it and the third resumes it. The rest of the test takes away the unit, the factory
// and finally the cruiser while the display still refers to them.
TEST_P(HudTest, AFactorysCardStartsPausesAndResumesItsUnit) {
  IFactory& factory = BuildFactory(Buildings::NavalFactory);
  EXPECT_TRUE(IsPale(Card("AttackBoat")));  // no factory is selected yet
  Card("EngineeringBay").TriggerClick();
  ASSERT_FALSE(LitSlots().empty());
  // Selects the factory in the way a press on the building does, by its click handler rather than
  // by the manager.
  factory.GameObject().GetBelow<ClickHandlerWrapper>().OnPointer({Kind::Click, {}, {}, 0, 0, nullptr});
  EXPECT_TRUE(LitSlots().empty()) << "selecting a factory should deselect the building";
  EXPECT_FALSE(IsPale(Card("AttackBoat")));
  Card("AttackBoat").TriggerClick();
  // The factory keeps the very prefab that the card stands for, so the addresses are equal.
  EXPECT_EQ(&UnitPrefab(Units::AttackBoat), factory.UnitWrapper());
  Card("AttackBoat").TriggerClick();
  EXPECT_TRUE(factory.IsUnitPaused().Value());
  Card("AttackBoat").TriggerClick();
  EXPECT_FALSE(factory.IsUnitPaused().Value());

  for (int i = 0; i < 100 && battle->Mine().UnitMonitor().AliveUnits().empty(); ++i) scene.Run(0.5);
  IUnit& boat = **battle->Mine().UnitMonitor().AliveUnits().begin();
  manager.ShowUnitDetails(boat);
  boat.RemoveFromScene();  // as for any unit that leaves the battle
  EXPECT_EQ(nullptr, hud->ItemDetails().SelectedItem().Value());

  manager.ShowFactoryUnits(factory);
  factory.Destroy();
  EXPECT_EQ(ui::PanelState::Hidden, hud->GetBuildMenu().SelectorPanel().TargetState());
  // The card can still be pressed although its factory is gone. There is nothing to compare
  // afterwards: the press just has to be survived.
  Card("AttackBoat").TriggerClick();  // while the panel is still sliding away

  battle->Mine().Destroy();
  manager.ShowFactoryUnits(factory);  // as if pressed just before the cruiser sank
  manager.SelectBuildingGroup(BuildingCategory::Factory);
  EXPECT_EQ(ui::PanelState::Hidden, hud->GetBuildMenu().SelectorPanel().TargetState());
}

// The factory takes the destroyed boat from its pool again, where it still counts as finished.
TEST_P(HudTest, ACardShowsNoProgressOfAShipThatIsNotStarted) {
  IFactory& factory = BuildFactory(Buildings::NavalFactory);
  manager.ShowFactoryUnits(factory);
  Card("AttackBoat").TriggerClick();
  // A reference, because the loop below waits for this list to change. A copy would stay as it is
  // now.
  const std::vector<IUnit*>& boats = battle->Mine().UnitMonitor().AliveUnits();
  for (int i = 0; i < 600 && (boats.empty() || boats[0]->GetBuildableState() != BuildableState::Completed); ++i)
    scene.Run(0.1);
  ASSERT_FALSE(boats.empty());
  // With no drones the factory can take the next boat but can't begin it. This holds the moment in
  // which the old boat's progress could still be seen.
  battle->Mine().DroneManager().SetNumOfDrones(0);
  boats[0]->Destroy();
  scene.Run(2);
  ASSERT_NE(nullptr, factory.UnitUnderConstruction());
  EXPECT_EQ(BuildableState::NotStarted, factory.UnitUnderConstruction()->GetBuildableState());
  EXPECT_EQ(0, ObjectOf(Card("AttackBoat")).Child("Picture/Progress").Get<ui::Image>().fillAmount);
}

TEST_P(HudTest, ABuildingIsTakenDownByALongPressOnly) {
  IBuilding& building = BuildFactory(Buildings::NavalFactory);
  manager.SelectBuilding(building);
  scene.Run(0.1);
  SceneObject& button = hud->GameObject().Child("Details/Actions/Delete");
  // Holds the button for the given time and then lets go. Half a second is too short to take the
  // building down, 0.9 seconds are enough.
  const auto press = [&](double seconds) {
    button.Get<ui::CanvasGroupButton>().OnPointer({Kind::Down});
    scene.Run(seconds);
    button.Get<ui::CanvasGroupButton>().OnPointer({Kind::Up});
  };
  press(0.5);
  EXPECT_FALSE(building.IsDestroyed());
  press(0.9);
  EXPECT_TRUE(building.IsDestroyed());
  // The building is gone while the button was still held, and its details have closed with it. The
  // release then comes to a button whose details are no longer shown, and must still count.
  EXPECT_EQ(nullptr, hud->ItemDetails().SelectedItem().Value());
  EXPECT_TRUE(dynamic_cast<Component&>(hud->GetBuildMenu()).GameObject().Get<ui::CanvasGroup>().interactable)
      << "the build menu should react again once the button is released";
}

// Which buttons are offered depends on the target and its state: an enemy can be chosen as a
// target, and the player's own ship can be repaired, but only once it is damaged.
TEST_P(HudTest, DetailsOfferWhatCanBeDone) {
  const auto isOffered = [&](const char* button) {
    return hud->GameObject().Child(std::string("Details/Actions/") + button).IsActiveInScene();
  };
  manager.ShowCruiserDetails(battle->Theirs());
  EXPECT_TRUE(isOffered("ChooseTarget"));
  EXPECT_FALSE(isOffered("Repair"));
  hud->GameObject().Child("Details/Actions/ChooseTarget").Get<ui::CanvasGroupButton>().TriggerClick();
  EXPECT_EQ(&battle->Theirs(), battle->UserChosenTargetHelper().UserChosenTarget());

  Cruiser& player = battle->Mine();
  manager.ShowCruiserDetails(player);
  EXPECT_FALSE(isOffered("ChooseTarget"));
  EXPECT_FALSE(isOffered("Repair"));
  player.TakeDamage(100, nullptr);
  // The buttons follow the ship's health with the next frames, not within TakeDamage.
  scene.Run(0.1);
  EXPECT_TRUE(isOffered("Repair"));

  IBuilding& seenBefore = BuildFactory(Buildings::NavalFactory);
  // The building is shown first and then replaced by the ship. If the details still listened for
  // the loss of the building, they would close although they show something else.
  manager.SelectBuilding(seenBefore);
  manager.ShowCruiserDetails(player);
  seenBefore.Destroy();
  EXPECT_EQ(&player, hud->ItemDetails().SelectedItem().Value())
      << "losing another building should not close the details";
}

// All builders keep repairing until the player calls them.
TEST_P(HudTest, WhatWaitsForBuildersCallsThemWithOnePress) {
  Cruiser& mine = battle->Mine();
  // Enough damage to keep the builders busy with repairs for the whole test, so that a new
  // building finds none that are free.
  mine.TakeDamage(2000, nullptr);
  scene.Run(0.1);
  const auto textOf = [&](const char* path) {
    return hud->GameObject().Child(std::string("Drones/") + path).Get<ui::Text>().GetText();
  };
  const std::string all = std::to_string(mine.DroneManager().NumOfDrones());
  // The number is shown with two digits. The test relies on a new player having fewer than ten
  // drones: 8 would be shown as 08.
  EXPECT_EQ("0" + all, textOf("Number"));
  EXPECT_EQ("0 free", textOf("Parts/Free"));
  EXPECT_EQ(all, textOf("Parts/Repairing/Number"));

  ISlot& slot = *mine.SlotAccessor().GetFreeSlot(Prefab(Buildings::AirFactory).Buildable().GetSlotSpecification());
  Card("AirFactory").TriggerClick();
  Click(slot);
  scene.Run(1);
  SceneObject& mark = hud->GameObject().Child("WaitingMarks/Waits");
  ASSERT_TRUE(mark.IsActiveInScene());
  EXPECT_EQ(texts::Find("BattleScene/Waits/Repair"), CallOut());
  // A guest's orders are carried out by the host, a moment later.
  struct GuestCommands final : PlayerCommands {
    using PlayerCommands::PlayerCommands;
    // Drops both the order and what should be done after it. A press is thus accepted while
    // nothing changes in the battle, as if the host hadn't answered yet.
    void CarryOut(const Order&, const std::function<void()>&) override {}
  } guests(mine, battle->UserChosenTargetHelper());
  WaitingMarks& marks = hud->GetWaitingMarks();
  ISingleSoundPlayer& sounds = battle->Factories().Sound().UISoundPlayer();
  // The same marks are connected to these commands for one press, and to the battle's real
  // commands for the next.
  marks.Initialise(mine, guests, manager, sounds);
  mark.Get<ui::CanvasGroupButton>().TriggerClick();
  scene.Run(0.1);
  EXPECT_FALSE(mark.IsActiveInScene())
      << "the mark should disappear at once, because a second press would call all builders";
  scene.Run(1);
  EXPECT_TRUE(mark.IsActiveInScene()) << "the mark should return when no builders have come";
  marks.Initialise(mine, battle->CommandsOf(GetParam()), manager, sounds);
  mark.Get<ui::CanvasGroupButton>().TriggerClick();
  scene.Run(0.1);
  EXPECT_FALSE(mark.IsActiveInScene());
  // Now the builders have really come: the building is in progress, and fewer than all are left at
  // the repair.
  EXPECT_EQ(BuildableState::InProgress, slot.Building().Value()->GetBuildableState());
  EXPECT_NE(all, textOf("Parts/Repairing/Number"));

  // Without drones the building has to wait again. This brings back a mark and a highlight, so
  // that their disappearance after the victory means something.
  mine.DroneManager().SetNumOfDrones(0);
  scene.Run(1);
  const SceneObject& callForOrders = hud->GameObject().Child("Drones/Parts/Highlight");
  EXPECT_TRUE(callForOrders.IsActiveInScene());
  EXPECT_TRUE(mark.IsActiveInScene());
  battle->Theirs().Destroy();
  scene.Run(1);
  EXPECT_FALSE(callForOrders.IsActiveInScene()) << "builders should no longer be mentioned after the victory";
  EXPECT_FALSE(mark.IsActiveInScene());
}

// A guest's device doesn't know which of the two the builders would leave first.
TEST_P(HudTest, OfTwoBuildingsWithEquallyManyBuildersAMarkNamesTheOlder) {
  // Twice the need of the NavalFactory: if it needs 4, there are 8 drones. The first building
  // takes all 8. When the AirFactory is focused, it gets the 4 that the NavalFactory can spare, so
  // both have equally many when the Artillery begins to wait.
  battle->Mine().DroneManager().SetNumOfDrones(2 * Prefab(Buildings::NavalFactory).Buildable().NumOfDronesRequired());
  ISlot* slot = nullptr;
  for (const IPrefabKey* const key : {&Buildings::NavalFactory, &Buildings::AirFactory, &Buildings::Artillery}) {
    slot = battle->Mine().SlotAccessor().GetFreeSlot(Prefab(*key).Buildable().GetSlotSpecification());
    ASSERT_TRUE(battle->CommandsOf(GetParam()).Construct(*slot, Prefab(*key)));
    // Compares addresses, not names, which works because the list holds pointers to the same keys.
    if (key == &Buildings::AirFactory) battle->CommandsOf(GetParam()).ToggleDroneFocus(*slot->Building().Value());
  }
  scene.Run(1);
  EXPECT_EQ("Waits for: Naval Factory", CallOut());
}

// Goes through the outline's states: awaited by another building, selected, hidden while the
// details show the waiting one, and awaited again when the details close.
TEST_P(HudTest, ABuildingThatAnotherWaitsForHasAnOutline) {
  // Unlike Build, this doesn't wait for the building to be completed, because a finished one would
  // no longer keep builders from the other.
  const auto order = [this](const IPrefabKey& key) -> IBuilding& {
    ISlot& slot = *battle->Mine().SlotAccessor().GetFreeSlot(Prefab(key).Buildable().GetSlotSpecification());
    EXPECT_TRUE(battle->CommandsOf(GetParam()).Construct(slot, Prefab(key)));
    return *slot.Building().Value();
  };
  IBuilding &busy = order(Buildings::NavalFactory), &waiting = order(Buildings::Artillery);
  // A reference to the outline's own colour, so it can be read again after each step.
  const Colour& outline = busy.GameObject().GetBelow<Outline>().colour;
  scene.Run(1);
  EXPECT_EQ("Waits for: Naval Factory", CallOut());
  EXPECT_EQ(TargetColours::Awaited, outline);
  manager.SelectBuilding(busy);
  scene.Run(0.1);
  EXPECT_EQ(TargetColours::Selected, outline);
  manager.SelectBuilding(waiting);
  scene.Run(0.1);
  // An alpha of 0 means that no outline is seen, whatever the other parts of the colour are.
  EXPECT_EQ(0, outline.a);
  manager.HideItemDetails();
  scene.Run(0.1);
  EXPECT_EQ(TargetColours::Awaited, outline);
  // Gives the waiting building its builders. Nothing waits any more, so the reason for the outline
  // is gone.
  ASSERT_TRUE(battle->CommandsOf(GetParam()).ToggleDroneFocus(waiting));
  scene.Run(0.1);
  EXPECT_EQ(0, outline.a);
}

TEST_P(HudTest, ButtonsThatCallBuildersAreDownWhileAllOfThemAreThere) {
  const IBuildableWrapper<IBuilding>& station = Prefab(Buildings::DroneStation);
  ISlotAccessor& slots = battle->Mine().SlotAccessor();
  ISlot* slot = nullptr;
  // The first station takes the builders, so the second one has to wait. After the loop, slot is
  // the place of the second.
  for (int i = 0; i < 2; ++i) {
    slot = slots.GetFreeSlot(station.Buildable().GetSlotSpecification());
    ASSERT_TRUE(battle->CommandsOf(GetParam()).Construct(*slot, station));
  }
  // Checks the button's look before the first press and after each press. The list says, press by
  // press, whether the button should look pressed, which means that all builders are there.
  const auto press = [&](const char* name, const std::vector<bool>& areAllThere) {
    SceneObject& button = hud->GameObject().Child(std::string("Details/Actions/") + name);
    scene.Run(0.1);
    EXPECT_FALSE(button.Get<ui::ButtonLook>().IsSelected())
        << name << " should not look pressed while the target waits for builders";
    for (const bool areAll : areAllThere) {
      button.Get<ui::CanvasGroupButton>().TriggerClick();
      scene.Run(0.1);
      EXPECT_EQ(areAll, button.Get<ui::ButtonLook>().IsSelected()) << name;
    }
  };
  manager.SelectBuilding(*slot->Building().Value());
  // The first press brings some of the builders, the second all of them, and the third sends some
  // away again.
  press("ToggleDrones", {false, true, false});
  battle->Mine().TakeDamage(1000, nullptr);
  manager.ShowCruiserDetails(battle->Mine());
  // A repair begins differently: the first press already brings all builders, the second releases
  // some and the third calls all again.
  press("Repair", {true, false, true});
}

TEST_P(HudTest, APressThatJustMissesALitSlotIsMeantForIt) {
  SceneObject& eye = scene.AddObject("Camera");
  eye.tag = "MainCamera";
  eye.at = battle->Mine().Position();
  Camera& view = eye.Add<Camera>();
  view.orthographicSize = 18;
  // Sends a click to the given component, whatever is at that place, and returns what the details
  // show afterwards. This way the test decides who is hit by a press that misses the slot.
  const auto press = [&](Component& hit, Vector2 place) {
    hit.OnPointer({.kind = Kind::Click, .position = view.WorldToScreen(place)});
    return hud->ItemDetails().SelectedItem().Value();
  };
  // The ship and the sky are what a press beside the slot hits. On its own the one would show the
  // cruiser's details and the other would close the details.
  Component& cruiser = battle->Mine().GameObject().Get<ClickHandlerWrapper>();
  Component& sky = hud->GameObject().Get<InformatorDismisser>();
  Card("NavalFactory").TriggerClick();
  const ISlot& slot = *LitSlots().at(0);
  const Vector2 bow = slot.Position();
  EXPECT_TRUE(slot.GameObject().Get<Collider>().Contains(bow + Vector2{2.1f, 0})) << "its whole mark should count";
  // One unit below the slot's centre, neither of them may change the selection: the card's
  // building has to stay in the details. These presses have no pointer number, so they are not a
  // finger's, and nothing is built.
  for (Component* hit : {&cruiser, &sky})
    EXPECT_EQ(Card("NavalFactory").Buildable(), dynamic_cast<IBuildable*>(press(*hit, bow - Vector2{0, 1})));
  EXPECT_TRUE(slot.IsFree());
  // Far from the slot a press means what it hits: the ship shows its own details, and the sky
  // closes them.
  EXPECT_EQ(&battle->Mine(), press(cruiser, battle->Mine().Position()));
  EXPECT_FALSE(press(sky, bow + Vector2{0, 9}));

  Card("NavalFactory").TriggerClick();
  const Vector2 below = view.WorldToScreen(bow - Vector2{0, 1});
  // The same near miss, but with pointer 1 as a finger on a touch screen. Here it counts as a
  // press on the slot and builds.
  cruiser.OnPointer({.kind = Kind::Click, .position = below, .pointer = 1});
  EXPECT_FALSE(slot.IsFree());

  int clicks = 0;
  const Subscription clicked = slot.Clicked().Subscribe([&clicks] { ++clicks; });
  // This time the router finds out what lies under the pointer. The slot must still catch the
  // press although it is taken, which the count of its clicks shows.
  ui::PointerRouter::Instance().Route({{PointerChange::Kind::Down, below, 1}, {PointerChange::Kind::Up, below, 1}});
  EXPECT_EQ(1, clicks) << "a hasty second press would build at the next slot";
}

// At four times the speed, battle time runs ahead of the player's hand. Whatever catches a second
// press must therefore last long enough at this speed, too.
TEST_P(HudTest, AHastySecondPressSelectsNothingEvenAtHighSpeed) {
  SceneObject& eye = scene.AddObject("Camera");
  eye.tag = "MainCamera";
  // The screen position of the world's origin. The first press is handed to the slot directly, so
  // its position doesn't decide what it hits; the second goes through the router to whatever is
  // there.
  const Vector2 middle = eye.Add<Camera>().WorldToScreen({});
  Card("NavalFactory").TriggerClick();
  Slot& slot = *LitSlots().at(0);
  time.SetTimeScale(4);
  slot.OnPointer({.kind = Kind::Click, .position = middle, .pointer = 1});
  scene.Run(0.3);
  // Makes sure that the slot is hidden already, because otherwise the second press might be caught
  // by a slot that is still lit.
  ASSERT_FALSE(slot.IsVisible());
  ui::PointerRouter::Instance().Route({{PointerChange::Kind::Down, middle, 1}, {PointerChange::Kind::Up, middle, 1}});
  EXPECT_FALSE(hud->ItemDetails().SelectedItem().Value());
}

TEST_P(HudTest, APressBesideABuildingBuildsNothingNextToIt) {
  SceneObject& eye = scene.AddObject("Camera");
  eye.tag = "MainCamera";
  eye.at = battle->Mine().Position();
  Camera& view = eye.Add<Camera>();
  view.orthographicSize = 25;
  Card("AntiShipTurret").TriggerClick();
  const std::vector<ISlot*> lit = LitSlots();
  const auto distance = [&](const ISlot* slot) { return Distance(slot->Position(), lit.at(0)->Position()); };
  // The free place nearest to the first one. The search begins at the second element, because the
  // first has the distance 0 to itself and would win.
  ISlot& next = **std::ranges::min_element(lit.begin() + 1, lit.end(), {}, distance);
  Click(*lit[0]);
  scene.Run(1);
  const Vector2 toNext = next.Position() - lit[0]->Position();
  // Scaling the vector by 1.4 / length gives it a length of 1.4. If the places are 4 apart, (4, 0)
  // * 0.35 = (1.4, 0): beside the new building, on the side of its neighbour.
  const Vector2 beside = lit[0]->Position() + toNext * (1.4f / toNext.Length());
  // The ship gets the press, as a finger that misses the building would hit the hull. The
  // neighbour is still lit and must not take the press for itself.
  battle->Mine().GameObject().Get<ClickHandlerWrapper>().OnPointer(
      {.kind = Kind::Click, .position = view.WorldToScreen(beside), .pointer = 1});
  EXPECT_TRUE(next.IsFree());
}

// The bow has a single place. Once it is taken, a press on the same card can't light a free one,
// and the display has to say why.
TEST_P(HudTest, SaysThatNoPlaceIsFree) {
  const SceneObject& notice = hud->GameObject().Child("Notice/Message");
  Card("NavalFactory").TriggerClick();
  EXPECT_EQ("", notice.Get<ui::Text>().GetText());
  Click(*LitSlots().at(0));
  Card("NavalFactory").TriggerClick();
  EXPECT_EQ("The bow is taken. Scrap what's there first.", notice.Get<ui::Text>().GetText());
  scene.Run(1);
  EXPECT_EQ(1u, LitSlots().size()) << "the slot that is taken should be lit";
  // The notice is shown and hidden by its scale, so anything above 0 can be seen and 0 is hidden.
  // The text alone proves nothing, as it may stay behind in a hidden notice.
  EXPECT_LT(0, notice.Parent()->scale.x);
  Card("AirFactory").TriggerClick();
  EXPECT_EQ(0, notice.Parent()->scale.x) << "the notice should disappear for a building with a free slot";
}

TEST_P(HudTest, ASlotThatIsBeingClearedIsNotReportedAsTaken) {
  IFactory& old = BuildFactory(Buildings::NavalFactory);
  // Announces that this loss is intended. The demolition is ordered directly here and not by the
  // button in the details, so the test has to do it.
  hud->GameObject().Child("Losses").Get<Losses>().Expect(old);
  ASSERT_TRUE(battle->CommandsOf(GetParam()).Demolish(old));
  // Pressed right after the demolition, while the place is not free yet. The notice must not tell
  // the player to scrap what is already being removed.
  Card("NavalFactory").TriggerClick();
  EXPECT_EQ("", hud->GameObject().Child("Notice/Message").Get<ui::Text>().GetText());
  scene.Run(1.2);
  EXPECT_EQ(1u, LitSlots().size());
}

// A finished ship needs a moment to leave its factory. During that time the factory can't launch
// another, but this must not be reported as trouble, however fast or slow the ships are.
TEST_P(HudTest, AShipThatSailsOutIsNotReportedAsBlockingItsFactory) {
  IFactory& factory = BuildFactory(Buildings::NavalFactory);
  // With so many drones ships are built quickly, so that one may be finished close behind another.
  battle->Mine().DroneManager().SetNumOfDrones(60);
  battle->Theirs().GameObject().SetWorldPosition(10 * battle->Theirs().Position());  // too far to be reached
  // The quickest, the slowest, and the quickest behind the slowest.
  for (const IPrefabKey* const ship : {&Units::AttackRIB, &Units::ArchonBattleship, &Units::AttackRIB}) {
    factory.StartBuildingUnit(UnitPrefab(*ship));
    // Waits for three moments in turn: a ship is being built, it has left the factory's hands, and
    // the next one is being built.
    for (const bool isBuilding : {true, false, true}) {
      // Goes on while there is no unit although one is expected, or while there is one although
      // none is expected. It looks at the trouble every 0.1 seconds, so that even a short report
      // is noticed.
      for (int i = 0; i < 600 && !factory.UnitUnderConstruction() == isBuilding; ++i) {
        scene.Run(0.1);
        ASSERT_EQ(LaunchTrouble::None, factory.GetLaunchTrouble());
      }
      ASSERT_EQ(isBuilding, factory.UnitUnderConstruction() != nullptr);
    }
  }
}

// No gun fires in this test: two ships are destroyed while they are being built, and that is what
// the factory takes for fire.
TEST_P(HudTest, AFactoryStopsReportingFireOnceTheGunIsSilent) {
  IFactory& factory = BuildFactory(Buildings::NavalFactory);
  factory.StartBuildingUnit(UnitPrefab(Units::Frigate));
  for (int lost = 0; lost < 2; ++lost) {
    for (int i = 0; i < 100 && !factory.UnitUnderConstruction(); ++i) scene.Run(0.1);
    scene.Run(2);
    ASSERT_TRUE(factory.UnitUnderConstruction());
    factory.UnitUnderConstruction()->Destroy();
  }
  for (int i = 0; i < 100 && !factory.UnitUnderConstruction(); ++i) scene.Run(0.1);
  scene.Run(1);
  // One second into the third ship the two losses still count. Five quiet seconds later they no
  // longer do, although the ship is still being built.
  EXPECT_EQ(LaunchTrouble::UnderFire, factory.GetLaunchTrouble());
  scene.Run(5);
  ASSERT_TRUE(factory.UnitUnderConstruction());
  EXPECT_EQ(LaunchTrouble::None, factory.GetLaunchTrouble());
}

// Leads one factory through the causes that hold up its ships and reads the call-out for each: no
// unit chosen, too few builders, fire, builders who are elsewhere, no room and a full fleet. Each
// part builds on the state that the one before has left, so the order of the steps can't be
// changed.
TEST_P(HudTest, AFactorySaysWhyNoShipLeavesIt) {
  IFactory& factory = BuildFactory(Buildings::NavalFactory);
  SceneObject& marks = hud->GameObject().Child("WaitingMarks");
  const auto shows = [&](const char* cause) {
    return CallOut() == texts::Find("BattleScene/Waits/" + std::string(cause));
  };
  scene.Run(1);
  EXPECT_TRUE(shows("NoUnit"));
  const IBuildableWrapper<IUnit>& battleship = UnitPrefab(Units::ArchonBattleship);
  // Given to the factory directly. The battleship needs more builders than a new player has, and
  // the call-out must name the number.
  factory.StartBuildingUnit(battleship);
  scene.Run(1);
  EXPECT_EQ("Needs " + std::to_string(battleship.Buildable().NumOfDronesRequired()) + " builders", CallOut());
  ASSERT_TRUE(battle->CommandsOf(GetParam()).StartUnit(factory, UnitPrefab(Units::AttackBoat)));
  // Waits up to 60 seconds for the factory to begin a unit. It throws if none comes, because the
  // caller gets a reference and couldn't notice a null pointer.
  const auto next = [&]() -> IUnit& {
    for (int i = 0; i < 600 && !factory.UnitUnderConstruction(); ++i) scene.Run(0.1);
    if (!factory.UnitUnderConstruction()) throw std::runtime_error("the factory builds nothing");
    return *factory.UnitUnderConstruction();
  };
  for (int lost = 0; lost < 2; ++lost) {
    scene.Run(1);
    // Checked before each of the two losses, so a single lost ship must not yet be called fire.
    EXPECT_FALSE(shows("UnderFire"));
    next().Destroy();
  }
  scene.Run(1);
  EXPECT_TRUE(shows("UnderFire"));

  auto& boat = dynamic_cast<IShip&>(next());
  for (int i = 0; i < 600 && boat.GetBuildableState() != BuildableState::Completed; ++i) scene.Run(0.1);
  ASSERT_EQ(BuildableState::Completed, boat.GetBuildableState());
  scene.Run(0.1);
  EXPECT_FALSE(shows("UnderFire"));
  // The finished boat is held right in front of the factory. From here on it blocks the way for
  // the next one.
  boat.DisableMovement();
  boat.StopMoving();
  const IBuildableWrapper<IBuilding>& artillery = Prefab(Buildings::Artillery);
  ISlot* const deck = battle->Mine().SlotAccessor().GetFreeSlot(artillery.Buildable().GetSlotSpecification());
  battle->CommandsOf(GetParam()).Construct(*deck, artillery);
  scene.Run(1);
  EXPECT_EQ("Waits for: Naval Factory", CallOut());
  // The first toggle gives the artillery what it needs, the second gives it all builders, so the
  // factory is left with none.
  for (int i = 0; i < 2; ++i) battle->CommandsOf(GetParam()).ToggleDroneFocus(*deck->Building().Value());
  scene.Run(1);
  EXPECT_EQ(0, factory.NumOfDrones());
  EXPECT_TRUE(std::ranges::none_of(marks.Children(), &SceneObject::IsActiveInScene))
      << "a factory that waits for room should not ask for builders, who would be idle there";
  // Takes away the competitor for the builders, so that the blocked way is the one cause that
  // remains.
  deck->Building().Value()->Destroy();
  // The boat has now been in the way for more than half a minute, and the call-out tells it.
  scene.Run(31);
  EXPECT_TRUE(shows("NoRoom"));
  EXPECT_FALSE(ObjectOf(Card("AttackBoat")).IsActiveInScene());
  // Opens other details first, to show that a press on the mark replaces them with the factory's
  // units.
  manager.ShowCruiserDetails(battle->Mine());
  marks.Children().back()->Get<ui::CanvasGroupButton>().TriggerClick();
  EXPECT_TRUE(ObjectOf(Card("AttackBoat")).IsActiveInScene());  // offers something else to build
  EXPECT_FALSE(hud->ItemDetails().SelectedItem().Value());
  EXPECT_GT(factory.NumOfDrones(), 0);  // the factory's builders wait for room, too
  battle->CommandsOf(GetParam()).Construct(*deck, artillery);
  scene.Run(1);
  // Two causes at once: the artillery waits for the factory's builders, and the factory itself
  // waits for room. Both are told, one on each line.
  EXPECT_EQ("Waits for: Naval Factory\nNo room ahead", CallOut());
  deck->Building().Value()->Destroy();
  scene.Run(1.5);
  // Pausing the unit releases the builders who were waiting for room. Resuming it calls them back.
  Card("AttackBoat").TriggerClick();
  EXPECT_EQ(0, factory.NumOfDrones());
  Card("AttackBoat").TriggerClick();
  EXPECT_GT(factory.NumOfDrones(), 0);
  boat.Destroy();
  scene.Run(1);
  EXPECT_FALSE(shows("NoRoom"));
  const std::vector<IUnit*>& fleet = battle->Mine().UnitMonitor().AliveUnits();
  // Fills the fleet up to at least 30 units, and goes on until the factory begins no more. The
  // limit is 999 * 0.5, or about 500 seconds.
  for (int i = 0; i < 999 && (fleet.size() < 30 || factory.UnitUnderConstruction()); ++i) {
    scene.Run(0.5);
    for (IUnit* unit : fleet) {
      // Puts each finished boat far above the battle, where it neither blocks the factory nor gets
      // sunk, but still counts as a part of the fleet.
      if (unit->GetBuildableState() == BuildableState::Completed) unit->SetPosition({0, 500});
    }
  }
  // Closes the details, since no call-out is shown beside them.
  manager.HideItemDetails();
  battle->CommandsOf(GetParam()).Construct(*deck, artillery);
  scene.Run(1);
  EXPECT_EQ("Waits for: Naval Factory", CallOut()) << "a factory holds its builders while the fleet is full, too";
}

TEST_P(HudTest, MarksOfManyThatWaitStandBesideEachOtherInAnyView) {
  SceneObject& eye = scene.AddObject("Camera");
  eye.tag = "MainCamera";
  eye.at = battle->Mine().Position();
  Camera& view = eye.Add<Camera>();
  // Orders more than the builders can manage, so that several buildings wait at once. A building
  // for which no place is left is passed over.
  for (const IPrefabKey* const key : std::initializer_list<const IPrefabKey*>{
           &Buildings::Artillery, &Buildings::AirFactory, &Buildings::DroneStation, &Buildings::AntiShipTurret,
           &Buildings::AntiAirTurret, &Buildings::AntiAirTurret, &Buildings::ShieldGenerator}) {
    ISlot* const slot = battle->Mine().SlotAccessor().GetFreeSlot(Prefab(*key).Buildable().GetSlotSpecification());
    if (slot) battle->CommandsOf(GetParam()).Construct(*slot, Prefab(*key));
  }
  scene.Run(1);
  const std::vector<SceneObject*>& marks = hud->GameObject().Child("WaitingMarks").Children();
  // With fewer marks the loops below would prove little or nothing.
  ASSERT_LT(3u, marks.size());
  // Zooms out by 0.3 % at a time, which makes about 700 views between 5 and 40. Marks that jump
  // over each other at a certain zoom would be missed by larger steps.
  for (view.orthographicSize = 5; view.orthographicSize < 40; view.orthographicSize *= 1.003f) {
    // A single frame of a millisecond places the marks anew, while the battle itself hardly moves
    // on.
    scene.Frame(0.001);
    const Bounds first = ui::Rect::Of(*marks[0]).ScreenBox();
    for (size_t i = 1; i < marks.size(); ++i) {
      const Bounds other = ui::Rect::Of(*marks[i]).ScreenBox();
      // Boxes don't overlap if their centres are at least half the sum of their sizes apart, on
      // one axis or the other. For widths of 100 and 60 that is 80. Two pixels less are accepted,
      // so more than 78 is enough.
      const Vector2 between = other.Centre() - first.Centre(), apart = (first.Size() + other.Size()) / 2;
      EXPECT_TRUE(std::abs(between.x) > apart.x - 2 || std::abs(between.y) > apart.y - 2);
    }
  }
}

// Three parts of the display can speak: the hint, the notice of a loss and the call-out. A hint
// comes first, then the notice, then the call-out, which also gives way to the details and to the
// factory's own menu.
TEST_P(HudTest, OneMessageIsShownAtATime) {
  const auto& notice = hud->GameObject().Child("Notice").Get<ui::ErrorMessageHandler>();
  IBuilding& factory = BuildFactory(Buildings::NavalFactory);
  IBuilding& turret = Build(Buildings::AntiShipTurret);
  scene.Run(1);
  // A menu of buildings doesn't concern the factory, so its call-out stays. The menu of its units,
  // opened next, is the answer to it and hides it.
  hud->GetBuildMenu().ShowBuildingGroupMenu(BuildingCategory::Defence);
  scene.Run(0.1);
  EXPECT_EQ("Factory ready", CallOut());
  hud->GetBuildMenu().ShowUnitsMenu(dynamic_cast<IFactory&>(factory));
  scene.Run(0.1);
  EXPECT_EQ("", CallOut()) << "the player is choosing a unit already";
  hud->GetBuildMenu().HideCurrentlyShownMenu();
  scene.Run(0.1);
  EXPECT_EQ("Factory ready", CallOut());
  hud->Explanation().DisplayText("Psst!");
  // This loss happens while a hint is shown. It is not kept for later: after the hint is closed,
  // the call-out returns and not the notice.
  turret.TakeDamage(1e6f, nullptr);
  scene.Run(1);
  EXPECT_EQ("", CallOut());
  EXPECT_FALSE(notice.IsShown()) << "a hint should come before a loss";
  hud->Explanation().SetIsVisible(false);
  scene.Run(1);
  EXPECT_FALSE(notice.IsShown()) << "old losses should not be reported";
  EXPECT_EQ("Factory ready", CallOut());

  // The same loss without a hint. Now the notice appears and the call-out gives way to it, until a
  // new hint replaces the notice.
  Build(Buildings::AntiShipTurret).TakeDamage(1e6f, nullptr);
  scene.Run(1);
  EXPECT_TRUE(notice.IsShown());
  EXPECT_EQ("", CallOut());
  hud->Explanation().DisplayText("Psst!");
  scene.Run(0.1);
  EXPECT_FALSE(notice.IsShown());
  hud->Explanation().SetIsVisible(false);
  // The hint is closed and details are opened in its place, which hide the call-out just as well.
  manager.SelectBuilding(factory);
  scene.Run(1);
  EXPECT_EQ("", CallOut()) << "the details should take its place";
  manager.HideItemDetails();
  scene.Run(1);
  EXPECT_EQ("Factory ready", CallOut());
  battle->Theirs().Destroy();
  EXPECT_EQ("", CallOut()) << "nothing waits any more";
}

TEST_P(HudTest, AMarkAtTheEdgeCanBeReadWhole) {
  SceneObject& eye = scene.AddObject("Camera");
  eye.tag = "MainCamera";
  const Camera& view = eye.Add<Camera>();
  ISlot* waiting = nullptr;
  // The Artillery is ordered first and takes the builders. After the loop, waiting is the place of
  // the AirFactory, whose mark is examined.
  for (const IPrefabKey* const key : {&Buildings::Artillery, &Buildings::AirFactory}) {
    waiting = battle->Mine().SlotAccessor().GetFreeSlot(Prefab(*key).Buildable().GetSlotSpecification());
    battle->CommandsOf(GetParam()).Construct(*waiting, Prefab(*key));
  }
  const float width = static_cast<float>(Screen::Current().width);
  for (const float place : {0.02f, 0.98f}) {
    eye.at = {};
    // With the camera at the origin, ScreenToWorld gives the distance from the camera to that
    // point of the screen. Subtracting it from the slot's position puts the slot exactly there. On
    // a screen 1000 pixels wide, the slot is at x = 20 and then at x = 980.
    eye.at = waiting->Position() - view.ScreenToWorld({place * width, 300});
    scene.Run(1);
    const Bounds mark = ui::Rect::Of(hud->GameObject().Child("WaitingMarks/Waits")).ScreenBox();
    // The mark itself is wider than the room beside the slot, so it has to be pushed inwards. One
    // pixel is allowed for rounding.
    EXPECT_GE(mark.min.x, -1);
    EXPECT_LE(mark.max.x, width + 1);
  }
}

TEST_P(HudTest, OneMenuIsOpenAtATime) {
  IBuildMenu& menu = hud->GetBuildMenu();
  manager.SelectBuildingGroup(BuildingCategory::Factory);
  manager.SelectBuildingGroup(BuildingCategory::Defence);
  EXPECT_TRUE(ObjectOf(Card("AntiAirTurret")).IsActiveInScene());
  EXPECT_FALSE(ObjectOf(Card("AirFactory")).IsActiveInScene());
  // Asking for the category that is already open closes it.
  manager.SelectBuildingGroup(BuildingCategory::Defence);
  EXPECT_EQ(ui::PanelState::Hidden, menu.SelectorPanel().TargetState());
  EXPECT_TRUE(ObjectOf(Card("AntiAirTurret")).IsActiveInScene());  // seen while it slides away
  // A new player has no buildings of this category and therefore no button for it. Asking for it
  // anyway, as a key might, must open nothing.
  EXPECT_EQ(nullptr, menu.GetBuildingCategoryButton(BuildingCategory::Ultra));
  manager.SelectBuildingGroup(BuildingCategory::Ultra);
  EXPECT_EQ(ui::PanelState::Hidden, menu.SelectorPanel().TargetState());
  manager.SelectBuildingGroup(BuildingCategory::Defence);
  ui::Click(dynamic_cast<Component&>(menu).GameObject().Child("SelectorPanel/Dismiss"));
  EXPECT_EQ(ui::PanelState::Hidden, menu.SelectorPanel().TargetState());
}

TEST_P(HudTest, AfterALookAtACardThePreviousSelectionReturns) {
  // A reference to the observable value, so that it can be read again after each step.
  const ObservableValue<ITarget*>& shown = hud->ItemDetails().SelectedItem();
  Component& card = dynamic_cast<Component&>(Card("AirFactory"));
  // First with nothing selected, so that the details have to close again after the look, and then
  // with the enemy's ship, which has to come back.
  for (const bool isAnySelected : {false, true}) {
    if (isAnySelected) manager.ShowCruiserDetails(battle->Theirs());
    ITarget* const selected = shown.Value();
    card.OnPointer({Kind::Enter, {}, {}, 0, 0, nullptr});
    EXPECT_NE(selected, shown.Value());
    card.OnPointer({Kind::Exit, {}, {}, 0, 0, nullptr});
    EXPECT_EQ(selected, shown.Value());
  }
  // The enemy's ship is still selected here, so its loss must empty the details.
  battle->Theirs().Destroy();
  EXPECT_EQ(nullptr, shown.Value());
  manager.ShowCruiserDetails(battle->Mine());
  EXPECT_EQ(nullptr, shown.Value()) << "no details should be shown after the battle";
}

// Commands report whether they were accepted. A refused one must leave the battle as it was, as
// the later steps use the same place and the same factory.
TEST_P(HudTest, CommandsThatCannotBeCarriedOutAreRefused) {
  IPlayerCommands& commands = battle->CommandsOf(GetParam());
  const IBuildableWrapper<IBuilding>& airFactory = Prefab(Buildings::AirFactory);
  ISlotAccessor& slots = battle->Mine().SlotAccessor();
  ISlot& deck = *slots.GetFreeSlots(SlotType::Deck)[0];
  EXPECT_FALSE(commands.Construct(deck));                                               // nothing is selected
  EXPECT_FALSE(commands.Construct(deck, Prefab(Buildings::NukeLauncher)));              // not in the loadout
  EXPECT_FALSE(commands.Construct(*slots.GetFreeSlots(SlotType::Bow)[0], airFactory));  // does not fit
  EXPECT_FALSE(commands.Construct(*battle->Theirs().SlotAccessor().GetFreeSlots(SlotType::Deck)[0], airFactory));
  EXPECT_TRUE(commands.Construct(deck, airFactory));
  EXPECT_FALSE(commands.Construct(deck, airFactory));  // taken

  IFactory& factory = dynamic_cast<IFactory&>(*deck.Building().Value());
  EXPECT_FALSE(commands.StartUnit(factory, UnitPrefab(Units::Bomber)));  // it is not finished
  EXPECT_FALSE(commands.ResumeUnit(factory));
  // The player's own building can't be a target, unlike the enemy's cruiser in the next line.
  EXPECT_FALSE(commands.ToggleChosenTarget(factory));
  EXPECT_TRUE(commands.ToggleChosenTarget(battle->Theirs()));
  EXPECT_TRUE(commands.Demolish(factory));
  // The first demolition has already destroyed the building, so the second finds nothing to do.
  EXPECT_FALSE(commands.Demolish(factory));
}

// Taps and double clicks are checked like all other orders: drones may have been lost since the card was selected.
TEST_P(HudTest, TapsAndDoubleClicksAreChecked) {
  Cruiser& mine = battle->Mine();
  Card("AirFactory").TriggerClick();
  ISlot& slot = *LitSlots()[0];
  mine.DroneManager().SetNumOfDrones(1);
  Click(slot);
  // Without a second argument, Construct takes the building that was selected by the card. The
  // selection still exists, but one drone is too few for it.
  EXPECT_FALSE(battle->CommandsOf(GetParam()).Construct(slot));
  EXPECT_TRUE(slot.IsFree());
  mine.DroneManager().SetNumOfDrones(4);
  Card("AirFactory").TriggerClick();
  Click(slot);
  ASSERT_FALSE(slot.IsFree());

  DoubleClickHandler handler(battle->CommandsOf(GetParam()));
  IBuilding& building = *slot.Building().Value();
  const int before = building.DroneConsumer()->NumOfDrones();
  mine.DroneManager().SetNumOfDrones(8);
  handler.OnDoubleClick(building);
  EXPECT_NE(before, building.DroneConsumer()->NumOfDrones());
  handler.OnDoubleClick(battle->Theirs());
  // The first double click chooses the enemy's ship as the target, and the second takes the choice
  // back.
  EXPECT_EQ(&battle->Theirs(), battle->UserChosenTargetHelper().UserChosenTarget());
  handler.OnDoubleClick(battle->Theirs());
  EXPECT_EQ(nullptr, battle->UserChosenTargetHelper().UserChosenTarget());
}

TEST_P(HudTest, OneSpeedIsAlwaysSelected) {
  ISpeedComponents& speeds = hud->Speeds();
  speeds.FastForwardButton().TriggerClick();
  EXPECT_GT(time.TimeScale(), 1);
  const SceneObject& pause = hud->GameObject().Child("Speeds/Pause");
  EXPECT_FALSE(pause.IsActive());
  speeds.PauseButton().TriggerClick();  // by its key
  EXPECT_TRUE(speeds.PauseButton().IsSelected());
  EXPECT_TRUE(pause.IsActive()) << "a paused battle should say so, or it would seem to hang";
  EXPECT_EQ(0, time.TimeScale());
  // The default button stands for normal speed. Selecting it must also release the pause button,
  // because the buttons form one group.
  speeds.SpeedButtonGroup().SelectDefaultButton();
  EXPECT_FALSE(pause.IsActive());
  EXPECT_FALSE(speeds.PauseButton().IsSelected());
  EXPECT_EQ(1, time.TimeScale());
}

TEST_P(HudTest, AHintIsGivenOnceAndGoesWithItsAnswer) {
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded);
  const IExplanationPanel& panel = hud->Explanation();
  // Begins a building on either ship without the player's commands, so no menu, selection or
  // loadout is involved. It isn't finished when this returns: hints react to the start already.
  const auto start = [&](Cruiser& cruiser, const IPrefabKey& key) {
    const IBuildableWrapper<IBuilding>& building = Prefab(key);
    cruiser.ConstructBuilding(building,
                              *cruiser.SlotAccessor().GetFreeSlot(building.Buildable().GetSlotSpecification()));
  };
  start(battle->Theirs(), Buildings::AirFactory);
  EXPECT_TRUE(panel.IsVisible());
  const std::string hint = panel.Text();
  start(battle->Mine(), Buildings::AntiShipTurret);  // no answer to aircraft
  EXPECT_TRUE(panel.IsVisible());
  start(battle->Mine(), Buildings::AntiAirTurret);
  EXPECT_FALSE(panel.IsVisible());
  // The same cause a second time. Its hint was given before, so the panel stays closed.
  start(battle->Theirs(), Buildings::AirFactory);
  EXPECT_FALSE(panel.IsVisible());
  battle->Mine().TakeDamage(1, nullptr);
  EXPECT_TRUE(panel.IsVisible());
  EXPECT_NE(hint, panel.Text());
  // The end of the game closes the hint that is open and, as the next step shows, prevents new
  // ones.
  gameEnded.Raise();
  EXPECT_FALSE(panel.IsVisible());
  start(battle->Theirs(), Buildings::NavalFactory);
  EXPECT_FALSE(panel.IsVisible()) << "a hint after the end would cover the sinking cruiser";
}

TEST_P(HudTest, AClickOnTheBinSaysThatItMustBeHeld) {
  IBuilding& building = BuildFactory(Buildings::AirFactory);
  manager.SelectBuilding(building);
  auto& bin = hud->GameObject().Child("Details/Actions/Delete").Get<ui::CanvasGroupButton>();
  // Held for 0.2 seconds, which is a click and not a long press. Time then passes to show that the
  // demolition doesn't go on after the release.
  bin.OnPointer({Kind::Down});
  scene.Run(0.2);
  bin.OnPointer({Kind::Up});
  scene.Run(1);
  EXPECT_FALSE(building.IsDestroyed());
  EXPECT_EQ("Hold to scrap this", hud->GameObject().Child("Notice/Message").Get<ui::Text>().GetText());
}

TEST_P(HudTest, TheNewsOfTheSinkingEnemyReplacesAnyOther) {
  const SceneObject& notice = hud->GameObject().Child("Notice");
  // Puts another message into the notice first, because the news must not have to wait until that
  // one has been read.
  notice.Get<ui::ErrorMessageHandler>().ShowMessage("Psst!");
  scene.Run(1);
  battle->Theirs().Destroy();
  scene.Run(1);
  EXPECT_EQ("The enemy is sinking. You may applaud.", notice.Child("Message").Get<ui::Text>().GetText());
  EXPECT_LT(0, notice.scale.x);
}

TEST_P(HudTest, ALostBuildingIsReportedAndMarkedUnlessThePlayerTookItDown) {
  SceneObject& view = scene.AddObject("MainCamera");
  view.tag = "MainCamera";
  view.Add<Camera>().orthographicSize = 10;
  // Both are references to what the display holds at the moment, so the checks below read the
  // current text and the current marks.
  const std::string& told = hud->GameObject().Child("Notice/Message").Get<ui::Text>().GetText();
  const std::vector<SceneObject*>& marks = hud->GameObject().Child("Losses").Children();
  IBuilding& takenDown = BuildFactory(Buildings::AirFactory);
  manager.SelectBuilding(takenDown);
  // Pressed and not released: the building goes as soon as the button has been held long enough.
  hud->GameObject().Child("Details/Actions/Delete").Get<ui::CanvasGroupButton>().OnPointer({Kind::Down});
  scene.Run(1);
  ASSERT_TRUE(takenDown.IsDestroyed());
  EXPECT_EQ("", told);
  EXPECT_TRUE(marks.empty());

  IBuilding &turret = Build(Buildings::AntiShipTurret), &lost = BuildFactory(Buildings::NavalFactory);
  const auto& airFactory = Prefab(Buildings::AirFactory);
  ISlot& slot = *battle->Mine().SlotAccessor().GetFreeSlot(airFactory.Buildable().GetSlotSpecification());
  ASSERT_TRUE(battle->CommandsOf(GetParam()).Construct(slot, airFactory));
  scene.Run(1);
  IBuilding& halfBuilt = *slot.Building().Value();
  // The player has ordered the turret's demolition. On a guest's device, other losses can arrive before the host
  // carries the order out.
  hud->GameObject().Child("Losses").Get<Losses>().Expect(turret);
  lost.TakeDamage(1e6f, nullptr);
  halfBuilt.TakeDamage(1e6f, nullptr);
  turret.Destroy();
  EXPECT_NE(std::string::npos, told.find(lost.Name()));
  scene.Run(1);
  // Two marks, for the finished factory and for the half-built one. The turret's demolition was
  // expected, so it gets none.
  EXPECT_EQ(2u, marks.size());
  scene.Run(10);
  EXPECT_NE(std::string::npos, told.find(halfBuilt.Name())) << "the second loss should be reported after the first";
  EXPECT_TRUE(marks.empty());
}

TEST_P(HudTest, APlayerWithoutDefenceAgainstBoatsIsWarnedInEveryBattle) {
  const std::string file = files::SavedData() + "/warnings.json";
  // Hints that were read are remembered in this file. One left by an earlier run would suppress
  // what is tested here.
  std::filesystem::remove(file);
  Preferences memory(file);
  const IExplanationPanel& panel = hud->Explanation();
  Event<> gameEnded;
  const auto& factory = Prefab(Buildings::NavalFactory);
  const SlotSpecification& place = factory.Buildable().GetSlotSpecification();
  // Each round stands for one battle, and both use the same memory. A common hint would be lost
  // after the first round.
  for (int fights = 0; fights < 2; ++fights) {
    hud->GiveHints(manager, gameEnded, &memory);
    IBuilding& slip = battle->Theirs().ConstructBuilding(factory, *battle->Theirs().SlotAccessor().GetFreeSlot(place));
    EXPECT_EQ(texts::Find("Common/Hints/NavalFactoryResponse"), panel.Text());
    EXPECT_TRUE(panel.IsVisible());
    // Closing a hint normally counts as having read it. This warning has to return in the second
    // round nevertheless.
    hud->Explanation().OkButton().TriggerClick();
    const SlotSpecification& deck = Prefab(Buildings::Artillery).Buildable().GetSlotSpecification();
    // Artillery is no answer to boats, so building it while the enemy has a naval factory brings
    // the stronger warning.
    battle->Mine().ConstructBuilding(Prefab(Buildings::Artillery), *battle->Mine().SlotAccessor().GetFreeSlot(deck));
    EXPECT_EQ(texts::Find("Common/Hints/ShipsComing"), panel.Text());
    // Clears the enemy's place, so that the next round can build the same factory there again.
    slip.Destroy();
    scene.Run(2);
  }
  // A turret against ships is the right answer, and the warning goes.
  Build(Buildings::AntiShipTurret);
  EXPECT_FALSE(panel.IsVisible());
}

TEST_P(HudTest, AHintThatWasReadNeverComesAgain) {
  const std::string file = files::SavedData() + "/hints.json";
  std::filesystem::remove(file);
  Preferences memory(file);
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded, &memory);
  const std::string first = hud->Explanation().Text();
  // A blow that would normally bring a hint. The result is true only if the panel shows something
  // else than the very first hint, which may be open as well.
  const auto damage = [&] {
    battle->Mine().TakeDamage(1, nullptr);
    return hud->Explanation().IsVisible() && hud->Explanation().Text() != first;
  };
  EXPECT_TRUE(damage());
  hud->Explanation().OkButton().TriggerClick();
  EXPECT_FALSE(hud->Explanation().IsVisible());
  // Starts the hints anew with the same memory, so the hint that was closed above counts as read.
  hud->GiveHints(manager, gameEnded, &memory);  // as in the next battle
  EXPECT_FALSE(damage());

  // The hint doesn't return in another language either, nor if an older version of the game has saved its text instead
  // of its key.
  auto& language = texts::Tables().find;
  // The lookup function is shared by the whole program. It is kept here and put back below, or the
  // tests that follow would read the false language.
  const auto english = language;
  // Returns the key itself between two marks. The text on the panel then tells exactly which hint
  // was chosen, and no real translation is needed.
  language = [](std::string_view, std::string_view key) { return "¡" + std::string(key) + "!"; };
  hud->GiveHints(manager, gameEnded, &memory);
  battle->Mine().TakeDamage(1, nullptr);
  EXPECT_EQ("¡Hints/MoreBuilders!", hud->Explanation().Text());
  language = english;
  std::filesystem::remove(file);
  Preferences older(file);
  // Stores the hint under its English text instead of its key. It must be recognised as read in
  // this form, too.
  older.Set("HINT " + first, 1);
  hud->Explanation().SetIsVisible(false);
  hud->GiveHints(manager, gameEnded, &older);
  EXPECT_FALSE(hud->Explanation().IsVisible());
}

// The first hint is answered by a drone station. A large building brings the next one, which is
// answered by a small building. Starting them is enough; none is finished here.
TEST_P(HudTest, HintsAdviseADroneStationFirstAndASmallBuildingAfterALargeOne) {
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded);
  const IExplanationPanel& panel = hud->Explanation();
  EXPECT_TRUE(panel.IsVisible());
  const auto start = [&](const IPrefabKey& key) {
    const IBuildableWrapper<IBuilding>& building = Prefab(key);
    battle->Mine().ConstructBuilding(
        building, *battle->Mine().SlotAccessor().GetFreeSlot(building.Buildable().GetSlotSpecification()));
  };
  start(Buildings::DroneStation);
  EXPECT_FALSE(panel.IsVisible());
  start(Buildings::Artillery);
  EXPECT_TRUE(panel.IsVisible());
  start(Buildings::AntiShipTurret);
  EXPECT_FALSE(panel.IsVisible());
}

TEST_P(HudTest, AWaitingBuildingBringsTheHintHowToCallBuilders) {
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded);
  const IExplanationPanel& panel = hud->Explanation();
  // The first building takes the builders, so the second has to wait for some.
  for (const IPrefabKey* const key :
       std::initializer_list<const IPrefabKey*>{&Buildings::AirFactory, &Buildings::AntiAirTurret}) {
    ISlot& slot = *battle->Mine().SlotAccessor().GetFreeSlot(Prefab(*key).Buildable().GetSlotSpecification());
    ASSERT_TRUE(battle->CommandsOf(GetParam()).Construct(slot, Prefab(*key)));
  }
  // Closes the opening hint, so that what appears after the eight seconds can't be that one.
  panel.OkButton().TriggerClick();
  EXPECT_FALSE(panel.IsVisible());
  scene.Run(8);
  EXPECT_TRUE(panel.IsVisible());
  // How builders are called depends on the input device, so the expected text is looked up for the
  // one used last, as the display does.
  EXPECT_EQ(texts::FindFor(Input::Current().LastInputDevice(), "Common/Hints/CallBuilders"), panel.Text());
  hud->GameObject().Child("WaitingMarks/Waits").Get<ui::CanvasGroupButton>().TriggerClick();
  EXPECT_FALSE(panel.IsVisible());
}

TEST_P(HudTest, AHintDisappearsWhenItNoLongerApplies) {
  const std::string file = files::SavedData() + "/lapsing.json";
  std::filesystem::remove(file);
  Preferences memory(file);
  memory.Set("HINT Common/Hints/UnitChosen", 1);  // this hint would take the other's place
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded, &memory);
  const IExplanationPanel& panel = hud->Explanation();
  IFactory& factory = BuildFactory(Buildings::AirFactory);
  EXPECT_EQ(texts::FindFor(Input::Current().LastInputDevice(), "Common/Hints/FactoryCompleted"), panel.Text());
  // Giving the factory something to build is what the hint asked for, so it closes without a press
  // on its button.
  ASSERT_TRUE(battle->CommandsOf(GetParam()).StartUnit(factory, UnitPrefab(Units::Bomber)));
  EXPECT_FALSE(panel.IsVisible());
  // The factory must not ask for builders any longer, since the next part counts on who gets them.
  factory.StopBuildingUnit();

  const auto order = [&](const IPrefabKey& key) -> IBuilding& {
    ISlot& slot = *battle->Mine().SlotAccessor().GetFreeSlot(Prefab(key).Buildable().GetSlotSpecification());
    EXPECT_TRUE(battle->CommandsOf(GetParam()).Construct(slot, Prefab(key)));
    return *slot.Building().Value();
  };
  // The NavalFactory is ordered first and takes all of these drones. The turret is left with none,
  // as the check below makes sure, and has to wait.
  battle->Mine().DroneManager().SetNumOfDrones(2 * Prefab(Buildings::NavalFactory).Buildable().NumOfDronesRequired());
  order(Buildings::NavalFactory);
  IBuilding& second = order(Buildings::AntiAirTurret);
  for (int i = 0; i < 100 && !panel.IsVisible(); ++i) scene.Run(0.1);
  EXPECT_EQ(texts::FindFor(Input::Current().LastInputDevice(), "Common/Hints/CallBuilders"), panel.Text());
  ASSERT_EQ(0, second.DroneConsumer()->NumOfDrones());
  ASSERT_TRUE(battle->CommandsOf(GetParam()).ToggleDroneFocus(second));  // as a key or a button does
  scene.Run(0.2);
  EXPECT_GT(second.DroneConsumer()->NumOfDrones(), 0);
  EXPECT_FALSE(panel.IsVisible());
  EXPECT_TRUE(memory.Has("HINT Common/Hints/CallBuilders")) << "following a hint should count as having read it";
}

// The hint belongs to the lit places: it goes when they do, by whichever way they are hidden, and
// returns with the next selection. Only a building that is really placed ends it for good.
TEST_P(HudTest, HowToPlaceABuildingIsSaidUntilOneIsPlaced) {
  const std::string file = files::SavedData() + "/placing.json";
  std::filesystem::remove(file);
  Preferences memory(file);
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded, &memory);
  hud->Explanation().OkButton().TriggerClick();
  // Selects a building as its card would and tells whether the panel is open then.
  const auto isTold = [&](const IPrefabKey& key) {
    manager.SelectBuildingFromMenu(Prefab(key));
    return hud->Explanation().IsVisible();
  };
  EXPECT_TRUE(isTold(Buildings::AntiAirTurret));
  manager.HideItemDetails();
  EXPECT_FALSE(hud->Explanation().IsVisible()) << "the hint should disappear when no slot is lit";
  EXPECT_TRUE(isTold(Buildings::AntiAirTurret));
  manager.HideCurrentlyShownMenu();
  EXPECT_FALSE(hud->Explanation().IsVisible()) << "the hint should disappear when no slot is lit";
  EXPECT_TRUE(isTold(Buildings::NavalFactory));
  Click(*LitSlots().at(0));  // the only one: the menu closes
  EXPECT_FALSE(isTold(Buildings::AntiAirTurret)) << "the hint should not return after a building was placed";
}

TEST_P(HudTest, BuildersAreNotMarkedAsIdleOnceTheyRepair) {
  const SceneObject& idleMark = hud->GameObject().Child("Drones/Parts/Highlight");
  // Once the building is finished, its builders have nothing to do, which the highlight shows.
  Build(Buildings::AntiAirTurret);
  scene.Run(1);
  EXPECT_TRUE(idleMark.IsActiveInScene());
  battle->Mine().TakeDamage(2000, nullptr);
  // A very short time, so that a highlight that stays for a moment after the repair has begun
  // would be noticed.
  scene.Run(0.05);
  EXPECT_EQ("0 free", hud->GameObject().Child("Drones/Parts/Free").Get<ui::Text>().GetText());
  EXPECT_FALSE(idleMark.IsActiveInScene());
}

TEST_P(HudTest, AHintCountsAsFollowedEvenIfAWarningReplacedIt) {
  const std::string file = files::SavedData() + "/replaced.json";
  std::filesystem::remove(file);
  Preferences memory(file);
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded, &memory);
  manager.SelectBuildingFromMenu(Prefab(Buildings::AntiAirTurret));
  EXPECT_EQ(texts::FindFor(Input::Current().LastInputDevice(), PLACE_BUILDING_HINT), hud->Explanation().Text());

  const auto& slip = Prefab(Buildings::NavalFactory);
  Cruiser& enemy = battle->Theirs();
  enemy.ConstructBuilding(slip, *enemy.SlotAccessor().GetFreeSlot(slip.Buildable().GetSlotSpecification()));
  EXPECT_EQ(texts::Find("Common/Hints/NavalFactoryResponse"), hud->Explanation().Text());
  // Follows the first hint while the panel shows the warning. What counts is that the building was
  // placed, not which text was on the panel.
  Click(*LitSlots().at(0));
  EXPECT_TRUE(memory.Has(std::string("HINT ") + PLACE_BUILDING_HINT));
}

TEST_P(HudTest, AGunBringsTheHintHowToChooseATarget) {
  Event<> gameEnded;
  hud->GiveHints(manager, gameEnded);
  const IExplanationPanel& panel = hud->Explanation();
  Build(Buildings::Artillery);
  EXPECT_TRUE(panel.IsVisible());
  // Choosing a target is what the hint explains, so it closes by itself.
  battle->UserChosenTargetHelper().ToggleChosenTarget(battle->Theirs());
  EXPECT_FALSE(panel.IsVisible());
}

TEST_P(HudTest, OnlyWarningsAreShownBesideDetails) {
  const std::string file = files::SavedData() + "/waiting.json";
  std::filesystem::remove(file);
  Preferences memory(file);
  Event<> gameEnded;
  IBuilding& factory = BuildFactory(Buildings::AirFactory);
  hud->GiveHints(manager, gameEnded, &memory);
  const IExplanationPanel& panel = hud->Explanation();
  panel.OkButton().TriggerClick();
  const std::string aim = texts::FindFor(Input::Current().LastInputDevice(), "Common/Hints/ChooseTarget");

  // The hint about targets comes up while details are open, so it has to wait. It must neither be
  // shown nor be remembered as read.
  manager.SelectBuilding(factory);
  Build(Buildings::Artillery);
  scene.Run(20);
  EXPECT_FALSE(panel.IsVisible());
  EXPECT_FALSE(memory.Has("HINT Common/Hints/ChooseTarget")) << "nobody has seen it";
  manager.HideItemDetails();
  for (int i = 0; i < 400 && panel.Text() != aim; ++i) scene.Run(0.1);  // another hint has waited longer
  EXPECT_TRUE(panel.IsVisible());
  EXPECT_EQ(aim, panel.Text());

  // Opening details hides a common hint that is already shown.
  manager.SelectBuilding(factory);
  EXPECT_FALSE(panel.IsVisible());
  const auto& slip = Prefab(Buildings::NavalFactory);
  Cruiser& enemy = battle->Theirs();
  // A warning, on the other hand, appears although the details are open, and it stays after they
  // have closed.
  enemy.ConstructBuilding(slip, *enemy.SlotAccessor().GetFreeSlot(slip.Buildable().GetSlotSpecification()));
  EXPECT_TRUE(panel.IsVisible());
  EXPECT_EQ(texts::Find("Common/Hints/NavalFactoryResponse"), panel.Text());
  manager.HideItemDetails();
  scene.Run(2);
  EXPECT_EQ(texts::Find("Common/Hints/NavalFactoryResponse"), panel.Text()) << "a warning shouldn't be replaced";
  // Closing the warning makes room for the hint about targets again, since nobody had confirmed
  // that one.
  panel.OkButton().TriggerClick();
  scene.Run(2);
  EXPECT_EQ(aim, panel.Text());
  EXPECT_TRUE(panel.IsVisible());
}

TEST_P(HudTest, HelpHoldsTheViewUntilItIsClosed) {
  ui::CanvasGroupButton& help = hud->GameObject().Child("Buttons/Help").Get<ui::CanvasGroupButton>();
  // One of the filters is switched off beforehand. If closing the help simply allowed everything,
  // this one would be on afterwards.
  navigation.SwipeFilter.SetIsMatch(false);
  help.TriggerClick();
  EXPECT_FALSE(navigation.NavigationFilter.IsMatch());
  help.TriggerClick();
  EXPECT_TRUE(navigation.NavigationFilter.IsMatch());
  EXPECT_FALSE(navigation.SwipeFilter.IsMatch());  // as it was
  help.TriggerClick();
  hud->GameObject().Get<InformatorDismisser>().OnPointer({.kind = Kind::Click});  // on the sea
  EXPECT_TRUE(navigation.NavigationFilter.IsMatch());
}

TEST_P(HudTest, HelpPutsItsLabelRightAboveTheDetails) {
  const auto boxOf = [&](const char* path) { return ui::Rect::Of(hud->GameObject().Child(path)).ScreenBox(); };
  manager.SelectBuilding(BuildFactory(Buildings::NavalFactory));
  // Shows the figures, which make the details taller. Their top edge is measured in this state,
  // before the help is opened.
  hud->ItemDetails().ToggleFigures();
  scene.Run(0.1);
  const float topWithFigures = boxOf("Details").max.y;

  hud->GameObject().Child("Buttons/Help").Get<ui::CanvasGroupButton>().TriggerClick();
  scene.Run(0.1);
  const float topOfDetails = boxOf("Details").max.y;
  EXPECT_LT(topOfDetails, topWithFigures) << "the figures should make room";
  // The label has to be above the smaller details, but below the edge they had before. Otherwise
  // it would have been placed for the old height.
  EXPECT_GT(boxOf("HelpLabels/Informator").min.y, topOfDetails);
  EXPECT_LT(boxOf("HelpLabels/Informator").min.y, topWithFigures);
}

TEST_P(HudTest, ThePauseButtonHasRoomBesideTheBuilders) {
  if (GetParam() == Faction::Reds) return;  // only matches are played from the right, and they can't be paused
  const auto boxOf = [&](const char* path) { return ui::Rect::Of(hud->GameObject().Child(path)).ScreenBox(); };
  SceneObject& pause = hud->GameObject().Child("Speeds/Pause");
  // Pressed directly, because the pause button is hidden until the battle is paused and could not
  // be measured before.
  pause.Get<GameSpeedButton>().TriggerClick();
  scene.Run(0.1);
  ASSERT_TRUE(pause.IsActiveInScene());
  EXPECT_FALSE(boxOf("Drones").Overlaps(boxOf("Speeds/Pause")));
}

INSTANTIATE_TEST_SUITE_P(OnBothSides, HudTest, testing::Values(Faction::Blues, Faction::Reds));

// As at some moments in the tutorial, only the keyboard may move the view.
TEST(NavigationPermitterManagerTest, AlsoPausesTheOnlyMeansThatIsAllowed) {
  NavigationPermitters navigation;
  navigation.NavigationFilter.SetIsMatch(false);
  navigation.HotkeyFilter.SetIsMatch(true);
  NavigationPermitterManager manager{navigation};
  // Switches off what is allowed at the moment and returns what it was, to be handed to
  // RestoreNavigation later.
  const NavigationPermittersState state = manager.PauseNavigation();
  EXPECT_FALSE(navigation.HotkeyFilter.IsMatch());
  manager.RestoreNavigation(state);
  EXPECT_TRUE(navigation.HotkeyFilter.IsMatch());
  EXPECT_FALSE(navigation.SwipeFilter.IsMatch());
  // A dialog that closes after the battle's end changes nothing.
  manager.EndNavigation();
  manager.RestoreNavigation(state);
  EXPECT_FALSE(navigation.HotkeyFilter.IsMatch());
}

TEST(PauseGameManagerTest, GoesOnAtTheSpeedOfBefore) {
  Scene scene{"Pause"};
  TimeWF time{scene.GetClock()};
  PauseGameManager manager(time);
  time.SetTimeScale(4);
  int resumed = 0;
  const Subscription counted = manager.GameResumed().Subscribe([&] { ++resumed; });
  // Nothing is paused yet, so this must not raise the event; the count at the end would be 2.
  manager.ResumeGame();
  manager.PauseGame();
  // A second pause must not take the present speed of 0 for the one to return to. Otherwise the
  // battle would stand still after ResumeGame.
  manager.PauseGame();
  EXPECT_EQ(0, time.TimeScale());
  manager.ResumeGame();
  EXPECT_EQ(4, time.TimeScale());
  EXPECT_EQ(1, resumed);
}

TEST(GameSpeedControllerTest, DoublesAndHalvesWithinItsLimits) {
  Scene scene{"Speed"};
  SceneObject& widget = Templates::Clone(Templates::Load("BattleScene/Hud/GameSpeed"), scene);
  scene.Run(0.1);
  // Presses a button up to the given number of times, leaving out presses while it is hidden, and
  // returns the speed that results. Too many presses are therefore harmless at a limit.
  const auto press = [&](const char* button, int times) {
    for (int i = 0; i < times; ++i) {
      if (widget.Child(button).IsActive()) widget.Child(button).Get<ui::ButtonController>().TriggerClick();
    }
    return scene.GetClock().TimeScale();
  };
  EXPECT_EQ(4, press("IncreaseSpeedButton", 5));
  // Five halvings lead from 4 to the lower limit: 2, 1, 0.5, 0.25, 0.125. The other four presses
  // must change nothing.
  EXPECT_EQ(0.125f, press("DecreaseSpeedButton", 9));
  // One press is enough to leave the limit, so the presses beyond it were not counted.
  EXPECT_EQ(0.25f, press("IncreaseSpeedButton", 1));
}

}  // namespace
}  // namespace warfleet::battle
