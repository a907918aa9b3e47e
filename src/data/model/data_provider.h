// The one way to the player's state, to the static content, and to saving.
#pragma once

#include <memory>
#include <optional>

#include "data/content/static_data.h"
#include "data/model/game_model.h"
#include "data/model/remote_config.h"
#include "data/model/save_file.h"
#include "engine/services.h"
#include "engine/task.h"

namespace warfleet::data {

class DataProvider : public TaskOwner {
 public:
  // Loads the saved game, or saves a new one at once. A damaged file is set aside and the game begins anew.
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

  // Throws when the file cannot be written; the old one is then still there.
  void SaveGame();
  // Deletes the file only: the next save writes the game as it is.
  void Reset() { _serializer.DeleteSavedGame(); }

  // There is no service that keeps games. Without one, only players who have switched it off get a file from CloudSave: do
  // not take it for SaveGame.
  Task<> CloudSave();
  Task<> CloudLoad();

  // The operators' values. `ApplyRemoteConfig` asks for them; they are applied when the answer comes.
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
  Task<bool> SyncCurrencyFromCloud();
  Task<bool> SyncInventoryFromCloud();
  Task<bool> SyncCoinsToCloud();
  Task<bool> SyncCreditsToCloud();
  // Tells the services of money that was earned and saved already. Without them it is remembered for later.
  Task<> ReportEarnings(int coins, int credits);
  void MigrateInventory();
  void SyncInventroyV2();

  // The shop's prices, from the last configuration.
  Task<> SyncItemsCostV2();
  Task<> SyncItemsCost();
  Task<> SyncHecklesCost();

  // Charge the price and save. Whether the player can pay is for the caller to ask, and the item for the caller to hand over.
  Task<bool> PurchaseCaptainV2(int index);
  Task<bool> PurchaseHeckleV2(int index);
  Task<bool> PurchaseBodykitV2(int index);
  Task<bool> PurchaseVariant(int index);
  // Of an earlier shop: nothing is bought.
  Task<bool> PurchaseCaptain(int index);
  Task<bool> PurchaseHeckle(int index);
  Task<bool> PurchaseBodykit(int index);

  // Settles what was bought and earned without the services: what the balance does not cover is taken back.
  Task<> ProcessOfflineTransactions();

 private:
  template <class TRecord>
  struct Purchases;
  static const Purchases<CaptainData>& CaptainPurchases();
  static const Purchases<HeckleData>& HecklePurchases();
  static const Purchases<BodykitData>& BodykitPurchases();
  static const Purchases<VariantData>& VariantPurchases();

  void ReplayLoot();
  Task<> Apply(ConfigOrigin origin);
  Task<bool> Push(std::string currencyId, int64_t balance);
  template <class TRecord>
  void SetPrices(int category, const std::vector<std::shared_ptr<TRecord>>& records, std::string PriceConfig::*text, int TRecord::*price);
  template <class TRecord>
  Task<> ProcessOffline(Purchases<TRecord> purchases);
  template <class TRecord>
  Task<int64_t> ProcessOfflineConflicts(Purchases<TRecord> purchases, int64_t runningTotal);

  const std::shared_ptr<const StaticData> _staticData;
  const Serializer _serializer;
  std::shared_ptr<GameModel> _gameModel;
  std::unique_ptr<ISettingsManager> _settingsManager;
  std::unique_ptr<LockedInformation> _lockedInfo;
  Subscription _configFetched;
};

using IDataProvider = DataProvider;

}  // namespace warfleet::data
