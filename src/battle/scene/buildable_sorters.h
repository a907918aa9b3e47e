// The order in which the build menus show buildings and units.
#pragma once

#include <vector>

#include "battle/buildables/i_unit.h"

namespace warfleet::data {
class StaticData;
}

namespace warfleet::battle {

template <class TBuildable>
class IBuildableSorter {
 public:
  using Buildables = std::vector<const IBuildableWrapper<TBuildable>*>;
  virtual ~IBuildableSorter() = default;
  virtual Buildables Sort(Buildables buildables) const = 0;
};

// Sorts by the level that unlocks a building, then by build time, longest first.
class BuildingUnlockedLevelSorter final : public IBuildableSorter<IBuilding> {
 public:
  explicit BuildingUnlockedLevelSorter(const data::StaticData& staticData) : _staticData(staticData) {}
  Buildables Sort(Buildables buildables) const override;

 private:
  const data::StaticData& _staticData;
};

class UnitUnlockedLevelSorter final : public IBuildableSorter<IUnit> {
 public:
  explicit UnitUnlockedLevelSorter(const data::StaticData& staticData) : _staticData(staticData) {}
  Buildables Sort(Buildables buildables) const override;

 private:
  const data::StaticData& _staticData;
};

// Sorts by number of drones, then by build time, then by name.
template <class TBuildable>
class CostAndNameSorter final : public IBuildableSorter<TBuildable> {
 public:
  using typename IBuildableSorter<TBuildable>::Buildables;
  Buildables Sort(Buildables buildables) const override {
    std::ranges::stable_sort(buildables, {}, [](const IBuildableWrapper<TBuildable>* wrapper) {
      const TBuildable& buildable = wrapper->Buildable();
      return std::tuple(buildable.NumOfDronesRequired(), buildable.BuildTimeInS(), buildable.Name());
    });
    return buildables;
  }
};

class BuildableSorterFactory final {
 public:
  explicit BuildableSorterFactory(const data::StaticData& staticData) : _staticData(staticData) {}
  BuildingUnlockedLevelSorter CreateBuildingSorter() const { return BuildingUnlockedLevelSorter(_staticData); }
  UnitUnlockedLevelSorter CreateUnitSorter() const { return UnitUnlockedLevelSorter(_staticData); }

 private:
  const data::StaticData& _staticData;
};

}  // namespace warfleet::battle
