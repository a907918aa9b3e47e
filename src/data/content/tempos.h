// How fast each opponent in the campaign and the side quests builds. Some hulls and build orders are stronger than
// others, and these factors compensate for that. They apply on top of the difficulty's own factor and are the same for
// all difficulties, so that the gaps between difficulties stay the same. `tools/arena tempo` generates the tables: run
// it again after changing the balance of battles.
#pragma once

#include "data/content/game_kinds.h"

namespace warfleet::data {

// Returns the factor for a level, counted from 1, or a side quest, counted from 0. Returns 1 for opponents that aren't
// in the tables.
float TempoOf(int number, bool isSideQuest);

// Makes the first levels easier, especially on the lower difficulties: the player builds faster, and the opponent's
// cruiser has less health. Otherwise the first gun would keep all builders busy for a minute, which is a dull start.
// `tools/arena tempo` ignores the head start, because its tables would otherwise cancel it out.
struct HeadStart {
  float playersTempo = 1, opponentsHealth = 1;
};
HeadStart HeadStartIn(int level, Difficulty difficulty);

}  // namespace warfleet::data
