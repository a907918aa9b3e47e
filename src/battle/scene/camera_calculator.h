// The calculations for the battle's camera: how far it may zoom and move, how it frames a cruiser, and how far the
// player's input moves it. All sizes are orthographic sizes: half the height of the view, in metres.
#pragma once

#include "core/collections.h"
#include "engine/base/maths.h"

namespace warfleet {
class ICamera;
class ISettingsManager;
class ITime;
}  // namespace warfleet

namespace warfleet::battle {

class ICruiser;

// The widest view shows the same stretch of sea on every screen, so the largest size depends on the aspect ratio.
class CameraCalculatorSettings final {
 public:
  static constexpr float DEFAULT_ASPECT_RATIO = 1.333f;
  static constexpr float DEFAULT_MAX_ORTHOGRAPHIC_SIZE = 38;
  static constexpr float CruiserWidthMultiplier = 1.2f;
  static constexpr float CruiserCameraPositionAdjustmentMultiplier = 0.08f;
  static constexpr float WaterProportion = 0.35f;
  static constexpr float MaxWaterPositionY = -1.5f;

  explicit CameraCalculatorSettings(float cameraAspectRatio) { FitTo(cameraAspectRatio); }
  void FitTo(float cameraAspectRatio);  // call again when the window's aspect ratio changes
  float AspectRatio() const { return _aspectRatio; }
  const Range<float>& ValidOrthographicSizes() const { return _validOrthographicSizes; }
  const Range<float>& CameraVisibleXRange() const { return _cameraVisibleXRange; }

 private:
  float _aspectRatio = 0;
  Range<float> _validOrthographicSizes, _cameraVisibleXRange;
};

class CameraCalculator final {
 public:
  CameraCalculator(const ICamera& camera, const CameraCalculatorSettings& settings)
      : _camera(camera), _settings(settings) {}

  float FindCameraOrthographicSize(const ICruiser& cruiser) const;
  float FindSizeBelowBar(const ICruiser& cruiser) const;  // keeps everything over the cruiser below the upper bar
  Vector2 FindCruiserCameraPosition(const ICruiser& cruiser, float orthographicSize) const;
  // Returns the y position that keeps the waterline at the same height in the view, whatever the size.
  float FindCameraYPosition(float desiredOrthographicSize) const;
  Range<float> FindValidCameraXPositions(float desiredOrthographicSize) const;
  // Returns where the player may move the camera. That includes where it is now: the view of a cruiser is beyond the
  // valid positions, and mustn't jump when the player zooms or scrolls.
  Range<float> FindReachableXPositions(float desiredOrthographicSize) const;
  // Returns where the camera must be so that a point in the world keeps its place in the view. Viewport coordinates run
  // from 0 to 1.
  Vector2 FindZoomingCameraPosition(Vector2 zoomTarget, Vector2 targetViewportPosition,
                                    float newCameraOrthographicSize) const;

 private:
  const ICamera& _camera;
  const CameraCalculatorSettings& _settings;
};

// These convert the speed levels in the settings, from 1 to 9, into factors.
struct ZoomLevelConverter {
  static float LevelToMultiplier(int level);
};
struct ScrollLevelConverter {
  static float LevelToMultiplier(int level);
};

// The calculators below take larger steps in wider views. They use real time, so they also work during a pause.

// Calculates how far to zoom. The result is never negative, because the caller knows the direction.
class ZoomCalculator final {
 public:
  ZoomCalculator(const ICamera& camera, const ITime& time, const CameraCalculatorSettings& settings,
                 const ISettingsManager& settingsManager, float zoomScale)
      : _camera(camera), _time(time), _settings(settings), _settingsManager(settingsManager), _zoomScale(zoomScale) {}
  float FindOrthographicSizeDelta(float inputDelta) const;

 private:
  const ICamera& _camera;
  const ITime& _time;
  const CameraCalculatorSettings& _settings;
  const ISettingsManager& _settingsManager;
  const float _zoomScale;
};

class ScrollCalculator final {
 public:
  ScrollCalculator(const ICamera& camera, const ITime& time, const CameraCalculatorSettings& settings,
                   const ISettingsManager& settingsManager, float scrollMultiplier)
      : _camera(camera),
        _time(time),
        _settings(settings),
        _settingsManager(settingsManager),
        _scrollMultiplier(scrollMultiplier) {}
  // Returns how far the camera moves when the pointer is dragged by this many pixels. The sea follows the pointer, so
  // the camera moves the other way.
  float FindScrollDelta(float swipeDeltaX) const { return -swipeDeltaX * FindScrollStep(); }
  // Returns how far the camera moves in one frame while the pointer is at the edge of the screen.
  float FindScrollStep() const;

 private:
  const ICamera& _camera;
  const ITime& _time;
  const CameraCalculatorSettings& _settings;
  const ISettingsManager& _settingsManager;
  const float _scrollMultiplier;
};

}  // namespace warfleet::battle
