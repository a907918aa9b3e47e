#include "network/meeting/connection_manager.h"

#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/callers.h"
#include "network/meeting/game_states.h"
#include "network/meeting/matchplay.h"
#include "network/test_service.h"
#include "player.h"

namespace warfleet::network {

using testing::ElementsAre;
using State = ConnectionManager::State;

namespace {

// A host on another device that accepts every caller.
struct OtherDevice {
  explicit OtherDevice(uint16_t port) : host(HostMatch(OnlineService::Current(), {std::nullopt, "127.0.0.1", port})) {}
  void Answer() {
    std::optional<Caller> caller = callers.Next(*host, 0);
    if (!caller) return;
    link = std::move(caller->link);
    MatchRecord record{caller->payload, caller->payload};
    if (lie) lie(record);
    link->Send(refusal.empty() ? record.Encode(battle::Faction::Reds) : "");
    if (!refusal.empty()) link->Close(refusal);
  }
  std::unique_ptr<Host> host;
  Callers callers;
  std::unique_ptr<Link> link;
  std::string refusal;
  std::function<void(MatchRecord&)> lie;
};

struct Menu : GameStateBehaviour {
  GameState ActiveState() const override { return GameState::MatchmakingScreenScene; }
};
struct Arena : GameStateBehaviour {
  GameState ActiveState() const override { return GameState::OnlineArena; }
};
const RegisterComponents<Menu, Arena> registered;

class ConnectionManagerTest : public testing::Test {
 protected:
  ConnectionManagerTest() {
    BeginAnew();
    Scenes::Current().Load("_Match");
    Scenes::Current().Frame(0.02);
    SceneObject& controller = ApplicationController::Instance()->GameObject();
    connection = &controller.GetScene().AddObject("ConnectionManager").Add<ConnectionManager>();
    ApplicationController::Instance()->Services().reconnects->Subscribe(
        Handler<const ReconnectMessage&>::Of<&ConnectionManagerTest::Hear>(*this));
  }
  ~ConnectionManagerTest() override {
    EndNetworkedPlay();
    Scenes::Current().RemoveAll();
  }
  void Hear(const ReconnectMessage& message) { attempts.push_back(message.CurrentAttempt); }
  bool Reaches(State state, double frame = 0.001) {
    return RunUntil([&] {
      Scenes::Current().Frame(frame);
      if (other) other->Answer();
      return connection->GetState() == state;
    });
  }
  log::Recorder log;
  void OtherLeaves() {
    other.reset();
    FinishLinks();  // so that nobody can reach the other device any more
  }
  const OwnPort own;
  const uint16_t port = own.number;
  std::optional<OtherDevice> other;
  ConnectionManager* connection;
  std::vector<int> attempts;
};

}  // namespace

TEST_F(ConnectionManagerTest, TheMenusEndWhatAFaultHasLeftOfAMatch) {
  connection->StartHostIp("Ann", "127.0.0.1", port);
  ASSERT_TRUE(Reaches(State::Hosting));
  Scenes::Current().Make("ScreensScene");
  Scenes::Current().Frame(0.02);
  EXPECT_EQ(nullptr, ApplicationController::Instance());
  EXPECT_EQ(nullptr, ConnectionManager::Instance());
  FinishLinks();
  EXPECT_NO_THROW(other.emplace(port)) << "the port should be free again";
  Scenes::Current().Load("_Match");  // the next match can begin
  Scenes::Current().Frame(0.02);
  EXPECT_NE(nullptr, ApplicationController::Instance());
  EXPECT_FALSE(log.Has("instance is not null"));
}

TEST_F(ConnectionManagerTest, AHostIsToldThatThePortIsTaken) {
  std::string told;
  const Subscription failed = connection->Failed().Subscribe([&told](const std::exception_ptr& reason) {
    try {
      std::rethrow_exception(reason);
    } catch (const Disconnected& disconnected) {
      told = disconnected.reason.Words();
    }
  });
  other.emplace(port);
  connection->StartHostIp("Ann", "127.0.0.1", port);
  EXPECT_TRUE(Reaches(State::Offline));
  EXPECT_EQ(DisconnectReason{ConnectStatus::StartHostFailed}.Words(), told);
}

TEST_F(ConnectionManagerTest, AHostWithoutAServiceWaitsOnWhenTheGuestLeavesBeforeTheBattle) {
  connection->StartHostIp("Ann", "127.0.0.1", port);
  ASSERT_TRUE(Reaches(State::Hosting));
  for (int i = 0; i < 2; ++i) {  // the guest may come again
    const std::unique_ptr<Link> guest = JoinMatch(OnlineService::Current(), {std::nullopt, "127.0.0.1", port});
    guest->Send(ConnectionPayload::OfThisDevice("Zed").Encode());
    EXPECT_TRUE(RunUntil([&] { return guest->GetState() == Link::State::Open && connection->Record().has_value(); }));
    guest->Close("");
    EXPECT_TRUE(RunUntil([&] { return !connection->Record(); }));
    EXPECT_EQ(State::Hosting, connection->GetState());
  }
}

TEST_F(ConnectionManagerTest, AGuestWhoLostTheHostAsksAgain) {
  other.emplace(port);
  connection->StartClientIp("Zed", "127.0.0.1", port);
  connection->Reconnect();
  EXPECT_EQ(State::ClientConnecting, connection->GetState()) << "only a guest who was connected before can reconnect";
  ASSERT_TRUE(Reaches(State::ClientConnected));
  OtherLeaves();
  other.emplace(port);
  connection->Reconnect();
  EXPECT_EQ(State::ClientReconnecting, connection->GetState());
  ASSERT_TRUE(Reaches(State::ClientConnected));
  EXPECT_THAT(attempts, ElementsAre(0, 2));

  attempts.clear();
  OtherLeaves();
  connection->Reconnect();
  ASSERT_TRUE(Reaches(State::Offline, 0.05)) << "should give up when the host is gone";
  EXPECT_THAT(attempts, ElementsAre(0, 1, 2));
}

TEST_F(ConnectionManagerTest, AHostWhoRefusesIsNotAskedAgain) {
  other.emplace(port);
  connection->StartClientIp("Zed", "127.0.0.1", port);
  ASSERT_TRUE(Reaches(State::ClientConnected));
  other->refusal = "ServerFull";
  connection->Reconnect();
  ASSERT_TRUE(Reaches(State::Offline));
  EXPECT_THAT(attempts, ElementsAre(0, 2));
}

// The guest ignores what the host claims about them, and refuses a match that doesn't fit.
TEST_F(ConnectionManagerTest, AHostSpeaksOnlyForTheirOwnSide) {
  data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  game.Coins = game.Credits = 100;
  game.SetBattleWinScore(1200);
  other.emplace(port);
  other->lie = [](MatchRecord& record) {
    record.guest.playerRating = 0;
    record.guest.playerName = "Nobody";
  };
  connection->StartClientIp("Zed", "127.0.0.1", port);
  ASSERT_TRUE(Reaches(State::ClientConnected));
  EXPECT_EQ(1200, connection->Record()->guest.playerRating);
  EXPECT_EQ("Zed", connection->Record()->guest.playerName);

  const std::pair<ConnectStatus, std::function<void(MatchRecord&)>> lies[] = {
      {ConnectStatus::ArenaTooDear,
       [](MatchRecord& record) { record.map = data::Map::UACUltimate; }},  // for 10,000 coins
      {ConnectStatus::ArenaTooDear,
       // The guest could pay for this arena, but chose another.
       [](MatchRecord& record) { record.map = data::Map::UACBattleNight; }},
      {ConnectStatus::IncompatibleBuildType, [](MatchRecord& record) { record.guest.playerHullPrefabName = "Raptor"; }},
      {ConnectStatus::IncompatibleBuildType, [](MatchRecord& record) { record.guest.buildings.pop_back(); }}};
  for (const auto& [reason, lie] : lies) {
    connection->GoOffline();
    other->lie = lie;
    ConnectStatus heard = ConnectStatus::Undefined;
    const Subscription failed = connection->Failed().Subscribe([&](const std::exception_ptr& failure) {
      try {
        std::rethrow_exception(failure);
      } catch (const Disconnected& disconnected) {
        heard = disconnected.reason.Reason;
      }
    });
    connection->StartClientIp("Zed", "127.0.0.1", port);
    EXPECT_TRUE(Reaches(State::Offline));
    EXPECT_EQ(reason, heard);
  }
}

// A friend may give the address with or without a port.
TEST(RouteTest, LeadsToAddressesOfBothKinds) {
  const std::tuple<const char*, const char*, int> places[] = {
      {"", "0.0.0.0", 7777},
      {":80", "0.0.0.0", 80},
      {"192.168.0.2", "192.168.0.2", 7777},
      {"example.org:80", "example.org", 80},
      {"fd00::2", "[fd00::2]", 7777},
      {"fe80::2%eth0", "[fe80::2%eth0]", 7777},
      {"[fd00::2]", "[fd00::2]", 7777},
      {"[fd00::2]:80", "[fd00::2]", 80},
  };
  for (const auto& [place, address, port] : places) {
    const Route route = Route{.address = "0.0.0.0"}.WithPlace(place);
    EXPECT_EQ(std::pair(std::string(address), port), std::pair(route.address, int{route.port})) << place;
  }
}

TEST(GameStateTest, OneIsActiveAtATime) {
  Scene scene("states");
  SceneObject& menu = scene.AddObject("Menu");
  menu.Add<Menu>();
  scene.Run(0.1);
  EXPECT_FALSE(menu.IsRemoved());
  SceneObject& arena = scene.AddObject("Arena");
  arena.Add<Arena>();
  scene.Run(0.1);
  EXPECT_TRUE(menu.IsRemoved());
  EXPECT_FALSE(arena.IsRemoved());
}

TEST(DynamicPrefabsTest, AreComparedInWhateverOrderTheyWereLoaded) {
  DynamicPrefabLoadingUtilities ann, bob;
  EXPECT_EQ(R"({"hashOfDynamicPrefabGUIDs":-1})", ann.GenerateRequestPayload());
  for (const char* name : {"Longbow", "Trident"}) ann.LoadDynamicPrefab(name);
  for (const char* name : {"Trident", "Longbow", "Trident"}) bob.LoadDynamicPrefab(name);
  EXPECT_EQ(ann.HashOfDynamicPrefabGUIDs(), bob.HashOfDynamicPrefabGUIDs());
  EXPECT_EQ(R"({"reason":1,"guids":["Longbow","Trident"]})", bob.GenerateDisconnectionPayload());
  ann.RecordThatClientHasLoadedAllPrefabs(1);
  EXPECT_TRUE(ann.HasClientLoadedPrefab(1, "Trident"));
  EXPECT_FALSE(ann.HasClientLoadedPrefab(2, "Trident"));
  ann.UnloadAndReleasePrefab("Trident");
  EXPECT_NE(ann.HashOfDynamicPrefabGUIDs(), bob.HashOfDynamicPrefabGUIDs());
}

TEST(FixedPlayerNameTest, IsCutBetweenLetters) {
  EXPECT_EQ("Ann", FixedPlayerName("Ann"));
  const std::string letters = "ééééééééééééééé";  // 30 bytes
  EXPECT_EQ(letters.substr(0, 28), FixedPlayerName(letters));
  EXPECT_EQ("Ann Lee", FixedPlayerName("A\nn\xe2\x80\xaen\t \x7fLee"));
}

}  // namespace warfleet::network
