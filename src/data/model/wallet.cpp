#include "data/model/wallet.h"

#include "data/model/data_provider.h"
#include "data/model/economy.h"
#include "engine/base/log.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

static constexpr const char* coupons = "LumoCouponCount";
static const char* IdOf(Currency currency) {
  return currency == Currency::Coins ? EconomyManager::COIN : EconomyManager::CREDIT;
}

int64_t& Wallet::Stored(Currency currency) const {
  GameModel& game = _data.GetGameModel();
  return currency == Currency::Coins ? game.Coins : game.Credits;
}
int& Wallet::UnsentChange(Currency currency) const {
  GameModel& game = _data.GetGameModel();
  return currency == Currency::Coins ? game.CoinsChange : game.CreditsChange;
}

int64_t Wallet::Balance(Currency currency) const {
  return currency == Currency::Coupons ? Preferences::Current().Int(coupons) : Stored(currency);
}

void Wallet::Add(Currency currency, int64_t amount) {
  if (currency == Currency::Coupons) return AddCoupons(static_cast<int>(amount));
  Stored(currency) += amount;
  UnsentChange(currency) += static_cast<int>(amount);
  _changed.Raise();
}

void Wallet::AddCoupons(int amount, Preferences::Values others) {
  others[coupons] = static_cast<double>(Balance(Currency::Coupons) + amount);
  Preferences::Current().Set(others);
  _changed.Raise();
}

void Wallet::EarnAndSave(int coins, int credits) {
  Add(Currency::Coins, coins);
  Add(Currency::Credits, credits);
  _data.SaveGame();
  ReportChanges();
}

bool Wallet::ForgiveDebts() {
  bool wereAny = false;
  for (const Currency currency : {Currency::Coins, Currency::Credits, Currency::Coupons}) {
    const int64_t balance = Balance(currency);
    if (balance >= 0) continue;
    Add(currency, -balance);
    wereAny = true;
  }
  return wereAny;
}

// Takes the service's balance, and adds the changes that haven't been sent yet.
Task<bool> Wallet::SyncFromCloud(Currency currency) {
  const std::optional<int64_t> balance = co_await FetchBalance(currency);
  if (!balance) co_return false;

  // The stored balance includes the unsent changes. If the service has the same balance, they were sent after all, but
  // the game was closed before it could save that.
  const bool wereChangesSent = *balance == Stored(currency);
  if (wereChangesSent) UnsentChange(currency) = 0;
  Stored(currency) = *balance + UnsentChange(currency);
  _changed.Raise();
  co_return true;
}

// Returns the balance that the service has after the last push, or nullopt when not connected. Asks again if another
// push began meanwhile.
Task<std::optional<int64_t>> Wallet::FetchBalance(Currency currency) {
  const int index = static_cast<int>(currency);
  while (true) {
    while (_isPushing[index]) co_await Scenes::Current().NextFrame();
    const int pushesBefore = _pushesBegun[index];
    const std::optional<int64_t> balance = co_await Services::Current().economy->GetBalance(IdOf(currency));
    const bool isOutdated = _pushesBegun[index] != pushesBefore;
    if (!balance || !isOutdated) co_return balance;
  }
}

Task<bool> Wallet::SyncCurrencyFromCloud() {
  try {
    const bool areCoinsKnown = co_await SyncFromCloud(Currency::Coins);
    const bool areCreditsKnown = co_await SyncFromCloud(Currency::Credits);
    if (areCoinsKnown && areCreditsKnown) co_return true;
    log::Message(std::string(EconomyManager::Problem) +
                 " there is no cloud service for them yet, so the ones on this device count.");
  } catch (const std::exception& exception) {
    log::Exception(exception, EconomyManager::Problem);
  }
  co_return false;
}

Task<bool> Wallet::Push(Currency currency) {
  try {
    co_await EconomyManager::SetEconomyBalance(IdOf(currency), Stored(currency));
    co_return true;
  } catch (const std::exception& exception) {
    log::Exception(exception, EconomyManager::Problem);
  }
  co_return false;
}

// Pushes one balance at a time, so that an older one never arrives after a newer one. Continues until no change is
// left.
Task<> Wallet::PushChanges(Currency currency) {
  const int index = static_cast<int>(currency);
  if (_isPushing[index]) co_return;
  _isPushing[index] = true;
  ++_pushesBegun[index];  // tells FetchBalance to ask again

  bool isSent = false;
  do {
    const int pushedChange = UnsentChange(currency);
    isSent = co_await Push(currency);  // must not throw, because _isPushing would stay set
    if (isSent) UnsentChange(currency) -= pushedChange;
  } while (isSent && UnsentChange(currency) != 0);
  if (isSent) _data.GetShop().ClearOutstanding(currency);
  _isPushing[index] = false;
}

Task<> Wallet::ReportChanges() {
  constexpr int timeoutInMs = 10000;
  const bool isConnected = co_await Services::Current().internet->IsReachable(timeoutInMs);
  if (!isConnected || !Services::Current().authentication->IsSignedIn()) co_return;

  for (const Currency currency : {Currency::Coins, Currency::Credits}) {
    if (UnsentChange(currency) != 0) co_await PushChanges(currency);
  }
  _data.SaveGame();
  co_await _data.CloudSave();
}

}  // namespace warfleet::data
