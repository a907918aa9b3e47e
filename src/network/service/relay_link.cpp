#include "network/service/relay_link.h"

#include "engine/ui/texts.h"
#include "network/service/online_service.h"
#include "network/service/own_relay.h"
#include "network/service/secure_channel.h"
#include "network/service/way.h"

namespace warfleet::network {

namespace {

using Time = Way::Time;

// One end of the way between two devices. The host has one for each guest, all on the same way. What has been said is
// kept until the other side has heard it, and said again after the way was broken.
class RelayLink : public Link {
 public:
  explicit RelayLink(std::shared_ptr<Way> way) : _way(std::move(way)) {}

  void Send(std::string_view message) override {
    if (_state != State::Open) return;
    if (message.size() > LongestMessage) return Leave(State::Lost, "A message was too long.");
    _bytesUnheard += message.size();
    if (_bytesUnheard > online::MostBytesUnheard) {
      // While the way carries all this, every device says what it has heard: whoever doesn't has left.
      return Leave(_awaySince ? State::Lost : State::Left, "The other device does not listen.");
    }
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
  std::string Player() const override { return _player; }
  int Attempt() const override {
    if (!_awaySince || _state != State::Open) return 0;
    return std::min(MostAttempts,
                    1 + static_cast<int>(MostAttempts * (Time::now() - *_awaySince) / Way::LongestSearch));
  }
  std::optional<Ratings> GetRatings() const override { return _ratings; }

  void Take(Frame& frame) {
    if (frame.has_open()) {
      _isThere = _isMet = true;
      _awaySince.reset();
      if (!_ratings && frame.open().has_rating()) _ratings = {frame.open().own_rating(), frame.open().rating()};
      _player = frame.open().player();
      if (!std::exchange(_mustRepeat, true)) return;  // it has been waiting in the stream
      _isRepeating = true;
      _repeated = 0;
    } else if (frame.has_closed()) {
      // Whoever had given this side up meanwhile has not been beaten by it.
      End(_isHeard ? State::Left : State::Lost, texts::WithoutMarks(frame.closed().reason()));  // terminals obey some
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
    constexpr double perSecond = 0.75 * online::MostBytesPerSecond, atOnce = 0.5 * online::MostBytesAtOnce;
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
    frame.mutable_closed()->set_reason(std::string(online::CutReason(reason)));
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
    if (!_isRepeating || !_isThere) return;
    for (const Frame& frame : _unheard) {
      if (frame.number() <= _repeated) continue;
      const double size = static_cast<double>(std::max(online::LeastBytesCounted, frame.data().size()));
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
  std::optional<Ratings> _ratings;  // as both were when they met
  std::deque<Frame> _unheard;
  size_t _bytesUnheard = 0, _bytesUntold = 0;
  uint64_t _lastSent = 0, _lastHeard = 0;
  std::vector<std::string> _arrived;
  size_t _next = 0;
  State _state = State::Open;
  std::string _reason, _player;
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
    // With nobody but a server's proxy between the two devices, the end of the host's program closes the way; the last
    // of these is how a proxy says so. Whatever else ends it is no fault of his.
    static constexpr const char* ends[] = {"reset by peer", "Socket closed", "Broken pipe",
                                           "RST_STREAM with error code 2"};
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
    std::erase_if(newcomers, [&frame](const auto& other) {       // he is back by a new way
      return frame.open().returns() && !other.second.place.empty() && other.second.place == frame.open().place();
    });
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

class DirectHost final : public RelayHost {
 public:
  explicit DirectHost(std::unique_ptr<OwnRelay> relay)
      : RelayHost(std::make_shared<Way>(
            RelayStream::Open(RelayStream::Side::Host, relay->HostsChannel(), relay->HostsHello()))),
        _relay(std::move(relay)) {}
  ~DirectHost() override { OwnRelay::CloseLater(std::move(_relay)); }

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
          RelayStream::Open(RelayStream::Side::Guest, OpenPlainChannel(address), OwnRelay::GuestsHello(), true)),
      true);
}

void FinishLinks() {
  OwnRelay::FinishAll();
  RelayStream::FinishAll();
}

}  // namespace warfleet::network
