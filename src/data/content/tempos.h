// How briskly each opponent of the campaign and the side quests builds, beside what the difficulty gives to all of
// them: one hull and plan is a better match for the player's than another, and this evens it out. It is the same on all
// difficulties, so that each of them is as much harder than the last as it says. The table is the work of
// `tools/arena tempo`; run it again when numbers of the battle have changed.
#pragma once

#include "data/content/game_kinds.h"

namespace warfleet::data {

// Of a level, counted from 1, or a side quest, counted from 0. Whoever is not in the table builds at his usual pace.
float TempoOf(int number, bool isSideQuest);

// The first levels, above all on a calm sea: buildings are finished faster, and there is less of the opponent to sink.
// A first gun that holds all builders for a minute is a dull welcome. The table above is made without it, or it would
// take it back.
struct Welcome {
  float playersTempo = 1, opponentsHealth = 1;
};
Welcome WelcomeIn(int level, Difficulty difficulty);

}  // namespace warfleet::data
