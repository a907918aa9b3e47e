// Provides the player's data and the static content, and saves the game.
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
  // Loads the saved game, or creates and saves a new one. A damaged file is renamed and replaced by a new game. A file
  // that the system can't read at all is left alone, and the player gets a new game that is never saved.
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

  // Saves the game. Never throws: if the file can't be written, returns false and keeps the old file, and the next save
  // tries again. Also retries preferences that couldn't be written earlier, which include the player's coupons.
  bool SaveGame();
  void SaveAndReport();  // called when the game quits; also sends the balances to the service
  // Returns true if saving fails, but only once, so that the player isn't warned again and again.
  bool TakeSaveFailure();
  // Returns the new name of a damaged saved game that was replaced by a new game; empty if there is none. Later calls
  // return an empty string.
  std::string TakeDamagedFile() { return std::exchange(_fileSetAside, ""); }
  // Returns the name of an unreadable saved game, which is never overwritten, so the current game isn't saved; empty if
  // there is none. Later calls return an empty string.
  std::string TakeUnreadableFile() { return std::exchange(_fileInTheWay, ""); }
  // Deletes only the file. The game in memory stays, and the next save writes it again.
  void Reset() { _serializer.DeleteSavedGame(); }

  // There is no cloud service for saved games yet. Callers of CloudSave must also call SaveGame, because CloudSave only
  // writes the file on this device if the player has switched cloud saves off.
  Task<> CloudSave();
  Task<> CloudLoad();

  // Values that the operators of the online service can change. `ApplyRemoteConfig` requests and applies them.
  Task<> ApplyRemoteConfig();
  Task<> FetchConfigs();
  void GetConfigValues();
  std::string GetPVPVersion() const;
  bool RefreshPVPServerStatus();
  std::optional<VirtualShopConfig> virtualShopConfig;
  std::optional<EcoConfig> ecoConfig;
  bool pvpServerAvailable = false;

  // Synchronise balances and purchases with the online services. Return false if a service couldn't be reached.
  Completion<> RefreshEconomyConfiguration();
  Task<bool> SyncCurrencyFromCloud() { return _wallet->SyncCurrencyFromCloud(); }
  Task<bool> SyncInventoryFromCloud();
  Task<bool> SyncCoinsToCloud() { return _wallet->Push(Currency::Coins); }
  Task<bool> SyncCreditsToCloud() { return _wallet->Push(Currency::Credits); }
  Task<> ProcessOfflineTransactions() { return _shop->Settle(); }
  void MigrateInventory();
  void SyncInventroyV2();

  // SyncItemsCostV2 sets the shop's prices to those of the last configuration. The other two only save the game.
  Task<> SyncItemsCostV2();
  Task<> SyncItemsCost();
  Task<> SyncHecklesCost();

  // Buy at the prices in the service's price list. The shop screen uses Shop::Buy instead.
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
  // Left over from an earlier version of the shop. They don't buy anything.
  Task<bool> PurchaseCaptain(int) { co_return false; }
  Task<bool> PurchaseHeckle(int) { co_return false; }
  Task<bool> PurchaseBodykit(int) { co_return false; }

 private:
  void LoadSavedGame();  // leaves _gameModel null if the file can't be loaded
  void SetDamagedFileAside();
  void UnlockLootOfCompletedLevels();
  bool WriteSavedGame();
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
  bool _isSaved = true, _toldOfSaveTrouble = false;
  std::string _fileSetAside, _fileInTheWay;  // a damaged saved game that was renamed, and one that couldn't be replaced
};

using IDataProvider = DataProvider;

}  // namespace warfleet::data
