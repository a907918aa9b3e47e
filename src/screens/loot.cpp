#include "screens/loot.h"

#include "data/model/data_provider.h"

namespace warfleet::screens {

bool LootManager::HasLocked(const data::Loot& loot) const {
  const auto& items = loot.Items();
  return std::any_of(items.begin(), items.end(), [&](const auto& item) { return !item->IsUnlocked(_dataProvider.GetGameModel()); });
}

// An empty crate is not worth opening, first victory or not.
bool LootManager::ShouldShowLevelLoot(int levelCompleted) const {
  const data::Loot loot = _dataProvider.GetStaticData().GetLevelLoot(levelCompleted);
  if (loot.Items().empty()) return false;
  return HasLocked(loot) || _dataProvider.GetGameModel().NumOfLevelsCompleted() < levelCompleted;
}

bool LootManager::ShouldShowSideQuestLoot(int sideQuestCompleted) const {
  const data::Loot loot = _dataProvider.GetStaticData().GetSideQuestLoot(sideQuestCompleted);
  if (loot.Items().empty()) return false;
  return HasLocked(loot) || !_dataProvider.GetGameModel().IsSideQuestCompleted(sideQuestCompleted);
}

data::Loot LootManager::Unlock(data::Loot loot) {
  for (const auto& item : loot.Items()) item->UnlockItem(_dataProvider.GetGameModel());
  if (!loot.Items().empty()) _dataProvider.SaveGame();
  return loot;
}

data::Loot LootManager::UnlockLevelLoot(int levelCompleted) { return Unlock(_dataProvider.GetStaticData().GetLevelLoot(levelCompleted)); }
data::Loot LootManager::UnlockSideQuestLoot(int sideQuestID) { return Unlock(_dataProvider.GetStaticData().GetSideQuestLoot(sideQuestID)); }

}  // namespace warfleet::screens
