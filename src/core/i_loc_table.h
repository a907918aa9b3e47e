// A table of texts in the player's language.
#pragma once

#include <string>
#include <string_view>

namespace warfleet {

class ILocTable {
 public:
  virtual ~ILocTable() = default;
  virtual std::string GetString(std::string_view key) const = 0;
};

}  // namespace warfleet
