// The arithmetic of the battle's camera: how far it may zoom and move, how it frames a cruiser, and what the player's
// input comes to in metres. All sizes are half the height of the view.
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

// The widest view shows the same stretch of sea on every screen, so the largest size depends on the screen's shape.
class CameraCalculatorSettings final {
 public:
  static constexpr float DEFAULT_ASPECT_RATIO = 1.333f;
  static constexpr float DEFAULT_MAX_ORTHOGRAPHIC_SIZE = 38;
  static constexpr float CruiserWidthMultiplier = 1.2f;
  static constexpr float CruiserCameraPositionAdjustmentMultiplier = 0.08f;
  static constexpr float WaterProportion = 0.35f;
  static constexpr float MaxWaterPositionY = -1.5f;

  explicit CameraCalculatorSettings(float cameraAspectRatio) { FitTo(cameraAspectRatio); }
  void FitTo(float cameraAspectRatio);  // also when the window has changed its shape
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
  // The least at which a building on the highest mast, and whoever bombs it, are clear of the display's upper bar.
  float FindSizeBelowBar(const ICruiser& cruiser) const;
  Vector2 FindCruiserCameraPosition(const ICruiser& cruiser, float orthographicSize) const;
  // The water line always lies at the same height of the view.
  float FindCameraYPosition(float desiredOrthographicSize) const;
  Range<float> FindValidCameraXPositions(float desiredOrthographicSize) const;
  // Where the camera must stand for a point of the world to stay at its place in the view, which is given in shares of
  // it.
  Vector2 FindZoomingCameraPosition(Vector2 zoomTarget, Vector2 targetViewportPosition,
                                    float newCameraOrthographicSize) const;

 private:
  const ICamera& _camera;
  const CameraCalculatorSettings& _settings;
};

// What the settings' levels of 1 to 9 mean.
struct ZoomLevelConverter {
  static float LevelToMultiplier(int level);
};
struct ScrollLevelConverter {
  static float LevelToMultiplier(int level);
};

// Everything below is quicker the more of the sea is seen, and in real time: also while the battle is paused.

// By how much to zoom, never below 0: the direction is the caller's.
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
  // For a pointer that has moved by so many pixels: the sea follows it, so the camera goes the other way.
  float FindScrollDelta(float swipeDeltaX) const { return -swipeDeltaX * FindScrollStep(); }
  // For a pointer that rests at the edge of the screen.
  float FindScrollStep() const;

 private:
  const ICamera& _camera;
  const ITime& _time;
  const CameraCalculatorSettings& _settings;
  const ISettingsManager& _settingsManager;
  const float _scrollMultiplier;
};

}  // namespace warfleet::battle
