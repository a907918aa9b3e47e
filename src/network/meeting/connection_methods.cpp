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
#include "network/meeting/connection_status.h"
#include "network/meeting/lobby_facade.h"
#include "network/service/authentication.h"

namespace warfleet::network {

// Puts a bare IPv6 address in brackets, to tell its own colons from the one before the port.
Route Route::At(const std::string& place) const {
  const bool isBareIpv6 = place.find(':') != place.rfind(':') && !place.starts_with('[');
  if (isBareIpv6) return At("[" + place + "]");

  Route route = *this;
  const size_t bracket = place.find(']');
  const size_t afterBracket = bracket == std::string::npos ? 0 : bracket + 1;
  const size_t colon = std::min(place.find(':', afterBracket), place.size());
  if (colon > 0) route.address = place.substr(0, colon);
  if (colon < place.size()) {
    uint16_t number = 0;
    std::from_chars(place.data() + colon + 1, place.data() + place.size(), number);
    if (number > 0) route.port = number;
  }
  return route;
}

std::string ConnectionPayload::Encode() const {
  return nlohmann::ordered_json{{"playerId", playerId},
                                {"playerName", playerName},
                                {"playerHullPrefabName", playerHullPrefabName},
                                {"playerScore", playerScore},
                                {"playerNetworkId", playerNetworkId},
                                {"playerCaptainPrefabName", playerCaptainPrefabName},
                                {"playerGameMap", playerGameMap},
                                {"playerRating", playerRating},
                                {"playerBodykit", playerBodykit},
                                {"gameVersion", gameVersion},
                                {"ticket", ticket},
                                {"avoided", avoided},
                                {"buildings", buildings},
                                {"units", units},
                                {"variants", variants}}
      .dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

std::optional<ConnectionPayload> ConnectionPayload::Decode(std::string_view text) {
  constexpr size_t maxBytes = 16 * 1024;
  if (text.size() > maxBytes) return std::nullopt;
  const nlohmann::json json = nlohmann::json::parse(text, nullptr, false);
  if (!json.is_object()) return std::nullopt;

  ConnectionPayload payload;
  const auto read = [&json](const char* name, auto& field) {
    const auto found = json.find(name);
    if (found != json.end()) found->get_to(field);
  };
  try {
    read("playerId", payload.playerId);
    read("playerName", payload.playerName);
    read("playerHullPrefabName", payload.playerHullPrefabName);
    read("playerScore", payload.playerScore);
    read("playerNetworkId", payload.playerNetworkId);
    read("playerCaptainPrefabName", payload.playerCaptainPrefabName);
    read("playerGameMap", payload.playerGameMap);
    read("playerRating", payload.playerRating);
    read("playerBodykit", payload.playerBodykit);
    read("gameVersion", payload.gameVersion);
    read("ticket", payload.ticket);
    read("avoided", payload.avoided);
    read("buildings", payload.buildings);
    read("units", payload.units);
    read("variants", payload.variants);
  } catch (const nlohmann::json::exception&) {
    return std::nullopt;  // a field of the wrong type
  }
  if (!std::isfinite(payload.playerRating)) return std::nullopt;
  return payload;
}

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
    if (variant >= 0) payload.variants[name] = variant;
  }
  return payload;
}

void ConnectionMethodBase::SetConnectionPayload(std::string playerId, std::string playerName) {
  ConnectionPayload payload = ConnectionPayload::OfThisDevice(std::move(playerName));
  payload.playerId = std::move(playerId);
  _setup.connectionData = payload.Encode();
}

std::string ConnectionMethodBase::GetPlayerId() const {
  return _service.PlayerId().empty() ? ClientPrefs::GetGuid() + _profileManager.Profile() : _service.PlayerId();
}

ConnectionMethodIP::ConnectionMethodIP(std::string ip, uint16_t port, ConnectionSetup& setup, OnlineService& service,
                                       ProfileManager& profileManager, std::string playerName)
    : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)),
      _ipaddress(std::move(ip)),
      _port(port) {}

Task<> ConnectionMethodIP::SetupClientConnectionAsync() {
  SetConnectionPayload(GetPlayerId(), _playerName);
  _setup.route = {std::nullopt, _ipaddress, _port};
  co_return;
}

ConnectionMethodLobby::ConnectionMethodLobby(LobbyServiceFacade& lobbyServiceFacade, LocalLobby& localLobby,
                                             int latencyLimit, ConnectionSetup& setup, OnlineService& service,
                                             ProfileManager& profileManager, std::string playerName)
    : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)),
      _lobbyServiceFacade(lobbyServiceFacade),
      _localLobby(localLobby),
      _latencyLimit(latencyLimit) {}

// Returns the first two bytes, which are enough to tell connections apart in a log.
static std::string Beginning(const std::string& data) {
  return data.size() < 2 ? "-" : fmt::format("{} {}", static_cast<uint8_t>(data[0]), static_cast<uint8_t>(data[1]));
}

Task<> ConnectionMethodLobby::SetupClientConnectionAsync() {
  log::Message("Setting up Relay client");
  SetConnectionPayload(GetPlayerId(), _playerName);
  if (!_lobbyServiceFacade.CurrentOnlineLobby())
    throw std::runtime_error("Trying to start relay while Lobby isn't set");

  const std::string joinCode = _localLobby.RelayJoinCode();
  log::Message("Setting client relay with join code " + BeginningOf(joinCode));
  const Allocation joined = co_await _service.JoinAllocation(joinCode);
  log::Message(fmt::format("client: {}, host: {}, client: {}", Beginning(joined.ConnectionData),
                           Beginning(joined.HostConnectionData), joined.AllocationId));

  co_await _lobbyServiceFacade.UpdatePlayerRelayInfoAsync(joined.AllocationId, joinCode);
  _setup.route = {joined};
}

Task<> ConnectionMethodLobby::SetupHostConnectionAsync() {
  log::Message("Setting up Relay host");
  SetConnectionPayload(GetPlayerId(), _playerName);
  const Allocation allocation = co_await _service.CreateAllocation(MaxConnectedPlayers);
  log::Message(fmt::format("server: connection data: {}, allocation ID:{}, region:{}",
                           Beginning(allocation.ConnectionData), allocation.AllocationId, allocation.Region));

  const std::vector<LatencyResult> latencies = co_await _service.MeasureLatency({allocation.Region});
  const int latency = latencies.front().AverageLatencyMs;
  log::Message("===>host latency ---> " + std::to_string(latency));
  const int hostsShare = _latencyLimit / 2;  // the rest is for the guest's way to the relay
  if (latency > hostsShare) throw std::runtime_error("The latency to the relay is too high to host a match.");

  _localLobby.SetRelayJoinCode(allocation.JoinCode);
  _localLobby.SetRegion(allocation.Region);
  _localLobby.SetLatency(std::to_string(latency));
  const bool isPublished = co_await _lobbyServiceFacade.UpdateLobbyDataAsync(_localLobby.GetDataForOnlineServices());
  if (!isPublished)
    throw Disconnected({ConnectStatus::Reconnecting}, "the join code could not be published in the lobby");
  co_await _lobbyServiceFacade.UpdatePlayerRelayInfoAsync(allocation.AllocationId, allocation.JoinCode);
  _setup.route = {allocation};
}

}  // namespace warfleet::network
