#include "core/prefab_cache.h"

#include "core/fetchers.h"
#include "core/i_prefab_key.h"
#include "engine/component_type.h"
#include "engine/log.h"

namespace warfleet {

static const RegisterComponents<StandIn> registered;

SceneObject* PrefabCache::Find(const IPrefabKey& key) const {
  const auto found = _prefabs.find(key.PrefabPath());
  return found == _prefabs.end() ? nullptr : found->second;
}

PrefabCache PrefabCacheFactory::CreatePrefabCache(IPrefabFetcher& prefabFetcher,
                                                  const std::vector<std::shared_ptr<const IPrefabKey>>& keys) const {
  PrefabCache cache;
  std::exception_ptr first;
  for (const auto& key : keys) {
    try {
      SceneObject& root = prefabFetcher.GetPrefab(*key);
      if (IPrefab* const prefab = root.Find<IPrefab>()) prefab->StaticInitialise(_commonStrings);
      cache._prefabs.emplace(key->PrefabPath(), &root);
    } catch (const std::exception& fault) {
      log::Exception(fault);
      if (!first) first = std::current_exception();
    }
  }
  if (first) std::rethrow_exception(first);
  return cache;
}

}  // namespace warfleet
