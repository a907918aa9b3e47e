#include "data/model/data_provider.h"
#include "data/model/economy.h"
#include "engine/log.h"
#include "engine/scenes.h"

namespace warfleet::data {

static constexpr const char* economyProblem = "Problem getting Economy currency balances:";
static constexpr int longestCheckInMs = 10000;  // of whether there is internet

// The operators' values.

Task<> DataProvider::ApplyRemoteConfig() {
  log::Message("ApplyRemoteSettings");
  IRemoteConfiguration& configuration = *Services::Current().remoteConfiguration;
  if (!_configFetched.IsLive()) {
    _configFetched = configuration.FetchCompleted().Subscribe([this](ConfigOrigin origin) { Apply(origin); });
  }
  configuration.Fetch();
  co_return;
}

Task<> DataProvider::Apply(ConfigOrigin origin) {
  switch (origin) {
    case ConfigOrigin::Default: log::Message("===> config.Default"); co_return;
    case ConfigOrigin::Cached: log::Message("===> config.Cached"); co_return;
    case ConfigOrigin::Remote: log::Message("===> config.Remote"); break;
  }
  GetConfigValues();
  co_await SyncItemsCostV2();
  co_await SyncCurrencyFromCloud();
  if (_gameModel->IsDoneMigration) {
    SyncInventroyV2();
  } else {
    co_await SyncInventoryFromCloud();
    MigrateInventory();
    SyncInventroyV2();
    _gameModel->IsDoneMigration = true;
    SaveGame();
    co_await CloudSave();
  }
  _gameModel->HasSyncdShop = true;
}

static std::string FetchedJson(const char* key) {
  const std::string json = Services::Current().remoteConfiguration->GetJson(key, "{}");
  log::Message(std::string("Fetched ") + key + ": " + json);
  return json;
}

void DataProvider::GetConfigValues() {
  // Without rewards a battle would bring nothing: then those of before hold.
  std::map<std::string, int> gameConfigs = ReadGameConfig(FetchedJson("GAME_CONFIG"));
  if (!gameConfigs.empty()) _gameModel->GameConfigs = std::move(gameConfigs);

  virtualShopConfig = ReadShopConfig(FetchedJson("SHOP_CONFIG"));
  ecoConfig = ReadEcoConfig(FetchedJson("ECO_CONFIG"));
  SetPrices(EcoConfig::Variants, _gameModel->Variants, &PriceConfig::credits, &VariantData::variantCredits);

  std::vector<Arena> arenas = ReadPvPConfig(FetchedJson("PVP_CONFIG"));
  if (!arenas.empty()) _gameModel->Arenas = std::move(arenas);
  _gameModel->QueueName = "wfqueuname";

  const PvPSystemRequirements requirements = ReadPvPRequirements(FetchedJson("PVP_REQUIREMENTS"));
  _gameModel->MinCPUCores = requirements.MinCPUCores;
  _gameModel->MinCPUFreq = requirements.MinCPUFreq;
  _gameModel->MaxLatency = requirements.MaxLatency;
  SaveGame();
}

Task<> DataProvider::FetchConfigs() {
  try {
    co_await Services::Current().remoteConfiguration->Fetch();
    GetConfigValues();
  } catch (const std::exception& exception) {
    log::Exception(exception);
  }
}

std::string DataProvider::GetPVPVersion() const {
  return Services::Current().remoteConfiguration->GetString("CURRENT_VERSION", "");
}

bool DataProvider::RefreshPVPServerStatus() {
  pvpServerAvailable = Services::Current().remoteConfiguration->GetBool("PVP_SERVER_AVAILABLE", false);
  return pvpServerAvailable;
}

// Balances and possessions.

Completion<> DataProvider::RefreshEconomyConfiguration() {
  Completion<> done;
  done.Set();
  return done;
}

Task<bool> DataProvider::SyncCurrencyFromCloud() {
  try {
    IEconomy& economy = *Services::Current().economy;
    const std::optional<int64_t> coins = co_await economy.GetBalance(EconomyManager::COIN);
    const std::optional<int64_t> credits = co_await economy.GetBalance(EconomyManager::CREDIT);
    if (coins && credits) {
      _gameModel->Coins = *coins;
      _gameModel->Credits = *credits;
      co_return true;
    }
    log::Message(economyProblem);
  } catch (const std::exception& exception) {
    log::Exception(exception, economyProblem);
  }
  co_return false;
}

Task<bool> DataProvider::SyncInventoryFromCloud() {
  log::Message(economyProblem);
  co_return false;
}

Task<bool> DataProvider::Push(std::string currencyId, int64_t balance) {
  try {
    co_await EconomyManager::SetEconomyBalance(currencyId, balance);
    co_return true;
  } catch (const std::exception& exception) {
    log::Exception(exception, economyProblem);
  }
  co_return false;
}

Task<bool> DataProvider::SyncCoinsToCloud() { return Push(EconomyManager::COIN, _gameModel->Coins); }
Task<bool> DataProvider::SyncCreditsToCloud() { return Push(EconomyManager::CREDIT, _gameModel->Credits); }

Task<> DataProvider::ReportEarnings(int coins, int credits) {
  constexpr int timeoutMs = 10000;
  const bool isConnected = co_await Services::Current().internet->IsReachable(timeoutMs);
  if (!isConnected) {
    _gameModel->CoinsChange += coins;
    _gameModel->CreditsChange += credits;
    SaveGame();
    co_return;
  }
  co_await SyncCoinsToCloud();
  co_await SyncCreditsToCloud();
  co_await CloudSave();
}

// What is marked as owned is also listed as bought.
void DataProvider::MigrateInventory() {
  const auto migrate = [this](const auto& records, void (GameModel::*add)(int)) {
    for (size_t i = 0; i < records.size(); ++i) {
      if (records[i]->isOwned) (_gameModel.get()->*add)(static_cast<int>(i));
    }
  };
  migrate(_gameModel->Captains, &GameModel::AddExo);
  migrate(_gameModel->Heckles, &GameModel::AddHeckle);
  migrate(_gameModel->Bodykits, &GameModel::AddBodykit);
  migrate(_gameModel->Variants, &GameModel::AddVariant);
}

// And the other way round.
void DataProvider::SyncInventroyV2() {
  for (const int index : _gameModel->GetExos()) _gameModel->Captains.at(index)->isOwned = true;
  for (const int index : _gameModel->GetHeckles()) _gameModel->Heckles.at(index)->isOwned = true;
  for (const int index : _gameModel->GetBodykits()) {
    if (index < 0 || index >= static_cast<int>(_gameModel->Bodykits.size())) {
      log::Error("Not all bodykits could be loaded. " + std::to_string(index) + " Bodykits were loaded successfully.");
      break;
    }
    _gameModel->Bodykits[index]->isOwned = true;
  }
  for (const int index : _gameModel->GetVariants()) _gameModel->Variants.at(index)->isOwned = true;
}

// Prices.

template <class TRecord>
void DataProvider::SetPrices(int category, const std::vector<std::shared_ptr<TRecord>>& records, std::string PriceConfig::*text,
                             int TRecord::*price) {
  if (!ecoConfig) throw std::runtime_error("there are no prices yet");
  const std::vector<PriceConfig>& items = ecoConfig->categories.at(category).items;
  for (size_t i = 0; i < std::min(items.size(), records.size()); ++i) (*records[i]).*price = ParsePrice(items[i].*text);
}

Task<> DataProvider::SyncItemsCostV2() {
  co_await Scenes::Current().NextFrame();
  SetPrices(EcoConfig::Captains, _gameModel->Captains, &PriceConfig::coins, &CaptainData::captainCost);
  SetPrices(EcoConfig::Heckles, _gameModel->Heckles, &PriceConfig::coins, &HeckleData::heckleCost);
  SetPrices(EcoConfig::Bodykits, _gameModel->Bodykits, &PriceConfig::coins, &BodykitData::bodykitCost);
  SetPrices(EcoConfig::Variants, _gameModel->Variants, &PriceConfig::credits, &VariantData::variantCredits);
  SaveGame();
}

Task<> DataProvider::SyncItemsCost() {
  const bool isOnline = co_await Services::Current().internet->IsReachable(longestCheckInMs);
  if (!isOnline || !Services::Current().authentication->IsSignedIn()) co_return;
  try {
    SaveGame();
  } catch (const std::exception& exception) {
    log::Message(exception.what());
  }
}

Task<> DataProvider::SyncHecklesCost() { return SyncItemsCost(); }

// The shop.

Task<bool> DataProvider::PurchaseCaptainV2(int index) {
  co_await Scenes::Current().NextFrame();
  _gameModel->Coins -= _gameModel->Captains.at(index)->captainCost;
  SaveGame();
  co_await SyncCoinsToCloud();
  co_return true;
}

Task<bool> DataProvider::PurchaseHeckleV2(int index) {
  co_await Scenes::Current().NextFrame();
  _gameModel->Coins -= _gameModel->Heckles.at(index)->heckleCost;
  SaveGame();
  co_return true;
}

Task<bool> DataProvider::PurchaseBodykitV2(int index) {
  co_await Scenes::Current().NextFrame();
  _gameModel->Coins -= _gameModel->Bodykits.at(index)->bodykitCost;
  SaveGame();
  co_await SyncCoinsToCloud();
  co_return true;
}

Task<bool> DataProvider::PurchaseVariant(int index) {
  co_await Scenes::Current().NextFrame();
  _gameModel->Credits -= _gameModel->Variants.at(index)->variantCredits;
  SaveGame();
  co_await SyncCreditsToCloud();
  co_return true;
}

Task<bool> DataProvider::PurchaseCaptain(int) { co_return false; }
Task<bool> DataProvider::PurchaseHeckle(int) { co_return false; }
Task<bool> DataProvider::PurchaseBodykit(int) { co_return false; }

// What happened while the services could not be asked.

// One kind of item, with all that differs between the kinds.
template <class TRecord>
struct DataProvider::Purchases {
  using Records = std::vector<std::shared_ptr<TRecord>>;
  const char* noun;
  Records GameModel::*catalogue;
  Records GameModel::*outstanding;
  int TRecord::*price;
  Task<bool> (DataProvider::*purchase)(int);
  void (GameModel::*add)(int);
  void (GameModel::*remove)(int);
  int GameModel::*change;  // of the balance that pays for it
};

const DataProvider::Purchases<BodykitData>& DataProvider::BodykitPurchases() {
  static constexpr Purchases<BodykitData> purchases{
      "Bodykit", &GameModel::Bodykits, &GameModel::OutstandingBodykitTransactions, &BodykitData::bodykitCost,
      &DataProvider::PurchaseBodykitV2, &GameModel::AddBodykit, &GameModel::RemoveBodykit, &GameModel::CoinsChange};
  return purchases;
}
const DataProvider::Purchases<CaptainData>& DataProvider::CaptainPurchases() {
  static constexpr Purchases<CaptainData> purchases{
      "Captain", &GameModel::Captains, &GameModel::OutstandingCaptainTransactions, &CaptainData::captainCost,
      &DataProvider::PurchaseCaptainV2, &GameModel::AddExo, &GameModel::RemoveExo, &GameModel::CoinsChange};
  return purchases;
}
const DataProvider::Purchases<HeckleData>& DataProvider::HecklePurchases() {
  static constexpr Purchases<HeckleData> purchases{
      "Heckle", &GameModel::Heckles, &GameModel::OutstandingHeckleTransactions, &HeckleData::heckleCost,
      &DataProvider::PurchaseHeckleV2, &GameModel::AddHeckle, &GameModel::RemoveHeckle, &GameModel::CoinsChange};
  return purchases;
}
const DataProvider::Purchases<VariantData>& DataProvider::VariantPurchases() {
  static constexpr Purchases<VariantData> purchases{
      "Variant", &GameModel::Variants, &GameModel::OutstandingVariantTransactions, &VariantData::variantCredits,
      &DataProvider::PurchaseVariant, &GameModel::AddVariant, &GameModel::RemoveVariant, &GameModel::CreditsChange};
  return purchases;
}

// Each purchase is made anew. It charges the price once more, so the price also comes back into the pending change, which
// has it taken off already.
template <class TRecord>
Task<> DataProvider::ProcessOffline(Purchases<TRecord> kind) {
  GameModel& game = *_gameModel;
  const typename Purchases<TRecord>::Records bought = game.*kind.outstanding;
  typename Purchases<TRecord>::Records toRetry;
  for (const std::shared_ptr<TRecord>& record : bought) {
    const std::string name = kind.noun + (" " + std::to_string(record->index));
    log::Message("Purchasing " + name);
    const bool isBought = co_await (this->*kind.purchase)(record->index);
    if (isBought) {
      (game.*kind.catalogue).at(record->index)->isOwned = true;
      (game.*kind.add)(record->index);
      game.*kind.change += (*record).*kind.price;
    } else {
      log::Warning("FAILED: Purchasing " + name + ", will retry next time the game is run.");
      toRetry.push_back(record);
    }
  }
  game.*kind.outstanding = std::move(toRetry);
}

// Keeps what the balance still covers, in the order of the purchases, and takes back the rest. Gives what is left.
template <class TRecord>
Task<int64_t> DataProvider::ProcessOfflineConflicts(Purchases<TRecord> kind, int64_t runningTotal) {
  GameModel& game = *_gameModel;
  std::vector<int> toBuy;
  for (const std::shared_ptr<TRecord>& record : game.*kind.outstanding) {
    const int price = (*record).*kind.price;
    if (runningTotal - price < 0) {
      log::Message("Reverting purchase of " + std::string(kind.noun) + " " + std::to_string(record->index));
      (game.*kind.catalogue).at(record->index)->isOwned = false;
      (game.*kind.remove)(record->index);
    } else {
      runningTotal -= price;
      toBuy.push_back(record->index);
    }
  }
  (game.*kind.outstanding).clear();
  for (const int index : toBuy) {
    log::Message("Purchasing " + std::string(kind.noun) + " " + std::to_string(index));
    const bool isBought = co_await (this->*kind.purchase)(index);
    if (!isBought) continue;
    (game.*kind.catalogue).at(index)->isOwned = true;
    (game.*kind.add)(index);
  }
  co_return runningTotal;
}

Task<> DataProvider::ProcessOfflineTransactions() {
  GameModel& game = *_gameModel;
  const bool hasBalances = co_await SyncCurrencyFromCloud();
  if (!hasBalances) {
    // The balances here have the pending changes in them. They are settled from where they stood without.
    game.Coins -= game.CoinsChange;
    game.Credits -= game.CreditsChange;
  }
  virtualShopConfig = ReadShopConfig(Services::Current().remoteConfiguration->GetJson("SHOP_CONFIG", "{}"));
  log::Message("Processing offline transactions.");

  const bool creditsConflict = game.Credits + game.CreditsChange < 0;
  if (game.Coins + game.CoinsChange < 0) {
    log::Message("Offline transaction conflict!");
    int64_t coins = game.Coins;
    coins = co_await ProcessOfflineConflicts(BodykitPurchases(), coins);
    coins = co_await ProcessOfflineConflicts(CaptainPurchases(), coins);
    coins = co_await ProcessOfflineConflicts(HecklePurchases(), coins);
    game.Coins = coins;
    game.CoinsChange = 0;
  } else {
    log::Message("Offline coin transactions do not conflict.");
    co_await ProcessOffline(BodykitPurchases());
    co_await ProcessOffline(CaptainPurchases());
    co_await ProcessOffline(HecklePurchases());
    game.Coins += game.CoinsChange;
    game.CoinsChange = 0;
    co_await SyncCoinsToCloud();
  }

  if (creditsConflict) {
    log::Message("Offline transaction conflict!");
    const int64_t credits = co_await ProcessOfflineConflicts(VariantPurchases(), game.Credits);
    game.Credits = credits;
    game.CreditsChange = 0;
  } else {
    log::Message("Offline credits transactions do not conflict.");
    co_await ProcessOffline(VariantPurchases());
    game.Credits += game.CreditsChange;
    game.CreditsChange = 0;
    co_await SyncCreditsToCloud();
  }
  SaveGame();
  co_await CloudSave();
}

}  // namespace warfleet::data
