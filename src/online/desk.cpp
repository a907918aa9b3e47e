/*
 * Takes calls from gRPC to their answers, and makes random ids and codes. AnswerAnyone() registers
 * a call, checks the limits and hands the work to a worker, where Guard() turns exceptions into a
 * status. For signed-in players, the work first looks up the hash of their key, in the database
 * or, for read-only calls, in a cache. Lookups and removals can overlap, so a counter keeps
 * deleted players out of that cache.
 */
#include "online/desk.h"

#include <openssl/rand.h>

namespace warfleet::online {

// Each account starts full, refills with time and pays one credit per allowed call. At 5 calls per
// second it holds 10: ten calls at once pass, the next is refused, and 0.2 seconds later one
// credit is back. The rate must be at least 0.5, or no account could hold a whole credit.
bool Throttle::Allows(const std::string& who) {
  constexpr size_t accountsBeforeCleanup = 10000;
  constexpr std::chrono::duration<double> untilFull{2};
  const Clock::time_point now = Clock::now();
  const MutexLock lock(_mutex);
  const bool isCleanupDue = _accounts.size() > accountsBeforeCleanup && now - _cleanedUpAt > untilFull;
  if (isCleanupDue) {  // removes entries with full credit, because a new entry starts with the same
    std::erase_if(_accounts, [&](const auto& entry) { return now - entry.second.updatedAt > untilFull; });
    _cleanedUpAt = now;
  }

  const double maxCredit = untilFull.count() * _perSecond;
  Account& account = _accounts.try_emplace(who, Account{maxCredit, now}).first->second;
  const double elapsedInS = std::chrono::duration<double>(now - account.updatedAt).count();
  account.credit = std::min(maxCredit, account.credit + _perSecond * elapsedInS);
  account.updatedAt = now;
  if (account.credit < 1) return false;
  account.credit -= 1;
  return true;
}

void Visits::Add(const std::string& from, const std::string& player) {
  constexpr size_t maxAddresses = 100'000, maxForPlayer = 2;  // one player alone can't reach the limit of 3
  constexpr std::chrono::minutes rememberedFor{5};
  const MutexLock lock(_mutex);
  if (_visits.size() > maxAddresses) _visits.clear();
  Visitors& visits = _visits[from];
  RemoveExpired(visits);
  // A player's third visit isn't recorded and doesn't prolong the first two. Three visits by one
  // player and one by another thus leave 2 + 1 = 3 entries, which is too many.
  if (visits.count(player) < maxForPlayer) visits.emplace(player, Clock::now() + rememberedFor);
}

bool Visits::TooManyFrom(const std::string& from) {
  constexpr size_t many = 3;
  const MutexLock lock(_mutex);
  const auto found = _visits.find(from);
  if (found == _visits.end()) return false;
  RemoveExpired(found->second);
  return found->second.size() >= many;
}

// Leaves two database connections for the relay and the housekeeper, even when every worker is using one.
static int NumOfWorkers(const Settings& settings) { return std::max(1, settings.databaseConnections - 2); }

// Players can share an address, so it gets 20 times a player's rate: 100 calls per second if a
// player has 5.
Desk::Desk(const Settings& settings)
    : settings(settings),
      records(settings),
      values(settings.values),
      signIns(settings.signInsPerSecond),
      _limitPerPlayer(settings.callsPerSecond),
      _limitPerAddress(20 * settings.callsPerSecond),
      _workers(NumOfWorkers(settings)) {}

static Refusal TooManyCalls() { return {grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many calls at once.", RATE_LIMIT}; }

void Desk::CheckAddress(const std::string& home) {
  if (!_limitPerAddress.Allows(home)) throw TooManyCalls();
}

static std::string HashOfKey(const Context& context) {
  const auto key = context.client_metadata().find("key-bin");
  if (key == context.client_metadata().end())
    throw Refusal{grpc::StatusCode::UNAUTHENTICATED, "You are not signed in."};
  return HashOf(std::string(key->second.data(), key->second.size()));
}

// Has a worker do the work and answer the call, perhaps before this function returns. The call still exists then,
// because gRPC only deletes it afterwards. Refuses the call if there are too many.
Reactor* Desk::AnswerAnyone(Context* context, const char* name, std::function<void()> work) {
  const std::string address = ClientAddressOf(*context);
  Calls::Call& call = calls.Begin(*context, address);
  auto answer = [this, context, &call, name, work = std::move(work)] {
    // Checked on the worker, so that a call cancelled while it waited costs no query.
    call.Answer(context->IsCancelled() ? grpc::Status::CANCELLED : Guard(name, work));
  };
  const bool isAllowed = !call.IsOverLimit() && _limitPerAddress.Allows(address);
  if (isAllowed && _workers.TryDo(std::move(answer))) return &call;
  call.Answer(StatusOf(TooManyCalls()));
  return &call;
}

// Keeps the player for AuthenticateCached(), unless they may have been deleted since `removalsBefore`.
void Desk::Cache(const std::string& keyHash, const std::string& player, int removalsBefore) {
  constexpr std::chrono::seconds cacheTime{60};
  constexpr size_t maxKnown = 100000;
  const MutexLock lock(_mutex);
  if (_removals != removalsBefore) return;
  if (_known.size() > maxKnown) _known.clear();
  _known[keyHash] = {player, std::chrono::steady_clock::now() + cacheTime};
}

// The limit applies before the query, so unknown keys are slowed down too. The counter must also
// be read first: if it is 4 then and a removal makes it 5 during the query, Cache() sees the
// difference and stores nothing.
std::string Desk::Authenticate(const Context& context) {
  const std::string hash = HashOfKey(context);
  if (!_limitPerPlayer.Allows(hash)) throw TooManyCalls();

  const int removalsBefore = _removals;  // the player may be removed during the query
  const std::optional<std::string> player =
      Records::Session(records).Read<std::string>("SELECT player_id FROM players WHERE key_hash = :hash", hash);
  if (!player) throw Refusal{grpc::StatusCode::UNAUTHENTICATED, "You are not signed in."};
  Cache(hash, *player, removalsBefore);
  return *player;
}

// Charges cached players here and leaves the others to Authenticate(), so that no call pays twice.
// The inner block releases the mutex before that, because Cache() locks it again.
std::string Desk::AuthenticateCached(const Context& context) {
  const std::string hash = HashOfKey(context);
  {
    const MutexLock lock(_mutex);
    const auto known = _known.find(hash);
    if (known != _known.end() && known->second.until > std::chrono::steady_clock::now()) {
      if (!_limitPerPlayer.Allows(hash)) throw TooManyCalls();
      return known->second.player;
    }
  }
  return Authenticate(context);
}

// Must follow the deletion in the database. Otherwise, a lookup between the two would still find
// the player, see an unchanged counter and cache them again.
void Desk::Forget(const Context& context) {
  const MutexLock lock(_mutex);
  _known.erase(HashOfKey(context));
  ++_removals;
}

void Desk::RemoveInactivePlayers() {
  records.RemoveInactive();
  const MutexLock lock(_mutex);
  _known.clear();  // existing players are simply looked up again
  ++_removals;
}

size_t Desk::Players() {
  const MutexLock lock(_mutex);
  std::erase_if(_known,
                [now = std::chrono::steady_clock::now()](const auto& entry) { return entry.second.until < now; });
  return _known.size();
}

grpc::Status Desk::StatusOf(const Refusal& refusal) {
  if (refusal.reason == RATE_LIMIT) ++_refusals;
  return {refusal.code, refusal.message, refusal.reason == NONE ? "" : std::to_string(refusal.reason)};
}

// Converts exceptions into the call's status, and logs unexpected ones.
grpc::Status Desk::Guard(const char* name, const std::function<void()>& work) {
  try {
    work();
    return grpc::Status::OK;
  } catch (const Refusal& refusal) {
    return StatusOf(refusal);
  } catch (const std::exception& error) {
    Log(std::string(name) + " failed: " + ReasonOf(error));
  }
  return {grpc::StatusCode::INTERNAL, "The online service has an internal error. Try again later."};
}

std::string RandomBytes(size_t count) {
  std::string bytes(count, '\0');
  // Throws instead of returning the zeros that fill the string, which would make ids and codes
  // predictable.
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) != 1)
    throw std::runtime_error("the system provides no random numbers");
  return bytes;
}

std::string RandomId() {
  std::string bytes = RandomBytes(16);
  bytes[6] = static_cast<char>((bytes[6] & 0x0f) | 0x40);  // marks the UUID as random, as its standard demands
  bytes[8] = static_cast<char>((bytes[8] & 0x3f) | 0x80);
  return IdOf(bytes);
}

std::string IdOf(std::string_view bytes) {
  std::string id = Hex(bytes.substr(0, 16));
  // The positions include the dashes inserted before them, so they must ascend. 32 digits become
  // 36 characters, in groups of 8, 4, 4, 4 and 12.
  for (const size_t dash : {8, 13, 18, 23}) id.insert(dash, "-");
  return id;
}

std::string RandomCode(size_t length) {
  constexpr std::string_view letters = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";
  std::string code = RandomBytes(length);
  // There are 32 letters and 256 is a multiple of 32, so all are equally likely. Byte 200 gives
  // index 200 % 32 = 8, an "A". Without the cast, a negative char would give an index outside the
  // letters.
  for (char& letter : code) letter = letters[static_cast<unsigned char>(letter) % letters.size()];
  return code;
}

}  // namespace warfleet::online
