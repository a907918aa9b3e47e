// Barrels: they turn towards where their target will be, and fire when they are there.
#pragma once

#include "battle/buildables/turrets/aiming.h"
#include "battle/buildables/turrets/fire_interval.h"
#include "battle/buildables/turrets/turret_stats.h"
#include "battle/combat/beams.h"
#include "battle/combat/projectile_stats.h"
#include "battle/combat/spawners.h"

namespace warfleet::battle {

class IUpdater;

// What a wrapper, or a unit that has no wrapper, gives each barrel.
struct BarrelControllerArgs {
  IUpdater& Updater;
  ITargetFilter& TargetFilter;
  ITargetPositionPredictor& TargetPositionPredictor;
  IAngleCalculator& AngleCalculator;
  const IAttackablePositionFinder& AttackablePositionFinder;
  IAccuracyAdjuster& AccuracyAdjuster;
  IRotationMovementController& RotationMovementController;
  std::optional<float> MinRangeInM;  // set: only targets ahead and at least so far away are valid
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
  bool Reaches(const ITarget& target) const { return FindAim(target).isInReach; }
  float TimeOutOfReachInS() const { return _timeOutOfReachInS; }  // since when its target is
  const ITurretStats& GetTurretStats() const { return *_turretStats; }
  const IProjectileStats& GetProjectileStats() const { return *_projectileStats; }
  IDamageCapability& GetDamageCapability() const { return *_damageCapability; }
  virtual float FindDamagePerSAs(const StatVariant& variant) const;  // which is not applied
  const std::vector<SpriteRenderer*>& Renderers() const { return _renderers; }
  bool IsSourceMirrored() const { return GameObject().IsMirrored(); }
  float BarrelAngleInDegrees() const { return GameObject().WorldTurn(); }
  Vector2 ProjectileSpawnerPosition() const { return _muzzle->WorldPosition(); }

  // What is seen of a shot, apart from the rule that causes it.
  void ShowShot();

 protected:
  virtual void OnInitialised(const BarrelControllerArgs& args) = 0;
  virtual void Fire(float angleInDegrees) = 0;
  virtual void CeaseFire() {}
  // A burst, once begun, is finished; others stop when there is nobody left.
  virtual bool CanFireWithoutTarget() const = 0;
  virtual int NumOfBarrels() const { return 1; }
  virtual float FiringDurationInS() const { return 0; }
  virtual float DelayInS() const { return 0; }  // between the order and the shot
  // Whom it can hurt, when it fires at this angle.
  virtual bool MeetsAnybody(float) const { return true; }
  // All of this kind that it fires with. It aims from the middle one.
  template <class TSpawner>
  std::vector<TSpawner*> FindSpawners();
  const BarrelControllerArgs& Args() const { return *_args; }
  ProjectileSpawnerArgs SpawnerArgs() const;

 private:
  struct Aim {
    Vector2 predictedPosition;
    float desiredAngle = 0, limitedAngle = 0;
    bool isInRange = false;  // neither too near, nor behind, nor too far to throw
    bool isInReach = false;  // and the barrel turns so far, and does not only meet whom shields cover
  };
  struct Adjustment {
    bool isOnTarget = false;
    float angleInDegrees = 0;
    Vector2 predictedPosition;
  };
  void OnTick();
  Aim FindAim(const ITarget& target) const;
  Adjustment AdjustTurretBarrel();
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

// As many shells at once as it has spawners.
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

// Fires a moment after its neighbours: a broadside rolls along the hull.
class DeferredTurretBarrelController : public ShellTurretBarrelController {
 public:
  void AddFields(Fields& fields) override;

 protected:
  float DelayInS() const override { return delayInS; }

 private:
  float delayInS = 0;
};
class BroadsidesTurretBarrelController final : public DeferredTurretBarrelController {};

// One tube after the other.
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

// Its missiles hit nobody but whom they were sent for.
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

// Straight up; the missile finds its way.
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
  float FindDamagePerSAs(const StatVariant& variant) const override;

 protected:
  void OnInitialised(const BarrelControllerArgs& args) override;
  void Fire(float angleInDegrees) override;
  void CeaseFire() override { _laserEmitter->StopLaser(); }
  bool CanFireWithoutTarget() const override { return false; }
  float FiringDurationInS() const override { return _laserStats->laserDurationInS; }
  bool MeetsAnybody(float angleInDegrees) const override {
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
