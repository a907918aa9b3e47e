// All templates that a battle may need, read before it begins, so that nothing has to be loaded while it runs.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/prefab.h"

namespace warfleet {

class IPrefabFetcher;
class IPrefabKey;

class PrefabCache {
 public:
  // The shared template, which is only read; null for a key that the cache does not have.
  SceneObject* Find(const IPrefabKey& key) const;
  // The same, as what it is: null as well when it is something else.
  template <class TPrefab>
  TPrefab* GetPrefab(const IPrefabKey& key) const {
    SceneObject* const root = Find(key);
    return root ? root->Find<TPrefab>() : nullptr;
  }
  size_t Count() const { return _prefabs.size(); }

 private:
  friend class PrefabCacheFactory;
  std::unordered_map<std::string, SceneObject*> _prefabs;  // by path, as keys compare
};

class PrefabCacheFactory {
 public:
  explicit PrefabCacheFactory(const ILocTable& commonStrings) : _commonStrings(commonStrings) {}
  // One template that cannot be had fails the whole; every fault is logged before.
  PrefabCache CreatePrefabCache(IPrefabFetcher& prefabFetcher, const std::vector<std::shared_ptr<const IPrefabKey>>& keys) const;

 private:
  const ILocTable& _commonStrings;
};

// Marks a template that nobody has made yet: it only has its name and a picture.
class StandIn final : public Prefab {};

}  // namespace warfleet
