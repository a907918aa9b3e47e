// What a hit does: to one target, or to all within two radii.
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

// Everyone within the inner radius takes the full damage, those only within the outer one the lesser; each target once,
// whichever side it is on unless a filter says otherwise. If it adds up, both circles and all parts of a target count.
void ApplyAreaOfEffectDamage(Physics& physics, const IDamageStats& stats, Vector2 collisionPoint, ITarget* damageSource,
                             const ITargetFilter* filter = nullptr, bool addsUp = false);

}  // namespace warfleet::battle
