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

// Opens a lobby for a stranger who comes through a proxy. Returns its id; empty if the service refuses.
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
        from.GetState();  // keeps the sender's device running, too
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

// An HTTP/2 connection that accepts no answers, because its flow control window is 0.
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
    SendFrame(0, 1, _stream, std::string(5, '\0'));  // an empty request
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

// Everybody can read the join codes of matches in the lobbies.
TEST(StrangersTest, NobodyFromOutsideJoinsOrEndsAMatch) {
  const TestService service;
  Battle battle(service);
  const auto eve = Player(service, "eve");
  EXPECT_THROW(Answer(eve->JoinAllocation(battle.code)), ServiceError);

  // Zed was in the lobby, and leaves with a reason that is too long. Cutting it must not split a letter of two bytes.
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

// A player can open any number of connections with one key, but together they may send no more than a single one.
TEST(StrangersTest, SeveralConnectionsOfAPlayerShareOneLimit) {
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

// One account must not be able to keep all others from meeting.
TEST(StrangersTest, NobodyTakesTheFreePlaceOfEveryLobby) {
  const TestService service;
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), eve = Player(service, "eve");
  const auto open = [](OnlineService& host) { return Answer(host.CreateLobby("x", 2, false, {}, {})).Id; };
  const std::string anns = open(*ann), bobs = open(*bob);
  Answer(eve->JoinLobbyById(anns, {}));
  Answer(eve->JoinLobbyById(bobs, {}));
  EXPECT_EQ(1u, Answer(ann->GetLobby(anns)).Players.size()) << "a player can only be in one lobby";
  Answer(bob->RemovePlayer(bobs, eve->PlayerId()));
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(eve->JoinLobbyById(bobs, {})))
      << "a player who was removed from a lobby should not be able to join it again";
  EXPECT_EQ(1u, Answer(eve->QueryLobbies({16, 1})).size())
      << "a lobby that a player can't join should not be listed for them";
  Answer(ann->JoinLobbyById(bobs, {}));
  Answer(bob->RemovePlayer(bobs, ann->PlayerId()));
  const auto eveAnew = Player(service, "eve-anew"), zed = Player(service, "zed");
  Answer(eveAnew->JoinLobbyById(bobs, {}));
  Answer(eveAnew->RemovePlayer(bobs, eveAnew->PlayerId()));
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(zed->JoinLobbyById(bobs, {})))
      << "too many players from this address have left the lobby";

  const std::string next = open(*bob);
  for (int i = 0; i < 3; ++i) {
    Answer(eveAnew->JoinLobbyById(next, {}));
    Answer(eveAnew->RemovePlayer(next, eveAnew->PlayerId()));
  }
  EXPECT_EQ(ServiceError::NotPermitted, ReasonOf(eveAnew->JoinLobbyById(next, {})));
  Answer(zed->JoinLobbyById(next, {}));  // one player who comes and goes must not keep others out
}

// An attacker opens lobbies with new accounts. They let everybody in, but never begin a match.
TEST(StrangersTest, NewAccountsKeepNobodyFromMeetingOthers) {
  const TestService service(R"("proxy": "127.0.0.1", )");
  const auto ann = Player(service, "ann");
  const auto join = [&ann](const std::string& lobby) { return ReasonOf(ann->JoinLobbyById(lobby, {})); };
  const std::string eves = "10.0.0.1", bobs = "10.0.0.2";
  for (const char name : {'a', 'b', 'c'}) EXPECT_EQ(-1, join(OpenLobby(service, name, eves)));
  for (int i = 0; i < 6; ++i)
    EXPECT_EQ(-1, join(OpenLobby(service, 'z', bobs)))
        << "a friend should be able to meet the same player again and again";
  const std::string lobby = OpenLobby(service, 'z', bobs);
  EXPECT_EQ(ServiceError::NotPermitted, join(OpenLobby(service, 'd', eves)));
  EXPECT_EQ(lobby, Answer(ann->QueryLobbies({1, 1, {{DataIndex::None}}})).at(0).Id)
      << "lobbies that Ann can't join should take no place in the list";
}

// Players who have left the lobby must not be able to fill the match before anybody plays, or later take the place of a
// player whose connection breaks for a moment.
TEST(StrangersTest, APlayerWhoHasLeftTheLobbyTakesNoPlaceInItsMatch) {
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

// A few compressed bytes can expand until they fill the memory.
TEST(StrangersTest, CompressedRequestsAreNotRead) {
  const TestService service;
  const auto stub = online::Players::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  grpc::ClientContext context;
  context.set_compression_algorithm(GRPC_COMPRESS_GZIP);
  online::SignInRequest request;
  request.set_key(std::string(100'000, 'x'));
  online::Player player;
  EXPECT_NE(grpc::StatusCode::INVALID_ARGUMENT, stub->SignIn(&context, request, &player).error_code())
      << "the compressed key should not have been read";
}

TEST(StrangersTest, ClientsThatAcceptNoAnswersKeepNobodyWaiting) {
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
  EXPECT_LT(std::chrono::steady_clock::now() - told, std::chrono::seconds(15))
      << "the service should not wait for clients that accept no answers";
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

// Many clients own a whole range of IPv6 addresses, so a limit for each single address would be useless.
TEST(StrangersTest, AllAddressesOfOneHomeCountAsOne) {
  const std::string home = online::NormalisedAddress("ipv6:%5B2001:db8:1:2::7%5D:4000");
  EXPECT_EQ(home, online::NormalisedAddress("2001:db8:1:2:ffff::9"));
  EXPECT_EQ(home, online::NormalisedAddress(online::HostOf("[2001:db8:1:2::7]:4000")));
  EXPECT_NE(home, online::NormalisedAddress("2001:db8:1:3::7"));
  EXPECT_EQ("10.0.0.7", online::NormalisedAddress("ipv4:10.0.0.7:4000"));
  EXPECT_EQ("10.0.0.7", online::NormalisedAddress("ipv6:%5B::ffff:10.0.0.7%5D:4000"));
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

TEST(StrangersTest, PlayersWhoNeverComeOrNeverBeginKeepNoServerBusy) {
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
    EXPECT_EQ(2u, findPlaces({anns, anns, anns}))
        << "one absent player should not count against everybody at the same address";
    EXPECT_EQ(0u, findPlaces({bobs}))
        << "players from an address with several absent players should not be sent to where somebody waits";
    places.Map.reset();
    EXPECT_EQ(2u, Answer(ann->ApproveBackfill(places)).size());
    changeTickets("backfill_id = '', status = CASE player_id WHEN '" + anns + "' THEN 0 ELSE -1 END");
    EXPECT_EQ(0u, Answer(ann->ApproveBackfill(places)).size())
        << "Ann should first wait for an opponent from elsewhere";
    changeTickets("created = created - 60000");
    EXPECT_EQ(2u, Answer(ann->ApproveBackfill(places)).size())
        << "after a minute without another opponent, Ann and Bob should meet";
    changeTickets("backfill_id = '', status = 0, expires = CASE player_id WHEN '" + anns + "' THEN expires ELSE 1 END");
    EXPECT_EQ(0u, Answer(ann->ApproveBackfill(places)).size());
    places.Map = places.Count = 1;
    EXPECT_EQ(1u, Answer(ann->ApproveBackfill(places)).size())
        << "it should not matter how many other servers have asked before";
  }
}

// Behind a proxy, limits for an address apply to the player's own address. Nobody but the proxy is trusted to name it.
TEST(StrangersTest, OnlyTheProxyNamesAPlayersAddress) {
  const TestService behind(R"("lobbiesPerAddress": 1, "proxy": "127.0.0.1", )");
  EXPECT_NE("", OpenLobby(behind, 'a', "10.0.0.1"));
  EXPECT_NE("", OpenLobby(behind, 'b', "10.0.0.2"));
  EXPECT_EQ("", OpenLobby(behind, 'c', "10.0.0.3, 10.0.0.1"))
      << "only the last address comes from the proxy, the others from the player";
  const TestService bare(R"("lobbiesPerAddress": 1, "proxy": "127.0.0.2", )");
  EXPECT_NE("", OpenLobby(bare, 'a', "10.0.0.1"));
  EXPECT_EQ("", OpenLobby(bare, 'b', "10.0.0.2"));
}

// If both players of a match could win points, two accounts could play each other all day, and both would rise.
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
  EXPECT_EQ(0, claims(bob)) << "a match that has hardly begun should not count";
  EXPECT_TRUE(RunUntil([&] { return claims(bob) == 15; }));
  EXPECT_FALSE(RunUntil([&] { return claims(bob) != 15; }, 3000)) << "each match should count only once";
  EXPECT_EQ(0, claims(ann));
  EXPECT_EQ(0, claims(bob));
}

TEST(StrangersTest, ContradictoryClaimsOfVictoryCountForNobody) {
  const TestService service(R"("matchCountsAfterInS": 0, )");
  const auto ann = Player(service, "ann"), bob = Player(service, "bob"), cid = Player(service, "cid");
  for (int i = 0; i < 20; ++i) AllClaimToHaveWon({ann.get(), bob.get(), cid.get()});
  EXPECT_EQ(0, BestScore(*ann));

  // An honest victory still counts if the loser claimed it, too, and has deleted their account.
  const std::string match = Play(*ann, bob->PlayerId());
  Answer(bob->AddScore(Board, 1000, match));
  Answer(bob->DeleteAccount());
  Answer(ann->AddScore(Board, 1000, match));
  EXPECT_EQ(15, BestScore(*ann));

  // Older versions of the game send only how many points the player has.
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
  const double afterThree = BestScore(*ann);
  EXPECT_FALSE(RunUntil([&] { return afterOneMore() != afterThree; }, 2000))
      << "so many matches in so short a time should not count";
  EXPECT_TRUE(RunUntil([&] { return afterOneMore() != afterThree; }));
}

TEST(StrangersTest, NobodyEscapesRemovalBehindANamesake) {
  const TestService service;
  const auto eve = Player(service, "eve"), helper = Player(service, "helper");
  Answer(helper->SetPlayerName(eve->PlayerId()));
  Process removal(
      {Process::Built("warfleet-online"), service.folder + "/settings.json", "remove-player", eve->PlayerId()});
  EXPECT_EQ(0, removal.Wait());
}

TEST(StrangersTest, PlayersWhoNeverPlayedAreForgotten) {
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
  EXPECT_TRUE(RunUntil([&] { return isForgotten(*eve); }))
      << "a player who did nothing but sign in should be forgotten after two days";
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
  EXPECT_TRUE(RunUntil([&] { return Answer(ann->QueryLobbies({16})).empty(); }))
      << "a lobby whose host is gone should have expired";
  Win(*ann);
  EXPECT_GT(BestScore(*ann), 29);
}

// Sends many names that aren't valid text. Each one would be logged, and attackers could send millions.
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
