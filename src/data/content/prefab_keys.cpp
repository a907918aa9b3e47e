/*
 * Works out the paths of buildable keys, compares keys by path, and hands their fields to Fields.
 * Each buildable class extends the folder of its parent class, and the base class appends the
 * template's name last, so a path is not stored but built anew on every call. AddFields follows
 * the same chain, from the base class down.
 */
#include "data/content/prefab_keys.h"

#include <stdexcept>
#include <typeinfo>

#include "engine/objects/fields.h"

namespace warfleet::data {

// Checks the value, because a saved game may contain any number.
template <class Enumeration, size_t N>
static const char* FolderOf(Enumeration value, const char* const (&folders)[N]) {
  const size_t index = static_cast<size_t>(value);
  // A negative value becomes a huge size_t, so this one test catches both ends of the range.
  if (index >= N) throw std::invalid_argument("There is no folder for kind " + std::to_string(index));
  return folders[index];
}

bool PrefabKey::Equals(const IPrefabKey* other) const {
  const PrefabKey* const key = dynamic_cast<const PrefabKey*>(other);
  if (!key) return false;
  // Within one class, different names mean different paths, and comparing names is faster.
  const bool isSameClass = typeid(*key) == typeid(*this);
  if (isSameClass && key->_prefabName != _prefabName) return false;
  // Keys of different classes can match here: EffectKey "Explosions/A" and ExplosionKey "A" have
  // the same path.
  return key->PrefabPath() == PrefabPath();
}

std::string PrefabKey::ToString() const { return std::string(SavedClass()) + " " + _prefabName; }

std::string BuildableKey::PrefabPathPrefix() const {
  return PrefabKey::PrefabPathPrefix() + BUILDABLES_FOLDER_NAME + PATH_SEPARATOR +
         FolderOf(_buildableType, {"Buildings", "Units"}) + PATH_SEPARATOR;
}

std::string BuildingKey::PrefabPathPrefix() const {
  // The category is the index: 2 with the name "A" gives
  // "Prefabs/BattleScene/Buildables/Buildings/Offence/A".
  return BuildableKey::PrefabPathPrefix() +
         FolderOf(_buildingCategory, {"Factories", "Defence", "Offence", "Tactical", "Ultras"}) + PATH_SEPARATOR;
}

std::string UnitKey::PrefabPathPrefix() const {
  return BuildableKey::PrefabPathPrefix() + FolderOf(_unitCategory, {"Naval", "Aircraft"}) + PATH_SEPARATOR;
}

void PrefabKey::AddFields(Fields& fields) { fields.Add("_prefabName", _prefabName); }

void BuildableKey::AddFields(Fields& fields) {
  PrefabKey::AddFields(fields);
  fields.Add("_buildableType", _buildableType);
}

void BuildingKey::AddFields(Fields& fields) {
  BuildableKey::AddFields(fields);
  fields.Add("_buildingCategory", _buildingCategory);
}

void UnitKey::AddFields(Fields& fields) {
  BuildableKey::AddFields(fields);
  fields.Add("_unitCategory", _unitCategory);
}

}  // namespace warfleet::data
