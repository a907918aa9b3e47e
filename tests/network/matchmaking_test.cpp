/*
 * Plays the search for an opponent through its real scenes against a service that runs as a
 * process of its own, which the tests stop, freeze, restart or reconfigure. Other players are
 * further clients of that service, and some of them also hold relay links. A test builds a Search,
 * prepares lobbies, settings and the shared game model, begins, and then waits for words in the
 * log or for state that the service or the connection manager reports. Scenes, device, game model
 * and current online service are global, so a Search has to exist before they are used, and
 * changes to the device are undone by hand.
 */
#include "network/meeting/matchmaking.h"

#include <gmock/gmock.h>

#include "core/i_scene_navigator.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "network/match/match_record.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/callers.h"
#include "network/meeting/connection_manager.h"
#include "network/service/online.h"
#include "network/service/relay_link.h"
#include "network/test_service.h"
#include "player.h"

namespace warfleet::network {

namespace {

// A player who looks for an opponent on this device, a service, and another player.
struct Search {
  // The settings are pasted into the middle of a JSON object, so a non-empty value must end with a
  // comma, as in "otherRegions": {...}, and so on. The default of 1000 calls per second keeps the
  // rate limit out of tests that aren't about it.
  explicit Search(const std::string& settings = "", int callsPerSecond = 1000)
      : service(R"("serversKey": "swordfish", )" + settings, R"({"CURRENT_VERSION": "1.0.0"})", "", callsPerSecond) {
    BeginAnew();
    Answer(other.SignIn());
    Answer(Services::Current().remoteConfiguration->Fetch());
  }
  // The body of a destructor runs before the members are destroyed, so the scenes are removed
  // while the clients, the service and the log still exist.
  ~Search() { Flee(); }
  void Begin() {
    Scenes::Current().Load("PvPInitializeScene");
    Scenes::Current().Frame(0.02);
    Scenes::Current().LoadBeside("PvPBootScene");
  }
  // Words that are already in the log count at once. A test that waits for the same words a second
  // time has to clear the log first.
  bool Reaches(const std::string& words) {
    return RunUntil([&] { return log.Has(words); });
  }
  // Tests also call this halfway to start another search with the same service. It then runs again
  // in the destructor, so it must work when no search is left.
  void Flee() {
    EndNetworkedPlay();
    Scenes::Current().RemoveAll();
  }

  // The order of the members matters: both clients need the address of the service, so they are
  // created after it and destroyed before it, and the log outlives them all.
  log::Recorder log;
  TestService service;
  Online game{std::make_unique<OnlineService>(ServicePlace{service.address, ""}, "ann")};
  OnlineService other{{service.address, ""}, "bob"};
};

// Without a join code, the name takes its place. "Bob's" then has the code "Bob's", which belongs
// to no allocation, so the lobby can be found and joined but its host can't be reached.
void OpenLobby(OnlineService& host, const char* name, const char* map, const std::string& version = MatchVersion(),
               const char* region = "home", const std::string& joinCode = "") {
  const auto entry = [](const std::string& value) { return DataEntry{value, Visibility::Public}; };
  Answer(host.SignIn());
  Answer(host.CreateLobby(name, 2, false, {},
                          {{"GameMap", entry(map)},
                           {"Version", entry(version)},
                           {"RelayJoinCode", entry(joinCode.empty() ? name : joinCode)},
                           {"Region", entry(region)},
                           {"Latency", entry("1")}}));
}

// Another player's device, which joins or hosts a match but sends nothing after its greeting.
struct Stranger {
  Stranger(const Search& search, const char* name) : service({search.service.address, ""}, name), name(name) {
    Answer(service.SignIn());
  }
  ConnectionPayload Payload() const {
    ConnectionPayload payload = ConnectionPayload::OfThisDevice(name);
    payload.playerId = "somebody else";  // a false id, which must be ignored
    return payload;
  }
  // The allocation comes first because the lobby publishes its join code, and the host exists
  // before the lobby does, so whoever finds the lobby can already call.
  void Open() {
    const Allocation allocation = Answer(service.CreateAllocation(2));
    host = HostMatch(service, {allocation});
    OpenLobby(service, name, "PracticeWreckyards", MatchVersion(), "home", allocation.JoinCode);
  }
  // This has to be polled, because the call itself accepts the caller and answers with the record
  // of the match. Once there is a link it stays true until Leave. It dereferences the host, so
  // Open must come first.
  bool IsMet() {
    if (std::optional<Caller> caller = callers.Next(*host, 0)) {
      link = std::move(caller->link);
      link->Send(MatchRecord{Payload(), caller->payload}.Encode(battle::Faction::Reds));
    }
    return link != nullptr;
  }
  // The lobby must already have its join code, since the optional is dereferenced without a check.
  void Join(const Lobby& lobby) {
    Answer(service.JoinLobbyById(lobby.Id, {}));
    link = JoinMatch(service, {Answer(service.JoinAllocation(*lobby.ValueOf("RelayJoinCode")))});
    link->Send(Payload().Encode());
  }
  // Only the connections end here. The service isn't told, so Eve remains a member of a lobby that
  // she has joined.
  void Leave() {
    link.reset();
    host.reset();
  }
  OnlineService service;
  const char* const name;
  Callers callers;
  std::unique_ptr<Host> host;
  std::unique_ptr<Link> link;
};

}  // namespace

TEST(MatchmakingTest, APlayerWhoIsLeftBeforeTheBattleSearchesOn) {
  Search search;
  const Clock& clock = Scenes::Current().GetClock();
  // Each check first runs a frame, so that the scenes go on while the test waits. The comma
  // operator drops the result of the frame and returns the condition.
  const auto reaches = [](const auto& isSo) { return RunUntil([&] { return Scenes::Current().Frame(0.02), isSo(); }); };
  const auto meets = [&](const char* name) {
    return reaches([&] { return search.log.Has(std::string("Opponent sighted: ") + name); });
  };
  const auto isAlone = [] { return !ConnectionManager::Instance()->Record(); };
  Lobby open;
  // Besides answering, this stores the player's own lobby in open for the steps that follow. A
  // lobby without a join code doesn't count yet, because Stranger::Join needs the code.
  const auto isOpen = [&] {
    for (const Lobby& lobby : Answer(search.other.QueryLobbies({16, 1}))) {
      if (lobby.HostId == OnlineService::Current().PlayerId() && lobby.ValueOf("RelayJoinCode"))
        return open = lobby, true;
    }
    return false;
  };
  Stranger eve(search, "Eve"), bob(search, "Bob");
  // Eve's lobby is there before the search begins, so the player joins her as a guest. Later in
  // the test the player is the host.
  eve.Open();
  search.Begin();
  ASSERT_TRUE(reaches([&] { return eve.IsMet(); }) && meets("Eve"));
  eve.Leave();  // before the battle is loaded
  ASSERT_TRUE(reaches(isAlone));
  ASSERT_TRUE(reaches(isOpen));
  eve.Join(open);
  EXPECT_TRUE(reaches([&] { return eve.link->GetState() == Link::State::Left; }))
      << "other players should get their turn before Eve can join again";
  Answer(eve.service.RemovePlayer(open.Id, eve.service.PlayerId()));
  PlayFor(30);
  // The old id is copied into the lambda because isOpen overwrites open. The check runs after
  // isOpen, so it compares the id of the lobby that was just found.
  ASSERT_TRUE(reaches([&, first = open.Id] { return isOpen() && open.Id != first; }));
  eve.Join(open);
  ASSERT_TRUE(reaches([&] { return !isAlone(); })) << "Eve should be accepted when nobody else has come";
  // A stopped clock shows that the battle is being set up, so Eve's second departure comes later
  // in the process than her first.
  ASSERT_TRUE(reaches([&] { return clock.TimeScale() == 0; }));
  eve.Leave();  // while the battle is set up
  ASSERT_TRUE(reaches(isAlone));
  ASSERT_TRUE(reaches(isOpen));
  EXPECT_FALSE(Scenes::Current().IsLoaded("PvPBattleScene"));
  EXPECT_TRUE(reaches([&] { return search.log.Has("heartbeat poing"); })) << "heartbeats should keep the lobby open";
  bob.Join(open);
  EXPECT_TRUE(meets("Bob"));
}

TEST(MatchmakingTest, AWaitingPlayerCanAlwaysBeFound) {
  Search search;
  data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  // Map 1 is OzPenitentiary, as the check of the player's own lobby shows below. The older lobby
  // and the one in an unknown region are for this very arena, so only their version or region can
  // rule them out.
  game.GameMap = 1;
  game.Coins = game.Credits = 100'000;
  // The host of the only suitable lobby is gone.
  OnlineService rich{{search.service.address, ""}, "eve"}, old{{search.service.address, ""}, "old"},
      liar{{search.service.address, ""}, "liar"};
  OpenLobby(search.other, "Bob's", "PracticeWreckyards");
  OpenLobby(rich, "Dearer", "UACArena");
  OpenLobby(old, "Older", "OzPenitentiary", "0.9.0");
  OpenLobby(liar, "Nowhere", "OzPenitentiary", MatchVersion(), "nowhere");
  search.Begin();
  ASSERT_TRUE(search.Reaches("Joined Lobby Bob's"));
  EXPECT_EQ(1, game.GameMap) << "joining a lobby for another arena should not change the player's choice";
  Lobby open;
  // Five frames of 0.02 let 0.1 seconds of play pass between two queries. When no lobby of the
  // player is listed, open keeps its old value, so comparing it with the last id is what tells a
  // new lobby from the one that has ended.
  const auto isFoundAfter = [&](const std::string& last) {
    return RunUntil([&] {
      for (int i = 0; i < 5; ++i) Scenes::Current().Frame(0.02);
      for (const Lobby& lobby : Answer(search.other.QueryLobbies({16, 1}))) {
        if (lobby.HostId == OnlineService::Current().PlayerId()) open = lobby;
      }
      return open.Id != last && open.ValueOf("RelayJoinCode");
    });
  };
  ASSERT_TRUE(isFoundAfter(""));
  EXPECT_TRUE(search.log.Has("Joined Lobby Bob's"));
  EXPECT_FALSE(search.log.Has("Joined Lobby Dearer"));
  EXPECT_FALSE(search.log.Has("Joined Lobby Older"));
  EXPECT_EQ("OzPenitentiary", open.ValueOf("GameMap")) << "the player's own lobby should be for the chosen arena";
  // Simulates a long outage of the service, during which the player's lobby has ended.
  const std::string first = open.Id;
  Answer(OnlineService::Current().DeleteLobby(first));
  EXPECT_TRUE(isFoundAfter(first));
}

// A slow device can't host, so it depends on the lobbies of others.
TEST(MatchmakingTest, ARegionThatWasSlowForAMomentIsTriedAgain) {
  // The second service plays the other region. It comes before the search because its address
  // becomes part of the settings.
  const TestService elsewhere;
  Search search(R"("otherRegions": {"elsewhere": ")" + elsewhere.address + "\"}, ");
  // The device is shared by all tests, so its frequency is put back at the end. The checks in
  // between are EXPECT and not ASSERT, which would return before that.
  const int usual = std::exchange(Device::Current().processorFrequencyInMHz, 1);
  data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  game.MinCPUFreq = 1;
  game.MaxLatency = 2000;  // a busy machine answers late, and a frozen service not at all
  OpenLobby(search.other, "Far off", "PracticeWreckyards", MatchVersion(), "elsewhere");
  // A frozen process still exists but doesn't answer, so the first measurement of the latency
  // fails. The lobby can then be joined only if the region is measured again after SIGCONT.
  elsewhere.process->Freeze();
  search.Begin();
  EXPECT_TRUE(search.Reaches("===>client latency"));
  elsewhere.process->Signal(SIGCONT);
  EXPECT_TRUE(search.Reaches("Joined Lobby Far off"));
  Device::Current().processorFrequencyInMHz = usual;
}

TEST(MatchmakingTest, AShortOutageOfTheServiceEndsNoSearch) {
  Search search;
  search.Begin();
  ASSERT_TRUE(search.Reaches("Created new Lobby"));
  // This ends the process but leaves its database in the folder, so a plain restart brings back
  // the players and lobbies. Only removing online.db makes the service forget them.
  search.service.process.reset();  // before others can join the lobby
  ASSERT_TRUE(search.Reaches("Join with Lobby Loop"));
  search.service.Restart();
  ASSERT_TRUE(search.Reaches("Created relay allocation"));
  search.service.process.reset();
  std::filesystem::remove(search.service.folder + "/online.db");  // it comes back with an empty database
  EXPECT_FALSE(search.log.Has("No match: "));
  // "Created relay allocation" is in the log by now and would satisfy the last wait of this outage
  // at once. The check for "No match: " has to come before the log is emptied.
  search.log.Clear();
  search.service.Restart();
  ASSERT_TRUE(search.Reaches("does not know this player any more"));
  search.service.process.reset();  // before the player has signed in again
  search.log.Clear();
  ASSERT_TRUE(search.Reaches("can't be reached"));
  search.service.Restart();
  EXPECT_TRUE(search.Reaches("Created relay allocation"));
  search.Flee();

  // Such an outage doesn't remove players from the queue for match servers either.
  search.service.SetValues(R"({"PVP_MATCHMAKER": true})");
  Answer(Services::Current().remoteConfiguration->Fetch());
  search.Begin();
  const std::string queue =
      data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().QueueName;
  // The other client acts as a match server that offers free places. One player in the answer
  // means that the searching player was still in the queue, or had entered it again.
  const auto isInQueue = [&] {
    try {
      return Answer(search.other.ApproveBackfill({"swordfish", "first", queue, "127.0.0.1", 7777, 2, 0})).size() == 1;
    } catch (const ServiceError&) {
      return false;  // this player's connection has to be restored first, too
    }
  };
  ASSERT_TRUE(search.Reaches("===> QueueName ---> "));
  search.service.process.reset();
  ASSERT_TRUE(search.Reaches("Reconnecting ("));
  std::filesystem::remove(search.service.folder + "/online.db");
  search.service.Restart();
  EXPECT_TRUE(RunUntil(isInQueue));
  // As if the service had forgotten the player and were away again.
  OnlineService::Current().SignOut();
  search.service.process.reset();
  EXPECT_TRUE(search.Reaches("Player was not signed in"));
  search.service.Restart();
  EXPECT_TRUE(RunUntil(isInQueue));
  EXPECT_FALSE(search.log.Has("No match: "));
}

// As in a school where everybody starts at the same moment and shares one address.
TEST(MatchmakingTest, NeighboursWhoSendTooManyRequestsEndNoSearch) {
  Search search("", 5);
  Answer(OnlineService::Current().SignIn());
  search.Begin();
  ASSERT_TRUE(search.Reaches("===> Started Finding Lobbies"));
  // At 5 calls per second, 600 calls are the allowance of two minutes. Their answers aren't
  // awaited, so they compete with the requests of the search.
  for (int i = 0; i < 600; ++i) search.other.IsReachable(1000);
  EXPECT_TRUE(search.Reaches("Created relay allocation"));
  EXPECT_FALSE(search.log.Has("No match: "));
}

// Others need the join code in a lobby to reach its host. When the service has lost the lobby before it gets the code,
// the host opens another one.
TEST(MatchmakingTest, AHostDoesNotWaitInALobbyThatNobodyCanFind) {
  Search search;
  Answer(OnlineService::Current().SignIn());
  search.Begin();
  ASSERT_TRUE(search.Reaches("server: connection data"));
  // This expires every lobby in the database, so the one that is found at the end must have been
  // opened afterwards.
  search.service.Change("lobbies SET expires = 0");
  ASSERT_TRUE(search.Reaches("Created relay allocation"));
  EXPECT_TRUE(Answer(search.other.QueryLobbies({16, 1})).at(0).ValueOf("RelayJoinCode"));
}

// At first, the device is too slow to host a lobby.
TEST(MatchmakingTest, AWaitingPlayerFollowsTheSwitchBetweenLobbiesAndServers) {
  Search search;
  const auto reaches = [&search](const std::string& words) {
    return RunUntil([&] { return Scenes::Current().Frame(0.05), search.log.Has(words); });
  };
  const int usual = std::exchange(Device::Current().processorFrequencyInMHz, 1);
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().MinCPUFreq = 1;
  search.Begin();
  EXPECT_TRUE(reaches("can't host"));
  // Nothing here fetches the configuration after the change, so the waiting search has to notice
  // the new value by itself. The same holds for the switch back.
  search.service.SetValues(R"({"PVP_MATCHMAKER": true})");
  EXPECT_TRUE(reaches("===> QueueName ---> "));
  // The device becomes fast enough before the switch back to lobbies, since otherwise the search
  // could only look for the lobbies of others.
  Device::Current().processorFrequencyInMHz = usual;
  search.service.SetValues(R"({"PVP_MATCHMAKER": false})");
  EXPECT_TRUE(reaches("Created new Lobby"));
}

TEST(MatchmakingTest, APlayerWhoCannotReachTheServersIsToldSo) {
  Search search;
  search.service.SetValues(R"({"PVP_MATCHMAKER": true})");
  Answer(Services::Current().remoteConfiguration->Fetch());
  search.Begin();
  const std::string queue =
      data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().QueueName;
  const FreePlaces places{"swordfish", "first", queue, "127.0.0.1", OwnPort().number, 2, 0};
  // The place is offered anew after each frame, so every attempt of the search gets an address
  // where no match comes about, until it gives up. Here "No match: " is the expected end, while
  // other tests take it for a failure.
  EXPECT_TRUE(RunUntil([&] {
    Scenes::Current().Frame(0.1);
    Answer(search.other.ApproveBackfill(places));
    return search.log.Has("No match: ");
  }));
}

// Answers may arrive after the objects that requested them are gone.
TEST(MatchmakingTest, ASearchCanBeLeftAtAnyMoment) {
  Search search;
  Scenes::Current().Load("PvPInitializeScene");
  Scenes::Current().Frame(0.02);
  PlayFor(0.1, InputScript("0 key-down Escape\n0 key-up Escape"));  // pressed while the scene was loading
  EXPECT_EQ(nullptr, ConnectionManager::Instance());
  search.Flee();

  search.Begin();
  ASSERT_TRUE(search.Reaches("server: connection data"));
  search.Flee();
  // A hundred answered requests give late answers to the abandoned search time to arrive. If one
  // of them were still handled, the latency of the host would appear in the log.
  for (int i = 0; i < 100; ++i) EXPECT_TRUE(Answer(Services::Current().internet->IsReachable(1000)));
  EXPECT_FALSE(search.log.Has("===>host latency"));

  search.service.SetValues(R"({"PVP_MATCHMAKER": true})");
  Answer(Services::Current().remoteConfiguration->Fetch());
  search.Begin();
  ASSERT_TRUE(search.Reaches("===> QueueName ---> "));
  const std::string queue =
      data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().QueueName;
  const FreePlaces places{"swordfish", "first", queue, "127.0.0.1", 7777, 2, 0};
  // This first makes sure that the player is in the queue. Otherwise the empty answer after the
  // flight would prove nothing.
  EXPECT_TRUE(RunUntil([&] { return Answer(search.other.ApproveBackfill(places)).size() == 1; }));
  search.Flee();
  EXPECT_TRUE(RunUntil([&] { return Answer(search.other.ApproveBackfill(places)).empty(); }, 5000))
      << "no server should wait for a player who has fled";
}

TEST(MatchmakingTest, AFaultBeforeTheBattleLeadsBackToPort) {
  Search search;
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().HasAttemptedTutorial = true;
  const auto reaches = [](const auto& isSo) { return RunUntil([&] { return Scenes::Current().Frame(0.02), isSo(); }); };
  const auto stands = [&](const char* scene) { return reaches([&] { return Scenes::Current().IsLoaded(scene); }); };
  Stranger eve(search, "Eve");
  Scenes::Current().Load("LandingScene");
  ASSERT_TRUE(stands("ScreensScene"));
  // The first round fails while the player is still searching alone, the second when the battle
  // scene is loaded with Eve as the opponent. Each round ends in ScreensScene, where the next one
  // starts.
  for (const bool isMet : {false, true}) {
    if (isMet) eve.Open();
    ISceneNavigator::Current().GoToScene("PvPBootScene", true);
    ASSERT_TRUE(isMet ? reaches([&] { return eve.IsMet(); }) && stands("PvPBattleScene") : stands("PvPBootScene"));
    ISceneNavigator::Current().SceneFailed(std::runtime_error("a fault"));
    ASSERT_TRUE(reaches([] { return !Scenes::Current().FindObject("Matchmaking"); }));
    EXPECT_FALSE(Scenes::Current().FindObject("PvPBootManager")) << "the search should end with its screen";
    ASSERT_TRUE(stands("ScreensScene"));
  }
}

// Players must not be able to claim a rating that makes a victory over them, or by them, count for too much.
TEST(MatchmakingTest, RatingsComeFromTheService) {
  Search search;
  OnlineService& bob = search.other;
  // Reports a finished match that Bob has won, which gives him a rating of 15 at the service. He
  // claims 5000 in his greeting below, and the record must still say 15.
  Answer(bob.ApproveBackfill({.Key = "swordfish", .Played = {bob.PlayerId(), "nobody"}, .Won = bob.PlayerId()}));
  search.Begin();
  ASSERT_TRUE(search.Reaches("Created relay allocation"));
  const Lobby lobby = Answer(bob.QueryLobbies({16, 1})).at(0);
  Answer(bob.JoinLobbyById(lobby.Id, {}));
  Route route;
  // The wait for the relay allocation above matters here: value() throws if the lobby has no join
  // code yet.
  route.relay = Answer(bob.JoinAllocation(lobby.ValueOf("RelayJoinCode").value()));
  const std::unique_ptr<Link> link = JoinMatch(bob, route);
  ConnectionPayload payload = ConnectionPayload::OfThisDevice("Bob");
  payload.playerRating = 5000;
  link->Send(payload.Encode());
  const ConnectionManager& connection = *ConnectionManager::Instance();
  // The record is optional and appears only after the host has dealt with Bob's greeting, so it
  // must be present before the rating is read.
  ASSERT_TRUE(RunUntil([&] { return link->GetState() == Link::State::Open && connection.Record(); }));
  EXPECT_EQ(15, connection.Record()->guest.playerRating);
}

}  // namespace warfleet::network
