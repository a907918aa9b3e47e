#include "battle/buildables/units/unit.h"

#include "battle/assembly.h"
#include "battle/buildables/health_bar.h"
#include "battle/buildables/variants.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "core/i_loc_table.h"
#include "engine/drawing/sprites.h"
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

// Gives the collider the size of the finished unit's picture, unless the template sets one.
void Unit::OnLoaded() {
  BoxCollider* const collider = GameObject().Find<BoxCollider>();
  const Picture* const finished = GameObject().GetBelow<BuildableProgressController>().Sprite();
  if (collider && finished && NeedsSize(*collider)) {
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

void Unit::EndCurrentLife() {
  if (std::exchange(_isAlive, false)) OnLifeEnded();
}

void Unit::Activate(const BuildableActivationArgs& args) {
  BeginLife();
  MakeForThisLife([&] { ActivateBuildable(args); });
  SetFacingDirection(ParentCruiser().GetDirection());

  rigidBody->kind = Rigidbody::Kind::Kinematic;
  rigidBody->gravityScale = 0;
  rigidBody->velocity = {};
  rigidBody->spin = 0;

  // Except in a match, both sides reuse the same units, which must not show the badge of their former side.
  const bool isShared = !FactoryProvider().Context().rules.IsMatch();
  if (isShared) HealthBar().ShowVariant(nullptr);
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

// A player's units get the chosen variant, if any. Some of the AI's units get a random one. After that, a unit keeps
// its stats, whichever side it serves later.
void Unit::DecideVariant(int chosenVariant) {
  if (_isVariantDecided) return;
  const BattleContext& context = FactoryProvider().Context();
  const bool isPerson = context.rules.Of(GetFaction()).isPerson;
  const bool getsRandomVariant = !isPerson && chosenVariant == NoVariant;
  const int variant = getsRandomVariant ? PickVariant(context, *this) : chosenVariant;
  _isVariantDecided = isPerson || variant != NoVariant;
  ApplyVariant(variant);
}

void Unit::SimulateStep(float deltaTime) {
  if (!IsDestroyed()) OnFixedUpdate(deltaTime);
}

void Unit::ShowCompleted() {
  Buildable::ShowCompleted();
  const bool isTinted = GameObject().Find<SideTint>() != nullptr;
  GetOutline().showsSide = !isTinted;
  _engineAudioSource->spatialBlend = 1;
  _engineAudioSource->looping = true;
  _engineAudioSource->Play();
}

void Unit::OnDestroyed() {
  EndCurrentLife();
  Buildable::OnDestroyed();
}

void Unit::ShowDestroyed() {
  EndCurrentLife();
  Buildable::ShowDestroyed();
  GetOutline().showsSide = false;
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

void Unit::RemoveWreck() {
  if (Parent().IsActive()) Deactivate();
}

void Unit::Deactivate() {
  EndCurrentLife();
  Parent().EndLife();
  // Deferred, because the caller may still use objects in this life's arena.
  GetScene().Defer(GetScene(), 0, [life = std::exchange(_life, nullptr)] {});
  Buildable::Deactivate();
}

void Unit::OnSingleClick() {
  if (_isAlive) UIManager().ShowUnitDetails(*this);  // a falling wreck has no details to show
}

// The factory's drones build the unit, so this also resumes a factory that is paused.
void Unit::ToggleDroneConsumerFocus() {
  auto* const factory = DroneConsumer() ? dynamic_cast<IBuilding*>(&DroneConsumerProvider()) : nullptr;
  if (factory) {
    factory->ToggleDroneConsumerFocusCommand().Execute();
  } else {
    Buildable::ToggleDroneConsumerFocus();
  }
}

// In a match, each variant has its own pool, so that players only get variants that they own.
Pool<Unit, BuildableActivationArgs>& UnitPoolProvider::GetPool(const IBuildableWrapper<IUnit>& unit, int variantIndex) {
  const int poolVariant = _factoryProvider.Context().rules.IsMatch() ? variantIndex : NoVariant;
  auto& pool = _pools[{&unit, poolVariant}];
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
