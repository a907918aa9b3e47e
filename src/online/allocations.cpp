#include "online/allocations.h"

#include <google/protobuf/util/json_util.h>

#include "online/lobbies.h"
#include "online/players.h"

namespace warfleet::online {

using soci::into;
using soci::use;

static constexpr int64_t lifeMs = 70'000, presenceMs = 30'000;
static constexpr size_t keyLength = 16, codeLength = 12;

// The allocations table contains only hashes of join codes and keys: a match's id is the hash of its join code.
static std::string MatchIdOf(const std::string& joinCode) { return IdOf(HashBytesOf("match of " + joinCode)); }

static std::string TextOf(const KeptMatch& match) {
  std::string text;
  if (!google::protobuf::util::MessageToJsonString(match, &text).ok())
    throw std::runtime_error("a match cannot be written to the database");
  return text;
}

// Returns nullopt if the match doesn't exist or has expired. Sets `record` to the stored JSON, which Change() needs.
static std::optional<KeptMatch> ReadMatch(const Records::Session& session, const std::string& id, std::string& record) {
  const int64_t now = Now();
  *session << "SELECT record FROM allocations WHERE join_code = :id AND expires > :now", use(id), use(now),
      into(record);
  if (!session->got_data()) return std::nullopt;
  google::protobuf::util::JsonParseOptions options;
  options.ignore_unknown_fields = true;  // another version of the service may have written the match
  KeptMatch match;
  if (!google::protobuf::util::JsonStringToMessage(record, &match, options).ok())
    throw std::runtime_error("a match in the database cannot be read");
  return match;
}

// Stores the changed match. Returns false if another call has changed the stored record in the meantime.
static bool Change(const Records::Session& session, const std::string& id, const std::string& record,
                   const KeptMatch& match) {
  const std::string changed = TextOf(match);
  soci::statement change =
      (session->prepare << "UPDATE allocations SET record = :changed WHERE join_code = :id AND record = :record",
       use(changed), use(id), use(record));
  change.execute(true);
  return change.get_affected_rows() == 1;
}

static void RevokeKey(const Records::Session& session, const std::string& id, const std::string& host,
                      const std::string& guest) {
  while (true) {
    std::string record;
    std::optional<KeptMatch> match = ReadMatch(session, id, record);
    if (!match || match->host() != host) return;
    const bool hadKey = match->mutable_guest_keys()->erase(guest) > 0;
    if (!hadKey || Change(session, id, record, *match)) return;
  }
}

void Uninvite(const Records::Session& session, const std::string& player, const Lobby& lobby) {
  for (const auto& [name, value] : lobby.data()) {
    if (value.value().size() == codeLength) RevokeKey(session, MatchIdOf(value.value()), lobby.host_id(), player);
  }
}

// Sets the fields that the host and the guests both receive.
static void Describe(const Records::Session& session, const KeptMatch& match, const std::string& code,
                     Allocation& allocation) {
  constexpr int maxOthers = 8;
  allocation.set_allocation_id(MatchIdOf(code));
  allocation.set_region(match.region());
  allocation.set_address(match.address());
  allocation.set_join_code(code);
  allocation.set_host_connection_data(match.host_connection_data());

  const int64_t now = Now();
  std::string address;
  soci::statement others =
      (session->prepare
           << "SELECT address FROM processes WHERE expires > :now AND address <> :carrier ORDER BY address",
       use(now), use(match.address()), into(address));
  others.execute();
  while (others.fetch() && allocation.others_size() < maxOthers) allocation.add_others(address);
}

grpc::ServerUnaryReactor* AllocationsService::ListRegions(grpc::CallbackServerContext* context, const Nothing*,
                                                          Regions* regions) {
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

grpc::ServerUnaryReactor* AllocationsService::Create(grpc::CallbackServerContext* context,
                                                     const AllocationRequest* request, Allocation* allocation) {
  return _desk.Answer(context, "Allocations.Create", [=, this](const std::string& player) {
    constexpr int maxGuests = 8;
    if (_isClosing) throw Refusal{grpc::StatusCode::UNAVAILABLE, "This part of the service is closing. Try again."};
    if (request->connections() < 1 || request->connections() > maxGuests) {
      throw Refusal{grpc::StatusCode::INVALID_ARGUMENT, "A match has 1 to 8 guests.", VALIDATION};
    }

    const std::string code = RandomCode(codeLength);
    const std::string key = RandomBytes(keyLength);
    const std::string id = MatchIdOf(code);
    KeptMatch match;
    match.set_address(_address);
    match.set_process(_process);
    match.set_region(_desk.settings.region);
    match.set_host_connection_data(RandomBytes(keyLength));
    match.set_guests(request->connections());
    match.set_host(player);
    match.set_host_key(HashOf(key));

    const std::string record = TextOf(match);
    const int64_t expires = Now() + lifeMs;
    const Records::Session session(_desk.records);
    *session << "INSERT INTO allocations (join_code, expires, record) VALUES (:id, :expires, :record)", use(id),
        use(expires), use(record);

    Describe(session, match, code, *allocation);
    allocation->set_key(key);
    allocation->set_connection_data(match.host_connection_data());
  });
}

// Anyone can read the join code of an open lobby, so only the members of that lobby get a key.
grpc::ServerUnaryReactor* AllocationsService::Join(grpc::CallbackServerContext* context,
                                                   const AllocationRequest* request, Allocation* allocation) {
  return _desk.Answer(context, "Allocations.Join", [=, this](const std::string& player) {
    constexpr int maxTries = 20, maxKeys = 32;
    const std::string code = request->join_code();
    const std::string id = MatchIdOf(code);
    const std::string key = RandomBytes(keyLength);
    const Records::Session session(_desk.records);
    for (int i = 0; i < maxTries; ++i) {
      std::string record;
      std::optional<KeptMatch> match = ReadMatch(session, id, record);
      if (!match || !IsInvited(session, player, match->host(), code))
        throw Refusal{grpc::StatusCode::NOT_FOUND, "There is no match with this code, or you are not in its lobby."};

      if (match->guest_keys_size() >= maxKeys) match->clear_guest_keys();  // most of these players have left
      (*match->mutable_guest_keys())[player] = HashOf(key);
      if (!Change(session, id, record, *match)) continue;
      if (!IsInvited(session, player, match->host(), code)) {  // the player has left the lobby in the meantime
        RevokeKey(session, id, match->host(), player);
        continue;
      }

      Describe(session, *match, code, *allocation);
      allocation->set_key(key);
      allocation->set_connection_data(RandomBytes(keyLength));
      return;
    }
    throw Refusal{grpc::StatusCode::ABORTED, "Too many players are joining this match at once."};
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

// A match runs on the process to which its host is connected. Other players are redirected to that process.
IGuestList::Entry AllocationsService::Find(const Frame::Open& who, const std::string& from) {
  try {
    _desk.CheckAddress(from);
    std::string record;
    const std::string& id = who.allocation_id();
    const std::string hash = HashOf(who.key());
    const Records::Session session(_desk.records);
    std::optional<KeptMatch> match = ReadMatch(session, id, record);
    if (!match) return {};

    const bool isHost = hash == match->host_key();
    const auto guest = std::find_if(match->guest_keys().begin(), match->guest_keys().end(),
                                    [&hash](const auto& entry) { return entry.second == hash; });
    if (!isHost && guest == match->guest_keys().end()) return {};

    if (MayTakeOver(*match, who, isHost)) {
      match->set_address(_address);
      match->set_process(_process);
      if (!Change(session, id, record, *match)) throw std::runtime_error("another process has changed the match");
      Log("Took over a match from a process that has ended.");
    }
    if (match->address() != _address) return {Role::Elsewhere, 0, match->address()};

    const std::string& player = isHost ? match->host() : guest->first;
    return {isHost ? Role::Host : Role::Guest, match->guests(), {}, player, RatingOf(session, player)};
  } catch (const soci::soci_error& error) {
    Log("Database error while a device joined a match: " + ReasonOf(error));
    throw;
  }
}

void AllocationsService::Count(const std::string& allocationId, const std::string& host, const std::string& guest) {
  try {
    CountMatch(Records::Session(_desk.records), allocationId, {host, guest}, _desk.settings.matchCountsAfterInS);
  } catch (const soci::soci_error& error) {
    Log("Database error while a match was counted: " + ReasonOf(error));
    throw;
  }
}

bool AllocationsService::HasMoved(const std::string& allocationId) {
  std::string record;
  const std::optional<KeptMatch> kept = ReadMatch(Records::Session(_desk.records), allocationId, record);
  return kept && kept->process() != _process;
}

void AllocationsService::Remove(const std::string& allocationId) {
  std::string record;
  const Records::Session session(_desk.records);
  const std::optional<KeptMatch> kept = ReadMatch(session, allocationId, record);
  if (kept && kept->process() == _process)
    *session << "DELETE FROM allocations WHERE join_code = :id AND record = :record", use(allocationId), use(record);
}

void AllocationsService::Keep(const std::vector<std::string>& matches) {
  const int64_t expires = Now() + lifeMs, presence = Now() + presenceMs;
  const Records::Session session(_desk.records);
  for (const std::string& id : matches)
    *session << "UPDATE allocations SET expires = :expires WHERE join_code = :id", use(expires), use(id);
  if (_address.empty() || _isClosing) return;
  *session << "INSERT INTO processes (address, expires) VALUES (:address, :expires) ON CONFLICT (address) DO UPDATE "
              "SET expires = excluded.expires",
      use(_address), use(presence);
}

}  // namespace warfleet::online
