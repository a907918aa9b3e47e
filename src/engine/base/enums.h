// Converts enumerators to names and back.
// Each enumeration has an overload of NamesOf that lists its names, such as "Utility=1 Mast Bow".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace warfleet {

std::string EnumName(std::string_view names, int64_t number);  // returns the number itself if it has no name
bool EnumNumber(std::string_view names, std::string_view name, int64_t& number);
bool IsEnumNumber(std::string_view names, int64_t number);  // whether the number has a name

template <class TEnum>
std::string NameOf(TEnum value) {
  return EnumName(NamesOf(TEnum{}), static_cast<int64_t>(value));
}

}  // namespace warfleet
