// The shop's goods and prices, and how purchases are made.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "data/model/game_model.h"
#include "data/model/remote_config.h"
#include "data/model/wallet.h"

namespace warfleet::data {

enum class Sale { Bought, TooDear, NotForSale };

// Describes one kind of goods, such as captains or heckles, with everything that differs between the kinds.
template <class TRecord>
struct Goods {
  using Records = std::vector<std::shared_ptr<TRecord>>;
  const char* noun;
  Records GameModel::* catalogue;
  Records GameModel::* outstanding;  // purchases with the price paid, not settled with the service yet
  Currency currency;
  int (*price)(const TRecord&);
  void (GameModel::*addOwned)(int);
  void (GameModel::*removeOwned)(int);
  bool (*isSold)(int index) = [](int) { return true; };

  std::string NameOf(int index) const { return std::string(noun) + " " + std::to_string(index); }
  bool Exists(const GameModel& game, int index) const {
    return index >= 0 && index < static_cast<int>((game.*catalogue).size());
  }
  Records& OutstandingIn(GameModel& game) const { return game.*outstanding; }
  TRecord& RecordOf(GameModel& game, int index) const { return *(game.*catalogue).at(index); }
  void GiveToPlayer(GameModel& game, int index) const {
    RecordOf(game, index).isOwned = true;
    (game.*addOwned)(index);
  }
  void TakeFromPlayer(GameModel& game, int index) const {
    RecordOf(game, index).isOwned = false;
    (game.*removeOwned)(index);
  }
};

class Shop : public TaskOwner {
 public:
  static constexpr int captainPrice = 100, variantPrice = 398;
  static constexpr int shopkeepersPaint = 0, paintForSharing = 10;  // bodykits that aren't for sale
  static bool IsPaintSold(int bodykit) { return bodykit != shopkeepersPaint && bodykit != paintForSharing; }

  // Delivers items that were paid for with coupons but never reached the saved game.
  Shop(DataProvider& data, Wallet& wallet);

  static const Goods<CaptainData>& Captains();
  static const Goods<HeckleData>& Heckles();
  static const Goods<BodykitData>& Bodykits();
  static const Goods<VariantData>& Variants();
  template <class Call>
  static void ForEachKind(Call call) {
    call(Captains());
    call(Heckles());
    call(Bodykits());
    call(Variants());
  }
  template <class TRecord>
  static Price PriceOf(const Goods<TRecord>& goods, const TRecord& record) {
    return {goods.currency, goods.price(record)};
  }

  // Takes the money, hands over the item and saves both before returning. The service is notified afterwards. Refuses
  // items that the player already owns.
  template <class TRecord>
  Sale Buy(const Goods<TRecord>& goods, int index);
  // Hands over an item for free. The caller must check that the player doesn't own it yet.
  template <class TRecord>
  void Give(const Goods<TRecord>& goods, int index) {
    HandOver(goods, index, {goods.currency, 0});
  }
  // Buys at the price in the service's price list, without checking the balance.
  template <class TRecord>
  Task<bool> BuyFromList(Goods<TRecord> goods, int index, Currency currency, int TRecord::* price);

  // Settles balances and purchases with the service. Revokes purchases that the balance on the service doesn't cover.
  Task<> Settle();
  Task<> SendBalances();
  // Marks the purchases in this currency as settled with the service.
  void ClearOutstanding(Currency currency);

  // Sets the latest prices from the online service.
  void SetPrices(const EcoConfig& config);

 private:
  void DeliverPaidItems();
  void SaveAndClearUndelivered();
  void PayWithCoupons(int amount, const std::string& item);
  template <class TRecord>
  void HandOver(const Goods<TRecord>& goods, int index, Price price);
  template <class TRecord>
  int64_t RevokeUnpaid(const Goods<TRecord>& goods, int64_t balance);

  DataProvider& _data;
  Wallet& _wallet;
};

}  // namespace warfleet::data
