// Reuses objects that come and go in large numbers (shells, explosions, ships, sounds) instead of creating new ones.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/task.h"

namespace warfleet {

// What a pool requires of its items. Classes with these two functions needn't derive from IPoolable.
template <class TArgs>
class IPoolable {
 public:
  virtual ~IPoolable() = default;
  virtual const Event<>& Deactivated() const = 0;  // raised once per activation, when the item is no longer in use
  virtual void Activate(const TArgs& activationArgs) = 0;
};

template <class TPoolable, class TArgs>
class IPoolableFactory {
 public:
  virtual ~IPoolableFactory() = default;
  virtual TPoolable& CreateItem() = 0;  // returns a new, inactive item that lives as long as the scene
};

// Hands out activated items, and takes each item back when its Deactivated event is raised. The item's pending tasks
// are cancelled at that moment, so that none of them runs after the item has been reused.
template <class TPoolable, class TArgs>
class Pool final {
 public:
  explicit Pool(IPoolableFactory<TPoolable, TArgs>& itemFactory)
      : _createItem([&itemFactory]() -> TPoolable& { return itemFactory.CreateItem(); }) {}
  explicit Pool(std::function<TPoolable&()> createItem) : _createItem(std::move(createItem)) {}
  Pool(const Pool&) = delete;

  // Creates items in advance.
  void AddCapacity(int capacityToAdd) {
    for (int i = 0; i < capacityToAdd; ++i) _items.push_back(&Create());
  }

  // Returns null if MaxLimit items are already in use, so callers must be able to do without one.
  TPoolable* GetItem(const TArgs& activationArgs) {
    if (_items.empty() && _createCount >= MaxLimit) return nullptr;
    TPoolable& item = Take();
    item.Activate(activationArgs);
    return &item;
  }
  // For items whose appearance depends on the faction. Ignores MaxLimit.
  template <class TFaction>
  TPoolable& GetItem(const TArgs& activationArgs, TFaction faction) {
    TPoolable& item = Take();
    item.Activate(activationArgs, faction);
    return item;
  }

  void SetMaxLimit(int amount) { MaxLimit = amount; }
  int MaxLimit = 1000;

 private:
  // Returns the item that came back to the pool last or, if the pool is empty, a new one.
  TPoolable& Take() {
    if (_items.empty()) return Create();
    TPoolable& item = *_items.back();
    _items.pop_back();
    return item;
  }

  TPoolable& Create() {
    TPoolable& item = _createItem();
    TaskOwner* const taskOwner = TaskOwnerOf(item);
    _subscriptions.push_back(item.Deactivated().Subscribe([this, &item, taskOwner] {
      if (taskOwner) taskOwner->EndTasks();
      _items.push_back(&item);
    }));
    ++_createCount;
    return item;
  }

  // Returns null if the item has no tasks. If TPoolable is an interface, it is only known at run time whether the
  // item's own class derives from TaskOwner.
  static TaskOwner* TaskOwnerOf(TPoolable& item) {
    if constexpr (std::is_convertible_v<TPoolable*, TaskOwner*>) return &item;
    if constexpr (std::is_polymorphic_v<TPoolable>) return dynamic_cast<TaskOwner*>(&item);
    return nullptr;
  }

  std::vector<TPoolable*> _items;
  std::function<TPoolable&()> _createItem;
  std::vector<Subscription> _subscriptions;
  int _createCount = 0;
};

template <class TPoolable, class TArgs>
using IPool = Pool<TPoolable, TArgs>;

}  // namespace warfleet
