// Holds a separate pool for each kind of object, for example for each kind of explosion.
#pragma once

#include <memory>

#include "core/pool.h"

namespace warfleet::battle {

template <class TKind, class TPoolable, class TArgs>
class PoolsByKind final {
 public:
  // Returns the pool of this kind, and makes the pool on the first call. `createItem` creates the pool's items.
  template <class TCreateItem>
  Pool<TPoolable, TArgs>& Get(TKind kind, TCreateItem createItem) {
    const auto index = static_cast<size_t>(kind);
    if (index >= _pools.size()) _pools.resize(index + 1);
    if (!_pools[index]) _pools[index] = std::make_unique<Pool<TPoolable, TArgs>>(std::move(createItem));
    return *_pools[index];
  }

 private:
  std::vector<std::unique_ptr<Pool<TPoolable, TArgs>>> _pools;
};

}  // namespace warfleet::battle
