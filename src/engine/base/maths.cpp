#include "engine/base/maths.h"

namespace warfleet {

// Solves the spring y'' = -omega^2 y - 2 omega y'. With c = v0 + omega y0 and x = omega t, the offset is
// y = (y0 + c t) e^-x and the velocity y' = (v0 - omega c t) e^-x. The decay e^-x is approximated as
// 1 / (1 + x + 0.48 x^2 + 0.235 x^3).
Vector2 SmoothDamp(Vector2 value, Vector2 target, Vector2& velocity, float smoothTime, float topSpeed,
                   float deltaTime) {
  if (deltaTime <= 0) return value;
  smoothTime = std::max(0.0001f, smoothTime);
  const float omega = 2 / smoothTime;
  const float x = omega * deltaTime;
  const float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);

  Vector2 offset = value - target;
  const float farthest = topSpeed * smoothTime;  // targets beyond this are treated as this far away, to limit the speed
  if (const float length = offset.Length(); length > farthest) offset = offset * (farthest / length);
  const Vector2 nearTarget = value - offset;

  const Vector2 linearTerm = (velocity + offset * omega) * deltaTime;  // c t
  velocity = (velocity - linearTerm * omega) * decay;
  Vector2 result = nearTarget + (offset + linearTerm) * decay;
  if (Dot(target - value, result - target) > 0) {  // overshot the target: stop there
    result = target;
    velocity = {};
  }
  return result;
}

float SmoothDamp(float value, float target, float& velocity, float smoothTime, float topSpeed, float deltaTime) {
  Vector2 speed{velocity, 0};
  const float result = SmoothDamp(Vector2{value, 0}, {target, 0}, speed, smoothTime, topSpeed, deltaTime).x;
  velocity = speed.x;
  return result;
}

}  // namespace warfleet
