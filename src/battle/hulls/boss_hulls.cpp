/*
 * Keeps two health counts in step, the one of a boss's hull and the one of the great ship that it
 * carries. Initialise activates the ship, gives the hull the ship's maximum health, and switches
 * off the hull's own picture and collider. After that, SimulateStep copies the ship's health to
 * the hull, which reports a loss as a hit on itself. AdjustStatsByDifficulty changes the weapons
 * and then sets the health of both through SetFullHealth.
 */
#include "battle/hulls/boss_hulls.h"

#include "battle/buildables/health_bar.h"
#include "battle/buildables/units/great_ships.h"
#include "battle/combat/projectile_stats.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

static const RegisterComponents<HuntressBoss, ManOfWarBoss> registered;

void BossHull::AddFields(Fields& fields) {
  Cruiser::AddFields(fields);
  fields.Add("parentWrapper", parentWrapper).Child("Body");
  fields.Add("unit", unit).Child("Body/Unit");
  fields.Add("healthBar", healthBar).Child("Body/HealthBar");
}

void BossHull::StaticInitialise(const ILocTable& commonStrings) {
  SetIsCruiser(false);
  Cruiser::StaticInitialise(commonStrings);
  unit->StaticInitialise(*parentWrapper, *healthBar, commonStrings);
}

void BossHull::Initialise(const CruiserArgs& args) {
  Cruiser::Initialise(args);
  unit->Initialise(args.UiManager, args.FactoryProvider);
  unit->ActivateInHull(*this, args.EnemyCruiser, args.CruiserSpecificFactories);
  isUnitActive = true;  // from now on, the hull's health follows the unit's
  // This replaces the maximum that Cruiser::Initialise has given the hull, so it must come after
  // that call.
  SetFullHealth(unit->MaxHealth());
  // Only the great ship is drawn and hit.
  GameObject().Get<SpriteRenderer>().SetEnabled(false);
  GameObject().Get<Collider>().SetEnabled(false);
}

// The great ship must be invincible, too, because the hull's health follows the ship's.
void BossHull::MakeInvincible() {
  Cruiser::MakeInvincible();
  unit->SetHealthState(HealthTrackerState::Immutable);
}

void BossHull::MakeDamagable() {
  Cruiser::MakeDamagable();
  unit->SetHealthState(HealthTrackerState::Mutable);
}

void BossHull::SetColor(Colour colour) { unit->SetColor(colour); }
const Picture* BossHull::VisibleSprite() const {
  return unit->GameObject().GetBelow<BuildableProgressController>().Sprite();
}
const SceneObject& BossHull::VisibleObject() const { return unit->GameObject(); }

// The ship comes first and the copy last, because CopyUnitHealth reads the ship's new health. The
// health bar is set to the new maximum and shown as full.
void BossHull::SetFullHealth(float health) {
  unit->SetFullHealth(health);
  healthBar->OverrideHealth(health);
  healthBar->OnProgressChanged(1);
  maxHealth = health;
  Tracker().OverrideMaxHealth(health);
  CopyUnitHealth();
}

void BossHull::CopyUnitHealth() {
  const float before = Health();
  // Without this check, a hull with unchanged health would be written to in every step.
  if (unit->Health() == before) return;
  Tracker().SetHealth(unit->Health());
  // Health() is read again after the change, and only a loss counts as a hit. If the hull has
  // 20000 and the ship 19500, the hull drops to 19500 and names the ship's last attacker as the
  // source. A rise is copied silently.
  if (Health() < before) ReportHit(unit->LastDamagedSource());
}

void HuntressBoss::AddFields(Fields& fields) {
  BossHull::AddFields(fields);
  fields.Add("shipBlocker", shipBlocker).Child("ShipBlocker");
  fields.Add("minigunStats", minigunStats).Child("Body/Unit/UnitBones/Fore/Minigun/Barrel");
}

void HuntressBoss::Initialise(const CruiserArgs& args) {
  constexpr float roomInM = 6.5f;
  BossHull::Initialise(args);
  // The cast throws std::bad_cast if the hull carries a great ship of another type. It needs the
  // reference to the ship, which is why the template's unit field must be filled.
  Listen(dynamic_cast<HuntressUnit&>(Body()).RearingStarted(), [this] { shipBlocker->at.x -= roomInM; });
}

void HuntressBoss::SimulateStep(float) {
  // Before the ship is active, its health means nothing for the hull. Afterwards a hull at 900
  // with a ship at 1000 stays at 900.
  if (IsUnitActive() && Health() > Body().Health()) CopyUnitHealth();
}

void HuntressBoss::AdjustStatsByDifficulty(Difficulty difficulty) {
  switch (difficulty) {
    case Difficulty::Harder: return Apply({.health = 50000, .damageFactor = 2.5f});
    case Difficulty::Hard: return Apply({.health = 35000, .damageFactor = 1.5f});
    case Difficulty::Normal: return Apply({.health = 20000});
    case Difficulty::Easy: return Apply({.health = 75000});
  }
}

// The damage is multiplied in place, so call this once per battle: a second call with 2.5 would
// leave 6.25 times the template's damage. The health is an absolute value.
void HuntressBoss::Apply(const Strength& strength) {
  minigunStats->damage *= strength.damageFactor;
  SetFullHealth(strength.health);
}

void ManOfWarBoss::AddFields(Fields& fields) {
  BossHull::AddFields(fields);
  fields.Add("laserTurretStats", laserTurretStats).Child("Body/Unit/UnitBones/Laser/Barrel");
}

void ManOfWarBoss::SimulateStep(float) {
  if (IsUnitActive()) CopyUnitHealth();
}

void ManOfWarBoss::AdjustStatsByDifficulty(Difficulty difficulty) {
  switch (difficulty) {
    case Difficulty::Harder: return Apply({});
    case Difficulty::Hard: return Apply({.health = 0.4f, .fireRate = 0.8f});
    case Difficulty::Normal: return Apply({.health = 0.2f, .fireRate = 0.625f, .damage = 0.75f});
    case Difficulty::Easy: return SetFullHealth(150000);
  }
}

// Unlike the Huntress's, this health is a fraction of the ship's current maximum: 0.4 of 100000
// gives 40000. The factors change the stats in place, so repeated calls would add up.
void ManOfWarBoss::Apply(const Strength& strength) {
  laserTurretStats->fireRatePerS *= strength.fireRate;
  laserTurretStats->damagePerS *= strength.damage;
  SetFullHealth(strength.health * Body().MaxHealth());
}

}  // namespace warfleet::battle
