// What the player takes into battle.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet {
class IPrefabFetcher;
}  // namespace warfleet

namespace warfleet::data {

// All buildings and units that the player has unlocked, and the selection of them that the build menu offers. A new
// item is selected automatically while its category has fewer than five.
class Loadout {
 public:
  using BuildLimits = std::map<BuildingCategory, std::vector<BuildingKey>>;
  using UnitLimits = std::map<UnitCategory, std::vector<UnitKey>>;

  Loadout() = default;
  Loadout(HullKey hull, std::vector<BuildingKey> buildings, std::vector<UnitKey> units, BuildLimits offeredBuildings,
          UnitLimits offeredUnits);
  static std::vector<int> UnlockedHeckles();  // returns three different heckles at random

  HullKey Hull;
  std::optional<CaptainExoKey> CurrentCaptain;
  std::string CaptainName() const { return CurrentCaptain ? CurrentCaptain->PrefabName() : "CaptainExo000"; }
  std::optional<std::vector<int>> CurrentHeckles;  // indices in the shop, like the next two members
  int SelectedBodykit = -1;                        // -1: none
  std::optional<std::vector<int>> SelectedVariants;
  const std::vector<std::string>& OwnedExosKeys() const { return _ownedExosKeys; }

  std::vector<BuildingKey> GetBuildings(BuildingCategory category) const;
  std::vector<UnitKey> GetUnits(UnitCategory category) const;
  const std::vector<BuildingKey>& GetAllBuildings() const { return _buildings; }
  const std::vector<UnitKey>& GetAllUnits() const { return _units; }
  void AddBuilding(const BuildingKey& key);
  void AddUnit(const UnitKey& key);
  void RemoveBuilding(const BuildingKey& key);
  void RemoveUnit(const UnitKey& key);

  // The selection that the build menu offers.
  const std::vector<BuildingKey>& GetBuildingKeys(BuildingCategory category) const {
    return _offeredBuildings.value().at(category);
  }
  const std::vector<UnitKey>& GetUnitKeys(UnitCategory category) const { return _offeredUnits.value().at(category); }
  int GetBuildingListSize(BuildingCategory category) const {
    return static_cast<int>(GetBuildingKeys(category).size());
  }
  int GetUnitListSize(UnitCategory category) const { return static_cast<int>(GetUnitKeys(category).size()); }
  void AddBuildingItem(BuildingCategory category, const BuildingKey& key) {
    _offeredBuildings.value().at(category).push_back(key);
  }
  void AddUnitItem(UnitCategory category, const UnitKey& key) { _offeredUnits.value().at(category).push_back(key); }
  void RemoveBuildItem(BuildingCategory category, const BuildingKey& key);
  void RemoveUnitItem(UnitCategory category, const UnitKey& key);
  bool IsBuildingInList(BuildingCategory category, const BuildingKey& key) const;
  bool IsUnitInList(UnitCategory category, const UnitKey& key) const;
  const BuildLimits& GetBuildLimits() const { return _offeredBuildings.value(); }
  const UnitLimits& GetUnitLimits() const { return _offeredUnits.value(); }
  // Games saved before the build menu could be customised lack this selection. Create_buildsAnd_units selects all
  // unlocked buildings and units.
  bool Is_buildsNull() const { return !_offeredBuildings; }
  void Create_buildsAnd_units();

  void DropUnknownItems();  // removes items that this version of the game doesn't have

  bool OwnsExo(const std::string& key) const;
  void PurchaseExo(const std::string& key);

  void AddSelectedVariant(int index);
  void RemoveCurrentSelectedVariant(int index);
  // Returns the variant chosen for the building or unit with this object name ("AirFactory(Clone)"); -1: none.
  int GetSelectedBuildingVariantIndex(IPrefabFetcher& prefabs, std::string_view building) const;
  int GetSelectedUnitVariantIndex(IPrefabFetcher& prefabs, std::string_view unit) const;

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.Loadout";
  void AddFields(Fields& fields);
  void OnDeserializedMethod();
  bool operator==(const Loadout& other) const {
    return Hull == other.Hull && _buildings == other._buildings && _units == other._units;
  }

 private:
  int GetSelectedVariantIndex(IPrefabFetcher& prefabs, std::string_view name, bool isUnit) const;

  std::vector<BuildingKey> _buildings;
  std::optional<BuildLimits> _offeredBuildings;
  std::vector<UnitKey> _units;
  std::optional<UnitLimits> _offeredUnits;
  std::vector<std::string> _ownedExosKeys;
};

}  // namespace warfleet::data
