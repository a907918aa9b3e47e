// Wraps the camera for the game, and raises events when it moves or zooms.
#pragma once

#include "engine/drawing/camera.h"

namespace warfleet {

class ICamera final {
 public:
  explicit ICamera(Camera& camera) : _camera(camera) {}

  // Raised by every call to the setters below, even if the value stays the same.
  const Event<>& OrthographicSizeChanged() const { return _orthographicSizeChanged; }
  const Event<>& PositionChanged() const { return _positionChanged; }
  float OrthographicSize() const { return _camera.orthographicSize; }  // half the height of the view, in metres
  void SetOrthographicSize(float size) {
    _camera.orthographicSize = size;
    _orthographicSizeChanged.Raise();
  }
  float Aspect() const { return _camera.Aspect(); }  // width divided by height
  float PixelWidth() const { return static_cast<float>(_camera.PixelWidth()); }
  float PixelHeight() const { return static_cast<float>(_camera.PixelHeight()); }
  Vector2 Position() const { return _camera.GameObject().WorldPosition(); }
  void SetPosition(Vector2 position) {
    _camera.GameObject().SetWorldPosition(position);
    _positionChanged.Raise();
  }
  Vector2 GetSize() const { return Vector2{Aspect(), 1} * (2 * OrthographicSize()); }  // size of the view in metres
  Vector2 WorldToViewportPoint(Vector2 worldPoint) const { return _camera.WorldToViewport(worldPoint); }
  Vector2 WorldToScreenPoint(Vector2 worldPoint) const { return _camera.WorldToScreen(worldPoint); }
  Vector2 ScreenToWorldPoint(Vector2 screenPoint) const { return _camera.ScreenToWorld(screenPoint); }

 private:
  Camera& _camera;
  Event<> _orthographicSizeChanged;
  Event<> _positionChanged;
};
using CameraWF = ICamera;

}  // namespace warfleet
