/*
 * Gives two kinds of building a boost that lasts from completion to destruction, one for the
 * neighbouring slots and the other for aircraft. Both create their provider in Initialise, add it
 * on completion and remove the same one on destruction, so Initialise must come first. The booster
 * uses the Show... hooks. The tower uses the On... hooks, and ApplyDestroyed alone doesn't call
 * OnDestroyed.
 */
#include "battle/buildables/tactical.h"

#include "battle/factories.h"
#include "engine/drawing/particles.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<LocalBoosterController, ControlTowerController, StealthGenerator,
                                SpySatelliteLauncherController>
    registered;

void LocalBoosterController::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("boostMultiplier", boostMultiplier).Within(0.01, 100);
  fields.Add("boosterGlow", _boosterGlow).Child("LocalBoosterMasterGlow");
}

void LocalBoosterController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  Building::Initialise(uiManager, factoryProvider);
  _boostProvider = &factoryProvider.BoostFactory().CreateBoostProvider(boostMultiplier);
  // The glow stays dark until ShowCompleted.
  _boosterGlow->GameObject().SetActive(false);
}

// Adds the boosts here rather than in OnBuildableCompleted, so that the neighbouring slots also glow on a guest.
void LocalBoosterController::ShowCompleted() {
  Building::ShowCompleted();
  _boosterGlow->GameObject().SetActive(true);
  for (ISlot* slot : ParentSlot().NeighbouringSlots()) slot->BoostProviders().Add(_boostProvider);
}

void LocalBoosterController::ShowDestroyed() {
  Building::ShowDestroyed();
  _boosterGlow->GameObject().SetActive(false);
  // Has to cover the same slots as ShowCompleted, or a neighbour would keep the boost of a
  // destroyed building.
  for (ISlot* slot : ParentSlot().NeighbouringSlots()) slot->BoostProviders().Remove(_boostProvider);
}

void ControlTowerController::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("boostMultiplier", boostMultiplier).Within(0.01, 100);
}

void ControlTowerController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  Building::Initialise(uiManager, factoryProvider);
  _boostProvider = &factoryProvider.BoostFactory().CreateBoostProvider(boostMultiplier);
}

void ControlTowerController::OnBuildableCompleted() {
  Building::OnBuildableCompleted();
  CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders.Add(_boostProvider);
}

void ControlTowerController::OnDestroyed() {
  Building::OnDestroyed();
  // Without this, aircraft would keep the boost after the tower's fall.
  CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders.Remove(_boostProvider);
}

}  // namespace warfleet::battle
