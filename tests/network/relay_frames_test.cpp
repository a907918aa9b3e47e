/*
 * Checks that relayed matches survive nonsensical frames, replaced guests and broken connections,
 * and that a direct link outlasts a long silence. The relay tests with a TestService sign in ann
 * and bob and pass ann's allocation to bob through its join code; HostMatch and JoinMatch then
 * build the two ends, which RunUntil polls. Where a test needs full control of a client, it opens
 * Carry streams itself, through Enter or the bare stub. Where it needs control of the relay,
 * Mumbler takes the service's place and answers from a short script.
 */
#include <gmock/gmock.h>
#include <grpcpp/grpcpp.h>

#include <random>

#include "network/service/relay_link.h"
#include "network/test_service.h"
#include "online/online.grpc.pb.h"

namespace warfleet::network {

// A guest with a modified program sends frames of every kind, in any order, to anybody.
TEST(RelayFramesTest, WhateverAGuestSendsTheOthersPlayOn) {
  TestService service;
  OnlineService ann({service.address, ""}, "ann"), bob({service.address, ""}, "bob");
  Answer(ann.SignIn());
  Answer(bob.SignIn());
  Route route;
  route.relay = Answer(ann.CreateAllocation(8));
  const std::unique_ptr<Host> host = HostMatch(ann, route);
  route.relay = Join(bob, ann, route.relay->JoinCode);
  const std::unique_ptr<Link> guest = JoinMatch(bob, route);
  std::unique_ptr<Link> toGuest;
  ASSERT_TRUE(RunUntil([&] { return (toGuest = host->Accept()) != nullptr; }));

  const std::shared_ptr<grpc::Channel> channel =
      grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials());
  const std::unique_ptr<online::Relay::Stub> stub = online::Relay::NewStub(channel);
  // The fixed seed starts every run with the same choices. Later ones can still shift, because a
  // failed Write or Read ends its loop early and skips some draws.
  std::mt19937 random(7);
  const auto any = [&](int choices) { return static_cast<int>(random() % static_cast<unsigned>(choices)); };
  // Strangers who enter with the right id and key become links of the host, too. They are kept
  // here so that their destructors can't run before the last checks.
  std::vector<std::unique_ptr<Link>> strangers;
  for (int i = 0; i < 150; ++i) {
    grpc::ClientContext context;
    const auto stream = stub->Carry(&context);
    // any(6) yields 0 to 5 and the loop runs down to 0, so a stream sends one to six frames.
    for (int frames = any(6); frames >= 0; --frames) {
      online::Frame frame;
      // Half the frames name a peer: either 0 to 3, which may be a real one, or the largest 64-bit
      // number.
      if (any(2)) frame.set_peer(any(2) ? static_cast<uint64_t>(any(4)) : ~0ull);
      // At an even count, such as 4, any(3) picks one of the three kinds. At an odd one, such as
      // 3, half of the six choices reach the default branch, and the frame has no content except
      // perhaps a peer.
      switch (any(frames % 2 ? 6 : 3)) {
        case 0:
          // Id and key are drawn separately, each right three times in four, so that about 9 of 16
          // such frames have both right and the others fail in different ways.
          frame.mutable_open()->set_allocation_id(any(4) ? route.relay->AllocationId : "nonsense");
          frame.mutable_open()->set_key(any(4) ? route.relay->Key : "");
          break;
        case 1: frame.set_data(std::string(static_cast<size_t>(any(2000)), 'z')); break;
        case 2: frame.mutable_closed()->set_reason(std::string(static_cast<size_t>(any(2000)), 'r')); break;
        default: break;  // empty
      }
      // Write fails once the call has ended, for example because the relay refused it, and then no
      // later frame can get through either.
      if (!stream->Write(frame)) break;
    }
    // Half the streams end in an orderly way and can still be answered; the others break off at
    // once.
    if (any(2)) {
      stream->WritesDone();
    } else {
      context.TryCancel();
    }
    online::Frame answer;
    // The draw comes before the Read, so a stream may leave without looking at its answers.
    while (any(3) && stream->Read(&answer)) {
    }
    context.TryCancel();
    while (std::unique_ptr<Link> stranger = host->Accept()) strangers.push_back(std::move(stranger));
  }
  // This link is older than all the noise, so the message shows that the match itself went on, not
  // that a new one could be made.
  guest->Send("still here");
  std::string heard;
  EXPECT_TRUE(RunUntil([&] { return toGuest->Receive(heard); }));
  EXPECT_EQ("still here", heard);
  EXPECT_EQ(Link::State::Open, host->GetState());
}

// A relay that sends one unreadable frame, and goes on as if nothing had happened.
class Mumbler final : public online::Relay::WithRawCallbackMethod_Carry<online::Relay::Service> {
 public:
  // Atomic, because gRPC's threads count here while the test's thread reads.
  std::atomic<int> visits = 0, returns = 0;

 private:
  // Speaks raw bytes, so that it can send something that isn't a Frame at all. The first frame
  // read sets off two answers: OnReadDone calls OnWriteDone by hand, which sends an open frame,
  // and the end of that write calls it again for the data frame. Reading goes on all the while,
  // but no message is ever confirmed.
  struct Stream final : grpc::ServerBidiReactor<grpc::ByteBuffer, grpc::ByteBuffer> {
    explicit Stream(Mumbler& relay) : relay(relay), visit(++relay.visits) { StartRead(&incoming); }
    void OnReadDone(bool isRead) override {
      // No further frame will come, so the call is finished; OnDone follows later.
      if (!isRead) return Finish(grpc::Status::OK);
      online::Frame hello;
      grpc::ByteBuffer copy = incoming;
      // For any frame without an open part, open() gives the default message, whose returns() is
      // false, so only greetings of returning guests are counted.
      if (grpc::SerializationTraits<online::Frame>::Deserialize(&copy, &hello).ok() && hello.open().returns())
        ++relay.returns;
      // Runs for the first frame only, since OnWriteDone raises said to 1 at once.
      if (said == 0) OnWriteDone(true);
      StartRead(&incoming);
    }
    void OnWriteDone(bool isWritten) override {
      // After the second answer the script is over, and said stays at 2.
      if (!isWritten || said == 2) return;
      online::Frame frame;
      if (++said == 1) frame.mutable_open();
      if (said == 2) {
        frame.set_number(1);
        frame.set_data("clear");
      }
      std::string text = frame.SerializeAsString();
      // Only the first visitor gets the broken bytes. Both have the bit that announces another
      // byte, so no protobuf message can be parsed from them. The second visitor gets the proper
      // frame with "clear".
      if (said == 2 && visit == 1) text = "\xff\xff";
      const grpc::Slice slice(text);
      // The buffer is a member because it must live until gRPC reports the end of the write.
      outgoing = grpc::ByteBuffer(&slice, 1);
      StartWrite(&outgoing);
    }
    // gRPC doesn't touch the reactor after OnDone, so the stream, which nobody else owns, frees
    // itself here.
    void OnDone() override { delete this; }
    Mumbler& relay;
    const int visit;
    int said = 0;
    grpc::ByteBuffer incoming, outgoing;
  };
  grpc::ServerBidiReactor<grpc::ByteBuffer, grpc::ByteBuffer>* Carry(grpc::CallbackServerContext*) override {
    return new Stream(*this);
  }
};

// Puts bob's link on a Mumbler, without a sign-in or a host. The members are destroyed from last
// to first, so the link and bob go before the server, and the server before the relay that it
// calls.
class MumblerTest : public testing::Test {
 protected:
  MumblerTest() {
    int port = 0;
    grpc::ServerBuilder builder;
    builder.AddListeningPort("127.0.0.1:0", grpc::InsecureServerCredentials(), &port);
    builder.RegisterService(&relay);
    server = builder.BuildAndStart();
    // Port 0 lets the system choose, and port is filled in only when the server starts, so the
    // address can't be built earlier.
    const std::string address = "127.0.0.1:" + std::to_string(port);
    bob = std::make_unique<OnlineService>(ServicePlace{address, ""}, "bob");
    Route route;
    route.relay = Allocation{.AllocationId = "match", .Address = address};
    guest = JoinMatch(*bob, route);
  }
  // With a deadline of now, calls that are still open are cancelled. Otherwise Shutdown would wait
  // for a guest who is still connected.
  ~MumblerTest() override { server->Shutdown(std::chrono::system_clock::now()); }

  Mumbler relay;
  std::unique_ptr<grpc::Server> server;
  std::unique_ptr<OnlineService> bob;
  std::unique_ptr<Link> guest;
  std::string heard;
};

TEST_F(MumblerTest, AGuestWhoCannotReadAFrameReconnects) {
  // The first stream can't deliver the word, so it arrives only if the guest opens a second one.
  // That one must say that it returns while the first must not, hence exactly one return.
  EXPECT_TRUE(RunUntil([&] { return guest->Receive(heard); }, 5000)) << guest->Reason();
  EXPECT_EQ("clear", heard);
  EXPECT_EQ(1, relay.returns) << "the relay should be told that a known guest returns";
}

// An opponent must not win by pretending to receive nothing.
TEST_F(MumblerTest, AnOpponentWhoNeverConfirmsMessagesHasLeft) {
  ASSERT_TRUE(RunUntil([&] { return guest->Receive(heard); }, 5000)) << guest->Reason();
  // The comma sends another 10,000 characters in each round before the state is checked, so
  // unconfirmed messages pile up until the link gives up.
  EXPECT_TRUE(
      RunUntil([&] { return (guest->Send(std::string(10'000, 'x')), guest->GetState() != Link::State::Open); }));
  EXPECT_EQ(Link::State::Left, guest->GetState()) << guest->Reason();
}

// Connects to the relay as a guest's device does, up to the relay's first answer.
static auto Enter(online::Relay::Stub& stub, grpc::ClientContext& context, const Allocation& allocation,
                  bool returns = false) {
  // The deadline holds for the whole stream, so a later blocking Read fails after ten seconds at
  // most instead of hanging the test. The context must outlive the returned stream.
  context.set_deadline(std::chrono::system_clock::now() + std::chrono::seconds(10));
  auto stream = stub.Carry(&context);
  online::Frame frame;
  frame.mutable_open()->set_allocation_id(allocation.AllocationId);
  frame.mutable_open()->set_key(allocation.Key);
  frame.mutable_open()->set_place(allocation.ConnectionData);
  frame.mutable_open()->set_returns(returns);
  stream->Write(frame);
  // The result of Write isn't checked, because after a failed one this Read fails, too.
  EXPECT_TRUE(stream->Read(&frame));
  return stream;
}

// If the guest's old connection stayed in the match, the host would wait for two guests.
TEST(RelayFramesTest, AGuestWhoJoinsAgainReplacesTheirOldSelf) {
  TestService service;
  OnlineService ann({service.address, ""}, "ann"), bob({service.address, ""}, "bob");
  Answer(ann.SignIn());
  Answer(bob.SignIn());
  const Allocation hosts = Answer(ann.CreateAllocation(2)), guests = Join(bob, ann, hosts.JoinCode);
  const auto stub = online::Relay::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  grpc::ClientContext first, second, third;
  const auto host = Enter(*stub, first, hosts), before = Enter(*stub, second, guests);
  // The cancellation may reach the relay after the new connection does, so either order has to
  // work.
  second.TryCancel();
  const auto now = Enter(*stub, third, guests);
  online::Frame heard;
  // Skips everything that comes before the closed frame. If none comes, Read fails at the deadline
  // and the next check reports it.
  while (host->Read(&heard) && !heard.has_closed()) {
  }
  EXPECT_TRUE(heard.has_closed());
  EXPECT_EQ(1u, heard.peer());
  for (grpc::ClientContext* const context : {&first, &third}) context->TryCancel();
}

// The host must not take the guest's old and new connections for two players.
TEST(RelayFramesTest, AGuestWhoReconnectsBeforeTheHostLooksIsOnePlayer) {
  TestService service;
  OnlineService ann({service.address, ""}, "ann"), bob({service.address, ""}, "bob");
  Answer(ann.SignIn());
  Answer(bob.SignIn());
  Route route;
  route.relay = Answer(ann.CreateAllocation(2));
  const Allocation guests = Join(bob, ann, route.relay->JoinCode);
  const std::unique_ptr<Host> host = HostMatch(ann, route);
  const auto stub = online::Relay::NewStub(grpc::CreateChannel(service.address, grpc::InsecureChannelCredentials()));
  grpc::ClientContext first, second;
  online::Frame heard;
  const auto before = Enter(*stub, first, guests);
  while (!heard.has_open() && before->Read(&heard)) {  // now the host has been told of the guest
  }
  first.TryCancel();
  const auto now = Enter(*stub, second, guests, true);
  // Takes the frame that follows the relay's first answer, so that the next Read gets the host's
  // message.
  now->Read(&heard);
  std::this_thread::sleep_for(std::chrono::milliseconds(200));  // until the host has been told of that, too
  const std::unique_ptr<Link> link = host->Accept();
  ASSERT_TRUE(link);
  // A second link here would mean that the old and the new connection count as two players.
  EXPECT_FALSE(host->Accept());
  link->Send("ahoy");
  EXPECT_TRUE(now->Read(&heard));
  EXPECT_EQ("ahoy", heard.data());
  second.TryCancel();
}

// While the service is busy, devices hear nothing from it, give up their connections and open new ones.
TEST(RelayFramesTest, AMatchWhoseConnectionsAllBreakAtOnceGoesOn) {
  // This script passes bytes on between the devices and the service, with one thread for each
  // direction. SIGUSR1 closes all current connections but leaves the door open, so devices can
  // connect again at the same address.
  constexpr const char* cable = R"(
import signal, socket, sys, threading
ends = []
def cut(*_):
  while ends: ends.pop().close_both()
class Way:
  def __init__(self, *both):
    self.both = both
    for one, other in both, both[::-1]: threading.Thread(target=self.carry, args=(one, other), daemon=True).start()
  def carry(self, one, other):
    try:
      while data := one.recv(65536): other.sendall(data)
    except OSError: pass
    self.close_both()
  def close_both(self):
    for end in self.both:
      try: end.shutdown(socket.SHUT_RDWR)
      except OSError: pass
signal.signal(signal.SIGUSR1, cut)
door = socket.create_server(('127.0.0.1', 0))
print('cable', door.getsockname()[1], flush=True)
while True: ends.append(Way(door.accept()[0], socket.create_connection(('127.0.0.1', int(sys.argv[1])))))
)";
  TestService service;
  Process way({"python3", "-c", cable, service.address.substr(service.address.rfind(':') + 1)});
  const std::string address = "127.0.0.1:" + way.Hear("cable ");
  OnlineService ann({service.address, ""}, "ann"), bob({service.address, ""}, "bob");
  Answer(ann.SignIn());
  Answer(bob.SignIn());
  Route route;
  route.relay = Answer(ann.CreateAllocation(1));
  const std::string code = route.relay->JoinCode;
  // Only the match runs through the cable. Ann and bob go on calling the service directly, so the
  // cut doesn't touch those calls.
  route.relay->Address = address;
  const std::unique_ptr<Host> host = HostMatch(ann, route);
  route.relay = Join(bob, ann, code);
  route.relay->Address = address;
  const std::unique_ptr<Link> guest = JoinMatch(bob, route);
  std::unique_ptr<Link> toGuest;
  ASSERT_TRUE(RunUntil([&] { return (toGuest = host->Accept()) != nullptr; }));
  const auto bothSay = [&](const std::string& word) {
    guest->Send(word);
    toGuest->Send(word);
    std::string atHost, atGuest;
    return RunUntil([&] {
      // A word that has arrived is not overwritten, since each side stops receiving once it has
      // one.
      if (atHost.empty()) toGuest->Receive(atHost);
      if (atGuest.empty()) guest->Receive(atGuest);
      return atHost == word && atGuest == word;
    });
  };
  EXPECT_TRUE(bothSay("ahoy"));
  way.Signal(SIGUSR1);
  // The signal may take effect only after Signal has returned. Without this wait the next words
  // might still pass through the old connections and prove nothing.
  EXPECT_TRUE(
      RunUntil([&] { return (guest->GetState(), toGuest->GetState(), guest->Attempt() + toGuest->Attempt() > 0); }));
  EXPECT_TRUE(bothSay("still here")) << guest->Reason() << toGuest->Reason();
}

// Two directly connected devices may take as long as they need to load.
TEST(DirectLinkTest, StaysOpenWhileNothingIsSaid) {
  // By then, a host that objects to pings would have hung up.
  constexpr int longestLoadingInMs = 15000;
  OnlineService ann({}, "ann"), bob({}, "bob");
  const OwnPort port;
  const Route route{std::nullopt, "127.0.0.1", port.number};
  const std::unique_ptr<Host> host = HostMatch(ann, route);
  const std::unique_ptr<Link> guest = JoinMatch(bob, route);
  std::unique_ptr<Link> toGuest;
  guest->Send("hello");
  ASSERT_TRUE(RunUntil([&] { return (toGuest = host->Accept()) != nullptr; }));
  toGuest->Send("hello");
  // The condition is the failure here: the test passes only if all 15 seconds go by without it, so
  // a good run always takes that long.
  EXPECT_FALSE(RunUntil([&] { return guest->GetState() != Link::State::Open; }, longestLoadingInMs)) << guest->Reason();
}

}  // namespace warfleet::network
