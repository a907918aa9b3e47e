/*
 * Connects items of loot with the player's saved progress, and works out from that progress and
 * the static data what is still locked. Each kind of item has its own specialisations, which call
 * the matching methods of the game model, so that Loot can hold all kinds in one list.
 * LockedInformation stores no results: it computes each answer anew, so the answers follow the
 * progress.
 */
#include "data/content/loot.h"

#include "data/content/static_data.h"
#include "data/model/game_model.h"

namespace warfleet::data {

// The specialisations stand before Loot's constructor, because C++ requires them to be declared
// before a use that would instantiate the template.
template <>
bool HullLootItem::IsUnlocked(const GameModel& gameModel) const {
  return gameModel.IsHullUnlocked(_itemKey);
}
template <>
bool UnitLootItem::IsUnlocked(const GameModel& gameModel) const {
  return gameModel.IsUnitUnlocked(_itemKey);
}
template <>
bool BuildingLootItem::IsUnlocked(const GameModel& gameModel) const {
  return gameModel.IsBuildingUnlocked(_itemKey);
}

// Unlike units and buildings, a hull isn't added to the loadout.
template <>
void HullLootItem::UnlockItem(GameModel& gameModel) const {
  gameModel.AddUnlockedHull(_itemKey);
}
template <>
void UnitLootItem::UnlockItem(GameModel& gameModel) const {
  // Without this check, winning the same unit again would add it to the loadout a second time.
  if (IsUnlocked(gameModel)) return;
  gameModel.AddUnlockedUnit(_itemKey);
  gameModel.PlayerLoadout->AddUnit(_itemKey);
}
template <>
void BuildingLootItem::UnlockItem(GameModel& gameModel) const {
  if (IsUnlocked(gameModel)) return;
  gameModel.AddUnlockedBuilding(_itemKey);
  gameModel.PlayerLoadout->AddBuilding(_itemKey);
}

Loot::Loot(const std::vector<HullKey>& hulls, const std::vector<UnitKey>& units,
           const std::vector<BuildingKey>& buildings) {
  for (const HullKey& key : hulls) _items.push_back(std::make_shared<HullLootItem>(key));
  for (const UnitKey& key : units) _items.push_back(std::make_shared<UnitLootItem>(key));
  for (const BuildingKey& key : buildings) _items.push_back(std::make_shared<BuildingLootItem>(key));
}

// Compares keys rather than pointers, since each Loot creates its own items. The order counts too.
bool Loot::operator==(const Loot& other) const {
  return std::equal(_items.begin(), _items.end(), other._items.begin(), other._items.end(),
                    [](const auto& a, const auto& b) { return a->ItemKey() == b->ItemKey(); });
}

int LockedInformation::NumOfLevelsUnlocked() const {
  const int lastLevel =
      _staticData.IsDemo() ? StaticData::NUM_OF_LEVELS_IN_DEMO : static_cast<int>(_staticData.Levels().size());
  // The level after the last completed one is open, up to the end of the game or demo. With 40
  // levels, 5 completed ones give 6, and 40 give 40 rather than 41.
  return std::min(_gameModel.NumOfLevelsCompleted() + 1, lastLevel);
}

bool LockedInformation::IsSideQuestOpen(int sideQuestID) const {
  const SideQuestData& quest = _staticData.SideQuests().at(sideQuestID);
  if (NumOfLevelsUnlocked() < quest.UnlockRequirementLevel) return false;
  // Both conditions must hold: enough levels, and the required side quest, if any, completed.
  return quest.RequiredSideQuestID < 0 || _gameModel.IsSideQuestCompleted(quest.RequiredSideQuestID);
}

int LockedInformation::LevelOfSideQuest(int sideQuestID) const {
  const SideQuestData& quest = _staticData.SideQuests().at(sideQuestID);
  // A side quest without a level of its own takes that of the one it requires: ID 16 requires ID
  // 14, which has level 23, so the result is 23.
  if (quest.UnlockRequirementLevel > 0 || quest.RequiredSideQuestID < 0) return quest.UnlockRequirementLevel;
  return LevelOfSideQuest(quest.RequiredSideQuestID);
}

std::vector<int> LockedInformation::SideQuestsLeft() const {
  std::vector<int> left;
  for (int id = 0; id < static_cast<int>(_staticData.SideQuests().size()); ++id) {
    if (IsSideQuestOpen(id) && !_gameModel.IsSideQuestCompleted(id)) left.push_back(id);
  }
  // Sorting by level puts ID 9 (level 8) before ID 0 (level 32). A stable sort keeps side quests
  // of the same level in the order of their IDs.
  std::ranges::stable_sort(left, {}, [this](int id) { return LevelOfSideQuest(id); });
  return left;
}

int LockedInformation::NumOfSideQuestsLeft() const {
  int left = 0;
  for (int id = 0; id < static_cast<int>(_staticData.SideQuests().size()); ++id) {
    if (!_gameModel.IsSideQuestCompleted(id)) ++left;
  }
  return left;
}

int LockedInformation::NumOfLockedHulls() const {
  // Both sizes are converted before the subtraction, which would otherwise be done with unsigned
  // numbers.
  return static_cast<int>(_staticData.HullKeys().size()) - static_cast<int>(_gameModel.UnlockedHulls().size());
}

int LockedInformation::NumOfBuildings(BuildingCategory buildingCategory) const {
  const std::vector<BuildingKey>& keys = _staticData.BuildingKeys();
  return static_cast<int>(std::count_if(
      keys.begin(), keys.end(), [&](const BuildingKey& key) { return key.GetBuildingCategory() == buildingCategory; }));
}
int LockedInformation::NumOfLockedBuildings(BuildingCategory buildingCategory) const {
  return NumOfBuildings(buildingCategory) - static_cast<int>(_gameModel.GetUnlockedBuildings(buildingCategory).size());
}

int LockedInformation::NumOfUnits(UnitCategory unitCategory) const {
  const std::vector<UnitKey>& keys = _staticData.UnitKeys();
  return static_cast<int>(std::count_if(keys.begin(), keys.end(),
                                        [&](const UnitKey& key) { return key.GetUnitCategory() == unitCategory; }));
}
int LockedInformation::NumOfLockedUnits(UnitCategory unitCategory) const {
  return NumOfUnits(unitCategory) - static_cast<int>(_gameModel.GetUnlockedUnits(unitCategory).size());
}

}  // namespace warfleet::data
