// Steers units and projectiles. AdjustVelocity is called once per physics step and updates the body's velocity.
#pragma once

#include "battle/combat/i_movement.h"
#include "battle/combat/i_targeting.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Gives a fixed speed cap, 0 by default. To change the cap, assign a new provider to the same
// variable, as RocketController and MissileController do at launch: their steering keeps a
// reference to that variable and so picks up the new value.
class StaticVelocityProvider final : public IVelocityProvider {
 public:
  explicit StaticVelocityProvider(float velocityInMPerS = 0) : _velocityInMPerS(velocityInMPerS) {}
  float VelocityInMPerS() const override { return _velocityInMPerS; }

 private:
  float _velocityInMPerS;
};

class MultiplyingVelocityProvider final : public IVelocityProvider {
 public:
  MultiplyingVelocityProvider(IVelocityProvider& providerToWrap, float multiplier)
      : _providerToWrap(providerToWrap), _multiplier(multiplier) {}
  // Asks the wrapped provider on each call, so a later change there shows through. A wrapped 20
  // with a multiplier of 0.5 gives 10.
  float VelocityInMPerS() const override { return _providerToWrap.VelocityInMPerS() * _multiplier; }

 private:
  // Not owned: the wrapped provider must outlive this one.
  IVelocityProvider& _providerToWrap;
  const float _multiplier;
};

// Holds references to the body and to the source of the speed cap but owns neither, so both must
// outlive the controller. IMovementController is a virtual base, so a subclass that also reaches
// it through another virtual path has a single copy.
class MovementController : public virtual IMovementController {
 public:
  MovementController(Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider)
      : _rigidBody(rigidBody), _maxVelocityProvider(maxVelocityProvider) {}
  const Event<XDirectionChangeEventArgs>& DirectionChanged() const override { return _directionChanged; }
  void Activate() override {}

 protected:
  void HandleDirectionChange(Vector2 oldVelocity, Vector2 currentVelocity);
  // Read afresh on each call rather than stored, so a new cap also applies to a flight already
  // under way.
  float MaxVelocity() const { return _maxVelocityProvider.VelocityInMPerS(); }
  float DeltaTime() const;
  Vector2 BodyPosition() const;
  Rigidbody& Body() const { return _rigidBody; }

 private:
  Rigidbody& _rigidBody;
  IVelocityProvider& _maxVelocityProvider;
  Event<XDirectionChangeEventArgs> _directionChanged;
};

// Smoothly approaches the desired velocity.
class TargetVelocityMovementController : public MovementController {
 public:
  using MovementController::MovementController;
  Vector2 Velocity() const override;
  void SetVelocity(Vector2 velocity) override;
  void AdjustVelocity() override;
  // Clears the state that smoothing carries from one step to the next. MissileController calls
  // this at each launch, because missiles are reused and a new flight would otherwise begin with
  // what the old one left behind.
  void ForgetLastFlight() { _smoothing = {}; }

 protected:
  static constexpr float MAX_VELOCITY_SMOOTH_TIME = 1;
  virtual Vector2 FindDesiredVelocity() = 0;
  // Fighters and FollowingXAxisMovementController keep this default of 1; missiles, rockets and
  // bombers override it.
  virtual float FindVelocitySmoothTime() { return MAX_VELOCITY_SMOOTH_TIME; }

 private:
  Vector2 _smoothing;
};

// Flies straight at its target.
class HomingMovementController : public TargetVelocityMovementController {
 public:
  HomingMovementController(Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider,
                           ITargetProvider& targetProvider)
      : TargetVelocityMovementController(rigidBody, maxVelocityProvider), _targetProvider(targetProvider) {}

 protected:
  Vector2 FindDesiredVelocity() override;
  // The point to steer towards. Fighters, missiles and rockets replace this and inherit
  // FindDesiredVelocity, so a new way of aiming needs no new velocity code.
  virtual Vector2 FindTargetPosition();
  // Asks the provider each time, because the target can change in mid-flight: a smart missile
  // switches to the first match it finds in range. Do not keep the pointer between steps.
  ITarget* GetTarget() const { return _targetProvider.GetTarget(); }

 private:
  ITargetProvider& _targetProvider;
  Vector2 _lastTargetPosition;
};

// Follows its target without leaving the safe zone. The offset keeps fighters apart when they chase the same target.
class FighterMovementController final : public HomingMovementController {
 public:
  FighterMovementController(Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider,
                            ITargetProvider& targetProvider, const Bounds& safeZone, Vector2 offset)
      : HomingMovementController(rigidBody, maxVelocityProvider, targetProvider),
        _safeZone(safeZone),
        _offset(offset) {}

 protected:
  Vector2 FindTargetPosition() override;

 private:
  // A copy, so the zone stays as it was at construction even if the caller's Bounds change later.
  const Bounds _safeZone;
  const Vector2 _offset;
};

// Flies to the predicted position of its target.
class MissileMovementController final : public HomingMovementController {
 public:
  using HomingMovementController::HomingMovementController;
  void AdjustVelocity() override;

 protected:
  Vector2 FindTargetPosition() override;
  float FindVelocitySmoothTime() override;
};

// Flies from waypoint to waypoint, and keeps steering towards the last one.
class RocketMovementController final : public HomingMovementController {
 public:
  RocketMovementController(Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider,
                           ITargetProvider& targetProvider)
      : HomingMovementController(rigidBody, maxVelocityProvider, targetProvider) {}
  // The caller must fill this list before each StartFlight.
  std::vector<Vector2>& FlightPoints() { return _flightPoints; }
  // The order of calls matters: RocketController::FlyAlong first fills FlightPoints, then calls
  // this, and only then makes this controller the active one. It passes the altitude as a y
  // coordinate in the world, not as a height above the launcher.
  void StartFlight(float cruisingAltitudeInM);
  void AdjustVelocity() override;

 protected:
  Vector2 FindTargetPosition() override;
  float FindVelocitySmoothTime() override;

 private:
  bool HasReached(Vector2 point) const;
  std::vector<Vector2> _flightPoints;
  size_t _current = 0;
  Vector2 _legStart;
  float _marginInM = 0;
};

class BomberMovementController final : public TargetVelocityMovementController, public IBomberMovementController {
 public:
  using TargetVelocityMovementController::TargetVelocityMovementController;
  Vector2 TargetVelocity() const override { return _targetVelocity; }
  void SetTargetVelocity(Vector2 targetVelocity) override;

 protected:
  Vector2 FindDesiredVelocity() override { return _targetVelocity; }
  float FindVelocitySmoothTime() override { return _velocitySmoothTime; }

 private:
  Vector2 _targetVelocity;
  float _velocitySmoothTime = 1;
};

class FollowingXAxisMovementController final : public TargetVelocityMovementController, public ITargetConsumer {
 public:
  using TargetVelocityMovementController::TargetVelocityMovementController;
  // Accepts null, which is also the state before the first call. The target is not owned, so
  // replace or clear it before it is destroyed. The X offset carries over to the new target.
  void SetTarget(ITarget* target) override { _target = target; }
  ITarget* GetTarget() const { return _target; }
  void SetXOffset(float offsetInM) { _offsetInM = offsetInM; }

 protected:
  Vector2 FindDesiredVelocity() override;

 private:
  ITarget* _target = nullptr;
  float _offsetInM = 0;
};

class PatrollingMovementController final : public MovementController {
 public:
  PatrollingMovementController(Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider,
                               std::vector<PatrolPoint> patrolPoints, float positionEqualityMarginInM);
  Vector2 Velocity() const override { return _patrollingVelocity; }
  // Only stores the velocity and leaves the body alone; Velocity returns this stored value, not
  // the body's.
  void SetVelocity(Vector2 velocity) override { _patrollingVelocity = velocity; }
  void Activate() override;
  void AdjustVelocity() override;

 private:
  void OnReached();
  std::vector<PatrolPoint> _patrolPoints;
  const float _positionEqualityMarginInM;
  Vector2 _patrollingVelocity;
  size_t _target = 0;
};

// Returns the direction of the shorter turn: -1, 0 or 1.
int FindDirectionMultiplier(float currentAngleInDegrees, float desiredAngleInDegrees);
// Returns the shorter turn between two angles, from -180 to 180 degrees.
float AngleDifference(float fromInDegrees, float toInDegrees);

// Rotates an object at a limited speed.
class RotationMovementController final : public IRotationMovementController {
 public:
  RotationMovementController(float rotateSpeedInDegreesPerS, SceneObject& object)
      : _rotateSpeedInDegreesPerS(rotateSpeedInDegreesPerS), _object(object) {}
  bool IsOnTarget(float desiredAngleInDegrees) const override;
  void AdjustRotation(float desiredAngleInDegrees) override;

 private:
  const float _rotateSpeedInDegreesPerS;
  SceneObject& _object;
};

// For objects that do not turn. IsOnTarget gives the same answer for every angle, so with false, a
// caller that waits for the aim waits for ever.
class DummyRotationMovementController final : public IRotationMovementController {
 public:
  explicit DummyRotationMovementController(bool isOnTarget) : _isOnTarget(isOnTarget) {}
  bool IsOnTarget(float) const override { return _isOnTarget; }
  void AdjustRotation(float) override {}

 private:
  const bool _isOnTarget;
};

// Rotates to an angle after StartRotating, then raises ReachedDesiredAngle. For silo doors and satellite wings.
class RotatingController : public Component {
 public:
  void Initialise(float rotateSpeedInDegreesPerS, float targetAngleInDegrees);
  // Only sets a flag, so nothing turns within this call, and calling it again while the flag is
  // set changes nothing.
  void StartRotating() { _isRotating = true; }
  void ShowStep(float deltaTime) override;
  const Event<>& ReachedDesiredAngle() const { return _reachedDesiredAngle; }

 private:
  // Stays 0 until Initialise, which therefore has to come before StartRotating.
  float _rotateSpeedInDegreesPerS = 0;
  float _targetAngleInDegrees = 0;
  bool _isRotating = false;
  bool _haveReachedDesiredAngle = false;
  Event<> _reachedDesiredAngle;
};

// Returns where a shot would meet the target if the target keeps its velocity.
Vector2 PredictLinearly(Vector2 sourcePosition, Vector2 targetPosition, Vector2 targetVelocity,
                        float projectileVelocityInMPerS);

}  // namespace warfleet::battle
