// What winning a level or a side quest brings: whether there is anything to show, and handing it over.
#pragma once

#include "data/content/loot.h"

namespace warfleet::data {
class DataProvider;
}

namespace warfleet::screens {

class LootManager final {
 public:
  explicit LootManager(data::DataProvider& dataProvider, bool wasFirstVictory = false)
      : _dataProvider(dataProvider), _wasFirstVictory(wasFirstVictory) {}

  // Something new, or the first victory there.
  bool ShouldShowLevelLoot(int levelCompleted) const;
  bool ShouldShowSideQuestLoot(int sideQuestCompleted) const;
  // Of victories after which the game ended before the crate was shown.
  void HandOverForgottenLoot();
  // Into the player's possession, and saved.
  data::Loot UnlockLevelLoot(int levelCompleted);
  data::Loot UnlockSideQuestLoot(int sideQuestID);

 private:
  bool HasLocked(const data::Loot& loot) const;
  bool ShouldShow(const data::Loot& loot) const;
  data::Loot Unlock(data::Loot loot);
  data::DataProvider& _dataProvider;
  const bool _wasFirstVictory;
};

}  // namespace warfleet::screens
