#include "engine/base/log.h"

#include <fcntl.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <iterator>

namespace warfleet::log {

static Recorder* s_recorder = nullptr;
static int s_errors = 0;
static int s_file = -1;

Recorder::Recorder() : _previous(s_recorder) { s_recorder = this; }
Recorder::~Recorder() { s_recorder = _previous; }

bool Recorder::Has(std::string_view part) const {
  return std::ranges::any_of(_lines, [&](const Line& line) { return line.text.find(part) != std::string::npos; });
}

// Replaces control characters: a terminal would interpret them, and names may come from other players.
static std::string Printable(std::string_view text) {
  const auto byteAt = [&](size_t place) { return place < text.size() ? static_cast<unsigned char>(text[place]) : 0; };
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const int byte = byteAt(i);
    const int next = byteAt(i + 1);
    const bool isBlank = byte == '\n' || byte == '\t';
    const bool isShortControl = (byte < ' ' && !isBlank) || byte == 0x7f;
    const bool isLongControl = byte == 0xc2 && next >= 0x80 && next < 0xa0;  // 128 to 159, which take two bytes
    plain += isShortControl || isLongControl ? '?' : text[i];
    if (isLongControl) ++i;
  }
  return plain;
}

static bool EndsWithCrash(const std::string& path) {
  std::ifstream file(path);
  const std::string log(std::istreambuf_iterator<char>(file), {});
  return log.find(std::string("\n") + CrashHeading) != std::string::npos;
}

// Renames the log of the previous run. Players often start the game several times before they send the log of a crash.
static void KeepPrevious(const std::string& folder) {
  const auto rename = [&](const std::string& name, const std::string& newName) {
    ::rename((folder + "/" + name).c_str(), (folder + "/" + newName).c_str());
  };
  if (!EndsWithCrash(folder + "/log.txt")) return rename("log.txt", "previous-log.txt");
  rename("crash-2.txt", "crash-3.txt");
  rename("crash-1.txt", "crash-2.txt");
  rename("log.txt", "crash-1.txt");
}

void KeepIn(const std::string& folder) {
  KeepPrevious(folder);
  const std::string path = folder + "/log.txt";
  if (s_file >= 0) ::close(s_file);
  s_file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0600);
}

int File() { return s_file; }

// Adds a line with the seconds since the program's start. Once the file is full, drops its second half: this keeps the
// first lines about a fault, and leaves room for the last ones before a crash.
static void WriteToFile(const std::string& line) {
  using Clock = std::chrono::steady_clock;
  static const Clock::time_point start = Clock::now();
  if (s_file < 0) return;
  constexpr off_t maxBytes = 1 << 20;
  if (::lseek(s_file, 0, SEEK_END) >= maxBytes) {
    if (::ftruncate(s_file, maxBytes / 2) != 0) return;
    ::dprintf(s_file, "\n[...]\n");
  }
  const std::chrono::duration<double> passed = Clock::now() - start;
  ::dprintf(s_file, "%9.3f %s\n", passed.count(), line.c_str());
}

void Write(Level level, std::string_view text) {
  if (s_recorder) {
    s_recorder->_lines.push_back({level, std::string(text)});
    return;
  }
  if (level == Level::Error) ++s_errors;

  static constexpr const char* prefixes[] = {"", "Warning: ", "Error: "};
  std::FILE* const stream = level == Level::Message ? stdout : stderr;
  const std::string line = prefixes[static_cast<int>(level)] + Printable(text);
  std::fprintf(stream, "%s\n", line.c_str());
  std::fflush(stdout);  // stderr isn't buffered, so it needs no flush
  WriteToFile(line);
}

void Message(std::string_view text) { Write(Level::Message, text); }
void Warning(std::string_view text) { Write(Level::Warning, text); }
void Error(std::string_view text) { Write(Level::Error, text); }
void Exception(const std::exception& exception, std::string_view where) {
  const std::string prefix = where.empty() ? "" : std::string(where) + ": ";
  Write(Level::Error, prefix + exception.what());
}
int ErrorCount() { return s_errors; }

}  // namespace warfleet::log
