/*
 * Steers bombers and fighters and decides when their weapons are used. A bomber gets its target
 * from a processor that belongs to its cruiser, and OnFixedUpdate then alternates between
 * releasing a bomb at a computed point and turning around well past the target;
 * _haveDroppedBombOnRun says which of the two comes next. A fighter runs two detection chains: the
 * first picks the aircraft to chase, and what it picks limits what the second may pass to the gun.
 * In both classes SetTarget switches between patrolling and attacking, so the movement controllers
 * must be made before a target can take effect.
 */
#include "battle/buildables/aircraft/bombers_and_fighters.h"

#include "battle/buildables/aircraft/aircraft_provider.h"
#include "battle/buildables/turrets/barrels.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<BomberController, FighterController> registered;

void BomberController::AddFields(Fields& fields) {
  AircraftController::AddFields(fields);
  fields.Add("bombStats", _bombStats).Child(".");
  fields.Add("bombSpawner", _bombSpawner).Child("Bombs");
}

void BomberController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                        const ILocTable& commonStrings) {
  AircraftController::StaticInitialise(parent, healthBar, commonStrings);
  _damageCapability =
      std::make_unique<DamageCapability>(FindDamagePerS(), std::vector{TargetType::Cruiser, TargetType::Buildings});
  AddDamageStats(*_damageCapability);
}

float BomberController::FindDamagePerS() const {
  // A rate of 0.12 means one bomb in about 8.3 seconds, so a bomb with 100 damage counts as 12
  // damage per second.
  constexpr float averageFireRatePerS = 0.12f;  // a bomber flies away, turns and comes back between two bombs
  return _bombStats->Damage() * averageFireRatePerS;
}

void BomberController::Activate(const BuildableActivationArgs& args) {
  AircraftController::Activate(args);
  // If the height flag stayed true, OnFixedUpdate could start bombing while the aircraft is still
  // climbing.
  _haveDroppedBombOnRun = _isAtCruisingHeight = false;
  _target = nullptr;
  MakeForThisLife([this] {
    IFactoryProvider& factories = FactoryProvider();
    _bomberMovementController = &factories.MovementControllerFactory().CreateBomberMovementController(Body(), *this);
    ITargetFilter& filter = factories.Targets().CreateTargetFilter(Opposite(GetFaction()), AttackCapabilities());
    constexpr const AudioClip* noFiringSound = nullptr;
    _bombSpawner->Initialise({.Parent = *this,
                              .ProjectileStats = *_bombStats,
                              .BurstSize = 1,
                              .FactoryProvider = factories,
                              .EnemyCruiser = EnemyCruiser()},
                             noFiringSound, &filter);
  });
}

void BomberController::ApplyVariantStats(const StatVariant& variant) {
  AircraftController::ApplyVariantStats(variant);
  _bombStats->ApplyVariantStats(variant);
  // The figure is derived from the bomb's damage, so it is worked out again after the bomb stats
  // have changed. It needs the object that StaticInitialise makes.
  _damageCapability->SetDamagePerS(FindDamagePerS());
}

std::vector<PatrolPoint> BomberController::GetPatrolPoints() {
  // The callback is what allows attacks to begin: until it runs, SetTarget only stores a target.
  return ProcessPatrolPoints(AircraftProvider().FindBomberPatrolPoints(CruisingAltitudeInM() + PlaceInFormation().y),
                             [this] { OnFirstPatrolPointReached(); });
}

void BomberController::OnBuildableCompleted() {
  AircraftController::OnBuildableCompleted();
  _targetProcessor = &CruiserSpecificFactories().Targets().BomberTargetProcessor();
  _targetProcessor->AddTargetConsumer(*this);
}

void BomberController::CleanUp() {
  // The pointer is emptied before the call, so a second clean-up does nothing, and neither does
  // one before completion. OnFirstPatrolPointReached also reads the null as a sign to leave the
  // target alone.
  if (_targetProcessor) std::exchange(_targetProcessor, nullptr)->RemoveTargetConsumer(*this);
}

// A target that arrives during the climb is stored without changing the movement.
// OnFirstPatrolPointReached passes it in again later. Null sends the bomber back to its patrol at
// any height.
void BomberController::SetTarget(ITarget* target) {
  _target = target;
  if (!target) {
    Patrol();
  } else if (_isAtCruisingHeight) {
    SetTargetVelocity();
    SetActiveMovementController(_bomberMovementController);
  }
}

void BomberController::OnFirstPatrolPointReached() {
  _isAtCruisingHeight = true;
  if (_targetProcessor) SetTarget(_target);
}

void BomberController::SetTargetVelocity() {
  if (!_target) return;
  const float velocity = VelocityInMPerS();
  // Heads for the side on which the target lies: a bomber at x = 50 with a target at x = 30 gets a
  // negative velocity. The velocity is set before Aim, which reads it back from the movement
  // controller.
  _bomberMovementController->SetTargetVelocity({_target->Position().x < Position().x ? -velocity : velocity, 0});
  Aim();
}

// Aims at the middle of a hull, or as close to it as possible without hitting a building.
void BomberController::Aim() {
  // Tries the offsets 0, 1, -1, 2, -2 and so on up to 10 and -10, and keeps the first free one. If
  // none is free, _aim stays 0 and the bomb is dropped at the centre anyway.
  constexpr float stepInM = 1, farthestInM = 10;
  _aim = 0;
  if (!_target || _target->GetTargetType() != TargetType::Cruiser) return;

  const float presentVelocity = _bomberMovementController->TargetVelocity().x;
  // A bomber turns around after each bomb, so it will drop the next one on its way back.
  const float velocity = _haveDroppedBombOnRun ? -presentVelocity : presentVelocity;
  for (float distance = 0; distance <= farthestInM; distance += stepInM) {
    for (const float aim : {distance, -distance}) {
      if (!IsFree(aim, velocity)) continue;
      _aim = aim;
      return;
    }
  }
}

// Returns whether a bomb with this aim hits the target before anything else.
bool BomberController::IsFree(float aim, float velocity) const {
  constexpr float halfABombInM = 0.4f;
  // Tests both edges of the bomb, not its centre. With the target at x = 100 and an aim of 2, the
  // paths end at 101.6 and 102.4, and both must reach the target first. A path that hits nothing
  // counts as not free.
  for (const float edge : {-halfABombInM, halfABombInM}) {
    const float impactX = _target->Position().x + aim + edge;
    if (FindFirstHit(impactX, velocity) != _target) return false;
  }
  return true;
}

// Follows the path of a bomb that is dropped so that it reaches the target's height at impactX. Returns the first enemy
// that it hits.
const ITarget* BomberController::FindFirstHit(float impactX, float velocity) const {
  // The curved fall is replaced by eight straight pieces, since a ray can only be cast along a
  // line.
  constexpr int numOfParts = 8;
  const float fallTime = FindBombFallTimeInS();
  const float gravity = _bombStats->GravityScale() * Gravity;
  // Works backwards from the impact. With a fall of 4 s at 10 m/s, part 2 is at 1 s: 3 s remain,
  // so x is 30 m short of impactX, and the bomb has fallen a sixteenth of the height. At part 8
  // both terms meet the impact point.
  const auto bombAt = [&](int part) {  // part 0 is the release, numOfParts the impact
    const float time = fallTime * part / numOfParts;
    const float remainingTime = fallTime - time;
    const float fallenInM = 0.5f * gravity * time * time;
    const float toImpactInM = remainingTime * velocity;
    return Vector2{impactX - toImpactInM, Position().y - fallenInM};
  };

  // Goes from the release downwards, so an obstacle high on the path is found before the target
  // below it.
  for (int part = 0; part < numOfParts; ++part) {
    if (const ITarget* const target = FindFirstEnemyBetween(bombAt(part), bombAt(part + 1))) return target;
  }
  return nullptr;
}

const ITarget* BomberController::FindFirstEnemyBetween(Vector2 start, Vector2 end) const {
  constexpr LayerMask mask = MaskOf(Layer::Buildings) | MaskOf(Layer::Cruisers);
  // The buffer is shared by all bombers, so its hits must not be kept after this function returns,
  // nor may two threads run it at once.
  static std::vector<RayHit> hits;  // static to avoid allocations
  const Vector2 path = end - start;
  GetScene().GetPhysics().CastRay(start, path, path.Length(), mask, hits);
  // The first match wins, so this relies on hits being listed from the start of the path to its
  // end. Colliders without a target, destroyed targets and the bomber's own side don't stop the
  // bomb.
  for (const RayHit& hit : hits) {
    const ITarget* const target = TargetOf(*hit.collider);
    if (target && !target->IsDestroyed() && target->GetFaction() != GetFaction()) return target;
  }
  return nullptr;
}

void BomberController::OnFixedUpdate(float deltaTime) {
  constexpr float pitchInDegrees = 35;  // nose-up angle when climbing at full speed
  AircraftController::OnFixedUpdate(deltaTime);
  if (IsInKamikazeMode()) return;
  // Climbing at half of full speed gives 17.5 degrees. A descent gives a negative angle, and level
  // flight gives 0.
  GameObject().turn = WrapAngle(pitchInDegrees * Velocity().y / VelocityInMPerS());
  if (_isAtCruisingHeight && _target) TryBombTarget();
}

void BomberController::TryBombTarget() {
  if (_haveDroppedBombOnRun) {
    if (IsReadyToTurnAround()) TurnAround();
  } else if (IsOnTarget()) {
    // The shell gets the actual horizontal velocity, the same value from which IsOnTarget computed
    // the release point.
    _bombSpawner->SpawnShell(Velocity().x);
    // Must come before Aim, which reverses the velocity when this flag is set and so already plans
    // the bomb for the way back.
    _haveDroppedBombOnRun = true;
    Aim();
  }
}

// Solves height = gravity * time^2 / 2 for the time.
float BomberController::FindBombFallTimeInS() const {
  // A bomber level with its target or below it gets a fall time of 0 instead of the root of a
  // negative number. If the scaled gravity were 10, a height of 45 m would take 3 s. The target
  // must not be null.
  const float height = std::max(0.0f, Position().y - _target->Position().y);
  return std::sqrt(2 * height / (_bombStats->GravityScale() * Gravity));
}

bool BomberController::IsReadyToTurnAround() const {
  // A 3 s fall at 10 m/s covers 30 m, so the bomber turns 45 m past the target. The extra 15 m
  // give it room to complete the turn before the next release point.
  constexpr float turnAroundDistanceMultiplier = 1.5f;
  const float distance = FindBombFallTimeInS() * VelocityInMPerS() * turnAroundDistanceMultiplier;
  const float offset = Position().x - _target->Position().x;
  const float heading = _bomberMovementController->TargetVelocity().x;
  // An aim on the far side moves the next release point outwards, so the turn moves with it: with
  // an aim of 4 the bomber turns at 49 m instead of 45. An aim on the near side changes nothing.
  // The heading to the left mirrors this.
  if (heading > 0) return offset >= distance + std::max(0.0f, _aim);
  if (heading < 0) return offset <= std::min(0.0f, _aim) - distance;
  return false;
}

// A falling bomb keeps the speed of its aircraft. No bomb is dropped in the middle of a turn.
bool BomberController::IsOnTarget() const {
  const float velocity = Velocity().x;
  // The product is positive only if the bomber already moves the way it is told to. Opposite signs
  // mean that it is still braking or turning.
  if (velocity * _bomberMovementController->TargetVelocity().x <= 0) return false;
  // With the target at x = 100, an aim of 2, a 3 s fall and 10 m/s, the bomb is released at x =
  // 72; at -10 m/s it is released at x = 132. Comparing with >= or <= catches the step that jumps
  // over this point.
  const float releaseX = _target->Position().x + _aim - FindBombFallTimeInS() * velocity;
  return velocity > 0 ? Position().x >= releaseX : Position().x <= releaseX;
}

void BomberController::TurnAround() {
  const float velocity = VelocityInMPerS();
  _bomberMovementController->SetTargetVelocity({Velocity().x > 0 ? -velocity : velocity, 0});
  // Permits the next bomb. _aim is kept, because it was chosen for this return run when the last
  // bomb fell.
  _haveDroppedBombOnRun = false;
}

void FighterController::AddFields(Fields& fields) {
  AircraftController::AddFields(fields);
  fields.Add("enemyFollowDetectionRangeInM", enemyFollowDetectionRangeInM).Within(0, 200);
  fields.Add("firingSound", firingSound);
  fields.Add("barrelController", _barrelController).Child("Barrel");
}

void FighterController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                         const ILocTable& commonStrings) {
  AircraftController::StaticInitialise(parent, healthBar, commonStrings);
  _barrelController->StaticInitialise();
  _damageCapability = std::make_unique<DamageCapability>(FindDamagePerS(),
                                                         _barrelController->GetDamageCapability().AttackCapabilities());
  AddDamageStats(*_damageCapability);
}

float FighterController::FindDamagePerS() const {
  // A barrel with 30 damage per second is shown as 9.9.
  constexpr float fractionOfTimeOnTarget = 0.33f;  // a fighter turns and catches up between two passes
  return _barrelController->GetDamageCapability().DamagePerS() * fractionOfTimeOnTarget;
}

void FighterController::ApplyVariantStats(const StatVariant& variant) {
  AircraftController::ApplyVariantStats(variant);
  _barrelController->ApplyVariantStats(variant);
  _damageCapability->SetDamagePerS(FindDamagePerS());
}

std::vector<PatrolPoint> FighterController::GetPatrolPoints() {
  return ProcessPatrolPoints(AircraftProvider().FindFighterPatrolPoints(CruisingAltitudeInM() + PlaceInFormation().y));
}

void FighterController::OnBuildableCompleted() {
  AircraftController::OnBuildableCompleted();
  _prey.target = nullptr;
  MakeForThisLife([this] {
    // The controller gets its prey through _prey: SetTarget later changes only _prey.target. It is
    // made before the hunt starts, because SetTarget makes it the active one.
    _fighterMovementController = &FactoryProvider().MovementControllerFactory().CreateFighterMovementController(
        Body(), *this, _prey, AircraftProvider().FighterSafeZone(), PlaceInFormation());
    HuntEnemyAircraft();
  });
}

void FighterController::HuntEnemyAircraft() {
  TargetFactoriesProvider& filters = FactoryProvider().Targets();
  ITargetFilter& enemyAircraft = filters.CreateTargetFilter(Opposite(GetFaction()), {TargetType::Aircraft});
  _following = StartHunt(enemyFollowDetectionRangeInM, enemyAircraft);
  _following.processor->AddTargetConsumer(*this);

  // The gun may only fire at aircraft that the fighter has followed, so the filter is told of each of them.
  IExactMatchTargetFilter& followedAircraft = filters.CreateMulitpleExactMatchTargetFilter();
  _following.processor->AddTargetConsumer(followedAircraft);
  // An aircraft must pass both chains to be shot at: followed first, then within the range of the
  // gun, which is independent of the follow range.
  _shooting = StartHunt(_barrelController->GetTurretStats().RangeInM(), followedAircraft);
  _shooting.processor->AddTargetConsumer(*_barrelController);
}

// Builds a chain in which each stage takes the one before: the detector notices aircraft in range,
// the finder applies the filter, the tracker ranks what is left and the processor reports to its
// consumers.
FighterController::Hunt FighterController::StartHunt(float rangeInM, ITargetFilter& filter) {
  TargetFactoriesProvider& targets = FactoryProvider().Targets();
  CruiserTargetFactoriesProvider& cruiserTargets = CruiserSpecificFactories().Targets();
  Hunt hunt;
  hunt.detector = &cruiserTargets.CreateEnemyAircraftTargetDetector(GameObject(), rangeInM, targets.BasicCalculator());
  hunt.finder = &targets.CreateRangedTargetFinder(hunt.detector->TargetDetector(), filter);
  hunt.tracker = &cruiserTargets.CreateRankedTargetTracker(*hunt.finder, targets.EqualTargetRanker());
  hunt.processor = &cruiserTargets.CreateTargetProcessor(*hunt.tracker);
  return hunt;
}

void FighterController::Hunt::End() {
  // A null detector means that this hunt was not started or has already ended, so End may be
  // called at any time.
  if (!detector) return;
  // The source is stopped first. The rest goes from the consumers' end backwards, so that no stage
  // outlasts the one it was built on.
  detector->DisposeManagedState();
  processor->DisposeManagedState();
  tracker->DisposeManagedState();
  finder->DisposeManagedState();
  *this = {};
}

void FighterController::ShowCompleted() {
  AircraftController::ShowCompleted();
  MakeForThisLife([this] { InitialiseGun(); });
}

void FighterController::InitialiseGun() {
  static const DummyPositionFinder centre;  // these two have no state, so all fighters share them
  static DummyAccuracyAdjuster exact;
  IFactoryProvider& factories = FactoryProvider();
  BoostProviders& noBoosts = CruiserSpecificFactories().GlobalBoostProviders().DummyBoostProviders;
  _barrelController->Initialise({
      .Updater = factories.UpdaterProvider().BarrelControllerUpdater(),
      .TargetFilter = factories.Targets().CreateTargetFilter(Opposite(GetFaction()), AttackCapabilities()),
      .TargetPositionPredictor = factories.TargetPositionPredictorFactory().CreateLinearPredictor(),
      .AngleCalculator = GetScene().Make<AngleCalculator>(),
      .AttackablePositionFinder = centre,
      .AccuracyAdjuster = exact,
      .RotationMovementController = factories.MovementControllerFactory().CreateRotationMovementController(
          _barrelController->GetTurretStats().TurretRotateSpeedInDegrees(), _barrelController->GameObject()),
      .MinRangeInM = {},
      .AngleLimiter = AngleLimiter::Fighter(),
      .FactoryProvider = factories,
      .CruiserSpecificFactories = CruiserSpecificFactories(),
      .Parent = *this,
      .LocalBoostProviders = noBoosts,
      .GlobalFireRateBoostProviders = noBoosts,
      .EnemyCruiser = EnemyCruiser(),
      .FiringSound = firingSound,
      .BarrelFiringAnimation = nullptr,
  });
}

void FighterController::CleanUp() {
  // Both hunts end before the barrel is cleaned up, because the processor of _shooting has the
  // barrel as its consumer.
  _following.End();
  _shooting.End();
  _barrelController->CleanUp();
}

void FighterController::SetTarget(ITarget* target) {
  // Stored before the controller becomes active, so that it starts with the new prey and not the
  // previous one.
  _prey.target = target;
  if (target) {
    SetActiveMovementController(_fighterMovementController);
  } else {
    Patrol();
  }
}

void FighterController::OnFixedUpdate(float deltaTime) {
  AircraftController::OnFixedUpdate(deltaTime);
  FaceVelocityDirection();
}

}  // namespace warfleet::battle
