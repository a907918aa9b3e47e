// Factories for the parts of the targeting chain (see i_targeting.h). Each part exists as long as the scene, or as the
// unit for which it was created.
#pragma once

#include "battle/combat/i_targeting.h"

namespace warfleet {
class Scene;
}

namespace warfleet::battle {

class IShip;
class IUpdater;
class IUpdaterProvider;

// Creates finders and filters, and provides rankers and range calculators. There is one instance per battle.
class TargetFactoriesProvider {
 public:
  explicit TargetFactoriesProvider(Scene& scene);

  ITargetFinder& CreateRangedTargetFinder(ITargetDetector& targetDetector, ITargetFilter& targetFilter);
  ITargetFinder& CreateMinRangeTargetFinder(ITargetDetector& maxRangeTargetDetector,
                                            ITargetDetector& minRangeTargetDetector, ITargetFilter& targetFilter);
  ITargetFinder& CreateAttackingTargetFinder(IDamagable& parentDamagable, ITargetFilter& targetFilter);

  ITargetFilter& CreateTargetFilter(Faction faction);
  ITargetFilter& CreateTargetFilter(Faction faction, TargetTypes targetTypes);
  ITargetFilter& CreateDummyTargetFilter(bool isMatchResult);
  ITargetFilter& CreateTargetInFrontFilter(IUnit& source);
  IExactMatchTargetFilter& CreateExactMatchTargetFilter(ITarget* targetToMatch = nullptr);
  IExactMatchTargetFilter& CreateMulitpleExactMatchTargetFilter();

  ITargetRanker& EqualTargetRanker() { return _equalTargetRanker; }
  ITargetRanker& ShipTargetRanker() { return _shipTargetRanker; }
  ITargetRanker& OffensiveBuildableTargetRanker() { return _offensiveBuildableTargetRanker; }
  ITargetRanker& CreateBoostedRanker(ITargetRanker& baseRanker, int rankBoost);

  IRangeCalculator& BasicCalculator() { return _basicCalculator; }
  IRangeCalculator& SizeInclusiveCalculator() { return _sizeInclusiveCalculator; }
  ITargetRangeHelper& CreateShipRangeHelper(IShip& ship);

 private:
  Scene& _scene;
  ITargetRanker& _equalTargetRanker;
  ITargetRanker& _shipTargetRanker;
  ITargetRanker& _offensiveBuildableTargetRanker;
  IRangeCalculator& _basicCalculator;
  IRangeCalculator& _sizeInclusiveCalculator;
};

// Holds a polled detector and the subscription that polls it. DisposeManagedState ends the polling.
class IManualDetectorProvider {
 public:
  virtual ~IManualDetectorProvider() = default;
  virtual ITargetDetector& TargetDetector() const = 0;
  virtual void DisposeManagedState() = 0;
};

// Creates the parts that depend on the enemy cruiser or on the player's chosen target. One instance per cruiser.
class CruiserTargetFactoriesProvider {
 public:
  CruiserTargetFactoriesProvider(IFactoryProvider& factoryProvider, ICruiser& parentCruiser, ICruiser& enemyCruiser,
                                 IRankedTargetTracker& userChosenTargetTracker);

  // All of the cruiser's shooters share these processors. All three target the enemy cruiser at any distance; the first
  // two also target its buildings.
  ITargetProcessor& BomberTargetProcessor() { return *_bomberTargetProcessor; }
  ITargetProcessor& OffensiveBuildableTargetProcessor() { return *_offensiveBuildableTargetProcessor; }
  ITargetProcessor& StaticTargetProcessor() { return _staticTargetProcessor; }
  ITargetProcessor& CreateTargetProcessor(IRankedTargetTracker& rankedTargetTracker);

  IRankedTargetTracker& UserChosenTargetTracker() { return _userChosenTargetTracker; }
  IRankedTargetTracker& CreateUserChosenInRangeTargetTracker(ITargetTracker& inRangeTargetTracker);
  IRankedTargetTracker& CreateRankedTargetTracker(ITargetFinder& targetFinder, ITargetRanker& targetRanker);
  IRankedTargetTracker& CreateCompositeTracker(std::initializer_list<IRankedTargetTracker*> targetTrackers);
  ITargetTracker& CreateTargetTracker(ITargetFinder& targetFinder);

  IManualDetectorProvider& CreateEnemyShipTargetDetector(SceneObject& parent, float detectionRange,
                                                         IRangeCalculator& rangeCalculator);
  IManualDetectorProvider& CreateFriendlyShipTargetDetector(SceneObject& parent, float detectionRange,
                                                            IRangeCalculator& rangeCalculator);
  IManualDetectorProvider& CreateEnemyAircraftTargetDetector(SceneObject& parent, float detectionRange,
                                                             IRangeCalculator& rangeCalculator);
  IManualDetectorProvider& CreateEnemyShipAndAircraftTargetDetector(SceneObject& parent, float detectionRange,
                                                                    IRangeCalculator& rangeCalculator);

  ITargetProvider& CreateStaticTargetProvider(ITarget& target);
  IBroadcastingTargetProvider& CreateShipBlockingEnemyProvider(ITargetDetector& enemyDetector, IUnit& parentUnit);
  IBroadcastingTargetProvider& CreateShipBlockingFriendlyProvider(ITargetDetector& friendlyDetector, IUnit& parentUnit);

 private:
  IManualDetectorProvider& CreateDetector(SceneObject& parent, const std::vector<ITarget*>& potentialTargets,
                                          float range, IRangeCalculator& calculator, IUpdater& updater);

  Scene& _scene;
  TargetFactoriesProvider& _targets;
  IUpdaterProvider& _updaters;
  ICruiser& _parentCruiser;
  ICruiser& _enemyCruiser;
  IRankedTargetTracker& _userChosenTargetTracker;
  ITargetProcessor& _staticTargetProcessor;
  ITargetProcessor* _bomberTargetProcessor;
  ITargetProcessor* _offensiveBuildableTargetProcessor;
};

// Aliases for code that needs only one kind of factory.
using ITargetFactoriesProvider = TargetFactoriesProvider;
using ITargetFinderFactory = TargetFactoriesProvider;
using ITargetFilterFactory = TargetFactoriesProvider;
using ITargetRankerFactory = TargetFactoriesProvider;
using ITargetHelperFactory = TargetFactoriesProvider;
using IRangeCalculatorProvider = TargetFactoriesProvider;
using ICruiserTargetFactoriesProvider = CruiserTargetFactoriesProvider;
using ITargetProcessorFactory = CruiserTargetFactoriesProvider;
using ITargetTrackerFactory = CruiserTargetFactoriesProvider;
using ITargetDetectorFactory = CruiserTargetFactoriesProvider;
using ITargetProviderFactory = CruiserTargetFactoriesProvider;

}  // namespace warfleet::battle
