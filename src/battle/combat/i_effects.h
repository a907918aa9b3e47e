// Interfaces for purely cosmetic effects, such as explosions, damage smoke and recoil.
#pragma once

#include "battle/buildables/i_target.h"
#include "core/pool.h"

namespace warfleet::battle {

// Plays at the position passed to Activate, then returns to its pool.
class IExplosion : public IPoolable<Vector2> {};

// Shows damage smoke on a completed target. The smoke depends on the target's health.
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
