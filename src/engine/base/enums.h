// Converts enumerators to names and back. Templates, saved games and messages refer to enumerators by name.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace warfleet {

// Returns the name of an enumerator, or an empty text if none has this value. Only the compiler knows the names: its
// description of this function ends with "value = Align::Start]", or "value = (Align)7]" if there is no name. The
// return type is `auto`, because GCC would add what a std::string_view is.
template <class TEnum, TEnum value>
constexpr auto NameFromCompiler() {
  std::string_view text = __PRETTY_FUNCTION__;
  text.remove_suffix(1);
  text.remove_prefix(text.find_last_of(" :)") + 1);
  const bool isNumber = text.front() >= '0' && text.front() <= '9';
  return isNumber ? std::string_view() : text;
}

// Separates the names by spaces. Adds a name's number only where it isn't the previous name's number plus 1.
template <class TEnum, int... numbers>
std::string JoinNames(std::integer_sequence<int, numbers...>) {
  std::string names;
  int next = 0;
  const auto add = [&](std::string_view name, int number) {
    if (name.empty()) return;
    names.append(names.empty() ? "" : " ").append(name);
    if (number != next) names += "=" + std::to_string(number);
    next = number + 1;
  };
  (add(NameFromCompiler<TEnum, static_cast<TEnum>(numbers)>(), numbers), ...);
  return names;
}

// Returns the names of all enumerators below 64, such as "Utility=1 Mast Bow".
template <class TEnum>
  requires std::is_enum_v<TEnum>
const char* NamesOf(TEnum) {
  static const std::string names = JoinNames<TEnum>(std::make_integer_sequence<int, 64>());
  return names.c_str();
}

std::string EnumName(std::string_view names, int64_t number);  // returns the number itself if it has no name
bool EnumNumber(std::string_view names, std::string_view name, int64_t& number);
bool IsEnumNumber(std::string_view names, int64_t number);  // whether the number has a name

template <class TEnum>
std::string NameOf(TEnum value) {
  return EnumName(NamesOf(TEnum{}), static_cast<int64_t>(value));
}

}  // namespace warfleet
