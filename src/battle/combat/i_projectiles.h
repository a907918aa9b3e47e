// Interfaces for projectile stats, and the arguments that launch a projectile.
#pragma once

#include <vector>

#include "battle/buildables/i_target.h"

namespace warfleet {
class AudioClip;
}

namespace warfleet::battle {

class ICruiser;
class ITargetFilter;
class ProjectileSpawner;

class IDamageStats {
 public:
  virtual ~IDamageStats() = default;
  virtual float Damage() const = 0;
  virtual float DamageRadiusInM() const = 0;
  virtual float SecondaryDamage() const = 0;
  virtual float SecondaryRadiusInM() const = 0;
};

class IProjectileFlightStats {
 public:
  virtual ~IProjectileFlightStats() = default;
  virtual float MaxVelocityInMPerS() const = 0;
  virtual float GravityScale() const = 0;
};

class IProjectileStats : public virtual IDamageStats, public virtual IProjectileFlightStats {
 public:
  virtual bool HasAreaOfEffectDamage() const = 0;
  virtual float InitialVelocityInMPerS() const = 0;
};

class ICruisingProjectileStats : public virtual IProjectileStats {
 public:
  virtual float CruisingAltitudeInM() const = 0;
  virtual bool IsAccurate() const = 0;
};

class INukeStats : public virtual ICruisingProjectileStats {
 public:
  virtual Vector2 InitialVelocity() const = 0;
};

class ISmartProjectileStats : public virtual IProjectileStats {
 public:
  virtual float DetectionRangeM() const = 0;
  virtual const std::vector<TargetType>& AttackCapabilities() const = 0;
};

// Describes one shot. Only guided projectiles need a Target or an EnemyCruiser.
struct ProjectileActivationArgs {
  Vector2 Position;
  Vector2 InitialVelocityInMPerS;
  const IProjectileStats* ProjectileStats;
  ITargetFilter* TargetFilter;
  ITarget* Parent;
  const AudioClip* ImpactSound;
  ITarget* Target = nullptr;
  ICruiser* EnemyCruiser = nullptr;
  ProjectileSpawner* Spawner = nullptr;        // null for a nuke, which starts from its silo
  std::shared_ptr<const void> LifeOfParent{};  // set at launch; keeps TargetFilter valid in flight (see Unit::Life)
};

}  // namespace warfleet::battle
