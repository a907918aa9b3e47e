/*
 * Both sorters look up unlock levels in the static data and reorder their own by-value list of
 * pointers, which they return.
 */
#include "battle/scene/buildable_sorters.h"

#include "battle/name_to_key.h"
#include "data/content/static_data.h"

namespace warfleet::battle {

BuildingUnlockedLevelSorter::Buildables BuildingUnlockedLevelSorter::Sort(Buildables buildables) const {
  std::ranges::stable_sort(buildables, {}, [this](const IBuildableWrapper<IBuilding>* wrapper) {
    const IBuilding& building = wrapper->Buildable();
    const int level = _staticData.BuildingUnlockLevel(BuildableKeyFactory::CreateBuildingKey(building));
    // Negated so that longer builds come first: at level 3, 60 s gives (3, -60), which precedes
    // (3, -20).
    return std::pair(level, -building.BuildTimeInS());
  });
  return buildables;
}

UnitUnlockedLevelSorter::Buildables UnitUnlockedLevelSorter::Sort(Buildables buildables) const {
  // Units with equal levels keep their incoming order, because the sort is stable.
  std::ranges::stable_sort(buildables, {}, [this](const IBuildableWrapper<IUnit>* unit) {
    return _staticData.UnitUnlockLevel(BuildableKeyFactory::CreateUnitKey(unit->Buildable()));
  });
  return buildables;
}

}  // namespace warfleet::battle
