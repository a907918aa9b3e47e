#include "online/players.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

#include "online/agreed.h"

namespace warfleet::online {

using soci::into;
using soci::use;

static Refusal Invalid(const std::string& message) { return {grpc::StatusCode::INVALID_ARGUMENT, message, VALIDATION}; }

static void CheckName(const std::string& name) {
  constexpr size_t maxLength = 96;
  const bool hasControls = std::any_of(name.begin(), name.end(), [](unsigned char c) { return c < ' ' || c == 127; });
  if (name.size() > maxLength || hasControls)
    throw Invalid("A player's name has at most 96 bytes, and no control characters.");
}

void RemovePlayer(const Records::Session& session, const std::string& id) {
  soci::transaction transaction(*session);
  // Deletes the rows in "players" and "played" first, because without them, no other call can write scores or matches
  // for this player. Opponents keep the points that they have won.
  for (const char* const table : {"players", "played", "scores", "tickets", "matches"})
    *session << "DELETE FROM " << table << " WHERE player_id = :id", use(id);
  *session << "DELETE FROM lobbies WHERE host_id = :id", use(id);
  transaction.commit();
}

// Finds players by id or by name. Stored names end with the captain: "Ann#CaptainExo007".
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
  for (const NamedPlayer& named : players) {
    if (named.id == nameOrId) return {named};  // ids take precedence, because another player may use this id as a name
  }
  return players;
}

float RatingOf(const Records::Session& session, const std::string& player) {
  double value = 0;
  *session << "SELECT value FROM scores WHERE player_id = :player", use(player), into(value);
  return session->got_data() ? static_cast<float>(value) : 0;
}

// Returns whether the player may win points in this match. On average, one match per 5 * `seconds` counts, with up to
// three in quick succession, because opponents may give up early. Real matches seldom end sooner, so a player with more
// of them is only farming points.
static bool MayWin(const Records::Session& session, const std::string& player, int seconds) {
  constexpr int maxAtOnce = 3;
  const int64_t interval = int64_t{5000} * seconds;
  const int64_t now = Now();  // later times were stored while the clock was ahead
  const int64_t latest = now - interval;
  const int64_t earliest = now - maxAtOnce * interval;
  const int64_t first = earliest + interval;
  soci::statement count =
      (session->prepare << "INSERT INTO played (player_id, matches, counted) SELECT player_id, 0, CAST(:first AS "
                           "BIGINT) FROM players WHERE player_id = :player ON CONFLICT (player_id) DO UPDATE SET "
                           "counted = CASE WHEN played.counted BETWEEN :earliest AND :latest THEN played.counted + "
                           ":apart ELSE excluded.counted END WHERE played.counted <= :again OR played.counted > :now",
       use(first), use(player), use(earliest), use(latest), use(interval), use(latest), use(now));
  count.execute(true);
  return count.get_affected_rows() == 1;
}

static void AddPoints(const Records::Session& session, const std::string& player, double points) {
  const std::string board = Leaderboard;
  *session << "INSERT INTO scores (leaderboard, player_id, value) SELECT :board, player_id, CAST(:worth AS DOUBLE "
              "PRECISION) FROM players WHERE player_id = :player ON CONFLICT (leaderboard, player_id) DO UPDATE SET "
              "value = scores.value + excluded.value",
      use(board), use(points), use(player);
}

void CountMatch(const Records::Session& session, const std::string& match, std::array<std::string, 2> players,
                int seconds, const std::string& winner) {
  const int64_t now = Now();
  std::sort(players.begin(), players.end());  // a fixed order prevents deadlocks
  soci::transaction transaction(*session);
  for (const std::string& player : players)  // locks the rows, so that these players can't be deleted in the meantime
    *session << "UPDATE players SET seen = :now WHERE player_id = :player", use(now), use(player);

  int known = 0;
  *session << "SELECT COUNT(*) FROM matches WHERE match_id = :match", use(match), into(known);
  if (known > 0 || players[0] == players[1]) return;  // another process has already counted it

  const float ratings[] = {RatingOf(session, players[0]), RatingOf(session, players[1])};
  const int isClaimed = winner.empty() ? 0 : 1;
  for (const size_t i : {0, 1}) {
    const std::string& player = players[i];
    const double worth = MayWin(session, player, seconds) ? RatingChange(ratings[i], ratings[1 - i], true) : 0;
    *session << "INSERT INTO matches (match_id, player_id, counted, worth, is_claimed) SELECT :match, player_id, "
                "CAST(:now AS BIGINT), CAST(:worth AS DOUBLE PRECISION), "
             << isClaimed << " FROM players WHERE player_id = :player",
        use(match), use(now), use(worth), use(player);
    if (player == winner) AddPoints(session, player, worth);
  }
  transaction.commit();
}

grpc::ServerUnaryReactor* PlayersService::SignIn(grpc::CallbackServerContext* context, const SignInRequest* request,
                                                 Player* player) {
  return _desk.AnswerAnyone(context, "Players.SignIn", [=, this] {
    constexpr size_t keyLength = 32;
    if (request->key().size() != keyLength) throw Invalid("A player's key has 32 bytes.");
    if (!_desk.signIns.Allows(_desk.ClientAddressOf(*context))) {
      throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many players at your address are signing in at once.",
                    RATE_LIMIT};
    }

    const std::string hash = HashOf(request->key());
    const std::string newId = RandomId();
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    std::string id, name;
    const auto find = [&] {
      *session << "SELECT player_id, player_name FROM players WHERE key_hash = :hash", use(hash), into(id), into(name);
      return session->got_data();
    };
    const bool isNew = !find();
    if (isNew) {
      const int64_t seen = now - Records::LongestAbsence + Records::Day;
      *session << "INSERT INTO players (player_id, key_hash, player_name, seen) VALUES (:id, :hash, '', :seen) ON "
                  "CONFLICT (key_hash) DO NOTHING",
          use(newId), use(hash), use(seen);
      if (!find()) throw std::runtime_error("a new player could not be saved");
    }
    player->set_player_id(id);
    player->set_player_name(name);

    if (isNew) return;  // deleted after a day, unless the player takes a name, plays or signs in again
    try {
      *session << "UPDATE players SET seen = :now WHERE player_id = :id", use(now), use(id);
    } catch (const soci::soci_error& error) {
      Log("Cannot save a player's visit: " + ReasonOf(error));  // the sign-in itself has succeeded
    }
  });
}

grpc::ServerUnaryReactor* PlayersService::SetPlayerName(grpc::CallbackServerContext* context, const Player* player,
                                                        Nothing*) {
  return _desk.Answer(context, "Players.SetPlayerName", [=, this](const std::string& id) {
    CheckName(player->player_name());
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    *session << "UPDATE players SET player_name = :name, seen = :now WHERE player_id = :id", use(player->player_name()),
        use(now), use(id);
  });
}

grpc::ServerUnaryReactor* PlayersService::DeleteAccount(grpc::CallbackServerContext* context, const Nothing*,
                                                        Nothing*) {
  return _desk.Answer(context, "Players.DeleteAccount", [=, this](const std::string& id) {
    RemovePlayer(Records::Session(_desk.records), id);
    _desk.Forget(*context);
  });
}

grpc::ServerUnaryReactor* BoardsService::FetchConfiguration(grpc::CallbackServerContext* context, const Nothing*,
                                                            Configuration* configuration) {
  return _desk.AnswerNow(context, "Boards.FetchConfiguration", [=, this] {
    for (const auto& [key, value] : _desk.values.Get()) (*configuration->mutable_values())[key] = value;
  });
}

static void CheckBoard(const std::string& leaderboard) {
  // The game would need a new version to use a second leaderboard, so the service can be updated at the same time.
  if (leaderboard != Leaderboard) throw Invalid("There is no such leaderboard.");
}

// Older versions of the game don't say which match was won. If they report a higher score than before, it must have
// been the latest match.
static std::string LastMatchOf(const Records::Session& session, const std::string& player, double value) {
  std::string match;
  if (value <= RatingOf(session, player)) return match;
  *session << "SELECT match_id FROM matches WHERE player_id = :player ORDER BY counted DESC LIMIT 1", use(player),
      into(match);
  return session->got_data() ? match : "";
}

// Returns nullopt if the player wasn't in this match, or an empty id if the opponent's account has been deleted since.
static std::optional<std::string> OpponentIn(const Records::Session& session, const std::string& match,
                                             const std::string& player) {
  std::string opponent;
  *session << "SELECT COALESCE((SELECT player_id FROM matches WHERE match_id = :match AND player_id <> :player), '') "
              "FROM matches WHERE match_id = :again AND player_id = :himself",
      use(match), use(player), use(match), use(player), into(opponent);
  return session->got_data() ? std::optional(opponent) : std::nullopt;
}

// Returns how many points the claimed victory is worth. Only one of the two players can have won, so if both claim the
// victory, the first one loses the points again and the second one gets none.
static double ClaimVictory(const Records::Session& session, const std::string& match, const std::string& player,
                           const std::string& opponent) {
  soci::statement claim =
      (session->prepare
           << "UPDATE matches SET is_claimed = 1 WHERE match_id = :match AND player_id = :player AND is_claimed = 0",
       use(match), use(player));
  claim.execute(true);
  if (claim.get_affected_rows() == 0) return 0;  // already claimed
  double worth = 0;
  *session << "SELECT worth FROM matches WHERE match_id = :match AND player_id = :opponent AND is_claimed = 1",
      use(match), use(opponent), into(worth);
  if (session->got_data()) {
    *session << "UPDATE scores SET value = CASE WHEN value > :worth THEN value - :again ELSE 0 END WHERE player_id = "
                ":opponent",
        use(worth), use(worth), use(opponent);
    return 0;
  }
  *session << "SELECT worth FROM matches WHERE match_id = :match AND player_id = :player", use(match), use(player),
      into(worth);
  return worth;
}

grpc::ServerUnaryReactor* BoardsService::AddScore(grpc::CallbackServerContext* context, const ScoreRequest* request,
                                                  Nothing*) {
  return _desk.Answer(context, "Boards.AddScore", [=, this](const std::string& id) {
    CheckBoard(request->leaderboard());
    if (!std::isfinite(request->value())) throw Invalid("The score is not a valid number.");

    const Records::Session session(_desk.records);
    const std::string won = request->has_won() ? request->won() : LastMatchOf(session, id, request->value());
    const std::optional<std::string> opponent = OpponentIn(session, won, id);
    soci::transaction transaction(*session);
    // Locks both players' rows against other claims, always in the same order to avoid a deadlock.
    for (const std::string& player : std::set{id, opponent.value_or(id)})
      *session << "UPDATE played SET matches = matches WHERE player_id = :player", use(player);

    int matches = 0;  // counted by the service's previous version; each one is worth up to MaxRatingChange
    *session << "SELECT matches FROM played WHERE player_id = :id", use(id), into(matches);
    if (!session->got_data()) return;

    double before = 0;
    *session << "SELECT value FROM scores WHERE leaderboard = :board AND player_id = :id", use(request->leaderboard()),
        use(id), into(before);
    if (!session->got_data()) before = 0;

    const double worth = opponent ? ClaimVictory(session, won, id, *opponent) : 0;
    const double highest = before + MaxRatingChange * matches + worth;
    const double value = std::clamp(request->value(), 0.0, highest);
    *session << "INSERT INTO scores (leaderboard, player_id, value) VALUES (:board, :id, :value)"
                " ON CONFLICT (leaderboard, player_id) DO UPDATE SET value = excluded.value",
        use(request->leaderboard()), use(id), use(value);
    *session << "UPDATE played SET matches = 0 WHERE player_id = :id", use(id);
    transaction.commit();
  });
}

grpc::ServerUnaryReactor* BoardsService::GetScores(grpc::CallbackServerContext* context, const ScoreRequest* request,
                                                   Scores* scores) {
  return _desk.AnswerReadOnly(context, "Boards.GetScores", [=, this](const std::string&) {
    CheckBoard(request->leaderboard());
    std::string name;
    double value = 0;
    const Records::Session session(_desk.records);
    soci::statement statement =
        (session->prepare
             << "SELECT p.player_name, s.value FROM scores s JOIN players p ON p.player_id = s.player_id"
                " WHERE s.leaderboard = :board AND s.value > 0 ORDER BY s.value DESC, s.player_id LIMIT 20",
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
