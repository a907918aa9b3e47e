// A building that adds builder drones to its cruiser.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet::battle {

class DroneStation final : public Building {
 public:
  void AddFields(Fields& fields) override;

 protected:
  void OnBuildableCompleted() override;
  void OnDestroyed() override;

 private:
  int numOfDronesProvided = 0;
};

}  // namespace warfleet::battle
