/*
 * Holds the switch of each tag and writes the messages that pass both the level and the tag
 * filter. The tags register themselves through On and Off during start-up, and Log looks them up
 * later.
 */
#include "core/logging.h"

#include <fmt/chrono.h>
#include <fmt/format.h>

#include "engine/base/log.h"

namespace warfleet {

// The map is created on first use, since tags register during static initialisation, when a global
// map in this file might not exist yet. Its keys are views, so the names must live as long as the
// program, as literals do.
static std::map<std::string_view, bool>& AllTags() {
  static std::map<std::string_view, bool> tags;
  return tags;
}

std::string_view Tags::On(std::string_view name) {
  AllTags()[name] = true;
  return name;
}
std::string_view Tags::Off(std::string_view name) {
  AllTags()[name] = false;
  return name;
}

const std::map<std::string_view, bool>& Logging::TagsToActiveness() { return AllTags(); }

// Returns "GetItem" for "TPoolable *warfleet::Pool<...>::GetItem(const TArgs &)".
static std::string_view MemberName(std::string_view function) {
  // Cuts off the parameters first, because their types can contain the characters searched for
  // next.
  function = function.substr(0, function.rfind('('));
  const size_t before = function.find_last_of(": *&");
  return before == std::string_view::npos ? function : function.substr(before + 1);
}

// Returns the local time on a 12-hour clock, such as "08:15:30.042".
static std::string TimeOfDay() {
  const auto now = std::chrono::system_clock::now();
  const std::tm local = fmt::localtime(std::chrono::system_clock::to_time_t(now));
  const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count();
  return fmt::format("{:%I:%M:%S}.{:03}", local, milliseconds % 1000);
}

void Logging::Log(LoggingLevel level, std::string_view tag, std::string_view message, Caller caller) {
  // A tag that was never registered makes at() throw std::out_of_range.
  if (level > LOG_LEVEL || !TagsToActiveness().at(tag)) return;
  const std::string_view function = MemberName(caller.function_name());
  const std::string text =
      fmt::format("{} - {}:  {}:{}[{}]: {}", TimeOfDay(), tag, caller.file_name(), function, caller.line(), message);
  log::Write(level == LoggingLevel::Warning ? log::Level::Warning : log::Level::Message, text);
}

}  // namespace warfleet
