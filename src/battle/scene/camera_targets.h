// Each source of camera commands (mouse wheel, fingers, the game itself) is a target provider. The one with the highest
// priority controls the camera until its input ends; then the view stays where it is.
#pragma once

#include "core/clampers.h"
#include "core/observable.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class IBroadcastingFilter;
class ICamera;
class IInput;
struct Screen;
}  // namespace warfleet

namespace warfleet::battle {

class CameraCalculator;
class CameraCalculatorSettings;
class IUpdater;
class ScrollCalculator;
class ZoomCalculator;

struct CameraTarget {
  Vector2 Position;
  float OrthographicSize = 0;
  bool operator==(const CameraTarget& other) const;  // ignores differences that are too small to see
};

struct CameraPriorities {
  static constexpr int Default = 1, EdgeScrolling = 2, Swipe = 3, PinchZoom = 4, ScrollWheel = 5, Trump = 6;
};

class ICameraTargetProvider {
 public:
  virtual ~ICameraTargetProvider() = default;
  virtual const CameraTarget& Target() const = 0;
};

class UserInputCameraTargetProvider : public ICameraTargetProvider, public Listener {
 public:
  explicit UserInputCameraTargetProvider(int priority) : Priority(priority) {}
  const int Priority;
  const CameraTarget& Target() const override { return _target.value(); }
  const Event<>& UserInputStarted() const { return _userInputStarted; }
  const Event<>& UserInputEnded() const { return _userInputEnded; }
  void UserInputEnd();

 protected:
  void SetTarget(const CameraTarget& target);  // the first change starts the input

 private:
  std::optional<CameraTarget> _target;
  bool _duringUserInput = false;
  Event<> _userInputStarted, _userInputEnded;
};

// Holds a target set by code. Its input never ends, so with top priority it keeps the camera until the battle ends.
class StaticCameraTargetProvider final : public UserInputCameraTargetProvider {
 public:
  using UserInputCameraTargetProvider::SetTarget;
  using UserInputCameraTargetProvider::UserInputCameraTargetProvider;
};

class CompositeCameraTargetProvider final : public ICameraTargetProvider, public Listener {
 public:
  // When another provider's input ends, the default provider takes over that provider's target.
  CompositeCameraTargetProvider(StaticCameraTargetProvider& defaultTargetProvider,
                                const std::vector<UserInputCameraTargetProvider*>& targetProviders);
  const CameraTarget& Target() const override { return _activeTargetProvider->Target(); }

 private:
  StaticCameraTargetProvider& _defaultTargetProvider;
  UserInputCameraTargetProvider* _activeTargetProvider;
};

// ---------------------------------------------------------------- the player's input

class DirectionalZoom final {
 public:
  DirectionalZoom(const ICamera& camera, const CameraCalculator& cameraCalculator,
                  const CameraCalculatorSettings& settings)
      : _camera(camera), _cameraCalculator(cameraCalculator), _settings(settings) {}
  CameraTarget ZoomOut(float orthographicSizeDelta) const;
  // Zooms towards a point on the screen. The place in the battle under that point stays there.
  CameraTarget ZoomIn(float orthographicSizeDelta, Vector2 contactPosition) const;

 private:
  CameraTarget At(float x, float orthographicSize) const;
  const ICamera& _camera;
  const CameraCalculator& _cameraCalculator;
  const CameraCalculatorSettings& _settings;
};

// Receives drags and mouse wheel turns that no object in front has handled. Passes them on while the filters permit it.
class TogglableDragTracker final : public Component {
 public:
  struct DragEventArgs {
    Vector2 Position, Delta;  // in pixels; for the wheel, Delta is how far it was turned
  };
  void Initialise(const IBroadcastingFilter& dragFilter, const IBroadcastingFilter& wheelFilter) {
    _dragFilter = &dragFilter;
    _wheelFilter = &wheelFilter;
  }
  bool OnPointer(const PointerEvent& event) override;
  const Event<DragEventArgs>& Drag() const { return _drag; }
  const Event<>& DragEnd() const { return _dragEnd; }
  const Event<DragEventArgs>& Wheel() const { return _wheel; }

 private:
  const IBroadcastingFilter* _dragFilter = nullptr;
  const IBroadcastingFilter* _wheelFilter = nullptr;
  Event<DragEventArgs> _drag, _wheel;
  Event<> _dragEnd;
};

class EdgeScrollingCameraTargetProvider final : public UserInputCameraTargetProvider {
 public:
  EdgeScrollingCameraTargetProvider(IUpdater& updater, const ScrollCalculator& scrollCalculator, const ICamera& camera,
                                    const CameraCalculator& cameraCalculator, const IInput& input, const Screen& screen,
                                    int edgeRegionWidthInPixels);

 private:
  void Update();
  const ScrollCalculator& _scrollCalculator;
  const ICamera& _camera;
  const CameraCalculator& _cameraCalculator;
  const IInput& _input;
  const Screen& _screen;
  const int _edgeRegionWidthInPixels;
};

// Scrolls the view sideways, even slightly past its bounds. On a touch screen, a steep drag zooms instead.
class SwipeCameraTargetProvider final : public UserInputCameraTargetProvider {
 public:
  enum class SteepDrags { Scroll, Zoom };
  SwipeCameraTargetProvider(const TogglableDragTracker& dragTracker, const ScrollCalculator& scrollCalculator,
                            const ZoomCalculator& zoomCalculator, const ICamera& camera,
                            const CameraCalculator& cameraCalculator, const DirectionalZoom& directionalZoom,
                            SteepDrags steepDrags);

 private:
  CameraTarget Follow(Vector2 position, Vector2 delta) const;
  CameraTarget Zoom(Vector2 position, float deltaY) const;
  CameraTarget Scroll(float deltaX) const;
  const ScrollCalculator& _scrollCalculator;
  const ZoomCalculator& _zoomCalculator;
  const ICamera& _camera;
  const CameraCalculator& _cameraCalculator;
  const DirectionalZoom& _directionalZoom;
  const SteepDrags _steepDrags;
};

// Zooms with exactly two fingers. The sea stays in place under the first finger.
class PinchZoomCameraTargetProvider final : public UserInputCameraTargetProvider {
 public:
  PinchZoomCameraTargetProvider(IUpdater& updater, const IInput& input, const ZoomCalculator& zoomCalculator,
                                const DirectionalZoom& directionalZoom);

 private:
  void Update();
  const IInput& _input;
  const ZoomCalculator& _zoomCalculator;
  const DirectionalZoom& _directionalZoom;
  std::optional<float> _lastDistance;  // between the fingers, in pixels, while they pinch
};

class ScrollWheelCameraTargetProvider final : public UserInputCameraTargetProvider {
 public:
  ScrollWheelCameraTargetProvider(IUpdater& updater, const TogglableDragTracker& tracker,
                                  const ZoomCalculator& zoomCalculator, const DirectionalZoom& directionalZoom);

 private:
  void Update();
  const ZoomCalculator& _zoomCalculator;
  const DirectionalZoom& _directionalZoom;
  float _turn = 0;  // how far the wheel was turned since the last update
  Vector2 _pointer;
};

// ---------------------------------------------------------------- arriving

// Tracks whether the camera is close to a target.
class CameraTargetTracker final : public Listener {
 public:
  CameraTargetTracker(const ICamera& camera, const CameraTarget& target, float positionEqualityMarginInM,
                      float orthographicSizeEqualityMargin);
  const ObservableValue<bool>& IsOnTarget() const { return _isOnTarget; }

 private:
  bool FindIsOnTarget() const;
  const ICamera& _camera;
  const CameraTarget& _target;
  const float _positionEqualityMarginInM;
  const float _orthographicSizeEqualityMargin;
  ObservableValue<bool> _isOnTarget;
};

}  // namespace warfleet::battle
