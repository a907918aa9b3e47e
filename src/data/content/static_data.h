// The part of the game's content that is built in code: what exists, when it is unlocked, and what a new player starts
// with.
#pragma once

#include <memory>
#include <vector>

#include "data/content/levels.h"
#include "data/content/loot.h"
#include "data/content/strategies.h"

namespace warfleet::data {

class GameModel;

// The game creates a single instance, which never changes.
class StaticData {
 public:
  static constexpr int NUM_OF_LEVELS = 31;  // higher levels are secret
  static constexpr int NUM_OF_STANDARD_LEVELS = 31;
  static constexpr int NUM_OF_SIDEQUESTS = 24;
  static constexpr int NUM_OF_PvPLEVELS = NumOfArenas;
  static constexpr int NUM_OF_LEVELS_IN_DEMO = 7;
  static constexpr int MIN_AVAILABILITY_LEVEL_NUM = 2;

  StaticData();

  bool IsDemo() const { return false; }
  bool HasAsserts() const { return false; }
  int LastLevelWithLoot() const { return 40; }
  // InitialGameModel is shared and never changes. Use CreateInitialGameModel to start a new game.
  const std::shared_ptr<const GameModel>& InitialGameModel() const { return _initialGameModel; }
  std::shared_ptr<GameModel> CreateInitialGameModel() const;
  const std::vector<Level>& Levels() const { return _levels; }
  const std::vector<SideQuestData>& SideQuests() const { return _sideQuests; }
  const std::map<Map, PvPLevel>& PvPLevels() const { return _pvpLevels; }
  const std::vector<HullKey>& HullKeys() const { return _hullKeys; }
  const std::vector<UnitKey>& UnitKeys() const { return _unitKeys; }
  const std::vector<BuildingKey>& BuildingKeys() const { return _buildingKeys; }
  const std::vector<BuildingKey>& AIBannedUltrakeys() const { return _aiBannedUltraKeys; }
  const ILevelStrategies& Strategies() const { return _strategies; }
  const ILevelStrategies& SideQuestStrategies() const { return _sideQuestStrategies; }
  const ILevelStrategies& PvPStrategies() const { return _pvpStrategies; }

  // Return the player's loot for winning a level or a side quest.
  Loot GetLevelLoot(int levelCompleted) const;
  Loot GetSideQuestLoot(int sideQuestID) const;

  // The ...UnlockLevel functions return the first campaign level with the item, or 95 if no level unlocks it. The
  // ...SideQuest functions return the side quest that unlocks it, and throw std::out_of_range if there is none. All of
  // them throw it for items reserved for developers.
  int BuildingUnlockLevel(const BuildingKey& buildingKey) const;
  int UnitUnlockLevel(const UnitKey& unitKey) const;
  int BuildingSideQuest(const BuildingKey& buildingKey) const;
  int UnitUnlockSideQuest(const UnitKey& unitKey) const;
  std::vector<BuildingKey> GetBuildingsUnlockedInLevel(int levelFirstAvailableIn) const;
  std::vector<UnitKey> GetUnitsUnlockedInLevel(int levelFirstAvailableIn) const;
  std::vector<HullKey> GetHullsUnlockedInLevel(int levelFirstAvailableIn) const;
  std::vector<BuildingKey> GetBuildingsUnlockedInSideQuest(int requiredSideQuestID) const;
  std::vector<UnitKey> GetUnitsUnlockedInSideQuest(int requiredSideQuestID) const;
  std::vector<HullKey> GetHullsUnlockedInSideQuest(int requiredSideQuestID) const;

 private:
  const std::vector<HullKey> _hullKeys;
  const std::vector<BuildingKey> _buildingKeys;
  const std::vector<UnitKey> _unitKeys;
  const std::vector<BuildingKey> _aiBannedUltraKeys;
  const std::vector<Level> _levels;
  const std::vector<SideQuestData> _sideQuests;
  const std::map<Map, PvPLevel> _pvpLevels;
  const LevelStrategies _strategies;
  const PvPLevelStrategies _pvpStrategies;
  const data::SideQuestStrategies _sideQuestStrategies;
  const std::shared_ptr<const GameModel> _initialGameModel;
};

using IStaticData = StaticData;

}  // namespace warfleet::data
