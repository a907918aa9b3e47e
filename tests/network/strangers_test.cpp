#include <gmock/gmock.h>
#include <grpcpp/grpcpp.h>

#include "network/service/relay_link.h"
#include "network/test_service.h"
#include "online/address.h"
#include "online/online.grpc.pb.h"

namespace warfleet::network {

namespace {

std::unique_ptr<OnlineService> Player(const TestService& service, const std::string& profile) {
  auto player = std::make_unique<OnlineService>(ServicePlace{service.address, ""}, profile);
  Answer(player->SignIn());
  return player;
}

// The id of a stranger's lobby, who comes through a proxy; empty when he may have none.
std::string OpenLobby(const TestService& service, char name, const std::string& from) {
  const auto channel = grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials());
  const std::string key(32, name);
  online::SignInRequest who;
  who.set_key(key);
  online::Player player;
  grpc::ClientContext first, second;
  EXPECT_TRUE(online::Players::NewStub(channel)->SignIn(&first, who, &player).ok());
  online::LobbyChange change;
  change.set_name("x");
  change.set_max_players(2);
  online::Lobby lobby;
  second.AddMetadata("key-bin", key);
  second.AddMetadata("x-forwarded-for", from);
  online::Lobbies::NewStub(channel)->Create(&second, change, &lobby);
  return lobby.lobby_id();
}

// A match between Ann and Bob, which has begun.
struct Battle {
  explicit Battle(const TestService& service) : ann(Player(service, "ann")), bob(Player(service, "bob")) {
    Route route;
    route.relay = Answer(ann->CreateAllocation(2));
    code = route.relay->JoinCode;
    name = route.relay->AllocationId;
    host = HostMatch(*ann, route);
    route.relay = Join(*bob, *ann, code);
    guest = JoinMatch(*bob, route);
    RunUntil([&] { return (toGuest = host->Accept()) != nullptr; });
  }
  bool CanTalk() {
    const auto hears = [](Link& from, Link& to) {
      from.Send("are you there?");
      std::string heard;
      return RunUntil([&] {
        from.GetState();  // his device goes on as well
        return to.Receive(heard);
      });
    };
    return hears(*guest, *toGuest) && hears(*toGuest, *guest);
  }
  std::unique_ptr<OnlineService> ann, bob;
  std::string code, name;
  std::unique_ptr<Host> host;
  std::unique_ptr<Link> guest, toGuest;
};

// A connection that takes no answers: HTTP/2 with windows of nothing.
class Deaf {
 public:
  Deaf(const std::string& service, const std::string& from) : _connection(Connect(service, from.c_str())) {
    Send("PRI * HTTP/2.0\r\n\r\nSM\r\n\r\n");
    SendFrame(4, 0, 0, std::string("\0\4\0\0\0\0", 6));
  }
  ~Deaf() { ::close(_connection); }
  Deaf(Deaf&& other) : _connection(std::exchange(other._connection, -1)) {}
  void Ask(const std::string& method) {
    std::string headers;
    const std::pair<const char*, std::string> all[] = {
        {":method", "POST"}, {":scheme", "http"}, {":path", "/warfleet.online." + method},
        {":authority", "x"}, {"te", "trailers"},  {"content-type", "application/grpc"}};
    for (const auto& [name, value] : all) {
      headers += '\0';
      headers += static_cast<char>(std::strlen(name)) + std::string(name);
      headers += static_cast<char>(value.size()) + value;
    }
    SendFrame(1, 4, _stream, headers);
    SendFrame(0, 1, _stream, std::string(5, '\0'));  // a request with nothing in it
    _stream += 2;
  }

 private:
  void Send(const std::string& bytes) const { ::send(_connection, bytes.data(), bytes.size(), MSG_NOSIGNAL); }
  void SendFrame(char type, char flags, int stream, const std::string& content) const {
    std::string head(9, '\0');
    head[1] = static_cast<char>(content.size() >> 8);
    head[2] = static_cast<char>(content.size());
    head[3] = type;
    head[4] = flags;
    head[8] = static_cast<char>(stream);
    head[7] = static_cast<char>(stream >> 8);
    Send(head + content);
  }
  int _connection;
  int _stream = 1;
};

}  // namespace

// The codes of matches stand in lobbies, for all to see.
TEST(StrangersTest, NobodyFromOutsideJoinsOrEndsAMatch) {
  const TestService service;
  Battle battle(service);
  const auto eve = Player(service, "eve");
  EXPECT_THROW(Answer(eve->JoinAllocation(battle.code)), ServiceError);

  // Zed was in the lobby, and says goodbye in letters of two bytes, one more than fit.
  const auto zed = Player(service, "zed");
  const Allocation place = Join(*zed, *battle.ann, battle.code);
  const auto stub = online::Relay::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  grpc::ClientContext context;
  const auto stream = stub->Carry(&context);
  online::Frame frame, answer;
  frame.mutable_open()->set_allocation_id(place.AllocationId);
  frame.mutable_open()->set_key(place.Key);
  stream->Write(frame);
  stream->Read(&answer);
  std::string reason = "x";
  for (int i = 0; i < 400; ++i) reason += "\xc3\xa4";
  frame.mutable_closed()->set_reason(reason);
  stream->Write(frame);
  while (stream->Read(&answer)) {
  }
  EXPECT_TRUE(stream->Finish().ok());
  EXPECT_TRUE(battle.CanTalk());
}

// His key opens as many ways as he likes. All together they bring no more to the host than one.
TEST(StrangersTest, WhoeverComesAgainMaySendNoMore) {
  const TestService service;
  Battle battle(service);
  const auto zed = Player(service, "zed");
  const Allocation place = Join(*zed, *battle.ann, battle.code);
  const auto stub = online::Relay::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  bool isStopped = false;
  for (int time = 0; time < 6; ++time) {
    grpc::ClientContext context;
    const auto stream = stub->Carry(&context);
    online::Frame frame, answer;
    frame.mutable_open()->set_allocation_id(place.AllocationId);
    frame.mutable_open()->set_key(place.Key);
    stream->Write(frame);
    stream->Read(&answer);
    frame.set_data(std::string(250 * 1024, 'x'));
    for (int i = 0; i < 2; ++i) stream->Write(frame);
    frame.mutable_closed();
    stream->Write(frame);
    while (stream->Read(&answer)) {
    }
    isStopped |= stream->Finish().error_code() == grpc::StatusCode::RESOURCE_EXHAUSTED;
  }
  EXPECT_TRUE(isStopped);
  EXPECT_TRUE(battle.CanTalk());
}

// One account would otherwise keep everybody from meeting.
TEST(StrangersTest, NobodyTakesTheFreePlaceOfEveryLobby) {
  const TestService service;
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), eve = Player(service, "eve");
  const auto open = [](OnlineService& host) { return Answer(host.CreateLobby("x", 2, false, {}, {})).Id; };
  const std::string anns = open(*ann), bobs = open(*bob);
  Answer(eve->JoinLobbyById(anns, {}));
  Answer(eve->JoinLobbyById(bobs, {}));
  EXPECT_EQ(1u, Answer(ann->GetLobby(anns)).Players.size()) << "she can only be in one";
  Answer(bob->RemovePlayer(bobs, eve->PlayerId()));
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(eve->JoinLobbyById(bobs, {}))) << "she did not come to the match";
  EXPECT_EQ(1u, Answer(eve->QueryLobbies({16, 1})).size()) << "nor does she look at his lobby for ever";
  Answer(ann->JoinLobbyById(bobs, {}));
  Answer(bob->RemovePlayer(bobs, ann->PlayerId()));
  const auto eveAnew = Player(service, "eve-anew"), zed = Player(service, "zed");
  Answer(eveAnew->JoinLobbyById(bobs, {}));
  Answer(eveAnew->RemovePlayer(bobs, eveAnew->PlayerId()));
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(zed->JoinLobbyById(bobs, {}))) << "so many from there have gone";

  const std::string next = open(*bob);
  for (int i = 0; i < 3; ++i) {
    Answer(eveAnew->JoinLobbyById(next, {}));
    Answer(eveAnew->RemovePlayer(next, eveAnew->PlayerId()));
  }
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(eveAnew->JoinLobbyById(next, {})));
  Answer(zed->JoinLobbyById(next, {}));  // one who comes and goes keeps nobody else out
}

// Each of them lets everybody in, and never begins.
TEST(StrangersTest, NewAccountsKeepNobodyFromMeetingOthers) {
  const TestService service(R"("proxy": "127.0.0.1", )");
  const auto ann = Player(service, "ann");
  const auto join = [&ann](const std::string& lobby) { return ReasonOf(ann->JoinLobbyById(lobby, {})); };
  const std::string eves = "10.0.0.1", bobs = "10.0.0.2";
  for (const char name : {'a', 'b', 'c'}) EXPECT_EQ(-1, join(OpenLobby(service, name, eves)));
  for (int i = 0; i < 6; ++i) EXPECT_EQ(-1, join(OpenLobby(service, 'z', bobs))) << "a friend";
  const std::string lobby = OpenLobby(service, 'z', bobs);
  EXPECT_EQ(ServiceError::NotPermitted, join(OpenLobby(service, 'd', eves)));
  EXPECT_EQ(lobby, Answer(ann->QueryLobbies({1, 1, {{DataIndex::None}}})).at(0).Id)
      << "hers takes no place in the list";
}

// Her right to a place would otherwise outlast her visit: the match would be full before anybody plays, and later she
// could sit down whenever a player loses his way for a moment.
TEST(StrangersTest, WhoeverHasLeftTheLobbyTakesNoPlaceInItsMatch) {
  const TestService service;
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), eve = Player(service, "eve");
  Route route, eves;
  route.relay = Answer(ann->CreateAllocation(2));
  const std::string code = route.relay->JoinCode;
  const auto host = HostMatch(*ann, route);
  const std::string lobby = Answer(ann->CreateLobby("x", 2, false, {}, {{"RelayJoinCode", {code}}})).Id;
  Answer(eve->JoinLobbyById(lobby, {}));
  eves.relay = Answer(eve->JoinAllocation(code));
  std::vector<std::unique_ptr<Link>> places, callers;
  const auto hasCome = [&] {
    if (std::unique_ptr<Link> caller = host->Accept()) return callers.push_back(std::move(caller)), true;
    return false;
  };
  for (int i = 0; i < 2; ++i) {
    eves.relay->ConnectionData = std::to_string(i);
    places.push_back(JoinMatch(*eve, eves));
    EXPECT_TRUE(RunUntil(hasCome));
  }
  Answer(eve->RemovePlayer(lobby, eve->PlayerId()));
  Answer(bob->JoinLobbyById(lobby, {}));
  route.relay = Answer(bob->JoinAllocation(code));
  const auto guest = JoinMatch(*bob, route);
  EXPECT_TRUE(RunUntil(hasCome, 5000)) << guest->Reason();
  places.clear();
  const auto late = JoinMatch(*eve, eves);
  EXPECT_TRUE(RunUntil([&] { return late->GetState() == Link::State::Left; }, 5000));
}

// A few bytes can be packed so that they fill the memory.
TEST(StrangersTest, NothingPackedIsOpened) {
  const TestService service;
  const auto stub = online::Players::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  grpc::ClientContext context;
  context.set_compression_algorithm(GRPC_COMPRESS_GZIP);
  online::SignInRequest request;
  request.set_key(std::string(100'000, 'x'));
  online::Player player;
  EXPECT_NE(grpc::StatusCode::INVALID_ARGUMENT, stub->SignIn(&context, request, &player).error_code())
      << "nobody has read it";
}

TEST(StrangersTest, AnswersThatNobodyTakesKeepNobodyWaiting) {
  const TestService service;
  std::optional<Battle> battle(std::in_place, service);
  OnlineService& ann = *battle->ann;
  std::vector<Deaf> strangers;
  for (int i = 0; i < 32; ++i) strangers.emplace_back(service.address, "127.0.0." + std::to_string(10 + i % 8));
  for (int call = 0; call < 90; ++call) {
    for (Deaf& stranger : strangers) stranger.Ask("Boards/FetchConfiguration");
  }
  std::vector<std::chrono::duration<double, std::milli>> times;
  for (int i = 0; i < 21; ++i) {
    const auto begin = std::chrono::steady_clock::now();
    Answer(ann.FetchConfiguration());
    Answer(ann.QueryLobbies({}));
    times.push_back((std::chrono::steady_clock::now() - begin) / 2);
  }
  std::sort(times.begin(), times.end());
  EXPECT_LT(times[times.size() / 2].count(), 100);
  EXPECT_TRUE(battle->CanTalk());
  battle.reset();
  service.process->Signal(SIGTERM);
  const auto told = std::chrono::steady_clock::now();
  EXPECT_EQ(0, service.process->Wait());
  EXPECT_LT(std::chrono::steady_clock::now() - told, std::chrono::seconds(15)) << "it waits for none of them";
}

TEST(StrangersTest, FullLobbiesHideNoOthers) {
  const TestService service(R"("lobbiesPerAddress": 100, )");
  std::vector<std::unique_ptr<OnlineService>> hosts;
  const auto fill = [](size_t size) { return DataMap{{"1", {std::string(size, '\1'), Visibility::Public}}}; };
  for (int i = 0; i < 40; ++i) {
    hosts.push_back(Player(service, "host" + std::to_string(i)));
    Answer(hosts.back()->CreateLobby("x", 16, false, fill(900), fill(2900)));
  }
  EXPECT_EQ(ServiceError::Validation, ReasonOf(hosts[0]->CreateLobby("x", 16, false, {}, fill(5000))));
  const auto ann = Player(service, "ann"), bob = Player(service, "bob");
  const Lobby lobby = Answer(ann->CreateLobby("Ann's", 2, false, {}, {}));
  EXPECT_EQ(41u, Answer(bob->QueryLobbies({50})).size());
  Answer(bob->JoinLobbyById(lobby.Id, {}));
}

// Or all limits for an address would be none.
TEST(StrangersTest, WhoHasManyAddressesIsOneStranger) {
  const std::string home = online::HomeOf("ipv6:%5B2001:db8:1:2::7%5D:4000");
  EXPECT_EQ(home, online::HomeOf("2001:db8:1:2:ffff::9"));
  EXPECT_NE(home, online::HomeOf("2001:db8:1:3::7"));
  EXPECT_EQ("10.0.0.7", online::HomeOf("ipv4:10.0.0.7:4000"));
  EXPECT_EQ("10.0.0.7", online::HomeOf("ipv6:%5B::ffff:10.0.0.7%5D:4000"));
}

TEST(StrangersTest, OneAddressOpensFewLobbies) {
  const TestService service(R"("lobbiesPerAddress": 2, )");
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), eve = Player(service, "eve");
  const auto open = [](OnlineService& player) { return player.CreateLobby("x", 2, false, {}, {}); };
  const std::string first = Answer(open(*ann)).Id;
  Answer(open(*bob));
  EXPECT_EQ(ServiceError::RateLimit, ReasonOf(open(*eve)));
  Answer(open(*bob));
  Answer(ann->DeleteLobby(first));
  Answer(open(*eve));
}

// All servers would always be taken.
TEST(StrangersTest, WhoeverNeverComesOrNeverBeginsKeepsNoServerBusy) {
  for (const bool comes : {false, true}) {
    const TestService service;
    const auto ann = Player(service, "ann"), bob = Player(service, "bob");
    const std::string anns = ann->PlayerId(), bobs = bob->PlayerId();
    FreePlaces places{"test", "a server", "queue", "127.0.0.1", 7777, 2, 1};
    const auto changeTickets = [&service](const std::string& how) { service.Change("tickets SET " + how); };
    const auto findPlaces = [&](const std::vector<std::string>& absent) {
      if (!comes) changeTickets("expires = 1 WHERE status = 1");
      if (comes) places.Absent = absent;
      Answer(ann->ApproveBackfill(places));
      for (OnlineService* const player : {ann.get(), bob.get()}) {
        const std::string ticket = Answer(player->CreateTicket("queue", 1)).Id;
        EXPECT_EQ(MatchTicket::Assignment::InProgress, Answer(player->GetTicket(ticket)).Status);
      }
      places.Absent.clear();
      return Answer(ann->ApproveBackfill(places)).size();
    };
    EXPECT_EQ(2u, findPlaces({}));
    EXPECT_EQ(2u, findPlaces({anns, anns, anns})) << "it may only be her";
    EXPECT_EQ(0u, findPlaces({bobs})) << "somebody waits there";
    places.Map.reset();
    EXPECT_EQ(2u, Answer(ann->ApproveBackfill(places)).size());
    changeTickets("backfill_id = '', status = CASE player_id WHEN '" + anns + "' THEN 0 ELSE -1 END");
    EXPECT_EQ(0u, Answer(ann->ApproveBackfill(places)).size()) << "somebody else may come for her";
    changeTickets("created = created - 60000");
    EXPECT_EQ(2u, Answer(ann->ApproveBackfill(places)).size()) << "nobody has";
    changeTickets("backfill_id = '', status = 0, expires = CASE player_id WHEN '" + anns + "' THEN expires ELSE 1 END");
    EXPECT_EQ(0u, Answer(ann->ApproveBackfill(places)).size());
    places.Map = places.Count = 1;
    EXPECT_EQ(1u, Answer(ann->ApproveBackfill(places)).size()) << "however many other servers have asked before";
  }
}

// Behind a proxy the limits for an address mean the player's own. Nobody else is believed.
TEST(StrangersTest, OnlyTheProxySaysWhoComes) {
  const TestService behind(R"("lobbiesPerAddress": 1, "proxy": "127.0.0.1", )");
  EXPECT_NE("", OpenLobby(behind, 'a', "10.0.0.1"));
  EXPECT_NE("", OpenLobby(behind, 'b', "10.0.0.2"));
  EXPECT_EQ("", OpenLobby(behind, 'c', "10.0.0.3, 10.0.0.1")) << "what he says himself stands before it";
  const TestService bare(R"("lobbiesPerAddress": 1, "proxy": "127.0.0.2", )");
  EXPECT_NE("", OpenLobby(bare, 'a', "10.0.0.1"));
  EXPECT_EQ("", OpenLobby(bare, 'b', "10.0.0.2"));
}

// Two accounts could otherwise greet each other all day, and both rise.
TEST(StrangersTest, OnlyOneOfTwoCanHaveWon) {
  const TestService service(R"("matchCountsAfterInS": 1, )");
  const Battle battle(service);
  OnlineService &ann = *battle.ann, &bob = *battle.bob;
  for (const Link* const link : {battle.guest.get(), battle.toGuest.get()})
    EXPECT_TRUE(RunUntil([&] { return link->GetState() == Link::State::Open && link->GetRatings(); }));
  const auto claims = [&](OnlineService& player) {
    Answer(player.AddScore(Board, 1000, battle.name));
    return BestScore(player);
  };
  EXPECT_EQ(0, claims(bob)) << "it has hardly begun";
  EXPECT_TRUE(RunUntil([&] { return claims(bob) == 15; }));
  EXPECT_FALSE(RunUntil([&] { return claims(bob) != 15; }, 3000)) << "each match counts once";
  EXPECT_EQ(0, claims(ann));
  EXPECT_EQ(0, claims(bob));
}

TEST(StrangersTest, WhoeverClaimsWhatOthersDoGetsNothing) {
  const TestService service(R"("matchCountsAfterInS": 0, )");
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), cid = Player(service, "cid");
  for (int i = 0; i < 20; ++i) AllClaimToHaveWon({ann.get(), bob.get(), cid.get()});
  EXPECT_EQ(0, BestScore(*ann));

  // An honest victory outlasts the account of whoever has lost, and what he claimed.
  const std::string match = Play(*ann, bob->PlayerId());
  Answer(bob->AddScore(Board, 1000, match));
  Answer(bob->DeleteAccount());
  Answer(ann->AddScore(Board, 1000, match));
  EXPECT_EQ(15, BestScore(*ann));

  // Games of before only say how many points they have.
  Play(*cid, "nobody");
  const auto stub = online::Boards::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  const std::string key = ReadWholeFile(files::SavedData() + "/player-cid.key");
  online::ScoreRequest score;
  score.set_leaderboard(Board);
  for (const double value : {14.0, 13.0}) {
    grpc::ClientContext context;
    context.AddMetadata("key-bin", key);
    score.set_value(value);
    online::Nothing answer;
    EXPECT_TRUE(stub->AddScore(&context, score, &answer).ok());
    EXPECT_EQ(value, Answer(ann->GetScores(Board)).at(1).Value);
  }
}

TEST(StrangersTest, ShortMatchesCountWhenThereAreFew) {
  const TestService service(R"("matchCountsAfterInS": 1, )");
  const auto ann = Player(service, "ann");
  const auto afterOneMore = [&ann] { return Win(*ann), BestScore(*ann); };
  for (const double least : {15, 29, 43}) EXPECT_GE(afterOneMore(), least);
  const double three = BestScore(*ann);
  EXPECT_FALSE(RunUntil([&] { return afterOneMore() != three; }, 2000)) << "nobody plays so many";
  EXPECT_TRUE(RunUntil([&] { return afterOneMore() != three; }));
}

TEST(StrangersTest, NobodyEscapesRemovalBehindHelpers) {
  const TestService service;
  const auto eve = Player(service, "eve"), helper = Player(service, "helper");
  Answer(helper->SetPlayerName(eve->PlayerId()));
  Process removal(
      {Process::Built("warfleet-online"), service.folder + "/settings.json", "remove-player", eve->PlayerId()});
  EXPECT_EQ(0, removal.Wait());
}

TEST(StrangersTest, WhoeverNeverPlayedIsForgotten) {
  TestService service;
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), eve = Player(service, "eve");
  const std::string annsId = ann->PlayerId(), bobsId = bob->PlayerId();
  Win(*ann);
  Answer(bob->SetPlayerName("Bob"));
  const auto passDays = [&service](int days) {
    service.process.reset();
    service.Change("players SET seen = seen - " + std::to_string(days) + " * 86400000");
    service.Restart();
  };
  const auto isForgotten = [](OnlineService& player) {
    return ReasonOf(player.GetScores(Board)) == ServiceError::Unauthorized;
  };
  passDays(2);
  EXPECT_TRUE(RunUntil([&] { return isForgotten(*eve); })) << "she has only looked in";
  EXPECT_FALSE(isForgotten(*bob));
  passDays(29);
  EXPECT_TRUE(RunUntil([&] { return isForgotten(*bob); }));
  EXPECT_NE(bobsId, Answer(bob->SignIn()).Id);
  EXPECT_EQ(annsId, Answer(ann->SignIn()).Id);
}

TEST(StrangersTest, AClockThatWasHoursAheadLeavesNoTrace) {
  TestService service(R"("matchCountsAfterInS": 1, )");
  const auto ann = Player(service, "ann");
  Answer(ann->CreateLobby("x", 2, false, {}, {}));
  Win(*ann);
  EXPECT_EQ(15, BestScore(*ann));
  service.process.reset();
  service.Change("lobbies SET expires = expires + 18000000");
  service.Change("played SET counted = counted + 18000000");
  service.Restart();
  EXPECT_TRUE(RunUntil([&] { return Answer(ann->QueryLobbies({16})).empty(); })) << "its host has gone long ago";
  Win(*ann);
  EXPECT_GT(BestScore(*ann), 29);
}

// Texts that are none, as millions of them could come.
TEST(StrangersTest, TheLogStaysShort) {
  const TestService service("", "{}", "", 1000000);
  const auto channel = grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials());
  const auto stub = online::Players::NewStub(channel);
  for (int i = 0; i < 3000; ++i) {
    grpc::ClientContext context;
    online::Player name;
    name.GetReflection()->MutableUnknownFields(&name)->AddLengthDelimited(2, "\xff\xfe");
    online::Nothing answer;
    context.set_deadline(std::chrono::system_clock::now() + std::chrono::seconds(5));
    ASSERT_NE(grpc::StatusCode::DEADLINE_EXCEEDED, stub->SetPlayerName(&context, name, &answer).error_code());
  }
  service.process->Hear("nothing", 500);
  EXPECT_LT(service.process->heard.size(), 2000u);
}

}  // namespace warfleet::network
