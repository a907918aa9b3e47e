// What a match is played for, by this device's own list of arenas: whatever others say of it.
#pragma once

#include "data/content/levels.h"
#include "data/model/records.h"

namespace warfleet::data {
class GameModel;
}

namespace warfleet::network {

// None, when the operators keep it closed.
const data::Arena* FindArena(const data::GameModel& game, data::Map map);
// Nobody meets an opponent where it costs more coins, or more credits, than in the arena that he chose ...
bool CostsNoMore(const data::GameModel& game, data::Map map, data::Map chosen);
// ... nor where he can't pay.
bool IsAffordable(const data::GameModel& game, data::Map map);

}  // namespace warfleet::network
