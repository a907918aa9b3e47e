/*
 * Checks that purchases are paid once, delivered even if the game ends in between, and reported to
 * an economy service without being charged again. The fixture swaps the global services for an
 * empty set, and tests put their own fakes there as needed. Restart() stands for quitting and
 * starting: model and wallet must then be recovered from the saved file and the preferences.
 * SlowEconomy holds its answers back, which lets a test act while a message or a question is still
 * under way.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "data/model/data_provider.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

namespace {

// An economy service that answers only when the test says so.
class SlowEconomy final : public IEconomy {
 public:
  Completion<> SetBalance(std::string_view currencyId, int64_t balance) override {
    // A refused call leaves no trace in the queue, so tests can count just the messages that got
    // through.
    if (isDown) {
      Completion<> failed;
      failed.Fail(std::make_exception_ptr(std::runtime_error("down")));
      return failed;
    }
    // Only queues the message. The service's balance doesn't change until Answer() is called.
    asked.push_back({std::string(currencyId), balance, {}});
    return asked.back().answer;
  }
  Completion<std::optional<int64_t>> GetBalance(std::string_view currencyId) override {
    Completion<std::optional<int64_t>> answer;
    // The balance is read when the question is asked. If the answer is held back, it keeps this
    // figure even when the balance changes later. An unknown currency counts as 0.
    const int64_t balance = balances[std::string(currencyId)];
    if (isThinking) {
      questions.emplace_back(answer, balance);
    } else {
      answer.Set(balance);
    }
    return answer;
  }
  // Answers the oldest message; there must be one, since front() is undefined for an empty list.
  void Answer() {
    const auto call = asked.front();
    // The message leaves the queue and its balance is stored before the answer is given, because
    // the caller may carry on at once and send its next message.
    asked.erase(asked.begin());
    balances[call.currency] = call.balance;
    call.answer.Set();
  }
  struct Call {
    std::string currency;
    int64_t balance;
    Completion<> answer;
  };
  std::vector<Call> asked;
  std::vector<std::pair<Completion<std::optional<int64_t>>, int64_t>> questions;
  std::map<std::string, int64_t> balances;
  bool isDown = false, isThinking = false;
};

// Plays a player who is connected and signed in. One class serves both interfaces, but each
// service slot gets its own object.
class Online final : public IInternet, public IAuthentication {
 public:
  Completion<bool> IsReachable(int) override {
    Completion<bool> answer;
    answer.Set(true);
    return answer;
  }
  bool IsSignedIn() const override { return true; }
  std::string PlayerId() const override { return "somebody"; }
  Completion<> SignInAnonymously() override { return {}; }
  Completion<> SetPlayerName(std::string_view) override { return {}; }
  void SignOut() override {}
  void SwitchProfile(std::string_view) override {}
  Completion<> DeleteAccount() override { return {}; }
  const Event<>& SignedIn() const override { return never; }
  const Event<>& SignedOut() const override { return never; }
  const Event<>& Expired() const override { return never; }
  const Event<std::string>& SignInFailed() const override { return neverFailed; }
  Event<> never;
  Event<std::string> neverFailed;
};

// Builds each test on a scratch file and empty services, so no economy is reached unless the test
// installs one.
class ShopTest : public testing::Test {
 protected:
  ShopTest() {
    std::filesystem::create_directories(folder);
    std::swap(services, Services::Current());
    Restart();
  }
  ~ShopTest() override {
    // The provider goes first, while the services it ran with are still in place.
    provider.reset();
    std::swap(services, Services::Current());
    std::filesystem::remove_all(folder);
    // The coupon count is kept in the preferences, not in the folder, and would otherwise leak
    // into the next test.
    Preferences::Current().Remove("LumoCouponCount");
  }
  void Restart() {
    // Ends the old provider before the new one is made, so that two never work on the same file.
    provider.reset();
    provider = std::make_unique<DataProvider>(std::make_shared<StaticData>(), Serializer(ModelFilePathProvider(file)));
  }
  // Reaches exact balances by adding the difference: with 50 coins in hand, asking for 30 adds
  // -20.
  void Have(int coins, int credits, int coupons) {
    Wallet& wallet = provider->GetWallet();
    wallet.Add(Currency::Coins, coins - wallet.Balance(Currency::Coins));
    wallet.Add(Currency::Credits, credits - wallet.Balance(Currency::Credits));
    wallet.Add(Currency::Coupons, coupons - wallet.Balance(Currency::Coupons));
    // Clears the changes waiting to be reported, so that the service doesn't hear of money that
    // only the test has handed out.
    provider->GetGameModel().CoinsChange = provider->GetGameModel().CreditsChange = 0;
    provider->SaveGame();
  }
  std::vector<int64_t> Money() const {
    const Wallet& wallet = provider->GetWallet();
    return {wallet.Balance(Currency::Coins), wallet.Balance(Currency::Credits), wallet.Balance(Currency::Coupons)};
  }
  template <class TRecord>
  bool IsOwned(const Goods<TRecord>& goods, int index) const {
    // The goods name their list in the model through a pointer to member, so one function serves
    // every kind.
    return (provider->GetGameModel().*goods.catalogue).at(index)->isOwned;
  }

  const std::string folder = files::SavedData() + "/shop_test", file = folder + "/GameModel.wfms";
  Services services;
  std::unique_ptr<DataProvider> provider;
};

}  // namespace

TEST_F(ShopTest, EachKindOfGoodsIsPaidOnceAndStaysOwned) {
  const auto buy = [this](const auto& goods, int index, int coins, int credits, int coupons) {
    SCOPED_TRACE(goods.noun);
    // One short of the price in each currency that is charged: a price of 100 credits leaves 99,
    // and a price of 0 stays 0.
    Have(coins - (coins ? 1 : 0), credits - (credits ? 1 : 0), coupons - (coupons ? 1 : 0));
    const std::vector<int64_t> tooLittle = Money();
    EXPECT_EQ(Sale::TooDear, provider->GetShop().Buy(goods, index));
    EXPECT_EQ(tooLittle, Money());
    EXPECT_FALSE(IsOwned(goods, index));

    // Twice the price leaves exactly one price over. The second attempt could be paid for, so it
    // must fail because the goods are already owned.
    Have(2 * coins, 2 * credits, 2 * coupons);
    EXPECT_EQ(Sale::Bought, provider->GetShop().Buy(goods, index));
    Restart();
    EXPECT_TRUE(IsOwned(goods, index));
    EXPECT_EQ(Sale::NotForSale, provider->GetShop().Buy(goods, index)) << "a second press must not buy it again";
    EXPECT_THAT(Money(), testing::ElementsAre(coins, credits, coupons));
  };
  buy(Shop::Captains(), 7, 0, 100, 0);
  int heckle = 0;  // new players already own a few random ones
  while (IsOwned(Shop::Heckles(), heckle)) ++heckle;
  // Fixes the price, so that the amounts passed to the lambda are sure to match it.
  provider->GetGameModel().Heckles[heckle]->heckleCost = 25;
  buy(Shop::Heckles(), heckle, 25, 0, 0);
  buy(Shop::Bodykits(), 12, 0, 0, provider->GetGameModel().Bodykits[12]->bodykitCost);
  buy(Shop::Variants(), 30, 0, 0, 398);
  // Plenty of coupons, so a refusal can't be due to the price.
  Have(0, 0, 99999);
  for (const int index : {0, 10}) EXPECT_EQ(Sale::NotForSale, provider->GetShop().Buy(Shop::Bodykits(), index));
}

// Payment and goods are saved in different files, and the game may end between the two.
TEST_F(ShopTest, WhatWasPaidWhenTheGameEndedIsHandedOverAtTheNextStart) {
  Have(0, 0, 1000);
  {
    log::Recorder quiet;
    std::filesystem::create_directory(file + ".new");  // makes saving fail
    // The sale succeeds although the model can't be saved. The payment stands, and the goods must
    // be remembered elsewhere until the next start.
    EXPECT_EQ(Sale::Bought, provider->GetShop().Buy(Shop::Variants(), 3));
    EXPECT_EQ(Sale::Bought, provider->GetShop().Buy(Shop::Variants(), 4));
    std::filesystem::remove(file + ".new");
  }
  // The first start hands over both variants, the second must find nothing left to do, and the
  // third meets an outdated entry. The balance stays at 1000 - 2 * 398 = 204 each time.
  for (int start = 0; start < 3; ++start) {
    if (start == 2) Preferences::Current().Set("Undelivered", "Variant 4 ");  // delivered, but still on the list
    Restart();
    EXPECT_TRUE(IsOwned(Shop::Variants(), 3));
    EXPECT_TRUE(IsOwned(Shop::Variants(), 4));
    EXPECT_EQ(1000 - 2 * 398, provider->GetWallet().Balance(Currency::Coupons));
  }
  EXPECT_FALSE(Preferences::Current().Has("Undelivered"));
}

TEST_F(ShopTest, TheServiceHearsOfEveryPurchaseOnce) {
  auto economy = std::make_unique<SlowEconomy>();
  // Remains valid after the pointer is moved into the services, because the object itself stays
  // where it is.
  SlowEconomy& service = *economy;
  service.balances = {{"COIN", 0}, {"CREDIT", 500}};
  Services::Current().economy = std::move(economy);
  Have(0, 500, 0);
  provider->GetShop().Buy(Shop::Captains(), 1);  // not connected yet
  EXPECT_TRUE(service.asked.empty());
  {
    log::Recorder quiet;
    service.isDown = true;
    provider->CloudLoad();
    service.isDown = false;
  }
  EXPECT_EQ(-100, provider->GetGameModel().CreditsChange) << "a change that the service hasn't received should be kept";
  Services::Current().internet = std::make_unique<Online>();
  Services::Current().authentication = std::make_unique<Online>();
  // Buying now sends both changes so far, 500 - 2 * 100 = 300. The third purchase has to wait for
  // the answer, so only one message is queued.
  provider->GetShop().Buy(Shop::Captains(), 2);
  provider->GetShop().Buy(Shop::Captains(), 3);  // while the first message is still being answered
  ASSERT_EQ(1u, service.asked.size());
  // Confirms 300 and thereby lets the next message out, which reports 200 for the third captain.
  service.Answer();
  EXPECT_EQ(300, service.balances["CREDIT"]);
  ASSERT_EQ(1u, service.asked.size());

  // The message reaches the service, but the game ends before the answer comes back: the next start must not charge the
  // player again.
  service.balances["CREDIT"] = service.asked.front().balance;
  service.asked.front().answer.Abandon();
  service.asked.clear();
  provider->SaveGame();
  Restart();
  // The third purchase was never confirmed, so its change is still waiting after the restart.
  EXPECT_EQ(-100, provider->GetGameModel().CreditsChange);
  log::Recorder quiet;
  // The service already stands at 200. Applying the waiting -100 to that figure would wrongly give
  // 100, so both sides must settle at 200 and the change must be cleared.
  const Task<> settled = provider->ProcessOfflineTransactions();
  while (!service.asked.empty()) service.Answer();
  EXPECT_TRUE(settled.IsDone());
  EXPECT_EQ(200, provider->GetWallet().Balance(Currency::Credits));
  EXPECT_EQ(200, service.balances["CREDIT"]);
  EXPECT_EQ(0, provider->GetGameModel().CreditsChange);
  EXPECT_TRUE(IsOwned(Shop::Captains(), 3));
}

// Lets an outdated balance arrive after newer earnings were already sent. Taking it over would
// cost the player the 30 coins earned meanwhile.
TEST_F(ShopTest, WhatIsEarnedWhileTheServiceIsAskedForBalancesStays) {
  auto economy = std::make_unique<SlowEconomy>();
  SlowEconomy& service = *economy;
  service.balances = {{"COIN", 50}, {"CREDIT", 0}};
  Services::Current().economy = std::move(economy);
  Have(50, 0, 0);
  service.isThinking = true;
  const Task<bool> sync = provider->SyncCurrencyFromCloud();
  provider->GetWallet().Add(Currency::Coins, 30);
  provider->GetWallet().PushChanges(Currency::Coins);
  service.Answer();  // the service now holds 80 coins, but its pending answer still says 50
  // Further questions are answered at once from here on, so the sync can finish after the one that
  // was held back.
  service.isThinking = false;
  const auto [question, balance] = service.questions.at(0);
  question.Set(balance);
  EXPECT_TRUE(sync.IsDone());
  EXPECT_EQ(80, provider->GetWallet().Balance(Currency::Coins));
}

}  // namespace warfleet::data
