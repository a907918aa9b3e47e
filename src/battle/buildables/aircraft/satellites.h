// Flying things that no factory makes: satellites rise from their launchers, spy planes come from nowhere.
#pragma once

#include "battle/buildables/aircraft/aircraft.h"
#include "battle/hulls/fog.h"

namespace warfleet::battle {

class IBarrelWrapper;
class RotatingController;

// Its launcher was the work: it is complete at once.
class SatelliteController : public AircraftController {
 public:
  void StartConstruction() override;
  void ShowFrame(float deltaTime) override;
  TargetType GetTargetType() const override { return TargetType::Satellite; }

 protected:
  void FaceVelocityDirection() override {}  // it has no bow
};

// Clears its launcher, unfolds its wings, climbs, and burns whatever lies below it on the enemy's side. It has no bow,
// so it never turns around.
class VuravedivController final : public SatelliteController {
 public:
  void AddFields(Fields& fields) override;
  using SatelliteController::StaticInitialise;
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

// Flies the route of its template, whatever happens below.
class RoutePlaneController : public AircraftController {
 public:
  void AddFields(Fields& fields) override;
  std::vector<Vector2> patrolPoints;  // in the world

 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override { return ProcessPatrolPoints(patrolPoints); }
};

// While an enemy's flies, fog hides nothing.
class SpyPlaneController final : public RoutePlaneController, public virtual ISpyPlaneController {};

}  // namespace warfleet::battle
