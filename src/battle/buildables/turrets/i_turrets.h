// Turrets: their stats, their barrels, and the wrapper that combines barrels, targeting and aiming.
#pragma once

#include <vector>

#include "battle/buildables/i_boosts.h"
#include "battle/combat/i_projectiles.h"
#include "battle/combat/i_targeting.h"
#include "engine/base/task.h"

namespace warfleet {
class SpriteRenderer;
struct StatVariant;
}  // namespace warfleet

namespace warfleet::battle {

class IAnimation;
class IBuildable;

class IDamageCapability {
 public:
  virtual ~IDamageCapability() = default;
  virtual float DamagePerS() const = 0;
  virtual const std::vector<TargetType>& AttackCapabilities() const = 0;
};

// Supplies the pauses between shots in turn: short ones within a burst, long ones between bursts.
class IDurationProvider {
 public:
  virtual ~IDurationProvider() = default;
  virtual float DurationInS() const = 0;
  virtual void MoveToNextDuration() = 0;
};

class IBasicTurretStats : public virtual IDurationProvider {
 public:
  virtual float FireRatePerS() const = 0;
  virtual float RangeInM() const = 0;
  virtual float MinRangeInM() const = 0;
  virtual float MeanFireRatePerS() const = 0;
  virtual const std::vector<TargetType>& AttackCapabilities() const = 0;
};

class ITurretStats : public virtual IBasicTurretStats {
 public:
  virtual float Accuracy() const = 0;
  virtual float TurretRotateSpeedInDegrees() const = 0;
  virtual bool IsInBurst() const = 0;
  virtual int BurstSize() const = 0;
  virtual void DisposeManagedState() {}  // stops listening to boosts
};

class ITurretStatsFactory {
 public:
  virtual ~ITurretStatsFactory() = default;
  virtual ITurretStats& CreateBoostedTurretStats(ITurretStats& baseTurretStats, BoostProviders& localBoostProviders,
                                                 BoostProviders& globalFireRateBoostProviders) = 0;
};

// The weapon of a turret building, a ship or an aircraft.
class IBarrelWrapper : public virtual ITargetConsumer {
 public:
  virtual IDamageCapability& DamageCapability() const = 0;
  virtual float RangeInM() const = 0;
  virtual Vector2 Position() const = 0;
  virtual const std::vector<SpriteRenderer*>& Renderers() const = 0;
  virtual void StaticInitialise() = 0;
  virtual void Initialise(IBuildable& parent, IFactoryProvider& factoryProvider,
                          ICruiserSpecificFactories& cruiserSpecificFactories,
                          BoostProviders* localBoostProviders = nullptr,
                          BoostProviders* globalFireRateBoostProviders = nullptr,
                          IAnimation* barrelFiringAnimation = nullptr) = 0;
  // Call this before Initialise, because a variant can change the range in which Initialise looks for targets.
  virtual void ApplyVariantStats(const StatVariant& variant) = 0;
  virtual void DisposeManagedState() = 0;
};

}  // namespace warfleet::battle
