/*
 * Builds the links of the targeting chain as scene objects and wires them together. A detector
 * feeds a finder, which applies a filter; a tracker ranks what is found, and a processor works
 * from the tracker's result. TargetFactoriesProvider makes the parts that don't depend on a
 * cruiser, and CruiserTargetFactoriesProvider adds those that need a cruiser, the updaters or the
 * player's chosen target. Create methods make a new part per call, whereas the accessors for
 * rankers, calculators and shared processors hand out one instance.
 */
#include "battle/assembly.h"
#include "battle/combat/detectors.h"
#include "battle/combat/finders.h"
#include "battle/combat/ship_movement.h"
#include "battle/combat/trackers.h"
#include "battle/combat/user_target.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

TargetFactoriesProvider::TargetFactoriesProvider(Scene& scene)
    : _scene(scene),
      _equalTargetRanker(scene.Make<battle::EqualTargetRanker>()),
      _shipTargetRanker(scene.Make<battle::ShipTargetRanker>()),
      _offensiveBuildableTargetRanker(scene.Make<battle::OffensiveBuildableTargetRanker>()),
      _basicCalculator(scene.Make<battle::BasicCalculator>()),
      _sizeInclusiveCalculator(scene.Make<battle::SizeInclusiveCalculator>()) {}

ITargetFinder& TargetFactoriesProvider::CreateRangedTargetFinder(ITargetDetector& detector, ITargetFilter& filter) {
  return _scene.Make<RangedTargetFinder>(detector, filter);
}
// Both detectors have the same type, so swapping them would still compile. The outer range comes
// first, here and in the finder's constructor.
ITargetFinder& TargetFactoriesProvider::CreateMinRangeTargetFinder(ITargetDetector& max, ITargetDetector& min,
                                                                   ITargetFilter& filter) {
  return _scene.Make<MinRangeTargetFinder>(max, min, filter);
}
ITargetFinder& TargetFactoriesProvider::CreateAttackingTargetFinder(IDamagable& parent, ITargetFilter& filter) {
  return _scene.Make<AttackingTargetFinder>(parent, filter);
}

ITargetFilter& TargetFactoriesProvider::CreateTargetFilter(Faction faction) {
  return _scene.Make<FactionTargetFilter>(faction);
}
// The faction is that of the targets to accept, not the shooter's. The processor wrappers
// therefore pass the opposite of their parent's faction.
ITargetFilter& TargetFactoriesProvider::CreateTargetFilter(Faction faction, TargetTypes types) {
  return _scene.Make<FactionAndTargetTypeFilter>(faction, types);
}
ITargetFilter& TargetFactoriesProvider::CreateDummyTargetFilter(bool isMatchResult) {
  return _scene.Make<DummyTargetFilter>(isMatchResult);
}
ITargetFilter& TargetFactoriesProvider::CreateTargetInFrontFilter(IUnit& source) {
  return _scene.Make<TargetInFrontFilter>(source);
}
IExactMatchTargetFilter& TargetFactoriesProvider::CreateExactMatchTargetFilter(ITarget* target) {
  return _scene.Make<ExactMatchTargetFilter>(target);
}
IExactMatchTargetFilter& TargetFactoriesProvider::CreateMulitpleExactMatchTargetFilter() {
  return _scene.Make<MultipleExactMatchesTargetFilter>();
}

ITargetRanker& TargetFactoriesProvider::CreateBoostedRanker(ITargetRanker& base, int rankBoost) {
  return _scene.Make<BoostedRanker>(base, rankBoost);
}
ITargetRangeHelper& TargetFactoriesProvider::CreateShipRangeHelper(IShip& ship) {
  return _scene.Make<ShipRangeHelper>(ship);
}

// Makes a processor that chooses from all targets that are found, and prefers the one that the player has chosen.
static ITargetProcessor& MakeProcessor(CruiserTargetFactoriesProvider& factories, ITargetFinder& finder,
                                       ITargetRanker& ranker) {
  // Each call gets its own ranked tracker, because the ranker differs between processors, but the
  // player's choice comes from the one tracker that the cruiser shares.
  IRankedTargetTracker& found = factories.CreateRankedTargetTracker(finder, ranker);
  IRankedTargetTracker& chosen = factories.UserChosenTargetTracker();
  return factories.CreateTargetProcessor(factories.CreateCompositeTracker({&chosen, &found}));
}

// Members are initialised in the order in which the class declares them. _scene must stay ahead of
// _staticTargetProcessor, whose initialiser already uses it.
CruiserTargetFactoriesProvider::CruiserTargetFactoriesProvider(IFactoryProvider& factoryProvider,
                                                               ICruiser& parentCruiser, ICruiser& enemyCruiser,
                                                               IRankedTargetTracker& userChosenTargetTracker)
    : _scene(factoryProvider.Context().scene),
      _targets(factoryProvider.Targets()),
      _updaters(factoryProvider.UpdaterProvider()),
      _parentCruiser(parentCruiser),
      _enemyCruiser(enemyCruiser),
      _userChosenTargetTracker(userChosenTargetTracker),
      _staticTargetProcessor(_scene.Make<battle::StaticTargetProcessor>(enemyCruiser)) {
  auto& allTargets = _scene.Make<GlobalTargetFinder>(enemyCruiser);
  // MakeProcessor calls back into this object before its constructor has finished. That works
  // because the methods it uses need only _scene and _userChosenTargetTracker, which are set by
  // now.
  _bomberTargetProcessor = &MakeProcessor(*this, allTargets, _scene.Make<BomberTargetRanker>());
  _offensiveBuildableTargetProcessor = &MakeProcessor(*this, allTargets, _targets.OffensiveBuildableTargetRanker());
  allTargets.EmitCruiserAsGlobalTarget();  // called last, so that the trackers are already listening
}

ITargetProcessor& CruiserTargetFactoriesProvider::CreateTargetProcessor(IRankedTargetTracker& tracker) {
  return _scene.Make<TargetProcessor>(tracker);
}

// Combines a shooter's own in-range tracker with the cruiser-wide chosen target, so that the
// player's choice can be limited to what this shooter can reach.
IRankedTargetTracker& CruiserTargetFactoriesProvider::CreateUserChosenInRangeTargetTracker(ITargetTracker& inRange) {
  return _scene.Make<UserChosenInRangeTargetTracker>(inRange, _userChosenTargetTracker);
}
IRankedTargetTracker& CruiserTargetFactoriesProvider::CreateRankedTargetTracker(ITargetFinder& finder,
                                                                                ITargetRanker& ranker) {
  return _scene.Make<RankedTargetTracker>(finder, ranker);
}
// The array behind an initializer_list lasts only until the caller's full expression ends, so the
// pointers have to be copied to be kept.
IRankedTargetTracker& CruiserTargetFactoriesProvider::CreateCompositeTracker(
    std::initializer_list<IRankedTargetTracker*> trackers) {
  return _scene.Make<CompositeTracker>(trackers);
}
ITargetTracker& CruiserTargetFactoriesProvider::CreateTargetTracker(ITargetFinder& finder) {
  return _scene.Make<TargetTracker>(finder);
}

// The updater sets how often the detector is polled, so each caller below trades a quick reaction
// against less work. Whoever receives the provider must dispose of it to end the polling.
IManualDetectorProvider& CruiserTargetFactoriesProvider::CreateDetector(SceneObject& parent,
                                                                        const std::vector<ITarget*>& potentialTargets,
                                                                        float range, IRangeCalculator& calculator,
                                                                        IUpdater& updater) {
  auto& detector = _scene.Make<ManualProximityTargetDetector>(parent, potentialTargets, range, calculator);
  return _scene.Make<ManualDetectorProvider>(detector, updater);
}
IManualDetectorProvider& CruiserTargetFactoriesProvider::CreateEnemyShipTargetDetector(SceneObject& parent, float range,
                                                                                       IRangeCalculator& calculator) {
  return CreateDetector(parent, _enemyCruiser.UnitTargets().Ships(), range, calculator, _updaters.SlowUpdater());
}
IManualDetectorProvider& CruiserTargetFactoriesProvider::CreateFriendlyShipTargetDetector(
    SceneObject& parent, float range, IRangeCalculator& calculator) {
  return CreateDetector(parent, _parentCruiser.UnitTargets().Ships(), range, calculator, _updaters.PhysicsUpdater());
}
IManualDetectorProvider& CruiserTargetFactoriesProvider::CreateEnemyAircraftTargetDetector(
    SceneObject& parent, float range, IRangeCalculator& calculator) {
  return CreateDetector(parent, _enemyCruiser.UnitTargets().Aircraft(), range, calculator, _updaters.VerySlowUpdater());
}
IManualDetectorProvider& CruiserTargetFactoriesProvider::CreateEnemyShipAndAircraftTargetDetector(
    SceneObject& parent, float range, IRangeCalculator& calculator) {
  return CreateDetector(parent, _enemyCruiser.UnitTargets().ShipsAndAircraft(), range, calculator,
                        _updaters.VerySlowUpdater());
}

// The target is taken by reference, so GetTarget never returns null here, and the target must
// outlive the provider.
ITargetProvider& CruiserTargetFactoriesProvider::CreateStaticTargetProvider(ITarget& target) {
  return _scene.Make<StaticTargetProvider>(target);
}
// Needs both factories, because the provider keeps a finder and a processor of its own. It is also
// a target consumer, and hands targets given to its SetTarget on to Change.
IBroadcastingTargetProvider& CruiserTargetFactoriesProvider::CreateShipBlockingEnemyProvider(ITargetDetector& detector,
                                                                                             IUnit& parentUnit) {
  return _scene.Make<ShipBlockingEnemyProvider>(*this, _targets, detector, parentUnit);
}
IBroadcastingTargetProvider& CruiserTargetFactoriesProvider::CreateShipBlockingFriendlyProvider(
    ITargetDetector& detector, IUnit& parentUnit) {
  return _scene.Make<ShipBlockingFriendlyProvider>(_targets, detector, parentUnit);
}

// The helper is built on the same manager that is returned beside it, so the two deal with one
// chosen target.
UserChosenTarget MakeUserChosenTarget(Scene& scene, IPrioritisedSoundPlayer& soundPlayer,
                                      ITargetIndicator* targetIndicator) {
  auto& manager = scene.Make<UserChosenTargetManager>();
  return {scene.Make<UserChosenTargetHelper>(manager, soundPlayer, targetIndicator), manager};
}

}  // namespace warfleet::battle
