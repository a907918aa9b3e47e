#include "battle/scene/camera.h"

#include "battle/buildables/launchers.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/scene/item_details.h"
#include "battle/updaters.h"
#include "core/camera.h"
#include "core/input.h"
#include "core/time.h"
#include "engine/drawing/screen.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/rect.h"

namespace warfleet::battle {

static const RegisterComponents<CameraInitialiser, ViewLift> registered;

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
  if (std::abs(size - targetOrthographicSize) < equalityMargin) {
    _camera.SetOrthographicSize(targetOrthographicSize);
    return true;
  }
  _camera.SetOrthographicSize(SmoothDamp(size, targetOrthographicSize, _sizeChangeVelocity, _speedManager.SmoothTime(),
                                         MAX_SPEED, _time.UnscaledDeltaTime()));
  return false;
}

bool SmoothCameraAdjuster::AdjustPosition(Vector2 targetPosition) {
  const Vector2 position = _camera.Position();
  if ((position - targetPosition).Length() < equalityMargin) {
    _camera.SetPosition(targetPosition);
    return true;
  }
  _camera.SetPosition(SmoothDamp(position, targetPosition, _positionChangeVelocity, _speedManager.SmoothTime(),
                                 MAX_SPEED, _time.UnscaledDeltaTime()));
  return false;
}

// ---------------------------------------------------------------- named places

static CameraTarget ViewAt(float x, float size, const CameraCalculator& calculator) {
  return {{x, calculator.FindCameraYPosition(size)}, size};
}

static CameraTarget ViewOfCruiser(const ICruiser& cruiser, const CameraCalculator& calculator) {
  constexpr float extraSize = 0.75f;  // keeps bombers below the health bars
  const float size =
      std::max(calculator.FindCameraOrthographicSize(cruiser) + extraSize, calculator.FindSizeBelowBar(cruiser));
  return {calculator.FindCruiserCameraPosition(cruiser, size), size};
}

// The naval factory is at the bow, which points to the middle of the sea.
static CameraTarget ViewOfNavalFactory(const ICruiser& cruiser, const CameraCalculator& calculator) {
  constexpr float closest = 10;
  const float size = std::max(closest, calculator.FindSizeBelowBar(cruiser));
  const float x = cruiser.Position().x;
  const float towardsMiddle = x < 0 ? 1 : -1;
  return ViewAt(x + towardsMiddle * cruiser.Size().x / 2, size, calculator);
}

CameraTargets::CameraTargets(const CameraCalculator& calculator, const CameraCalculatorSettings& settings,
                             const ICruiser& playerCruiser, const ICruiser& enemyCruiser) {
  constexpr float CRUISER_DEATH_ORTHOGRAPHIC_SIZE = 10, MID_ORTHOGRAPHIC_SIZE = 17, NUKE_ORTHOGRAPHIC_SIZE = 30;

  const float playerX = playerCruiser.Position().x;
  PlayerCruiserTarget = ViewOfCruiser(playerCruiser, calculator);
  PlayerCruiserDeathTarget = ViewAt(playerX, CRUISER_DEATH_ORTHOGRAPHIC_SIZE, calculator);
  PlayerCruiserNukedTarget = ViewAt(playerX, NUKE_ORTHOGRAPHIC_SIZE, calculator);
  PlayerNavalFactoryTarget = ViewOfNavalFactory(playerCruiser, calculator);

  const float enemyX = enemyCruiser.Position().x;
  EnemyCruiserTarget = ViewOfCruiser(enemyCruiser, calculator);
  EnemyCruiserDeathTarget = ViewAt(enemyX, CRUISER_DEATH_ORTHOGRAPHIC_SIZE, calculator);
  EnemyCruiserNukedTarget = ViewAt(enemyX, NUKE_ORTHOGRAPHIC_SIZE, calculator);
  EnemyNavalFactoryTarget = ViewOfNavalFactory(enemyCruiser, calculator);

  const float leftmostX = calculator.FindValidCameraXPositions(MID_ORTHOGRAPHIC_SIZE).Min;
  MidLeftTarget = ViewAt(leftmostX, MID_ORTHOGRAPHIC_SIZE, calculator);
  OverviewTarget = ViewAt(0, settings.ValidOrthographicSizes().Max, calculator);
}

void CameraFocuser::Show(const CameraTarget& target) {
  _shown = &target;
  _speedManager.SetNormalTransitionSpeed();
  _default.SetTarget(target);
}

void CameraFocuser::ShowTheEnd(const CameraTarget& target) {
  _speedManager.SetSlowTransitionSpeed();
  _trump.SetTarget(target);
}

IndirectCameraFocuser::IndirectCameraFocuser(ICameraFocuser& coreFocuser, const ICamera& camera,
                                             const CameraTargets& targets,
                                             const CameraTargetTracker& overviewTargetTracker)
    : _coreFocuser(coreFocuser), _camera(camera), _targets(targets) {
  Listen(overviewTargetTracker.IsOnTarget().ValueChanged(), [this, &overviewTargetTracker] {
    if (overviewTargetTracker.IsOnTarget().Value()) GoOn();
  });
}

bool IndirectCameraFocuser::IsBeyondTheMiddle(const CameraTarget& target) const {
  const float x = _camera.Position().x;
  return target.Position.x < 0 ? x >= INDIRECTION_BUFFER_IN_M : x <= -INDIRECTION_BUFFER_IN_M;
}

void IndirectCameraFocuser::FocusOnPlayerCruiser() {
  if (!IsBeyondTheMiddle(_targets.PlayerCruiserTarget)) {
    Directly().FocusOnPlayerCruiser();
  } else {
    _indirectFocusTarget = IndirectFocusTarget::PlayerCruiser;
    _coreFocuser.FocusOnOverview();
  }
}

void IndirectCameraFocuser::FocusOnEnemyCruiser() {
  if (!IsBeyondTheMiddle(_targets.EnemyCruiserTarget)) {
    Directly().FocusOnEnemyCruiser();
  } else {
    _indirectFocusTarget = IndirectFocusTarget::EnemyCruiser;
    _coreFocuser.FocusOnOverview();
  }
}

void IndirectCameraFocuser::GoOn() {
  switch (std::exchange(_indirectFocusTarget, IndirectFocusTarget::None)) {
    case IndirectFocusTarget::None: break;
    case IndirectFocusTarget::PlayerCruiser: _coreFocuser.FocusOnPlayerCruiser(); break;
    case IndirectFocusTarget::EnemyCruiser: _coreFocuser.FocusOnEnemyCruiser(); break;
  }
}

void CruiserDeathCameraFocuser::FocusOnLosingCruiser(const ICruiser& losingCruiser) {
  const bool isNuked = dynamic_cast<const NukeLauncherController*>(losingCruiser.LastDamagedSource()) != nullptr;
  const bool isMine = losingCruiser.FactoryProvider().Context().localSide.IsMine(losingCruiser);
  if (isMine && isNuked) {
    _cameraFocuser.FocusOnPlayerCruiserNuke();
  } else if (isMine) {
    _cameraFocuser.FocusOnPlayerCruiserDeath();
  } else if (isNuked) {
    _cameraFocuser.FocusOnEnemyCruiserNuke();
  } else {
    _cameraFocuser.FocusOnEnemyCruiserDeath();
  }
}

void PlayerCruiserFocusHelper::FocusOnPlayerCruiserIfNeeded() {
  constexpr float marginInM = 10;
  const float distance = (_camera.Position() - _playerCruiser.Position()).Length();
  if (distance >= marginInM) _cameraFocuser.FocusOnPlayerCruiser();
}

void PlayerCruiserFocusHelper::FocusOnPlayerBowSlotIfNeeded() {
  constexpr float marginInM = 1;
  if (_isTutorial) return;
  const std::vector<ISlot*>& bowSlots =
      _playerCruiser.SlotAccessor().GetSlots({.Type = SlotType::Bow, .PreferFromFront = true});
  if (bowSlots.empty()) return;
  const float distance = (_camera.Position() - bowSlots.front()->Position()).Length();
  if (distance >= marginInM) _cameraFocuser.FocusOnPlayerNavalFactory();
}

// ---------------------------------------------------------------- navigation

NavigationPermittersState NavigationPermitterManager::PauseNavigation() {
  const NavigationPermittersState state{
      .CompositeNavigationFilter = _permitters.NavigationFilter.IsMatch(),
      .NavigationButtonsFilter = _permitters.NavigationButtonsFilter.IsMatch(),
      .ScrollWheelAndPinchZoomFilter = _permitters.ScrollWheelAndPinchZoomFilter.IsMatch(),
      .SwipeFilter = _permitters.SwipeFilter.IsMatch(),
      .HotkeyFilter = _permitters.HotkeyFilter.IsMatch()};

  _permitters.NavigationFilter.SetIsMatch(false);
  // In the tutorial, single filters may be on while the composite filter is off, so each is switched off here, too.
  for (BroadcastingFilter* filter : {&_permitters.NavigationButtonsFilter, &_permitters.ScrollWheelAndPinchZoomFilter,
                                     &_permitters.SwipeFilter, &_permitters.HotkeyFilter}) {
    filter->SetIsMatch(false);
  }
  return state;
}

void NavigationPermitterManager::RestoreNavigation(const NavigationPermittersState& state) {
  if (_hasEnded) return;
  _permitters.NavigationFilter.SetIsMatch(state.CompositeNavigationFilter);
  _permitters.NavigationButtonsFilter.SetIsMatch(state.NavigationButtonsFilter);
  _permitters.ScrollWheelAndPinchZoomFilter.SetIsMatch(state.ScrollWheelAndPinchZoomFilter);
  _permitters.SwipeFilter.SetIsMatch(state.SwipeFilter);
  _permitters.HotkeyFilter.SetIsMatch(state.HotkeyFilter);
}

void NavigationPermitterManager::EndNavigation() {
  PauseNavigation();
  _hasEnded = true;
}

// ---------------------------------------------------------------- keeping clear of panels

void ViewLift::AddFields(Fields& fields) {
  fields.Add("camera", camera).Child(".");
  fields.Add("panels", panels);
  fields.Add("explanation", explanation).Optional();
  fields.Add("details", details).Optional();
}

constexpr float widestView = 50.65f, almostWidestView = 45;  // half the width of the view, in metres
// How much a raised sea enlarges closer views, so that aircraft over the cruiser stay below the upper bar.
constexpr float wideningPerLift = 2.5f, mostWidening = 0.16f;

// Returns how far to raise the sea: a fraction of the view's height, like all heights here that have no unit.
float ViewLift::FindLift() const {
  constexpr float keelInM = WaterLine - 0.8f, highestMastInM = 11;  // heights in the battle
  constexpr float upperBar = 0.13f, gap = 0.01f;
  constexpr float mostForDetails = mostWidening / wideningPerLift;  // more would hide aircraft behind the upper bar
  const float heightOfPanels = FindHeightOfPanels(), heightOfDetails = FindHeightOfDetails();
  if (heightOfPanels == 0 && heightOfDetails == 0) return 0;

  const auto inViewWithoutLift = [this](float yInM) { return camera->WorldToViewport({0, yInM}).y - camera->lift; };
  const float keel = inViewWithoutLift(keelInM), highestMast = inViewWithoutLift(highestMastInM);
  const float neededLift =
      std::max(heightOfPanels + gap - keel, std::min(heightOfDetails + gap - keel, mostForDetails));
  const float roomAboveMast = 1 - upperBar - highestMast;
  return Clamp(neededLift, 0, std::max(0.0f, roomAboveMast));
}

// Returns the ship whose details are shown or that the described factory builds, or null. It may be a template.
const ITarget* ViewLift::DescribedShip() const {
  const ITarget* item = details ? details->SelectedItem().Value() : nullptr;
  if (const auto* const factory = dynamic_cast<const IFactory*>(item))
    item = factory->UnitWrapper() ? &factory->UnitWrapper()->Buildable() : nullptr;
  return item && item->GetTargetType() == TargetType::Ships ? item : nullptr;
}

// Returns whether the details hide the ship that they describe, or would if it were lower. A factory's ships count
// where they are launched, even before the next one is begun. Otherwise, the view would move with each of them.
bool ViewLift::DoDetailsHideShip() const {
  const ITarget* const ship = DescribedShip();
  if (!ship) return false;
  const auto* const factory = dynamic_cast<const IFactory*>(details->SelectedItem().Value());
  const bool isInBuildMenu = !factory && !ship->IsInScene();
  if (isInBuildMenu) return false;
  const Vector2 position = factory ? factory->FindLaunchPosition() : ship->Position();
  const float rightEnd = position.x + ship->Size().x / 2;
  return camera->WorldToScreen({rightEnd, 0}).x > ui::Rect::Of(details->GameObject()).ScreenBox().min.x;
}

// Returns how high a panel reaches, as a fraction of the view's height, or 0 if it isn't shown.
static float FindTop(SceneObject* panel) {
  if (!panel || !panel->IsActiveInScene()) return 0;
  return ui::Rect::Of(*panel).ScreenBox().max.y / static_cast<float>(Screen::Current().height);
}

// Returns how high the panels reach that must not hide ships, or 0 if none is shown. The explanation always counts, the
// others in the widest views, and the details also where they hide the ship that they describe.
float ViewLift::FindHeightOfPanels() const {
  float top = FindTop(explanation);
  const float halfWidth = camera->orthographicSize * camera->Aspect();
  const bool isWidest = halfWidth >= almostWidestView;
  if (isWidest) {
    for (SceneObject* const panel : panels) top = std::max(top, FindTop(panel));
  }
  if (DoDetailsHideShip()) top = std::max(top, FindTop(&details->GameObject()));
  return top;
}

// Returns how high the details of a ship reach, or 0 if none are shown. The view keeps still for buildings, because the
// player drags them to their places.
float ViewLift::FindHeightOfDetails() const { return DescribedShip() ? FindTop(&details->GameObject()) : 0; }

// Returns how far to shift the view if the player's cruiser is on the right. The shift fades towards the middle of the
// sea, where both cruisers are in view.
float ViewLift::FindAside() const {
  if (!playerCruiser || !playerCruiser->IsAlive() || playerCruiser->Position().x < 0) return 0;
  const float towardsMiddle =
      playerCruiser->Size().x * CameraCalculatorSettings::CruiserCameraPositionAdjustmentMultiplier;
  const float nearness = camera->GameObject().WorldPosition().x / (playerCruiser->Position().x - towardsMiddle);
  return 2 * towardsMiddle * Clamp(nearness, 0, 1);
}

// Returns how much to enlarge the view: the widest views so that the last building at each stern is in view, and closer
// views while the sea is raised, so that aircraft over the cruiser stay below the upper bar.
float ViewLift::FindWidening() const {
  constexpr float roomAstern = 0.045f;
  const float halfWidth = camera->orthographicSize * camera->Aspect();
  const float share = Clamp((halfWidth - almostWidestView) / (widestView - almostWidestView), 0, 1);
  return Lerp(std::min(wideningPerLift * camera->lift, mostWidening), roomAstern, share);
}

// Returns whether the player has chosen a building in the build menu, and may be about to press or reach a slot.
bool ViewLift::IsPlacingBuilding() const {
  const ITarget* const item = details ? details->SelectedItem().Value() : nullptr;
  return item && item->GetTargetType() == TargetType::Buildings && !item->IsInScene();
}

// Called in each frame. Returns whether the sea still waits before it sinks to the wanted height, because panels often
// open and close as the pointer moves, and because slots shouldn't move away from the player's finger.
bool ViewLift::WaitsToSink(float wantedLift, float deltaTime) {
  constexpr float sinksAfterS = 0.8f;
  const bool shouldSink = wantedLift < camera->lift;
  if (!shouldSink || IsPlacingBuilding()) _maySinkInS = sinksAfterS;
  _maySinkInS -= deltaTime;
  return shouldSink && _maySinkInS > 0;
}

// Runs in real time, so that it also works while the game is paused.
void ViewLift::ShowLate(float) {
  constexpr float rate = 7;  // per second; each frame covers rate * deltaTime of the remaining distance
  constexpr float slowly = 0.2f;
  const float deltaTime = GetScene().GetClock().UnscaledDeltaTime();
  const float step = std::min(1.0f, rate * deltaTime);

  camera->widening = FindWidening();
  const float wantedLift = FindLift();
  camera->aside += (FindAside() - camera->aside) * step;
  if (WaitsToSink(wantedLift, deltaTime)) return;
  // A press must still hit the slot at which it was aimed before a hint appeared.
  const float stepOfLift = IsPlacingBuilding() ? slowly * step : step;
  camera->lift += (wantedLift - camera->lift) * stepOfLift;
}

// ---------------------------------------------------------------- assembly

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

// What the camera's parts are made from.
struct CameraInitialiser::Sources {
  const CameraInitialiser& initialiser;
  const ISettingsManager& settingsManager;
  const ICruiser& playerCruiser;
  const ICruiser& enemyCruiser;
  const NavigationPermitters& permitters;
  IUpdaterProvider& updaters;
};

// The order matters: each part uses those above it.
struct CameraInitialiser::Parts final : Sources, Listener {
  explicit Parts(const Sources& sources) : Sources(sources) {
    coreFocuser.FocusOnPlayerCruiser();
    Listen(updaters.PerFrameUpdater().Updated(), [this] { Update(); });
  }

  const bool isHandheld = SystemInfoWF::Instance().IsHandheld();
  Scene& scene = initialiser.GetScene();
  TimeWF time{scene.GetClock()};
  CameraWF camera{*initialiser.mainCamera};
  CameraCalculatorSettings settings{camera.Aspect()};
  CameraCalculator calculator{camera, settings};
  CameraTargets targets{calculator, settings, playerCruiser, enemyCruiser};

  DirectionalZoom directionalZoom{camera, calculator, settings};
  ZoomCalculator zoomCalculator{camera, time, settings, settingsManager, ZoomScale(isHandheld)};
  ScrollCalculator swipeCalculator{camera, time, settings, settingsManager, SWIPE_MULTIPLIER};
  ScrollCalculator edgeCalculator{camera, time, settings, settingsManager, EDGE_SCROLL_MULTIPLIER};
  Updater zoomAndEdgeUpdater;  // runs while the player may zoom and may scroll at the edges of the screen

  StaticCameraTargetProvider trumpTargetProvider{CameraPriorities::Trump};
  StaticCameraTargetProvider defaultTargetProvider{CameraPriorities::Default};
  CompositeCameraTargetProvider targetProvider{defaultTargetProvider, MakeInputProviders()};
  CameraTransitionSpeedManager speedManager{initialiser.normalCameraSmoothTime, initialiser.slowCameraSmoothTime};
  SmoothCameraAdjuster adjuster{targetProvider, camera, time, speedManager};

  CameraFocuser coreFocuser{targets, trumpTargetProvider, defaultTargetProvider, speedManager};
  CameraTargetTracker overviewTracker{camera, targets.OverviewTarget, initialiser.overviewPositionEqualityMarginInM,
                                      initialiser.overviewOrthographicSizeEqualityMargin};
  IndirectCameraFocuser focuser{coreFocuser, camera, targets, overviewTracker};
  CruiserDeathCameraFocuser deathFocuser{focuser};

 private:
  std::vector<UserInputCameraTargetProvider*> MakeInputProviders();
  void Update();
  void FitToScreen();
};

void CameraInitialiser::Parts::Update() {
  const bool mayZoom = permitters.ScrollWheelAndPinchZoomFilter.IsMatch();
  zoomAndEdgeUpdater.SetEnabled(updaters.SwitchableUpdater().Enabled() && mayZoom);
  zoomAndEdgeUpdater.Tick(updaters.PerFrameUpdater().DeltaTime());
  FitToScreen();
  adjuster.AdjustCamera();
}

std::vector<UserInputCameraTargetProvider*> CameraInitialiser::Parts::MakeInputProviders() {
  using Swipe = SwipeCameraTargetProvider;
  const IInput& input = InputWF::Instance();
  std::vector<UserInputCameraTargetProvider*> providers;
  if (isHandheld) {
    providers.push_back(
        &scene.Make<PinchZoomCameraTargetProvider>(zoomAndEdgeUpdater, input, zoomCalculator, directionalZoom));
  } else {
    providers.push_back(&scene.Make<ScrollWheelCameraTargetProvider>(zoomAndEdgeUpdater, *initialiser.dragTracker,
                                                                     zoomCalculator, directionalZoom));
    providers.push_back(&scene.Make<EdgeScrollingCameraTargetProvider>(zoomAndEdgeUpdater, edgeCalculator, camera,
                                                                       calculator, input, Screen::Current(),
                                                                       initialiser.edgeRegionWidthInPixels));
  }
  // Otherwise, a pointer that rests at the edge of the screen would hold the view even after scrolling was forbidden.
  Listen(permitters.ScrollWheelAndPinchZoomFilter.PotentialMatchChange(), [providers] {
    for (UserInputCameraTargetProvider* const provider : providers) provider->UserInputEnd();
  });
  providers.push_back(&trumpTargetProvider);
  const Swipe::SteepDrags steepDrags = isHandheld ? Swipe::SteepDrags::Zoom : Swipe::SteepDrags::Scroll;
  providers.push_back(&scene.Make<Swipe>(*initialiser.dragTracker, swipeCalculator, zoomCalculator, camera, calculator,
                                         directionalZoom, steepDrags));
  return providers;
}

// Keeps the same part of the sea in view, and nothing beyond it, when the window's aspect ratio changes.
void CameraInitialiser::Parts::FitToScreen() {
  const float oldAspect = settings.AspectRatio();
  const float newAspect = camera.Aspect();
  if (newAspect == oldAspect) return;

  const CameraTarget oldView = defaultTargetProvider.Target();
  const bool isNamedPlace = coreFocuser.IsShowing(oldView);  // such as the overview; checked before `targets` changes
  settings.FitTo(newAspect);
  targets = CameraTargets(calculator, settings, playerCruiser, enemyCruiser);

  if (isNamedPlace) {
    coreFocuser.ShowAgain();
  } else {  // the player has moved the camera here, so the view keeps its width
    const float newSize = oldView.OrthographicSize * oldAspect / newAspect;
    const float sizeDelta = newSize - camera.OrthographicSize();  // ZoomOut starts from the current view
    defaultTargetProvider.SetTarget(directionalZoom.ZoomOut(sizeDelta));
  }
}

// Parts creates and connects everything that moves the camera.
CameraComponents CameraInitialiser::Initialise(const ISettingsManager& settingsManager, const ICruiser& playerCruiser,
                                               const ICruiser& enemyCruiser,
                                               const NavigationPermitters& navigationPermitters,
                                               IUpdaterProvider& updaterProvider) {
  Parts& parts = GetScene().Make<Parts>(
      Sources{*this, settingsManager, playerCruiser, enemyCruiser, navigationPermitters, updaterProvider});
  dragTracker->Initialise(navigationPermitters.SwipeFilter, navigationPermitters.ScrollWheelAndPinchZoomFilter);
  if (ViewLift* const lift = mainCamera->GameObject().Find<ViewLift>()) lift->playerCruiser = &playerCruiser;
  return {parts.camera, parts.adjuster, parts.focuser, parts.deathFocuser, parts.settings, *dragTracker};
}

}  // namespace warfleet::battle
