// The variants of buildings and units that the shop sells: what they change, and how they are called.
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
  std::string nameKey;  // in the "Common" texts
  std::string descriptionKey;
};

using ParentBuildable = std::string;  // the name of its key: "AirFactory"

// A variant's template: the building or unit that it belongs to, its kind ("RapidFire"), and what it changes.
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

// None for an index that does not exist.
const Variant* FindVariant(int index);
// What a side gets when it builds this; -1 or none where it is as in the template.
int ChosenVariantIndex(const SideSetup& side, const IBuildable& buildable);
const Variant* ChosenVariant(const SideSetup& side, const IBuildable& buildable);
// Needed for a template as this variant of it, or plain.
int DronesFor(const IBuildable& buildable, const Variant* variant);
// What the computer builds: in coin battles one in five gets any variant that fits, the others none (-1).
int DrawVariant(const BattleContext& context, const IBuildable& buildable);
// The indexes of all that belong to a building or unit, by the name of its template.
std::vector<int> FindVariantsOf(std::string_view prefabName);

}  // namespace warfleet::battle
