// Values and lists that raise an event when they change.
#pragma once

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/event.h"

namespace warfleet {

// A value that raises an event after it has changed. Setting an equal value does nothing. Code that may only read the
// value gets a const reference.
template <class T>
class ObservableValue {
 public:
  explicit ObservableValue(T value = {}) : _value(std::move(value)) {}

  const T& Value() const { return _value; }
  void SetValue(T value) {
    if (_value == value) return;
    _value = std::move(value);
    _valueChanged.Raise();
  }
  const Event<>& ValueChanged() const { return _valueChanged; }

 private:
  T _value;
  Event<> _valueChanged;
};

// Other names for the same class: non-const for the owner, who sets the value, and const for observers.
template <class T>
using IObservableValue = const ObservableValue<T>;
template <class T>
using ISettableBroadcastingProperty = ObservableValue<T>;
template <class T>
using SettableBroadcastingProperty = ObservableValue<T>;
template <class T>
using IBroadcastingProperty = const ObservableValue<T>;
template <class T>
using BroadcastingProperty = const ObservableValue<T>&;

template <class T>
struct CollectionChangedEventArgs {
  enum class Action { Add, Remove, Reset };
  Action action;
  T item;  // the item that was added or removed; empty after a Reset
  size_t index;
};

// An ordered list that raises an event whenever items are added or removed.
template <class T>
class ObservableCollection {
 public:
  using ChangedArgs = CollectionChangedEventArgs<T>;

  const std::vector<T>& Items() const { return _items; }
  size_t Count() const { return _items.size(); }
  bool Contains(const T& item) const { return std::find(_items.begin(), _items.end(), item) != _items.end(); }
  const T& operator[](size_t index) const { return _items[index]; }

  void Add(T item) { Insert(_items.size(), std::move(item)); }
  void Insert(size_t index, T item) {
    _items.insert(_items.begin() + index, item);
    _changed.Raise({ChangedArgs::Action::Add, std::move(item), index});
  }
  // Removes the first item that equals this one. Returns false if there is none.
  bool Remove(const T& item) {
    const auto found = std::find(_items.begin(), _items.end(), item);
    if (found == _items.end()) return false;
    RemoveAt(found - _items.begin());
    return true;
  }
  void RemoveAt(size_t index) {
    T item = std::move(_items[index]);
    _items.erase(_items.begin() + index);
    _changed.Raise({ChangedArgs::Action::Remove, std::move(item), index});
  }
  void Clear() {
    if (_items.empty()) return;
    _items.clear();
    _changed.Raise({ChangedArgs::Action::Reset, T{}, 0});
  }
  const Event<ChangedArgs>& CollectionChanged() const { return _changed; }

  // Saved games contain the items, not the listeners.
  static constexpr std::string_view SavedName = "ObservableCollection";
  template <class TFields>
  void AddFields(TFields& fields) {
    fields.Add("items", _items);
  }

 private:
  std::vector<T> _items;
  Event<ChangedArgs> _changed;
};

}  // namespace warfleet
