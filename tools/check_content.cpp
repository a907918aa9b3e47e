// Loads all templates and scenes, and prints one line for each fault.
#include <cstdio>

#include "data/content/static_prefab_keys.h"
#include "engine/objects/templates.h"

using namespace warfleet;

// Finds buildings and hulls without a row in static_prefab_keys.h, which is easily forgotten.
static void FindMissingRows(std::vector<std::string>& faults) {
  using namespace data::StaticPrefabKeys;
  for (const std::string& address : Templates::AllNames()) {
    const std::string name = address.substr(address.rfind('/') + 1);
    const bool isHull = address.starts_with("BattleScene/Hulls/") && name != "Slot";
    const bool isBuilding = address.starts_with("BattleScene/Buildables/Buildings/");
    if (name.starts_with('_')) continue;  // a base template
    if ((isHull && !Hulls::Find(name)) || (isBuilding && !Buildings::Find(name)))
      faults.push_back(address +
                       ".prefab has no row in src/data/content/static_prefab_keys.h, so the game can't find it");
  }
}

int main() {
  std::vector<std::string> faults = Templates::CheckAll();
  FindMissingRows(faults);
  for (const std::string& fault : faults) std::fprintf(stderr, "%s\n", fault.c_str());
  if (faults.empty()) std::printf("%zu templates and scenes are valid.\n", Templates::AllNames().size());
  return faults.empty() ? 0 : 1;
}
