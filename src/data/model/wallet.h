// The player's balances, and how they are synchronised with the online service.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/base/event.h"
#include "engine/base/task.h"
#include "engine/files/preferences.h"

namespace warfleet::data {

class DataProvider;

// Battles earn coins for the score and credits for the damage done. Coupons come mostly from drawing lucky cards.
enum class Currency { Coins, Credits, Coupons };

struct Price {
  Currency currency;
  int amount;
};

// Coins and credits are stored in the saved game, together with the changes that haven't been sent to the service yet.
// Coupons are stored in this device's preferences.
class Wallet : public TaskOwner {
 public:
  explicit Wallet(DataProvider& data) : _data(data) {}

  int64_t Balance(Currency currency) const;
  bool Covers(Price price) const { return Balance(price.currency) >= price.amount; }
  // Changes a balance in memory: the caller must save the game and notify the service. Coupons are saved immediately.
  void Add(Currency currency, int64_t amount);
  // Adds coupons, and writes other preferences at the same time, for example which item the coupons were spent on.
  void AddCoupons(int amount, Preferences::Values others = {});
  // Adds the reward for a battle, saves the game, and then notifies the service.
  void EarnAndSave(int coins, int credits);
  // Raises negative balances to 0, because players couldn't earn enough to get out of debt. Returns whether any balance
  // was negative.
  bool ForgiveDebts();
  const Event<>& Changed() const { return _changed; }

  // Synchronise balances with the service. Return false if the service couldn't be reached.
  Task<bool> SyncCurrencyFromCloud();
  Task<bool> Push(Currency currency);
  // Sends all changes so far to the service. If the service can't be reached, they are kept for the next attempt.
  Task<> PushChanges(Currency currency);
  // If there is a connection, sends all changes in coins and credits, and saves the game.
  Task<> ReportChanges();

 private:
  int64_t& Stored(Currency currency) const;
  int& UnsentChange(Currency currency) const;
  Task<bool> SyncFromCloud(Currency currency);
  Task<std::optional<int64_t>> FetchBalance(Currency currency);

  DataProvider& _data;
  Event<> _changed;
  bool _isPushing[2] = {};
  int _pushesBegun[2] = {};
};

}  // namespace warfleet::data
