/*
 * Opens the loadout screen in a scene of its own, works its tabs, cards and buttons, and checks
 * both the player's loadout and the laid-out rectangles. A test usually unlocks items first, calls
 * Open with a category and then acts on the controller or on child objects found by path. Items
 * unlocked while the screen is open are taken in by calling OnPresenting again. Layout follows as
 * the scene runs, so most measurements come after a short Run. The window size and the language
 * are global, and the tests that change them put them back.
 */
#include "screens/loadout_screen.h"

#include <gmock/gmock.h>

#include "battle/buildables/variants.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/drawing/screen.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/lists.h"
#include "engine/ui/widgets.h"
#include "player.h"

namespace warfleet::screens {

// Gives each test a new game and an empty scene that Open fills.
class LoadoutScreenTest : public testing::Test {
 protected:
  ~LoadoutScreenTest() override { BeginAnew(); }

  // Switches the screen on directly instead of going through the menus. The number of an ItemType
  // serves as the index of its tab, so the two orders must agree. The category is selected before
  // OnPresenting, which then presents the screen with it.
  InfiniteLoadoutScreenController& Open(ItemType type) {
    Templates::Fill(scene, "ScreensScene");
    scene.Run(0.2);
    SceneObject& screen = scene.FindObject("Screens")->Child("LoadoutScreen");
    screen.SetActive(true);
    auto& controller = screen.Get<InfiniteLoadoutScreenController>();
    screen.Child("Categories").Get<ui::Tabs>().Select(static_cast<int>(type));
    controller.OnPresenting();
    return controller;
  }

  // Members are initialised in the order of their declaration, and the loadout is reached through
  // the game, so the game must stay first.
  data::GameModel& game = BeginAnew().GetDataProvider().GetGameModel();
  data::Loadout& loadout = *game.PlayerLoadout;
  Scene scene{"Shipyard"};
};

TEST_F(LoadoutScreenTest, TheLastShipStaysAboard) {
  InfiniteLoadoutScreenController& screen = Open(ItemType::Ship);
  const size_t before = loadout.GetUnitKeys(UnitCategory::Naval).size();
  // A new game starts with a single ship. Without that, the refusal tested below would not be
  // about the last one.
  ASSERT_EQ(1u, before);
  screen.ToggleSelected();
  EXPECT_EQ(before, loadout.GetUnitKeys(UnitCategory::Naval).size());
}

TEST_F(LoadoutScreenTest, OneOfTwoShipsGoesAshore) {
  const data::UnitKey& second = data::StaticPrefabKeys::Units::Frigate;
  // Unlocking a ship doesn't take it aboard, so it is added to the loadout separately. Toggling
  // then brings the number from 2 to 1, whichever of the two is selected.
  game.AddUnlockedUnit(second);
  loadout.AddUnit(second);
  Open(ItemType::Ship).ToggleSelected();
  EXPECT_EQ(1u, loadout.GetUnitKeys(UnitCategory::Naval).size());
}

TEST_F(LoadoutScreenTest, CategoriesTellWhatIsNewAndWhatIsEmpty) {
  game.AddUnlockedHull(data::StaticPrefabKeys::Hulls::Raptor);
  game.AddUnlockedHull(data::StaticPrefabKeys::Hulls::Eagle);
  InfiniteLoadoutScreenController& screen = Open(ItemType::Hull);
  const SceneObject& tabs = screen.GameObject().Child("Categories");
  const SceneObject& mark = tabs.Child("Hulls/New");
  EXPECT_TRUE(mark.IsActive()) << "one of the two new hulls hasn't been looked at yet";
  EXPECT_FALSE(tabs.Child("Defence/New").IsActive());
  ui::Slider& slider = screen.GameObject().Child("CategorySlider").Get<ui::Slider>();
  // No ultra has been unlocked, so this category is empty. The tabs refuse it at once, whereas the
  // slider keeps the refused value until the scene has run, which is why its own check comes
  // later.
  slider.SetValue(static_cast<float>(ItemType::Ultra));
  EXPECT_EQ(static_cast<int>(ItemType::Hull), tabs.Get<ui::Tabs>().Selected()) << "an empty category can't be opened";
  scene.Run(0.1);
  EXPECT_EQ(static_cast<float>(ItemType::Hull), slider.Value()) << "the slider should return to the open category";
  // Heckles are there from the start, so this category opens without the scene having to run.
  slider.SetValue(static_cast<float>(ItemType::Heckle));
  EXPECT_EQ(static_cast<int>(ItemType::Heckle), tabs.Get<ui::Tabs>().Selected());
}

TEST_F(LoadoutScreenTest, ColoursAreOfferedForTheCruiserThatIsLookedAt) {
  game.AddUnlockedHull(data::StaticPrefabKeys::Hulls::Raptor);
  const SceneObject& screen = Open(ItemType::Hull).GameObject();
  // The card at index 1 is the Raptor, as the player's own hull comes first. Picking the one that
  // isn't in the loadout shows that the offer follows the card and not the cruiser that sails.
  screen.FindAllBelow<LoadoutCard>().at(1)->TriggerClick();
  screen.Child("HullActions/Colours").Get<ui::CanvasGroupButton>().TriggerClick();
  // The button leads to another screen, so the offer is looked up from the common parent of the
  // screens.
  const SceneObject& offer = scene.FindObject("Screens")->Child("ShopPanelScreen/Side/Details/Description");
  EXPECT_THAT(offer.Get<ui::Text>().GetText(), testing::HasSubstr("Raptor"));
}

TEST_F(LoadoutScreenTest, CruisersStillToBeWonFillTheRow) {
  InfiniteLoadoutScreenController& screen = Open(ItemType::Hull);
  SceneObject& list = screen.GameObject().Child("List/Content");
  // Counts the entries of the list that aren't cards: with 1 card among 5 children, there are 4
  // plans. This relies on a card being a child of its own with one LoadoutCard in it. The scene
  // runs first so that the list is up to date.
  const auto numOfPlans = [&] {
    scene.Run(0.1);
    return list.Children().size() - list.FindAllBelow<LoadoutCard>().size();
  };
  EXPECT_GT(numOfPlans(), 0u);
  EXPECT_LT(numOfPlans(), 10u) << "only some of the locked hulls should be shown";
  EXPECT_FALSE(screen.GameObject().Child("Compare").Get<ui::CanvasGroupButton>().Enabled())
      << "there is no second hull to compare with";
  // The hull in the loadout is unlocked already and is not added a second time.
  for (const data::HullKey& hull : data::StaticPrefabKeys::Hulls::AllKeysExplicit()) {
    if (hull != loadout.Hull) game.AddUnlockedHull(hull);
  }
  screen.OnPresenting();
  EXPECT_EQ(0u, numOfPlans());
  EXPECT_TRUE(screen.GameObject().Child("Compare").Get<ui::CanvasGroupButton>().Enabled());
  // If the content is exactly as high as its first entry, there can be no second row. The parent
  // of the content is the part through which it is seen.
  const float height = ui::Rect::Of(*list.Children().front()).Size().y;
  EXPECT_FLOAT_EQ(height, ui::Rect::Of(list).Size().y) << "the hulls should fill a single row";
  EXPECT_GE(ui::Rect::Of(*list.Parent()).Size().y, height) << "the row should not be cut off";
  // Ships are still locked at this point, yet their category shows no plans.
  screen.GameObject().Child("Categories").Get<ui::Tabs>().Select(static_cast<int>(ItemType::Ship));
  EXPECT_EQ(0u, numOfPlans());
}

TEST_F(LoadoutScreenTest, ATallerWindowIsFilledAtOnce) {
  const ui::Rect& slip = ui::Rect::Of(Open(ItemType::Hull).GameObject().Child("Slip"));
  scene.Run(0.2);
  const float before = slip.Size().y;
  // A window of 1920 by 1080 becomes 1440 high, and the slip should take up all of the 360 pixels
  // gained.
  Screen::Current().height = Screen::Current().width * 3 / 4;
  scene.Run(0.2);
  // The scene doesn't run again after this, so the slip still has the size it was given in the
  // tall window.
  Screen::Current() = {};
  EXPECT_FLOAT_EQ(before + 360, slip.Size().y);
}

// The details are as high as their content, which must not reach the row of cards below.
TEST_F(LoadoutScreenTest, TheDetailsOfAllItemsFitOnTheSlip) {
  for (const data::BuildingKey& key : data::StaticPrefabKeys::Buildings::AllKeys()) game.AddUnlockedBuilding(key);
  for (const data::UnitKey& key : data::StaticPrefabKeys::Units::AllKeys()) game.AddUnlockedUnit(key);
  const SceneObject& screen = Open(ItemType::Factory).GameObject();
  // Measures anew with each call, because the details change their height with the selected card.
  const auto boxOf = [&](const char* part) { return ui::Rect::Of(screen.Child(part)).ScreenBox(); };
  // Counts through the item types by number, so those from Factory to Aircraft must follow one
  // another without a gap.
  for (int type = static_cast<int>(ItemType::Factory); type <= static_cast<int>(ItemType::Aircraft); ++type) {
    screen.Child("Categories").Get<ui::Tabs>().Select(type);
    for (LoadoutCard* const card : screen.Child("List").FindAllBelow<LoadoutCard>()) {
      card->TriggerClick();
      scene.Run(0.05);
      // The y axis points up, so the lower edge of the details has to lie above that of the slip.
      EXPECT_GT(boxOf("Details").min.y, boxOf("Slip").min.y) << card->itemName->GetText();
    }
  }
}

// In this window, the scroll bar takes the place of a seventh card.
TEST_F(LoadoutScreenTest, TheSlipLeavesRoomForAllCardsOnAPhone) {
  for (const data::BuildingKey& building : data::StaticPrefabKeys::Buildings::AllKeys()) {
    if (building.GetBuildingCategory() == BuildingCategory::Offence) game.AddUnlockedBuilding(building);
  }
  // The size is set before the screen is opened, so that it is laid out for this window from the
  // start.
  Screen::Current() = {.width = 2340, .height = 1080};
  SceneObject& list = Open(ItemType::Offence).GameObject().Child("List");
  scene.Run(0.2);
  // Content that is no higher than the list around it leaves no card hidden below the edge.
  EXPECT_LE(ui::Rect::Of(list.Child("Content")).Size().y, ui::Rect::Of(list).Size().y);
  Screen::Current() = {};
}

TEST_F(LoadoutScreenTest, TheRowOfCruisersFollowsTheReadingDirection) {
  for (const data::HullKey& hull : data::StaticPrefabKeys::Hulls::AllKeysExplicit()) {
    if (hull != loadout.Hull) game.AddUnlockedHull(hull);
  }
  // A copy of the language in use, which is selected again at the end because the choice outlives
  // the test.
  const Locale before = Locales::Selected();
  // The language has to change before the screen is opened, as the row is laid out then.
  for (const Locale& locale : Locales::Available()) {
    if (locale.name == "Arabic") Locales::Select(locale);
  }
  SceneObject& list = Open(ItemType::Hull).GameObject().Child("List");
  // Goes by the centre of a card, so one that is cut off at the edge still counts as seen while
  // its middle shows.
  const auto isSeen = [&](SceneObject& card) {
    const Bounds seen = ui::Rect::Of(list).ScreenBox(), own = ui::Rect::Of(card).ScreenBox();
    return seen.Contains(own.Centre());
  };
  const auto& cards = list.Child("Content").Children();
  scene.Run(1);
  // In a language that is read from right to left, the first card stands on the right and the last
  // one on the left.
  EXPECT_GT(ui::Rect::Of(*cards.front()).ScreenBox().min.x, ui::Rect::Of(*cards.back()).ScreenBox().min.x);
  EXPECT_TRUE(isSeen(*cards.front()));
  EXPECT_FALSE(isSeen(*cards.back()));
  // Position 1 is the end of the row. It takes effect at once, so the scene needn't run before the
  // checks.
  list.Get<ui::ScrollView>().SetPosition(1);
  EXPECT_FALSE(isSeen(*cards.front()));
  EXPECT_TRUE(isSeen(*cards.back()));
  Locales::Select(before);
}

TEST_F(LoadoutScreenTest, OpenedAgainItShowsWhatWasLookedAt) {
  InfiniteLoadoutScreenController& screen = Open(ItemType::Defence);
  // Looks the card up with each call, since presenting the screen again may fill the list with new
  // objects.
  const auto card = [&](int place) -> ui::ButtonLook& {
    return screen.GameObject().Child("List/Content").Children().at(place)->Get<ui::ButtonLook>();
  };
  scene.Run(0.1);
  // The second card is chosen because a screen that forgot the selection and fell back to the
  // first would otherwise go unnoticed.
  card(1).GameObject().Get<LoadoutCard>().TriggerClick();
  game.AddUnlockedHull(data::StaticPrefabKeys::Hulls::Raptor);
  screen.OnPresenting();
  scene.Run(0.1);
  EXPECT_EQ(static_cast<int>(ItemType::Defence), screen.GameObject().Child("Categories").Get<ui::Tabs>().Selected());
  EXPECT_TRUE(card(1).IsSelected());
  EXPECT_TRUE(screen.GameObject().Child("Categories/Hulls/New").IsActive());
}

TEST_F(LoadoutScreenTest, OnlyItemsOfTheSameKindAreCompared) {
  InfiniteLoadoutScreenController& screen = Open(ItemType::Defence);
  const SceneObject& tabs = screen.GameObject().Child("Categories");
  const auto canOpen = [&](const char* tab) { return tabs.Child(tab).Get<ui::ButtonLook>().IsInteractable(); };
  // The comparison starts from a defence building. Hulls and ships are closed to it, while
  // factories, being buildings too, stay open.
  screen.ToggleComparison();
  EXPECT_FALSE(canOpen("Hulls"));
  EXPECT_FALSE(canOpen("Ships"));
  EXPECT_TRUE(canOpen("Factories"));
  EXPECT_TRUE(canOpen("Heckles"));
  tabs.Get<ui::Tabs>().Select(static_cast<int>(ItemType::Factory));
  EXPECT_TRUE(canOpen("Hulls")) << "opening another category should end the comparison";
  // A new game has one ship only, so there is nothing to compare it with.
  tabs.Get<ui::Tabs>().Select(static_cast<int>(ItemType::Ship));
  EXPECT_FALSE(screen.GameObject().Child("Compare").Get<ui::CanvasGroupButton>().Enabled())
      << "there is no second ship to compare with";
}

TEST_F(LoadoutScreenTest, ACruiserIsComparedWithTheOneThatSails) {
  game.AddUnlockedHull(data::StaticPrefabKeys::Hulls::Raptor);
  InfiniteLoadoutScreenController& screen = Open(ItemType::Hull);
  // The card at index 0 is the player's own cruiser and the one at index 1 is the Raptor.
  const auto& cards = screen.GameObject().Child("List/Content").Children();
  const auto name = [&](const char* view) {
    return screen.GameObject().Child(view).Child("Name").Get<ui::Text>().GetText();
  };
  scene.Run(0.1);
  cards[1]->Get<LoadoutCard>().TriggerClick();
  screen.ToggleComparison();
  EXPECT_TRUE(cards[0]->Get<ui::ButtonLook>().IsSelected());
  EXPECT_TRUE(cards[1]->Get<ui::ButtonLook>().IsSelected()) << "both compared cruisers should be marked";
  EXPECT_NE(name("Compared/Pinned"), name("Compared/Selected"));
  // The first step back leaves the comparison but keeps the card that was selected.
  screen.Cancel();
  EXPECT_FALSE(screen.GameObject().Child("Compared").IsActive()) << "going back should only end the comparison";
  EXPECT_TRUE(cards[1]->Get<ui::ButtonLook>().IsSelected());
  // With the player's own cruiser selected, the usual partner would be that same cruiser, so the
  // other one has to take its place.
  cards[0]->Get<LoadoutCard>().TriggerClick();
  screen.ToggleComparison();
  EXPECT_NE(name("Compared/Pinned"), name("Compared/Selected")) << "the player's own shouldn't be compared with itself";
}

TEST_F(LoadoutScreenTest, TheTableHighlightsMoreHealthAndLessWork) {
  InfiniteLoadoutScreenController& screen = Open(ItemType::Factory);
  scene.Run(0.1);
  screen.ToggleComparison();
  // Clicking a card during a comparison sets it against the one that was selected before.
  screen.GameObject().FindAllBelow<LoadoutCard>().at(1)->TriggerClick();
  int numOfDifferences = 0;
  for (const SceneObject* const row : screen.GameObject().Child("Slip/Table/Rows").Children()) {
    if (!row->IsActive()) continue;
    const auto &first = row->Child("First").Get<ui::Text>(), &second = row->Child("Second").Get<ui::Text>();
    const std::string& figure = row->Child("Name").Get<ui::Text>().GetText();
    // Reads the number at the start of the text and throws if there is none, so each visible row
    // must begin with a figure on both sides.
    const int one = std::stoi(first.GetText()), other = std::stoi(second.GetText());
    // More is better for health, less for all other figures. Health of 300 against 200 favours the
    // first, and so does a cost of 4 against 6.
    const bool isFirstBetter = figure == "Health" ? one > other : one < other;
    // Equal figures have no better side, so their colours are not checked.
    if (one == other) continue;
    ++numOfDifferences;
    Colour better;
    ParseColour("good", better);
    EXPECT_EQ(isFirstBetter, first.colour == better) << figure;
    EXPECT_EQ(!isFirstBetter, second.colour == better) << figure;
  }
  // Makes sure that the loop really compared something, as it would also pass if all rows were
  // hidden or equal.
  EXPECT_GT(numOfDifferences, 1);
}

TEST_F(LoadoutScreenTest, WhatCanBeReadIsComparedThoughAnotherCruiserIsDamaged) {
  // There is no such hull, so presenting it fails. Open throws before it can return the
  // controller, which is why the last line looks it up in the scene. That line has no expectation
  // because an exception leaving it would fail the test.
  game.AddUnlockedHull(data::HullKey("Damaged"));
  EXPECT_ANY_THROW(Open(ItemType::Hull));
  scene.FindFirst<InfiniteLoadoutScreenController>()->ToggleComparison();
}

TEST_F(LoadoutScreenTest, BuildingsGoAshoreAndBack) {
  InfiniteLoadoutScreenController& screen = Open(ItemType::Defence);
  const std::vector<data::BuildingKey> before = loadout.GetBuildingKeys(BuildingCategory::Defence);
  // The building stays selected after it has gone ashore, so the same call brings it back. Unlike
  // the last ship, it may be removed.
  screen.ToggleSelected();
  EXPECT_EQ(before.size() - 1, loadout.GetBuildingKeys(BuildingCategory::Defence).size());
  screen.ToggleSelected();
  EXPECT_EQ(before.size(), loadout.GetBuildingKeys(BuildingCategory::Defence).size());
}

TEST_F(LoadoutScreenTest, AVariantThatIsOwnedCanBeChosenAndLeftAgain) {
  // The screen opens with the first unlocked building selected, so the variant must belong to that
  // one for Browse to find it.
  const std::string first = game.GetUnlockedBuildings(BuildingCategory::Defence).front().PrefabName();
  const std::vector<int> variants = battle::FindVariantsOf(first);
  ASSERT_FALSE(variants.empty());
  game.AddVariant(variants.front());
  InfiniteLoadoutScreenController& screen = Open(ItemType::Defence);
  // Browsing goes from the plain building to its owned variants and stops at both ends. With one
  // variant owned, the first step selects it, the second changes nothing, and the step back leaves
  // no variant selected.
  screen.Browse(1);
  EXPECT_EQ(std::vector<int>{variants.front()}, loadout.SelectedVariants);
  screen.Browse(1);  // there are no more
  EXPECT_EQ(std::vector<int>{variants.front()}, loadout.SelectedVariants);
  screen.Browse(-1);
  EXPECT_EQ(std::vector<int>{}, loadout.SelectedVariants);
}

// In a saved game from the previous version, variants that were chosen for two buildings may now belong to the same
// one.
TEST_F(LoadoutScreenTest, ChoosingThePlainBuildingRemovesAllItsVariants) {
  const std::string first = game.GetUnlockedBuildings(BuildingCategory::Defence).front().PrefabName();
  const std::vector<int> variants = battle::FindVariantsOf(first);
  ASSERT_GE(variants.size(), 2u);
  for (const int variant : {variants[0], variants[1]}) {
    game.AddVariant(variant);
    loadout.AddSelectedVariant(variant);
  }
  // One step back must empty the selection though two variants were in it. Taking away only the
  // current one would leave the other behind.
  Open(ItemType::Defence).Browse(-1);
  EXPECT_EQ(std::vector<int>{}, loadout.SelectedVariants);
}

}  // namespace warfleet::screens
