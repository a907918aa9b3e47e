// Who plays, how well, and what the operators have to say.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

class PlayersService final : public Players::Service {
 public:
  explicit PlayersService(Desk& desk) : _desk(desk) {}
  grpc::Status SignIn(grpc::ServerContext* context, const SignInRequest* request, Player* player) override;
  grpc::Status SetPlayerName(grpc::ServerContext* context, const Player* player, Nothing*) override;
  grpc::Status DeleteAccount(grpc::ServerContext* context, const Nothing*, Nothing*) override;

 private:
  Desk& _desk;
};

class BoardsService final : public Boards::Service {
 public:
  explicit BoardsService(Desk& desk) : _desk(desk) {}
  grpc::Status FetchConfiguration(grpc::ServerContext* context, const Nothing*, Configuration* configuration) override;
  grpc::Status AddScore(grpc::ServerContext* context, const ScoreRequest* request, Nothing*) override;
  grpc::Status GetScores(grpc::ServerContext* context, const ScoreRequest* request, Scores* scores) override;

 private:
  Desk& _desk;
};

}  // namespace warfleet::online
