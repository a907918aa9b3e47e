/*
 * Builds the battle lists from constant tables, one row for each battle. In the campaign and the
 * side quests, a battle's number isn't written in its row but follows from the row's position, so
 * inserting, removing or moving a row renumbers the battles after it. Side quests refer to each
 * other by these numbers, and to the campaign by level number. The arenas are keyed by their
 * enumerator instead and state their numbers themselves.
 */
#include "data/content/levels.h"

#include "data/content/static_prefab_keys.h"
#include "data/content/static_sound_keys.h"

namespace warfleet::data {

using Hulls = StaticPrefabKeys::Hulls;
using Music = SoundKeys::Music::Background;
using Sky = SkyMaterials;
using StaticPrefabKeys::CaptainExos;

std::vector<Level> CreateLevels() {
  // The rows refer to the shared keys, and the loop below copies them into the levels. The captain
  // has no column, because level n is always fought against captain n: moving a row to another
  // level also changes its opponent.
  const struct {
    const HullKey& hull;
    const SoundKeyPair& music;
    const char* sky;
  } rows[] = {
      {Hulls::Raptor, Music::Zarro, Sky::Morning},  // level 1
      {Hulls::Hammerhead, Music::Juggernaut, Sky::Purple},
      {Hulls::Raptor, Music::Experimental, Sky::Dusk},
      {Hulls::Rockjaw, Music::Nothing, Sky::Cold},
      {Hulls::Bullshark, Music::Confusion, Sky::Midday},  // level 5
      {Hulls::Raptor, Music::Sleeper, Sky::Midnight},
      {Hulls::Bullshark, Music::Zarro, Sky::Sunrise},
      {Hulls::Hammerhead, Music::Nothing, Sky::Cold},
      {Hulls::Eagle, Music::Juggernaut, Sky::Morning},
      {Hulls::Rockjaw, Music::Againagain, Sky::Purple},  // level 10
      {Hulls::Longbow, Music::Sleeper, Sky::Midnight},
      {Hulls::Bullshark, Music::Nothing, Sky::Midday},
      {Hulls::Rockjaw, Music::Confusion, Sky::Dusk},
      {Hulls::Eagle, Music::Zarro, Sky::Sunrise},
      {Hulls::ManOfWarBoss, Music::Juggernaut, Sky::Midnight},  // level 15
      {Hulls::Longbow, Music::Experimental, Sky::Morning},
      {Hulls::Hammerhead, Music::Nothing, Sky::Midday},
      {Hulls::Rickshaw, Music::Juggernaut, Sky::Dusk},
      {Hulls::Eagle, Music::Sleeper, Sky::Purple},
      {Hulls::Rockjaw, Music::Againagain, Sky::Midnight},  // level 20
      {Hulls::Hammerhead, Music::Nothing, Sky::Cold},
      {Hulls::Longbow, Music::Confusion, Sky::Sunrise},
      {Hulls::Bullshark, Music::Zarro, Sky::Dusk},
      {Hulls::Longbow, Music::Juggernaut, Sky::Midnight},
      {Hulls::Raptor, Music::Nothing, Sky::Morning},  // level 25
      {Hulls::Megalodon, Music::Confusion, Sky::Midday},
      {Hulls::TasDevil, Music::Experimental, Sky::Purple},
      {Hulls::BlackRig, Music::Juggernaut, Sky::Cold},
      {Hulls::Rickshaw, Music::Againagain, Sky::Dusk},
      {Hulls::Yeti, Music::Confusion, Sky::Midnight},  // level 30
      {Hulls::HuntressBoss, Music::Zarro, Sky::Sunrise},
      {Hulls::Trident, Music::Experimental, Sky::Purple},
      {Hulls::Raptor, Music::Juggernaut, Sky::Cold},
      {Hulls::Bullshark, Music::Againagain, Sky::Dusk},
      {Hulls::Rockjaw, Music::Confusion, Sky::Midnight},  // level 35
      {Hulls::Eagle, Music::Zarro, Sky::Sunrise},
      {Hulls::Hammerhead, Music::Sleeper, Sky::Midday},
      {Hulls::Longbow, Music::Nothing, Sky::Morning},
      {Hulls::Megalodon, Music::Juggernaut, Sky::Sunrise},
      {Hulls::TasDevil, Music::Againagain, Sky::Midnight},  // level 40
  };
  std::vector<Level> levels;
  for (const auto& row : rows) {
    // Taken before the level is added, hence the 1: the list is empty for the first row, which
    // becomes level 1.
    const int num = static_cast<int>(levels.size()) + 1;
    levels.push_back({num, row.hull, row.music, row.sky, CaptainExos::GetCaptainExoKey(num)});
  }
  return levels;
}

std::vector<SideQuestData> CreateSideQuests() {
  // Any negative number means that no other side quest is required; 0 can't serve for this,
  // because it is a valid ID.
  constexpr int none = -1;
  const struct {
    // Chosen freely, unlike in the campaign, and not unique: captain 8 is the opponent in both ID
    // 12 and ID 19.
    int captain;  // the opponent's
    // 0 sets no condition of its own. Such a row names a required side quest, whose level then
    // also decides on which chart this one appears.
    int unlockRequirementLevel;
    // The ID is a row's position in this table, so it must be adapted when rows move. Each row
    // refers to an earlier one, which keeps the chains free of cycles;
    // LockedInformation::LevelOfSideQuest follows them recursively and relies on that to end.
    int requiredSideQuestID;  // must be won first
    const HullKey& hull;
    const SoundKeyPair& music;
    const char* sky;
  } rows[] = {
      {32, 32, none, Hulls::Trident, Music::Experimental, Sky::Purple},  // ID 0
      {33, 32, 0, Hulls::Raptor, Music::Juggernaut, Sky::Cold},
      {34, 32, 1, Hulls::Bullshark, Music::Againagain, Sky::Dusk},
      {35, 32, 2, Hulls::Rockjaw, Music::Confusion, Sky::Midnight},
      {36, 32, 3, Hulls::Eagle, Music::Zarro, Sky::Sunrise},
      {37, 32, 4, Hulls::Hammerhead, Music::Sleeper, Sky::Midday},  // ID 5
      {38, 32, 5, Hulls::Longbow, Music::Nothing, Sky::Morning},
      {39, 32, 6, Hulls::Megalodon, Music::Juggernaut, Sky::Sunrise},
      {40, 32, 7, Hulls::TasDevil, Music::Againagain, Sky::Midnight},
      {41, 8, none, Hulls::Rickshaw, Music::Zarro, Sky::Purple},
      {42, 11, none, Hulls::BlackRig, Music::Confusion, Sky::Midnight},  // ID 10
      {2, 16, none, Hulls::Longbow, Music::Againagain, Sky::Cold},
      {8, 19, none, Hulls::Microlodon, Music::Nothing, Sky::Dusk},
      {15, 0, 3, Hulls::Flea, Music::Sleeper, Sky::Sunrise},
      {17, 23, none, Hulls::Shepherd, Music::Experimental, Sky::Morning},
      {50, 0, 9, Hulls::Shepherd, Music::Juggernaut, Sky::Midday},  // ID 15
      {25, 0, 14, Hulls::Flea, Music::Zarro, Sky::Dusk},
      {29, 27, none, Hulls::Microlodon, Music::Confusion, Sky::Purple},
      {1, 0, 17, Hulls::Rickshaw, Music::Againagain, Sky::Midnight},
      {8, 27, none, Hulls::TasDevil, Music::Nothing, Sky::Cold},
      {46, 32, none, Hulls::TasDevil, Music::Sleeper, Sky::Sunrise},  // ID 20
      {47, 32, 20, Hulls::Megalodon, Music::Experimental, Sky::Morning},
      {48, 32, 21, Hulls::Yeti, Music::Juggernaut, Sky::Midday},
      {49, 32, 22, Hulls::FortressPrime, Music::Fortress, Sky::Midnight},
  };
  std::vector<SideQuestData> sideQuests;
  for (const auto& row : rows) {
    // The reference is valid only until the next emplace_back, so it is fetched anew for each row.
    // Members that aren't assigned below keep their defaults.
    SideQuestData& sideQuest = sideQuests.emplace_back();
    sideQuest.EnemyCaptainExo = CaptainExos::GetCaptainExoKey(row.captain);
    sideQuest.UnlockRequirementLevel = row.unlockRequirementLevel;
    sideQuest.RequiredSideQuestID = row.requiredSideQuestID;
    sideQuest.Hull = row.hull;
    sideQuest.SkyMaterial = row.sky;
    sideQuest.MusicBackgroundKey = row.music;
    // The new entry is already counted here, unlike in CreateLevels, hence the subtraction: the
    // first side quest gets 0.
    sideQuest.SideLevelNum = static_cast<int>(sideQuests.size()) - 1;
  }
  return sideQuests;
}

// Num is the enumerator's value plus 1, the same number that ArenaNameKey puts into its key. A new
// arena needs an entry here as well as an enumerator, and NumOfArenas must be based on the last
// one.
std::map<Map, PvPLevel> CreatePvPLevels() {
  return {
      {Map::PracticeWreckyards, {1, Hulls::Raptor, Music::Zarro, Sky::Morning}},
      {Map::OzPenitentiary, {2, Hulls::Bullshark, Music::Juggernaut, Sky::Purple}},
      {Map::SanFranciscoFightClub, {3, Hulls::Raptor, Music::Experimental, Sky::Dusk}},
      {Map::UACBattleNight, {4, Hulls::Rockjaw, Music::Nothing, Sky::Cold}},
      {Map::NuclearDome, {5, Hulls::Bullshark, Music::Confusion, Sky::Midday}},
      {Map::UACArena, {6, Hulls::Raptor, Music::Sleeper, Sky::Midnight}},
      {Map::RioBattlesport, {7, Hulls::TasDevil, Music::Zarro, Sky::Sunrise}},
      {Map::UACUltimate, {8, Hulls::Hammerhead, Music::Nothing, Sky::Cold}},
      {Map::MercenaryOne, {9, Hulls::Eagle, Music::Juggernaut, Sky::Morning}},
  };
}

}  // namespace warfleet::data
