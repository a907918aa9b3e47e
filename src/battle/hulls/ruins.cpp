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

constexpr float debrisFliesForS = 4, rubbleLiesForS = 15, rubbleFadesForS = 1, secondsBetweenBlasts = 0.22f;
constexpr float tallBuildingInM = 6;

// A large building takes longer to collapse, with more than one blast.
float SecondsToFall(const Bounds& area) { return 0.9f + 0.12f * area.Size().y; }

size_t NumOfBlasts(const Bounds& area) {
  constexpr float largeInM2 = 12;
  const Vector2 size = area.Size();
  if (size.y > tallBuildingInM) return 3;
  return size.x * size.y > largeInM2 ? 2 : 1;
}

ExplosionKind KindOfBlast(const Bounds& area, size_t number) {
  constexpr float smallInM2 = 7;
  const Vector2 size = area.Size();
  if (size.x * size.y < smallInM2) return ExplosionKind::Medium;
  const bool isLastOfTall = size.y > tallBuildingInM && number == 2;
  return isLastOfTall ? ExplosionKind::NovaShellImpact : ExplosionKind::Large;
}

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
  _stoodHigh = StandsHigh();
  GatherParts(fallen);
  if (_numOfParts == 0) return;

  _area = FindBodyArea();
  _look = LookOf(building.GetFaction());
  _explosions = &explosions;
  _time = 0;
  _numOfBlasts = 0;
  _isBuiltOver = false;
  Explode();
  BeginFire();
}

bool Ruin::StandsHigh() const {
  constexpr float clearOfTheDeck = 1.2f;
  const SceneObject& slot = *GameObject().Parent();
  const auto isBelow = [&slot](const SceneObject* other) { return other->at.y < slot.at.y - clearOfTheDeck; };
  return std::ranges::any_of(slot.Parent()->Children(), isBelow);
}

// Puts the largest part first, which is the building's body.
void Ruin::GatherParts(const Buildable& building) {
  const Affine toSlot = GameObject().ToWorld().Inverse();
  _numOfParts = 0;
  for (const SpriteRenderer* drawing : building.InGameRenderers()) {
    if (_numOfParts == _parts.size()) break;
    _parts[_numOfParts] = {drawing, toSlot * drawing->GameObject().ToWorld()};
    ++_numOfParts;
  }
  if (_numOfParts == 0) return;

  const auto sizeOf = [](const Part& part) {
    const Vector2 box = part.drawing->sprite ? part.drawing->sprite->box.Size() : Vector2{};
    return box.x * box.y;
  };
  const auto isSmaller = [&](const Part& a, const Part& b) { return sizeOf(a) < sizeOf(b); };
  const auto end = _parts.begin() + static_cast<std::ptrdiff_t>(_numOfParts);
  std::swap(*std::max_element(_parts.begin(), end, isSmaller), _parts.front());
}

Bounds Ruin::FindBodyArea() const {
  const Affine toSlot = GameObject().ToWorld().Inverse();
  const Bounds body = _parts.front().drawing->WorldBounds();
  Bounds area{toSlot.Point(body.min), toSlot.Point(body.min)};
  area.Include(toSlot.Point(body.max));
  return area;
}

void Ruin::BeginFire() {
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
  // Offsets from the area's centre, as fractions of its size.
  constexpr Vector2 places[] = {{0, -0.15f}, {0.28f, -0.15f}, {-0.28f, 0.1f}};
  const size_t number = _numOfBlasts;
  ++_numOfBlasts;
  const Vector2 size = _area.Size();
  const Vector2 at = _area.Centre() + Vector2{places[number].x * size.x, places[number].y * size.y};
  _explosions->GetPool(KindOfBlast(_area, number)).GetItem(GameObject().ToWorld().Point(at));
}

void Ruin::ShowFrame(float deltaTime) {
  _time += deltaTime;
  const float nextBlastAtS = secondsBetweenBlasts * static_cast<float>(_numOfBlasts);
  if (_numOfBlasts < NumOfBlasts(_area) && _time >= nextBlastAtS) Explode();
  Splash();
  if (_isBuiltOver) {
    GameObject().SetActive(_time < debrisFliesForS);
    return;
  }

  const float appears = Clamp((_time - 0.6f * SecondsToFall(_area)) / 0.2f, 0, 1);
  const float remains = Clamp((rubbleLiesForS - _time) / rubbleFadesForS, 0, 1);
  _rubble->SetAlpha(std::min(appears, remains));
  if (_time > rubbleLiesForS && !_smoke->IsAlive()) GameObject().SetActive(false);
}

Affine Ruin::DebrisMotion(size_t part) const {
  const Affine& frame = _parts[part].frame;
  if (part == 0) {
    const Vector2 by{1.1f * _time, 1.5f * _time - Gravity / 2 * _time * _time};
    return Turned(-38 * _time * _time, _area.Centre(), by);
  }
  const float side = part % 2 ? 1.0f : -1.0f;
  const float number = static_cast<float>(part);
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
  for (size_t i = FirstDebris(); i < std::min(_numOfParts, maxSplashes); ++i) {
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
  const auto draw = [&](const Part& part, const Affine& motion) {
    painter.state.frame = before.frame * motion * part.frame;
    part.drawing->Draw(painter);
  };

  for (size_t end = _numOfParts; end > FirstDebris(); --end) {  // the first part is drawn last, over the others
    const size_t part = end - 1;
    const bool isUnderWater = PlaceOf(part).y <= WaterLine - 0.6f * SizeOf(part);
    if (!isUnderWater) draw(_parts[part], DebrisMotion(part));
  }
  const bool isCollapsing = progress < 1 && _numOfParts > 0 && !_stoodHigh && !_isBuiltOver;
  if (isCollapsing) {
    // The deck hides what has sunk into it.
    painter.Clip({{_area.min.x - 2, _area.min.y}, {_area.max.x + 2, _area.max.y + 3}});
    draw(_parts.front(), CollapseMotion(progress));
  }
  painter.state = before;
}

Affine Ruin::CollapseMotion(float progress) const {
  const float sunkInM = progress * progress * progress * _area.Size().y;
  const float trembling = std::sin(_time * 70) * 0.05f * (1 - progress);
  const Vector2 foot{_area.Centre().x, _area.min.y};
  return Turned(-20 * progress * progress, foot, {trembling, -sunkInM});
}

}  // namespace warfleet::battle
