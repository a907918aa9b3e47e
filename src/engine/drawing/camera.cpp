/*
 * Converts between world positions, fractions of the view and pixels, and tracks the active
 * cameras. The conversions share Eye() and Height(), so a shifted or widened view affects them
 * alike, and ScreenToWorld() reverses WorldToScreen(). Cameras enter and leave one list for all
 * scenes as they are switched on and off; Main() picks from it by scene.
 */
#include "engine/drawing/camera.h"

#include "engine/drawing/screen.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<Camera> registered;

Screen& Screen::Current() {
  static Screen screen;
  return screen;
}

void Camera::AddFields(Fields& fields) {
  fields.Add("orthographicSize", orthographicSize).Within(0.01, 10000).Main();
  fields.Add("tint", tint);
  fields.Add("lamps", lamps);
  fields.Add("edgeLight", edgeLight);
  fields.Add("background", background);
  fields.Add("sky", sky).Optional();
}

int Camera::PixelWidth() const { return Screen::Current().width; }
int Camera::PixelHeight() const { return Screen::Current().height; }
float Camera::Aspect() const { return PixelHeight() > 0 ? static_cast<float>(PixelWidth()) / PixelHeight() : 1; }

// Moving the eye down raises the picture: at a height of 10, a lift of 0.1 lowers the eye by 1
// metre.
Vector2 Camera::Eye() const { return GameObject().WorldPosition() + Vector2{aside, -lift * Height()}; }

Vector2 Camera::WorldToViewport(Vector2 world) const {
  const Vector2 offset = world - Eye();
  const float height = Height();
  // With height 10 and aspect 2, a point 5 metres right of the eye gets x = 0.5 + 5 / 20 = 0.75.
  return {0.5f + offset.x / (height * Aspect()), 0.5f + offset.y / height};
}

Vector2 Camera::WorldToScreen(Vector2 world) const {
  const Vector2 share = WorldToViewport(world);
  return {share.x * PixelWidth(), share.y * PixelHeight()};
}

Vector2 Camera::ScreenToWorld(Vector2 position) const {
  const float height = Height();
  // At least 1, so that a window without size doesn't cause a division by zero.
  const Vector2 share{position.x / std::max(1, PixelWidth()), position.y / std::max(1, PixelHeight())};
  return Eye() + Vector2{(share.x - 0.5f) * height * Aspect(), (share.y - 0.5f) * height};
}

static std::vector<Camera*> s_active;  // the active cameras of all scenes
static unsigned s_changes = 0;

void Camera::OnSwitchedOn() {
  s_active.push_back(this);
  ++s_changes;
}
void Camera::OnSwitchedOff() {
  std::erase(s_active, this);
  ++s_changes;
}
unsigned Camera::Changes() { return s_changes; }

Camera* Camera::Main(const Scene& scene) {
  Camera* last = nullptr;
  int count = 0;
  for (Camera* camera : s_active) {
    // The list is in the order of switching on, not of the hierarchy.
    if (&camera->GetScene() != &scene) continue;
    if (camera->GameObject().tag == "MainCamera") return camera;
    last = camera;
    ++count;
  }
  // If there are several cameras, only a slow search of the whole scene finds the first one in the hierarchy.
  return count > 1 ? scene.FindFirst<Camera>() : last;
}

}  // namespace warfleet
