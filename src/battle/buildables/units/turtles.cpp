#include "battle/buildables/units/turtles.h"

#include "battle/buildables/shields.h"
#include "battle/factories.h"
#include "engine/drawing/animation.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<TurtleController> registered;

constexpr const char* Watching = "Watching";

void TurtleController::AddFields(Fields& fields) {
  ShipController::AddFields(fields);
  fields.Add("armamentRange", armamentRange).Within(0, 100);
  fields.Add("shield", _shield).Child("Shield");
  fields.Add("animator", _animator).Child(".");
}

void TurtleController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                        const ILocTable& commonStrings) {
  ShipController::StaticInitialise(parent, healthBar, commonStrings);
  _shield->StaticInitialise(commonStrings);
  _animator->SetEnabled(false);
}

void TurtleController::ShowConstruction() {
  ShipController::ShowConstruction();
  _animator->Play(Watching);
  _animator->SetEnabled(false);
}

float TurtleController::SinceBeat() const {
  return static_cast<float>(std::fmod(GetScene().GetClock().Time(), _animator->LengthOf(Watching)));
}

// It stirs once it has arrived, and then for good. When it has just been launched, it only seems to stand still.
void TurtleController::OnUpdate(float deltaTime) {
  ShipController::OnUpdate(deltaTime);
  constexpr float arrivedAfterInS = 0.5f;
  _standsForS = GetBuildableState() == BuildableState::Completed && !IsMoving() ? _standsForS + deltaTime : 0;
  if (!_animator->Enabled() && _standsForS > arrivedAfterInS && SinceBeat() < deltaTime) ApplyUnfolding();
}

// All do so to the same slow beat: two devices see it alike, however late one of them heard of it.
void TurtleController::ApplyUnfolding() {
  _animator->SetEnabled(true);
  _animator->Play(Watching, SinceBeat() / _animator->LengthOf(Watching));
  RaiseFactChanged(Fact::Unfolding);
}

void TurtleController::OnBuildableCompleted() {
  ShipController::OnBuildableCompleted();
  if (!FactoryProvider().Context().rules.combat.areTurtlesBoosted) return;
  LocalBoosterBoostableGroup().AddBoostable(_shield->Stats());
  LocalBoosterBoostableGroup().AddBoostProvidersList(
      CruiserSpecificFactories().GlobalBoostProviders().ShieldRechargeRateBoostProviders);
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
