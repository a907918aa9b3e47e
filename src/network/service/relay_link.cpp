#include "network/service/relay_link.h"

#include "engine/ui/texts.h"
#include "network/service/online_service.h"
#include "network/service/own_relay.h"
#include "network/service/secure_channel.h"
#include "network/service/way.h"

namespace warfleet::network {

namespace {

using Time = Way::Time;

// One end of the connection between two devices. The host has a link for each guest, all on the same Way. Sent messages
// are kept until the other side acknowledges them, and are resent after the connection was broken.
class RelayLink : public Link {
 public:
  explicit RelayLink(std::shared_ptr<Way> way) : _way(std::move(way)) {}

  void Send(std::string_view message) override {
    if (_state != State::Open) return;
    if (message.size() > MaxMessageBytes) return Leave(State::Lost, "A message was too long.");
    _bytesUnacknowledged += message.size();
    if (_bytesUnacknowledged > online::MaxBytesUnacknowledged) {
      // If the connection works but the other device acknowledges nothing, its player has left.
      const bool isConnected = !_awaySince;
      return Leave(isConnected ? State::Left : State::Lost, "A device has stopped acknowledging messages.");
    }
    Frame& frame = _unacknowledged.emplace_back();
    frame.set_number(++_lastSent);
    frame.mutable_data()->assign(message);
    if (_isThere && !_isRepeating) Write(frame);  // otherwise, Repeat() sends it later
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
    const Time::duration away = Time::now() - *_awaySince;
    return std::min(MaxAttempts, 1 + static_cast<int>(MaxAttempts * away / Way::LongestSearch));
  }
  std::optional<Ratings> GetRatings() const override { return _ratings; }

  void Handle(Frame& frame) {
    if (frame.has_open()) {
      Meet(frame.open());
    } else if (frame.has_closed()) {
      HandleClosed(frame.closed().reason());
    } else if (frame.has_data()) {
      ForgetAcknowledged(frame.heard());
      AcceptMessage(frame);
    }
  }
  // Called when the connection is broken. The other side counts as absent until the relay introduces it again.
  void HandleBreak() {
    _isThere = false;
    _repeatsAtMeeting = true;
    if (!_hasMet) return;
    _hasHeardSinceBreak = false;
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
  virtual uint64_t Peer() const = 0;  // the number that the relay uses for the other side
  // Called on every Fetch(). Resends messages, and gives up if the other side stays away too long.
  void RepeatOrGiveUp() {
    // The number of bytes that may be resent grows with time. It stays well below the limits of the relay, which
    // disconnects devices that exceed them.
    constexpr double bytesPerSecond = 0.75 * online::MaxBytesPerSecond, maxBytes = 0.5 * online::MaxBytesAtOnce;
    const Time::time_point now = Time::now();
    const double elapsedInS = std::chrono::duration<double>(now - _lastTended).count();
    _lastTended = now;
    _repeatableBytes = std::min(maxBytes, _repeatableBytes + bytesPerSecond * elapsedInS);
    Repeat();
    if (_awaySince && now - *_awaySince > Way::LongestSearch) Leave(State::Lost, "A device did not reconnect in time.");
  }
  const std::shared_ptr<Way> _way;

 private:
  // The other side has closed the link. If nothing has arrived since the connection broke, it has only given up waiting
  // for this device. The link then counts as Lost, because Left would give this player the victory.
  void HandleClosed(const std::string& reason) {
    End(_hasHeardSinceBreak ? State::Left : State::Lost, texts::Sanitised(reason));
  }
  // Ends the link and tells the other side why.
  void Leave(State state, std::string_view reason) {
    if (_state != State::Open) return;
    _repeatableBytes = std::numeric_limits<double>::infinity();  // no limit, because this is the last chance to resend
    Repeat();
    Frame frame;
    frame.mutable_closed()->set_reason(std::string(online::CutReason(reason)));
    Write(std::move(frame));
    End(state, std::string(reason));
  }
  void Write(Frame frame) {
    frame.set_peer(Peer());
    frame.set_heard(_lastHeard);
    _bytesToAcknowledge = 0;
    _way->Write(std::move(frame));
  }
  // Called when the relay introduces the other side, at the start and each time that either side has reconnected.
  void Meet(const Frame::Open& open) {
    _hasMet = true;
    _isThere = true;
    _awaySince.reset();
    if (!_ratings && open.has_rating()) _ratings = {open.own_rating(), open.rating()};
    _player = open.player();
    _isRepeating = _repeatsAtMeeting;
    _lastRepeated = 0;
    _repeatsAtMeeting = true;  // the two sides only meet again after the connection was broken
  }
  void ForgetAcknowledged(uint64_t lastNumber) {
    while (!_unacknowledged.empty() && _unacknowledged.front().number() <= lastNumber) {
      _bytesUnacknowledged -= _unacknowledged.front().data().size();
      _unacknowledged.pop_front();
    }
  }
  // Resends what the other side may have missed, up to _repeatableBytes at a time. New messages wait until everything
  // has been resent.
  void Repeat() {
    if (!_isRepeating || !_isThere) return;
    for (const Frame& frame : _unacknowledged) {
      if (frame.number() <= _lastRepeated) continue;
      const double size = static_cast<double>(std::max(online::MinBytesCounted, frame.data().size()));
      if (size > _repeatableBytes) return;  // the next call goes on from here
      _repeatableBytes -= size;
      _lastRepeated = frame.number();
      Write(frame);
    }
    _isRepeating = false;
  }
  // Accepts only the next message in order. Any other is a duplicate, or follows a gap and will be sent again.
  void AcceptMessage(Frame& frame) {
    constexpr size_t maxUnacknowledged = 64 * 1024;
    constexpr size_t minMessageCost = 1024;  // so that at least every 64th message is acknowledged, however small
    if (frame.number() != _lastHeard + 1) return;
    ++_lastHeard;
    _hasHeardSinceBreak = true;
    _bytesToAcknowledge += std::max(minMessageCost, frame.data().size());
    _arrived.push_back(std::move(*frame.mutable_data()));
    if (_bytesToAcknowledge >= maxUnacknowledged) Acknowledge();
  }
  // Write() adds the acknowledgement to every frame. This one's data is empty, but the relay requires the field.
  void Acknowledge() {
    Frame frame;
    frame.set_data("");
    Write(std::move(frame));
  }

  bool _hasMet = false;
  bool _isThere = true;            // also before the first meeting, because the stream holds messages back until then
  bool _repeatsAtMeeting = false;  // nothing to resend at the first meeting: the stream holds messages back until then
  bool _isRepeating = false;
  uint64_t _lastRepeated = 0;   // number of the last message that was resent
  double _repeatableBytes = 0;  // how much may be resent at the moment
  Time::time_point _lastTended;
  bool _hasHeardSinceBreak = true;
  std::optional<Time::time_point> _awaySince;
  std::optional<Ratings> _ratings;  // as they were when the players first met
  std::deque<Frame> _unacknowledged;
  size_t _bytesUnacknowledged = 0, _bytesToAcknowledge = 0;
  uint64_t _lastSent = 0, _lastHeard = 0;
  std::vector<std::string> _arrived;
  size_t _next = 0;
  State _state = State::Open;
  std::string _reason, _player;
};

// Returns whether this error on a direct connection means that the host's program has ended. Other errors are not the
// host's fault.
bool HasHungUp(const std::string& error) {
  static constexpr const char* hangUpErrors[] = {"reset by peer", "Socket closed", "Broken pipe",
                                                 "RST_STREAM with error code 2"};  // from a server's proxy
  return std::ranges::any_of(hangUpErrors, [&](const char* text) { return error.find(text) != std::string::npos; });
}

class GuestLink final : public RelayLink {
 public:
  GuestLink(std::shared_ptr<Way> way, bool isDirect) : RelayLink(std::move(way)), _isDirect(isDirect) {}
  ~GuestLink() override { Close("The player has left."); }

 private:
  void Fetch() override {
    if (!IsOpen()) return;
    const Way::News news = _way->Read(_frames);
    for (Frame& frame : _frames) Handle(frame);
    if (news == Way::News::Broken) HandleBreak();
    RepeatOrGiveUp();
    if (news == Way::News::Over) HandleOver();
  }
  void HandleOver() {
    const bool hasHostLeft = _isDirect && HasHungUp(_way->Reason());  // a relay's end says nothing about the host
    End(hasHostLeft ? State::Left : _way->GetState(), _way->Reason());
  }
  uint64_t Peer() const override { return 0; }  // the host
  const bool _isDirect;
  std::vector<Frame> _frames;
};

// The host's connection, with the links of all guests.
struct Table {
  static constexpr uint64_t NoGuest = 0;  // the relay numbers guests from 1
  struct Newcomer {
    std::string place;
    std::vector<Frame> frames;  // received before the host accepted the guest
  };
  struct Seat {
    RelayLink* link;
    uint64_t peer;      // NoGuest while the guest is away, because another guest may get the number
    std::string place;  // identifies a guest who comes back
  };

  void Fetch() {
    const Way::News news = way->Read(_frames);
    for (Frame& frame : _frames) {
      const bool isFromGuest = frame.peer() != NoGuest;  // otherwise, the relay confirms that the host has joined
      if (isFromGuest) Deliver(frame);
    }
    if (news == Way::News::Broken) {
      newcomers.clear();  // newcomers have to join again
      for (Seat& seat : seats) {
        seat.peer = NoGuest;
        seat.link->HandleBreak();
      }
    } else if (news == Way::News::Over) {
      for (const Seat& seat : seats) seat.link->End(way->GetState(), way->Reason());
    }
  }
  uint64_t PeerOf(const RelayLink& link) const {
    const auto seat = std::ranges::find_if(seats, [&link](const Seat& other) { return other.link == &link; });
    return seat == seats.end() ? NoGuest : seat->peer;
  }

  std::shared_ptr<Way> way;
  std::vector<Seat> seats;
  std::map<uint64_t, Newcomer> newcomers;  // guests without a link yet
  std::set<std::string> known;             // the places of all guests who have ever had a link

 private:
  static constexpr const char* tooLate = "The match has gone on without you.";
  // Returns whether the frame is from the guest who had this place before the connection broke.
  static bool IsReturnTo(const std::string& place, const Frame& frame) {
    return frame.open().returns() && !place.empty() && place == frame.open().place();
  }
  void Deliver(Frame& frame) {
    const auto belongsToSender = [&frame](const Seat& seat) {
      return seat.peer == frame.peer() || IsReturnTo(seat.place, frame);  // a guest who returns has a new number
    };
    const auto seat = std::find_if(seats.begin(), seats.end(), belongsToSender);
    if (seat == seats.end()) {
      KeepForNewcomer(frame);
    } else if (seat->link->IsOpen()) {
      seat->peer = frame.peer();
      seat->link->Handle(frame);
    } else if (frame.has_open()) {  // the guest returns, but their link has ended
      Refuse(frame.peer(), tooLate);
    }
  }
  // Keeps a newcomer's frames until the host accepts the guest. Their number is limited, so that strangers can't fill
  // the host's memory during a match.
  void KeepForNewcomer(Frame& frame) {
    constexpr size_t maxFrames = 32;
    const uint64_t peer = frame.peer();
    if (frame.has_open()) {
      const bool returnsTooLate = frame.open().returns() && known.contains(frame.open().place());
      if (returnsTooLate) return Refuse(peer, tooLate);
      AddNewcomer(frame);  // this frame is kept below, like the newcomer's other frames
    }

    const auto newcomer = newcomers.find(peer);
    if (newcomer == newcomers.end()) return;  // this guest has already been refused
    std::vector<Frame>& frames = newcomer->second.frames;
    if (frames.size() == maxFrames) {
      newcomers.erase(newcomer);
      Refuse(peer, "The host does not answer.");
    } else if (frame.has_closed()) {
      newcomers.erase(newcomer);
    } else {
      frames.push_back(std::move(frame));
    }
  }
  // If the guest has reconnected, the new entry replaces the old one.
  void AddNewcomer(const Frame& frame) {
    std::erase_if(newcomers, [&frame](const auto& other) { return IsReturnTo(other.second.place, frame); });
    newcomers[frame.peer()].place = frame.open().place();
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
    RepeatOrGiveUp();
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
    for (Frame& frame : newcomer.mapped().frames) link->Handle(frame);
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
  constexpr RelayStream::Side side = RelayStream::Side::Guest;
  if (route.relay) return std::make_unique<GuestLink>(std::make_shared<Way>(side, service, *route.relay), false);
  const std::string address = route.address + ":" + std::to_string(route.port);
  const std::shared_ptr<RelayStream> stream =
      RelayStream::Open(side, OpenPlainChannel(address), OwnRelay::GuestsHello(), true);
  return std::make_unique<GuestLink>(std::make_shared<Way>(stream), true);
}

void FinishLinks() {
  OwnRelay::FinishAll();
  RelayStream::FinishAll();
}

}  // namespace warfleet::network
