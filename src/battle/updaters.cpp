/*
 * Simulation steps drive the physics updater before the two slower ones, while shown frames drive
 * the per-frame and switchable updaters.
 */
#include "battle/updaters.h"

#include "engine/objects/component_type.h"

namespace warfleet::battle {

static const RegisterComponents<UpdaterProvider> registered;

void UpdaterProvider::SimulateStep(float deltaTime) {
  _physicsUpdater.Tick(deltaTime);
  _slowUpdater.Tick(deltaTime);
  _verySlowUpdater.Tick(deltaTime);
}

void UpdaterProvider::ShowFrame(float deltaTime) {
  _perFrameUpdater.Tick(deltaTime);
  _switchableUpdater.Tick(deltaTime);
}

}  // namespace warfleet::battle
