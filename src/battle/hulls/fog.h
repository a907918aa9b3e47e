// Fog hides the buildings of a cruiser that has a stealth generator, until an enemy spy looks.
#pragma once

#include "battle/hulls/i_cruiser.h"
#include "engine/scene_object.h"

namespace warfleet::battle {

enum class FogStrength { Weak, Strong };
inline const char* NamesOf(FogStrength) { return "Weak Strong"; }

class FogOfWar final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(FogStrength fogStrength);

 private:
  SceneObject* weakFog = nullptr;
  SceneObject* strongFog = nullptr;
};

// The kinds that the fog asks for.
class IStealthGenerator : public virtual IBuilding {};
class ISpySatelliteLauncher : public virtual IBuilding {};
class ISpyPlaneController : public virtual IUnit {};

class FogOfWarManager final : public Listener {
 public:
  FogOfWarManager(SceneObject& fog, ICruiserBuildingMonitor& friendlyBuildingMonitor,
                  ICruiserBuildingMonitor& enemyBuildingMonitor, ICruiserUnitMonitor& enemyUnitMonitor);
  static bool ShouldFogBeVisible(int numOfFriendlyStealthGenerators, int numOfEnemySpySatellites,
                                 int numOfEnemySpyPlanes);

 private:
  struct Counted {
    const ITarget* target;
    Subscription destroyed;
  };
  void Count(std::vector<Counted>& list, ITarget& target);
  void Update();
  SceneObject& _fog;
  std::vector<Counted> _stealthGenerators, _spySatellites, _spyPlanes;
};

}  // namespace warfleet::battle
