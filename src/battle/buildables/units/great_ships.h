// Ships that unfold before they fight: the Archon, which factories build, and the two that are the bosses' bodies.
#pragma once

#include "battle/buildables/units/ships.h"

namespace warfleet {
class Animator;
}

namespace warfleet::battle {

class BroadcastingAnimationController;
class LaserTurretStats;
class ProjectileStats;

// Its parts lie folded in the hull while it is built. Guns and engine start when the last one has found its place.
class GreatShip : public ShipController {
 public:
  void AddFields(Fields& fields) override;
  using ShipController::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;

  bool IsUltra() const override { return true; }
  // Drones work on its middle only.
  Vector2 DroneAreaSize() const override { return Size() / 2; }
  Vector2 DroneAreaPosition() const override;

  // For the hull whose body it is: it is there from the start, without drones, factory or variant, and never sails.
  void ActivateInHull(ICruiser& parentCruiser, ICruiser& enemyCruiser, ICruiserSpecificFactories& factories);
  // The most that it can take, and all of it left.
  void SetFullHealth(float health);
  void SetHealthState(HealthTrackerState state) { Tracker().SetState(state); }

 protected:
  bool CountsByItself() const override { return !_isInHull; }
  void OnShipCompleted() override;
  void ShowConstruction() override;
  void ShowDeathEffects() override;
  virtual void OnUnfurlingStarted() {}
  Animator& Bones() const { return *bones; }

 private:
  Animator* bones = nullptr;
  BroadcastingAnimationController* _unfurlAnimation = nullptr;
  Vector2 droneAreaPositionAdjustment;
  bool _isInHull = false;
};

class ManOfWarBossUnit final : public GreatShip {
 public:
  TargetType GetTargetType() const override { return TargetType::Cruiser; }
};

// She sleeps until she is hit, and wakes the faster for it. Then she rears, and the sea jumps.
class HuntressUnit final : public GreatShip {
 public:
  TargetType GetTargetType() const override { return TargetType::Cruiser; }
  const Event<>& RearingStarted() const { return _rearingStarted; }

 protected:
  void OnTakeDamage() override;
  void OnUnfurlingStarted() override;

 private:
  float animationSpeed = 1;
  Event<> _rearingStarted;
};

}  // namespace warfleet::battle
