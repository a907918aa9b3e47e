/*
 * Decides whether a ship sails or halts. Two providers each reduce what a detector finds to a
 * single blocking target, one for enemies and one for friends, and raise an event when it changes.
 * The decider combines these with the ship's own target and range, on every such event and in
 * every tick. Ships queuing behind one another also talk through it: a ship that is held up asks
 * the one ahead to give way.
 */
#include "battle/combat/ship_movement.h"

#include "battle/buildables/i_unit.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"

namespace warfleet::battle {

// Null means that nothing blocks the way. The new target is stored before the event is raised, so
// listeners that ask for it already get the new one.
void BroadcastingTargetProvider::Change(ITarget* target) {
  if (target == _target) return;
  _target = target;
  _targetChanged.Raise();
}

// Detections pass through the filter and finder to the tracker, and the processor reports to this
// object as its consumer.
ShipBlockingEnemyProvider::ShipBlockingEnemyProvider(CruiserTargetFactoriesProvider& cruiserTargets,
                                                     TargetFactoriesProvider& targets, ITargetDetector& enemyDetector,
                                                     IUnit& parentUnit) {
  ITargetFilter& filter = targets.CreateTargetFilter(Opposite(parentUnit.GetFaction()),
                                                     {TargetType::Ships, TargetType::Cruiser, TargetType::Buildings});
  _finder = &targets.CreateRangedTargetFinder(enemyDetector, filter);
  IRankedTargetTracker& tracker = cruiserTargets.CreateRankedTargetTracker(*_finder, targets.EqualTargetRanker());
  _targetProcessor = &cruiserTargets.CreateTargetProcessor(tracker);
  _targetProcessor->AddTargetConsumer(*this);
}

void ShipBlockingEnemyProvider::DisposeManagedState() {
  _targetProcessor->DisposeManagedState();
  _finder->DisposeManagedState();
}

ShipBlockingFriendlyProvider::ShipBlockingFriendlyProvider(TargetFactoriesProvider& targets,
                                                           ITargetDetector& friendDetector, IUnit& parentUnit) {
  ITargetFilter& isInFront = targets.CreateTargetInFrontFilter(parentUnit);
  _friendFinder = &targets.CreateRangedTargetFinder(
      friendDetector, targets.CreateTargetFilter(parentUnit.GetFaction(), {TargetType::Ships}));
  // Whether the friend is in front is tested only at the moment it is found. A friend found later
  // replaces the current one.
  Listen(_friendFinder->TargetFound(), [this, &isInFront](const TargetEventArgs& args) {
    if (!args.Target.IsDestroyed() && isInFront.IsMatch(args.Target)) Change(&args.Target);
  });
  Listen(_friendFinder->TargetLost(), [this](const TargetEventArgs& args) {
    // Losing a friend that was never in front, or that has been replaced, leaves the current
    // blocker in place.
    if (&args.Target == GetTarget()) Change(nullptr);
  });
}

void ShipBlockingFriendlyProvider::DisposeManagedState() {
  StopListening();
  _friendFinder->DisposeManagedState();
}

ShipRangeHelper::ShipRangeHelper(IShip& ship)
    : _ship(ship), _leewayInM(ship.ParentCruiser().FactoryProvider().Context().rules.combat.shipRangeLeewayInM) {}

// Measures to the target's near edge, taking half its width off the distance between the centres.
// With a distance of 30, a width of 10 and a leeway of 2, the result is 30 - 5 - 2 = 23, so a ship
// with an optimal range of 23 or more is in range.
bool ShipRangeHelper::IsTargetInRange(const ITarget& target) const {
  const float distanceToEdge = Distance(target.Position(), _ship.Position()) - target.Size().x / 2;
  return distanceToEdge - _leewayInM <= _ship.OptimalArmamentRangeInM();
}

ShipMovementDecider::ShipMovementDecider(IShip& ship, IBroadcastingTargetProvider& blockingEnemyProvider,
                                         IBroadcastingTargetProvider& blockingFriendlyProvider,
                                         ITargetTracker& inRangeTargetTracker, ITargetTracker& shipBlockerTargetTracker,
                                         ITargetRangeHelper& rangeHelper, IUpdater& updater)
    : _ship(ship),
      _blockingEnemyProvider(blockingEnemyProvider),
      _blockingFriendlyProvider(blockingFriendlyProvider),
      _inRangeTargetTracker(inRangeTargetTracker),
      _shipBlockerTargetTracker(shipBlockerTargetTracker),
      _rangeHelper(rangeHelper) {
  Listen(blockingEnemyProvider.TargetChanged(), [this] { DecideMovement(); });
  Listen(blockingFriendlyProvider.TargetChanged(), [this] { DecideMovement(); });
  // This tracker serves only as a trigger here; the decision doesn't read its targets.
  Listen(inRangeTargetTracker.TargetsChanged(), [this] { DecideMovement(); });
  Listen(shipBlockerTargetTracker.TargetsChanged(), [this] { DecideMovement(); });
  Listen(updater.Updated(), [this, &updater] { OnTick(updater.DeltaTime()); });
  DecideMovement();
}

void ShipMovementDecider::OnTick(float deltaTime) {
  _givesWayForS -= deltaTime;
  DecideMovement();  // checked in every tick, because no event is raised when a detected target comes into range
  // The cast gives null both when nothing is ahead and when the blocker isn't a ship. A ship that
  // already stands in its fighting position doesn't ask, as it has no need to advance.
  IShip* const shipAhead = dynamic_cast<IShip*>(_blockingFriendlyProvider.GetTarget());
  if (shipAhead && !IsInFightingPosition()) shipAhead->GiveWay();
}

void ShipMovementDecider::SetTarget(ITarget* target) {
  _highestPriorityTarget = target;
  DecideMovement();
}

// One reason is enough to halt. Giving way lifts only the last of them, so a ship that closes up
// still stops for whatever blocks it.
bool ShipMovementDecider::MustHalt() const {
  return _blockingEnemyProvider.GetTarget() || _blockingFriendlyProvider.GetTarget() ||
         _shipBlockerTargetTracker.ContainsTarget(_ship) || IsInFightingPosition();
}

// A ship that has the enemy cruiser in range only moves closer to let the ships behind it come into range, too.
bool ShipMovementDecider::IsInFightingPosition() const {
  const ITarget* const target = _highestPriorityTarget;
  if (!target) return false;
  const bool closesUp = _givesWayForS > 0 && !_ship.KeepDistanceFromEnemyCruiser();
  if (closesUp && target->GetTargetType() == TargetType::Cruiser) return false;
  return _rangeHelper.IsTargetInRange(*target);
}

// Ships behind this one ask again and again, so it keeps moving until they have enough room.
void ShipMovementDecider::GiveWay() {
  constexpr float afterEachRequestInS = 1;
  // Set rather than added to, so requests in every tick don't pile up: the ship stops giving way
  // about one second after the last of them.
  _givesWayForS = afterEachRequestInS;
}

// Starts or stops the ship only when its state differs from the decision, so calling this in every
// tick is harmless.
void ShipMovementDecider::DecideMovement() {
  const bool mustHalt = MustHalt();
  if (_ship.IsMoving() && mustHalt) _ship.StopMoving();
  if (!_ship.IsMoving() && !mustHalt) _ship.StartMoving();
}

void ShipMovementDecider::DisposeManagedState() {
  // Comes first, so that nothing raised while the providers are disposed of can set the ship
  // moving again.
  StopListening();
  _blockingEnemyProvider.DisposeManagedState();
  _blockingFriendlyProvider.DisposeManagedState();
  _inRangeTargetTracker.DisposeManagedState();
}

}  // namespace warfleet::battle
