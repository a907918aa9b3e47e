// Detects targets: with trigger colliders, or by polling.
#pragma once

#include "battle/combat/target_chain.h"
#include "battle/updaters.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class CircleCollider;
}

namespace warfleet::battle {

// Reports targets that enter and leave the trigger collider on the same object.
class TargetDetectorController : public Component, public virtual ITargetDetector {
 public:
  void StartDetecting() override {}
  void OnCreated() override;
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerExit(Collider& other) override;
  void OnSwitchedOff() override;
  const Event<TargetEventArgs>& TargetEntered() const override { return _targetEntered; }
  const Event<TargetEventArgs>& TargetExited() const override { return _targetExited; }

 private:
  struct Inside {
    ITarget* target;
    Subscription destroyed;
  };
  void Exit(ITarget& target);
  std::vector<Inside> _inside;
  Event<TargetEventArgs> _targetEntered, _targetExited;
};

// Detects targets within a circle, whose radius is the shooter's maximum or minimum range.
class CircleTargetDetectorController final : public TargetDetectorController {
 public:
  void Initialise(float radiusInM);
  void StartDetecting() override;

 private:
  CircleCollider* _circleCollider = nullptr;
  float _radiusInM = 0;
};

// Checks a list of all possible targets on every tick. For long ranges, this is cheaper than a trigger collider.
class ManualProximityTargetDetector final : public ITargetDetector {
 public:
  ManualProximityTargetDetector(SceneObject& parent, const std::vector<ITarget*>& potentialTargets,
                                float detectionRange, IRangeCalculator& rangeCalculator)
      : _parent(parent),
        _potentialTargets(potentialTargets),
        _detectionRange(detectionRange),
        _rangeCalculator(rangeCalculator) {}
  void StartDetecting() override {}
  void Detect();
  const Event<TargetEventArgs>& TargetEntered() const override { return _targetEntered; }
  const Event<TargetEventArgs>& TargetExited() const override { return _targetExited; }

 private:
  void FindInRange(std::vector<ITarget*>& targets) const;
  SceneObject& _parent;
  const std::vector<ITarget*>& _potentialTargets;
  const float _detectionRange;
  IRangeCalculator& _rangeCalculator;
  // These are members so that polling doesn't allocate memory.
  std::vector<ITarget*> _currentInRangeTargets, _newInRangeTargets, _exitedTargets;
  Event<TargetEventArgs> _targetEntered, _targetExited;
};

class ManualDetectorProvider final : public IManualDetectorProvider {
 public:
  ManualDetectorProvider(ManualProximityTargetDetector& detector, IUpdater& updater)
      : _detector(detector), _poller(updater.Updated().Subscribe([&detector] { detector.Detect(); })) {}
  ITargetDetector& TargetDetector() const override { return _detector; }
  void DisposeManagedState() override { _poller.End(); }

 private:
  ManualProximityTargetDetector& _detector;
  Subscription _poller;
};

class BasicCalculator final : public IRangeCalculator {
 public:
  bool IsInRange(Vector2 parentPosition, const ITarget& target, float rangeInM) const override;
};

// Measures the distance to the target's near edge instead of to its centre.
class SizeInclusiveCalculator final : public IRangeCalculator {
 public:
  bool IsInRange(Vector2 parentPosition, const ITarget& target, float rangeInM) const override;
};

}  // namespace warfleet::battle
