// Accounts, the leaderboard, and the configuration that games fetch.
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
// Records a match that has lasted for `countsAfterInS`, and how many points each player can claim for a victory in it.
// If `winner` is given, that player gets the points immediately, and nobody can claim any.
void CountMatch(const Records::Session& session, const std::string& match, std::array<std::string, 2> players,
                int countsAfterInS, const std::string& winner = {});

class PlayersService final : public Players::CallbackService {
 public:
  explicit PlayersService(Desk& desk) : _desk(desk) {}
  Reactor* SignIn(Context* context, const SignInRequest* request, Player* player) override;
  Reactor* SetPlayerName(Context* context, const Player* player, Nothing*) override;
  Reactor* DeleteAccount(Context* context, const Nothing*, Nothing*) override;

 private:
  Desk& _desk;
};

class BoardsService final : public Boards::CallbackService {
 public:
  explicit BoardsService(Desk& desk) : _desk(desk) {}
  Reactor* FetchConfiguration(Context* context, const Nothing*, Configuration* configuration) override;
  Reactor* AddScore(Context* context, const ScoreRequest* request, Nothing*) override;
  Reactor* GetScores(Context* context, const ScoreRequest* request, Scores* scores) override;

 private:
  Desk& _desk;
};

}  // namespace warfleet::online
