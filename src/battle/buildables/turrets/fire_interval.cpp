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
  const bool isReady = !_isWaiting && !(_haveFired && _firingDurationInS > 0);
  if (isReady) return;
  _elapsedTimeInS += deltaTime;
  const float durationInS = _isWaiting ? _waitingDuration.DurationInS() : _firingDurationInS;
  if (_elapsedTimeInS < durationInS) return;

  _isWaiting = !_isWaiting;  // a laser pauses after firing, and every barrel is ready after its pause
  _haveFired = false;
  _elapsedTimeInS = 0;
}

}  // namespace warfleet::battle
