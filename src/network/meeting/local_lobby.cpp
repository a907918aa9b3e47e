/*
 * Maintains the local copy of a lobby and reports changes to its subscribers. A user's setters go
 * through Change(), whose event the lobby passes on as its own. Records from the service enter
 * through ApplyRemoteData() and CopyDataFrom(), and GetDataForOnlineServices() prepares what goes
 * back. The maps of users and of their subscriptions share the same keys and must change together.
 */
#include "network/meeting/local_lobby.h"

#include "engine/base/log.h"

namespace warfleet::network {

// Raises one event for all differences: a new host flag and a new name give 1 | 2 = 3. Equal data
// raises nothing and keeps the previous flags.
void LocalLobbyUser::Change(UserData data) {
  int changed = 0;
  if (data.IsHost != IsHost()) changed |= static_cast<int>(UserMembers::IsHost);
  if (data.DisplayName != DisplayName()) changed |= static_cast<int>(UserMembers::DisplayName);
  if (data.ID != ID()) changed |= static_cast<int>(UserMembers::ID);
  if (changed == 0) return;

  // Stored before the event, so that handlers read the new values.
  _userData = std::move(data);
  _lastChanged = changed;
  _changed.Raise();
}

DataMap LocalLobbyUser::GetDataForOnlineServices() const {
  return {{"DisplayName", {DisplayName(), Visibility::Member}}};
}

std::shared_ptr<LocalLobby> LocalLobby::Create(const Lobby& lobby) {
  auto local = std::make_shared<LocalLobby>();
  local->ApplyRemoteData(lobby);
  return local;
}

std::vector<std::shared_ptr<LocalLobby>> LocalLobby::CreateLocalLobbies(const std::vector<Lobby>& lobbies) {
  std::vector<std::shared_ptr<LocalLobby>> locals;
  for (const Lobby& lobby : lobbies) locals.push_back(Create(lobby));
  return locals;
}

void LocalLobby::AddUser(std::shared_ptr<LocalLobbyUser> user) {
  if (_lobbyUsers.contains(user->ID())) return;
  Add(std::move(user));
  _changed.Raise();
}

void LocalLobby::RemoveUser(const LocalLobbyUser& user) {
  const std::string id = user.ID();  // a copy, since erasing may destroy the user
  if (_lobbyUsers.contains(id)) {
    _userChanges.erase(id);
    _lobbyUsers.erase(id);
  } else {
    log::Warning("Player " + user.DisplayName() + "(" + id + ") does not exist in lobby: " + LobbyID());
  }
  _changed.Raise();
}

// Raises no event itself; the callers do so once they have finished.
void LocalLobby::Add(std::shared_ptr<LocalLobbyUser> user) {
  _userChanges[user->ID()] = user->Changed().Subscribe([this] { _changed.Raise(); });
  const std::string id = user->ID();
  _lobbyUsers[id] = std::move(user);
}

static UserData DataOf(const LobbyPlayer& player, const Lobby& lobby) {
  const auto name = player.Data.find("DisplayName");
  return {.IsHost = lobby.HostId == player.Id,
          .DisplayName = name == player.Data.end() ? "" : name->second.Value.value_or(""),
          .ID = player.Id};
}

static LobbyData DataOf(const Lobby& lobby) {
  return {.LobbyID = lobby.Id,
          .LobbyCode = lobby.LobbyCode,
          .RelayJoinCode = lobby.ValueOf("RelayJoinCode"),
          .LobbyName = lobby.Name,
          .Private = lobby.IsPrivate,
          .MaxPlayerCount = lobby.MaxPlayers,
          .Region = lobby.ValueOf("Region"),
          .Latency = lobby.ValueOf("Latency")};
}

void LocalLobby::ApplyRemoteData(const Lobby& lobby) {
  Users users;
  for (const LobbyPlayer& player : lobby.Players) {
    const auto known = _lobbyUsers.find(player.Id);
    const bool hasData = !player.Data.empty();  // without data from the service, even a known player's name is cleared
    // A known member with data is passed on as the same object, so CopyDataFrom() compares it with
    // itself and leaves its name and host flag as they are. Otherwise, a new object supplies the
    // values.
    const bool staysSame = known != _lobbyUsers.end() && hasData;
    users[player.Id] = staysSame ? known->second : std::make_shared<LocalLobbyUser>(DataOf(player, lobby));
  }
  CopyDataFrom(DataOf(lobby), users);
}

void LocalLobby::CopyDataFrom(LobbyData data, const Users& users) {
  _data = std::move(data);

  const Users previous = _lobbyUsers;  // a copy, because the loop removes users
  for (const auto& [id, user] : previous) {
    const auto found = users.find(id);
    if (found != users.end()) {
      // Updates the existing object, so other holders of the pointer see the change and the
      // subscription stays valid.
      user->CopyDataFrom(*found->second);
    } else {
      _userChanges.erase(id);  // not user->ID(), which may have changed since the user was added
      _lobbyUsers.erase(id);
    }
  }

  for (const auto& [id, user] : users) {
    if (!_lobbyUsers.contains(id)) Add(user);
  }
  _changed.Raise();
}

// The first step raises the event with an empty lobby ID, which the facade's heartbeat takes as
// leaving; adding the user raises it again.
void LocalLobby::Reset(std::shared_ptr<LocalLobbyUser> localUser) {
  CopyDataFrom({}, {});
  AddUser(std::move(localUser));
}

// The keys must match those that DataOf() reads back from the service's record.
DataMap LocalLobby::GetDataForOnlineServices() const {
  return {{"RelayJoinCode", {_data.RelayJoinCode, Visibility::Public, DataIndex::S2}},
          {"Region", {_data.Region, Visibility::Public, DataIndex::S3}},
          {"Latency", {_data.Latency, Visibility::Public, DataIndex::N2}}};
}

}  // namespace warfleet::network
