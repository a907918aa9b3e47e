#include "battle/buildables/turrets/fire_interval.h"

namespace warfleet::battle {

void FireIntervalManager::OnFired() {
  const bool isLaser = _firingDurationInS > 0;  // a laser calls this in every tick while it fires
  if (isLaser) {
    _state = State::Firing;  // keeps the elapsed time
    return;
  }
  _waitingDuration.MoveToNextDuration();
  _state = State::Waiting;
  _elapsedTimeInS = 0;
}

void FireIntervalManager::ProcessTimeInterval(float deltaTime) {
  if (_state == State::Ready) return;
  _elapsedTimeInS += deltaTime;
  const bool isFiring = _state == State::Firing;
  const float durationInS = isFiring ? _firingDurationInS : _waitingDuration.DurationInS();
  if (_elapsedTimeInS < durationInS) return;

  _state = isFiring ? State::Waiting : State::Ready;
  _elapsedTimeInS = 0;
}

}  // namespace warfleet::battle
