#include "battle/buildables/turrets/aiming.h"

#include "battle/buildables/turrets/i_turrets.h"
#include "engine/base/random.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

float FindAngle(Vector2 source, Vector2 target, bool isSourceMirrored) {
  Vector2 delta = target - source;
  if (isSourceMirrored) delta.x = -delta.x;
  return delta == Vector2{} ? 0 : AngleOf(delta);
}

bool IsFacingTarget(Vector2 target, Vector2 source, bool isSourceMirrored) {
  return isSourceMirrored ? target.x < source.x : target.x > source.x;
}

// For a target x ahead and y above, and a shell's speed v: tan a = (v^2 +- sqrt(v^4 - g (g x^2 + 2 y v^2))) / (g x)
float GravityAffectedAngleCalculator::FindDesiredAngle(Vector2 source, Vector2 target, bool isSourceMirrored) {
  if (!CanFlyTo(source, target, isSourceMirrored)) return _previousAngle;
  const float gravity = _stats.GravityScale() * Gravity;
  const float x = std::abs(source.x - target.x);
  const float squaredSpeed = _stats.MaxVelocityInMPerS() * _stats.MaxVelocityInMPerS();
  const float root = std::sqrt(FindDiscriminant(source, target));
  const float numerator = _arc == Arc::Upper ? squaredSpeed + root : squaredSpeed - root;
  const float elevation = std::atan(numerator / (gravity * x));
  _previousAngle = WrapAngle(ToDegrees(elevation));
  return _previousAngle;
}

bool GravityAffectedAngleCalculator::CanFlyTo(Vector2 source, Vector2 target, bool isSourceMirrored) const {
  return IsFacingTarget(target, source, isSourceMirrored) && _stats.GravityScale() > 0 &&
         FindDiscriminant(source, target) >= 0;
}

float GravityAffectedAngleCalculator::FindDiscriminant(Vector2 source, Vector2 target) const {
  const float gravity = _stats.GravityScale() * Gravity;
  const Vector2 delta = target - source;
  const float squaredSpeed = _stats.MaxVelocityInMPerS() * _stats.MaxVelocityInMPerS();
  return squaredSpeed * squaredSpeed - gravity * (gravity * delta.x * delta.x + 2 * delta.y * squaredSpeed);
}

float AngleLimiter::LimitAngle(float desired) const {
  if (!IsLimited) return desired;
  const float signedAngle = desired > 180 ? desired - 360 : desired;
  return WrapAngle(Clamp(signedAngle, MinAngle, MaxAngle));
}

// Picks an angle near the target at random, so it doesn't need the ideal one.
float AccuracyAdjuster::FindAngleInDegrees(float /*idealFireAngle*/, Vector2 source, Vector2 target,
                                           bool isSourceMirrored) {
  constexpr float lowestAccuracy = 0.05f;
  const float marginX = source.x < target.x ? _targetMarginInM.x : -_targetMarginInM.x;
  const Vector2 margin{marginX, _targetMarginInM.y};
  const float near = _angleCalculator.FindDesiredAngle(source, target - margin, isSourceMirrored);
  const float far = _angleCalculator.FindDesiredAngle(source, target + margin, isSourceMirrored);

  // Near and far may be on different sides of 0, such as 359 and 1, so this takes the smaller angle between them.
  const float width = std::remainder(far - near, 360.0f);
  const float halfWidth = width / 2;
  const float middle = near + halfWidth;
  // Twice the margin for an accuracy of 0.5, for example, so that half of the shots fall within the margin.
  const float spread = std::abs(halfWidth) / std::max(lowestAccuracy, _turretStats.Accuracy());
  return WrapAngle(_random.Uniform(middle - spread, middle + spread));
}

Vector2 ClosestPositionFinder::FindClosestAttackablePosition(Vector2 source, const ITarget& target) const {
  constexpr float targetCutoffWidthInM = 3, targetBufferInM = 1;
  const Vector2 position = target.Position();
  const float width = target.Size().x;
  if (width <= targetCutoffWidthInM) return position;
  const float toEdge = width / 2 - targetBufferInM;
  const bool isSourceLeft = source.x < position.x;
  return {position.x + (isSourceLeft ? -toEdge : toEdge), position.y};
}

}  // namespace warfleet::battle
