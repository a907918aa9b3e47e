// Barrel wrappers. Each is one weapon, whose barrels share their targets and their aiming.
#pragma once

#include "battle/buildables/turrets/barrels.h"

namespace warfleet::battle {

// Declares the base weapon and the kinds built on it, which differ mainly in the virtual methods
// that Initialise calls. The base fires straight at the present position of its target, without
// spread and within the Facing limits. Subclasses replace single parts of this: the prediction of
// movement, the angle limits, the arc, the target filter or the way the barrel turns. Data flows
// from the barrels up, as damage and range, and from the target processor down, as the target to
// aim at.
class TargetProcessorWrapper;

// Call StaticInitialise, then Initialise, and DisposeManagedState at the end. The barrels, the
// renderers and the processor are plain pointers to objects that live elsewhere; only the damage
// capability is owned here.
class BarrelWrapper : public Component, public virtual IBarrelWrapper {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise() override;
  void Initialise(IBuildable& parent, IFactoryProvider& factoryProvider,
                  ICruiserSpecificFactories& cruiserSpecificFactories, BoostProviders* localBoostProviders,
                  BoostProviders* globalFireRateBoostProviders, IAnimation* barrelFiringAnimation) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  void SetTarget(ITarget* target) override;
  void SimulateStep(float deltaTime) override;
  void DisposeManagedState() override;

  // Valid only after StaticInitialise, which creates the object.
  IDamageCapability& DamageCapability() const override { return *_damageCapability; }
  float RangeInM() const override { return _rangeInM; }
  Vector2 Position() const override { return GameObject().WorldPosition(); }
  const std::vector<SpriteRenderer*>& Renderers() const override { return _renderers; }

 protected:
  // Initialise calls this and CreateAngleCalculator once for the whole wrapper, but the methods
  // for the predictor, the rotation and the accuracy once for each barrel.
  virtual ITargetFilter& CreateTargetFilter(TargetFactoriesProvider& factory, Faction enemyFaction);
  virtual ITargetPositionPredictor& CreateTargetPositionPredictor(ITargetPositionPredictorFactory& factory);
  virtual IAngleCalculator& CreateAngleCalculator(const IProjectileStats& projectileStats);
  virtual IRotationMovementController& CreateRotationMovementController(BarrelController& barrel,
                                                                        IMovementControllerFactory& factory);
  virtual IAccuracyAdjuster& CreateAccuracyAdjuster(IAngleCalculator& angleCalculator, BarrelController& barrel,
                                                    Random& random);
  // Empty means that the barrels check neither for targets that are too near nor for targets
  // behind them.
  virtual std::optional<float> MinRangeToValidate() const { return {}; }
  // Facing allows from 30 degrees below forward to straight up.
  virtual AngleLimiter CreateAngleLimiter() const { return AngleLimiter::Facing(); }
  const std::vector<BarrelController*>& Barrels() const { return _barrels; }
  float MinRangeInM() const { return _minRangeInM; }

 private:
  void UpdateDamageAndRange();
  void StartTargeting(ITarget& parent, TargetFactoriesProvider& targets, ICruiserSpecificFactories& factories);
  const IAttackablePositionFinder& ChoosePositionFinder() const;
  IAnimation* FindFiringAnimation(const BarrelController& barrel) const;
  void AimAt(ITarget* target);
  // Also true when the barrels have forgotten a substitute and aim at nothing while a best target
  // exists.
  bool HasSubstitute() const { return _barrels.front()->CurrentTarget() != _bestTarget; }
  void SwitchToReachableTarget();
  void AimAtSubstitute(ITarget& substitute);

  const AudioClip* firingSound = nullptr;
  // Never empty once StaticInitialise has succeeded.
  std::vector<BarrelController*> _barrels;
  std::vector<SpriteRenderer*> _renderers;
  std::unique_ptr<battle::DamageCapability> _damageCapability;
  float _rangeInM = 0;
  // The largest minimum range among the barrels, so nearer targets are too near for at least one
  // of them.
  float _minRangeInM = 0;
  TargetProcessorWrapper* _targetProcessorWrapper = nullptr;
  // Null before Initialise and after DisposeManagedState.
  ITargetProcessor* _targetProcessor = nullptr;
  ITarget* _bestTarget = nullptr;  // may be out of reach; the barrels then aim at a substitute
  // Active only while the barrels aim at a substitute; the second one is for units only.
  Subscription _substituteDestroyed, _substituteDeactivated;
  float _timeSinceSearchInS = 0;
};

// Keeps all the defaults of the base.
class DirectFireBarrelWrapper : public BarrelWrapper {};

// Aims at where a moving target will be.
class LeadingDirectFireBarrelWrapper : public BarrelWrapper {
 protected:
  ITargetPositionPredictor& CreateTargetPositionPredictor(ITargetPositionPredictorFactory& factory) override;
};
// Covers 30 to 150 degrees, which is 60 degrees to either side of straight up, so it can't aim at
// targets level with it.
class AntiAirTurretBarrelWrapper final : public LeadingDirectFireBarrelWrapper {
 protected:
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::AntiAir(); }
};
// Reaches from 30 degrees below forward, over the top, to straight backward.
class CIWSBarrelWrapper final : public LeadingDirectFireBarrelWrapper {
 protected:
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::CIWS(); }
};
// Leads its targets and has no angle limits, but still has to turn its barrel.
class AircraftBarrelWrapper final : public LeadingDirectFireBarrelWrapper {
 protected:
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::Dummy(); }
};

// Has no angle limits, but unlike the invisible barrel it must turn before it fires.
class VuravedivBarrelWrapper final : public DirectFireBarrelWrapper {
 protected:
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::Dummy(); }
};

// Has no visible barrel, so it fires in any direction without turning first.
class InvisibleDirectFireBarrelWrapper final : public DirectFireBarrelWrapper {
 protected:
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::Dummy(); }
  IRotationMovementController& CreateRotationMovementController(BarrelController& barrel,
                                                                IMovementControllerFactory& factory) override;
};

class SamSiteBarrelWrapper final : public DirectFireBarrelWrapper {
 protected:
  // The limits apply to the launcher's aim and not to the flight of the missile.
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::AntiAir(); }
  ITargetFilter& CreateTargetFilter(TargetFactoriesProvider& factory, Faction enemyFaction) override;
};

// Lobs its shells: artillery in a flat arc, mortars in a steep one.
class GravityAffectedBarrelWrapper : public BarrelWrapper {
 public:
  void AddFields(Fields& fields) override;

 protected:
  IAngleCalculator& CreateAngleCalculator(const IProjectileStats& projectileStats) override;
  IAccuracyAdjuster& CreateAccuracyAdjuster(IAngleCalculator& angleCalculator, BarrelController& barrel,
                                            Random& random) override;
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::GravityAffected(); }

 private:
  // Must be set before Initialise. Mortars need it to be false for their steep arc, because their
  // wrapper doesn't choose the arc itself.
  bool useLowerArc = true;
};
class MortarFireBarrelWrapper final : public GravityAffectedBarrelWrapper {
 protected:
  ITargetPositionPredictor& CreateTargetPositionPredictor(ITargetPositionPredictorFactory& factory) override;
  // Having a value here turns on two checks in the barrel: targets nearer than this, and targets
  // behind it, count as out of range.
  std::optional<float> MinRangeToValidate() const override { return MinRangeInM(); }
};

// Turns its barrels to one fixed angle, whatever the target.
class StaticBarrelWrapper : public BarrelWrapper {
 protected:
  // Called once, during Initialise, so an override may use Barrels() but can't follow a target.
  virtual float DesiredAngleInDegrees() const = 0;
  IAngleCalculator& CreateAngleCalculator(const IProjectileStats& projectileStats) override;
  AngleLimiter CreateAngleLimiter() const override { return AngleLimiter::Dummy(); }
};
class MissileLauncherBarrelWrapper final : public StaticBarrelWrapper {
 protected:
  // Steep but not vertical, as 90 is straight up.
  float DesiredAngleInDegrees() const override { return 80; }
};
class RocketLauncherBarrelWrapper final : public StaticBarrelWrapper {
 protected:
  float DesiredAngleInDegrees() const override { return 60; }
};
class StationaryBarrelWrapper final : public StaticBarrelWrapper {
 protected:
  // Takes the angle at which the first barrel stands during Initialise, and uses it for all
  // barrels.
  float DesiredAngleInDegrees() const override { return Barrels().front()->BarrelAngleInDegrees(); }
  IRotationMovementController& CreateRotationMovementController(BarrelController& barrel,
                                                                IMovementControllerFactory& factory) override;
};

// Makes the barrels of the wrapper on the same object aim at the near end of wide targets.
class ClosestPositionFinderWrapper final : public Component {};

}  // namespace warfleet::battle
