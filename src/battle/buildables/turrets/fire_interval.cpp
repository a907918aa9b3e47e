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
  if (_elapsedTimeInS < (isFiring ? _firingDurationInS : _waitingDuration.DurationInS())) return;
  _isWaiting = isFiring;
  _haveFired = false;
  _elapsedTimeInS = 0;
}

}  // namespace warfleet::battle
