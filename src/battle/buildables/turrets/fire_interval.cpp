#include "battle/buildables/turrets/fire_interval.h"

namespace warfleet::battle {

void FireIntervalManager::OnFired() {
  _haveFired = true;
  if (_firingDurationInS > 0) return;
  _waitingDuration.MoveToNextDuration();
  _isWaiting = true;
  _elapsedTimeInS = 0;
}

void FireIntervalManager::ProcessTimeInterval(float deltaTime) {
  const bool isFiring = !_isWaiting && _firingDurationInS > 0 && _haveFired;
  if (!_isWaiting && !isFiring) return;
  _elapsedTimeInS += deltaTime;
  const float durationInS = isFiring ? _firingDurationInS : _waitingDuration.DurationInS();
  if (_elapsedTimeInS < durationInS) return;

  _isWaiting = isFiring;  // each burst is followed by a pause
  _haveFired = false;
  _elapsedTimeInS = 0;
}

}  // namespace warfleet::battle
