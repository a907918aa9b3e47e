#include "online/lobbies.h"

#include <algorithm>
#include <charconv>

#include "online/allocations.h"

// Stores missing numbers as null.
template <>
struct soci::type_conversion<std::optional<double>> {
  using base_type = double;
  static void to_base(const std::optional<double>& number, double& stored, indicator& state) {
    stored = number.value_or(0);
    state = number ? i_ok : i_null;
  }
  static void from_base(double, indicator, std::optional<double>&) {}  // the service never reads these columns
};

namespace warfleet::online {

static constexpr int64_t lifeMs = 30'000;

static Refusal NotFound() { return {grpc::StatusCode::NOT_FOUND, "There is no such lobby.", LOBBY_NOT_FOUND}; }
static Refusal NotPermitted() {
  return {grpc::StatusCode::PERMISSION_DENIED, "Only the lobby's host may do that.", NOT_PERMITTED};
}

// Caches parsed lobbies, because everyone who is looking for an opponent reads the same ones again and again.
static Lobby ParseLobby(const std::string& json) {
  constexpr size_t maxCached = 500;
  static Mutex mutex;
  static std::unordered_map<std::string, std::shared_ptr<const Lobby>> cache GUARDED_BY(mutex);

  std::shared_ptr<const Lobby> cached;  // so that the lobby is copied without holding the mutex
  {
    const MutexLock lock(mutex);
    const auto found = cache.find(json);
    if (found != cache.end()) cached = found->second;
  }
  if (cached) return *cached;

  const auto parsed = std::make_shared<Lobby>();
  ParseJson(json, *parsed);
  {
    const MutexLock lock(mutex);
    if (cache.size() >= maxCached) cache.clear();
    cache[json] = parsed;
  }
  return *parsed;
}

static LobbyPlayer* FindPlayer(Lobby& lobby, const std::string& id) {
  const auto found = std::find_if(lobby.mutable_players()->begin(), lobby.mutable_players()->end(),
                                  [&](const LobbyPlayer& player) { return player.player_id() == id; });
  return found == lobby.mutable_players()->end() ? nullptr : &*found;
}

bool IsInvited(const Records::Session& session, const std::string& player, const std::string& host,
               const std::string& joinCode) {
  const std::optional<std::string> record =
      session.Read<std::string>("SELECT record FROM lobbies WHERE host_id = :host AND expires > :now", host, Now());
  if (!record) return false;
  Lobby lobby = ParseLobby(*record);
  if (!FindPlayer(lobby, player)) return false;
  // Checks all of the lobby's data, because only the game knows the key under which it stores the code.
  return std::any_of(lobby.data().begin(), lobby.data().end(),
                     [&](const auto& entry) { return entry.second.value() == joinCode; });
}

// Returns the lobby without the data that the viewer may not see.
static Lobby SeenBy(const std::string& viewer, Lobby lobby) {
  const bool isMember = FindPlayer(lobby, viewer) != nullptr;
  const auto hide = [&](google::protobuf::Map<std::string, LobbyValue>& data, const std::string& owner) {
    for (auto entry = data.begin(); entry != data.end();) {
      const Visibility visibility = entry->second.visibility();
      const bool isSeen = visibility == PUBLIC || (visibility == MEMBER && isMember) || viewer == owner;
      entry = isSeen ? std::next(entry) : data.erase(entry);
    }
  };
  hide(*lobby.mutable_data(), lobby.host_id());
  lobby.clear_sent_away();
  for (LobbyPlayer& player : *lobby.mutable_players()) {
    hide(*player.mutable_data(), player.player_id());
    player.clear_home();
  }
  return lobby;
}

static std::optional<double> NumberOf(const LobbyValue& value) {
  double number = 0;
  const std::string& text = value.value();
  const char* const textEnd = text.data() + text.size();
  const auto [end, fault] = std::from_chars(text.data(), textEnd, number);
  const bool isNumber = fault == std::errc() && end == textEnd && std::isfinite(number);
  return isNumber ? std::optional(number) : std::nullopt;
}

static void Merge(const google::protobuf::Map<std::string, LobbyValue>& changes,
                  google::protobuf::Map<std::string, LobbyValue>& data) {
  constexpr size_t maxEntries = 20;
  for (const auto& [key, value] : changes) data[key] = value;
  if (data.size() > maxEntries) throw Invalid("A lobby has too much data.");
}

// Changes the lobby before checking it. If this throws, callers don't store the lobby.
static void Apply(const LobbyChange& change, Lobby& lobby) {
  constexpr size_t maxNameLength = 128;
  constexpr int maxPlayers = 16;
  if (change.has_name()) lobby.set_name(change.name());
  if (change.has_max_players()) lobby.set_max_players(change.max_players());
  if (change.has_is_private()) lobby.set_is_private(change.is_private());
  if (change.has_is_locked()) lobby.set_is_locked(change.is_locked());

  if (lobby.name().empty() || lobby.name().size() > maxNameLength) throw Invalid("A lobby's name has 1 to 128 bytes.");
  if (lobby.max_players() < std::max(1, lobby.players_size()) || lobby.max_players() > maxPlayers)
    throw Invalid("A lobby has room for 1 to 16 players.");
  Merge(change.data(), *lobby.mutable_data());
}

static void Apply(const LobbyPlayer& change, LobbyPlayer& player) {
  constexpr size_t maxLength = 256;
  if (change.allocation_id().size() > maxLength || change.connection_info().size() > maxLength)
    throw Invalid("The player's connection data is too long.");

  if (!change.allocation_id().empty()) player.set_allocation_id(change.allocation_id());
  if (!change.connection_info().empty()) player.set_connection_info(change.connection_info());
  Merge(change.data(), *player.mutable_data());
}

// In bytes. A query returns many lobbies at once, and the game only accepts responses of limited size.
static constexpr size_t maxLobbySize = 4096, maxPlayerSize = 1024, maxListSize = 512 * 1024;
static void CheckSize(const Lobby& lobby) {
  const auto isTooLong = [](const LobbyPlayer& player) { return player.ByteSizeLong() > maxPlayerSize; };
  if (lobby.ByteSizeLong() > maxLobbySize || std::any_of(lobby.players().begin(), lobby.players().end(), isTooLong))
    throw Invalid("A lobby holds 4 KB, and 1 KB of it for each player.");
}

// Returns the number of free places, or -1 for a private or locked lobby, so that no query finds it.
static int AvailableSlots(const Lobby& lobby) {
  const bool isClosed = lobby.is_private() || lobby.is_locked();
  return isClosed ? -1 : lobby.max_players() - lobby.players_size();
}

// Returns the values of the columns n1 to n5, by which queries can sort.
static std::array<std::optional<double>, 5> NumbersOf(const Lobby& lobby) {
  std::array<std::optional<double>, 5> numbers;
  for (const auto& [key, value] : lobby.data()) {
    const bool hasColumn = value.index() >= N1 && value.index() <= N5;
    const std::optional<double> number = NumberOf(value);
    if (hasColumn && number) numbers[static_cast<size_t>(value.index() - N1)] = number;
  }
  return numbers;
}

// A lobby from the database. Each change increments the version, so that a call can notice changes by others.
struct StoredLobby {
  Lobby lobby;
  std::string host;  // the host before this call changes the lobby
  int64_t version = 0, expires = 0;
};

static StoredLobby ReadLobby(const Records::Session& session, const LobbyChange& request) {
  const bool isByCode = !request.lobby_code().empty();
  const std::string& name = isByCode ? request.lobby_code() : request.lobby_id();
  const int64_t now = Now();
  StoredLobby stored;
  std::string record;
  *session << "SELECT record, version, expires FROM lobbies WHERE " << (isByCode ? "lobby_code" : "lobby_id")
           << " = :name AND expires > :now",
      soci::use(name), soci::use(now), soci::into(record), soci::into(stored.version), soci::into(stored.expires);
  if (!session->got_data()) throw NotFound();
  stored.lobby = ParseLobby(record);
  stored.host = stored.lobby.host_id();
  return stored;
}

static bool TryUpdate(const Records::Session& session, const Lobby& lobby, int64_t expires, int64_t version) {
  const auto [n1, n2, n3, n4, n5] = NumbersOf(lobby);
  return session.TryChange(
      "UPDATE lobbies SET host_id = :host, version = version + 1, expires = :expires, available_slots = :slots,"
      " n1 = :n1, n2 = :n2, n3 = :n3, n4 = :n4, n5 = :n5, record = :record WHERE lobby_id = :id AND version = :version",
      lobby.host_id(), expires, AvailableSlots(lobby), n1, n2, n3, n4, n5, ToJson(lobby), lobby.lobby_id(), version);
}

// Replaces the lobby that the host had before.
static void InsertLobby(const Records::Session& session, const Lobby& lobby) {
  const auto [n1, n2, n3, n4, n5] = NumbersOf(lobby);
  session.Execute(
      "INSERT INTO lobbies (lobby_id, lobby_code, host_id, version, expires, created, available_slots,"
      " n1, n2, n3, n4, n5, record)"
      " VALUES (:id, :code, :host, 1, :expires, :created, :slots, :n1, :n2, :n3, :n4, :n5, :record)"
      " ON CONFLICT (host_id) DO UPDATE SET lobby_id = excluded.lobby_id, lobby_code = excluded.lobby_code,"
      " version = excluded.version, expires = excluded.expires, created = excluded.created,"
      " available_slots = excluded.available_slots, n1 = excluded.n1, n2 = excluded.n2, n3 = excluded.n3,"
      " n4 = excluded.n4, n5 = excluded.n5, record = excluded.record",
      lobby.lobby_id(), lobby.lobby_code(), lobby.host_id(), Now() + lifeMs, lobby.created(), AvailableSlots(lobby), n1,
      n2, n3, n4, n5, ToJson(lobby));
}

// Deletes the new host's other lobbies. They must go before TryUpdate(), because a player can host only one.
static void DeleteOthers(const Records::Session& session, const Lobby& lobby) {
  session.Execute("DELETE FROM lobbies WHERE host_id = :host AND lobby_id <> :id", lobby.host_id(), lobby.lobby_id());
}

// Saves the lobby after the player has changed it. Returns false if another call has changed it in the meantime.
static bool TrySave(const Records::Session& session, const StoredLobby& stored, const std::string& player) {
  const Lobby& lobby = stored.lobby;
  if (lobby.players().empty())
    return session.TryChange("DELETE FROM lobbies WHERE lobby_id = :id AND version = :version", lobby.lobby_id(),
                             stored.version);

  CheckSize(lobby);
  const bool hasNewHost = lobby.host_id() != stored.host;
  if (hasNewHost) DeleteOthers(session, lobby);
  const bool isByHost = player == stored.host;
  const int64_t expires = isByHost ? Now() + lifeMs : stored.expires;  // only the host keeps the lobby alive
  return TryUpdate(session, lobby, expires, stored.version);
}

template <class Change>
Lobby LobbiesService::ChangeLobby(const std::string& player, const LobbyChange& request, Change change) {
  constexpr int maxTries = 20;
  for (int i = 0; i < maxTries; ++i) {
    const Records::Session session(_desk.records);
    StoredLobby stored = ReadLobby(session, request);
    change(stored.lobby);
    if (TrySave(session, stored, player)) return std::move(stored.lobby);
  }
  throw Refusal{grpc::StatusCode::ABORTED, "Too many players are changing this lobby at once."};
}

void PlayersByAddress::AddOrRefuse(const std::string& address, const std::string& player) {
  constexpr size_t addressesBeforeCleanup = 4096;
  const MutexLock lock(_mutex);
  if (_players.size() > addressesBeforeCleanup) {
    for (auto& [other, players] : _players) RemoveExpired(players);
    std::erase_if(_players, [](const auto& entry) { return entry.second.empty(); });
  }

  Players& players = _players[address];
  RemoveExpired(players);
  const bool isFull = static_cast<int>(players.size()) >= _max;
  if (isFull && !players.contains(player))
    throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many players at your address are in lobbies.", RATE_LIMIT};
  players[player] = Clock::now() + std::chrono::milliseconds(lifeMs);
}

void PlayersByAddress::Remove(const std::string& address, const std::string& player) {
  const MutexLock lock(_mutex);
  const auto found = _players.find(address);
  if (found != _players.end()) found->second.erase(player);
}

// The list `sent_away` contains a lobby's former members: the ids of all players whom the host has removed, and a trace
// of everyone who left. A trace consists of two shortened hashes: first that of the player's address, called "home"
// here, which all players behind one internet connection share, and then that of the player's id.
static constexpr size_t homeLength = 16;
static std::string HashedHome(const std::string& address) { return HashOf(address).substr(0, homeLength); }
static std::string TraceOf(const std::string& player, const std::string& home) {
  return home + HashOf(player).substr(0, homeLength);
}

// Drops the two oldest entries of a full list, because a player whom the host removes adds two: a trace and an id.
static void AddTrace(const LobbyPlayer& leaver, Lobby& lobby) {
  constexpr int maxSentAway = 24;
  if (!leaver.home().empty()) lobby.add_sent_away(TraceOf(leaver.player_id(), leaver.home()));
  if (lobby.sent_away_size() > maxSentAway) lobby.mutable_sent_away()->DeleteSubrange(0, 2);
}

static void Remove(const std::string& player, Lobby& lobby) {
  const auto found = std::find_if(lobby.players().begin(), lobby.players().end(),
                                  [&](const LobbyPlayer& other) { return other.player_id() == player; });
  if (found == lobby.players().end())
    throw Refusal{grpc::StatusCode::NOT_FOUND, "That player is not in this lobby.", PLAYER_NOT_FOUND};

  AddTrace(*found, lobby);
  lobby.mutable_players()->erase(found);
  const bool needsHost = lobby.host_id() == player && !lobby.players().empty();
  if (needsHost) lobby.set_host_id(lobby.players(0).player_id());  // the player who has waited longest
}

// Returns how many players from this address have left the lobby. Each trace begins with the address's hash.
static size_t CountLeavers(const std::string& home, const Lobby& lobby) {
  std::set<std::string> traces;
  for (const std::string& entry : lobby.sent_away()) {
    if (entry.starts_with(home)) traces.insert(entry);
  }
  return traces.size();
}

// Returns whether the host has removed the player, or whether this player or others from the same address have left too
// often. An attacker may use a new account each time.
static bool IsSentAway(const std::string& player, const std::string& home, const Lobby& lobby) {
  constexpr int maxVisits = 3, maxLeavers = 3;
  const auto& entries = lobby.sent_away();
  if (entries.empty()) return false;
  const bool wasRemovedByHost = std::count(entries.begin(), entries.end(), player) > 0;
  const auto visits = std::count(entries.begin(), entries.end(), TraceOf(player, home));
  return wasRemovedByHost || visits >= maxVisits || CountLeavers(home, lobby) >= maxLeavers;
}

// Returns whether the player is sent away, or whether either side has met several players from the other's address in
// the last few minutes. Those meetings were too short for matches, so it is time to try other opponents.
bool LobbiesService::IsBarred(const std::string& player, const std::string& home, Lobby& lobby) {
  if (IsSentAway(player, home, lobby) || _meetings.TooManyFrom(lobby.host_id() + home)) return true;
  const LobbyPlayer* const host = FindPlayer(lobby, lobby.host_id());
  return host && _meetings.TooManyFrom(player + host->home());
}

// Remembers that the guest and the host have met, unless they share an address and so aren't strangers.
void LobbiesService::RecordMeeting(const std::string& guest, const std::string& home, Lobby& lobby) {
  const LobbyPlayer* const host = FindPlayer(lobby, lobby.host_id());
  if (!host || host->home().empty() || host->home() == home) return;
  _meetings.Add(guest + host->home(), host->player_id());
  _meetings.Add(host->player_id() + home, guest);
}

// Revokes a player's key to the host's match after they have left the lobby. Does nothing if the lobby is closed,
// because then the host and the guest have met, and both leave the lobby to play.
void LobbiesService::WithdrawInvitation(const std::string& player, const Lobby& lobby) {
  if (!lobby.is_private() && !lobby.is_locked()) Uninvite(Records::Session(_desk.records), player, lobby);
}

// Removes a guest from the lobby that they joined before. Otherwise, they would take up a place in two lobbies.
void LobbiesService::LeavePreviousLobby(const std::string& player, const std::string& lobbyId) {
  constexpr size_t maxPlayers = 100'000;
  LobbyChange previous;
  {
    const MutexLock lock(_mutex);
    if (_lastLobbies.size() > maxPlayers) _lastLobbies.clear();  // at worst, some stay in two lobbies for a while
    previous.set_lobby_id(std::exchange(_lastLobbies[player], lobbyId));
  }
  if (previous.lobby_id().empty() || previous.lobby_id() == lobbyId) return;
  try {
    const Lobby changed = ChangeLobby(player, previous, [&](Lobby& lobby) { Remove(player, lobby); });
    WithdrawInvitation(player, changed);
  } catch (const Refusal&) {
    // The lobby no longer exists, or the player has already left it.
  }
}

Reactor* LobbiesService::Create(Context* context, const LobbyChange* request, Lobby* answer) {
  return _desk.Answer(context, "Lobbies.Create", [=, this](const std::string& player) {
    constexpr size_t codeLength = 8;
    const std::string address = _desk.ClientAddressOf(*context);
    Lobby lobby;
    lobby.set_lobby_id(RandomId());
    lobby.set_lobby_code(RandomCode(codeLength));
    lobby.set_host_id(player);
    lobby.set_created(Now());
    LobbyPlayer& host = *lobby.add_players();
    host.set_player_id(player);
    host.set_home(HashedHome(address));
    Apply(request->player(), host);
    Apply(*request, lobby);

    CheckSize(lobby);
    _hostLimit.AddOrRefuse(address, player);
    InsertLobby(Records::Session(_desk.records), lobby);
    *answer = std::move(lobby);
  });
}

static void CheckMayJoin(const std::string& player, const LobbyChange& request, Lobby& lobby) {
  if (lobby.is_private() && request.lobby_code().empty()) throw NotFound();
  if (FindPlayer(lobby, player))
    throw Refusal{grpc::StatusCode::ALREADY_EXISTS, "You are already in this lobby.", ALREADY_MEMBER};
  if (lobby.is_locked() || lobby.players_size() >= lobby.max_players())
    throw Refusal{grpc::StatusCode::FAILED_PRECONDITION, "The lobby is full.", LOBBY_FULL};
}

Reactor* LobbiesService::Join(Context* context, const LobbyChange* request, Lobby* answer) {
  return _desk.Answer(context, "Lobbies.Join", [=, this](const std::string& player) {
    const std::string address = _desk.ClientAddressOf(*context);
    const std::string home = HashedHome(address);
    _guestLimit.AddOrRefuse(address, player);  // first, so that a refused player doesn't join
    Lobby joined = ChangeLobby(player, *request, [&](Lobby& lobby) {
      if (IsBarred(player, home, lobby)) throw NotPermitted();
      CheckMayJoin(player, *request, lobby);
      LobbyPlayer& guest = *lobby.add_players();
      guest.set_player_id(player);
      guest.set_home(home);
      Apply(request->player(), guest);
    });
    LeavePreviousLobby(player, joined.lobby_id());
    RecordMeeting(player, home, joined);
    *answer = SeenBy(player, std::move(joined));
  });
}

// Returns the ORDER BY clause, if any. It contains only fixed column names, so that a query can't inject SQL.
static std::string OrderByClause(const LobbyQuery& query) {
  constexpr int maxOrders = 6;
  if (query.orders_size() > maxOrders) throw Invalid("The query sorts by too many values.");
  std::string clause;
  for (const LobbyOrder& order : query.orders()) {
    const bool isByAge = order.index() == NO_INDEX;
    if (!isByAge && (order.index() < N1 || order.index() > N5)) throw Invalid("Lobbies can only be sorted by numbers.");
    clause += clause.empty() ? " ORDER BY " : ", ";
    clause += isByAge ? "created" : "n" + std::to_string(order.index() - N1 + 1);
    clause += order.ascending() ? " ASC" : " DESC";
    clause += " NULLS LAST";  // SQLite and PostgreSQL have different defaults
  }
  return clause;
}

// Returns the SQL that finds lobbies with exactly this many free places, or with at least one if `slots` is 0. The game
// searches for lobbies with one free place, which need only this player.
static std::string SelectBySlots(const LobbyQuery& query, int slots) {
  constexpr int maxRows = 200;  // more than are returned, because some lobbies are skipped
  const std::string condition = slots == 0 ? "available_slots > :slots" : "available_slots = :slots";
  return "SELECT record FROM lobbies WHERE " + condition + " AND expires > :now" + OrderByClause(query) + " LIMIT " +
         std::to_string(maxRows);
}

Reactor* LobbiesService::Query(Context* context, const LobbyQuery* request, LobbyList* list) {
  return _desk.AnswerReadOnly(context, "Lobbies.Query", [=, this](const std::string& player) {
    constexpr int maxLobbies = 50;
    const int count = std::clamp(request->count(), 1, maxLobbies);
    const int slots = std::max(0, request->available_slots());
    const std::string select = SelectBySlots(*request, slots);
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    const soci::rowset<std::string> records = (session->prepare << select, soci::use(slots), soci::use(now));

    const std::string home = HashedHome(_desk.ClientAddressOf(*context));
    size_t size = 0;
    for (const std::string& record : records) {
      if (list->lobbies_size() >= count || size >= maxListSize) break;
      Lobby lobby = ParseLobby(record);
      if (IsBarred(player, home, lobby)) continue;  // otherwise, the game would keep trying to join it
      Lobby& listed = *list->add_lobbies();
      listed = SeenBy(player, std::move(lobby));
      size += listed.ByteSizeLong();
    }
  });
}

Reactor* LobbiesService::Get(Context* context, const LobbyChange* request, Lobby* answer) {
  return _desk.AnswerReadOnly(context, "Lobbies.Get", [=, this](const std::string& player) {
    LobbyChange byId;  // leaves out the lobby's code, which only permits joining
    byId.set_lobby_id(request->lobby_id());
    *answer = SeenBy(player, ReadLobby(Records::Session(_desk.records), byId).lobby);
  });
}

Reactor* LobbiesService::Update(Context* context, const LobbyChange* request, Lobby* answer) {
  return _desk.Answer(context, "Lobbies.Update", [=, this](const std::string& player) {
    const Lobby changed = ChangeLobby(player, *request, [&](Lobby& lobby) {
      if (lobby.host_id() != player) throw NotPermitted();
      Apply(*request, lobby);
    });
    *answer = SeenBy(player, changed);
  });
}

Reactor* LobbiesService::UpdatePlayer(Context* context, const LobbyChange* request, Lobby* answer) {
  return _desk.Answer(context, "Lobbies.UpdatePlayer", [=, this](const std::string& player) {
    if (!request->player().player_id().empty() && request->player().player_id() != player) throw NotPermitted();
    const Lobby changed = ChangeLobby(player, *request, [&](Lobby& lobby) {
      LobbyPlayer* const self = FindPlayer(lobby, player);
      if (!self) throw Refusal{grpc::StatusCode::NOT_FOUND, "You are not in this lobby.", PLAYER_NOT_FOUND};
      Apply(request->player(), *self);
    });
    *answer = SeenBy(player, changed);
  });
}

// Keeps the lobby alive, and its host counted towards the limit for their address.
Reactor* LobbiesService::Ping(Context* context, const LobbyChange* request, Nothing*) {
  return _desk.Answer(context, "Lobbies.Ping", [=, this](const std::string& player) {
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    const bool isRenewed = session.TryChange(
        "UPDATE lobbies SET expires = :expires WHERE lobby_id = :id AND host_id = :host AND expires > :now",
        now + lifeMs, request->lobby_id(), player, now);
    if (!isRenewed) throw NotFound();
    _hostLimit.AddOrRefuse(_desk.ClientAddressOf(*context), player);  // last, so that only a lobby's host counts
  });
}

Reactor* LobbiesService::RemovePlayer(Context* context, const LobbyChange* request, Nothing*) {
  return _desk.Answer(context, "Lobbies.RemovePlayer", [=, this](const std::string& player) {
    const std::string leaving = request->player().player_id().empty() ? player : request->player().player_id();
    const bool isSentAway = leaving != player;
    const Lobby changed = ChangeLobby(player, *request, [&](Lobby& lobby) {
      if (isSentAway && lobby.host_id() != player) throw NotPermitted();
      Remove(leaving, lobby);
      if (isSentAway) lobby.add_sent_away(leaving);  // so that they can't join again
    });
    WithdrawInvitation(leaving, changed);
  });
}

Reactor* LobbiesService::Delete(Context* context, const LobbyChange* request, Nothing*) {
  return _desk.Answer(context, "Lobbies.Delete", [=, this](const std::string& player) {
    const bool isDeleted =
        Records::Session(_desk.records)
            .TryChange("DELETE FROM lobbies WHERE lobby_id = :id AND host_id = :host", request->lobby_id(), player);
    if (!isDeleted) throw NotFound();
    _hostLimit.Remove(_desk.ClientAddressOf(*context), player);
  });
}

}  // namespace warfleet::online
