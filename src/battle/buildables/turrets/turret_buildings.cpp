#include "battle/buildables/turrets/turret_buildings.h"

#include "battle/buildables/turrets/i_turrets.h"
#include "battle/combat/i_effects.h"
#include "battle/factories.h"
#include "data/content/prioritised_sound_keys.h"
#include "data/content/static_sound_keys.h"
#include "engine/fields.h"
#include "engine/sprites.h"

namespace warfleet::battle {

static const RegisterComponents<AntiAirTurret, UltraCIWS, AntiShipTurret, CoastGuard, Mortar, SamSite, TeslaCoil, Artillery,
                                Broadsides, GatlingMortar, IonCannon, MissileLauncher, MLRS, NovaArtillery, Railgun,
                                RocketLauncherController>
    registered;

void TurretController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  _barrelWrapper = &GameObject().GetBelow<IBarrelWrapper>();
  _barrelWrapper->StaticInitialise();
  Building::StaticInitialise(parent, healthBar, commonStrings);
  AddDamageStats(_barrelWrapper->DamageCapability());
}

void TurretController::ApplyVariantStats(const StatVariant& variant) {
  Building::ApplyVariantStats(variant);
  _barrelWrapper->ApplyVariantStats(variant);
}

// Also where nothing is decided: there nobody is found to aim at, but the shots that come from elsewhere are seen and heard.
void TurretController::ShowCompleted() {
  Building::ShowCompleted();
  _barrelWrapper->Initialise(*this, FactoryProvider(), CruiserSpecificFactories(), _kind.firingSound, &ParentSlot().BoostProviders(),
                             &TurretFireRateBoostProviders(), GameObject().Find<IAnimation>());
}

void TurretController::ShowDestroyed() {
  Building::ShowDestroyed();
  _barrelWrapper->DisposeManagedState();
}

std::vector<SpriteRenderer*> TurretController::GetInGameRenderers() const {
  std::vector<SpriteRenderer*> renderers = _barrelWrapper->Renderers();
  const std::vector<SpriteRenderer*> base =
      _kind.hasSingleSprite ? Building::GetInGameRenderers() : GameObject().Child("Base").FindAllBelow<SpriteRenderer>();
  renderers.insert(renderers.end(), base.begin(), base.end());
  return renderers;
}

BoostProviders& TurretController::TurretFireRateBoostProviders() const {
  return CruiserSpecificFactories().GlobalBoostProviders().*_kind.fireRate;
}

void TurretController::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) {
  Building::AddBuildRateBoostProviders(global, lists);
  for (const auto list : _kind.buildRate) lists.push_back(&(global.BuildingBuildRate.*list));
}

using Firing = data::SoundKeys::Firing;
using Completed = data::PrioritisedSoundKeys::Completed;
using Done = Completed::Buildings;
using Global = GlobalBoostProviders;
using Rate = BuildingBuildRateBoostProviders;

#define TURRET(Name, Base, ...)                 \
  static const TurretKind Name##Kind __VA_ARGS__; \
  Name::Name() : Base(Name##Kind) {}

TURRET(AntiAirTurret, DefenseTurret, {&Firing::AntiAir, &Done::AntiAirTurret, &Global::DefenseFireRateBoostProviders, {&Rate::DefensivesProviders}})
TURRET(UltraCIWS, AntiAirTurret, {&Firing::AntiAir, &Done::AntiAirTurret, &Global::DefenseFireRateBoostProviders, {&Rate::DefensivesProviders, &Rate::UltrasProviders}})
TURRET(AntiShipTurret, DefenseTurret, {&Firing::BigCannon, &Done::AntiShipTurret, &Global::DefenseFireRateBoostProviders, {&Rate::DefensivesProviders}})
TURRET(CoastGuard, DefenseTurret, {&Firing::Artillery, &Done::AntiShipTurret, &Global::DefenseFireRateBoostProviders, {&Rate::DefensivesProviders}})
TURRET(Mortar, DefenseTurret, {&Firing::Artillery, &Done::Mortar, &Global::DefenseFireRateBoostProviders, {&Rate::DefensivesProviders}})
TURRET(SamSite, DefenseTurret, {&Firing::Missile, &Done::SamSite, &Global::RocketBuildingsFireRateBoostProviders, {&Rate::DefensivesProviders, &Rate::RocketBuildingsProviders}})
TURRET(TeslaCoil, DefenseTurret, {nullptr, &Done::TeslaCoil, &Global::DefenseFireRateBoostProviders, {&Rate::DefensivesProviders}, true})
TURRET(Artillery, OffenseTurret, {&Firing::Artillery, &Done::Artillery, &Global::OffenseFireRateBoostProviders, {&Rate::OffensivesProviders}})
TURRET(Broadsides, OffenseTurret, {&Firing::Broadsides, &Completed::Ultra, &Global::OffenseFireRateBoostProviders, {&Rate::OffensivesProviders, &Rate::UltrasProviders}})
TURRET(GatlingMortar, OffenseTurret, {&Firing::AttackBoat, &Done::Mortar, &Global::OffenseFireRateBoostProviders, {&Rate::OffensivesProviders}})
TURRET(IonCannon, OffenseTurret, {nullptr, &Done::Railgun, &Global::OffenseFireRateBoostProviders, {&Rate::OffensivesProviders}})
TURRET(MissileLauncher, OffenseTurret, {nullptr, &Done::RocketLauncher, &Global::RocketBuildingsFireRateBoostProviders, {&Rate::OffensivesProviders, &Rate::RocketBuildingsProviders}, true})
TURRET(MLRS, OffenseTurret, {&Firing::RocketLauncher, &Done::RocketLauncher, &Global::RocketBuildingsFireRateBoostProviders, {&Rate::OffensivesProviders, &Rate::RocketBuildingsProviders}})
TURRET(NovaArtillery, OffenseTurret, {&Firing::Artillery, &Done::Artillery, &Global::OffenseFireRateBoostProviders, {&Rate::OffensivesProviders, &Rate::UltrasProviders}})
TURRET(Railgun, OffenseTurret, {nullptr, &Done::Railgun, &Global::OffenseFireRateBoostProviders, {&Rate::OffensivesProviders}})
TURRET(RocketLauncherController, OffenseTurret, {&Firing::RocketLauncher, &Done::RocketLauncher, &Global::RocketBuildingsFireRateBoostProviders, {&Rate::OffensivesProviders, &Rate::RocketBuildingsProviders}})

}  // namespace warfleet::battle
