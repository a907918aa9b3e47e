// The one way to the player's state, to the static content, and to saving.
#pragma once

#include <memory>
#include <optional>

#include "core/services.h"
#include "data/content/static_data.h"
#include "data/model/game_model.h"
#include "data/model/remote_config.h"
#include "data/model/save_file.h"
#include "data/model/shop.h"
#include "engine/base/task.h"

namespace warfleet::data {

class DataProvider : public TaskOwner {
 public:
  // Loads the saved game, or saves a new one at once. A damaged file is set aside and the game begins anew. One that
  // cannot be read at all is left alone: the player plays on, and nothing is kept.
  DataProvider(std::shared_ptr<const StaticData> staticData, Serializer serializer);
  ~DataProvider() override;

  GameModel& GetGameModel() const { return *_gameModel; }
  const StaticData& GetStaticData() const { return *_staticData; }
  ISettingsManager& GetSettingsManager() const { return *_settingsManager; }
  const LockedInformation& LockedInfo() const { return *_lockedInfo; }
  const std::vector<Level>& Levels() const { return _staticData->Levels(); }
  const std::vector<SideQuestData>& SideQuests() const { return _staticData->SideQuests(); }
  const std::map<Map, PvPLevel>& PvPLevels() const { return _staticData->PvPLevels(); }
  const Level& GetLevel(int levelNum) const { return Levels().at(levelNum - 1); }
  const SideQuestData& GetSideQuest(int sideQuestID) const { return SideQuests().at(sideQuestID); }
  const PvPLevel& GetPvPLevel(Map map) const { return PvPLevels().at(map); }

  Wallet& GetWallet() const { return *_wallet; }
  Shop& GetShop() const { return *_shop; }

  // Stops nobody. False: the file cannot be written; the old one is then still there, and the next save tries again.
  // With it go the preferences that could not be written when they were set: the player's coupons are among them.
  bool SaveGame();
  void SaveAndReport();  // when the game ends: also to the services
  // True once, while saving fails: for whoever tells the player.
  bool TakeSaveTrouble();
  // Once, after a start with a new game in place of a damaged one: the name of the file that was kept. Else empty.
  std::string TakeDamagedFile() { return std::exchange(_damagedFile, ""); }
  // Once, when the old game can't be read and stays as it is, so that this one is not kept: the file's name. Else
  // empty.
  std::string TakeKeptFile() { return std::exchange(_keptFile, ""); }
  // Deletes the file only: the next save writes the game as it is.
  void Reset() { _serializer.DeleteSavedGame(); }

  // There is no service that keeps games. Without one, only players who have switched it off get a file from CloudSave:
  // do not take it for SaveGame.
  Task<> CloudSave();
  Task<> CloudLoad();

  // The operators' values. `ApplyRemoteConfig` asks for them and applies them when the answer comes.
  Task<> ApplyRemoteConfig();
  Task<> FetchConfigs();
  void GetConfigValues();
  std::string GetPVPVersion() const;
  bool RefreshPVPServerStatus();
  std::optional<VirtualShopConfig> virtualShopConfig;
  std::optional<EcoConfig> ecoConfig;
  bool pvpServerAvailable = false;

  // Balances and possessions, between the game and the services. False: the service could not be asked.
  Completion<> RefreshEconomyConfiguration();
  Task<bool> SyncCurrencyFromCloud() { return _wallet->SyncCurrencyFromCloud(); }
  Task<bool> SyncInventoryFromCloud();
  Task<bool> SyncCoinsToCloud() { return _wallet->Push(Currency::Coins); }
  Task<bool> SyncCreditsToCloud() { return _wallet->Push(Currency::Credits); }
  Task<> ProcessOfflineTransactions() { return _shop->Settle(); }
  void MigrateInventory();
  void SyncInventroyV2();

  // The shop's prices, from the last configuration.
  Task<> SyncItemsCostV2();
  Task<> SyncItemsCost();
  Task<> SyncHecklesCost();

  // At the prices of the service's list. The shop itself sells with Shop::Buy.
  Task<bool> PurchaseCaptainV2(int index) {
    return _shop->BuyFromList(Shop::Captains(), index, Currency::Coins, &CaptainData::captainCost);
  }
  Task<bool> PurchaseHeckleV2(int index) {
    return _shop->BuyFromList(Shop::Heckles(), index, Currency::Coins, &HeckleData::heckleCost);
  }
  Task<bool> PurchaseBodykitV2(int index) {
    return _shop->BuyFromList(Shop::Bodykits(), index, Currency::Coins, &BodykitData::bodykitCost);
  }
  Task<bool> PurchaseVariant(int index) {
    return _shop->BuyFromList(Shop::Variants(), index, Currency::Credits, &VariantData::variantCredits);
  }
  // Of an earlier shop: nothing is bought.
  Task<bool> PurchaseCaptain(int) { co_return false; }
  Task<bool> PurchaseHeckle(int) { co_return false; }
  Task<bool> PurchaseBodykit(int) { co_return false; }

 private:
  void ReplayLoot();
  Task<> Apply(ConfigOrigin origin);

  const std::shared_ptr<const StaticData> _staticData;
  const Serializer _serializer;
  std::shared_ptr<GameModel> _gameModel;
  std::unique_ptr<ISettingsManager> _settingsManager;
  std::unique_ptr<LockedInformation> _lockedInfo;
  std::unique_ptr<Wallet> _wallet;
  std::unique_ptr<Shop> _shop;
  Subscription _configFetched;
  bool _mayReplaceFile = true;
  bool _isSavingFailing = false, _toldOfSaveTrouble = false;
  std::string _damagedFile, _keptFile;
};

using IDataProvider = DataProvider;

}  // namespace warfleet::data
