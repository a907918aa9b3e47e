// Everything that the game remembers about the player.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "data/content/levels.h"
#include "data/model/hotkeys_model.h"
#include "data/model/loadout.h"
#include "data/model/records.h"
#include "data/model/settings.h"

namespace warfleet::data {

// Name of players who haven't chosen one. DisplayName translates it, and returns any other name unchanged.
constexpr const char* DefaultPlayerName = "Charlie";
std::string DisplayName(const std::string& playerName);

// The game uses a single model from start to end. Any code may change it, but must then call DataProvider::SaveGame:
// the model never saves itself. Plain values are public fields; values with invariants have accessors.
class GameModel {
 public:
  static constexpr int UNSET_SELECTED_LEVEL = -1;
  struct ModelVersion {
    static constexpr int PreShowHelpLabel = 0, WithShowHelpLabel = 1, RemovedShowHelpLabel = 2;
  };

  GameModel();  // with the shop's full catalogue, but no loadout yet
  explicit GameModel(const Blank&) {}
  GameModel(std::shared_ptr<Loadout> playerLoadout, const std::vector<HullKey>& unlockedHulls,
            const std::vector<BuildingKey>& unlockedBuildings, const std::vector<UnitKey>& unlockedUnits);
  GameModel(const GameModel&) = delete;
  GameModel& operator=(const GameModel&) = delete;

  // Balances. CoinsChange and CreditsChange are the changes that haven't been sent to the online service yet.
  int64_t Coins = 0;
  int64_t Credits = 0;
  int CoinsChange = 0;
  int CreditsChange = 0;

  // The shop's items, each stored at its own index, and the purchases that aren't settled with the online service yet.
  std::vector<std::shared_ptr<CaptainData>> Captains, OutstandingCaptainTransactions;
  std::vector<std::shared_ptr<HeckleData>> Heckles, OutstandingHeckleTransactions;
  std::vector<std::shared_ptr<BodykitData>> Bodykits, OutstandingBodykitTransactions;
  std::vector<std::shared_ptr<VariantData>> Variants, OutstandingVariantTransactions;
  bool HasSyncdShop = false;
  bool IsDoneMigration = false;

  // Online matches. The first entry of Arenas is unused. The online service can close the last arenas by sending a
  // shorter list.
  std::vector<Arena> Arenas;
  int NumOfOpenArenas() const { return std::clamp(static_cast<int>(Arenas.size()) - 1, 1, NumOfArenas); }
  const Arena& ArenaOf(Map map) const { return Arenas.at(static_cast<size_t>(map) + 1); }
  std::string PlayerName;
  std::string QueueName;
  int GameMap = 0;
  int MinCPUCores = 0, MinCPUFreq = 0, MaxLatency = 0;
  float BattleWinScore() const { return _battleWinScore; }
  void SetBattleWinScore(float score) { _battleWinScore = std::max(score, 0.0f); }

  // Parameters of RewardRules, such as "scoredivider" and "coin1threshold".
  std::map<std::string, int> GameConfigs;

  int64_t LifetimeDestructionScore = 0;
  int64_t BestDestructionScore = 0;
  bool HasAttemptedTutorial = false;
  std::optional<BattleResult> LastBattleResult;
  bool FirstNonTutorialBattle() const { return HasAttemptedTutorial && !LastBattleResult && _completedLevels.empty(); }

  std::shared_ptr<Loadout> PlayerLoadout;
  std::shared_ptr<SettingsModel> Settings;
  std::shared_ptr<HotkeysModel> Hotkeys;
  std::optional<SkirmishModel> Skirmish;
  std::optional<CoinBattleModel> CoinBattle;
  int ID_Bodykit_AIbot = -1;  // bodykit of the opponent's cruiser; -1: none

  // The selection for the next battle. The setters clamp it to the levels and side quests that exist.
  int SelectedLevel() const { return _selectedLevel; }
  void SetSelectedLevel(int level);
  int SelectedPvPLevel() const { return _selectedPvPLevel; }
  void SetSelectedPvPLevel(int level);
  int SelectedSideQuestID() const { return _selectedSideQuestID; }
  void SetSelectedSideQuestID(int id);

  const std::vector<HullKey>& UnlockedHulls() const { return _unlockedHulls; }
  const std::vector<BuildingKey>& UnlockedBuildings() const { return _unlockedBuildings; }
  const std::vector<UnitKey>& UnlockedUnits() const { return _unlockedUnits; }
  NewItems<HullKey> NewHulls;
  NewItems<BuildingKey> NewBuildings;
  NewItems<UnitKey> NewUnits;
  // Unlock an item and mark it as new. Do nothing if it is already unlocked.
  void AddUnlockedHull(const HullKey& hull);
  void AddUnlockedBuilding(const BuildingKey& building);
  void AddUnlockedUnit(const UnitKey& unit);
  std::vector<BuildingKey> GetUnlockedBuildings(BuildingCategory buildingCategory) const;
  std::vector<UnitKey> GetUnlockedUnits(UnitCategory unitCategory) const;
  bool IsHullUnlocked(const HullKey& hullKey) const;
  bool IsBuildingUnlocked(const BuildingKey& buildingKey) const;
  bool IsUnitUnlocked(const UnitKey& unitKey) const;
  // Removes all items that this version of the game doesn't have, wherever a saved game may refer to them.
  void DropUnknownItems();

  // Level n is at index n - 1; side quests are in the order in which they were first won. Each entry stores the hardest
  // difficulty at which the player has won.
  const std::vector<CompletedLevel>& CompletedLevels() const { return _completedLevels; }
  const std::vector<CompletedLevel>& CompletedSideQuests() const { return _completedSideQuests; }
  int NumOfLevelsCompleted() const { return static_cast<int>(_completedLevels.size()); }
  int NumOfSideQuestsCompleted() const { return static_cast<int>(_completedSideQuests.size()); }
  void AddCompletedLevel(const CompletedLevel& completedLevel);
  void AddCompletedSideQuest(const CompletedLevel& completedSideQuest);
  bool IsSideQuestCompleted(int sideQuestID) const;

  // Purchased items, identified by their index in the shop.
  void AddExo(int index) { AddOnce(_purchasedExos, index); }
  void AddHeckle(int index) { AddOnce(_purchasedHeckles, index); }
  void AddBodykit(int index) { AddOnce(_purchasedBodykits, index); }
  void AddVariant(int index) { AddOnce(_purchasedVariants, index); }
  void RemoveExo(int id) { std::erase(_purchasedExos, id); }
  void RemoveHeckle(int id) { std::erase(_purchasedHeckles, id); }
  void RemoveBodykit(int id) { std::erase(_purchasedBodykits, id); }
  void RemoveVariant(int id) { std::erase(_purchasedVariants, id); }
  const std::vector<int>& GetExos() const { return _purchasedExos; }
  const std::vector<int>& GetHeckles() const { return _purchasedHeckles; }
  const std::vector<int>& GetBodykits() const { return _purchasedBodykits; }
  const std::vector<int>& GetVariants() const { return _purchasedVariants; }

  using AnalyticsValue = std::variant<bool, int, int64_t, std::string>;
  std::map<std::string, AnalyticsValue> Analytics(std::string gameModeString, std::string type,
                                                  bool lastSkirmishResult) const;

  int Version = ModelVersion::PreShowHelpLabel;

  // Saved, but not used yet.
  int VoyageNumber = 0, LegNumber = 0, BattleNumber = 0, BattlesWon = 0;
  bool VoyageInProgress = false;
  int TotalUpgrades = 0, TotalPerks = 0, TotalBuildables = 0, PlayerBounty = 0, PlayerLevel = 0, CurrentLuck = 0,
      BaseLuck = 0, ExtraDrones = 0, CurrentHP = 0, MaxHP = 0, TotalVoyages = 0;
  std::vector<int> CaptainExoList, HeckleList;

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.GameModel";
  void AddFields(Fields& fields);
  void OnDeserializedMethod();
  // Compares progress, equipment and settings. Ignores money and the shop's items.
  bool operator==(const GameModel& other) const;

 private:
  static void AddOnce(std::vector<int>& indices, int index) {
    if (std::find(indices.begin(), indices.end(), index) == indices.end()) indices.push_back(index);
  }

  float _battleWinScore = 0;
  int _selectedLevel = UNSET_SELECTED_LEVEL;
  int _selectedPvPLevel = 0;
  int _selectedSideQuestID = 0;
  std::vector<int> _purchasedExos, _purchasedHeckles, _purchasedBodykits, _purchasedVariants;
  std::vector<HullKey> _unlockedHulls;
  std::vector<BuildingKey> _unlockedBuildings;
  std::vector<UnitKey> _unlockedUnits;
  std::vector<CompletedLevel> _completedLevels;
  std::vector<CompletedLevel> _completedSideQuests;
  std::vector<int> _completedSideQuestIDs;
};

using IGameModel = GameModel;

// Initial values for a new player: the shop's items, the arenas, and the parameters of the rewards.
struct ShopCatalogue {
  static std::vector<std::shared_ptr<HeckleData>> Heckles();
  static std::vector<std::shared_ptr<CaptainData>> Captains();
  static std::vector<std::shared_ptr<BodykitData>> Bodykits();
  static std::vector<std::shared_ptr<VariantData>> Variants();
  static std::vector<Arena> Arenas();
  static std::map<std::string, int> GameConfigs();
};

}  // namespace warfleet::data
