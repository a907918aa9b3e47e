#include "online/allocations.h"

#include "online/lobbies.h"
#include "online/players.h"

namespace warfleet::online {

static constexpr int64_t lifeMs = 70'000, presenceMs = 30'000;
static constexpr size_t keyLength = 16, codeLength = 12;

// The allocations table contains only hashes of join codes and keys: a match's id is the hash of its join code.
static std::string MatchIdOf(const std::string& joinCode) { return IdOf(HashBytesOf("match of " + joinCode)); }

struct StoredMatch {
  KeptMatch match;
  std::string record;  // the match as it was read from the database, to detect changes by other calls
};

// Returns nullopt if the match doesn't exist or has expired.
static std::optional<StoredMatch> ReadMatch(const Records::Session& session, const std::string& id) {
  const std::optional<std::string> record =
      session.Read<std::string>("SELECT record FROM allocations WHERE join_code = :id AND expires > :now", id, Now());
  if (!record) return std::nullopt;
  StoredMatch stored{.record = *record};
  ParseJson(*record, stored.match);
  return stored;
}

// Saves the changed match. Returns false if another call has changed the record since it was read.
static bool TryUpdate(const Records::Session& session, const std::string& id, const StoredMatch& stored) {
  return session.TryChange("UPDATE allocations SET record = :changed WHERE join_code = :id AND record = :record",
                           ToJson(stored.match), id, stored.record);
}

// Revokes the key that a guest has to the host's match. Starts over if another call has just changed the match.
static void RevokeKey(const Records::Session& session, const std::string& id, const std::string& host,
                      const std::string& guest) {
  while (std::optional<StoredMatch> stored = ReadMatch(session, id)) {
    if (stored->match.host() != host) return;  // a host can put the join code of somebody else's match into the lobby
    const bool hadKey = stored->match.mutable_guest_keys()->erase(guest) > 0;
    if (!hadKey || TryUpdate(session, id, *stored)) return;
  }
}

void Uninvite(const Records::Session& session, const std::string& player, const Lobby& lobby) {
  for (const auto& [name, value] : lobby.data()) {
    if (value.value().size() == codeLength) RevokeKey(session, MatchIdOf(value.value()), lobby.host_id(), player);
  }
}

// Lists the processes to which the match can move if its current one ends.
static void AddOtherProcesses(const Records::Session& session, const std::string& current, Allocation& allocation) {
  const auto others = session.ReadRows<std::string>(
      "SELECT address FROM processes WHERE expires > :now AND address <> :current ORDER BY address LIMIT 8", Now(),
      current);
  for (const auto& [address] : others) allocation.add_others(address);
}

// Sets the fields that the host and the guests both receive.
static void Describe(const Records::Session& session, const KeptMatch& match, const std::string& code,
                     Allocation& allocation) {
  allocation.set_allocation_id(MatchIdOf(code));
  allocation.set_region(match.region());
  allocation.set_address(match.address());
  allocation.set_join_code(code);
  allocation.set_host_connection_data(match.host_connection_data());
  AddOtherProcesses(session, match.address(), allocation);
}

Reactor* AllocationsService::ListRegions(Context* context, const Nothing*, Regions* regions) {
  return _desk.AnswerNow(context, "Allocations.ListRegions", [=, this] {
    const auto add = [&](const std::string& name, const std::string& address) {
      Region& region = *regions->add_regions();
      region.set_name(name);
      region.set_address(address);
    };
    add(_desk.settings.region, _address);
    for (const auto& [name, address] : _desk.settings.otherRegions) add(name, address);
  });
}

KeptMatch AllocationsService::NewMatch(const std::string& host, const std::string& hostKey, int guests) const {
  KeptMatch match;
  match.set_address(_address);
  match.set_process(_process);
  match.set_region(_desk.settings.region);
  match.set_host_connection_data(RandomBytes(keyLength));
  match.set_guests(guests);
  match.set_host(host);
  match.set_host_key(HashOf(hostKey));
  return match;
}

Reactor* AllocationsService::Create(Context* context, const AllocationRequest* request, Allocation* allocation) {
  return _desk.Answer(context, "Allocations.Create", [=, this](const std::string& player) {
    constexpr int maxGuests = 8;
    if (_isClosing) throw Refusal{grpc::StatusCode::UNAVAILABLE, "This part of the service is closing. Try again."};
    if (request->connections() < 1 || request->connections() > maxGuests) throw Invalid("A match has 1 to 8 guests.");

    const std::string joinCode = RandomCode(codeLength);
    const std::string hostKey = RandomBytes(keyLength);
    const KeptMatch match = NewMatch(player, hostKey, request->connections());
    const Records::Session session(_desk.records);
    session.Execute("INSERT INTO allocations (join_code, expires, record) VALUES (:id, :expires, :record)",
                    MatchIdOf(joinCode), Now() + lifeMs, ToJson(match));
    Describe(session, match, joinCode, *allocation);
    allocation->set_key(hostKey);
    allocation->set_connection_data(match.host_connection_data());
  });
}

// At the limit, removes all other keys. Most of their players have left, and the rest need them only to reconnect.
static void AddKey(const std::string& player, const std::string& key, KeptMatch& match) {
  constexpr int maxKeys = 32;
  if (match.guest_keys_size() >= maxKeys) match.clear_guest_keys();
  (*match.mutable_guest_keys())[player] = HashOf(key);
}

// Saves the player's new key and returns the match. Anyone can read the join code of an open lobby, so only the members
// of that lobby get a key. Starts over if another call has changed the match in the meantime.
static KeptMatch SaveKey(const Records::Session& session, const std::string& player, const std::string& code,
                         const std::string& key) {
  constexpr int maxTries = 20;
  const std::string id = MatchIdOf(code);
  for (int i = 0; i < maxTries; ++i) {
    std::optional<StoredMatch> stored = ReadMatch(session, id);
    if (!stored || !IsInvited(session, player, stored->match.host(), code))
      throw Refusal{grpc::StatusCode::NOT_FOUND, "There is no match with this code, or you are not in its lobby."};

    AddKey(player, key, stored->match);
    const bool isSaved = TryUpdate(session, id, *stored);
    if (!isSaved) continue;
    const bool hasJustLeft = !IsInvited(session, player, stored->match.host(), code);
    if (!hasJustLeft) return stored->match;
    // Uninvite() may have run before the key was saved. The next try refuses players who haven't rejoined the lobby.
    RevokeKey(session, id, stored->match.host(), player);
  }
  throw Refusal{grpc::StatusCode::ABORTED, "Too many players are joining this match at once."};
}

Reactor* AllocationsService::Join(Context* context, const AllocationRequest* request, Allocation* allocation) {
  return _desk.Answer(context, "Allocations.Join", [=, this](const std::string& player) {
    const std::string code = request->join_code();
    const std::string key = RandomBytes(keyLength);
    const Records::Session session(_desk.records);
    const KeptMatch match = SaveKey(session, player, code, key);
    Describe(session, match, code, *allocation);
    allocation->set_key(key);
    allocation->set_connection_data(RandomBytes(keyLength));
  });
}

// Returns whether the match should continue on this process. That is the case if the host connects here because the
// match's own process has ended. If the match ran on the previous process at this address, a returning guest suffices,
// because that process no longer accepts connections.
bool AllocationsService::MayTakeOver(const KeptMatch& match, const Frame::Open& who, bool isHost) const {
  if (_isClosing) return false;
  if (match.address() != _address) return isHost && who.gone() == match.address();
  return match.process() != _process && (isHost || who.returns());
}

void AllocationsService::TakeOver(const Records::Session& session, const std::string& id, StoredMatch& stored) {
  stored.match.set_address(_address);
  stored.match.set_process(_process);
  if (!TryUpdate(session, id, stored)) throw std::runtime_error("another process has changed the match");
  Log("Took over a match from a process that has ended.");
}

// Returns the player to whom this key was given, or nullopt if it isn't valid for the match.
static std::optional<std::string> PlayerWithKey(const KeptMatch& match, const std::string& keyHash) {
  if (keyHash == match.host_key()) return match.host();
  for (const auto& [guest, hash] : match.guest_keys()) {
    if (hash == keyHash) return guest;
  }
  return std::nullopt;
}

// A match runs on the process to which its host is connected. Other players are redirected to that process.
IGuestList::Entry AllocationsService::Admit(const Frame::Open& who, const std::string& from) {
  _desk.CheckAddress(from);
  try {
    const Records::Session session(_desk.records);
    std::optional<StoredMatch> stored = ReadMatch(session, who.allocation_id());
    if (!stored) return {};
    const KeptMatch& match = stored->match;
    const std::string keyHash = HashOf(who.key());
    const std::optional<std::string> player = PlayerWithKey(match, keyHash);
    if (!player) return {};

    const bool isHost = keyHash == match.host_key();
    if (MayTakeOver(match, who, isHost)) TakeOver(session, who.allocation_id(), *stored);  // changes `match`
    if (match.address() != _address) return {.role = Role::Elsewhere, .address = match.address()};
    return {.role = isHost ? Role::Host : Role::Guest,
            .guests = match.guests(),
            .player = *player,
            .rating = RatingOf(session, *player)};
  } catch (const std::exception& error) {
    Log("Database error while a device joined a match: " + ReasonOf(error));
    throw;
  }
}

void AllocationsService::Count(const std::string& allocationId, const std::string& host, const std::string& guest) {
  try {
    CountMatch(Records::Session(_desk.records), allocationId, {host, guest}, _desk.settings.matchCountsAfterInS);
  } catch (const std::exception& error) {
    Log("Database error while a match was counted: " + ReasonOf(error));
    throw;
  }
}

bool AllocationsService::HasMoved(const std::string& allocationId) {
  const std::optional<StoredMatch> stored = ReadMatch(Records::Session(_desk.records), allocationId);
  return stored && stored->match.process() != _process;
}

void AllocationsService::Remove(const std::string& allocationId) {
  const Records::Session session(_desk.records);
  const std::optional<StoredMatch> stored = ReadMatch(session, allocationId);
  if (!stored || stored->match.process() != _process) return;
  session.Execute("DELETE FROM allocations WHERE join_code = :id AND record = :record", allocationId, stored->record);
}

void AllocationsService::Keep(const std::vector<std::string>& matches) {
  const Records::Session session(_desk.records);
  for (const std::string& id : matches)
    session.Execute("UPDATE allocations SET expires = :expires WHERE join_code = :id", Now() + lifeMs, id);

  const bool takesMatches = !_address.empty() && !_isClosing;
  if (!takesMatches) return;
  session.Execute(  // so that the other processes know that this one is running
      "INSERT INTO processes (address, expires) VALUES (:address, :expires)"
      " ON CONFLICT (address) DO UPDATE SET expires = excluded.expires",
      _address, Now() + presenceMs);
}

}  // namespace warfleet::online
