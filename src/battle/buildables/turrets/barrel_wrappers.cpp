/*
 * Runs a weapon that has one or more barrels: it adds up their figures, equips them for aiming and
 * keeps them pointed at a target. StaticInitialise must come first, because it collects the
 * barrels and creates the damage capability that Initialise reads. Initialise hands each barrel
 * its arguments and registers the wrapper with a target processor, which supplies the best target
 * through SetTarget. SimulateStep then watches the first barrel and looks for a substitute while
 * the best target stays out of reach. Subclasses shape the weapon by overriding the Create methods
 * that Initialise calls.
 */
#include "battle/buildables/turrets/barrel_wrappers.h"

#include "battle/combat/target_processors.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<DirectFireBarrelWrapper, AntiAirTurretBarrelWrapper, CIWSBarrelWrapper,
                                AircraftBarrelWrapper, VuravedivBarrelWrapper, InvisibleDirectFireBarrelWrapper,
                                SamSiteBarrelWrapper, GravityAffectedBarrelWrapper, MortarFireBarrelWrapper,
                                MissileLauncherBarrelWrapper, RocketLauncherBarrelWrapper, StationaryBarrelWrapper,
                                ClosestPositionFinderWrapper>
    registered;

void BarrelWrapper::AddFields(Fields& fields) { fields.Add("firingSound", firingSound); }

void BarrelWrapper::StaticInitialise() {
  _barrels = GameObject().FindAllBelow<BarrelController>();
  // Other methods use the first barrel without a check, so a wrapper without barrels is refused
  // here.
  if (_barrels.empty()) throw std::runtime_error(GameObject().name + " has no barrel");
  _renderers.clear();
  for (BarrelController* barrel : _barrels) {
    // A barrel fills its renderer list and creates its damage capability in this call, so both can
    // be read only after it.
    barrel->StaticInitialise();
    _renderers.insert(_renderers.end(), barrel->Renderers().begin(), barrel->Renderers().end());
  }
  constexpr float damageNotYetKnown = 0;
  // The first barrel's attack capabilities stand for the whole wrapper. The object must exist
  // before UpdateDamageAndRange, which replaces the zero.
  _damageCapability = std::make_unique<battle::DamageCapability>(
      damageNotYetKnown, _barrels.front()->GetDamageCapability().AttackCapabilities());
  UpdateDamageAndRange();
}

// Adds up the damage of the barrels but takes the largest of their ranges and of their minimum
// ranges. Two barrels with 10 and 15 damage per second, ranges of 20 and 25 m and minimum ranges
// of 5 and 8 m give 25 damage per second, a range of 25 m and a minimum of 8 m.
void BarrelWrapper::UpdateDamageAndRange() {
  float damagePerS = 0;
  _rangeInM = _minRangeInM = 0;
  for (const BarrelController* barrel : _barrels) {
    damagePerS += barrel->GetDamageCapability().DamagePerS();
    _rangeInM = std::max(_rangeInM, barrel->GetTurretStats().RangeInM());
    _minRangeInM = std::max(_minRangeInM, barrel->GetTurretStats().MinRangeInM());  // so that all barrels can fire
  }
  _damageCapability->SetDamagePerS(damagePerS);
}

void BarrelWrapper::Initialise(IBuildable& parent, IFactoryProvider& factoryProvider,
                               ICruiserSpecificFactories& factories, BoostProviders* localBoostProviders,
                               BoostProviders* globalFireRateBoostProviders, IAnimation* barrelFiringAnimation) {
  // Shared by all barrels:
  ITargetFilter& filter = CreateTargetFilter(factoryProvider.Targets(), Opposite(parent.GetFaction()));
  // The first barrel's projectile decides the arc for all barrels, so they are expected to fire
  // projectiles that fly alike.
  IAngleCalculator& angleCalculator = CreateAngleCalculator(_barrels.front()->GetProjectileStats());
  const IAttackablePositionFinder& positionFinder = ChoosePositionFinder();
  // Callers may pass null for either list of boosts, but a barrel needs an object, so the dummy
  // list takes its place.
  BoostProviders& noBoosts = factories.GlobalBoostProviders().DummyBoostProviders;

  for (BarrelController* barrel : _barrels) {
    barrel->Initialise({
        .Updater = factoryProvider.UpdaterProvider().BarrelControllerUpdater(),
        .TargetFilter = filter,
        .TargetPositionPredictor = CreateTargetPositionPredictor(factoryProvider.TargetPositionPredictorFactory()),
        .AngleCalculator = angleCalculator,
        .AttackablePositionFinder = positionFinder,
        .AccuracyAdjuster = CreateAccuracyAdjuster(angleCalculator, *barrel, factoryProvider.Context().random),
        .RotationMovementController =
            CreateRotationMovementController(*barrel, factoryProvider.MovementControllerFactory()),
        .MinRangeInM = MinRangeToValidate(),
        .AngleLimiter = CreateAngleLimiter(),
        .FactoryProvider = factoryProvider,
        .CruiserSpecificFactories = factories,
        .Parent = parent,
        .LocalBoostProviders = localBoostProviders ? *localBoostProviders : noBoosts,
        .GlobalFireRateBoostProviders = globalFireRateBoostProviders ? *globalFireRateBoostProviders : noBoosts,
        .EnemyCruiser = parent.EnemyCruiser(),
        .FiringSound = firingSound,
        .BarrelFiringAnimation = barrelFiringAnimation ? barrelFiringAnimation : FindFiringAnimation(*barrel),
    });
  }
  // Comes last, so that each barrel has its arguments before the processor can hand over a target.
  StartTargeting(parent, factoryProvider.Targets(), factories);
}

void BarrelWrapper::StartTargeting(ITarget& parent, TargetFactoriesProvider& targets,
                                   ICruiserSpecificFactories& factories) {
  _targetProcessorWrapper = &GameObject().GetBelow<TargetProcessorWrapper>();
  // The processor searches with the combined ranges and capabilities, so UpdateDamageAndRange must
  // have run by now.
  _targetProcessor =
      &_targetProcessorWrapper->CreateTargetProcessor({.ParentTarget = parent,
                                                       .CruiserSpecificFactories = factories,
                                                       .TargetFactories = targets,
                                                       .AttackCapabilities = _damageCapability->AttackCapabilities(),
                                                       .MaxRangeInM = _rangeInM,
                                                       .MinRangeInM = _minRangeInM});
  _targetProcessor->AddTargetConsumer(*this);
}

// The finders hold no state, so one static instance of each serves all wrappers.
const IAttackablePositionFinder& BarrelWrapper::ChoosePositionFinder() const {
  static const DummyPositionFinder centre;
  static const ClosestPositionFinder nearEnd;
  if (GameObject().Find<ClosestPositionFinderWrapper>()) return nearEnd;
  return centre;
}

// Prefers an animation on the barrel's own object to one on the wrapper's. The result may be null,
// which the barrel checks for when it shows a shot.
IAnimation* BarrelWrapper::FindFiringAnimation(const BarrelController& barrel) const {
  IAnimation* const ownAnimation = barrel.GameObject().Find<IAnimation>();
  return ownAnimation ? ownAnimation : GameObject().Find<IAnimation>();
}

void BarrelWrapper::ApplyVariantStats(const StatVariant& variant) {
  for (BarrelController* barrel : _barrels) barrel->ApplyVariantStats(variant);
  // The barrels must have taken on the variant first, because the totals are read back from them.
  UpdateDamageAndRange();
}

void BarrelWrapper::SetTarget(ITarget* target) {
  _bestTarget = target;
  // Ends the watch on any substitute before aiming again. Otherwise the destruction of the old
  // substitute would later clear the new target from the barrels.
  _substituteDestroyed.End();
  _substituteDeactivated.End();
  AimAt(target);
}

// Leaves _bestTarget alone. HasSubstitute relies on the difference between that and what the
// barrels aim at.
void BarrelWrapper::AimAt(ITarget* target) {
  for (BarrelController* barrel : _barrels) barrel->SetTarget(target);
}

// If the barrels haven't been able to reach the best target for a while, looks for a substitute that they can reach,
// and returns to the best one as soon as possible.
void BarrelWrapper::SimulateStep(float deltaTime) {
  constexpr float patienceInS = 0.5f, secondsBetweenSearches = 0.5f;
  // There is no processor before Initialise or after DisposeManagedState.
  if (!_targetProcessor) return;
  // The first barrel speaks for all of them, here and in the search for a reachable target.
  const bool isOutOfReach = _barrels.front()->TimeOutOfReachInS() > patienceInS;
  // The search goes on while a substitute is held, because that is how the wrapper notices that
  // the best target can be reached again.
  const bool mustSearch = isOutOfReach || HasSubstitute();
  if (!mustSearch) return;

  // Time counts only while a search is needed and is kept in between, so the first search of a new
  // spell may come sooner than half a second.
  _timeSinceSearchInS += deltaTime;
  if (_timeSinceSearchInS < secondsBetweenSearches) return;
  _timeSinceSearchInS = 0;
  SwitchToReachableTarget();
}

// Aims at a substitute if only that can be reached, and otherwise at the best target.
void BarrelWrapper::SwitchToReachableTarget() {
  ITarget* const reachable =
      _targetProcessor->FindTarget([this](const ITarget& each) { return _barrels.front()->CanHit(each); });
  // If nothing can be reached, or the best target can, no substitute is needed, and the branch
  // below gives up any that is held.
  const bool needsSubstitute = reachable && reachable != _bestTarget;
  if (needsSubstitute) {
    AimAtSubstitute(*reachable);
  } else if (HasSubstitute()) {
    // Passing the best target through SetTarget, rather than AimAt, also ends the subscriptions to
    // the substitute.
    SetTarget(_bestTarget);
  }
}

// The barrels forget a substitute that is destroyed. They also forget a unit that leaves the battle, because it may
// return from its pool on either side.
void BarrelWrapper::AimAtSubstitute(ITarget& substitute) {
  // Searches repeat while a substitute is held and often find the same one. Its subscriptions then
  // stay as they are.
  const bool isAimedAt = _barrels.front()->CurrentTarget() == &substitute;
  if (isAimedAt) return;
  AimAt(&substitute);
  // Once the barrels aim at nothing while there is still a best target, HasSubstitute is true, so
  // SimulateStep goes on searching.
  const auto forget = [this] { AimAt(nullptr); };
  _substituteDestroyed = substitute.Destroyed().Subscribe(forget);
  const auto* const unit = dynamic_cast<const IUnit*>(&substitute);
  // A target that isn't a unit gets an empty subscription, which replaces the one for an earlier
  // unit.
  _substituteDeactivated = unit ? unit->Deactivated().Subscribe(forget) : Subscription();
}

void BarrelWrapper::DisposeManagedState() {
  // Ends the subscriptions too, so that no substitute can call back into the wrapper after this.
  SetTarget(nullptr);
  // The pointer is null before the wrapper is removed as a consumer, so SimulateStep does nothing
  // from here on and a second call skips the removal.
  if (_targetProcessor) std::exchange(_targetProcessor, nullptr)->RemoveTargetConsumer(*this);
  Dispose(_targetProcessorWrapper);
  for (BarrelController* barrel : _barrels) barrel->CleanUp();
}

ITargetFilter& BarrelWrapper::CreateTargetFilter(TargetFactoriesProvider& factory, Faction enemyFaction) {
  return factory.CreateTargetFilter(enemyFaction, _damageCapability->AttackCapabilities());
}
ITargetPositionPredictor& BarrelWrapper::CreateTargetPositionPredictor(ITargetPositionPredictorFactory& factory) {
  return factory.CreateDummyPredictor();
}
IAngleCalculator& BarrelWrapper::CreateAngleCalculator(const IProjectileStats&) {
  return GetScene().Make<AngleCalculator>();
}
IRotationMovementController& BarrelWrapper::CreateRotationMovementController(BarrelController& barrel,
                                                                             IMovementControllerFactory& factory) {
  return factory.CreateRotationMovementController(barrel.GetTurretStats().TurretRotateSpeedInDegrees(),
                                                  barrel.GameObject());
}
// The dummy returns the ideal angle and holds no state, so all wrappers can share it.
IAccuracyAdjuster& BarrelWrapper::CreateAccuracyAdjuster(IAngleCalculator&, BarrelController&, Random&) {
  static DummyAccuracyAdjuster exact;
  return exact;
}

ITargetPositionPredictor& LeadingDirectFireBarrelWrapper::CreateTargetPositionPredictor(
    ITargetPositionPredictorFactory& factory) {
  return factory.CreateLinearPredictor();
}

// With a controller that reports being on target from the start, a barrel may fire as soon as its
// target is in range and its fire interval allows.
IRotationMovementController& InvisibleDirectFireBarrelWrapper::CreateRotationMovementController(
    BarrelController&, IMovementControllerFactory& factory) {
  return factory.CreateDummyRotationMovementController(/*isOnTarget=*/true);
}

// Ignores the faction, because the filter is to accept one target only. SamSiteBarrelController
// names that target each time it fires and expects this type of filter.
ITargetFilter& SamSiteBarrelWrapper::CreateTargetFilter(TargetFactoriesProvider& factory, Faction) {
  return factory.CreateExactMatchTargetFilter();
}

void GravityAffectedBarrelWrapper::AddFields(Fields& fields) {
  BarrelWrapper::AddFields(fields);
  fields.Add("useLowerArc", useLowerArc);
}

IAngleCalculator& GravityAffectedBarrelWrapper::CreateAngleCalculator(const IProjectileStats& projectileStats) {
  using Arc = GravityAffectedAngleCalculator::Arc;
  // Reads useLowerArc once, during Initialise. Changing it later has no effect on this calculator.
  return GetScene().Make<GravityAffectedAngleCalculator>(projectileStats, useLowerArc ? Arc::Lower : Arc::Upper);
}

IAccuracyAdjuster& GravityAffectedBarrelWrapper::CreateAccuracyAdjuster(IAngleCalculator& angleCalculator,
                                                                        BarrelController& barrel, Random& random) {
  // At an accuracy of 1 or more there is nothing to spread, so the exact adjuster is used. At 0.9,
  // for example, the barrel gets its own adjuster with a horizontal margin of 0.75 m.
  if (barrel.GetTurretStats().Accuracy() >= 1)
    return BarrelWrapper::CreateAccuracyAdjuster(angleCalculator, barrel, random);
  return GetScene().Make<AccuracyAdjuster>(angleCalculator, barrel.GetTurretStats(), random,
                                           Vector2{AccuracyAdjuster::TARGET_X_MARGIN_IN_M, 0});
}

ITargetPositionPredictor& MortarFireBarrelWrapper::CreateTargetPositionPredictor(
    ITargetPositionPredictorFactory& factory) {
  return factory.CreateMortarPredictor();
}

IAngleCalculator& StaticBarrelWrapper::CreateAngleCalculator(const IProjectileStats&) {
  // Asks for the angle once, during Initialise, when the barrels are already known. The calculator
  // then returns that number for every target.
  return GetScene().Make<StaticAngleCalculator>(DesiredAngleInDegrees());
}

IRotationMovementController& StationaryBarrelWrapper::CreateRotationMovementController(
    BarrelController&, IMovementControllerFactory& factory) {
  // The barrel never turns, and its desired angle is the one it already has, so it counts as on
  // target.
  return factory.CreateDummyRotationMovementController(/*isOnTarget=*/true);
}

}  // namespace warfleet::battle
