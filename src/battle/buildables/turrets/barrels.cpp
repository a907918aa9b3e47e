/*
 * Aims and fires single barrels. On each tick of the updater a barrel advances its fire interval,
 * turns towards its target and fires if the interval and the aim allow it; a tick without a shot
 * calls CeaseFire. The base class handles the timing, the aim and the stats, while subclasses find
 * their spawners or emitters and launch the projectile or beam. StaticInitialise sets up the
 * unboosted stats, Initialise adds the boosts and starts the ticks, and CleanUp stops them and
 * goes back to the unboosted stats.
 */
#include "battle/buildables/turrets/barrels.h"

#include "battle/buildables/stat_variant.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"
#include "core/collections.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<ShellTurretBarrelController, DeferredTurretBarrelController,
                                BroadsidesTurretBarrelController, MissileBarrelController, RocketBarrelController,
                                SamSiteBarrelController, SmartMissileBarrelController, LaserBarrelController,
                                LightningBarrelController>
    registered;

void BarrelController::AddFields(Fields& fields) {
  fields.Add("stats", _baseTurretStats).Child(".");
  fields.Add("projectileStats", _projectileStats).Child(".");
  // Optional, so ShowShot checks for null.
  fields.Add("muzzleFlash", _muzzleFlash).Child("Tube/MuzzleFlash").Optional();
}

void BarrelController::StaticInitialise() {
  _renderers = GameObject().FindAllBelow<SpriteRenderer>();
  _baseTurretStats->Initialise();
  // The wrapper starts with the base stats, so until Initialise puts in the boosted ones the boost
  // in FindDamagePerSWith is 1.
  _turretStats = std::make_unique<TurretStatsWrapper>(*_baseTurretStats);
  // Calls a virtual method that reads the turret stats, so it must come after them, and a subclass
  // must set whatever its override reads before it calls this method.
  _damageCapability = std::make_unique<DamageCapability>(FindDamagePerSWith({}), _baseTurretStats->attackCapabilities);
}

// Multiplies damage per salvo by the mean fire rate and the boost. With 10 damage, a variant
// factor of 1.5 and 2 barrels, a salvo does 30; at 0.5 salvos per second and a boost of 2, that
// makes 30 damage per second.
float BarrelController::FindDamagePerSWith(const StatVariant& variant) const {
  // In play, boosts from the cruiser and from local boosters raise the fire rate.
  const float boost = _turretStats->FireRatePerS() / _baseTurretStats->FireRatePerS();
  const float damagePerSalvo = _projectileStats->Damage() * variant.damage * NumOfBarrels();
  return damagePerSalvo * _baseTurretStats->MeanFireRateWith(variant) * boost;
}

void BarrelController::Initialise(const BarrelControllerArgs& args) {
  // Comes first, because SpawnerArgs and the ticks read the stored arguments.
  _args.emplace(args);
  // Must happen before OnInitialised, so that spawners are given the burst size from the boosted
  // stats.
  _turretStats->SetTurretStats(args.CruiserSpecificFactories.TurretStatsFactory().CreateBoostedTurretStats(
      *_baseTurretStats, args.LocalBoostProviders, args.GlobalFireRateBoostProviders));
  const bool isLaser = FiringDurationInS() > 0;
  if (isLaser) {
    _fireIntervalManager.emplace(*_baseTurretStats, FiringDurationInS());  // boosts don't shorten its pauses
  } else {
    _fireIntervalManager.emplace(*_turretStats);
  }
  // Ticks start only after the subclass has set up its spawners, since the first tick may already
  // fire.
  OnInitialised(args);
  Listen(args.Updater.Updated(), [this] { OnTick(); });
}

void BarrelController::ApplyVariantStats(const StatVariant& variant) {
  _baseTurretStats->ApplyVariantStats(variant);
  _projectileStats->ApplyVariantStats(variant);
  _baseTurretStats->Initialise();
  // Both stats already contain the variant, so an empty one is passed. Passing it again would
  // count it twice: a damage factor of 1.5 would act as 2.25.
  _damageCapability->SetDamagePerS(FindDamagePerSWith({}));
}

void BarrelController::CleanUp() {
  _target = nullptr;
  _baseTurretStats->Initialise();
  // The boosted stats are disposed of while the wrapper still holds them, and only then replaced
  // by the base stats.
  _turretStats->DisposeManagedState();
  _turretStats->SetTurretStats(*_baseTurretStats);
  StopListening();
}

// Usable only once Initialise has stored the arguments, so subclasses call it from OnInitialised.
ProjectileSpawnerArgs BarrelController::SpawnerArgs() const {
  return {_args->Parent, *_projectileStats, _turretStats->BurstSize(), _args->FactoryProvider, _args->EnemyCruiser};
}

void BarrelController::OnTick() {
  // Time advances first, so that ShouldFire already counts this tick.
  _fireIntervalManager->ProcessTimeInterval(_args->Updater.DeltaTime());
  // The barrel is adjusted on every tick, even between shots, so it keeps following its target
  // while it waits.
  if (!TryFire(AdjustTurretBarrel())) CeaseFire();
}

// Checks the minimum range only if one was given. With a minimum of 8 m, a target at 7.9 m fails
// and one at 8 m passes if it lies in front. The turret's maximum range isn't compared here; only
// the angle calculator can rule out a distance.
bool BarrelController::IsInRange(Vector2 source, Vector2 target, bool isSourceMirrored) const {
  if (_args->MinRangeInM) {
    const bool isTooNear = Distance(source, target) < *_args->MinRangeInM;
    if (isTooNear || !IsFacingTarget(target, source, isSourceMirrored)) return false;
  }
  return _args->AngleCalculator.CanFlyTo(source, target, isSourceMirrored);
}

// Works out the aim without turning the barrel or changing any state.
BarrelController::Aim BarrelController::FindAim(const ITarget& target) const {
  constexpr float toleranceInDegrees = 1;
  const Vector2 source = ProjectileSpawnerPosition();
  const Vector2 point = _args->AttackablePositionFinder.FindClosestAttackablePosition(source, target);
  const bool isMirrored = IsSourceMirrored();
  Aim aim;  // canHit stays false until the end of this function
  aim.predictedPosition = _args->TargetPositionPredictor.PredictTargetPosition(
      source, point, target, _projectileStats->MaxVelocityInMPerS(), ToRadians(BarrelAngleInDegrees()));
  // Tests where the target is expected to be when the shot arrives, which may be in range even if
  // its present position isn't, or the reverse.
  aim.isInRange = IsInRange(source, aim.predictedPosition, isMirrored);
  // The angles aren't set yet, so callers must look at isInRange before they use them.
  if (!aim.isInRange) return aim;

  aim.desiredAngle = _args->AngleCalculator.FindDesiredAngle(source, aim.predictedPosition, isMirrored);
  aim.limitedAngle = _args->AngleLimiter.LimitAngle(aim.desiredAngle);
  // If the limit is 90 degrees, a desired angle of 120 is 30 off and can't be reached, while 90.5
  // is within the tolerance.
  const bool canTurnThere = std::abs(aim.limitedAngle - aim.desiredAngle) < toleranceInDegrees;
  if (!canTurnThere) return aim;
  // A shot at a shielded building must hit the shield, or something else on its way.
  const bool isShielded = target.IsBuildingImmune();
  aim.canHit = !isShielded || WouldHitTarget(aim.desiredAngle);
  return aim;
}

// The barrel turns as far as its limits allow, but is only on target if it reaches the desired angle.
BarrelController::Adjustment BarrelController::AdjustTurretBarrel() {
  // Without a live target the result is not on target, and the time out of reach stays as it was.
  if (!_target || _target->IsDestroyed()) return {};
  const Aim aim = FindAim(*_target);
  // Depends on whether the target can be hit at all, so a barrel that is still turning towards a
  // reachable target counts as in reach. The barrel wrapper reads this time to decide when to look
  // for a substitute.
  _timeOutOfReachInS = aim.canHit ? 0 : _timeOutOfReachInS + _args->Updater.DeltaTime();
  if (!aim.isInRange) return {};
  _args->RotationMovementController.AdjustRotation(aim.limitedAngle);
  // Compares with the desired angle and not the limited one. Otherwise a barrel stopped at its
  // limit would fire past the target.
  if (!_args->RotationMovementController.IsOnTarget(aim.desiredAngle)) return {};
  return {true, aim.limitedAngle, aim.predictedPosition};
}

bool BarrelController::TryFire(const Adjustment& adjustment) {
  if (!_fireIntervalManager->ShouldFire()) return false;
  // Once a burst has begun, it goes on even if the barrel has lost its aim. Without a target it
  // goes on only for barrels that allow this.
  const bool continuesBurst = _turretStats->IsInBurst() && (_target || CanFireWithoutTarget());
  if (!adjustment.isOnTarget && !continuesBurst) return false;

  const float angle = FindShotAngle(adjustment, continuesBurst);
  if (DelayInS() > 0) {
    // The angle is fixed now, so a delayed shot doesn't follow later movements of the barrel.
    GetScene().Defer(*this, DelayInS(), [this, angle] { FireNow(angle); });
  } else {
    FireNow(angle);
  }
  // The interval starts when the shot is decided on, so a delay doesn't lengthen the time between
  // shots.
  _fireIntervalManager->OnFired();
  return true;
}

// The later shots of a burst fly where the barrel points, even if that is no longer on target.
float BarrelController::FindShotAngle(const Adjustment& adjustment, bool continuesBurst) const {
  const float barrelAngle = BarrelAngleInDegrees();
  // There may be no predicted position in this case, so the accuracy adjuster has nothing to work
  // with and is skipped.
  if (!adjustment.isOnTarget) return barrelAngle;
  const float aimedAngle = continuesBurst ? barrelAngle : adjustment.angleInDegrees;
  return _args->AccuracyAdjuster.FindAngleInDegrees(aimedAngle, ProjectileSpawnerPosition(),
                                                    adjustment.predictedPosition, IsSourceMirrored());
}

void BarrelController::FireNow(float angleInDegrees) {
  Fire(angleInDegrees);
  ShowShot();
}

void BarrelController::ShowShot() {
  if (_args->BarrelFiringAnimation) _args->BarrelFiringAnimation->Play();
  if (_muzzleFlash) _muzzleFlash->Play();
}

// Never returns an empty list, so callers may take the first element. Also makes the object of the
// middle spawner the barrel's muzzle.
template <class TSpawner>
std::vector<TSpawner*> BarrelController::FindSpawners() {
  std::vector<TSpawner*> spawners = GameObject().FindAllBelow<TSpawner>();
  if (spawners.empty()) throw std::runtime_error(GameObject().name + " has no spawner or emitter to fire with");
  _muzzle = &Middle(spawners)->GameObject();
  return spawners;
}

void ShellTurretBarrelController::StaticInitialise() {
  _shellSpawners = FindSpawners<ShellSpawner>();
  BarrelController::StaticInitialise();
}
void ShellTurretBarrelController::OnInitialised(const BarrelControllerArgs& args) {
  for (ShellSpawner* spawner : _shellSpawners) spawner->Initialise(SpawnerArgs(), args.FiringSound, &args.TargetFilter);
}
void ShellTurretBarrelController::Fire(float angleInDegrees) {
  // Each spawner fires in the same call, so one shot of this barrel is a salvo of as many shells
  // as it has spawners.
  for (ShellSpawner* spawner : _shellSpawners) spawner->SpawnShell(angleInDegrees, IsSourceMirrored());
}

void DeferredTurretBarrelController::AddFields(Fields& fields) {
  ShellTurretBarrelController::AddFields(fields);
  // With a delay of 0 a shot leaves at once instead of being deferred.
  fields.Add("delayInS", delayInS).Within(0, 10);
}

void MissileBarrelController::StaticInitialise() {
  _missileSpawners = FindSpawners<MissileSpawner>();
  BarrelController::StaticInitialise();
}
void MissileBarrelController::OnInitialised(const BarrelControllerArgs& args) {
  for (MissileSpawner* spawner : _missileSpawners) spawner->Initialise(SpawnerArgs(), args.FiringSound);
}
void MissileBarrelController::Fire(float angleInDegrees) {
  MissileSpawner& spawner = *_missileSpawners[_next];
  // The launchers take turns: with three of them the order is 0, 1, 2, 0. The turn moves on even
  // if there is no target and no missile leaves.
  _next = (_next + 1) % _missileSpawners.size();
  if (CurrentTarget()) spawner.SpawnMissile(angleInDegrees, IsSourceMirrored(), *CurrentTarget(), Args().TargetFilter);
}

void SamSiteBarrelController::StaticInitialise() {
  _missileSpawner = FindSpawners<MissileSpawner>().front();
  BarrelController::StaticInitialise();
}
void SamSiteBarrelController::OnInitialised(const BarrelControllerArgs& args) {
  _missileSpawner->Initialise(SpawnerArgs(), args.FiringSound);
}
// Needs the filter that SamSiteBarrelWrapper creates; with any other type the cast throws
// std::bad_cast.
void SamSiteBarrelController::Fire(float angleInDegrees) {
  if (!CurrentTarget()) return;
  // The wrapper provides a filter that accepts a single target.
  dynamic_cast<IExactMatchTargetFilter&>(Args().TargetFilter).SetTarget(CurrentTarget());
  // The missile gets the filter that has just been set to its target, so the order of these two
  // calls matters.
  _missileSpawner->SpawnMissile(angleInDegrees, IsSourceMirrored(), *CurrentTarget(), Args().TargetFilter);
}

void SmartMissileBarrelController::StaticInitialise() {
  _smartMissileSpawner = FindSpawners<SmartMissileSpawner>().front();
  BarrelController::StaticInitialise();
}
void SmartMissileBarrelController::OnInitialised(const BarrelControllerArgs& args) {
  // Throws std::bad_cast if the projectile's stats aren't those of a smart projectile.
  const auto& stats = dynamic_cast<const ISmartProjectileStats&>(GetProjectileStats());
  // The missile gets its own filter, built from what the projectile can attack and not from what
  // the turret can.
  _filter =
      &args.FactoryProvider.Targets().CreateTargetFilter(args.EnemyCruiser.GetFaction(), stats.AttackCapabilities());
  _smartMissileSpawner->Initialise(SpawnerArgs(), args.FiringSound);
}
// Ignores the aimed angle and the current target: the missile starts straight up and is given only
// the filter.
void SmartMissileBarrelController::Fire(float) {
  constexpr float upwards = 90;
  _smartMissileSpawner->SpawnMissile(upwards, IsSourceMirrored(), *_filter);
}

void LaserBarrelController::StaticInitialise() {
  _laserEmitter = FindSpawners<LaserEmitter>().front();
  // Must be set before the base method runs, because that calls FindDamagePerSWith, which reads
  // these stats.
  _laserStats = &GameObject().Get<LaserTurretStats>();
  BarrelController::StaticInitialise();
}
void LaserBarrelController::OnInitialised(const BarrelControllerArgs& args) {
  _laserEmitter->Initialise(args.TargetFilter, _laserStats->damagePerS, args.Parent);
  if (LaserCooldownEffect* const effect = GameObject().FindBelow<LaserCooldownEffect>())
    effect->Initialise(*_laserEmitter);
}
void LaserBarrelController::Fire(float angleInDegrees) { _laserEmitter->FireBeam(angleInDegrees, IsSourceMirrored()); }
// Returns the beam's damage multiplied by the fraction of the time in which the laser fires.
float LaserBarrelController::FindDamagePerSWith(const StatVariant& variant) const {
  const float duration = _laserStats->laserDurationInS + variant.laser_duration;
  // The factor applies before the flat bonus: 30 damage per second with a factor of 1.5 and a
  // bonus of 5 makes 50.
  const float damagePerS = _laserStats->damagePerS * variant.damage + variant.damagePerS;
  // The inverse of the mean fire rate is the pause between beams. A beam of 2 s with 30 damage per
  // second and a rate of 0.5 pauses for 2 s, so it averages 2 * 30 / (2 + 2) = 15.
  return duration * damagePerS / (duration + 1 / _laserStats->MeanFireRateWith(variant));
}
void LaserBarrelController::CleanUp() {
  // Stops the ticks first, so that none can fire the emitter once it is disposed of.
  BarrelController::CleanUp();
  _laserEmitter->DisposeManagedState();
}

void LightningBarrelController::StaticInitialise() {
  _lightningEmitter = FindSpawners<LightningEmitter>().front();
  BarrelController::StaticInitialise();
}
void LightningBarrelController::OnInitialised(const BarrelControllerArgs& args) {
  // The emitter gets the damage at this moment, so a variant must have been applied to the
  // projectile stats before Initialise to count here.
  _lightningEmitter->Initialise(args.TargetFilter, GetProjectileStats().Damage(), args.Parent);
}
void LightningBarrelController::Fire(float angleInDegrees) {
  _lightningEmitter->FireBeam(angleInDegrees, IsSourceMirrored());
}
void LightningBarrelController::CleanUp() {
  // As with the laser, the ticks must stop before the emitter goes.
  BarrelController::CleanUp();
  _lightningEmitter->DisposeManagedState();
}

}  // namespace warfleet::battle
