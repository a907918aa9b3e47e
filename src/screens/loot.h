// What winning a level or a side quest brings: whether there is anything to show, and handing it over.
#pragma once

#include "data/content/loot.h"

namespace warfleet::data {
class DataProvider;
}

namespace warfleet::screens {

class LootManager final {
 public:
  explicit LootManager(data::DataProvider& dataProvider) : _dataProvider(dataProvider) {}

  // Something new, or the first victory there. To be asked before the victory is written down.
  bool ShouldShowLevelLoot(int levelCompleted) const;
  bool ShouldShowSideQuestLoot(int sideQuestCompleted) const;
  // Into the player's possession, and saved.
  data::Loot UnlockLevelLoot(int levelCompleted);
  data::Loot UnlockSideQuestLoot(int sideQuestID);

 private:
  bool HasLocked(const data::Loot& loot) const;
  data::Loot Unlock(data::Loot loot);
  data::DataProvider& _dataProvider;
};

}  // namespace warfleet::screens
