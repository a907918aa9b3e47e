#include "engine/base/log.h"

#include <cstdio>

namespace warfleet::log {

static Recorder* s_recorder = nullptr;
static int s_errors = 0;

Recorder::Recorder() : _previous(s_recorder) { s_recorder = this; }
Recorder::~Recorder() { s_recorder = _previous; }

bool Recorder::Has(std::string_view part) const {
  return std::any_of(_lines.begin(), _lines.end(),
                     [&](const Line& line) { return line.text.find(part) != std::string::npos; });
}

// Replaces control characters, because a terminal would interpret them, and names and messages may come from other
// players. The control characters from 128 to 159 take two bytes in UTF-8.
static std::string Printable(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto at = [&text](size_t place) { return place < text.size() ? static_cast<unsigned char>(text[place]) : 0; };
    const bool hasTwoBytes = at(i) == 0xc2 && at(i + 1) >= 0x80 && at(i + 1) < 0xa0;
    const bool isControl = hasTwoBytes || at(i) == 0x7f || (at(i) < ' ' && text[i] != '\n' && text[i] != '\t');
    plain += isControl ? '?' : text[i];
    i += hasTwoBytes;
  }
  return plain;
}

void Write(Level level, std::string_view text) {
  if (s_recorder) {
    s_recorder->_lines.push_back({level, std::string(text)});
    return;
  }
  if (level == Level::Error) ++s_errors;
  static constexpr const char* prefixes[] = {"", "Warning: ", "Error: "};
  std::fprintf(level == Level::Message ? stdout : stderr, "%s%s\n", prefixes[static_cast<int>(level)],
               Printable(text).c_str());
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
