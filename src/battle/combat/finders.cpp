/*
 * Turns sightings, hits and building progress into two events: a target was found, or a target was
 * lost. Each finder subscribes to its sources in its constructor, and passes what it learns to
 * Find and Lose of the base class, which share the list of reported targets. Detectors are started
 * only after the handlers are attached, so that no early event is missed. The filters at the end
 * only answer whether a single target matches.
 */
#include "battle/combat/finders.h"

#include "battle/hulls/i_cruiser.h"

namespace warfleet::battle {

// A target that is found again is stored once, but TargetFound is raised again.
void TargetFinder::Find(ITarget& target) {
  if (std::find(_found.begin(), _found.end(), &target) == _found.end()) _found.push_back(&target);
  _targetFound.Raise({target});
}

void TargetFinder::Lose(ITarget& target) {
  // Nothing is raised for a target that was not reported before, so callers may pass any target
  // without checking.
  if (std::erase(_found, &target) > 0) _targetLost.Raise({target});
}

RangedTargetFinder::RangedTargetFinder(ITargetDetector& enemyDetector, ITargetFilter& targetFilter) {
  Listen(enemyDetector.TargetEntered(), [this, &targetFilter](const TargetEventArgs& args) {
    // The filter is asked on entry only. It is captured by reference, so it must stay valid while
    // this finder listens.
    if (!args.Target.IsDestroyed() && targetFilter.IsMatch(args.Target)) Find(args.Target);
  });
  Listen(enemyDetector.TargetExited(), [this](const TargetEventArgs& args) { Lose(args.Target); });
  enemyDetector.StartDetecting();
}

MinRangeTargetFinder::MinRangeTargetFinder(ITargetDetector& maxRangeDetector, ITargetDetector& minRangeDetector,
                                           ITargetFilter& targetFilter)
    : _targetFilter(targetFilter) {
  Watch(maxRangeDetector, _inReach);
  Watch(minRangeDetector, _tooNear);
  maxRangeDetector.StartDetecting();
  minRangeDetector.StartDetecting();
}

// Keeps one of this finder's lists up to date.
void MinRangeTargetFinder::Watch(ITargetDetector& detector, std::vector<ITarget*>& seen) {
  Listen(detector.TargetEntered(), [this, &seen](const TargetEventArgs& args) {
    seen.push_back(&args.Target);
    // The list must change first, because UpdateTarget decides from both lists.
    UpdateTarget(args.Target);
  });
  Listen(detector.TargetExited(), [this, &seen](const TargetEventArgs& args) {
    std::erase(seen, &args.Target);
    UpdateTarget(args.Target);
  });
}

void MinRangeTargetFinder::UpdateTarget(ITarget& target) {
  const auto isAmong = [&target](const std::vector<ITarget*>& seen) {
    return std::find(seen.begin(), seen.end(), &target) != seen.end();
  };
  // With ranges of 10 and 30 metres, a target at 20 is only in the first list and is found. At 5
  // it is in both and is lost.
  const bool isInRange = isAmong(_inReach) && !isAmong(_tooNear);
  if (isInRange && !target.IsDestroyed() && _targetFilter.IsMatch(target)) {
    Find(target);
  } else {
    Lose(target);
  }
}

AttackingTargetFinder::AttackingTargetFinder(IDamagable& parentDamagable, ITargetFilter& targetFilter) {
  Listen(parentDamagable.Damaged(), [this, &targetFilter](const DamagedEventArgs& args) {
    ITarget* const source = args.DamageSource;
    if (source && !source->IsDestroyed() && targetFilter.IsMatch(*source)) AddAttacker(*source);
  });
}

void AttackingTargetFinder::AddAttacker(ITarget& target) {
  const auto isTarget = [&target](const Attacker& attacker) { return attacker.target == &target; };
  // Repeated hits by one attacker must not add more subscriptions.
  if (std::any_of(_attackers.begin(), _attackers.end(), isTarget)) return;

  const auto remove = [this, &target] { RemoveAttacker(target); };
  Attacker attacker{&target, target.Destroyed().Subscribe(remove), {}};
  // A unit that leaves the battle area isn't destroyed, but may be reused from its pool as a different unit.
  if (const auto* const buildable = dynamic_cast<IBuildable*>(&target))
    attacker.deactivated = buildable->Deactivated().Subscribe(remove);
  _attackers.push_back(std::move(attacker));
  Find(target);
}

void AttackingTargetFinder::RemoveAttacker(ITarget& target) {
  std::erase_if(_attackers, [&target](const Attacker& attacker) { return attacker.target == &target; });
  Lose(target);
}

void AttackingTargetFinder::DisposeManagedState() {
  // Listening ends first, so no new attacker is added. Clearing the list then drops the
  // subscriptions without raising TargetLost.
  StopListening();
  _attackers.clear();
}

GlobalTargetFinder::GlobalTargetFinder(ICruiser& enemyCruiser) : _enemyCruiser(enemyCruiser) {
  Listen(enemyCruiser.Destroyed(), [this] { Lose(_enemyCruiser); });
  Listen(enemyCruiser.BuildingStarted(),
         [this](const BuildingStartedEventArgs& started) { Watch(started.StartedBuilding); });
}

void GlobalTargetFinder::Watch(IBuilding& building) {
  constexpr float buildProgressConsideredTarget = 0.5f;
  // Buildings are never reused, so these subscriptions never need to end.
  Listen(building.BuildableProgress(), [this, &building, isFound = false]() mutable {
    // Each building has its own isFound, which keeps later progress from reporting it again: 0.4
    // is ignored, 0.5 reports it, and 0.6 is ignored.
    if (isFound || building.BuildProgress() < buildProgressConsideredTarget) return;
    isFound = true;
    Find(building);
  });
  Listen(building.Destroyed(), [this, &building] { Lose(building); });
}

void GlobalTargetFinder::EmitCruiserAsGlobalTarget() { Find(_enemyCruiser); }

void MultipleExactMatchesTargetFilter::SetTarget(ITarget* target) {
  // Null is ignored and clears nothing here.
  if (target && !IsMatch(*target)) _matches.push_back(target);
}

bool MultipleExactMatchesTargetFilter::IsMatch(const ITarget& target) const {
  return std::find(_matches.begin(), _matches.end(), &target) != _matches.end();
}

bool TargetInFrontFilter::IsMatch(const ITarget& target) const {
  // A target at the same x is not in front, whichever way the source faces.
  const float distance = target.Position().x - _source.Position().x;
  switch (_source.FacingDirection()) {
    case Direction::Right: return distance > 0;
    case Direction::Left: return distance < 0;
    default: return false;
  }
}

}  // namespace warfleet::battle
