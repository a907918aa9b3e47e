#include "battle/buildables/aircraft/aircraft.h"

#include "battle/buildables/aircraft/aircraft_provider.h"
#include "battle/buildables/aircraft/airspace.h"
#include "battle/buildables/turrets/aiming.h"
#include "battle/combat/damage.h"
#include "battle/combat/effects.h"
#include "battle/combat/finders.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/base/random.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<KamikazeController> registered;

constexpr int BehindTheWaves = 22;

void AircraftController::AddFields(Fields& fields) {
  Unit::AddFields(fields);
  fields.Add("cruisingAltitudeInM", cruisingAltitudeInM).Within(0, 60);
  fields.Add("seabedParkTimeInS", seabedParkTimeInS).Within(0, 60);
  fields.Add("heightsInCrowd", heightsInCrowd);
  fields.Add("kamikazeController", _kamikazeController).Child("Kamikaze");
  fields.Add("splash", _splash).Child("Splash");
  fields.Add("splashSound", _splashSound).Child("Splash");
  fields.Add("collider", _collider).Child(".");
  fields.Add("spriteRenderer", _spriteRenderer).Child(".");
}

void AircraftController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                          const ILocTable& commonStrings) {
  Unit::StaticInitialise(parent, healthBar, commonStrings);
  _drawnAside = parent.Find<DrawnAside>();
  _sideView = _spriteRenderer->sprite;
  _sprites = pictures::Sheet(_sideView->name + ".sheet");
  _fittings.clear();
  for (SceneObject* child : GameObject().Children()) _fittings.push_back({child, child->at.x});
}

void AircraftController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  constexpr float maxVelocityFuzzingProportion = 0.1f, formationRadiusInM = 3;
  constexpr float flatness = 0.4f;  // keeps aircraft from vanishing behind the bar at the top of the screen
  Unit::Initialise(uiManager, factoryProvider);
  _velocityBoostable = &factoryProvider.BoostFactory().CreateBoostable();

  Random& random = factoryProvider.Context().random;
  _fuzziedMaxVelocityInMPerS =
      MaxVelocityInMPerS() * random.Uniform(1 - maxVelocityFuzzingProportion, 1 + maxVelocityFuzzingProportion);
  const float angle = random.Uniform(0, 360);
  const float distance = random.Uniform(0, formationRadiusInM);
  _placeInFormation = UnitVector(angle) * distance;
  _placeInFormation.y *= flatness;
}

// The pool reuses aircraft, so this undoes the traces of the last life: the flight in a crowd, the turns and the crash.
void AircraftController::ForgetLastLife() {
  _activeMovementController = _patrollingMovementController = nullptr;
  _fall = Fall::None;
  _kamikazeController->GameObject().SetActive(false);
  GameObject().turn = 0;
  _spriteRenderer->sprite = _sideView;
  for (const Fitting& fitting : _fittings) fitting.object->at.x = fitting.x;
  if (!_drawnAside) return;
  _drawnAside->by = {};
  _drawnAside->behind = 0;
  _drawnAside->isInCrowd = false;
}

void AircraftController::Activate(const BuildableActivationArgs& args) {
  ForgetLastLife();
  Unit::Activate(args);
  Parent().order = InTheAir;

  IBoostableGroup& boosts = LocalBoosterBoostableGroup();
  boosts.AddBoostable(*_velocityBoostable);
  boosts.AddBoostProvidersList(CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders);
  _boostChanged = boosts.BoostChanged().Subscribe([this] { OnBoostChanged(); });
}

void AircraftController::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global) {
  Unit::AddBuildRateBoostProviders(global);
  BuildRateBoostableGroup().AddBoostProvidersList(global.UnitBuildRate.AircraftProviders);
}

void AircraftController::OnBuildableCompleted() {
  Unit::OnBuildableCompleted();
  MakeForThisLife([this] {
    IMovementControllerFactory& factory = FactoryProvider().MovementControllerFactory();
    IVelocityProvider& speed = factory.CreateMultiplyingVelocityProvider(*this, PatrollingVelocityMultiplier());
    _patrollingMovementController =
        &factory.CreatePatrollingMovementController(Body(), speed, GetPatrolPoints(), PositionEqualityMarginInM());
  });
  Patrol();
}

battle::AircraftProvider& AircraftController::AircraftProvider() const {
  return CruiserSpecificFactories().AircraftProvider();
}

std::vector<PatrolPoint> AircraftController::ProcessPatrolPoints(std::span<const Vector2> positions,
                                                                 std::function<void()> onFirstReached) {
  std::vector<PatrolPoint> points;
  for (const Vector2 position : positions) points.push_back({position});
  points.front().ActionOnReached = std::move(onFirstReached);
  return points;
}

float AircraftController::VelocityInMPerS() const {
  return _velocityBoostable->BoostMultiplier() * _fuzziedMaxVelocityInMPerS;
}

Vector2 AircraftController::Velocity() const {
  return _activeMovementController ? _activeMovementController->Velocity() : Unit::Velocity();
}

void AircraftController::SetActiveMovementController(IMovementController* controller) {
  if (controller == _activeMovementController) return;
  const Vector2 velocity = Velocity();
  _activeMovementController = controller;
  if (!controller) {
    _directionChanged.End();
    Body().velocity = {};
    return;
  }

  controller->SetVelocity(velocity);
  _directionChanged = controller->DirectionChanged().Subscribe(
      [this](const XDirectionChangeEventArgs& args) { SetFacingDirection(args.NewDirection); });
  controller->Activate();
}

void AircraftController::OnFixedUpdate(float) {
  if (_activeMovementController) _activeMovementController->AdjustVelocity();
  if (IsInKamikazeMode()) FaceVelocityDirection();
}

void AircraftController::FaceVelocityDirection() {
  const Vector2 velocity = Velocity();
  if (velocity.SquaredLength() >= 1e-10f) GameObject().turn = FindAngle({}, velocity, GameObject().mirrored);
}

void AircraftController::ShowStep(float deltaTime) {
  const bool isFalling = _fall == Fall::ThroughAir || _fall == Fall::ThroughWater;
  if (isFalling) ContinueFall(deltaTime);
}

void AircraftController::ShowCompleted() {
  Unit::ShowCompleted();
  if (_drawnAside && GetTargetType() == TargetType::Aircraft)
    FactoryProvider().Airspace().Enter(*_drawnAside, Body(), Size(), heightsInCrowd);
  // Sets the picture at once, because the aircraft may be shot down before its first frame.
  ShowFrame(0);
}

// With n pictures, picture k (from 0) is shown above k/n and up to (k+1)/n of the top speed.
void AircraftController::ShowFrame(float) {
  const bool isFlying = GetBuildableState() == BuildableState::Completed && !IsDestroyed();
  if (_sprites.empty() || !isFlying) return;
  constexpr float slowest = 0.01f;
  const float topSpeed = std::max(slowest, VelocityInMPerS());
  const float proportion = std::min(1.0f, Velocity().Length() / topSpeed);
  const int count = static_cast<int>(_sprites.size());
  const int index = static_cast<int>(std::ceil(proportion * count)) - 1;
  ShowSprite(std::clamp(index, 0, count - 1));
}

// Also moves the fittings towards the middle, as the aircraft turns towards the viewer.
void AircraftController::ShowSprite(size_t index) {
  if (_spriteRenderer->sprite == _sprites[index]) return;
  _spriteRenderer->sprite = _sprites[index];
  const size_t lastIndex = std::max<size_t>(1, _sprites.size() - 1);
  const float sideways = static_cast<float>(index) / lastIndex;  // 0: front view, 1: side view
  const float foreshortening = std::sin(sideways * Pi / 2);
  for (const Fitting& fitting : _fittings) fitting.object->at.x = fitting.x * foreshortening;
}

// Leaves the airspace first, so that the wreck falls from where the aircraft was last drawn.
void AircraftController::ShowDestroyed() {
  if (_drawnAside) FactoryProvider().Airspace().Leave(*_drawnAside);
  Unit::ShowDestroyed();
}

void AircraftController::OnLifeEnded() {
  _boostChanged.End();
  CleanUp();
}

void AircraftController::Deactivate() {
  _directionChanged.End();
  if (_drawnAside) FactoryProvider().Airspace().Leave(*_drawnAside);
  _activeMovementController = nullptr;
  Unit::Deactivate();
}

// The wreck keeps its momentum and drops nose first, tumbling.
void AircraftController::ShowDeathEffects() {
  constexpr float gravityScale = 0.4f, torque = -0.5f;
  const Vector2 velocity = Velocity();
  SetActiveMovementController(nullptr);
  Rigidbody& body = Body();
  body.kind = Rigidbody::Kind::Dynamic;
  body.gravityScale = gravityScale;
  body.velocity = velocity;
  body.AddAngularImpulse(torque);
  _fall = Fall::ThroughAir;
  _fallStartY = Position().y;
  if (_drawnAside) _drawnOffsetAtFallStart = _drawnAside->by;
}

// Moves the drawing from where the aircraft was last seen to where the wreck really hits the sea.
void AircraftController::DrawFallAside(float y, float surfaceY) {
  constexpr float shortestFallInM = 1;
  if (!_drawnAside) return;
  const float wholeFallInM = std::max(shortestFallInM, _fallStartY - surfaceY);
  const float remainingFall = Clamp((y - surfaceY) / wholeFallInM, 0, 1);  // 0 at the surface
  _drawnAside->by = _drawnOffsetAtFallStart * remainingFall;
}

void AircraftController::ContinueFall(float deltaTime) {
  constexpr float seabedY = -14, noseInM = 1.3f;
  constexpr float surfaceY = WaterLine + noseInM;
  const float y = Position().y;
  DrawFallAside(y, surfaceY);

  if (_fall == Fall::ThroughWater) {
    if (y < seabedY) return OnHitSeabed();
    HoldSplash();
  } else if (y < surfaceY) {
    OnHitWater();
  }
  TurnIntoFall(deltaTime);
}

void AircraftController::OnHitWater() {
  constexpr float waterResistance = 0.6f;
  _fall = Fall::ThroughWater;
  Parent().order = BehindTheWaves;
  _splashX = Position().x;
  HoldSplash();
  _splash->Play();
  _splashSound->Play();
  Body().velocity *= waterResistance;
}

// Keeps the splash upright and on the water, no matter how the wreck turns and sinks.
void AircraftController::HoldSplash() {
  _splash->GameObject().SetWorldPosition({_splashX, WaterLine});
  _splash->GameObject().SetWorldRotation(/*mirrored=*/false, 0);
}

// Turns the nose in the direction of the fall, overshooting a little at first.
void AircraftController::TurnIntoFall(float deltaTime) {
  constexpr float strength = 16, resistance = 4;
  Rigidbody& body = Body();
  const SceneObject& object = GameObject();
  const float wantedTurn = FindAngle({}, body.velocity, object.mirrored);
  const float remainingTurn = std::remainder(wantedTurn - object.turn, 360.0f);
  const float pull = strength * (object.IsMirrored() ? -remainingTurn : remainingTurn);
  body.spin += (pull - resistance * body.spin) * deltaTime;
}

// Keeps the wreck out of sight until its smoke has cleared.
void AircraftController::OnHitSeabed() {
  constexpr float safePositionY = -40;
  _fall = Fall::Ended;
  Body().kind = Rigidbody::Kind::Kinematic;
  Body().velocity = {};
  Body().spin = 0;
  SetPosition({Position().x, safePositionY});
  GetScene().Defer(*this, seabedParkTimeInS, [this] { Deactivate(); });
}

bool AircraftController::IsInKamikazeMode() const { return _kamikazeController->IsActiveAndEnabled(); }

void AircraftController::Kamikaze(ITarget& kamikazeTarget) {
  if (IsInKamikazeMode()) return;
  MakeForThisLife([&] {
    ITargetProvider& target = CruiserSpecificFactories().Targets().CreateStaticTargetProvider(kamikazeTarget);
    IMovementControllerFactory& factory = FactoryProvider().MovementControllerFactory();
    IMovementController& homing = factory.CreateHomingMovementController(Body(), *this, target);
    _kamikazeController->Initialise(*this, FactoryProvider(), kamikazeTarget);
    SetActiveMovementController(&homing);
  });
  // A kamikaze signal also takes over enemy aircraft, so the side follows from the target.
  ApplyRamming(Opposite(kamikazeTarget.GetFaction()));
}

void AircraftController::ApplyRamming(Faction faction) {
  SetFaction(faction);
  Parent().Get<PaintBelow>().paint.look = LookOf(GetFaction());
  // Makes target detectors notice the aircraft again, on its new side.
  _collider->SetEnabled(false);
  _collider->SetEnabled(true);
  _kamikazeController->GameObject().SetActive(true);
  if (_drawnAside) FactoryProvider().Airspace().FadeOffset(*_drawnAside);  // shows it where it really hits
  CleanUp();  // releases the targets and guns that it no longer needs
  RaiseFactChanged(Fact::Ramming);
}

void AircraftController::ApplyRamExplosion() {
  ExplosionPoolProvider& explosions = FactoryProvider().PoolProviders().ExplosionPoolProvider();
  explosions.GetPool(ExplosionKind::Flak).GetItem(_kamikazeController->GameObject().WorldPosition());
  RaiseFactChanged(Fact::Rammed);
}

void KamikazeController::Initialise(AircraftController& parentAircraft, IFactoryProvider& factoryProvider,
                                    ITarget& target) {
  _parentAircraft = &parentAircraft;
  GameObject().Get<Collider>().reportedLayers = Layer::Targets;
  _targetToDamage = nullptr;
  _remainingPotentialDamage = parentAircraft.MaxHealth();
  _targetFilter = &factoryProvider.Targets().CreateTargetFilter(
      target.GetFaction(), {TargetType::Buildings, TargetType::Cruiser, TargetType::Ships});

  // Without the target that it was sent to ram, the aircraft has no purpose and explodes, whoever destroyed the target.
  _initialTargetDestroyed = target.Destroyed().Subscribe([this] {
    if (_parentAircraft->IsDestroyed()) return;
    _parentAircraft->ApplyRamExplosion();
    _parentAircraft->Destroy();
  });
}

void KamikazeController::OnSwitchedOff() {
  _initialTargetDestroyed.End();
  _targetToDamage = nullptr;
}

void KamikazeController::OnTriggerEnter(Collider& other) {
  if (_targetToDamage || _parentAircraft->IsDestroyed()) return;
  ITarget* const target = TargetOf(other);
  if (target && !target->IsDestroyed() && _targetFilter->IsMatch(*target)) _targetToDamage = target;
}

// The aircraft hits one target again and again, and then the next one that it touches. It explodes together with the
// target that it was sent to ram.
void KamikazeController::SimulateStep(float) {
  if (!_targetToDamage || _parentAircraft->IsDestroyed()) return;
  const ITarget& target = *_targetToDamage;
  const float dealtDamage = Hit(target);
  const bool isShielded = dealtDamage == 0;
  if (target.IsDestroyed() || isShielded) _targetToDamage = nullptr;
  if (!_parentAircraft->IsDestroyed()) PayForHit(dealtDamage);
}

// An aircraft can deal as much damage as its maximum health, no matter how much health it has left. Each hit costs it
// as much health as the target lost. Damage to other targets nearby costs it nothing.
void KamikazeController::PayForHit(float dealtDamage) {
  constexpr float minDamage = 1;  // rounding may leave a remainder that is too small to damage a hull
  _remainingPotentialDamage -= dealtDamage;
  if (_remainingPotentialDamage < minDamage) {
    _parentAircraft->Destroy();
  } else {
    _parentAircraft->TakeDamage(dealtDamage, _parentAircraft);
  }
}

// Explodes, which damages the target and others near it on the same side. Returns how much health the target has lost.
float KamikazeController::Hit(const ITarget& target) {
  const float healthBefore = target.Health();
  if (healthBefore <= 0) return 0;
  const float damage = std::min(_remainingPotentialDamage, healthBefore);
  const float radiusInM = _parentAircraft->Size().x;  // larger aircraft explode more widely
  const DamageStats stats(damage, radiusInM);
  const FactionTargetFilter itsSide(target.GetFaction());
  const bool countsAllHits = _parentAircraft->ParentCruiser().FactoryProvider().Context().rules.combat.explosionsAddUp;
  ApplyAreaOfEffectDamage(GetScene().GetPhysics(), stats, _parentAircraft->Position(), _parentAircraft, &itsSide,
                          countsAllHits);
  _parentAircraft->ApplyRamExplosion();
  return healthBefore - target.Health();
}

}  // namespace warfleet::battle
