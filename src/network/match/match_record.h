// Describes a match: who plays against whom, and with which fleets. Both devices have the same record.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "battle/battle_context.h"
#include "data/content/levels.h"
#include "network/meeting/connection_methods.h"

namespace warfleet::network {

// Must be increased with every change to the messages between devices, to gameplay values in the code, and to points in
// drawings, so that incompatible versions never meet in a battle.
constexpr uint32_t ProtocolVersion = 12;
// Returns the version that both players must have in common: the game's version, the protocol's, and a fingerprint of
// the templates.
std::string MatchVersion();
enum class OtherVersion { Unknown, Older, Newer };
// Returns Unknown if the text is invalid, or if the versions differ at most in the templates' fingerprint.
OtherVersion CompareWithOwn(const std::string& matchVersion);

struct MatchRecord {
  ConnectionPayload host;   // on the left
  ConnectionPayload guest;  // on the right
  data::Map map{};
  battle::Faction mine = battle::Faction::Blues;  // the local player's side

  std::string Encode(battle::Faction receiver) const;
  static std::optional<MatchRecord> Decode(std::string_view text);

  bool IsOnServer() const { return host.playerNetworkId != 0; }  // both players are guests of a match server
  const ConnectionPayload& Of(battle::Faction side) const { return side == battle::Faction::Blues ? host : guest; }
  // Replaces the host's data about the local player with the player's own. Returns false if the host had altered the
  // player's fleet.
  bool Restore(ConnectionPayload own);
  void Rate(float own, float opponents);  // sets both players' ratings to those that the service knows
  // Returns the battle's rules. They depend on no settings, so they are the same on both devices.
  battle::BattleRules Rules() const;
};

// Corrects the data that another device has sent about its player: truncates a long name, replaces an unknown captain
// or bodykit, and removes buildings and units that don't fit in the menus or that no player can own. Returns false if
// the player can't be played against, because the hull is unknown or the version differs.
bool Accept(ConnectionPayload& player);

}  // namespace warfleet::network
