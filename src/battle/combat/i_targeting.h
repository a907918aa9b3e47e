// The chain from a range to a barrel: a detector sees targets, a finder filters them, a tracker keeps the best, and a
// processor hands it to its consumers.
#pragma once

#include <functional>
#include <vector>

#include "battle/buildables/i_target.h"

namespace warfleet::battle {

class ICruiser;
class ICruiserSpecificFactories;
class IFactoryProvider;
class IUnit;
class TargetFactoriesProvider;
class CruiserTargetFactoriesProvider;

struct TargetEventArgs {
  ITarget& Target;
};

struct RankedTarget {
  ITarget* Target = nullptr;
  int Rank = 0;
  bool operator==(const RankedTarget&) const = default;
};

class ITargetConsumer {
 public:
  virtual ~ITargetConsumer() = default;
  virtual void SetTarget(ITarget* target) = 0;  // nobody when there is none
};

class ITargetDetector {
 public:
  virtual ~ITargetDetector() = default;
  virtual void StartDetecting() = 0;
  virtual const Event<TargetEventArgs>& TargetEntered() const = 0;
  virtual const Event<TargetEventArgs>& TargetExited() const = 0;
};

// Reports the loss of exactly those targets that it reported found.
class ITargetFinder {
 public:
  virtual ~ITargetFinder() = default;
  virtual const Event<TargetEventArgs>& TargetFound() const = 0;
  virtual const Event<TargetEventArgs>& TargetLost() const = 0;
  virtual void DisposeManagedState() = 0;
};

class ITargetFilter {
 public:
  virtual ~ITargetFilter() = default;
  virtual bool IsMatch(const ITarget& target) const = 0;
};

class IExactMatchTargetFilter : public virtual ITargetFilter, public virtual ITargetConsumer {};

class ITargetTracker {
 public:
  virtual ~ITargetTracker() = default;
  virtual const Event<>& TargetsChanged() const = 0;
  virtual bool ContainsTarget(const ITarget& target) const = 0;
  virtual void DisposeManagedState() = 0;
};

using TargetTest = std::function<bool(const ITarget&)>;

class IRankedTargetTracker {
 public:
  virtual ~IRankedTargetTracker() = default;
  virtual const RankedTarget* HighestPriorityTarget() const = 0;
  virtual const Event<>& HighestPriorityTargetChanged() const = 0;
  // The highest one that passes, for shooters that don't reach all of them.
  virtual RankedTarget FindTarget(const TargetTest& passes) const {
    const RankedTarget* const highest = HighestPriorityTarget();
    return highest && passes(*highest->Target) ? *highest : RankedTarget{};
  }
  virtual void DisposeManagedState() = 0;
};

class ITargetRanker {
 public:
  virtual ~ITargetRanker() = default;
  virtual int RankTarget(const ITarget& target) const = 0;  // a higher rank goes first
};

class ITargetProcessor {
 public:
  virtual ~ITargetProcessor() = default;
  virtual void AddTargetConsumer(ITargetConsumer& consumer) = 0;  // told at once
  virtual void RemoveTargetConsumer(ITargetConsumer& consumer) = 0;
  virtual ITarget* FindTarget(const TargetTest& passes) const = 0;  // the best one for whoever does not reach all
  virtual void DisposeManagedState() = 0;
};

class ITargetProvider {
 public:
  virtual ~ITargetProvider() = default;
  virtual ITarget* GetTarget() const = 0;
};

class IBroadcastingTargetProvider : public virtual ITargetProvider {
 public:
  virtual const Event<>& TargetChanged() const = 0;
  virtual void DisposeManagedState() = 0;
};

class IRangeCalculator {
 public:
  virtual ~IRangeCalculator() = default;
  virtual bool IsInRange(Vector2 parentPosition, const ITarget& target, float rangeInM) const = 0;
};

class ITargetRangeHelper {
 public:
  virtual ~ITargetRangeHelper() = default;
  virtual bool IsTargetInRange(const ITarget& target) const = 0;
};

// Some of them, in any order.
class TargetTypes {
 public:
  TargetTypes(std::initializer_list<TargetType> types) {
    for (const TargetType type : types) Add(type);
  }
  TargetTypes(const std::vector<TargetType>& types) {
    for (const TargetType type : types) Add(type);
  }
  void Add(TargetType type) { _bits |= Bit(type); }
  void Remove(TargetType type) { _bits &= ~Bit(type); }
  bool Has(TargetType type) const { return _bits & Bit(type); }

 private:
  static unsigned Bit(TargetType type) { return 1u << static_cast<unsigned>(type); }
  unsigned _bits = 0;
};

// What one shooter's chain is made from.
struct TargetProcessorArgs {
  ICruiserSpecificFactories& CruiserSpecificFactories;
  TargetFactoriesProvider& TargetFactories;
  Faction EnemyFaction;
  TargetTypes AttackCapabilities;
  float MaxRangeInM;
  float MinRangeInM;
  ITarget& ParentTarget;
};

// The player's own choice of an enemy building or cruiser as everybody's target.
class IUserChosenTargetManager : public virtual IRankedTargetTracker, public virtual ITargetConsumer {
 public:
  virtual ITarget* GetTarget() const = 0;
};

class IUserChosenTargetHelper {
 public:
  virtual ~IUserChosenTargetHelper() = default;
  virtual ITarget* UserChosenTarget() const = 0;
  virtual const Event<>& UserChosenTargetChanged() const = 0;
  virtual void ToggleChosenTarget(ITarget& target) = 0;
};

}  // namespace warfleet::battle
