// Aiming: which angle hits, how far a barrel can turn, how far its shots stray, and which part of a target to aim at.
// Angles are degrees from 0 to 360 in the barrel's own frame, 0 forward and 90 up, whichever way its carrier faces.
#pragma once

#include "battle/buildables/i_target.h"

namespace warfleet {
class Random;
}

namespace warfleet::battle {

class IProjectileFlightStats;
class ITurretStats;

// Returns the angle of the straight line from source to target.
float FindAngle(Vector2 sourcePosition, Vector2 targetPosition, bool isSourceMirrored);
bool IsFacingTarget(Vector2 targetPosition, Vector2 sourcePosition, bool isSourceMirrored);

class IAngleCalculator {
 public:
  virtual ~IAngleCalculator() = default;
  virtual float FindDesiredAngle(Vector2 sourcePosition, Vector2 targetPosition, bool isSourceMirrored) = 0;
  // Returns whether a projectile can fly that far.
  virtual bool CanFlyTo(Vector2 sourcePosition, Vector2 targetPosition, bool isSourceMirrored) const { return true; }
};

class AngleCalculator final : public IAngleCalculator {
 public:
  float FindDesiredAngle(Vector2 source, Vector2 target, bool isSourceMirrored) override {
    return FindAngle(source, target, isSourceMirrored);
  }
};

class StaticAngleCalculator final : public IAngleCalculator {
 public:
  explicit StaticAngleCalculator(float desiredAngleInDegrees) : _desiredAngleInDegrees(desiredAngleInDegrees) {}
  float FindDesiredAngle(Vector2, Vector2, bool) override { return _desiredAngleInDegrees; }

 private:
  const float _desiredAngleInDegrees;
};

// Two arcs reach a target: artillery uses the flat one, mortars use the steep one.
class GravityAffectedAngleCalculator final : public IAngleCalculator {
 public:
  enum class Arc { Lower, Upper };
  GravityAffectedAngleCalculator(const IProjectileFlightStats& stats, Arc arc) : _stats(stats), _arc(arc) {}
  float FindDesiredAngle(Vector2 source, Vector2 target, bool isSourceMirrored) override;
  bool CanFlyTo(Vector2 source, Vector2 target, bool isSourceMirrored) const override;

 private:
  float FindDiscriminant(Vector2 source, Vector2 target) const;  // what is under the root in FindDesiredAngle
  const IProjectileFlightStats& _stats;
  const Arc _arc;
  float _previousAngle = 0;  // used for targets out of reach
};

// The angles that a barrel can turn to, from -180 to 180.
struct AngleLimiter {
  float MinAngle = -180;
  float MaxAngle = 180;
  bool IsLimited = true;
  float LimitAngle(float desiredAngleInDegrees) const;

  static constexpr AngleLimiter Facing() { return {-30, 90}; }
  static constexpr AngleLimiter AntiAir() { return {30, 150}; }
  static constexpr AngleLimiter Fighter() { return {-30, 30}; }
  static constexpr AngleLimiter GravityAffected() { return {-20, 85}; }
  static constexpr AngleLimiter CIWS() { return {-30, 180}; }
  static constexpr AngleLimiter Dummy() { return {-180, 180, false}; }
};

// Spreads shots around a target, more widely for less accurate turrets.
class IAccuracyAdjuster {
 public:
  virtual ~IAccuracyAdjuster() = default;
  virtual float FindAngleInDegrees(float idealFireAngle, Vector2 sourcePosition, Vector2 targetPosition,
                                   bool isSourceMirrored) = 0;
};

class DummyAccuracyAdjuster final : public IAccuracyAdjuster {
 public:
  float FindAngleInDegrees(float idealFireAngle, Vector2, Vector2, bool) override { return idealFireAngle; }
};

class AccuracyAdjuster final : public IAccuracyAdjuster {
 public:
  static constexpr float TARGET_X_MARGIN_IN_M = 0.75f;
  static constexpr float TARGET_Y_MARGIN_IN_M = 0.75f;
  // The margin is horizontal for falling shells and vertical for shells that fly level.
  AccuracyAdjuster(IAngleCalculator& angleCalculator, const ITurretStats& turretStats, Random& random,
                   Vector2 targetMarginInM)
      : _angleCalculator(angleCalculator),
        _turretStats(turretStats),
        _random(random),
        _targetMarginInM(targetMarginInM) {}
  float FindAngleInDegrees(float idealFireAngle, Vector2 source, Vector2 target, bool isSourceMirrored) override;

 private:
  IAngleCalculator& _angleCalculator;
  const ITurretStats& _turretStats;
  Random& _random;
  const Vector2 _targetMarginInM;
};

// Finds the point of a target to aim at.
class IAttackablePositionFinder {
 public:
  virtual ~IAttackablePositionFinder() = default;
  virtual Vector2 FindClosestAttackablePosition(Vector2 sourcePosition, const ITarget& target) const = 0;
};

class DummyPositionFinder final : public IAttackablePositionFinder {
 public:
  Vector2 FindClosestAttackablePosition(Vector2, const ITarget& target) const override { return target.Position(); }
};

// Aims at the near end of wide targets.
class ClosestPositionFinder final : public IAttackablePositionFinder {
 public:
  Vector2 FindClosestAttackablePosition(Vector2 sourcePosition, const ITarget& target) const override;
};

}  // namespace warfleet::battle
