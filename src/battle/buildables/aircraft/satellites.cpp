/*
 * Completes satellites as soon as their construction starts and sends them along routes whose
 * opening points are used only once. VuravedivController interrupts its route at the first patrol
 * point: it stops steering, turns its wings, and patrols again when the left wing reports its
 * angle. Its barrel works from ShowCompleted until CleanUp, with _isArmed recording whether there
 * is something to shut down.
 */
#include "battle/buildables/aircraft/satellites.h"

#include "battle/buildables/aircraft/aircraft_provider.h"
#include "battle/buildables/turrets/i_turrets.h"
#include "battle/combat/movement.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<VuravedivController, SpySatelliteController, SpyPlaneController> registered;

// Doesn't call the base version, so there is no gradual building: health is full before Complete
// runs.
void SatelliteController::StartConstruction() {
  SetHealthToMax();
  ApplyConstruction();
  Complete();
}

// When the camera lifts the picture to make room for panels, satellites are not lifted with it, so that they stay below
// the bar at the top of the screen.
void SatelliteController::ShowFrame(float deltaTime) {
  AircraftController::ShowFrame(deltaTime);
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera || !Aside() || IsDestroyed()) return;
  // Only the drawing offset changes, not the position. The shift grows with height, so nothing
  // jumps during the climb: with a lift of 0.1, a camera height of 50 and half the cruising
  // altitude it is -2.5. The clamp holds it at its full value above that altitude.
  Aside()->by.y = -camera->lift * camera->Height() * Clamp(Position().y / CruisingAltitudeInM(), 0, 1);
}

void VuravedivController::AddFields(Fields& fields) {
  SatelliteController::AddFields(fields);
  fields.Add("barrelWrapper", _barrelWrapper).Child("Lens");
  fields.Add("leftWing", leftWing).Child("LeftWing");
  fields.Add("rightWing", rightWing).Child("RightWing");
}

void VuravedivController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                           const ILocTable& commonStrings) {
  SatelliteController::StaticInitialise(parent, healthBar, commonStrings);
  _barrelWrapper->StaticInitialise();
  AddDamageStats(_barrelWrapper->DamageCapability());
}

void VuravedivController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  // An angle of 270 points the same way as -90, so the wings end up as mirror images.
  constexpr float rotateSpeedInDegreesPerS = 45, leftWingTargetAngle = 270, rightWingTargetAngle = 90;
  SatelliteController::Initialise(uiManager, factoryProvider);
  leftWing->Initialise(rotateSpeedInDegreesPerS, leftWingTargetAngle);
  rightWing->Initialise(rotateSpeedInDegreesPerS, rightWingTargetAngle);
}

std::vector<SpriteRenderer*> VuravedivController::GetInGameRenderers() const {
  return GameObject().FindAllBelow<SpriteRenderer>();
}

std::vector<PatrolPoint> VuravedivController::GetPatrolPoints() {
  std::vector<PatrolPoint> points = ProcessPatrolPoints(
      AircraftProvider().FindVuravedivPatrolPoints(Position(), CruisingAltitudeInM()), [this] { UnfoldWings(); });
  // The route must have at least two points. Both lead up from the launch site and are dropped
  // once reached, so the patrol repeats only the rest.
  points[0].RemoveOnceReached = points[1].RemoveOnceReached = true;
  return points;
}

void VuravedivController::ShowCompleted() {
  SatelliteController::ShowCompleted();
  MakeForThisLife([this] { _barrelWrapper->Initialise(*this, FactoryProvider(), CruiserSpecificFactories()); });
  _isArmed = true;
}

// Waits only for the left wing, because both wings are equally fast.
void VuravedivController::UnfoldWings() {
  SetActiveMovementController(nullptr);
  // Subscribes before ApplyUnfolding starts the wings, so the signal can't be missed. The
  // satellite may have been destroyed or sent to ram while they turned, and must not return to its
  // patrol then.
  _wingUnfolded = leftWing->ReachedDesiredAngle().Subscribe([this] {
    if (!IsDestroyed() && !IsInKamikazeMode()) Patrol();
  });
  ApplyUnfolding();
}

void VuravedivController::ApplyUnfolding() {
  leftWing->StartRotating();
  rightWing->StartRotating();
  RaiseFactChanged(Fact::Unfolding);
}

void VuravedivController::CleanUp() {
  // Clears the flag as it reads it, so the barrel is shut down once, and not at all if the
  // satellite was never completed.
  if (std::exchange(_isArmed, false)) _barrelWrapper->DisposeManagedState();
}

std::vector<PatrolPoint> SpySatelliteController::GetPatrolPoints() {
  std::vector<PatrolPoint> points =
      ProcessPatrolPoints(AircraftProvider().FindSpySatellitePatrolPoints(Position(), CruisingAltitudeInM()));
  // Only one point is dropped here, against two for the Vuravediv. The route must not be empty.
  points.front().RemoveOnceReached = true;
  return points;
}

void RoutePlaneController::AddFields(Fields& fields) {
  AircraftController::AddFields(fields);
  fields.Add("patrolPoints", patrolPoints);
}

}  // namespace warfleet::battle
