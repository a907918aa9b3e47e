// The factories of the targeting chain: see i_targeting.h.
#pragma once

#include "battle/combat/i_targeting.h"

namespace warfleet::battle {

class ITargetFinderFactory {
 public:
  virtual ~ITargetFinderFactory() = default;
  virtual ITargetFinder& CreateRangedTargetFinder(ITargetDetector& targetDetector, ITargetFilter& targetFilter) = 0;
  virtual ITargetFinder& CreateMinRangeTargetFinder(ITargetDetector& maxRangeTargetDetector,
                                                    ITargetDetector& minRangeTargetDetector,
                                                    ITargetFilter& targetFilter) = 0;
  virtual ITargetFinder& CreateAttackingTargetFinder(IDamagable& parentDamagable, ITargetFilter& targetFilter) = 0;
};

class ITargetFilterFactory {
 public:
  virtual ~ITargetFilterFactory() = default;
  virtual ITargetFilter& CreateTargetFilter(Faction faction) = 0;
  virtual ITargetFilter& CreateTargetFilter(Faction faction, TargetTypes targetTypes) = 0;
  virtual ITargetFilter& CreateDummyTargetFilter(bool isMatchResult) = 0;
  virtual ITargetFilter& CreateTargetInFrontFilter(IUnit& source) = 0;
  virtual IExactMatchTargetFilter& CreateExactMatchTargetFilter(ITarget* targetToMatch = nullptr) = 0;
  virtual IExactMatchTargetFilter& CreateMulitpleExactMatchTargetFilter() = 0;
};

class ITargetRankerFactory {
 public:
  virtual ~ITargetRankerFactory() = default;
  virtual ITargetRanker& EqualTargetRanker() = 0;
  virtual ITargetRanker& ShipTargetRanker() = 0;
  virtual ITargetRanker& OffensiveBuildableTargetRanker() = 0;
  virtual ITargetRanker& CreateBoostedRanker(ITargetRanker& baseRanker, int rankBoost) = 0;
};

class ITargetHelperFactory {
 public:
  virtual ~ITargetHelperFactory() = default;
  virtual ITargetRangeHelper& CreateShipRangeHelper(class IShip& ship) = 0;
};

class IRangeCalculatorProvider {
 public:
  virtual ~IRangeCalculatorProvider() = default;
  virtual IRangeCalculator& BasicCalculator() = 0;
  virtual IRangeCalculator& SizeInclusiveCalculator() = 0;
};

// One for the whole battle.
class ITargetFactoriesProvider {
 public:
  virtual ~ITargetFactoriesProvider() = default;
  virtual ITargetFinderFactory& FinderFactory() const = 0;
  virtual ITargetFilterFactory& FilterFactory() const = 0;
  virtual ITargetRankerFactory& RankerFactory() const = 0;
  virtual ITargetHelperFactory& HelperFactory() const = 0;
  virtual IRangeCalculatorProvider& RangeCalculatorProvider() const = 0;
};

class ITargetProcessorFactory {
 public:
  virtual ~ITargetProcessorFactory() = default;
  virtual ITargetProcessor& BomberTargetProcessor() = 0;
  virtual ITargetProcessor& OffensiveBuildableTargetProcessor() = 0;
  virtual ITargetProcessor& StaticTargetProcessor() = 0;
  virtual ITargetProcessor& CreateTargetProcessor(IRankedTargetTracker& rankedTargetTracker) = 0;
};

class ITargetTrackerFactory {
 public:
  virtual ~ITargetTrackerFactory() = default;
  virtual IRankedTargetTracker& UserChosenTargetTracker() = 0;
  virtual IRankedTargetTracker& CreateUserChosenInRangeTargetTracker(ITargetTracker& inRangeTargetTracker) = 0;
  virtual IRankedTargetTracker& CreateRankedTargetTracker(ITargetFinder& targetFinder, ITargetRanker& targetRanker) = 0;
  virtual IRankedTargetTracker& CreateCompositeTracker(std::initializer_list<IRankedTargetTracker*> targetTrackers) = 0;
  virtual ITargetTracker& CreateTargetTracker(ITargetFinder& targetFinder) = 0;
};

// A polled detector and whatever polls it; disposing it ends the polling.
class IManualDetectorProvider {
 public:
  virtual ~IManualDetectorProvider() = default;
  virtual ITargetDetector& TargetDetector() const = 0;
  virtual void DisposeManagedState() = 0;
};

class ITargetDetectorFactory {
 public:
  virtual ~ITargetDetectorFactory() = default;
  virtual IManualDetectorProvider& CreateEnemyShipTargetDetector(SceneObject& parent, float detectionRange,
                                                                 IRangeCalculator& rangeCalculator) = 0;
  virtual IManualDetectorProvider& CreateFriendlyShipTargetDetector(SceneObject& parent, float detectionRange,
                                                                    IRangeCalculator& rangeCalculator) = 0;
  virtual IManualDetectorProvider& CreateEnemyAircraftTargetDetector(SceneObject& parent, float detectionRange,
                                                                     IRangeCalculator& rangeCalculator) = 0;
  virtual IManualDetectorProvider& CreateEnemyShipAndAircraftTargetDetector(SceneObject& parent, float detectionRange,
                                                                            IRangeCalculator& rangeCalculator) = 0;
};

class ITargetProviderFactory {
 public:
  virtual ~ITargetProviderFactory() = default;
  virtual ITargetProvider& CreateStaticTargetProvider(ITarget& target) = 0;
  virtual IBroadcastingTargetProvider& CreateShipBlockingEnemyProvider(ITargetDetector& enemyDetector,
                                                                       IUnit& parentUnit) = 0;
  virtual IBroadcastingTargetProvider& CreateShipBlockingFriendlyProvider(ITargetDetector& friendlyDetector,
                                                                          IUnit& parentUnit) = 0;
};

// One for each cruiser.
class ICruiserTargetFactoriesProvider {
 public:
  virtual ~ICruiserTargetFactoriesProvider() = default;
  virtual ITargetProcessorFactory& ProcessorFactory() const = 0;
  virtual ITargetTrackerFactory& TrackerFactory() const = 0;
  virtual ITargetDetectorFactory& DetectorFactory() const = 0;
  virtual ITargetProviderFactory& ProviderFactory() const = 0;
};

}  // namespace warfleet::battle
