// The templates that a battle or the menus work with, each read and set up once.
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

  // Reads everything at once, so that nothing has to be read while a battle runs. One template that cannot be had fails
  // the whole, once every fault has been logged.
  void Fill(const std::vector<std::shared_ptr<const IPrefabKey>>& keys);
  // The shared template, which is only read.
  SceneObject& GetPrefab(const IPrefabKey& key);
  size_t Count() const { return _prefabs.size(); }

 private:
  IPrefabFetcher& _prefabFetcher;
  const ILocTable& _commonStrings;
  std::unordered_map<std::string, SceneObject*> _prefabs;  // by path, as keys compare
};

}  // namespace warfleet
