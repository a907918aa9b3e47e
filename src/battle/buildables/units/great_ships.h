// Ships that unfold before they fight: the Archon, which factories build, and the bodies of the two boss hulls.
#pragma once

#include "battle/buildables/units/ships.h"

namespace warfleet::battle {

class BroadcastingAnimationController;

// Its parts stay folded inside the hull during construction. Guns and engine start when the last part is in place.
class GreatShip : public ShipController {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;

  bool IsUltra() const override { return true; }
  // Drones only work on the middle of the ship.
  Vector2 DroneAreaSize() const override { return Size() / 2; }
  Vector2 DroneAreaPosition() const override;

  // Activates the ship as the body of a boss hull: it exists from the start, without drones, factory or variant, and
  // never sails.
  void ActivateInHull(ICruiser& parentCruiser, ICruiser& enemyCruiser, ICruiserSpecificFactories& factories);
  // Sets the maximum health and restores all of it.
  void SetFullHealth(float health);
  void SetHealthState(HealthTrackerState state) { Tracker().SetState(state); }

 protected:
  bool CountsAsLoss() const override { return !_isInHull; }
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

// Sleeps for two minutes, but each hit wakes her sooner. Then she rears up, which damages everything near the middle of
// the sea.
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
