#include "battle/buildables/units/unit.h"

#include "battle/assembly.h"
#include "battle/buildables/health_bar.h"
#include "battle/buildables/variants.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "core/i_loc_table.h"
#include "engine/base/random.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<UnitWrapper> registered;

template <>
void BuildableWrapper<IUnit>::StaticInitialise(const ILocTable& commonStrings) {
  GameObject().GetBelow<Unit>().StaticInitialise(GameObject(), GameObject().GetBelow<HealthBarController>(),
                                                 commonStrings);
}

void Unit::AddFields(Fields& fields) {
  Buildable::AddFields(fields);
  fields.Add("category", category);
  fields.Add("rigidBody", rigidBody).Child(".");
  fields.Add("maxVelocityInMPerS", maxVelocityInMPerS).Within(0, 100);
  fields.Add("engineAudioSource", _engineAudioSource).Child("EngineAudioSource");
}

// Whoever is put together from parts is hit wherever the finished thing is seen.
void Unit::OnLoaded() {
  BoxCollider* const collider = GameObject().Find<BoxCollider>();
  const Picture* const finished = GameObject().GetBelow<BuildableProgressController>().Sprite();
  if (collider && finished && collider->size == BoxCollider().size) {
    collider->size = finished->box.Size();
    collider->offset = finished->box.Centre();
  }
  Buildable::OnLoaded();
}

void Unit::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  Buildable::StaticInitialise(parent, healthBar, commonStrings);
  const std::string key = "Buildables/Units/" + stringKeyName;
  SetName(commonStrings.GetString(key + "Name"), commonStrings.GetString(key + "Description"));
}

void Unit::BeginLife() {
  constexpr size_t usualSize = 8 * 1024;
  _life = std::make_shared<Arena>(usualSize);
  _isAlive = true;
}

void Unit::EndOfLife() {
  if (std::exchange(_isAlive, false)) OnLifeEnded();
}

void Unit::Activate(const BuildableActivationArgs& args) {
  BeginLife();
  {
    const Scene::MakingIn making = MakingForThisLife();
    ActivateBuildable(args);
  }
  SetFacingDirection(ParentCruiser().GetDirection());
  rigidBody->kind = Rigidbody::Kind::Kinematic;
  rigidBody->gravityScale = 0;
  rigidBody->velocity = {};
  rigidBody->spin = 0;
  // One that comes back may serve the other side now, and then the badge is not its own. In a match each side has its
  // own units.
  if (!FactoryProvider().Context().rules.IsMatch()) HealthBar().ShowVariant(nullptr);
  DecideVariant(args.VariantIndex);
  RaiseFactChanged(Fact::Activated);
}

void Unit::SetFacingDirection(Direction direction) {
  _facingDirection = direction;
  OnDirectionChange();
}

void Unit::OnDirectionChange() {
  if (_facingDirection != Direction::Left && _facingDirection != Direction::Right)
    throw std::invalid_argument("Units face left or right");
  GameObject().mirrored = _facingDirection == Direction::Left;
  RaiseFactChanged(Fact::Place);
}

Vector2 Unit::Velocity() const { return rigidBody->velocity; }

void Unit::AddBuildRateBoostProviders(BoostProviders& providers) {
  BuildRateBoostableGroup().AddBoostProvidersList(providers);
}

// A person's units get the variant that was chosen for them, some of the computer's get any that fits. A unit keeps
// what it once got, whichever side it serves later.
void Unit::DecideVariant(int variantIndex) {
  if (isAppliedVariant) return;
  const BattleContext& context = FactoryProvider().Context();
  if (!context.rules.Of(GetFaction()).isPerson && variantIndex < 0) {
    variantIndex = DrawVariant(context, *this);
    if (variantIndex < 0) return;
  }
  isAppliedVariant = true;
  ApplyVariant(variantIndex);
}

void Unit::SimulateStep(float deltaTime) {
  if (!IsDestroyed()) OnFixedUpdate(deltaTime);
}

void Unit::ShowCompleted() {
  Buildable::ShowCompleted();
  _engineAudioSource->spatialBlend = 1;
  _engineAudioSource->looping = true;
  _engineAudioSource->Play();
}

void Unit::OnDestroyed() {
  EndOfLife();
  Buildable::OnDestroyed();
}

void Unit::ShowDestroyed() {
  EndOfLife();
  Buildable::ShowDestroyed();
  _engineAudioSource->Stop();
}

void Unit::InternalDestroy() {
  if (ShouldShowDeathEffects()) {
    ShowDeathEffects();
  } else {
    Deactivate();
  }
}

void Unit::RemoveFromScene() {
  if (_isAlive) Deactivate();
}

void Unit::EndWreck() {
  if (Parent().IsActive()) Deactivate();
}

void Unit::Deactivate() {
  EndOfLife();
  Parent().EndLife();
  // Whoever ended it may still be at work in it.
  GetScene().Defer(GetScene(), 0, [life = std::exchange(_life, nullptr)] {});
  Buildable::Deactivate();
}

void Unit::OnSingleClick() {
  if (_isAlive) UIManager().ShowUnitDetails(*this);  // of a wreck that falls nothing is left to be read
}

// Its drones are those of its factory, which may be resting.
void Unit::ToggleDroneConsumerFocus() {
  auto* const factory = DroneConsumer() ? dynamic_cast<IBuilding*>(&DroneConsumerProvider()) : nullptr;
  factory ? factory->ToggleDroneConsumerFocusCommand().Execute() : Buildable::ToggleDroneConsumerFocus();
}

// In a match nobody gets what the other one has bought.
Pool<Unit, BuildableActivationArgs>& UnitPoolProvider::GetPool(const IBuildableWrapper<IUnit>& unit, int variantIndex) {
  auto& pool = _pools[{&unit, _factoryProvider.Context().rules.IsMatch() ? variantIndex : -1}];
  if (!pool) {
    pool = std::make_unique<Pool<Unit, BuildableActivationArgs>>([this, &unit]() -> Unit& {
      return dynamic_cast<Unit&>(_factoryProvider.PrefabFactory().CreateUnit(unit, _uiManager, _factoryProvider));
    });
  }
  return *pool;
}

UnitPoolProvider* MakeUnitPoolProvider(Scene& scene, IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  return &scene.Make<UnitPoolProvider>(uiManager, factoryProvider);
}

}  // namespace warfleet::battle
