#include "network/service/player_key.h"

#include <fcntl.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "engine/base/log.h"
#include "engine/files/files.h"

namespace warfleet::network {

static constexpr size_t keyLength = 32;

std::string PlayerKey::File() const {
  constexpr size_t longestProfile = 30;
  const auto isAllowed = [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; };
  if (_profile.size() > longestProfile || !std::all_of(_profile.begin(), _profile.end(), isAllowed)) {
    throw std::runtime_error("A profile's name may have up to 30 characters: letters, digits, \"-\" and \"_\".");
  }
  return files::SavedData() + "/player" + (_profile.empty() ? "" : "-" + _profile) + ".key";
}

static std::runtime_error SystemError(const std::string& failure, int error = errno) {
  return std::runtime_error(failure + ": " + std::strerror(error));
}

// Returns the file's beginning, or nothing if there is no file. Also protects the file from other users of the device.
static std::optional<std::string> ReadAndProtect(const std::string& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 && errno == ENOENT) return std::nullopt;
  if (file < 0) throw SystemError("cannot read " + path);
  ::fchmod(file, 0600);                  // other users may be able to read a copied or restored file
  std::string key(keyLength + 1, '\0');  // one byte more, to notice a file that is too long
  const ssize_t length = ::read(file, key.data(), key.size());
  const int readError = errno;
  ::close(file);
  if (length < 0) throw SystemError("cannot read " + path, readError);  // the key may be intact, so the file stays
  key.resize(static_cast<size_t>(length));
  return key;
}

// Returns an empty string if the file is missing or damaged.
static std::string ReadKey(const std::string& path) {
  const std::optional<std::string> key = ReadAndProtect(path);
  if (!key) return {};
  if (key->size() == keyLength) return *key;
  const std::string keptAs = files::SetAside(path);
  log::Warning("The player's key is damaged, so this device gets a new account. The old key was kept as " + keptAs +
               ".");
  return {};
}

static constexpr const char* cannotSave = "cannot save the player's key";

static void WriteKey(const std::string& path, const std::string& key) {
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file < 0) throw SystemError(cannotSave);
  const bool isWritten =
      ::write(file, key.data(), key.size()) == static_cast<ssize_t>(key.size()) && ::fsync(file) == 0;
  const int writeError = errno;
  ::close(file);
  if (!isWritten) throw SystemError(cannotSave, writeError);
}

struct DeletedAtEnd {
  std::string path;
  ~DeletedAtEnd() { ::unlink(path.c_str()); }
};

// Creates a key and saves it. If another instance of the game was quicker, returns its key instead.
static std::string CreateKey(const std::string& path) {
  std::string key(keyLength, '\0');
  if (::getrandom(key.data(), keyLength, 0) != static_cast<ssize_t>(keyLength))
    throw std::runtime_error("the system provides no random numbers for a key");

  const DeletedAtEnd temporary{path + "." + std::to_string(::getpid())};
  WriteKey(temporary.path, key);
  const bool isLinked = ::link(temporary.path.c_str(), path.c_str()) == 0;  // unlike rename(), never replaces a key
  if (isLinked) return key;
  if (errno == EEXIST) return ReadKey(path);
  const bool isRenamed = ::rename(temporary.path.c_str(), path.c_str()) == 0;  // for file systems without links
  if (!isRenamed) throw SystemError(cannotSave);
  return key;
}

void PlayerKey::Load() {
  if (IsKnown()) return;
  const std::string path = File();
  _secret = ReadKey(path);
  if (_secret.empty()) _secret = CreateKey(path);
  if (_secret.empty()) throw std::runtime_error(cannotSave);  // another instance has written a damaged key
}

void PlayerKey::Delete() {
  ::unlink(File().c_str());
  Forget();
}

}  // namespace warfleet::network
