// Checks whether levels and side quests have loot to show, and gives the loot to the player.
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

  // Return whether there is loot to show: either something new, or any loot after a first victory.
  bool ShouldShowLevelLoot(int levelCompleted) const;
  bool ShouldShowSideQuestLoot(int sideQuestCompleted) const;
  // Gives the player loot that they won but never received, because the game was closed before the crate was shown.
  void HandOverForgottenLoot();
  // Gives the loot to the player and saves the game.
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
