/*
 * Turns a finished unit into a ship that shoots, sails and stops. Once per object, the turrets are
 * collected, and their ranges and damage give the stopping distance and the summed damage stats,
 * which are worked out again when a variant changes the guns. In each life, completion arms the
 * turrets and, where the battle is simulated, sets up a target processor, two ship detectors and
 * the decider that uses them. The end of the life takes all of this down again, so that the ship
 * can be reused.
 */
#include "battle/buildables/units/ships.h"

#include "battle/buildables/turrets/i_turrets.h"
#include "battle/combat/effects.h"
#include "battle/combat/ship_movement.h"
#include "battle/combat/target_processors.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"
#include "core/collections.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

static const RegisterComponents<ShipController> registered;

void ShipController::AddFields(Fields& fields) {
  Unit::AddFields(fields);
  fields.Add("ySpawnOffset", ySpawnOffset);
  fields.Add("fightingDistance", fightingDistance);
  fields.Add("extraDistanceInM", extraDistanceInM).Within(-100, 100);
  fields.Add("keepDistanceFromEnemyCruiser", keepDistanceFromEnemyCruiser);
  fields.Add("decidingGun", _decidingGun).Optional();
  fields.Add("friendDetectionRadiusMultiplier", friendDetectionRadiusMultiplier).Within(0, 10);
  fields.Add("shipDeath", shipDeath);
  fields.Add("targetProcessorWrapper", _targetProcessorWrapper).Child("ShipTargetProcessorWrapper");
  fields.Add("movementEffect", _movementEffect).Child("Movement").Optional();
}

void ShipController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                      const ILocTable& commonStrings) {
  _turrets = GameObject().FindAllBelow<IBarrelWrapper>();
  for (IBarrelWrapper* turret : _turrets) turret->StaticInitialise();
  Unit::StaticInitialise(parent, healthBar, commonStrings);
  // Has to follow the turrets' own initialisation, because it reads their ranges and damage.
  UpdateArmament();
}

void ShipController::ApplyVariantStats(const StatVariant& variant) {
  Unit::ApplyVariantStats(variant);
  for (IBarrelWrapper* turret : _turrets) turret->ApplyVariantStats(variant);
  // The stopping distance and the damage sums still come from the guns' former stats, so both are
  // worked out anew.
  UpdateArmament();
}

void ShipController::UpdateArmament() {
  AddUpDamageCapabilities();
  const IBarrelWrapper* decidingGun = _decidingGun;
  if (!decidingGun && !_turrets.empty()) decidingGun = _turrets.front();
  // Without any turret, only extraDistanceInM counts. With a gun that gives 20 and an extra
  // distance of -2, the ship stops at 18.
  const float distance = decidingGun ? FindFightingDistance(*decidingGun) : 0;
  _optimalArmamentRangeInM = distance + extraDistanceInM;
}

// A gun astern or high up reaches less far ahead than one on the bow. The ship must not stop where its gun can't hit.
static float FindReachOfGun(float range, float gunAhead, float gunHeight) {
  constexpr float margin = 0.1f;
  // The range is the slanted side of a right triangle and the gun's height is its upright side.
  // The lower bound of 0 avoids the root of a negative number when the gun is mounted higher than
  // it can shoot.
  const float alongTheWater = std::sqrt(std::max(0.0f, range * range - gunHeight * gunHeight));
  // With range 10, a gun 6 up and 3 astern reaches 8 - 3 - 0.1 = 4.9 ahead of the ship's centre.
  // The same gun 3 ahead would get 10.9, which is cut to its range of 10.
  return std::min(range, alongTheWater + gunAhead - margin);
}

float ShipController::FindFightingDistance(const IBarrelWrapper& gun) const {
  const float range = gun.RangeInM();
  const Vector2 gunOffset = gun.Position() - Position();
  // The offset is measured in the world, so it changes sign when the ship faces left. After this,
  // positive means towards the bow for both sides.
  const float gunAhead = GameObject().IsMirrored() ? -gunOffset.x : gunOffset.x;
  switch (fightingDistance) {
    case FightingDistance::Reach: return FindReachOfGun(range, gunAhead, gunOffset.y);
    // Bow and stern count alike here: a gun with range 20 gives 17 whether it sits 3 ahead or 3
    // astern.
    case FightingDistance::RangeOfGun: return range - std::abs(gunAhead);
    case FightingDistance::RangeOfShip: return range;
    case FightingDistance::RangeOfStern: return range + Size().x / 2;
  }
  return range;
}

std::vector<const IDamageCapability*> ShipController::FindCapabilitiesAgainst(TargetType type) const {
  std::vector<const IDamageCapability*> capabilities;
  for (const IBarrelWrapper* turret : _turrets) {
    const std::vector<TargetType>& types = turret->DamageCapability().AttackCapabilities();
    if (Contains(types, type)) capabilities.push_back(&turret->DamageCapability());
  }
  return capabilities;
}

// Sums up the damage against aircraft and against ships, for the details views and for ranking targets.
void ShipController::AddUpDamageCapabilities() {
  // Goes before the clearing, which destroys the very objects that were handed to AddDamageStats
  // last time.
  ForgetDamageStats();
  _combinedCapabilities.clear();
  for (const TargetType type : {TargetType::Aircraft, TargetType::Ships}) {
    const std::vector<const IDamageCapability*> capabilities = FindCapabilitiesAgainst(type);
    if (capabilities.empty()) continue;
    float damagePerS = 0;
    // A gun that can hit both aircraft and ships is counted in both sums.
    for (const IDamageCapability* capability : capabilities) damagePerS += capability->DamagePerS();
    const std::vector<TargetType>& allTypes = capabilities.front()->AttackCapabilities();  // the same for each gun
    _combinedCapabilities.push_back(std::make_unique<DamageCapability>(damagePerS, allTypes));
    AddDamageStats(*_combinedCapabilities.back());
  }
}

std::vector<SpriteRenderer*> ShipController::GetInGameRenderers() const {
  return GameObject().FindAllBelow<SpriteRenderer>(SceneObject::Inactive::LeftOut);
}

void ShipController::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global) {
  Unit::AddBuildRateBoostProviders(global);
  BuildRateBoostableGroup().AddBoostProvidersList(global.UnitBuildRate.ShipProviders);
}

void ShipController::ShowCompleted() {
  Unit::ShowCompleted();
  // Arming is left to this hook because a GreatShip must first unfold.
  OnShipCompleted();
}

void ShipController::ArmAndSail() {
  InitialiseTurrets();
  if (GetScene().Simulates() && EnemyCruiser().IsAlive()) SetupMovement();  // after a victory, ships stay put
}

void ShipController::InitialiseTurrets() {
  // Kept apart from the movement decider, since a ship can be armed without ever being able to
  // sail. DisableMovement then still releases the turrets.
  _isArmed = true;
  MakeForThisLife([this] {
    for (IBarrelWrapper* turret : _turrets) turret->Initialise(*this, FactoryProvider(), CruiserSpecificFactories());
  });
}

void ShipController::SetupMovement() {
  MakeForThisLife([this] {
    // The processor comes first because CreateMovementDecider asks the same wrapper for its
    // in-range target finder.
    ITargetProcessor& processor = CreateTargetProcessor();
    _movementDecider = &CreateMovementDecider();
    processor.AddTargetConsumer(*_movementDecider);
  });
}

// The processor finds the targets that the ship stops for. Aircraft are never among them.
ITargetProcessor& ShipController::CreateTargetProcessor() {
  TargetTypes targetTypes = AttackCapabilities();
  targetTypes.Remove(TargetType::Aircraft);
  // Makes the ship stop for the cruiser even if none of its guns can hit it. Otherwise a ship that
  // only shoots at aircraft would have no target type left here.
  if (KeepDistanceFromEnemyCruiser()) targetTypes.Add(TargetType::Cruiser);
  return _targetProcessorWrapper->CreateTargetProcessor({.ParentTarget = *this,
                                                         .CruiserSpecificFactories = CruiserSpecificFactories(),
                                                         .TargetFactories = FactoryProvider().Targets(),
                                                         .AttackCapabilities = targetTypes,
                                                         .MaxRangeInM = OptimalArmamentRangeInM()});
}

// The detectors notice ships that could be in the way.
void ShipController::CreateShipDetectors() {
  CruiserTargetFactoriesProvider& factories = CruiserSpecificFactories().Targets();
  IRangeCalculator& calculator = FactoryProvider().Targets().SizeInclusiveCalculator();
  // A ship of length 10 notices enemies within 10 and, with the default multiplier of 1.2, friends
  // within 6.
  const float enemyRadius = Size().x;
  const float friendRadius = friendDetectionRadiusMultiplier * Size().x / 2;
  _enemyDetector = &factories.CreateEnemyShipTargetDetector(GameObject(), enemyRadius, calculator);
  _friendDetector = &factories.CreateFriendlyShipTargetDetector(GameObject(), friendRadius, calculator);
}

IMovementDecider& ShipController::CreateMovementDecider() {
  // The two blocking providers below need the detectors, so these must exist first.
  CreateShipDetectors();
  CruiserTargetFactoriesProvider& factories = CruiserSpecificFactories().Targets();
  auto& blockingEnemy = factories.CreateShipBlockingEnemyProvider(_enemyDetector->TargetDetector(), *this);
  auto& blockingFriend = factories.CreateShipBlockingFriendlyProvider(_friendDetector->TargetDetector(), *this);
  ITargetTracker& inRange = factories.CreateTargetTracker(_targetProcessorWrapper->InRangeTargetFinder());
  ITargetRangeHelper& rangeHelper = FactoryProvider().Targets().CreateShipRangeHelper(*this);
  IUpdater& updater = FactoryProvider().UpdaterProvider().SlowUpdater();
  return GetScene().Make<ShipMovementDecider>(*this, blockingEnemy, blockingFriend, inRange,
                                              EnemyCruiser().BlockedShipsTracker(), rangeHelper, updater);
}

void ShipController::DisableMovement() {
  const bool canMove = _movementDecider != nullptr;
  // The detectors are created together with the decider, so this one check covers them too. The
  // decider goes first, as it depends on the others.
  if (canMove) {
    Dispose(_movementDecider);
    _targetProcessorWrapper->DisposeManagedState();
    _enemyDetector->DisposeManagedState();
    _friendDetector->DisposeManagedState();
  }
  if (_isArmed) {  // a ship that stops for good also stops firing
    _isArmed = false;
    for (IBarrelWrapper* turret : _turrets) turret->DisposeManagedState();
  }
}

void ShipController::StartMoving() {
  const float speed = MaxVelocityInMPerS();
  // IsMoving reads this same velocity, so a ship whose maximum speed is 0 counts as standing
  // still.
  Body().velocity = {FacingDirection() == Direction::Right ? speed : -speed, 0};
}

void ShipController::StopMoving() { Body().velocity = {}; }

void ShipController::GiveWay() {
  // There is no decider before completion, after a victory or where the battle isn't simulated.
  if (_movementDecider) _movementDecider->GiveWay();
}

void ShipController::ShowConstruction() {
  Unit::ShowConstruction();
  // A reused ship may have ended its last life under way. If the flag stayed set, ShowFrame would
  // see no change when the ship next sails, and the effects would not start.
  _isShownMoving = false;
  if (_movementEffect) _movementEffect->StopEffects();
}

// Starts and stops the wake, the wheels and the pistons together with the ship.
void ShipController::ShowFrame(float) {
  const bool isMoving = IsMoving();
  // Acts only on a change, so that the effects aren't started again in every frame.
  if (!_movementEffect || isMoving == _isShownMoving) return;
  _isShownMoving = isMoving;
  if (isMoving) {
    _movementEffect->StartEffects();
  } else {
    _movementEffect->StopEffects();
  }
}

void ShipController::ShowDeathEffects() {
  // The effect is a separate pooled object that gets the ship's position and side, so the ship
  // itself can be deactivated at once.
  FactoryProvider().PoolProviders().ShipDeathPoolProvider().GetPool(shipDeath).GetItem(Position(), GetFaction());
  Deactivate();
}

}  // namespace warfleet::battle
