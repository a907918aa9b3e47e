#include "battle/buildables/units/great_ships.h"

#include "battle/combat/damage.h"
#include "battle/combat/effects.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/drawing/animation.h"
#include "engine/objects/fields.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<GreatShip, ManOfWarBossUnit, HuntressUnit> registered;

void GreatShip::AddFields(Fields& fields) {
  ShipController::AddFields(fields);
  fields.Add("bones", bones).Child("UnitBones");
  fields.Add("unfurlAnimation", _unfurlAnimation).Child("UnitBones");
  fields.Add("droneAreaPositionAdjustment", droneAreaPositionAdjustment);
}

void GreatShip::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  ShipController::StaticInitialise(parent, healthBar, commonStrings);
  for (TargetProxy* part : GameObject().FindAllBelow<TargetProxy>()) part->Initialise(*this);
  if (!IsInScene()) return;  // a template is never animated
  Listen(_unfurlAnimation->AnimationStarted(), [this] { OnUnfurlingStarted(); });
  Listen(_unfurlAnimation->AnimationDone(), [this] {
    if (_isInHull) {
      InitialiseTurrets();  // the ship in a boss hull fights, but never sails
    } else {
      ArmAndSail();
    }
  });
}

Vector2 GreatShip::DroneAreaPosition() const {
  return FacingDirection() == Direction::Right ? Position() + droneAreaPositionAdjustment
                                               : Position() - droneAreaPositionAdjustment;
}

void GreatShip::ShowConstruction() {
  ShipController::ShowConstruction();
  _unfurlAnimation->Play();
  bones->SetSpeed(0);
}

void GreatShip::OnShipCompleted() {
  bones->SetSpeed(1);
  // Direct children only: the sounds further down belong to the ship's guns.
  for (const SceneObject* part : bones->GameObject().Children()) {
    if (AudioSource* const source = part->Find<AudioSource>()) source->Play();
  }
}

void GreatShip::ShowDeathEffects() {
  if (_isInHull) {
    Deactivate();  // the boss hull's own wreck sinks instead
  } else {
    ShipController::ShowDeathEffects();
  }
}

void GreatShip::ActivateInHull(ICruiser& parentCruiser, ICruiser& enemyCruiser, ICruiserSpecificFactories& factories) {
  _isInHull = true;
  BeginLife();
  MakeForThisLife([&] { ActivateEmbedded(parentCruiser, enemyCruiser, factories); });
  SetFacingDirectionOfHull(parentCruiser.GetDirection());
  _unfurlAnimation->Play();
  ShowCompleted();
  GetOutline().showsSide = false;  // it is as large as a cruiser, and as easy to recognise
}

void GreatShip::SetFullHealth(float health) {
  maxHealth = buildTimeInS = health;
  Tracker().OverrideMaxHealth(health);
  Tracker().SetHealth(health);
}

void HuntressUnit::OnTakeDamage() {
  constexpr float minAwakeSpeed = 8;
  animationSpeed = std::max(animationSpeed + 1, minAwakeSpeed);
  Bones().SetFloat("SpeedMultiplier", animationSpeed);
}

// Rearing up damages everything near the middle of the sea, on both sides.
void HuntressUnit::OnUnfurlingStarted() {
  constexpr float rearingDamage = 2000, rearingRadiusInM = 25;
  ApplyAreaOfEffectDamage(GetScene().GetPhysics(), DamageStats(rearingDamage, rearingRadiusInM), {0, 0}, nullptr);
  _rearingStarted.Raise();
}

}  // namespace warfleet::battle
