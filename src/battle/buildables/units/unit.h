// The common base of ships, aircraft and satellites, which act on their own and are reused through pools.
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

// Units are reused, possibly by the other side, and each use is called a life. Objects created for one life are
// allocated in that life's arena, which is freed when the life has ended and its last shot has landed.
class Unit : public Buildable, public virtual IUnit {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;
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
  // Returns the current life. Holding it keeps the objects that were created for this life, for example while the
  // unit's shots are in flight.
  std::shared_ptr<const void> Life() const { return _life; }
  bool IsUltra() const override { return false; }
  float YSpawnOffset() const override { return 0; }
  void AddBuildRateBoostProviders(BoostProviders& providers) override {
    BuildRateBoostableGroup().AddBoostProvidersList(providers);
  }
  // Removes a unit that leaves the battle area, without sinking or explosion.
  void RemoveFromScene() override;
  // Immediately removes what is left of the last life, such as an aircraft's falling wreck, so that the next can begin.
  void RemoveWreck();
  // Spreads the unit's wings or starts its moving parts. Some units do this once in each life.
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

  virtual void OnFixedUpdate(float deltaTime) {}  // called every physics step while the unit has health
  virtual void OnDirectionChange();
  // Called when a life ends, by destruction or not. Overrides release everything that was set up for this life.
  virtual void OnLifeEnded() {}
  virtual bool ShouldShowDeathEffects() const { return GetBuildableState() == BuildableState::Completed; }
  virtual void ShowDeathEffects() { Deactivate(); }  // overrides must call Deactivate, immediately or later

  // Calls a function whose new objects end with the unit's current life. The function must raise no events, because a
  // listener may create objects that have to last longer.
  template <class Function>
  void MakeForThisLife(Function make) {
    const Scene::MakingIn untilReturn(GetScene(), *_life);
    make();
  }
  // Starts a new life. Activate calls this; units in a boss hull, which are never built, call it themselves.
  void BeginLife();
  // For units in a boss hull, which are mirrored together with their hull.
  void SetFacingDirectionOfHull(Direction direction) { _facingDirection = direction; }
  Rigidbody& Body() const { return *rigidBody; }

 private:
  void EndCurrentLife();
  void DecideVariant(int chosenVariant);

  UnitCategory category = UnitCategory::Naval;
  Rigidbody* rigidBody = nullptr;
  float maxVelocityInMPerS = 2;
  AudioSource* _engineAudioSource = nullptr;
  Direction _facingDirection = Direction::Right;
  bool _isVariantDecided = false;  // once decided, a variant stays for all later lives
  bool _isAlive = false;
  std::shared_ptr<Arena> _life;
};

class UnitWrapper final : public BuildableWrapper<IUnit> {};

// Pools of idle units, one for each kind. Both sides share them.
class UnitPoolProvider final {
 public:
  UnitPoolProvider(IUIManager& uiManager, IFactoryProvider& factoryProvider)
      : _uiManager(uiManager), _factoryProvider(factoryProvider) {}
  Pool<Unit, BuildableActivationArgs>& GetPool(const IBuildableWrapper<IUnit>& unit, int variantIndex = NoVariant);

 private:
  IUIManager& _uiManager;
  IFactoryProvider& _factoryProvider;
  std::map<std::pair<const IBuildableWrapper<IUnit>*, int>, std::unique_ptr<Pool<Unit, BuildableActivationArgs>>>
      _pools;
};

}  // namespace warfleet::battle
