/*
 * Looks up arenas and compares their prices with another arena's or with the player's balance; a
 * closed arena fails both checks.
 */
#include "network/match/stakes.h"

#include "data/model/game_model.h"

namespace warfleet::network {

const data::Arena* FindArena(const data::GameModel& game, data::Map map) {
  return static_cast<int>(map) < game.NumOfOpenArenas() ? &game.ArenaOf(map) : nullptr;
}

bool CostsNoMore(const data::GameModel& game, data::Map map, data::Map chosen) {
  const data::Arena *const arena = FindArena(game, map), *const wanted = FindArena(game, chosen);
  // Both currencies must fit: 100 coins and 5 credits cost more than 200 coins and 0 credits.
  return arena && wanted && arena->costcoins <= wanted->costcoins && arena->costcredits <= wanted->costcredits;
}

bool IsAffordable(const data::GameModel& game, data::Map map) {
  const data::Arena* const arena = FindArena(game, map);
  return arena && arena->costcoins <= game.Coins && arena->costcredits <= game.Credits;
}

}  // namespace warfleet::network
