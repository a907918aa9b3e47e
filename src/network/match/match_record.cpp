/*
 * Turns the description of a match into JSON and back, cleans what a device claims about its
 * player, and derives the battle's rules from the result. Text enters through Decode(), which
 * passes both players through Accept(): this rejects an unknown hull or a different version and
 * corrects the rest in place. Rules() relies on that and looks up the hull without checking it
 * again. Restore() puts the local player's own data back over what the host has sent.
 */
#include "network/match/match_record.h"

#include <fmt/format.h>

#include <nlohmann/json.hpp>

#include "battle/buildables/build_speed.h"
#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
#include "battle/scene/battle_scene_helpers.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/remote_config.h"
#include "engine/base/device.h"
#include "engine/base/utf8.h"
#include "engine/objects/templates.h"
#include "engine/ui/texts.h"

namespace warfleet::network {

using namespace data::StaticPrefabKeys;

std::string MatchVersion() {
  constexpr uint32_t fingerprintLimit = 1'000'000;  // older versions of the game must be able to parse it as a number
  // The remainder isn't padded with zeros: a fingerprint of 7000042 becomes 42, so game 1.0.0 with
  // protocol 12 gives "1.0.0/12.42".
  return fmt::format("{}/{}.{}", Device::applicationVersion, ProtocolVersion,
                     Templates::FingerprintOf("BattleScene") % fingerprintLimit);
}

// A version looks like "1.0.0/12.345678": the game's version, the protocol's, and a fingerprint of the templates. Only
// the first two tell which of two games is older. A missing protocol counts as 0.
OtherVersion CompareWithOwn(const std::string& matchVersion) {
  const size_t slash = matchVersion.find('/');
  const bool hasProtocol = slash != std::string::npos;
  // Without a slash, `slash` is npos and the whole text is the game's version. "1.0.0" then has
  // protocol 0, so it is older than a game 1.0.0 with protocol 12.
  const std::string gameVersion = matchVersion.substr(0, slash);
  const std::string afterSlash = hasProtocol ? matchVersion.substr(slash + 1) : "0";
  const std::string protocolVersion = afterSlash.substr(0, afterSlash.find('.'));
  try {
    std::strong_ordering order = data::CompareVersions(gameVersion, Device::applicationVersion);
    // The protocol only breaks a tie, so a newer game with a lower protocol still counts as newer.
    if (order == 0) order = data::CompareVersions(protocolVersion, std::to_string(ProtocolVersion));
    if (order < 0) return OtherVersion::Older;
    if (order > 0) return OtherVersion::Newer;
  } catch (const std::invalid_argument&) {
    // The text isn't a version.
  }
  return OtherVersion::Unknown;
}

std::string MatchRecord::Encode(battle::Faction receiver) const {
  // The two devices get texts that differ in `isOnLeft`, which becomes `mine` in Decode(). The
  // error handler replaces invalid UTF-8, for example in a player's name, where dump() would
  // otherwise throw.
  return nlohmann::json{{"host", host.Encode()},
                        {"guest", guest.Encode()},
                        {"map", static_cast<int>(map)},
                        {"isOnLeft", receiver == battle::Faction::Blues}}
      .dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

// Returns null if there is no such value. Copies nothing, because deeply nested data could overflow the stack.
template <class T>
static const T* FindValue(const nlohmann::json& json, const char* name) {
  const auto found = json.find(name);
  // get_ptr() returns null for a value of another type, so a number where text is expected counts
  // as missing.
  return found == json.end() ? nullptr : found->get_ptr<const T*>();
}

static std::optional<ConnectionPayload> FindPlayer(const nlohmann::json& json, const char* name) {
  const auto* const text = FindValue<std::string>(json, name);
  if (!text) return std::nullopt;
  std::optional<ConnectionPayload> player = ConnectionPayload::Decode(*text);
  // Accept() also corrects the player in place, so the returned data may differ from what was
  // sent.
  if (!player || !Accept(*player)) return std::nullopt;
  return player;
}

std::optional<MatchRecord> MatchRecord::Decode(std::string_view text) {
  constexpr size_t maxBytes = 40 * 1024;
  // Checked before parsing, so that oversized text costs no parsing time or memory.
  if (text.size() > maxBytes) return std::nullopt;
  // With exceptions turned off, invalid JSON yields a discarded value, which fails the is_object()
  // test below.
  const nlohmann::json json = nlohmann::json::parse(text, nullptr, false);
  if (!json.is_object()) return std::nullopt;

  std::optional<ConnectionPayload> host = FindPlayer(json, "host");
  std::optional<ConnectionPayload> guest = FindPlayer(json, "guest");
  if (!host || !guest) return std::nullopt;

  const auto* const map = FindValue<int64_t>(json, "map");  // ConnectionManager checks if the player can play there
  const auto* const isOnLeft = FindValue<bool>(json, "isOnLeft");
  // A missing or mistyped flag puts the receiver on the right, and a missing map becomes index 0.
  return MatchRecord{*std::move(host), *std::move(guest), data::ArenaAt(map ? static_cast<int>(*map) : 0),
                     isOnLeft && *isOnLeft ? battle::Faction::Blues : battle::Faction::Reds};
}

template <class TKey>
static std::vector<TKey> KeysOf(const std::vector<std::string>& names, const std::vector<TKey>& all) {
  std::vector<TKey> keys;
  // Going through `all` instead of `names` drops unknown names and gives both devices the same
  // order: names {C, A} with keys {A, B, C} give {A, C}.
  for (const TKey& key : all) {
    if (std::find(names.begin(), names.end(), key.PrefabName()) != names.end()) keys.push_back(key);
  }
  return keys;
}

static BuildingCategory CategoryOf(const data::BuildingKey& key) { return key.GetBuildingCategory(); }
static UnitCategory CategoryOf(const data::UnitKey& key) { return key.GetUnitCategory(); }

template <class TKey>
static void KeepWhatFitsMenu(std::vector<std::string>& names, const std::vector<TKey>& all) {
  using Category = decltype(CategoryOf(all.front()));
  std::map<Category, int> numOfKept;
  std::vector<std::string> kept;
  // Earlier names win, and their order is kept. With a limit of 2, the names {a, b, a, c} of one
  // category become {a, b}.
  for (const std::string& name : names) {
    const auto key = std::ranges::find(all, name, &TKey::PrefabName);
    const bool isRepeated = std::find(kept.begin(), kept.end(), name) != kept.end();
    // Skipped before the count, so that unknown and repeated names don't use up a place in the
    // menu.
    if (key == all.end() || isRepeated) continue;

    int& numInCategory = numOfKept[CategoryOf(*key)];
    if (numInCategory == battle::MaxPerCategory) continue;
    ++numInCategory;
    kept.push_back(name);
  }
  names = std::move(kept);
}

static std::optional<data::HullKey> FindHull(const std::string& name) {
  const std::vector<data::HullKey> hulls = Hulls::AllKeysExplicit();
  const auto found = std::ranges::find(hulls, name, &data::HullKey::PrefabName);
  const bool isAvailable = found != hulls.end() && *found != Hulls::FortressPrime;  // players can't get that one
  // Returns a copy, because `hulls` ends with this function.
  return isAvailable ? std::optional(*found) : std::nullopt;
}

// Both players must have passed Accept(), because dereferencing an empty optional hull is
// undefined behaviour.
battle::BattleRules MatchRecord::Rules() const {
  battle::BattleRules rules;
  rules.mode = GameMode::PvP_1VS1;
  rules.level = static_cast<int>(map) + 1;
  rules.combat = battle::CombatRules::ForMatch();
  for (const battle::Faction side : {battle::Faction::Blues, battle::Faction::Reds}) {
    const ConnectionPayload& player = Of(side);
    rules.Of(side) = {.isPerson = true,
                      .hull = *FindHull(player.playerHullPrefabName),  // Accept() has checked that it exists
                      .buildings = KeysOf(player.buildings, Buildings::AllKeys()),
                      .units = KeysOf(player.units, Units::AllKeys()),
                      .variants = player.variants,
                      .bodykit = player.playerBodykit,
                      .buildSpeedMultiplier = battle::BuildSpeedCalculator::PlayerBuildSpeed};
  }
  return rules;
}

// The order of buildings and units matters here, so both players should have passed Accept()
// first. Otherwise, entries that it removes would look like a changed fleet.
static bool HaveSameFleet(const ConnectionPayload& one, const ConnectionPayload& other) {
  return one.playerHullPrefabName == other.playerHullPrefabName && one.playerBodykit == other.playerBodykit &&
         one.buildings == other.buildings && one.units == other.units && one.variants == other.variants;
}

bool MatchRecord::Restore(ConnectionPayload own) {
  ConnectionPayload& stored = mine == battle::Faction::Blues ? host : guest;
  const bool couldHostAccept = Accept(own);
  if (!couldHostAccept) return false;  // an honest host would have turned this player away

  // Must be compared before `stored` is overwritten. The player's own fleet is stored even if the
  // comparison fails.
  const bool hasHostKeptFleet = HaveSameFleet(own, stored);
  // IsOnServer() reads the host's id, so for a player on the left, another id could change its
  // answer.
  own.playerNetworkId = stored.playerNetworkId;
  if (IsOnServer()) own.playerRating = stored.playerRating;  // the match server may know the rating from the service
  stored = std::move(own);
  return hasHostKeptFleet;
}

void MatchRecord::Rate(float own, float opponents) {
  const bool isOnLeft = mine == battle::Faction::Blues;
  // For a player on the right, Rate(1200, 1300) gives the host 1300 and the guest 1200.
  host.playerRating = isOnLeft ? own : opponents;
  guest.playerRating = isOnLeft ? opponents : own;
}

// Truncates a name to the length that players can enter.
static std::string TruncateName(std::string name) {
  constexpr int maxLetters = 18;
  std::string_view rest = name;
  for (int i = 0; i < maxLetters && !rest.empty(); ++i) utf8::Take(rest);
  // `rest` is what remains after the letters taken, so the cut falls between letters, not inside
  // one. Twenty letters of two bytes leave 4 of 40 bytes in `rest`, and the name keeps 36.
  name.resize(name.size() - rest.size());
  return name;
}

static bool CanHaveVariant(const std::string& name, int variant) {
  const std::vector<int> variants = battle::FindVariantsOf(name);
  return std::find(variants.begin(), variants.end(), variant) != variants.end();
}

// Replaces an unknown captain, and a bodykit that is unknown or belongs to another hull.
static void CorrectLooks(ConnectionPayload& player) {
  const bool isCaptainKnown =
      std::ranges::count(CaptainExos::AllKeys(), player.playerCaptainPrefabName, &data::CaptainExoKey::PrefabName) > 0;
  // The match scene dereferences its search for the opponent's captain, so an unknown name mustn't
  // remain.
  if (!isCaptainKnown) player.playerCaptainPrefabName = CaptainExo::CaptainExo000.PrefabName();

  const battle::Bodykit* const bodykit = battle::FindBodykit(player.playerBodykit);
  if (!bodykit || bodykit->cruiserType != player.playerHullPrefabName) player.playerBodykit = -1;  // none
}

// Returns false for an unknown hull or another version. Corrects everything else.
bool Accept(ConnectionPayload& player) {
  // Compares the whole text, so a different fingerprint is enough to refuse a player, even where
  // CompareWithOwn() returns Unknown. A refused player is left unchanged.
  if (player.gameVersion != MatchVersion() || !FindHull(player.playerHullPrefabName)) return false;

  // Truncated last, so that the limit applies to the sanitised name.
  player.playerName = TruncateName(texts::Sanitised(player.playerName));
  CorrectLooks(player);
  KeepWhatFitsMenu(player.buildings, Buildings::AllKeys());
  std::vector<data::UnitKey> units = Units::AllKeys();
  std::erase(units, Units::TestAircraft);  // players can't get it
  KeepWhatFitsMenu(player.units, units);
  std::erase_if(player.variants, [](const auto& entry) { return !CanHaveVariant(entry.first, entry.second); });
  return true;
}

}  // namespace warfleet::network
