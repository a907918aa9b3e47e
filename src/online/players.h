// Who plays, how well, and what the operators have to say.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

struct NamedPlayer {
  std::string id, name;
  double score = 0;
};
std::vector<NamedPlayer> PlayersNamed(const Records::Session& session, const std::string& nameOrId);
void RemovePlayer(const Records::Session& session, const std::string& id);
// He has played so many seconds: the leaderboard takes a little more from him. Only the first of several at once
// counts.
void CountMatch(const Records::Session& session, const std::string& player, int seconds);

class PlayersService final : public Players::CallbackService {
 public:
  explicit PlayersService(Desk& desk) : _desk(desk) {}
  grpc::ServerUnaryReactor* SignIn(grpc::CallbackServerContext* context, const SignInRequest* request,
                                   Player* player) override;
  grpc::ServerUnaryReactor* SetPlayerName(grpc::CallbackServerContext* context, const Player* player,
                                          Nothing*) override;
  grpc::ServerUnaryReactor* DeleteAccount(grpc::CallbackServerContext* context, const Nothing*, Nothing*) override;

 private:
  Desk& _desk;
};

class BoardsService final : public Boards::CallbackService {
 public:
  explicit BoardsService(Desk& desk) : _desk(desk) {}
  grpc::ServerUnaryReactor* FetchConfiguration(grpc::CallbackServerContext* context, const Nothing*,
                                               Configuration* configuration) override;
  grpc::ServerUnaryReactor* AddScore(grpc::CallbackServerContext* context, const ScoreRequest* request,
                                     Nothing*) override;
  grpc::ServerUnaryReactor* GetScores(grpc::CallbackServerContext* context, const ScoreRequest* request,
                                      Scores* scores) override;

 private:
  Desk& _desk;
};

}  // namespace warfleet::online
