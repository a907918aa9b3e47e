// The camera as the game sees it: it tells when it moves or zooms.
#pragma once

#include "engine/camera.h"

namespace warfleet {

class ICamera {
 public:
  virtual ~ICamera() = default;
  // Each time that they are set, also to the same value.
  virtual const Event<>& OrthographicSizeChanged() const = 0;
  virtual const Event<>& PositionChanged() const = 0;
  virtual float OrthographicSize() const = 0;  // half the height of the view, in metres
  virtual void SetOrthographicSize(float size) = 0;
  virtual float Aspect() const = 0;  // width to height
  virtual float PixelWidth() const = 0;
  virtual float PixelHeight() const = 0;
  virtual Vector2 Position() const = 0;
  virtual void SetPosition(Vector2 position) = 0;
  virtual Vector2 GetSize() const = 0;  // of the view, in metres
  virtual Vector2 WorldToViewportPoint(Vector2 worldPoint) const = 0;
  virtual Vector2 WorldToScreenPoint(Vector2 worldPoint) const = 0;
  virtual Vector2 ScreenToWorldPoint(Vector2 screenPoint) const = 0;
};

class CameraWF final : public ICamera {
 public:
  explicit CameraWF(Camera& camera) : _camera(camera) {}

  const Event<>& OrthographicSizeChanged() const override { return _orthographicSizeChanged; }
  const Event<>& PositionChanged() const override { return _positionChanged; }
  float OrthographicSize() const override { return _camera.orthographicSize; }
  void SetOrthographicSize(float size) override {
    _camera.orthographicSize = size;
    _orthographicSizeChanged.Raise();
  }
  float Aspect() const override { return _camera.Aspect(); }
  float PixelWidth() const override { return static_cast<float>(_camera.PixelWidth()); }
  float PixelHeight() const override { return static_cast<float>(_camera.PixelHeight()); }
  Vector2 Position() const override { return _camera.GameObject().WorldPosition(); }
  void SetPosition(Vector2 position) override {
    _camera.GameObject().SetWorldPosition(position);
    _positionChanged.Raise();
  }
  Vector2 GetSize() const override { return Vector2{Aspect(), 1} * (2 * OrthographicSize()); }
  Vector2 WorldToViewportPoint(Vector2 worldPoint) const override { return _camera.WorldToViewport(worldPoint); }
  Vector2 WorldToScreenPoint(Vector2 worldPoint) const override { return _camera.WorldToScreen(worldPoint); }
  Vector2 ScreenToWorldPoint(Vector2 screenPoint) const override { return _camera.ScreenToWorld(screenPoint); }

 private:
  Camera& _camera;
  Event<> _orthographicSizeChanged;
  Event<> _positionChanged;
};

}  // namespace warfleet
