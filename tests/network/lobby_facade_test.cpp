/*
 * Tests a lobby facade against a test service, with one or two players in the same process. Each
 * player signs in, opens or joins a lobby through the facade, and the tests then ask the service
 * itself what has arrived there. Requests are tasks that RunUntil waits for, while tracking a
 * lobby also needs the player's scene to be run. The last test needs no lobby and checks how a
 * connection payload is written and read.
 */
#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "network/meeting/application_controller.h"
#include "network/test_service.h"

namespace warfleet::network {

namespace {

// The services that a player's game uses to meet others, without the game's scenes.
struct Player {
  // The order matters: the services need `online` and the runner, the player's id exists only
  // after signing in, and the lobby finds its users by that id, so the user is added last.
  Player(const TestService& service, const std::string& profile) : online(ServicePlace{service.address, ""}, profile) {
    runner = &scene.AddObject("UpdateRunner").Add<UpdateRunner>();
    services.emplace(online, *runner);
    Answer(online.SignIn());
    services->localUser->SetID(online.PlayerId());
    services->localUser->SetDisplayName(profile);
    services->localLobby->AddUser(services->localUser);
  }
  LobbyServiceFacade& Lobbies() { return services->lobbies; }
  // Creates a public lobby for two and makes this player its host. The local lobby takes over the
  // result, so its LobbyID can be read afterwards.
  void Open(const DataMap& data = {}) {
    const std::optional<Lobby> created = Result(
        Lobbies().TryCreateLobbyAsync("a lobby", 2, false, services->localUser->GetDataForOnlineServices(), data));
    services->localUser->SetIsHost(true);
    Lobbies().SetRemoteLobby(*created);
  }
  // Enters the lobby without beginning to track it, so later changes don't reach this player by
  // themselves.
  void Join(const std::string& lobbyId) { Lobbies().SetRemoteLobby(*Result(Lobbies().TryJoinLobbyAsync(lobbyId))); }

  template <class T>
  static T Result(Task<T> task) {
    EXPECT_TRUE(RunUntil([&] { return task.IsDone(); }));
    return task.await_resume();
  }

  // Declared first and so destroyed last: the runner lives in the scene, and the services refer to
  // both the runner and `online`.
  Scene scene{"player"};
  OnlineService online;
  UpdateRunner* runner;
  std::optional<MatchServices> services;
};

class LobbyFacadeTest : public testing::Test {
 protected:
  // One service serves all tests of the suite, so lobbies are told apart by their ids.
  static void SetUpTestSuite() { service = std::make_unique<TestService>(); }
  static void TearDownTestSuite() { service.reset(); }
  static std::unique_ptr<TestService> service;
  log::Recorder log;
};
std::unique_ptr<TestService> LobbyFacadeTest::service;

}  // namespace

TEST_F(LobbyFacadeTest, AHostsChangesReachTheServiceAndKeepItsOtherValues) {
  Player ann(*service, "ann"), bob(*service, "bob");
  ann.Open({{"GameMap", {"UACArena", Visibility::Public, DataIndex::S1}}});
  const std::string id = ann.services->localLobby->LobbyID();
  ann.Lobbies().BeginTracking();
  // Changes only the local lobby. Tracking has to notice it and send it on while Ann's scene runs.
  ann.services->localLobby->SetRelayJoinCode("CODE");
  // Asks through Bob's connection, so that Ann's local copy can't pass for what the service holds.
  const auto atService = [&] { return Answer(bob.online.GetLobby(id)); };
  EXPECT_TRUE(RunUntil([&] {
    ann.scene.Run(0.1);
    return atService().ValueOf("RelayJoinCode") == "CODE";
  }));
  // Set when the lobby was created and not sent again by the test, so it shows that the update
  // left other values alone.
  EXPECT_EQ("UACArena", atService().ValueOf("GameMap"));

  bob.Join(id);
  EXPECT_TRUE(RunUntil([&] {
    ann.scene.Run(0.1);
    return ann.services->localLobby->PlayerCount() == 2;
  })) << "polling the lobby should add the guest";
  EXPECT_EQ("bob", ann.services->localLobby->LobbyUsers().at(bob.online.PlayerId())->DisplayName());
  EXPECT_TRUE(bob.services->localLobby->LobbyUsers().at(ann.online.PlayerId())->IsHost());
  Player::Result(ann.Lobbies().LockLobby());
  EXPECT_TRUE(atService().IsPrivate);

  // When the host leaves, the lobby ends for everybody, and the host is left alone in an empty local one.
  Player::Result(ann.Lobbies().EndTracking());
  EXPECT_EQ(ServiceError::LobbyNotFound, ReasonOf(bob.online.GetLobby(id)));
  EXPECT_EQ("", ann.services->localLobby->LobbyID());
  EXPECT_EQ(1, ann.services->localLobby->PlayerCount());
  EXPECT_FALSE(ann.services->localUser->IsHost());
  Player::Result(bob.Lobbies().EndTracking());
}

TEST_F(LobbyFacadeTest, EndingNetworkedPlayLeavesTheLobby) {
  Player ann(*service, "ann"), bob(*service, "bob");
  ann.Open();
  const std::string id = ann.services->localLobby->LobbyID();
  bob.Join(id);
  // Destroys the services without EndTracking, so leaving must follow from their end alone.
  // `online` lives on outside them.
  bob.services.reset();
  EXPECT_TRUE(RunUntil([&] { return Answer(ann.online.GetLobby(id)).Players.size() == 1; }));
  ann.services.reset();
  // Ann is the host, so the whole lobby goes and not just her place in it.
  EXPECT_TRUE(RunUntil([&] { return ReasonOf(ann.online.GetLobby(id)) == ServiceError::LobbyNotFound; }));
}

TEST_F(LobbyFacadeTest, NobodyStaysInALobbyWithoutComingToTheMatch) {
  Player ann(*service, "ann"), bob(*service, "bob");
  ann.Open();
  const std::string id = ann.services->localLobby->LobbyID();
  const auto members = [&] { return Answer(bob.online.GetLobby(id)).Players.size(); };
  Player::Result(bob.online.GiveBack(bob.online.JoinLobbyById(id, {})));  // Bob fled while joining
  EXPECT_TRUE(RunUntil([&] { return members() == 1; }));

  ann.Lobbies().BeginTracking();
  // Bob becomes a member but never connects to a match, and nothing below removes him by name.
  bob.Join(id);
  EXPECT_EQ(2u, members());
  EXPECT_TRUE(RunUntil([&] {
    ann.scene.Run(0.1);
    // The current scene is advanced besides Ann's own, as her scene's time alone doesn't move it.
    Scenes::Current().Frame(0.1);
    return members() == 1;
  }));
  Player::Result(bob.Lobbies().EndTracking());
  Player::Result(ann.Lobbies().EndTracking());
}

TEST_F(LobbyFacadeTest, RefusalsAreReturnedAndNotThrown) {
  Player ann(*service, "ann");
  EXPECT_FALSE(Player::Result(ann.Lobbies().TryJoinLobbyAsync("")));
  EXPECT_TRUE(log.Has("Join Lobby hit the rate limit."));
  EXPECT_FALSE(Player::Result(ann.Lobbies().TryJoinLobbyAsync("no such lobby")));
  EXPECT_FALSE(Player::Result(ann.Lobbies().TryCreateLobbyAsync("", 2, false, {}, {})));
  EXPECT_TRUE(log.Has("A lobby's name has 1 to 128 bytes."));
  // Ann has no lobby at this point, so these calls must finish without one and without throwing.
  Player::Result(ann.Lobbies().UpdateLobbyDataAsync({}));
  Player::Result(ann.Lobbies().LockLobby());
  Player::Result(ann.Lobbies().DeleteLobbyAsync("x"));
  EXPECT_TRUE(log.Has("Only the host can delete a lobby."));
}

TEST_F(LobbyFacadeTest, OnlyAValidPayloadIsDecoded) {
  ConnectionPayload payload;
  payload.playerName = "Ann \"the Anchor\"";
  // This is 2^53 + 1, the first whole number that a double can't hold. Read by way of a double, it
  // would come back as 9007199254740992.
  payload.playerScore = 9007199254740993;
  // A sum of powers of two, so it is exact as a float and can be compared with == after the round
  // trip.
  payload.playerRating = 17.25f;
  const std::string text = payload.Encode();
  // The map and the bodykit weren't set above, so this also pins their defaults, 0 and -1, and the
  // order of the fields.
  EXPECT_NE(std::string::npos, text.find(R"("playerGameMap":0,"playerRating":17.25,"playerBodykit":-1)")) << text;
  const std::optional<ConnectionPayload> read = ConnectionPayload::Decode(text);
  ASSERT_TRUE(read);
  EXPECT_EQ(payload.playerName, read->playerName);
  EXPECT_EQ(payload.playerScore, read->playerScore);
  EXPECT_EQ(17.25f, read->playerRating);
  // Covers empty text, JSON that is no object, an unfinished object, a field of the wrong type,
  // and a number too large for a double. The 100000 open brackets would exhaust the stack of a
  // parser that recurses without a limit, and the last text is well formed but far too long.
  for (const std::string& wrong : {std::string(), std::string("7"), std::string("[]"), std::string("{"),
                                   std::string(R"({"playerName":5})"), std::string(R"({"playerRating":1e999})"),
                                   std::string(100000, '['), R"({"playerName":")" + std::string(20000, 'a') + "\"}"}) {
    EXPECT_FALSE(ConnectionPayload::Decode(wrong)) << wrong.substr(0, 40);
  }
}

}  // namespace warfleet::network
