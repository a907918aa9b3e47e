/*
 * Prepares what a device needs before it can host or join a match: a JSON text that introduces its
 * player, and the route to the other side. Both connection methods write these into the
 * ConnectionSetup passed to them, the text first and the route last. The direct method only copies
 * an address and port, while the relay method awaits the online service between the two steps.
 * There, the host has to publish its join code in the lobby before a guest's setup can use it.
 */
#include "network/meeting/connection_methods.h"

#include <fmt/format.h>

#include <charconv>
#include <nlohmann/json.hpp>

#include "battle/scene/battle_scene_helpers.h"
#include "core/fetchers.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/log.h"
#include "network/match/match_record.h"
#include "network/meeting/connection_manager.h"
#include "network/meeting/connection_status.h"
#include "network/meeting/lobby_facade.h"
#include "network/service/authentication.h"

namespace warfleet::network {

// Splits text like "192.168.0.2:7777" into address and port. An IPv6 address contains colons itself, so it needs
// brackets if a port follows.
static std::pair<std::string, std::string> AddressAndPort(const std::string& place) {
  const size_t colon = place.rfind(':');
  const bool isBareIpv6 = place.find(':') != colon && !place.starts_with('[');
  if (isBareIpv6) return {"[" + place + "]", ""};
  // "[::1]" contains colons but ends with a bracket, so it has no port; "[::1]:7777" splits after
  // the bracket.
  const bool hasPort = colon != std::string::npos && !place.ends_with(']');
  if (!hasPort) return {place, ""};
  return {place.substr(0, colon), place.substr(colon + 1)};
}

Route Route::WithPlace(const std::string& place) const {
  const auto [newAddress, newPort] = AddressAndPort(place);
  uint16_t number = 0;  // stays 0 without a valid port
  // On failure from_chars leaves the number untouched, so "abc" and the too large "70000" both
  // count as a missing port.
  std::from_chars(newPort.data(), newPort.data() + newPort.size(), number);

  // Starting from a copy keeps the relay and the proxy. For ":8000" the address is empty, so only
  // the port changes.
  Route route = *this;
  if (!newAddress.empty()) route.address = newAddress;
  if (number > 0) route.port = number;
  return route;
}

// Calls `use` with each field and its name in the message.
template <class Payload, class Use>
static void ForEachField(Payload& payload, const Use& use) {
  // Encoding and decoding both use this list, so a field added here works in both directions. A
  // renamed field would no longer be found in text from a device that uses the old name.
  use("playerId", payload.playerId);
  use("playerName", payload.playerName);
  use("playerHullPrefabName", payload.playerHullPrefabName);
  use("playerScore", payload.playerScore);
  use("playerNetworkId", payload.playerNetworkId);
  use("playerCaptainPrefabName", payload.playerCaptainPrefabName);
  use("playerGameMap", payload.playerGameMap);
  use("playerRating", payload.playerRating);
  use("playerBodykit", payload.playerBodykit);
  use("gameVersion", payload.gameVersion);
  use("ticket", payload.ticket);
  use("avoided", payload.avoided);
  use("buildings", payload.buildings);
  use("units", payload.units);
  use("variants", payload.variants);
}

std::string ConnectionPayload::Encode() const {
  nlohmann::ordered_json json;
  ForEachField(*this, [&json](const char* name, const auto& field) { json[name] = field; });
  // Invalid UTF-8, for example in a player's name, becomes a replacement character; the default
  // error handler would throw instead.
  return json.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

std::optional<ConnectionPayload> ConnectionPayload::Decode(std::string_view text) {
  constexpr size_t maxBytes = 16 * 1024;
  if (text.size() > maxBytes) return std::nullopt;
  // With exceptions turned off, a syntax error yields a discarded value, which isn't an object.
  // The next check therefore refuses both broken text and valid JSON such as [1].
  const nlohmann::json json = nlohmann::json::parse(text, nullptr, false);
  if (!json.is_object()) return std::nullopt;

  ConnectionPayload payload;
  const auto read = [&json](const char* name, auto& field) {
    // A missing field keeps its default, such as -1 for playerBodykit, and unknown names are
    // ignored.
    const auto found = json.find(name);
    if (found != json.end()) found->get_to(field);
  };
  try {
    ForEachField(payload, read);
  } catch (const nlohmann::json::exception&) {
    return std::nullopt;  // a field of the wrong type
  }
  // A number such as 1e39 is valid JSON but exceeds the range of a float, so the rating could end
  // up infinite.
  if (!std::isfinite(payload.playerRating)) return std::nullopt;
  return payload;
}

// Leaves playerId, playerNetworkId, ticket and avoided at their defaults, because the loadout
// doesn't determine them. SetConnectionPayload() adds the ID.
ConnectionPayload ConnectionPayload::OfThisDevice(std::string playerName) {
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  const data::Loadout& loadout = *game.PlayerLoadout;
  ConnectionPayload payload;
  payload.playerName = std::move(playerName);
  payload.playerHullPrefabName = loadout.Hull.PrefabName();
  payload.playerScore = game.LifetimeDestructionScore;
  payload.playerCaptainPrefabName = loadout.CaptainName();
  payload.playerGameMap = game.GameMap;
  payload.playerRating = game.BattleWinScore();
  payload.playerBodykit = loadout.SelectedBodykit;
  payload.gameVersion = MatchVersion();

  PrefabFetcher prefabs;
  const battle::SideSetup side = battle::SetupOf(loadout, prefabs);
  for (const data::BuildingKey& building : side.buildings) payload.buildings.push_back(building.PrefabName());
  for (const data::UnitKey& unit : side.units) payload.units.push_back(unit.PrefabName());
  for (const auto& [name, variant] : side.variants) {
    // Negative variants are left out, so the receiver finds no entry for that name.
    if (variant >= 0) payload.variants[name] = variant;
  }
  return payload;
}

void ConnectionMethodBase::SetConnectionPayload(std::string playerId, std::string playerName) {
  ConnectionPayload payload = ConnectionPayload::OfThisDevice(std::move(playerName));
  payload.playerId = std::move(playerId);
  // The text is a snapshot: a loadout changed afterwards is sent only if this method runs again.
  _setup.connectionData = payload.Encode();
}

std::string ConnectionMethodBase::GetPlayerId() const {
  // Without an ID from the service, the profile is appended to the GUID, which keeps two profiles
  // apart even if they get the same GUID.
  return _service.PlayerId().empty() ? ClientPrefs::GetGuid() + _profileManager.Profile() : _service.PlayerId();
}

ConnectionMethodIP::ConnectionMethodIP(std::string ip, uint16_t port, ConnectionSetup& setup, OnlineService& service,
                                       ProfileManager& profileManager, std::string playerName)
    : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)),
      _ipaddress(std::move(ip)),
      _port(port) {}

// Serves hosts too, for whom the address and port are where they listen. Assigning a whole new
// route also drops any relay left from an earlier setup.
Task<> ConnectionMethodIP::SetupClientConnectionAsync() {
  SetConnectionPayload(GetPlayerId(), _playerName);
  _setup.route = {.address = _ipaddress, .port = _port};
  co_return;
}

ConnectionMethodLobby::ConnectionMethodLobby(LobbyServiceFacade& lobbyServiceFacade, LocalLobby& localLobby,
                                             ConnectionSetup& setup, OnlineService& service,
                                             ProfileManager& profileManager, std::string playerName)
    : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)),
      _lobbyServiceFacade(lobbyServiceFacade),
      _localLobby(localLobby) {}

// Returns the first two bytes, which are enough to tell connections apart in a log.
static std::string Beginning(const std::string& data) {
  // The casts make fmt print numbers instead of characters, so the bytes 0x0A and 0xFF appear as
  // "10 255".
  return data.size() < 2 ? "-" : fmt::format("{} {}", static_cast<uint8_t>(data[0]), static_cast<uint8_t>(data[1]));
}

// Logs the client's and the host's data, and then the ID of the client's allocation.
static void LogClient(const Allocation& joined) {
  log::Message(fmt::format("client: {}, host: {}, client: {}", Beginning(joined.ConnectionData),
                           Beginning(joined.HostConnectionData), joined.AllocationId));
}

Task<> ConnectionMethodLobby::SetupClientConnectionAsync() {
  log::Message("Setting up Relay client");
  SetConnectionPayload(GetPlayerId(), _playerName);
  if (!_lobbyServiceFacade.CurrentOnlineLobby())
    throw std::runtime_error("Trying to start relay while Lobby isn't set");

  // Copied before the first co_await, so that the code used to join is also the one reported to
  // the lobby, even if the lobby changes in between.
  const std::string joinCode = _localLobby.RelayJoinCode();
  log::Message("Setting client relay with join code " + BeginningOf(joinCode));
  const Allocation joined = co_await _service.JoinAllocation(joinCode);
  LogClient(joined);
  co_await _lobbyServiceFacade.UpdatePlayerRelayInfoAsync(joined.AllocationId, joinCode);
  // Set last, so a failure in any step above leaves the route as it was.
  _setup.route = {.relay = joined};
}

Task<> ConnectionMethodLobby::SetupHostConnectionAsync() {
  log::Message("Setting up Relay host");
  SetConnectionPayload(GetPlayerId(), _playerName);
  const Allocation allocation = co_await _service.CreateAllocation(MaxConnectedPlayers);
  log::Message(fmt::format("server: connection data: {}, allocation ID:{}, region:{}",
                           Beginning(allocation.ConnectionData), allocation.AllocationId, allocation.Region));

  // Only the allocation's own region is measured, so the first result is the one that counts.
  const std::vector<LatencyResult> latencies = co_await _service.MeasureLatency({allocation.Region});
  const int latency = latencies.front().AverageLatencyMs;  // MeasureLatency() throws if there is none
  log::Message("===>host latency ---> " + std::to_string(latency));
  // With a limit of 200 ms the host may use 100: a latency of 100 passes and 101 throws. This
  // happens before the join code is published, so no guest gets a code for a host that gives up.
  const int hostsShare = ConnectionManager::LatencyLimit() / 2;  // the guest's connection to the relay may use the rest
  if (latency > hostsShare) throw std::runtime_error("The latency to the relay is too high to host a match.");

  // All three values are stored locally first, so that a single update can carry them to the
  // lobby.
  _localLobby.SetRelayJoinCode(allocation.JoinCode);
  _localLobby.SetRegion(allocation.Region);
  _localLobby.SetLatency(std::to_string(latency));
  const bool isPublished = co_await _lobbyServiceFacade.UpdateLobbyDataAsync(_localLobby.GetDataForOnlineServices());
  // Guests couldn't join without the code. The status marks this as a temporary failure, unlike
  // the plain runtime_error for high latency.
  if (!isPublished) throw Disconnected({ServiceUnavailable}, "the join code could not be published in the lobby");
  co_await _lobbyServiceFacade.UpdatePlayerRelayInfoAsync(allocation.AllocationId, allocation.JoinCode);
  _setup.route = {.relay = allocation};
}

}  // namespace warfleet::network
