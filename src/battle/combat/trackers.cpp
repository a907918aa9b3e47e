/*
 * Turns reports from target finders into one best target and hands it to the consumers. Found and
 * lost events change a tracker's list, a new front entry raises its change event, CompositeTracker
 * compares its trackers again, and TargetProcessor passes the result to SetTarget. Listening
 * starts in the constructors and ends in DisposeManagedState.
 */
#include "battle/combat/trackers.h"

namespace warfleet::battle {

TargetTracker::TargetTracker(ITargetFinder& targetFinder) {
  Listen(targetFinder.TargetFound(), [this](const TargetEventArgs& args) {
    // A target reported twice is held once, so one lost report is enough to remove it.
    if (ContainsTarget(args.Target)) return;
    _targets.push_back(&args.Target);
    _targetsChanged.Raise();
  });
  Listen(targetFinder.TargetLost(), [this](const TargetEventArgs& args) {
    if (std::erase(_targets, &args.Target) > 0) _targetsChanged.Raise();
  });
}

bool TargetTracker::ContainsTarget(const ITarget& target) const {
  return std::find(_targets.begin(), _targets.end(), &target) != _targets.end();
}

void TargetTracker::DisposeManagedState() {
  StopListening();
  _targets.clear();
  // Raised after the list is emptied, so a listener that calls ContainsTarget gets false.
  _targetsChanged.Raise();
}

RankedTargetTracker::RankedTargetTracker(ITargetFinder& targetFinder, ITargetRanker& targetRanker)
    : _targetRanker(targetRanker) {
  Listen(targetFinder.TargetFound(), [this](const TargetEventArgs& args) { Add(args.Target); });
  Listen(targetFinder.TargetLost(), [this](const TargetEventArgs& args) { Remove(args.Target); });
}

void RankedTargetTracker::Add(ITarget& target) {
  const auto isTarget = [&target](const RankedTarget& held) { return held.Target == &target; };
  if (target.IsDestroyed() || std::any_of(_targets.begin(), _targets.end(), isTarget)) return;

  // The rank is taken once, on arrival. A later change in the target's value doesn't move it.
  const int rank = _targetRanker.RankTarget(target);
  // The strict comparison places a newcomer behind its equals: with 50, 30 held, a new 30 goes
  // last and a new 40 goes second.
  const auto isLower = [rank](const RankedTarget& held) { return held.Rank < rank; };
  const auto place = std::find_if(_targets.begin(), _targets.end(), isLower);
  // Must be read before the insert, which invalidates the iterators. In an empty list begin equals
  // end, so the first target counts as best.
  const bool isBest = place == _targets.begin();
  _targets.insert(place, {&target, rank});
  if (isBest) _changed.Raise();
}

void RankedTargetTracker::Remove(const ITarget& target) {
  const auto isTarget = [&target](const RankedTarget& held) { return held.Target == &target; };
  const auto found = std::find_if(_targets.begin(), _targets.end(), isTarget);
  if (found == _targets.end()) return;
  // Also read before the erase invalidates the iterator.
  const bool wasBest = found == _targets.begin();
  _targets.erase(found);
  if (wasBest) _changed.Raise();
}

RankedTarget RankedTargetTracker::FindTarget(const TargetTest& passes) const {
  // The list is sorted, so the first target that passes is also the best one that passes.
  const auto found = std::ranges::find_if(_targets, [&](const RankedTarget& held) { return passes(*held.Target); });
  return found == _targets.end() ? RankedTarget{} : *found;
}

void RankedTargetTracker::DisposeManagedState() {
  _targets.clear();
  StopListening();
}

CompositeTracker::CompositeTracker(std::initializer_list<IRankedTargetTracker*> targetTrackers)
    : _targetTrackers(targetTrackers) {
  for (const IRankedTargetTracker* tracker : _targetTrackers) {
    Listen(tracker->HighestPriorityTargetChanged(), [this] { Update(); });
  }
}

RankedTarget CompositeTracker::FindTarget(const TargetTest& passes) const {
  RankedTarget best{nullptr, std::numeric_limits<int>::lowest()};
  for (const IRankedTargetTracker* tracker : _targetTrackers) {
    const RankedTarget candidate = tracker->FindTarget(passes);
    if (candidate.Target && candidate.Rank > best.Rank) best = candidate;
  }
  return best;
}

void CompositeTracker::Update() {
  const RankedTarget best = FindTarget([](const ITarget&) { return true; });
  // With trackers at 50 and 30, a rise of the second to 40 leaves the best as it was, and
  // listeners hear nothing.
  if (best == _best) return;
  _best = best;
  _changed.Raise();
}

void CompositeTracker::DisposeManagedState() {
  // Comes first so that disposing the trackers can't run Update.
  StopListening();
  for (IRankedTargetTracker* tracker : _targetTrackers) tracker->DisposeManagedState();
}

int BaseTargetRanker::RankTarget(const ITarget& target) const {
  constexpr int targetValueMultiplier = 10;
  // Under BomberTargetRanker, a value of 2 with attacks on aircraft and cruisers gives 2 * 10 + 60
  // + 30 = 110.
  int rank = static_cast<int>(target.GetTargetValue()) * targetValueMultiplier;
  for (const TargetType type : target.AttackCapabilities()) rank += _attackCapabilityToBonus[static_cast<int>(type)];
  return rank;
}

TargetProcessor::TargetProcessor(IRankedTargetTracker& rankedTargetTracker)
    : _rankedTargetTracker(rankedTargetTracker) {
  Listen(rankedTargetTracker.HighestPriorityTargetChanged(), [this] {
    // A consumer may remove itself or others when its target changes.
    for (ITargetConsumer* consumer : std::vector(_targetConsumers)) {
      // The loop runs over a copy, so the live list is checked before each call to skip consumers
      // that an earlier one removed.
      const bool isStillThere =
          std::find(_targetConsumers.begin(), _targetConsumers.end(), consumer) != _targetConsumers.end();
      if (isStillThere) consumer->SetTarget(HighestPriorityTarget());
    }
  });
}

ITarget* TargetProcessor::HighestPriorityTarget() const {
  const RankedTarget* const best = _rankedTargetTracker.HighestPriorityTarget();
  return best ? best->Target : nullptr;
}

void TargetProcessor::AddTargetConsumer(ITargetConsumer& consumer) {
  _targetConsumers.push_back(&consumer);
  // The event reports only later changes, so a new consumer gets the current target here, which
  // may be null.
  consumer.SetTarget(HighestPriorityTarget());
}

}  // namespace warfleet::battle
