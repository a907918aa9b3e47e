#include "online/relay.h"

#include <algorithm>
#include <deque>

namespace warfleet::online {

static constexpr double bytesPerSecond = 256 * 1024, mostAtOnce = 512 * 1024;
static constexpr size_t mostWaiting = 2 * 1024 * 1024;  // for a device that does not keep up; more than one guest can send at once
static constexpr size_t leastCounted = 256;             // a frame's own cost, however small it is
static constexpr std::chrono::seconds longestSilence{15}, longestWithoutHost{60};

// Whoever takes part in one match. Its mutex also guards what its links send.
struct RelayService::Match {
  std::mutex mutex;
  Rights rights;
  Link* host = nullptr;
  std::map<uint64_t, Link*> guests;
  uint64_t lastGuest = 0;
  bool hasEnded = false;
  Clock::time_point begun = Clock::now();
};

// One device's stream. A read is always open, so the end is always heard of.
class RelayService::Link final : public grpc::ServerBidiReactor<Frame, Frame> {
 public:
  Link(RelayService& relay, grpc::CallbackServerContext& context) : _relay(relay), _context(context) { StartRead(&_incoming); }

  void OnReadDone(bool isRead) override {
    if (!_match) _match = FindMatch(isRead);
    const std::lock_guard lock(_match->mutex);
    if (!isRead) {
      Leave();
      _isOver = true;
      if (_waiting.empty()) {
        FinishOnce();
      } else {
        _context.TryCancel();  // that write may never end by itself
      }
      return;
    }
    if (_hasJoined) {
      Forward();
    } else if (!_isOver) {
      Join();
    }
    if (!_hasFinished) StartRead(&_incoming);
  }

  void OnWriteDone(bool isWritten) override {
    const std::lock_guard lock(_match->mutex);
    _bytesWaiting -= _waiting.front().ByteSizeLong();
    _waiting.pop_front();
    if (!isWritten) {
      _isOver = true;
      _waiting.clear();
    }
    if (!_waiting.empty()) {
      StartWrite(&_waiting.front());
    } else if (_isOver) {
      FinishOnce();
    }
  }

  void OnDone() override {
    if (_match) {
      const std::lock_guard lock(_match->mutex);
      Leave();
    }
    {
      const std::lock_guard lock(_relay._mutex);
      _relay._silent.erase(this);
      --_relay._links;
    }
    delete this;
  }

  void Cancel() { _context.TryCancel(); }

  // All below with the match's mutex held.

  void Send(Frame frame) {
    if (_isOver) return;
    _bytesWaiting += frame.ByteSizeLong();
    if (_bytesWaiting > mostWaiting) {
      _isOver = true;
      _status = {grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device did not keep up."};
      _context.TryCancel();
      return;
    }
    _waiting.push_back(std::move(frame));
    if (_waiting.size() == 1) StartWrite(&_waiting.front());
  }

  // After what waits has gone out.
  void Close(grpc::Status status) {
    if (_isOver) return;
    _isOver = true;
    _status = std::move(status);
    if (_waiting.empty()) FinishOnce();
  }

  void SendClosed(uint64_t peer, const std::string& reason) {
    Frame frame;
    frame.set_peer(peer);
    frame.mutable_closed()->set_reason(reason);
    Send(std::move(frame));
  }

 private:
  void FinishOnce() {
    if (!std::exchange(_hasFinished, true)) Finish(_status);
  }
  void Refuse(const std::string& reason) { Close({grpc::StatusCode::PERMISSION_DENIED, reason}); }

  // The first frame says who comes, and to which match. Strangers get one of their own, with no rights in it.
  std::shared_ptr<Match> FindMatch(bool isRead) {
    const std::lock_guard lock(_relay._mutex);
    _relay._silent.erase(this);
    const auto found = isRead && _incoming.has_open() ? _relay._matches.find(_incoming.open().allocation_id()) : _relay._matches.end();
    if (found != _relay._matches.end()) return found->second;
    auto none = std::make_shared<Match>();
    none->hasEnded = true;
    return none;
  }

  void Join() {
    Match& match = *_match;
    const std::string key = _incoming.open().key();
    if (match.hasEnded) return Refuse("There is no such match, or it has ended.");
    if (key == match.rights.hostKey && !match.host) {
      match.host = this;
      for (const auto& [number, guest] : match.guests) Introduce(*this, *guest, number);
    } else if (key != match.rights.guestKey) {
      return Refuse("This place is not yours.");
    } else if (static_cast<int>(match.guests.size()) >= match.rights.guests) {
      return Refuse("The match is full.");
    } else {
      _number = ++match.lastGuest;
      match.guests[_number] = this;
      if (match.host) Introduce(*match.host, *this, _number);
    }
    _hasJoined = true;
  }

  static void Introduce(Link& host, Link& guest, uint64_t number) {
    Frame frame;
    frame.mutable_open();
    guest.Send(frame);
    frame.set_peer(number);
    host.Send(std::move(frame));
  }

  void Forward() {
    if (_isOver || !IsWithinLimits()) return;
    const bool isHost = _number == 0;
    Link* to = _match->host;
    if (isHost) {
      const auto guest = _match->guests.find(_incoming.peer());
      to = guest == _match->guests.end() ? nullptr : guest->second;
    }
    if (_incoming.has_closed()) {
      constexpr size_t longestReason = 256;
      const std::string reason = _incoming.closed().reason().substr(0, longestReason);
      if (!isHost) {
        Leave(reason);
        return Close(grpc::Status::OK);
      }
      if (!to) return;
      to->SendClosed(0, reason);  // he sends a guest away
      to->Close(grpc::Status::OK);
    } else if (_incoming.has_data() && to) {
      _incoming.set_peer(isHost ? 0 : _number);
      to->Send(std::move(_incoming));
      _incoming.Clear();
    } else if (!_incoming.has_data()) {
      Refuse("That is no frame of a match.");
    }
  }

  bool IsWithinLimits() {
    const Clock::time_point now = Clock::now();
    const double seconds = std::chrono::duration<double>(now - std::exchange(_lastFrame, now)).count();
    const size_t size = std::max(_incoming.data().size(), leastCounted);
    _allowance = std::min(_allowance + seconds * bytesPerSecond, mostAtOnce) - static_cast<double>(size);
    if (_allowance >= 0 && size <= longestFrame) return true;
    Close({grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device sent too much."});
    return false;
  }

  void Leave(const std::string& reason = "The player has gone.") {
    if (!std::exchange(_hasJoined, false)) return;
    if (_number == 0) {
      _match->host = nullptr;
      _match->hasEnded = true;
      for (const auto& [number, guest] : _match->guests) {
        guest->SendClosed(0, reason);
        guest->Close(grpc::Status::OK);
      }
    } else if (_match->guests.erase(_number) > 0 && _match->host) {
      _match->host->SendClosed(_number, reason);
    }
  }

  RelayService& _relay;
  grpc::CallbackServerContext& _context;
  std::shared_ptr<Match> _match;
  uint64_t _number = 0;  // the host's; guests have 1 and up
  Frame _incoming;
  std::deque<Frame> _waiting;  // the first is being written
  size_t _bytesWaiting = 0;
  double _allowance = mostAtOnce;
  Clock::time_point _lastFrame = Clock::now();
  bool _hasJoined = false;
  bool _isOver = false;
  bool _hasFinished = false;
  grpc::Status _status;
};

RelayService::RelayService() : _watch([this] { Watch(); }) {}

RelayService::~RelayService() {
  {
    const std::lock_guard lock(_mutex);
    _ends = true;
  }
  _ending.notify_all();
  _watch.join();
}

void RelayService::Expect(const std::string& allocationId, Rights rights) {
  auto match = std::make_shared<Match>();
  match->rights = std::move(rights);
  const std::lock_guard lock(_mutex);
  _matches[allocationId] = std::move(match);
}

std::vector<std::string> RelayService::Matches() const {
  const std::lock_guard lock(_mutex);
  std::vector<std::string> ids;
  for (const auto& [id, match] : _matches) ids.push_back(id);
  return ids;
}

int RelayService::Links() const {
  const std::lock_guard lock(_mutex);
  return _links;
}

grpc::ServerBidiReactor<Frame, Frame>* RelayService::Carry(grpc::CallbackServerContext* context) {
  const std::lock_guard lock(_mutex);
  auto* const link = new Link(*this, *context);  // it ends itself
  _silent[link] = Clock::now();
  ++_links;
  return link;
}

// Once a second: who never said a word, and matches without a host.
void RelayService::Watch() {
  std::unique_lock lock(_mutex);
  while (!_ending.wait_for(lock, std::chrono::seconds(1), [this] { return _ends; })) {
    const Clock::time_point now = Clock::now();
    for (const auto& [link, since] : _silent) {
      if (now - since > longestSilence) link->Cancel();
    }
    std::erase_if(_matches, [&](const auto& entry) {
      Match& match = *entry.second;
      const std::lock_guard matchLock(match.mutex);
      match.hasEnded |= !match.host && now - match.begun > longestWithoutHost;
      if (!match.hasEnded) return false;
      for (const auto& [number, guest] : match.guests) {
        guest->SendClosed(0, "The host did not come.");
        guest->Close(grpc::Status::OK);
      }
      return true;
    });
  }
}

}  // namespace warfleet::online
