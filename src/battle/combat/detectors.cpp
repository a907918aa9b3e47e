/*
 * Turns targets' movements into entered and exited events, in one of two ways. The trigger-based
 * detectors keep a list of targets inside, which collider events, a target's destruction and
 * switching off all update. The polling detector compares two lists on each call to Detect, and
 * leaves the distance rule to a calculator.
 */
#include "battle/combat/detectors.h"

#include "core/collections.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

static const RegisterComponents<TargetDetectorController, CircleTargetDetectorController> registered;

void TargetDetectorController::OnCreated() { GameObject().Get<Collider>().reportedLayers = Layer::Targets; }

void TargetDetectorController::OnTriggerEnter(Collider& other) {
  ITarget* const target = TargetOf(other);
  if (!target) return;
  // The subscription makes a target that is destroyed inside the trigger leave at once, without
  // waiting for its collider. It lives in the list entry and so ends with it.
  _inside.push_back({target, target->Destroyed().Subscribe([this, target] { Exit(*target); })});
  _targetEntered.Raise({*target});
}

void TargetDetectorController::OnTriggerExit(Collider& other) {
  if (ITarget* const target = TargetOf(other)) Exit(*target);
}

// Reports each exit only once, although a destroyed target exits again when its collider leaves the trigger.
void TargetDetectorController::Exit(ITarget& target) {
  const auto found =
      std::find_if(_inside.begin(), _inside.end(), [&](const Inside& inside) { return inside.target == &target; });
  if (found == _inside.end()) return;
  // The entry goes before the event is raised, so a handler already finds the list up to date.
  _inside.erase(found);
  _targetExited.Raise({target});
}

// A disabled trigger gets no exit events, so this reports that all targets inside have left. They enter again when the
// trigger is enabled.
void TargetDetectorController::OnSwitchedOff() {
  for (const Inside& inside : std::exchange(_inside, {})) _targetExited.Raise({*inside.target});
}

void CircleTargetDetectorController::Initialise(float radiusInM) {
  _radiusInM = radiusInM;
  _circleCollider = &GameObject().Get<CircleCollider>();
  // Stays off until StartDetecting has set the radius.
  _circleCollider->SetEnabled(false);
}

void CircleTargetDetectorController::StartDetecting() {
  // The collider scales with its object, but the range must not.
  const float scale = GameObject().ToWorld().Vector({1, 0}).Length();
  // With a range of 10 and an object scaled by 2, the radius becomes 5.
  _circleCollider->radius = _radiusInM / scale;
  _circleCollider->SetEnabled(true);
}

void ManualProximityTargetDetector::FindInRange(std::vector<ITarget*>& targets) const {
  const Vector2 position = _parent.WorldPosition();
  targets.clear();
  for (ITarget* target : _potentialTargets) {
    if (_rangeCalculator.IsInRange(position, *target, _detectionRange)) targets.push_back(target);
  }
}

void ManualProximityTargetDetector::Detect() {
  FindInRange(_newInRangeTargets);
  // Exits are collected first, because erasing from the current list while looping over it would
  // invalidate the loop.
  _exitedTargets.clear();
  for (ITarget* target : _currentInRangeTargets) {
    if (!Contains(_newInRangeTargets, target)) _exitedTargets.push_back(target);
  }

  for (ITarget* target : _exitedTargets) {
    std::erase(_currentInRangeTargets, target);
    _targetExited.Raise({*target});
  }
  for (ITarget* target : _newInRangeTargets) {
    if (Contains(_currentInRangeTargets, target)) continue;
    _currentInRangeTargets.push_back(target);
    _targetEntered.Raise({*target});
  }
}

bool BasicCalculator::IsInRange(Vector2 parentPosition, const ITarget& target, float rangeInM) const {
  return (target.Position() - parentPosition).SquaredLength() <= rangeInM * rangeInM;
}

bool SizeInclusiveCalculator::IsInRange(Vector2 parentPosition, const ITarget& target, float rangeInM) const {
  // At distance 11, a target 4 wide is within range 10, because 11 - 2 = 9.
  return rangeInM >= Distance(target.Position(), parentPosition) - target.Size().x / 2;
}

}  // namespace warfleet::battle
