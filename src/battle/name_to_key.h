// Finds template keys for battle objects, and for the names that menus show.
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

// Creates the key of the template from which a building or unit was made.
struct BuildableKeyFactory {
  static data::BuildingKey CreateBuildingKey(const IBuilding& building);
  static data::UnitKey CreateUnitKey(const IUnit& unit);
};

// Finds keys by display name. GetKey throws std::out_of_range for an unknown name. The constructor throws
// std::invalid_argument if two templates have the same name.
class BuildingNameToKey {
 public:
  BuildingNameToKey(const std::vector<data::BuildingKey>& keys, IPrefabFactory& prefabFactory);
  const data::BuildingKey& GetKey(const std::string& buildingName) const { return _buildingNameToKey.at(buildingName); }

 private:
  std::map<std::string, data::BuildingKey> _buildingNameToKey;
};

// If several units share a name, GetKey returns the first one.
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
