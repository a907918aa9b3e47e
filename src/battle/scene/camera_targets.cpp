/*
 * Turns pointer, wheel and touch input into camera targets, each a position plus an orthographic
 * size, and picks the one that counts. Providers work out a target from the camera's present view
 * on an update or a drag event and hand it to SetTarget, which announces the start of input. The
 * composite listens for those starts and ends, switches to a provider of higher priority, and
 * copies its last target into the default provider when its input ends. DirectionalZoom is shared
 * by pinch, wheel and steep drags, so they obey the same limits. CameraTargetTracker separately
 * reports when the camera has come close to a target.
 */
#include "battle/scene/camera_targets.h"

#include "battle/scene/camera_calculator.h"
#include "battle/updaters.h"
#include "core/camera.h"
#include "core/commands.h"
#include "core/input.h"
#include "engine/drawing/screen.h"
#include "engine/objects/component_type.h"

namespace warfleet::battle {

static const RegisterComponents<TogglableDragTracker> registered;

// The position margin is absolute, a distance of 0.00001, while the size margin grows with the
// larger size: at 38 it is 0.000038. The comparison with <= lets two sizes of 0 count as equal.
bool CameraTarget::operator==(const CameraTarget& other) const {
  constexpr float squaredDistance = 1e-10f, relativeSize = 1e-6f;
  const float largerSize = std::max(std::abs(OrthographicSize), std::abs(other.OrthographicSize));
  return (Position - other.Position).SquaredLength() < squaredDistance &&
         std::abs(OrthographicSize - other.OrthographicSize) <= relativeSize * largerSize;
}

// An unchanged target returns early, so pushing against a limit starts no input. The first call
// always gets through, because an empty optional equals no target. The target is stored before the
// event is raised, so listeners can already read it.
void UserInputCameraTargetProvider::SetTarget(const CameraTarget& target) {
  if (_target == target) return;
  _target = target;
  if (_duringUserInput) return;
  _duringUserInput = true;
  _userInputStarted.Raise();
}

// May be called on every idle update, since the end is raised just once per input. The target is
// kept, because the composite reads it while handling the event.
void UserInputCameraTargetProvider::UserInputEnd() {
  if (!_duringUserInput) return;
  _duringUserInput = false;
  _userInputEnded.Raise();
}

// The default provider needs a target before Target() is first read, since reading an empty one
// throws.
CompositeCameraTargetProvider::CompositeCameraTargetProvider(
    StaticCameraTargetProvider& defaultTargetProvider,
    const std::vector<UserInputCameraTargetProvider*>& targetProviders)
    : _defaultTargetProvider(defaultTargetProvider), _activeTargetProvider(&defaultTargetProvider) {
  for (UserInputCameraTargetProvider* const provider : targetProviders) {
    Listen(provider->UserInputStarted(), [this, provider] {
      // Only a start can take control, and only with a strictly higher priority. If a swipe is
      // still going when the wheel's input ends, the default takes over, and the swipe regains
      // control only after ending and starting anew.
      if (provider->Priority > _activeTargetProvider->Priority) _activeTargetProvider = provider;
    });
    Listen(provider->UserInputEnded(), [this, provider] {
      if (provider != _activeTargetProvider) return;
      // Handing over the target before switching keeps the view where the player left it instead
      // of returning to the default's older target.
      _defaultTargetProvider.SetTarget(provider->Target());
      _activeTargetProvider = &_defaultTargetProvider;
    });
  }
}

// ---------------------------------------------------------------- zooming

CameraTarget DirectionalZoom::At(float x, float orthographicSize) const {
  // The range depends on the new size, not the present one: a wider view leaves less room to move
  // sideways.
  const Range<float> reachable = _cameraCalculator.FindReachableXPositions(orthographicSize);
  return {{Clamp(x, reachable.Min, reachable.Max), _cameraCalculator.FindCameraYPosition(orthographicSize)},
          orthographicSize};
}

CameraTarget DirectionalZoom::ZoomOut(float orthographicSizeDelta) const {
  const Range<float>& sizes = _settings.ValidOrthographicSizes();
  const float size = Clamp(_camera.OrthographicSize() + orthographicSizeDelta, sizes.Min, sizes.Max);
  return At(_camera.Position().x, size);
}

CameraTarget DirectionalZoom::ZoomIn(float orthographicSizeDelta, Vector2 contactPosition) const {
  const Range<float>& sizes = _settings.ValidOrthographicSizes();
  const float size = Clamp(_camera.OrthographicSize() - orthographicSizeDelta, sizes.Min, sizes.Max);
  // The point's world position and its place in the view are both taken before zooming. With a
  // view 40 wide centred on x = 0, a contact at 0.75 lies at x = 10; when the view narrows to 20,
  // the camera goes to 10 - 0.25 * 20 = 5. Only x is used, as At derives y from the size.
  const Vector2 contact = _camera.ScreenToWorldPoint(contactPosition);
  const Vector2 contactInView = _camera.WorldToViewportPoint(contact);
  return At(_cameraCalculator.FindZoomingCameraPosition(contact, contactInView, size).x, size);
}

PinchZoomCameraTargetProvider::PinchZoomCameraTargetProvider(IUpdater& updater, const IInput& input,
                                                             const ZoomCalculator& zoomCalculator,
                                                             const DirectionalZoom& directionalZoom)
    : UserInputCameraTargetProvider(CameraPriorities::PinchZoom),
      _input(input),
      _zoomCalculator(zoomCalculator),
      _directionalZoom(directionalZoom) {
  Listen(updater.Updated(), [this] { Update(); });
}

void PinchZoomCameraTargetProvider::Update() {
  if (_input.TouchCount() != 2) {
    // Forgetting the distance keeps the next pinch from being measured against the last one, which
    // would make the zoom jump.
    _lastDistance.reset();
    UserInputEnd();
    return;
  }
  const Vector2 firstTouch = _input.GetTouchPosition(0);
  const float distance = (firstTouch - _input.GetTouchPosition(1)).Length();
  // Stores the new distance and fetches the previous one. The first update of a pinch has nothing
  // to compare with, so it sets no target.
  const std::optional<float> lastDistance = std::exchange(_lastDistance, distance);
  if (!lastDistance) return;

  // Fingers moving from 200 to 230 pixels apart give 30 and zoom in. The sign must be tested here,
  // because the calculated amount has none.
  const float delta = distance - *lastDistance;
  const float amount = _zoomCalculator.FindOrthographicSizeDelta(delta);
  SetTarget(delta < 0 ? _directionalZoom.ZoomOut(amount) : _directionalZoom.ZoomIn(amount, firstTouch));
}

ScrollWheelCameraTargetProvider::ScrollWheelCameraTargetProvider(IUpdater& updater, const TogglableDragTracker& tracker,
                                                                 const ZoomCalculator& zoomCalculator,
                                                                 const DirectionalZoom& directionalZoom)
    : UserInputCameraTargetProvider(CameraPriorities::ScrollWheel),
      _zoomCalculator(zoomCalculator),
      _directionalZoom(directionalZoom) {
  Listen(tracker.Wheel(), [this](const TogglableDragTracker::DragEventArgs& wheel) {
    // Several wheel events may arrive between two updates, so their turns add up, while the latest
    // pointer position wins.
    _turn += wheel.Delta.y;
    _pointer = wheel.Position;
  });
  Listen(updater.Updated(), [this] { Update(); });
}

void ScrollWheelCameraTargetProvider::Update() {
  constexpr float notch = 0.1f;  // it takes about a dozen notches to zoom from the widest view to the closest
  // Resetting the turn makes it count once. An update without any turn then ends the input.
  const float turn = std::exchange(_turn, 0) * notch;
  if (turn == 0) return UserInputEnd();

  const float amount = _zoomCalculator.FindOrthographicSizeDelta(turn);
  SetTarget(turn < 0 ? _directionalZoom.ZoomOut(amount) : _directionalZoom.ZoomIn(amount, _pointer));
}

// ---------------------------------------------------------------- moving sideways

bool TogglableDragTracker::OnPointer(const PointerEvent& event) {
  using Kind = PointerEvent::Kind;
  switch (event.kind) {
    case Kind::BeginDrag: return true;
    case Kind::Drag:
      // Until Initialise has set the filters, drags and wheel turns are consumed but not passed
      // on.
      if (_dragFilter && _dragFilter->IsMatch()) _drag.Raise({event.position, event.delta});
      return true;
    case Kind::Wheel:
      if (_wheelFilter && _wheelFilter->IsMatch()) _wheel.Raise({event.position, event.delta});
      return true;
    // The swipe provider ends its input only on this event, so holding it back would leave the
    // swipe in control of the camera.
    case Kind::EndDrag: _dragEnd.Raise(); return true;  // even if the filter has changed during the drag
    default: return false;
  }
}

SwipeCameraTargetProvider::SwipeCameraTargetProvider(const TogglableDragTracker& dragTracker,
                                                     const ScrollCalculator& scrollCalculator,
                                                     const ZoomCalculator& zoomCalculator, const ICamera& camera,
                                                     const CameraCalculator& cameraCalculator,
                                                     const DirectionalZoom& directionalZoom, SteepDrags steepDrags)
    : UserInputCameraTargetProvider(CameraPriorities::Swipe),
      _scrollCalculator(scrollCalculator),
      _zoomCalculator(zoomCalculator),
      _camera(camera),
      _cameraCalculator(cameraCalculator),
      _directionalZoom(directionalZoom),
      _steepDrags(steepDrags) {
  Listen(dragTracker.Drag(),
         [this](const TogglableDragTracker::DragEventArgs& drag) { SetTarget(Follow(drag.Position, drag.Delta)); });
  Listen(dragTracker.DragEnd(), [this] { UserInputEnd(); });
}

CameraTarget SwipeCameraTargetProvider::Follow(Vector2 position, Vector2 delta) const {
  constexpr float leastXPerY = 2;  // a drag that isn't clearly sideways counts as steep
  // A drag of (30, 20) is steep, since 30 < 40, but (50, 20) scrolls. Exactly two to one also
  // scrolls.
  const bool isSteep = std::abs(delta.x) < leastXPerY * std::abs(delta.y);
  return isSteep && _steepDrags == SteepDrags::Zoom ? Zoom(position, delta.y) : Scroll(delta.x);
}

CameraTarget SwipeCameraTargetProvider::Zoom(Vector2 position, float deltaY) const {
  const float amount = _zoomCalculator.FindOrthographicSizeDelta(deltaY);
  // A deltaY of 0 can't occur here, because such a drag is never steep.
  return deltaY > 0 ? _directionalZoom.ZoomIn(amount, position) : _directionalZoom.ZoomOut(amount);
}

CameraTarget SwipeCameraTargetProvider::Scroll(float deltaX) const {
  constexpr float overshootInM = 2;
  static const BufferClamper clamper(overshootInM);
  const float size = _camera.OrthographicSize(), x = _camera.Position().x;
  const float wantedX = x + _scrollCalculator.FindScrollDelta(deltaX);
  const float validX = clamper.Clamp(wantedX, _cameraCalculator.FindValidCameraXPositions(size));
  // The view of a cruiser is beyond the valid positions, and mustn't jump when the player begins to scroll.
  const OrderedRange reachable(x, validX);
  // The range runs between the present x and the valid one, whichever is larger. With the camera
  // at 60 and validX at 52, a wish for 55 is granted, but 65 is held at 60: the camera may come
  // back gradually but not go further out.
  return {{Clamp(wantedX, reachable.Min, reachable.Max), _camera.Position().y}, size};
}

EdgeScrollingCameraTargetProvider::EdgeScrollingCameraTargetProvider(
    IUpdater& updater, const ScrollCalculator& scrollCalculator, const ICamera& camera,
    const CameraCalculator& cameraCalculator, const IInput& input, const Screen& screen, int edgeRegionWidthInPixels)
    : UserInputCameraTargetProvider(CameraPriorities::EdgeScrolling),
      _scrollCalculator(scrollCalculator),
      _camera(camera),
      _cameraCalculator(cameraCalculator),
      _input(input),
      _screen(screen),
      _edgeRegionWidthInPixels(edgeRegionWidthInPixels) {
  Listen(updater.Updated(), [this] { Update(); });
}

void EdgeScrollingCameraTargetProvider::Update() {
  const float pointer = _input.MousePosition().x;
  const bool isInWindow = pointer >= 0;  // false until the pointer has entered the window
  const bool isAtLeftEdge = isInWindow && pointer < _edgeRegionWidthInPixels;
  // With a width of 1920 and a region of 10, scrolling right starts above 1910, and scrolling left
  // covers 0 up to but excluding 10. If the regions overlap in a narrow window, right wins.
  const bool isAtRightEdge = pointer > _screen.width - _edgeRegionWidthInPixels;
  if (!isAtLeftEdge && !isAtRightEdge) return UserInputEnd();

  const float size = _camera.OrthographicSize();
  const Range<float> reachable = _cameraCalculator.FindReachableXPositions(size);
  const float step = _scrollCalculator.FindScrollStep();
  const float x = _camera.Position().x + (isAtRightEdge ? step : -step);
  // At the limit the target stops changing, but the input lasts until the pointer leaves the edge.
  SetTarget({{Clamp(x, reachable.Min, reachable.Max), _camera.Position().y}, size});
}

// ---------------------------------------------------------------- arriving

CameraTargetTracker::CameraTargetTracker(const ICamera& camera, const CameraTarget& target,
                                         float positionEqualityMarginInM, float orthographicSizeEqualityMargin)
    : _camera(camera),
      _target(target),
      _positionEqualityMarginInM(positionEqualityMarginInM),
      _orthographicSizeEqualityMargin(orthographicSizeEqualityMargin),
      _isOnTarget(FindIsOnTarget()) {
  // The target is held by reference, so it must outlive the tracker. The first value is computed
  // in the initialiser list, which works because _isOnTarget is declared after the members it
  // depends on.
  const auto update = [this] { _isOnTarget.SetValue(FindIsOnTarget()); };
  Listen(camera.PositionChanged(), update);
  Listen(camera.OrthographicSizeChanged(), update);
}

bool CameraTargetTracker::FindIsOnTarget() const {
  return _camera.OrthographicSize() - _target.OrthographicSize < _orthographicSizeEqualityMargin &&
         (_camera.Position() - _target.Position).Length() < _positionEqualityMarginInM;
}

}  // namespace warfleet::battle
