/*
 * Implements targets whose type, value and health a developers' scene controls, along with a
 * camera switch and a click logger.
 */
#include "sandbox/test_targets.h"

#include <ctime>

#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"

namespace warfleet::sandbox {

static const RegisterComponents<TestTarget, TestAircraftController, ClickController> registered;

void TestTarget::AddFields(Fields& fields) {
  Target::AddFields(fields);
  fields.Add("targetType", targetType);
}

void TestTarget::Initialise(const ILocTable& commonStrings, battle::Faction faction) {
  StaticInitialise(commonStrings);
  SetFaction(faction);
  // Measured once, so Size() doesn't follow later changes to the sprite.
  _size = GameObject().Get<SpriteRenderer>().WorldBounds().Size();
}

void TestAircraftController::AddFields(Fields& fields) {
  RoutePlaneController::AddFields(fields);
  fields.Add("targetType", targetType);
  fields.Add("targetValue", targetValue);
  fields.Add("useDummyMovementController", useDummyMovementController);
}

void TestAircraftController::OnBuildableCompleted() {
  RoutePlaneController::OnBuildableCompleted();
  // Comes after the base class has handled the completion, so that the null controller is the last
  // one set here.
  if (useDummyMovementController) SetActiveMovementController(nullptr);
}

// Moves the health by the difference to the wanted value. At 80 of 100, a proportion of 0.5 gives
// 50 - 80 = -30, so the aircraft takes 30 damage.
void TestAircraftController::SetHealth(float healthProportion) {
  const float difference = healthProportion * MaxHealth() - Health();
  if (difference > 0) Tracker().AddHealth(difference);
  if (difference < 0) TakeDamage(-difference, nullptr);
}

// Disables the old camera first, so that setting the same camera again leaves it enabled. Null
// leaves no camera enabled by this switcher.
void CameraSwitcher::SetActiveCamera(Camera* camera) {
  if (_activeCamera) _activeCamera->SetEnabled(false);
  _activeCamera = camera;
  if (camera) camera->SetEnabled(true);
}

bool ClickController::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click) return false;
  const std::time_t now = std::time(nullptr);
  char date[32];
  std::strftime(date, sizeof date, "%c", std::localtime(&now));
  log::Message(std::string(date) + ":  " + GameObject().name + " OnPointerClick()");
  return true;
}

}  // namespace warfleet::sandbox
