#include "battle/combat/projectiles.h"

#include "battle/assembly.h"
#include "battle/buildables/aircraft/airspace.h"
#include "battle/buildables/units/unit.h"
#include "battle/combat/damage.h"
#include "battle/combat/finders.h"
#include "battle/hulls/hull_damage.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"
#include "core/i_sound_players.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/enums.h"
#include "engine/base/random.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<ProjectileController, BombController, RocketController, MissileController,
                                SmartMissileController, NukeController, RocketTarget>
    registered;

void ProjectileController::AddFields(Fields& fields) {
  fields.Add("explosion", explosion);
  fields.Add("splash", splash);
  fields.Add("autoDetonationTimer", autoDetonationTimer).Within(0, 100);
  fields.Add("trailLifetimeInS", trailLifetimeInS).Within(0, 30);
  fields.Add("rigidBody", _rigidBody).Child(".");
  fields.Add("collider", _collider).Child(".");
  fields.Add("trail", _trail).Child(".").Optional();
  fields.Add("aside", _drawnAside).Child(".").Optional();
  fields.Add("rocketTarget", _rocketTarget).Child("RocketTarget").Optional();
}

void ProjectileController::Initialise(IFactoryProvider& factoryProvider) {
  _factoryProvider = &factoryProvider;
  _order = GameObject().order;
  _collider->reportedLayers = Layer::Targets;
  if (_rocketTarget) _rocketTarget->StaticInitialise(*_commonStrings);
  GameObject().SetActive(false);
}

void ProjectileController::Activate(const ProjectileActivationArgs& args) {
  _target = args.Target;
  _targetToDamage = nullptr;
  _movementController = nullptr;
  ApplyActivated(args);
  if (autoDetonationTimer > 0) {
    constexpr float longest = 1.5f;  // in multiples of the shortest time
    const float timeInS =
        _factoryProvider->Context().random.Uniform(autoDetonationTimer, longest * autoDetonationTimer);
    GetScene().Defer(*this, timeInS, [this] { EndFlight(FlightEnd::Detonated); });
  }
  OnActivated(args);
}

void ProjectileController::ApplyActivated(const ProjectileActivationArgs& args) {
  _args = args;
  if (const auto* const unit = dynamic_cast<const Unit*>(args.Parent)) _args.LifeOfParent = unit->Life();
  _isFlying = true;
  _hasSplashed = false;
  LeaveMuzzle();
  Appear();
  _launched.Raise();
}

void ProjectileController::LeaveMuzzle() {
  GameObject().SetWorldPosition(_args.Position);
  _lastPosition = _args.Position;
  _rigidBody->velocity = _args.InitialVelocityInMPerS;
  _rigidBody->gravityScale = _args.ProjectileStats->GravityScale();
  TurnAlongVelocity();
  ShowAtMuzzle();
}

void ProjectileController::Appear() {
  const Faction side = _args.Parent->GetFaction();
  GameObject().order = _order;
  GameObject().Get<PaintBelow>().paint.look = LookOf(side);
  GameObject().SetActive(true);
  _collider->SetEnabled(true);
  if (_trail) _trail->ShowAllEffects();
  if (_rocketTarget) _rocketTarget->Initialise(*this, side);
}

// A muzzle may be drawn away from its real position. The projectile first appears where the muzzle is drawn, and soon
// returns to its real path.
void ProjectileController::ShowAtMuzzle() {
  if (!_drawnAside) return;
  const auto* const shooter = dynamic_cast<const Component*>(_args.Parent);  // null for a stub without a scene object
  _drawnAside->by = shooter ? DrawnElsewhere::Offset(shooter->GameObject(), _args.Position) : Vector2{};
}

void ProjectileController::OnTriggerEnter(Collider& other) {
  if (!_isFlying || _targetToDamage) return;
  ITarget* const target = TargetOf(other);
  if (!target || target->IsDestroyed() || !_args.TargetFilter->IsMatch(*target)) return;
  _targetToDamage = target;
  MoveBackToImpact(other);
}

// When the battle is sped up, a single step can carry a projectile several metres past the point of impact.
void ProjectileController::MoveBackToImpact(const Collider& other) {
  static std::vector<RayHit> hits;  // static to reuse its memory
  const Vector2 lastStep = GameObject().WorldPosition() - _lastPosition;
  GetScene().GetPhysics().CastRay(_lastPosition, lastStep, lastStep.Length(), MaskOf(other.GameObject().layer), hits);
  const auto met = std::ranges::find(hits, &other, &RayHit::collider);
  if (met != hits.end()) GameObject().SetWorldPosition(met->point);
}

void ProjectileController::SimulateStep(float) {
  if (!_isFlying) return;
  if (_targetToDamage) return Hit(*_targetToDamage);
  _lastPosition = GameObject().WorldPosition();
  if (HasSunk()) return EndFlight(FlightEnd::Sunk);
  if (_movementController) _movementController->AdjustVelocity();
}

void ProjectileController::Hit(ITarget& target) {
  const ProjectileActivationArgs args = _args;  // a copy, because a target that returns fire may reuse this projectile
  const Vector2 position = GameObject().WorldPosition();
  EndFlight(FlightEnd::Hit);

  if (!args.ProjectileStats->HasAreaOfEffectDamage()) {
    target.TakeDamage(args.ProjectileStats->Damage(), args.Parent);
    return;
  }
  // An explosion on an aircraft only damages the aircraft's side. Otherwise it would also hit the fighters that chase
  // the aircraft, and the shooter's own deck below.
  const FactionTargetFilter sameSide(target.GetFaction());
  const bool hitsAircraft = target.GetTargetType() == TargetType::Aircraft;
  const ITargetFilter* const filter = hitsAircraft ? &sameSide : nullptr;
  const bool countsAllHits = _factoryProvider->Context().rules.combat.explosionsAddUp;
  ApplyAreaOfEffectDamage(GetScene().GetPhysics(), *args.ProjectileStats, position, args.Parent, filter, countsAllHits);
}

bool ProjectileController::HasSunk() const {
  constexpr float depthInM = 0.4f;
  return _rigidBody->velocity.y < 0 && GameObject().WorldPosition().y < WaterLine - depthInM;
}

void ProjectileController::ShowStep(float deltaTime) {
  if (!_isFlying) return;
  constexpr float offsetFadesPerS = 5;
  if (_drawnAside) _drawnAside->by *= std::max(0.0f, 1 - offsetFadesPerS * deltaTime);
  TurnAlongVelocity();
  ChooseDrawingOrder();
  if (IsNoseInWater()) ShowSplash(splash, GameObject().WorldPosition().x);
  _positionChanged.Raise();
}

// While a projectile falls into the sea, draws it behind the waves and behind its own splash.
void ProjectileController::ChooseDrawingOrder() {
  constexpr float touchHeight = 0.5f;
  constexpr int behindTheSplash = 22;
  const bool isInWater = _rigidBody->velocity.y < 0 && GameObject().WorldPosition().y < WaterLine + touchHeight;
  GameObject().order = isInWater ? std::min(_order, behindTheSplash) : _order;
}

// Points the nose along the velocity, without ever turning the projectile upside down.
void ProjectileController::TurnAlongVelocity() {
  const Vector2 velocity = _rigidBody->velocity;
  if (velocity.SquaredLength() < 1e-10f) return;
  const bool isMirrored = velocity.x < 0;
  GameObject().SetWorldRotation(isMirrored, AngleOf({std::abs(velocity.x), velocity.y}));
}

static bool Explodes(FlightEnd reason) {
  return reason == FlightEnd::Hit || reason == FlightEnd::HitLow || reason == FlightEnd::Detonated;
}

void ProjectileController::EndFlight(FlightEnd reason) {
  if (!_isFlying) return;
  EndTasks();
  OnFlightEnded();
  _movementController = nullptr;
  const bool isHitLow = Explodes(reason) && ThrowsWater();
  ApplyFlightEnded(isHitLow ? FlightEnd::HitLow : reason);
}

void ProjectileController::ApplyFlightEnded(FlightEnd reason) {
  if (!_isFlying) return;
  _isFlying = false;
  ChooseDrawingOrder();        // again, because MoveBackToImpact may have lifted the projectile out of the water
  _flightEnded.Raise(reason);  // in a match, this also ends the flight on the guest's device

  const bool explodes = Explodes(reason);
  const bool isSunk = reason == FlightEnd::Sunk;
  const bool throwsWater = reason == FlightEnd::HitLow;
  if (explodes) ShowHit(throwsWater);
  if (isSunk) ShowSplash(splash, GameObject().WorldPosition().x);
  StopBody();
  _destroyed.Raise();

  const bool leavesTrail = (explodes || isSunk) && _trail && trailLifetimeInS > 0;
  if (leavesTrail) {
    LeaveTrail(isSunk);
  } else {
    ReturnToPool();
  }
}

// The projectile can only be reused once its trail has faded.
void ProjectileController::LeaveTrail(bool isSunk) {
  _trail->HideEffects();
  if (isSunk) _trail->CutBelow(WaterLine);
  GetScene().Defer(*this, trailLifetimeInS, [this] { ReturnToPool(); });
}

void ProjectileController::StopBody() {
  _rigidBody->velocity = {};
  _rigidBody->gravityScale = 0;
  _collider->SetEnabled(false);
  if (_rocketTarget) _rocketTarget->GameObject().SetActive(false);
}

void ProjectileController::ShowHit(bool throwsWater) {
  const Vector2 position = FindDrawnImpact();
  ShowExplosion(position);
  JoltTarget();
  const bool isSmall = explosion == ExplosionKind::Small;  // a larger splash would hide the ship's guns
  if (throwsWater) ShowSplash(isSmall ? ExplosionKind::SmallSplash : ExplosionKind::Splash, position.x);
}

// Ships are lower at their ends than amidships, but their colliders have the same height everywhere.
static bool IsAboveDeck(const Collider& ship, Vector2 point) {
  const Bounds box = ship.WorldBounds();
  const float fromTheMiddle = std::abs(point.x - box.Centre().x) / (0.5f * box.Size().x);
  return point.y > std::max(WaterLine, Lerp(box.max.y, box.min.y, fromTheMiddle));
}

// Returns how many metres the projectile would still have to fly to reach the target's plating. The colliders of ships
// and buildings are larger than the plating, because they include masts and barrels.
static float FindDistanceToPlating(const Collider& target, Vector2 impact, Vector2 direction) {
  constexpr float usual = 0.75f, longest = 3, step = 0.25f;
  float distance = usual;
  if (target.GameObject().layer != Layer::Ships) return distance;
  while (distance < longest && IsAboveDeck(target, impact + direction * distance)) distance += step;
  return distance;
}

// Returns a collider that the exploding projectile touches, or null. If there are several, any of them will do.
static const Collider* FindStruck(const ProjectileController& projectile, LayerMask layers) {
  constexpr float reachInM = 0.25f;
  static std::vector<Collider*> found;  // static to reuse its memory
  projectile.GetScene().GetPhysics().FindInCircle(projectile.GameObject().WorldPosition(), reachInM, layers, found);
  return found.empty() ? nullptr : found.front();
}

// Returns where to show the impact: on the target as it is drawn, because an explosion in the air in front of it would
// look wrong.
Vector2 ProjectileController::FindDrawnImpact() const {
  const Vector2 position = GameObject().WorldPosition();
  const Collider* const target = FindStruck(*this, MaskOf(Layer::Ships) | MaskOf(Layer::Buildings));
  if (!target) return _factoryProvider->Airspace().FindDrawnPosition(position);  // it may have hit an aircraft

  const Vector2 direction = GameObject().Right();
  const Vector2 onPlating = position + direction * FindDistanceToPlating(*target, position, direction);
  const Vector2 drawnOffset = DrawnElsewhere::Offset(target->GameObject(), position);  // ships sway on the waves
  return onPlating + drawnOffset;
}

static bool IsBulletImpact(ExplosionKind explosion) { return explosion <= ExplosionKind::TinyBulletImpact; }
bool ProjectileController::IsBullet() const { return IsBulletImpact(explosion); }

// Returns how strongly a hit jolts its target, compared with a small shell. Bullets and flak have no effect.
static float FindJolt(ExplosionKind explosion) {
  constexpr float small = 1, usual = 1.7f, huge = 3;
  if (IsBulletImpact(explosion) || explosion == ExplosionKind::Flak) return 0;
  if (explosion == ExplosionKind::Small) return small;
  return explosion == ExplosionKind::Huge ? huge : usual;
}

void ProjectileController::JoltTarget() const {
  const float jolt = FindJolt(explosion);
  if (jolt == 0) return;
  constexpr LayerMask joltedLayers = MaskOf(Layer::Ships) | MaskOf(Layer::Buildings) | MaskOf(Layer::Cruisers);
  const Collider* const target = FindStruck(*this, joltedLayers);
  if (!target) return;

  const bool comesFromTheRight = GameObject().Right().x < 0;
  if (auto* const leaning = target->GameObject().FindBelow<Leaning>()) leaning->Jolt(comesFromTheRight ? -jolt : jolt);
}

void ProjectileController::ShowExplosion(Vector2 position) {
  _factoryProvider->PoolProviders().ExplosionPoolProvider().GetPool(explosion).GetItem(position);
  if (_args.ImpactSound) _factoryProvider->Sound().SoundPlayer().PlaySound(*_args.ImpactSound, position);
}

// Only the simulating device decides this, because another device may draw the projectile slightly higher or lower.
bool ProjectileController::ThrowsWater() const {
  constexpr float throwsWaterBelow = 1;  // metres above the sea
  return !IsBullet() && GameObject().WorldPosition().y < WaterLine + throwsWaterBelow;
}

// Bullets skim low over the sea towards boats, so they splash only when they have sunk.
bool ProjectileController::IsNoseInWater() const {
  constexpr float noseInM = 0.5f;
  const Vector2 velocity = _rigidBody->velocity;
  if (IsBullet() || velocity.y >= 0) return false;
  return GameObject().WorldPosition().y + noseInM * velocity.Normalised().y < WaterLine;
}

// Shows at most one splash per flight.
void ProjectileController::ShowSplash(ExplosionKind size, float x) {
  if (_hasSplashed) return;
  _hasSplashed = true;
  _factoryProvider->PoolProviders().ExplosionPoolProvider().GetPool(size).GetItem({x, WaterLine});
}

void ProjectileController::ReturnToPool() {
  _args.LifeOfParent = nullptr;
  GameObject().SetActive(false);
  _deactivated.Raise();
}

void RocketController::Initialise(IFactoryProvider& factoryProvider) {
  ProjectileController::Initialise(factoryProvider);
  _steering.emplace(Body(), _maxVelocity, *this);

  constexpr float longestFlightInS = 60;  // rockets that are vulnerable for longer stay so during the whole flight
  const float vulnerableForS = factoryProvider.Context().rules.combat.rocketTargetLifeInS;
  const bool becomesInvulnerable = GetRocketTarget() && vulnerableForS < longestFlightInS;
  if (becomesInvulnerable) Listen(Launched(), [this, vulnerableForS] { BecomeInvulnerableAfter(vulnerableForS); });
}

// Removes the target through which the rocket can be shot down. The next launch restores it. This also happens on a
// guest's device, which only shows the rocket.
void RocketController::BecomeInvulnerableAfter(float seconds) {
  GetScene().Defer(*this, seconds, [this] { GetRocketTarget()->GameObject().SetActive(false); });
}

void RocketController::OnActivated(const ProjectileActivationArgs& args) {
  const auto* const stats = dynamic_cast<const ICruisingProjectileStats*>(args.ProjectileStats);
  const bool isAccurate = stats && stats->IsAccurate();
  IFlightPointsProviderFactory& factory = FactoryProvider().FlightPointsProviderFactory();
  FlyAlong(isAccurate ? factory.RocketFlightPointsProvider() : factory.InaccurateRocketFlightPointsProvider());
}

void RocketController::FlyAlong(IFlightPointsProvider& flightPointsProvider) {
  const auto* const stats = dynamic_cast<const ICruisingProjectileStats*>(Args().ProjectileStats);
  if (!stats || !GetTarget()) return;

  _maxVelocity = StaticVelocityProvider(stats->MaxVelocityInMPerS());
  const float altitude = stats->CruisingAltitudeInM();
  flightPointsProvider.FindFlightPoints(GameObject().WorldPosition(), GetTarget()->Position(), altitude,
                                        _steering->FlightPoints());
  _steering->StartFlight(altitude);
  SetMovementController(&*_steering);
}

void MissileController::Initialise(IFactoryProvider& factoryProvider) {
  ProjectileController::Initialise(factoryProvider);
  _steering.emplace(Body(), _maxVelocity, *this);
}

void MissileController::OnActivated(const ProjectileActivationArgs& args) {
  _maxVelocity = StaticVelocityProvider(args.ProjectileStats->MaxVelocityInMPerS());
  _steering->ForgetLastFlight();
  SetMovementController(&*_steering);
  if (args.Target) Hunt(*args.Target);
}

void MissileController::Hunt(ITarget& target) {
  ForgetTarget();
  SetTarget(&target);
  _targetDestroyed = target.Destroyed().Subscribe([this] { OnTargetDestroyed(); });
  // A unit that leaves the battle area returns to its pool, and may be reused by the other side.
  if (const auto* const unit = dynamic_cast<IUnit*>(&target))
    _targetDeactivated = unit->Deactivated().Subscribe([this] { OnTargetDestroyed(); });
}

void MissileController::ForgetTarget() {
  _targetDestroyed.End();
  _targetDeactivated.End();
  SetTarget(nullptr);
}

void MissileController::OnTargetDestroyed() {
  constexpr float missilePostTargetDestroyedLifetimeInS = 2;
  FlyOnUnguided(missilePostTargetDestroyedLifetimeInS);
}

void MissileController::FlyOnUnguided(float secondsToLive) {
  ForgetTarget();
  SetMovementController(nullptr);
  GetScene().Defer(*this, secondsToLive, [this] { EndFlight(FlightEnd::Detonated); });
}

void SmartMissileController::OnActivated(const ProjectileActivationArgs& args) {
  MissileController::OnActivated(args);
  Hunt(*args.EnemyCruiser);
  LookForCloserTarget();
}

void SmartMissileController::LookForCloserTarget() {
  _looking = FactoryProvider().UpdaterProvider().VerySlowUpdater().Updated().Subscribe([this] {
    ITarget* const target = FindTargetInRange();
    if (!target) return;
    _looking.End();
    Hunt(*target);
  });
}

ITarget* SmartMissileController::FindTargetInRange() const {
  const auto* const stats = dynamic_cast<const ISmartProjectileStats*>(Args().ProjectileStats);
  const Vector2 position = GameObject().WorldPosition();
  for (ITarget* target : Args().EnemyCruiser->UnitTargets().ShipsAndAircraft()) {
    if (target->IsDestroyed() || !Args().TargetFilter->IsMatch(*target)) continue;  // aircraft can change sides
    if (Distance(position, target->Position()) <= stats->DetectionRangeM()) return target;
  }
  return nullptr;
}

void SmartMissileController::OnTargetDestroyed() {
  constexpr float missilePostTargetDestroyedLifetimeInS = 0.5f;
  ICruiser* const enemyCruiser = Args().EnemyCruiser;
  if (enemyCruiser->IsDestroyed()) {
    FlyOnUnguided(missilePostTargetDestroyedLifetimeInS);
    return;
  }
  Hunt(*enemyCruiser);
  LookForCloserTarget();
}

void SmartMissileController::OnFlightEnded() {
  _looking.End();
  MissileController::OnFlightEnded();
}

void NukeController::ShowLaunch() { GameObject().Get<AudioSource>().Play(); }

void NukeController::Launch() {
  ShowLaunch();
  _left.Raise();
  FlyAlong(FactoryProvider().FlightPointsProviderFactory().NukeFlightPointsProvider());
}

void RocketTarget::Initialise(ProjectileController& projectile, Faction faction) {
  _projectile = &projectile;
  SetFaction(faction);
  SetHealthToMax();
  GameObject().SetActive(true);
}

Vector2 RocketTarget::Velocity() const { return _projectile->GameObject().Get<Rigidbody>().velocity; }
Vector2 RocketTarget::Size() const { return GameObject().Get<Collider>().WorldBounds().Size(); }
void RocketTarget::InternalDestroy() { _projectile->EndFlight(FlightEnd::ShotDown); }

ProjectilePool& ProjectilePoolProvider::GetPool(ProjectileKind kind) {
  return _pools.Get(kind, [this, kind]() -> ProjectileController& {
    const data::ProjectileKey key(NameOf(kind));
    auto& projectile = _factoryProvider.PrefabFactory().Create(key).GetBelow<ProjectileController>();
    projectile.Initialise(_factoryProvider);
    return projectile;
  });
}

ProjectilePoolProvider* MakeProjectilePoolProvider(Scene& scene, IFactoryProvider& factoryProvider) {
  return &scene.Make<ProjectilePoolProvider>(factoryProvider);
}

}  // namespace warfleet::battle
