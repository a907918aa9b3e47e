// Interfaces for movement: steering, patrols, barrel rotation and the prediction of target positions.
#pragma once

#include <functional>
#include <vector>

#include "battle/buildables/i_target.h"

namespace warfleet {
class Rigidbody;
}

namespace warfleet::battle {

class ITargetProvider;

// Raised when the horizontal velocity changes sign or leaves zero, so the same direction can be
// reported twice if the unit stops in between.
struct XDirectionChangeEventArgs {
  Direction NewDirection;
};

class IVelocityProvider {
 public:
  virtual ~IVelocityProvider() = default;
  virtual float VelocityInMPerS() const = 0;
};

class IMovementController {
 public:
  virtual ~IMovementController() = default;
  virtual Vector2 Velocity() const = 0;
  virtual void SetVelocity(Vector2 velocity) = 0;
  virtual const Event<XDirectionChangeEventArgs>& DirectionChanged() const = 0;
  // A patrol clears the body's velocity here, because it sets positions itself.
  virtual void Activate() = 0;
  // Advances the movement by the scene clock's time step, so it should run once per step. A second
  // call would smooth and move twice.
  virtual void AdjustVelocity() = 0;
};

struct PatrolPoint {
  Vector2 Position;
  // The last remaining point is kept even if this is set, so that a patrol never runs out of
  // points.
  bool RemoveOnceReached = false;
  // May be empty. It runs after the patrol has already chosen its next point.
  std::function<void()> ActionOnReached;
};

class IBomberMovementController : public virtual IMovementController {
 public:
  virtual Vector2 TargetVelocity() const = 0;
  // Also fixes how long the change takes, from the difference to the velocity at the time of the
  // call.
  virtual void SetTargetVelocity(Vector2 targetVelocity) = 0;
};

// Plans the waypoints of a rocket or nuke, in flight order. The cruising altitude is a y coordinate in the world.
class IFlightPointsProvider {
 public:
  virtual ~IFlightPointsProvider() = default;
  // Replaces the contents of points, and ends with the point to hit.
  virtual void FindFlightPoints(Vector2 sourcePosition, Vector2 targetPosition, float cruisingAltitudeInM,
                                std::vector<Vector2>& points) = 0;
};

class IFlightPointsProviderFactory {
 public:
  virtual ~IFlightPointsProviderFactory() = default;
  virtual IFlightPointsProvider& RocketFlightPointsProvider() = 0;
  virtual IFlightPointsProvider& InaccurateRocketFlightPointsProvider() = 0;
  virtual IFlightPointsProvider& NukeFlightPointsProvider() = 0;
};

class IRotationMovementController {
 public:
  virtual ~IRotationMovementController() = default;
  virtual bool IsOnTarget(float desiredAngleInDegrees) const = 0;
  // Turns the shorter way by at most one time step's worth, without passing the desired angle.
  virtual void AdjustRotation(float desiredAngleInDegrees) = 0;
};

class ITargetPositionPredictor {
 public:
  virtual ~ITargetPositionPredictor() = default;
  // The position to attack is passed separately, and the target only supplies its velocity. The
  // launch angle is in radians, unlike the angles for rotation, and matters only to the mortar
  // predictor.
  virtual Vector2 PredictTargetPosition(Vector2 sourcePosition, Vector2 targetPositionToAttack, const ITarget& target,
                                        float projectileVelocityInMPerS, float currentAngleInRadians) const = 0;
};

// The predictors keep no state, so each call returns the same shared object.
class ITargetPositionPredictorFactory {
 public:
  virtual ~ITargetPositionPredictorFactory() = default;
  virtual ITargetPositionPredictor& CreateDummyPredictor() = 0;
  virtual ITargetPositionPredictor& CreateLinearPredictor() = 0;
  virtual ITargetPositionPredictor& CreateMortarPredictor() = 0;
};

class FollowingXAxisMovementController;

// Creates movement controllers that exist as long as the scene, or as the unit for which they were created. Projectiles
// don't use this factory, but contain their controllers.
class IMovementControllerFactory {
 public:
  virtual ~IMovementControllerFactory() = default;
  // Throws std::invalid_argument if there are fewer than two patrol points.
  virtual IMovementController& CreatePatrollingMovementController(Rigidbody& rigidBody,
                                                                  IVelocityProvider& maxVelocityProvider,
                                                                  std::vector<PatrolPoint> patrolPoints,
                                                                  float positionEqualityMarginInM = 0.5f) = 0;
  virtual IBomberMovementController& CreateBomberMovementController(Rigidbody& rigidBody,
                                                                    IVelocityProvider& maxVelocityProvider) = 0;
  virtual FollowingXAxisMovementController& CreateFollowingXAxisMovementController(
      Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider) = 0;
  // The offset is added to the target's position before the result is clamped to the safe zone.
  virtual IMovementController& CreateFighterMovementController(Rigidbody& rigidBody,
                                                               IVelocityProvider& maxVelocityProvider,
                                                               ITargetProvider& targetProvider, const Bounds& safeZone,
                                                               Vector2 offset = {}) = 0;
  // Without a target, the body heads for the last known position.
  virtual IMovementController& CreateHomingMovementController(Rigidbody& rigidBody,
                                                              IVelocityProvider& maxVelocityProvider,
                                                              ITargetProvider& targetProvider) = 0;
  virtual IVelocityProvider& CreateMultiplyingVelocityProvider(IVelocityProvider& providerToWrap, float multiplier) = 0;
  virtual IRotationMovementController& CreateRotationMovementController(float rotateSpeedInDegreesPerS,
                                                                        SceneObject& object) = 0;
  virtual IRotationMovementController& CreateDummyRotationMovementController(bool isOnTarget = true) = 0;
};

}  // namespace warfleet::battle
