/*
 * Runs players and servers in one process against a test service and checks how they find each
 * other, get in, are refused, stand in line and leave. A Player bundles everything one person's
 * game needs: LookForServer yields an address and a ticket, and Enter presents the ticket to the
 * server at that address. Where a test owns a MatchplayNetworkServer, the condition given to
 * RunUntil also calls server.Advance(), so waiting is what drives the server. The last tests need
 * no server: they close one end of a LocalWay and look at what the other end makes of it, or check
 * settings alone.
 */
#include "network/meeting/matchplay.h"

#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "engine/ui/texts.h"
#include "network/meeting/application_data.h"
#include "network/meeting/matchplay_server.h"
#include "network/test_service.h"
#include "player.h"
#include "sandbox/local_link.h"

namespace warfleet::network {

namespace {

// An account whose first few attempts to sign in fail.
class Account final : public IAuthentication {
 public:
  explicit Account(OnlineService& service, int failures = 0) : failures(failures), _service(service) {}
  bool IsSignedIn() const override { return !_service.PlayerId().empty(); }
  std::string PlayerId() const override { return _service.PlayerId(); }
  Completion<> SignInAnonymously() override {
    // Counted before the comparison, so with failures = 2 the first and second tries fail and the
    // third signs in.
    ++tries;
    const Completion<> done;
    if (tries > failures) {
      Answer(_service.SignIn());
      done.Set();
    } else {
      done.Fail(std::make_exception_ptr(ServiceError(kind, 0, "No.")));
    }
    return done;
  }
  Completion<> SetPlayerName(std::string_view) override { return {}; }
  void SignOut() override { _service.SignOut(); }
  void SwitchProfile(std::string_view) override {}
  Completion<> DeleteAccount() override { return {}; }
  // Nothing here raises these events, so the code under test has to learn the outcome of a sign-in
  // from the returned completion.
  const Event<>& SignedIn() const override { return _never; }
  const Event<>& SignedOut() const override { return _never; }
  const Event<>& Expired() const override { return _never; }
  const Event<std::string>& SignInFailed() const override { return _neverFailed; }

  // Read at each failing try, so a test may change it after construction but must do so before the
  // first sign-in.
  ServiceError::Kind kind = ServiceError::Kind::Unreachable;
  const int failures;
  int tries = 0;

 private:
  OnlineService& _service;
  Event<> _never;
  Event<std::string> _neverFailed;
};

// The order of the members matters: they are initialised as declared, account refers to service,
// and manager is given both.
struct Player {
  Player(const TestService& place, const std::string& name)
      : service(ServicePlace{place.address, ""}, name), user(name, "") {
    // The match record is later expected to name this map.
    user.GamePreferences.map = data::Map::UACArena;
  }
  Task<MatchmakingResult> LookForServer() { return manager.GetMatchAsync(user); }
  Task<MatchRecord> Enter(const MatchmakingResult& match) {
    // The ticket has to be in the data before Encode, because the encoded text is what Connect is
    // given to introduce the player. A match without a ticket, as with a server known only by its
    // address, leaves it empty.
    user.Data.ticket = match.ticket;
    return client.Connect(JoinMatch(service, {std::nullopt, match.ip, match.port}), user.Data.Encode());
  }
  OnlineService service;
  Account account{service};
  ClientGameManager manager{account, service};
  MatchplayNetworkClient client;
  MatchplayUser user;
};

// Turns the way a connection ended into a value that can be compared. The task must be done
// already, since await_resume is called directly and rethrows what the task failed with.
// Exceptions other than Disconnected pass through and fail the test.
ConnectStatus WhyNot(Task<MatchRecord>& task) {
  try {
    task.await_resume();
  } catch (const Disconnected& disconnected) {
    return disconnected.reason.Reason;
  }
  return ConnectStatus::Success;
}

}  // namespace

TEST(MatchplayTest, TwoPlayersComeToAServer) {
  log::Recorder log;
  // The players search in the queue that a server uses by default, and the server below doesn't
  // choose another. With different names they would never be matched.
  BeginAnew().GetDataProvider().GetGameModel().QueueName = MatchplayNetworkServer::Place().queue;
  const TestService place(R"("serversKey": "swordfish", )");
  OnlineService servers(ServicePlace{place.address, ""}, "server");
  const OwnPort port;
  MatchplayNetworkServer server(servers, {.port = port.number, .key = "swordfish"});
  // The comma runs Advance first and then yields whether all the tasks are done, so the server
  // takes a step each time the condition is checked.
  const auto wait = [&](const auto&... tasks) {
    return RunUntil([&] { return server.Advance(), (tasks.IsDone() && ...); });
  };

  Player ann(place, "ann"), bob(place, "bob"), eve(place, "eve");
  Task<MatchmakingResult> anns = ann.LookForServer(), bobs = bob.LookForServer();
  ASSERT_TRUE(wait(anns, bobs));
  const MatchmakingResult found = anns.await_resume(), bobsPlace = bobs.await_resume();
  EXPECT_EQ(MatchmakerPollingResult::Success, found.result) << found.resultMessage;
  // Eve has the right address but a ticket that the service never gave out. Ann's task stays open
  // meanwhile, since a record is complete only with an opponent.
  Task<MatchRecord> first = ann.Enter(found),
                    stranger = eve.Enter({.ip = found.ip, .port = found.port, .ticket = "guess"});
  ASSERT_TRUE(wait(stranger));
  EXPECT_EQ(ConnectStatus::ServerFull, WhyNot(stranger));
  EXPECT_TRUE(RunUntil([&] { return server.Advance(), server.PlayerCount() == 1; }))
      << "Ann should be accepted after the stranger";

  // Bob stays away, and Ann comes from another window. What she claims about herself doesn't matter.
  Answer(bob.service.DeleteTicket(bobsPlace.ticket));
  // The same name signs in to the same account, so to the server this is Ann a second time and not
  // a third player.
  Player again(place, "ann");
  again.user.Data.playerId = "somebody";
  again.user.Data.playerRating = 5000;
  Task<MatchmakingResult> second = again.LookForServer();
  ASSERT_TRUE(wait(second));
  Task<MatchRecord> annAgain = again.Enter(second.await_resume());
  ASSERT_TRUE(wait(first));
  // The newer connection takes the place of the older one, so the count stays at one instead of
  // rising to two.
  EXPECT_EQ(ConnectStatus::LoggedInAgain, WhyNot(first));
  EXPECT_EQ(1u, server.PlayerCount());

  // Bob's earlier ticket was deleted, so he needs a new search to get in.
  Task<MatchmakingResult> bobsSecond = bob.LookForServer();
  ASSERT_TRUE(wait(bobsSecond));
  Task<MatchRecord> bobsMatch = bob.Enter(bobsSecond.await_resume());
  ASSERT_TRUE(wait(annAgain, bobsMatch));
  const MatchRecord left = annAgain.await_resume(), right = bobsMatch.await_resume();
  // The id and the rating come from the service: neither "somebody" nor 5000 has reached the
  // opponent.
  EXPECT_EQ(again.service.PlayerId(), right.host.playerId);
  EXPECT_EQ(0, right.host.playerRating);
  EXPECT_EQ(bob.service.PlayerId(), left.guest.playerId);
  // Bob must not receive Ann's ticket along with the rest of her data.
  EXPECT_EQ("", right.host.ticket);
  EXPECT_EQ(data::Map::UACArena, left.map);
  // Both get the same match, but each must be told a different side as their own.
  EXPECT_NE(left.mine, right.mine);
  EXPECT_TRUE(server.IsPlaying());

  // Bob leaves before the battle. Ann is told that it was Bob, and isn't matched with Bob again.
  const std::unique_ptr<Link> annsLink = again.client.TakeLink();
  bob.client.DisconnectClient();
  EXPECT_TRUE(RunUntil([&] { return server.Advance(), annsLink->GetState() == Link::State::Left; }));
  EXPECT_EQ("UserRequestedDisconnect", annsLink->Reason());
  std::string greeting;
  EXPECT_FALSE(annsLink->Receive(greeting)) << "the match should not have begun";
  // This has to be set before the search starts in order to count for it.
  again.user.Data.avoided = {bob.service.PlayerId()};
  Task<MatchmakingResult> annsThird = again.LookForServer(), bobsThird = bob.LookForServer();
  ASSERT_TRUE(wait(annsThird, bobsThird));
  bobsMatch = bob.Enter(bobsThird.await_resume());
  annAgain = again.Enter(annsThird.await_resume());
  ASSERT_TRUE(wait(bobsMatch));
  // Both searches end, but only Ann is let in. Her task stays open because she is still without an
  // opponent.
  EXPECT_EQ(ConnectStatus::ServerFull, WhyNot(bobsMatch));
  EXPECT_TRUE(RunUntil([&] { return server.Advance(), server.PlayerCount() == 1; }));
  EXPECT_FALSE(annAgain.IsDone());
}

TEST(MatchplayTest, PlayersWithAnOpponentAreToldThatAllServersAreTaken) {
  const TestService place;
  Player ann(place, "ann"), bob(place, "bob"), eve(place, "eve");
  std::vector<std::string> tickets;
  // Ann and Bob share a queue and so have each other as opponents, while Eve is alone in hers. No
  // server is started, so none of the tickets can be fulfilled.
  for (const auto& [player, queue] : {std::pair(&ann, "a queue"), {&bob, "a queue"}, {&eve, "another one"}}) {
    Answer(player->service.SignIn());
    tickets.push_back(Answer(player->service.CreateTicket(queue, 1)).Id);
  }
  const auto told = [&](Player& player, size_t i) { return Answer(player.service.GetTicket(tickets[i])).Message; };
  EXPECT_EQ("", told(ann, 0)) << "a server may still become free at any moment";
  // Only the waiting time changes here, so it alone accounts for the message that Ann didn't get
  // before.
  place.LetPlayersWait(9);
  EXPECT_NE("", told(ann, 0));
  EXPECT_NE("", told(bob, 1));
  EXPECT_EQ("", told(eve, 2)) << "a player without an opponent should not be told that the servers are taken";
}

TEST(MatchplayTest, OthersStandInLineAtAServerWithoutAQueue) {
  log::Recorder log;
  BeginAnew();
  const TestService place;
  OnlineService servers(ServicePlace{place.address, ""}, "server");
  const OwnPort port;
  MatchplayNetworkServer server(servers, {.port = port.number});
  const auto wait = [&server](const auto& isSo) { return RunUntil([&] { return server.Advance(), isSo(); }); };
  Player ann(place, "ann"), bob(place, "bob"), cid(place, "cid"), dan(place, "dan");
  // There is no ticket, because this server was given no key and players come straight to its
  // address.
  const MatchmakingResult here{.ip = "127.0.0.1", .port = port.number};
  Task<MatchRecord> anns = ann.Enter(here);
  // Being answered and having a match are different things: the client knows that the server is
  // there while its task is still open.
  EXPECT_TRUE(wait([&] { return ann.client.IsAnswered(); })) << "the server should answer before an opponent arrives";
  Task<MatchRecord> bobs = bob.Enter(here);
  ASSERT_TRUE(wait([&] { return anns.IsDone() && bobs.IsDone(); }));
  // Two players fill the match, so the third and the fourth have to wait, connected but without a
  // record.
  Task<MatchRecord> cids = cid.Enter(here), dans = dan.Enter(here);
  EXPECT_TRUE(wait([&] { return cid.client.IsInLine() && dan.client.IsInLine(); }));
  EXPECT_FALSE(cids.IsDone());
  // A player in line who keeps sending would fill the memory, and is cut off.
  const std::unique_ptr<Link> eve = JoinMatch(servers, {std::nullopt, here.ip, here.port});
  // The first message introduces the player as any client would. It is the second one, sent while
  // in line, that costs Eve the connection.
  eve->Send(cid.user.Data.Encode());
  eve->Send("and another thing");
  EXPECT_TRUE(wait([&] { return eve->GetState() == Link::State::Left; }));
  // Once both players have left, the two in line become the next match without connecting again.
  ann.client.DisconnectClient();
  bob.client.DisconnectClient();
  ASSERT_TRUE(wait([&] { return cids.IsDone() && dans.IsDone(); }));
  EXPECT_NE(cids.await_resume().mine, dans.await_resume().mine);
}

TEST(MatchplayTest, AVictoryCountsEvenIfTheServiceWasAway) {
  log::Recorder log;
  TestService place;
  OnlineService servers(ServicePlace{place.address, ""}, "server");
  Player ann(place, "ann"), bob(place, "bob");
  const std::string anns = Answer(ann.service.SignIn()).Id, bobs = Answer(bob.service.SignIn()).Id;
  MatchplayBackfiller server(servers, {.Key = "test"}, 2);
  server.BeginBackfilling();
  server.StopBackfill();
  // Stops the service before the victory is reported, so the report can't be delivered at the
  // first attempt and has to be kept.
  place.process.reset();
  server.ReportVictory(anns, bobs);
  server.BeginBackfilling();  // for the next match
  EXPECT_TRUE(RunUntil([&] { return server.IsAnswered(3); }));
  place.Restart();
  // The score is asked for only once the service is reachable, as && stops at the first false. The
  // 15 shows that the victory was delivered late but not lost, and not counted twice.
  EXPECT_TRUE(RunUntil([&] { return Answer(ann.service.IsReachable(1000)) && BestScore(ann.service) == 15; }));
  EXPECT_TRUE(RunUntil([&] { return log.Has("The online service answers again"); }));
  // Repeated failures of the same kind should leave one line in the log, however many attempts
  // were made while the service was away.
  const auto isFailure = [](const log::Line& line) { return line.text.starts_with("Cannot get players"); };
  EXPECT_EQ(1, std::ranges::count_if(log.Lines(), isFailure)) << "each attempt should not be logged";
}

TEST(MatchplayTest, ASearchCanBeCancelled) {
  log::Recorder log;
  BeginAnew();
  const TestService place;
  Player ann(place, "ann");
  Task<MatchmakingResult> search = ann.LookForServer();
  RunUntil([&] { return ann.manager.IsMatchmaking(); });
  // The condition is never true, so this merely lets time pass, and the search is well under way
  // when it is cancelled.
  RunUntil([] { return false; }, 300);
  ann.manager.CancelMatchmaking();
  ASSERT_TRUE(RunUntil([&] { return search.IsDone(); }));
  // A cancelled search still finishes with a result, so whoever waits for it isn't left hanging.
  EXPECT_EQ(MatchmakerPollingResult::TicketCancellationError, search.await_resume().result);
}

TEST(MatchplayTest, AServiceThatIsAwayIsAskedAgainAndOneThatRefusesIsNot) {
  log::Recorder log;
  const TestService place;
  struct Case {
    ServiceError::Kind kind;
    int failures;
    AuthState state;
    int tries;
  };
  using enum ServiceError::Kind;
  // Two failures are overcome at the third try, nine exhaust the limit of five, and a refusal ends
  // the matter after one. Both kinds of giving up end as Timedout, so only the number of tries
  // tells them apart.
  for (const Case& each : {Case{Unreachable, 2, AuthState::Authenticated, 3},
                           Case{Unreachable, 9, AuthState::Timedout, 5}, Case{Refused, 9, AuthState::Timedout, 1}}) {
    OnlineService service(ServicePlace{place.address, ""}, "ann");
    Account account(service, each.failures);
    account.kind = each.kind;
    AuthenticationWrapper authentication(account);
    Task<AuthState> state = authentication.DoAuth();
    if (!state.IsDone()) authentication.DoAuth();  // shares the first attempt
    ASSERT_TRUE(RunUntil([&] { return state.IsDone(); }));
    EXPECT_EQ(each.state, state.await_resume());
    // This would be higher if the second call of DoAuth had begun attempts of its own.
    EXPECT_EQ(each.tries, account.tries);
  }
}

TEST(MatchplayTest, ARefusedPlayerIsToldWhy) {
  // A reason that names no known status, such as "sunk", is heard as the host having ended the
  // session.
  for (const auto& [said, heard] : {std::pair("ServerFull", ConnectStatus::ServerFull),
                                    std::pair("IncompatibleBuildType", ConnectStatus::IncompatibleBuildType),
                                    std::pair("sunk", ConnectStatus::HostEndedSession)}) {
    const auto way = std::make_shared<sandbox::LocalWay>();
    auto [host, guest] = sandbox::LocalWay::Connect(way);
    // The host closes before the client even begins, so the reason has to survive until the client
    // looks for it.
    host->Close(said);
    MatchplayNetworkClient client;
    Task<MatchRecord> connected = client.Connect(std::move(guest), "hello");
    ASSERT_TRUE(RunUntil([&] { return way->Advance(0.1), connected.IsDone(); }));
    EXPECT_EQ(heard, WhyNot(connected));
    EXPECT_NE("", DisconnectReason{heard}.Words());
  }
}

TEST(MatchplayTest, PlayersAreToldWhoseGameIsOlder) {
  // Keeps everything up to and including the slash: "1.2.3/4" would become "1.2.3/". The cases
  // below can then vary the protocol number alone.
  const std::string own = MatchVersion().substr(0, MatchVersion().find('/') + 1);
  // The part before the slash decides first, so 0.9.10 is older despite its 999 and 99.0.0 is
  // newer despite its 1. With equal versions the protocol number decides. Text that doesn't fit
  // the pattern gets the general message.
  for (const auto& [theirs, text] :
       {std::pair(std::string("99.0.0/1"), "NewerVersion"), std::pair(std::string("0.9.10/999"), "OlderVersion"),
        std::pair(own + std::to_string(ProtocolVersion + 1), "NewerVersion"), std::pair(own + "1", "OlderVersion"),
        std::pair(own + std::to_string(ProtocolVersion) + ".1", "IncompatibleBuildType"),
        std::pair(std::string("a fishing trip"), "IncompatibleBuildType")}) {
    const auto way = std::make_shared<sandbox::LocalWay>();
    auto [host, guest] = sandbox::LocalWay::Connect(way);
    // The host's version goes out before the close, because the reason alone doesn't say which
    // side is older.
    host->Send(theirs);
    host->Close("IncompatibleBuildType");
    way->Advance(1);
    MatchplayNetworkClient client;
    Task<MatchRecord> connected = client.Connect(std::move(guest), "hello");
    ASSERT_TRUE(RunUntil([&] { return way->Advance(0.1), connected.IsDone(); }));
    try {
      connected.await_resume();
    } catch (const Disconnected& disconnected) {
      EXPECT_EQ(texts::Find(std::string("Common/Disconnected/") + text), disconnected.reason.Words()) << theirs;
    }
  }
}

TEST(MatchplayTest, ServersAndQueuesAreKnownByTheirSettings) {
  log::Recorder log;
  const ApplicationData started;
  EXPECT_EQ("127.0.0.1", started.IP());
  ApplicationData::SetPort("7800");
  // Each of these must leave the last good port in place. 70000 exceeds the 65535 that a port can
  // be, and "78 00" would pass as 78 if reading simply stopped at the space.
  for (const char* wrong : {"abc", "", "0", "70000", "78 00"}) ApplicationData::SetPort(wrong);
  EXPECT_EQ(7800, started.Port());
  EXPECT_EQ(7787, started.QPort());

  for (const GameQueue queue : {GameQueue::Casual, GameQueue::Competitive})
    EXPECT_EQ(queue, GameInfo::ToGameQueue(GameInfo{.gameQueue = queue}.ToMultiplayQueue()));
  // An unknown queue name falls back to casual instead of failing.
  EXPECT_EQ(GameQueue::Casual, GameInfo::ToGameQueue("a fishing trip"));
}

}  // namespace warfleet::network
