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

float TurtleController::TimeSinceBeatInS() const {
  return static_cast<float>(std::fmod(GetScene().GetClock().Time(), _animator->LengthOf(Watching)));
}

// The animation starts once the turtle has arrived, and never stops. The delay excludes turtles that have just been
// launched and aren't moving yet.
void TurtleController::OnUpdate(float deltaTime) {
  ShipController::OnUpdate(deltaTime);
  constexpr float arrivedAfterInS = 0.5f;
  const bool hasStopped = GetBuildableState() == BuildableState::Completed && !IsMoving();
  _timeSinceStopInS = hasStopped ? _timeSinceStopInS + deltaTime : 0;
  const bool hasArrived = _timeSinceStopInS > arrivedAfterInS;
  if (!_animator->Enabled() && hasArrived && TimeSinceBeatInS() < deltaTime) ApplyUnfolding();
}

// All turtles move to the same slow beat, so that both devices of a match show the same movement, no matter how late
// the message arrives.
void TurtleController::ApplyUnfolding() {
  _animator->SetEnabled(true);
  _animator->Play(Watching, TimeSinceBeatInS() / _animator->LengthOf(Watching));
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
  _shield->TurnOn();
}

void TurtleController::OnLifeEnded() {
  ShipController::OnLifeEnded();
  _shield->TurnOff();
}

}  // namespace warfleet::battle
