#include "battle/hulls/fog.h"

#include "engine/fields.h"

namespace warfleet::battle {

static const RegisterComponents<FogOfWar> registered;

void FogOfWar::AddFields(Fields& fields) {
  fields.Add("weakFog", weakFog).Child("WeakFog");
  fields.Add("strongFog", strongFog).Child("StrongFog");
}

void FogOfWar::Initialise(FogStrength fogStrength) {
  GameObject().SetActive(false);
  GameObject().SetParent(nullptr);  // drawn by itself, over all that stands on the deck
  weakFog->SetActive(fogStrength == FogStrength::Weak);
  strongFog->SetActive(fogStrength == FogStrength::Strong);
}

FogOfWarManager::FogOfWarManager(SceneObject& fog, ICruiserBuildingMonitor& friendlyBuildingMonitor,
                                 ICruiserBuildingMonitor& enemyBuildingMonitor, ICruiserUnitMonitor& enemyUnitMonitor)
    : _fog(fog) {
  Listen(friendlyBuildingMonitor.BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (dynamic_cast<IStealthGenerator*>(&args.CompletedBuilding)) Count(_stealthGenerators, args.CompletedBuilding);
  });
  Listen(enemyBuildingMonitor.BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (dynamic_cast<ISpySatelliteLauncher*>(&args.CompletedBuilding)) Count(_spySatellites, args.CompletedBuilding);
  });
  Listen(enemyUnitMonitor.UnitCompleted(), [this](const UnitCompletedEventArgs& args) {
    if (dynamic_cast<ISpyPlaneController*>(&args.CompletedUnit)) Count(_spyPlanes, args.CompletedUnit);
  });
}

void FogOfWarManager::Count(std::vector<Counted>& list, ITarget& target) {
  list.push_back({&target, target.Destroyed().Subscribe([this, &list, &target] {
                    std::erase_if(list, [&](const Counted& counted) { return counted.target == &target; });
                    Update();
                  })});
  Update();
}

void FogOfWarManager::Update() {
  _fog.SetActive(ShouldFogBeVisible(static_cast<int>(_stealthGenerators.size()),
                                    static_cast<int>(_spySatellites.size()), static_cast<int>(_spyPlanes.size())));
}

bool FogOfWarManager::ShouldFogBeVisible(int stealthGenerators, int spySatellites, int spyPlanes) {
  return stealthGenerators != 0 && spySatellites == 0 && spyPlanes == 0;
}

}  // namespace warfleet::battle
