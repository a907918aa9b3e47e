#include "online/relay.h"

#include <algorithm>

#include "online/address.h"
#include "online/hash.h"

namespace warfleet::online {

// When devices of one address, or all together, hold up so much, each of them may only be a moment behind.
static constexpr size_t mostBehind = 64 * 1024;
static constexpr size_t mostForAddress = 16 * 1024 * 1024, mostForAll = 512 * 1024 * 1024;
static constexpr std::chrono::seconds longestSilence{15}, longestWithoutHost{60};
static constexpr std::chrono::seconds longestReturn{10}, longestNap{3}, longestDetour{2};
static constexpr std::chrono::seconds longestPause{10};  // of whoever plays: devices speak many times a second
// Devices give up a way on which nothing is answered for some seconds, and come by a new one at once. When this process
// is busy both players' devices may do so, and neither of them has left.
static constexpr std::chrono::seconds longestAbsence{2};
// He has longer when he has to go to the process that has followed, and this one must hear of it.
static constexpr std::chrono::seconds longestAbsenceElsewhere{5};

// Whoever takes part in one match. Its mutex also guards what its links send.
struct RelayService::Match {
  std::mutex mutex;
  Link* host = nullptr;
  std::map<uint64_t, Link*> guests;
  uint64_t lastGuest = 0;
  struct Absence {
    std::string place;
    Clock::time_point since;
  };
  std::map<uint64_t, Absence> absent;  // whose ways have broken, 0 for the host: may be on their way back
  std::set<std::string> counted;       // the guests with whom it has lasted long enough
  // What each may send, by however many ways he comes.
  struct Allowance {
    double bytes = MostBytesAtOnce;
    Clock::time_point at = Clock::now();
  };
  std::map<std::string, Allowance> allowances;
  bool hasEnded = false;
  Clock::time_point withoutHostSince = Clock::now();
};

// One device's stream. A read is always open, so the end is always heard of.
class RelayService::Link final : public grpc::ServerBidiReactor<Frame, Frame> {
 public:
  Link(RelayService& relay, grpc::CallbackServerContext& context, std::pair<const std::string, Load>& home)
      : _relay(relay), _context(context), _home(home) {
    StartRead(&_incoming);
  }

  void OnReadDone(bool isRead) override {
    if (isRead && !std::exchange(_hasKnocked, true)) return Knock();
    const std::lock_guard lock(_match->mutex);
    if (!isRead) {
      Vanish();
      _isOver = true;
      if (_waiting.empty()) {
        FinishOnce();
      } else {
        _context.TryCancel();  // that write may never end by itself
      }
      return;
    }
    if (_hasJoined) Forward();
    if (!_hasFinished) StartRead(&_incoming);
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
      Vanish();
    }
    {
      const std::lock_guard lock(_relay._mutex);
      _relay._silent.erase(this);
      AddWaiting(-_bytesWaiting);
      _relay._links.erase(this);
      if (--_home.second.links == 0) _relay._loads.erase(_home.first);
    }
    delete this;
  }

  void Cancel() { _context.TryCancel(); }

  // The first frame has said who comes, and to which match. Nothing more is read until he is in.
  void ComeIn() {
    IGuestList::Entry entry;
    grpc::Status trouble;
    try {
      if (!_context.IsCancelled()) entry = _relay._guestList.Find(_incoming.open(), _home.first);
    } catch (...) {
      trouble = {grpc::StatusCode::UNAVAILABLE, "The service can't look after matches for the moment."};
    }
    if (entry.role == IGuestList::Role::Host || entry.role == IGuestList::Role::Guest) {
      const std::lock_guard lock(_relay._mutex);
      std::shared_ptr<Match>& match = _relay._matches[_incoming.open().allocation_id()];
      if (!match) match = std::make_shared<Match>();
      _match = match;
    }
    const std::shared_ptr<Match> match = _match;  // this link may be gone as soon as the lock is
    const std::lock_guard lock(match->mutex);
    if (!trouble.ok()) {
      Close(trouble);
    } else if (!_context.IsCancelled()) {
      Join(entry);
    }
    if (!_hasFinished) StartRead(&_incoming);
  }

  // All below with the match's mutex held.

  void Send(Frame frame) {
    if (_isOver) return;
    AddWaiting(frame.ByteSizeLong());
    const bool isTight = _home.second.bytes > mostForAddress || _relay._bytes > mostForAll;
    if (_bytesWaiting > (isTight ? mostBehind : MostBytesWaiting)) {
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

  // The host, who knows this guest, does not come back here: he may have moved the match to another process.
  bool MustFollowHost() {
    if (!_returns) return false;
    GoOn("The host is not here.");
    return true;
  }

  // With this guest the match has become one that counts: both have been talking all the time.
  bool HasPlayed(Clock::time_point now) const {
    const Link& host = *_match->host;
    const Clock::time_point since = std::max({_metAt, _speaksSince, host._speaksSince});
    return !_player.empty() && now - since >= std::chrono::seconds(_relay._bounds.matchCountsAfterInS) &&
           now - std::min(_lastFrame, host._lastFrame) < longestPause && !_match->counted.contains(_player);
  }
  const std::string& Player() const { return _player; }

  // Whether nothing is left of it here. Who is missing could not come in any more; who has only lost his way for a
  // moment is not missing yet.
  static bool SendOn(const std::shared_ptr<Match>& match) {
    const std::lock_guard lock(match->mutex);
    if (match->hasEnded) return false;
    if (!match->host && match->guests.empty()) return match.use_count() == 1;  // or somebody is coming in
    if ((match->host && !match->guests.empty()) || !match->absent.empty()) return false;
    SendOn(*match);
    return true;
  }
  static void SendOn(Match& match) {
    if (match.host) match.host->GoOn();
    for (const auto& [number, guest] : match.guests) guest->GoOn();
    match.host = nullptr;
    match.guests.clear();
    match.absent.clear();
  }

  static void TellOthers(Match& match, uint64_t whoHasGone, const std::string& reason = "The player has gone.") {
    if (whoHasGone > 0) {
      if (match.host) match.host->SendClosed(whoHasGone, reason);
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
  // Less, too: sizes go round.
  void AddWaiting(size_t bytes) {
    _bytesWaiting += bytes;
    _home.second.bytes += bytes;
    _relay._bytes += bytes;
  }
  void FinishOnce() {
    if (!std::exchange(_hasFinished, true)) Finish(_status);
  }
  void Refuse(const std::string& reason) { Close({grpc::StatusCode::PERMISSION_DENIED, reason}); }

  void Knock() {
    const std::lock_guard lock(_relay._mutex);
    _relay._silent.erase(this);
    _relay._callers.push_back(this);
    _relay._news.notify_all();
  }

  void Join(const IGuestList::Entry& entry) {
    using Role = IGuestList::Role;
    const Frame::Open& who = _incoming.open();
    Match& match = *_match;
    _returns = who.returns();
    _player = entry.player;
    _rating = entry.rating;
    std::erase_if(match.allowances, [now = Clock::now()](const auto& other) {
      constexpr std::chrono::duration<double> untilFull{MostBytesAtOnce / MostBytesPerSecond};
      return now - other.second.at > untilFull;  // as if he came for the first time
    });
    if (entry.role == Role::None || match.hasEnded) return Refuse("There is no such match, or it has ended.");
    if (entry.role == Role::Elsewhere)
      return Close({grpc::StatusCode::FAILED_PRECONDITION, "Another process carries this match.", entry.address});
    if (entry.role == Role::Host) {
      if (match.host) match.host->GiveWay();
      match.host = this;
      match.absent.erase(0);
    } else {
      if (!who.place().empty()) _place = HashOf(who.place());
      const auto before = std::find_if(match.guests.begin(), match.guests.end(),
                                       [this](const auto& guest) { return guest.second->_place == _place; });
      if (_returns && !_place.empty() && before != match.guests.end()) {
        before->second->GiveWay();
        match.guests.erase(before);
      }
      const auto isFull = [&] { return static_cast<int>(match.guests.size()) >= entry.guests; };
      if (isFull()) GiveWayToOthers(match);
      if (isFull()) {
        return _returns ? Close({grpc::StatusCode::UNAVAILABLE, "Others stand at the door."})
                        : Refuse("The match is full.");
      }
      std::erase_if(match.absent, [&](const auto& absent) {
        const bool isHe = absent.first > 0 && !_place.empty() && absent.second.place == _place;
        if (isHe && !_returns) TellOthers(match, absent.first);  // he has not met his host yet, and begins anew
        return isHe;
      });
      _number = ++match.lastGuest;
      match.guests[_number] = this;
    }
    _hasJoined = true;
    if (_returns) _mayReturnUntil = Clock::now() + longestReturn;
    Send({});
    for (const auto& [number, guest] : match.guests) {
      if (match.host && (match.host == this || guest == this)) Introduce(*match.host, *guest);
    }
  }

  // Whoever has taken two places leaves one to a player who has none.
  void GiveWayToOthers(Match& match) {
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
    Frame frame;
    Rate(host, guest, *frame.mutable_open());
    guest.Send(frame);
    frame.set_peer(guest._number);
    Rate(guest, host, *frame.mutable_open());
    frame.mutable_open()->set_place(guest._place);
    frame.mutable_open()->set_player(guest._player);
    frame.mutable_open()->set_returns(std::exchange(guest._returns, true));
    host.Send(std::move(frame));
  }

  static void Rate(const Link& peer, const Link& receiver, Frame::Open& open) {
    if (!peer._rating || !receiver._rating) return;
    open.set_rating(*peer._rating);
    open.set_own_rating(*receiver._rating);
  }

  void Forward() {
    if (_isOver || !IsWithinLimits()) return;
    _mayReturnUntil = {};
    const bool isHost = _number == 0;
    Link* to = _match->host;
    if (isHost) {
      const auto guest = _match->guests.find(_incoming.peer());
      to = guest == _match->guests.end() ? nullptr : guest->second;
    }
    if (_incoming.has_closed()) {
      const std::string reason(CutReason(_incoming.closed().reason()));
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
    const size_t size = std::max(_incoming.data().size(), LeastBytesCounted);
    Match::Allowance& own = _match->allowances[Sender()];
    const double seconds = std::chrono::duration<double>(now - std::exchange(own.at, now)).count();
    own.bytes = std::min(own.bytes + seconds * MostBytesPerSecond, MostBytesAtOnce) - static_cast<double>(size);
    if (_relay.WasAway()) own.bytes = std::max(own.bytes, 0.0);  // it has piled up here
    if (now - _lastFrame >= longestPause) _speaksSince = now;
    _lastFrame = now;
    if (own.bytes >= 0 && size <= LongestMessage) return true;
    Close({grpc::StatusCode::RESOURCE_EXHAUSTED, "Your device sent too much."});
    return false;
  }

  // Players of a match without a service have no account.
  std::string Sender() const { return _number == 0 ? "" : _player.empty() ? _home.first : _player; }

  // His device looks for the match anew. He has not left it.
  void GoOn(const char* reason = "The match goes on elsewhere.") {
    _hasJoined = false;
    Close({grpc::StatusCode::UNAVAILABLE, reason});
  }

  // The same player has come by a new way, before the end of the old one was heard of.
  void GiveWay() {
    _hasJoined = false;
    _isOver = true;
    _context.TryCancel();
  }

  // Whose way ends without a word has gone when he does not come back soon; when the service was away itself, he has
  // longer. On a cable nobody comes back.
  void Vanish() {
    const Clock::time_point now = Clock::now();
    const bool hasLonger = _relay.WasAway(_lastFrame) || now < _mayReturnUntil;
    const bool isKnownAgain = _number == 0 || !_place.empty();
    if (!_status.ok() || (!hasLonger && !isKnownAgain)) return Leave();
    if (!std::exchange(_hasJoined, false)) return;
    if (!hasLonger) _match->absent[_number] = {_place, now};
    _match->guests.erase(_number);
    if (_number > 0) return;
    _match->host = nullptr;
    _match->withoutHostSince = now;
  }

  void Leave(const std::string& reason = "The player has gone.") {
    if (!std::exchange(_hasJoined, false)) return;
    _match->guests.erase(_number);
    if (_number == 0) _match->host = nullptr;
    TellOthers(*_match, _number, reason);
  }

  RelayService& _relay;
  grpc::CallbackServerContext& _context;
  std::pair<const std::string, Load>& _home;                  // all from the same address
  std::shared_ptr<Match> _match = std::make_shared<Match>();  // one of his own until he is in
  uint64_t _number = 0;                                       // the host's; guests have 1 and up
  std::string _place;                                         // of a guest: the hash of what he knows
  bool _returns = false;                                      // and the host knows him
  std::string _player;                                        // empty: nobody knows who he is
  std::optional<float> _rating;                               // on the leaderboard
  Clock::time_point _metAt;                                   // a guest his host
  Clock::time_point _mayReturnUntil;  // unless he speaks: his device may have given up this way before it was let in
  Frame _incoming;
  std::deque<Frame> _waiting;  // the first is being written
  size_t _bytesWaiting = 0;
  Clock::time_point _lastFrame = Clock::now(), _speaksSince = _lastFrame;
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
      _door([this] { KeepDoor(); }),
      _clerk([this] { KeepBooks(); }) {}

RelayService::~RelayService() {
  {
    const std::lock_guard lock(_mutex);
    _ends = true;
  }
  _ending.notify_all();
  _news.notify_all();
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
  const std::string address = HomeOf(*context, _bounds.proxy);
  const std::lock_guard lock(_mutex);
  auto& home = *_loads.try_emplace(address).first;
  auto* const link = new Link(*this, *context, home);  // it ends itself
  _silent[link] = Clock::now();
  _links.insert(link);
  if (++home.second.links > _bounds.linksPerAddress) link->Cancel();
  return link;
}

// A process that was stopped for a while finds many ways broken, and none of it is the players' doing. That is over for
// whoever was heard of when all that had piled up was read.
bool RelayService::WasAway(Clock::time_point heardOf) const {
  const Clock::time_point now = Clock::now(), awake = _awake;
  return _isInterrupted || now - _lastLook.load() > longestNap ||
         (now - awake < longestReturn && heardOf < awake + longestNap);
}

void RelayService::Watch() {
  constexpr std::chrono::milliseconds pause{500};
  std::unique_lock lock(_mutex);
  while (!_ending.wait_for(lock, pause, [this] { return _ends; })) {
    const Clock::time_point now = Clock::now();
    if (now - _lastLook.load() > longestNap) _awake = now;
    _lastLook = now;
    LookAround(now);
  }
}

// Who never said a word, who has not come back, and matches without a host.
void RelayService::LookAround(Clock::time_point now) {
  for (const auto& [link, since] : _silent) {
    if (now - since > longestSilence) link->Cancel();
  }
  for (const auto& [id, match] : _matches) {
    const std::lock_guard matchLock(match->mutex);
    for (const auto& [number, guest] : match->guests) {
      if (match->host && guest->HasPlayed(now)) _played[{id, match->host->Player(), guest->Player()}] = match;
    }
    std::erase_if(match->absent, [&](const auto& player) {
      const bool isHost = player.first == 0;
      const Clock::duration longest = _sendsOn ? longestAbsenceElsewhere : longestAbsence;
      const bool hasGone = now - player.second.since > longest && (isHost || match->host);
      if (hasGone) Link::TellOthers(*match, player.first);
      return hasGone;
    });
    if (_sendsOn && !match->absent.empty()) _left.insert(id);
    const Clock::duration withoutHost = match->host ? Clock::duration() : now - match->withoutHostSince;
    if (withoutHost > longestWithoutHost) match->hasEnded = true;
    if (match->hasEnded) {
      _ended.insert(id);
      for (const auto& [number, guest] : match->guests) {
        guest->SendClosed(0, "The host did not come.");
        guest->Close(grpc::Status::OK);
      }
    } else if (withoutHost > longestDetour && !match->absent.contains(0)) {
      std::erase_if(match->guests, [](const auto& guest) { return guest.second->MustFollowHost(); });
    }
  }
  if (_sendsOn) std::erase_if(_matches, [](const auto& entry) { return Link::SendOn(entry.second); });
  if (!_ended.empty() || !_played.empty() || !_left.empty()) _news.notify_all();
}

// All that needs the list of guests, which may take its time. Nobody else waits for that.
void RelayService::KeepDoor() {
  std::unique_lock lock(_mutex);
  while (true) {
    _news.wait(lock, [this] { return _ends || !_callers.empty() || !_left.empty() || !_ended.empty(); });
    if (_ends) return;
    if (!_callers.empty()) {
      Link* const caller = _callers.front();
      _callers.pop_front();
      lock.unlock();
      caller->ComeIn();
      lock.lock();
      continue;
    }
    if (!_left.empty()) {
      const std::string id = _left.extract(_left.begin()).value();
      lock.unlock();
      Follow(id);
      lock.lock();
      continue;
    }
    const std::string id = _ended.extract(_ended.begin()).value();
    lock.unlock();
    bool isRemoved = true;
    try {
      _guestList.Remove(id);
    } catch (...) {
      isRemoved = false;  // it stays closed until that works
    }
    lock.lock();
    if (!isRemoved) continue;
    _matches.erase(id);
    _ended.erase(id);  // it may have been found again meanwhile
  }
}

// Whoever is still here goes where the missing one has come back.
void RelayService::Follow(const std::string& id) {
  bool hasMoved = false;
  try {
    hasMoved = _guestList.HasMoved(id);
  } catch (...) {
    // The next look around asks again.
  }
  const std::lock_guard lock(_mutex);
  const auto match = _matches.find(id);
  if (!hasMoved || match == _matches.end()) return;
  const std::shared_ptr<Match> moved = match->second;
  const std::lock_guard matchLock(moved->mutex);
  if (moved->hasEnded) return;
  Link::SendOn(*moved);
  _matches.erase(match);
}

// What has been played is written down, and nobody stands at the door for it.
void RelayService::KeepBooks() {
  std::unique_lock lock(_mutex);
  while (true) {
    _news.wait(lock, [this] { return _ends || !_played.empty(); });
    if (_ends) return;
    const auto played = _played.extract(_played.begin());
    const auto& [id, host, guest] = played.key();
    lock.unlock();
    try {
      _guestList.Count(id, host, guest);
      const std::lock_guard matchLock(played.mapped()->mutex);
      played.mapped()->counted.insert(guest);
    } catch (...) {
      // The next look around finds it again.
    }
    lock.lock();
  }
}

}  // namespace warfleet::online
