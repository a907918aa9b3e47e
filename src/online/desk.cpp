#include "online/desk.h"

#include <openssl/rand.h>

namespace warfleet::online {

bool Throttle::Allows(const std::string& who) {
  const Clock::time_point now = Clock::now();
  const double most = 2 * _perSecond;
  const std::lock_guard lock(_mutex);
  constexpr size_t many = 10000;
  if (_accounts.size() > many) {
    std::erase_if(_accounts, [&](const auto& entry) { return now - entry.second.at > std::chrono::seconds(2); });
  }
  Account& account = _accounts.try_emplace(who, Account{most, now}).first->second;
  account.credit =
      std::min(most, account.credit + _perSecond * std::chrono::duration<double>(now - account.at).count());
  account.at = now;
  if (account.credit < 1) return false;
  account.credit -= 1;
  return true;
}

Desk::Desk(const Settings& settings)
    : settings(settings),
      records(settings),
      values(settings.values),
      signIns(settings.signInsPerSecond),
      _calls(settings.callsPerSecond),
      _strangers(5 * settings.callsPerSecond) {}

// "ipv4:10.0.0.7:41234"
std::string Desk::AddressOf(const std::string& peer) { return peer.substr(0, peer.rfind(':')); }

void Desk::CheckAddress(const std::string& peer) {
  if (!_strangers.Allows(AddressOf(peer)))
    throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many calls at once.", RATE_LIMIT};
}

static std::string HashOfKey(const grpc::ServerContext& context) {
  const auto key = context.client_metadata().find("key-bin");
  if (key == context.client_metadata().end())
    throw Refusal{grpc::StatusCode::UNAUTHENTICATED, "You are not signed in."};
  return HashOf(std::string(key->second.data(), key->second.size()));
}

std::string Desk::Recognise(const grpc::ServerContext& context) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::seconds longestMemory{60};
  constexpr size_t many = 100000;
  const std::string hash = HashOfKey(context);
  if (!_calls.Allows(hash)) throw Refusal{grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many calls at once.", RATE_LIMIT};
  {
    const std::lock_guard lock(_mutex);
    const auto known = _known.find(hash);
    if (known != _known.end() && known->second.until > Clock::now()) return known->second.player;
  }
  CheckAddress(context.peer());  // keys that nobody has are tried by machines
  std::string player;
  const Records::Session session(records);
  *session << "SELECT player_id FROM players WHERE key_hash = :hash", soci::use(hash), soci::into(player);
  if (!session->got_data()) throw Refusal{grpc::StatusCode::UNAUTHENTICATED, "You are not signed in."};
  const std::lock_guard lock(_mutex);
  if (_known.size() > many) _known.clear();
  _known[hash] = {player, Clock::now() + longestMemory};
  return player;
}

void Desk::Forget(const grpc::ServerContext& context) {
  const std::lock_guard lock(_mutex);
  _known.erase(HashOfKey(context));
}

// What went wrong is for the operators; it never tells values, which may be secrets.
grpc::Status Desk::Failed() {
  try {
    throw;
  } catch (const soci::soci_error& error) {
    Log("The database: " + error.get_error_message());
  } catch (const std::exception& exception) {
    Log(std::string("A call failed: ") + exception.what());
  }
  return {grpc::StatusCode::INTERNAL, "The online service has a problem of its own. Try again later."};
}

std::string RandomBytes(size_t count) {
  std::string bytes(count, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) != 1)
    throw std::runtime_error("no random numbers");
  return bytes;
}

std::string RandomId() {
  std::string bytes = RandomBytes(16);
  bytes[6] = static_cast<char>((bytes[6] & 0x0f) | 0x40);
  bytes[8] = static_cast<char>((bytes[8] & 0x3f) | 0x80);
  return IdOf(bytes);
}

std::string IdOf(std::string_view bytes) {
  std::string id = Hex(bytes.substr(0, 16));
  for (const size_t dash : {8, 13, 18, 23}) id.insert(dash, "-");
  return id;
}

std::string RandomCode(size_t length) {
  constexpr std::string_view letters = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";
  std::string code = RandomBytes(length);
  for (char& letter : code) letter = letters[static_cast<unsigned char>(letter) % letters.size()];
  return code;
}

}  // namespace warfleet::online
