// Pools of objects that come in several kinds, such as explosions: one for each kind.
#pragma once

#include <memory>

#include "core/pool.h"

namespace warfleet::battle {

template <class TKind, class TPoolable, class TArgs>
class PoolsByKind final {
 public:
  // Returns the pool of a kind. When it is first needed, it is made with the function that creates its items.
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
