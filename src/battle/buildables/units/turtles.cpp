#include "battle/buildables/units/turtles.h"

#include "battle/buildables/shields.h"
#include "battle/factories.h"
#include "engine/animation.h"
#include "engine/fields.h"

namespace warfleet::battle {

static const RegisterComponents<TurtleController> registered;

void TurtleController::AddFields(Fields& fields) {
  ShipController::AddFields(fields);
  fields.Add("armamentRange", armamentRange).Within(0, 100);
  fields.Add("shield", _shield).Child("Shield");
  fields.Add("animator", _animator).Child(".");
}

void TurtleController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  ShipController::StaticInitialise(parent, healthBar, commonStrings);
  _shield->StaticInitialise(commonStrings);
  _animator->SetEnabled(false);
}

// It stirs once it has arrived, and then for good. When it has just been launched, it only seems to stand still.
void TurtleController::ShowFrame(float deltaTime) {
  ShipController::ShowFrame(deltaTime);
  constexpr float arrivedAfterInS = 0.5f;
  _standsForS = GetBuildableState() == BuildableState::Completed && !IsMoving() ? _standsForS + deltaTime : 0;
  if (_standsForS > arrivedAfterInS) _animator->SetEnabled(true);
}

void TurtleController::OnBuildableCompleted() {
  ShipController::OnBuildableCompleted();
  if (!FactoryProvider().Context().rules.combat.areTurtlesBoosted) return;
  LocalBoosterBoostableGroup().AddBoostable(_shield->Stats());
  LocalBoosterBoostableGroup().AddBoostProvidersList(CruiserSpecificFactories().GlobalBoostProviders().ShieldRechargeRateBoostProviders);
}

void TurtleController::ShowCompleted() {
  ShipController::ShowCompleted();
  _shield->Initialise(GetFaction(), FactoryProvider(), TargetType::Ships);
  _shield->PutUp();
}

void TurtleController::OnLifeEnded() {
  ShipController::OnLifeEnded();
  _shield->TakeAway();
}

}  // namespace warfleet::battle
