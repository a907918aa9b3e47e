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
  const std::string nameBeforeCaptain = nameOrId + "#";
  soci::statement statement =
      (session->prepare
           << "SELECT p.player_id, p.player_name, COALESCE(MAX(s.value), 0)"
              " FROM players p LEFT JOIN scores s ON s.player_id = p.player_id"
              " WHERE p.player_id = :id OR p.player_name = :name"
              // The name starts with nameBeforeCaptain. LIKE would treat "%" and "_" in it as wildcards.
              " OR substr(p.player_name, 1, length(:beginning)) = :sameBeginning GROUP BY p.player_id, p.player_name",
       use(nameOrId), use(nameOrId), use(nameBeforeCaptain), use(nameBeforeCaptain), into(player.id), into(player.name),
       into(player.score));
  statement.execute();
  while (statement.fetch()) players.push_back(player);
  for (const NamedPlayer& named : players) {
    if (named.id == nameOrId) return {named};  // ids take precedence, because another player may use this id as a name
  }
  return players;
}

static double ScoreOf(const Records::Session& session, const std::string& player) {
  double score = 0;
  *session << "SELECT value FROM scores WHERE player_id = :player", use(player), into(score);
  return session->got_data() ? score : 0;
}

float RatingOf(const Records::Session& session, const std::string& player) {
  return static_cast<float>(ScoreOf(session, player));
}

// Players can only win points in as many matches as they have earned. Otherwise, they could farm points with very short
// ones. They earn one match every few minutes, and can save up three, because opponents may give up early. Uses up one
// of the earned matches, or returns false if there is none.
static bool SpendEarnedMatch(const Records::Session& session, const std::string& player, int countsAfterInS) {
  constexpr int maxSaved = 3;
  const int64_t msPerMatch = int64_t{5} * countsAfterInS * 1000;  // real matches seldom take less time
  const int64_t now = Now();
  int64_t spentUntil = 0;  // the player has used up what they earned before this time, which is stored as "counted"
  *session << "SELECT counted FROM played WHERE player_id = :player", use(player), into(spentUntil);
  const bool isValid = session->got_data() && spentUntil <= now;  // later times were stored while the clock was ahead
  if (!isValid) spentUntil = 0;

  const int64_t savedSince = std::max(spentUntil, now - maxSaved * msPerMatch);  // matches earned earlier are lost
  const int64_t spentAfterwards = savedSince + msPerMatch;
  if (spentAfterwards > now) return false;

  return TryChange(session,
                   "INSERT INTO played (player_id, matches, counted)"
                   " SELECT player_id, 0, CAST(:spent AS BIGINT) FROM players WHERE player_id = :player"
                   " ON CONFLICT (player_id) DO UPDATE SET counted = excluded.counted",
                   use(spentAfterwards), use(player));
}

static void AddPoints(const Records::Session& session, const std::string& player, double points) {
  const std::string board = Leaderboard;
  *session << "INSERT INTO scores (leaderboard, player_id, value)"
              " SELECT :board, player_id, CAST(:points AS DOUBLE PRECISION) FROM players WHERE player_id = :player"
              " ON CONFLICT (leaderboard, player_id) DO UPDATE SET value = scores.value + excluded.value",
      use(board), use(points), use(player);
}

static bool IsCounted(const Records::Session& session, const std::string& match) {
  int players = 0;
  *session << "SELECT COUNT(*) FROM matches WHERE match_id = :match", use(match), into(players);
  return players > 0;
}

void CountMatch(const Records::Session& session, const std::string& match, std::array<std::string, 2> players,
                int countsAfterInS, const std::string& winner) {
  if (players[0] == players[1]) return;
  const int64_t now = Now();
  std::sort(players.begin(), players.end());  // a fixed order prevents deadlocks
  soci::transaction transaction(*session);
  for (const std::string& player : players)  // locks the rows against deletion and other matches of these players
    *session << "UPDATE players SET seen = :now WHERE player_id = :player", use(now), use(player);
  if (IsCounted(session, match)) return;  // by another process, so there is nothing to save

  const float ratings[] = {RatingOf(session, players[0]), RatingOf(session, players[1])};
  const int isClaimed = winner.empty() ? 0 : 1;  // for both players, so that neither can claim the victory later
  for (const size_t i : {0, 1}) {
    const std::string& player = players[i];
    const bool mayWinPoints = SpendEarnedMatch(session, player, countsAfterInS);  // limits how often players win any
    const double worth = mayWinPoints ? RatingChange(ratings[i], ratings[1 - i], true) : 0;  // if this player wins
    // Selects from "players", so that a deleted player gets no row.
    *session << "INSERT INTO matches (match_id, player_id, counted, worth, is_claimed)"
                " SELECT :match, player_id, CAST(:now AS BIGINT), CAST(:worth AS DOUBLE PRECISION),"
                " CAST(:claimed AS INTEGER) FROM players WHERE player_id = :player",
        use(match), use(now), use(worth), use(isClaimed), use(player);
    if (player == winner && worth > 0) AddPoints(session, player, worth);
  }
  transaction.commit();
}

// Returns nullopt if no player has this key.
static std::optional<NamedPlayer> PlayerWithKey(const Records::Session& session, const std::string& keyHash) {
  NamedPlayer player;
  *session << "SELECT player_id, player_name FROM players WHERE key_hash = :hash", use(keyHash), into(player.id),
      into(player.name);
  return session->got_data() ? std::optional(player) : std::nullopt;
}

// Backdates the new player's visit, so that they are deleted after a day unless they take a name, play or sign in
// again.
static NamedPlayer CreatePlayer(const Records::Session& session, const std::string& keyHash) {
  const std::string id = RandomId();
  const int64_t seen = Now() - Records::LongestAbsence + Records::Day;
  *session << "INSERT INTO players (player_id, key_hash, player_name, seen) VALUES (:id, :hash, '', :seen)"
              " ON CONFLICT (key_hash) DO NOTHING",
      use(id), use(keyHash), use(seen);
  const std::optional<NamedPlayer> created = PlayerWithKey(session, keyHash);  // perhaps by a simultaneous call
  if (!created) throw std::runtime_error("a new player could not be saved");
  return *created;
}

static void RecordVisit(const Records::Session& session, const std::string& player) {
  const int64_t now = Now();
  try {
    *session << "UPDATE players SET seen = :now WHERE player_id = :player", use(now), use(player);
  } catch (const soci::soci_error& error) {
    Log("Cannot save a player's visit: " + ReasonOf(error));  // the sign-in itself has succeeded
  }
}

Reactor* PlayersService::SignIn(Context* context, const SignInRequest* request, Player* player) {
  return _desk.AnswerAnyone(context, "Players.SignIn", [=, this] {
    constexpr size_t keyLength = 32;
    if (request->key().size() != keyLength) throw Invalid("A player's key has 32 bytes.");
    if (!_desk.signIns.Allows(_desk.ClientAddressOf(*context))) {
      throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many players at your address are signing in at once.",
                    RATE_LIMIT};
    }

    const std::string keyHash = HashOf(request->key());
    const Records::Session session(_desk.records);
    const std::optional<NamedPlayer> known = PlayerWithKey(session, keyHash);
    const NamedPlayer signedIn = known ? *known : CreatePlayer(session, keyHash);
    if (known) RecordVisit(session, known->id);
    player->set_player_id(signedIn.id);
    player->set_player_name(signedIn.name);
  });
}

Reactor* PlayersService::SetPlayerName(Context* context, const Player* player, Nothing*) {
  return _desk.Answer(context, "Players.SetPlayerName", [=, this](const std::string& id) {
    CheckName(player->player_name());
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    *session << "UPDATE players SET player_name = :name, seen = :now WHERE player_id = :id", use(player->player_name()),
        use(now), use(id);
  });
}

Reactor* PlayersService::DeleteAccount(Context* context, const Nothing*, Nothing*) {
  return _desk.Answer(context, "Players.DeleteAccount", [=, this](const std::string& id) {
    RemovePlayer(Records::Session(_desk.records), id);
    _desk.Forget(*context);
  });
}

Reactor* BoardsService::FetchConfiguration(Context* context, const Nothing*, Configuration* configuration) {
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
static std::string LastMatchIfWon(const Records::Session& session, const std::string& player, double newScore) {
  if (newScore <= RatingOf(session, player)) return "";
  std::string match;
  *session << "SELECT match_id FROM matches WHERE player_id = :player ORDER BY counted DESC LIMIT 1", use(player),
      into(match);
  return session->got_data() ? match : "";
}

// Returns nullopt if the player wasn't in this match, or an empty id if the opponent's account has been deleted since.
static std::optional<std::string> OpponentIn(const Records::Session& session, const std::string& match,
                                             const std::string& player) {
  std::string opponent;
  *session << "SELECT COALESCE(theirs.player_id, '') FROM matches own LEFT JOIN matches theirs"
              " ON theirs.match_id = own.match_id AND theirs.player_id <> own.player_id"
              " WHERE own.match_id = :match AND own.player_id = :player",
      use(match), use(player), into(opponent);
  return session->got_data() ? std::optional(opponent) : std::nullopt;
}

// Returns how many points the claimed victory is worth. Only one of the two players can have won, so if both claim the
// victory, the first one loses the points again and the second one gets none.
static double ClaimVictory(const Records::Session& session, const std::string& match, const std::string& player,
                           const std::string& opponent) {
  double points = 0;
  *session << "UPDATE matches SET is_claimed = 1"
              " WHERE match_id = :match AND player_id = :player AND is_claimed = 0 RETURNING worth",
      use(match), use(player), into(points);
  const bool wasAlreadyClaimed = !session->got_data();
  if (wasAlreadyClaimed) return 0;

  double opponentsPoints = 0;
  *session << "SELECT worth FROM matches WHERE match_id = :match AND player_id = :opponent AND is_claimed = 1",
      use(match), use(opponent), into(opponentsPoints);
  const bool hasOpponentClaimed = session->got_data();
  if (!hasOpponentClaimed) return points;  // otherwise, the opponent loses theirs again
  *session << "UPDATE scores SET value = CASE WHEN value > :points THEN value - :samePoints ELSE 0 END"
              " WHERE player_id = :opponent",
      use(opponentsPoints), use(opponentsPoints), use(opponent);
  return 0;
}

// Sets the score that the player's game has calculated, but allows no more points than the player has really won.
static void SaveScore(const Records::Session& session, const std::string& player, double newScore,
                      const std::string& wonMatch) {
  const std::optional<std::string> opponent = OpponentIn(session, wonMatch, player);
  soci::transaction transaction(*session);
  // Locks both players' records against other claims. The set sorts them, and the same order for all avoids deadlocks.
  for (const std::string& locked : std::set{player, opponent.value_or(player)})
    *session << "UPDATE played SET matches = matches WHERE player_id = :player", use(locked);

  int unclaimedMatches = 0;  // of the service's previous version, which didn't record what each of them is worth
  *session << "SELECT matches FROM played WHERE player_id = :player", use(player), into(unclaimedMatches);
  const bool hasEverPlayed = session->got_data();
  if (!hasEverPlayed) return;

  const double scoreBefore = ScoreOf(session, player);
  const double victoryPoints = opponent ? ClaimVictory(session, wonMatch, player, *opponent) : 0;
  const double unclaimedPoints = MaxRatingChange * unclaimedMatches;  // at most
  const double highest = scoreBefore + unclaimedPoints + victoryPoints;
  const double score = std::clamp(newScore, 0.0, highest);
  const std::string board = Leaderboard;
  *session << "INSERT INTO scores (leaderboard, player_id, value) VALUES (:board, :player, :score)"
              " ON CONFLICT (leaderboard, player_id) DO UPDATE SET value = excluded.value",
      use(board), use(player), use(score);
  *session << "UPDATE played SET matches = 0 WHERE player_id = :player", use(player);
  transaction.commit();
}

Reactor* BoardsService::AddScore(Context* context, const ScoreRequest* request, Nothing*) {
  return _desk.Answer(context, "Boards.AddScore", [=, this](const std::string& player) {
    CheckBoard(request->leaderboard());
    const double score = request->value();
    if (!std::isfinite(score)) throw Invalid("The score is not a valid number.");
    const Records::Session session(_desk.records);
    const bool saysWhichMatch = request->has_won();  // older games don't
    const std::string wonMatch = saysWhichMatch ? request->won() : LastMatchIfWon(session, player, score);
    SaveScore(session, player, score, wonMatch);
  });
}

Reactor* BoardsService::GetScores(Context* context, const ScoreRequest* request, Scores* scores) {
  return _desk.AnswerReadOnly(context, "Boards.GetScores", [=, this](const std::string&) {
    constexpr int maxScores = 20;
    CheckBoard(request->leaderboard());
    std::string name;
    double value = 0;
    const Records::Session session(_desk.records);
    soci::statement statement =
        (session->prepare << "SELECT p.player_name, s.value FROM scores s JOIN players p ON p.player_id = s.player_id"
                             " WHERE s.leaderboard = :board AND s.value > 0 ORDER BY s.value DESC, s.player_id LIMIT "
                          << maxScores,
         use(request->leaderboard()), into(name), into(value));
    statement.execute();
    while (statement.fetch()) {
      Score& score = *scores->add_scores();
      score.set_player_name(name);
      score.set_value(value);
      score.set_rank(scores->scores_size() - 1);  // the best rank is 0
    }
  });
}

}  // namespace warfleet::online
