#include "data/model/shop.h"

#include <sstream>

#include "data/model/data_provider.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

// Preference that lists the items that were paid for with coupons but aren't in the saved game yet. Coupons and items
// are stored in different files, so the coupons and this list are written together, and the list is removed once the
// items are saved.
static constexpr const char* undelivered = "Undelivered";

const Goods<CaptainData>& Shop::Captains() {
  static constexpr Goods<CaptainData> goods{.noun = "Captain",
                                            .catalogue = &GameModel::Captains,
                                            .outstanding = &GameModel::OutstandingCaptainTransactions,
                                            .currency = Currency::Credits,
                                            .price = [](const CaptainData&) { return captainPrice; },
                                            .addOwned = &GameModel::AddExo,
                                            .removeOwned = &GameModel::RemoveExo};
  return goods;
}
const Goods<HeckleData>& Shop::Heckles() {
  static constexpr Goods<HeckleData> goods{.noun = "Heckle",
                                           .catalogue = &GameModel::Heckles,
                                           .outstanding = &GameModel::OutstandingHeckleTransactions,
                                           .currency = Currency::Coins,
                                           .price = [](const HeckleData& heckle) { return heckle.heckleCost; },
                                           .addOwned = &GameModel::AddHeckle,
                                           .removeOwned = &GameModel::RemoveHeckle};
  return goods;
}
const Goods<BodykitData>& Shop::Bodykits() {
  static constexpr Goods<BodykitData> goods{.noun = "Bodykit",
                                            .catalogue = &GameModel::Bodykits,
                                            .outstanding = &GameModel::OutstandingBodykitTransactions,
                                            .currency = Currency::Coupons,
                                            .price = [](const BodykitData& bodykit) { return bodykit.bodykitCost; },
                                            .addOwned = &GameModel::AddBodykit,
                                            .removeOwned = &GameModel::RemoveBodykit,
                                            .isSold = IsPaintSold};
  return goods;
}
const Goods<VariantData>& Shop::Variants() {
  static constexpr Goods<VariantData> goods{.noun = "Variant",
                                            .catalogue = &GameModel::Variants,
                                            .outstanding = &GameModel::OutstandingVariantTransactions,
                                            .currency = Currency::Coupons,
                                            .price = [](const VariantData&) { return variantPrice; },
                                            .addOwned = &GameModel::AddVariant,
                                            .removeOwned = &GameModel::RemoveVariant};
  return goods;
}

Shop::Shop(DataProvider& data, Wallet& wallet) : _data(data), _wallet(wallet) { DeliverPaidItems(); }

// Delivers the items on the list of undelivered ones, such as "Bodykit 12 Variant 30 ", except those that only another
// version of the game has.
void Shop::DeliverPaidItems() {
  GameModel& game = _data.GetGameModel();
  const auto deliver = [&game](const auto& goods, int index) {
    if (goods.Exists(game, index)) goods.GiveToPlayer(game, index);
  };

  std::istringstream items(Preferences::Current().Text(undelivered));
  std::string noun;
  int index = 0;
  bool wereAny = false;
  while (items >> noun >> index) {
    wereAny = true;
    if (noun == Bodykits().noun) deliver(Bodykits(), index);
    if (noun == Variants().noun) deliver(Variants(), index);  // nothing else costs coupons
  }
  if (wereAny) SaveAndClearUndelivered();
}

void Shop::SaveAndClearUndelivered() {
  const bool isSaved = _data.SaveGame();
  if (isSaved) Preferences::Current().Remove(undelivered);
}

template <class TRecord>
Sale Shop::Buy(const Goods<TRecord>& goods, int index) {
  const TRecord& record = goods.RecordOf(_data.GetGameModel(), index);
  if (record.isOwned || !goods.isSold(index)) return Sale::NotForSale;
  const Price price = PriceOf(goods, record);
  if (!_wallet.Covers(price)) return Sale::TooDear;

  HandOver(goods, index, price);
  _wallet.ReportChanges();
  return Sale::Bought;
}

// Takes the coupons, and adds the item to the list of undelivered ones in the same write.
void Shop::PayWithCoupons(int amount, const std::string& item) {
  const std::string items = Preferences::Current().Text(undelivered) + item + " ";
  _wallet.AddCoupons(-amount, {{undelivered, items}});
}

template <class TRecord>
void Shop::HandOver(const Goods<TRecord>& goods, int index, Price price) {
  GameModel& game = _data.GetGameModel();
  goods.GiveToPlayer(game, index);
  // A copy keeps the price that was paid, even if the shop's price changes later.
  goods.OutstandingIn(game).push_back(std::make_shared<TRecord>(goods.RecordOf(game, index)));

  if (price.currency == Currency::Coupons) {
    PayWithCoupons(price.amount, goods.NameOf(index));
  } else {
    _wallet.Add(price.currency, -price.amount);
  }
  SaveAndClearUndelivered();
}

template <class TRecord>
Task<bool> Shop::BuyFromList(Goods<TRecord> goods, int index, Currency currency, int TRecord::* price) {
  co_await Scenes::Current().NextFrame();
  const TRecord& record = goods.RecordOf(_data.GetGameModel(), index);
  HandOver(goods, index, {currency, record.*price});
  co_await _wallet.Push(currency);
  co_return true;
}

template Sale Shop::Buy(const Goods<CaptainData>&, int);
template Sale Shop::Buy(const Goods<HeckleData>&, int);
template Sale Shop::Buy(const Goods<BodykitData>&, int);
template Sale Shop::Buy(const Goods<VariantData>&, int);
template Task<bool> Shop::BuyFromList(Goods<CaptainData>, int, Currency, int CaptainData::*);
template Task<bool> Shop::BuyFromList(Goods<HeckleData>, int, Currency, int HeckleData::*);
template Task<bool> Shop::BuyFromList(Goods<BodykitData>, int, Currency, int BodykitData::*);
template Task<bool> Shop::BuyFromList(Goods<VariantData>, int, Currency, int VariantData::*);
template void Shop::HandOver(const Goods<BodykitData>&, int, Price);

void Shop::ClearOutstanding(Currency currency) {
  ForEachKind([&game = _data.GetGameModel(), currency](const auto& goods) {
    if (goods.currency == currency) goods.OutstandingIn(game).clear();
  });
}

// For a negative balance: pays for the outstanding purchases again, in the order in which they were made, and revokes
// those that the money doesn't cover. Returns the refund for the revoked purchases.
template <class TRecord>
int64_t Shop::RevokeUnpaid(const Goods<TRecord>& goods, int64_t balance) {
  GameModel& game = _data.GetGameModel();
  const std::vector<std::shared_ptr<TRecord>>& purchases = goods.OutstandingIn(game);
  int64_t spent = 0;
  for (const std::shared_ptr<TRecord>& record : purchases) spent += goods.price(*record);

  int64_t money = balance + spent;  // as if none of them had been made
  for (const std::shared_ptr<TRecord>& record : purchases) {
    const int price = goods.price(*record);
    if (price <= money) {
      log::Message("Purchasing " + goods.NameOf(record->index));
      money -= price;
    } else {
      log::Message("Reverting purchase of " + goods.NameOf(record->index));
      goods.TakeFromPlayer(game, record->index);
    }
  }
  return money - balance;
}

Task<> Shop::Settle() {
  co_await _wallet.SyncCurrencyFromCloud();
  log::Message("Processing offline transactions.");

  const auto resolveDebt = [this](const auto& goods, const std::string& currencyName) {
    const int64_t balance = _wallet.Balance(goods.currency);
    if (balance >= 0) return log::Message("Offline " + currencyName + " transactions do not conflict.");
    log::Message("Offline transaction conflict!");
    const int64_t refund = RevokeUnpaid(goods, balance);
    _wallet.Add(goods.currency, refund);
  };
  resolveDebt(Heckles(), "coin");
  resolveDebt(Captains(), "credits");
  _wallet.ForgiveDebts();  // in case revoking purchases wasn't enough

  co_await SendBalances();
  _data.SaveGame();
  co_await _data.CloudSave();
}

// Sends the balances to the service, which also settles purchases for coins and credits. Purchases for coupons count as
// settled without the service, because it doesn't store coupons.
Task<> Shop::SendBalances() {
  ClearOutstanding(Currency::Coupons);
  co_await _wallet.PushChanges(Currency::Coins);
  co_await _wallet.PushChanges(Currency::Credits);
}

// Returns a category's prices in one of the currencies, or an empty list if the configuration lacks the category.
static std::vector<int> PricesIn(const EcoConfig& config, size_t category, std::string PriceConfig::* currency) {
  std::vector<int> prices;
  if (category >= config.categories.size()) return prices;
  for (const PriceConfig& price : config.categories[category].items) prices.push_back(ParsePrice(price.*currency));
  return prices;
}

// Items without a price in the configuration keep their current price.
void Shop::SetPrices(const EcoConfig& config) {
  GameModel& game = _data.GetGameModel();
  const auto set = [](const auto& records, auto priceField, const std::vector<int>& newPrices) {
    const size_t size = std::min(records.size(), newPrices.size());
    for (size_t i = 0; i < size; ++i) (*records[i]).*priceField = newPrices[i];
  };
  // Captains cost credits, although the configuration lists their prices under "coins".
  set(game.Captains, &CaptainData::captainCost, PricesIn(config, EcoConfig::Captains, &PriceConfig::coins));
  set(game.Heckles, &HeckleData::heckleCost, PricesIn(config, EcoConfig::Heckles, &PriceConfig::coins));
  set(game.Bodykits, &BodykitData::bodykitCost, PricesIn(config, EcoConfig::Bodykits, &PriceConfig::coins));
  set(game.Variants, &VariantData::variantCredits, PricesIn(config, EcoConfig::Variants, &PriceConfig::credits));
}

}  // namespace warfleet::data
