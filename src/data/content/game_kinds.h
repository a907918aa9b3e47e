// Enumerations that content, saved games, menus and battles share.
#pragma once

namespace warfleet {

enum class BuildingCategory { Factory, Defence, Offence, Tactical, Ultra };

enum class UnitCategory { Naval, Aircraft };

enum class Difficulty { Easy, Normal, Hard, Harder };
// Returns the number of stars that a victory earns: at least one.
constexpr int StarsOf(Difficulty difficulty) {
  return difficulty == Difficulty::Easy ? 1 : static_cast<int>(difficulty);
}

enum class GameMode { Campaign = 1, Tutorial, Skirmish, PvP_1VS1, CoinBattle, SideQuest };

}  // namespace warfleet
