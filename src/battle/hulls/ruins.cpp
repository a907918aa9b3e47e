#include "battle/hulls/ruins.h"

#include "battle/buildables/buildable.h"
#include "battle/combat/effects.h"
#include "battle/hulls/hull_damage.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/particles.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

static const RegisterComponents<Ruin> registered;

namespace {

constexpr float debrisFliesForS = 4, rubbleLiesForS = 15, rubbleFadesForS = 1;

// A large building takes longer to collapse, with more than one blast.
float SecondsToFall(const Bounds& area) { return 0.9f + 0.12f * area.Size().y; }
int BlastsFor(const Bounds& area) { return area.Size().y > 6 ? 3 : area.Size().x * area.Size().y > 12 ? 2 : 1; }
constexpr float secondsBetweenBlasts = 0.22f;

Affine Turned(float degrees, Vector2 about, Vector2 by) {
  return Affine{1, 0, 0, 1, by.x, by.y} * Leaning::Turned(degrees, about);
}

}  // namespace

void Ruin::AddFields(Fields& fields) {
  fields.Add("rubble", _rubble).Child("Rubble");
  fields.Add("fire", _fire).Child("Fire");
  fields.Add("smoke", _smoke).Child("Smoke");
  fields.Add("shards", _shards).Child("Shards");
}

void Ruin::Fall(const IBuilding& building, ExplosionPoolProvider& explosions) {
  const auto& fallen = dynamic_cast<const Buildable&>(building);
  if (fallen.BuildProgress() <= 0) return;  // only a plan
  GameObject().SetActive(true);
  constexpr float clearOfTheDeck = 1.2f;
  const SceneObject& slot = *GameObject().Parent();
  const auto& slots = slot.Parent()->Children();
  _stoodHigh =
      std::ranges::any_of(slots, [&](const SceneObject* other) { return other->at.y < slot.at.y - clearOfTheDeck; });
  const Affine toSlot = GameObject().ToWorld().Inverse();
  _numOfParts = 0;
  for (const SpriteRenderer* drawing : fallen.InGameRenderers()) {
    if (_numOfParts == _parts.size()) break;
    _parts[_numOfParts++] = {drawing, toSlot * drawing->GameObject().ToWorld()};
  }
  // The largest part is the building's body, and comes first.
  const auto size = [](const Part& part) {
    const Vector2 box = part.drawing->sprite ? part.drawing->sprite->box.Size() : Vector2{};
    return box.x * box.y;
  };
  const auto body = std::max_element(_parts.begin(), _parts.begin() + static_cast<std::ptrdiff_t>(_numOfParts),
                                     [&](const Part& a, const Part& b) { return size(a) < size(b); });
  if (_numOfParts == 0) return;
  std::swap(*body, _parts.front());
  const Bounds seen = _parts.front().drawing->WorldBounds();
  _area = {toSlot.Point(seen.min), toSlot.Point(seen.min)};
  _area.Include(toSlot.Point(seen.max));
  _look = LookOf(building.GetFaction());
  _explosions = &explosions;
  _time = 0;
  _numOfBlasts = 0;
  _isBuiltOver = false;
  Explode();
  const float width = Clamp(_area.Size().x, 1.4f, 5);
  for (ParticleSystem* system : {_fire, _smoke, _shards}) {
    system->shapeWidth = 0.7f * width;
    system->startSizeMultiplier = 0.55f + 0.15f * width;
    system->StopAndClear();
    system->Play();
  }
  _rubble->GameObject().at = {_area.Centre().x, _area.min.y};
  _rubble->GameObject().scale = {width / 3, 0.5f + width / 6};
  _rubble->SetAlpha(0);
}

void Ruin::Clear() {
  if (!GameObject().IsActive()) return;
  _isBuiltOver = true;
  for (ParticleSystem* system : {_fire, _smoke, _shards}) system->StopAndClear();
  _rubble->SetAlpha(0);
}

// The first blast sits in the middle, the others at both ends.
void Ruin::Explode() {
  const int number = _numOfBlasts++;
  const Vector2 size = _area.Size();
  const float side = number == 0 ? 0 : number == 1 ? 0.28f : -0.28f;
  const Vector2 at = _area.Centre() + Vector2{side * size.x, (number == 2 ? 0.1f : -0.15f) * size.y};
  const ExplosionKind kind = size.x * size.y < 7         ? ExplosionKind::Medium
                             : size.y > 6 && number == 2 ? ExplosionKind::NovaShellImpact
                                                         : ExplosionKind::Large;
  _explosions->GetPool(kind).GetItem(GameObject().ToWorld().Point(at));
}

void Ruin::ShowFrame(float deltaTime) {
  _time += deltaTime;
  if (_numOfBlasts < BlastsFor(_area) && _time >= secondsBetweenBlasts * static_cast<float>(_numOfBlasts)) Explode();
  const float fall = SecondsToFall(_area);
  Splash();
  if (_isBuiltOver) {
    GameObject().SetActive(_time < debrisFliesForS);
    return;
  }
  _rubble->SetAlpha(
      std::min(Clamp((_time - 0.6f * fall) / 0.2f, 0, 1), Clamp((rubbleLiesForS - _time) / rubbleFadesForS, 0, 1)));
  if (_time > rubbleLiesForS && !_smoke->IsAlive()) GameObject().SetActive(false);
}

Affine Ruin::DebrisMotion(size_t part) const {
  const Affine& frame = _parts[part].frame;
  if (part == 0) {
    const Vector2 by{1.1f * _time, 1.5f * _time - Gravity / 2 * _time * _time};
    return Turned(-38 * _time * _time, _area.Centre(), by);
  }
  const float side = part % 2 ? 1.0f : -1.0f, number = static_cast<float>(part);
  const Vector2 by{side * (1.2f + 0.7f * number) * _time, (8.5f - number) * _time - Gravity / 2 * _time * _time};
  return Turned(-side * (150 + 40 * number) * _time, frame.Point({}), by);
}

Vector2 Ruin::PlaceOf(size_t part) const {
  const Vector2 middle = part == 0 ? _area.Centre() : _parts[part].frame.Point({});
  return GameObject().ToWorld().Point(DebrisMotion(part).Point(middle));
}

float Ruin::SizeOf(size_t part) const {
  const Picture* const picture = _parts[part].drawing->sprite;
  return picture ? std::max(picture->box.Size().x, picture->box.Size().y) : 0;
}

// Shows a large splash when the body falls into the sea, and small ones for the first of the other parts.
void Ruin::Splash() {
  constexpr size_t maxSplashes = 4;
  for (size_t i = _stoodHigh ? 0 : 1; i < std::min(_numOfParts, maxSplashes); ++i) {
    const Vector2 at = PlaceOf(i);
    if (_parts[i].isInWater || at.y > WaterLine + 0.25f * SizeOf(i)) continue;
    _parts[i].isInWater = true;
    const ExplosionKind kind = i == 0 ? ExplosionKind::Splash : ExplosionKind::SmallSplash;
    _explosions->GetPool(kind).GetItem({at.x, WaterLine});
  }
}

void Ruin::Draw(Painter& painter) const {
  if (_time > debrisFliesForS) return;
  const Painter::State before = painter.state;
  const float progress = _time / SecondsToFall(_area);
  const float burnt = Lerp(1, 0.42f, std::min(1.0f, progress * 1.2f));
  painter.state.look = _look;
  painter.state.lamps = 0;
  painter.state.colour = before.colour * Colour{burnt, burnt * 0.92f, burnt * 0.86f, 1};
  const auto draw = [&](const Part& part, const Affine& moved) {
    painter.state.frame = before.frame * moved * part.frame;
    part.drawing->Draw(painter);
  };
  for (size_t i = _numOfParts; i-- > (_stoodHigh ? 0 : 1);) {
    if (PlaceOf(i).y > WaterLine - 0.6f * SizeOf(i)) draw(_parts[i], DebrisMotion(i));
  }
  if (progress < 1 && _numOfParts > 0 && !_stoodHigh && !_isBuiltOver) {
    // The deck hides what has sunk into it.
    painter.Clip({{_area.min.x - 2, _area.min.y}, {_area.max.x + 2, _area.max.y + 3}});
    const float down = progress * progress * progress, trembling = std::sin(_time * 70) * 0.05f * (1 - progress);
    draw(_parts[0],
         Turned(-20 * progress * progress, {_area.Centre().x, _area.min.y}, {trembling, -down * _area.Size().y}));
  }
  painter.state = before;
}

}  // namespace warfleet::battle
