#include "online/players.h"

#include <cmath>

#include "online/agreed.h"

namespace warfleet::online {

using soci::into;
using soci::use;

static Refusal Invalid(const std::string& message) { return {grpc::StatusCode::INVALID_ARGUMENT, message, VALIDATION}; }

static void CheckName(const std::string& name) {
  constexpr size_t longest = 64;
  const bool hasControls = std::any_of(name.begin(), name.end(), [](unsigned char c) { return c < ' ' || c == 127; });
  if (name.size() > longest || hasControls)
    throw Invalid("A player's name has at most 64 bytes, and no control characters.");
}

void RemovePlayer(const Records::Session& session, const std::string& id) {
  soci::transaction transaction(*session);
  // Without the first two nothing more is written for him.
  for (const char* const table : {"players", "played", "scores", "tickets"})
    *session << "DELETE FROM " << table << " WHERE player_id = :id", use(id);
  *session << "DELETE FROM lobbies WHERE host_id = :id", use(id);
  transaction.commit();
}

// Behind their names stand their captains: "Ann#CaptainExo007".
std::vector<NamedPlayer> PlayersNamed(const Records::Session& session, const std::string& nameOrId) {
  std::vector<NamedPlayer> players;
  NamedPlayer player;
  const std::string beginning = nameOrId + "#";
  soci::statement statement =
      (session->prepare
           << "SELECT p.player_id, p.player_name, COALESCE(MAX(s.value), 0) FROM players p LEFT JOIN scores s"
              " ON s.player_id = p.player_id WHERE p.player_id = :id OR p.player_name = :name"
              " OR substr(p.player_name, 1, length(:beginning)) = :again GROUP BY p.player_id, p.player_name",
       use(nameOrId), use(nameOrId), use(beginning), use(beginning), into(player.id), into(player.name),
       into(player.score));
  statement.execute();
  while (statement.fetch()) players.push_back(player);
  return players;
}

// Few are over within five minutes. Whoever has more of them is not there to play; but an opponent who runs away soon
// takes nothing from the match that follows.
void CountMatch(const Records::Session& session, const std::string& player, int seconds) {
  const int64_t now = Now(), lastEnd = now - int64_t{1000} * seconds, apart = int64_t{5000} * seconds;
  const int64_t latest = now + apart;  // later ones were written by a clock that was ahead
  *session << "INSERT INTO played (player_id, matches, counted) SELECT player_id, 1, CAST(:now AS BIGINT) FROM players "
              "WHERE player_id = "
              ":player ON CONFLICT (player_id) DO UPDATE SET matches = played.matches + 1, counted ="
              " CASE WHEN played.counted + :apart > excluded.counted AND played.counted <= excluded.counted"
              " THEN played.counted + :again ELSE excluded.counted END"
              " WHERE played.counted <= :lastEnd OR played.counted > :latest",
      use(now), use(player), use(apart), use(apart), use(lastEnd), use(latest);
}

grpc::ServerUnaryReactor* PlayersService::SignIn(grpc::CallbackServerContext* context, const SignInRequest* request,
                                                 Player* player) {
  return _desk.AnswerAll(context, [=, this] {
    constexpr size_t keyLength = 32;
    if (request->key().size() != keyLength) throw Invalid("A player's key has 32 bytes.");
    if (!_desk.signIns.Allows(_desk.HomeOf(*context))) {
      throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many players sign in at once from where you are.",
                    RATE_LIMIT};
    }
    const std::string hash = HashOf(request->key());
    const std::string newId = RandomId();
    const int64_t now = Now(), onlyOnce = now - Records::LongestAbsence + Records::Day;
    std::string id, name;
    const Records::Session session(_desk.records);
    const auto find = [&] {
      *session << "SELECT player_id, player_name FROM players WHERE key_hash = :hash", use(hash), into(id), into(name);
      return session->got_data();
    };
    const bool isNew = !find();
    if (isNew) {
      *session << "INSERT INTO players (player_id, key_hash, player_name, seen) VALUES (:id, :hash, '', :seen) ON "
                  "CONFLICT (key_hash) DO NOTHING",
          use(newId), use(hash), use(onlyOnce);
      if (!find()) throw std::runtime_error("a new player was not kept");
    }
    player->set_player_id(id);
    player->set_player_name(name);
    if (isNew) return;  // it takes a name, a match or another visit to be remembered for longer than a day
    try {
      *session << "UPDATE players SET seen = :now WHERE player_id = :id", use(now), use(id);
    } catch (const soci::soci_error& error) {
      Log("A player's visit was not noted: " + error.get_error_message());  // he is welcome all the same
    }
  });
}

grpc::ServerUnaryReactor* PlayersService::SetPlayerName(grpc::CallbackServerContext* context, const Player* player,
                                                        Nothing*) {
  return _desk.Answer(context, [=, this](const std::string& id) {
    CheckName(player->player_name());
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    *session << "UPDATE players SET player_name = :name, seen = :now WHERE player_id = :id", use(player->player_name()),
        use(now), use(id);
  });
}

grpc::ServerUnaryReactor* PlayersService::DeleteAccount(grpc::CallbackServerContext* context, const Nothing*,
                                                        Nothing*) {
  return _desk.Answer(context, [=, this](const std::string& id) {
    RemovePlayer(Records::Session(_desk.records), id);
    _desk.Forget(*context);
  });
}

grpc::ServerUnaryReactor* BoardsService::FetchConfiguration(grpc::CallbackServerContext* context, const Nothing*,
                                                            Configuration* configuration) {
  return _desk.AnswerNow(context, [=, this] {
    for (const auto& [key, value] : _desk.values.Get()) (*configuration->mutable_values())[key] = value;
  });
}

static void CheckBoard(const std::string& leaderboard) {
  // One more needs a new version of the game, so it may need one of the service too.
  if (leaderboard != Leaderboard) throw Invalid("There is no such leaderboard.");
}

grpc::ServerUnaryReactor* BoardsService::AddScore(grpc::CallbackServerContext* context, const ScoreRequest* request,
                                                  Nothing*) {
  return _desk.Answer(context, [=, this](const std::string& id) {
    CheckBoard(request->leaderboard());
    double value = request->value();
    if (!std::isfinite(value)) throw Invalid("That is no score.");
    const Records::Session session(_desk.records);
    soci::transaction transaction(*session);
    // Nobody else tells of this player's matches meanwhile.
    *session << "UPDATE played SET matches = matches WHERE player_id = :id", use(id);
    int matches = 0;
    double before = 0;
    *session << "SELECT matches FROM played WHERE player_id = :id", use(id), into(matches);
    if (!session->got_data()) return;
    *session << "SELECT value FROM scores WHERE leaderboard = :board AND player_id = :id", use(request->leaderboard()),
        use(id), into(before);
    if (!session->got_data()) before = 0;
    value = std::clamp(value, 0.0, before + MostRatingForAMatch * matches);
    *session << "INSERT INTO scores (leaderboard, player_id, value) VALUES (:board, :id, :value)"
                " ON CONFLICT (leaderboard, player_id) DO UPDATE SET value = excluded.value",
        use(request->leaderboard()), use(id), use(value);
    *session << "UPDATE played SET matches = 0 WHERE player_id = :id", use(id);
    transaction.commit();
  });
}

grpc::ServerUnaryReactor* BoardsService::GetScores(grpc::CallbackServerContext* context, const ScoreRequest* request,
                                                   Scores* scores) {
  return _desk.AnswerReader(context, [=, this](const std::string&) {
    CheckBoard(request->leaderboard());
    std::string name;
    double value = 0;
    const Records::Session session(_desk.records);
    soci::statement statement =
        (session->prepare << "SELECT p.player_name, s.value FROM scores s JOIN players p ON p.player_id = s.player_id"
                             " WHERE s.leaderboard = :board ORDER BY s.value DESC, s.player_id LIMIT 20",
         use(request->leaderboard()), into(name), into(value));
    statement.execute();
    while (statement.fetch()) {
      Score& score = *scores->add_scores();
      score.set_player_name(name);
      score.set_value(value);
      score.set_rank(scores->scores_size() - 1);
    }
  });
}

}  // namespace warfleet::online
