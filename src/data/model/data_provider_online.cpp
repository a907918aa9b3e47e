#include "data/model/data_provider.h"
#include "data/model/economy.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

static constexpr int internetTimeoutInMs = 10000;

Task<> DataProvider::ApplyRemoteConfig() {
  log::Message("ApplyRemoteSettings");
  IRemoteConfiguration& configuration = *Services::Current().remoteConfiguration;
  if (!_configFetched.IsLive()) {
    _configFetched = configuration.FetchCompleted().Subscribe([this](ConfigOrigin origin) { Apply(origin); });
  }
  co_await configuration.Fetch();
}

Task<> DataProvider::Apply(ConfigOrigin origin) {
  log::Message("===> config." + NameOf(origin));
  if (origin != ConfigOrigin::Remote) co_return;

  GetConfigValues();  // copies the values to the game
  co_await SyncItemsCostV2();
  co_await SyncCurrencyFromCloud();

  SyncInventroyV2();
  if (!_gameModel->IsDoneMigration) {
    co_await SyncInventoryFromCloud();
    MigrateInventory();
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

// Keeps the previous rules if the configuration has none, because battles earn nothing without rules.
static void SetRewardRules(GameModel& game, const GameConfig& rules) {
  if (!rules.empty()) game.GameConfigs = rules;
}

static void SetArenas(GameModel& game, const PvPConfig& arenas) {
  const bool hasArenas = arenas.size() > 1;  // the first entry is unused
  if (hasArenas) game.Arenas = arenas;
}

static void SetRequirements(GameModel& game, const PvPSystemRequirements& requirements) {
  game.MinCPUCores = requirements.MinCPUCores;
  game.MinCPUFreq = requirements.MinCPUFreq;
  game.MaxLatency = requirements.MaxLatency;
}

// Copies the values of the remote configuration to the game, and saves it.
void DataProvider::GetConfigValues() {
  SetRewardRules(*_gameModel, ReadGameConfig(FetchedJson("GAME_CONFIG")));
  virtualShopConfig = ReadShopConfig(FetchedJson("SHOP_CONFIG"));
  ecoConfig = ReadEcoConfig(FetchedJson("ECO_CONFIG"));
  _shop->SetPrices(*ecoConfig);
  SetArenas(*_gameModel, ReadPvPConfig(FetchedJson("PVP_CONFIG")));
  _gameModel->QueueName = "wfqueuname";  // can't be configured; the match servers use this spelling
  SetRequirements(*_gameModel, ReadPvPRequirements(FetchedJson("PVP_REQUIREMENTS")));
  SaveGame();
}

Task<> DataProvider::FetchConfigs() {
  try {
    co_await Services::Current().remoteConfiguration->Fetch();
    GetConfigValues();  // copies the values to the game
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

Completion<> DataProvider::RefreshEconomyConfiguration() {
  Completion<> done;
  done.Set();
  return done;
}

Task<bool> DataProvider::SyncInventoryFromCloud() {
  log::Message(std::string(EconomyManager::Problem) +
               " there is no cloud service for purchases yet, so the ones on this device count.");
  co_return false;
}

// Adds all items that are marked as owned to the lists of purchases.
void DataProvider::MigrateInventory() {
  Shop::ForEachKind([&game = *_gameModel](const auto& goods) {
    for (const auto& record : game.*goods.catalogue) {
      if (record->isOwned) goods.GiveToPlayer(game, record->index);
    }
  });
}

// Stops at the first bodykit that this version doesn't know. The number in the message is the index of that bodykit.
static void MarkBodykitsAsOwned(GameModel& game) {
  for (const int index : game.GetBodykits()) {
    if (!Shop::Bodykits().Exists(game, index))
      return log::Error("Not all bodykits could be loaded. " + std::to_string(index) +
                        " Bodykits were loaded successfully.");
    game.Bodykits[index]->isOwned = true;
  }
}

// Marks all purchased items as owned.
void DataProvider::SyncInventroyV2() {
  for (const int index : _gameModel->GetExos()) _gameModel->Captains.at(index)->isOwned = true;
  for (const int index : _gameModel->GetHeckles()) _gameModel->Heckles.at(index)->isOwned = true;
  MarkBodykitsAsOwned(*_gameModel);
  for (const int index : _gameModel->GetVariants()) _gameModel->Variants.at(index)->isOwned = true;
}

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
