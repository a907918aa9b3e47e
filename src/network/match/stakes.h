// The stakes of a match. They are taken from this device's own list of arenas, never from another device.
#pragma once

#include "data/content/levels.h"
#include "data/model/records.h"

namespace warfleet::data {
class GameModel;
}

namespace warfleet::network {

// Returns null if the arena is closed. The online service decides which arenas are open.
const data::Arena* FindArena(const data::GameModel& game, data::Map map);
// Returns whether `map` costs no more coins and no more credits than the arena that the player has chosen. Otherwise
// the player can't be matched there.
bool CostsNoMore(const data::GameModel& game, data::Map map, data::Map chosen);
// Returns whether the player has enough coins and credits for the arena.
bool IsAffordable(const data::GameModel& game, data::Map map);

}  // namespace warfleet::network
