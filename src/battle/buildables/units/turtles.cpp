#include "battle/buildables/units/turtles.h"

#include "battle/buildables/shields.h"
#include "battle/factories.h"
#include "engine/fields.h"

namespace warfleet::battle {

static const RegisterComponents<TurtleController> registered;

void TurtleController::AddFields(Fields& fields) {
  ShipController::AddFields(fields);
  fields.Add("armamentRange", armamentRange).Within(0, 100);
  fields.Add("keepDistanceFromEnemyCruiser", keepDistanceFromEnemyCruiser);
  fields.Add("shield", _shield).Child("Shield");
}

void TurtleController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  ShipController::StaticInitialise(parent, healthBar, commonStrings);
  _shield->StaticInitialise(commonStrings);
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
