#include "engine/base/log.h"

#include <cstdio>

namespace warfleet::log {

static Recorder* s_recorder = nullptr;
static int s_errors = 0;

Recorder::Recorder() : _before(s_recorder) { s_recorder = this; }
Recorder::~Recorder() { s_recorder = _before; }

bool Recorder::Has(std::string_view part) const {
  return std::any_of(_lines.begin(), _lines.end(),
                     [&](const Line& line) { return line.text.find(part) != std::string::npos; });
}

void Write(Level level, std::string_view text) {
  if (s_recorder) {
    s_recorder->_lines.push_back({level, std::string(text)});
    return;
  }
  if (level == Level::Error) ++s_errors;
  static constexpr const char* prefixes[] = {"", "Warning: ", "Error: "};
  std::fprintf(level == Level::Message ? stdout : stderr, "%s%.*s\n", prefixes[static_cast<int>(level)],
               static_cast<int>(text.size()), text.data());
  std::fflush(stdout);
}

void Message(std::string_view text) { Write(Level::Message, text); }
void Warning(std::string_view text) { Write(Level::Warning, text); }
void Error(std::string_view text) { Write(Level::Error, text); }
void Exception(const std::exception& exception, std::string_view where) {
  Write(Level::Error, where.empty() ? std::string(exception.what()) : std::string(where) + ": " + exception.what());
}
int ErrorCount() { return s_errors; }

}  // namespace warfleet::log
