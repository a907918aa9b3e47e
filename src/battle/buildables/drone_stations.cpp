#include "battle/buildables/drone_stations.h"

#include "battle/hulls/i_cruiser.h"
#include "data/content/prioritised_sound_keys.h"
#include "engine/fields.h"

namespace warfleet::battle {

static const RegisterComponents<DroneStation, Ultralisk> registered;

void DroneStation::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("numOfDronesProvided", numOfDronesProvided).Within(1, 50);
}

void DroneStation::OnBuildableCompleted() {
  Building::OnBuildableCompleted();
  IDroneManager& droneManager = ParentCruiser().DroneManager();
  droneManager.SetNumOfDrones(droneManager.NumOfDrones() + numOfDronesProvided);
}

void DroneStation::OnDestroyed() {
  const bool wasCompleted = GetBuildableState() == BuildableState::Completed;
  Building::OnDestroyed();
  if (!wasCompleted) return;
  IDroneManager& droneManager = ParentCruiser().DroneManager();
  droneManager.SetNumOfDrones(droneManager.NumOfDrones() - numOfDronesProvided);
}

void DroneStation::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) {
  Building::AddBuildRateBoostProviders(global, lists);
  lists.push_back(&global.BuildingBuildRate.DroneBuildingsProviders);
}

void Ultralisk::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) {
  DroneStation::AddBuildRateBoostProviders(global, lists);
  lists.push_back(&global.BuildingBuildRate.UltrasProviders);
}

const PrioritisedSoundKey* DroneStation::ConstructionCompletedSoundKey() const {
  return &data::PrioritisedSoundKeys::Completed::Buildings::DroneStation;
}
const PrioritisedSoundKey* Ultralisk::ConstructionCompletedSoundKey() const { return &data::PrioritisedSoundKeys::Completed::Ultra; }

}  // namespace warfleet::battle
