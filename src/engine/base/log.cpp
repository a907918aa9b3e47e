#include "engine/base/log.h"

#include <cstdio>

namespace warfleet::log {

static Recorder* s_recorder = nullptr;
static int s_errors = 0;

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

void Write(Level level, std::string_view text) {
  if (s_recorder) {
    s_recorder->_lines.push_back({level, std::string(text)});
    return;
  }
  if (level == Level::Error) ++s_errors;

  static constexpr const char* prefixes[] = {"", "Warning: ", "Error: "};
  std::FILE* const stream = level == Level::Message ? stdout : stderr;
  std::fprintf(stream, "%s%s\n", prefixes[static_cast<int>(level)], Printable(text).c_str());
  std::fflush(stdout);  // stderr isn't buffered, so it needs no flush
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
