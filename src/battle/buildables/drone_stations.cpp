#include "battle/buildables/drone_stations.h"

#include "battle/hulls/i_cruiser.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<DroneStation> registered;

void DroneStation::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("numOfDronesProvided", numOfDronesProvided).Within(1, 50);
}

// Adds the new drones first, so that a consumer that needs many can get them together with the released builders.
void DroneStation::OnBuildableCompleted() {
  IDroneManager& droneManager = ParentCruiser().DroneManager();
  droneManager.SetNumOfDrones(droneManager.NumOfDrones() + numOfDronesProvided);
  Building::OnBuildableCompleted();
}

void DroneStation::OnDestroyed() {
  const bool wasCompleted = GetBuildableState() == BuildableState::Completed;
  Building::OnDestroyed();
  if (!wasCompleted) return;
  IDroneManager& droneManager = ParentCruiser().DroneManager();
  droneManager.SetNumOfDrones(droneManager.NumOfDrones() - numOfDronesProvided);
}

}  // namespace warfleet::battle
