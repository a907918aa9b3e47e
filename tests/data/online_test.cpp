/*
 * Tests what the game exchanges with online services: balances, offline purchases, remote
 * configuration and cloud saves. The fixture gives a DataProvider its own folder and replaces the
 * current services with a set whose economy lives in memory. Asynchronous work advances only when
 * a test runs frames, so tests start a task, run it to its end and then look at the model and the
 * fake balances. The last two tests need none of this and check plain functions.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "data/model/cloud_save.h"
#include "data/model/data_provider.h"
#include "data/model/economy.h"
#include "data/model/rewards.h"
#include "data/model/shop.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

namespace {

// An economy service that keeps the balances in memory.
class FakeEconomy final : public IEconomy {
 public:
  // Finishes at once and ignores isConnected. The offline round of the first test relies on this,
  // as it expects the new balance to arrive although the old one couldn't be read.
  Completion<> SetBalance(std::string_view currencyId, int64_t balance) override {
    balances[std::string(currencyId)] = balance;
    Completion<> done;
    done.Set();
    return done;
  }
  Completion<std::optional<int64_t>> GetBalance(std::string_view currencyId) override {
    Completion<std::optional<int64_t>> answer;
    // An unset answer means that there is no connection. While connected, an unknown currency has
    // the balance 0, because operator[] creates it.
    answer.Set(isConnected ? std::optional(balances[std::string(currencyId)]) : std::nullopt);
    return answer;
  }
  std::map<std::string, int64_t> balances;
  bool isConnected = true;
};

class OnlineTest : public testing::Test {
 protected:
  // The folder has to exist before a provider can save there. The swap at the end installs the
  // fake services and keeps the previous ones in the member, where the destructor finds them.
  OnlineTest() {
    std::filesystem::create_directories(folder);
    provider = std::make_unique<DataProvider>(std::make_shared<StaticData>(),
                                              Serializer(ModelFilePathProvider(folder + "/GameModel.wfms")));
    auto fake = std::make_unique<FakeEconomy>();
    // Keeps a plain pointer for the tests before ownership moves to the services.
    economy = fake.get();
    services.economy = std::move(fake);
    std::swap(services, Services::Current());
  }
  ~OnlineTest() override {
    // The provider goes first, while the fake services and its folder are still there. Only then
    // are the previous services put back and the files removed.
    provider.reset();
    std::swap(services, Services::Current());
    std::filesystem::remove_all(folder);
  }

  void Configure(std::string_view json) {
    // The temporary stream is closed at the end of this statement, so the file is complete when
    // the next line reads it.
    std::ofstream(folder + "/configuration.json") << json;
    Services::Current().remoteConfiguration = ConfigurationFromFile(folder + "/configuration.json");
  }
  // Runs up to 100 frames of 0.01 seconds, about one second of game time, so a task that never
  // finishes fails instead of hanging. The ASSERT leaves only this helper; the calling test goes
  // on.
  template <class T>
  void RunUntilDone(const Task<T>& task) {
    for (int i = 0; i < 100 && !task.IsDone(); ++i) Scenes::Current().Frame(0.01);
    ASSERT_TRUE(task.IsDone());
  }
  void Settle() {
    log::Recorder quiet;
    RunUntilDone(provider->ProcessOfflineTransactions());
  }
  // Buys a heckle as the shop does without a connection.
  void BuyHeckleOffline(int index, int price) {
    GameModel& game = provider->GetGameModel();
    game.Heckles[index]->heckleCost = price;
    game.Heckles[index]->isOwned = true;
    game.AddHeckle(index);
    // Coins is the balance the player sees and CoinsChange the part the service hasn't been told
    // yet, so each offline purchase has to lower both.
    game.Coins -= price;
    game.CoinsChange -= price;
    // The list refers to the catalogue's own item, so settling can withdraw ownership through it.
    game.OutstandingHeckleTransactions.push_back(game.Heckles[index]);
  }

  const std::string folder = files::SavedData() + "/online_test";
  Services services;
  FakeEconomy* economy;
  std::unique_ptr<DataProvider> provider;
};

}  // namespace

TEST_F(OnlineTest, WhatWasEarnedAndBoughtOfflineCountsOnce) {
  GameModel& game = provider->GetGameModel();
  // Both rounds must end at 100 + 5 - 30 = 75, whether the service's balance can be read or only
  // the local one is known. They share a model, so the second round buys another heckle, and the
  // first must still be owned after it.
  for (const bool isConnected : {true, false}) {
    economy->isConnected = isConnected;
    economy->balances = {{"COIN", 100}, {"CREDIT", 0}};
    game.Coins = 100;
    game.Credits = 0;
    game.Coins += 5;  // a reward
    game.CoinsChange += 5;
    BuyHeckleOffline(isConnected ? 3 : 4, 30);
    Settle();
    EXPECT_EQ(75, game.Coins) << isConnected;
    EXPECT_EQ(0, game.CoinsChange);
    EXPECT_EQ(75, economy->balances["COIN"]);
    EXPECT_TRUE(game.OutstandingHeckleTransactions.empty());
    EXPECT_TRUE(game.Heckles[3]->isOwned);
  }
}

TEST_F(OnlineTest, WhatTheBalanceDoesNotCoverIsTakenBack) {
  GameModel& game = provider->GetGameModel();
  // Purchases are settled in order: 300 - 200 leaves 100, the second heckle at 200 isn't covered
  // and is taken back, and the third takes the remaining 100. One refusal doesn't stop those after
  // it.
  economy->balances = {{"COIN", 300}, {"CREDIT", 3'000'000'000}};
  BuyHeckleOffline(3, 200);
  BuyHeckleOffline(4, 200);
  BuyHeckleOffline(5, 100);
  Settle();
  EXPECT_EQ(0, game.Coins);
  EXPECT_EQ(0, game.CoinsChange);
  EXPECT_TRUE(game.Heckles[3]->isOwned);
  EXPECT_FALSE(game.Heckles[4]->isOwned);
  EXPECT_TRUE(game.Heckles[5]->isOwned);
  EXPECT_THAT(game.GetHeckles(), testing::Not(testing::Contains(4)));
  EXPECT_EQ(3'000'000'000, game.Credits) << "a balance above 32 bits must not be truncated";
}

TEST_F(OnlineTest, GoodsThatAreTakenBackAreRefundedAtThePricePaid) {
  GameModel& game = provider->GetGameModel();
  game.Coins = 500;
  game.Heckles[3]->heckleCost = 200;
  economy->isConnected = false;
  ASSERT_EQ(Sale::Bought, provider->GetShop().Buy(Shop::Heckles(), 3));
  // Lets tasks that the purchase may have left waiting run while there is still no connection.
  Scenes::Current().Frame(0.01);
  game.Heckles[3]->heckleCost = 450;  // the price has risen since
  economy->isConnected = true;
  economy->balances = {{"COIN", 100}, {"CREDIT", 0}};  // the rest was spent on another device
  Settle();
  EXPECT_FALSE(game.Heckles[3]->isOwned);
  // The 200 paid come off the balance of 100 and are given back, which leaves 100. A refund at the
  // new price would give 100 - 200 + 450 = 350, a profit of 250 coins.
  EXPECT_EQ(100, game.Coins);
}

// Older versions could push a balance below zero. The next start cancels such a debt, and the player keeps what they
// bought.
TEST_F(OnlineTest, DebtsAreCancelledAtTheNextStart) {
  economy->balances = {{"COIN", 50}, {"CREDIT", 7}};
  provider->GetGameModel().Coins = 50;
  BuyHeckleOffline(3, 20);
  // Brings the balance to 50 - 20 - 10,000 = -9,970, which is then saved.
  provider->GetGameModel().Coins -= 10'000;
  provider->GetGameModel().CoinsChange -= 10'000;
  provider->SaveGame();
  // The second start reads the saved file again, so cancelling the debt has to work repeatedly and
  // not just the first time.
  for (int start = 1; start <= 2; ++start) {
    provider = std::make_unique<DataProvider>(std::make_shared<StaticData>(),
                                              Serializer(ModelFilePathProvider(folder + "/GameModel.wfms")));
    EXPECT_EQ(0, provider->GetGameModel().Coins);
  }
  Settle();
  // Settling after the cancelled debt has to end at 0 on both sides and must not bring the
  // negative balance back.
  EXPECT_EQ(0, provider->GetGameModel().Coins);
  EXPECT_EQ(0, economy->balances["COIN"]);
  EXPECT_TRUE(provider->GetGameModel().Heckles[3]->isOwned);
}

TEST_F(OnlineTest, PurchasesChargeThePriceLater) {
  GameModel& game = provider->GetGameModel();
  game.Heckles[1]->heckleCost = 250;
  game.Coins = 100;
  Task<bool> purchase = provider->PurchaseHeckleV2(1);
  // Calling the method changes no coins yet; the charge comes while frames run. Code that reads
  // the balance right after the call sees the old one.
  EXPECT_EQ(100, game.Coins);
  RunUntilDone(purchase);
  // 100 - 250 = -150: this call charges the price without regard to the balance, so whether the
  // player can pay has to be decided before it.
  EXPECT_EQ(-150, game.Coins);
  RunUntilDone(provider->PurchaseVariant(2));
  EXPECT_EQ(-662, game.Credits);
  EXPECT_EQ(-662, economy->balances["CREDIT"]);
}

TEST_F(OnlineTest, AConfigurationSetsPricesArenasAndRewards) {
  Configure(R"({
    "GAME_CONFIG": {"gameconfigs": {"scoredivider": 7}},
    "ECO_CONFIG": {"categories": [
      {"id": "captains", "items": [{"coins": "12"}, {"coins": "1x"}]},
      {"id": "heckles", "items": [{"coins": "5"}]},
      {"id": "bodykits", "items": []},
      {"id": "variants", "items": [{"credits": "99"}]}]},
    "PVP_CONFIG": {"arenas": [{}, {"id": "PracticeWreckyards", "prizecoins": 3}]},
    "PVP_REQUIREMENTS": {"PvPSystemReqs": {"MaxLatency": 250}},
    "CURRENT_VERSION": "1.2.10",
    "PVP_SERVER_AVAILABLE": true
  })");
  GameModel& game = provider->GetGameModel();
  game.Captains[1]->captainCost = 40;
  // Sets only the flag, without AddBodykit. The migration has to add the bodykit to the list of
  // purchases, which is checked below.
  game.Bodykits[2]->isOwned = true;
  log::Recorder log;
  for (int start = 0; start < 2; ++start) {
    log.Clear();
    RunUntilDone(provider->ApplyRemoteConfig());
    // Gives late log lines time to appear, so that a second answer would be counted.
    for (int i = 0; i < 10; ++i) Scenes::Current().Frame(0.01);
    const auto answers = std::count_if(log.Lines().begin(), log.Lines().end(),
                                       [](const log::Line& l) { return l.text == "===> config.Remote"; });
    EXPECT_EQ(1, answers) << "each call should log one answer, also when the configuration was applied before";
  }
  // The received values replace the whole map, so the built-in entries are gone.
  EXPECT_EQ((std::map<std::string, int>{{"scoredivider", 7}}), game.GameConfigs);
  EXPECT_EQ(12, game.Captains[0]->captainCost);
  // The price "1x" isn't a number and becomes 0; the 40 set above isn't kept.
  EXPECT_EQ(0, game.Captains[1]->captainCost);
  EXPECT_EQ(5, game.Heckles[0]->heckleCost);
  // An empty or short price list leaves the remaining items at their old prices: the bodykits got
  // no prices, and the variants just one.
  EXPECT_EQ(1188, game.Bodykits[12]->bodykitCost);
  EXPECT_EQ(99, game.Variants[0]->variantCredits);
  EXPECT_EQ(662, game.Variants[1]->variantCredits);
  // Arenas are replaced as a whole, unlike prices, so the ten built-in ones give way to the two
  // received.
  ASSERT_EQ(2u, game.Arenas.size());
  EXPECT_EQ(3, game.Arenas[1].prizecoins);
  EXPECT_EQ(250, game.MaxLatency);
  EXPECT_TRUE(game.HasSyncdShop);
  EXPECT_TRUE(game.IsDoneMigration);
  EXPECT_THAT(game.GetBodykits(), testing::ElementsAre(2));
  EXPECT_EQ("1.2.10", provider->GetPVPVersion());
  EXPECT_TRUE(provider->RefreshPVPServerStatus());
}

TEST_F(OnlineTest, WhatAConfigurationLacksStaysAsItIs) {
  const auto fetch = [this](std::string_view json) {
    Configure(json);
    RunUntilDone(provider->FetchConfigs());
  };
  const GameModel& game = provider->GetGameModel();
  // The categories have no ids here and still apply, so their order decides: captains first, then
  // heckles.
  fetch(R"({
    "GAME_CONFIG": {"gameconfigs": {"scoredivider": 7}},
    "ECO_CONFIG": {"categories": [{"items": [{"coins": "12"}]}, {"items": [{"coins": "5"}]}]}
  })");
  fetch("{}");
  EXPECT_EQ(7, game.GameConfigs.at("scoredivider"));

  fetch(R"({
    "ECO_CONFIG": {"categories": [{"items": [{"coins": "13"}]}]},
    "PVP_REQUIREMENTS": {"PvPSystemReqs": {"MaxLatency": 90}}
  })");
  EXPECT_EQ(13, game.Captains[0]->captainCost);
  EXPECT_EQ(5, game.Heckles[0]->heckleCost) << "a missing price list should leave the old prices";
  EXPECT_EQ(90, game.MaxLatency) << "the rest of an incomplete configuration should still apply";

  // Brackets nested this deeply could exhaust the stack of a parser that calls itself for each
  // level.
  constexpr size_t depth = 120'000;
  fetch("{\"GAME_CONFIG\": " + std::string(depth, '[') + std::string(depth, ']') + "}");
  EXPECT_EQ(7, game.GameConfigs.at("scoredivider")) << "JSON nested too deeply must be rejected";
}

// An attacker who controls the service must not be able to empty players' balances or revoke their purchases.
TEST_F(OnlineTest, NoConfigurationTakesWhatAPlayerHas) {
  Configure(R"({
    "GAME_CONFIG": {"gameconfigs": {"creditdivider": -1, "creditmax": -1000000000}},
    "ECO_CONFIG": {"categories": [{}, {"items": [{"coins": "-2147483648"}]}]},
    "PVP_CONFIG": {"arenas": [{}, {"id": "PracticeWreckyards", "prizecoins": -1000000, "prizecredits": 2147483647}]}
  })");
  RunUntilDone(provider->FetchConfigs());
  const GameModel& game = provider->GetGameModel();
  // Neither a negative divider nor a negative maximum may turn a reward into a loss.
  EXPECT_EQ(0, RewardRules(game.GameConfigs).CalculateCredits(12000));
  // The price sent is the lowest 32-bit number. Like the negative prize below, it is raised to 0,
  // so buying can't add coins and winning can't cost any.
  EXPECT_EQ(0, game.Heckles[0]->heckleCost);
  EXPECT_EQ(0, game.Arenas[1].prizecoins);
  EXPECT_EQ(1'000'000'000, game.Arenas[1].prizecredits) << "a larger prize could overflow a balance";
}

TEST_F(OnlineTest, CloudSaveWritesNothingWithoutAService) {
  GameModel& game = provider->GetGameModel();
  const std::string file = folder + "/GameModel.wfms";
  // Removes any file written so far, so that its presence shows what CloudSave did.
  std::filesystem::remove(file);
  log::Recorder log;
  RunUntilDone(provider->CloudSave());
  EXPECT_FALSE(files::Exists(file));
  // Only the player's choice to disable cloud saves leads to a local file; a missing service alone
  // doesn't.
  provider->GetSettingsManager().SetCloudSaveDisabled(true);
  RunUntilDone(provider->CloudSave());
  EXPECT_TRUE(files::Exists(file));
  EXPECT_TRUE(log.Has("Cloud save disabled. Saving locally instead"));

  BuyHeckleOffline(3, 10);
  RunUntilDone(provider->CloudLoad());
  // Loading leaves nothing to settle, so the offline purchase can't be charged afterwards.
  EXPECT_EQ(0, game.CoinsChange);
  EXPECT_TRUE(game.OutstandingHeckleTransactions.empty());
}

TEST_F(OnlineTest, TheCloudRecordCarriesProgressToAnotherDevice) {
  GameModel& game = provider->GetGameModel();
  game.AddCompletedLevel({1, Difficulty::Hard});
  game.AddBodykit(3);
  game.Bodykits[3]->isOwned = true;
  game.PlayerLoadout->SelectedBodykit = 3;
  game.PlayerLoadout->CurrentCaptain = CaptainExoKey("CaptainExo007");
  game.PlayerName = "Ada";
  const SaveGameModel record = DeserializeGameModel(SerializeGameModel(SaveGameModel(game)));
  EXPECT_EQ(4, record._saveVersion);
  EXPECT_THAT(*record._purchasedExos, testing::ElementsAre(0));

  const auto other = StaticData().CreateInitialGameModel();
  // The other device owns something that the record lacks. Assigning replaces purchases instead of
  // merging them, so both the flag and the list entry have to disappear.
  other->AddVariant(5);
  other->Variants[5]->isOwned = true;
  record.AssignSaveToGameModel(*other);
  EXPECT_EQ("Ada", other->PlayerName);
  EXPECT_EQ(1, other->NumOfLevelsCompleted());
  EXPECT_EQ(3, other->PlayerLoadout->SelectedBodykit);
  EXPECT_EQ("CaptainExo007", other->PlayerLoadout->CurrentCaptain->PrefabName());
  EXPECT_EQ(game.PlayerLoadout->GetBuildingKeys(BuildingCategory::Factory).size(),
            other->PlayerLoadout->GetBuildingKeys(BuildingCategory::Factory).size());
  EXPECT_EQ(game.PlayerLoadout->CurrentHeckles, other->PlayerLoadout->CurrentHeckles);
  EXPECT_FALSE(other->Variants[5]->isOwned);
  EXPECT_TRUE(other->GetVariants().empty());
  EXPECT_TRUE(other->HasAttemptedTutorial);

  SaveGameModel newer = record;
  // The catalogue has no bodykit 999. Such an index is dropped from the purchases, and as a
  // selection it becomes -1, instead of reaching past the end of the list.
  newer._currentBodykit = 999;
  newer._purchasedBodykits->push_back(999);
  newer.AssignSaveToGameModel(*other);
  EXPECT_EQ(game.GetBodykits(), other->GetBodykits());
  EXPECT_EQ(-1, other->PlayerLoadout->SelectedBodykit) << "this version doesn't have the bodykit";
}

TEST_F(OnlineTest, ARefusedCallIsRetriedOnceWhenTheWaitIsShort) {
  EconomyManager manager;
  struct Caller : TaskOwner {
    Task<int> Call() {
      ++calls;
      co_return 5;
    }
    int calls = 0;
  } caller;
  log::Recorder log;
  const auto call = [&] { return caller.Call(); };
  Task<std::optional<int>> soon = manager.RetryEconomyFunction<int>(call, 60);
  // The wait is 60 seconds: after 59 nothing has been called, and 2 more pass the limit. The short
  // frame after them lets the waiting task pick up the result.
  Scenes::Current().Frame(59);
  EXPECT_EQ(0, caller.calls);
  Scenes::Current().Frame(2);
  Scenes::Current().Frame(0.01);
  EXPECT_TRUE(soon.IsDone());
  // A wait above 60 seconds isn't worth it: the task is done at once and the function isn't
  // called, so the count stays 1.
  EXPECT_TRUE(manager.RetryEconomyFunction<int>(call, 61).IsDone());
  EXPECT_EQ(1, caller.calls);

  const auto now = std::chrono::system_clock::now();
  // Ages are given in steps of ten seconds, so 25.3 falls in [20, 30). The clock is read again
  // inside, and the 4.7 seconds left keep a slow run in the same range. A time in the future has
  // no age and gives "N/A".
  EXPECT_EQ("[20, 30) seconds", EconomyManager::GetElapsedTimeRange(now - std::chrono::milliseconds(25300)));
  EXPECT_EQ("N/A", EconomyManager::GetElapsedTimeRange(now + std::chrono::seconds(9)));
}

TEST(RemoteConfigTest, IsReadableInTheLog) {
  const char* const prices =
      R"({"categories": [{"id": "captains", "enabledFlag": true, "items": [{"coins": "12"}, {"credits": "5"}]}, {"id": "heckles"}]})";
  // Each item shows coins, then credits, with nothing in place of a missing price. A missing flag
  // counts as False, and a category without items has no list.
  EXPECT_EQ(
      R"(categories: category:"captains", enabled:True, items: "12 --- ", " --- 5", category:"heckles", enabled:False)",
      ToText(ReadEcoConfig(prices)));
  EXPECT_EQ(R"(categories: category:"paint", enabled:False, items: "red", "blue")",
            ToText(ReadShopConfig(R"({"categories": [{"id": "paint", "items": [{"id": "red"}, {"id": "blue"}]}]})")));
  EXPECT_EQ("coin:3", ToText(ItemAndAmountSpec{"coin", 3}));
}

TEST(VersionsTest, AreComparedNumberByNumber) {
  // The first differing number decides, and numbers compare as numbers, so 9 comes before 10.
  // Missing numbers count as 0, which makes "1.2" equal to "1.2.0".
  EXPECT_TRUE(CompareVersions("1.3.0", "1.2.10") > 0);
  EXPECT_TRUE(CompareVersions("1.2.9", "1.2.10") < 0);
  EXPECT_TRUE(CompareVersions("1.2", "1.2.0") == 0);
  // Empty, signed or non-numeric parts throw rather than count as 0, so callers have to handle
  // text such as "EDITOR".
  for (const char* wrong : {"", "EDITOR", "1..2", "1.2b", "-1"})
    EXPECT_THROW(CompareVersions(wrong, "1"), std::invalid_argument) << wrong;
}

}  // namespace warfleet::data
