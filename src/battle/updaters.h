// Shared ticks, so that polling can be thinned out, tied to the physics step, or switched off as a whole.
#pragma once

#include "engine/event.h"

namespace warfleet::battle {

class IUpdater {
 public:
  virtual ~IUpdater() = default;
  virtual float DeltaTime() const = 0;  // game time that the tick covers
  virtual const Event<>& Updated() const = 0;
};

class ISwitchableUpdater : public virtual IUpdater {
 public:
  virtual bool Enabled() const = 0;
  virtual void SetEnabled(bool enabled) = 0;
};

class IUpdaterProvider {
 public:
  virtual ~IUpdaterProvider() = default;
  virtual IUpdater& PerFrameUpdater() const = 0;
  virtual IUpdater& PhysicsUpdater() const = 0;
  virtual ISwitchableUpdater& SwitchableUpdater() const = 0;
  virtual IUpdater& SlowUpdater() const = 0;      // every 0.1 s of game time
  virtual IUpdater& VerySlowUpdater() const = 0;  // every 0.2 s
  virtual IUpdater& BarrelControllerUpdater() const = 0;
};

}  // namespace warfleet::battle
