#include "ui/figure.h"

#include "engine/component_type.h"
#include "engine/picture.h"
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
  _since = 0;
}

void Figure::ShowFrame(float deltaTime) {
  constexpr float pi = std::numbers::pi_v<float>;
  _time += deltaTime;
  _since += deltaTime;
  const bool isJoy = _reaction == Reaction::Buy;
  const float seconds = isJoy ? 1.1f : 0.35f, height = isJoy ? 44.0f : 14.0f, leaps = isJoy ? 3.0f : 1.0f;
  const float share = std::min(1.0f, _since / seconds), rest = 1 - share;
  const float wave = _reaction == Reaction::None ? 0 : std::sin(pi * leaps * share);
  _rect->SetOffset({0, std::abs(wave) * height * rest});
  GameObject().turn = wave * rest * (isJoy ? 7.0f : 2.0f) + 0.8f * std::sin(1.3f * _time);
  GameObject().scale = {1, 1 + 0.012f * std::sin(2.4f * _time)};
}

void Shine::OnSwitchedOn() { GameObject().Get<CanvasGroup>().alpha = 0; }

void Shine::ShowFrame(float deltaTime) {
  constexpr float seconds = 1.6f;
  if (_since > seconds) return;
  _since += deltaTime;
  const float share = std::min(1.0f, _since / seconds);
  GameObject().Get<CanvasGroup>().alpha = (1 - share) * std::min(1.0f, 8 * share);
  const float size = 0.5f + 0.7f * std::sqrt(share);
  GameObject().scale = {size, size};
}

}  // namespace warfleet::ui
