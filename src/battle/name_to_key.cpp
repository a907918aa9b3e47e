/*
 * Makes template keys from battle objects, and builds the maps that find keys by name. Each
 * constructor goes through its list of keys once and reads the name from the key's template.
 * Buildings, hulls and captains are added with AddNew, which refuses a name that is already there,
 * while units may share names.
 */
#include "battle/name_to_key.h"

#include "battle/buildables/i_unit.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "core/fetchers.h"
#include "data/content/captain_exo.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

data::BuildingKey BuildableKeyFactory::CreateBuildingKey(const IBuilding& building) {
  return data::BuildingKey(building.Category(), building.PrefabName());
}
data::UnitKey BuildableKeyFactory::CreateUnitKey(const IUnit& unit) {
  return data::UnitKey(unit.Category(), unit.PrefabName());
}

template <class TKey>
static void AddNew(std::map<std::string, TKey>& keys, const std::string& name, const TKey& key) {
  // If the name exists, emplace changes nothing, so the message below can still name the earlier
  // key's template.
  if (!keys.emplace(name, key).second) {
    throw std::invalid_argument(key.PrefabName() + " has the same name as " + keys.at(name).PrefabName() + ", \"" +
                                name + "\": its template needs its own stringKeyName or stringKeyBase");
  }
}

BuildingNameToKey::BuildingNameToKey(const std::vector<data::BuildingKey>& keys, IPrefabFactory& prefabFactory) {
  for (const data::BuildingKey& key : keys) {
    AddNew(_buildingNameToKey, prefabFactory.GetBuildingWrapperPrefab(key).Buildable().Name(), key);
  }
}

UnitNameToKey::UnitNameToKey(const std::vector<data::UnitKey>& keys, IPrefabFactory& prefabFactory) {
  for (const data::UnitKey& key : keys) {
    // A unit without a template is left out, so GetKey throws for its name.
    if (!Templates::Exists(PrefabFetcher::AddressOf(key))) continue;
    // emplace keeps an existing entry, so the order of the list decides which unit owns a shared
    // name.
    _unitNameToKey.emplace(prefabFactory.GetUnitWrapperPrefab(key).Buildable().Name(), key);
  }
}

HullNameToKey::HullNameToKey(const std::vector<data::HullKey>& keys, IPrefabFactory& prefabFactory) {
  for (const data::HullKey& key : keys) {
    AddNew(_hullNameToKey, prefabFactory.GetCruiserPrefab(key).Name(), key);
    // The second map uses the template's own name, for callers that know the hull type and not the
    // displayed name.
    AddNew(_hullTypeToKey, key.PrefabName(), key);
  }
}

CaptainNameToKey::CaptainNameToKey(const std::vector<data::CaptainExoKey>& keys, IPrefabFactory& prefabFactory) {
  for (const data::CaptainExoKey& key : keys)
    AddNew(_captainKey, prefabFactory.Prefab(key).Get<CaptainExo>().captainName, key);
}

}  // namespace warfleet::battle
