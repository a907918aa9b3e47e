// Names of enumerations, from what each says beside its definition: NamesOf gives "Utility=1 Mast Bow".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace warfleet {

std::string EnumName(std::string_view names, int64_t number);  // the number itself when it has no name
bool EnumNumber(std::string_view names, std::string_view name, int64_t& number);
bool IsEnumNumber(std::string_view names, int64_t number);  // whether it has a name

template <class TEnum>
std::string NameOf(TEnum value) {
  return EnumName(NamesOf(TEnum{}), static_cast<int64_t>(value));
}

}  // namespace warfleet
