// Small holders of values, and what is often asked of lists and records.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/random.h"

namespace warfleet {

template <class T>
struct Range {
  T Min{};
  T Max{};
  bool operator==(const Range&) const = default;
};
template <class T>
using IRange = const Range<T>;

// A list that is walked round and round. It stands on the last item at first, so that the first `Next` gives the first.
template <class T>
class CircularList {
 public:
  explicit CircularList(std::vector<T> items) : _items(std::move(items)), _index(static_cast<int>(_items.size()) - 1) {}

  const std::vector<T>& Items() const { return _items; }
  int Index() const { return _index; }
  void SetIndex(int index) {
    const int count = static_cast<int>(_items.size());
    if (index < 0 || index >= count) {
      throw std::invalid_argument("Invalid index " + std::to_string(index) + ".  Must be >= 0 and < " +
                                  std::to_string(count));
    }
    _index = index;
  }
  const T& Current() const { return _items.at(_index); }
  const T& Next() {
    if (!_items.empty()) _index = (_index + 1) % static_cast<int>(_items.size());
    return Current();
  }

 private:
  std::vector<T> _items;
  int _index;
};
template <class T>
using ICircularList = CircularList<T>;

// A box into which something is delivered later.
template <class T>
struct Container {
  T Value{};
};

// The hash of a record from those of its fields, for tables; equal records have equal hashes. A missing field is left
// out.
template <class... Fields>
int32_t GetHashCode(const Fields&... fields) {
  uint32_t hash = 17;
  const auto include = [&hash](const auto& field) {
    using T = std::decay_t<decltype(field)>;
    if constexpr (std::is_pointer_v<T>) {
      if (field) hash *= static_cast<uint32_t>(std::hash<T>{}(field)) * 23;
    } else {
      hash *= static_cast<uint32_t>(std::hash<T>{}(field)) * 23;
    }
  };
  (include(fields), ...);
  return static_cast<int32_t>(hash);
}

// "Longbow" of "Hulls/Longbow".
inline std::string GetFileName(std::string_view path, char deliminator) {
  const size_t last = path.rfind(deliminator);
  return std::string(last == std::string_view::npos || last + 1 == path.size() ? path : path.substr(last + 1));
}

// Two objects that may be missing: both, or equal.
template <class Pointer>
bool SmartEquals(const Pointer& first, const Pointer& second) {
  return first == second || (first && second && *first == *second);
}

template <class T>
bool Contains(const std::vector<T>& items, const T& item) {
  return std::find(items.begin(), items.end(), item) != items.end();
}

// The third of four and of five.
template <class T>
const T& Middle(const std::vector<T>& list) {
  return list.at(list.size() / 2);
}

template <class T>
std::vector<T> Shuffle(std::vector<T> items, Random& random = Random::Shared()) {
  for (size_t i = items.size(); i > 1; --i) std::swap(items[i - 1], items[random.Below(static_cast<int>(i))]);
  return items;
}

}  // namespace warfleet
