// Finders and filters select the valid targets among those that were detected.
#pragma once

#include "battle/combat/target_chain.h"

namespace warfleet::battle {

class IBuilding;

// Remembers which targets it has found, so that it reports their loss without asking the filter again. Otherwise a
// target that changed sides would stay under attack forever, because the filter no longer matches it.
class TargetFinder : public ITargetFinder {
 public:
  const Event<TargetEventArgs>& TargetFound() const override { return _targetFound; }
  const Event<TargetEventArgs>& TargetLost() const override { return _targetLost; }

 protected:
  void Find(ITarget& target);
  void Lose(ITarget& target);

 private:
  std::vector<ITarget*> _found;
  Event<TargetEventArgs> _targetFound, _targetLost;
};

class RangedTargetFinder final : public TargetFinder, public Listener {
 public:
  RangedTargetFinder(ITargetDetector& enemyDetector, ITargetFilter& targetFilter);
  void DisposeManagedState() override { StopListening(); }
};

// Finds targets within the maximum range, but outside the minimum range. The order of the detectors' events must not
// matter, because a target can enter both circles in the same step.
class MinRangeTargetFinder final : public TargetFinder, public Listener {
 public:
  MinRangeTargetFinder(ITargetDetector& maxRangeDetector, ITargetDetector& minRangeDetector,
                       ITargetFilter& targetFilter);
  void DisposeManagedState() override { StopListening(); }

 private:
  void Watch(ITargetDetector& detector, std::vector<ITarget*>& seen);
  void UpdateTarget(ITarget& target);
  ITargetFilter& _targetFilter;
  std::vector<ITarget*> _inReach, _tooNear;
};

// Finds the targets that damage its parent.
class AttackingTargetFinder final : public TargetFinder, public Listener {
 public:
  AttackingTargetFinder(IDamagable& parentDamagable, ITargetFilter& targetFilter);
  void DisposeManagedState() override;

 private:
  struct Attacker {
    ITarget* target;
    Subscription destroyed, deactivated;
  };
  void AddAttacker(ITarget& target);
  void RemoveAttacker(ITarget& target);
  std::vector<Attacker> _attackers;
};

// Finds the enemy cruiser, and its buildings once they are half built.
class GlobalTargetFinder final : public TargetFinder, public Listener {
 public:
  explicit GlobalTargetFinder(ICruiser& enemyCruiser);
  void EmitCruiserAsGlobalTarget();
  void DisposeManagedState() override { StopListening(); }

 private:
  void Watch(IBuilding& building);
  ICruiser& _enemyCruiser;
};

class FactionTargetFilter : public ITargetFilter {
 public:
  explicit FactionTargetFilter(Faction factionToDetect) : _factionToDetect(factionToDetect) {}
  bool IsMatch(const ITarget& target) const override { return target.GetFaction() == _factionToDetect; }

 private:
  const Faction _factionToDetect;
};

class FactionAndTargetTypeFilter final : public FactionTargetFilter {
 public:
  FactionAndTargetTypeFilter(Faction factionToDetect, TargetTypes targetTypes)
      : FactionTargetFilter(factionToDetect), _targetTypes(targetTypes) {}
  bool IsMatch(const ITarget& target) const override {
    return FactionTargetFilter::IsMatch(target) && _targetTypes.Has(target.GetTargetType());
  }

 private:
  const TargetTypes _targetTypes;
};

class DummyTargetFilter final : public ITargetFilter {
 public:
  explicit DummyTargetFilter(bool isMatchResult) : _isMatchResult(isMatchResult) {}
  bool IsMatch(const ITarget&) const override { return _isMatchResult; }

 private:
  const bool _isMatchResult;
};

class ExactMatchTargetFilter final : public IExactMatchTargetFilter {
 public:
  explicit ExactMatchTargetFilter(ITarget* target) : _target(target) {}
  void SetTarget(ITarget* target) override { _target = target; }
  bool IsMatch(const ITarget& target) const override { return &target == _target; }

 private:
  ITarget* _target;
};

// Matches every target that was ever passed to SetTarget.
class MultipleExactMatchesTargetFilter final : public IExactMatchTargetFilter {
 public:
  void SetTarget(ITarget* target) override;
  bool IsMatch(const ITarget& target) const override;

 private:
  std::vector<const ITarget*> _matches;
};

class TargetInFrontFilter final : public ITargetFilter {
 public:
  explicit TargetInFrontFilter(IUnit& source) : _source(source) {}
  bool IsMatch(const ITarget& target) const override;

 private:
  IUnit& _source;
};

}  // namespace warfleet::battle
