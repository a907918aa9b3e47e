#include "data/model/data_provider.h"
#include "engine/base/log.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

static constexpr int internetTimeoutInMs = 10000;

// Remote configuration.

Task<> DataProvider::ApplyRemoteConfig() {
  log::Message("ApplyRemoteSettings");
  IRemoteConfiguration& configuration = *Services::Current().remoteConfiguration;
  if (!_configFetched.IsLive()) {
    _configFetched = configuration.FetchCompleted().Subscribe([this](ConfigOrigin origin) { Apply(origin); });
  }
  co_await configuration.Fetch();
}

Task<> DataProvider::Apply(ConfigOrigin origin) {
  switch (origin) {
    case ConfigOrigin::Default: log::Message("===> config.Default"); co_return;
    case ConfigOrigin::Cached: log::Message("===> config.Cached"); co_return;
    case ConfigOrigin::Remote: log::Message("===> config.Remote"); break;
  }

  GetConfigValues();  // copies them to the game
  co_await SyncItemsCostV2();
  co_await SyncCurrencyFromCloud();

  const bool mustMigrate = !_gameModel->IsDoneMigration;  // an older game has no lists of purchases yet
  if (mustMigrate) {
    co_await SyncInventoryFromCloud();
    MigrateInventory();
  }
  SyncInventroyV2();  // marks the purchases as owned
  if (mustMigrate) {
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

// Copies the values of the remote configuration to the game, and saves it.
void DataProvider::GetConfigValues() {
  // Keeps the previous reward rules if the answer contains none: without rules, battles would earn nothing.
  std::map<std::string, int> gameConfigs = ReadGameConfig(FetchedJson("GAME_CONFIG"));
  if (!gameConfigs.empty()) _gameModel->GameConfigs = std::move(gameConfigs);

  virtualShopConfig = ReadShopConfig(FetchedJson("SHOP_CONFIG"));
  ecoConfig = ReadEcoConfig(FetchedJson("ECO_CONFIG"));
  _shop->SetPrices(*ecoConfig);

  std::vector<Arena> arenas = ReadPvPConfig(FetchedJson("PVP_CONFIG"));
  const bool hasArenas = arenas.size() > 1;  // the first entry is unused
  if (hasArenas) _gameModel->Arenas = std::move(arenas);
  _gameModel->QueueName = "wfqueuname";  // not configurable; the match servers spell it like this

  const PvPSystemRequirements requirements = ReadPvPRequirements(FetchedJson("PVP_REQUIREMENTS"));
  _gameModel->MinCPUCores = requirements.MinCPUCores;
  _gameModel->MinCPUFreq = requirements.MinCPUFreq;
  _gameModel->MaxLatency = requirements.MaxLatency;
  SaveGame();
}

Task<> DataProvider::FetchConfigs() {
  try {
    co_await Services::Current().remoteConfiguration->Fetch();
    GetConfigValues();  // copies them to the game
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

// Balances and purchases.

Completion<> DataProvider::RefreshEconomyConfiguration() {
  Completion<> done;
  done.Set();
  return done;
}

Task<bool> DataProvider::SyncInventoryFromCloud() {
  log::Message(
      "Problem getting Economy currency balances: there is no cloud service for purchases yet, so the ones on this "
      "device count.");
  co_return false;
}

// Adds all items that are marked as owned to the lists of purchases.
void DataProvider::MigrateInventory() {
  Shop::ForEachKind([&game = *_gameModel](const auto& goods) {
    const auto& catalogue = game.*goods.catalogue;
    for (size_t i = 0; i < catalogue.size(); ++i) {
      if (catalogue[i]->isOwned) (game.*goods.addOwned)(static_cast<int>(i));
    }
  });
}

// Marks all purchased items as owned. Loading a game has already dropped unknown ones, so the check of the bodykits is
// only a precaution. The number in its message is the index of the unknown bodykit.
void DataProvider::SyncInventroyV2() {
  for (const int index : _gameModel->GetExos()) _gameModel->Captains.at(index)->isOwned = true;
  for (const int index : _gameModel->GetHeckles()) _gameModel->Heckles.at(index)->isOwned = true;

  const int numOfBodykits = static_cast<int>(_gameModel->Bodykits.size());
  for (const int index : _gameModel->GetBodykits()) {
    const bool isInCatalogue = index >= 0 && index < numOfBodykits;
    if (!isInCatalogue) {
      log::Error("Not all bodykits could be loaded. " + std::to_string(index) + " Bodykits were loaded successfully.");
      break;
    }
    _gameModel->Bodykits[index]->isOwned = true;
  }

  for (const int index : _gameModel->GetVariants()) _gameModel->Variants.at(index)->isOwned = true;
}

// Prices.

Task<> DataProvider::SyncItemsCostV2() {
  co_await Scenes::Current().NextFrame();
  if (!ecoConfig) throw std::runtime_error("there are no prices yet");
  _shop->SetPrices(*ecoConfig);
  SaveGame();
}

Task<> DataProvider::SyncItemsCost() {
  const bool isOnline = co_await Services::Current().internet->IsReachable(internetTimeoutInMs);
  if (isOnline && Services::Current().authentication->IsSignedIn()) SaveGame();
}

Task<> DataProvider::SyncHecklesCost() { return SyncItemsCost(); }

}  // namespace warfleet::data
