// Measures how much load one process of the online service can take. Each device has its own connection and stream, as
// in the game.
#include <benchmark/benchmark.h>
#include <grpcpp/grpcpp.h>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "network/test_service.h"
#include "online/online.grpc.pb.h"

namespace warfleet::online {

namespace {

using Clock = std::chrono::steady_clock;

// Opens a channel whose arguments differ from those of all earlier ones in this process; gRPC
// shares connections between channels with equal arguments. The counter has no lock, so channels
// must be made by one thread at a time.
std::shared_ptr<grpc::Channel> ConnectTo(const std::string& address) {
  static int count = 0;
  grpc::ChannelArguments arguments;
  arguments.SetInt("warfleet.device", ++count);  // otherwise, all devices would share one connection
  return grpc::CreateCustomChannel(address, grpc::InsecureChannelCredentials(), arguments);
}

// One player's device in a match. Sends frames of the usual size, and records the age of each frame that it receives.
class Device final : public grpc::ClientBidiReactor<Frame, Frame> {
 public:
  // Prepares the whole call before StartCall() sets it going. The opening frame is queued first,
  // so it reaches the relay ahead of any frame from SendFrame().
  Device(const std::string& address, const Allocation& place, uint64_t peer)
      : _stub(Relay::NewStub(ConnectTo(address))), _peer(peer) {
    _stub->async()->Carry(&_context, this);
    // SendFrame() starts writes from outside the reactor's callbacks. The hold keeps OnDone() from
    // running while that is still possible; OnReadDone() removes it when reading ends.
    AddHold();
    Frame hello;
    hello.mutable_open()->set_allocation_id(place.allocation_id());
    hello.mutable_open()->set_key(place.key());
    Send(std::move(hello));
    StartRead(&_incoming);
    StartCall();
  }
  // Writes the current time into the first 8 of the 600 bytes. The receiving device subtracts it
  // from its own time, which works because both use the same steady clock on one machine.
  void SendFrame() {
    constexpr size_t usualSize = 600;
    Frame frame;
    frame.set_peer(_peer);
    std::string& data = *frame.mutable_data();
    data.resize(usualSize);
    const int64_t now = Clock::now().time_since_epoch().count();
    std::memcpy(data.data(), &now, sizeof(now));
    Send(std::move(frame));
  }
  // Ends the call and waits for it. Cancelling makes the pending read fail, OnReadDone() then
  // removes the hold, and OnDone() wakes this thread. Needed before the device is destroyed,
  // because gRPC uses the reactor until OnDone().
  void Finish() {
    _context.TryCancel();
    std::unique_lock lock(_mutex);
    _ended.wait(lock, [this] { return _isDone; });
  }
  bool HasPeer() {
    const std::lock_guard lock(_mutex);
    return _hasPeer;
  }

  // Filled by OnReadDone() under the lock. Read it without the lock only after Finish().
  std::vector<float> ages;  // in ms

 private:
  // gRPC allows one write at a time and needs the frame until OnWriteDone(). The front of the
  // queue is therefore the frame being written, and only a frame that enters an empty queue starts
  // a write here. A deque keeps its elements in place when others are added at the end.
  void Send(Frame frame) {
    const std::lock_guard lock(_mutex);
    if (_isOver) return;
    _waiting.push_back(std::move(frame));
    if (_waiting.size() == 1) StartWrite(&_waiting.front());
  }
  void OnWriteDone(bool isWritten) override {
    const std::lock_guard lock(_mutex);
    _waiting.pop_front();
    if (isWritten && !_waiting.empty()) StartWrite(&_waiting.front());
  }
  void OnReadDone(bool isRead) override {
    const std::lock_guard lock(_mutex);
    if (!isRead) {
      // The exchange makes sure that the single hold is removed only once. From here on, Send()
      // drops its frames.
      if (!std::exchange(_isOver, true)) RemoveHold();
      return;
    }
    if (_incoming.has_open()) _hasPeer = true;
    if (_incoming.has_data()) {
      int64_t then;
      // Expects at least 8 bytes of data, as SendFrame() provides. Copying avoids a misaligned
      // read.
      std::memcpy(&then, _incoming.data().data(), sizeof(then));
      // Nanoseconds become milliseconds: a difference of 2,500,000 is an age of 2.5.
      ages.push_back(static_cast<float>(Clock::now().time_since_epoch().count() - then) / 1e6f);
    }
    StartRead(&_incoming);
  }
  void OnDone(const grpc::Status&) override {
    const std::lock_guard lock(_mutex);
    _isDone = true;
    // Notifies under the lock, so that Finish() can't return and let the device be destroyed
    // before this call is over.
    _ended.notify_all();
  }

  std::unique_ptr<Relay::Stub> _stub;
  const uint64_t _peer;
  grpc::ClientContext _context;
  Frame _incoming;
  std::mutex _mutex;
  std::condition_variable _ended;
  std::deque<Frame> _waiting;
  bool _hasPeer = false, _isOver = false, _isDone = false;
};

// A player who makes blocking calls.
struct Caller {
  explicit Caller(const std::string& address) : channel(ConnectTo(address)) {
    static std::atomic<int> count = 0;
    // The process id keeps keys apart between forked processes, which inherit the same count. The
    // count does so within a process. The result is padded or cut to exactly 32 characters.
    key = std::to_string(::getpid()) + " " + std::to_string(++count) + " " +
          std::to_string(Clock::now().time_since_epoch().count());
    key.resize(32, 'k');
    SignInRequest request;
    request.set_key(key);
    Player player;
    grpc::ClientContext context;
    const grpc::Status status = Players::NewStub(channel)->SignIn(&context, request, &player);
    if (!status.ok()) throw std::runtime_error(status.error_message());
  }
  // Must be repeated for each call, because a client context serves only one. The suffix "-bin"
  // tells gRPC that the value may be binary.
  void Authorise(grpc::ClientContext& context) const { context.AddMetadata("key-bin", key); }
  std::shared_ptr<grpc::Channel> channel;
  std::string key;
};

// The beginning of a longer list of settings, hence the comma at the end. All simulated players
// share one address, so limits per address have to be far above their number.
constexpr const char* manyAllowed = R"("connectionsPerAddress": 100000, "lobbiesPerAddress": 100000, )";

constexpr int framesPerSecond = 30, seconds = 5;

// Reserves places for both sides of a match at the relay, and connects them.
void Connect(const std::string& address, const Caller& caller, std::vector<std::unique_ptr<Device>>& devices) {
  // The order matters: the host's allocation yields the join code, the lobby publishes it, and
  // only then can the guest join. One caller plays both sides.
  const std::unique_ptr<Allocations::Stub> allocations = Allocations::NewStub(caller.channel);
  AllocationRequest request;
  request.set_connections(2);
  Allocation host, guest;
  grpc::ClientContext hosts, guests;
  caller.Authorise(hosts);
  caller.Authorise(guests);
  if (!allocations->Create(&hosts, request, &host).ok()) throw std::runtime_error("no place at the relay");
  request.set_join_code(host.join_code());

  LobbyChange lobby;  // guests can only join from a lobby that contains the join code
  lobby.set_name("match");
  lobby.set_max_players(2);
  (*lobby.mutable_data())["RelayJoinCode"].set_value(host.join_code());
  Lobby opened;
  grpc::ClientContext opening;
  caller.Authorise(opening);
  if (!Lobbies::NewStub(caller.channel)->Create(&opening, lobby, &opened).ok()) throw std::runtime_error("no lobby");

  if (!allocations->Join(&guests, request, &guest).ok()) throw std::runtime_error("no place for a guest");
  // Each device addresses the other one: the host sends to peer 1, the guest to peer 0.
  devices.push_back(std::make_unique<Device>(address, host, 1));
  devices.push_back(std::make_unique<Device>(address, guest, 0));
}

// Plays both sides of several matches, beginning at the given time. Returns the ages of the frames that arrived, in ms.
std::vector<float> Play(const std::string& address, int matches, Clock::time_point begin) {
  // Turns off absl's search for lock cycles, which would add its own cost to the measured ages in
  // builds that have it.
  absl::SetMutexDeadlockDetectionMode(absl::OnDeadlockCycle::kIgnore);
  const Caller caller(address);
  std::vector<std::unique_ptr<Device>> devices;
  for (int i = 0; i < matches; ++i) Connect(address, caller, devices);
  // No frame is sent until both sides of all matches are connected, since a missing peer would
  // count as lost frames. This has no time limit. If it lasts beyond the beginning, the overdue
  // frames are sent in a burst.
  for (const auto& device : devices) {
    while (!device->HasPeer()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  // Spreads the frames evenly over time, because the clocks of real players are independent.
  for (int frame = 0; frame < framesPerSecond * seconds; ++frame) {
    for (size_t i = 0; i < devices.size(); ++i) {
      // With 100 devices, device 50 has a share of 0.5, so its frame 3 is due (3 + 0.5) / 30 s =
      // 117 ms after the beginning.
      const double share = static_cast<double>(i) / static_cast<double>(devices.size());
      const std::chrono::duration<double> due((frame + share) / framesPerSecond);
      std::this_thread::sleep_until(begin + std::chrono::duration_cast<Clock::duration>(due));
      devices[i]->SendFrame();
    }
  }
  // Gives the last frames time to arrive before Finish() cancels the calls.
  std::this_thread::sleep_for(std::chrono::milliseconds(500));

  std::vector<float> ages;
  for (const auto& device : devices) {
    device->Finish();
    ages.insert(ages.end(), device->ages.begin(), device->ages.end());
  }
  return ages;
}

// Plays matches in a process of their own. Returns a stream of the ages of all frames.
FILE* PlayInProcess(const std::string& address, int matches, Clock::time_point begin) {
  // The child writes raw floats into the pipe and the parent reads them. The parent closes its
  // writing end before the next fork; otherwise, it or a later child would keep the pipe open, and
  // the reader would not see the end.
  int ends[2];
  if (::pipe(ends) != 0) throw std::runtime_error("no pipe");
  if (::fork() == 0) {
    const std::vector<float> ages = Play(address, matches, begin);
    FILE* const out = ::fdopen(ends[1], "w");
    std::fwrite(ages.data(), sizeof(float), ages.size(), out);
    // _exit() doesn't flush streams, so ages still in the buffer would be lost without this.
    std::fflush(out);
    ::_exit(0);
  }
  ::close(ends[1]);
  return ::fdopen(ends[0], "r");
}

// Sends 30 frames per second for each player through one process of the service. The simulated players run in several
// processes, because a single one would delay its own frames.
void MatchesThroughTheRelay(benchmark::State& state) {
  constexpr int maxProcesses = 4;
  // One match runs in one process, 200 run as 50 in each of four. The number of matches must be
  // divisible by the number of processes, or the rest is never played but counted as lost.
  const int matches = static_cast<int>(state.range(0)), processes = std::min(maxProcesses, matches);
  network::TestService service(manyAllowed, "{}", "", 1000000);
  for (auto _ : state) {
    // All processes share this beginning. The two seconds are for signing in and connecting.
    const Clock::time_point begin = Clock::now() + std::chrono::seconds(2);
    std::vector<FILE*> results;
    for (int i = 0; i < processes; ++i) results.push_back(PlayInProcess(service.address, matches / processes, begin));

    std::vector<float> ages;
    // Children write only after their last frame, so one that waits here for its pipe to be read
    // doesn't distort the ages.
    for (FILE* const result : results) {
      for (float age; std::fread(&age, sizeof(age), 1, result) == 1;) ages.push_back(age);
      std::fclose(result);
      ::wait(nullptr);
    }
    std::sort(ages.begin(), ages.end());
    const auto share = [&](double part) {
      // Takes the age at this rank, rounded down: for 1000 ages, 0.99 * 999 = 989.01 gives index
      // 989.
      return ages.empty() ? 0.0 : ages[static_cast<size_t>(part * static_cast<double>(ages.size() - 1))];
    };
    state.counters["ms_50%"] = share(0.5);
    state.counters["ms_99%"] = share(0.99);
    // Both sides of 200 matches send 2 * 200 * 30 * 5 = 60,000 frames.
    state.counters["lost"] = 2.0 * matches * framesPerSecond * seconds - static_cast<double>(ages.size());
  }
}
BENCHMARK(MatchesThroughTheRelay)
    ->Arg(1)
    ->Arg(200)
    ->Iterations(1)
    ->Repetitions(3)
    ->Unit(benchmark::kSecond)
    ->UseRealTime();

// Searches for an opponent among fifty open lobbies.
void LobbyQueries(benchmark::State& state) {
  constexpr int lobbies = 50, queriesEach = 100;
  network::TestService service(manyAllowed, "{}", "", 1000000);
  std::vector<std::unique_ptr<Caller>> hosts, seekers;
  for (int i = 0; i < lobbies; ++i) {
    hosts.push_back(std::make_unique<Caller>(service.address));
    grpc::ClientContext context;
    hosts.back()->Authorise(context);
    LobbyChange change;
    change.set_name("lobby");
    change.set_max_players(2);
    for (const char* const key : {"GameMap", "Score", "RelayJoinCode", "Region", "Latency"})
      (*change.mutable_data())[key].set_value(std::to_string(i));
    Lobby lobby;
    if (!Lobbies::NewStub(hosts.back()->channel)->Create(&context, change, &lobby).ok())
      throw std::runtime_error("no lobby");
  }
  // Signs in before the timing, so that the loop measures queries over open connections.
  for (int i = 0; i < state.range(0); ++i) seekers.push_back(std::make_unique<Caller>(service.address));
  int64_t queries = 0;
  for (auto _ : state) {
    std::vector<std::jthread> threads;
    for (const auto& seeker : seekers) {
      threads.emplace_back([&seeker] {
        const std::unique_ptr<Lobbies::Stub> stub = Lobbies::NewStub(seeker->channel);
        LobbyQuery query;
        query.set_count(16);
        query.set_available_slots(1);
        query.add_orders();
        query.add_orders()->set_index(N1);
        query.add_orders()->set_index(N2);
        for (int i = 0; i < queriesEach; ++i) {
          grpc::ClientContext context;
          seeker->Authorise(context);
          LobbyList found;
          // Fifty lobbies are open, so a full page of 16 is expected. Stopping here keeps failed
          // queries from passing as fast ones.
          if (!stub->Query(&context, query, &found).ok() || found.lobbies_size() != 16) std::abort();
        }
      });
    }
    // Destroying the threads joins them, so that the pass includes all their queries.
    threads.clear();
    queries += state.range(0) * queriesEach;
  }
  state.SetItemsProcessed(queries);
}
BENCHMARK(LobbyQueries)->Arg(1)->Arg(16)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

}  // namespace warfleet::online
