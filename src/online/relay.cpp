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

// The players of one match. The mutex also protects the send queues of their links.
struct RelayService::Match {
  std::mutex mutex;
  Link* host = nullptr;
  std::map<uint64_t, Link*> guests;
  uint64_t lastGuest = 0;
  struct Absence {
    std::string place;
    Clock::time_point since;
  };
  std::map<uint64_t, Absence> absent;  // disconnected players who may return, by number; 0 is the host
  std::set<std::string> counted;       // guests with whom the match has already been counted
  // How much each player may still send, across all their connections.
  struct Allowance {
    double bytes = MaxBytesAtOnce;
    Clock::time_point at = Clock::now();
  };
  std::map<std::string, Allowance> allowances;
  bool hasEnded = false;
  Clock::time_point withoutHostSince = Clock::now();
};

// One device's stream. A read is always pending, so that the link notices when the stream ends.
class RelayService::Link final : public grpc::ServerBidiReactor<Frame, Frame> {
 public:
  Link(RelayService& relay, grpc::CallbackServerContext& context, std::pair<const std::string, Load>& home)
      : _relay(relay), _context(context), _home(home) {
    StartRead(&_incoming);
  }

  void OnReadDone(bool isRead) override {
    if (isRead && !_hasKnocked) {
      _hasKnocked = true;
      return Knock();
    }
    const std::lock_guard lock(_match->mutex);
    if (isRead) {
      if (_hasJoined) Forward();
      if (!_hasFinished) StartRead(&_incoming);
      return;
    }
    HandleDisconnect();
    _isOver = true;
    if (_waiting.empty()) {
      FinishOnce();
    } else {
      _context.TryCancel();  // otherwise the pending write might never end
    }
  }

  void OnWriteDone(bool isWritten) override {
    const std::lock_guard lock(_match->mutex);
    AddWaiting(-_waiting.front().ByteSizeLong());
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
    {
      const std::lock_guard lock(_match->mutex);
      HandleDisconnect();
    }
    {
      const std::lock_guard lock(_relay._mutex);
      _relay._silent.erase(this);
      AddWaiting(-_bytesWaiting);
      _relay._links.erase(this);
      --_home.second.links;
      if (_home.second.links == 0) _relay._loads.erase(_home.first);
    }
    delete this;
  }

  void Cancel() { _context.TryCancel(); }

  // Admits the device to its match, or refuses it. The first frame identifies the device and the match; no further
  // frame is read until the device is admitted.
  void Admit() {
    IGuestList::Entry entry;
    grpc::Status trouble;
    try {
      if (!_context.IsCancelled()) entry = _relay._guestList.Find(_incoming.open(), _home.first);
    } catch (...) {
      trouble = {grpc::StatusCode::UNAVAILABLE, "The service can't look up matches at the moment."};
    }
    const bool isPlayer = entry.role == IGuestList::Role::Host || entry.role == IGuestList::Role::Guest;
    if (isPlayer) EnterMatch(_incoming.open().allocation_id());

    // Keeps the mutex alive, because this link may be deleted as soon as the mutex is unlocked.
    const std::shared_ptr<Match> match = _match;
    const std::lock_guard lock(match->mutex);
    if (!trouble.ok()) {
      Close(trouble);
    } else if (!_context.IsCancelled()) {
      Join(entry);
    }
    if (!_hasFinished) StartRead(&_incoming);
  }

  // The functions below require that the match's mutex is locked, except for Knock(), EnterMatch() and the first
  // RedirectPlayers().

  void Send(Frame frame) {
    if (_isOver) return;
    AddWaiting(frame.ByteSizeLong());
    const bool isOverloaded = _home.second.bytes > maxBytesForAddress || _relay._bytes > maxBytesForAll;
    if (_bytesWaiting > (isOverloaded ? maxBytesUnderLoad : MaxBytesWaiting)) {
      _isOver = true;
      _status = {grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device received data too slowly."};
      _context.TryCancel();
      return;
    }
    _waiting.push_back(std::move(frame));
    if (_waiting.size() == 1) StartWrite(&_waiting.front());
  }

  // Ends the stream once all queued frames have been sent.
  void Close(grpc::Status status) {
    if (_isOver) return;
    _isOver = true;
    _status = std::move(status);
    if (_waiting.empty()) FinishOnce();
  }

  // Called when the host doesn't return, because it may have moved the match to another process. Disconnects a guest
  // who has already met the host, so that their device looks for it there. Returns whether it did.
  bool RedirectToHost() {
    if (!_returns) return false;
    GoOn("The host may have moved to another process.");
    return true;
  }

  // Returns whether the match with this guest counts for the leaderboard now. Both players must have been sending for
  // the whole minimum time.
  bool HasPlayed(Clock::time_point now) const {
    if (_player.empty()) return false;
    const Link& host = *_match->host;
    const Clock::time_point bothActiveSince = std::max({_metAt, _activeSince, host._activeSince});
    const Clock::time_point bothLastActive = std::min(_lastFrame, host._lastFrame);
    const bool isLongEnough = now - bothActiveSince >= std::chrono::seconds(_relay._bounds.matchCountsAfterInS);
    const bool areBothActive = now - bothLastActive < idleTimeout;
    return isLongEnough && areBothActive && !_match->counted.contains(_player);
  }
  const std::string& Player() const { return _player; }

  // Sends a player who is alone in the match to the next process, because the other player can't join here any more.
  // Does nothing while a disconnected player may still return. Returns whether the match can be removed from this
  // process.
  static bool RedirectPlayers(const std::shared_ptr<Match>& match) {
    const std::lock_guard lock(match->mutex);
    if (match->hasEnded) return false;
    const bool hasHost = match->host != nullptr;
    const bool hasGuests = !match->guests.empty();
    if (!hasHost && !hasGuests) return match.use_count() == 1;  // otherwise a player is joining
    if ((hasHost && hasGuests) || !match->absent.empty()) return false;
    RedirectPlayers(*match);
    return true;
  }
  static void RedirectPlayers(Match& match) {
    if (match.host) match.host->GoOn();
    for (const auto& [number, guest] : match.guests) guest->GoOn();
    match.host = nullptr;
    match.guests.clear();
    match.absent.clear();
  }

  static void TellOthers(Match& match, uint64_t leaver,
                         const std::string& reason = "The player is no longer connected.") {
    if (leaver > 0) {
      if (match.host) match.host->SendClosed(leaver, reason);
      return;
    }
    match.hasEnded = true;
    for (const auto& [number, guest] : match.guests) {
      guest->SendClosed(0, reason);
      guest->Close(grpc::Status::OK);
    }
  }

  void SendClosed(uint64_t peer, const std::string& reason) {
    Frame frame;
    frame.set_peer(peer);
    frame.mutable_closed()->set_reason(reason);
    Send(std::move(frame));
  }

 private:
  // Can also subtract, because unsigned sizes wrap around.
  void AddWaiting(size_t bytes) {
    _bytesWaiting += bytes;
    _home.second.bytes += bytes;
    _relay._bytes += bytes;
  }
  void FinishOnce() {
    if (_hasFinished) return;
    _hasFinished = true;
    Finish(_status);
  }
  void Refuse(const std::string& reason) { Close({grpc::StatusCode::PERMISSION_DENIED, reason}); }

  void Knock() {
    const std::lock_guard lock(_relay._mutex);
    _relay._silent.erase(this);
    _relay._callers.push_back(this);
    _relay._wakeUp.notify_all();
  }

  // Replaces the temporary match with the one that the device wants to join. The first to join creates it.
  void EnterMatch(const std::string& id) {
    const std::lock_guard lock(_relay._mutex);
    std::shared_ptr<Match>& match = _relay._matches[id];
    if (!match) match = std::make_shared<Match>();
    _match = match;
  }

  void Join(const IGuestList::Entry& entry) {
    using Role = IGuestList::Role;
    Match& match = *_match;
    _returns = _incoming.open().returns();
    _player = entry.player;
    _rating = entry.rating;
    RemoveFullAllowances(match);

    if (entry.role == Role::None || match.hasEnded) return Refuse("There is no such match, or it has ended.");
    if (entry.role == Role::Elsewhere)
      return Close({grpc::StatusCode::FAILED_PRECONDITION, "The match runs at another process.", entry.address});
    if (entry.role == Role::Host) {
      JoinAsHost(match);
    } else if (!JoinAsGuest(match, entry.guests)) {
      return;
    }

    _hasJoined = true;
    if (_returns) _mayReturnUntil = Clock::now() + returnTimeout;
    Send({});
    for (const auto& [number, guest] : match.guests) {
      if (match.host && (match.host == this || guest == this)) Introduce(*match.host, *guest);
    }
  }

  // Removes allowances that are full again, because a new player gets the same.
  static void RemoveFullAllowances(Match& match) {
    constexpr std::chrono::duration<double> untilFull{MaxBytesAtOnce / MaxBytesPerSecond};
    const Clock::time_point now = Clock::now();
    std::erase_if(match.allowances, [&](const auto& allowance) { return now - allowance.second.at > untilFull; });
  }

  void JoinAsHost(Match& match) {
    if (match.host) match.host->GiveWay();
    match.host = this;
    match.absent.erase(0);
  }

  // Returns false if the match is full. In that case, the stream has been closed.
  bool JoinAsGuest(Match& match, int maxGuests) {
    const std::string& place = _incoming.open().place();
    if (!place.empty()) _place = HashOf(place);
    if (_returns && !_place.empty()) ReplaceOldLink(match);

    const auto isFull = [&] { return static_cast<int>(match.guests.size()) >= maxGuests; };
    if (isFull()) FreeDuplicatePlace(match);
    if (isFull()) {
      if (_returns) {
        Close({grpc::StatusCode::UNAVAILABLE, "The match is full at the moment."});
      } else {
        Refuse("The match is full.");
      }
      return false;
    }

    if (!_place.empty()) EndAbsence(match);
    _number = ++match.lastGuest;
    match.guests[_number] = this;
    return true;
  }

  // Drops the guest's previous link if it hasn't ended yet.
  void ReplaceOldLink(Match& match) {
    const auto old = std::find_if(match.guests.begin(), match.guests.end(),
                                  [this](const auto& guest) { return guest.second->_place == _place; });
    if (old == match.guests.end()) return;
    old->second->GiveWay();
    match.guests.erase(old);
  }

  // Removes this guest from the absent players. If the guest starts over instead of resuming, tells the host that the
  // earlier link is gone.
  void EndAbsence(Match& match) {
    const auto isThisGuest = [this](const auto& absent) { return absent.first > 0 && absent.second.place == _place; };
    for (const auto& absent : match.absent) {
      if (!_returns && isThisGuest(absent)) TellOthers(match, absent.first);
    }
    std::erase_if(match.absent, isThisGuest);
  }

  // Frees a place in a full match, if another player occupies two.
  void FreeDuplicatePlace(Match& match) {
    const auto placesOf = [&match](const std::string& player) {
      return std::count_if(match.guests.begin(), match.guests.end(),
                           [&player](const auto& guest) { return guest.second->_player == player; });
    };
    const auto spare = std::find_if(match.guests.begin(), match.guests.end(), [&](const auto& guest) {
      const std::string& player = guest.second->_player;
      return !player.empty() && player != _player && placesOf(player) > 1;
    });
    if (spare == match.guests.end()) return;
    const uint64_t number = spare->first;
    spare->second->GiveWay();
    match.guests.erase(spare);
    TellOthers(match, number);
  }

  static void Introduce(Link& host, Link& guest) {
    if (guest._metAt == Clock::time_point()) guest._metAt = Clock::now();

    Frame toGuest;
    Rate(host, guest, *toGuest.mutable_open());
    guest.Send(std::move(toGuest));

    Frame toHost;
    toHost.set_peer(guest._number);
    Frame::Open& open = *toHost.mutable_open();
    Rate(guest, host, open);
    open.set_place(guest._place);
    open.set_player(guest._player);
    open.set_returns(std::exchange(guest._returns, true));
    host.Send(std::move(toHost));
  }

  static void Rate(const Link& peer, const Link& receiver, Frame::Open& open) {
    if (!peer._rating || !receiver._rating) return;
    open.set_rating(*peer._rating);
    open.set_own_rating(*receiver._rating);
  }

  void Forward() {
    if (_isOver || !IsWithinLimits()) return;
    _mayReturnUntil = {};
    if (_incoming.has_closed()) {
      HandleClosed(std::string(CutReason(_incoming.closed().reason())));
    } else if (!_incoming.has_data()) {
      Refuse("A frame had neither data nor a reason to close.");
    } else if (Link* const receiver = Receiver()) {
      _incoming.set_peer(_number);
      receiver->Send(std::move(_incoming));
      _incoming.Clear();
    }
  }

  // Returns the link to which the incoming frame is addressed, or null if that player isn't connected.
  Link* Receiver() const {
    const bool isHost = _number == 0;
    if (!isHost) return _match->host;
    const auto guest = _match->guests.find(_incoming.peer());
    return guest == _match->guests.end() ? nullptr : guest->second;
  }

  // A guest leaves the match with a Closed frame, and the host removes a guest with it.
  void HandleClosed(const std::string& reason) {
    const bool isHost = _number == 0;
    if (!isHost) {
      Leave(reason);
      Close(grpc::Status::OK);
    } else if (Link* const guest = Receiver()) {
      guest->SendClosed(0, reason);
      guest->Close(grpc::Status::OK);
    }
  }

  bool IsWithinLimits() {
    const Clock::time_point now = Clock::now();
    if (now - _lastFrame >= idleTimeout) _activeSince = now;
    _lastFrame = now;

    const size_t size = std::max(_incoming.data().size(), MinBytesCounted);
    Match::Allowance& allowance = _match->allowances[Sender()];
    const double elapsedInS = std::chrono::duration<double>(now - allowance.at).count();
    allowance.at = now;
    allowance.bytes =
        std::min(allowance.bytes + elapsedInS * MaxBytesPerSecond, MaxBytesAtOnce) - static_cast<double>(size);
    // It isn't the player's fault if frames piled up while this process was stalled.
    if (_relay.WasStalled()) allowance.bytes = std::max(allowance.bytes, 0.0);
    if (allowance.bytes >= 0 && size <= MaxMessageBytes) return true;
    Close({grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device sent too much."});
    return false;
  }

  // Returns whose allowance this link uses. A host's own relay doesn't know its guests' accounts, so it uses their
  // addresses.
  std::string Sender() const {
    if (_number == 0) return "";
    return _player.empty() ? _home.first : _player;
  }

  // Ends the stream but not the match: the device will reconnect, to another process if necessary.
  void GoOn(const char* reason = "The match continues at another process.") {
    _hasJoined = false;
    Close({grpc::StatusCode::UNAVAILABLE, reason});
  }

  // Drops this link in favour of a newer one. Usually that is the same player's, whose old connection hasn't ended yet.
  void GiveWay() {
    _hasJoined = false;
    _isOver = true;
    _context.TryCancel();
  }

  // Called when the stream ends. Without a Closed frame, the player may still return soon, and gets more time if this
  // process was stalled itself. Guests of a host's own relay have no _place by which it could recognise them, so they
  // count as gone immediately.
  void HandleDisconnect() {
    const Clock::time_point now = Clock::now();
    const bool hasLonger = _relay.WasStalled(_lastFrame) || now < _mayReturnUntil;
    const bool isKnownAgain = _number == 0 || !_place.empty();
    const bool mayReturn = _status.ok() && (hasLonger || isKnownAgain);
    if (!mayReturn) return Leave();

    if (!_hasJoined) return;
    _hasJoined = false;
    if (!hasLonger) _match->absent[_number] = {_place, now};
    _match->guests.erase(_number);
    if (_number > 0) return;
    _match->host = nullptr;
    _match->withoutHostSince = now;
  }

  void Leave(const std::string& reason = "The player is no longer connected.") {
    if (!_hasJoined) return;
    _hasJoined = false;
    _match->guests.erase(_number);
    if (_number == 0) _match->host = nullptr;
    TellOthers(*_match, _number, reason);
  }

  RelayService& _relay;
  grpc::CallbackServerContext& _context;
  std::pair<const std::string, Load>& _home;                  // shared by all links from the same address
  std::shared_ptr<Match> _match = std::make_shared<Match>();  // a temporary one until the device has joined
  uint64_t _number = 0;                                       // 0: the host; guests have 1 and up
  std::string _place;            // hash of a guest's secret, by which the relay recognises them
  bool _returns = false;         // the host already knows this guest
  std::string _player;           // the account's id; empty on a host's own relay
  std::optional<float> _rating;  // on the leaderboard
  Clock::time_point _metAt;      // when the guest first met the host
  // Until this time, or until the first frame, the player gets more time to return. The device may have given up on
  // this stream while it was waiting to be admitted.
  Clock::time_point _mayReturnUntil;
  Frame _incoming;
  std::deque<Frame> _waiting;  // send queue; the first frame is being written
  size_t _bytesWaiting = 0;
  Clock::time_point _lastFrame = Clock::now(), _activeSince = _lastFrame;
  bool _hasKnocked = false;
  bool _hasJoined = false;
  bool _isOver = false;
  bool _hasFinished = false;
  grpc::Status _status;
};

RelayService::RelayService(IGuestList& guestList, Bounds bounds)
    : _guestList(guestList),
      _bounds(bounds),
      _watch([this] { Watch(); }),
      _door([this] { QueryGuestList(); }),
      _clerk([this] { RecordMatches(); }) {}

RelayService::~RelayService() {
  {
    const std::lock_guard lock(_mutex);
    _ends = true;
  }
  _ending.notify_all();
  _wakeUp.notify_all();
  _watch.join();
  _door.join();
  _clerk.join();
}

std::vector<std::string> RelayService::Matches() const {
  const std::lock_guard lock(_mutex);
  std::vector<std::string> ids;
  for (const auto& [id, match] : _matches) ids.push_back(id);
  return ids;
}

int RelayService::Links() const {
  const std::lock_guard lock(_mutex);
  return static_cast<int>(_links.size());
}

int RelayService::Played() const {
  const std::lock_guard lock(_mutex);
  return static_cast<int>(std::count_if(_matches.begin(), _matches.end(), [](const auto& entry) {
    const std::lock_guard matchLock(entry.second->mutex);
    return entry.second->host && !entry.second->guests.empty();
  }));
}

void RelayService::Interrupt() { _isInterrupted = true; }

void RelayService::EndLinks() {
  const std::lock_guard lock(_mutex);
  for (Link* const link : _links) link->Cancel();
}

grpc::ServerBidiReactor<Frame, Frame>* RelayService::Carry(grpc::CallbackServerContext* context) {
  const std::string address = ClientAddressOf(*context, _bounds.proxy);
  const std::lock_guard lock(_mutex);
  auto& home = *_loads.try_emplace(address).first;
  auto* const link = new Link(*this, *context, home);  // deletes itself when it is over
  _silent[link] = Clock::now();
  _links.insert(link);
  ++home.second.links;
  if (home.second.links > _bounds.linksPerAddress) link->Cancel();
  return link;
}

// Returns whether a broken connection may be this process's own fault, because it was suspended or is about to end.
// After a suspension, that is no longer true for players who have sent frames since the backlog was read.
bool RelayService::WasStalled(Clock::time_point lastFrame) const {
  const Clock::time_point now = Clock::now(), resumedAt = _resumedAt;
  const bool isStalled = now - _lastCheck.load() > stallThreshold;
  const bool hasJustResumed = now - resumedAt < returnTimeout;
  const bool hasSentSince = lastFrame >= resumedAt + stallThreshold;
  return _isInterrupted || isStalled || (hasJustResumed && !hasSentSince);
}

void RelayService::Watch() {
  constexpr std::chrono::milliseconds pause{500};
  std::unique_lock lock(_mutex);
  while (!_ending.wait_for(lock, pause, [this] { return _ends; })) {
    const Clock::time_point now = Clock::now();
    if (now - _lastCheck.load() > stallThreshold) _resumedAt = now;
    _lastCheck = now;
    CheckTimeouts(now);
  }
}

// Handles links that stay silent, players who haven't returned, matches without a host, and matches that count now.
void RelayService::CheckTimeouts(Clock::time_point now) {
  for (const auto& [link, since] : _silent) {
    if (now - since > helloTimeout) link->Cancel();
  }
  for (const auto& [id, match] : _matches) {
    const std::lock_guard matchLock(match->mutex);
    for (const auto& [number, guest] : match->guests) {
      if (match->host && guest->HasPlayed(now)) _played[{id, match->host->Player(), guest->Player()}] = match;
    }
    EndLongAbsences(*match, now);
    if (_redirectsPlayers && !match->absent.empty()) _maybeMoved.insert(id);
    CheckHost(*match, now);
    if (match->hasEnded) _ended.insert(id);
  }
  if (_redirectsPlayers) std::erase_if(_matches, [](const auto& entry) { return Link::RedirectPlayers(entry.second); });
  if (!_ended.empty() || !_played.empty() || !_maybeMoved.empty()) _wakeUp.notify_all();
}

// Tells the others about players who haven't returned in time. Only the host is told about missing guests, so that has
// to wait while the host is missing, too.
void RelayService::EndLongAbsences(Match& match, Clock::time_point now) const {
  const Clock::duration timeout = _redirectsPlayers ? absenceTimeoutElsewhere : absenceTimeout;
  const auto hasGone = [&](const auto& absent) {
    const bool isHost = absent.first == 0;
    return now - absent.second.since > timeout && (isHost || match.host);
  };
  for (const auto& absent : match.absent) {
    if (hasGone(absent)) Link::TellOthers(match, absent.first);
  }
  std::erase_if(match.absent, hasGone);
}

// Ends the match if the host has been away for too long. Before that, sends guests to look for the host elsewhere.
void RelayService::CheckHost(Match& match, Clock::time_point now) {
  const Clock::duration withoutHost = match.host ? Clock::duration() : now - match.withoutHostSince;
  if (withoutHost > hostTimeout) match.hasEnded = true;
  if (match.hasEnded) {
    for (const auto& [number, guest] : match.guests) {
      guest->SendClosed(0, "The host did not connect in time.");
      guest->Close(grpc::Status::OK);
    }
  } else if (withoutHost > hostReturnTimeout && !match.absent.contains(0)) {
    std::erase_if(match.guests, [](const auto& guest) { return guest.second->RedirectToHost(); });
  }
}

// Runs on its own thread, because calls to the guest list may block.
void RelayService::QueryGuestList() {
  std::unique_lock lock(_mutex);
  while (true) {
    _wakeUp.wait(lock, [this] { return _ends || !_callers.empty() || !_maybeMoved.empty() || !_ended.empty(); });
    if (_ends) return;
    if (!_callers.empty()) {
      Link* const caller = _callers.front();
      _callers.pop_front();
      lock.unlock();
      caller->Admit();
    } else if (!_maybeMoved.empty()) {
      const std::string id = _maybeMoved.extract(_maybeMoved.begin()).value();
      lock.unlock();
      Follow(id);
    } else {
      const std::string id = _ended.extract(_ended.begin()).value();
      lock.unlock();
      RemoveEnded(id);
    }
    lock.lock();
  }
}

void RelayService::RemoveEnded(const std::string& id) {
  try {
    _guestList.Remove(id);
  } catch (...) {
    return;  // the match stays closed, and CheckTimeouts() tries again
  }
  const std::lock_guard lock(_mutex);
  _matches.erase(id);
  _ended.erase(id);  // CheckTimeouts() may have added it again in the meantime
}

// If the missing player has reconnected to another process, sends the others there, too.
void RelayService::Follow(const std::string& id) {
  bool hasMoved = false;
  try {
    hasMoved = _guestList.HasMoved(id);
  } catch (...) {
    // The next CheckTimeouts() asks again.
  }
  const std::lock_guard lock(_mutex);
  const auto match = _matches.find(id);
  if (!hasMoved || match == _matches.end()) return;
  const std::shared_ptr<Match> moved = match->second;
  const std::lock_guard matchLock(moved->mutex);
  if (moved->hasEnded) return;
  Link::RedirectPlayers(*moved);
  _matches.erase(match);
}

// Records matches that count for the leaderboard. Runs on its own thread, so that joining players needn't wait for it.
void RelayService::RecordMatches() {
  std::unique_lock lock(_mutex);
  while (true) {
    _wakeUp.wait(lock, [this] { return _ends || !_played.empty(); });
    if (_ends) return;
    const auto played = _played.extract(_played.begin());
    const auto& [id, host, guest] = played.key();
    lock.unlock();
    try {
      _guestList.Count(id, host, guest);
      const std::lock_guard matchLock(played.mapped()->mutex);
      played.mapped()->counted.insert(guest);
    } catch (...) {
      // The next CheckTimeouts() finds this match again.
    }
    lock.lock();
  }
}

}  // namespace warfleet::online
