// When a barrel may fire.
#pragma once

#include "battle/buildables/turrets/i_turrets.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Fires once and waits, or fires for a while and waits: a laser. Time in which a barrel could fire and did not is not
// saved up.
class FireIntervalManager final {
 public:
  // Without a firing duration each shot is followed by a pause.
  explicit FireIntervalManager(IDurationProvider& waitingDuration, float firingDurationInS = 0)
      : _waitingDuration(waitingDuration), _firingDurationInS(firingDurationInS) {}

  bool ShouldFire() const { return !_isWaiting; }
  void OnFired();
  void ProcessTimeInterval(float deltaTime);  // once a tick, before a shot

 private:
  IDurationProvider& _waitingDuration;
  const float _firingDurationInS;
  bool _isWaiting = false;
  bool _haveFired = false;
  float _elapsedTimeInS = 0;
};

}  // namespace warfleet::battle
