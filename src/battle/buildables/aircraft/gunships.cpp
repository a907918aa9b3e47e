/*
 * Moves gunships over their targets while their barrel wrappers do the shooting. The following
 * processor supplies _target through SetTarget, and a second, shorter-ranged tracker tells whether
 * that target is close; a change in either leads to ChooseMovementController, which picks patrol,
 * full-speed following or slow following. The role selects the patrol route, and a ramming gunship
 * goes into kamikaze mode at its first patrol point instead of following. The movement controllers
 * from Activate and the tracker must exist before a target can be followed.
 */
#include "battle/buildables/aircraft/gunships.h"

#include "battle/buildables/aircraft/aircraft_provider.h"
#include "battle/buildables/turrets/i_turrets.h"
#include "battle/combat/movement.h"
#include "battle/combat/target_processors.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<GunshipController> registered;

void GunshipController::AddFields(Fields& fields) {
  AircraftController::AddFields(fields);
  fields.Add("role", role);
  fields.Add("enemyHoverRangeInM", enemyHoverRangeInM).Within(0, 200);
  fields.Add("enemyFollowRangeInM", enemyFollowRangeInM).Within(0, 200);
  fields.Add("followingTargetProcessorWrapper", _followingTargetProcessorWrapper).Child("Following");
}

void GunshipController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                         const ILocTable& commonStrings) {
  _barrelWrappers = GameObject().FindAllBelow<IBarrelWrapper>();
  AircraftController::StaticInitialise(parent, healthBar, commonStrings);
  for (IBarrelWrapper* wrapper : _barrelWrappers) {
    wrapper->StaticInitialise();
    AddDamageStats(wrapper->DamageCapability());
  }
}

std::vector<SpriteRenderer*> GunshipController::GetInGameRenderers() const {
  // Sprites on objects that are inactive at the time of the call are not in the list.
  return GameObject().FindAllBelow<SpriteRenderer>(SceneObject::Inactive::LeftOut);
}

void GunshipController::Activate(const BuildableActivationArgs& args) {
  constexpr float withinRangeVelocityMultiplier = 0.5f;
  AircraftController::Activate(args);
  _isAtCruisingHeight = false;
  _target = nullptr;

  MakeForThisLife([this] {
    IMovementControllerFactory& factory = FactoryProvider().MovementControllerFactory();
    _outsideRangeMovementController = &factory.CreateFollowingXAxisMovementController(Body(), *this);
    // Wraps the gunship's own velocity: an aircraft that flies at 8 m/s follows at 4 m/s once its
    // target is in range.
    _inRangeMovementController = &factory.CreateFollowingXAxisMovementController(
        Body(), factory.CreateMultiplyingVelocityProvider(*this, withinRangeVelocityMultiplier));
  });
  // Both controllers get the same offset, so a switch between them doesn't shift the gunship out
  // of its place in the formation.
  _outsideRangeMovementController->SetXOffset(PlaceInFormation().x);
  _inRangeMovementController->SetXOffset(PlaceInFormation().x);
}

void GunshipController::ApplyVariantStats(const StatVariant& variant) {
  AircraftController::ApplyVariantStats(variant);
  for (IBarrelWrapper* wrapper : _barrelWrappers) wrapper->ApplyVariantStats(variant);
}

std::vector<PatrolPoint> GunshipController::GetPatrolPoints() {
  const auto onReached = [this] { OnFirstPatrolPointReached(); };
  switch (role) {
    case GunshipRole::Escort:
      return ProcessPatrolPoints(AircraftProvider().FindGunshipPatrolPoints(CruisingAltitudeInM()), onReached);
    case GunshipRole::Ram:
      // Uses the bombers' route, but only as far as its first point, where the callback starts the
      // ramming.
      return ProcessPatrolPoints(AircraftProvider().FindBomberPatrolPoints(CruisingAltitudeInM()), onReached);
    case GunshipRole::Siege: return GetSiegePatrolPoints();
  }
  // Reached only if role holds a value outside the enum.
  return {};
}

std::vector<PatrolPoint> GunshipController::GetSiegePatrolPoints() {
  // At least two points are needed here: one is erased and the next is changed through front().
  std::vector<Vector2> positions = AircraftProvider().FindVuravedivPatrolPoints(Position(), CruisingAltitudeInM());
  positions.erase(positions.begin());  // this point only leads clear of a launcher, which a gunship doesn't have
  for (Vector2& position : positions) position += PlaceInFormation();
  // No callback is passed, so _isAtCruisingHeight stays false and ChooseMovementController keeps
  // choosing the patrol. A siege gunship therefore doesn't leave its route to follow a target.
  std::vector<PatrolPoint> points = ProcessPatrolPoints(positions);
  points.front().RemoveOnceReached = true;  // this point is straight up and needed only once
  return points;
}

void GunshipController::OnBuildableCompleted() {
  AircraftController::OnBuildableCompleted();
  MakeForThisLife([this] { SetupTargetDetection(); });
}

void GunshipController::ShowCompleted() {
  AircraftController::ShowCompleted();
  _areBarrelsActive = true;
  for (IBarrelWrapper* wrapper : _barrelWrappers) {
    // The lambda refers to the loop variable, so it has to run before the loop moves on.
    MakeForThisLife([&] { wrapper->Initialise(*this, FactoryProvider(), CruiserSpecificFactories()); });
  }
}

void GunshipController::SetupTargetDetection() {
  TargetFactoriesProvider& targets = FactoryProvider().Targets();
  CruiserTargetFactoriesProvider& cruiserTargets = CruiserSpecificFactories().Targets();
  ITargetFilter& filter = targets.CreateTargetFilter(Opposite(GetFaction()), AttackCapabilities());
  // With the default ranges, an enemy ship 10 m away is followed at full speed, and one 4 m away
  // at half speed.
  _inRangeTargetDetector =
      &cruiserTargets.CreateEnemyShipTargetDetector(GameObject(), enemyHoverRangeInM, targets.BasicCalculator());
  _inRangeTargetFinder = &targets.CreateRangedTargetFinder(_inRangeTargetDetector->TargetDetector(), filter);
  _inRangeTargetTracker = &cruiserTargets.CreateTargetTracker(*_inRangeTargetFinder);
  // The target can come into range or leave it while _target stays the same. SetTarget isn't
  // called then, so this subscription makes the choice again.
  _inRangeTargetsChanged = _inRangeTargetTracker->TargetsChanged().Subscribe([this] { ChooseMovementController(); });

  ITargetProcessor& processor =
      _followingTargetProcessorWrapper->CreateTargetProcessor({.ParentTarget = *this,
                                                               .CruiserSpecificFactories = CruiserSpecificFactories(),
                                                               .TargetFactories = targets,
                                                               .AttackCapabilities = AttackCapabilities(),
                                                               .MaxRangeInM = enemyFollowRangeInM});
  // Comes last, because SetTarget can lead to a question to _inRangeTargetTracker, which must
  // exist by then.
  processor.AddTargetConsumer(*this);
}

void GunshipController::OnFirstPatrolPointReached() {
  _isAtCruisingHeight = true;
  if (role == GunshipRole::Ram) {
    Kamikaze(EnemyCruiser());
  } else {
    ChooseMovementController();
  }
}

void GunshipController::SetTarget(ITarget* target) {
  _target = target;
  // The inactive controller is told as well. Otherwise a later switch would make it follow an old
  // target.
  _outsideRangeMovementController->SetTarget(target);
  _inRangeMovementController->SetTarget(target);
  ChooseMovementController();
}

void GunshipController::ChooseMovementController() {
  // Changes in range can still be reported during a kamikaze flight, and without this check they
  // would replace its movement.
  if (IsInKamikazeMode()) return;
  if (!_isAtCruisingHeight || !_target) {
    Patrol();
  } else if (_inRangeTargetTracker->ContainsTarget(*_target)) {
    SetActiveMovementController(_inRangeMovementController);
  } else {
    SetActiveMovementController(_outsideRangeMovementController);
  }
}

void GunshipController::CleanUp() {
  StopDetectingTargets();
  const bool keepsFiring = role == GunshipRole::Ram;  // such a gunship fires until its life ends, even while it rams
  if (!keepsFiring) SilenceBarrels();
}

void GunshipController::StopDetectingTargets() {
  // The detector doubles as the sign that detection is running. It is null before completion and
  // after the first call, so the other pointers are used only when they were set.
  if (!_inRangeTargetDetector) return;
  std::exchange(_inRangeTargetDetector, nullptr)->DisposeManagedState();
  _followingTargetProcessorWrapper->DisposeManagedState();
  // Ended before the tracker is disposed of, so that no change reported during its disposal calls
  // ChooseMovementController.
  _inRangeTargetsChanged.End();
  _inRangeTargetTracker->DisposeManagedState();
  _inRangeTargetFinder->DisposeManagedState();
}

void GunshipController::OnLifeEnded() {
  AircraftController::OnLifeEnded();
  // Needed for the ramming role, whose barrels CleanUp leaves active. For the other roles CleanUp
  // has usually silenced them already, and this call does nothing.
  SilenceBarrels();
}

void GunshipController::SilenceBarrels() {
  // Also covers a gunship that was never completed, whose wrappers were not initialised.
  if (!_areBarrelsActive) return;
  _areBarrelsActive = false;
  for (IBarrelWrapper* wrapper : _barrelWrappers) wrapper->DisposeManagedState();
}

}  // namespace warfleet::battle
