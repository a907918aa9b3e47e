// What can be bought, for what, and how a purchase is made.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "data/model/game_model.h"
#include "data/model/remote_config.h"
#include "data/model/wallet.h"

namespace warfleet::data {

enum class Sale { Bought, TooDear, NotForSale };

// One kind of goods, with all that differs between the kinds.
template <class TRecord>
struct Goods {
  using Records = std::vector<std::shared_ptr<TRecord>>;
  const char* noun;
  Records GameModel::* catalogue;
  Records GameModel::* outstanding;  // bought at that price, and not yet settled with the service
  Currency currency;
  int (*price)(const TRecord&);
  void (GameModel::*add)(int);
  void (GameModel::*remove)(int);
};

class Shop : public TaskOwner {
 public:
  static constexpr int captainPrice = 100, variantPrice = 398;
  static constexpr int shopkeepersPaint = 0, paintForSharing = 10;  // bodykits that nobody sells
  static bool IsPaintSold(int bodykit) { return bodykit != shopkeepersPaint && bodykit != paintForSharing; }

  // Hands over first what was paid when the game was last ended in the middle of a purchase.
  Shop(DataProvider& data, Wallet& wallet);

  static const Goods<CaptainData>& Captains();
  static const Goods<HeckleData>& Heckles();
  static const Goods<BodykitData>& Bodykits();
  static const Goods<VariantData>& Variants();
  template <class TRecord>
  static Price PriceOf(const Goods<TRecord>& goods, const TRecord& record) {
    return {goods.currency, goods.price(record)};
  }

  // One step: the player has paid and owns it, and both are saved, before this returns. The service hears of it later.
  // What is owned already is not sold again.
  template <class TRecord>
  Sale Buy(const Goods<TRecord>& goods, int index);
  // Gives something for nothing, once.
  template <class TRecord>
  void Give(const Goods<TRecord>& goods, int index) {
    HandOver(goods, index, {goods.currency, 0});
  }
  // The same at the price of the service's own list, whatever the balance.
  template <class TRecord>
  Task<bool> BuyFromList(Goods<TRecord> goods, int index, Currency currency, int TRecord::* price);

  // Brings balances and purchases together with the service. What the balance there does not cover is taken back.
  Task<> Settle();
  // All that was paid in this currency is known to the service.
  void Settled(Currency currency);

  // Prices, from the operators' last configuration.
  void SetPrices(const EcoConfig& prices);

 private:
  template <class TRecord>
  void HandOver(const Goods<TRecord>& goods, int index, Price price);
  template <class TRecord>
  void Own(const Goods<TRecord>& goods, int index);
  template <class TRecord>
  int64_t TakeBackWhatIsNotCovered(const Goods<TRecord>& goods, int64_t money);

  DataProvider& _data;
  Wallet& _wallet;
};

}  // namespace warfleet::data
