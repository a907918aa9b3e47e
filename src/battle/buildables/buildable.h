// What buildings and units share: drones build them up, they fight, and they end hidden, ready to be used again.
#pragma once

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/i_buildable.h"
#include "battle/buildables/target.h"
#include "core/prefab.h"
#include "core/sound_keys.h"

namespace warfleet {
class AudioClip;
class ClickHandler;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::data {
enum class CompletedSound;
}

namespace warfleet::battle {

class IDroneConsumerProvider;
class IDroneFeedback;
class ISmokeInitialiser;
class IUIManager;

// Shows how far a buildable is: finished from below, its plan above. It also knows how large the finished thing is.
class BuildableProgressController final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(Target& buildable, const std::vector<SpriteRenderer*>& renderers);
  void ShowProgress(float progress);
  Bounds Area() const { return _area; }  // around the buildable's own place
  const Picture* Sprite() const { return fillableImage ? fillableImage : _picture; }

 private:
  const Picture* fillableImage = nullptr;  // gives size and menu picture; none: those of the renderers
  std::vector<SpriteRenderer*> _renderers;
  const Picture* _picture = nullptr;  // of the first renderer
  Bounds _area;
};

// A step in its life decides (On...), shows (Show...) and tells (events). `Apply...` shows and tells: it is all that
// a guest's object gets, so nothing is written twice.
class Buildable : public Target, public virtual IBuildable {
 public:
  void AddFields(Fields& fields) override;

  // Calling order: StaticInitialise once, Initialise once, then rounds of Activate, StartConstruction and an end.
  using Target::StaticInitialise;
  virtual void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings);
  virtual void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider);
  void StartConstruction() override;
  void SimulateFrame(float deltaTime) override;

  float BuildProgress() const override { return _buildProgress; }
  BuildableState GetBuildableState() const override { return _buildableState; }
  int NumOfDronesRequired() const override { return numOfDronesRequired; }
  float BuildTimeInS() const override { return buildTimeInS; }
  IDroneConsumer* DroneConsumer() const override { return _droneConsumer; }
  ICommand& ToggleDroneConsumerFocusCommand() override { return *_toggleDroneConsumerFocusCommand; }
  float CostInDroneS() const override { return numOfDronesRequired * buildTimeInS; }
  const std::vector<IDamageCapability*>& DamageCapabilities() const override { return _damageCapabilities; }
  IBoostable& BuildProgressBoostable() const override { return *_buildProgressBoostable; }
  bool IsInitialised() const override { return _buildProgressBoostable != nullptr; }
  bool IsDroneConsumerFocusable() const { return _droneConsumer != nullptr; }
  ICruiser& ParentCruiser() const override { return *_parentCruiser; }
  ICruiser& EnemyCruiser() const override { return *_enemyCruiser; }
  HealthBarController& HealthBar() const override { return *_healthBar; }
  std::string PrefabName() const override;
  std::string KeyName() const override { return _keyName; }
  void SetKeyName(std::string keyName) override { _keyName = std::move(keyName); }
  int VariantIndex() const override { return _variantIndex; }
  // Health, drones and build time; the kinds apply the rest.
  void ApplyVariantStats(const StatVariant& variant) override;
  const Picture* Sprite() const override;
  std::string Description() const override { return _description; }
  std::string Name() const override { return _name; }
  const Event<Fact>& FactChanged() const override { return Target::FactChanged(); }
  void SetColor(Colour colour) override;
  Vector2 Size() const override { return _progressDisplay->Area().Size(); }
  const std::vector<SpriteRenderer*>& InGameRenderers() const { return _inGameRenderers; }
  Bounds Area() const { return _progressDisplay->Area(); }  // of the finished thing, around its place

  const Event<>& StartedConstruction() const override { return _startedConstruction; }
  const Event<>& CompletedBuildable() const override { return _completedBuildable; }
  const Event<BuildProgressEventArgs>& BuildableProgress() const override { return _buildableProgress; }
  const Event<DroneNumChangedEventArgs>& DroneNumChanged() const override { return _droneNumChanged; }
  const Event<>& Deactivated() const override { return _deactivated; }
  const Event<>& Clicked() const override { return _clicked; }

  // Shown and told without the rules: what another device decided.
  void ApplyConstruction();
  void ApplyBuildableState(BuildableState state) { SetBuildableState(state); }
  void ApplyProgress(float buildProgress) { SetBuildProgress(buildProgress); }
  // Who works on it, or nobody. Here drones are only counted and seen.
  void ApplyDroneConsumer(std::optional<int> numOfDronesRequired);
  void ApplyCompleted();

 protected:
  // Common to every activation. A kind of buildable adds to it in its own Activate.
  void ActivateBuildable(const BuildableActivationArgs& args);
  // For the units that a boss hull carries: they are never built by drones.
  void ActivateEmbedded(ICruiser& parentCruiser, ICruiser& enemyCruiser, ICruiserSpecificFactories& factories);

  virtual void OnBuildableCompleted();  // decides
  virtual void ShowCompleted();         // shows
  virtual void ShowConstruction() { EnableRenderers(false); }
  void OnDestroyed() override;
  void ShowDestroyed() override;
  void InternalDestroy() override { Deactivate(); }
  virtual void Deactivate();  // hidden; its pool takes it back
  void EndEvents() override;
  virtual bool CountsByItself() const { return true; }  // in what a battle destroyed
  virtual void OnUpdate(float deltaTime) {}
  virtual void OnSingleClick() = 0;
  virtual void OnDoubleClick() {}
  virtual void ToggleDroneConsumerFocus();
  bool CanRepairCommandExecute() const override {
    return Target::CanRepairCommandExecute() && _buildableState == BuildableState::Completed;
  }
  // The lists whose boosts speed up its building, beside those that its template names; each kind adds to those of its
  // base.
  virtual void AddBuildRateBoostProviders(GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) {}
  virtual BoostProviders& TurretFireRateBoostProviders() const;
  virtual bool ShowSmokeWhenDestroyed() const { return false; }
  virtual std::vector<SpriteRenderer*> GetInGameRenderers() const;

  void SetupDroneConsumer(int numOfDrones, bool showDroneFeedback);
  void CleanUpDroneConsumer();
  IDroneConsumerProvider& DroneConsumerProvider() const { return *_droneConsumerProvider; }
  void SetDroneConsumerProvider(IDroneConsumerProvider& provider) { _droneConsumerProvider = &provider; }
  void SetBuildableState(BuildableState state);
  void SetBuildProgress(float buildProgress);
  void EnableRenderers(bool areEnabled);
  void AddDamageStats(IDamageCapability& damageCapability);
  void ForgetDamageStats() { _damageCapabilities.clear(); }
  void SetName(std::string name, std::string description);
  void ApplyVariant(int index);  // -1: it stays as it is
  void UpdateBuildWork();
  void CleanUpBoosts();
  void Complete();

  IFactoryProvider& FactoryProvider() const { return *_factoryProvider; }
  ICruiserSpecificFactories& CruiserSpecificFactories() const { return *_cruiserSpecificFactories; }
  IUIManager& UIManager() const { return *_uiManager; }
  IBoostableGroup& LocalBoosterBoostableGroup() const { return *_localBoosterBoostableGroup; }
  IBoostableGroup& BuildRateBoostableGroup() const { return *_buildRateBoostableGroup; }
  SceneObject& Parent() const { return *_parent; }  // the wrapper's object, shown and hidden as a whole

  std::string stringKeyName;
  int numOfDronesRequired = 1;
  float buildTimeInS = 10;
  const AudioClip* deathSound = nullptr;
  const Picture* uiFriendlySprite = nullptr;

 private:
  data::CompletedSound completedSound{};
  std::vector<Boost> buildRateBoosts;

  float _cumulativeBuildProgressInDroneS = 0;
  float _buildTimeInDroneSeconds = 1;
  float _buildProgress = 0;
  BuildableState _buildableState = BuildableState::NotStarted;
  SceneObject* _parent = nullptr;
  HealthBarController* _healthBar = nullptr;
  BuildableProgressController* _progressDisplay = nullptr;
  ISmokeInitialiser* _smokeInitialiser = nullptr;
  ClickHandler* _clickHandler = nullptr;
  IUIManager* _uiManager = nullptr;
  IFactoryProvider* _factoryProvider = nullptr;
  ICruiserSpecificFactories* _cruiserSpecificFactories = nullptr;
  IDroneConsumerProvider* _droneConsumerProvider = nullptr;
  ICruiser* _parentCruiser = nullptr;
  ICruiser* _enemyCruiser = nullptr;
  IBoostable* _buildProgressBoostable = nullptr;
  IBoostableGroup* _buildRateBoostableGroup = nullptr;
  IBoostableGroup* _localBoosterBoostableGroup = nullptr;
  IDroneConsumer* _droneConsumer = nullptr;
  IDroneFeedback* _droneFeedback = nullptr;
  Subscription _droneNumSubscription, _droneStateSubscription;
  ICommand* _toggleDroneConsumerFocusCommand = nullptr;
  std::vector<IDamageCapability*> _damageCapabilities;
  std::vector<SpriteRenderer*> _inGameRenderers;
  std::string _keyName, _name, _description;
  int _variantIndex = -1;

  Event<> _startedConstruction, _completedBuildable, _deactivated, _clicked;
  Event<BuildProgressEventArgs> _buildableProgress;
  Event<DroneNumChangedEventArgs> _droneNumChanged;
};

// The root of a buildable's template and of each copy.
template <class TBuildable>
class BuildableWrapper : public Component, public virtual IPrefab, public virtual IBuildableWrapper<TBuildable> {
 public:
  TBuildable& Buildable() const override {
    if (!_buildable) _buildable = &GameObject().template GetBelow<TBuildable>();
    return *_buildable;
  }
  SceneObject& GameObject() const override { return Component::GameObject(); }
  void StaticInitialise(const ILocTable& commonStrings) override;

 private:
  mutable TBuildable* _buildable = nullptr;
};

}  // namespace warfleet::battle
