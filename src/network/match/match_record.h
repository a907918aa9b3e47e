// Who plays against whom, and with what. Both devices of a match know the same.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "battle/battle_context.h"
#include "data/content/levels.h"
#include "network/meeting/connection_methods.h"

namespace warfleet::network {

// Changes with every change of what two devices say to each other, of numbers that the code holds, and of points in
// drawings, so that different versions never meet in a battle.
constexpr uint32_t ProtocolVersion = 12;
// Both players need the same: the game's own version, that one, and the same templates.
std::string MatchVersion();
enum class OtherVersion { Unknown, Older, Newer };
OtherVersion CompareWithOwn(const std::string& matchVersion);  // unknown: it is none, or the same

struct MatchRecord {
  ConnectionPayload host;   // on the left
  ConnectionPayload guest;  // on the right
  data::Map map{};
  battle::Faction mine = battle::Faction::Blues;  // the side of whoever holds this record

  std::string Encode(battle::Faction receiver) const;
  static std::optional<MatchRecord> Decode(std::string_view text);

  bool IsOnServer() const { return host.playerNetworkId != 0; }  // then both players are its guests
  const ConnectionPayload& Of(battle::Faction side) const { return side == battle::Faction::Blues ? host : guest; }
  // Nobody else says who this device's player is. False when the others would have him play with something else than
  // what he brought.
  bool Restore(ConnectionPayload own);
  void Rate(float own, float opponents);  // as somebody says who knows both players
  // By which both devices play: nothing of it comes from settings.
  battle::BattleRules Rules() const;
};

// Makes sound what another device said of its player: names that are too long are cut, unknown captains and paints
// replaced, and he builds no more than a menu holds, and nothing that no player can win. False when nobody can play
// against that: a hull that does not exist, or an older game.
bool Accept(ConnectionPayload& player);

}  // namespace warfleet::network
