// How things move: velocities, patrols, homing, turning barrels, and where a target will be.
#pragma once

#include <functional>

#include "battle/buildables/i_target.h"

namespace warfleet::battle {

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
  virtual void Activate() = 0;
  virtual void AdjustVelocity() = 0;
};

struct PatrolPoint {
  Vector2 Position;
  bool RemoveOnceReached = false;
  std::function<void()> ActionOnReached;
};

class IRotationMovementController {
 public:
  virtual ~IRotationMovementController() = default;
  virtual bool IsOnTarget(float desiredAngleInDegrees) const = 0;
  virtual void AdjustRotation(float desiredAngleInDegrees) = 0;
};

class ITargetPositionPredictor {
 public:
  virtual ~ITargetPositionPredictor() = default;
  virtual Vector2 PredictTargetPosition(Vector2 sourcePosition, Vector2 targetPositionToAttack, const ITarget& target,
                                        float projectileVelocityInMPerS, float currentAngleInRadians) const = 0;
};

class ITargetPositionPredictorFactory {
 public:
  virtual ~ITargetPositionPredictorFactory() = default;
  virtual ITargetPositionPredictor& CreateDummyPredictor() = 0;
  virtual ITargetPositionPredictor& CreateLinearPredictor() = 0;
  virtual ITargetPositionPredictor& CreateMortarPredictor() = 0;
};

}  // namespace warfleet::battle
