// Barrels turn towards where their target will be, and fire once they point there.
#pragma once

#include "battle/buildables/turrets/aiming.h"
#include "battle/buildables/turrets/fire_interval.h"
#include "battle/buildables/turrets/turret_stats.h"
#include "battle/combat/beams.h"
#include "battle/combat/projectile_stats.h"
#include "battle/combat/spawners.h"

namespace warfleet::battle {

class IUpdater;

// Passed to each barrel by its wrapper, or by its unit if it has no wrapper.
struct BarrelControllerArgs {
  IUpdater& Updater;
  ITargetFilter& TargetFilter;
  ITargetPositionPredictor& TargetPositionPredictor;
  IAngleCalculator& AngleCalculator;
  const IAttackablePositionFinder& AttackablePositionFinder;
  IAccuracyAdjuster& AccuracyAdjuster;
  IRotationMovementController& RotationMovementController;
  std::optional<float> MinRangeInM;  // if set, targets must be ahead and at least this far away
  battle::AngleLimiter AngleLimiter;
  IFactoryProvider& FactoryProvider;
  ICruiserSpecificFactories& CruiserSpecificFactories;
  ITarget& Parent;
  BoostProviders& LocalBoostProviders;
  BoostProviders& GlobalFireRateBoostProviders;
  ICruiser& EnemyCruiser;
  const AudioClip* FiringSound = nullptr;
  IAnimation* BarrelFiringAnimation = nullptr;
};

class BarrelController : public Component, public virtual ITargetConsumer {
 public:
  void AddFields(Fields& fields) override;
  virtual void StaticInitialise();
  void Initialise(const BarrelControllerArgs& args);
  void ApplyVariantStats(const StatVariant& variant);
  virtual void CleanUp();

  void SetTarget(ITarget* target) override {
    _target = target;
    _timeOutOfReachInS = 0;
  }
  ITarget* CurrentTarget() const { return _target; }
  bool CanHit(const ITarget& target) const { return FindAim(target).canHit; }
  float TimeOutOfReachInS() const { return _timeOutOfReachInS; }  // how long the current target has been out of reach
  const ITurretStats& GetTurretStats() const { return *_turretStats; }
  const IProjectileStats& GetProjectileStats() const { return *_projectileStats; }
  IDamageCapability& GetDamageCapability() const { return *_damageCapability; }
  virtual float FindDamagePerSWith(const StatVariant& variant) const;  // only calculates; doesn't apply the variant
  const std::vector<SpriteRenderer*>& Renderers() const { return _renderers; }
  bool IsSourceMirrored() const { return GameObject().IsMirrored(); }
  float BarrelAngleInDegrees() const { return GameObject().WorldRotation(); }
  Vector2 ProjectileSpawnerPosition() const { return _muzzle->WorldPosition(); }

  // Plays the animation and the muzzle flash of a shot. Separate from Fire, because a guest only shows shots.
  void ShowShot();

 protected:
  virtual void OnInitialised(const BarrelControllerArgs& args) = 0;
  virtual void Fire(float angleInDegrees) = 0;
  virtual void CeaseFire() {}
  // Returns whether the barrel finishes a burst after its target is gone.
  virtual bool CanFireWithoutTarget() const = 0;
  virtual int NumOfBarrels() const { return 1; }
  virtual float FiringDurationInS() const { return 0; }
  virtual float DelayInS() const { return 0; }  // between the decision to fire and the shot
  // Returns whether a shot at this angle would hit anything that it can damage.
  virtual bool WouldHitTarget(float) const { return true; }
  // Finds all spawners of this type. The barrel aims from the middle one.
  template <class TSpawner>
  std::vector<TSpawner*> FindSpawners();
  const BarrelControllerArgs& Args() const { return *_args; }
  ProjectileSpawnerArgs SpawnerArgs() const;

 private:
  struct Aim {
    Vector2 predictedPosition;
    float desiredAngle = 0, limitedAngle = 0;
    bool isInRange = false;
    bool canHit = false;  // true if isInRange, the barrel can turn to desiredAngle, and the shot would do damage
  };
  struct Adjustment {
    bool isOnTarget = false;
    float angleInDegrees = 0;
    Vector2 predictedPosition;
  };
  void OnTick();
  // Returns whether the target is ahead, neither too close nor too far for the projectile.
  bool IsInRange(Vector2 source, Vector2 target, bool isSourceMirrored) const;
  Aim FindAim(const ITarget& target) const;
  Adjustment AdjustTurretBarrel();
  float FindShotAngle(const Adjustment& adjustment, bool continuesBurst) const;
  bool TryFire(const Adjustment& adjustment);
  void FireNow(float angleInDegrees);

  TurretStats* _baseTurretStats = nullptr;
  ProjectileStats* _projectileStats = nullptr;
  ParticleSystemGroup* _muzzleFlash = nullptr;
  std::unique_ptr<TurretStatsWrapper> _turretStats;
  std::optional<FireIntervalManager> _fireIntervalManager;
  std::unique_ptr<DamageCapability> _damageCapability;
  std::vector<SpriteRenderer*> _renderers;
  const SceneObject* _muzzle = nullptr;
  std::optional<BarrelControllerArgs> _args;
  ITarget* _target = nullptr;
  float _timeOutOfReachInS = 0;
};

// Fires one shell from each of its spawners at the same time.
class ShellTurretBarrelController : public BarrelController {
 public:
  void StaticInitialise() override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  bool CanFireWithoutTarget() const override { return true; }
  int NumOfBarrels() const override { return static_cast<int>(_shellSpawners.size()); }

 private:
  std::vector<ShellSpawner*> _shellSpawners;
};

// Fires a moment after its neighbours, so that a broadside rolls along the hull.
class DeferredTurretBarrelController : public ShellTurretBarrelController {
 public:
  void AddFields(Fields& fields) override;

 protected:
  float DelayInS() const override { return delayInS; }

 private:
  float delayInS = 0;
};
class BroadsidesTurretBarrelController final : public DeferredTurretBarrelController {};

// Fires its tubes one after the other.
class MissileBarrelController : public BarrelController {
 public:
  void StaticInitialise() override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  bool CanFireWithoutTarget() const override { return false; }

 private:
  std::vector<MissileSpawner*> _missileSpawners;
  size_t _next = 0;
};
class RocketBarrelController final : public MissileBarrelController {};

// Its missiles only hit the target that they were fired at.
class SamSiteBarrelController final : public BarrelController {
 public:
  void StaticInitialise() override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  bool CanFireWithoutTarget() const override { return false; }

 private:
  MissileSpawner* _missileSpawner = nullptr;
};

// Fires straight up; the missile finds a target by itself.
class SmartMissileBarrelController final : public BarrelController {
 public:
  void StaticInitialise() override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  bool CanFireWithoutTarget() const override { return true; }

 private:
  SmartMissileSpawner* _smartMissileSpawner = nullptr;
  ITargetFilter* _filter = nullptr;
};

class LaserBarrelController final : public BarrelController {
 public:
  void StaticInitialise() override;
  void CleanUp() override;
  float FindDamagePerSWith(const StatVariant& variant) const override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  void CeaseFire() override { _laserEmitter->StopLaser(); }
  bool CanFireWithoutTarget() const override { return false; }
  float FiringDurationInS() const override { return _laserStats->laserDurationInS; }
  bool WouldHitTarget(float angleInDegrees) const override {
    return _laserEmitter->FindCollision(angleInDegrees, IsSourceMirrored()).has_value();
  }

 private:
  LaserEmitter* _laserEmitter = nullptr;
  LaserTurretStats* _laserStats = nullptr;
};

class LightningBarrelController final : public BarrelController {
 public:
  void StaticInitialise() override;
  void CleanUp() override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  bool CanFireWithoutTarget() const override { return false; }

 private:
  LightningEmitter* _lightningEmitter = nullptr;
};

}  // namespace warfleet::battle
