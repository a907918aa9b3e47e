// The loot that the player wins, and information about what is still locked.
#pragma once

#include <memory>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet::data {

class GameModel;
class StaticData;

// Visitor for items of loot, used for example to show their details after a battle.
class IItemDetails {
 public:
  virtual ~IItemDetails() = default;
  virtual void ShowItemDetails(const HullKey& hull) = 0;
  virtual void ShowItemDetails(const UnitKey& unit) = 0;
  virtual void ShowItemDetails(const BuildingKey& building) = 0;
};

class ILootItem {
 public:
  virtual ~ILootItem() = default;
  // Unlocks the item, and adds a unit or building to the loadout. Does nothing if it is already unlocked.
  virtual void UnlockItem(GameModel& gameModel) const = 0;
  virtual void ShowItemDetails(IItemDetails& itemDetails) const = 0;
  virtual bool IsUnlocked(const GameModel& gameModel) const = 0;
  virtual const PrefabKey& ItemKey() const = 0;
};

template <class TKey>
class LootItem final : public ILootItem {
 public:
  explicit LootItem(TKey itemKey) : _itemKey(std::move(itemKey)) {}
  void UnlockItem(GameModel& gameModel) const override;
  void ShowItemDetails(IItemDetails& itemDetails) const override { itemDetails.ShowItemDetails(_itemKey); }
  bool IsUnlocked(const GameModel& gameModel) const override;
  const PrefabKey& ItemKey() const override { return _itemKey; }

 private:
  const TKey _itemKey;
};
using HullLootItem = LootItem<HullKey>;
using UnitLootItem = LootItem<UnitKey>;
using BuildingLootItem = LootItem<BuildingKey>;

// The loot of a level or side quest: first hulls, then units, then buildings.
class Loot {
 public:
  Loot(const std::vector<HullKey>& hulls, const std::vector<UnitKey>& units, const std::vector<BuildingKey>& buildings);
  const std::vector<std::shared_ptr<const ILootItem>>& Items() const& { return _items; }
  std::vector<std::shared_ptr<const ILootItem>> Items() && { return std::move(_items); }
  bool operator==(const Loot& other) const;

 private:
  std::vector<std::shared_ptr<const ILootItem>> _items;
};

// Determines from the player's progress what is still locked.
class LockedInformation {
 public:
  LockedInformation(const GameModel& gameModel, const StaticData& staticData)
      : _gameModel(gameModel), _staticData(staticData) {}

  int NumOfLevelsUnlocked() const;
  bool IsSideQuestOpen(int sideQuestID) const;
  int LevelOfSideQuest(int sideQuestID) const;  // the campaign level whose chart shows the side quest
  std::vector<int> SideQuestsLeft() const;      // open, but not won yet; in the order of the charts
  int NumOfSideQuestsLeft() const;              // not won yet, including those that aren't open yet
  int NumOfLockedHulls() const;
  int NumOfBuildings(BuildingCategory buildingCategory) const;
  int NumOfLockedBuildings(BuildingCategory buildingCategory) const;
  int NumOfUnits(UnitCategory unitCategory) const;
  int NumOfLockedUnits(UnitCategory unitCategory) const;

 private:
  const GameModel& _gameModel;
  const StaticData& _staticData;
};

}  // namespace warfleet::data
