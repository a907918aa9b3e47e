#include "battle/scene/camera.h"

#include "battle/buildables/launchers.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/updaters.h"
#include "core/camera.h"
#include "core/input.h"
#include "core/time.h"
#include "engine/fields.h"
#include "engine/scene.h"
#include "engine/screen.h"

namespace warfleet::battle {

static const RegisterComponents<CameraInitialiser> registered;

// ---------------------------------------------------------------- gliding

void SmoothCameraAdjuster::AdjustCamera() {
  const CameraTarget target = _cameraTargetProvider.Target();
  const bool zoomDone = AdjustZoom(target.OrthographicSize);
  const bool positionDone = AdjustPosition(target.Position);
  if (zoomDone && positionDone) _completedAdjustment.Raise();
}

constexpr float MAX_SPEED = 1000, equalityMargin = 0.1f;

bool SmoothCameraAdjuster::AdjustZoom(float targetOrthographicSize) {
  const float size = _camera.OrthographicSize();
  const bool isDone = std::abs(size - targetOrthographicSize) < equalityMargin;
  _camera.SetOrthographicSize(
      isDone ? targetOrthographicSize
             : SmoothDamp(size, targetOrthographicSize, _sizeChangeVelocity, _speedManager.SmoothTime(), MAX_SPEED, _time.UnscaledDeltaTime()));
  return isDone;
}

bool SmoothCameraAdjuster::AdjustPosition(Vector2 targetPosition) {
  const Vector2 position = _camera.Position();
  const bool isDone = (position - targetPosition).Length() < equalityMargin;
  _camera.SetPosition(
      isDone ? targetPosition
             : SmoothDamp(position, targetPosition, _positionChangeVelocity, _speedManager.SmoothTime(), MAX_SPEED, _time.UnscaledDeltaTime()));
  return isDone;
}

// ---------------------------------------------------------------- the places of a battle

CameraTargets::CameraTargets(const CameraCalculator& calculator, const CameraCalculatorSettings& settings, const ICruiser& playerCruiser,
                             const ICruiser& aiCruiser) {
  constexpr float CRUISER_DEATH_ORTHOGRAPHIC_SIZE = 10, MID_ORTHOGRAPHIC_SIZE = 15, NUKE_ORTHOGRAPHIC_SIZE = 30, sizeAroundCruiser = 0.75f,
                  NAVAL_FACTORY_ORTHOGRAPHIC_SIZE = 10;  // up to the top of its crane, below the health bars
  const auto at = [&](float x, float size) { return CameraTarget{{x, calculator.FindCameraYPosition(size)}, size}; };
  const auto whole = [&](const ICruiser& cruiser) {
    const float size = calculator.FindCameraOrthographicSize(cruiser) + sizeAroundCruiser;
    return CameraTarget{calculator.FindCruiserCameraPosition(cruiser, size), size};
  };
  const float playerX = playerCruiser.Position().x, aiX = aiCruiser.Position().x;
  const Range<float>& sizes = settings.ValidOrthographicSizes();

  PlayerCruiserTarget = whole(playerCruiser);
  PlayerCruiserDeathTarget = at(playerX, CRUISER_DEATH_ORTHOGRAPHIC_SIZE);
  PlayerCruiserNukedTarget = at(playerX, NUKE_ORTHOGRAPHIC_SIZE);
  PlayerNavalFactoryTarget = at(playerX + playerCruiser.Size().x / 2, std::max(sizes.Min, NAVAL_FACTORY_ORTHOGRAPHIC_SIZE));
  AICruiserTarget = whole(aiCruiser);
  AICruiserDeathTarget = at(aiX, CRUISER_DEATH_ORTHOGRAPHIC_SIZE);
  AICruiserNukedTarget = at(aiX, NUKE_ORTHOGRAPHIC_SIZE);
  AINavalFactoryTarget = at(aiX - aiCruiser.Size().x / 2, std::max(sizes.Min, NAVAL_FACTORY_ORTHOGRAPHIC_SIZE));
  MidLeftTarget = at(calculator.FindValidCameraXPositions(MID_ORTHOGRAPHIC_SIZE).Min, MID_ORTHOGRAPHIC_SIZE);
  OverviewTarget = at(0, sizes.Max);
}

void CameraFocuser::Show(const CameraTarget& target) {
  _speedManager.SetNormalTransitionSpeed();
  _default.SetTarget(target);
}

void CameraFocuser::ShowTheEnd(const CameraTarget& target) {
  _speedManager.SetSlowTransitionSpeed();
  _trump.SetTarget(target);
}

IndirectCameraFocuser::IndirectCameraFocuser(ICameraFocuser& coreFocuser, const ICamera& camera, const CameraTargetTracker& overviewTargetTracker)
    : _coreFocuser(coreFocuser), _camera(camera) {
  Listen(overviewTargetTracker.IsOnTarget().ValueChanged(), [this, &overviewTargetTracker] {
    if (overviewTargetTracker.IsOnTarget().Value()) GoOn();
  });
}

void IndirectCameraFocuser::FocusOnPlayerCruiser() {
  if (_camera.Position().x < INDIRECTION_BUFFER_IN_M) {
    Directly().FocusOnPlayerCruiser();
  } else {
    _indirectFocusTarget = IndirectFocusTarget::PlayerCruiser;
    _coreFocuser.FocusOnOverview();
  }
}

void IndirectCameraFocuser::FocusOnAICruiser() {
  if (_camera.Position().x > -INDIRECTION_BUFFER_IN_M) {
    Directly().FocusOnAICruiser();
  } else {
    _indirectFocusTarget = IndirectFocusTarget::AICruiser;
    _coreFocuser.FocusOnOverview();
  }
}

void IndirectCameraFocuser::GoOn() {
  switch (std::exchange(_indirectFocusTarget, IndirectFocusTarget::None)) {
    case IndirectFocusTarget::None: break;
    case IndirectFocusTarget::PlayerCruiser: _coreFocuser.FocusOnPlayerCruiser(); break;
    case IndirectFocusTarget::AICruiser: _coreFocuser.FocusOnAICruiser(); break;
  }
}

void CruiserDeathCameraFocuser::FocusOnLosingCruiser(const ICruiser& losingCruiser) {
  const bool isNuked = dynamic_cast<const NukeLauncherController*>(losingCruiser.LastDamagedSource()) != nullptr;
  if (losingCruiser.IsPlayerCruiser()) {
    isNuked ? _cameraFocuser.FocusOnPlayerCruiserNuke() : _cameraFocuser.FocusOnPlayerCruiserDeath();
  } else {
    isNuked ? _cameraFocuser.FocusOnAICruiserNuke() : _cameraFocuser.FocusOnAICruiserDeath();
  }
}

void PlayerCruiserFocusHelper::FocusOnPlayerCruiserIfNeeded() {
  constexpr float marginInM = 10;
  if ((_camera.Position() - _playerCruiser.Position()).Length() >= marginInM) _cameraFocuser.FocusOnPlayerCruiser();
}

void PlayerCruiserFocusHelper::FocusOnPlayerBowSlotIfNeeded() {
  constexpr float marginInM = 1;
  if (_isTutorial) return;
  const std::vector<ISlot*>& bowSlots = _playerCruiser.SlotAccessor().GetSlots({SlotType::Bow, BuildingFunction::Generic, true});
  if (bowSlots.empty() || (_camera.Position() - bowSlots.front()->Position()).Length() < marginInM) return;
  _cameraFocuser.FocusOnPlayerNavalFactory();
}

// ---------------------------------------------------------------- navigation

NavigationPermittersState NavigationPermitterManager::PauseNavigation() {
  const NavigationPermittersState state{_permitters.NavigationFilter.IsMatch(), _permitters.NavigationButtonsFilter.IsMatch(),
                                        _permitters.ScrollWheelAndPinchZoomFilter.IsMatch(), _permitters.SwipeFilter.IsMatch(),
                                        _permitters.HotkeyFilter.IsMatch()};
  _permitters.NavigationFilter.SetIsMatch(false);
  // The tutorial allows some while all together are off.
  for (BroadcastingFilter* filter : {&_permitters.NavigationButtonsFilter, &_permitters.ScrollWheelAndPinchZoomFilter, &_permitters.SwipeFilter,
                                     &_permitters.HotkeyFilter}) {
    filter->SetIsMatch(false);
  }
  return state;
}

void NavigationPermitterManager::RestoreNavigation(const NavigationPermittersState& state) {
  _permitters.NavigationFilter.SetIsMatch(state.CompositeNavigationFilter);
  _permitters.NavigationButtonsFilter.SetIsMatch(state.NavigationButtonsFilter);
  _permitters.ScrollWheelAndPinchZoomFilter.SetIsMatch(state.ScrollWheelAndPinchZoomFilter);
  _permitters.SwipeFilter.SetIsMatch(state.SwipeFilter);
  _permitters.HotkeyFilter.SetIsMatch(state.HotkeyFilter);
}

// ---------------------------------------------------------------- putting it together

void CameraInitialiser::AddFields(Fields& fields) {
  fields.Add("mainCamera", mainCamera);
  fields.Add("dragTracker", dragTracker);
  fields.Add("overviewPositionEqualityMarginInM", overviewPositionEqualityMarginInM);
  fields.Add("overviewOrthographicSizeEqualityMargin", overviewOrthographicSizeEqualityMargin);
  fields.Add("edgeRegionWidthInPixels", edgeRegionWidthInPixels);
  fields.Add("normalCameraSmoothTime", normalCameraSmoothTime);
  fields.Add("slowCameraSmoothTime", slowCameraSmoothTime);
}

constexpr float SWIPE_MULTIPLIER = 16, EDGE_SCROLL_MULTIPLIER = 512;
static float ZoomScale(bool isHandheld) { return isHandheld ? 60 : 1200; }

// Each builds on those above it.
struct CameraInitialiser::Parts final : Listener {
  Parts(const CameraInitialiser& initialiser, const ISettingsManager& settingsManager, const ICruiser& playerCruiser, const ICruiser& aiCruiser,
        const NavigationPermitters& permitters, IUpdaterProvider& updaters);

  const ICruiser& playerCruiser;
  const ICruiser& aiCruiser;
  const bool isHandheld = SystemInfoWF::Instance().IsHandheld();
  Scene& scene;
  TimeWF time{scene.GetClock()};
  CameraWF camera;
  CameraCalculatorSettings settings{camera.Aspect()};
  CameraCalculator calculator{camera, settings};
  CameraTargets targets{calculator, settings, playerCruiser, aiCruiser};

  DirectionalZoom directionalZoom{camera, calculator, settings};
  ZoomCalculator zoomCalculator;
  ScrollCalculator swipeCalculator, edgeCalculator;
  Updater zoomAndEdgeUpdater;  // runs while the player may use wheel, pinch and edges

  StaticCameraTargetProvider trumpTargetProvider{6}, defaultTargetProvider{1};
  CompositeCameraTargetProvider targetProvider;
  CameraTransitionSpeedManager speedManager;
  SmoothCameraAdjuster adjuster{targetProvider, camera, time, speedManager};

  CameraFocuser coreFocuser{targets, trumpTargetProvider, defaultTargetProvider, speedManager};
  CameraTargetTracker overviewTracker;
  IndirectCameraFocuser focuser{coreFocuser, camera, overviewTracker};
  CruiserDeathCameraFocuser deathFocuser{focuser};

 private:
  std::vector<UserInputCameraTargetProvider*> MakeInputProviders(const CameraInitialiser& initialiser);
  void FitToScreen();
};

CameraInitialiser::Parts::Parts(const CameraInitialiser& initialiser, const ISettingsManager& settingsManager, const ICruiser& playerCruiser,
                                const ICruiser& aiCruiser, const NavigationPermitters& permitters, IUpdaterProvider& updaters)
    : playerCruiser(playerCruiser),
      aiCruiser(aiCruiser),
      scene(initialiser.GetScene()),
      camera(*initialiser.mainCamera),
      zoomCalculator(camera, time, settings, settingsManager, ZoomScale(isHandheld)),
      swipeCalculator(camera, time, settings, settingsManager, SWIPE_MULTIPLIER),
      edgeCalculator(camera, time, settings, settingsManager, EDGE_SCROLL_MULTIPLIER),
      targetProvider(defaultTargetProvider, MakeInputProviders(initialiser)),
      speedManager(initialiser.normalCameraSmoothTime, initialiser.slowCameraSmoothTime),
      overviewTracker(camera, targets.OverviewTarget, initialiser.overviewPositionEqualityMarginInM, initialiser.overviewOrthographicSizeEqualityMargin) {
  defaultTargetProvider.SetTarget(targets.PlayerCruiserTarget);
  Listen(updaters.PerFrameUpdater().Updated(), [this, &permitters, &updaters] {
    zoomAndEdgeUpdater.SetEnabled(permitters.ScrollWheelAndPinchZoomFilter.IsMatch());
    zoomAndEdgeUpdater.Tick(updaters.PerFrameUpdater().DeltaTime());
  });
  Listen(updaters.SwitchableUpdater().Updated(), [this] {
    FitToScreen();
    adjuster.AdjustCamera();
  });
}

std::vector<UserInputCameraTargetProvider*> CameraInitialiser::Parts::MakeInputProviders(const CameraInitialiser& initialiser) {
  using Swipe = SwipeCameraTargetProvider;
  const IInput& input = InputWF::Instance();
  std::vector<UserInputCameraTargetProvider*> providers{&trumpTargetProvider};
  if (isHandheld) {
    providers.push_back(&scene.Make<PinchZoomCameraTargetProvider>(zoomAndEdgeUpdater, input, zoomCalculator, directionalZoom));
  } else {
    providers.push_back(&scene.Make<ScrollWheelCameraTargetProvider>(zoomAndEdgeUpdater, *initialiser.dragTracker, zoomCalculator, directionalZoom));
    providers.push_back(&scene.Make<EdgeScrollingCameraTargetProvider>(zoomAndEdgeUpdater, edgeCalculator, camera, calculator, input, Screen::Current(),
                                                                       initialiser.edgeRegionWidthInPixels));
  }
  providers.push_back(&scene.Make<Swipe>(*initialiser.dragTracker, swipeCalculator, zoomCalculator, camera, calculator, directionalZoom,
                                         isHandheld ? Swipe::SteepDrags::Zoom : Swipe::SteepDrags::Scroll));
  return providers;
}

// A window can change its shape in the middle of a battle. The view must not end up beyond the sea.
void CameraInitialiser::Parts::FitToScreen() {
  if (camera.Aspect() == settings.AspectRatio()) return;
  settings.FitTo(camera.Aspect());
  targets = CameraTargets(calculator, settings, playerCruiser, aiCruiser);
  defaultTargetProvider.SetTarget(directionalZoom.ZoomOut(0));
}

CameraComponents CameraInitialiser::Initialise(const ISettingsManager& settingsManager, const ICruiser& playerCruiser, const ICruiser& aiCruiser,
                                               const NavigationPermitters& navigationPermitters, IUpdaterProvider& updaterProvider) {
  Parts& parts = GetScene().Make<Parts>(*this, settingsManager, playerCruiser, aiCruiser, navigationPermitters, updaterProvider);
  dragTracker->Initialise(navigationPermitters.SwipeFilter, navigationPermitters.ScrollWheelAndPinchZoomFilter);
  return {parts.camera, parts.adjuster, parts.focuser, parts.deathFocuser, parts.settings};
}

}  // namespace warfleet::battle
