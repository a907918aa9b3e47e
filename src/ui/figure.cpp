#include "ui/figure.h"

#include "engine/files/picture.h"
#include "engine/objects/component_type.h"
#include "engine/ui/graphics.h"

namespace warfleet::ui {

static const RegisterComponents<Figure, Shine> registered;

const Picture* PortraitOf(std::string_view captain) {
  const std::string name = "cap-" + std::string(captain);
  return pictures::Find(pictures::Exists(name) ? name : "cap-Unknown");
}

void Figure::OnCreated() { _rect = &Rect::Of(GameObject()); }

void Figure::React(Reaction reaction) {
  _reaction = reaction;
  _sinceReaction = 0;
}

// Each reaction is a damped oscillation that moves the figure up and sideways, tilts it and enlarges it.
struct Motion {
  float seconds, waves, height, aside, lean, growth;
};
constexpr Motion Motions[] = {
    {1, 0, 0, 0, 0, 0},          // none
    {0.35f, 1, 14, 0, 2, 0},     // a nod
    {1.1f, 3, 44, 0, 7, 0},      // a leap for joy
    {0.9f, 3, 12, 0, 6, 0.06f},  // happy
    {0.9f, 9, 0, 5, 0, 0.12f},   // angry: shakes
    {1.4f, 2, 0, 4, 14, 0.14f},  // taunts: rocks back and forth, and comes closer
};

void Figure::ShowFrame(float deltaTime) {
  _time += deltaTime;
  _sinceReaction += deltaTime;

  const Motion& motion = Motions[static_cast<int>(_reaction)];
  const float fraction = std::min(1.0f, _sinceReaction / motion.seconds);
  const float damping = 1 - fraction;
  const float wave = std::sin(std::numbers::pi_v<float> * motion.waves * fraction) * damping;
  const float size = 1 + motion.growth * std::sin(std::numbers::pi_v<float> * fraction);

  // The figure always sways and breathes a little.
  constexpr float swayInDegrees = 0.8f, swaySpeed = 1.3f;  // speeds in radians per second
  constexpr float breathHeight = 0.012f, breathSpeed = 2.4f;
  const float sway = swayInDegrees * std::sin(swaySpeed * _time);
  const float breath = 1 + breathHeight * std::sin(breathSpeed * _time);

  _rect->SetOffset({wave * motion.aside, std::abs(wave) * motion.height});
  GameObject().turn = wave * motion.lean + sway;
  GameObject().scale = {size, size * breath};
}

void Shine::OnSwitchedOn() { GameObject().Get<CanvasGroup>().alpha = 0; }

void Shine::ShowFrame(float deltaTime) {
  constexpr float seconds = 1.6f;
  if (_sinceFlare > seconds) return;
  _sinceFlare += deltaTime;
  const float fraction = std::min(1.0f, _sinceFlare / seconds);
  GameObject().Get<CanvasGroup>().alpha = (1 - fraction) * std::min(1.0f, 8 * fraction);
  const float size = 0.5f + 0.7f * std::sqrt(fraction);
  GameObject().scale = {size, size};
}

}  // namespace warfleet::ui
