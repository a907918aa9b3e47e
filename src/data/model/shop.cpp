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
  static constexpr Goods<CaptainData> goods{"Captain",
                                            &GameModel::Captains,
                                            &GameModel::OutstandingCaptainTransactions,
                                            Currency::Credits,
                                            [](const CaptainData&) { return captainPrice; },
                                            &GameModel::AddExo,
                                            &GameModel::RemoveExo};
  return goods;
}
const Goods<HeckleData>& Shop::Heckles() {
  static constexpr Goods<HeckleData> goods{"Heckle",
                                           &GameModel::Heckles,
                                           &GameModel::OutstandingHeckleTransactions,
                                           Currency::Coins,
                                           [](const HeckleData& heckle) { return heckle.heckleCost; },
                                           &GameModel::AddHeckle,
                                           &GameModel::RemoveHeckle};
  return goods;
}
const Goods<BodykitData>& Shop::Bodykits() {
  static constexpr Goods<BodykitData> goods{"Bodykit",
                                            &GameModel::Bodykits,
                                            &GameModel::OutstandingBodykitTransactions,
                                            Currency::Coupons,
                                            [](const BodykitData& bodykit) { return bodykit.bodykitCost; },
                                            &GameModel::AddBodykit,
                                            &GameModel::RemoveBodykit};
  return goods;
}
const Goods<VariantData>& Shop::Variants() {
  static constexpr Goods<VariantData> goods{"Variant",
                                            &GameModel::Variants,
                                            &GameModel::OutstandingVariantTransactions,
                                            Currency::Coupons,
                                            [](const VariantData&) { return variantPrice; },
                                            &GameModel::AddVariant,
                                            &GameModel::RemoveVariant};
  return goods;
}

Shop::Shop(DataProvider& data, Wallet& wallet) : _data(data), _wallet(wallet) {
  const auto deliver = [&](const auto& goods, int index) {
    const int size = static_cast<int>((_data.GetGameModel().*goods.catalogue).size());
    if (index >= 0 && index < size) Own(goods, index);
  };
  std::istringstream deals(Preferences::Current().Text(undelivered));
  std::string noun;
  int index = 0;
  bool isAny = false;
  while (deals >> noun >> index) {
    isAny = true;
    if (noun == Bodykits().noun) deliver(Bodykits(), index);
    if (noun == Variants().noun) deliver(Variants(), index);
  }
  if (isAny && _data.SaveGame()) Preferences::Current().Remove(undelivered);
}

template <class TRecord>
static TRecord& RecordOf(GameModel& game, const Goods<TRecord>& goods, int index) {
  return *(game.*goods.catalogue).at(index);
}

template <class TRecord>
Sale Shop::Buy(const Goods<TRecord>& goods, int index) {
  const TRecord& record = RecordOf(_data.GetGameModel(), goods, index);
  if (record.isOwned) return Sale::NotForSale;
  if constexpr (std::is_same_v<TRecord, BodykitData>) {
    if (!IsPaintSold(index)) return Sale::NotForSale;
  }
  const Price price = PriceOf(goods, record);
  if (!_wallet.Covers(price)) return Sale::TooDear;

  HandOver(goods, index, price);
  _wallet.Tell();
  return Sale::Bought;
}

template <class TRecord>
void Shop::Own(const Goods<TRecord>& goods, int index) {
  GameModel& game = _data.GetGameModel();
  RecordOf(game, goods, index).isOwned = true;
  (game.*goods.add)(index);
}

template <class TRecord>
void Shop::HandOver(const Goods<TRecord>& goods, int index, Price price) {
  GameModel& game = _data.GetGameModel();
  Own(goods, index);
  // A copy keeps the price that was paid, even if the shop's price changes later.
  (game.*goods.outstanding).push_back(std::make_shared<TRecord>(RecordOf(game, goods, index)));

  if (price.currency == Currency::Coupons) {
    const std::string deals = Preferences::Current().Text(undelivered) + goods.noun + " " + std::to_string(index) + " ";
    _wallet.AddCoupons(-price.amount, {{undelivered, deals}});
  } else {
    _wallet.Add(price.currency, -price.amount);
  }
  if (_data.SaveGame()) Preferences::Current().Remove(undelivered);
}

template <class TRecord>
Task<bool> Shop::BuyFromList(Goods<TRecord> goods, int index, Currency currency, int TRecord::* price) {
  co_await Scenes::Current().NextFrame();
  const TRecord& record = RecordOf(_data.GetGameModel(), goods, index);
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

// Settling with the service.

void Shop::ClearOutstanding(Currency currency) {
  GameModel& game = _data.GetGameModel();
  const auto forget = [&](const auto& goods) {
    if (goods.currency == currency) (game.*goods.outstanding).clear();
  };
  forget(Captains());
  forget(Heckles());
  forget(Bodykits());
  forget(Variants());
}

// Pays for the outstanding purchases in the order in which they were made, and revokes those that the money doesn't
// cover. Returns the remaining money.
template <class TRecord>
int64_t Shop::RevokeUnpaid(const Goods<TRecord>& goods, int64_t money) {
  GameModel& game = _data.GetGameModel();
  const std::vector<std::shared_ptr<TRecord>>& purchases = game.*goods.outstanding;
  for (const std::shared_ptr<TRecord>& record : purchases) money += goods.price(*record);

  for (const std::shared_ptr<TRecord>& record : purchases) {
    const std::string item = std::string(goods.noun) + " " + std::to_string(record->index);
    const int price = goods.price(*record);
    if (price <= money) {
      log::Message("Purchasing " + item);
      money -= price;
    } else {
      log::Message("Reverting purchase of " + item);
      RecordOf(game, goods, record->index).isOwned = false;
      (game.*goods.remove)(record->index);
    }
  }
  return money;
}

Task<> Shop::Settle() {
  co_await _wallet.SyncCurrencyFromCloud();
  log::Message("Processing offline transactions.");
  const auto resolveDebt = [this](const auto& goods, const std::string& currencyName) {
    const int64_t balance = _wallet.Balance(goods.currency);
    if (balance >= 0) return log::Message("Offline " + currencyName + " transactions do not conflict.");
    log::Message("Offline transaction conflict!");
    const int64_t newBalance = RevokeUnpaid(goods, balance);
    _wallet.Add(goods.currency, newBalance - balance);
  };
  resolveDebt(Heckles(), "coin");
  resolveDebt(Captains(), "credits");
  _wallet.ForgiveDebts();  // in case revoking purchases wasn't enough

  ClearOutstanding(Currency::Coupons);
  for (const Currency currency : {Currency::Coins, Currency::Credits}) co_await _wallet.PushChanges(currency);
  _data.SaveGame();
  co_await _data.CloudSave();
}

// Prices.

// Items that aren't in the lists keep their current price.
void Shop::SetPrices(const EcoConfig& prices) {
  GameModel& game = _data.GetGameModel();
  const auto set = [&](size_t category, const auto& records, std::string PriceConfig::* text, auto price) {
    if (category >= prices.categories.size()) return;
    const std::vector<PriceConfig>& items = prices.categories[category].items;
    const size_t size = std::min(items.size(), records.size());
    for (size_t i = 0; i < size; ++i) (*records[i]).*price = ParsePrice(items[i].*text);
  };
  set(EcoConfig::Captains, game.Captains, &PriceConfig::coins, &CaptainData::captainCost);
  set(EcoConfig::Heckles, game.Heckles, &PriceConfig::coins, &HeckleData::heckleCost);
  set(EcoConfig::Bodykits, game.Bodykits, &PriceConfig::coins, &BodykitData::bodykitCost);
  set(EcoConfig::Variants, game.Variants, &PriceConfig::credits, &VariantData::variantCredits);
}

}  // namespace warfleet::data
