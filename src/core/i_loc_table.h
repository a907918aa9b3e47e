// A table of localised strings.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace warfleet {

struct Locale;

// Never fails: if a string is missing, returns a message that says so.
class ILocTable final {
 public:
  // Reads assets/Texts/LOCALE/NAME.txt. If the file cannot be read, every string is "handle had no result".
  ILocTable(const Locale& locale, std::string_view name);
  std::string GetString(std::string_view key) const;
  const std::map<std::string, std::string, std::less<>>& Entries() const { return _entries; }

 private:
  bool _isLoaded = false;
  std::map<std::string, std::string, std::less<>> _entries;
};
using LocTable = ILocTable;

}  // namespace warfleet
