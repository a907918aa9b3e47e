// The targeting chain: a detector reports the targets in range, a finder filters them, a tracker ranks them, and a
// processor passes the best one to its consumers.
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
  virtual void SetTarget(ITarget* target) = 0;  // null clears the target
};

class ITargetDetector {
 public:
  virtual ~ITargetDetector() = default;
  virtual void StartDetecting() = 0;
  virtual const Event<TargetEventArgs>& TargetEntered() const = 0;
  virtual const Event<TargetEventArgs>& TargetExited() const = 0;
};

// Raises TargetLost only for targets for which it has raised TargetFound.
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
  // Returns the highest-ranked target that passes the test. Shooters use this to skip targets that they can't reach.
  virtual RankedTarget FindTarget(const TargetTest& passes) const {
    const RankedTarget* const highest = HighestPriorityTarget();
    return highest && passes(*highest->Target) ? *highest : RankedTarget{};
  }
  virtual void DisposeManagedState() = 0;
};

class ITargetRanker {
 public:
  virtual ~ITargetRanker() = default;
  virtual int RankTarget(const ITarget& target) const = 0;  // targets with a higher rank are attacked first
};

class ITargetProcessor {
 public:
  virtual ~ITargetProcessor() = default;
  virtual void AddTargetConsumer(ITargetConsumer& consumer) = 0;  // immediately calls the consumer's SetTarget
  virtual void RemoveTargetConsumer(ITargetConsumer& consumer) = 0;
  virtual ITarget* FindTarget(const TargetTest& passes) const = 0;  // returns the best target that passes, or null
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

// Everything needed to create one shooter's targeting chain.
struct TargetProcessorArgs {
  ITarget& ParentTarget;
  ICruiserSpecificFactories& CruiserSpecificFactories;
  TargetFactoriesProvider& TargetFactories;
  TargetTypes AttackCapabilities;
  float MaxRangeInM;
  float MinRangeInM = 0;
};

// Holds the enemy building or cruiser that the player has chosen as the target for all weapons.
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
