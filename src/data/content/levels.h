// The battles of the campaign, the side quests and the arenas, each with its opponent, sky and music.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "core/sound_keys.h"
#include "data/content/prefab_keys.h"

namespace warfleet::data {

// A battle of the campaign. Num counts from 1; levels 32 to 40 are secret.
struct Level {
  int Num = 0;
  HullKey Hull;
  SoundKeyPair MusicKeys;
  std::string SkyMaterialName;
  CaptainExoKey Captains;
};

// A battle outside the campaign, numbered from 0. It opens when enough levels are unlocked and the required side quest,
// if any, is completed.
struct SideQuestData {
  bool PlayerTalksFirst = false;
  CaptainExoKey EnemyCaptainExo;
  int UnlockRequirementLevel = 0;
  int RequiredSideQuestID = -1;
  HullKey Hull;
  SoundKeyPair MusicBackgroundKey;
  bool IsCompleted = false;  // never set: the player's progress is in the saved game
  int SideLevelNum = 0;
  std::string SkyMaterial;
};

// The arenas of online matches.
enum class Map {
  PracticeWreckyards,
  OzPenitentiary,
  SanFranciscoFightClub,
  UACBattleNight,
  NuclearDome,
  UACArena,
  RioBattlesport,
  UACUltimate,
  MercenaryOne,
};

constexpr int NumOfArenas = static_cast<int>(Map::MercenaryOne) + 1;
// Clamps the number, because a number from a saved game or another device may have any value.
inline Map ArenaAt(int number) { return static_cast<Map>(std::clamp(number, 0, NumOfArenas - 1)); }
// Returns the key of the arena's name in the "ScreensScene" texts.
inline std::string ArenaNameKey(Map map) { return "Arena0" + std::to_string(static_cast<int>(map) + 1) + "Name"; }

struct PvPLevel {
  int Num = 0;
  HullKey Hull;
  SoundKeyPair MusicKeys;
  std::string SkyMaterialName;
};

std::vector<Level> CreateLevels();
std::vector<SideQuestData> CreateSideQuests();
std::map<Map, PvPLevel> CreatePvPLevels();

}  // namespace warfleet::data
