/*
 * Loads the variants of buildings and units from templates, and finds out which one a side uses
 * and how many drones it needs. A variant is chosen and passed on by its index, which FindPrefab
 * turns into the name of a template. A side's choices are kept by prefab name, so a lookup goes
 * from the buildable to an index and then to the Variant, which is a pointer into the template and
 * not a copy.
 */
#include "battle/buildables/variants.h"

#include <fmt/format.h>

#include "battle/buildables/i_unit.h"
#include "battle/factories.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/random.h"
#include "engine/files/picture.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

using namespace data::StaticPrefabKeys;

static const RegisterComponents<VariantPrefab> registered;

void VariantPrefab::AddFields(Fields& fields) {
  fields.Add("parent", parent);
  fields.Add("kind", variant.nameKey);
  variant.stats.AddFields(fields);
}

void VariantPrefab::OnLoaded() {
  if (variant.nameKey.empty()) throw std::runtime_error("a variant needs a kind, such as \"RapidFire\"");
  // The kind names everything else: "RapidFire" gives the description key "RapidFireDescription"
  // and the picture "variant-RapidFire".
  variant.descriptionKey = variant.nameKey + "Description";
  variant.icon = pictures::Find("variant-" + variant.nameKey);

  // The parent is looked up among the units first; only a name that isn't found there is tried as
  // a building.
  if (const data::UnitKey* const unit = Units::Find(parent)) {
    _key = std::make_shared<data::UnitKey>(*unit);
    _isUnit = true;
    return;
  }

  const data::BuildingKey* const building = Buildings::Find(parent);
  const bool canVary = building && building->GetBuildingCategory() != BuildingCategory::Ultra;
  if (!canVary) {
    throw std::runtime_error("there can be no variant of \"" + parent +
                             "\": only units and buildings have variants, but not ultras");
  }
  _key = std::make_shared<data::BuildingKey>(*building);
}

// Reads the number from the object's name: "Variant007" gives 7. The name must start with
// "Variant", because that many characters are skipped unchecked.
int VariantPrefab::VariantIndex() const { return std::atoi(GameObject().name.c_str() + std::strlen("Variant")); }

// Call this only if IsUnit() is false, because _key then holds a building's key; GetUnit needs the
// opposite.
const IBuilding* VariantPrefab::GetBuilding(IPrefabFactory& prefabFactory) const {
  return &prefabFactory.GetBuildingWrapperPrefab(*_key).Buildable();
}

const IUnit* VariantPrefab::GetUnit(IPrefabFactory& prefabFactory) const {
  return &prefabFactory.GetUnitWrapperPrefab(*_key).Buildable();
}

std::string VariantPrefab::GetParentName(IPrefabFactory& prefabFactory) const {
  return _isUnit ? GetUnit(prefabFactory)->Name() : GetBuilding(prefabFactory)->Name();
}

static const VariantPrefab* FindPrefab(int index) {
  if (index < 0) return nullptr;
  std::array<char, 64> buffer;
  // Pads the index to three digits, so 7 becomes "Variants/Variant007". No terminating zero is
  // written, which is why the view takes its end from format_to.
  char* const end = fmt::format_to(buffer.data(), "Variants/Variant{:03}", index);
  const std::string_view name(buffer.data(), end);
  return Templates::Exists(name) ? Templates::Load(name).Find<VariantPrefab>() : nullptr;
}

const Variant* FindVariant(int index) {
  const VariantPrefab* const prefab = FindPrefab(index);
  return prefab ? &prefab->variant : nullptr;
}

int ChosenVariantIndex(const SideSetup& side, const IBuildable& buildable) {
  const auto variant = side.variants.find(buildable.PrefabName());
  return variant == side.variants.end() ? NoVariant : variant->second;
}

const Variant* ChosenVariant(const SideSetup& side, const IBuildable& buildable) {
  return FindVariant(ChosenVariantIndex(side, buildable));
}

// A variant can lower the number, but never below one drone: 4 required and -2 extra give 2, while
// 2 required and -3 extra give 1.
int DronesFor(const IBuildable& buildable, const Variant* variant) {
  const int extraDrones = variant ? variant->stats.drone_num : 0;
  return std::max(1, buildable.NumOfDronesRequired() + extraDrones);
}

int PickVariant(const BattleContext& context, const IBuildable& buildable) {
  if (context.rules.mode != GameMode::CoinBattle) return NoVariant;
  constexpr int oneIn = 5;
  const bool getsVariant = context.random.Below(oneIn) == 0;
  if (!getsVariant) return NoVariant;
  // A buildable without variants ends up with NoVariant even when the draw was won.
  const std::vector<int> variants = FindVariantsOf(buildable.PrefabName());
  return variants.empty() ? NoVariant : context.random.Item(variants);
}

// Tries the indexes from 0 to the number of keys minus one, so variants must be numbered without
// gaps to be found reliably: with 10 keys, index 10 is never tried.
std::vector<int> FindVariantsOf(std::string_view prefabName) {
  const int count = static_cast<int>(Variants::AllKeys().size());
  std::vector<int> indexes;
  for (int i = 0; i < count; ++i) {
    const VariantPrefab* const prefab = FindPrefab(i);
    if (prefab && prefab->parent == prefabName) indexes.push_back(i);
  }
  return indexes;
}

}  // namespace warfleet::battle
