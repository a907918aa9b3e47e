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

// Returns an empty string if the file is missing or damaged.
static std::string ReadKey(const std::string& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) {
    if (errno == ENOENT) return {};
    throw std::runtime_error("cannot read " + path + ": " + std::strerror(errno));
  }
  ::fchmod(file, 0600);
  std::string key(keyLength + 1, '\0');
  const ssize_t read = ::read(file, key.data(), key.size());
  ::close(file);
  key.resize(read > 0 ? static_cast<size_t>(read) : 0);
  if (key.size() == keyLength) return key;
  log::Warning("The player's key is damaged, so this device gets a new account. The old key was kept as " +
               files::SetAside(path) + ".");
  return {};
}

// Creates a key and saves it. If another instance of the game was quicker, returns its key instead.
static std::string CreateKey(const std::string& path) {
  std::string key(keyLength, '\0');
  if (::getrandom(key.data(), keyLength, 0) != static_cast<ssize_t>(keyLength))
    throw std::runtime_error("the system provides no random numbers for a key");

  const std::string temporaryPath = path + "." + std::to_string(::getpid());
  const int file = ::open(temporaryPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  const bool isWritten =
      file >= 0 && ::write(file, key.data(), keyLength) == static_cast<ssize_t>(keyLength) && ::fsync(file) == 0;
  const std::string reason = std::strerror(errno);
  if (file >= 0) ::close(file);

  if (isWritten && ::link(temporaryPath.c_str(), path.c_str()) != 0) {
    if (errno == EEXIST) {
      key = ReadKey(path);
    } else if (::rename(temporaryPath.c_str(), path.c_str()) != 0) {  // file systems without links need this
      key.clear();
    }
  }
  ::unlink(temporaryPath.c_str());
  if (!isWritten || key.empty()) throw std::runtime_error("cannot save the player's key: " + reason);
  return key;
}

void PlayerKey::Load() {
  if (IsKnown()) return;
  const std::string path = File();
  _secret = ReadKey(path);
  if (_secret.empty()) _secret = CreateKey(path);
}

void PlayerKey::Delete() {
  ::unlink(File().c_str());
  Forget();
}

}  // namespace warfleet::network
