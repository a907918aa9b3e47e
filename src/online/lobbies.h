// Where players wait for each other.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

// Whether the player is in the lobby by which this host invites to the match with that code.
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
  // Reads, changes and stores one lobby; begins again when somebody else was quicker.
  template <class Change>
  Lobby ChangeLobby(const std::string& player, const LobbyChange& request, Change change);
  using Clock = std::chrono::steady_clock;
  // By address: until when each player counts.
  using Origins = std::map<std::string, std::map<std::string, Clock::time_point>>;
  void KeepOrigin(Origins& origins, const std::string& address, const std::string& player);
  bool IsShut(const std::string& player, const std::string& home, Lobby& lobby);
  void TakeInvitation(const std::string& player, const Lobby& left);
  void LeaveLast(const std::string& player, const std::string& lobbyId);

  Desk& _desk;
  std::mutex _mutex;
  Origins _hosts, _guests;
  std::unordered_map<std::string, std::string> _places;  // by guest: the lobby that he has joined last
  Visits _meetings;                                      // by a player, and the address of those whom he has met
};

}  // namespace warfleet::online
