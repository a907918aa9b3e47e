// The common base of buildings and units: construction by drones, boosts, variants, and removal from play.
#pragma once

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/i_buildable.h"
#include "battle/buildables/target.h"
#include "core/prefab.h"
#include "core/sound_keys.h"

namespace warfleet {
class AudioClip;
class ClickHandler;
class Outline;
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
struct DroneStateChangedEventArgs;

// Shows construction progress: the finished part grows from the bottom up, and the rest is drawn as a blueprint. Also
// provides the size of the finished buildable.
class BuildableProgressController final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(Target& buildable, const std::vector<SpriteRenderer*>& renderers);
  void ShowProgress(float progress);
  Bounds Area() const { return _area; }  // relative to the buildable's position
  const Picture* Sprite() const { return fillableImage ? fillableImage : _picture; }

 private:
  const Picture* fillableImage = nullptr;  // sets the size and the menu picture; null: both come from the renderers
  std::vector<SpriteRenderer*> _renderers;
  const Picture* _picture = nullptr;  // the picture of the first renderer that has one
  Bounds _area;
};

// Each step, such as completion, applies rules (On...), shows the result (Show...) and raises events. The Apply...
// functions skip the rules, so that a guest can call them when the host reports a step.
class Buildable : public Target, public virtual IBuildable {
 public:
  void AddFields(Fields& fields) override;

  // Call StaticInitialise once, then Initialise once, and then Activate and StartConstruction each time it is built.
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
  // Applies health, drones and build time; subclasses apply the rest.
  void ApplyVariantStats(const StatVariant& variant) override;
  const Picture* Sprite() const override;
  std::string Description() const override { return _description; }
  std::string Name() const override { return _name; }
  const Event<Fact>& FactChanged() const override { return Target::FactChanged(); }
  void SetColor(Colour colour) override;
  Vector2 Size() const override { return _progressDisplay->Area().Size(); }
  const std::vector<SpriteRenderer*>& InGameRenderers() const { return _inGameRenderers; }
  Bounds Area() const { return _progressDisplay->Area(); }  // of the finished buildable, relative to its position

  const Event<>& StartedConstruction() const override { return _startedConstruction; }
  const Event<>& CompletedBuildable() const override { return _completedBuildable; }
  const Event<BuildProgressEventArgs>& BuildableProgress() const override { return _buildableProgress; }
  const Event<DroneNumChangedEventArgs>& DroneNumChanged() const override { return _droneNumChanged; }
  const Event<>& Deactivated() const override { return _deactivated; }
  const Event<>& Clicked() const override { return _clicked; }

  // These only show a change that was decided by local rules or by the host, and raise its events.
  void ApplyConstruction();
  void ApplyBuildableState(BuildableState state) { SetBuildableState(state); }
  void ApplyProgress(float buildProgress) { SetBuildProgress(buildProgress); }
  // Replaces the drone consumer; nullopt removes it. On a guest, the new consumer only counts and shows its drones.
  void ApplyDroneConsumer(std::optional<int> numOfDrones);
  void ApplyCompleted();

 protected:
  // The part of Activate that all buildables share.
  void ActivateBuildable(const BuildableActivationArgs& args);
  // Activates a buildable that needs no construction, such as the unit in a boss hull.
  void ActivateEmbedded(ICruiser& parentCruiser, ICruiser& enemyCruiser, ICruiserSpecificFactories& factories);

  virtual void OnBuildableCompleted();
  virtual void ShowCompleted();
  virtual void ShowConstruction() { EnableRenderers(false); }
  void OnDestroyed() override;
  void ShowDestroyed() override;
  void InternalDestroy() override { Deactivate(); }
  virtual void Deactivate();  // hides the buildable; a unit also returns to its pool
  void EndEvents() override;
  virtual bool CountsAsLoss() const { return true; }  // whether its destruction is a separate loss in the score
  virtual void OnUpdate(float deltaTime) {}
  virtual void OnSingleClick() = 0;
  virtual void OnDoubleClick() {}
  virtual void ToggleDroneConsumerFocus();
  bool CanRepairCommandExecute() const override {
    return Target::CanRepairCommandExecute() && _buildableState == BuildableState::Completed;
  }
  // Adds what speeds up construction, besides the boosts named in the template. Overrides call the base version first.
  virtual void AddBuildRateBoostProviders(GlobalBoostProviders& global) {}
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
  Outline& GetOutline() const { return *_outline; }
  void AddDamageStats(IDamageCapability& damageCapability);
  void ForgetDamageStats() { _damageCapabilities.clear(); }
  void SetName(std::string name, std::string description);
  void ApplyVariant(int index);
  void UpdateBuildWork();
  void CleanUpBoosts();
  void Complete();

  IFactoryProvider& FactoryProvider() const { return *_factoryProvider; }
  ICruiserSpecificFactories& CruiserSpecificFactories() const { return *_cruiserSpecificFactories; }
  IUIManager& UIManager() const { return *_uiManager; }
  IBoostableGroup& LocalBoosterBoostableGroup() const { return *_localBoosterBoostableGroup; }
  IBoostableGroup& BuildRateBoostableGroup() const { return *_buildRateBoostableGroup; }
  SceneObject& Parent() const { return *_parent; }  // the wrapper's object, which also contains the health bar

  std::string stringKeyName;
  int numOfDronesRequired = 1;
  float buildTimeInS = 10;
  const AudioClip* deathSound = nullptr;
  const Picture* uiFriendlySprite = nullptr;

 private:
  void CreateControls();
  void SetupBoosts();
  void OnDroneStateChanged(const DroneStateChangedEventArgs& args);

  data::CompletedSound completedSound{};
  std::vector<Boost> buildRateBoosts;

  float _cumulativeBuildProgressInDroneS = 0;
  float _buildTimeInDroneSeconds = 1;
  float _buildProgress = 0;
  BuildableState _buildableState = BuildableState::NotStarted;
  SceneObject* _parent = nullptr;
  HealthBarController* _healthBar = nullptr;
  BuildableProgressController* _progressDisplay = nullptr;
  Outline* _outline = nullptr;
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
  int _variantIndex = NoVariant;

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
