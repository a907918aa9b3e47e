/*
 * Carries each launcher from template set-up to launch. The template is first given its damage
 * figures, then each launcher gets its parts ready. When construction ends, the silo receives a
 * waiting nuke and its two halves start to turn; the left half's arrival at its angle triggers the
 * launch. The pointer to the waiting nuke is set only between creation and launch, which tells the
 * destruction code whether there is still a nuke to remove.
 */
#include "battle/buildables/launchers.h"

#include "battle/buildables/turrets/turret_stats.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "data/content/static_prefab_keys.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<NukeSpinner, SiloHalfController, NukeLauncherController, VuravedivLauncherController>
    registered;

// An angle in degrees for SetWorldRotation, so that the nuke stands upright in the silo.
constexpr float Upwards = 90;

void NukeSpinner::AddFields(Fields& fields) {
  fields.Add("rotateSpeedInDegreesPerS", rotateSpeedInDegreesPerS);
  fields.Add("renderer", _renderer).Child(".");
}

void NukeSpinner::ShowStep(float deltaTime) {
  // At the default 45 degrees per second, a step of 0.02 s turns the wheel by 0.9 degrees.
  // Wrapping keeps the angle from growing without limit.
  if (_isRotating) GameObject().turn = WrapAngle(GameObject().turn + rotateSpeedInDegreesPerS * deltaTime);
}

SpriteRenderer& SiloHalfController::Renderer() const { return GameObject().GetBelow<SpriteRenderer>(); }

void NukeLauncherController::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("spinner", _spinner).Child("Spinner");
  fields.Add("leftSiloHalf", leftSiloHalf).Child("LeftSiloHalf");
  fields.Add("rightSiloHalf", rightSiloHalf).Child("RightSiloHalf");
  fields.Add("nukeImpactSound", nukeImpactSound);
}

void NukeLauncherController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                              const ILocTable& commonStrings) {
  Building::StaticInitialise(parent, healthBar, commonStrings);
  _nukeStats = &GameObject().Get<INukeStats>();
  // Kept in a member so that the capability outlives this call.
  _damageCapability = std::make_unique<DamageCapability>(_nukeStats->Damage(), std::vector{TargetType::Cruiser});
  AddDamageStats(*_damageCapability);
}

void NukeLauncherController::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  constexpr float SILO_HALVES_ROTATE_SPEED_IN_DEGREES_PER_S = 15;
  constexpr float SILO_TARGET_ANGLE_IN_DEGREES = 45;
  Building::Initialise(uiManager, factoryProvider);
  for (SiloHalfController* half : {leftSiloHalf, rightSiloHalf}) {
    // Both halves get the same speed and angle, so the left one can signal for both. At a steady
    // 15 degrees per second, 45 degrees take 3 seconds.
    half->Initialise(SILO_HALVES_ROTATE_SPEED_IN_DEGREES_PER_S, SILO_TARGET_ANGLE_IN_DEGREES);
  }
}

std::vector<SpriteRenderer*> NukeLauncherController::GetInGameRenderers() const {
  return {&GameObject().Child("Base").Get<SpriteRenderer>(), &_spinner->Renderer(), &leftSiloHalf->Renderer(),
          &rightSiloHalf->Renderer()};
}

void NukeLauncherController::OnBuildableCompleted() {
  Building::OnBuildableCompleted();
  CreateNuke();
  // The nuke must exist by now, because LaunchNuke uses the pointer without a check.
  _siloOpened = leftSiloHalf->ReachedDesiredAngle().Subscribe([this] { LaunchNuke(); });
}

void NukeLauncherController::ShowCompleted() {
  Building::ShowCompleted();
  _spinner->StopRotating();
  _spinner->Renderer().SetEnabled(false);
  leftSiloHalf->StartRotating();
  rightSiloHalf->StartRotating();
  SetName(Name(), CommonStrings().GetString("Buildables/Buildings/NukeLauncherSpent"));
}

// The nuke waits in the silo. It can only hit the enemy cruiser or, if that is a boss, the great ship in its hull.
void NukeLauncherController::CreateNuke() {
  _launchedNuke =
      &FactoryProvider().PrefabFactory().Create(data::StaticPrefabKeys::Projectiles::Nuke).Get<NukeController>();
  _launchedNuke->Initialise(FactoryProvider());
  _launchedNuke->Activate(NukeArgs());
  // Set after activation, so that this is the rotation that stays.
  _launchedNuke->GameObject().SetWorldRotation(/*mirrored=*/false, Upwards);
}

// Shared by CreateNuke and ApplyNuke, so that both place and aim the nuke alike. A launcher at
// height 1 puts it at 0.7.
ProjectileActivationArgs NukeLauncherController::NukeArgs() {
  constexpr Vector2 NUKE_SPAWN_POSITION_ADJUSTMENT{0, -0.3f};
  return {
      .Position = Position() + NUKE_SPAWN_POSITION_ADJUSTMENT,
      .InitialVelocityInMPerS = _nukeStats->InitialVelocity(),
      .ProjectileStats = _nukeStats,
      .TargetFilter =
          &FactoryProvider().Targets().CreateTargetFilter(EnemyCruiser().GetFaction(), {TargetType::Cruiser}),
      .Parent = this,
      .ImpactSound = nukeImpactSound,
      .Target = &EnemyCruiser(),
      .EnemyCruiser = &EnemyCruiser(),
  };
}

// Doesn't store the nuke in _launchedNuke, so LaunchNuke and OnDestroyed don't act on it.
void NukeLauncherController::ApplyNuke(NukeController& nuke) {
  nuke.ApplyActivated(NukeArgs());
  nuke.GameObject().SetWorldRotation(/*mirrored=*/false, Upwards);
}

void NukeLauncherController::LaunchNuke() {
  _siloOpened.End();
  // Clearing the pointer hands the nuke over: if the silo is destroyed later, OnDestroyed leaves
  // the flying nuke alone.
  std::exchange(_launchedNuke, nullptr)->Launch();
}

// A nuke that hasn't been launched is removed with its silo.
void NukeLauncherController::OnDestroyed() {
  Building::OnDestroyed();
  // Otherwise a half-open dome could still trigger a launch from a destroyed silo.
  _siloOpened.End();
  if (_launchedNuke) std::exchange(_launchedNuke, nullptr)->RemoveFromScene();
}

// The next launcher initialises the satellite's template again, which replaces its damage capabilities. So each
// launcher keeps copies of them.
void VuravedivLauncherController::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                                   const ILocTable& commonStrings) {
  SatelliteLauncherController::StaticInitialise(parent, healthBar, commonStrings);
  SceneObject& satellite = *SatellitePrefab().root;
  // Must come before the loop below, which reads the capabilities that this sets up.
  satellite.Get<IPrefab>().StaticInitialise(commonStrings);

  _satelliteDamage.clear();
  const IUnit& unit = satellite.Get<IBuildableWrapper<IUnit>>().Buildable();
  for (const IDamageCapability* capability : unit.DamageCapabilities()) {
    _satelliteDamage.push_back(
        std::make_unique<DamageCapability>(capability->DamagePerS(), capability->AttackCapabilities()));
    // Each copy has its own allocation, so this reference stays valid when the vector grows.
    AddDamageStats(*_satelliteDamage.back());
  }
}

}  // namespace warfleet::battle
