// The factories of target_chain.h. Stateless pieces are shared by the whole battle, the others made for each shooter.
#include "battle/assembly.h"
#include "battle/combat/detectors.h"
#include "battle/combat/finders.h"
#include "battle/combat/ship_movement.h"
#include "battle/combat/trackers.h"
#include "battle/combat/user_target.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/scene.h"

namespace warfleet::battle {

namespace {

class TargetFactoriesProvider final : public ITargetFactoriesProvider,
                                      public ITargetFinderFactory,
                                      public ITargetFilterFactory,
                                      public ITargetRankerFactory,
                                      public ITargetHelperFactory,
                                      public IRangeCalculatorProvider {
 public:
  explicit TargetFactoriesProvider(Scene& scene) : _scene(scene) {}
  ITargetFinderFactory& FinderFactory() const override { return Self(); }
  ITargetFilterFactory& FilterFactory() const override { return Self(); }
  ITargetRankerFactory& RankerFactory() const override { return Self(); }
  ITargetHelperFactory& HelperFactory() const override { return Self(); }
  IRangeCalculatorProvider& RangeCalculatorProvider() const override { return Self(); }

  ITargetFinder& CreateRangedTargetFinder(ITargetDetector& detector, ITargetFilter& filter) override {
    return _scene.Make<RangedTargetFinder>(detector, filter);
  }
  ITargetFinder& CreateMinRangeTargetFinder(ITargetDetector& max, ITargetDetector& min,
                                            ITargetFilter& filter) override {
    return _scene.Make<MinRangeTargetFinder>(max, min, filter);
  }
  ITargetFinder& CreateAttackingTargetFinder(IDamagable& parent, ITargetFilter& filter) override {
    return _scene.Make<AttackingTargetFinder>(parent, filter);
  }

  ITargetFilter& CreateTargetFilter(Faction faction) override { return _scene.Make<FactionTargetFilter>(faction); }
  ITargetFilter& CreateTargetFilter(Faction faction, TargetTypes types) override {
    return _scene.Make<FactionAndTargetTypeFilter>(faction, types);
  }
  ITargetFilter& CreateDummyTargetFilter(bool isMatchResult) override {
    return _scene.Make<DummyTargetFilter>(isMatchResult);
  }
  ITargetFilter& CreateTargetInFrontFilter(IUnit& source) override { return _scene.Make<TargetInFrontFilter>(source); }
  IExactMatchTargetFilter& CreateExactMatchTargetFilter(ITarget* target) override {
    return _scene.Make<ExactMatchTargetFilter>(target);
  }
  IExactMatchTargetFilter& CreateMulitpleExactMatchTargetFilter() override {
    return _scene.Make<MultipleExactMatchesTargetFilter>();
  }

  ITargetRanker& EqualTargetRanker() override { return _equalTargetRanker; }
  ITargetRanker& ShipTargetRanker() override { return _shipTargetRanker; }
  ITargetRanker& OffensiveBuildableTargetRanker() override { return _offensiveBuildableTargetRanker; }
  ITargetRanker& CreateBoostedRanker(ITargetRanker& base, int rankBoost) override {
    return _scene.Make<BoostedRanker>(base, rankBoost);
  }

  ITargetRangeHelper& CreateShipRangeHelper(IShip& ship) override { return _scene.Make<ShipRangeHelper>(ship); }
  IRangeCalculator& BasicCalculator() override { return _basicCalculator; }
  IRangeCalculator& SizeInclusiveCalculator() override { return _sizeInclusiveCalculator; }

 private:
  TargetFactoriesProvider& Self() const { return const_cast<TargetFactoriesProvider&>(*this); }
  Scene& _scene;
  battle::EqualTargetRanker _equalTargetRanker;
  battle::ShipTargetRanker _shipTargetRanker;
  battle::OffensiveBuildableTargetRanker _offensiveBuildableTargetRanker;
  battle::BasicCalculator _basicCalculator;
  battle::SizeInclusiveCalculator _sizeInclusiveCalculator;
};

class CruiserTargetFactoriesProvider final : public ICruiserTargetFactoriesProvider,
                                             public ITargetProcessorFactory,
                                             public ITargetTrackerFactory,
                                             public ITargetDetectorFactory,
                                             public ITargetProviderFactory {
 public:
  CruiserTargetFactoriesProvider(IFactoryProvider& factoryProvider, ICruiser& parentCruiser, ICruiser& enemyCruiser,
                                 IRankedTargetTracker& userChosenTargetTracker)
      : _scene(factoryProvider.Context().scene),
        _targets(factoryProvider.Targets()),
        _updaters(factoryProvider.UpdaterProvider()),
        _parentCruiser(parentCruiser),
        _enemyCruiser(enemyCruiser),
        _userChosenTargetTracker(userChosenTargetTracker),
        _globalTargetFinder(enemyCruiser),
        _bomberTracker(_globalTargetFinder, _bomberTargetRanker),
        _bomberComposite({&userChosenTargetTracker, &_bomberTracker}),
        _bomberProcessor(_bomberComposite),
        _offensiveTracker(_globalTargetFinder, _offensiveTargetRanker),
        _offensiveComposite({&userChosenTargetTracker, &_offensiveTracker}),
        _offensiveProcessor(_offensiveComposite),
        _staticProcessor(enemyCruiser) {
    _globalTargetFinder.EmitCruiserAsGlobalTarget();
  }
  ITargetProcessorFactory& ProcessorFactory() const override { return Self(); }
  ITargetTrackerFactory& TrackerFactory() const override { return Self(); }
  ITargetDetectorFactory& DetectorFactory() const override { return Self(); }
  ITargetProviderFactory& ProviderFactory() const override { return Self(); }

  ITargetProcessor& BomberTargetProcessor() override { return _bomberProcessor; }
  ITargetProcessor& OffensiveBuildableTargetProcessor() override { return _offensiveProcessor; }
  ITargetProcessor& StaticTargetProcessor() override { return _staticProcessor; }
  ITargetProcessor& CreateTargetProcessor(IRankedTargetTracker& tracker) override {
    return _scene.Make<TargetProcessor>(tracker);
  }

  IRankedTargetTracker& UserChosenTargetTracker() override { return _userChosenTargetTracker; }
  IRankedTargetTracker& CreateUserChosenInRangeTargetTracker(ITargetTracker& inRange) override {
    return _scene.Make<UserChosenInRangeTargetTracker>(inRange, _userChosenTargetTracker);
  }
  IRankedTargetTracker& CreateRankedTargetTracker(ITargetFinder& finder, ITargetRanker& ranker) override {
    return _scene.Make<RankedTargetTracker>(finder, ranker);
  }
  IRankedTargetTracker& CreateCompositeTracker(std::initializer_list<IRankedTargetTracker*> trackers) override {
    return _scene.Make<CompositeTracker>(trackers);
  }
  ITargetTracker& CreateTargetTracker(ITargetFinder& finder) override { return _scene.Make<TargetTracker>(finder); }

  IManualDetectorProvider& CreateEnemyShipTargetDetector(SceneObject& parent, float range,
                                                         IRangeCalculator& calculator) override {
    return CreateDetector(parent, _enemyCruiser.UnitTargets().Ships(), range, calculator, _updaters.SlowUpdater());
  }
  IManualDetectorProvider& CreateFriendlyShipTargetDetector(SceneObject& parent, float range,
                                                            IRangeCalculator& calculator) override {
    return CreateDetector(parent, _parentCruiser.UnitTargets().Ships(), range, calculator, _updaters.PhysicsUpdater());
  }
  IManualDetectorProvider& CreateEnemyAircraftTargetDetector(SceneObject& parent, float range,
                                                             IRangeCalculator& calculator) override {
    return CreateDetector(parent, _enemyCruiser.UnitTargets().Aircraft(), range, calculator,
                          _updaters.VerySlowUpdater());
  }
  IManualDetectorProvider& CreateEnemyShipAndAircraftTargetDetector(SceneObject& parent, float range,
                                                                    IRangeCalculator& calculator) override {
    return CreateDetector(parent, _enemyCruiser.UnitTargets().ShipsAndAircraft(), range, calculator,
                          _updaters.VerySlowUpdater());
  }

  ITargetProvider& CreateStaticTargetProvider(ITarget& target) override {
    return _scene.Make<StaticTargetProvider>(target);
  }
  IBroadcastingTargetProvider& CreateShipBlockingEnemyProvider(ITargetDetector& detector, IUnit& parentUnit) override {
    return _scene.Make<ShipBlockingEnemyProvider>(*this, _targets, detector, parentUnit);
  }
  IBroadcastingTargetProvider& CreateShipBlockingFriendlyProvider(ITargetDetector& detector,
                                                                  IUnit& parentUnit) override {
    return _scene.Make<ShipBlockingFriendlyProvider>(_targets, detector, parentUnit);
  }

 private:
  CruiserTargetFactoriesProvider& Self() const { return const_cast<CruiserTargetFactoriesProvider&>(*this); }
  IManualDetectorProvider& CreateDetector(SceneObject& parent, const std::vector<ITarget*>& potentialTargets,
                                          float range, IRangeCalculator& calculator, IUpdater& updater) {
    auto& detector = _scene.Make<ManualProximityTargetDetector>(parent, potentialTargets, range, calculator);
    return _scene.Make<ManualDetectorProvider>(detector, updater);
  }

  Scene& _scene;
  ITargetFactoriesProvider& _targets;
  IUpdaterProvider& _updaters;
  ICruiser& _parentCruiser;
  ICruiser& _enemyCruiser;
  IRankedTargetTracker& _userChosenTargetTracker;

  GlobalTargetFinder _globalTargetFinder;
  BomberTargetRanker _bomberTargetRanker;
  RankedTargetTracker _bomberTracker;
  CompositeTracker _bomberComposite;
  TargetProcessor _bomberProcessor;
  battle::OffensiveBuildableTargetRanker _offensiveTargetRanker;
  RankedTargetTracker _offensiveTracker;
  CompositeTracker _offensiveComposite;
  TargetProcessor _offensiveProcessor;
  battle::StaticTargetProcessor _staticProcessor;
};

}  // namespace

ITargetFactoriesProvider* MakeTargetFactories(Scene& scene) { return &scene.Make<TargetFactoriesProvider>(scene); }

ICruiserTargetFactoriesProvider* MakeCruiserTargetFactories(IFactoryProvider& factoryProvider,
                                                            ICruiserSpecificFactories&, ICruiser& parentCruiser,
                                                            ICruiser& enemyCruiser,
                                                            IRankedTargetTracker& userChosenTargetTracker) {
  return &factoryProvider.Context().scene.Make<CruiserTargetFactoriesProvider>(factoryProvider, parentCruiser,
                                                                               enemyCruiser, userChosenTargetTracker);
}

UserChosenTarget MakeUserChosenTarget(Scene& scene, IPrioritisedSoundPlayer& soundPlayer,
                                      ITargetIndicator* targetIndicator) {
  auto& manager = scene.Make<UserChosenTargetManager>();
  return {scene.Make<UserChosenTargetHelper>(manager, soundPlayer, targetIndicator), manager};
}

}  // namespace warfleet::battle
