/*
 * Steers bodies, turns barrels, predicts where a moving target can be hit, and plans the waypoints
 * of rockets. The velocity-based controllers share one path: AdjustVelocity asks for a desired
 * velocity, which the homing ones derive from FindTargetPosition, and smooths the body's velocity
 * towards it. Patrols smooth the position instead. The smoothing state stays in the controller
 * between steps, so each controller serves one body. The factories at the end create controllers
 * in the scene, and hand out shared predictors and planners.
 */
#include "battle/combat/movement.h"

#include "battle/assembly.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/base/random.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<RotatingController> registered;

float MovementController::DeltaTime() const { return _rigidBody.GetScene().GetClock().DeltaTime(); }
Vector2 MovementController::BodyPosition() const { return _rigidBody.GameObject().WorldPosition(); }

// Zero counts as both sides, so setting off from rest raises the event. From 5 to 0 nothing is
// raised, and from 0 to 3 Right is raised again.
void MovementController::HandleDirectionChange(Vector2 oldVelocity, Vector2 currentVelocity) {
  if (oldVelocity.x >= 0 && currentVelocity.x < 0) {
    _directionChanged.Raise({Direction::Left});
  } else if (oldVelocity.x <= 0 && currentVelocity.x > 0) {
    _directionChanged.Raise({Direction::Right});
  }
}

Vector2 TargetVelocityMovementController::Velocity() const { return Body().velocity; }
void TargetVelocityMovementController::SetVelocity(Vector2 velocity) { Body().velocity = velocity; }

void TargetVelocityMovementController::AdjustVelocity() {
  constexpr float velocityEqualityMarginInMPerS = 0.1f;
  Rigidbody& body = Body();
  const Vector2 desired = FindDesiredVelocity();
  // Smoothing only creeps towards its goal, so the last 0.1 m/s is skipped, and the velocity then
  // matches exactly.
  if (Distance(body.velocity, desired) <= velocityEqualityMarginInMPerS) {
    body.velocity = desired;
    return;
  }
  const Vector2 old = body.velocity;
  body.velocity = SmoothDamp(old, desired, _smoothing, FindVelocitySmoothTime(), MaxVelocity(), DeltaTime());
  HandleDirectionChange(old, body.velocity);
}

Vector2 HomingMovementController::FindTargetPosition() {
  // When the target is gone, the body keeps flying to where it was last seen.
  if (const ITarget* const target = GetTarget()) _lastTargetPosition = target->Position();
  return _lastTargetPosition;
}

Vector2 HomingMovementController::FindDesiredVelocity() {
  const Vector2 toTarget = FindTargetPosition() - BodyPosition();
  // A vector of almost zero length has no usable direction, so within about 0.00001 metres the
  // desired velocity is zero. Otherwise (3, 4) at a maximum of 10 gives (6, 8).
  return toTarget.SquaredLength() < 1e-10f ? Vector2{} : toTarget.Normalised() * MaxVelocity();
}

Vector2 FighterMovementController::FindTargetPosition() {
  // The base class remembers the position without the offset, so the offset doesn't add up. With
  // an edge at 50, a target at 48 and an offset of 5, the goal is 50, not 53.
  const Vector2 position = HomingMovementController::FindTargetPosition() + _offset;
  return {Clamp(position.x, _safeZone.min.x, _safeZone.max.x), Clamp(position.y, _safeZone.min.y, _safeZone.max.y)};
}

Vector2 MissileMovementController::FindTargetPosition() {
  const ITarget* const target = GetTarget();
  const Vector2 position = HomingMovementController::FindTargetPosition();
  // Without a target there is no velocity to predict with, so the missile heads for the last real
  // position, not the last predicted one.
  return target ? PredictLinearly(BodyPosition(), position, target->Velocity(), MaxVelocity()) : position;
}

// Keeps the missile above the waves: after overshooting a ship, it turns around instead of diving.
void MissileMovementController::AdjustVelocity() {
  constexpr float minHeight = WaterLine + 1.0f;  // leaves room for the missile's nose
  HomingMovementController::AdjustVelocity();
  // Must follow the base call, which writes the velocity. Only the downward part is removed, so
  // the missile can still climb and turn.
  if (BodyPosition().y < minHeight) Body().velocity.y = std::max(0.0f, Body().velocity.y);
}

float MissileMovementController::FindVelocitySmoothTime() {
  // This is the flight time to the goal at full speed, up to the cap, so the steering gets sharper
  // as the missile closes in. The lower limit of 0.01 prevents a division by zero.
  return std::min(MAX_VELOCITY_SMOOTH_TIME,
                  Distance(FindTargetPosition(), BodyPosition()) / std::max(0.01f, MaxVelocity()));
}

// The body must already be at its launch position, because the first leg is measured from there.
// An altitude of 40 gives a margin of 10 metres around each waypoint.
void RocketMovementController::StartFlight(float cruisingAltitudeInM) {
  constexpr float cruisingAltitudeMarginProportion = 0.25f;
  _marginInM = cruisingAltitudeInM * cruisingAltitudeMarginProportion;
  _current = 0;
  _legStart = BodyPosition();
  ForgetLastFlight();
}

void RocketMovementController::AdjustVelocity() {
  // Also true for an empty list, so no waypoint is read then. The last point is never ticked off,
  // and the rocket keeps flying at it.
  const bool isLastPoint = _current + 1 >= _flightPoints.size();
  if (!isLastPoint && HasReached(_flightPoints[_current])) {
    _legStart = _flightPoints[_current];
    ++_current;
  }
  HomingMovementController::AdjustVelocity();
}

// A rocket that has flown past a waypoint has reached it, too. Otherwise it would circle the waypoint forever.
bool RocketMovementController::HasReached(Vector2 point) const {
  const Vector2 fromPoint = BodyPosition() - point;
  // The product is positive beyond the line through the waypoint at right angles to the leg. On a
  // leg from (0, 0) to (10, 0), a rocket at (12, 30) gives 2 * 10 = 20 and has passed, although it
  // is 30 metres away.
  const bool hasFlownPast = Dot(fromPoint, point - _legStart) > 0;
  return hasFlownPast || fromPoint.Length() <= _marginInM;
}

Vector2 RocketMovementController::FindTargetPosition() {
  return _flightPoints.empty() ? HomingMovementController::FindTargetPosition() : _flightPoints[_current];
}

float RocketMovementController::FindVelocitySmoothTime() {
  constexpr float maxSmoothTimeInS = 9;
  const float speed = Velocity().Length();
  // A slow rocket steers gently. With a maximum of 20, a speed of 5 gives 4 seconds, a speed of 1
  // is capped at 9, and full speed gives 1.
  return speed == 0 ? maxSmoothTimeInS : Clamp(MaxVelocity() / speed, 0, maxSmoothTimeInS);
}

void BomberMovementController::SetTargetVelocity(Vector2 targetVelocity) {
  _targetVelocity = targetVelocity;
  // Turning from 10 to -10 at a maximum of 10 gives a smoothing time of 2 seconds. It stays fixed
  // until the next call, while the velocity changes.
  _velocitySmoothTime = Distance(Velocity(), targetVelocity) / std::max(0.01f, MaxVelocity());
}

Vector2 FollowingXAxisMovementController::FindDesiredVelocity() {
  if (!_target) return {};
  const float distance = _target->Position().x + _offsetInM - BodyPosition().x;
  float velocity = 0;
  if (distance > 0) velocity = MaxVelocity();
  if (distance < 0) velocity = -MaxVelocity();
  return {velocity, 0};
}

PatrollingMovementController::PatrollingMovementController(Rigidbody& rigidBody, IVelocityProvider& maxVelocityProvider,
                                                           std::vector<PatrolPoint> patrolPoints,
                                                           float positionEqualityMarginInM)
    : MovementController(rigidBody, maxVelocityProvider),
      _patrolPoints(std::move(patrolPoints)),
      _positionEqualityMarginInM(positionEqualityMarginInM) {
  constexpr size_t minNumOfPatrolPoints = 2;
  if (_patrolPoints.size() < minNumOfPatrolPoints) throw std::invalid_argument("A patrol needs at least two points");
}

// Positions are set directly, so any leftover velocity would make physics move the body as well.
void PatrollingMovementController::Activate() { Body().velocity = {}; }

// Unlike the other controllers, moves the body directly instead of setting its velocity.
void PatrollingMovementController::AdjustVelocity() {
  constexpr float smoothTimeInS = 1;
  const Vector2 position = BodyPosition();
  const Vector2 target = _patrolPoints[_target].Position;
  if (Distance(position, target) <= _positionEqualityMarginInM) {
    OnReached();
    return;
  }
  const Vector2 oldVelocity = _patrollingVelocity;  // a copy, because SmoothDamp changes it
  const Vector2 next = SmoothDamp(position, target, _patrollingVelocity, smoothTimeInS, MaxVelocity(), DeltaTime());
  Body().GameObject().SetWorldPosition(next);
  HandleDirectionChange(oldVelocity, _patrollingVelocity);
}

void PatrollingMovementController::OnReached() {
  const PatrolPoint reached = _patrolPoints[_target];  // a copy, because the point may be removed
  // The size check keeps the list from becoming empty, which would leave _target without a valid
  // point.
  if (reached.RemoveOnceReached && _patrolPoints.size() > 1) {
    _patrolPoints.erase(_patrolPoints.begin() + _target);  // the next point moves up into its place
  } else {
    ++_target;
  }
  // Covers both cases: stepping past the end, and removing the last point in the list. It must
  // precede the action, so that _target is valid if the action uses this controller.
  if (_target == _patrolPoints.size()) _target = 0;
  if (reached.ActionOnReached) reached.ActionOnReached();
}

float AngleDifference(float from, float to) {
  // Gives the shorter way round: from 350 to 10 is 20, from 10 to 350 is -20. Exactly opposite
  // angles give 180, not -180.
  const float difference = WrapAngle(to - from);
  return difference > 180 ? difference - 360 : difference;
}

int FindDirectionMultiplier(float current, float desired) {
  const float difference = AngleDifference(current, desired);
  if (difference == 0) return 0;
  return difference > 0 ? 1 : -1;
}

bool RotationMovementController::IsOnTarget(float desiredAngleInDegrees) const {
  constexpr float rotationEqualityMarginInDegrees = 1;
  return std::abs(AngleDifference(_object.WorldRotation(), desiredAngleInDegrees)) < rotationEqualityMarginInDegrees;
}

void RotationMovementController::AdjustRotation(float desiredAngleInDegrees) {
  const float difference = AngleDifference(_object.WorldRotation(), desiredAngleInDegrees);
  const float maxStep = _rotateSpeedInDegreesPerS * _object.GetScene().GetClock().DeltaTime();
  // Limits the step so that it doesn't overshoot: at 90 degrees per second and 0.02 seconds, the
  // step is 1.8 degrees, but only 1 if that is all that is left.
  const float step = std::min(std::abs(difference), maxStep);
  _object.turn = WrapAngle(_object.turn + (difference < 0 ? -step : step));
}

void RotatingController::Initialise(float rotateSpeedInDegreesPerS, float targetAngleInDegrees) {
  _rotateSpeedInDegreesPerS = rotateSpeedInDegreesPerS;
  _targetAngleInDegrees = targetAngleInDegrees;
  // Clears both flags, so the object stands still until rotation is started, and the event can be
  // raised again.
  _isRotating = _haveReachedDesiredAngle = false;
}

void RotatingController::ShowStep(float) {
  if (!_isRotating || _haveReachedDesiredAngle) return;
  RotationMovementController rotation(_rotateSpeedInDegreesPerS, GameObject());
  if (!rotation.IsOnTarget(_targetAngleInDegrees)) {
    rotation.AdjustRotation(_targetAngleInDegrees);
    return;
  }
  // Set before the event, so that a listener can call Initialise without having its reset undone.
  _haveReachedDesiredAngle = true;
  _reachedDesiredAngle.Raise();
}

// Returns the smallest positive t that solves |toTarget + velocity * t| = speed * t. Returns nothing if the shot never
// meets the target, or in the rare case that both are equally fast, for which the caller's estimate is good enough.
static std::optional<float> FindMeetingTime(Vector2 toTarget, Vector2 velocity, float speed) {
  // a t^2 + b t + c = 0
  const float a = velocity.SquaredLength() - speed * speed;
  const float b = 2 * Dot(velocity, toTarget);
  const float c = toTarget.SquaredLength();
  const float underRoot = b * b - 4 * a * c;
  const bool isQuadratic = a != 0;  // otherwise, shot and target are equally fast
  if (!isQuadratic || underRoot < 0) return std::nullopt;

  // For a target 30 metres away that flees at 5 m/s from a shot at 10 m/s, a is -75, b is 300 and
  // c is 900. The root is 600, and the times are -2 and 6. After 6 seconds both are 60 metres
  // away.
  const float root = std::sqrt(underRoot);
  const float first = (root - b) / (2 * a);
  const float second = (-b - root) / (2 * a);
  // Two positive times need a target that is faster than the shot and approaching. The shot can
  // meet it twice, and the earlier time counts.
  if (first > 0 && second > 0) return std::min(first, second);
  // Picks the single positive time, since the other is not in the future.
  if (first > 0 || second > 0) return std::max(first, second);
  return std::nullopt;
}

Vector2 PredictLinearly(Vector2 source, Vector2 target, Vector2 velocity, float speed) {
  if (speed <= 0) return target;
  const Vector2 toTarget = target - source;
  const float timeToPresentPosition = toTarget.Length() / speed;
  const float time = FindMeetingTime(toTarget, velocity, speed).value_or(timeToPresentPosition);
  return target + velocity * time;
}

namespace {

class LinearTargetPositionPredictor final : public ITargetPositionPredictor {
 public:
  Vector2 PredictTargetPosition(Vector2 source, Vector2 position, const ITarget& target, float speed,
                                float) const override {
    return PredictLinearly(source, position, target.Velocity(), speed);
  }
};

// Returns where the target will be after the time t, when the shell has come down to the target's height:
// t = (u + sqrt(2 g (source.y - target.y) + u^2)) / g, where u is the shell's upward speed at launch.
class MortarTargetPositionPredictor final : public ITargetPositionPredictor {
 public:
  Vector2 PredictTargetPosition(Vector2 source, Vector2 position, const ITarget& target, float speed,
                                float angle) const override {
    const float upwards = speed * std::sin(angle);
    // Negative if the target is higher than the shell's peak.
    const float underRoot = 2 * Gravity * (source.y - position.y) + upwards * upwards;
    if (underRoot < 0) return position;  // the shell never reaches the target's height, so there is no lead
    // The larger solution is the one on the way down. If Gravity were 10, an upward speed of 10 at
    // equal heights would give 2 seconds, and a target at 3 m/s would be led by 6 metres.
    return position + target.Velocity() * ((upwards + std::sqrt(underRoot)) / Gravity);
  }
};

class DummyTargetPositionpredictor final : public ITargetPositionPredictor {
 public:
  Vector2 PredictTargetPosition(Vector2, Vector2 position, const ITarget&, float, float) const override {
    return position;
  }
};

class TargetPositionPredictorFactory final : public ITargetPositionPredictorFactory {
 public:
  ITargetPositionPredictor& CreateDummyPredictor() override { return _dummy; }
  ITargetPositionPredictor& CreateLinearPredictor() override { return _linear; }
  ITargetPositionPredictor& CreateMortarPredictor() override { return _mortar; }

 private:
  DummyTargetPositionpredictor _dummy;
  LinearTargetPositionPredictor _linear;
  MortarTargetPositionPredictor _mortar;
};

class MovementControllerFactory final : public IMovementControllerFactory {
 public:
  explicit MovementControllerFactory(Scene& scene) : _scene(scene) {}
  IMovementController& CreatePatrollingMovementController(Rigidbody& body, IVelocityProvider& velocity,
                                                          std::vector<PatrolPoint> points, float margin) override {
    return _scene.Make<PatrollingMovementController>(body, velocity, std::move(points), margin);
  }
  IBomberMovementController& CreateBomberMovementController(Rigidbody& body, IVelocityProvider& velocity) override {
    return _scene.Make<BomberMovementController>(body, velocity);
  }
  FollowingXAxisMovementController& CreateFollowingXAxisMovementController(Rigidbody& body,
                                                                           IVelocityProvider& velocity) override {
    return _scene.Make<FollowingXAxisMovementController>(body, velocity);
  }
  IMovementController& CreateFighterMovementController(Rigidbody& body, IVelocityProvider& velocity,
                                                       ITargetProvider& target, const Bounds& safeZone,
                                                       Vector2 offset) override {
    return _scene.Make<FighterMovementController>(body, velocity, target, safeZone, offset);
  }
  IMovementController& CreateHomingMovementController(Rigidbody& body, IVelocityProvider& velocity,
                                                      ITargetProvider& target) override {
    return _scene.Make<HomingMovementController>(body, velocity, target);
  }
  IVelocityProvider& CreateMultiplyingVelocityProvider(IVelocityProvider& provider, float multiplier) override {
    return _scene.Make<MultiplyingVelocityProvider>(provider, multiplier);
  }
  IRotationMovementController& CreateRotationMovementController(float speed, SceneObject& object) override {
    return _scene.Make<RotationMovementController>(speed, object);
  }
  IRotationMovementController& CreateDummyRotationMovementController(bool isOnTarget) override {
    return _scene.Make<DummyRotationMovementController>(isOnTarget);
  }

 private:
  Scene& _scene;
};

// Climbs, crosses over to the target, and descends on it.
class RocketFlightPointsProvider : public IFlightPointsProvider {
 public:
  void FindFlightPoints(Vector2 source, Vector2 target, float altitude, std::vector<Vector2>& points) override {
    constexpr float cruisingPointsOffsetProportion = 0.25f, descendPointRelativeAltitude = 0.65f;
    // Negative when the target is to the left, so the route works both ways. From x = 0 to 100 at
    // altitude 40, the points are (25, 40), (75, 26) and the target.
    const float offset = (target.x - source.x) * cruisingPointsOffsetProportion;
    points = {{source.x + offset, altitude}, {target.x - offset, altitude * descendPointRelativeAltitude}, target};
  }
};

class InaccuratyRocketFlightPointsProvider final : public RocketFlightPointsProvider {
 public:
  explicit InaccuratyRocketFlightPointsProvider(Random& random) : _random(random) {}
  void FindFlightPoints(Vector2 source, Vector2 target, float altitude, std::vector<Vector2>& points) override {
    constexpr float ascendVariation = 1, descendVariation = 4, targetXVariation = 10;
    constexpr float targetYAdjustment = -5;  // so that a rocket that misses dives into the sea
    RocketFlightPointsProvider::FindFlightPoints(source, target, altitude, points);
    Vector2 &ascend = points[0], &descend = points[1], &end = points[2];
    const auto scatter = [this](float& value, float radius) {
      value = _random.Uniform(value - radius, value + radius);
    };
    scatter(ascend.x, ascendVariation);
    scatter(ascend.y, ascendVariation);
    scatter(descend.x, descendVariation);
    scatter(descend.y, descendVariation);
    scatter(end.x, targetXVariation);
    end.y += targetYAdjustment;
  }

 private:
  Random& _random;
};

class NukeFlightPointsProvider final : public IFlightPointsProvider {
 public:
  void FindFlightPoints(Vector2 source, Vector2 target, float altitude, std::vector<Vector2>& points) override {
    // Climbs straight up, levels out in steps, crosses over, and comes down in steps that end at the target.
    constexpr float spacing = 5;
    // Gives the direction of flight, so that the same steps serve both sides. From x = 0 to 100 at
    // altitude 50, the points are (0, 40), (5, 45), (10, 50), (85, 50), (90, 45), (95, 40) and the
    // target.
    const float forwards = source.x < target.x ? spacing : -spacing;
    points = {{source.x, altitude - 2 * spacing},
              {source.x + forwards, altitude - spacing},
              {source.x + 2 * forwards, altitude},
              {target.x - 3 * forwards, altitude},
              {target.x - 2 * forwards, altitude - spacing},
              {target.x - forwards, altitude - 2 * spacing},
              target};
  }
};

class FlightPointsProviderFactory final : public IFlightPointsProviderFactory {
 public:
  explicit FlightPointsProviderFactory(Random& random) : _inaccurate(random) {}
  IFlightPointsProvider& RocketFlightPointsProvider() override { return _accurate; }
  IFlightPointsProvider& InaccurateRocketFlightPointsProvider() override { return _inaccurate; }
  IFlightPointsProvider& NukeFlightPointsProvider() override { return _nuke; }

 private:
  // The qualified names are needed because the methods above have the same names as these classes
  // and hide them.
  battle::RocketFlightPointsProvider _accurate;
  InaccuratyRocketFlightPointsProvider _inaccurate;
  battle::NukeFlightPointsProvider _nuke;
};

}  // namespace

ITargetPositionPredictorFactory* MakeTargetPositionPredictorFactory(Scene& scene) {
  return &scene.Make<TargetPositionPredictorFactory>();
}
IMovementControllerFactory* MakeMovementControllerFactory(Scene& scene) {
  return &scene.Make<MovementControllerFactory>(scene);
}
IFlightPointsProviderFactory* MakeFlightPointsProviderFactory(BattleContext& context) {
  // The inaccurate planner keeps a reference to the random generator, so the generator must
  // outlive the factory.
  return &context.scene.Make<FlightPointsProviderFactory>(context.random);
}

}  // namespace warfleet::battle
