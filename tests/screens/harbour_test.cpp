#include <gmock/gmock.h>

#include "core/services.h"
#include "data/model/online_start.h"
#include "engine/base/log.h"
#include "engine/drawing/screen.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/lists.h"
#include "engine/ui/text_input.h"
#include "engine/ui/texts.h"
#include "player.h"
#include "screens/adverts.h"
#include "screens/arena_panel.h"
#include "screens/battle_setup_screens.h"
#include "screens/card_draw.h"
#include "screens/edition.h"
#include "screens/home_screen.h"
#include "screens/hub_screen.h"
#include "screens/leaderboard_panel.h"
#include "screens/levels_screen.h"
#include "screens/profile_panel.h"
#include "screens/sea_chart.h"
#include "screens/settings_screen.h"
#include "screens/shop_screen.h"
#include "ui/message_box.h"

namespace warfleet::screens {
namespace {

using data::Currency;
using Tab = ShopPanelScreenController::Tab;

// Gives a completion that already has its result, so that code waiting on a fake service never has
// to wait for a later frame. Without an argument, T is NoArgs, which suits calls that merely
// report that they are done.
template <class T = NoArgs>
Completion<T> Answer(T value = {}) {
  Completion<T> answer;
  answer.Set(std::move(value));
  return answer;
}

// A service that can be reached, with a leaderboard that the test fills.
class FakeOffice final : public IInternet, public ILeaderboards {
 public:
  Completion<bool> IsReachable(int) override { return Answer(true); }
  bool IsSet() const override { return true; }
  // The board's name is ignored, and the scores are copied at the time of the call, so a test must
  // fill them before the screen asks.
  Completion<std::vector<Score>> GetScores(std::string_view) override { return Answer(scores); }
  Completion<> AddScore(std::string_view, double, std::string_view) override { return Answer(); }
  std::vector<Score> scores;
};

// An account that begins signed in. Signing in and deleting flip isSignedIn at once, and the tests
// watch that flag to learn whether the game created or removed an account.
class FakeAccount final : public IAuthentication {
 public:
  bool IsSignedIn() const override { return isSignedIn; }
  std::string PlayerId() const override { return isSignedIn ? "somebody" : ""; }
  Completion<> SignInAnonymously() override {
    isSignedIn = true;
    return Answer();
  }
  // On refusal the failure travels inside the completion instead of being thrown, and name keeps
  // its earlier value.
  Completion<> SetPlayerName(std::string_view wished) override {
    Completion<> answer;
    if (refuses) {
      answer.Fail(std::make_exception_ptr(std::runtime_error("no")));
    } else {
      name = wished;
      answer.Set();
    }
    return answer;
  }
  void SignOut() override {}
  void SwitchProfile(std::string_view) override {}
  Completion<> DeleteAccount() override {
    isSignedIn = false;
    return Answer();
  }
  // Nothing raises these events, so a change of isSignedIn can be noticed only by asking
  // IsSignedIn again.
  const Event<>& SignedIn() const override { return never; }
  const Event<>& SignedOut() const override { return never; }
  const Event<>& Expired() const override { return never; }
  const Event<std::string>& SignInFailed() const override { return neverFailed; }
  std::string name;
  bool isSignedIn = true, refuses = false;
  Event<> never;
  Event<std::string> neverFailed;
};

// Isolates each test: other services, a new game, no coupons and no card draws in progress.
// Credits keep the new game's balance, and other preferences stay as they are, so a test that
// depends on one removes it itself.
class HarbourTest : public testing::Test {
 protected:
  HarbourTest() {
    // Puts the fixture's default services in place and keeps the previous ones in the member until
    // the destructor swaps them back. The member initialisers have run by now, so BeginAnew()
    // still saw the previous services.
    std::swap(services, Services::Current());
    // Adding the negated balance brings it to exactly zero, whatever it was: a balance of 500 gets
    // -500. The coupon sums expected below count from there.
    data.GetWallet().Add(Currency::Coupons, -data.GetWallet().Balance(Currency::Coupons));
    // The cards on the table and the times of the next draws are kept in preferences, not just in
    // the game's model, so a draw in one test would otherwise block the draw in the next.
    for (const char* kept : {"LumoGachaTable", "LumoOneGachaNextTime", "LumoTenGachaNextTime"})
      Preferences::Current().Remove(kept);
  }
  ~HarbourTest() override {
    // The swap comes first, so that the final BeginAnew() runs with the original services and
    // leaves a new game to whatever runs next. The fakes now sit in the member and are destroyed
    // with the fixture.
    std::swap(services, Services::Current());
    BeginAnew();
  }
  // Fills the scene, lets it run for a moment so that the objects can set themselves up, then
  // activates the screen and calls OnPresenting by hand. Tests also use it to show a screen again
  // after the game has changed. Some keep using a controller from an earlier call, so filling the
  // scene again must leave its objects alive.
  template <class T>
  T& Open(const char* screen) {
    Templates::Fill(scene, "ScreensScene");
    scene.Run(0.2);
    SceneObject& object = scene.FindObject("Screens")->Child(screen);
    object.SetActive(true);
    T& controller = object.Get<T>();
    controller.OnPresenting();
    return controller;
  }
  std::string TextAt(const SceneObject& object, std::string_view path) {
    return object.Child(path).Get<ui::Text>().GetText();
  }

  // The order of these members matters. They are built from top to bottom and destroyed in
  // reverse, so the scene and its controllers are gone before the services that they may still
  // refer to.
  Services services;
  data::DataProvider& data = BeginAnew().GetDataProvider();
  data::GameModel& game = data.GetGameModel();
  Scene scene{"Harbour"};
};

}  // namespace

// The list depends only on its arguments, the date among them, so every player sees the same
// market on a given day. The expected values are therefore fixed numbers, and a change to the
// generator that alters them also alters what is on offer.
TEST_F(HarbourTest, TheMarketHasTheSameOffersForAllOnOneDay) {
  using namespace std::chrono;
  const auto offers = [](int elements, int most, int shift, int start, year_month_day day) {
    return ShopPanelScreenController::GeneratePseudoRandomList(elements, most, shift, start, day);
  };
  const std::vector<int> captains = offers(14, 39, 1, 1, 2026y / March / 3);
  EXPECT_EQ(14u, captains.size());
  EXPECT_EQ(9, captains[0]);
  EXPECT_EQ(11, captains[1]);
  const std::vector<int> heckles = offers(15, 29, 10, 0, 2026y / December / 31);
  EXPECT_EQ(22, heckles[0]);
  EXPECT_EQ(23, heckles[1]);
}

// Ten presses on each of four tabs may pay for one item per tab at most. Of 1000 credits 100 are
// spent, and of 5000 coupons 1188 + 398 = 1586, which leaves 3414.
TEST_F(HarbourTest, PressingBuyTenTimesPaysOnlyOnce) {
  auto& shop = Open<ShopPanelScreenController>("ShopPanelScreen");
  data::Wallet& wallet = data.GetWallet();
  // Sets the credits to exactly 1000 by adding the difference, since a new game may already hold
  // some. Coupons are known to be zero, so they can simply be added.
  wallet.Add(Currency::Credits, 1000 - wallet.Balance(Currency::Credits));
  wallet.Add(Currency::Coupons, 5000);
  for (const Tab tab : {Tab::Captains, Tab::Heckles, Tab::Bodykits, Tab::Variants}) {
    shop.Open(tab);
    for (int press = 0; press < 10; ++press) {
      shop.Purchase();
      scene.Run(0.02);
    }
  }
  EXPECT_EQ(900, wallet.Balance(Currency::Credits));
  EXPECT_EQ(5000 - 1188 - 398, wallet.Balance(Currency::Coupons))
      << "should pay for one variant and for the first bodykit that fits the player's cruiser";
  EXPECT_EQ(2u, game.GetExos().size());
  EXPECT_EQ(1u, game.GetVariants().size());
  // The model is fetched from the provider again instead of through the fixture's reference, so
  // that the purchased exo must be found in the game as it is after the reset.
  data::ApplicationModelProvider::Reset();
  EXPECT_EQ(2u, data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().GetExos().size());
}

TEST_F(HarbourTest, PaintShowsItsPriceOrATickAndALockWithoutItsHull) {
  auto& shop = Open<ShopPanelScreenController>("ShopPanelScreen");
  data.GetWallet().Add(Currency::Coupons, 1188);
  shop.Open(Tab::Bodykits);
  scene.Run(0.2);  // the list fills over several frames
  // Sums up a card as one string, so that a single comparison covers price, colour, lock and tick.
  // The price and its colour count only while the price's parent is active, so an owned card gives
  // just "tick" and one that lacks its cruiser gives "568, faded, locked".
  const auto marksOn = [&](const std::string& paint) {
    const auto& card = shop.GameObject().Child("List/Content/" + paint).Get<ShopItem>();
    const Colour ink = card.price->colour;
    const char* const look = ink == ui::Bad ? ", red" : ink.a < 1 ? ", faded" : "";
    std::string marks;
    if (card.price->GameObject().Parent()->IsActive()) marks += card.price->GetText() + look;
    if (card.lockedItemMark->IsActive()) marks += ", locked";
    if (card.ownedItemMark->IsActive()) marks += "tick";
    return marks;
  };
  // The wallet holds exactly 1,188, so a price equal to the balance must still count as affordable
  // while 1,388 turns red. 568 would be affordable, but its cruiser is missing, so it is faded and
  // not red.
  EXPECT_EQ("1,188", marksOn("Bodykit032"));
  EXPECT_EQ("1,388, red", marksOn("Bodykit043")) << "is too expensive";
  EXPECT_EQ("568, faded, locked", marksOn("Bodykit031")) << "needs another cruiser";
  // No card was chosen, so this buys the one that opening the tab has selected.
  shop.Purchase();
  EXPECT_EQ("tick", marksOn("Bodykit032"));
}

TEST_F(HarbourTest, TheMarketShowsTheSelectedItemWhereverTheLastListWasLeft) {
  auto& shop = Open<ShopPanelScreenController>("ShopPanelScreen");
  SceneObject& list = shop.GameObject().Child("List");
  for (const Tab tab : {Tab::Bodykits, Tab::Variants, Tab::Heckles, Tab::Bodykits, Tab::Captains}) {
    shop.Open(tab);
    scene.Run(1);
    const std::vector<ShopItem*> items = list.Child("Content").FindAllBelow<ShopItem>();
    const auto selected = std::ranges::find_if(
        items, [](const ShopItem* item) { return item->GameObject().Get<ui::ButtonLook>().IsSelected(); });
    // Ends the test here when nothing is selected, because the next line dereferences the
    // iterator.
    ASSERT_NE(items.end(), selected);
    // Only the centre of the item has to lie inside the list, so an item that is slightly cut off
    // at the edge still passes.
    const Vector2 middle = ui::Rect::Of((*selected)->GameObject()).ScreenBox().Centre();
    EXPECT_TRUE(ui::Rect::Of(list).ScreenBox().Contains(middle)) << (*selected)->GameObject().name;
    // Scrolls away before the next tab opens, so that a list which merely kept the old position
    // would fail. Bodykits comes twice to cover the return to a tab that has been left like this.
    list.Get<ui::ScrollView>().SetPosition(1);
  }
}

// New prices arrive with the service's answer, whichever screen is open by then.
TEST_F(HarbourTest, OpenScreensShowTheOperatorsNewPrices) {
  Services::Current().internet = std::make_unique<FakeOffice>();
  Services::Current().authentication = std::make_unique<FakeAccount>();
  auto& arenas = Open<BattleHubScreensController>("HubScreen")
                     .GameObject()
                     .Child("Arenas")
                     .Get<ArenaSelectPanelScreenController>();
  arenas.GameObject().SetActive(true);
  arenas.OnPresenting();
  scene.Run(0.05);
  // Selects the second arena and starts the slide of its picture, so the new prices arrive after a
  // move that the panel must be able to undo.
  arenas.ShowNext();
  auto& shop = Open<ShopPanelScreenController>("ShopPanelScreen");
  shop.Open(Tab::Heckles);
  for (const auto& heckle : game.Heckles) heckle->heckleCost = 3;
  // The first entry isn't an arena, so this leaves a single one, which costs 7 coins. The arena
  // selected above no longer exists, and the panel has to fall back to index 0.
  game.Arenas = {{}, {.costcoins = 7}};
  data::ApplicationModelProvider::ApplicationModel().Online().Begin();
  for (int i = 0; i < 10; ++i) Scenes::Current().Frame(0.02);
  EXPECT_EQ("3", TextAt(shop.GameObject(), "Side/Buy/Price/Number"));
  EXPECT_EQ("3", TextAt(shop.GameObject(), "CommonPrice/Number"));
  // The refresh should renew the prices only, so the keeper must still give the help that belongs
  // to the open tab.
  EXPECT_EQ(texts::Find("ScreensScene/HecklesShopHelp"), TextAt(shop.GameObject(), "Side/Keeper/Bubble/Text"));
  EXPECT_EQ(0, arenas.IndexCurrentArena()) << "should return to the first arena, as the selected one has been closed";
  EXPECT_EQ(0, ui::Rect::Of(arenas.GameObject().Child("Pictures/Picture")).left)
      << "the picture should not be left in the middle of its slide";
  EXPECT_EQ("7", TextAt(arenas.GameObject(), "Cost/Sums/Coins/Number"));
}

TEST_F(HarbourTest, ThePlayerIsSentToTheCardsForCouponsOnlyWhileThereAreAny) {
  auto& shop = Open<ShopPanelScreenController>("ShopPanelScreen");
  shop.Open(Tab::Variants);
  // The wallet is empty, so each attempt fails and the keeper's words tell whether more coupons
  // can be had from the cards right now.
  const auto answer = [&] {
    shop.Purchase();
    return TextAt(shop.GameObject(), "Side/Keeper/Bubble/Text");
  };
  EXPECT_EQ(texts::Find("ScreensScene/InsufficientCoupons"), answer());
  const CardDrawingSystem::Time now = CardDrawingSystem::Now();
  CardDrawingSystem::DrawOne(now);
  // Both kinds of draw have to be used up, as either one would still be a reason to send the
  // player to the cards.
  CardDrawingSystem::DrawTen(now);
  EXPECT_EQ(texts::Find("ScreensScene/InsufficientCoupons"), answer())
      << "cards that were drawn but not yet collected should count";
  // Clears the table while the player stays short of coupons, so the next attempt fails again, but
  // now with nothing left to draw or collect.
  CardDrawingSystem::Collect(0);
  EXPECT_EQ(texts::Find("ScreensScene/InsufficientCouponsYet"), answer());
}

TEST_F(HarbourTest, AfterTheCampaignTheChartsLeadToEachRemainingSideQuest) {
  auto& charts = Open<LevelsScreenController>("LevelsScreen");
  EXPECT_EQ(0, charts.VisibleSetIndex());
  for (int level = 1; level <= data::StaticData::NUM_OF_STANDARD_LEVELS; ++level)
    game.AddCompletedLevel({level, Difficulty::Normal});
  EXPECT_EQ(data::StaticData::NUM_OF_SIDEQUESTS, data.LockedInfo().NumOfSideQuestsLeft())
      << "side quests that are still locked should count, too";
  int won = 0;
  // Each round presents the charts again before it reads the list, because the place of the next
  // quest is shown only then. The loop ends because every quest that is won drops off the list,
  // and won must then equal the number of all side quests.
  for (std::vector<int> left; charts.OnPresenting(), !(left = data.LockedInfo().SideQuestsLeft()).empty(); ++won) {
    const SceneObject* const place = scene.FindObject("SideQuest" + std::to_string(left.front()));
    ASSERT_TRUE(place && place->IsActiveInScene()) << "side quest " << left.front();
    game.AddCompletedSideQuest({left.front(), Difficulty::Normal});
  }
  EXPECT_EQ(data::StaticData::NUM_OF_SIDEQUESTS, won);
  EXPECT_TRUE(scene.FindObject("Level31")->IsActiveInScene());
  const auto& home = Open<HomeScreenController>("HomeScreen");
  // One star for each of 31 levels won on Normal, out of three per level: 31 x 3 = 93. The side
  // quests won above add nothing to the sum.
  EXPECT_EQ("Stars: 31 of 93", TextAt(home.GameObject(), "DefaultLayout/SideQuests/Left"));
}

TEST_F(HarbourTest, NewPlayersAreOnlySentToTheHarbourToMeetFriends) {
  const auto isOffered = [&] {
    return Open<HomeScreenController>("HomeScreen").GameObject().Child("FirstTimeLayout/Hub").IsActive();
  };
  EXPECT_FALSE(isOffered());
  // Being able to reach the service is enough for the offer; no account is installed here. The
  // screen is opened anew for each check, since the lambda calls Open every time.
  Services::Current().internet = std::make_unique<FakeOffice>();
  EXPECT_TRUE(isOffered());
}

TEST_F(HarbourTest, TheChartsAreMarkedUntilTheOpenedSideQuestWasSeen) {
  // The fixture doesn't clear this preference, so a side quest seen in an earlier run would hide
  // the mark.
  Preferences::Current().Remove("SideQuestsSeen");
  const auto isMarked = [&] {
    auto& hub = Open<BattleHubScreensController>("HubScreen");
    hub.OpenBattleHub();
    return hub.GameObject().Child("Battle/All/Ways/Levels/New").IsActive();
  };
  EXPECT_FALSE(isMarked());
  for (int level = 1; level <= 7; ++level) game.AddCompletedLevel({level, Difficulty::Normal});
  EXPECT_TRUE(isMarked());
  // Presenting the charts is what counts as having seen the side quest; nothing has to be pressed.
  Open<LevelsScreenController>("LevelsScreen");
  EXPECT_FALSE(isMarked());
}

TEST_F(HarbourTest, AMarkLeadsFromOtherChartsBackToTheNextBattle) {
  // Seven levels are enough to move the next battle off chart 0. Otherwise ShowSet(0) below would
  // show the chart of the next battle, and no mark would be due.
  for (int level = 1; level <= 7; ++level) game.AddCompletedLevel({level, Difficulty::Normal});
  auto& charts = Open<LevelsScreenController>("LevelsScreen");
  // Collects the indices of all marked pages, so that a mark on a wrong chart or a second mark
  // fails the comparison as well.
  const auto markedCharts = [&] {
    std::vector<int> marked;
    const std::vector<SceneObject*>& pages = charts.GameObject().Child("Pages/Indicators").Children();
    for (int i = 0; i < static_cast<int>(pages.size()); ++i) {
      if (pages[i]->Child("New").IsActive()) marked.push_back(i);
    }
    return marked;
  };
  const int chartOfNextBattle = charts.VisibleSetIndex();
  EXPECT_EQ(std::vector<int>(), markedCharts());
  charts.ShowSet(0);
  EXPECT_EQ(std::vector{chartOfNextBattle}, markedCharts());
}

// A chart has several harbours, and the side quest must be attributed to the nearest.
TEST_F(HarbourTest, ASideQuestIsSaidToLieWhereItIsDrawn) {
  for (const auto& [quest, harbour] : std::initializer_list<std::pair<int, int>>{{9, 8}, {15, 10}, {18, 31}, {0, 0}})
    EXPECT_EQ(harbour, HarbourNear(quest, data.LockedInfo())) << "side quest " << quest;
}

// Plays the campaign level by level, because both the sign and the visible side quests change with
// progress. A level is completed only after its checks, so that it is still the next harbour while
// its sign is measured.
TEST_F(HarbourTest, SideQuestsLieClearOfTheSignAtTheNextHarbourAndOfTheWayBackInEveryLanguage) {
  auto& charts = Open<LevelsScreenController>("LevelsScreen");
  const auto placeOf = [](SceneObject& object) { return ui::Rect::Of(object).ScreenBox(); };
  for (int level = 1; level <= data::StaticData::NUM_OF_STANDARD_LEVELS; ++level) {
    charts.OnPresenting();
    scene.Run(0.02);
    const Bounds back = placeOf(charts.GameObject().Child("Back"));
    const float width = static_cast<float>(Screen::Current().width);
    // Arabic reads from right to left, so the way back is mirrored across the screen's width. On a
    // screen 1000 wide, a button from 20 to 120 goes to 880 to 980; the old right edge gives the
    // new left one, which keeps min below max.
    const Bounds backInArabic{{width - back.max.x, back.min.y}, {width - back.min.x, back.max.y}};
    const Bounds sign = placeOf(scene.FindObject("Level" + std::to_string(level))->Child("Next"));
    for (int quest = 0; quest < data::StaticData::NUM_OF_SIDEQUESTS; ++quest) {
      SceneObject* const place = scene.FindObject("SideQuest" + std::to_string(quest));
      // Most progress shows only some of the quests, and places that are absent or hidden can't
      // cover anything.
      if (!place || !place->IsActiveInScene()) continue;
      for (const Bounds& other : {sign, back, backInArabic})
        EXPECT_FALSE(placeOf(*place).Overlaps(other)) << "side quest " << quest << ", level " << level;
    }
    game.AddCompletedLevel({level, Difficulty::Normal});
  }
}

TEST_F(HarbourTest, ChartNumbersOutOfRangeAreClamped) {
  // Doesn't use Open, because Open lets the scene run first, and the call below must come before
  // that.
  Templates::Fill(scene, "ScreensScene");
  auto& charts = scene.FindObject("Screens")->Child("LevelsScreen").Get<LevelsScreenController>();
  charts.ShowSet(3);  // the charts don't exist yet
  scene.Run(0.2);
  charts.OnPresenting();
  // The last call decides the result: 99 must end at 7, the highest index. For -1 and for the
  // early call above, it is enough that they do no harm.
  for (const int set : {-1, 99}) charts.ShowSet(set);
  EXPECT_EQ(7, charts.VisibleSetIndex());
}

// CardAt turns a number from 0 to 1 into a card by borders that add up the odds. 0.58 already
// belongs to Coupon30, and 1, the very end of the range, must still find the last card.
TEST_F(HarbourTest, CardsAreDrawnByTheirOdds) {
  EXPECT_EQ(CardType::Coupon6, CardDrawingSystem::CardAt(0));
  EXPECT_EQ(CardType::Coupon30, CardDrawingSystem::CardAt(0.58f))
      << "a value on the border should belong to the next card";
  EXPECT_EQ(CardType::FreeAdFragment, CardDrawingSystem::CardAt(0.925f));
  EXPECT_EQ(CardType::Coupon198, CardDrawingSystem::CardAt(0.95f));
  EXPECT_EQ(CardType::Coupon648, CardDrawingSystem::CardAt(1));
}

TEST_F(HarbourTest, ACardWaitsOnTheTableUntilItIsCollectedOnce) {
  using namespace std::chrono;
  // Despite its name this is 23:00 on the last day of the year. The wait of two hours then ends at
  // 01:00 on 1 January 2027, so the saved time has to carry over into a new day, month and year.
  const CardDrawingSystem::Time noon = sys_days(2026y / December / 31) + 23h;
  CardDrawingSystem::DrawOne(noon);
  CardDrawingSystem::DrawOne(noon + 1h);  // too early
  const std::vector<CardType> table = CardDrawingSystem::UncollectedCards();
  ASSERT_EQ(1u, table.size());
  EXPECT_EQ(1h, CardDrawingSystem::TimeUntilOne(noon + 1h));
  EXPECT_EQ(0s, CardDrawingSystem::TimeUntilOne(noon + 2h));
  EXPECT_EQ("01/01/2027 01:00:00", Preferences::Current().Text("LumoOneGachaNextTime"));
  // Seen from 400 days earlier, the saved time lies 400 days and two hours ahead, far more than a
  // draw can impose.
  EXPECT_EQ(0s, CardDrawingSystem::TimeUntilOne(noon - days(400)))
      << "so long a wait can only come from a clock that was wrong, and should be ignored";
  EXPECT_EQ(0, data.GetWallet().Balance(Currency::Coupons));
  CardDrawingSystem::Collect(1);
  // The second call finds the table empty and must not pay again.
  CardDrawingSystem::Collect(1);
  EXPECT_EQ(CardDrawingSystem::CouponsOf(table[0]), data.GetWallet().Balance(Currency::Coupons));
}

TEST_F(HarbourTest, CardsAreTurnedOverBeforeTheyAreCollected) {
  Open<BattleHubScreensController>("HubScreen");
  // Opens the store for a player who lacks one coupon, which the title then mentions.
  LumoGachaStoreManager::OpenLumoShop(1);
  auto& store = scene.FindObject("CardDraw")->Get<LumoGachaStoreManager>();
  const ui::Text& title = store.GameObject().Child("Panel/Window/Title").Get<ui::Text>();
  EXPECT_THAT(title.GetText(), testing::HasSubstr("needed: 1"));
  store.FreeOneGacha();
  // The second press comes before the wait is over and must not put another card on the table.
  store.FreeOneGacha();
  const int worth = CardDrawingSystem::CouponsOf(CardDrawingSystem::UncollectedCards().at(0));
  // Collecting before the card has been turned over must pay nothing. After a second of running it
  // is face up, and three presses pay once.
  store.Collect();
  EXPECT_EQ(0, data.GetWallet().Balance(Currency::Coupons));
  scene.Run(1);
  for (int press = 0; press < 3; ++press) store.Collect();
  EXPECT_EQ(worth, data.GetWallet().Balance(Currency::Coupons));
  // The card is drawn at random and may be worth no coupons. Then the one coupon is still missing
  // and the title goes on saying so; with any other card the wish is met and the words disappear.
  EXPECT_EQ(worth == 0, title.GetText().find("needed") != std::string::npos)
      << "the missing coupons should be mentioned only while some are missing";
  store.AdsTenGacha();
  scene.Run(0.1);
  EXPECT_EQ(10u, store.GameObject().Child("Panel/Window/Table/Place/Cards").Children().size())
      << "collected cards should have left the table";
  int sum = 0;
  // The sum is taken before the doubling, because collecting removes the cards from the table. Ten
  // cards of 6 coupons, for instance, would make 60 here and pay 120.
  for (const CardType card : CardDrawingSystem::UncollectedCards()) sum += CardDrawingSystem::CouponsOf(card);
  store.DoubleCardsForAdvert();
  scene.Run(3);
  EXPECT_EQ(worth + 2 * sum, data.GetWallet().Balance(Currency::Coupons));
  EXPECT_EQ("+" + texts::GroupDigits(2 * sum),
            TextAt(store.GameObject(), "Panel/Window/Table/Buttons/Collect/Sum/Coupons/Number"));

  store.Collect();
  const SceneObject& draw = store.GameObject().Child("Panel/Window/Store/Draws/One/Draw");
  EXPECT_FALSE(draw.IsActiveInScene());
  // With the clock stopped, the draw must still reappear once its waiting time is gone, so the
  // store can't depend on scaled time to notice it.
  scene.GetClock().SetTimeScale(0);  // as while a video is awaited
  Preferences::Current().Remove("LumoOneGachaNextTime");
  scene.Run(0.5);
  EXPECT_TRUE(draw.IsActiveInScene());
  scene.GetClock().SetTimeScale(1);
}

// A score's name may carry a captain after a "#". Only the part before the first sign is shown,
// and a captain that is unknown, malformed or followed by more text must not spoil the row.
TEST_F(HarbourTest, TheLeaderboardShowsTwentyAndForgivesStrangeNames) {
  auto office = std::make_unique<FakeOffice>();
  office->scores = {
      {"Ann#CaptainExo007#1234", 99.9, 0}, {"Bob", 98, 1}, {"Cy#CaptainExo999", 97, 2}, {"Di#Nonsense", 96, 3}};
  // Brings the list to 30 scores, all below the first four, so that the limit of twenty is really
  // reached.
  for (int rank = 4; rank < 30; ++rank) office->scores.push_back({"Someone", 50.0 - rank, rank});
  Services::Current().leaderboards = std::move(office);
  // A second instance that only answers whether the service can be reached; the scores come from
  // the one installed above.
  Services::Current().internet = std::make_unique<FakeOffice>();
  Open<BattleHubScreensController>("HubScreen").OpenLeaderboard();
  scene.Run(0.1);
  const SceneObject& panel = scene.FindObject("Screens")->Child("HubScreen/Leaderboard");
  EXPECT_EQ("Ann", TextAt(panel, "Top/Name"));
  // 99.9 is cut off and not rounded, so nobody is shown a score that wasn't reached.
  EXPECT_EQ("99", TextAt(panel, "Top/Score"));
  const std::vector<SceneObject*>& rows = panel.Child("List/Content").Children();
  // The best player has a place of their own at the top, so twenty players make 19 rows. Ranks
  // count from 0, hence row 0 shows place 2 and row 2 is Di in fourth place.
  ASSERT_EQ(19u, rows.size());
  EXPECT_EQ("2", TextAt(*rows[0], "Place"));
  EXPECT_EQ("Di", TextAt(*rows[2], "Name"));
}

TEST_F(HarbourTest, TheLeaderboardComesBackWithTheConnectionWhileItIsLookedAt) {
  Open<BattleHubScreensController>("HubScreen").OpenLeaderboard();
  scene.Run(0.1);
  const SceneObject& panel = scene.FindObject("Screens")->Child("HubScreen/Leaderboard");
  EXPECT_EQ(texts::Find("ScreensScene/UI/LeaderboardScreen/Offline"), TextAt(panel, "NoData/Text"));
  auto office = std::make_unique<FakeOffice>();
  office->scores = {{"Ann", 99, 0}};
  Services::Current().leaderboards = std::move(office);
  Services::Current().internet = std::make_unique<FakeOffice>();
  Services::Current().authentication = std::make_unique<FakeAccount>();
  // Nothing is pressed or opened again: the open panel has to ask by itself within these 15
  // seconds.
  scene.Run(15);
  EXPECT_EQ("Ann", TextAt(panel, "Top/Name"));
  EXPECT_FALSE(panel.Child("NoData").IsActive());
}

TEST_F(HarbourTest, TheHarbourSaysWhetherOnlineMatchesAreOpen) {
  auto& hub = Open<BattleHubScreensController>("HubScreen");
  const auto text = [&] { return TextAt(hub.GameObject(), "Battle/All/Ways/Online/Text"); };
  const auto isClosed = [&] { return hub.GameObject().Child("Battle/All/Ways/Online/Closed").IsActive(); };
  const auto tellsHowFriendsMeet = [&] { return hub.GameObject().Child("Battle/All/Ways/Online/Friends").IsActive(); };
  EXPECT_EQ(texts::Find("Common/BattleBots"), text());
  EXPECT_TRUE(tellsHowFriendsMeet());
  hub.ShowHowFriendsMeet();
  const SceneObject& page = scene.FindObject("MessageBoxBig")->Child("Panel/Window");
  EXPECT_EQ(texts::Find("Common/WhileOffline"), TextAt(page, "Message"));
  // The first page explains that the game is offline, and its other button replaces the text in
  // the same window. The button must then go, as there is no further page.
  page.Child("Buttons/Other").Get<ui::CanvasGroupButton>().TriggerClick();
  EXPECT_EQ(texts::Find("Common/HowFriendsMeet"), TextAt(page, "Message"));
  EXPECT_FALSE(page.Child("Buttons/Other").IsActive());
  ui::MessageBoxBig::Current()->HideMessage();
  Services::Current().internet = std::make_unique<FakeOffice>();
  Services::Current().authentication = std::make_unique<FakeAccount>();
  const std::string file = files::SavedData() + "/values.json";
  // Each row gives the operator's version, whether the server is open, the text expected and
  // whether the way is closed. Version 99.0 is newer than the game, so matches stay closed until
  // an update even though the server is available.
  for (const auto& [version, isOpen, expected, closed] :
       {std::tuple("1.0.0", "false", "Common/CoinBattleDescription", true),
        std::tuple("1.0.0", "true", "Common/BattleOnline", false),
        std::tuple("99.0", "true", "ScreensScene/UpdateForMatches", true)}) {
    // isOpen is inserted without quotes, so that the file holds a real JSON boolean, while the
    // version is a string.
    files::WriteAtomically(
        file, std::string(R"({"CURRENT_VERSION": ")") + version + R"(", "PVP_SERVER_AVAILABLE": )" + isOpen + "}");
    Services::Current().remoteConfiguration = ConfigurationFromFile(file);
    // The new values reach the hub only through another online start, so each row begins one and
    // gives it ten frames.
    data::ApplicationModelProvider::ApplicationModel().Online().Begin();
    for (int i = 0; i < 10; ++i) Scenes::Current().Frame(0.02);
    EXPECT_EQ(texts::Find(expected), text());
    EXPECT_EQ(closed, isClosed());
    EXPECT_FALSE(tellsHowFriendsMeet());
  }
}

TEST_F(HarbourTest, TheHarbourNoticesThatTheServiceIsBack) {
  auto& hub = Open<BattleHubScreensController>("HubScreen");
  Services::Current().internet = std::make_unique<FakeOffice>();
  Services::Current().authentication = std::make_unique<FakeAccount>();
  const std::string file = files::SavedData() + "/values.json";
  files::WriteAtomically(file, R"({"CURRENT_VERSION": "1.0.0", "PVP_SERVER_AVAILABLE": true})");
  Services::Current().remoteConfiguration = ConfigurationFromFile(file);
  hub.OpenProfile();
  // The hub was first shown without a service. Going away and coming back is all the player does
  // here, and no online start is begun by hand, so the return itself has to trigger the check.
  hub.OpenBattleHub();
  for (int i = 0; i < 10; ++i) Scenes::Current().Frame(0.02);
  EXPECT_EQ(texts::Find("Common/BattleOnline"), TextAt(hub.GameObject(), "Battle/All/Ways/Online/Text"));
}

// Deleting the account needs a confirmation, and the next start must not create a new one by itself.
TEST_F(HarbourTest, ADeletedAccountIsReplacedOnlyWhenThePlayerWantsAMatch) {
  auto account = std::make_unique<FakeAccount>();
  // Ownership passes to the services below; the reference stays valid as long as this account is
  // installed there.
  FakeAccount& online = *account;
  Services::Current().internet = std::make_unique<FakeOffice>();
  Services::Current().authentication = std::move(account);
  const std::string file = files::SavedData() + "/values.json";
  files::WriteAtomically(file, R"({"CURRENT_VERSION": "1.0.0", "PVP_SERVER_AVAILABLE": true})");
  Services::Current().remoteConfiguration = ConfigurationFromFile(file);
  const auto run = [] {
    for (int i = 0; i < 10; ++i) Scenes::Current().Frame(0.02);
  };
  auto& settings = Open<SettingsScreenController>("SettingsScreen");
  ui::Slider& speed = *settings.GameObject().FindAllBelow<ui::Slider>().front();
  // Leaves a changed setting unsaved, which the deletion must not discard and which makes Cancel
  // ask before it closes the screen.
  speed.SetValue(3);
  // Only opens the question, so the account must still be there. The click on the message box is
  // what confirms the deletion.
  settings.DeleteCloudData();
  EXPECT_TRUE(online.isSignedIn);
  ui::MessageBoxBig::Current()->OnClick();
  run();
  EXPECT_FALSE(online.isSignedIn);
  EXPECT_EQ(3, speed.Value()) << "a setting that isn't saved yet should survive the deletion";
  settings.Cancel();
  EXPECT_TRUE(settings.GameObject().IsActive()) << "leaving with unsaved settings should ask for confirmation";
  ui::MessageBoxBig::Current()->HideMessage();
  data::OnlineStart& start = data::ApplicationModelProvider::ApplicationModel().Online();
  // Acts as the next start of the game, which signs nobody in after a deletion.
  start.Begin();
  run();
  EXPECT_FALSE(online.isSignedIn);

  SceneObject& harbour = scene.FindObject("Screens")->Child("HubScreen");
  auto& hub = harbour.Get<BattleHubScreensController>();
  harbour.SetActive(true);
  hub.OnPresenting();
  hub.OpenLeaderboard();
  // As long as the leaderboard gets to notice a returned connection in the test above; its
  // attempts must not create an account either.
  scene.Run(15);
  EXPECT_FALSE(online.isSignedIn);
  EXPECT_EQ(texts::Find("ScreensScene/UI/SettingsScreen/DeleteCloudDataQuestion"),
            TextAt(harbour, "Leaderboard/NoData/Text"));
  hub.OpenBattleHub();
  EXPECT_EQ(texts::Find("Common/BattleSignedOut"), TextAt(harbour, "Battle/All/Ways/Online/Text"));
  // Asking for a match is the one step here that may open a new account. The text says so at once,
  // and the arenas follow when the sign-in is done.
  hub.GotoPvPMode();
  EXPECT_EQ(texts::Find("Common/BattleOpeningAccount"), TextAt(harbour, "Battle/All/Ways/Online/Text"));
  run();
  EXPECT_TRUE(online.isSignedIn);
  EXPECT_TRUE(harbour.Child("Arenas").IsActive());

  // Before the first match, the player is asked for a name once, and may go on without one.
  Preferences::Current().Remove("NAMEASKED");
  harbour.Child("Arenas").Get<ArenaSelectPanelScreenController>().StartBattle();
  SceneObject& popup = harbour.Child("NamePopup");
  ASSERT_TRUE(popup.IsActive());
  // While the popup is open the search hasn't started, so the battle button remains. Cancelling
  // declines only the name, not the match.
  EXPECT_TRUE(harbour.Child("Arenas/Battle").IsActive());
  popup.Get<InputNamePopupPanelController>().Cancel();
  EXPECT_FALSE(popup.IsActive());
  EXPECT_FALSE(harbour.Child("Arenas/Battle").IsActive())
      << "the button should disappear, because the search has begun";
}

TEST_F(HarbourTest, OnlyArenasThatAreOpenAreOffered) {
  game.Arenas.resize(3);  // the first entry isn't an arena
  auto& panel = Open<BattleHubScreensController>("HubScreen")
                    .GameObject()
                    .Child("Arenas")
                    .Get<ArenaSelectPanelScreenController>();
  panel.GameObject().SetActive(true);
  panel.OnPresenting();
  // Presses more often than there are arenas. With two of them, a panel that wrapped around would
  // be back at index 0 after four presses, so 1 shows that it stops at the last.
  for (int i = 0; i < 4; ++i) {
    panel.ShowNext();
    scene.Run(0.5);
  }
  EXPECT_EQ(1, panel.IndexCurrentArena());
  // Takes away the arena that is selected, which the next presentation must correct to the first.
  game.Arenas.resize(2);
  panel.OnPresenting();
  EXPECT_EQ(0, panel.IndexCurrentArena());
}

TEST_F(HarbourTest, ANameIsKeptWithoutTheSignThatSeparatesTheCaptain) {
  auto& hub = Open<BattleHubScreensController>("HubScreen");
  hub.OpenProfile();
  SceneObject& popup = hub.GameObject().Child("NamePopup");
  // Returns the name that the game holds afterwards, not the one typed, so a rejected entry shows
  // up as the previous name.
  const auto save = [&](const char* name) {
    popup.SetActive(true);
    popup.Get<InputNamePopupPanelController>().OnPresenting();
    popup.GetBelow<ui::TextInput>().SetText(name);
    popup.Get<InputNamePopupPanelController>().ApplyName();
    scene.Run(0.1);
    return game.PlayerName;
  };
  EXPECT_EQ("Ada", save("#Ada# "));
  EXPECT_FALSE(popup.IsActive());
  // Nothing is left once the blanks are trimmed, and an empty name must not replace the one in
  // use.
  EXPECT_EQ("Ada", save("  "));
  EXPECT_EQ("Ada", TextAt(hub.GameObject(), "Player/Name"));

  auto account = std::make_unique<FakeAccount>();
  FakeAccount& online = *account;
  Services::Current().authentication = std::move(account);
  Services::Current().internet = std::make_unique<FakeOffice>();
  EXPECT_EQ("Bea", save("Bea"));
  // The service receives name and captain joined by "#", which is why that sign is removed from
  // what the player types.
  EXPECT_EQ("Bea#CaptainExo000", online.name);
  log::Recorder quiet;
  online.refuses = true;
  EXPECT_EQ("Bea", save("Cleo")) << "a name that the service refuses should not be kept";
}

TEST_F(HarbourTest, ASecondReturnDoesNotCloseTheNamePopupWhileTheNameIsBeingSaved) {
  struct SlowInternet final : IInternet {
    Completion<bool> IsReachable(int) override { return answer; }
    Completion<bool> answer;
  };
  auto internet = std::make_unique<SlowInternet>();
  // Copies of a completion share their result, so the test can hold back the answer and give it
  // later through this copy.
  const Completion<bool> answer = internet->answer;
  Services::Current().internet = std::move(internet);
  auto& hub = Open<BattleHubScreensController>("HubScreen");
  hub.OpenProfile();
  SceneObject& popup = hub.GameObject().Child("NamePopup");
  popup.SetActive(true);
  popup.Get<InputNamePopupPanelController>().OnPresenting();
  popup.GetBelow<ui::TextInput>().SetText("Dora");
  popup.Get<InputNamePopupPanelController>().ApplyName();
  // Stands for a second press of Return while the first is still waiting for the connection.
  popup.Get<InputNamePopupPanelController>().ApplyName();
  EXPECT_TRUE(popup.IsActive());
  answer.Set(true);
  // No frame runs in between, so the saving must go on and finish within the call to Set.
  EXPECT_FALSE(popup.IsActive());
  EXPECT_EQ("Dora", game.PlayerName);
}

TEST_F(HarbourTest, AnotherCaptainTakesTheHelmOnlyWhenConfirmed) {
  // Together with the captain in use this makes three to choose from, which the panel lists by
  // number: 000, 003 and 007.
  for (const int captain : {3, 7}) game.Captains[captain]->isOwned = true;
  auto& hub = Open<BattleHubScreensController>("HubScreen");
  hub.OpenProfile();
  SceneObject& panel = hub.GameObject().Child("Captains");
  const auto choose = [&](size_t place) {
    panel.SetActive(true);
    panel.Get<CaptainSelectorPanel>().OnPresenting();
    const auto items = panel.FindAllBelow<CaptainSelectionItemController>();
    EXPECT_EQ(3u, items.size());
    items.at(place)->TriggerClick();
  };
  // Picks another captain and then cancels, so a mere click on an item must not change the
  // loadout.
  choose(2);
  panel.Get<CaptainSelectorPanel>().Cancel();
  EXPECT_EQ("CaptainExo000", game.PlayerLoadout->CurrentCaptain->PrefabName());
  choose(1);
  panel.Get<CaptainSelectorPanel>().Select();
  scene.Run(0.1);
  EXPECT_EQ("CaptainExo003", game.PlayerLoadout->CurrentCaptain->PrefabName());
  EXPECT_FALSE(panel.IsActive());
}

TEST_F(HarbourTest, ASmallMessageClosesByItselfAndALargeOneStays) {
  Open<BattleHubScreensController>("HubScreen");
  ui::MessageBox::Tell("Land ahoy!");
  int clicks = 0;
  ui::MessageBoxBig::Current()->ShowMessage("News", "None.", [&] { ++clicks; });
  const SceneObject& box = scene.FindObject("MessageBox")->Child("Panel");
  const SceneObject& big = scene.FindObject("MessageBoxBig")->Child("Panel");
  // The small message must last for 2 seconds and be gone after 3.5. The large one has no such
  // limit.
  scene.Run(2);
  EXPECT_TRUE(box.IsActive());
  scene.Run(1.5);
  EXPECT_FALSE(box.IsActive());
  EXPECT_TRUE(big.IsActive());
  ui::MessageBoxBig::Current()->OnClick();
  // A second click must not run the action again, since the first has already closed the box.
  ui::MessageBoxBig::Current()->OnClick();
  EXPECT_EQ(1, clicks);
  EXPECT_FALSE(big.IsActive());

  ui::MessageBoxBig::Current()->ShowMessage("News", "Some.");
  ui::MessageBox::Tell("A newer version is out.");
  EXPECT_FALSE(box.IsActive()) << "the small message should wait until the large one is closed";
  ui::MessageBoxBig::Current()->HideMessage();
  EXPECT_TRUE(box.IsActive());
  // The second message arrives 2 seconds after the first appeared and is checked 2 seconds later.
  // A timer still running from the first would have closed the box by then, so each message must
  // start it anew.
  scene.Run(2);
  ui::MessageBox::Tell("It is still out.");
  scene.Run(2);
  EXPECT_TRUE(box.IsActive()) << "the second message should stay as long as the first";
}

TEST_F(HarbourTest, TheNewsAreAListThatTheNextMessageHides) {
  Open<BattleHubScreensController>("HubScreen").ShowNews();
  const SceneObject& page = scene.FindObject("MessageBoxBig")->Child("Panel/Window");
  const SceneObject& list = page.Child("Items");
  EXPECT_TRUE(list.IsActive());
  EXPECT_EQ(texts::Find("ScreensScene/News/LuckyCards"), TextAt(*list.Children().at(1), "Words/Text"));
  // Both kinds of message share one window, so an ordinary message must clear away the list that
  // the news left there.
  ui::MessageBoxBig::Current()->ShowMessage("Weather", "Fog.");
  EXPECT_FALSE(list.IsActive());
}

TEST_F(HarbourTest, AnInvitationBringsItsPaintOnce) {
  EXPECT_THAT(InviteFriends(data), testing::HasSubstr("Regatta"));
  // The second invitation must neither mention the paint nor add it again, so the game holds paint
  // 10 exactly once. No coupons are given in its place, and nothing remains noted as undelivered.
  EXPECT_THAT(InviteFriends(data), testing::Not(testing::HasSubstr("Regatta")));
  EXPECT_THAT(game.GetBodykits(), testing::ElementsAre(10));
  EXPECT_EQ(0, data.GetWallet().Balance(Currency::Coupons));
  EXPECT_FALSE(Preferences::Current().Has("Undelivered"));
}

TEST_F(HarbourTest, AnInvitationIsDueOnceForThoseWhoHaveFought) {
  // The fixture leaves these preferences alone, and an invitation opened in an earlier run would
  // no longer be due.
  for (const char* kept : {"LumoShowActivityPanel", "LumoOpenSignPanel"}) Preferences::Current().Remove(kept);
  Open<BattleHubScreensController>("HubScreen");
  const SceneObject& mark = scene.FindObject("Invite")->Child("New");
  EXPECT_FALSE(IsInvitationDue());
  game.HasAttemptedTutorial = true;
  game.AddCompletedLevel({1, Difficulty::Normal});
  EXPECT_TRUE(IsInvitationDue());
  EXPECT_TRUE(mark.IsActive());
  // Opening the invitation is enough to settle it: the mark on the open screen goes out at once,
  // and it isn't due again.
  OpenInvitation();
  EXPECT_FALSE(mark.IsActive());
  EXPECT_FALSE(IsInvitationDue());
}

TEST_F(HarbourTest, ASkirmishIsAsItWasLeftWithTheHullsThatWereWonSince) {
  auto& skirmish = Open<SkirmishScreenController>("SkirmishScreen");
  auto& mine = skirmish.GameObject().Child("Choices/PlayerCruiser/Choice").Get<ui::Dropdown>();
  const size_t before = mine.Options().size();
  mine.Select(1);
  skirmish.SaveSkirmishSettings();
  // A hull won after the settings were saved must lengthen the list by one without moving the
  // saved choice.
  game.AddUnlockedHull(data::HullKey("Longbow"));
  skirmish.OnPresenting();
  EXPECT_EQ(before + 1, mine.Options().size());
  EXPECT_EQ(1, mine.Selected());
}

TEST_F(HarbourTest, ARandomCruiserIsAnUnknownShapeOnEitherSide) {
  auto& skirmish = Open<SkirmishScreenController>("SkirmishScreen");
  const SceneObject& screen = skirmish.GameObject();
  for (const std::string side : {"Player", "AI"}) {
    auto& list = screen.Child("Choices/" + side + "Cruiser/Choice").Get<ui::Dropdown>();
    const SceneObject& ship = screen.Child(side + "View/Ship");
    const SceneObject& unknown = screen.Child(side + "View/Unknown");
    // Option 0 is the random cruiser. Going from 1 to 0 and back checks that each picture is
    // hidden again when the other one takes over.
    for (const int option : {1, 0, 1}) {
      list.Select(option);
      scene.Run(10);  // it doesn't change by itself
      const bool isRandom = option == 0;
      EXPECT_EQ(isRandom, unknown.IsActive()) << side;
      EXPECT_EQ(!isRandom, ship.IsActive()) << side;
    }
  }
}

TEST_F(HarbourTest, AdvertisersTakeTurns) {
  // A fixed seed makes the 200 draws the same in each run. They must bring up all 15 lines, and
  // the numbering starts at 1, so 0 must not occur.
  Random random(3);
  AdvertLines lines(random);
  std::set<int> shown;
  for (int i = 0; i < 200; ++i) shown.insert(lines.Next());
  EXPECT_EQ(15u, shown.size());
  EXPECT_EQ(1, *shown.begin());
}

}  // namespace warfleet::screens
