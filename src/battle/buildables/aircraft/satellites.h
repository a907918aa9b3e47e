// Aircraft that no factory builds: satellites, which rise from their launchers, and spy planes.
#pragma once

#include "battle/buildables/aircraft/aircraft.h"
#include "battle/hulls/fog.h"

namespace warfleet::battle {

class IBarrelWrapper;
class RotatingController;

// A satellite is complete as soon as it is started, because drones have already built its launcher.
class SatelliteController : public AircraftController {
 public:
  void StartConstruction() override;
  void ShowFrame(float deltaTime) override;
  TargetType GetTargetType() const override { return TargetType::Satellite; }

 protected:
  void FaceVelocityDirection() override {}  // a satellite has no front
};

// Clears its launcher, unfolds its wings, climbs, and burns everything below it on the enemy's side. It has no front,
// so it never turns around.
class VuravedivController final : public SatelliteController {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  void ApplyUnfolding() override;

 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override;
  void ShowCompleted() override;
  void CleanUp() override;
  void OnDirectionChange() override {}
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;

 private:
  void UnfoldWings();

  IBarrelWrapper* _barrelWrapper = nullptr;
  RotatingController* leftWing = nullptr;
  RotatingController* rightWing = nullptr;
  Subscription _wingUnfolded;
  bool _isArmed = false;
};

// Watches the middle of the battle from above.
class SpySatelliteController final : public SatelliteController {
 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override;
};

// Follows the route in its template, regardless of the battle.
class RoutePlaneController : public AircraftController {
 public:
  void AddFields(Fields& fields) override;
  std::vector<Vector2> patrolPoints;  // in world coordinates

 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override { return ProcessPatrolPoints(patrolPoints); }
};

// While a spy plane is in the air, fog doesn't hide its enemy's cruiser.
class SpyPlaneController final : public RoutePlaneController, public virtual ISpyPlaneController {};

}  // namespace warfleet::battle
