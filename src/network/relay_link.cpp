/*
 * Carries the messages of a match as frames on one gRPC stream per device, which leads to a relay:
 * the online service's, or one that the host runs itself. Sending puts a frame in the stream's
 * queue, which gRPC's threads empty one write at a time. Arriving frames wait in the stream until
 * the game polls a link or the host; Fetch then moves them on, and on the host's side Table sorts
 * them by peer. The stream's mutex guards what both sides touch, while links and Table have no
 * lock and belong to the polling thread. FinishLinks comes last and waits for the streams to end.
 */
#include "network/relay_link.h"

#include <sys/random.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "network/online_service.h"
#include "network/secure_channel.h"
#include "online/relay.h"

namespace warfleet::network {

namespace {

using online::Frame;

// This device's one stream to the relay. gRPC's threads only fill and empty its queues.
class RelayStream final : public grpc::ClientBidiReactor<Frame, Frame> {
 public:
  enum class Side { Host, Guest };
  static std::shared_ptr<RelayStream> Open(Side side, std::shared_ptr<grpc::Channel> channel, const std::string& allocationId, const std::string& key,
                                           bool waitsForHost = false) {
    const std::shared_ptr<RelayStream> stream(new RelayStream);
    // With this set, gRPC keeps trying to connect; otherwise the call would fail at once if nobody
    // listens yet.
    stream->_context.set_wait_for_ready(waitsForHost);
    stream->_isHeard = side == Side::Host;
    stream->_channel = std::move(channel);
    stream->_stub = online::Relay::NewStub(stream->_channel);
    // The stream owns itself while gRPC may still call it, so dropping the last link doesn't
    // destroy it too early.
    stream->_self = stream;  // until OnDone
    {
      const std::lock_guard lock(s_mutex);
      s_open.push_back(stream.get());
    }
    stream->_stub->async()->Carry(&stream->_context, stream.get());
    // Writes start outside gRPC's callbacks, and without a hold OnDone could come while one is
    // being started. OnReadDone releases it once, when reading ends.
    stream->AddHold();  // for what this side writes
    stream->StartRead(&stream->_reading);
    Frame hello;
    hello.mutable_open()->set_allocation_id(allocationId);
    hello.mutable_open()->set_key(key);
    // The greeting must be the first frame in the queue, since WriteNext lets nothing else pass
    // before the other side is heard. gRPC keeps reads and writes started before StartCall until
    // the call begins.
    stream->Write(std::move(hello));
    stream->StartCall();
    return stream;
  }

  void Write(Frame frame) {
    constexpr size_t mostWaiting = 4 * 1024 * 1024;
    const std::lock_guard lock(_mutex);
    // Frames written after Close or after the end are dropped silently.
    if (_isOver || _isClosing) return;
    _bytesWaiting += frame.data().size();
    _waiting.push_back(std::move(frame));
    WriteNext();
    // Only the data counts, not the rest of the frame. Above 4 MiB the call is cancelled, and the
    // links on this stream learn of it as a lost connection.
    if (_bytesWaiting > mostWaiting) _context.TryCancel();  // nothing gets through any more
  }

  void Close() {
    const std::lock_guard lock(_mutex);
    if (std::exchange(_isClosing, true) || _isOver) return;
    if (!_isHeard) return _context.TryCancel();  // or it would still take a place when the host comes
    // Ends the sending side now if the queue is empty. Otherwise OnWriteDone keeps sending, so a
    // goodbye queued just before still goes out.
    WriteNext();
  }

  // What has arrived since the last time. False: nothing will come any more.
  bool Read(std::vector<Frame>& frames) {
    const std::lock_guard lock(_mutex);
    frames.clear();
    // The caller's emptied vector becomes the next collecting buffer, so its memory is reused.
    frames.swap(_arrived);
    // Read under the same lock as the frames: the last frames can come together with false, so
    // callers must handle them before the end.
    return !_isDone;
  }
  // Written before _isDone is set, so it needs no lock after Read has returned false.
  const grpc::Status& Status() const { return _status; }  // once it is done

  // Closing a relay waits for its guests, the game does not.
  template <class T>
  static void CloseLater(std::unique_ptr<T> relay) {
    // The thread owns the relay and destroys it after the shutdown. Calls still running after one
    // second are cancelled.
    s_closing.emplace_back([relay = std::move(relay)] { relay->server->Shutdown(std::chrono::system_clock::now() + std::chrono::seconds(1)); });
  }

  // Whoever still says goodbye has two seconds for it.
  static void FinishAll() {
    // Destroying a jthread joins it, so this waits until the relays have shut down.
    s_closing.clear();
    constexpr std::chrono::seconds longestGoodbye{2};
    std::unique_lock lock(s_mutex);
    const auto allEnded = [] { return s_open.empty(); };
    if (s_ended.wait_for(lock, longestGoodbye, allEnded)) return;
    // The pointers are valid under s_mutex, because OnDone removes a stream from the list before
    // it lets go of it. Cancelling leads to OnDone, so the wait below needs no limit.
    for (RelayStream* const stream : s_open) stream->_context.TryCancel();
    s_ended.wait(lock, allEnded);
  }

 private:
  void OnReadDone(bool isRead) override {
    const std::lock_guard lock(_mutex);
    if (isRead) {
      // The first frame shows a guest that the other side is there, which releases what has been
      // queued behind the greeting.
      if (!std::exchange(_isHeard, true)) WriteNext();
      _arrived.push_back(std::move(_reading));
      _reading.Clear();
      StartRead(&_reading);
    } else if (!std::exchange(_isOver, true)) {
      RemoveHold();
    }
  }
  void OnWriteDone(bool isWritten) override {
    const std::lock_guard lock(_mutex);
    _isWriting = false;
    // The frame stays at the front during its write, because gRPC reads it there; only now may it
    // go.
    _bytesWaiting -= _waiting.front().data().size();
    _waiting.pop_front();
    if (isWritten) WriteNext();
  }
  void WriteNext() {
    // The caller must hold _mutex. gRPC allows one write at a time, so OnWriteDone calls this
    // again for the next frame.
    if (_isWriting || _isOver) return;
    if (!_waiting.empty() && (_isHeard || _waiting.front().has_open())) {
      _isWriting = true;
      // A deque keeps its elements in place when others are added at the end, so this pointer
      // stays valid while Write goes on queueing.
      StartWrite(&_waiting.front());
    } else if (_waiting.empty() && _isClosing && !std::exchange(_hasSaidAll, true)) {
      StartWritesDone();
    }
  }
  void OnDone(const grpc::Status& status) override {
    // May be the last owner, so it lives until the end of this method, after both locks are
    // released.
    const std::shared_ptr<RelayStream> self = std::move(_self);
    {
      const std::lock_guard lock(_mutex);
      _status = status;
      _isDone = true;
    }
    const std::lock_guard lock(s_mutex);
    std::erase(s_open, this);
    s_ended.notify_all();
  }

  static inline std::mutex s_mutex;
  static inline std::condition_variable s_ended;
  static inline std::vector<RelayStream*> s_open;
  static inline std::vector<std::jthread> s_closing;  // the main thread's own

  std::shared_ptr<grpc::Channel> _channel;
  std::unique_ptr<online::Relay::Stub> _stub;
  grpc::ClientContext _context;
  std::shared_ptr<RelayStream> _self;
  Frame _reading;
  std::mutex _mutex;  // for what follows
  std::deque<Frame> _waiting;  // the first is being written
  size_t _bytesWaiting = 0;
  std::vector<Frame> _arrived;
  bool _isHeard;  // the other side is there; until then it is only greeted
  bool _isWriting = false;
  bool _isClosing = false;
  bool _hasSaidAll = false;
  bool _isOver = false;
  bool _isDone = false;
  grpc::Status _status;
};

// Why a stream has ended that nobody closed.
Link::State StateOf(const grpc::Status& status) {
  // A refusal by the relay counts as Left; anything else, even a regular end, counts as Lost.
  return status.error_code() == grpc::StatusCode::PERMISSION_DENIED ? Link::State::Left : Link::State::Lost;
}
std::string ReasonOf(const grpc::Status& status) { return status.ok() ? "The relay has closed the match." : status.error_message(); }

// One end of the way between two devices. The host has one for each guest, all on the same stream.
class RelayLink : public Link {
 public:
  RelayLink(std::shared_ptr<RelayStream> stream, uint64_t peer) : _stream(std::move(stream)), _peer(peer) {}

  void Send(std::string_view message) override {
    if (_state != State::Open) return;
    if (message.size() > LongestMessage) return End(State::Lost, "A message was too long.");
    Frame frame;
    frame.set_peer(_peer);
    frame.mutable_data()->assign(message);
    _stream->Write(std::move(frame));
  }
  bool Receive(std::string& message) override {
    // Messages are handed out one by one from a batch, and only a used-up batch is replaced. After
    // three arrivals, the fourth call fetches again. The state isn't checked, so messages that
    // came before the end can still be read.
    if (_next == _arrived.size()) {
      _arrived.clear();
      _next = 0;
      Fetch();
    }
    if (_next == _arrived.size()) return false;
    message.swap(_arrived[_next++]);
    return true;
  }
  void Close(std::string_view reason) override {
    if (_state != State::Open) return;
    Frame frame;
    frame.set_peer(_peer);
    // The other side gets at most 256 characters of the reason; this side keeps it whole.
    frame.mutable_closed()->set_reason(std::string(reason.substr(0, 256)));
    _stream->Write(std::move(frame));
    End(State::Closed, std::string(reason));
  }
  State GetState() const override {
    // The end of a link is noticed only when frames are fetched, so a caller that merely polls the
    // state would otherwise never learn of it.
    const_cast<RelayLink&>(*this).Fetch();
    return _state;
  }
  const std::string& Reason() const override { return _reason; }

  void Take(Frame& frame) {
    if (frame.has_data()) {
      _arrived.push_back(std::move(*frame.mutable_data()));
    } else if (frame.has_closed()) {
      End(State::Left, frame.closed().reason());
    }
  }
  void End(State state, const std::string& reason) {
    // The first end wins: a goodbye with its reason isn't overwritten when the stream ends
    // afterwards.
    if (_state != State::Open) return;
    _state = state;
    _reason = reason;
  }

 protected:
  virtual void Fetch() = 0;
  const std::shared_ptr<RelayStream> _stream;

 private:
  const uint64_t _peer;
  std::vector<std::string> _arrived;
  size_t _next = 0;
  State _state = State::Open;
  std::string _reason;
};

class GuestLink final : public RelayLink {
 public:
  GuestLink(std::shared_ptr<RelayStream> stream, bool leadsToHost) : RelayLink(std::move(stream), 0), _leadsToHost(leadsToHost) {}
  ~GuestLink() override {
    Close("The player has left.");
    _stream->Close();
  }

 private:
  void Fetch() override {
    const bool isOpen = _stream->Read(_frames);
    // Frames come before the end of the stream, so that a goodbye among them decides the state.
    for (Frame& frame : _frames) Take(frame);
    if (isOpen) return;
    const std::string reason = ReasonOf(_stream->Status());
    // With nobody between the two devices, the end of the host's program closes the way. Whatever else ends it is no fault of his.
    static constexpr const char* ends[] = {"reset by peer", "Socket closed", "Broken pipe"};
    const bool hasHungUp = std::any_of(std::begin(ends), std::end(ends), [&reason](const char* end) { return reason.find(end) != std::string::npos; });
    // On a direct connection, "Connection reset by peer" contains the first text and gives Left.
    // Through the service's relay, the same text gives Lost.
    End(_leadsToHost && hasHungUp ? State::Left : StateOf(_stream->Status()), reason);
  }
  const bool _leadsToHost;
  std::vector<Frame> _frames;
};

// The host's stream, with the links of all guests on it.
struct Table {
  void Fetch() {
    // Whichever link or host asks first empties the stream for all of them, so each frame is
    // passed on to its own link here.
    const bool isOpen = stream->Read(_frames);
    for (Frame& frame : _frames) {
      if (const auto link = links.find(frame.peer()); link != links.end()) {
        link->second->Take(frame);
      } else if (frame.peer() != 0) {
        Keep(frame);
      }
    }
    if (isOpen || state != Link::State::Open) return;
    state = StateOf(stream->Status());
    reason = ReasonOf(stream->Status());
    for (const auto& [peer, link] : links) link->End(state, reason);
  }

  std::shared_ptr<RelayStream> stream;
  // Not owned: a HostLink enters itself when created and removes itself when destroyed.
  std::map<uint64_t, RelayLink*> links;
  std::map<uint64_t, std::vector<Frame>> newcomers;  // who has no link yet, with what he has sent
  Link::State state = Link::State::Open;
  std::string reason;

 private:
  // Nobody may fill the host's memory while he looks at his match.
  void Keep(Frame& frame) {
    constexpr size_t mostFrames = 32;
    const uint64_t peer = frame.peer();
    std::vector<Frame>& early = newcomers[peer];
    // Frames 1 to 32 are kept; the 33rd discards them all and sends a refusal. A goodbye before
    // that just forgets the newcomer. The result and the peer are stored first, because erasing
    // destroys what early refers to.
    const bool isTooMuch = early.size() == mostFrames;
    if (!isTooMuch && !frame.has_closed()) return early.push_back(std::move(frame));
    newcomers.erase(peer);
    if (!isTooMuch) return;
    Frame refusal;
    refusal.set_peer(peer);
    refusal.mutable_closed()->set_reason("The host does not answer.");
    stream->Write(std::move(refusal));
  }
  std::vector<Frame> _frames;
};

class HostLink final : public RelayLink {
 public:
  // The base class is initialized first, so it still sees the table that is moved afterwards.
  // Sharing the table lets a link outlive its host.
  HostLink(std::shared_ptr<Table> table, uint64_t peer) : RelayLink(table->stream, peer), _table(std::move(table)), _peer(peer) {
    _table->links[_peer] = this;
  }
  ~HostLink() override {
    Close("The host has left.");
    _table->links.erase(_peer);
  }

 private:
  void Fetch() override { _table->Fetch(); }
  const std::shared_ptr<Table> _table;
  const uint64_t _peer;
};

class RelayHost : public Host {
 public:
  explicit RelayHost(std::shared_ptr<RelayStream> stream) { _table->stream = std::move(stream); }
  ~RelayHost() override {
    for (const auto& [peer, link] : _table->links) link->Close("The host has ended the match.");
    // After the goodbyes, as the stream takes no more frames once it is closing.
    _table->stream->Close();
  }

  std::unique_ptr<Link> Accept() override {
    _table->Fetch();
    if (_table->newcomers.empty()) return nullptr;
    // Takes one newcomer per call, the one with the lowest number; null means that nobody is
    // waiting. His early frames go through the new link first, so the game gets them in order.
    auto newcomer = _table->newcomers.extract(_table->newcomers.begin());
    auto link = std::make_unique<HostLink>(_table, newcomer.key());
    for (Frame& frame : newcomer.mapped()) link->Take(frame);
    return link;
  }
  Link::State GetState() const override {
    _table->Fetch();
    return _table->state;
  }
  const std::string& Reason() const override { return _table->reason; }

 private:
  const std::shared_ptr<Table> _table = std::make_shared<Table>();
};

// The relay of a match that needs no service. Everybody who reaches this device may ask to come in.
struct OwnRelay {
  static constexpr const char* match = "direct";

  explicit OwnRelay(const Route& route) {
    int port = 0;
    grpc::ServerBuilder builder;
    builder.AddChannelArgument(GRPC_ARG_ALLOW_REUSEPORT, 0);  // another game's port is taken
    constexpr int second = 1000;
    builder.AddChannelArgument(GRPC_ARG_HTTP2_MIN_RECV_PING_INTERVAL_WITHOUT_DATA_MS, second);  // guests ask often while all is still
    builder.SetMaxReceiveMessageSize(static_cast<int>(2 * Link::LongestMessage));
    // gRPC stores the bound port here and leaves 0 if the address can't be used, which is checked
    // below.
    builder.AddListeningPort(route.address + ":" + std::to_string(route.port), grpc::InsecureServerCredentials(), &port);
    builder.RegisterService(&relay);
    server = builder.BuildAndStart();
    if (!server || port == 0) throw std::runtime_error("cannot listen at " + route.address + ":" + std::to_string(route.port));
    hostKey.resize(16);
    if (::getrandom(hostKey.data(), hostKey.size(), 0) != static_cast<ssize_t>(hostKey.size())) throw std::runtime_error("there are no random numbers");
    relay.Expect(match, {hostKey, "", ConnectionMethodBase::MaxConnectedPlayers});
  }

  // Declared before the server and so destroyed after it, because a gRPC server uses its services
  // until it is gone.
  online::RelayService relay;
  std::unique_ptr<grpc::Server> server;
  std::string hostKey;
};

class DirectHost final : public RelayHost {
 public:
  explicit DirectHost(std::unique_ptr<OwnRelay> relay)
      : RelayHost(RelayStream::Open(RelayStream::Side::Host, relay->server->InProcessChannel({}), OwnRelay::match, relay->hostKey)), _relay(std::move(relay)) {}
  // Runs before the base destructor, which then sends the goodbyes while the relay is shutting
  // down on its own thread.
  ~DirectHost() override { RelayStream::CloseLater(std::move(_relay)); }

 private:
  std::unique_ptr<OwnRelay> _relay;
};

}  // namespace

std::unique_ptr<Host> HostMatch(OnlineService& service, const Route& route) {
  // Throws if this device can't listen. With the service's relay, a failure shows only later, in
  // the host's state.
  if (!route.relay) return std::make_unique<DirectHost>(std::make_unique<OwnRelay>(route));
  return std::make_unique<RelayHost>(RelayStream::Open(RelayStream::Side::Host, service.ChannelTo(route.relay->Address), route.relay->AllocationId, route.relay->Key));
}

std::unique_ptr<Link> JoinMatch(OnlineService& service, const Route& route) {
  if (!route.relay) {
    const std::string address = route.address + ":" + std::to_string(route.port);
    // A guest may call before the host listens, so this stream waits for the connection.
    return std::make_unique<GuestLink>(RelayStream::Open(RelayStream::Side::Guest, OpenPlainChannel(address), OwnRelay::match, "", true), true);
  }
  return std::make_unique<GuestLink>(RelayStream::Open(RelayStream::Side::Guest, service.ChannelTo(route.relay->Address), route.relay->AllocationId, route.relay->Key), false);
}

// Must run on the main thread, like the destruction of direct hosts, because the list of closing
// relays has no lock.
void FinishLinks() { RelayStream::FinishAll(); }

}  // namespace warfleet::network
