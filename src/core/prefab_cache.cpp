/*
 * Fetches a template on the first request for its path and hands out the same object from then on.
 */
#include "core/prefab_cache.h"

#include "core/fetchers.h"
#include "core/i_prefab_key.h"
#include "engine/base/log.h"

namespace warfleet {

SceneObject& PrefabCache::GetPrefab(const IPrefabKey& key) {
  SceneObject*& prefab = _prefabs[key.PrefabPath()];
  if (!prefab) {
    SceneObject& root = _prefabFetcher.GetPrefab(key);
    if (IPrefab* const component = root.Find<IPrefab>()) component->StaticInitialise(_commonStrings);
    // Stored last, so that a template is fetched again on the next call if fetching or
    // initialising it throws.
    prefab = &root;
  }
  return *prefab;
}

void PrefabCache::Fill(const std::vector<std::shared_ptr<const IPrefabKey>>& keys) {
  std::exception_ptr firstError;
  for (const auto& key : keys) {
    try {
      GetPrefab(*key);
    } catch (const std::exception& fault) {
      log::Exception(fault);
      if (!firstError) firstError = std::current_exception();
    }
  }
  if (firstError) std::rethrow_exception(firstError);
}

}  // namespace warfleet
