// What sees targets: trigger colliders, and detectors that are polled.
#pragma once

#include "battle/combat/target_chain.h"
#include "battle/updaters.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class CircleCollider;
}

namespace warfleet::battle {

// Reports what enters and leaves the trigger collider on its object.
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

// Its circle gets the range of whoever shoots.
class CircleTargetDetectorController final : public TargetDetectorController {
 public:
  void Initialise(float radiusInM);
  void StartDetecting() override;

 private:
  CircleCollider* _circleCollider = nullptr;
  float _radiusInM = 0;
};

// Looks through a live list of units at every tick: cheaper than a trigger for wide ranges.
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
  SceneObject& _parent;
  const std::vector<ITarget*>& _potentialTargets;
  const float _detectionRange;
  IRangeCalculator& _rangeCalculator;
  // Kept, so that polling allocates nothing.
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

// A wide target is reached by its near edge.
class SizeInclusiveCalculator final : public IRangeCalculator {
 public:
  bool IsInRange(Vector2 parentPosition, const ITarget& target, float rangeInM) const override;
};

}  // namespace warfleet::battle
