#include "battle/combat/projectile_stats.h"

#include "battle/buildables/stat_variant.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<ProjectileStats, CruisingProjectileStats, NukeProjectileStats, SmartProjectileStats>
    registered;

void ProjectileStats::AddFields(Fields& fields) {
  fields.Add("initialVelocityMultiplier", initialVelocityMultiplier).Within(0, 10);
  fields.Add("damage", damage).Within(0, 1e6);
  fields.Add("maxVelocityInMPerS", maxVelocityInMPerS).Within(0.1, 1000);
  fields.Add("gravityScale", gravityScale).Within(0, 10);
  fields.Add("hasAreaOfEffectDamage", hasAreaOfEffectDamage);
  fields.Add("damageRadiusInM", damageRadiusInM).Within(0, 200);
  fields.Add("hasSecondaryDamage", hasSecondaryDamage);
  fields.Add("secondaryDamage", secondaryDamage).Within(0, 1e6);
  fields.Add("secondaryRadiusInM", secondaryRadiusInM).Within(0, 200);
}

void ProjectileStats::ApplyVariantStats(const StatVariant& variant) {
  if (_isAppliedVariant) return;
  _isAppliedVariant = true;
  Change(variant);
}

void ProjectileStats::Change(const StatVariant& variant) {
  constexpr float lowest = 0.1f;
  const auto above0 = [](float value) { return value <= 0 ? lowest : value; };
  initialVelocityMultiplier = above0(initialVelocityMultiplier + variant.initial_velocity_multiplier);
  damage = above0(damage * variant.damage);
  maxVelocityInMPerS = above0(maxVelocityInMPerS + variant.max_velocity);
  gravityScale = std::max(0.0f, gravityScale + variant.gravity_scale);
  if (gravityScale > 0)
    maxVelocityInMPerS *= std::sqrt(variant.range);  // a falling projectile needs more speed to fly farther
  damageRadiusInM = above0(damageRadiusInM + variant.damage_radius);
}

void CruisingProjectileStats::AddFields(Fields& fields) {
  ProjectileStats::AddFields(fields);
  fields.Add("cruisingAltitudeInM", cruisingAltitudeInM).Within(0, 200);
  fields.Add("isAccurate", isAccurate);
}

void CruisingProjectileStats::Change(const StatVariant& variant) {
  ProjectileStats::Change(variant);
  cruisingAltitudeInM += variant.cruising_altitude;
}

void SmartProjectileStats::AddFields(Fields& fields) {
  ProjectileStats::AddFields(fields);
  fields.Add("detectionRangeM", detectionRangeM).Within(0, 200);
  fields.Add("attackCapabilities", attackCapabilities);
}

void SmartProjectileStats::Change(const StatVariant& variant) {
  ProjectileStats::Change(variant);
  detectionRangeM += variant.detection_range;
}

}  // namespace warfleet::battle
