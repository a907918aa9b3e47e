// The game's own copy of a lobby and its members. Both raise an event for every change.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/event.h"
#include "network/service/records.h"

namespace warfleet::network {

enum class UserMembers { None = 0, IsHost = 1, DisplayName = 2, ID = 4 };  // flags

struct UserData {
  bool IsHost = false;
  std::string DisplayName;
  std::string ID;
  bool operator==(const UserData&) const = default;
};

class LocalLobbyUser {
 public:
  LocalLobbyUser() = default;
  explicit LocalLobbyUser(UserData data) : _userData(std::move(data)) {}

  bool IsHost() const { return _userData.IsHost; }
  const std::string& DisplayName() const { return _userData.DisplayName; }
  const std::string& ID() const { return _userData.ID; }
  void SetIsHost(bool isHost) { Change({isHost, DisplayName(), ID()}); }
  void SetDisplayName(std::string name) { Change({IsHost(), std::move(name), ID()}); }
  void SetID(std::string id) { Change({IsHost(), DisplayName(), std::move(id)}); }
  void CopyDataFrom(const LocalLobbyUser& other) { Change(other._userData); }
  void ResetState() { _userData.IsHost = false; }

  const Event<>& Changed() const { return _changed; }
  int LastChanged() const { return _lastChanged; }  // UserMembers flags of the last change

  DataMap GetDataForOnlineServices() const;

 private:
  void Change(UserData data);
  UserData _userData;
  int _lastChanged = 0;
  Event<> _changed;
};

struct LobbyData {
  std::string LobbyID;
  std::string LobbyCode;
  std::optional<std::string> RelayJoinCode;
  std::string LobbyName;
  bool Private = false;
  int MaxPlayerCount = 0;
  std::optional<std::string> Region;
  std::optional<std::string> Latency;  // the host's latency to the relay, in ms
  std::string MatchIP, MatchPort;      // address of the match server, for lobbies that lead to one
};

class LocalLobby {
 public:
  using Users = std::map<std::string, std::shared_ptr<LocalLobbyUser>>;

  static std::shared_ptr<LocalLobby> Create(const Lobby& lobby);
  static std::vector<std::shared_ptr<LocalLobby>> CreateLocalLobbies(const std::vector<Lobby>& lobbies);

  const Users& LobbyUsers() const { return _lobbyUsers; }
  int PlayerCount() const { return static_cast<int>(_lobbyUsers.size()); }
  const LobbyData& Data() const { return _data; }
  const std::string& LobbyID() const { return _data.LobbyID; }
  std::string RelayJoinCode() const { return _data.RelayJoinCode.value_or(""); }

  // These raise Changed() even if the value is the same, so that the service receives it again.
  void SetRelayJoinCode(std::string code) { Set(_data.RelayJoinCode, std::move(code)); }
  void SetRegion(std::string region) { Set(_data.Region, std::move(region)); }
  void SetLatency(std::string latency) { Set(_data.Latency, std::move(latency)); }

  void AddUser(std::shared_ptr<LocalLobbyUser> user);
  void RemoveUser(const LocalLobbyUser& user);
  // Keeps the LocalLobbyUser objects of members who are already known.
  void ApplyRemoteData(const Lobby& lobby);
  void CopyDataFrom(LobbyData data, const Users& users);
  void Reset(std::shared_ptr<LocalLobbyUser> localUser);  // leaves only the local user

  const Event<>& Changed() const { return _changed; }

  DataMap GetDataForOnlineServices() const;

 private:
  void Set(std::optional<std::string>& field, std::string value) {
    field = std::move(value);
    _changed.Raise();
  }
  void Add(std::shared_ptr<LocalLobbyUser> user);

  Users _lobbyUsers;
  std::map<std::string, Subscription> _userChanges;
  LobbyData _data;
  Event<> _changed;
};

}  // namespace warfleet::network
