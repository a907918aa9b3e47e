/*
 * Runs OnlineService clients against a TestService and checks accounts, scores, lobbies, links
 * between players, tickets for game servers, the log and the operator's values. Calls return
 * completions: Answer gives the result of one, ReasonOf the code of its error, and RunUntil keeps
 * things going until a condition holds. The fixture's tests share one service, started on first
 * use and dropped with the suite, so their records carry over from test to test. Tests that need
 * their own settings, log or database create a local TestService. Within a test the order of calls
 * matters, because later checks build on what earlier calls stored.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <openssl/evp.h>
#include <sys/stat.h>

#include "network/service/player_key.h"
#include "network/service/relay_link.h"
#include "network/test_service.h"

namespace warfleet::network {

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Field;

// The static members let one service serve a whole suite, and LinksTest inherits them. A test that
// counts everything the service lists therefore depends on what earlier tests of its suite left
// there.
class OnlineServiceTest : public testing::Test {
 protected:
  static TestService& Service() {
    // This must be a reference to the shared pointer, so that later calls and the teardown see the
    // service that is made here.
    static std::unique_ptr<TestService>& service = Shared();
    if (!service) service = std::make_unique<TestService>();
    return *service;
  }
  // Ends the service with the suite instead of leaving it to the destruction of statics at exit. A
  // later suite that calls Service() starts a new one.
  static void TearDownTestSuite() { Shared().reset(); }
  static std::unique_ptr<TestService>& Shared() {
    static std::unique_ptr<TestService> service;
    return service;
  }

  // Returns a player who is signed in.
  std::unique_ptr<OnlineService> Player(const std::string& profile) {
    auto player = std::make_unique<OnlineService>(ServicePlace{Service().address, ""}, profile);
    // The sign-in has to be over before the player is returned, because callers read PlayerId()
    // and make calls that need an account at once.
    Answer(player->SignIn());
    return player;
  }
};

// Returns all messages that the link has received so far.
std::vector<std::string> Heard(Link& link) {
  // Takes messages until Receive returns false, so it doesn't wait and may return an empty list.
  // What it returns has been taken from the link, so a caller who polls must collect the pieces
  // itself.
  std::vector<std::string> messages;
  for (std::string message; link.Receive(message);) messages.push_back(message);
  return messages;
}
// Waits for a single message. The result of RunUntil is dropped, so an empty string means either
// an empty message or none at all. Use it only where a text is expected.
std::string Next(Link& link) {
  std::string message;
  RunUntil([&] { return link.Receive(message); });
  return message;
}

// Its task does nothing but wait for a result. The shared pointer is a parameter, so the
// coroutine's frame holds it until the frame is destroyed, and the use count tells from outside
// whether the task still exists.
struct Waiting final : TaskOwner {
  template <class T>
  Task<> Await(Completion<T> result, std::shared_ptr<int> /*held*/) {
    co_await result;
  }
};

}  // namespace

TEST_F(OnlineServiceTest, TasksThatAwaitTheServiceEndWithIt) {
  std::unique_ptr<OnlineService> player = Player("ann");
  const auto held = std::make_shared<int>();
  Waiting waiting;
  waiting.Await(player->IsReachable(1000), held);
  waiting.Await(player->MeasureLatency(), held);
  player.reset();
  // Each waiting task holds one copy, so the count can be 3 before the reset. It must fall to 1,
  // the local pointer. The owner of the tasks still exists here, so its destruction can't be what
  // ended them.
  EXPECT_EQ(1, held.use_count());
}

TEST_F(OnlineServiceTest, ADeviceIsTheSamePlayerEachTime) {
  // This client is destroyed at the end of the statement. A later client for the same profile can
  // find the same id only through what was saved on the device.
  const std::string ann = Player("ann")->PlayerId();
  EXPECT_EQ(36u, ann.size());
  EXPECT_NE(ann, Player("bob")->PlayerId());
  const std::unique_ptr<OnlineService> again = Player("ann");
  EXPECT_EQ(ann, again->PlayerId());

  // The word struct is needed, because the function stat hides the type of the same name.
  struct stat key{};
  ASSERT_EQ(0, ::stat((files::SavedData() + "/player-ann.key").c_str(), &key));
  // Only the owner may read and write the key. The mask removes the bits for the file type, so
  // that the permissions can be compared exactly.
  EXPECT_EQ(0600u, key.st_mode & 0777);

  // The name field takes eighteen characters, of up to four bytes each.
  const std::string longest = "𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜𝒜#CaptainExo040";
  // Eighteen of these letters take 72 bytes in UTF-8 and the rest of the name takes 14, so 86
  // bytes must be accepted. The next sign-in returns the name, which shows that it was stored
  // without being cut.
  Answer(again->SetPlayerName(longest));
  EXPECT_EQ(longest, Answer(again->SignIn()).Name);
  EXPECT_EQ(ServiceError::Validation, ReasonOf(again->SetPlayerName("A\nnn")));
  // Deleting the account clears the id, and the next call is refused instead of quietly getting a
  // new account. Only signing in again creates one, and its id differs from the old one.
  Answer(again->DeleteAccount());
  EXPECT_EQ("", again->PlayerId());
  EXPECT_EQ(ServiceError::Unauthorized, ReasonOf(again->AddScore("WF-PvP1v1Leaderboard", 1)));
  EXPECT_NE(ann, Answer(again->SignIn()).Id);
}

// If the game replaced the key, the player would get a new account.
TEST_F(OnlineServiceTest, AKeyThatCannotBeReadStaysWhereItIs) {
  const std::string path = files::SavedData() + "/player-dora.key";
  // Taking away the permissions of a normal file would not do here, because root could read it all
  // the same.
  std::filesystem::create_directories(path);  // can be opened like a file, but not read
  EXPECT_THROW(PlayerKey("dora").Load(), std::runtime_error);
  // The result is true only if the path still existed, so this checks that Load left it alone and
  // also cleans up for the next run.
  EXPECT_TRUE(std::filesystem::remove(path));
}

TEST_F(OnlineServiceTest, TheLatestScoreCountsAsFarAsVictoriesCoverIt) {
  const auto ann = Player("ann"), bob = Player("bob");
  // Asks the service anew at each call, so every check below sees the effect of the reports just
  // before it.
  const auto scores = [&] { return Answer(ann->GetScores(Board)); };
  Answer(ann->SetPlayerName("Ann"));
  Answer(ann->AddScore(Board, 1e9, "guess"));
  EXPECT_TRUE(scores().empty()) << "a score without a match should not count";
  Win(*ann);
  const std::string bobs = Play(*bob, "nobody");
  for (int i = 0; i < 2; ++i) Answer(bob->AddScore(Board, 14.5, bobs));  // as if the first answer was lost
  // Bob's match must not cover any points of Ann's. She claims 1e9 again, but her own victory
  // covers only 15, which puts her ahead of Bob's 14.5.
  Answer(ann->AddScore(Board, 1e9, bobs));
  EXPECT_EQ(15, scores().at(0).Value);
  // A later report replaces the earlier one even if it is lower, so Ann falls from 15 to 14 and
  // behind Bob. Ranks count from 0, which makes the second place 1.
  Answer(ann->AddScore(Board, 14));
  ASSERT_EQ(2u, scores().size());
  EXPECT_EQ("Ann", scores()[1].PlayerName);
  EXPECT_EQ(14, scores()[1].Value);
  EXPECT_EQ(1, scores()[1].Rank);
  // Every ordered comparison with NaN is false, so a simple check against a limit could let it
  // through. It must be refused as invalid.
  EXPECT_EQ(ServiceError::Validation, ReasonOf(ann->AddScore(Board, std::nan(""))));
}

TEST_F(OnlineServiceTest, LobbiesAreFoundJoinedAndLeft) {
  const auto ann = Player("ann"), bob = Player("bob"), eve = Player("eve");
  const auto score = [](const char* value) { return DataMap{{"Score", {value, Visibility::Public, DataIndex::N1}}}; };
  DataMap data = score("9");
  data["GameMap"] = {"OzPenitentiary", Visibility::Public, DataIndex::S1};
  data["Empty"] = {std::nullopt, Visibility::Public, DataIndex::S2};
  data["Plan"] = {"attack", Visibility::Private};
  Answer(ann->CreateLobby("left over", 2, false, {}, {}));
  const Lobby created =
      Answer(ann->CreateLobby("Ann's", 2, false, {{"DisplayName", {"Ann", Visibility::Member}}}, data));
  EXPECT_EQ(ann->PlayerId(), created.HostId);
  // The host gets her own private value back, while the query by Bob below must not show it to
  // him.
  EXPECT_EQ("attack", created.ValueOf("Plan"));
  Answer(eve->CreateLobby("Eve's", 2, false, {}, score("10")));

  // Scores are sorted as numbers, not as text, and each host has only one lobby.
  LobbyQuery query{16, 1, {{DataIndex::N1, false}, {DataIndex::None, false}}};
  // The order is descending, so 10 comes before 9. Compared as text, "9" would be greater than
  // "10" and Ann's lobby would come first.
  const std::vector<Lobby> found = Answer(bob->QueryLobbies(query));
  ASSERT_EQ(2u, found.size());
  EXPECT_EQ("Eve's", found[0].Name);
  EXPECT_EQ("OzPenitentiary", found[1].ValueOf("GameMap"));
  // A key with an empty value must survive the journey. ValueOf alone can't show this, because it
  // gives nullopt for the private "Plan" as well.
  EXPECT_TRUE(found[1].Data.contains("Empty"));
  EXPECT_EQ(std::nullopt, found[1].ValueOf("Empty"));
  EXPECT_EQ(std::nullopt, found[1].ValueOf("Plan"));
  EXPECT_TRUE(found[1].Players[0].Data.empty()) << "only members should see names";

  const Lobby joined = Answer(bob->JoinLobbyById(created.Id, {{"DisplayName", {"Bob", Visibility::Member}}}));
  ASSERT_EQ(2u, joined.Players.size());
  // The name that was left out of Bob's query is in the answer to his joining, since he is a
  // member now.
  EXPECT_EQ("Ann", joined.Players[0].Data.at("DisplayName").Value);
  // Both places are taken, yet Bob is told of a conflict because he is already in the lobby. Only
  // Eve, who is not, hears that it is full.
  EXPECT_EQ(ServiceError::Conflict, ReasonOf(bob->JoinLobbyByCode(created.LobbyCode, {})));
  EXPECT_EQ(ServiceError::LobbyFull, ReasonOf(eve->JoinLobbyById(created.Id, {})));
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(bob->UpdateLobby(created.Id, {"Bob's now"})));
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(bob->RemovePlayer(created.Id, ann->PlayerId())));
  EXPECT_EQ(ServiceError::LobbyNotFound, ReasonOf(bob->DeleteLobby(created.Id)));
  EXPECT_EQ(ServiceError::LobbyNotFound, ReasonOf(bob->PingLobby(created.Id)));
  // The refused calls must not have changed anything. The query asks for one free place, and Ann's
  // lobby still has none, so only Eve's is listed.
  EXPECT_EQ(1u, Answer(bob->QueryLobbies(query)).size());

  // Values that aren't sent stay as they are.
  Answer(bob->UpdatePlayer(created.Id,
                           {bob->PlayerId(), {{"Plan", {"flight", Visibility::Private}}}, "allocation", "code"}));
  // Only the privacy and the score are set. An unset field means "leave it alone" and not "clear
  // it", so the map, which is not sent, must still be there afterwards.
  LobbyChange change;
  change.IsPrivate = true;
  change.Data = score("11");
  const Lobby updated = Answer(ann->UpdateLobby(created.Id, change));
  EXPECT_EQ("OzPenitentiary", updated.ValueOf("GameMap"));
  EXPECT_EQ("Bob", updated.Players[1].Data.at("DisplayName").Value);
  EXPECT_EQ("code", updated.Players[1].ConnectionInfo);
  EXPECT_FALSE(updated.Players[1].Data.contains("Plan")) << "other players should not see Bob's private data";
  Answer(ann->PingLobby(created.Id));
  // Asking for no free places, or for a negative number, would let a full lobby through too. Only
  // its privacy can keep Ann's lobby off the list here.
  for (const int slots : {0, -2})
    EXPECT_EQ(1u, Answer(eve->QueryLobbies({16, slots})).size())
        << "only Eve's own lobby should be listed, because the other one is private";

  // Adds an unknown field to each stored lobby. substr(record, 2) drops the opening brace, so
  // {"a": 1} becomes {"newField": 1, "a": 1}.
  Service().Change(R"(lobbies SET record = '{"newField": 1, ' || substr(record, 2))");
  EXPECT_EQ("Ann's", Answer(bob->GetLobby(created.Id)).Name)
      << "during an upgrade, the old service should read what the new one writes";

  // When the host leaves, the remaining player becomes the host.
  Answer(ann->RemovePlayer(created.Id, ann->PlayerId()));
  EXPECT_EQ(1u, Answer(eve->QueryLobbies(query)).size())
      << "a private lobby should not be listed if it has room either";
  EXPECT_EQ(ServiceError::LobbyNotFound, ReasonOf(eve->JoinLobbyById(created.Id, {})))
      << "nobody should join a private lobby by its id";
  // The code opens the private lobby that the id did not. Eve takes the place that Ann left, so
  // there are two players again.
  EXPECT_EQ(2u, Answer(eve->JoinLobbyByCode(created.LobbyCode, {})).Players.size());
  EXPECT_EQ(ServiceError::PlayerNotFound, ReasonOf(bob->RemovePlayer(created.Id, ann->PlayerId())));
  // The same call by Bob was refused while Ann was the host. That it works now shows that he has
  // taken over.
  Answer(bob->DeleteLobby(created.Id));
  EXPECT_EQ(ServiceError::LobbyNotFound, ReasonOf(bob->GetLobby(created.Id)));
}

TEST_F(OnlineServiceTest, TheLastPlaceIsGivenOnce) {
  const auto host = Player("host");
  // The host takes one of the two places, so eight guests compete for a single one.
  const Lobby lobby = Answer(host->CreateLobby("one place", 2, false, {}, {}));
  std::vector<std::unique_ptr<OnlineService>> players;
  for (int i = 0; i < 8; ++i) players.push_back(Player("guest" + std::to_string(i)));
  std::vector<Completion<Lobby>> answers;
  // All requests are sent before any answer is awaited, so that they can overlap in the service.
  // If each were awaited in turn, seven guests would simply find a full lobby.
  for (const auto& player : players) answers.push_back(player->JoinLobbyById(lobby.Id, {}));
  const auto refused = std::count_if(answers.begin(), answers.end(),
                                     [](const auto& answer) { return ReasonOf(answer) == ServiceError::LobbyFull; });
  EXPECT_EQ(7, refused);
}

// Runs through the service's relay, and without any service.
class LinksTest : public OnlineServiceTest, public testing::WithParamInterface<bool> {};

// With true the players meet through a relay allocation, with false at a port number. After the
// links are made, both ways have to pass the same checks.
TEST_P(LinksTest, AHostAndTheGuestsHearEachOther) {
  const auto ann = Player("ann"), bob = Player("bob"), eve = Player("eve");
  const OwnPort port;
  Route hosts, guests;
  if (GetParam()) {
    hosts.relay = Answer(ann->CreateAllocation(2));
    // Eve uses this route later as well, so one join of the allocation serves both guests' links.
    guests.relay = Join(*bob, *ann, hosts.relay->JoinCode);
    EXPECT_NE(hosts.relay->Key, guests.relay->Key);
    EXPECT_THROW(Answer(bob->JoinAllocation("nonsense")), ServiceError);
  } else {
    hosts.port = guests.port = port.number;
  }
  // Through the relay a guest may come before the host, but at a port the host has to be there
  // first. Either way the guest speaks before the host has accepted the link, so the message must
  // be kept until then.
  std::unique_ptr<Link> early;
  if (GetParam()) early = JoinMatch(*bob, guests);  // before the host
  const std::unique_ptr<Host> host = HostMatch(*ann, hosts);
  if (!early) early = JoinMatch(*bob, guests);
  early->Send("hello");
  std::unique_ptr<Link> toBob;
  // Accept doesn't wait. It returns null until a guest has arrived, so it has to be asked
  // repeatedly.
  ASSERT_TRUE(RunUntil([&] { return (toBob = host->Accept()) != nullptr; }));
  EXPECT_EQ("hello", Next(*toBob));
  const std::string longest(Link::MaxMessageBytes, 'x');
  // The longest message, an empty one and a short one follow each other directly. They must arrive
  // in this order and as separate messages, and the empty one must not get lost.
  toBob->Send(longest);
  toBob->Send("");
  toBob->Send("end");
  // Comparing inside EXPECT_TRUE keeps a failure from printing two very long strings, and the
  // link's reason is shown instead.
  EXPECT_TRUE(longest == Next(*early)) << early->Reason();
  std::vector<std::string> rest;
  // Next could not tell the empty message from no message, so the messages are counted. They may
  // arrive in different rounds, which is why they are gathered in rest.
  RunUntil([&] {
    for (std::string& message : Heard(*early)) rest.push_back(message);
    return rest.size() == 2;
  });
  EXPECT_THAT(rest, ElementsAre("", "end"));

  // The host sends a third player away with a reason, and the others play on.
  const std::unique_ptr<Link> late = JoinMatch(*eve, guests);
  std::unique_ptr<Link> toEve;
  ASSERT_TRUE(RunUntil([&] { return (toEve = host->Accept()) != nullptr; }));
  toEve->Close("full");
  EXPECT_TRUE(RunUntil([&] { return late->GetState() == Link::State::Left; }));
  EXPECT_EQ("full", late->Reason());
  early->Send("still here");
  EXPECT_EQ("still here", Next(*toBob));
  EXPECT_EQ(Link::State::Open, toBob->GetState());

  // Closing directly after sending must not discard the message. The host reads it first and sees
  // the end of the link, with its reason, afterwards.
  early->Send("last words");
  early->Close("beaten");
  EXPECT_EQ("last words", Next(*toBob));
  EXPECT_TRUE(RunUntil([&] { return toBob->GetState() == Link::State::Left; }));
  EXPECT_EQ("beaten", toBob->Reason());
}
INSTANTIATE_TEST_SUITE_P(ByRelayAndDirectly, LinksTest, testing::Bool());

// Players who wait for the same arena are sent to a server together. Only servers that know the right key get any
// players.
TEST_F(OnlineServiceTest, PlayersFindTheOperatorsServers) {
  const TestService service(R"("serversKey": "swordfish", )");
  // Player() would sign in at the shared service, which is not the one that these servers and
  // tickets belong to.
  const auto join = [&](const char* profile) {
    auto player = std::make_unique<OnlineService>(ServicePlace{service.address, ""}, profile);
    Answer(player->SignIn());
    return player;
  };
  const auto ann = join("ann"), bob = join("bob"), cid = join("cid"), server = join("server");
  FreePlaces places{"guess", "first", "queue", "127.0.0.1", 7777, 2, {}};
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(server->ApproveBackfill(places)));
  places.Key = "swordfish";
  const MatchTicket anns = Answer(ann->CreateTicket("queue", 1)), bobs = Answer(bob->CreateTicket("queue", 2));
  // The server has two places, but Ann waits for arena 1 and Bob for arena 2, so nobody is sent.
  // Cid's ticket then completes a pair for arena 2.
  EXPECT_TRUE(Answer(server->ApproveBackfill(places)).empty());
  const MatchTicket cids = Answer(cid->CreateTicket("queue", 2));
  // A server that asks again under the same id gets its two players again, so an answer that was
  // lost on the way does no harm.
  for (int again = 0; again < 2; ++again) EXPECT_EQ(2u, Answer(server->ApproveBackfill(places)).size());

  using enum MatchTicket::Assignment;
  for (int again = 0; again < 3; ++again) {
    // Moves the stored expiry back instead of really waiting. Three rounds take off 10200 in all,
    // so the ticket has to be renewed each time that Ann asks for it.
    service.Change("tickets SET expires = expires - 3400 WHERE status = 0");
    EXPECT_EQ(InProgress, Answer(ann->GetTicket(anns.Id)).Status) << "asking for a ticket should keep it alive";
  }
  const MatchTicket found = Answer(bob->GetTicket(bobs.Id));
  EXPECT_EQ(Found, found.Status);
  EXPECT_EQ("127.0.0.1", found.Ip);
  EXPECT_EQ(7777, found.Port);
  // A ticket can't be read by another player, even one who knows its id.
  EXPECT_ANY_THROW(Answer(ann->GetTicket(cids.Id)));
  Answer(ann->DeleteTicket(anns.Id));
  places.Id = "second";
  // This server takes only players for arena 1. Ann's ticket was the one for that arena and has
  // been deleted, so nobody is left to send.
  places.Map = 1;
  EXPECT_TRUE(Answer(server->ApproveBackfill(places)).empty());

  // Without a map the server is open to both arenas. Ann and Bob still aren't paired at once, but
  // only after they have waited for a while.
  places.Map.reset();
  Answer(ann->CreateTicket("queue", 1));
  Answer(bob->CreateTicket("queue", 2));
  EXPECT_TRUE(Answer(server->ApproveBackfill(places)).empty());
  service.LetPlayersWait(6);
  EXPECT_EQ(2u, Answer(server->ApproveBackfill(places)).size())
      << "players for different arenas should meet if nobody else comes";

  places.Id = "third";
  Answer(ann->CreateTicket("queue", 1));
  service.LetPlayersWait(6);
  Answer(bob->CreateTicket("queue", 2));
  Answer(cid->CreateTicket("queue", 2));
  // Ann has now waited 12 seconds, and Bob and Cid 6 each.
  service.LetPlayersWait(6);
  EXPECT_THAT(Answer(server->ApproveBackfill(places)), Contains(Field(&MatchTicket::PlayerId, ann->PlayerId())))
      << "a player who has waited long should have a turn, though others could meet in their own arena";

  places.Id = "fourth";
  Answer(ann->CreateTicket("queue", 1));
  // Here Bob and Cid come only after Ann's wait and could be paired at once, so her long wait
  // alone must decide.
  service.LetPlayersWait(61);
  Answer(bob->CreateTicket("queue", 2));
  Answer(cid->CreateTicket("queue", 2));
  EXPECT_THAT(Answer(server->ApproveBackfill(places)), Contains(Field(&MatchTicket::PlayerId, ann->PlayerId())))
      << "a player who has waited for a minute should have a turn, though others could meet in their own arena";
}

// Nobody who reads the database or the log can act as a player.
TEST_F(OnlineServiceTest, NoSecretIsWrittenDown) {
  const TestService service(R"("serversKey": "swordfish", )");
  OnlineService ann({service.address, ""}, "ann"), bob({service.address, ""}, "bob");
  Answer(ann.SignIn());
  Answer(bob.SignIn());
  const Allocation hosts = Answer(ann.CreateAllocation(1)), guests = Join(bob, ann, hosts.JoinCode);
  const MatchTicket ticket = Answer(ann.CreateTicket("queue", 1));
  const std::string key = ReadWholeFile(files::SavedData() + "/player-ann.key");
  ASSERT_EQ(32u, key.size());

  // Gathers all that the service leaves behind: first its output, then the files in its folder.
  std::string written = service.process->heard;
  for (const auto& entry : std::filesystem::directory_iterator(service.folder)) {
    const std::string name = entry.path().filename();
    if (name.ends_with(".json")) continue;  // written by the operator
    written += ReadWholeFile(entry.path());
    EXPECT_EQ(std::filesystem::perms::none,
              entry.status().permissions() & (std::filesystem::perms::group_all | std::filesystem::perms::others_all))
        << name;
  }
  // The id is no secret and must be found. Without this check, an empty or wrong text would pass
  // all the searches below.
  ASSERT_NE(std::string::npos, written.find(ann.PlayerId()));
  // Looks for the secret as raw bytes, in lowercase hex and in base64. The secret must have at
  // least 12 bytes, because that many are read for the last form.
  const auto isWritten = [&](const std::string& secret) {
    std::string hex;
    for (const unsigned char byte : secret) hex += fmt::format("{:02x}", byte);
    // Base64 turns each 3 bytes into 4 characters, so 12 bytes give 16, and these don't depend on
    // the bytes that follow. EVP_EncodeBlock also writes a final zero, which needs one more
    // character and is removed afterwards.
    const size_t part = 12;  // of the base64 form, which needs no padding then
    std::string base64(part / 3 * 4 + 1, '\0');
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(base64.data()),
                    reinterpret_cast<const unsigned char*>(secret.data()), part);
    base64.pop_back();
    return written.find(secret) != std::string::npos || written.find(hex) != std::string::npos ||
           written.find(base64) != std::string::npos;
  };
  for (const std::string& secret : {key, hosts.Key, guests.Key, ticket.Id}) EXPECT_FALSE(isWritten(secret)) << secret;
  // Only the operator's own .json files, which were skipped above, may contain this key.
  EXPECT_EQ(std::string::npos, written.find("swordfish"));
}

TEST_F(OnlineServiceTest, ARecurringErrorHidesNoOtherInTheLog) {
  const TestService service;
  OnlineService ann({service.address, ""}, "ann");
  Answer(ann.SignIn());
  // Without their tables the requests fail inside the service, while the service itself keeps
  // running.
  for (const char* const table : {"tickets", "lobbies"})
    service.Execute(std::string("ALTER TABLE ") + table + " RENAME TO lost_" + table);

  for (int i = 0; i < 20; ++i) EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(ann.CreateTicket("queue", 1)));
  EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(ann.QueryLobbies({16, 1, {}})));
  // This error comes after the twenty others. Once it has been heard, their lines have arrived too
  // and can be counted without waiting.
  EXPECT_THAT(service.process->Hear("Lobbies.Query failed: "), testing::HasSubstr("no such table: lobbies"));
  const std::string& log = service.process->heard;
  int lines = 0;
  // Moving on by one character after each find keeps the search from finding the same place again.
  for (size_t at = 0; (at = log.find("no such table: tickets", at)) != std::string::npos; ++at) ++lines;
  EXPECT_GT(lines, 0);
  EXPECT_LT(lines, 20) << "equal lines should only be counted";
}

TEST_F(OnlineServiceTest, TheOperatorsValuesCanBeChangedWhileItRuns) {
  const auto player = Player("ann");
  EXPECT_EQ(R"("1.0.0")", Answer(player->FetchConfiguration())["CURRENT_VERSION"]);
  Service().SetValues(R"({"CURRENT_VERSION": "1.0)");
  EXPECT_EQ(R"("1.0.0")", Answer(player->FetchConfiguration())["CURRENT_VERSION"])
      << "invalid JSON should leave the old values";
  EXPECT_NE("", Service().process->Hear("stay as they were"));
  // Games would read the first as a price of 0, and each of the others would make them ignore all other values.
  const std::pair<const char*, const char*> slips[] = {
      {R"("ECO_CONFIG": {"categories": [{"items": [{"coins": "10"}, {"coins": "1O"}]}]})",
       R"("coins" must be a whole number in quotes, as "12")"},
      {R"("GAME_CONFIG": {"gameconfigs": {"creditmax": "1250"}})", R"("creditmax" must be a whole number, as 12)"},
      {R"("PVP_CONFIG": {"arenas": [{}, {"id": "UACArena", "costcoins": -1}]})",
       R"("costcoins" must be a whole number, as 12)"},
      {R"("PVP_SERVER_AVAILABLE": "true")", R"("PVP_SERVER_AVAILABLE" must be true or false)"},
      {R"("CURRENT_VERSION": "1..0")", R"("CURRENT_VERSION" must be a version in quotes, as "1.0.0")"}};
  int line = 1;
  for (const auto& [slip, told] : slips) {
    Service().SetValues("{" + std::string(++line - 1, '\n') + slip + "}");
    EXPECT_EQ(R"("1.0.0")", Answer(player->FetchConfiguration())["CURRENT_VERSION"]);
    EXPECT_EQ(told, Service().process->Hear("values.json:" + std::to_string(line) + ": "));
  }
  // So many open brackets would exhaust the stack of a parser that calls itself for each level
  // without a limit. The service must refuse them and keep its values.
  Service().SetValues(std::string(200'000, '['));
  EXPECT_EQ(R"("1.0.0")", Answer(player->FetchConfiguration())["CURRENT_VERSION"]);
  // A comment after the object is accepted, and a valid text takes effect even after a row of
  // refused ones.
  Service().SetValues(R"({"PVP_SERVER_AVAILABLE": true} // at last)");
  EXPECT_EQ("true", Answer(player->FetchConfiguration())["PVP_SERVER_AVAILABLE"]);
  EXPECT_FALSE(Answer(player->MeasureLatency()).empty());
}

// The player is told that the connection is too slow, not to try again.
TEST(RelayRegionTest, ARegionThatDoesNotAnswerInTimeIsTooFarAway) {
  // Nothing is expected to answer at this address. The region must still be in the result, with a
  // latency above 500 ms, so that the game can tell "too slow" from "no region".
  const TestService service(R"("publicAddress": "127.0.0.1:1", )");
  OnlineService ann(ServicePlace{service.address, ""}, "ann");
  Answer(ann.SignIn());
  const std::vector<LatencyResult> regions = Answer(ann.MeasureLatency());
  ASSERT_EQ(1u, regions.size());
  EXPECT_GT(regions[0].AverageLatencyMs, 500);
}

// An attacker who controls a service must not be able to make every game connect to thousands of strangers.
TEST(RelayRegionTest, OnlyTheFirstFewAreMeasured) {
  std::string others;
  for (int i = 0; i < 40; ++i) others += (i == 0 ? "\"" : ", \"") + std::to_string(i) + "\": \"127.0.0.1:1\"";
  const TestService service("\"otherRegions\": {" + others + "}, ");
  OnlineService ann{{service.address, ""}, "ann"};
  EXPECT_EQ(16u, Answer(ann.MeasureLatency()).size());
}

}  // namespace warfleet::network
