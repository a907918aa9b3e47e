/*
 * Exposes projectile stats as named fields with allowed ranges, and adapts them to a variant.
 * ApplyVariantStats lets the first variant through to the virtual Change, which overwrites the
 * fields in place, so the fields must have their final values before that call. In both AddFields
 * and Change, the cruising and smart stats run the base version first and then handle their own
 * fields.
 */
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
  // A second pass would build on values that are already changed: damage 10 with a factor of 1.5
  // becomes 15, then 22.5.
  if (_isAppliedVariant) return;
  _isAppliedVariant = true;
  Change(variant);
}

// A variant's damage and range are factors; its other stats are added to the projectile's own.
void ProjectileStats::Change(const StatVariant& variant) {
  constexpr float fallback = 0.1f;
  // Keeps a large negative change from producing a zero or negative stat: a speed of 20 with -25
  // added gives -5, which becomes 0.1.
  const auto positiveOrFallback = [](float value) { return value > 0 ? value : fallback; };
  damage = positiveOrFallback(damage * variant.damage);
  damageRadiusInM = positiveOrFallback(damageRadiusInM + variant.damage_radius);
  initialVelocityMultiplier = positiveOrFallback(initialVelocityMultiplier + variant.initial_velocity_multiplier);
  maxVelocityInMPerS = positiveOrFallback(maxVelocityInMPerS + variant.max_velocity);
  // Zero is a valid result here, unlike above: it means that the projectile does not fall.
  gravityScale = std::max(0.0f, gravityScale + variant.gravity_scale);
  const bool isFalling = gravityScale > 0;
  // Must follow the two changes above, because it needs the final gravity and scales the final
  // speed. A range factor of 1.44 raises a speed of 20 to 24.
  if (isFalling) maxVelocityInMPerS *= std::sqrt(variant.range);  // the range grows with the square of the speed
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
