/*
 * Ties the life of a building to the barrel wrapper found below it. StaticInitialise finds the
 * wrapper and adds its damage to the building's stats, a variant is passed on to both, completion
 * arms the barrels and destruction disposes of them. The order matters, because the later steps
 * use the pointer that StaticInitialise sets.
 */
#include "battle/buildables/turrets/turret_buildings.h"

#include "battle/buildables/turrets/i_turrets.h"
#include "battle/combat/i_effects.h"
#include "battle/factories.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<TurretController> registered;

void TurretController::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("fireRateBoost", fireRateBoost);
  fields.Add("isRocketThreat", isRocketThreat);
}

void TurretController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                        const ILocTable& commonStrings) {
  _barrelWrapper = &GameObject().GetBelow<IBarrelWrapper>();
  _barrelWrapper->StaticInitialise();
  Building::StaticInitialise(parent, healthBar, commonStrings);
  AddDamageStats(_barrelWrapper->DamageCapability());
}

// Has to come before ShowCompleted, because the barrels derive values from their stats when they
// are initialised.
void TurretController::ApplyVariantStats(const StatVariant& variant) {
  Building::ApplyVariantStats(variant);
  _barrelWrapper->ApplyVariantStats(variant);
}

// Barrels are also initialised on a guest, where they find no targets but show the host's shots and play their sounds.
void TurretController::ShowCompleted() {
  Building::ShowCompleted();
  // The slot's boosts affect only this turret's surroundings, the global ones come from
  // fireRateBoost. Find returns null if there is no animation.
  _barrelWrapper->Initialise(*this, FactoryProvider(), CruiserSpecificFactories(), &ParentSlot().BoostProviders(),
                             &TurretFireRateBoostProviders(), GameObject().Find<IAnimation>());
}

void TurretController::ShowDestroyed() {
  Building::ShowDestroyed();
  _barrelWrapper->DisposeManagedState();
}

std::vector<SpriteRenderer*> TurretController::GetInGameRenderers() const {
  std::vector<SpriteRenderer*> renderers = _barrelWrapper->Renderers();
  const SceneObject* const separateBase = GameObject().FindChild("Base");
  // With a child "Base", only the sprites below it join those of the barrels; otherwise the
  // building supplies its usual ones.
  const std::vector<SpriteRenderer*> base =
      separateBase ? separateBase->FindAllBelow<SpriteRenderer>() : Building::GetInGameRenderers();
  renderers.insert(renderers.end(), base.begin(), base.end());
  return renderers;
}

BoostProviders& TurretController::TurretFireRateBoostProviders() const {
  return CruiserSpecificFactories().GlobalBoostProviders().Of(fireRateBoost);
}

}  // namespace warfleet::battle
