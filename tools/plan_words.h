// Helps tools to read plans from files and the command line.
#pragma once

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

namespace warfleet {

inline std::vector<std::string> Split(const std::string& text, char by) {
  std::vector<std::string> parts;
  std::istringstream in(text);
  for (std::string part; std::getline(in, part, by);) parts.push_back(part);
  return parts;
}

// Returns the key with this name, or null.
template <class TKey>
const TKey* Find(const std::vector<TKey>& keys, const std::string& name) {
  const auto found = std::ranges::find(keys, name, &TKey::PrefabName);
  return found == keys.end() ? nullptr : &*found;
}

}  // namespace warfleet
