// Who plays, how well, and what the operators have to say.
#pragma once

#include <array>

#include "online/desk.h"

namespace warfleet::online {

struct NamedPlayer {
  std::string id, name;
  double score = 0;
};
std::vector<NamedPlayer> PlayersNamed(const Records::Session& session, const std::string& nameOrId);
void RemovePlayer(const Records::Session& session, const std::string& id);
float RatingOf(const Records::Session& session, const std::string& player);  // on the leaderboard
// Two have played so many seconds. What a victory is worth to each is settled now; then whoever has won claims it. When
// the winner is known he has it at once, and nobody can claim any more.
void CountMatch(const Records::Session& session, const std::string& match, std::array<std::string, 2> players,
                int seconds, const std::string& winner = {});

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
