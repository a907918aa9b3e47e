// What ships, aircraft and satellites share: they come from a factory, act by themselves, and go back to their pool.
#pragma once

#include "battle/buildables/buildable.h"
#include "battle/buildables/i_unit.h"
#include "core/pool.h"
#include "engine/objects/scene.h"

namespace warfleet {
class AudioSource;
class Rigidbody;
}  // namespace warfleet

namespace warfleet::battle {

// One unit has many lives, for either side. What it makes for one of them lies in that life's own memory. It goes when
// the life has ended and the last shot of it has landed.
class Unit : public Buildable, public virtual IUnit {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;
  using Buildable::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Activate(const BuildableActivationArgs& args) override;
  void SimulateStep(float deltaTime) override;

  UnitCategory Category() const override { return category; }
  void SetDroneConsumerProvider(IDroneConsumerProvider& provider) override {
    Buildable::SetDroneConsumerProvider(provider);
  }
  Direction FacingDirection() const override { return _facingDirection; }
  void SetFacingDirection(Direction direction);
  float MaxVelocityInMPerS() const override { return maxVelocityInMPerS; }
  Vector2 Velocity() const override;
  std::shared_ptr<const void> Life() const { return _life; }  // for whoever needs what it has made, after its end
  bool IsUltra() const override { return false; }
  float YSpawnOffset() const override { return 0; }
  void AddBuildRateBoostProviders(BoostProviders& providers) override;
  // No sinking, no explosion: for units that leave the battle area.
  void RemoveFromScene() override;
  // Whatever is left of its last life goes at once: its next one begins.
  void EndWreck();
  // Once in a life, some spread their wings, or stir.
  virtual void ApplyUnfolding() {}

 protected:
  using Buildable::AddBuildRateBoostProviders;
  void ShowCompleted() override;
  void OnDestroyed() override;
  void ShowDestroyed() override;
  void InternalDestroy() override;
  void Deactivate() override;
  void OnSingleClick() override;
  void ToggleDroneConsumerFocus() override;
  bool CanRepairCommandExecute() const override { return false; }

  virtual void OnFixedUpdate(float deltaTime) {}  // each physics step while it has health
  virtual void OnDirectionChange();
  // A life ends, by destruction or not: whatever it set up lets go of the others.
  virtual void OnLifeEnded() {}
  virtual bool ShouldShowDeathEffects() const { return GetBuildableState() == BuildableState::Completed; }
  virtual void ShowDeathEffects() { Deactivate(); }  // ends with its deactivation

  // While the result stands, what is made belongs to the present life. Tell nobody meanwhile who might make things to
  // keep.
  [[nodiscard]] Scene::MakingIn MakingForThisLife() { return Scene::MakingIn(GetScene(), *_life); }
  // For units that are never built: the hull that carries one activates it.
  void BeginLife();
  // It looks where the hull looks that carries it, and is turned with that.
  void SetFacingDirectionOfHull(Direction direction) { _facingDirection = direction; }
  Rigidbody& Body() const { return *rigidBody; }

 private:
  void EndOfLife();
  void DecideVariant(int variantIndex);

  UnitCategory category = UnitCategory::Naval;
  Rigidbody* rigidBody = nullptr;
  float maxVelocityInMPerS = 2;
  AudioSource* _engineAudioSource = nullptr;
  Direction _facingDirection = Direction::Right;
  bool isAppliedVariant = false;  // decided once for all lives
  bool _isAlive = false;
  std::shared_ptr<Arena> _life;
};

class UnitWrapper final : public BuildableWrapper<IUnit> {};

// Idle units, a pool for each kind; both sides share them.
class UnitPoolProvider final {
 public:
  UnitPoolProvider(IUIManager& uiManager, IFactoryProvider& factoryProvider)
      : _uiManager(uiManager), _factoryProvider(factoryProvider) {}
  Pool<Unit, BuildableActivationArgs>& GetPool(const IBuildableWrapper<IUnit>& unit, int variantIndex = -1);

 private:
  IUIManager& _uiManager;
  IFactoryProvider& _factoryProvider;
  std::map<std::pair<const IBuildableWrapper<IUnit>*, int>, std::unique_ptr<Pool<Unit, BuildableActivationArgs>>>
      _pools;
};

}  // namespace warfleet::battle
