#include "battle/scene/buildable_sorters.h"

#include "battle/name_to_key.h"
#include "data/content/static_data.h"

namespace warfleet::battle {

BuildingUnlockedLevelSorter::Buildables BuildingUnlockedLevelSorter::Sort(Buildables buildables) const {
  std::stable_sort(buildables.begin(), buildables.end(), [this](const auto* a, const auto* b) {
    const auto rank = [this](const IBuilding& building) {
      return std::pair(_staticData.BuildingUnlockLevel(BuildableKeyFactory::CreateBuildingKey(building)),
                       -building.BuildTimeInS());
    };
    return rank(a->Buildable()) < rank(b->Buildable());
  });
  return buildables;
}

UnitUnlockedLevelSorter::Buildables UnitUnlockedLevelSorter::Sort(Buildables buildables) const {
  std::stable_sort(buildables.begin(), buildables.end(), [this](const auto* a, const auto* b) {
    const auto rank = [this](const IUnit& unit) {
      return _staticData.UnitUnlockLevel(BuildableKeyFactory::CreateUnitKey(unit));
    };
    return rank(a->Buildable()) < rank(b->Buildable());
  });
  return buildables;
}

}  // namespace warfleet::battle
