// Lobbies, where players wait for an opponent.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

// Returns whether the player is in the host's lobby and that lobby contains this join code.
bool IsInvited(const Records::Session& session, const std::string& player, const std::string& host,
               const std::string& joinCode);

// Limits how many players from one address can host or join lobbies at the same time. Otherwise, one person could fill
// the whole list, or take every free place in it.
class PlayersByAddress {
 public:
  explicit PlayersByAddress(int max) : _max(max) {}
  // Counts the player for as long as a lobby lasts without a ping. Throws a Refusal if the address has too many.
  void AddOrRefuse(const std::string& address, const std::string& player);
  void Remove(const std::string& address, const std::string& player);

 private:
  using Clock = std::chrono::steady_clock;
  using Players = std::map<std::string, Clock::time_point>;  // when each player stops counting towards the limit

  const int _max;
  Mutex _mutex;
  std::map<std::string, Players> _players GUARDED_BY(_mutex);
};

class LobbiesService final : public Lobbies::CallbackService {
 public:
  explicit LobbiesService(Desk& desk)
      : _desk(desk), _hostLimit(desk.settings.lobbiesPerAddress), _guestLimit(desk.settings.lobbiesPerAddress) {}
  Reactor* Create(Context* context, const LobbyChange* request, Lobby* lobby) override;
  Reactor* Join(Context* context, const LobbyChange* request, Lobby* lobby) override;
  Reactor* Query(Context* context, const LobbyQuery* request, LobbyList* list) override;
  Reactor* Get(Context* context, const LobbyChange* request, Lobby* lobby) override;
  Reactor* Update(Context* context, const LobbyChange* request, Lobby* lobby) override;
  Reactor* UpdatePlayer(Context* context, const LobbyChange* request, Lobby* lobby) override;
  Reactor* Ping(Context* context, const LobbyChange* request, Nothing*) override;
  Reactor* RemovePlayer(Context* context, const LobbyChange* request, Nothing*) override;
  Reactor* Delete(Context* context, const LobbyChange* request, Nothing*) override;

 private:
  // Reads a lobby, applies `change` and stores the result. Starts over if another call has just changed the lobby.
  template <class Change>
  Lobby ChangeLobby(const std::string& player, const LobbyChange& request, Change change);
  bool IsBarred(const std::string& player, const std::string& home, Lobby& lobby);
  void RecordMeeting(const std::string& guest, const std::string& home, Lobby& lobby);
  void WithdrawInvitation(const std::string& player, const Lobby& lobby);
  void LeavePreviousLobby(const std::string& player, const std::string& lobbyId) EXCLUDES(_mutex);

  Desk& _desk;
  PlayersByAddress _hostLimit, _guestLimit;
  Mutex _mutex;
  std::unordered_map<std::string, std::string> _lastLobbies GUARDED_BY(_mutex);  // the id of each guest's latest lobby
  Visits _meetings;  // by a player's id followed by the hash of an opponent's address
};

}  // namespace warfleet::online
