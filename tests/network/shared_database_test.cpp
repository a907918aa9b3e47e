/*
 * Runs two processes of the service on one PostgreSQL database, and checks that accounts, lobbies,
 * relay matches and scores made through one are seen through the other. Ann talks to the first
 * process and bob to the second. It is one long test whose stages build on each other's records,
 * so their order matters: first the shared data, then a refused record and a deleted account, and
 * at last the loss of the first process and a restart of the database.
 */
#include <gmock/gmock.h>

#include "network/service/relay_link.h"
#include "network/test_service.h"

namespace warfleet::network {

// Two processes of the service run side by side, as for more players than one machine can serve.
TEST(SharedDatabaseTest, PlayersOfTwoProcessesMeet) {
  const std::string folder = "/tmp/warfleet-postgres-" + std::to_string(::getpid());
  // Also used for the restart below. The folder stays the same, so the new server finds the old
  // records.
  const auto start = [&] {
    auto database = std::make_unique<Process>(std::vector{files::Assets() + "/../tools/postgres", folder});
    EXPECT_NE("", database->Hear("database system is ready", 120000))
        << database->heard;  // busy machines take their time
    return database;
  };
  std::unique_ptr<Process> database = start();
  const std::string settings =
      R"("database": "postgresql://host=)" + folder + R"( user=warfleet dbname=postgres", "matchCountsAfterInS": 0, )";
  {
    TestService first(settings), second(settings);
    OnlineService ann({first.address, ""}, "ann"), bob({second.address, ""}, "bob");
    Answer(ann.SignIn());
    Answer(bob.SignIn());
    // The same name must lead to the same player, whichever process answers.
    OnlineService annAgain({second.address, ""}, "ann");
    EXPECT_EQ(ann.PlayerId(), Answer(annAgain.SignIn()).Id);

    const Allocation hosts = Answer(ann.CreateAllocation(2));
    const Lobby lobby = Answer(
        ann.CreateLobby("Ann's", 2, false, {},
                        {{"Score", {"7", Visibility::Public, DataIndex::N1}}, {"RelayJoinCode", {hosts.JoinCode}}}));
    const std::vector<Lobby> found = Answer(bob.QueryLobbies({16, 1, {{DataIndex::N1}}}));
    ASSERT_EQ(1u, found.size());
    EXPECT_EQ(2u, Answer(bob.JoinLobbyById(found[0].Id, {})).Players.size());
    EXPECT_EQ(2u, Answer(ann.GetLobby(lobby.Id)).Players.size());

    // A match at the first process's relay is found through the second.
    const Allocation guests = Answer(bob.JoinAllocation(hosts.JoinCode));
    // Bob asked the second process, but has to connect to the one that carries the match.
    EXPECT_EQ(first.address, guests.Address);
    Win(ann);
    Answer(ann.AddScore("WF-PvP1v1Leaderboard", 12.5));
    EXPECT_EQ(12.5, Answer(bob.GetScores("WF-PvP1v1Leaderboard")).at(0).Value);

    OnlineService cid({first.address, ""}, "cid"), cidAgain({second.address, ""}, "cid");
    Answer(cid.SignIn());
    Answer(cidAgain.SignIn());
    for (int i = 0; i < 20; ++i) AllClaimToHaveWon({&ann, &bob, &cid});
    EXPECT_EQ(12.5, BestScore(bob));

    // PostgreSQL's error messages contain the whole record, and some values in it are secret.
    const char* const ban = "ALTER TABLE players ADD CONSTRAINT unloved CHECK (player_name <> 'swordfish')";
    // psql takes a host that begins with a slash as the folder of the server's socket. The new
    // rule makes the database itself refuse the name, so the service meets a genuine error.
    EXPECT_EQ(0, Process({"psql", "-h", folder, "-U", "warfleet", "-c", ban, "postgres"}).Wait());
    EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(bob.SetPlayerName("swordfish")));
    EXPECT_EQ("\"unloved\"", second.process->Hear("violates check constraint "));
    EXPECT_EQ(std::string::npos, second.process->heard.find("swordfish"));

    // A deleted account can't change anything through either process.
    Answer(cidAgain.GetScores("WF-PvP1v1Leaderboard"));
    Answer(cid.DeleteAccount());
    EXPECT_EQ(ServiceError::Unauthorized, ReasonOf(cidAgain.CreateLobby("x", 2, false, {}, {})));

    // The first process is killed for good, and the match goes on through the second.
    Route route;
    route.relay = hosts;
    const std::unique_ptr<Host> host = HostMatch(ann, route);
    route.relay = guests;
    const std::unique_ptr<Link> guest = JoinMatch(bob, route);
    std::unique_ptr<Link> toGuest;
    ASSERT_TRUE(RunUntil([&] { return (toGuest = host->Accept()) != nullptr; }));
    const auto hears = [&](Link& link, const std::string& message) {
      std::string heard;
      return RunUntil([&] {
               return guest->GetState() == Link::State::Open && toGuest->GetState() == Link::State::Open &&
                      link.Receive(heard);
             }) &&
             heard == message;
    };
    // The first process is gone after the first round, so "after" is sent while both links still
    // have to find their way to the second. The reset in the last round does nothing.
    for (const char* const message : {"before", "after"}) {
      guest->Send(message);
      toGuest->Send(message);
      EXPECT_TRUE(hears(*guest, message) && hears(*toGuest, message))
          << message << guest->Reason() << toGuest->Reason();
      first.process.reset();
    }
    EXPECT_EQ(second.address, Join(bob, annAgain, hosts.JoinCode).Address)
        << "players who come later should find the match, too";

    // The database restarts while the service runs.
    database->Signal(SIGINT);
    database->Wait();
    EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(bob.GetLobby(lobby.Id)));
    database = start();
    // A single success could be luck, so all twenty calls must work, from the first one on.
    for (int i = 0; i < 20; ++i) EXPECT_EQ(12.5, Answer(bob.GetScores("WF-PvP1v1Leaderboard")).at(0).Value);
  }
  database->Signal(SIGINT);
  // The server must have ended before its folder is removed.
  database->Wait();
  std::filesystem::remove_all(folder);
}

}  // namespace warfleet::network
