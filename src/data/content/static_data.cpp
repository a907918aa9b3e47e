/*
 * Answers which level or side quest unlocks an item and what each of them unlocks, and prepares
 * the lists and the starting game that StaticData keeps. The answers come from the rows of the
 * catalogue's families, Hulls, Buildings and Units, each of which carries an Unlock. Lookup goes
 * from a key to a number and UnlockedBy from a number to keys. Both take a pointer to a member of
 * Unlock, so the same loop serves levels and side quests. Loot and the starting game are built on
 * top of UnlockedBy.
 */
#include "data/content/static_data.h"

#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

using namespace StaticPrefabKeys;

// Returns the number of the level or side quest that unlocks an item.
template <class TFamily, class TKey>
static int Lookup(int Unlock::* number, const TKey& key) {
  for (const auto& row : TFamily::Rows()) {
    // A negative number means that the item isn't unlocked this way, so the search passes over
    // such a row and ends in the exception.
    const bool canBeUnlocked = row.unlock.*number >= 0 && !row.unlock.isForDevelopers;
    if (canBeUnlocked && row.key == key) return row.unlock.*number;
  }
  throw std::out_of_range("nothing unlocks " + key.ToString());
}

// Returns all items that the level or side quest `wanted` unlocks.
template <class TFamily>
static auto UnlockedBy(int Unlock::* number, int wanted) {
  std::vector<decltype(TFamily::Row::key)> keys;
  // Without this, -1 would match every row that uses -1 to say that nothing unlocks it.
  if (wanted < 0) return keys;
  for (const auto& row : TFamily::Rows()) {
    if (row.unlock.*number == wanted) keys.push_back(row.key);
  }
  return keys;
}

int StaticData::BuildingUnlockLevel(const BuildingKey& key) const { return Lookup<Buildings>(&Unlock::level, key); }
int StaticData::UnitUnlockLevel(const UnitKey& key) const { return Lookup<Units>(&Unlock::level, key); }
int StaticData::BuildingSideQuest(const BuildingKey& key) const { return Lookup<Buildings>(&Unlock::sideQuest, key); }
int StaticData::UnitUnlockSideQuest(const UnitKey& key) const { return Lookup<Units>(&Unlock::sideQuest, key); }

std::vector<BuildingKey> StaticData::GetBuildingsUnlockedInLevel(int level) const {
  return UnlockedBy<Buildings>(&Unlock::level, level);
}
std::vector<UnitKey> StaticData::GetUnitsUnlockedInLevel(int level) const {
  return UnlockedBy<Units>(&Unlock::level, level);
}
std::vector<HullKey> StaticData::GetHullsUnlockedInLevel(int level) const {
  return UnlockedBy<Hulls>(&Unlock::level, level);
}
std::vector<BuildingKey> StaticData::GetBuildingsUnlockedInSideQuest(int sideQuest) const {
  return UnlockedBy<Buildings>(&Unlock::sideQuest, sideQuest);
}
std::vector<UnitKey> StaticData::GetUnitsUnlockedInSideQuest(int sideQuest) const {
  return UnlockedBy<Units>(&Unlock::sideQuest, sideQuest);
}
std::vector<HullKey> StaticData::GetHullsUnlockedInSideQuest(int sideQuest) const {
  return UnlockedBy<Hulls>(&Unlock::sideQuest, sideQuest);
}

Loot StaticData::GetLevelLoot(int levelCompleted) const {
  // Items are listed under the level in which they first become available, so winning level 1
  // yields the items of level 2. Those of level 1 belong to the starting game. Side quests need no
  // such shift.
  const int level = levelCompleted + 1;
  return Loot(GetHullsUnlockedInLevel(level), GetUnitsUnlockedInLevel(level), GetBuildingsUnlockedInLevel(level));
}

Loot StaticData::GetSideQuestLoot(int sideQuestID) const {
  return Loot(GetHullsUnlockedInSideQuest(sideQuestID), GetUnitsUnlockedInSideQuest(sideQuestID),
              GetBuildingsUnlockedInSideQuest(sideQuestID));
}

// Returns the hulls that a player can own, sorted by `place`.
static std::vector<HullKey> AllHullKeys() {
  // A copy, because the rows are filtered and sorted in place and the catalogue must keep its
  // order. The sort is stable, so hulls with an equal `place` stay in catalogue order.
  std::vector<Hulls::Row> rows = Hulls::Rows();
  std::erase_if(rows, [](const Hulls::Row& row) { return row.unlock.isBoss; });
  std::ranges::stable_sort(rows, {}, [](const Hulls::Row& row) { return row.unlock.place; });

  std::vector<HullKey> keys;
  for (const Hulls::Row& row : rows) keys.push_back(row.key);
  return keys;
}

static std::vector<UnitKey> AllUnitKeys() {
  std::vector<UnitKey> keys;
  for (const Units::Row& row : Units::Rows()) {
    if (!row.unlock.isForDevelopers) keys.push_back(row.key);
  }
  return keys;
}

// Members are initialised in the order of their declaration, and _initialGameModel comes last.
// CreateInitialGameModel runs before the constructor has finished, so it may only use members
// declared above that one; it now reads just the catalogue.
StaticData::StaticData()
    : _hullKeys(AllHullKeys()),
      _buildingKeys(Buildings::AllKeys()),
      _unitKeys(AllUnitKeys()),
      _aiBannedUltraKeys{Buildings::KamikazeSignal, Buildings::Ultralisk},
      _levels(CreateLevels()),
      _sideQuests(CreateSideQuests()),
      _pvpLevels(CreatePvPLevels()),
      _initialGameModel(CreateInitialGameModel()) {}

// A new player starts with the Trident, three random heckles, and everything from level 1 in the build menu.
std::shared_ptr<GameModel> StaticData::CreateInitialGameModel() const {
  const HullKey& hull = Hulls::Trident;
  const std::vector<BuildingKey> buildings = GetBuildingsUnlockedInLevel(1);
  const std::vector<UnitKey> units = GetUnitsUnlockedInLevel(1);
  const auto loadout = std::make_shared<Loadout>(hull, buildings, units, Loadout::BuildLimits(), Loadout::UnitLimits());
  loadout->Create_buildsAnd_units();

  const auto gameModel = std::make_shared<GameModel>(loadout, std::vector{hull}, buildings, units);
  // Each heckle of the loadout is recorded in the model twice, by the flag on its entry and
  // through AddHeckle. The number serves as an index into Heckles.
  for (const int heckle : *loadout->CurrentHeckles) {  // chosen at random by the loadout
    gameModel->Heckles[heckle]->isOwned = true;
    gameModel->AddHeckle(heckle);
  }
  return gameModel;
}

}  // namespace warfleet::data
