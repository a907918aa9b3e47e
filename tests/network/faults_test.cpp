#include <gmock/gmock.h>

#include "network/service/relay_link.h"
#include "network/test_service.h"

namespace warfleet::network {

namespace {

std::unique_ptr<OnlineService> Player(const TestService& service, const std::string& profile) {
  auto player = std::make_unique<OnlineService>(ServicePlace{service.address, ""}, profile);
  Answer(player->SignIn());
  return player;
}

// Two players who can reach their match, but haven't met there yet.
struct Invitation {
  explicit Invitation(const TestService& service) : ann(Player(service, "ann")), bob(Player(service, "bob")) {
    hosts.relay = Answer(ann->CreateAllocation(2));
    guests.relay = Join(*bob, *ann, hosts.relay->JoinCode);
  }
  std::unique_ptr<OnlineService> ann, bob;
  Route hosts, guests;
};

// Two players in a match.
struct Pair : Invitation {
  explicit Pair(const TestService& service)
      : Invitation(service), host(HostMatch(*ann, hosts)), guest(JoinMatch(*bob, guests)) {
    if (!RunUntil([&] { return (toGuest = host->Accept()) != nullptr; }))
      throw std::runtime_error("they do not meet: " + guest->Reason() + host->Reason());
  }
  bool CanTalk() {
    guest->Send("are you there?");
    std::string heard;
    return RunUntil([&] { return guest->GetState() == Link::State::Open && toGuest->Receive(heard); }) &&
           heard == "are you there?";
  }
  std::unique_ptr<Host> host;
  std::unique_ptr<Link> guest, toGuest;
};

void ExpectHello(Host& host, Link& guest) {
  std::unique_ptr<Link> toGuest;
  ASSERT_TRUE(RunUntil([&] { return guest.GetState() == Link::State::Open && (toGuest = host.Accept()); }))
      << guest.Reason();
  std::string heard;
  EXPECT_TRUE(RunUntil([&] { return guest.GetState() == Link::State::Open && toGuest->Receive(heard); }));
  EXPECT_EQ("hello", heard);
}

// Returns this program's connections to an address.
std::set<int> ConnectionsTo(const std::string& address) {
  std::set<int> connections;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int file = std::stoi(entry.path().filename());
    sockaddr_in6 other{};  // gRPC's sockets report IPv4 addresses in this form, too
    socklen_t length = sizeof(other);
    const bool isConnected =
        ::getpeername(file, reinterpret_cast<sockaddr*>(&other), &length) == 0 && other.sin6_family != AF_UNIX;
    if (isConnected && address.ends_with(":" + std::to_string(ntohs(other.sin6_port)))) connections.insert(file);
  }
  return connections;
}

// A third player in the same match, with a separate connection.
struct Third {
  Third(const TestService& service, const Pair& match) : eve(Player(service, "eve")) {
    Route route;
    route.relay = Join(*eve, *match.ann, match.hosts.relay->JoinCode);
    route.relay->Address = "localhost" + service.address.substr(service.address.rfind(':'));
    const std::set<int> others = ConnectionsTo(service.address);
    link = JoinMatch(*eve, route);
    link->Send("hello");
    std::string heard;
    EXPECT_TRUE(RunUntil([&] {
      return link->GetState() == Link::State::Open && (toHer || (toHer = match.host->Accept())) &&
             toHer->Receive(heard);
    }));
    for (const int connection : ConnectionsTo(service.address)) {
      if (!others.contains(connection)) _connections.push_back(connection);
    }
  }
  void CutOff() {
    for (const int connection : _connections) ::shutdown(connection, SHUT_RDWR);
  }
  std::unique_ptr<OnlineService> eve;
  std::unique_ptr<Link> link, toHer;

 private:
  std::vector<int> _connections;
};

}  // namespace

// Whatever happens to the service, each device receives every message of the other once and in order.
TEST(ServiceFaultsTest, AMatchGoesOnWhenItsServiceIsKilledOrFrozen) {
  TestService service;
  Pair match(service);
  int saidByGuest = 0, heardByHost = 0, saidByHost = 0, heardByGuest = 0;
  const auto talk = [&] {
    match.guest->Send(std::to_string(saidByGuest++));
    match.toGuest->Send(std::to_string(saidByHost++));
    std::string heard;
    while (match.toGuest->Receive(heard)) ASSERT_EQ(std::to_string(heardByHost++), heard);
    while (match.guest->Receive(heard)) ASSERT_EQ(std::to_string(heardByGuest++), heard);
  };
  const auto talkUntil = [&](auto isSo) {
    constexpr int longestMs = 30000;
    return RunUntil(
        [&] {
          talk();
          std::this_thread::sleep_for(std::chrono::milliseconds(16));
          return testing::Test::HasFatalFailure() || isSo();
        },
        longestMs);
  };
  const auto isInterrupted = [&] { return match.guest->Attempt() > 0 && match.toGuest->Attempt() > 0; };
  const auto goesOn = [&] {
    const int said = std::min(saidByHost, saidByGuest);
    // A device that hasn't noticed yet that its old connection is dead breaks it after the first messages.
    return talkUntil([&] {
      return heardByHost > said && heardByGuest > said && match.guest->Attempt() == 0 && match.toGuest->Attempt() == 0;
    });
  };
  // Both devices try to reconnect for only 20 s. A very busy machine may take as long to start the service.
  const auto restartsInTime = [&] {
    const auto begin = std::chrono::steady_clock::now();
    service.Restart();
    return std::chrono::steady_clock::now() - begin < std::chrono::seconds(10);
  };
  constexpr const char* tooBusy = "this machine is too busy to start a service in time";
  ASSERT_TRUE(goesOn());
  std::chrono::duration<double> quickest{100};  // a busy machine may be slow once
  for (const int end : {SIGKILL, SIGINT, SIGKILL}) {
    SCOPED_TRACE(end);
    const auto begin = std::chrono::steady_clock::now();
    service.process->Signal(end);
    EXPECT_TRUE(talkUntil(isInterrupted));
    quickest = std::min<std::chrono::duration<double>>(quickest, std::chrono::steady_clock::now() - begin);
    if (!restartsInTime()) GTEST_SKIP() << tooBusy;
    ASSERT_TRUE(goesOn()) << match.guest->Reason() << " " << match.toGuest->Reason();
  }
  EXPECT_LT(quickest.count(), 3) << "both devices should notice at once when the service ends";

  // Freezes the service until both devices have given up the connection, then lets it continue.
  service.process->Freeze();
  EXPECT_TRUE(talkUntil(isInterrupted));
  service.process->Signal(SIGCONT);
  ASSERT_TRUE(goesOn()) << match.guest->Reason() << " " << match.toGuest->Reason();
  // Freezes the service until one device has given up the connection, which must not look as if its player had left.
  // Then freezes it for good and replaces it.
  service.process->Freeze();
  EXPECT_TRUE(talkUntil([&] { return match.guest->Attempt() > 0 || match.toGuest->Attempt() > 0; }));
  service.process->Signal(SIGCONT);
  ASSERT_TRUE(goesOn()) << match.guest->Reason() << " " << match.toGuest->Reason();
  service.process->Freeze();
  EXPECT_TRUE(talkUntil(isInterrupted));
  if (!restartsInTime()) GTEST_SKIP() << tooBusy;
  ASSERT_TRUE(goesOn()) << match.guest->Reason() << " " << match.toGuest->Reason();

  // A player who leaves now has left for good.
  match.guest->Close("beaten");
  EXPECT_TRUE(RunUntil([&] { return match.toGuest->GetState() == Link::State::Left; }));
  EXPECT_EQ("beaten", match.toGuest->Reason());
}

// The service forgets a match after 70 s, unless it notices every 10 s that the match is still running.
TEST(LongMatchTest, GoesOnWhenItsServiceIsKilled) {
  TestService service;
  Pair match(service);
  service.Change("allocations SET expires = expires - 60000");
  RunUntil([&] { return match.guest->GetState() != Link::State::Open; }, 13000);
  service.Restart();
  ASSERT_TRUE(match.CanTalk()) << match.guest->Reason();
  match.guest.reset();  // as when a player calls off the search
  EXPECT_TRUE(RunUntil([&] { return match.toGuest->GetState() == Link::State::Left; }));
  EXPECT_EQ("The player has left.", match.toGuest->Reason());
}

TEST(ServiceFaultsTest, NobodyTakesThePlaceOfAPlayerWhoIsAway) {
  TestService service;
  Pair match(service);
  ASSERT_TRUE(match.CanTalk());
  service.process.reset();
  // Waits until the connections to the old service have ended, because Eve's first call would still use them.
  ASSERT_TRUE(RunUntil([&] { return ConnectionsTo(service.address).empty(); }));
  service.Restart();
  // Eve has seen the code in the lobby, and is quicker than Bob. She claims to have been in the match before.
  const auto eve = Player(service, "eve");
  Route route;
  route.relay = Join(*eve, *match.ann, match.hosts.relay->JoinCode);
  const std::unique_ptr<Link> stranger = JoinMatch(*eve, route);
  stranger->Send("I am Bob");
  std::unique_ptr<Link> newcomer;
  ASSERT_TRUE(RunUntil([&] { return (newcomer = match.host->Accept()) != nullptr; }))
      << stranger->Reason() << match.host->Reason() << service.process->heard;
  std::string heard;
  EXPECT_FALSE(match.toGuest->Receive(heard));
  newcomer->Close("ServerFull");
  EXPECT_TRUE(match.CanTalk());
  EXPECT_TRUE(RunUntil([&] { return stranger->GetState() == Link::State::Left; }));
}

// The service runs all the time, so a player whose connection breaks counts as having left, and is told so after
// reconnecting.
TEST(ServiceFaultsTest, TheMatchGoesOnWithoutAPlayerWhoWasCutOff) {
  TestService service;
  Pair match(service);
  Third eve(service, match);
  eve.CutOff();
  EXPECT_TRUE(RunUntil([&] { return eve.toHer->GetState() == Link::State::Left; }, 8000));
  EXPECT_TRUE(RunUntil([&] { return match.toGuest->GetState(), eve.link->GetState() == Link::State::Lost; }))
      << "the player who was cut off should not be told that the opponents left, or both sides would win";
  EXPECT_TRUE(match.CanTalk());
}

// After two seconds of silence, the connection would be blamed, and the host would not win.
TEST(DirectLinkTest, APlayerWhoseProgramDiesHasLeftAtOnce) {
  const OwnPort port;
  const Route route{std::nullopt, "127.0.0.1", port.number};
  OnlineService service(ServicePlace{}, "ann");
  const std::unique_ptr<Host> host = HostMatch(service, route);
  const std::unique_ptr<Link> guest = JoinMatch(service, route);
  std::unique_ptr<Link> toGuest;
  ASSERT_TRUE(
      RunUntil([&] { return guest->GetState() == Link::State::Open && (toGuest = host->Accept()) != nullptr; }));
  for (const int connection : ConnectionsTo(route.address + ":" + std::to_string(route.port)))
    ::shutdown(connection, SHUT_RDWR);
  EXPECT_TRUE(RunUntil([&] { return toGuest->GetState() == Link::State::Left; }, 1500));
}

// The proxy in front of the server stays up and ends the connections to it. If that counted as a lost connection, both
// players would lose notoriety.
TEST(DirectLinkTest, AServerThatDiesBehindItsProxyHasLeft) {
  const int proxy = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in place = PlaceOf(":0");
  socklen_t length = sizeof(place);
  ASSERT_EQ(0, ::bind(proxy, reinterpret_cast<const sockaddr*>(&place), length));
  ASSERT_EQ(0, ::listen(proxy, 1));
  ::getsockname(proxy, reinterpret_cast<sockaddr*>(&place), &length);
  OnlineService service(ServicePlace{}, "ann");
  const std::unique_ptr<Link> guest = JoinMatch(service, {std::nullopt, "127.0.0.1", ntohs(place.sin_port)});
  const int connection = ::accept(proxy, nullptr, nullptr);
  const auto say = [connection](std::string_view frame) {
    ::send(connection, frame.data(), frame.size(), MSG_NOSIGNAL);
  };
  say({"\0\0\0\4\0\0\0\0\0", 9});  // HTTP/2 SETTINGS with the defaults
  std::string heard;
  const auto hasCalled = [&] {
    char bytes[4096];
    const ssize_t count = ::recv(connection, bytes, sizeof(bytes), MSG_DONTWAIT);
    if (count > 0) heard.append(bytes, static_cast<size_t>(count));
    return heard.find(std::string_view("\1\4\0\0\0\1", 6)) != std::string::npos;  // HEADERS of the first call
  };
  EXPECT_TRUE(RunUntil(hasCalled));
  say({"\0\0\4\3\0\0\0\0\1\0\0\0\2", 13});  // RST_STREAM: the proxy ends the first stream with an error
  EXPECT_TRUE(RunUntil([&] { return guest->GetState() != Link::State::Open; }));
  EXPECT_EQ(Link::State::Left, guest->GetState()) << guest->Reason();
  ::close(connection);
  ::close(proxy);
}

TEST(ServiceFaultsTest, DeparturesAreReportedWhileTheDatabaseHangs) {
  TestService service;
  Pair match(service);
  Third eve(service, match);
  const auto zed = Player(service, "zed");
  Route route;
  route.relay = Answer(zed->CreateAllocation(1));
  std::unique_ptr<Host> other = HostMatch(*zed, route);
  RunUntil([&] { return other->GetState() != Link::State::Open; }, 300);
  const char* const hold =
      "import sqlite3, sys, time; database = sqlite3.connect(sys.argv[1], isolation_level=None); "
      "database.execute('BEGIN EXCLUSIVE');"
      "print('It is locked.', flush=True); time.sleep(60)";
  Process lock({"python3", "-c", hold, service.folder + "/online.db"});
  ASSERT_NE("", lock.Hear("locked")) << lock.heard;
  other.reset();  // the service can't delete Zed's match now
  RunUntil([&] { return match.toGuest->GetState() != Link::State::Open; }, 4500);
  eve.CutOff();
  EXPECT_TRUE(RunUntil([&] { return eve.toHer->GetState() == Link::State::Left; }, 5000));
}

TEST(ServiceFaultsTest, AGuestFollowsTheHostToAnotherProcess) {
  const std::string database = R"("database": "sqlite3://)" + files::SavedData() + R"(/shared.db", )";
  TestService second(database), first(database);
  Pair match(first);
  ASSERT_TRUE(match.CanTalk());
  // The guest has reconnected while the host is still trying, and then the process seems to have gone for good.
  first.process->Signal(SIGKILL);
  first.Restart();
  ASSERT_TRUE(RunUntil([&] { return match.guest->GetState() == Link::State::Open && match.guest->Attempt() > 0; }));
  // Polls a link by the real clock, because RunUntil may take longer on a busy machine.
  const auto look = [](Link& link, std::chrono::seconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    RunUntil([&] { return link.GetState() != Link::State::Open || std::chrono::steady_clock::now() > end; });
  };
  look(*match.guest, std::chrono::seconds(1));
  first.process->Freeze();
  look(*match.toGuest, std::chrono::seconds(5));
  first.process->Signal(SIGCONT);
  EXPECT_TRUE(match.CanTalk()) << match.guest->Reason() << match.toGuest->Reason();
  EXPECT_EQ(second.address, Join(*match.bob, *match.ann, match.hosts.relay->JoinCode).Address);
}

TEST(ServiceFaultsTest, AGuestWhomTheHostHasNotNoticedComesAgain) {
  TestService service;
  const Invitation match(service);
  const std::unique_ptr<Host> host = HostMatch(*match.ann, match.hosts);  // busy, so it accepts nobody yet
  const std::unique_ptr<Link> guest = JoinMatch(*match.bob, match.guests);
  guest->Send("hello");
  RunUntil([&] { return guest->GetState() != Link::State::Open; }, 1000);
  service.process->Signal(SIGKILL);
  service.Restart();
  ExpectHello(*host, *guest);
}

TEST(ServiceFaultsTest, AGuestWhoCameBeforeTheHostStillWaitsAfterARestart) {
  TestService service;
  const Invitation match(service);
  const std::unique_ptr<Link> guest = JoinMatch(*match.bob, match.guests);
  guest->Send("hello");
  RunUntil([&] { return guest->GetState() != Link::State::Open; },
           300);  // the service may or may not have noticed the guest by then
  service.process->Signal(SIGKILL);
  service.Restart();
  const std::unique_ptr<Host> host = HostMatch(*match.ann, match.hosts);
  ExpectHello(*host, *guest);
}

TEST(ServiceFaultsTest, AServiceThatDoesNotComeBackEndsTheMatchForBoth) {
  TestService service;
  Pair match(service);
  ASSERT_TRUE(match.CanTalk());
  service.process.reset();
  const std::unique_ptr<Host> late = HostMatch(*match.ann, match.hosts);
  const auto both = [&](auto isSo) {
    return RunUntil([&] {
      const bool isGuest = isSo(*match.guest);  // both links are polled every frame, as in a game
      return isSo(*match.toGuest) && isGuest;
    });
  };
  EXPECT_TRUE(both([](Link& link) {
    return link.GetState() == Link::State::Open && link.Attempt() == Link::MaxAttempts;
  })) << match.guest->Reason()
      << match.toGuest->Reason();
  EXPECT_TRUE(both([](Link& link) { return link.GetState() == Link::State::Lost && link.Attempt() == 0; }));
  EXPECT_NE("", match.guest->Reason());
  EXPECT_TRUE(RunUntil([&] { return late->GetState() == Link::State::Closed; }, 1000))
      << "a host that the service never accepted should be closed at once";
}

TEST(ServiceFaultsTest, AKilledServiceForgetsNobody) {
  TestService service;
  const auto ann = Player(service, "ann");
  const std::string id = ann->PlayerId();
  Win(*ann);
  const Lobby lobby = Answer(ann->CreateLobby("goes on", 2, false, {}, {}));
  service.process.reset();
  EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(ann->GetLobby(lobby.Id)));
  EXPECT_FALSE(Answer(ann->IsReachable(1000)));

  // The same program can use the service again when it is back.
  service.Restart();
  EXPECT_TRUE(RunUntil([&] { return Answer(ann->IsReachable(1000)); }));
  EXPECT_EQ(id, Answer(ann->SignIn()).Id);
  EXPECT_EQ(15, BestScore(*ann));
  EXPECT_EQ(lobby.LobbyCode, Answer(ann->GetLobby(lobby.Id)).LobbyCode);
}

// The lock may belong to a service that is just ending, or to another one that starts at the same time.
TEST(ServiceFaultsTest, AServiceBeginsWhileItsRecordsAreStillLocked) {
  TestService service;
  service.process.reset();
  Process before({"python3", "-c",
                  "import sqlite3, sys, time; records = sqlite3.connect(sys.argv[1], isolation_level=None); "
                  "records.execute('PRAGMA locking_mode = EXCLUSIVE'); records.execute('BEGIN EXCLUSIVE'); "
                  "print('locked', flush=True); time.sleep(0.5)",
                  service.folder + "/online.db"});
  before.Hear("locked");
  service.Start();
}

TEST(ServiceFaultsTest, ConfirmedChangesOutliveASuddenEndOfTheService) {
  TestService service;
  const auto ann = Player(service, "ann");
  Win(*ann);
  double score = 15;
  for (int end = 1; end <= 2; ++end) {
    constexpr double step = 0.001;
    // At least these are saved, however slow the service is.
    for (int i = 0; i < 2; ++i) Answer(ann->AddScore("WF-PvP1v1Leaderboard", score -= step));
    std::thread killer([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(60 + 7 * end));
      service.process->Signal(SIGKILL);
    });
    while (ReasonOf(ann->AddScore("WF-PvP1v1Leaderboard", score - step)) == -1) score -= step;
    killer.join();
    service.Restart();
    EXPECT_TRUE(RunUntil([&] { return Answer(ann->IsReachable(1000)); }));
    const double kept = Answer(ann->GetScores("WF-PvP1v1Leaderboard")).at(0).Value;
    EXPECT_TRUE(kept == score || kept == score - step)
        << kept << " instead of " << score;  // the last answer may have been lost on its way
    score = kept;
  }
  EXPECT_LT(score, 14.998);
}

TEST(ServiceFaultsTest, AFrozenServiceHoldsUpNobody) {
  TestService service;
  const auto ann = Player(service, "ann");
  service.process->Freeze();
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_FALSE(Answer(ann->IsReachable(200)));
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2));
  service.process->Signal(SIGCONT);
  EXPECT_TRUE(Answer(ann->IsReachable(5000)));
}

TEST(ServiceFaultsTest, AFullDiskLosesNothingAndStopsNoMatch) {
  TestService service("", "{}", "ulimit -f 350; ");  // in KB, for each of its files
  Pair match(service);
  Win(*match.ann);
  // Creates large lobbies until the disk is full.
  const DataMap data{{"Chat", {std::string(3500, 'x')}}};
  int kept = 0;
  Completion<Lobby> last;
  for (; kept < 1000; ++kept) {
    last = match.bob->CreateLobby("long", 2, false, {}, data);
    if (ReasonOf(last) != -1) break;
  }
  EXPECT_GT(kept, 3);
  EXPECT_LT(kept, 1000);
  EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(last));
  EXPECT_TRUE(match.CanTalk());
  EXPECT_EQ(match.ann->PlayerId(), Player(service, "ann")->PlayerId());
  EXPECT_EQ(15, BestScore(*match.ann));
  EXPECT_NE("", service.process->Hear("Lobbies.Create failed: "));
  EXPECT_EQ(std::string::npos, service.process->heard.find("xxxx"))
      << "the log must not contain any values, as some are secret";
}

TEST(ServiceFaultsTest, AServiceToldToEndLetsMatchesEndWhileTheNextOneServes) {
  TestService service;
  Pair match(service);
  const auto eve = Player(service, "eve"), cid = Player(service, "cid");
  Route waits, comes;
  waits.relay = Answer(eve->CreateAllocation(2));
  const std::unique_ptr<Host> waiting = HostMatch(*eve, waits);
  const std::unique_ptr<Process> old = std::move(service.process);
  old->Signal(SIGTERM);
  EXPECT_NE("", old->Hear("Stopping."));
  EXPECT_TRUE(RunUntil([&] { return Connect(service.address) < 0; }))
      << "a service that is ending should accept no new connections";
  service.Restart();
  Answer(match.ann->CreateAllocation(2));  // goes to the new service
  EXPECT_TRUE(match.CanTalk());
  comes.relay = Join(*cid, *eve, waits.relay->JoinCode);
  comes.relay->Address = "localhost" + service.address.substr(service.address.rfind(':'));  // for a separate connection
  const std::unique_ptr<Link> newcomer = JoinMatch(*cid, comes);
  std::unique_ptr<Link> toNewcomer;
  int attempts = 0;
  EXPECT_TRUE(RunUntil([&] {
    attempts += match.guest->Attempt() + match.toGuest->Attempt();
    return newcomer->GetState() == Link::State::Open && (toNewcomer = waiting->Accept()) != nullptr;
  })) << "a host who still waits for an opponent should be found through the new service";
  EXPECT_EQ(0, attempts) << "the players of a running match should not notice anything";
  match.guest.reset();
  match.toGuest.reset();
  match.host.reset();
  ASSERT_NE("", old->Hear("[ending] The online service has"));
  EXPECT_EQ(0, old->Wait());
}

TEST(ServiceFaultsTest, AfterAnUpgradeAMatchFollowsAReconnectingPlayerToTheNewService) {
  TestService service;
  Pair match(service);
  Third eve(service, match);
  const std::unique_ptr<Process> old = std::move(service.process);
  old->Signal(SIGTERM);
  EXPECT_TRUE(RunUntil([&] { return Connect(service.address) < 0; }));
  service.Restart();
  RunUntil([&] { return match.guest->Attempt() > 0; }, 2500);  // the old service keeps the matches that it has
  eve.CutOff();
  eve.link->Send("I am back");
  std::string heard;
  EXPECT_TRUE(RunUntil([&] { return eve.link->GetState() == Link::State::Open && eve.toHer->Receive(heard); }))
      << eve.link->Reason() << eve.toHer->Reason();
  EXPECT_EQ("I am back", heard);
  EXPECT_TRUE(match.CanTalk()) << match.guest->Reason() << match.toGuest->Reason();
  EXPECT_NE("", old->Hear("[ending] The online service has"))
      << "the old service should end when its last match has moved";
}

TEST(ServiceFaultsTest, OnlyTheTrustedCertificateWillDo) {
  const auto certificate = [](const std::string& name) {
    const std::string path = files::SavedData() + "/" + name;
    Process openssl({"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes",
                     "-days", "2", "-subj", "/CN=test", "-addext", "subjectAltName=IP:127.0.0.1", "-keyout",
                     path + ".key", "-out", path + ".pem"});
    EXPECT_EQ(0, openssl.Wait());
    return path;
  };
  const std::string right = certificate("right"), wrong = certificate("wrong");
  TestService service(R"("certificate": ")" + right + R"(.pem", "privateKey": ")" + right + R"(.key", )");
  const auto trusting = [&](const std::string& path) {
    return ServicePlace{service.address, ReadWholeFile(path + ".pem")};
  };
  OnlineService ann(trusting(right), "ann"), bob(trusting(wrong), "bob"), eve({service.address, ""}, "eve");
  Answer(ann.SignIn());
  const ServicePlace both{service.address, ReadWholeFile(wrong + ".pem") + ReadWholeFile(right + ".pem")};
  Answer(OnlineService(both, "cid").SignIn());  // as while a certificate is being replaced
  Route route;
  route.relay = Answer(ann.CreateAllocation(1));
  EXPECT_EQ(Link::State::Open, HostMatch(ann, route)->GetState());
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(bob.SignIn()));
  EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(eve.SignIn()))
      << "a service with a certificate must not accept plain connections";
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(3));
  EXPECT_TRUE(Answer(ann.IsReachable(1000)));
  EXPECT_FALSE(ann.IsUntrusted());
  for (OnlineService* const stranger : {&bob, &eve}) {
    EXPECT_FALSE(Answer(stranger->IsReachable(1000)));
    EXPECT_TRUE(stranger->IsUntrusted()) << "the player should be told that the certificate is the problem";
  }
}

// If the certificate file that the game is told to trust is unusable, the game doesn't even trust a service on the same
// machine, which needs no certificate.
TEST(ServiceFaultsTest, WithAnUnusableCertificateNoServiceIsTrusted) {
  TestService service;
  const std::string file = files::SavedData() + "/none.pem";
  for (const char* const text : {"missing", "", "no certificate"}) {
    SCOPED_TRACE(text);
    if (text != std::string_view("missing")) std::ofstream(file) << text;
    setenv("WARFLEET_SERVICE", service.address.c_str(), 1);
    setenv("WARFLEET_SERVICE_CERTIFICATE", file.c_str(), 1);
    OnlineService ann(ServicePlace::FromEnvironment(), "ann");
    unsetenv("WARFLEET_SERVICE");
    unsetenv("WARFLEET_SERVICE_CERTIFICATE");
    EXPECT_EQ(ServiceError::ServiceFailure, ReasonOf(ann.SignIn()));
    EXPECT_FALSE(Answer(ann.IsReachable(1000)));
    EXPECT_TRUE(ann.IsUntrusted()) << "the player should be told that the certificate is the problem";
  }
}

TEST(ServiceFaultsTest, RubbishAndFloodsHarmNobodyElse) {
  TestService service(R"("connectionsPerAddress": 40, )");
  Pair match(service);
  std::vector<int> strangers;
  for (int i = 0; i < 30; ++i) {
    strangers.push_back(Connect(service.address));
    std::string rubbish = i % 3 == 0 ? "GET / HTTP/1.1\r\n\r\n" : i % 3 == 1 ? "PRI * HTTP/2.0\r\n\r\nSM\r\n\r\n" : "";
    for (int byte = 0; byte < 3000; ++byte) rubbish += static_cast<char>(byte * 31 * (i + 1) >> 3);
    ::send(strangers.back(), rubbish.data(), rubbish.size(), MSG_NOSIGNAL);
  }
  EXPECT_TRUE(match.CanTalk());

  // Far more connections than anybody needs, from one address, but within a test's usual limit of open files.
  for (int i = 0; i < 800; ++i) strangers.push_back(Connect(service.address));
  EXPECT_TRUE(match.CanTalk());
  const auto eve = Player(service, "eve");
  EXPECT_NE("", service.process->Hear("No more than 40 connections from 127.0.0.9"));

  // A guest who floods the host is cut off; the host plays on.
  Route route;
  route.relay = Join(*eve, *match.ann, Answer(match.ann->CreateAllocation(1)).JoinCode);
  const std::unique_ptr<Link> stranger = JoinMatch(*eve, route);
  stranger->Send("nobody is there");
  const std::string longest(Link::MaxMessageBytes, 'x');
  for (int i = 0; i < 8; ++i) match.guest->Send(longest);
  EXPECT_TRUE(RunUntil([&] { return match.toGuest->GetState() == Link::State::Left; }));
  EXPECT_EQ(Link::State::Open, match.host->GetState());
  EXPECT_TRUE(RunUntil([&] { return match.guest->GetState() == Link::State::Lost; }));
  EXPECT_EQ("Your device sent too much.", match.guest->Reason());
  for (const int connection : strangers) ::close(connection);
}

// Each message names the fault, but never shows the password.
TEST(ServiceFaultsTest, AServiceThatCannotStartSaysWhyButNoSecrets) {
  const std::string file = files::SavedData() + "/settings.json";
  const std::pair<const char*, const char*> faults[] = {
      {"{\n\"database\": \"postgresql://host=here password=swordfish,\n}", "settings.json:2: this is not valid JSON"},
      {R"({"serversKey": "swordfish" "values": ""})", "settings.json:1: this is not valid JSON"},
      {R"({"listen": "127.0.0.1:0", "database": "postgresql://ann:swordfish@[here/games"})", "\"database\" is wrong"},
      {R"({"listen": "127.0.0.1:0", "database": "postgresql://ann:swordfish%@here/games"})", "\"database\" is wrong"},
      {R"({"listen": "127.0.0.1:0", "database": "postgresql://ann:a@swordfish@here/games"})", "\"database\" is wrong"},
      {R"({"listen": "127.0.0.1:0", "database": "postgresql://host=/nowhere password=swordfish"})", "can't be used"},
      {R"({"listen": "127.0.0.1:0", "database": "host=here password=swordfish"})", "\"database\" must begin with"},
      {R"({"listen": "0.0.0.0:0"})", "Without a certificate"},
  };
  for (const auto& [settings, reason] : faults) {
    std::ofstream(file) << settings;
    // Operators use `check` to try their settings before they replace a running service.
    for (const bool checks : {false, true}) {
      std::vector<std::string> command{Process::Built("warfleet-online"), file};
      if (checks) command.emplace_back("check");
      Process service(command);
      service.Hear("all that it says");
      EXPECT_EQ(1, service.Wait());
      EXPECT_THAT(service.heard,
                  testing::AllOf(testing::HasSubstr(reason), testing::Not(testing::HasSubstr("swordfish"))));
    }
  }
}

TEST(ServiceFaultsTest, APlayerWhoSendsTooManyRequestsIsToldSo) {
  TestService service("", "{}", "", 10);
  const auto ann = Player(service, "ann"), bob = Player(service, "bob");
  std::vector<Completion<Lobby>> answers;
  for (int i = 0; i < 60; ++i) answers.push_back(ann->GetLobby("x"));
  const auto refused = std::count_if(answers.begin(), answers.end(),
                                     [](const auto& answer) { return ReasonOf(answer) == ServiceError::RateLimit; });
  EXPECT_GE(refused, 30);
  EXPECT_LT(refused, 60);
  EXPECT_EQ(ServiceError::LobbyNotFound, ReasonOf(bob->GetLobby("x")));
}

}  // namespace warfleet::network
