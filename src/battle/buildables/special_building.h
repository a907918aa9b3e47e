// What buildings that do something of their own, beyond shooting and making units, have in common.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet::battle {

// What one kind of building has of its own: its announcement, how much it is worth as a target, and the lists whose
// boosts speed up its construction.
struct SpecialBuildingKind {
  const PrioritisedSoundKey* completedSound;
  TargetValue targetValue;
  std::vector<BoostProviders BuildingBuildRateBoostProviders::*> buildRate;
  bool isBoostable = false;
};

template <class TBase = Building>
class SpecialBuilding : public TBase {
 public:
  explicit SpecialBuilding(const SpecialBuildingKind& kind) : _kind(kind) {}
  TargetValue GetTargetValue() const override { return _kind.targetValue; }
  bool IsBoostable() const override { return _kind.isBoostable; }

 protected:
  const PrioritisedSoundKey* ConstructionCompletedSoundKey() const override { return _kind.completedSound; }
  void AddBuildRateBoostProviders(GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override {
    TBase::AddBuildRateBoostProviders(global, lists);
    for (const auto list : _kind.buildRate) lists.push_back(&(global.BuildingBuildRate.*list));
  }

 private:
  const SpecialBuildingKind& _kind;
};

}  // namespace warfleet::battle
