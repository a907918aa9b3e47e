// Small value types, and helpers for lists and records.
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

// A list that starts over after its last item. Its index starts at the last item, so that the first call of `Next`
// returns the first item.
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

// Holds a value that is delivered later.
template <class T>
struct Container {
  T Value{};
};

// Returns what a field contributes to the hash of its record. A null pointer contributes nothing.
template <class T>
uint32_t HashFactor(const T& field) {
  if constexpr (std::is_pointer_v<T>) {
    if (!field) return 1;
  }
  return static_cast<uint32_t>(std::hash<T>{}(field)) * 23;
}

// Returns the hash of a record with these fields. Their order makes no difference.
template <class... Fields>
int32_t GetHashCode(const Fields&... fields) {
  constexpr uint32_t start = 17;
  return static_cast<int32_t>((start * ... * HashFactor(fields)));
}

// Returns "Longbow" for "Hulls/Longbow".
inline std::string GetFileName(std::string_view path, char deliminator) {
  const size_t last = path.rfind(deliminator);
  if (last == std::string_view::npos || last + 1 == path.size()) return std::string(path);
  return std::string(path.substr(last + 1));
}

// Compares two pointers by the objects that they point to. Two null pointers are equal.
template <class Pointer>
bool SmartEquals(const Pointer& first, const Pointer& second) {
  return first == second || (first && second && *first == *second);
}

template <class T>
bool Contains(const std::vector<T>& items, const T& item) {
  return std::find(items.begin(), items.end(), item) != items.end();
}

// Returns the middle item or, if the count is even, the later of the two in the middle.
template <class T>
const T& Middle(const std::vector<T>& list) {
  return list.at(list.size() / 2);
}

template <class T>
std::vector<T> Shuffle(std::vector<T> items, Random& random = Random::Shared()) {
  for (size_t left = items.size(); left > 1; --left) {
    const int chosen = random.Below(static_cast<int>(left));
    std::swap(items[left - 1], items[chosen]);
  }
  return items;
}

}  // namespace warfleet
