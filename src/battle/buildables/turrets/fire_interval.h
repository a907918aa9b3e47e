// Decides when a barrel may fire.
#pragma once

#include "battle/buildables/turrets/i_turrets.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Alternates between firing and waiting. Most barrels fire a single shot; lasers fire for a while. A barrel that
// waits for a target doesn't save up shots for later.
class FireIntervalManager final {
 public:
  // Without a firing duration, each shot is followed by a pause.
  explicit FireIntervalManager(IDurationProvider& waitingDuration, float firingDurationInS = 0)
      : _waitingDuration(waitingDuration), _firingDurationInS(firingDurationInS) {}

  bool ShouldFire() const { return _state != State::Waiting; }
  void OnFired();
  void ProcessTimeInterval(float deltaTime);  // call this once per tick, before firing

 private:
  enum class State { Ready, Firing, Waiting };  // only lasers are ever in the state Firing
  IDurationProvider& _waitingDuration;
  const float _firingDurationInS;
  State _state = State::Ready;
  float _elapsedTimeInS = 0;
};

}  // namespace warfleet::battle
