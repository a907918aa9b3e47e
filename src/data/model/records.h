// The small records that make up the saved game.
#pragma once

#include <string>

#include "core/observable.h"
#include "data/content/game_kinds.h"
#include "data/content/prefab_keys.h"
#include "data/content/strategies.h"

namespace warfleet::data {

// Items that the shop sells. An item's index is its position in the game model's list, and the number in its template's
// name. Purchases that haven't been reported to the online service yet are stored as copies of these records.
struct CaptainData {
  std::string nameStringKeyBase = "CaptainExo000";  // also the name of the captain's template
  std::string descriptionKeyBase = "CaptainDescription000";
  int captainCost = 0;
  bool isOwned = false;
  int index = 0;

  static constexpr std::string_view SavedName = "Warfleet.UI.ScreensScene.ShopScreen.CaptainData";
  void AddFields(Fields& fields);
};

struct HeckleData {
  std::string stringKeyBase = "Heckle000";
  int heckleCost = 0;
  bool isOwned = false;
  int index = 0;

  static constexpr std::string_view SavedName = "Warfleet.UI.ScreensScene.ShopScreen.HeckleData";
  void AddFields(Fields& fields);
};

struct BodykitData {
  std::string nameStringKeyBase = "Bodykit000";
  std::string descriptionKeyBase = "BodykitDescription000";
  int bodykitCost = 0;
  bool isOwned = false;
  int index = 0;

  static constexpr std::string_view SavedName = "Warfleet.UI.ScreensScene.ShopScreen.BodykitData";
  void AddFields(Fields& fields);
};

struct VariantData {
  std::string variantPrefabName = "Variant000";
  std::string variantNameStringKeyBase = "Variant000";
  std::string variantDescriptionStringKeyBase = "VariantDescription000";
  int variantCoins = 0;
  int variantCredits = 0;
  bool isOwned = false;
  int index = 0;

  static constexpr std::string_view SavedName = "Warfleet.UI.ScreensScene.ShopScreen.VariantData";
  void AddFields(Fields& fields);
};

// The entry fee and the prizes of an online match.
struct Arena {
  std::string id;
  int costcoins = 0, costcredits = 0;
  int prizecoins = 0, prizecredits = 0, prizenukes = 0;
  int consolationcredits = 0, consolationnukes = 0;

  static constexpr std::string_view SavedName = "Warfleet.Data.Arena";
  void AddFields(Fields& fields);
  bool operator==(const Arena&) const = default;
};

// The result of the last battle. LevelNum is a campaign level or the ID of a side quest.
struct BattleResult {
  int LevelNum = 0;
  bool WasVictory = false;

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.BattleResult";
  void AddFields(Fields& fields);
  bool operator==(const BattleResult&) const = default;
};

struct CompletedLevel {
  int LevelNum = 0;
  Difficulty HardestDifficulty = Difficulty::Easy;

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.CompletedLevel";
  void AddFields(Fields& fields);
  bool operator==(const CompletedLevel&) const = default;
};

struct CoinBattleModel {
  warfleet::Difficulty Difficulty = warfleet::Difficulty::Easy;
  HullKey PlayerCruiser;

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.CoinBattleModel";
  void AddFields(Fields& fields);
};

// The settings of the last skirmish. If a setting was chosen at random, the outcome is saved as well.
struct SkirmishModel {
  warfleet::Difficulty Difficulty = warfleet::Difficulty::Easy;
  bool WasRandomPlayerCruiser = false;
  HullKey PlayerCruiser;
  bool WasRandomAICruiser = false;
  HullKey AICruiser;
  bool WasRandomStrategy = false;
  StrategyType AIStrategy = StrategyType::Balanced;
  int BackgroundLevelNum = 0;  // campaign level that provides the sky, music and clouds

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.SkirmishModel";
  void AddFields(Fields& fields);
  void OnDeserializedMethod();
  bool operator==(const SkirmishModel&) const = default;
  std::string ToString() const;
};

// A voyage is a series of battles in several legs. Not used yet.
struct PlayerModel {
  int TotalUpgrades = 0, TotalPerks = 0, TotalBuildables = 0, PlayerBounty = 0, PlayerLevel = 1, CurrentLuck = 0,
      BaseLuck = 0, ExtraDrones = 0, CurrentHP = 0, MaxHP = 1, Credits = 0, Coins = 0, TotalVoyages = 0;
};
struct VoyageModel {
  int LegNumber = 1, BattleNumber = 1, BattlesWon = 0;
  bool VoyageInProgress = false;
  void StartNewVoyage() { *this = {.VoyageInProgress = true}; }
};

// Unlocked items that the player has not looked at yet.
template <class TItem>
class NewItems {
 public:
  const ObservableCollection<TItem>& Items() const { return _items; }
  void AddItem(TItem item) { _items.Add(std::move(item)); }
  bool RemoveItem(const TItem& item) { return _items.Remove(item); }

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.NewItems";
  template <class TFields>
  void AddFields(TFields& fields) {
    fields.Add("_items", _items);
  }
  bool operator==(const NewItems& other) const { return _items.Items() == other._items.Items(); }

 private:
  ObservableCollection<TItem> _items;
};

}  // namespace warfleet::data
