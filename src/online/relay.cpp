#include "online/relay.h"

#include <algorithm>

#include "online/address.h"
#include "online/hash.h"

namespace warfleet::online {

// How much data may be queued for one device while its address, or the relay as a whole, is over its limit.
static constexpr size_t maxBytesUnderLoad = 64 * 1024;
static constexpr size_t maxBytesForAddress = 16 * 1024 * 1024, maxBytesForAll = 512 * 1024 * 1024;
static constexpr std::chrono::seconds helloTimeout{15}, hostTimeout{60};
static constexpr std::chrono::seconds returnTimeout{10}, stallThreshold{3}, hostReturnTimeout{2};
static constexpr std::chrono::seconds idleTimeout{10};  // devices in a match send many times per second
// How long a player may be disconnected before the others are notified. Devices replace a connection that doesn't
// respond for a few seconds, and when this process is busy, both players' devices may do so at the same time.
static constexpr std::chrono::seconds absenceTimeout{2};
// Players get longer if they must reconnect to the next process, because this one only finds out about that later.
static constexpr std::chrono::seconds absenceTimeoutElsewhere{5};

static constexpr uint64_t hostNumber = 0;  // guests are numbered from 1
static constexpr const char* connectionLost = "The player is no longer connected.";

// The players of one match. The mutex also protects their links.
struct RelayService::Match {
  Mutex mutex;
  Link* host GUARDED_BY(mutex) = nullptr;
  std::map<uint64_t, Link*> guests GUARDED_BY(mutex);
  uint64_t lastGuest GUARDED_BY(mutex) = 0;
  struct Absence {
    std::string placeHash;
    Clock::time_point since;
  };
  std::map<uint64_t, Absence> absent GUARDED_BY(mutex);  // disconnected players who may return, by number
  std::set<std::string> counted GUARDED_BY(mutex);       // guests whose match is already recorded for the leaderboard
  // How much each player may still send, across all their connections.
  struct Allowance {
    double bytes = MaxBytesAtOnce;
    Clock::time_point updatedAt = Clock::now();
  };
  std::map<std::string, Allowance> allowances GUARDED_BY(mutex);
  bool hasEnded GUARDED_BY(mutex) = false;
  Clock::time_point withoutHostSince GUARDED_BY(mutex) = Clock::now();

  bool IsFull(int maxGuests) const REQUIRES(mutex) { return static_cast<int>(guests.size()) >= maxGuests; }
  // Tells the others that a player has left. If it was the host, the match ends.
  void ReportLeaver(uint64_t number, const std::string& reason = connectionLost) REQUIRES(mutex);
  void End(const std::string& reason) REQUIRES(mutex);
  void RedirectPlayers() REQUIRES(mutex);  // to the next process
  void EndLongAbsences(Clock::duration timeout, Clock::time_point now) REQUIRES(mutex);
  void SendGuestsAfterHost() REQUIRES(mutex);
  void CheckHost(Clock::time_point now) REQUIRES(mutex);
  static bool RedirectLonePlayer(const std::shared_ptr<Match>& match);
  // Returns whether no link uses the match any more, so that only _matches refers to it. The result stays valid while
  // _matches is locked, because no link can join the match then.
  static bool IsUnused(const std::shared_ptr<Match>& match) { return match.use_count() == 1; }
};

// One device's stream. A read is always pending, so that the link notices when the stream ends. The compiler can't tell
// to which match a link belongs, so in annotations, &Match::mutex stands for the mutex of any match.
class RelayService::Link final : public grpc::ServerBidiReactor<Frame, Frame> {
 public:
  Link(RelayService& relay, grpc::CallbackServerContext& context, std::string address, Load& load)
      : _relay(relay), _context(context), _address(std::move(address)), _load(load) {
    StartRead(&_incoming);
  }

  // The first frame says which match the device wants to join.
  void OnReadDone(bool isRead) override {
    if (isRead && _awaitsFirstFrame) return QueueForAdmission();
    const MutexLock lock(_match->mutex);
    if (!isRead) return HandleEndOfStream();
    HandleFrame();
    if (!_isFinished) StartRead(&_incoming);
  }

  void OnWriteDone(bool isWritten) override {
    const MutexLock lock(_match->mutex);
    SubtractBytesWaiting(_waiting.front().ByteSizeLong());
    _waiting.pop_front();
    if (!isWritten) {
      _isClosing = true;
      _waiting.clear();
    }
    if (!_waiting.empty()) {
      StartWrite(&_waiting.front());
    } else if (_isClosing) {
      FinishOnce();
    }
  }

  void OnDone() override {
    {
      const MutexLock lock(_match->mutex);
      HandleDisconnect();
      SubtractBytesWaiting(_bytesWaiting);  // of frames that were never sent
    }
    Unregister();
    delete this;
  }

  void Cancel() { _context.TryCancel(); }

  // Admits the device to the match that its first frame names, or refuses it. Until then, no further frame is read.
  void Admit() {
    const std::optional<IGuestList::Entry> entry = AskGuestList();
    const bool isPlayer = entry && (entry->role == IGuestList::Role::Host || entry->role == IGuestList::Role::Guest);
    if (isPlayer) EnterMatch(_incoming.open().allocation_id());

    const std::shared_ptr<Match> match = _match;  // keeps the mutex alive, because OnDone() may delete this link
    const MutexLock lock(match->mutex);
    if (!entry) {
      Close({grpc::StatusCode::UNAVAILABLE, "The service can't look up matches at the moment."});
    } else if (!_context.IsCancelled()) {
      JoinOrRefuse(*entry);
    }
    if (!_isFinished) StartRead(&_incoming);
  }

  void Send(Frame frame) REQUIRES(&Match::mutex) {
    if (_isClosing) return;
    AddBytesWaiting(frame.ByteSizeLong());  // if the frame is never sent, OnDone() subtracts them
    if (_bytesWaiting > MaxWaiting()) return DropAsTooSlow();

    _waiting.push_back(std::move(frame));
    const bool isFirst = _waiting.size() == 1;  // a frame stays in the queue until it has been written
    if (isFirst) StartWrite(&_waiting.front());
  }

  void SendClosed(uint64_t peer, const std::string& reason) REQUIRES(&Match::mutex) {
    Frame frame;
    frame.set_peer(peer);
    frame.mutable_closed()->set_reason(reason);
    Send(std::move(frame));
  }

  // Ends the stream once all queued frames have been sent.
  void Close(grpc::Status status) REQUIRES(&Match::mutex) {
    if (_isClosing) return;
    _isClosing = true;
    _status = std::move(status);
    if (_waiting.empty()) FinishOnce();
  }

  // Ends the stream but not the match: the device will reconnect, to another process if necessary.
  void Redirect(const char* reason = "The match continues at another process.") REQUIRES(&Match::mutex) {
    _hasJoined = false;
    Close({grpc::StatusCode::UNAVAILABLE, reason});
  }

  // Returns whether the match counts for the leaderboard: both players must have been sending for the minimum time.
  bool HasPlayed(Clock::time_point now) const REQUIRES(&Match::mutex) {
    if (_player.empty()) return false;
    const Link& host = *_match->host;
    const Clock::time_point bothActiveSince = std::max({_metAt, _activeSince, host._activeSince});
    const Clock::time_point bothLastActive = std::min(_lastFrame, host._lastFrame);
    const bool isLongEnough = now - bothActiveSince >= std::chrono::seconds(_relay._bounds.matchCountsAfterInS);
    const bool areBothActive = now - bothLastActive < idleTimeout;
    return isLongEnough && areBothActive && !_match->counted.contains(_player);
  }
  const std::string& Player() const REQUIRES(&Match::mutex) { return _player; }
  bool HasMetHost() const REQUIRES(&Match::mutex) { return _isKnown; }

 private:
  void AddBytesWaiting(size_t bytes) REQUIRES(&Match::mutex) {
    _bytesWaiting += bytes;
    _load.bytes += bytes;
    _relay._bytes += bytes;
  }
  void SubtractBytesWaiting(size_t bytes) REQUIRES(&Match::mutex) {
    _bytesWaiting -= bytes;
    _load.bytes -= bytes;
    _relay._bytes -= bytes;
  }
  // Returns how much data may be queued for this device.
  size_t MaxWaiting() const {
    const bool isOverloaded = _load.bytes > maxBytesForAddress || _relay._bytes > maxBytesForAll;
    return isOverloaded ? maxBytesUnderLoad : MaxBytesWaiting;
  }

  void DropAsTooSlow() REQUIRES(&Match::mutex) {
    _isClosing = true;
    _status = {grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device received data too slowly."};
    _context.TryCancel();
  }
  void FinishOnce() REQUIRES(&Match::mutex) {
    if (_isFinished) return;
    _isFinished = true;
    Finish(_status);
  }

  // Asks the relay to call Admit() on a thread that may block. Admit() also starts the next read.
  void QueueForAdmission() EXCLUDES(_relay._mutex) {
    _awaitsFirstFrame = false;
    const MutexLock lock(_relay._mutex);
    _relay._silent.erase(this);
    _relay._callers.push_back(this);
    _relay._wakeUp.notify_all();
  }

  void Unregister() EXCLUDES(_relay._mutex) {
    const MutexLock lock(_relay._mutex);
    _relay._silent.erase(this);
    _relay._links.erase(this);
    --_load.links;
    if (_load.links == 0) _relay._loads.erase(_address);
  }

  void HandleEndOfStream() REQUIRES(&Match::mutex) {
    HandleDisconnect();
    _isClosing = true;
    if (_waiting.empty()) {
      FinishOnce();
    } else {
      _context.TryCancel();  // otherwise the pending write might never end
    }
  }

  // Returns nullopt if the guest list isn't available.
  std::optional<IGuestList::Entry> AskGuestList() {
    if (_context.IsCancelled()) return IGuestList::Entry();
    try {
      return _relay._guestList.Admit(_incoming.open(), _address);
    } catch (...) {
      return std::nullopt;
    }
  }

  // Replaces the temporary match with the one that the device wants to join. The first to join creates it.
  void EnterMatch(const std::string& id) EXCLUDES(_relay._mutex) {
    const MutexLock lock(_relay._mutex);
    std::shared_ptr<Match>& match = _relay._matches[id];
    if (!match) match = std::make_shared<Match>();
    _match = match;
  }

  void JoinOrRefuse(const IGuestList::Entry& entry) REQUIRES(&Match::mutex) {
    using Role = IGuestList::Role;
    if (entry.role == Role::None || _match->hasEnded)
      return Close({grpc::StatusCode::PERMISSION_DENIED, "There is no such match, or it has ended."});
    if (entry.role == Role::Elsewhere)
      return Close({grpc::StatusCode::FAILED_PRECONDITION, "The match runs at another process.", entry.address});

    _isKnown = _incoming.open().returns();
    _player = entry.player;
    _rating = entry.rating;
    RemoveFullAllowances();  // often enough, because only new players add allowances
    if (entry.role == Role::Host) {
      JoinAsHost();
    } else {
      JoinAsGuest(entry.guests);
    }
  }

  // Removes allowances that are full again, because a new player gets the same.
  void RemoveFullAllowances() REQUIRES(&Match::mutex) {
    constexpr std::chrono::duration<double> untilFull{MaxBytesAtOnce / MaxBytesPerSecond};
    const Clock::time_point now = Clock::now();
    std::erase_if(_match->allowances, [&](const auto& entry) { return now - entry.second.updatedAt > untilFull; });
  }

  void JoinAsHost() REQUIRES(&Match::mutex) {
    if (_match->host) _match->host->GiveWay();
    _match->host = this;
    _match->absent.erase(hostNumber);
    ConfirmJoining();
    for (const auto& [number, guest] : _match->guests) Introduce(*this, *guest);
  }

  // Guests send a secret, to get the same place again when they reconnect.
  void JoinAsGuest(int maxGuests) REQUIRES(&Match::mutex) {
    const std::string& place = _incoming.open().place();
    if (!place.empty()) _placeHash = HashOf(place);
    if (_isKnown && !_placeHash.empty()) DropOwnOldLink();
    if (_match->IsFull(maxGuests)) DropLinkOfOther();  // makes room if another player is connected twice
    if (_match->IsFull(maxGuests)) return RefuseAsFull();

    if (!_placeHash.empty()) EndAbsence();
    _number = ++_match->lastGuest;
    _match->guests[_number] = this;
    ConfirmJoining();
    if (_match->host) Introduce(*_match->host, *this);
  }

  // A player who was in the match before may try again, because somebody else may leave.
  void RefuseAsFull() REQUIRES(&Match::mutex) {
    if (_isKnown) return Close({grpc::StatusCode::UNAVAILABLE, "The match is full at the moment."});
    Close({grpc::StatusCode::PERMISSION_DENIED, "The match is full."});
  }

  // Tells the device that it has joined, with an empty frame.
  void ConfirmJoining() REQUIRES(&Match::mutex) {
    _hasJoined = true;
    if (_isKnown) _maybeAbandonedUntil = Clock::now() + returnTimeout;
    Send({});
  }

  void DropOwnOldLink() REQUIRES(&Match::mutex) {
    for (const auto& [number, guest] : _match->guests) {
      if (guest->_placeHash == _placeHash) return DropGuest(number);
    }
  }

  void DropGuest(uint64_t number) REQUIRES(&Match::mutex) {
    _match->guests.at(number)->GiveWay();
    _match->guests.erase(number);
  }

  // Removes this guest from the absent players. If the guest joins as a new player instead of returning, tells the host
  // that the old one has left.
  void EndAbsence() REQUIRES(&Match::mutex) {
    for (auto absence = _match->absent.begin(); absence != _match->absent.end();) {
      const auto& [number, player] = *absence;
      const bool isThisGuest = number != hostNumber && player.placeHash == _placeHash;
      if (isThisGuest && !_isKnown) _match->ReportLeaver(number);
      absence = isThisGuest ? _match->absent.erase(absence) : std::next(absence);
    }
  }

  // If another player is connected twice, drops one of those links to make room for this guest.
  void DropLinkOfOther() REQUIRES(&Match::mutex) {
    std::map<std::string, int> linksOf;
    for (const auto& [number, guest] : _match->guests) ++linksOf[guest->_player];
    for (const auto& [number, guest] : _match->guests) {
      const std::string& player = guest->_player;
      const bool isOtherPlayer = !player.empty() && player != _player;
      if (!isOtherPlayer || linksOf[player] == 1) continue;
      _match->ReportLeaver(number);
      return DropGuest(number);
    }
  }

  // Tells the host and the guest that the other one is connected.
  static void Introduce(Link& host, Link& guest) REQUIRES(&Match::mutex) {
    if (guest._metAt == Clock::time_point()) guest._metAt = Clock::now();

    Frame toGuest;
    SetRatings(*toGuest.mutable_open(), guest, host);
    guest.Send(std::move(toGuest));

    Frame toHost;
    toHost.set_peer(guest._number);
    Frame::Open& open = *toHost.mutable_open();
    SetRatings(open, host, guest);
    open.set_place(guest._placeHash);
    open.set_player(guest._player);
    open.set_returns(guest._isKnown);
    host.Send(std::move(toHost));
    guest._isKnown = true;
  }

  static void SetRatings(Frame::Open& open, const Link& receiver, const Link& peer) REQUIRES(&Match::mutex) {
    if (!peer._rating || !receiver._rating) return;
    open.set_rating(*peer._rating);
    open.set_own_rating(*receiver._rating);
  }

  void HandleFrame() REQUIRES(&Match::mutex) {
    if (!_hasJoined || _isClosing) return;
    RecordActivity();
    const size_t size = std::max(_incoming.data().size(), MinBytesCounted);
    if (!SpendAllowance(size) || size > MaxMessageBytes)
      return Close({grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device sent too much."});

    _maybeAbandonedUntil = {};  // the device still uses this stream
    if (_incoming.has_closed()) {
      HandleClosed(std::string(CutReason(_incoming.closed().reason())));
    } else if (!_incoming.has_data()) {
      Close({grpc::StatusCode::PERMISSION_DENIED, "A frame had neither data nor a reason to close."});
    } else {
      ForwardData();
    }
  }

  // Drops data for players who aren't connected. The sender repeats it when they return.
  void ForwardData() REQUIRES(&Match::mutex) {
    Link* const receiver = Receiver();
    if (!receiver) return;
    _incoming.set_peer(_number);
    receiver->Send(std::move(_incoming));
    _incoming.Clear();
  }

  void RecordActivity() REQUIRES(&Match::mutex) {
    const Clock::time_point now = Clock::now();
    if (now - _lastFrame >= idleTimeout) _activeSince = now;
    _lastFrame = now;
  }

  // Subtracts a frame from what the player may send. Returns false if that was too much.
  bool SpendAllowance(size_t frameSize) REQUIRES(&Match::mutex) {
    const Clock::time_point now = Clock::now();
    Match::Allowance& allowance = _match->allowances[Sender()];
    const double elapsedInS = std::chrono::duration<double>(now - allowance.updatedAt).count();
    allowance.updatedAt = now;
    allowance.bytes = std::min(allowance.bytes + elapsedInS * MaxBytesPerSecond, MaxBytesAtOnce);
    allowance.bytes -= static_cast<double>(frameSize);
    // It isn't the player's fault if frames piled up while this process was stalled.
    if (_relay.WasStalled()) allowance.bytes = std::max(allowance.bytes, 0.0);
    return allowance.bytes >= 0;
  }

  // Returns whose allowance this link uses. A host's own relay doesn't know accounts, so it uses the guests' addresses.
  std::string Sender() const REQUIRES(&Match::mutex) {
    if (IsHost()) return "";
    return _player.empty() ? _address : _player;
  }

  bool IsHost() const REQUIRES(&Match::mutex) { return _number == hostNumber; }

  // Returns the link to which the incoming frame is addressed, or null if that player isn't connected.
  Link* Receiver() const REQUIRES(&Match::mutex) {
    if (!IsHost()) return _match->host;
    const auto guest = _match->guests.find(_incoming.peer());
    return guest == _match->guests.end() ? nullptr : guest->second;
  }

  // A guest leaves the match with a Closed frame, and the host removes a guest with it.
  void HandleClosed(const std::string& reason) REQUIRES(&Match::mutex) {
    if (!IsHost()) {
      Leave(reason);
      Close(grpc::Status::OK);
    } else if (Link* const guest = Receiver()) {
      guest->SendClosed(hostNumber, reason);
      guest->Close(grpc::Status::OK);
    }
  }

  // Drops this link in favour of a newer one, usually of the same player, whose old connection hasn't ended yet.
  void GiveWay() REQUIRES(&Match::mutex) {
    _hasJoined = false;
    _isClosing = true;
    _context.TryCancel();
  }

  // Called when the stream ends. Without a Closed frame, the player may return soon, so the others are only told after
  // a while. If this process may be to blame, guests may return at any time, and the host within `hostTimeout`.
  void HandleDisconnect() REQUIRES(&Match::mutex) {
    if (!_hasJoined) return;
    const Clock::time_point now = Clock::now();
    const bool wasExcluded = !_status.ok();
    const bool canBeRecognised = IsHost() || !_placeHash.empty();
    const bool mayBeOurFault = _relay.WasStalled(_lastFrame) || now < _maybeAbandonedUntil;
    const bool mayReturn = !wasExcluded && (canBeRecognised || mayBeOurFault);
    if (!mayReturn) return Leave();

    RemoveFromMatch();
    if (IsHost()) _match->withoutHostSince = now;
    if (!mayBeOurFault) _match->absent[_number] = {_placeHash, now};
  }

  void Leave(const std::string& reason = connectionLost) REQUIRES(&Match::mutex) {
    if (!_hasJoined) return;
    RemoveFromMatch();
    _match->ReportLeaver(_number, reason);
  }

  void RemoveFromMatch() REQUIRES(&Match::mutex) {
    _hasJoined = false;
    if (IsHost()) {
      _match->host = nullptr;
    } else {
      _match->guests.erase(_number);
    }
  }

  RelayService& _relay;
  grpc::CallbackServerContext& _context;
  const std::string _address;
  Load& _load;                                                // shared by all links from the same address
  std::shared_ptr<Match> _match = std::make_shared<Match>();  // a temporary one until the device has joined
  uint64_t _number GUARDED_BY(&Match::mutex) = hostNumber;
  // The hash of the secret with which a guest gets the same place again. Guests of a host's own relay have none.
  std::string _placeHash GUARDED_BY(&Match::mutex);
  bool _isKnown GUARDED_BY(&Match::mutex) = false;         // the others have already met this player
  std::string _player GUARDED_BY(&Match::mutex);           // the account's id; empty on a host's own relay
  std::optional<float> _rating GUARDED_BY(&Match::mutex);  // on the leaderboard
  Clock::time_point _metAt GUARDED_BY(&Match::mutex);      // when the guest first met the host
  // Until this time, or until the next frame, the device may have abandoned this stream for a new one, because it had
  // to wait too long to be admitted.
  Clock::time_point _maybeAbandonedUntil GUARDED_BY(&Match::mutex);
  Frame _incoming;
  std::deque<Frame> _waiting GUARDED_BY(&Match::mutex);  // send queue; the first frame is being written
  size_t _bytesWaiting GUARDED_BY(&Match::mutex) = 0;
  Clock::time_point _lastFrame GUARDED_BY(&Match::mutex) = Clock::now();
  Clock::time_point _activeSince GUARDED_BY(&Match::mutex) = _lastFrame;
  bool _awaitsFirstFrame = true;
  bool _hasJoined GUARDED_BY(&Match::mutex) = false;
  bool _isClosing GUARDED_BY(&Match::mutex) = false;   // no more frames are accepted for the device
  bool _isFinished GUARDED_BY(&Match::mutex) = false;  // Finish() has been called
  grpc::Status _status GUARDED_BY(&Match::mutex);
};

void RelayService::Match::ReportLeaver(uint64_t number, const std::string& reason) {
  if (number == hostNumber) return End(reason);
  if (host) host->SendClosed(number, reason);
}

void RelayService::Match::End(const std::string& reason) {
  hasEnded = true;
  for (const auto& [number, guest] : guests) {
    guest->SendClosed(hostNumber, reason);
    guest->Close(grpc::Status::OK);
  }
}

void RelayService::Match::RedirectPlayers() {
  if (host) host->Redirect();
  for (const auto& [number, guest] : guests) guest->Redirect();
  host = nullptr;
  guests.clear();
  absent.clear();
}

// Sends a player who is alone in the match to the next process, because the other player can't join here any more. Does
// nothing while a disconnected player may still return. Returns whether the match can be removed from this process.
bool RelayService::Match::RedirectLonePlayer(const std::shared_ptr<Match>& match) {
  const MutexLock lock(match->mutex);
  if (match->hasEnded) return false;
  const bool hasHost = match->host != nullptr;
  const bool hasGuests = !match->guests.empty();
  if (!hasHost && !hasGuests) return IsUnused(match);
  if (hasHost && hasGuests) return false;
  if (!match->absent.empty()) return false;  // they may still return
  match->RedirectPlayers();
  return true;
}

// Tells the others about players who haven't returned in time. Absent guests are only reported while there is a host.
void RelayService::Match::EndLongAbsences(Clock::duration timeout, Clock::time_point now) {
  for (auto absence = absent.begin(); absence != absent.end();) {
    const auto& [number, player] = *absence;
    const bool canBeReported = number == hostNumber || host;
    const bool isOver = canBeReported && now - player.since > timeout;
    if (isOver) ReportLeaver(number);
    absence = isOver ? absent.erase(absence) : std::next(absence);
  }
}

// Disconnects guests who have already met the host, so that their devices look for the host at the other processes.
void RelayService::Match::SendGuestsAfterHost() {
  for (const auto& [number, guest] : guests) {
    if (guest->HasMetHost()) guest->Redirect("The host may have moved to another process.");
  }
  std::erase_if(guests, [](const auto& entry) REQUIRES(&Match::mutex) { return entry.second->HasMetHost(); });
}

void RelayService::Match::CheckHost(Clock::time_point now) {
  if (host || hasEnded) return;
  const Clock::duration withoutHost = now - withoutHostSince;
  if (withoutHost > hostTimeout) return End("The host did not connect in time.");
  const bool mayReturnHere = absent.contains(hostNumber) || withoutHost <= hostReturnTimeout;
  if (!mayReturnHere) SendGuestsAfterHost();
}

RelayService::RelayService(IGuestList& guestList, Bounds bounds)
    : _guestList(guestList),
      _bounds(bounds),
      _watch([this] { Watch(); }),
      _door([this] { QueryGuestList(); }),
      _clerk([this] { RecordMatches(); }) {}

RelayService::~RelayService() {
  {
    const MutexLock lock(_mutex);
    _isStopping = true;
  }
  _stopSignal.notify_all();
  _wakeUp.notify_all();
  _watch.join();
  _door.join();
  _clerk.join();
}

std::vector<std::string> RelayService::Matches() const {
  const MutexLock lock(_mutex);
  std::vector<std::string> ids;
  for (const auto& [id, match] : _matches) ids.push_back(id);
  return ids;
}

int RelayService::Links() const {
  const MutexLock lock(_mutex);
  return static_cast<int>(_links.size());
}

int RelayService::Played() const {
  const MutexLock lock(_mutex);
  return static_cast<int>(std::count_if(_matches.begin(), _matches.end(), [](const auto& entry) {
    const MutexLock matchLock(entry.second->mutex);
    return entry.second->host && !entry.second->guests.empty();
  }));
}

void RelayService::EndLinks() {
  const MutexLock lock(_mutex);
  for (Link* const link : _links) link->Cancel();
}

// A device over its address's limit gets a link, too, because gRPC needs one to refuse it.
grpc::ServerBidiReactor<Frame, Frame>* RelayService::Carry(grpc::CallbackServerContext* context) {
  const std::string address = ClientAddressOf(*context, _bounds.proxy);
  const MutexLock lock(_mutex);
  Load& load = _loads[address];
  auto* const link = new Link(*this, *context, address, load);  // deletes itself in OnDone()
  _silent[link] = Clock::now();
  _links.insert(link);
  ++load.links;
  if (load.links > _bounds.linksPerAddress) link->Cancel();
  return link;
}

// Returns whether this process may have caused a disconnection, because it is about to end or was suspended. A
// connection has survived a suspension if frames arrive well after it; earlier ones may have been queued during it.
bool RelayService::WasStalled(Clock::time_point lastFrame) const {
  const Clock::time_point now = Clock::now(), resumedAt = _resumedAt;
  const bool isStalled = now - _lastCheck.load() > stallThreshold;
  const bool hasJustResumed = now - resumedAt < returnTimeout;
  const bool hasSentSince = lastFrame >= resumedAt + stallThreshold;
  return _isInterrupted || isStalled || (hasJustResumed && !hasSentSince);
}

void RelayService::Watch() {
  constexpr std::chrono::milliseconds pause{500};
  MutexLock lock(_mutex);
  while (!_stopSignal.wait_for(lock.ForWaiting(), pause, [this]() REQUIRES(_mutex) { return _isStopping; })) {
    const Clock::time_point now = Clock::now();
    if (now - _lastCheck.load() > stallThreshold) _resumedAt = now;  // this process was suspended
    _lastCheck = now;
    CheckTimeouts(now);
  }
}

void RelayService::CheckTimeouts(Clock::time_point now) {
  for (const auto& [link, since] : _silent) {
    if (now - since > helloTimeout) link->Cancel();
  }
  for (const auto& [id, match] : _matches) CheckMatch(id, match, now);
  if (_redirectsPlayers)
    std::erase_if(_matches, [](const auto& entry) { return Match::RedirectLonePlayer(entry.second); });
  if (!_endedMatches.empty() || !_toRecord.empty() || !_maybeMoved.empty()) _wakeUp.notify_all();
}

// Handles players who haven't returned, and notes what the other threads should do about this match.
void RelayService::CheckMatch(const std::string& id, const std::shared_ptr<Match>& match, Clock::time_point now) {
  const MutexLock lock(match->mutex);
  for (const auto& [number, guest] : match->guests) {
    const bool isToRecord = match->host && guest->HasPlayed(now);  // for the leaderboard
    if (isToRecord) _toRecord[{id, match->host->Player(), guest->Player()}] = match;
  }
  match->EndLongAbsences(_redirectsPlayers ? absenceTimeoutElsewhere : absenceTimeout, now);
  match->CheckHost(now);

  const bool mayHaveMoved = _redirectsPlayers && !match->absent.empty();
  if (mayHaveMoved) _maybeMoved.insert(id);
  if (match->hasEnded) _endedMatches.insert(id);
}

// Runs on its own thread, because calls to the guest list may block.
void RelayService::QueryGuestList() {
  while (const std::function<void()> query = NextQuery()) query();
}

static std::string TakeFirst(std::set<std::string>& ids) { return ids.extract(ids.begin()).value(); }

// Waits for the next query to the guest list. Returns null when the relay ends.
std::function<void()> RelayService::NextQuery() {
  MutexLock lock(_mutex);
  _wakeUp.wait(lock.ForWaiting(), [this]() REQUIRES(_mutex) {
    return _isStopping || !_callers.empty() || !_maybeMoved.empty() || !_endedMatches.empty();
  });
  if (_isStopping) return nullptr;
  if (!_callers.empty()) {
    Link* const caller = _callers.front();
    _callers.pop_front();
    return [caller] { caller->Admit(); };
  }
  if (!_maybeMoved.empty()) return [this, id = TakeFirst(_maybeMoved)] { FollowMissingPlayer(id); };
  return [this, id = TakeFirst(_endedMatches)] { RemoveEnded(id); };
}

void RelayService::RemoveEnded(const std::string& matchId) {
  try {
    _guestList.Remove(matchId);
  } catch (...) {
    return;  // the match stays closed, and CheckTimeouts() tries again
  }
  const MutexLock lock(_mutex);
  _matches.erase(matchId);
  _endedMatches.erase(matchId);  // CheckTimeouts() may have added it again in the meantime
}

// If the missing player has reconnected to another process, sends the others there, too.
void RelayService::FollowMissingPlayer(const std::string& matchId) {
  try {
    if (!_guestList.HasMoved(matchId)) return;
  } catch (...) {
    return;  // the next CheckTimeouts() asks again
  }
  const MutexLock lock(_mutex);
  const auto match = _matches.find(matchId);
  if (match == _matches.end()) return;
  const std::shared_ptr<Match> moved = match->second;  // keeps the mutex alive after the removal
  const MutexLock matchLock(moved->mutex);
  if (moved->hasEnded) return;
  moved->RedirectPlayers();
  _matches.erase(match);
}

// Records matches that count for the leaderboard. Runs on its own thread, so that joining players needn't wait for it.
void RelayService::RecordMatches() {
  MutexLock lock(_mutex);
  while (true) {
    _wakeUp.wait(lock.ForWaiting(), [this]() REQUIRES(_mutex) { return _isStopping || !_toRecord.empty(); });
    if (_isStopping) return;
    const auto [played, match] = *_toRecord.begin();  // copies, which stay valid without the lock
    const auto& [id, host, guest] = played;
    _toRecord.erase(played);
    lock.Unlock();
    try {
      _guestList.Count(id, host, guest);
      const MutexLock matchLock(match->mutex);
      match->counted.insert(guest);
    } catch (...) {
      // The guest list has logged the reason. CheckTimeouts() will find this match again.
    }
    lock.Lock();
  }
}

}  // namespace warfleet::online
