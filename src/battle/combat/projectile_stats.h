// Damage and flight stats of the projectiles that a barrel, an aircraft or a launcher fires.
#pragma once

#include "battle/combat/i_projectiles.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
// Declared without its members, because this header only refers to it. Code that reads a variant
// must include stat_variant.h.
struct StatVariant;
}

namespace warfleet::battle {

class ProjectileStats : public Component, public virtual IProjectileStats {
 public:
  void AddFields(Fields& fields) override;
  void ApplyVariantStats(const StatVariant& variant);  // only the first call has an effect

  float Damage() const override { return damage; }
  float DamageRadiusInM() const override { return damageRadiusInM; }
  // The flag decides, not the number: a secondaryDamage of 5 still counts as 0 while
  // hasSecondaryDamage is false.
  float SecondaryDamage() const override { return hasSecondaryDamage ? secondaryDamage : 0; }
  float SecondaryRadiusInM() const override { return hasSecondaryDamage ? secondaryRadiusInM : 0; }
  float MaxVelocityInMPerS() const override { return maxVelocityInMPerS; }
  float GravityScale() const override { return gravityScale; }
  bool HasAreaOfEffectDamage() const override { return hasAreaOfEffectDamage; }
  // Derived on each call, so a variant that raises the maximum speed also raises the launch speed.
  // A maximum of 20 with a multiplier of 0.5 gives 10.
  float InitialVelocityInMPerS() const override { return maxVelocityInMPerS * initialVelocityMultiplier; }

  float initialVelocityMultiplier = 1;
  float damage = 10;
  float maxVelocityInMPerS = 20;
  float gravityScale = 0;
  bool hasAreaOfEffectDamage = false;
  float damageRadiusInM = 0;
  bool hasSecondaryDamage = false;
  float secondaryDamage = 0;
  float secondaryRadiusInM = 0;

 protected:
  // Reached through ApplyVariantStats, which guards against a second change. An override must call
  // the base version, or the shared stats keep their old values.
  virtual void Change(const StatVariant& variant);

 private:
  // Nothing resets this, so an object that has taken one variant cannot switch to another.
  bool _isAppliedVariant = false;
};

class CruisingProjectileStats : public ProjectileStats, public virtual ICruisingProjectileStats {
 public:
  void AddFields(Fields& fields) override;
  float CruisingAltitudeInM() const override { return cruisingAltitudeInM; }
  bool IsAccurate() const override { return isAccurate; }
  float cruisingAltitudeInM = 20;  // y coordinate in the world
  bool isAccurate = true;

 protected:
  void Change(const StatVariant& variant) override;
};

class NukeProjectileStats final : public CruisingProjectileStats, public virtual INukeStats {
 public:
  // A nuke starts from rest, whatever its initialVelocityMultiplier says; its steering then brings
  // it up to speed.
  Vector2 InitialVelocity() const override { return {}; }
};

class SmartProjectileStats final : public ProjectileStats, public virtual ISmartProjectileStats {
 public:
  void AddFields(Fields& fields) override;
  float DetectionRangeM() const override { return detectionRangeM; }
  const std::vector<TargetType>& AttackCapabilities() const override { return attackCapabilities; }
  // The limit is inclusive in SmartMissileController::FindTargetInRange: with the default, a
  // target exactly 20 m away is in range.
  float detectionRangeM = 20;
  std::vector<TargetType> attackCapabilities;

 protected:
  void Change(const StatVariant& variant) override;
};

}  // namespace warfleet::battle
