// Things that come and go in great numbers (shells, explosions, ships, sounds) are used again instead of being made
// anew.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/task.h"

namespace warfleet {

// What a pool asks of its items; those that have the same two operations by another road will do as well.
template <class TArgs>
class IPoolable {
 public:
  virtual ~IPoolable() = default;
  virtual const Event<>& Deactivated() const = 0;  // once for each activation, when its use has ended
  virtual void Activate(const TArgs& activationArgs) = 0;
};

template <class TPoolable, class TArgs>
class IPoolableFactory {
 public:
  virtual ~IPoolableFactory() = default;
  virtual TPoolable& CreateItem() = 0;  // a new, inactive item, which lives as long as the scene
};

// Hands out activated items, and takes each back by itself when it tells that it has been deactivated. What an item had
// still been waiting to do lapses then, so that nothing reaches into its next life.
template <class TPoolable, class TArgs>
class Pool final {
 public:
  explicit Pool(IPoolableFactory<TPoolable, TArgs>& itemFactory)
      : _createItem([&itemFactory]() -> TPoolable& { return itemFactory.CreateItem(); }) {}
  explicit Pool(std::function<TPoolable&()> createItem) : _createItem(std::move(createItem)) {}
  Pool(const Pool&) = delete;

  // Makes items in advance.
  void AddCapacity(int capacityToAdd) {
    for (int i = 0; i < capacityToAdd; ++i) _items.push_back(&Create());
  }

  // None when as many are in use as there may be: callers go without the shot, the spark or the sound.
  TPoolable* GetItem(const TArgs& activationArgs) {
    if (_items.empty() && _createCount >= MaxLimit) return nullptr;
    TPoolable& item = Take();
    item.Activate(activationArgs);
    return &item;
  }
  // For items whose look depends on the side: never refused.
  template <class TFaction>
  TPoolable& GetItem(const TArgs& activationArgs, TFaction faction) {
    TPoolable& item = Take();
    item.Activate(activationArgs, faction);
    return item;
  }

  void SetMaxLimit(int amount) { MaxLimit = amount; }
  int MaxLimit = 1000;

 private:
  // The one that came back last.
  TPoolable& Take() {
    if (_items.empty()) return Create();
    TPoolable& item = *_items.back();
    _items.pop_back();
    return item;
  }

  TPoolable& Create() {
    TPoolable& item = _createItem();
    TaskOwner* tasks = nullptr;
    if constexpr (std::is_convertible_v<TPoolable*, TaskOwner*>) {
      tasks = &item;
    } else if constexpr (std::is_polymorphic_v<TPoolable>) {
      tasks = dynamic_cast<TaskOwner*>(&item);
    }
    _subscriptions.push_back(item.Deactivated().Subscribe([this, &item, tasks] {
      if (tasks) tasks->EndTasks();
      _items.push_back(&item);
    }));
    ++_createCount;
    return item;
  }

  std::vector<TPoolable*> _items;
  std::function<TPoolable&()> _createItem;
  std::vector<Subscription> _subscriptions;
  int _createCount = 0;
};

template <class TPoolable, class TArgs>
using IPool = Pool<TPoolable, TArgs>;

}  // namespace warfleet
