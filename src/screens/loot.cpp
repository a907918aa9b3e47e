/*
 * Looks up the loot of a level or side quest in the static data and compares it with the player's
 * game. Callers have to ask whether to show loot before they unlock it, because unlocked items no
 * longer count as new. Only a first victory shows loot that holds nothing new.
 */
#include "screens/loot.h"

#include "data/model/data_provider.h"

namespace warfleet::screens {

bool LootManager::HasLocked(const data::Loot& loot) const {
  const data::GameModel& game = _dataProvider.GetGameModel();
  return std::ranges::any_of(loot.Items(), [&game](const auto& item) { return !item->IsUnlocked(game); });
}

// An empty crate is never shown, not even after a first victory.
bool LootManager::ShouldShow(const data::Loot& loot) const {
  return !loot.Items().empty() && (_wasFirstVictory || HasLocked(loot));
}

bool LootManager::ShouldShowLevelLoot(int levelCompleted) const {
  return ShouldShow(_dataProvider.GetStaticData().GetLevelLoot(levelCompleted));
}
bool LootManager::ShouldShowSideQuestLoot(int sideQuestCompleted) const {
  return ShouldShow(_dataProvider.GetStaticData().GetSideQuestLoot(sideQuestCompleted));
}

void LootManager::HandOverForgottenLoot() {
  const data::GameModel& game = _dataProvider.GetGameModel();
  const data::StaticData& content = _dataProvider.GetStaticData();
  std::vector<data::Loot> won;
  // Levels count from 1, so after three completed levels this collects the loot of levels 1, 2 and
  // 3.
  for (int level = 1; level <= game.NumOfLevelsCompleted(); ++level) won.push_back(content.GetLevelLoot(level));
  for (const data::CompletedLevel& quest : game.CompletedSideQuests())
    won.push_back(content.GetSideQuestLoot(quest.LevelNum));
  for (const data::Loot& loot : won) {
    // Unlock saves the game for each loot that isn't empty, so loot without locked items is passed
    // over.
    if (HasLocked(loot)) Unlock(loot);
  }
}

data::Loot LootManager::Unlock(data::Loot loot) {
  for (const auto& item : loot.Items()) item->UnlockItem(_dataProvider.GetGameModel());
  // Saves once, after the last item, and not at all for empty loot.
  if (!loot.Items().empty()) _dataProvider.SaveGame();
  return loot;
}

data::Loot LootManager::UnlockLevelLoot(int levelCompleted) {
  return Unlock(_dataProvider.GetStaticData().GetLevelLoot(levelCompleted));
}
data::Loot LootManager::UnlockSideQuestLoot(int sideQuestID) {
  return Unlock(_dataProvider.GetStaticData().GetSideQuestLoot(sideQuestID));
}

}  // namespace warfleet::screens
