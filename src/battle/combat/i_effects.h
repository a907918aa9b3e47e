// What is only seen and heard: smoke, explosions, sinking ships, recoil.
#pragma once

#include "battle/buildables/i_target.h"
#include "core/pool.h"

namespace warfleet::battle {

// Shown where it is activated, then back in its pool.
class IExplosion : public IPoolable<Vector2> {};

// Damage smoke follows the health of its target, from its completion on.
class ISmokeInitialiser {
 public:
  virtual ~ISmokeInitialiser() = default;
  virtual void Initialise(IDamagable& parentDamagable, bool showSmokeWhenDestroyed) = 0;
};

class IParticleSystemGroup {
 public:
  virtual ~IParticleSystemGroup() = default;
  virtual void Play() = 0;
  virtual void Stop() = 0;
};

class IAnimation {
 public:
  virtual ~IAnimation() = default;
  virtual void Play() = 0;
};

}  // namespace warfleet::battle
