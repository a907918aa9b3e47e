// The templates that a battle or the menus use, each loaded and initialised once.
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
  PrefabCache(IPrefabFetcher& prefabFetcher, const ILocTable& commonStrings)
      : _prefabFetcher(prefabFetcher), _commonStrings(commonStrings) {}

  // Loads all templates in advance, so that no file has to be read during a battle. If any of them fail, logs every
  // error and rethrows the first one.
  void Fill(const std::vector<std::shared_ptr<const IPrefabKey>>& keys);
  // Returns the shared template. Treat it as read-only.
  SceneObject& GetPrefab(const IPrefabKey& key);
  size_t Count() const { return _prefabs.size(); }

 private:
  IPrefabFetcher& _prefabFetcher;
  const ILocTable& _commonStrings;
  std::unordered_map<std::string, SceneObject*> _prefabs;  // by path, because keys with the same path are equal
};

}  // namespace warfleet
