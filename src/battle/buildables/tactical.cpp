#include "battle/buildables/tactical.h"

#include "battle/factories.h"
#include "data/content/prioritised_sound_keys.h"
#include "engine/fields.h"
#include "engine/particles.h"

namespace warfleet::battle {

static const RegisterComponents<LocalBoosterController, ControlTowerController, StealthGenerator, SpySatelliteLauncherController>
    registered;

using Done = data::PrioritisedSoundKeys::Completed::Buildings;
using Rate = BuildingBuildRateBoostProviders;
static const SpecialBuildingKind BoosterKind{&Done::Booster, TargetValue::Low, {&Rate::TacticalsProviders}, true};
static const SpecialBuildingKind TowerKind{&Done::ControlTower, TargetValue::Low, {&Rate::TacticalsProviders}};
static const SpecialBuildingKind StealthKind{&Done::StealthGenerator, TargetValue::Low, {&Rate::TacticalsProviders}};
static const SpecialBuildingKind SpyKind{&Done::SpySatellite, TargetValue::Medium, {&Rate::TacticalsProviders}};

LocalBoosterController::LocalBoosterController() : SpecialBuilding(BoosterKind) {}
ControlTowerController::ControlTowerController() : SpecialBuilding(TowerKind) {}
StealthGenerator::StealthGenerator() : SpecialBuilding(StealthKind) {}
SpySatelliteLauncherController::SpySatelliteLauncherController() : SpecialBuilding(SpyKind) {}

void LocalBoosterController::AddFields(Fields& fields) {
  SpecialBuilding::AddFields(fields);
  fields.Add("boostMultiplier", boostMultiplier).Within(0.01, 100);
  fields.Add("boosterGlow", _boosterGlow).Child("LocalBoosterMasterGlow");
}

void LocalBoosterController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  SpecialBuilding::Initialise(uiManager, factoryProvider);
  _boostProvider = &factoryProvider.BoostFactory().CreateBoostProvider(boostMultiplier);
  _boosterGlow->GameObject().SetActive(false);
}

// Its neighbours' slots glow with it.
void LocalBoosterController::ShowCompleted() {
  SpecialBuilding::ShowCompleted();
  _boosterGlow->GameObject().SetActive(true);
  for (ISlot* slot : ParentSlot().NeighbouringSlots()) slot->BoostProviders().Add(_boostProvider);
}

void LocalBoosterController::ShowDestroyed() {
  SpecialBuilding::ShowDestroyed();
  _boosterGlow->GameObject().SetActive(false);
  for (ISlot* slot : ParentSlot().NeighbouringSlots()) slot->BoostProviders().Remove(_boostProvider);
}

void ControlTowerController::AddFields(Fields& fields) {
  SpecialBuilding::AddFields(fields);
  fields.Add("boostMultiplier", boostMultiplier).Within(0.01, 100);
}

void ControlTowerController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  SpecialBuilding::Initialise(uiManager, factoryProvider);
  _boostProvider = &factoryProvider.BoostFactory().CreateBoostProvider(boostMultiplier);
}

void ControlTowerController::OnBuildableCompleted() {
  SpecialBuilding::OnBuildableCompleted();
  CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders.Add(_boostProvider);
}

void ControlTowerController::OnDestroyed() {
  SpecialBuilding::OnDestroyed();
  CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders.Remove(_boostProvider);
}

}  // namespace warfleet::battle
