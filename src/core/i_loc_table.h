// A table of texts in the player's language.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace warfleet {

struct Locale;

// It always answers: what is missing says so in place of its text.
class ILocTable final {
 public:
  // Reads assets/Texts/LOCALE/NAME.txt; without such a file every text reads "handle had no result".
  ILocTable(const Locale& locale, std::string_view name);
  std::string GetString(std::string_view key) const;
  const std::map<std::string, std::string, std::less<>>& Entries() const { return _entries; }

 private:
  bool _isLoaded = false;
  std::map<std::string, std::string, std::less<>> _entries;
};
using LocTable = ILocTable;

}  // namespace warfleet
