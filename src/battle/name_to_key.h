// From what a menu shows, or a battle object is, back to the key of its template.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet::battle {

class IBuilding;
class IPrefabFactory;
class IUnit;

// Unlock levels and loadouts are looked up with keys made from the object.
struct BuildableKeyFactory {
  static data::BuildingKey CreateBuildingKey(const IBuilding& building);
  static data::UnitKey CreateUnitKey(const IUnit& unit);
};

// Names are those that the player reads. Asking for one that is not there throws std::out_of_range; two equal names are
// an error of the texts, and throw std::invalid_argument.
class BuildingNameToKey {
 public:
  BuildingNameToKey(const std::vector<data::BuildingKey>& keys, IPrefabFactory& prefabFactory);
  const data::BuildingKey& GetKey(const std::string& buildingName) const { return _buildingNameToKey.at(buildingName); }

 private:
  std::map<std::string, data::BuildingKey> _buildingNameToKey;
};

// Of units with the same name the first one counts.
class UnitNameToKey {
 public:
  UnitNameToKey(const std::vector<data::UnitKey>& keys, IPrefabFactory& prefabFactory);
  const data::UnitKey& GetKey(const std::string& unitName) const { return _unitNameToKey.at(unitName); }

 private:
  std::map<std::string, data::UnitKey> _unitNameToKey;
};

class HullNameToKey {
 public:
  HullNameToKey(const std::vector<data::HullKey>& keys, IPrefabFactory& prefabFactory);
  const data::HullKey& GetKey(const std::string& hullName) const { return _hullNameToKey.at(hullName); }
  const data::HullKey& GetKeyFromHullType(const std::string& hullType) const { return _hullTypeToKey.at(hullType); }

 private:
  std::map<std::string, data::HullKey> _hullNameToKey;
  std::map<std::string, data::HullKey> _hullTypeToKey;
};

class CaptainNameToKey {
 public:
  CaptainNameToKey(const std::vector<data::CaptainExoKey>& keys, IPrefabFactory& prefabFactory);
  const data::CaptainExoKey& GetKey(const std::string& captainName) const { return _captainKey.at(captainName); }

 private:
  std::map<std::string, data::CaptainExoKey> _captainKey;
};

}  // namespace warfleet::battle
