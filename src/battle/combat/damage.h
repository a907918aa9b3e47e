// Damage stats, and area damage.
#pragma once

#include "battle/combat/i_projectiles.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

struct DamageStats final : public IDamageStats {
  DamageStats(float damage, float damageRadiusInM, float secondaryDamage = 0, float secondaryRadiusInM = 0)
      : _damage(damage),
        _damageRadiusInM(damageRadiusInM),
        _secondaryDamage(secondaryDamage),
        _secondaryRadiusInM(secondaryRadiusInM) {}
  float Damage() const override { return _damage; }
  float DamageRadiusInM() const override { return _damageRadiusInM; }
  float SecondaryDamage() const override { return _secondaryDamage; }
  float SecondaryRadiusInM() const override { return _secondaryRadiusInM; }

 private:
  const float _damage, _damageRadiusInM, _secondaryDamage, _secondaryRadiusInM;
};

// Damages the targets of both sides that match the filter: with Damage() within DamageRadiusInM(), and with
// SecondaryDamage() within SecondaryRadiusInM(). Usually, each target is damaged once. With countsAllHits, a target is
// damaged once for each of its colliders within each radius.
void ApplyAreaOfEffectDamage(Physics& physics, const IDamageStats& stats, Vector2 collisionPoint, ITarget* damageSource,
                             const ITargetFilter* filter = nullptr, bool countsAllHits = false);

}  // namespace warfleet::battle
