#include "engine/files/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <thread>

namespace warfleet::files {

namespace fs = std::filesystem;

// Searches a folder and all folders above it for `below` or, if the game is installed, for its files in share/warfleet.
// Returns an empty path if there are none.
static fs::path FindAbove(const fs::path& folder, const fs::path& below) {
  std::error_code ignored;
  for (const fs::path& place : {folder / "share/warfleet" / below.filename(), folder / below}) {
    if (fs::is_directory(place, ignored)) return place;
  }
  return folder.has_relative_path() ? FindAbove(folder.parent_path(), below) : fs::path();
}

// Returns the folder that the environment variable names, or else one near the program or the working folder.
static std::string FindRoot(const char* variable, const fs::path& below) {
  if (const char* const set = std::getenv(variable)) return set;
  std::error_code ignored;
  for (const fs::path& start : {fs::read_symlink("/proc/self/exe", ignored).parent_path(), fs::current_path(ignored)}) {
    if (const fs::path found = FindAbove(start, below); !found.empty()) return found.string();
  }
  return below.string();
}

std::string Assets() {
  static const std::string folder = FindRoot("WARFLEET_ASSETS", "assets");
  return folder;
}

std::string Content() {
  static const std::string folder = FindRoot("WARFLEET_CONTENT", "build/content");
  return folder;
}

static std::string ValueOf(const char* variable) {
  const char* const value = std::getenv(variable);
  return value ? value : "";
}

static std::string DefaultSavedFolder() {
  if (const std::string saved = ValueOf("WARFLEET_SAVED"); !saved.empty()) return saved;
  if (const std::string data = ValueOf("XDG_DATA_HOME"); !data.empty()) return data + "/warfleet";
  const std::string home = ValueOf("HOME");
  return (home.empty() ? "." : home) + "/.local/share/warfleet";
}

static std::string& SavedFolder() {
  static std::string folder = DefaultSavedFolder();
  return folder;
}

std::string SavedData() {
  std::error_code ignored;
  fs::create_directories(SavedFolder(), ignored);
  return SavedFolder();
}

void SetSavedData(std::string folder) { SavedFolder() = std::move(folder); }

bool Exists(const std::string& path) {
  std::error_code ignored;
  return fs::exists(path, ignored);
}

// Closes a replaced file on another thread: freeing its space on the disk takes as long as writing the new file.
static void CloseWithoutWaiting(int file) {
  if (file < 0) return;
  try {
    std::thread([file] { ::close(file); }).detach();
  } catch (const std::system_error&) {
    ::close(file);
  }
}

// Returns 0 or the error. Holds the old file open, so that renaming doesn't wait until its space is freed.
static int Replace(const std::string& path, const std::string& newPath) {
  const int oldFile = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  const int error = ::rename(newPath.c_str(), path.c_str()) == 0 ? 0 : errno;
  CloseWithoutWaiting(oldFile);
  return error;
}

// Returns false and sets errno if the file can't take the whole content.
static bool WriteAll(int file, std::string_view content) {
  while (!content.empty()) {
    const ssize_t count = ::write(file, content.data(), content.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    content.remove_prefix(static_cast<size_t>(count));
  }
  return true;
}

void WriteAtomically(const std::string& path, std::string_view content) {
  std::error_code ignored;
  fs::create_directories(fs::path(path).parent_path(), ignored);  // the folder may have been deleted
  const std::string temporaryPath = path + ".new";
  const auto fail = [&](const char* what, int error) {
    const std::string reason = std::strerror(error);
    ::unlink(temporaryPath.c_str());
    throw std::runtime_error("cannot " + std::string(what) + " " + path + ": " + reason);
  };

  const int file = ::open(temporaryPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file < 0) fail("create", errno);
  const bool isWritten = WriteAll(file, content) && ::fsync(file) == 0;
  const bool isClosed = ::close(file) == 0;
  if (!isWritten || !isClosed) fail("write", errno);
  if (const int error = Replace(path, temporaryPath); error != 0) fail("replace", error);
}

bool LockSavedData() {
  const int file = ::open((SavedData() + "/lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
  if (file < 0) return true;
  const bool isLocked = ::flock(file, LOCK_EX | LOCK_NB) == 0;
  return isLocked || errno != EWOULDBLOCK;
}

std::string SetAside(const std::string& path) {
  std::string aside = path + ".damaged1";
  for (int i = 2; Exists(aside); ++i) aside = path + ".damaged" + std::to_string(i);
  std::error_code error;
  fs::rename(path, aside, error);
  return error ? path : aside;
}

}  // namespace warfleet::files
