#include "online/players.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

#include "online/agreed.h"

namespace warfleet::online {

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
  for (const std::string table : {"players", "played", "scores", "tickets", "matches"})
    session.Execute("DELETE FROM " + table + " WHERE player_id = :id", id);
  session.Execute("DELETE FROM lobbies WHERE host_id = :id", id);
  transaction.commit();
}

// Finds players by id or by name. Stored names end with the captain: "Ann#CaptainExo007". The query compares their
// beginning with substr(), because LIKE would treat "%" and "_" in it as wildcards.
std::vector<NamedPlayer> PlayersNamed(const Records::Session& session, const std::string& nameOrId) {
  const std::string nameBeforeCaptain = nameOrId + "#";
  const auto rows = session.ReadRows<std::string, std::string, double>(
      "SELECT p.player_id, p.player_name, COALESCE(MAX(s.value), 0)"
      " FROM players p LEFT JOIN scores s ON s.player_id = p.player_id"
      " WHERE p.player_id = :id OR p.player_name = :name"
      " OR substr(p.player_name, 1, length(:beginning)) = :sameBeginning GROUP BY p.player_id, p.player_name",
      nameOrId, nameOrId, nameBeforeCaptain, nameBeforeCaptain);

  std::vector<NamedPlayer> players;
  for (const auto& [id, name, score] : rows) {
    if (id == nameOrId) return {{id, name, score}};  // takes precedence over players who use this id as a name
    players.push_back({id, name, score});
  }
  return players;
}

static double ScoreOf(const Records::Session& session, const std::string& player) {
  return session.Read<double>("SELECT value FROM scores WHERE player_id = :player", player).value_or(0);
}

float RatingOf(const Records::Session& session, const std::string& player) {
  return static_cast<float>(ScoreOf(session, player));
}

// Returns the end of the time that earlier matches have used up (see TrySpendTime()), or 0 if there were none.
static int64_t SpentUntil(const Records::Session& session, const std::string& player) {
  const std::optional<int64_t> counted =
      session.Read<int64_t>("SELECT counted FROM played WHERE player_id = :player", player);
  const bool isValid = counted && *counted <= Now();  // later times were stored while the clock was ahead
  return isValid ? *counted : 0;
}

// Each match with points uses up a few minutes of the player's time, however short it was, so that players can't farm
// points with very short matches. Returns false if too little time has passed since the earlier matches.
static bool TrySpendTime(const Records::Session& session, const std::string& player, int countsAfterInS) {
  constexpr int maxSavedMatches = 3;                              // lets a few matches in a row end early
  const int64_t msPerMatch = int64_t{5} * countsAfterInS * 1000;  // real matches seldom take less time
  const int64_t now = Now();
  const int64_t unspentSince = std::max(SpentUntil(session, player), now - maxSavedMatches * msPerMatch);
  const int64_t spentUntil = unspentSince + msPerMatch;
  if (spentUntil > now) return false;

  return session.TryChange(
      "INSERT INTO played (player_id, matches, counted)"
      " SELECT player_id, 0, CAST(:spent AS BIGINT) FROM players WHERE player_id = :player"
      " ON CONFLICT (player_id) DO UPDATE SET counted = excluded.counted",
      spentUntil, player);
}

static void AddPoints(const Records::Session& session, const std::string& player, double points) {
  session.Execute(
      "INSERT INTO scores (leaderboard, player_id, value)"
      " SELECT :board, player_id, CAST(:points AS DOUBLE PRECISION) FROM players WHERE player_id = :player"
      " ON CONFLICT (leaderboard, player_id) DO UPDATE SET value = scores.value + excluded.value",
      std::string(Leaderboard), points, player);
}

// In a transaction, this also locks the player's record against deletion and other matches.
static void SaveVisit(const Records::Session& session, const std::string& player) {
  session.Execute("UPDATE players SET seen = :now WHERE player_id = :player", Now(), player);
}

static bool IsCounted(const Records::Session& session, const std::string& match) {
  return session.Read<int>("SELECT COUNT(*) FROM matches WHERE match_id = :match", match) > 0;
}

// Records a match, and how many points the player gets for claiming the victory. Does nothing if the player has been
// deleted.
static void InsertMatch(const Records::Session& session, const std::string& match, const std::string& player,
                        double worth, int isClaimed) {
  session.Execute(
      "INSERT INTO matches (match_id, player_id, counted, worth, is_claimed)"
      " SELECT :match, player_id, CAST(:now AS BIGINT), CAST(:worth AS DOUBLE PRECISION),"
      " CAST(:claimed AS INTEGER) FROM players WHERE player_id = :player",
      match, Now(), worth, isClaimed, player);
}

// Without a known winner, each player may claim the victory later.
void CountMatch(const Records::Session& session, const std::string& match, std::array<std::string, 2> players,
                int countsAfterInS, const std::string& winner) {
  if (players[0] == players[1]) return;
  std::sort(players.begin(), players.end());  // a fixed order prevents deadlocks
  soci::transaction transaction(*session);
  for (const std::string& player : players) SaveVisit(session, player);  // also locks their records
  if (IsCounted(session, match)) return;

  const float ratings[] = {RatingOf(session, players[0]), RatingOf(session, players[1])};
  const bool isWinnerKnown = !winner.empty();
  for (const size_t i : {0, 1}) {
    double pointsForVictory = RatingChange(ratings[i], ratings[1 - i], /*wasVictory=*/true);
    if (!TrySpendTime(session, players[i], countsAfterInS)) pointsForVictory = 0;  // too many matches in a short time
    InsertMatch(session, match, players[i], pointsForVictory, isWinnerKnown);
    if (players[i] == winner && pointsForVictory > 0) AddPoints(session, winner, pointsForVictory);
  }
  transaction.commit();
}

static std::optional<NamedPlayer> PlayerWithKey(const Records::Session& session, const std::string& keyHash) {
  NamedPlayer player;
  *session << "SELECT player_id, player_name FROM players WHERE key_hash = :hash", soci::use(keyHash),
      soci::into(player.id), soci::into(player.name);
  return session->got_data() ? std::optional(player) : std::nullopt;
}

// Backdates the visit, because new players are deleted after a day unless they take a name, play or sign in again.
static NamedPlayer CreatePlayer(const Records::Session& session, const std::string& keyHash) {
  const int64_t backdatedVisit = Now() + Records::Day - Records::LongestAbsence;
  session.Execute(
      "INSERT INTO players (player_id, key_hash, player_name, seen) VALUES (:id, :hash, '', :seen)"
      " ON CONFLICT (key_hash) DO NOTHING",
      RandomId(), keyHash, backdatedVisit);
  const std::optional<NamedPlayer> created = PlayerWithKey(session, keyHash);  // perhaps by a simultaneous call
  if (!created) throw std::runtime_error("a new player could not be saved");
  return *created;
}

static void RecordVisit(const Records::Session& session, const std::string& player) {
  try {
    SaveVisit(session, player);
  } catch (const soci::soci_error& error) {
    Log("Cannot save a player's visit: " + ReasonOf(error));  // the sign-in itself has succeeded
  }
}

Reactor* PlayersService::SignIn(Context* context, const SignInRequest* request, Player* player) {
  return _desk.AnswerAnyone(context, "Players.SignIn", [=, this] {
    constexpr size_t keyLength = 32;
    if (request->key().size() != keyLength) throw Invalid("A player's key has 32 bytes.");
    if (!_desk.signIns.Allows(_desk.ClientAddressOf(*context)))
      throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many players at your address are signing in at once.",
                    RATE_LIMIT};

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
    const Records::Session session(_desk.records);
    session.Execute("UPDATE players SET player_name = :name, seen = :now WHERE player_id = :id", player->player_name(),
                    Now(), id);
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
  // There is only one leaderboard. A second would need a new version of the game, and the service can change then.
  if (leaderboard != Leaderboard) throw Invalid("There is no such leaderboard.");
}

// For older games, which don't name the match that was won: if the score has risen, it must have been the latest one.
static std::string LastMatchIfWon(const Records::Session& session, const std::string& player, double newScore) {
  if (newScore <= RatingOf(session, player)) return "";
  return session
      .Read<std::string>("SELECT match_id FROM matches WHERE player_id = :player ORDER BY counted DESC LIMIT 1", player)
      .value_or("");
}

// Returns nullopt if the player wasn't in this match, or an empty id if the opponent's account has been deleted since.
static std::optional<std::string> OpponentIn(const Records::Session& session, const std::string& match,
                                             const std::string& player) {
  return session.Read<std::string>(
      "SELECT COALESCE(theirs.player_id, '') FROM matches own LEFT JOIN matches theirs"
      " ON theirs.match_id = own.match_id AND theirs.player_id <> own.player_id"
      " WHERE own.match_id = :match AND own.player_id = :player",
      match, player);
}

static void SubtractPoints(const Records::Session& session, const std::string& player, double points) {
  session.Execute(
      "UPDATE scores SET value = CASE WHEN value > :points THEN value - :samePoints ELSE 0 END"
      " WHERE player_id = :player",
      points, points, player);
}

// Returns how many points the claimed victory is worth. Only one of the two players can have won, so if both claim the
// victory, the first one loses the points again and the second one gets none.
static double ClaimVictory(const Records::Session& session, const std::string& match, const std::string& player,
                           const std::string& opponent) {
  const std::optional<double> worth = session.Read<double>(
      "UPDATE matches SET is_claimed = 1"
      " WHERE match_id = :match AND player_id = :player AND is_claimed = 0 RETURNING worth",
      match, player);
  if (!worth) return 0;  // the player has claimed it before

  const std::optional<double> claimedByOpponent = session.Read<double>(
      "SELECT worth FROM matches WHERE match_id = :match AND player_id = :opponent AND is_claimed = 1", match,
      opponent);
  if (!claimedByOpponent) return *worth;
  SubtractPoints(session, opponent, *claimedByOpponent);  // the opponent was the first to claim the victory
  return 0;
}

// Locks the players' records against other claims. A set sorts them, and the same order everywhere avoids deadlocks.
static void LockRecords(const Records::Session& session, const std::set<std::string>& players) {
  for (const std::string& player : players)
    session.Execute("UPDATE played SET matches = matches WHERE player_id = :player", player);
}

static void SetScore(const Records::Session& session, const std::string& player, double score) {
  session.Execute(
      "INSERT INTO scores (leaderboard, player_id, value) VALUES (:board, :player, :score)"
      " ON CONFLICT (leaderboard, player_id) DO UPDATE SET value = excluded.value",
      std::string(Leaderboard), player, score);
}

// Sets the score that the player's game has calculated, but allows no more points than the player has really won.
static void SaveScore(const Records::Session& session, const std::string& player, double newScore,
                      const std::string& wonMatch) {
  const std::optional<std::string> opponent = OpponentIn(session, wonMatch, player);
  soci::transaction transaction(*session);
  LockRecords(session, {player, opponent.value_or(player)});
  const std::optional<int> oldMatches =
      session.Read<int>("SELECT matches FROM played WHERE player_id = :player", player);
  const bool hasEverPlayed = oldMatches.has_value();
  if (!hasEverPlayed) return;

  // The service's previous version stored how many matches were played but not who won, so each of them may add the
  // maximum.
  const double highestBefore = ScoreOf(session, player) + MaxRatingChange * *oldMatches;
  const double victoryPoints = opponent ? ClaimVictory(session, wonMatch, player, *opponent) : 0;
  SetScore(session, player, std::clamp(newScore, 0.0, highestBefore + victoryPoints));
  session.Execute("UPDATE played SET matches = 0 WHERE player_id = :player", player);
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
    CheckBoard(request->leaderboard());
    const Records::Session session(_desk.records);
    const auto rows = session.ReadRows<std::string, double>(
        "SELECT p.player_name, s.value FROM scores s JOIN players p ON p.player_id = s.player_id"
        " WHERE s.leaderboard = :board AND s.value > 0 ORDER BY s.value DESC, s.player_id LIMIT 20",
        request->leaderboard());
    for (const auto& [name, value] : rows) {
      Score& score = *scores->add_scores();
      score.set_player_name(name);
      score.set_value(value);
      score.set_rank(scores->scores_size() - 1);  // the best rank is 0
    }
  });
}

}  // namespace warfleet::online
