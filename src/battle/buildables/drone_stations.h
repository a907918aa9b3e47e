// Houses builder drones.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet::battle {

class DroneStation : public Building {
 public:
  void AddFields(Fields& fields) override;
  TargetValue GetTargetValue() const override { return TargetValue::Medium; }

 protected:
  void OnBuildableCompleted() override;
  void OnDestroyed() override;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  const PrioritisedSoundKey* ConstructionCompletedSoundKey() const override;

 private:
  int numOfDronesProvided = 0;
};

// A whole town of them.
class Ultralisk final : public DroneStation {
 protected:
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  const PrioritisedSoundKey* ConstructionCompletedSoundKey() const override;
};

}  // namespace warfleet::battle
