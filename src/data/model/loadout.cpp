/*
 * Manages the equipment that the player takes into battle: hull, captain, heckles, bodykit,
 * variants, buildings and units. Buildings and units are each held twice, as a flat list of what
 * the player has and as a selection per category that is offered in battle. Adding an item updates
 * both, while removal has separate methods for each. After loading, the selections must have a
 * list for every category, because the methods that change them throw otherwise.
 */
#include "data/model/loadout.h"

#include "core/collections.h"
#include "core/fetchers.h"
#include "data/content/i_variant_prefab.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"

namespace warfleet::data {

static constexpr size_t autoFillLimit = 5;  // new items are selected automatically up to this many per category
// Returned when no selected variant fits; it can't be mistaken for an index.
static constexpr int noVariant = -1;

// Keeps the order of the remaining items and does nothing if the item is absent.
template <class T>
static void RemoveFirst(std::vector<T>& items, const T& item) {
  const auto found = std::find(items.begin(), items.end(), item);
  if (found != items.end()) items.erase(found);
}

Loadout::Loadout(HullKey hull, std::vector<BuildingKey> buildings, std::vector<UnitKey> units,
                 BuildLimits offeredBuildings, UnitLimits offeredUnits)
    : Hull(std::move(hull)),
      CurrentCaptain(CaptainExoKey("CaptainExo000")),
      CurrentHeckles(UnlockedHeckles()),
      SelectedVariants(std::vector<int>()),
      _buildings(std::move(buildings)),
      _offeredBuildings(std::move(offeredBuildings)),
      _units(std::move(units)),
      _offeredUnits(std::move(offeredUnits)) {}

// Picks the heckles that a new player gets for free. The last one in the catalogue is never free.
std::vector<int> Loadout::UnlockedHeckles() {
  constexpr size_t numOfHeckles = 3;
  // With 10 heckles this is 9, and the upper bound passed below is 8, so index 9 can't be drawn.
  const int lastInCatalogue = static_cast<int>(StaticPrefabKeys::HeckleItems().size()) - 1;
  std::vector<int> heckles;
  // Draws again after a duplicate, so the three are different. The loop can end only if the range
  // holds at least three indices.
  while (heckles.size() < numOfHeckles) {
    const int heckle = Random::Shared().Int(0, lastInCatalogue - 1);
    if (!Contains(heckles, heckle)) heckles.push_back(heckle);
  }
  return heckles;
}

// Saved games use the names of earlier versions, such as "_builds".
void Loadout::AddFields(Fields& fields) {
  fields.Add("_hull", Hull);
  fields.Add("_buildings", _buildings);
  fields.Add("_builds", _offeredBuildings);
  fields.Add("_units", _units);
  // Easily confused with the line above: "_units" is what the player has, "_unit" is the selection
  // per category.
  fields.Add("_unit", _offeredUnits);
  fields.Add("_currentCaptain", CurrentCaptain);
  fields.Add("_currentHeckles", CurrentHeckles);
  fields.Add("_selectedBodykit", SelectedBodykit);
  fields.Add("_selectedVariants", SelectedVariants);
  fields.Add("_ownedExosKeys", _ownedExosKeys);
}

// Filters the flat list, not the selection, so it also returns buildings that the player has
// deselected.
std::vector<BuildingKey> Loadout::GetBuildings(BuildingCategory category) const {
  std::vector<BuildingKey> found;
  std::copy_if(_buildings.begin(), _buildings.end(), std::back_inserter(found),
               [&](const BuildingKey& key) { return key.GetBuildingCategory() == category; });
  return found;
}

std::vector<UnitKey> Loadout::GetUnits(UnitCategory category) const {
  std::vector<UnitKey> found;
  std::copy_if(_units.begin(), _units.end(), std::back_inserter(found),
               [&](const UnitKey& key) { return key.GetUnitCategory() == category; });
  return found;
}

// A building that the player already has is ignored, so one that was deselected doesn't return to
// the selection when it is added again.
void Loadout::AddBuilding(const BuildingKey& key) {
  if (Contains(_buildings, key)) return;
  _buildings.push_back(key);
  // value() throws if there are no selections, and at() throws if the category has no list.
  std::vector<BuildingKey>& offered = _offeredBuildings.value().at(key.GetBuildingCategory());
  // The fifth building of a category is still selected; a sixth is only added to _buildings.
  if (offered.size() < autoFillLimit) offered.push_back(key);
}

void Loadout::AddUnit(const UnitKey& key) {
  if (Contains(_units, key)) return;
  _units.push_back(key);
  std::vector<UnitKey>& offered = _offeredUnits.value().at(key.GetUnitCategory());
  if (offered.size() < autoFillLimit) offered.push_back(key);
}

// These two leave the selection alone; RemoveBuildItem and RemoveUnitItem change that one.
void Loadout::RemoveBuilding(const BuildingKey& key) { RemoveFirst(_buildings, key); }
void Loadout::RemoveUnit(const UnitKey& key) { RemoveFirst(_units, key); }

// Only deselects: the building stays in _buildings.
void Loadout::RemoveBuildItem(BuildingCategory category, const BuildingKey& key) {
  RemoveFirst(_offeredBuildings.value().at(category), key);
}
void Loadout::RemoveUnitItem(UnitCategory category, const UnitKey& key) {
  RemoveFirst(_offeredUnits.value().at(category), key);
}

bool Loadout::IsBuildingInList(BuildingCategory category, const BuildingKey& key) const {
  return Contains(GetBuildingKeys(category), key);
}
bool Loadout::IsUnitInList(UnitCategory category, const UnitKey& key) const {
  return Contains(GetUnitKeys(category), key);
}

// Decides which categories get a list. Without an entry here, at() in AddBuilding would throw for
// a new category. The same holds for unitCategories and AddUnit.
static constexpr BuildingCategory buildingCategories[] = {BuildingCategory::Factory, BuildingCategory::Defence,
                                                          BuildingCategory::Offence, BuildingCategory::Tactical,
                                                          BuildingCategory::Ultra};
static constexpr UnitCategory unitCategories[] = {UnitCategory::Naval, UnitCategory::Aircraft};

// Starts from empty maps, so an earlier selection is replaced by everything the player has, sorted
// by category.
void Loadout::Create_buildsAnd_units() {
  _offeredBuildings.emplace();
  for (const BuildingCategory category : buildingCategories) (*_offeredBuildings)[category] = GetBuildings(category);
  _offeredUnits.emplace();
  for (const UnitCategory category : unitCategories) (*_offeredUnits)[category] = GetUnits(category);
}

// Adds a list for every category, because other code expects one. If the selected buildings or the selected units are
// missing, marks both as missing, so that Create_buildsAnd_units creates both again.
void Loadout::OnDeserializedMethod() {
  if (!_offeredBuildings || !_offeredUnits) {
    _offeredBuildings.reset();
    return;
  }
  // The operator [] inserts an empty list where the category is missing and leaves an existing
  // list as it is.
  for (const BuildingCategory category : buildingCategories) (*_offeredBuildings)[category];
  for (const UnitCategory category : unitCategories) (*_offeredUnits)[category];
}

void Loadout::DropUnknownItems() {
  const auto keepOnly = [](const auto& known, auto& items) {
    std::erase_if(items, [&](const auto& key) { return !Contains(known, key); });
  };

  const std::vector<BuildingKey> buildings = StaticPrefabKeys::Buildings::AllKeys();
  keepOnly(buildings, _buildings);
  if (_offeredBuildings) {
    // Only the lists shrink. A category whose list becomes empty stays in the map, so at() still
    // finds it.
    for (auto& [category, keys] : *_offeredBuildings) keepOnly(buildings, keys);
  }

  const std::vector<UnitKey> units = StaticPrefabKeys::Units::AllKeys();
  keepOnly(units, _units);
  if (_offeredUnits) {
    for (auto& [category, keys] : *_offeredUnits) keepOnly(units, keys);
  }

  // A loadout can't do without a hull, so an unknown one is replaced instead of removed. A captain
  // is optional: an unknown one is replaced, but a missing one stays missing.
  if (!Contains(StaticPrefabKeys::Hulls::AllKeysExplicit(), Hull)) Hull = StaticPrefabKeys::Hulls::Trident;
  if (CurrentCaptain && !Contains(StaticPrefabKeys::CaptainExos::AllKeys(), *CurrentCaptain))
    CurrentCaptain = StaticPrefabKeys::CaptainExo::CaptainExo000;
}

bool Loadout::OwnsExo(const std::string& key) const { return Contains(_ownedExosKeys, key); }
void Loadout::PurchaseExo(const std::string& key) {
  if (!OwnsExo(key)) _ownedExosKeys.push_back(key);
}

// Doesn't look for duplicates: an index added twice is stored twice, and
// RemoveCurrentSelectedVariant then removes one of them.
void Loadout::AddSelectedVariant(int index) { SelectedVariants.value().push_back(index); }
void Loadout::RemoveCurrentSelectedVariant(int index) { RemoveFirst(SelectedVariants.value(), index); }

// Returns the name in upper case, without "(Clone)", which is appended each time that a template is copied.
static std::string PlainName(std::string_view name) {
  std::string plain(name);
  // std::toupper requires a value that fits in an unsigned char, and a plain char may be negative.
  // Upper case also lets the search below find the mark however it was written.
  for (char& letter : plain) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
  constexpr std::string_view mark = "(CLONE)";
  size_t start = plain.find(mark);
  // Copies of copies carry several marks: "Frigate(Clone)(Clone)" takes two rounds to become
  // "FRIGATE".
  while (start != std::string::npos) {
    plain.erase(start, mark.size());
    start = plain.find(mark);
  }
  return plain;
}

// Returns null if this version of the game doesn't have the variant.
static const IVariantPrefab* FindVariant(IPrefabFetcher& prefabs, int index) {
  // Covers both the lookup of the key and the fetching of the prefab. Other exceptions pass
  // through to the caller.
  try {
    return prefabs.GetPrefab(StaticPrefabKeys::Variants::GetVariantKey(index)).Find<IVariantPrefab>();
  } catch (const std::invalid_argument&) {
    return nullptr;
  }
}

// Returns the first selected variant whose parent has the given name, in the order of selection.
// Both names go through PlainName, so a copied object matches its template.
int Loadout::GetSelectedVariantIndex(IPrefabFetcher& prefabs, std::string_view name, bool isUnit) const {
  const std::string wanted = PlainName(name);
  for (const int index : SelectedVariants.value()) {  // loading a game makes sure that there is a list
    const IVariantPrefab* const variant = FindVariant(prefabs, index);
    // A variant that can't be found is skipped, so it doesn't stop the search. The comparison with
    // isUnit keeps a building from matching a unit's variant of the same name.
    if (!variant || variant->IsUnit() != isUnit) continue;

    const std::shared_ptr<const IPrefabKey> parent = variant->GetPrefabKey();
    if (parent && PlainName(parent->PrefabName()) == wanted) return index;
  }
  return noVariant;
}

// Gives -1 if no variant is selected for the building, so check the result before using it as an
// index.
int Loadout::GetSelectedBuildingVariantIndex(IPrefabFetcher& prefabs, std::string_view building) const {
  return GetSelectedVariantIndex(prefabs, building, false);
}
int Loadout::GetSelectedUnitVariantIndex(IPrefabFetcher& prefabs, std::string_view unit) const {
  return GetSelectedVariantIndex(prefabs, unit, true);
}

}  // namespace warfleet::data
