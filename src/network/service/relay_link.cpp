#include "network/service/relay_link.h"

#include <sys/random.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "network/service/online_service.h"
#include "network/service/secure_channel.h"
#include "online/relay.h"

namespace warfleet::network {

namespace {

using online::Frame;

// This device's one stream to the relay. gRPC's threads only fill and empty its queues.
class RelayStream final : public grpc::ClientBidiReactor<Frame, Frame> {
 public:
  enum class Side { Host, Guest };
  static std::shared_ptr<RelayStream> Open(Side side, std::shared_ptr<grpc::Channel> channel, Frame::Open open,
                                           bool waitsForHost = false) {
    ForgetDone();
    const std::shared_ptr<RelayStream> stream(new RelayStream);
    stream->_context.set_wait_for_ready(waitsForHost);
    stream->_isMet = side == Side::Host;
    stream->_channel = std::move(channel);
    stream->_stub = online::Relay::NewStub(stream->_channel);
    stream->_self = stream;  // until OnDone
    {
      const std::lock_guard lock(s_mutex);
      s_open.push_back(stream.get());
    }
    stream->_stub->async()->Carry(&stream->_context, stream.get());
    stream->AddHold();  // for what this side writes
    stream->StartRead(&stream->_reading);
    Frame hello;
    *hello.mutable_open() = std::move(open);
    stream->Write(std::move(hello));
    stream->StartCall();
    return stream;
  }

  void Write(Frame frame) {
    constexpr size_t mostWaiting = 4 * 1024 * 1024;
    const std::lock_guard lock(_mutex);
    if (_isOver || _isClosing) return;
    _bytesWaiting += frame.data().size();
    _waiting.push_back(std::move(frame));
    WriteNext();
    if (_bytesWaiting > mostWaiting) _context.TryCancel();  // nothing gets through any more
  }

  void Close() {
    const std::lock_guard lock(_mutex);
    if (std::exchange(_isClosing, true) || _isOver) return;
    if (!_isMet) return _context.TryCancel();  // or it would still take a place when the host comes
    WriteNext();
  }
  void Cancel() { _context.TryCancel(); }

  bool IsIn() {
    const std::lock_guard lock(_mutex);
    return _isIn;
  }
  // What has arrived since the last time. False: nothing will come any more.
  bool Read(std::vector<Frame>& frames) {
    const std::lock_guard lock(_mutex);
    frames.clear();
    frames.swap(_arrived);
    return !_isDone;
  }
  const grpc::Status& Status() const { return _status; }  // once it is done

  // Closing a relay waits for its guests, the game does not.
  template <class T>
  static void CloseLater(std::unique_ptr<T> relay) {
    s_closing.emplace_back([relay = std::move(relay)] {
      relay->server->Shutdown(std::chrono::system_clock::now() + std::chrono::seconds(1));
    });
  }

  // Whoever still says goodbye has two seconds for it.
  static void FinishAll() {
    s_closing.clear();
    constexpr std::chrono::seconds longestGoodbye{2};
    std::unique_lock lock(s_mutex);
    const auto allEnded = [] { return s_open.empty(); };
    if (!s_ended.wait_for(lock, longestGoodbye, allEnded)) {
      for (RelayStream* const stream : s_open) stream->_context.TryCancel();
      s_ended.wait(lock, allEnded);
    }
    lock.unlock();
    ForgetDone();
  }

 private:
  void OnReadDone(bool isRead) override {
    const std::lock_guard lock(_mutex);
    if (isRead) {
      _isIn = true;
      if (_reading.has_open() && !std::exchange(_isMet, true)) WriteNext();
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
    _bytesWaiting -= _waiting.front().data().size();
    _waiting.pop_front();
    if (isWritten) WriteNext();
  }
  void WriteNext() {
    if (_isWriting || _isOver) return;
    if (!_waiting.empty() && (_isMet || _waiting.front().has_open())) {
      _isWriting = true;
      StartWrite(&_waiting.front());
    } else if (_waiting.empty() && _isClosing && !std::exchange(_hasSaidAll, true)) {
      StartWritesDone();
    }
  }
  void OnDone(const grpc::Status& status) override {
    {
      const std::lock_guard lock(_mutex);
      _status = status;
      _isDone = true;
    }
    const std::lock_guard lock(s_mutex);
    std::erase(s_open, this);
    s_done.push_back(std::move(_self));
    s_ended.notify_all();
  }

  // The last to hold a channel of one's own must not be gRPC's thread: it would take away the queue that it is working
  // on.
  static void ForgetDone() {
    std::vector<std::shared_ptr<RelayStream>> done;
    const std::lock_guard lock(s_mutex);
    done.swap(s_done);
  }

  static inline std::mutex s_mutex;
  static inline std::condition_variable s_ended;
  static inline std::vector<std::shared_ptr<RelayStream>> s_done;
  static inline std::vector<RelayStream*> s_open;
  static inline std::vector<std::jthread> s_closing;  // the main thread's own

  std::shared_ptr<grpc::Channel> _channel;
  std::unique_ptr<online::Relay::Stub> _stub;
  grpc::ClientContext _context;
  std::shared_ptr<RelayStream> _self;
  Frame _reading;
  std::mutex _mutex;           // for what follows
  std::deque<Frame> _waiting;  // the first is being written
  size_t _bytesWaiting = 0;
  std::vector<Frame> _arrived;
  bool _isIn = false;  // the relay has answered
  bool _isMet;         // the other side is there; until then it is only greeted
  bool _isWriting = false;
  bool _isClosing = false;
  bool _hasSaidAll = false;
  bool _isOver = false;
  bool _isDone = false;
  grpc::Status _status;
};

using Time = std::chrono::steady_clock;

// A device's way to its relay. When the relay has gone, its match is looked for at all processes of the service, until
// one has it.
class Way {
 public:
  // Between two devices and nobody else: when it ends, so does the match.
  explicit Way(std::shared_ptr<RelayStream> stream) : _stream(std::move(stream)) {}
  Way(RelayStream::Side side, OnlineService& service, const Allocation& allocation)
      : _side(side), _service(&service), _addresses{allocation.Address} {
    for (const std::string& other : allocation.Others) _addresses.push_back(other);
    _open.set_allocation_id(allocation.AllocationId);
    _open.set_key(allocation.Key);
    if (side == RelayStream::Side::Guest) _open.set_place(allocation.ConnectionData);
    _stream = RelayStream::Open(side, service.ChannelTo(allocation.Address), _open);
  }
  ~Way() { Close(); }
  Way(const Way&) = delete;
  void Close() {
    if (_stream) _stream->Close();
    if (_state == Link::State::Open) End(Link::State::Closed, "");
  }

  enum class News {
    None,
    Broken,  // nobody is there until he is introduced again
    Over,
  };
  // What has arrived since the last time, before those news.
  News Read(std::vector<Frame>& frames) {
    frames.clear();
    if (_state != Link::State::Open) return News::Over;
    const Time::time_point now = Time::now();
    if (_brokenSince && now - *_brokenSince > LongestSearch) {
      if (_stream) Leave(now);  // or it would still take the place
      return End(Link::State::Lost, _reason);
    }
    if (!_stream) {
      if (now >= _nextTry) Try(now);
      return News::None;
    }
    const bool isOpen = _stream->Read(frames), isIn = _stream->IsIn();
    if (isIn) Arrive();
    _hasMet |= std::any_of(frames.begin(), frames.end(), [](const Frame& frame) { return frame.has_open(); });
    if (isOpen) {
      constexpr std::chrono::seconds longestTry{3};
      if (isIn) {
        _brokenSince.reset();
      } else if (_brokenSince && now - _lastTry > longestTry) {
        Leave(now);
      }
      return News::None;
    }
    const grpc::Status status = _stream->Status();
    if (!_service) return End(StateOf(status), ReasonOf(status));
    switch (status.error_code()) {
      case grpc::StatusCode::OK:
      case grpc::StatusCode::PERMISSION_DENIED:
      case grpc::StatusCode::RESOURCE_EXHAUSTED:
        return End(_wasIn ? Link::State::Lost : StateOf(status), ReasonOf(status));
      case grpc::StatusCode::FAILED_PRECONDITION: Follow(status.error_details()); break;
      default: break;
    }
    _reason = ReasonOf(status);
    Leave(now);
    if (_brokenSince && !isIn) return News::None;
    _brokenSince = now;
    return News::Broken;
  }
  void Write(Frame frame) {
    if (_stream) _stream->Write(std::move(frame));
  }
  Link::State GetState() const { return _state; }
  const std::string& Reason() const { return _reason; }

  static constexpr std::chrono::seconds LongestSearch{20};

 private:
  // Why a stream has ended that nobody closed.
  static Link::State StateOf(const grpc::Status& status) {
    return status.error_code() == grpc::StatusCode::PERMISSION_DENIED ? Link::State::Left : Link::State::Lost;
  }
  static std::string ReasonOf(const grpc::Status& status) {
    return status.ok() ? "The relay has closed the match." : status.error_message();
  }

  News End(Link::State state, std::string reason) {
    _state = state;
    _reason = std::move(reason);
    return News::Over;
  }
  void Leave(Time::time_point now) {
    constexpr std::chrono::milliseconds pause{250};
    _stream->Cancel();
    _stream.reset();
    _nextTry = now + pause;
  }
  void Arrive() {
    _wasIn = true;
    _tries = 0;
    if (!_tried.empty()) Follow(std::exchange(_tried, {}));
  }
  // The first address is where the match was last known to be.
  void Follow(const std::string& address) {
    if (address == _addresses.front()) return;  // from where its host still has to fetch it
    std::erase(_addresses, address);
    _addresses.insert(_addresses.begin(), address);
    _tries = 0;
  }
  void Try(Time::time_point now) {
    _tried = _addresses[_tries++ % _addresses.size()];
    const std::shared_ptr<grpc::Channel> channel = _service->ChannelTo(_tried);
    grpc::experimental::ChannelResetConnectionBackoff(channel.get());
    _open.set_returns(_hasMet || _side == RelayStream::Side::Host);
    _open.set_gone(_addresses.front());
    _stream = RelayStream::Open(_side, channel, _open);
    _lastTry = now;
  }

  const RelayStream::Side _side = RelayStream::Side::Guest;
  OnlineService* const _service = nullptr;
  std::vector<std::string> _addresses;
  Frame::Open _open;
  std::shared_ptr<RelayStream> _stream;  // none between two attempts
  bool _wasIn = false;                   // the relay has let this device in
  bool _hasMet = false;                  // the other side knows it
  size_t _tries = 0;
  std::string _tried;  // whoever answers there has the match
  std::optional<Time::time_point> _brokenSince;
  Time::time_point _lastTry, _nextTry;
  Link::State _state = Link::State::Open;
  std::string _reason;
};

// One end of the way between two devices. The host has one for each guest, all on the same way. What has been said is
// kept until the other side has heard it, and said again after the way was broken.
class RelayLink : public Link {
 public:
  explicit RelayLink(std::shared_ptr<Way> way) : _way(std::move(way)) {}

  void Send(std::string_view message) override {
    constexpr size_t mostUnheard = 4 * 1024 * 1024;
    if (_state != State::Open) return;
    if (message.size() > LongestMessage) return Leave(State::Lost, "A message was too long.");
    _bytesUnheard += message.size();
    if (_bytesUnheard > mostUnheard) return Leave(State::Lost, "The other device does not listen.");
    Frame& frame = _unheard.emplace_back();
    frame.set_number(++_lastSent);
    frame.mutable_data()->assign(message);
    if (_isThere && !_isRepeating) Write(frame);
  }
  bool Receive(std::string& message) override {
    if (_next == _arrived.size()) {
      _arrived.clear();
      _next = 0;
      Fetch();
    }
    if (_next == _arrived.size()) return false;
    message.swap(_arrived[_next++]);
    return true;
  }
  void Close(std::string_view reason) override { Leave(State::Closed, reason); }
  State GetState() const override {
    const_cast<RelayLink&>(*this).Fetch();
    return _state;
  }
  const std::string& Reason() const override { return _reason; }
  int Attempt() const override {
    if (!_awaySince || _state != State::Open) return 0;
    return std::min(MostAttempts,
                    1 + static_cast<int>(MostAttempts * (Time::now() - *_awaySince) / Way::LongestSearch));
  }

  void Take(Frame& frame) {
    if (frame.has_open()) {
      _isThere = _isMet = true;
      _awaySince.reset();
      if (!std::exchange(_mustRepeat, true)) return;  // it has been waiting in the stream
      _isRepeating = true;
      _repeated = 0;
    } else if (frame.has_closed()) {
      // Whoever had given this side up meanwhile has not been beaten by it.
      End(_isHeard ? State::Left : State::Lost, frame.closed().reason());
    } else if (frame.has_data()) {
      while (!_unheard.empty() && _unheard.front().number() <= frame.heard()) {
        _bytesUnheard -= _unheard.front().data().size();
        _unheard.pop_front();
      }
      Hear(frame);
    }
  }
  // The way is broken: the other side is not there until it is introduced again.
  void Miss() {
    _isThere = false;
    _mustRepeat = true;
    if (!_isMet) return;
    _isHeard = false;
    if (!_awaySince) _awaySince = Time::now();
  }
  void End(State state, const std::string& reason) {
    if (_state != State::Open) return;
    _state = state;
    _reason = reason;
  }
  bool IsOpen() const { return _state == State::Open; }

 protected:
  virtual void Fetch() = 0;
  virtual uint64_t Peer() const = 0;  // as the relay calls him
  // Once a frame.
  void Tend() {
    constexpr double perSecond = 192 * 1024, atOnce = 256 * 1024;  // less than relays take for a flood
    const Time::time_point now = Time::now();
    _allowance = std::min(
        atOnce, _allowance + perSecond * std::chrono::duration<double>(now - std::exchange(_lastTended, now)).count());
    Repeat(_allowance);
    if (_awaySince && Time::now() - *_awaySince > Way::LongestSearch)
      Leave(State::Lost, "The other device has not come back.");
  }
  const std::shared_ptr<Way> _way;

 private:
  // And tells the other side.
  void Leave(State state, std::string_view reason) {
    if (_state != State::Open) return;
    Repeat(std::numeric_limits<double>::infinity());
    Frame frame;
    frame.mutable_closed()->set_reason(std::string(reason.substr(0, 256)));
    Write(std::move(frame));
    End(state, std::string(reason));
  }
  void Write(Frame frame) {
    frame.set_peer(Peer());
    frame.set_heard(_lastHeard);
    _bytesUntold = 0;
    _way->Write(std::move(frame));
  }
  // What the other side may not have heard is said again, as much as is allowed. What is new waits for its turn.
  void Repeat(double allowance) {
    constexpr size_t leastCounted = 256;
    if (!_isRepeating || !_isThere) return;
    for (const Frame& frame : _unheard) {
      if (frame.number() <= _repeated) continue;
      const double size = static_cast<double>(std::max(leastCounted, frame.data().size()));
      if (size > allowance) return;
      allowance -= size;
      _allowance -= size;
      _repeated = frame.number();
      Write(frame);
    }
    _isRepeating = false;
  }
  // What was said twice, or comes before what was lost, is left out: that is on its way.
  void Hear(Frame& frame) {
    constexpr size_t mostUntold = 64 * 1024, leastCounted = 1024;
    if (frame.number() != _lastHeard + 1) return;
    ++_lastHeard;
    _isHeard = true;
    _bytesUntold += std::max(leastCounted, frame.data().size());
    _arrived.push_back(std::move(*frame.mutable_data()));
    if (_bytesUntold < mostUntold) return;
    Frame answer;
    answer.mutable_data();
    Write(std::move(answer));
  }

  bool _isMet = false;
  bool _isThere = true;  // or the stream waits for him
  bool _mustRepeat = false;
  bool _isRepeating = false;
  uint64_t _repeated = 0;  // up to this message
  double _allowance = 0;
  Time::time_point _lastTended;
  bool _isHeard = true;  // also since the way was broken
  std::optional<Time::time_point> _awaySince;
  std::deque<Frame> _unheard;
  size_t _bytesUnheard = 0, _bytesUntold = 0;
  uint64_t _lastSent = 0, _lastHeard = 0;
  std::vector<std::string> _arrived;
  size_t _next = 0;
  State _state = State::Open;
  std::string _reason;
};

class GuestLink final : public RelayLink {
 public:
  GuestLink(std::shared_ptr<Way> way, bool leadsToHost) : RelayLink(std::move(way)), _leadsToHost(leadsToHost) {}
  ~GuestLink() override { Close("The player has left."); }

 private:
  void Fetch() override {
    if (!IsOpen()) return;
    const Way::News news = _way->Read(_frames);
    for (Frame& frame : _frames) Take(frame);
    if (news == Way::News::Broken) Miss();
    Tend();
    if (news != Way::News::Over) return;
    // With nobody between the two devices, the end of the host's program closes the way. Whatever else ends it is no
    // fault of his.
    static constexpr const char* ends[] = {"reset by peer", "Socket closed", "Broken pipe"};
    const std::string& reason = _way->Reason();
    const bool hasHungUp = std::any_of(std::begin(ends), std::end(ends),
                                       [&reason](const char* end) { return reason.find(end) != std::string::npos; });
    End(_leadsToHost && hasHungUp ? State::Left : _way->GetState(), reason);
  }
  uint64_t Peer() const override { return 0; }
  const bool _leadsToHost;
  std::vector<Frame> _frames;
};

// The host's way, with the links of all guests on it.
struct Table {
  struct Newcomer {
    std::string place;
    std::vector<Frame> frames;  // what he has sent
  };
  struct Seat {
    RelayLink* link;
    uint64_t peer;      // 0 while its guest is away: others may come by his number
    std::string place;  // by which he is known again
  };

  void Fetch() {
    const Way::News news = way->Read(_frames);
    for (Frame& frame : _frames) {
      if (frame.peer() == 0) continue;
      const auto seat = std::find_if(seats.begin(), seats.end(), [&frame](const Seat& other) {
        return other.peer == frame.peer() ||
               (frame.open().returns() && !other.place.empty() && other.place == frame.open().place());
      });
      if (seat == seats.end()) {
        Keep(frame);
      } else if (!seat->link->IsOpen()) {
        if (frame.has_open()) Refuse(frame.peer(), wentOn);
      } else {
        seat->peer = frame.peer();
        seat->link->Take(frame);
      }
    }
    if (news == Way::News::Broken) {
      newcomers.clear();  // they have to come anew
      for (Seat& seat : seats) {
        seat.peer = 0;
        seat.link->Miss();
      }
    }
    if (news != Way::News::Over) return;
    for (const Seat& seat : seats) seat.link->End(way->GetState(), way->Reason());
  }
  uint64_t PeerOf(const RelayLink& link) const {
    const auto seat =
        std::find_if(seats.begin(), seats.end(), [&link](const Seat& other) { return other.link == &link; });
    return seat == seats.end() ? 0 : seat->peer;
  }

  std::shared_ptr<Way> way;
  std::vector<Seat> seats;
  std::map<uint64_t, Newcomer> newcomers;  // who have no link yet
  std::set<std::string> known;             // the places of all who ever had one

 private:
  static constexpr const char* wentOn = "The match has gone on without you.";
  // Nobody may fill the host's memory while he looks at his match.
  void Keep(Frame& frame) {
    constexpr size_t mostFrames = 32;
    const uint64_t peer = frame.peer();
    if (frame.has_open() && frame.open().returns() && known.contains(frame.open().place())) return Refuse(peer, wentOn);
    if (!frame.has_open() && !newcomers.contains(peer)) return;  // he was sent away
    Newcomer& newcomer = newcomers[peer];
    if (frame.has_open()) newcomer.place = frame.open().place();
    const bool isTooMuch = newcomer.frames.size() == mostFrames;
    if (!isTooMuch && !frame.has_closed()) return newcomer.frames.push_back(std::move(frame));
    newcomers.erase(peer);
    if (isTooMuch) Refuse(peer, "The host does not answer.");
  }
  void Refuse(uint64_t peer, const char* reason) {
    Frame refusal;
    refusal.set_peer(peer);
    refusal.mutable_closed()->set_reason(reason);
    way->Write(std::move(refusal));
  }
  std::vector<Frame> _frames;
};

class HostLink final : public RelayLink {
 public:
  HostLink(std::shared_ptr<Table> table, uint64_t peer, std::string place)
      : RelayLink(table->way), _table(std::move(table)) {
    _table->known.insert(place);
    _table->seats.push_back({this, peer, std::move(place)});
  }
  ~HostLink() override {
    Close("The host has left.");
    std::erase_if(_table->seats, [this](const Table::Seat& seat) { return seat.link == this; });
  }

 private:
  void Fetch() override {
    _table->Fetch();
    Tend();
  }
  uint64_t Peer() const override { return _table->PeerOf(*this); }
  const std::shared_ptr<Table> _table;
};

class RelayHost : public Host {
 public:
  explicit RelayHost(std::shared_ptr<Way> way) { _table->way = std::move(way); }
  ~RelayHost() override {
    for (const Table::Seat& seat : _table->seats) seat.link->Close("The host has ended the match.");
    _table->way->Close();
  }

  std::unique_ptr<Link> Accept() override {
    _table->Fetch();
    if (_table->newcomers.empty()) return nullptr;
    auto newcomer = _table->newcomers.extract(_table->newcomers.begin());
    auto link = std::make_unique<HostLink>(_table, newcomer.key(), newcomer.mapped().place);
    for (Frame& frame : newcomer.mapped().frames) link->Take(frame);
    return link;
  }
  Link::State GetState() const override {
    _table->Fetch();
    return _table->way->GetState();
  }
  const std::string& Reason() const override { return _table->way->Reason(); }

 private:
  const std::shared_ptr<Table> _table = std::make_shared<Table>();
};

// The relay of a match that needs no service. Everybody who reaches this device may ask to come in.
struct OwnRelay final : online::IGuestList {
  explicit OwnRelay(const Route& route) {
    int port = 0;
    grpc::ServerBuilder builder;
    builder.AddChannelArgument(GRPC_ARG_ALLOW_REUSEPORT, 0);  // another game's port is taken
    constexpr int second = 1000;
    builder.AddChannelArgument(GRPC_ARG_HTTP2_MIN_RECV_PING_INTERVAL_WITHOUT_DATA_MS,
                               second);  // guests ask often while all is still
    builder.SetMaxReceiveMessageSize(static_cast<int>(2 * Link::LongestMessage));
    builder.AddListeningPort(route.address + ":" + std::to_string(route.port), grpc::InsecureServerCredentials(),
                             &port);
    builder.RegisterService(&relay);
    server = builder.BuildAndStart();
    if (!server || port == 0)
      throw std::runtime_error("cannot listen at " + route.address + ":" + std::to_string(route.port));
  }
  Entry Find(const Frame::Open& who, const std::string&) override {
    if (who.allocation_id() != match) return {};
    constexpr int mostCallers = 16;  // the host decides who of them may play
    if (who.key() == hostKey) return {Role::Host, mostCallers, {}};
    return {who.key().empty() ? Role::Guest : Role::None, mostCallers, {}};
  }
  void Remove(const std::string&) override {}

  static constexpr const char* match = "direct";
  static Frame::Open Hello(const std::string& key) {
    Frame::Open open;
    open.set_allocation_id(match);
    open.set_key(key);
    return open;
  }
  static std::string RandomKey() {
    std::string key(16, '\0');
    if (::getrandom(key.data(), key.size(), 0) != static_cast<ssize_t>(key.size()))
      throw std::runtime_error("there are no random numbers");
    return key;
  }

  const std::string hostKey = RandomKey();
  online::RelayService relay{*this};
  std::unique_ptr<grpc::Server> server;
};
class DirectHost final : public RelayHost {
 public:
  explicit DirectHost(std::unique_ptr<OwnRelay> relay)
      : RelayHost(std::make_shared<Way>(RelayStream::Open(RelayStream::Side::Host, relay->server->InProcessChannel({}),
                                                          OwnRelay::Hello(relay->hostKey)))),
        _relay(std::move(relay)) {}
  ~DirectHost() override { RelayStream::CloseLater(std::move(_relay)); }

 private:
  std::unique_ptr<OwnRelay> _relay;
};

}  // namespace

std::unique_ptr<Host> HostMatch(OnlineService& service, const Route& route) {
  if (!route.relay) return std::make_unique<DirectHost>(std::make_unique<OwnRelay>(route));
  return std::make_unique<RelayHost>(std::make_shared<Way>(RelayStream::Side::Host, service, *route.relay));
}

std::unique_ptr<Link> JoinMatch(OnlineService& service, const Route& route) {
  if (route.relay)
    return std::make_unique<GuestLink>(std::make_shared<Way>(RelayStream::Side::Guest, service, *route.relay), false);
  const std::string address = route.address + ":" + std::to_string(route.port);
  return std::make_unique<GuestLink>(
      std::make_shared<Way>(
          RelayStream::Open(RelayStream::Side::Guest, OpenPlainChannel(address), OwnRelay::Hello(""), true)),
      true);
}

void FinishLinks() { RelayStream::FinishAll(); }

}  // namespace warfleet::network
