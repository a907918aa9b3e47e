// What the player wins, and what is still locked.
#pragma once

#include <memory>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet::data {

class GameModel;
class StaticData;

// Shows what was won: the details views of the screen after the battle.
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
  // Into the player's possession and loadout; nothing happens to what is there already.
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

// Hulls first, then units, then buildings.
class Loot {
 public:
  Loot(const std::vector<HullKey>& hulls, const std::vector<UnitKey>& units, const std::vector<BuildingKey>& buildings);
  const std::vector<std::shared_ptr<const ILootItem>>& Items() const& { return _items; }
  std::vector<std::shared_ptr<const ILootItem>> Items() && { return std::move(_items); }
  bool operator==(const Loot& other) const;

 private:
  std::vector<std::shared_ptr<const ILootItem>> _items;
};

// Asks the player's progress anew each time.
class LockedInformation {
 public:
  LockedInformation(const GameModel& gameModel, const StaticData& staticData)
      : _gameModel(gameModel), _staticData(staticData) {}

  int NumOfLevelsUnlocked() const;
  bool IsSideQuestOpen(int sideQuestID) const;
  int LevelOfSideQuest(int sideQuestID) const;  // on whose chart it lies
  std::vector<int> SideQuestsLeft() const;      // open and not won yet, from the first chart to the last
  int NumOfSideQuestsLeft() const;              // with those that others must be won for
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
