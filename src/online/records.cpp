#include "online/records.h"

#include <fmt/format.h>
#include <google/protobuf/util/json_util.h>

#include <algorithm>
#include <atomic>
#include <chrono>

#include "online/hash.h"

namespace warfleet::online {

// How far the database server's clock is ahead of this machine's, in ms. Processes on different machines all use the
// database's clock; otherwise, they would delete each other's lobbies and matches as expired.
static std::atomic<int64_t> s_ahead = 0;

static int64_t OwnTime() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
      .count();
}

int64_t Now() { return OwnTime() + s_ahead; }

static const std::string postgresPrefix = "postgresql://";

static bool IsPostgres(const std::string& database) { return database.starts_with(postgresPrefix); }

// After the prefix, the setting is either a list of options, such as "host=db user=ann", or the rest of a URI, such as
// "ann@db/online?application_name=warfleet". In a URI, one of the characters ":@/?" comes before the first "=".
static bool IsUri(const std::string& database) {
  const std::string setting = database.substr(postgresPrefix.size());
  return setting.find_first_of(":@/?") <= setting.find('=');
}

static std::string EncodedForUri(const std::string& text) {
  std::string encoded;
  for (const char letter : text) encoded += "%" + Hex({&letter, 1});
  return encoded;
}

// Adds timeouts, so that an unresponsive database can't block the service.
static std::string WithLimits(const std::string& database) {
  if (database.starts_with("sqlite3://")) return database;
  if (!IsPostgres(database))  // the database library's own error would quote the setting, including the password
    throw std::runtime_error("The setting \"database\" must begin with \"sqlite3://\" or \"postgresql://\".");
  const std::string options = "-c statement_timeout=5000 -c lock_timeout=4000 -c client_min_messages=warning";
  if (!IsUri(database)) return database + " connect_timeout=5 tcp_user_timeout=5000 options='" + options + "'";

  const std::string separator = database.find('?') == std::string::npos ? "?" : "&";
  const std::string limits = "connect_timeout=5&tcp_user_timeout=5000&options=" + EncodedForUri(options);
  return postgresPrefix + database + separator + limits;  // two prefixes, because the database library removes one
}

std::string ToJson(const google::protobuf::Message& message) {
  std::string json;
  if (!google::protobuf::util::MessageToJsonString(message, &json).ok())
    throw std::runtime_error("a record cannot be written to the database");
  return json;
}

void ParseJson(const std::string& json, google::protobuf::Message& message) {
  google::protobuf::util::JsonParseOptions options;
  options.ignore_unknown_fields = true;  // a newer process may have written the record
  if (!google::protobuf::util::JsonStringToMessage(json, &message, options).ok())
    throw std::runtime_error("a record in the database cannot be read");
}

// Returns whether an error about a failed connection quotes the setting "database", which may contain a password. If
// the password contains an "@", everything after it is mistaken for the host's name.
static bool QuotesSetting(const std::string& text) {
  const auto signs = {"connection option", "connection info", "URI", "percent-encoded", "port number", "@"};
  return std::any_of(signs.begin(), signs.end(),
                     [&text](const char* sign) { return text.find(sign) != std::string::npos; });
}

// PostgreSQL describes the stored values after the first line. Within that line, it only quotes a value if it couldn't
// convert it, as in: invalid input syntax for type bigint: "secret". Such errors have no category.
static std::string WithoutValues(const std::string& text, soci::soci_error::error_category category) {
  const bool mayQuoteValue = category == soci::soci_error::unknown;
  return text.substr(0, text.find_first_of(mayQuoteValue ? "\n\"" : "\n"));
}

// For database errors, what() lists the query's values, which may be secret.
std::string ReasonOf(const std::exception& error) {
  const auto* const databaseError = dynamic_cast<const soci::soci_error*>(&error);
  if (!databaseError) return error.what();
  const std::string text = databaseError->get_error_message();
  if (text.starts_with("Cannot establish connection"))
    return QuotesSetting(text) ? "the setting \"database\" is wrong." : text;
  return WithoutValues(text, databaseError->get_error_category());
}

static constexpr const char* firstTables[] = {
    "CREATE TABLE IF NOT EXISTS players (player_id TEXT PRIMARY KEY, key_hash TEXT NOT NULL UNIQUE, player_name TEXT "
    "NOT NULL, seen BIGINT NOT NULL)",
    "CREATE TABLE IF NOT EXISTS scores (leaderboard TEXT NOT NULL, player_id TEXT NOT NULL, value DOUBLE PRECISION "
    "NOT NULL, PRIMARY KEY (leaderboard, player_id))",
    "CREATE TABLE IF NOT EXISTS played (player_id TEXT PRIMARY KEY, matches INTEGER NOT NULL, counted BIGINT NOT "
    "NULL)",
    "CREATE TABLE IF NOT EXISTS matches (match_id TEXT NOT NULL, player_id TEXT NOT NULL, counted BIGINT NOT NULL, "
    "worth DOUBLE PRECISION NOT NULL, is_claimed INTEGER NOT NULL, PRIMARY KEY (match_id, player_id))",
    "CREATE INDEX IF NOT EXISTS matches_of_player ON matches (player_id, counted)",
    "CREATE INDEX IF NOT EXISTS scores_by_value ON scores (leaderboard, value)",
    "CREATE INDEX IF NOT EXISTS scores_of_player ON scores (player_id)",
    "CREATE TABLE IF NOT EXISTS allocations (join_code TEXT PRIMARY KEY, expires BIGINT NOT NULL, record TEXT NOT "
    "NULL)",
    "CREATE TABLE IF NOT EXISTS processes (address TEXT PRIMARY KEY, expires BIGINT NOT NULL)",
    "CREATE TABLE IF NOT EXISTS lobbies (lobby_id TEXT PRIMARY KEY, lobby_code TEXT NOT NULL UNIQUE, host_id TEXT "
    "NOT NULL UNIQUE, version BIGINT NOT NULL, expires BIGINT NOT NULL, created BIGINT NOT NULL, available_slots "
    "INTEGER NOT NULL, n1 DOUBLE PRECISION, n2 DOUBLE PRECISION, n3 DOUBLE PRECISION, n4 DOUBLE PRECISION, n5 DOUBLE "
    "PRECISION, record TEXT NOT NULL)",
    "CREATE INDEX IF NOT EXISTS open_lobbies ON lobbies (available_slots, created)",
    "CREATE TABLE IF NOT EXISTS tickets (ticket_id TEXT PRIMARY KEY, player_id TEXT NOT NULL UNIQUE, queue TEXT NOT "
    "NULL, map INTEGER NOT NULL, created BIGINT NOT NULL, expires BIGINT NOT NULL, status INTEGER NOT NULL, ip TEXT "
    "NOT NULL, port INTEGER NOT NULL, backfill_id TEXT NOT NULL)",
    "CREATE INDEX IF NOT EXISTS waiting_tickets ON tickets (status, queue, created)"};

// In PostgreSQL, the version is a comment on a table, so that restoring a backup always replaces it, too. A table of
// its own would survive if the backup is from the time before databases had versions.
static size_t ReadVersion(const Records::Session& session, bool isPostgres) {
  const char* const query = isPostgres
                                ? "SELECT COALESCE(CAST(substring(obj_description(to_regclass('players'), 'pg_class')"
                                  " FROM 'Version ([0-9]+)') AS INTEGER), 0)"
                                : "PRAGMA user_version";
  return static_cast<size_t>(session.Read<int>(query).value());
}

static void WriteVersion(const Records::Session& session, bool isPostgres, size_t version) {
  const std::string number = std::to_string(version);
  session.Execute(isPostgres ? "COMMENT ON TABLE players IS 'Version " + number + "'"
                             : "PRAGMA user_version = " + number);
}

// If two processes start at once, the second waits here until the first one's transaction has ended.
static void LockVersion(const Records::Session& session, bool isPostgres) {
  if (isPostgres) {
    session.Execute("SELECT pg_advisory_xact_lock(7700)");  // any number that nothing else locks
    return;
  }
  // The library's transactions lock a SQLite file only when they first change it, which is too late.
  for (const char* const statement : {"COMMIT", "BEGIN IMMEDIATE"}) session.Execute(statement);
}

static void CheckVersion(size_t version, size_t newestKnown) {
  if (version <= newestKnown) return;
  throw std::runtime_error(fmt::format(
      "A newer version of the service has upgraded the database (to version {}; this program knows version {}). Start "
      "the newer one again. To go back, stop all services and restore a backup from before the upgrade.",
      version, newestKnown));
}

// The first databases have no version, and therefore take this step again, although they have these tables.
static void CreateTables(const Records::Session& session) {
  for (const char* const statement : firstTables) session.Execute(statement);
}

// Append new steps but never change old ones. docs/online.md explains what they may do.
const std::vector<Records::Step> Records::Steps = {CreateTables};

Records::Records(const Settings& settings, std::vector<Step> steps)
    : _database(WithLimits(settings.database)),
      _steps(std::move(steps)),
      _connections(static_cast<size_t>(settings.databaseConnections)) {
  for (int i = 0; i < settings.databaseConnections; ++i) Open(_connections.at(static_cast<size_t>(i)));
  Upgrade();
  const Session session(*this);
  CheckVersion(ReadVersion(session, IsPostgres(_database)), _steps.size());
  SyncClock(session);
}

void Records::Upgrade() {
  const bool isPostgres = IsPostgres(_database);
  const Session session(*this);
  while (ReadVersion(session, isPostgres) < _steps.size()) {
    soci::transaction transaction(*session);
    LockVersion(session, isPostgres);
    const size_t version = ReadVersion(session, isPostgres);  // another process may have been faster
    if (version >= _steps.size()) return;
    _steps[version](session);
    WriteVersion(session, isPostgres, version + 1);
    transaction.commit();
  }
}

void Records::SyncClock(const Session& session) const {
  if (!IsPostgres(_database)) return;
  const std::optional<int64_t> time =
      session.Read<int64_t>("SELECT CAST(EXTRACT(EPOCH FROM clock_timestamp()) * 1000 AS BIGINT)");
  s_ahead = *time - OwnTime();
}

void Records::Open(soci::session& session) const {
  session.open(_database);
  if (IsPostgres(_database)) return;
  // Sets the timeout first, because the previous process may still be writing.
  for (const char* const setting : {"PRAGMA busy_timeout = 5000", "PRAGMA journal_mode = WAL",
                                    "PRAGMA synchronous = NORMAL", "PRAGMA journal_size_limit = 16000000"})
    session << setting;
}

// Returns whether the connection still works. Only a query reveals that PostgreSQL has been restarted.
static bool IsAlive(soci::session& session, bool isPostgres) {
  if (!session.is_connected()) return false;
  if (!isPostgres) return true;
  try {
    int one = 0;
    session << "SELECT 1", soci::into(one);
    return true;
  } catch (const soci::soci_error&) {
    return false;
  }
}

Records::Session::Session(Records& records) : _records(records) {
  constexpr int timeoutInMs = 5000;
  if (!records._connections.try_lease(_place, timeoutInMs))  // sets _place
    throw std::runtime_error("all connections to the database are busy");
  try {
    soci::session& connection = records._connections.at(_place);
    if (IsAlive(connection, IsPostgres(records._database))) return;
    connection.close();
    records.Open(connection);
  } catch (...) {
    records._connections.give_back(_place);
    throw;
  }
}

void Records::RemoveExpired() {
  const Session session(*this);
  SyncClock(session);
  constexpr int64_t maxLifeInMs = 600'000;
  const int64_t now = Now();
  for (const std::string table : {"lobbies", "allocations", "tickets", "processes"})
    session.Execute("DELETE FROM " + table + " WHERE expires < :now", now);
  // Entries that are valid for longer were written while the clock was ahead. Matches and processes stay, because they
  // may still be running; AllocationsService::Keep() corrects them.
  for (const std::string table : {"lobbies", "tickets"})
    session.Execute("DELETE FROM " + table + " WHERE expires > :latest", now + maxLifeInMs);
}

// Deletes players who have never played and haven't been seen for a month. New players are backdated, so that they are
// deleted after a day. If such a player returns after all, the game sends their name again.
void Records::RemoveInactive() {
  const int64_t before = Now() - LongestAbsence;
  const Session session(*this);
  session.Execute(
      "DELETE FROM players WHERE seen < :before AND player_id NOT IN (SELECT player_id FROM played) AND "
      "player_id NOT IN (SELECT player_id FROM scores)",
      before);
  session.Execute("DELETE FROM matches WHERE counted < :before", before);
}

}  // namespace warfleet::online
