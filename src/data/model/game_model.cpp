/*
 * Holds the player's progress, possessions and choices in one model, and ties its fields to their
 * names in saved games. A new player starts with the shop's catalogue. After loading,
 * OnDeserializedMethod fills what older saves lack, and DropUnknownItems removes references that
 * no longer resolve. Unlocked items are stored as keys, with a parallel list of the new ones,
 * while purchases are indices into the shop's lists, so the two kinds are checked in different
 * ways. Won battles enter through AddCompletedLevel and AddCompletedSideQuest, which keep the
 * hardest difficulty per entry.
 */
#include "data/model/game_model.h"

#include "core/collections.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/fields.h"
#include "engine/ui/texts.h"

namespace warfleet::data {

std::string DisplayName(const std::string& playerName) {
  // The match is exact and case-sensitive, so "charlie" comes back unchanged.
  return playerName == DefaultPlayerName ? texts::Find("Common/FirstName") : playerName;
}

// freeCaptain is an index into Captains. The constructor puts it in _purchasedExos, so GetExos
// returns {0} for a new player.
static constexpr int coinsAtFirst = 50, freeCaptain = 0;

GameModel::GameModel()
    : Coins(coinsAtFirst),
      Captains(ShopCatalogue::Captains()),
      Heckles(ShopCatalogue::Heckles()),
      Bodykits(ShopCatalogue::Bodykits()),
      Variants(ShopCatalogue::Variants()),
      Arenas(ShopCatalogue::Arenas()),
      PlayerName(DefaultPlayerName),
      QueueName("wf-1vs1-queue"),
      GameConfigs(ShopCatalogue::GameConfigs()),
      Settings(std::make_shared<SettingsModel>()),
      Hotkeys(std::make_shared<HotkeysModel>()),
      _purchasedExos{freeCaptain} {
  constexpr int numOfListedItems = 15;  // nothing reads these lists, but they belong to the format of saved games
  // Both lists end up with the numbers 0 to 14.
  for (int i = 0; i < numOfListedItems; ++i) {
    CaptainExoList.push_back(i);
    HeckleList.push_back(i);
  }
}

// The delegated constructor runs first, so the catalogue, settings and hotkeys are in place before
// the body fills in the rest. The lists are copied directly instead of through AddUnlockedHull and
// its siblings, so nothing given here is marked as new.
GameModel::GameModel(std::shared_ptr<Loadout> playerLoadout, const std::vector<HullKey>& unlockedHulls,
                     const std::vector<BuildingKey>& unlockedBuildings, const std::vector<UnitKey>& unlockedUnits)
    : GameModel() {
  PlayerLoadout = std::move(playerLoadout);
  _unlockedHulls = unlockedHulls;
  _unlockedBuildings = unlockedBuildings;
  _unlockedUnits = unlockedUnits;
}

// The strings belong to the format of saved games, so a C++ field can be renamed freely as long as
// its string stays. Some strings have a leading underscore and others, such as "minCPUCores",
// don't; keep each as it is.
void GameModel::AddFields(Fields& fields) {
  fields.Add("_voyageNumber", VoyageNumber);
  fields.Add("_legNumber", LegNumber);
  fields.Add("_battleNumber", BattleNumber);
  fields.Add("_battlesWon", BattlesWon);
  fields.Add("_voyageInProgress", VoyageInProgress);
  fields.Add("_totalUpgrades", TotalUpgrades);
  fields.Add("_totalPerks", TotalPerks);
  fields.Add("_totalBuildables", TotalBuildables);
  fields.Add("_playerBounty", PlayerBounty);
  fields.Add("_playerLevel", PlayerLevel);
  fields.Add("_currentLuck", CurrentLuck);
  fields.Add("_baseLuck", BaseLuck);
  fields.Add("_extraDrones", ExtraDrones);
  fields.Add("_currentHP", CurrentHP);
  fields.Add("_maxHP", MaxHP);
  fields.Add("_credits", Credits);
  fields.Add("_coins", Coins);
  fields.Add("_totalVoyages", TotalVoyages);
  fields.Add("_battleWinScore", _battleWinScore);
  fields.Add("_captainExoList", CaptainExoList);
  fields.Add("_heckleList", HeckleList);
  fields.Add("_heckles", Heckles);
  fields.Add("_arenas", Arenas);
  fields.Add("_gameConfigs", GameConfigs);
  fields.Add("_captains", Captains);
  fields.Add("_bodykits", Bodykits);
  fields.Add("_variants", Variants);
  fields.Add("_outstandingHeckleTransactions", OutstandingHeckleTransactions);
  fields.Add("_outstandingCaptainTransactions", OutstandingCaptainTransactions);
  fields.Add("_outstandingBodykitTransactions", OutstandingBodykitTransactions);
  fields.Add("_outstandingVariantTransactions", OutstandingVariantTransactions);
  fields.Add("_creditsChange", CreditsChange);
  fields.Add("_coinsChange", CoinsChange);
  fields.Add("_hasSyncdShop", HasSyncdShop);
  fields.Add("_gameMap", GameMap);
  fields.Add("_queueName", QueueName);
  fields.Add("minCPUCores", MinCPUCores);
  fields.Add("minCPUFreq", MinCPUFreq);
  fields.Add("maxLatency", MaxLatency);
  fields.Add("_playerName", PlayerName);
  fields.Add("_purchasedExos", _purchasedExos);
  fields.Add("_purchasedHeckles", _purchasedHeckles);
  fields.Add("_purchasedBodykits", _purchasedBodykits);
  fields.Add("_purchasedVariants", _purchasedVariants);
  fields.Add("_isDoneMigration", IsDoneMigration);
  fields.Add("_hasAttemptedTutorial", HasAttemptedTutorial);
  fields.Add("_playerLoadout", PlayerLoadout);
  fields.Add("_lastBattleResult", LastBattleResult);
  fields.Add("_unlockedHulls", _unlockedHulls);
  fields.Add("_unlockedBuildings", _unlockedBuildings);
  fields.Add("_unlockedUnits", _unlockedUnits);
  fields.Add("_completedLevels", _completedLevels);
  // Side quests are saved twice, as entries with a difficulty and as bare ids.
  // AddCompletedSideQuest updates both.
  fields.Add("_completedSideQuests", _completedSideQuests);
  fields.Add("_completedSideQuestIDs", _completedSideQuestIDs);
  fields.Add("_lifetimeDestructionScore", LifetimeDestructionScore);
  fields.Add("_bestDestructionScore", BestDestructionScore);
  fields.Add("_settings", Settings);
  fields.Add("_selectedLevel", _selectedLevel);
  fields.Add("_selectedPvPLevel", _selectedPvPLevel);
  fields.Add("_selectedSideQuestID", _selectedSideQuestID);
  fields.Add("_skirmish", Skirmish);
  fields.Add("_coinBattle", CoinBattle);
  fields.Add("_hotkeys", Hotkeys);
  fields.Add("_version", Version);
  fields.Add("ID_Bodykit_AIbot", ID_Bodykit_AIbot);
  fields.Add("NewHulls", NewHulls);
  fields.Add("NewBuildings", NewBuildings);
  fields.Add("NewUnits", NewUnits);
}

// Adds data that games saved by earlier versions lack.
void GameModel::OnDeserializedMethod() {
  // The constructor that takes a Blank leaves Settings and Hotkeys null, so they stay null if the
  // save has no such entry.
  if (!Settings) Settings = std::make_shared<SettingsModel>();
  // Levels count from 1, so 0 doesn't name one and becomes -1, the mark for "nothing selected".
  if (_selectedLevel == 0) _selectedLevel = UNSET_SELECTED_LEVEL;
  if (!Hotkeys) Hotkeys = std::make_shared<HotkeysModel>();
  // Set unconditionally once the gaps are filled, so a loaded game carries 2 whatever number it
  // was saved with.
  Version = ModelVersion::RemovedShowHelpLabel;
}

// Counts from 1, unlike the two setters below, which count from 0. UNSET_SELECTED_LEVEL can't be
// restored this way: -1 is clamped to 1.
void GameModel::SetSelectedLevel(int level) { _selectedLevel = std::clamp(level, 1, StaticData::NUM_OF_LEVELS); }
void GameModel::SetSelectedPvPLevel(int level) {
  _selectedPvPLevel = std::clamp(level, 0, StaticData::NUM_OF_PvPLEVELS - 1);
}
void GameModel::SetSelectedSideQuestID(int id) {
  _selectedSideQuestID = std::clamp(id, 0, StaticData::NUM_OF_SIDEQUESTS - 1);
}

// Adds the key to both lists or to neither. The test looks only at the unlocked list, so an item
// whose "new" mark has been removed doesn't get it back when it is unlocked again.
template <class TKey>
static void Unlock(std::vector<TKey>& unlocked, NewItems<TKey>& newItems, const TKey& key) {
  if (Contains(unlocked, key)) return;
  unlocked.push_back(key);
  newItems.AddItem(key);
}

void GameModel::AddUnlockedHull(const HullKey& hull) { Unlock(_unlockedHulls, NewHulls, hull); }
void GameModel::AddUnlockedBuilding(const BuildingKey& building) { Unlock(_unlockedBuildings, NewBuildings, building); }
void GameModel::AddUnlockedUnit(const UnitKey& unit) { Unlock(_unlockedUnits, NewUnits, unit); }

// Returns a filtered copy in the order of unlocking, which is empty if nothing in the category is
// unlocked. Changing the copy doesn't change the model.
std::vector<BuildingKey> GameModel::GetUnlockedBuildings(BuildingCategory buildingCategory) const {
  std::vector<BuildingKey> found;
  std::copy_if(_unlockedBuildings.begin(), _unlockedBuildings.end(), std::back_inserter(found),
               [&](const BuildingKey& key) { return key.GetBuildingCategory() == buildingCategory; });
  return found;
}

std::vector<UnitKey> GameModel::GetUnlockedUnits(UnitCategory unitCategory) const {
  std::vector<UnitKey> found;
  std::copy_if(_unlockedUnits.begin(), _unlockedUnits.end(), std::back_inserter(found),
               [&](const UnitKey& key) { return key.GetUnitCategory() == unitCategory; });
  return found;
}

bool GameModel::IsHullUnlocked(const HullKey& hullKey) const { return Contains(_unlockedHulls, hullKey); }
bool GameModel::IsBuildingUnlocked(const BuildingKey& buildingKey) const {
  return Contains(_unlockedBuildings, buildingKey);
}
bool GameModel::IsUnitUnlocked(const UnitKey& unitKey) const { return Contains(_unlockedUnits, unitKey); }

// Removes unknown keys from an unlocked list and from its list of new items, so that no item stays
// marked as new after it has left the game.
template <class TKey>
static void KeepOnly(const std::vector<TKey>& known, std::vector<TKey>& unlocked, NewItems<TKey>& newItems) {
  const auto isUnknown = [&](const TKey& key) { return !Contains(known, key); };
  std::erase_if(unlocked, isUnknown);
  // Loops over a copy, because RemoveItem changes the list that is being read.
  for (const TKey& key : std::vector(newItems.Items().Items())) {
    if (isUnknown(key)) newItems.RemoveItem(key);
  }
}

// Keeps the indices from 0 to size - 1. With three records, {0, 2, 3, -1} becomes {0, 2}. Only the
// position is tested, not the record stored there.
template <class TRecord>
static void KeepValid(std::vector<int>& indices, const std::vector<std::shared_ptr<TRecord>>& records) {
  const int size = static_cast<int>(records.size());
  std::erase_if(indices, [&](int index) { return index < 0 || index >= size; });
}

// Call this once the shop's lists are filled: purchases are checked against their current sizes,
// and an empty list would drop every purchase of its kind.
void GameModel::DropUnknownItems() {
  const std::vector<HullKey> hulls = StaticPrefabKeys::Hulls::AllKeys();
  KeepOnly(hulls, _unlockedHulls, NewHulls);
  KeepOnly(StaticPrefabKeys::Buildings::AllKeys(), _unlockedBuildings, NewBuildings);
  KeepOnly(StaticPrefabKeys::Units::AllKeys(), _unlockedUnits, NewUnits);

  KeepValid(_purchasedExos, Captains);
  KeepValid(_purchasedHeckles, Heckles);
  KeepValid(_purchasedBodykits, Bodykits);
  KeepValid(_purchasedVariants, Variants);

  if (PlayerLoadout) {
    Loadout& loadout = *PlayerLoadout;
    // The loadout checks its own keys. Its indices are checked here, because the sizes of the
    // shop's lists are known to the model.
    loadout.DropUnknownItems();
    if (loadout.CurrentHeckles) KeepValid(*loadout.CurrentHeckles, Heckles);
    if (loadout.SelectedVariants) KeepValid(*loadout.SelectedVariants, Variants);
    // With four bodykits, 3 stays and 4 becomes -1, which is not an index.
    if (loadout.SelectedBodykit >= static_cast<int>(Bodykits.size())) loadout.SelectedBodykit = -1;
  }

  if (Skirmish) {
    // A skirmish needs both hulls, so one unknown hull discards the whole setup instead of
    // replacing a part of it.
    const bool areHullsKnown = Contains(hulls, Skirmish->PlayerCruiser) && Contains(hulls, Skirmish->AICruiser);
    if (!areHullsKnown) Skirmish.reset();
  }
}

// Relies on levels being numbered from 1 and first won in order, since an entry is found by its
// position. With three levels completed, level 4 is appended at index 3, while level 2 updates
// index 1. A LevelNum of 0 makes at() throw std::out_of_range.
void GameModel::AddCompletedLevel(const CompletedLevel& completedLevel) {
  if (NumOfLevelsCompleted() < completedLevel.LevelNum) {
    _completedLevels.push_back(completedLevel);
  } else {
    Difficulty& hardest = _completedLevels.at(completedLevel.LevelNum - 1).HardestDifficulty;
    // Winning again on an easier difficulty changes nothing. This needs the values of Difficulty
    // to rise with the difficulty.
    hardest = std::max(hardest, completedLevel.HardestDifficulty);
  }
}

// LevelNum holds the side quest's id here. Side quests can be won in any order, so the entry is
// searched by id instead of by position.
void GameModel::AddCompletedSideQuest(const CompletedLevel& completedSideQuest) {
  const int id = completedSideQuest.LevelNum;
  // Must come before the loop, which returns early when the side quest already has an entry.
  AddOnce(_completedSideQuestIDs, id);
  for (CompletedLevel& known : _completedSideQuests) {
    if (known.LevelNum != id) continue;
    known.HardestDifficulty = std::max(known.HardestDifficulty, completedSideQuest.HardestDifficulty);
    return;
  }
  // Reached only if no entry has this id, which keeps one entry per side quest.
  _completedSideQuests.push_back(completedSideQuest);
}

// Reads the list of ids, whereas NumOfSideQuestsCompleted counts the entries, so code that changes
// one list must change the other.
bool GameModel::IsSideQuestCompleted(int sideQuestID) const { return Contains(_completedSideQuestIDs, sideQuestID); }

std::map<std::string, GameModel::AnalyticsValue> GameModel::Analytics(std::string gameModeString, std::string type,
                                                                      bool lastSkirmishResult) const {
  // A missing setting, battle or skirmish is reported as 0 or false, so a false
  // "lastCampaign_Result" means either a defeat or no battle yet. "selectedLevel" is -1 while
  // nothing is selected.
  return {
      {"gameMode", std::move(gameModeString)},
      {"Analytics_Type", std::move(type)},
      {"selectedLevel", _selectedLevel},
      {"campaign_Difficulty", Settings ? static_cast<int>(Settings->AIDifficulty) : 0},
      {"lastCampaign_Level", LastBattleResult ? LastBattleResult->LevelNum : 0},
      {"lastCampaign_Result", LastBattleResult && LastBattleResult->WasVictory},
      {"lastSkirmish_Result", lastSkirmishResult},
      {"lastSkirmish_Difficulty", Skirmish ? static_cast<int>(Skirmish->Difficulty) : 0},
      {"LifetimeDestructionScore", LifetimeDestructionScore},
      {"BestDestructionScore", BestDestructionScore},
      {"HasAttemptedTutorial", HasAttemptedTutorial},
  };
}

// The lists are compared in order: the same hulls unlocked in a different sequence make two models
// unequal. Completed side quests, destruction scores and the player's name take no part.
bool GameModel::operator==(const GameModel& other) const {
  return HasAttemptedTutorial == other.HasAttemptedTutorial && _selectedLevel == other._selectedLevel &&
         SmartEquals(PlayerLoadout, other.PlayerLoadout) && LastBattleResult == other.LastBattleResult &&
         SmartEquals(Settings, other.Settings) && SmartEquals(Hotkeys, other.Hotkeys) && Skirmish == other.Skirmish &&
         NewHulls == other.NewHulls && NewBuildings == other.NewBuildings && NewUnits == other.NewUnits &&
         _unlockedHulls == other._unlockedHulls && _unlockedBuildings == other._unlockedBuildings &&
         _unlockedUnits == other._unlockedUnits && _completedLevels == other._completedLevels;
}

}  // namespace warfleet::data
