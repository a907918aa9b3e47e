/*
 * Takes a buildable from its template through construction by drones to completion and removal.
 * StaticInitialise gathers the parts of the template, Initialise connects a copy to the battle's
 * services, and activation gives it a side, cruisers and boosts. StartConstruction then requests
 * drones, whose state changes switch between building and pausing. While it is being built,
 * SimulateFrame turns the drones' work into health and progress until Complete releases the
 * drones. Destruction also releases them and detaches the boosts; a reused copy gets new boost
 * groups when it is activated again.
 */
#include "battle/buildables/buildable.h"

#include "battle/buildables/health_bar.h"
#include "battle/buildables/turrets/i_turrets.h"
#include "battle/buildables/variants.h"
#include "battle/combat/i_effects.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "core/click_handler.h"
#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<BuildableProgressController> registered;

void BuildableProgressController::AddFields(Fields& fields) { fields.Add("fillableImage", fillableImage).Main(); }

// Returns the area of the world that all pictures cover together.
static Bounds FindDrawnArea(const std::vector<SpriteRenderer*>& renderers) {
  // Stays empty until the first picture, so that no default box is included in the area. Renderers
  // without a picture don't count.
  std::optional<Bounds> area;
  for (const SpriteRenderer* renderer : renderers) {
    if (!renderer->sprite) continue;
    const Bounds bounds = renderer->WorldBounds();
    if (!area) area = bounds;
    area->Include(bounds.min);
    area->Include(bounds.max);
  }
  return area.value_or(Bounds{});
}

// A fillable image settles the size by itself. Otherwise the renderers' pictures do, so they must
// already be in place around the buildable.
void BuildableProgressController::Initialise(Target& buildable, const std::vector<SpriteRenderer*>& renderers) {
  _renderers = renderers;
  if (fillableImage) {
    _area = fillableImage->box;
    return;
  }
  for (const SpriteRenderer* renderer : renderers) {
    if (_picture) break;  // the first one found is enough
    _picture = renderer->sprite;
  }
  const Bounds area = FindDrawnArea(renderers);
  const Vector2 position = buildable.GameObject().WorldPosition();
  // World bounds from x = 8 to 12 around a buildable at x = 10 become -2 to 2, which stays valid
  // when it moves.
  _area = {area.min - position, area.max - position};
}

void BuildableProgressController::ShowProgress(float progress) {
  for (SpriteRenderer* renderer : _renderers) renderer->built = progress;
}

void Buildable::AddFields(Fields& fields) {
  Target::AddFields(fields);
  fields.Add("stringKeyName", stringKeyName);
  fields.Add("numOfDronesRequired", numOfDronesRequired).Within(0, 1000);
  fields.Add("buildTimeInS", buildTimeInS).Within(0.01, 10000);
  fields.Add("deathSound", deathSound);
  fields.Add("uiFriendlySprite", uiFriendlySprite);
  fields.Add("completedSound", completedSound);
  fields.Add("buildRateBoosts", buildRateBoosts);
}

void Buildable::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  Target::StaticInitialise(commonStrings);
  _keyName = stringKeyName;
  _parent = &parent;
  _healthBar = &healthBar;
  _inGameRenderers = GetInGameRenderers();
  _outline = &GameObject().GetBelow<Outline>();
  _outline->pictures = _inGameRenderers;
  _progressDisplay = &GameObject().GetBelow<BuildableProgressController>();
  _progressDisplay->Initialise(*this, _inGameRenderers);
  // The template may be initialised more than once, and its damage stats mustn't pile up.
  _damageCapabilities.clear();
  _smokeInitialiser = GameObject().FindBelow<ISmokeInitialiser>();
  // Each scene or launcher that uses a template initialises it again, but the template keeps its controls.
  if (!_toggleDroneConsumerFocusCommand) CreateControls();
}

void Buildable::CreateControls() {
  _toggleDroneConsumerFocusCommand =
      &GetScene().Make<Command>([this] { ToggleDroneConsumerFocus(); }, [this] { return IsDroneConsumerFocusable(); });
  if (ClickHandlerWrapper* const wrapper = GameObject().Find<ClickHandlerWrapper>()) {
    constexpr float doubleClickThresholdInS = 0.5f;
    _clickHandler = &wrapper->GetClickHandler(doubleClickThresholdInS);
  }
}

void Buildable::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  _uiManager = &uiManager;
  _factoryProvider = &factoryProvider;
  UpdateBuildWork();
  // Also marks the buildable as initialised, see IsInitialised. It outlives the boost groups,
  // which are new for each activation.
  _buildProgressBoostable = &factoryProvider.BoostFactory().CreateBoostable();

  if (_clickHandler) {
    Listen(_clickHandler->SingleClick(), [this] {
      OnSingleClick();
      _clicked.Raise();
    });
    Listen(_clickHandler->DoubleClick(), [this] { OnDoubleClick(); });
  }
  _healthBar->Initialise(*this);
  _parent->SetActive(false);
}

// Repairs are based on the health that one drone adds per second during construction.
void Buildable::UpdateBuildWork() {
  // With 3 drones for 10 s the work is 30 drone-seconds, and 600 health give 20 per drone-second.
  // The minimum avoids a division by zero, as a template may require 0 drones.
  _buildTimeInDroneSeconds = std::max(0.001f, buildTimeInS * numOfDronesRequired);
  SetHealthGainPerDroneS(maxHealth / _buildTimeInDroneSeconds);
}

void Buildable::ActivateBuildable(const BuildableActivationArgs& args) {
  _droneConsumerProvider = &args.ParentCruiser.DroneConsumerProvider();
  SetBuildableState(BuildableState::NotStarted);
  _cumulativeBuildProgressInDroneS = _buildProgress = 0;
  ActivateEmbedded(args.ParentCruiser, args.EnemyCruiser, args.CruiserSpecificFactories);
}

void Buildable::ActivateEmbedded(ICruiser& parentCruiser, ICruiser& enemyCruiser,
                                 ICruiserSpecificFactories& factories) {
  _parentCruiser = &parentCruiser;
  _enemyCruiser = &enemyCruiser;
  _cruiserSpecificFactories = &factories;
  SetFaction(parentCruiser.GetFaction());
  _parent->Get<PaintBelow>().paint.look = LookOf(GetFaction());
  _parent->SetActive(true);
  SetupBoosts();
}

void Buildable::SetupBoosts() {
  IBoostFactory& boostFactory = _factoryProvider->BoostFactory();
  // CleanUp ends a group's subscriptions for good, so each activation needs new groups.
  _localBoosterBoostableGroup = &boostFactory.CreateBoostableGroup();
  _buildRateBoostableGroup = &boostFactory.CreateBoostableGroup();
  // This also resets the multiplier to 1, as the new group has no providers yet.
  _buildRateBoostableGroup->AddBoostable(*_buildProgressBoostable);

  battle::GlobalBoostProviders& globalBoosts = _cruiserSpecificFactories->GlobalBoostProviders();
  AddBuildRateBoostProviders(globalBoosts);
  for (const Boost boost : buildRateBoosts) _buildRateBoostableGroup->AddBoostProvidersList(globalBoosts.Of(boost));
}

void Buildable::StartConstruction() {
  // Construction adds the health bit by bit, so it starts at the minimum.
  Tracker().SetMinHealth();
  SetupDroneConsumer(numOfDronesRequired, /*showDroneFeedback=*/true);
  // If the consumer is idle, the state stays NotStarted until OnDroneStateChanged reports that it
  // has left Idle. The consumer can be gone already if a listener removed it.
  if (_droneConsumer && _droneConsumer->State() != DroneConsumerState::Idle)
    SetBuildableState(BuildableState::InProgress);
  ApplyConstruction();
}

void Buildable::ApplyConstruction() {
  ShowConstruction();
  _startedConstruction.Raise();
}

void Buildable::SetupDroneConsumer(int numOfDrones, bool showDroneFeedback) {
  _droneConsumer = &_droneConsumerProvider->RequestDroneConsumer(numOfDrones);
  // Subscribed before the consumer is activated at the end, so that the first drones it receives
  // are reported too.
  _droneNumSubscription = _droneConsumer->DroneNumChanged().Subscribe(
      [this](const DroneNumChangedEventArgs& args) { _droneNumChanged.Raise(args); });
  _droneStateSubscription = _droneConsumer->DroneStateChanged().Subscribe(
      [this](const DroneStateChangedEventArgs& args) { OnDroneStateChanged(args); });
  RaiseFactChanged(Fact::DroneConsumer);
  _toggleDroneConsumerFocusCommand->EmitCanExecuteChanged();

  IDroneFeedbackFactory& feedbackFactory = _cruiserSpecificFactories->DroneFeedbackFactory();
  if (showDroneFeedback) {
    _droneFeedback = &feedbackFactory.CreateFeedback(*_droneConsumer, DroneAreaPosition(), DroneAreaSize());
  } else {
    _droneFeedback = &feedbackFactory.CreateDummyFeedback();
  }
  _droneConsumerProvider->ActivateDroneConsumer(*_droneConsumer);
}

// Leaving Idle means building and returning to it means pausing; a change between two other states
// alters nothing. A completed buildable may have a consumer too, but its state stays.
void Buildable::OnDroneStateChanged(const DroneStateChangedEventArgs& args) {
  if (_buildableState == BuildableState::Completed) return;
  if (args.OldState == DroneConsumerState::Idle) {
    SetBuildableState(BuildableState::InProgress);
  } else if (args.NewState == DroneConsumerState::Idle) {
    SetBuildableState(BuildableState::Paused);
  }
}

void Buildable::CleanUpDroneConsumer() {
  if (!_droneConsumer) return;
  if (_droneFeedback) std::exchange(_droneFeedback, nullptr)->DisposeManagedState();
  IDroneConsumer* const released = _droneConsumer;
  // Released before the subscriptions end, so that listeners still hear of the changes this
  // causes.
  _droneConsumerProvider->ReleaseDroneConsumer(*released);
  if (_droneConsumer != released) return;  // a listener has already called this function, which did the rest

  _droneNumSubscription.End();
  _droneStateSubscription.End();
  _droneConsumer = nullptr;
  RaiseFactChanged(Fact::DroneConsumer);
  _toggleDroneConsumerFocusCommand->EmitCanExecuteChanged();
}

void Buildable::SimulateFrame(float deltaTime) {
  if (_buildableState == BuildableState::InProgress && _droneConsumer) {
    const float work = _parentCruiser->BuildProgressCalculator().CalculateBuildProgressInDroneS(*this, deltaTime);
    _cumulativeBuildProgressInDroneS += work;
    // Adds only this frame's share, so damage taken during construction remains. Of 30
    // drone-seconds, 1.2 add 4 % of the health, which is 24 of 600.
    Tracker().AddHealth(work / _buildTimeInDroneSeconds * maxHealth);
    // The last frame may overshoot, so the progress is capped, while the check below uses the
    // uncapped sum.
    SetBuildProgress(std::min(1.0f, _cumulativeBuildProgressInDroneS / _buildTimeInDroneSeconds));
    // A listener may have destroyed this buildable.
    if (IsDestroyed()) return;
    if (_cumulativeBuildProgressInDroneS >= _buildTimeInDroneSeconds) Complete();
  }
  OnUpdate(deltaTime);
}

// Leaves _cumulativeBuildProgressInDroneS alone, so ApplyProgress changes the progress shown but
// not the work counted.
void Buildable::SetBuildProgress(float buildProgress) {
  _buildProgress = buildProgress;
  _progressDisplay->ShowProgress(buildProgress);
  _buildableProgress.Raise({*this});
}

void Buildable::ApplyDroneConsumer(std::optional<int> numOfDrones) {
  CleanUpDroneConsumer();
  if (numOfDrones) SetupDroneConsumer(*numOfDrones, _buildableState != BuildableState::Completed);
}

void Buildable::Complete() {
  OnBuildableCompleted();
  // A listener to the change of state may have destroyed the buildable.
  if (!IsDestroyed()) ApplyCompleted();
}

void Buildable::OnBuildableCompleted() {
  CleanUpDroneConsumer();
  SetBuildableState(BuildableState::Completed);
}

void Buildable::ApplyCompleted() {
  // Does nothing after OnBuildableCompleted, but is needed when ApplyCompleted is called on its
  // own.
  SetBuildableState(BuildableState::Completed);
  ShowCompleted();
  RaiseFactChanged(Fact::Completed);
  _completedBuildable.Raise();
  // CanRepairCommandExecute depends on the Completed state.
  RepairCommand().EmitCanExecuteChanged();
}

void Buildable::ShowCompleted() {
  EnableRenderers(true);
  if (_smokeInitialiser) _smokeInitialiser->Initialise(*this, ShowSmokeWhenDestroyed());
  if (const PrioritisedSoundKey* const sound = data::PrioritisedSoundKeys::Completed::Of(completedSound)) {
    _cruiserSpecificFactories->BuildableEffectsSoundPlayer().PlaySound(*sound);
  }
}

void Buildable::OnDestroyed() {
  Target::OnDestroyed();
  // The cleanup comes before the check below, so it also happens for buildables that don't count
  // as a loss.
  CleanUpDroneConsumer();
  CleanUpBoosts();
  if (!CountsAsLoss()) return;
  // Scores the work done so far in whole drone-seconds, so 12.7 counts as 12.
  _factoryProvider->Context().score.AddDeadBuildable(GetFaction(), GetTargetType(),
                                                     static_cast<int>(_cumulativeBuildProgressInDroneS));
}

void Buildable::ShowDestroyed() {
  Target::ShowDestroyed();
  if (deathSound) _factoryProvider->Sound().SoundPlayer().PlaySound(*deathSound, Position());
}

// A buildable that was never activated has no groups. Destruction can call this a second time
// through Deactivate, which then finds no lists left in the groups.
void Buildable::CleanUpBoosts() {
  if (_localBoosterBoostableGroup) _localBoosterBoostableGroup->CleanUp();
  if (_buildRateBoostableGroup) _buildRateBoostableGroup->CleanUp();
}

void Buildable::Deactivate() {
  CleanUpBoosts();
  _parent->SetActive(false);
  _deactivated.Raise();
}

void Buildable::EndEvents() {
  Target::EndEvents();
  for (Event<>* event : {&_startedConstruction, &_completedBuildable, &_deactivated, &_clicked}) event->End();
  _buildableProgress.End();
  _droneNumChanged.End();
}

void Buildable::SetBuildableState(BuildableState state) {
  if (state == _buildableState) return;
  _buildableState = state;
  RaiseFactChanged(Fact::BuildableState);
}

// Switches no renderer off: false shows the whole buildable as a blueprint, true shows it
// finished.
void Buildable::EnableRenderers(bool areEnabled) { _progressDisplay->ShowProgress(areEnabled ? 1.0f : 0.0f); }

void Buildable::SetColor(Colour colour) { _outline->colour = TargetColours::OutlineOf(colour); }

std::string Buildable::PrefabName() const {
  const std::string& name = _parent ? _parent->name : GameObject().name;
  // "Name(Clone)" becomes "Name". Without the suffix, find returns npos and substr keeps the whole
  // name.
  return name.substr(0, name.find("(Clone)"));
}

const Picture* Buildable::Sprite() const { return uiFriendlySprite ? uiFriendlySprite : _progressDisplay->Sprite(); }

std::vector<SpriteRenderer*> Buildable::GetInGameRenderers() const {
  std::vector<SpriteRenderer*> renderers;
  if (SpriteRenderer* const renderer = GameObject().Find<SpriteRenderer>()) renderers.push_back(renderer);
  return renderers;
}

BoostProviders& Buildable::TurretFireRateBoostProviders() const {
  return _cruiserSpecificFactories->GlobalBoostProviders().DummyBoostProviders;
}

void Buildable::ToggleDroneConsumerFocus() {
  if (!_droneConsumer) return;
  _parentCruiser->DroneFocuser().ToggleDroneConsumerFocus(*_droneConsumer, /*isTriggeredByPlayer=*/true);
}

void Buildable::AddDamageStats(IDamageCapability& damageCapability) {
  _damageCapabilities.push_back(&damageCapability);
  ClearAttackCapabilities();
  for (const IDamageCapability* capability : _damageCapabilities) {
    for (const TargetType type : capability->AttackCapabilities()) AddAttackCapability(type);
  }
}

void Buildable::SetName(std::string name, std::string description) {
  _name = std::move(name);
  _description = std::move(description);
}

void Buildable::ApplyVariant(int index) {
  const Variant* const variant = FindVariant(index);
  // An index without a variant leaves the buildable as it is.
  if (!variant) return;
  _healthBar->ShowVariant(variant->icon);
  _variantIndex = index;
  ApplyVariantStats(variant->stats);
}

// Health is a factor, while drones and build time are added: 600 health times 1.5 is 900, and 2
// drones minus 3 stay at the minimum of 1. The fields change in place, so a second call builds on
// the first.
void Buildable::ApplyVariantStats(const StatVariant& variant) {
  maxHealth *= variant.max_health;
  numOfDronesRequired = std::max(1, numOfDronesRequired + variant.drone_num);
  buildTimeInS = std::max(0.1f, buildTimeInS + variant.build_time);
  Tracker().OverrideHealth(maxHealth);
  Tracker().OverrideMaxHealth(maxHealth);
  // Needs the new values above, as both the total work and the repair rate depend on them.
  UpdateBuildWork();
  _healthBar->OverrideHealth(maxHealth);
}

}  // namespace warfleet::battle
