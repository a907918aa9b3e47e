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
  _aside = parent.Find<DrawnAside>();
  _sideView = _spriteRenderer->sprite;
  _sprites = pictures::Sheet(_sideView->name + ".sheet");
  _fittings.clear();
  for (SceneObject* child : GameObject().Children()) _fittings.push_back({child, child->at.x});
}

void AircraftController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  constexpr float maxVelocityFuzzingProportion = 0.1f, formationRadiusInM = 3;
  constexpr float flatness = 0.4f;  // none may vanish behind the upper bar
  Unit::Initialise(uiManager, factoryProvider);
  _velocityBoostable = &factoryProvider.BoostFactory().CreateBoostable();
  Random& random = factoryProvider.Context().random;
  _fuzziedMaxVelocityInMPerS =
      MaxVelocityInMPerS() * random.Uniform(1 - maxVelocityFuzzingProportion, 1 + maxVelocityFuzzingProportion);
  _placeInFormation = UnitVector(random.Uniform(0, 360)) * random.Uniform(0, formationRadiusInM);
  _placeInFormation.y *= flatness;
}

void AircraftController::Activate(const BuildableActivationArgs& args) {
  _activeMovementController = _patrollingMovementController = nullptr;
  _fall = Fall::None;
  if (_aside) {
    _aside->by = {};
    _aside->behind = 0;
    _aside->isInCrowd = false;
  }
  _spriteRenderer->sprite = _sideView;
  for (const Fitting& fitting : _fittings) fitting.object->at.x = fitting.x;
  _kamikazeController->GameObject().SetActive(false);
  GameObject().turn = 0;
  Unit::Activate(args);
  Parent().order = InTheAir;
  IBoostableGroup& boosts = LocalBoosterBoostableGroup();
  boosts.AddBoostable(*_velocityBoostable);
  boosts.AddBoostProvidersList(CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders);
  _boostChanged = boosts.BoostChanged().Subscribe([this] { OnBoostChanged(); });
}

void AircraftController::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global,
                                                    std::vector<BoostProviders*>& lists) {
  Unit::AddBuildRateBoostProviders(global, lists);
  lists.push_back(&global.UnitBuildRate.AircraftProviders);
}

void AircraftController::OnBuildableCompleted() {
  Unit::OnBuildableCompleted();
  {
    const Scene::MakingIn making = MakingForThisLife();
    IMovementControllerFactory& factory = FactoryProvider().MovementControllerFactory();
    _patrollingMovementController = &factory.CreatePatrollingMovementController(
        Body(), factory.CreateMultiplyingVelocityProvider(*this, PatrollingVelocityMultiplier()), GetPatrolPoints(),
        PositionEqualityMarginInM());
  }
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
  if (_fall != Fall::None) FallOn(deltaTime);
}

// At once: it may be shot down before its first frame.
void AircraftController::ShowCompleted() {
  Unit::ShowCompleted();
  if (_aside && GetTargetType() == TargetType::Aircraft)
    FactoryProvider().Airspace().Enter(*_aside, Body(), Size(), heightsInCrowd);
  ShowFrame(0);
}

// With n pictures, the k-th is shown from k/n of the top speed up to and with (k+1)/n.
void AircraftController::ShowFrame(float) {
  if (_sprites.empty() || GetBuildableState() != BuildableState::Completed || IsDestroyed()) return;
  const int count = static_cast<int>(_sprites.size());
  constexpr float slowest = 0.01f;
  const float proportion = std::min(1.0f, Velocity().Length() / std::max(slowest, VelocityInMPerS()));
  ShowSprite(std::clamp(static_cast<int>(std::ceil(proportion * count)) - 1, 0, count - 1));
}

// What sticks out comes to the middle as the plane turns towards us.
void AircraftController::ShowSprite(size_t index) {
  if (_spriteRenderer->sprite == _sprites[index]) return;
  _spriteRenderer->sprite = _sprites[index];
  const float share = std::sin(static_cast<float>(index) / std::max<size_t>(1, _sprites.size() - 1) * Pi / 2);
  for (const Fitting& fitting : _fittings) fitting.object->at.x = fitting.x * share;
}

// Where it was seen last, it falls.
void AircraftController::ShowDestroyed() {
  if (_aside) FactoryProvider().Airspace().Leave(*_aside);
  Unit::ShowDestroyed();
}

void AircraftController::OnLifeEnded() {
  _boostChanged.End();
  CleanUp();
}

void AircraftController::Deactivate() {
  _directionChanged.End();
  if (_aside) FactoryProvider().Airspace().Leave(*_aside);
  _activeMovementController = nullptr;
  Unit::Deactivate();
}

// It drops nose first, tumbling, and keeps the way that it had.
void AircraftController::ShowDeathEffects() {
  constexpr float gravityScale = 0.4f, torque = -0.5f;
  const Vector2 velocity = Velocity();
  SetActiveMovementController(nullptr);
  Rigidbody& body = Body();
  body.kind = Rigidbody::Kind::Dynamic;
  body.gravityScale = gravityScale;
  body.velocity = velocity;
  body.AddTurningImpulse(torque);
  _fall = Fall::ThroughAir;
  _fallsFrom = Position().y;
  if (_aside) _fallsFromAside = _aside->by;
}

void AircraftController::FallOn(float deltaTime) {
  constexpr float seabedY = -14, waterResistance = 0.6f, noseInM = 1.3f;
  const float y = Position().y;
  // From where it was seen it falls to where it strikes the sea.
  const float surface = WaterLine + noseInM;
  if (_aside) _aside->by = _fallsFromAside * Clamp((y - surface) / std::max(1.0f, _fallsFrom - surface), 0, 1);
  const auto holdSplash = [this] {  // upright and on the water, however the wreck turns and sinks
    _splash->GameObject().SetWorldPosition({_splashX, WaterLine});
    _splash->GameObject().SetWorldRotation(false, 0);
  };
  if (_fall == Fall::ThroughAir && y < surface) {
    _fall = Fall::ThroughWater;
    Parent().order = BehindTheWaves;
    _splashX = Position().x;
    holdSplash();
    _splash->Play();
    _splashSound->Play();
    Body().velocity *= waterResistance;
  } else if (_fall == Fall::ThroughWater && y < seabedY) {
    OnHitSeabed();
  } else if (_fall == Fall::ThroughWater) {
    holdSplash();
  }
  if (_fall != Fall::Ended) TurnIntoFall(deltaTime);
}

// The air turns its nose where it falls, a little too far at first.
void AircraftController::TurnIntoFall(float deltaTime) {
  constexpr float strength = 16, resistance = 4;
  Rigidbody& body = Body();
  const SceneObject& object = GameObject();
  const float rest = std::remainder(FindAngle({}, body.velocity, object.mirrored) - object.turn, 360.0f);
  body.spin += (strength * (object.IsMirrored() ? -rest : rest) - resistance * body.spin) * deltaTime;
}

// It lies out of sight for a while, until its smoke has gone.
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
  IMovementController* homing;
  {
    const Scene::MakingIn making = MakingForThisLife();
    ITargetProvider& target = CruiserSpecificFactories().Targets().CreateStaticTargetProvider(kamikazeTarget);
    homing = &FactoryProvider().MovementControllerFactory().CreateHomingMovementController(Body(), *this, target);
    _kamikazeController->Initialise(*this, FactoryProvider(), kamikazeTarget);
  }
  SetActiveMovementController(homing);
  ApplyRamming(Opposite(kamikazeTarget.GetFaction()));
}

void AircraftController::ApplyRamming(Faction faction) {
  SetFaction(faction);
  Parent().Get<PaintBelow>().paint.look = LookOf(GetFaction());
  // Whoever watches the sky sees it come anew, on its new side.
  _collider->SetEnabled(false);
  _collider->SetEnabled(true);
  _kamikazeController->GameObject().SetActive(true);
  if (_aside) FactoryProvider().Airspace().GoHome(*_aside);
  CleanUp();
  RaiseFactChanged(Fact::Ramming);
}

void AircraftController::ApplyRam() {
  FactoryProvider()
      .PoolProviders()
      .ExplosionPoolProvider()
      .GetPool(ExplosionKind::Flak)
      .GetItem(_kamikazeController->GameObject().WorldPosition());
  RaiseFactChanged(Fact::Rammed);
}

void KamikazeController::Initialise(AircraftController& parentAircraft, IFactoryProvider& factoryProvider,
                                    ITarget& target) {
  _parentAircraft = &parentAircraft;
  GameObject().Get<Collider>().hears = Layer::Targets;
  _targetToDamage = nullptr;
  _remainingPotentialDamage = parentAircraft.MaxHealth();
  _targetFilter = &factoryProvider.Targets().CreateTargetFilter(
      target.GetFaction(), {TargetType::Buildings, TargetType::Cruiser, TargetType::Ships});
  _initialTargetDestroyed = target.Destroyed().Subscribe([this] {
    if (_parentAircraft->IsDestroyed()) return;
    _parentAircraft->ApplyRam();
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

// It gives as much as it has, and loses what it gave. Whatever stands near suffers too, free of charge.
void KamikazeController::SimulateStep(float) {
  if (!_targetToDamage || _parentAircraft->IsDestroyed()) return;
  ITarget& target = *_targetToDamage;
  const float healthBefore = target.Health();
  const DamageStats stats(std::min(_remainingPotentialDamage, healthBefore), _parentAircraft->Size().x);
  if (healthBefore > 0) {
    const FactionTargetFilter itsSide(target.GetFaction());
    const bool addsUp = _parentAircraft->ParentCruiser().FactoryProvider().Context().rules.combat.explosionsAddUp;
    ApplyAreaOfEffectDamage(GetScene().GetPhysics(), stats, _parentAircraft->Position(), _parentAircraft, &itsSide,
                            addsUp);
    _parentAircraft->ApplyRam();
  }
  const float dealt = healthBefore - target.Health();
  if (target.IsDestroyed() || dealt == 0)
    _targetToDamage = nullptr;  // destroyed, or safe under a shield: on to the next
  _remainingPotentialDamage -= dealt;
  if (_parentAircraft->IsDestroyed()) return;
  constexpr float felt = 1;  // rounding may leave next to nothing, which no hull loses
  if (_remainingPotentialDamage >= felt) {
    _parentAircraft->TakeDamage(dealt, _parentAircraft);
  } else {
    _parentAircraft->Destroy();
  }
}

}  // namespace warfleet::battle
