// The game's log: one line per message, written to the console and a file, or collected by a Recorder. Players send the
// file to others, so never log keys or tokens.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace warfleet::log {

enum class Level { Message, Warning, Error };

void Message(std::string_view text);
void Warning(std::string_view text);
void Error(std::string_view text);
// Logs an exception as an error. `where` says what failed.
void Exception(const std::exception& exception, std::string_view where = {});

// From now on, also writes the log to log.txt in this folder, so that players can send it after a crash. Keeps the log
// of the previous run as previous-log.txt or, if the run ended with a crash, as crash-1.txt, beside those of the two
// crashes before it. If the file can't be written, only the console gets the log.
void KeepIn(const std::string& folder);
int File();  // the descriptor of log.txt, or -1
// Begins the line with the reason of a crash, near the end of the log.
inline constexpr const char* CrashHeading = "Crash: ";

struct Line {
  Level level;
  std::string text;
};

// While it exists, collects log messages instead of printing them. For tests.
class Recorder {
 public:
  Recorder();
  ~Recorder();
  Recorder(const Recorder&) = delete;
  const std::vector<Line>& Lines() const { return _lines; }
  bool Has(std::string_view part) const;
  void Clear() { _lines.clear(); }

 private:
  friend void Write(Level, std::string_view);
  std::vector<Line> _lines;
  Recorder* _previous;
};

void Write(Level level, std::string_view text);
// Returns how many errors have been printed; recorded ones don't count. tools/stage fails if there are any.
int ErrorCount();

}  // namespace warfleet::log
