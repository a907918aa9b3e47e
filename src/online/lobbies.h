// Where players wait for each other.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

class LobbiesService final : public Lobbies::Service {
 public:
  explicit LobbiesService(Desk& desk) : _desk(desk) {}
  grpc::Status Create(grpc::ServerContext* context, const LobbyChange* request, Lobby* lobby) override;
  grpc::Status Join(grpc::ServerContext* context, const LobbyChange* request, Lobby* lobby) override;
  grpc::Status Query(grpc::ServerContext* context, const LobbyQuery* request, LobbyList* list) override;
  grpc::Status Get(grpc::ServerContext* context, const LobbyChange* request, Lobby* lobby) override;
  grpc::Status Update(grpc::ServerContext* context, const LobbyChange* request, Lobby* lobby) override;
  grpc::Status UpdatePlayer(grpc::ServerContext* context, const LobbyChange* request, Lobby* lobby) override;
  grpc::Status Ping(grpc::ServerContext* context, const LobbyChange* request, Nothing*) override;
  grpc::Status RemovePlayer(grpc::ServerContext* context, const LobbyChange* request, Nothing*) override;
  grpc::Status Delete(grpc::ServerContext* context, const LobbyChange* request, Nothing*) override;

 private:
  // Reads, changes and stores one lobby; begins again when somebody else was quicker.
  template <class Change>
  Lobby ChangeLobby(const std::string& player, const LobbyChange& request, Change change);
  Desk& _desk;
};

}  // namespace warfleet::online
