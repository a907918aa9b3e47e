// Loads all templates and scenes and prints every fault, a line each.
#include <cstdio>

#include "data/content/static_prefab_keys.h"
#include "engine/objects/templates.h"

using namespace warfleet;

// Whoever adds a building or a hull easily forgets the row by which everybody else finds it.
static void FindThoseWithoutRow(std::vector<std::string>& faults) {
  using namespace data::StaticPrefabKeys;
  for (const std::string& address : Templates::AllNames()) {
    const std::string name = address.substr(address.rfind('/') + 1);
    const bool isHull = address.starts_with("BattleScene/Hulls/") && name != "Slot";
    const bool isBuilding = address.starts_with("BattleScene/Buildables/Buildings/");
    if (name.starts_with('_')) continue;  // only there to be extended
    if ((isHull && !Hulls::Find(name)) || (isBuilding && !Buildings::Find(name)))
      faults.push_back(address + ".prefab has no row in src/data/content/static_prefab_keys.h: nobody will meet it");
  }
}

int main() {
  std::vector<std::string> faults = Templates::CheckAll();
  FindThoseWithoutRow(faults);
  for (const std::string& fault : faults) std::fprintf(stderr, "%s\n", fault.c_str());
  if (faults.empty()) std::printf("%zu templates and scenes are sound.\n", Templates::AllNames().size());
  return faults.empty() ? 0 : 1;
}
