// A view of the scene that fills the window. Several cameras draw over each other, in hierarchy order.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet {

class Camera final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;

  float orthographicSize = 5;          // half the height of the view, in metres
  float widening = 0;                  // enlarges the view's width and height by this fraction
  float lift = 0;                      // raises the picture, including the sky, by this fraction of the view's height
  float aside = 0;                     // shifts the picture, but not the sky, to the left, in metres
  Colour tint;                         // multiplied with the colour of everything that the sky lights
  float lamps = 0;                     // brightness of lamps and lit windows; 0 by day
  Colour edgeLight{0, 0, 0, 0};        // moonlight along the upper edges of everything with an Outline
  Colour background{0, 0, 0, 0};       // fills the view before anything else is drawn, unless transparent
  const class Picture* sky = nullptr;  // picture that fills the view behind everything else

  float Aspect() const;
  int PixelWidth() const;
  int PixelHeight() const;
  float Height() const { return 2 * orthographicSize * (1 + widening); }  // of the view, in metres
  float PixelsPerMetre() const { return WorldToScreen({1, 0}).x - WorldToScreen({0, 0}).x; }
  Vector2 Eye() const;  // the world position at the centre of the view
  // Screen positions are in pixels, viewport positions in fractions of the view's size; both count from the lower left.
  Vector2 WorldToViewport(Vector2 world) const;
  Vector2 WorldToScreen(Vector2 world) const;
  Vector2 ScreenToWorld(Vector2 screen) const;

  // Returns the first active camera with the tag "MainCamera", else the first active one, or null.
  static Camera* Main(const Scene& scene);
  // Changes whenever a camera is switched on or off, so that callers know when to rebuild a list of active cameras.
  static unsigned Changes();
};

}  // namespace warfleet
