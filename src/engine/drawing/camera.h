// A view of the scene, which fills the window. Several draw over each other, in the order of the hierarchy.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet {

class Camera final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;

  float orthographicSize = 5;          // half the height of the view, in metres
  float widening = 0;                  // by which share more is seen than that size says
  float lift = 0;                      // by which share of its height everything is drawn higher, sky and all
  float aside = 0;                     // by how many metres everything in the scene is drawn further to the left
  Colour tint;                         // of all that the sky lights
  float lamps = 0;                     // how bright lamps and windows shine, 0 by day
  Colour background{0, 0, 0, 0};       // painted first, unless clear
  const class Picture* sky = nullptr;  // fills the whole view behind everything

  float Aspect() const;
  int PixelWidth() const;
  int PixelHeight() const;
  float Height() const { return 2 * orthographicSize * (1 + widening); }  // of what is seen, in metres
  float PixelsPerMetre() const { return WorldToScreen({1, 0}).x - WorldToScreen({0, 0}).x; }
  Vector2 Eye() const;  // what lies in the middle of the view
  // Pixels and shares of the view are counted from the lower left.
  Vector2 WorldToViewport(Vector2 world) const;
  Vector2 WorldToScreen(Vector2 world) const;
  Vector2 ScreenToWorld(Vector2 screen) const;

  // The first active one with the tag "MainCamera", else the first active one.
  static Camera* Main(const Scene& scene);
  // Grows whenever one is switched on or off: until then nobody needs to search for them again.
  static unsigned Changes();
};

}  // namespace warfleet
