/*
 * Lets components on a game object choose how a shooter picks its targets. CreateTargetProcessor
 * defers to the wrapper's own CreateTargetProcessorInternal and keeps the result for
 * DisposeManagedState. The proximity wrappers build a chain of detector, finder, tracker and
 * processor, and differ in how CreateTargetFinder sets up detection. The ship wrapper merges three
 * trackers, while the global and static wrappers return a processor that the cruiser's shooters
 * share.
 */
#include "battle/combat/target_processors.h"

#include "battle/combat/detectors.h"
#include "battle/factories.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<EqualTargetRankerWrapper, ShipTargetRankerWrapper,
                                OffensiveBuildableTargetRankerWrapper, ProximityTargetProcessorWrapper,
                                CircleProximityTargetProcessorWrapper, SquareProximityTargetProcessorWrapper,
                                ManualProximityTargetProcessorWrapper, MinRangeProximityTargetProcessorWrapper,
                                ShipTargetProcessorWrapper, GlobalTargetProcessorWrapper, StaticTargetProcessorWrapper>
    registered;

ITargetProcessor& TargetProcessorWrapper::CreateTargetProcessor(const TargetProcessorArgs& args) {
  _targetProcessor = &CreateTargetProcessorInternal(args);
  return *_targetProcessor;
}

void TargetProcessorWrapper::DisposeManagedState() { Dispose(_targetProcessor); }

void ProximityTargetProcessorWrapper::AddFields(Fields& fields) {
  fields.Add("considerUserChosenTarget", considerUserChosenTarget);
}

// The ranking depends on which ranker wrapper is attached to the same game object, so it can be
// changed without touching this class.
ITargetRanker& ProximityTargetProcessorWrapper::CreateTargetRanker(TargetFactoriesProvider& rankerFactory) {
  return GameObject().Get<ITargetRankerWrapper>().CreateTargetRanker(rankerFactory);
}

ITargetProcessor& ProximityTargetProcessorWrapper::CreateTargetProcessorInternal(const TargetProcessorArgs& args) {
  CruiserTargetFactoriesProvider& cruiserTargets = args.CruiserSpecificFactories.Targets();
  _targetFinder = &CreateTargetFinder(args);
  IRankedTargetTracker& ranked =
      cruiserTargets.CreateRankedTargetTracker(*_targetFinder, CreateTargetRanker(args.TargetFactories));
  _targetTracker = &ranked;
  if (considerUserChosenTarget) {
    // This second tracker doesn't rank. It tells the chosen-target tracker what is in range, so
    // that the player's choice counts only while this shooter can reach it.
    ITargetTracker& inRange = cruiserTargets.CreateTargetTracker(*_targetFinder);
    IRankedTargetTracker& chosen = cruiserTargets.CreateUserChosenInRangeTargetTracker(inRange);
    _targetTracker = &cruiserTargets.CreateCompositeTracker({&ranked, &chosen});
  }
  return cruiserTargets.CreateTargetProcessor(*_targetTracker);
}

static ITargetFilter& CreateFilter(const TargetProcessorArgs& args) {
  return args.TargetFactories.CreateTargetFilter(Opposite(args.ParentTarget.GetFaction()), args.AttackCapabilities);
}

ITargetFinder& ProximityTargetProcessorWrapper::CreateTargetFinder(const TargetProcessorArgs& args) {
  auto& detector = GameObject().GetBelow<CircleTargetDetectorController>();
  detector.Initialise(args.MaxRangeInM);
  return args.TargetFactories.CreateRangedTargetFinder(detector, CreateFilter(args));
}

// An override has to call this one, as the manual wrapper does, or the processor, finder and
// tracker are left undisposed.
void ProximityTargetProcessorWrapper::DisposeManagedState() {
  TargetProcessorWrapper::DisposeManagedState();
  Dispose(_targetFinder);
  Dispose(_targetTracker);
}

// Unlike the base version, it passes no range on, so args.MaxRangeInM has no effect here.
ITargetFinder& CircleProximityTargetProcessorWrapper::CreateTargetFinder(const TargetProcessorArgs& args) {
  return args.TargetFactories.CreateRangedTargetFinder(GameObject().GetBelow<TargetDetectorController>(),
                                                       CreateFilter(args));
}

ITargetFinder& ManualProximityTargetProcessorWrapper::CreateTargetFinder(const TargetProcessorArgs& args) {
  // Only enemy ships are polled, so aircraft are never found this way, even if AttackCapabilities
  // includes them. The provider is kept so that its polling can be ended.
  _manualDetectorProvider = &args.CruiserSpecificFactories.Targets().CreateEnemyShipTargetDetector(
      args.ParentTarget.GameObject(), args.MaxRangeInM, args.TargetFactories.BasicCalculator());
  return args.TargetFactories.CreateRangedTargetFinder(_manualDetectorProvider->TargetDetector(), CreateFilter(args));
}

void ManualProximityTargetProcessorWrapper::DisposeManagedState() {
  ProximityTargetProcessorWrapper::DisposeManagedState();
  Dispose(_manualDetectorProvider);
}

ITargetFinder& MinRangeProximityTargetProcessorWrapper::CreateTargetFinder(const TargetProcessorArgs& args) {
  // Both detectors have the same type, so only the child names tell them apart. Renaming either
  // child breaks the lookup.
  auto& maxRangeDetector = GameObject().Child("MaxRangeDetector").Get<CircleTargetDetectorController>();
  auto& minRangeDetector = GameObject().Child("MinRangeDetector").Get<CircleTargetDetectorController>();
  maxRangeDetector.Initialise(args.MaxRangeInM);
  minRangeDetector.Initialise(args.MinRangeInM);
  return args.TargetFactories.CreateMinRangeTargetFinder(maxRangeDetector, minRangeDetector, CreateFilter(args));
}

IRankedTargetTracker& ShipTargetProcessorWrapper::TrackTargetsInRange(const TargetProcessorArgs& args) {
  _inRangeTargetFinder = &CreateTargetFinder(args);
  ITargetRanker& ranker = CreateTargetRanker(args.TargetFactories);
  return args.CruiserSpecificFactories.Targets().CreateRankedTargetTracker(*_inRangeTargetFinder, ranker);
}

IRankedTargetTracker& ShipTargetProcessorWrapper::TrackAttackers(const TargetProcessorArgs& args) {
  constexpr int rankBoost = 200;  // more than any target's own rank
  TargetFactoriesProvider& targets = args.TargetFactories;
  // Attackers use the ship ranker even if CreateTargetRanker supplies another for targets in
  // range. Ranks from both meet in one composite, so a ranker that went above 200 could put a
  // target ahead of an attacker.
  ITargetRanker& ranker = targets.CreateBoostedRanker(targets.ShipTargetRanker(), rankBoost);
  // Needs no detector, so an attacker beyond MaxRangeInM can count too. The filter still leaves
  // out attackers that the ship can't hit.
  _attackingTargetFinder = &targets.CreateAttackingTargetFinder(args.ParentTarget, CreateFilter(args));
  return args.CruiserSpecificFactories.Targets().CreateRankedTargetTracker(*_attackingTargetFinder, ranker);
}

// A ship prefers the player's chosen target, then its attackers, then whatever else is in range.
ITargetProcessor& ShipTargetProcessorWrapper::CreateTargetProcessorInternal(const TargetProcessorArgs& args) {
  IRankedTargetTracker& inRange = TrackTargetsInRange(args);
  IRankedTargetTracker& attackers = TrackAttackers(args);
  _ownTrackers = {&inRange, &attackers};

  CruiserTargetFactoriesProvider& factories = args.CruiserSpecificFactories.Targets();
  IRankedTargetTracker& chosenByPlayer = factories.UserChosenTargetTracker();
  return factories.CreateTargetProcessor(factories.CreateCompositeTracker({&inRange, &attackers, &chosenByPlayer}));
}

// Doesn't dispose of the tracker for the player's chosen target, because all ships share it.
void ShipTargetProcessorWrapper::DisposeManagedState() {
  TargetProcessorWrapper::DisposeManagedState();
  // Empties the field before the loop, so a repeated call can't dispose of the same trackers
  // twice. The trackers go before the finders that feed them.
  for (IRankedTargetTracker* tracker : std::exchange(_ownTrackers, {})) tracker->DisposeManagedState();
  Dispose(_attackingTargetFinder);
  if (_inRangeTargetFinder) _inRangeTargetFinder->DisposeManagedState();
}

// The shared processor covers the enemy cruiser at any distance, so the range and attack
// capabilities in args are ignored.
ITargetProcessor& GlobalTargetProcessorWrapper::CreateTargetProcessorInternal(const TargetProcessorArgs& args) {
  return args.CruiserSpecificFactories.Targets().OffensiveBuildableTargetProcessor();
}

// Nothing is searched for or ranked: this processor was made for the enemy cruiser and keeps to
// it.
ITargetProcessor& StaticTargetProcessorWrapper::CreateTargetProcessorInternal(const TargetProcessorArgs& args) {
  return args.CruiserSpecificFactories.Targets().StaticTargetProcessor();
}

}  // namespace warfleet::battle
