// The player's money, and what the online service knows of it.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/base/event.h"
#include "engine/base/task.h"
#include "engine/files/preferences.h"

namespace warfleet::data {

class DataProvider;

// Coins come from battles, credits from great ones, coupons from cards.
enum class Currency { Coins, Credits, Coupons };

struct Price {
  Currency currency;
  int amount;
};

// Coins and credits are part of the saved game, with the sum by which each is ahead of the service. Coupons stay on
// this device: a preference.
class Wallet : public TaskOwner {
 public:
  explicit Wallet(DataProvider& data) : _data(data) {}

  int64_t Balance(Currency currency) const;
  bool Covers(Price price) const { return Balance(price.currency) >= price.amount; }
  // Changes a balance in memory. Whoever calls it saves the game, then tells the service. Coupons are kept at once.
  void Add(Currency currency, int64_t amount);
  // With other preferences in the same write: what the coupons are for, or where they come from.
  void AddCoupons(int amount, Preferences::Values others = {});
  // What a battle brings: saved at once, then told.
  void Earn(int coins, int credits);
  // What is owed is forgotten: nobody can play himself out of it.
  bool LiftDebts();  // whether there were any
  // For all who show it.
  const Event<>& Changed() const { return _changed; }

  // Between this device and the service. False: it could not be asked.
  Task<bool> SyncCurrencyFromCloud();
  Task<bool> Push(Currency currency);
  // The service then knows all that was earned and paid until now. When it cannot be reached, that is remembered.
  Task<> PushUntold(Currency currency);
  Task<> Tell();  // the same for the whole wallet and the saved game, if there is a connection

 private:
  int64_t* Stored(Currency currency) const;
  int* Untold(Currency currency) const;
  Task<bool> SyncFromCloud(Currency currency);

  DataProvider& _data;
  Event<> _changed;
  bool _isPushing[2] = {};
  int _pushes[2] = {};  // so far
};

}  // namespace warfleet::data
