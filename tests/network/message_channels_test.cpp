/*
 * Checks the pieces that carry news around a session: channels within a process and across a link,
 * the collection of players, network ids, timed calls and the local copy of a lobby. Listeners
 * record what reaches them, and the tests compare those records, so both missing and repeated
 * messages show. Across a link, a message travels only when the sender's stream is flushed, the
 * way advances and the receiver's stream receives, in that order.
 */
#include "network/meeting/message_channels.h"

#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "engine/objects/scene.h"
#include "network/meeting/local_lobby.h"
#include "network/meeting/networked_message_channel.h"
#include "network/meeting/session_players.h"
#include "network/meeting/update_runner.h"
#include "sandbox/local_link.h"

namespace warfleet::network {

using testing::ElementsAre;

namespace {

struct Listener {
  Handler<const int&> Handle() { return Handler<const int&>::Of<&Listener::Hear>(*this); }
  void Hear(const int& message) {
    heard.push_back(message);
    // Runs in the middle of a Publish, which lets a test change the subscriptions while a message
    // is being handed out.
    if (onMessage) onMessage();
  }
  std::vector<int> heard;
  std::function<void()> onMessage;
};

}  // namespace

TEST(MessageChannelTest, ChangesCountFromTheNextMessageOn) {
  const auto channel = std::make_shared<MessageChannel<int>>();
  Listener first, second, third;
  first.onMessage = [&] {
    // The second listener still hears message 1 although it is removed during it, and the third,
    // added at the same moment, hears nothing before message 2.
    channel->Unsubscribe(second.Handle());
    channel->Subscribe(third.Handle());
  };
  channel->Subscribe(first.Handle());
  DisposableSubscription<int> subscription = channel->Subscribe(second.Handle());
  channel->Publish(1);
  channel->Publish(2);
  EXPECT_THAT(second.heard, ElementsAre(1));
  EXPECT_THAT(third.heard, ElementsAre(2));
  // The second listener was already unsubscribed during message 1, so disposing of its
  // subscription, even twice, must do no harm.
  subscription.Dispose();
  subscription.Dispose();
  channel->Subscribe(second.Handle());
  channel->Unsubscribe(second.Handle());
  channel->Publish(3);
  EXPECT_THAT(second.heard, ElementsAre(1));
  // After this the channel delivers nothing, so 4 reaches nobody.
  channel->Dispose();
  channel->Publish(4);
  EXPECT_THAT(first.heard, ElementsAre(1, 2, 3));
}

TEST(MessageChannelTest, ABufferedChannelTellsNewcomersTheLastMessage) {
  const auto channel = std::make_shared<BufferedMessageChannel<int>>();
  Listener early, late;
  channel->Subscribe(early.Handle());
  // With nothing published yet there is no last message to hand over.
  EXPECT_TRUE(early.heard.empty());
  channel->Publish(5);
  // Subscribing delivers the kept 5 at once, which is why the latecomer ends up with the same list
  // as the early listener.
  channel->Subscribe(late.Handle());
  channel->Publish(6);
  EXPECT_THAT(early.heard, ElementsAre(5, 6));
  EXPECT_THAT(late.heard, ElementsAre(5, 6));
}

// What the host publishes reaches both devices once. A guest can't publish anything.
TEST(NetworkedMessageChannelTest, ReachesTheOtherDevice) {
  // One end of the connection. Members are initialised in the order of their declaration: the
  // stream needs the link, and the channel needs both the scene and the stream. The handler refers
  // to this object, so a Device must stay where it was built.
  struct Device {
    explicit Device(std::unique_ptr<Link> end, bool isHost)
        : link(std::move(end)),
          stream(*link, isHost),
          channel(std::make_shared<NetworkedMessageChannel<ConnectionEventMessage>>(
              stream.Register(scene.AddObject("Match")))) {
      channel->Subscribe(Handler<const ConnectionEventMessage&>::Of<&Device::Hear>(*this));
    }
    void Hear(const ConnectionEventMessage& message) {
      heard.push_back(message.PlayerName + " " + NameOf(message.ConnectStatus));
    }
    Scene scene{"device"};
    std::unique_ptr<Link> link;
    Stream stream;
    std::shared_ptr<NetworkedMessageChannel<ConnectionEventMessage>> channel;
    std::vector<std::string> heard;
  };
  log::Recorder log;
  const auto way = std::make_shared<sandbox::LocalWay>();
  auto [toGuest, toHost] = sandbox::LocalWay::Connect(way);
  Device host(std::move(toGuest), true), guest(std::move(toHost), false);
  host.channel->Publish({ConnectStatus::GenericDisconnect, "Ann"});
  // This must reach neither side, not even the guest's own listener.
  guest.channel->Publish({ConnectStatus::Success, "Zed"});
  // Both streams are flushed, so that a message wrongly queued by the guest would travel too and
  // be noticed.
  for (Device* device : {&host, &guest}) device->stream.Flush();
  way->Advance(1);
  for (Device* device : {&host, &guest}) device->stream.Receive();
  EXPECT_THAT(host.heard, ElementsAre("Ann GenericDisconnect"));
  EXPECT_THAT(guest.heard, ElementsAre("Ann GenericDisconnect"));
}

TEST(SessionPlayersTest, AreFoundByTheirNumbers) {
  PersistentPlayerRuntimeCollection players;
  PersistentPlayer ann{.playerName = "Ann"}, zed{.playerName = "Zed", .playerNetworkId = 1};
  int added = 0;
  const Subscription changes = players.CollectionChanged().Subscribe([&](const auto&) { ++added; });
  // Ann is added twice under the same number. The second time changes nothing and raises no event,
  // hence two changes for three calls.
  for (const PersistentPlayer& player : {ann, zed, ann}) players.Add(player);
  EXPECT_EQ(2, added);
  EXPECT_EQ("Zed", players.TryGetPlayer(1)->playerName);
  EXPECT_FALSE(players.TryGetPlayer(7));
}

TEST(NetworkGuidTest, ComesBackAsItWas) {
  const std::string text = "00112233-4455-6677-8899-aabbccddeeff";
  const std::optional<NetworkGuid> guid = ToNetworkGuid(text);
  ASSERT_TRUE(guid);
  // The first three groups are numbers, placed from the lowest bits up: 00112233, then 4455, then
  // 6677 on top. The last eight bytes are read lowest first, so 88 ends up at the bottom of the
  // second half.
  EXPECT_EQ(0x6677445500112233u, guid->FirstHalf);
  EXPECT_EQ(0xffeeddccbbaa9988u, guid->SecondHalf);
  EXPECT_EQ(text, ToGuid(*guid));
  std::string bytes;
  Writer writer(bytes);
  Put(writer, *guid);
  Reader reader(bytes);
  NetworkGuid read;
  Take(reader, read);
  EXPECT_EQ(*guid, read);
  // In turn: empty, one digit short, the right length with a misplaced hyphen, and an "0x" that a
  // lenient parser of hexadecimal numbers would accept.
  for (const char* wrong : {"", "00112233-4455-6677-8899-aabbccddeef", "0011223344-55-6677-8899-aabbccddeeff",
                            "0x112233-4455-6677-8899-aabbccddeeff"}) {
    EXPECT_FALSE(ToNetworkGuid(wrong)) << wrong;
  }
}

TEST(UpdateRunnerTest, CallsEachAtItsOwnPaceInGameTime) {
  struct Subscriber {
    void Tick(float) { ++ticks; }
    int ticks = 0;
  } slow, quick;
  Scene scene("runner");
  auto& runner = scene.AddObject("UpdateRunner").Add<UpdateRunner>();
  runner.Subscribe(Handler<float>::Of<&Subscriber::Tick>(slow), 3);
  runner.Subscribe(Handler<float>::Of<&Subscriber::Tick>(quick), 0.5f);
  scene.Run(5.9, 0.1);
  // Two calls within 5.9 at a pace of 3 mean that the first doesn't wait for a full period; a
  // third would be due only at about 6.
  EXPECT_EQ(2, slow.ticks);
  // A pace of 0.5 gives about twelve calls. The bound is lower because calls can only fall on
  // steps of 0.1.
  EXPECT_GE(quick.ticks, 10);
  runner.Unsubscribe(Handler<float>::Of<&Subscriber::Tick>(quick));
  const int before = quick.ticks;
  scene.GetClock().SetTimeScale(0);
  scene.Run(10, 0.1);
  EXPECT_EQ(2, slow.ticks) << "nothing should be called while time stands still";
  scene.GetClock().SetTimeScale(1);
  scene.Run(1, 0.1);
  EXPECT_EQ(before, quick.ticks);
}

TEST(LocalLobbyTest, FollowsTheServicesRecord) {
  LocalLobby local;
  int changes = 0;
  const Subscription changed = local.Changed().Subscribe([&] { ++changes; });
  const DataMap ann{{"DisplayName", {"Ann", Visibility::Member}}};
  // User "a" is the host and has a name. User "b" comes without any data, so the name is expected
  // to be empty instead of the lookup failing.
  Lobby record{"id", "CODE", "a lobby", 2, false, false, "a", 0, {{"a", ann}, {"b"}}, {{"Latency", {"40"}}}};
  local.ApplyRemoteData(record);
  EXPECT_TRUE(local.LobbyUsers().at("a")->IsHost());
  EXPECT_EQ("Ann", local.LobbyUsers().at("a")->DisplayName());
  EXPECT_EQ("", local.LobbyUsers().at("b")->DisplayName());
  EXPECT_EQ("40", local.Data().Latency);
  EXPECT_EQ(std::nullopt, local.Data().Region);

  // Users who stay remain the same objects. Users who have left are removed and no longer observed.
  const std::shared_ptr<LocalLobbyUser> known = local.LobbyUsers().at("a"), gone = local.LobbyUsers().at("b");
  record.Players.pop_back();
  // The record now names another host, yet "a" is expected to remain host below: applying a record
  // doesn't take that away from a user who stays.
  record.HostId = "somebody";
  local.ApplyRemoteData(record);
  EXPECT_EQ(known, local.LobbyUsers().at("a"));
  EXPECT_TRUE(known->IsHost());
  // Applying records may have raised changes of its own, so counting starts afresh.
  changes = 0;
  gone->SetDisplayName("Bob");
  EXPECT_EQ(0, changes);
  known->SetDisplayName("Ann");
  EXPECT_EQ(0, changes) << "setting the same name again should not count as a change";
  known->SetDisplayName("Anna");
  EXPECT_EQ(1, changes);
  EXPECT_EQ(static_cast<int>(UserMembers::DisplayName), known->LastChanged());
  const DataMap sent = local.GetDataForOnlineServices();
  EXPECT_EQ(3u, sent.size());
  // A missing join code is still sent, as an entry without a value.
  EXPECT_EQ(std::nullopt, sent.at("RelayJoinCode").Value);
}

}  // namespace warfleet::network
