// Trackers and rankers decide which of the found targets is the best.
#pragma once

#include "battle/combat/target_chain.h"

namespace warfleet::battle {

// Keeps the targets that a finder currently reports, without ranking them.
// UserChosenInRangeTargetTracker uses it to ask whether the chosen target is among them.
class TargetTracker final : public ITargetTracker, public Listener {
 public:
  explicit TargetTracker(ITargetFinder& targetFinder);
  const Event<>& TargetsChanged() const override { return _targetsChanged; }
  bool ContainsTarget(const ITarget& target) const override;
  void DisposeManagedState() override;

 private:
  // Used only to compare addresses; the targets are never dereferenced through this list.
  std::vector<const ITarget*> _targets;
  Event<> _targetsChanged;
};

// Sorts targets by descending rank. Targets with the same rank stay in the order in which they were found.
class RankedTargetTracker final : public IRankedTargetTracker, public Listener {
 public:
  RankedTargetTracker(ITargetFinder& targetFinder, ITargetRanker& targetRanker);
  // The pointer leads into the vector, so the next Add or Remove can invalidate it. Copy the value
  // to keep it.
  const RankedTarget* HighestPriorityTarget() const override { return _targets.empty() ? nullptr : &_targets.front(); }
  const Event<>& HighestPriorityTargetChanged() const override { return _changed; }
  RankedTarget FindTarget(const TargetTest& passes) const override;
  void DisposeManagedState() override;

 private:
  void Add(ITarget& target);
  void Remove(const ITarget& target);
  // Not owned, and used on each Add, so the ranker must outlive the tracker's listening.
  ITargetRanker& _targetRanker;
  std::vector<RankedTarget> _targets;
  Event<> _changed;
};

// Tracks the best target of several trackers. In a tie, the first tracker wins.
class CompositeTracker final : public IRankedTargetTracker, public Listener {
 public:
  explicit CompositeTracker(std::initializer_list<IRankedTargetTracker*> targetTrackers);
  const RankedTarget* HighestPriorityTarget() const override { return _best.Target ? &_best : nullptr; }
  const Event<>& HighestPriorityTargetChanged() const override { return _changed; }
  RankedTarget FindTarget(const TargetTest& passes) const override;
  void DisposeManagedState() override;

 private:
  void Update();
  // No entry may be null, as the constructor and FindTarget dereference each one.
  std::vector<IRankedTargetTracker*> _targetTrackers;
  RankedTarget _best;
  Event<> _changed;
};

// Ranks a target by its value, plus a bonus for each target type that the target itself can attack.
class BaseTargetRanker : public ITargetRanker {
 public:
  int RankTarget(const ITarget& target) const override;

 protected:
  // Replaces an earlier bonus for the same type instead of adding to it.
  void SetBonus(TargetType type, int bonus) { _attackCapabilityToBonus[static_cast<int>(type)] = bonus; }

 private:
  // Starts at zero, so a type without a bonus adds nothing. The index is the enum's integer value,
  // which must stay below 8.
  std::array<int, 8> _attackCapabilityToBonus{};
};

// A bonus of 60 equals six steps of target value: a target of value 1 that can attack aircraft
// ranks 70, ahead of one of value 6 with no bonus at 60.
class BomberTargetRanker final : public BaseTargetRanker {
 public:
  BomberTargetRanker() {
    SetBonus(TargetType::Aircraft, 60);
    SetBonus(TargetType::Cruiser, 30);
  }
};
class OffensiveBuildableTargetRanker final : public BaseTargetRanker {
 public:
  OffensiveBuildableTargetRanker() { SetBonus(TargetType::Cruiser, 30); }
};
class ShipTargetRanker final : public BaseTargetRanker {
 public:
  ShipTargetRanker() { SetBonus(TargetType::Ships, 30); }
};
// With equal ranks, a RankedTargetTracker keeps the target it found first at the front until that
// one is lost.
class EqualTargetRanker final : public ITargetRanker {
 public:
  int RankTarget(const ITarget&) const override { return 1; }
};
// Lifts all targets of one tracker above those of another inside a CompositeTracker. A boost of
// 100 turns a rank of 20 into 120, which beats an unboosted 110. The sum must fit in an int.
class BoostedRanker final : public ITargetRanker {
 public:
  BoostedRanker(ITargetRanker& baseRanker, int rankBoost) : _baseRanker(baseRanker), _rankBoost(rankBoost) {}
  int RankTarget(const ITarget& target) const override { return _baseRanker.RankTarget(target) + _rankBoost; }

 private:
  ITargetRanker& _baseRanker;
  const int _rankBoost;
};

// Connects one tracker to many consumers. It pushes the best target to them on each change, while
// FindTarget answers a single question without altering what they hold.
class TargetProcessor final : public ITargetProcessor, public Listener {
 public:
  explicit TargetProcessor(IRankedTargetTracker& rankedTargetTracker);
  void AddTargetConsumer(ITargetConsumer& consumer) override;
  // The consumer isn't told: it keeps the last target it was given.
  void RemoveTargetConsumer(ITargetConsumer& consumer) override { std::erase(_targetConsumers, &consumer); }
  ITarget* FindTarget(const TargetTest& passes) const override {
    return _rankedTargetTracker.FindTarget(passes).Target;
  }
  // Ends the updates to consumers but leaves the tracker itself undisposed.
  void DisposeManagedState() override { StopListening(); }

 private:
  ITarget* HighestPriorityTarget() const;
  IRankedTargetTracker& _rankedTargetTracker;
  // Not owned. A consumer must be removed before it is destroyed, or the next change calls a dead
  // object.
  std::vector<ITargetConsumer*> _targetConsumers;
};

// Always returns the same target.
class StaticTargetProcessor final : public ITargetProcessor {
 public:
  explicit StaticTargetProcessor(ITarget& target) : _target(target) {}
  // The target never changes, so one call is enough and no list of consumers is kept.
  void AddTargetConsumer(ITargetConsumer& consumer) override { consumer.SetTarget(&_target); }
  void RemoveTargetConsumer(ITargetConsumer&) override {}
  ITarget* FindTarget(const TargetTest& passes) const override { return passes(_target) ? &_target : nullptr; }
  void DisposeManagedState() override {}

 private:
  ITarget& _target;
};

}  // namespace warfleet::battle
