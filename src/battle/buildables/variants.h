// The variants of buildings and units that the shop sells: their names, and what they change.
#pragma once

#include <memory>
#include <string>

#include "battle/buildables/stat_variant.h"
#include "core/prefab.h"
#include "data/content/i_variant_prefab.h"

namespace warfleet {
class Picture;
}  // namespace warfleet

namespace warfleet::battle {

class IBuildable;
class IBuilding;
class IPrefabFactory;
struct BattleContext;
class IUnit;
struct SideSetup;

struct Variant {
  StatVariant stats;
  const Picture* icon = nullptr;
  std::string nameKey;  // key in the "Common" string table
  std::string descriptionKey;
};

using ParentBuildable = std::string;  // the name of the buildable's prefab key, such as "AirFactory"

// A variant's template: the building or unit that it belongs to, its kind (such as "RapidFire"), and what it changes.
class VariantPrefab final : public Prefab, public virtual IVariantPrefab {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;

  ParentBuildable parent;
  Variant variant;

  int VariantIndex() const;
  bool IsUnit() const override { return _isUnit; }
  std::shared_ptr<const IPrefabKey> GetPrefabKey() const override { return _key; }
  const IBuilding* GetBuilding(IPrefabFactory& prefabFactory) const;
  const IUnit* GetUnit(IPrefabFactory& prefabFactory) const;
  std::string GetParentName(IPrefabFactory& prefabFactory) const;

 private:
  std::shared_ptr<const IPrefabKey> _key;
  bool _isUnit = false;
};

// Returns null if there is no variant with this index.
const Variant* FindVariant(int index);
// Return the variant that a side has chosen for a buildable. If there is none, they return NoVariant or null.
int ChosenVariantIndex(const SideSetup& side, const IBuildable& buildable);
const Variant* ChosenVariant(const SideSetup& side, const IBuildable& buildable);
// Returns how many drones are needed to build this variant of a template; null stands for the usual stats.
int DronesFor(const IBuildable& buildable, const Variant* variant);
// Picks a random variant for the AI. In coin battles, one in five buildables gets one; all others get NoVariant.
int PickVariant(const BattleContext& context, const IBuildable& buildable);
// Returns the indexes of all variants of a building or unit, given the name of its template.
std::vector<int> FindVariantsOf(std::string_view prefabName);

}  // namespace warfleet::battle
