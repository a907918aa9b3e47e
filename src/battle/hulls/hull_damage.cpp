#include "battle/hulls/hull_damage.h"

#include "battle/hulls/cruiser.h"
#include "battle/hulls/monitors.h"
#include "engine/fields.h"
#include "engine/painter.h"
#include "engine/particles.h"
#include "engine/picture.h"
#include "engine/scene.h"

namespace warfleet::battle {

static const RegisterComponents<HullWound, Leaning, HullDamage> registered;

void HullWound::AddFields(Fields& fields) {
  fields.Add("scorch", _scorch).Child("Scorch");
  fields.Add("smoke", _smoke).Child("Smoke");
  fields.Add("fire", _fire).Child("Fire");
  fields.Add("blaze", _blaze).Child("Blaze");
}

void HullWound::Show(int strength) {
  const auto play = [](ParticleSystem& system, bool isPlaying) {
    if (isPlaying == system.IsPlaying()) return;
    if (isPlaying) {
      system.Play();
    } else {
      system.Stop();
    }
  };
  _scorch->SetActive(strength > 0);
  play(*_smoke, strength > 0);
  play(*_fire, strength > 1);
  play(*_blaze, strength > 1);
}

// Slow and never quite regular; ships that lie side by side do not nod together.
static float SwayAt(double time, float x) {
  const float phase = static_cast<float>(std::fmod(1.05 * time, 200 * Pi)) + 0.2f * x;
  return 0.75f * std::sin(phase) + 0.25f * std::sin(1.7f * phase);
}

void Leaning::AddFields(Fields& fields) { fields.Add("sway", sway).Within(0, 10); }

void Leaning::BeforeDraw(Painter& painter) const {
  Vector2 about = _about;
  float degrees = _degrees;
  if (sway > 0 && !painter.state.isPicture) {
    about = GameObject().WorldPosition();
    degrees = sway * SwayAt(GetScene().GetClock().Time(), about.x);
  }
  if (degrees == 0) return;
  const float cosine = std::cos(ToRadians(degrees)), sine = std::sin(ToRadians(degrees));
  const Affine turned{cosine,
                      sine,
                      -sine,
                      cosine,
                      about.x - cosine * about.x + sine * about.y,
                      about.y - sine * about.x - cosine * about.y};
  Painter::State& state = painter.state;
  state.frame = state.world * turned * state.world.Inverse() * state.frame;
}

void HullDamage::AddFields(Fields& fields) { fields.Add("wounds", _wounds); }

void HullDamage::OnLoaded() {
  constexpr float places[] = {0.17f, -0.24f, 0.02f};  // shares of the hull's length from its middle
  const SceneObject* const hull = GameObject().Parent();
  const SpriteRenderer* const drawing = hull ? hull->Find<SpriteRenderer>() : nullptr;
  if (!drawing || !drawing->sprite) return;
  float deck = drawing->sprite->box.max.y;
  for (const auto& [name, at] : drawing->sprite->points) {
    if (name.starts_with("slot-Deck")) deck = std::min(deck, at.y);
  }
  for (size_t i = 0; i < _wounds.size(); ++i) {
    const float x = drawing->sprite->box.Centre().x + places[i % std::size(places)] * drawing->sprite->box.Size().x;
    const Vector2* const drawn = drawing->sprite->FindPoint("wound-" + std::to_string(i));  // where there is no side
    _wounds[i]->GameObject().at = drawn ? *drawn : Vector2{x, (deck + WaterLine) / 2};
  }
}

void HullDamage::OnCreated() { _cruiser = GameObject().FindAbove<Cruiser>(); }

int HullDamage::FindStage(float proportion) {
  int stage = 0;
  for (const float threshold : {0.67f, 0.33f, 0.1f}) stage += proportion < threshold;
  return stage;
}

void HullDamage::ShowFrame(float deltaTime) {
  constexpr float listsInDegrees[] = {0, 0.6f, 1.4f, 2.6f}, degreesPerS = 0.4f, swayInDegrees = 0.3f;
  const int stage = FindStage(_cruiser->Health() / _cruiser->MaxHealth());
  if (stage != _stage) {
    _stage = stage;
    for (int i = 0; i < static_cast<int>(_wounds.size()); ++i) _wounds[i]->Show(i < stage ? std::min(stage, 2) : 0);
  }
  const float wanted = listsInDegrees[stage], step = degreesPerS * deltaTime;
  _list = Clamp(wanted, _list - step, _list + step);
  const float sway = swayInDegrees * SwayAt(GetScene().GetClock().Time(), _cruiser->Position().x);
  Lean((_cruiser->GameObject().IsMirrored() ? _list : -_list) + sway);
}

void HullDamage::Lean(float degrees) {
  const Vector2 about = _cruiser->Position();
  _cruiser->GameObject().GetBelow<Leaning>().Lean(degrees, about);  // a boss's body leans, not its hull
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    building->GameObject().Get<Leaning>().Lean(degrees, about);
  }
}

}  // namespace warfleet::battle
