#include "engine/base/enums.h"

#include <charconv>

namespace warfleet {

// Passes each name and its number to the callback until that returns true. In "Utility=1 Mast Bow", Mast is 2, Bow 3.
template <class Call>
static bool Walk(std::string_view names, Call call) {
  int64_t number = 0;  // counts up from name to name, unless one sets its own
  while (!names.empty()) {
    const size_t space = names.find(' ');
    std::string_view name = names.substr(0, space);
    names.remove_prefix(space == std::string_view::npos ? names.size() : space + 1);
    if (const size_t equals = name.find('='); equals != std::string_view::npos) {
      std::from_chars(name.data() + equals + 1, name.data() + name.size(), number);
      name = name.substr(0, equals);
    }
    if (call(name, number)) return true;
    ++number;
  }
  return false;
}

std::string EnumName(std::string_view names, int64_t number) {
  std::string found = std::to_string(number);
  Walk(names, [&](std::string_view name, int64_t value) {
    if (value != number) return false;
    found = name;
    return true;
  });
  return found;
}

bool EnumNumber(std::string_view names, std::string_view name, int64_t& number) {
  return Walk(names, [&](std::string_view other, int64_t value) {
    if (other != name) return false;
    number = value;
    return true;
  });
}

bool IsEnumNumber(std::string_view names, int64_t number) {
  return Walk(names, [number](std::string_view, int64_t value) { return value == number; });
}

}  // namespace warfleet
