// The game's log: one line a message, to the console and to whoever reads it (tests, the stage).
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace warfleet::log {

enum class Level { Message, Warning, Error };

void Message(std::string_view text);
void Warning(std::string_view text);
void Error(std::string_view text);
// An error that ended a piece of work, with what it said.
void Exception(const std::exception& exception, std::string_view where = {});

struct Line {
  Level level;
  std::string text;
};

// Keeps what is logged while it lives, in place of printing it.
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
  Recorder* _before;
};

void Write(Level level, std::string_view text);
// Errors written since the program began; the stage succeeds only without any.
int ErrorCount();

}  // namespace warfleet::log
