// Lobbies, where players wait for an opponent.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

// Returns whether the player is in the host's lobby and that lobby contains this join code.
bool IsInvited(const Records::Session& session, const std::string& player, const std::string& host,
               const std::string& joinCode);

class LobbiesService final : public Lobbies::CallbackService {
 public:
  explicit LobbiesService(Desk& desk) : _desk(desk) {}
  grpc::ServerUnaryReactor* Create(grpc::CallbackServerContext* context, const LobbyChange* request,
                                   Lobby* lobby) override;
  grpc::ServerUnaryReactor* Join(grpc::CallbackServerContext* context, const LobbyChange* request,
                                 Lobby* lobby) override;
  grpc::ServerUnaryReactor* Query(grpc::CallbackServerContext* context, const LobbyQuery* request,
                                  LobbyList* list) override;
  grpc::ServerUnaryReactor* Get(grpc::CallbackServerContext* context, const LobbyChange* request,
                                Lobby* lobby) override;
  grpc::ServerUnaryReactor* Update(grpc::CallbackServerContext* context, const LobbyChange* request,
                                   Lobby* lobby) override;
  grpc::ServerUnaryReactor* UpdatePlayer(grpc::CallbackServerContext* context, const LobbyChange* request,
                                         Lobby* lobby) override;
  grpc::ServerUnaryReactor* Ping(grpc::CallbackServerContext* context, const LobbyChange* request, Nothing*) override;
  grpc::ServerUnaryReactor* RemovePlayer(grpc::CallbackServerContext* context, const LobbyChange* request,
                                         Nothing*) override;
  grpc::ServerUnaryReactor* Delete(grpc::CallbackServerContext* context, const LobbyChange* request, Nothing*) override;

 private:
  // Reads a lobby, applies `change` and stores the result. Starts over if another call has changed the lobby in the
  // meantime.
  template <class Change>
  Lobby ChangeLobby(const std::string& player, const LobbyChange& request, Change change);
  using Clock = std::chrono::steady_clock;
  // The players at each address, with the time until which they count towards its limit.
  using Origins = std::map<std::string, std::map<std::string, Clock::time_point>>;
  void LimitPerAddress(Origins& origins, const std::string& address, const std::string& player);
  bool IsBarred(const std::string& player, const std::string& home, Lobby& lobby);
  void RecordMeeting(const std::string& guest, const std::string& home, Lobby& lobby);
  void WithdrawInvitation(const std::string& player, const Lobby& left);
  void LeavePreviousLobby(const std::string& player, const std::string& lobbyId);

  Desk& _desk;
  std::mutex _mutex;
  Origins _hosts, _guests;
  std::unordered_map<std::string, std::string> _lastLobbies;  // the id of each guest's latest lobby
  Visits _meetings;  // by a player's id followed by the hash of an opponent's address
};

}  // namespace warfleet::online
