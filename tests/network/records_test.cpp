/*
 * Checks how Records brings a database up to date, with each test running on SQLite and on
 * Postgres. The suite starts one Postgres server in a temporary folder, and the constructor fills
 * a new database from an old dump for each test. Opening Records applies the steps that the
 * database still lacks. The tests append AddClans as a further step, to play a newer version of
 * the service that fails, competes with others or meets a restored backup.
 */
#include "online/records.h"

#include <gmock/gmock.h>

#include <future>

#include "network/test_service.h"

namespace warfleet::online {

using network::Process;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

enum class Kind { Sqlite, Postgres };

// Each test has a database of its own, like that of a service from before databases had versions.
class UpgradeTest : public testing::TestWithParam<Kind> {
 protected:
  static void SetUpTestSuite() {
    // The process id keeps test runs at the same time out of each other's folders.
    Folder() = "/tmp/warfleet-upgrade-" + std::to_string(::getpid());
    Server() = std::make_unique<Process>(std::vector{files::Assets() + "/../tools/postgres", Folder()});
    ASSERT_NE("", Server()->Hear("database system is ready", 120000)) << Server()->heard;
  }
  static void TearDownTestSuite() {
    Server()->Signal(SIGINT);
    // The server must have ended before its folder is removed, since it still writes there while
    // it shuts down.
    Server()->Wait();
    Server().reset();
    std::filesystem::remove_all(Folder());
  }

  // The name and the settings are initialized before this body, although they are declared further
  // down. Both clients are told to stop at the first error, so that Run notices a dump that was
  // loaded only in part.
  UpgradeTest() {
    Create(name);
    const std::string tables = files::Assets() + "/../tests/network/first_database.sql";
    Run("sqlite3 -bail " + name + ".db < " + tables, "psql -qv ON_ERROR_STOP=1 -f " + tables + " " + name);
  }

  // Runs the command for this kind of database, in the folder of the databases.
  static void Run(const std::string& ifSqlite, const std::string& ifPostgres) {
    const std::string command = GetParam() == Kind::Sqlite ? ifSqlite : ifPostgres;
    // A host that starts with a slash is the folder of a Unix socket for Postgres, so no network
    // port is needed.
    Process process({"bash", "-c", "cd " + Folder() + " && export PGHOST=$PWD PGUSER=warfleet && " + command});
    EXPECT_EQ(0, process.Wait()) << command;
  }
  // SQLite creates its file when it is first opened, so there is nothing to do for it.
  static void Create(const std::string& database) { Run("true", "createdb " + database); }

  static Settings SettingsFor(const std::string& database) {
    Settings settings;
    settings.databaseConnections = 2;
    settings.database = GetParam() == Kind::Sqlite
                            ? "sqlite3://" + Folder() + "/" + database + ".db"
                            : "postgresql://host=" + Folder() + " user=warfleet dbname=" + database;
    return settings;
  }

  // Members are initialized in the order of their declaration, so the name must stay above the
  // settings, which are made from it.
  const std::string name = "test" + std::to_string(++Count());
  const Settings settings = SettingsFor(name);

 private:
  static std::string& Folder() {
    static std::string folder;
    return folder;
  }
  static std::unique_ptr<Process>& Server() {
    static std::unique_ptr<Process> server;
    return server;
  }
  static int& Count() {
    static int count = 0;
    return count;
  }
};
INSTANTIATE_TEST_SUITE_P(Databases, UpgradeTest, testing::Values(Kind::Sqlite, Kind::Postgres),
                         [](const auto& test) { return test.param == Kind::Sqlite ? "Sqlite" : "Postgres"; });

// The next version of the service, which stores the players' clans.
static void AddClans(const Records::Session& session) {
  // Adding a column that already exists is an error, so this step works a second time only if the
  // first attempt was undone completely.
  session.Execute("ALTER TABLE players ADD COLUMN clan TEXT NOT NULL DEFAULT 'none'");
  // pg_restore --clean drops only what the backup contains. A table from a later step survives
  // such a restore and would be in the way when the step is repeated.
  session.Execute("DROP TABLE IF EXISTS clans");
  session.Execute("CREATE TABLE clans (clan TEXT PRIMARY KEY)");
}
static std::vector<Records::Step> StepsAnd(Records::Step next) {
  std::vector<Records::Step> steps = Records::Steps;
  steps.push_back(next);
  return steps;
}

static std::vector<std::tuple<std::string, std::string, double>> ReadPlayers(Records& records) {
  return Records::Session(records).ReadRows<std::string, std::string, double>(
      "SELECT player_name, clan, SUM(worth) FROM players NATURAL JOIN matches GROUP BY player_name, clan ORDER BY 1");
}
static const auto areAllPlayers =
    ElementsAre(std::tuple("Player 0's#CaptainExo7", "none", 15.0), std::tuple("Player 1's#CaptainExo7", "none", 15.0));

TEST_P(UpgradeTest, TheFirstDatabasesBecomeLikeNewOnesAndKeepTheirRecords) {
  const std::string newName = name + "_new";
  Create(newName);
  Records upgraded(settings), created(SettingsFor(newName));
  // Lists each table with its columns and their types, sorted by name, so that a different order
  // of the columns doesn't matter. For Postgres, attnum > 0 leaves out the system columns.
  const auto columnsOf = [](Records& records) {
    return Records::Session(records).ReadRows<std::string, std::string>(
        GetParam() == Kind::Sqlite
            ? "SELECT m.name, COALESCE(c.name || c.type, '') FROM sqlite_master m LEFT JOIN pragma_table_info(m.name) c"
              " ORDER BY 1, 2"
            : "SELECT relname, attname || atttypid FROM pg_class JOIN pg_attribute ON attrelid = pg_class.oid"
              " WHERE relnamespace = 'public'::regnamespace AND attnum > 0 ORDER BY 1, 2");
  };
  EXPECT_EQ(columnsOf(created), columnsOf(upgraded)) << "old steps must not change; add a new one";

  Records next(settings, StepsAnd(AddClans));
  EXPECT_THAT(ReadPlayers(next), areAllPlayers);
}

TEST_P(UpgradeTest, AnInterruptedStepIsUndoneAndRepeated) {
  const auto fail = StepsAnd([](const Records::Session& session) {
    AddClans(session);
    throw std::runtime_error("no space left");
  });
  EXPECT_THAT([&] { Records(settings, fail); }, ThrowsMessage<std::runtime_error>("no space left"));
  // After SIGKILL no destructor or handler of the service runs, so only the database itself can
  // undo the step. EXPECT_EXIT does this in a child process, which the test survives.
  const auto die = StepsAnd([](const Records::Session& session) {
    AddClans(session);
    std::raise(SIGKILL);
  });
  EXPECT_EXIT(Records(settings, die), testing::KilledBySignal(SIGKILL), "");

  // The braces matter: with parentheses, this statement would declare a new variable called
  // settings.
  EXPECT_NO_THROW(Records{settings}) << "the previous version should still start";
  Records next(settings, StepsAnd(AddClans));
  EXPECT_THAT(ReadPlayers(next), areAllPlayers);
}

TEST_P(UpgradeTest, ServicesThatStartAtOnceTakeEachStepOnce) {
  const auto takeLong = StepsAnd([](const Records::Session& session) {
    // Keeps the step open for long enough that the other starts arrive in the meantime.
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    AddClans(session);
  });
  std::vector<std::future<void>> starts;
  for (int i = 0; i < 4; ++i) starts.push_back(std::async(std::launch::async, [&] { Records(settings, takeLong); }));
  // get() throws again what was thrown in the thread. A second run of AddClans would fail and show
  // up here.
  for (std::future<void>& start : starts) EXPECT_NO_THROW(start.get());
}

TEST_P(UpgradeTest, ThePreviousVersionKeepsRunningButCannotStartAgain) {
  Records running(settings);
  Records next(settings, StepsAnd(AddClans));
  // The running service meets a database that is newer than itself, and this must not stop it.
  running.Upgrade();
  // The previous version doesn't know the clan column and leaves it out. This works only because
  // the new step gave the column a default.
  Records::Session(running).Execute(
      "INSERT INTO players (player_id, key_hash, player_name, seen) VALUES ('1', '2', 'Cid', 0)");
  EXPECT_EQ("none", Records::Session(next).Read<std::string>("SELECT clan FROM players WHERE player_name = 'Cid'"));
  EXPECT_THAT([&] { Records{settings}; },
              ThrowsMessage<std::runtime_error>(HasSubstr("A newer version of the service has upgraded the database")));
}

TEST_P(UpgradeTest, ARunningServiceUpgradesARestoredBackup) {
  // The backup is made before the upgrade, so restoring it brings back tables without clans under
  // a service that expects them.
  Run("sqlite3 " + name + ".db \"VACUUM INTO '" + name + ".backup'\"", "pg_dump -Fc -f " + name + ".backup " + name);
  Records running(settings, StepsAnd(AddClans));
  Records::Session(running).Execute("DELETE FROM players");
  Run("sqlite3 " + name + ".db '.restore " + name + ".backup'",
      "pg_restore --clean --if-exists --single-transaction -d " + name + " " + name + ".backup");
  running.Upgrade();
  EXPECT_THAT(ReadPlayers(running), areAllPlayers);
}

}  // namespace warfleet::online
