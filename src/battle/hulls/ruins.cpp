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

// Taller buildings take longer to collapse.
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

// Turns something about a point, then shifts it.
Affine Turned(float degrees, Vector2 about, Vector2 shift) {
  return Affine{1, 0, 0, 1, shift.x, shift.y} * Leaning::Turned(degrees, about);
}

// Returns how far something has flown that was thrown with this velocity.
Vector2 Thrown(Vector2 velocity, float seconds) {
  return {velocity.x * seconds, velocity.y * seconds - Gravity / 2 * seconds * seconds};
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
  const bool wasOnlyAPlan = fallen.BuildProgress() <= 0;
  if (wasOnlyAPlan) return;
  const bool hasParts = GatherParts(fallen);
  if (!hasParts) return;

  GameObject().SetActive(true);
  _bodyFallsOverboard = StandsHigh();
  _area = FindBodyArea();
  _look = LookOf(building.GetFaction());
  _explosions = &explosions;
  _time = 0;
  _blastsSoFar = 0;
  _isBuiltOver = false;
  Explode();

  constexpr float narrowestFire = 1.4f, widestFire = 5;
  const float width = Clamp(_area.Size().x, narrowestFire, widestFire);
  BeginFire(width);
  PlaceRubble(width);
}

bool Ruin::StandsHigh() const {
  constexpr float clearOfTheDeck = 1.2f;
  const SceneObject& slot = *GameObject().Parent();
  const auto isBelow = [&slot](const SceneObject* other) { return other->at.y < slot.at.y - clearOfTheDeck; };
  return std::ranges::any_of(slot.Parent()->Children(), isBelow);
}

// Puts the largest part first, which is the building's body. Returns false if there are no parts.
bool Ruin::GatherParts(const Buildable& building) {
  const Affine toRuin = GameObject().ToWorld().Inverse();
  _numOfParts = 0;
  for (const SpriteRenderer* drawing : building.InGameRenderers()) {
    if (_numOfParts == _parts.size()) break;
    _parts[_numOfParts] = {drawing, toRuin * drawing->GameObject().ToWorld()};
    ++_numOfParts;
  }
  if (_numOfParts == 0) return false;

  const auto sizeOf = [](const Part& part) {
    const Vector2 box = part.drawing->sprite ? part.drawing->sprite->box.Size() : Vector2{};
    return box.x * box.y;
  };
  const std::span parts(_parts.data(), _numOfParts);
  const auto body = std::ranges::max_element(parts, {}, sizeOf);
  std::swap(*body, parts.front());
  return true;
}

Bounds Ruin::FindBodyArea() const {
  const Affine toRuin = GameObject().ToWorld().Inverse();
  const Bounds body = _parts.front().drawing->WorldBounds();
  Bounds area{toRuin.Point(body.min), toRuin.Point(body.min)};
  area.Include(toRuin.Point(body.max));
  return area;
}

void Ruin::BeginFire(float width) {
  constexpr float burningFraction = 0.7f, smallestFlames = 0.55f, growthOfFlamesPerM = 0.15f;
  for (ParticleSystem* system : {_fire, _smoke, _shards}) {
    system->shapeWidth = burningFraction * width;
    system->startSizeMultiplier = smallestFlames + growthOfFlamesPerM * width;
    system->StopAndClear();
    system->Play();
  }
}

// The rubble only appears once the building is falling into it.
void Ruin::PlaceRubble(float width) {
  constexpr float widthOfRubble = 3;  // in its drawing
  const float widening = width / widthOfRubble;
  _rubble->GameObject().at = {_area.Centre().x, _area.min.y};
  _rubble->GameObject().scale = {widening, (1 + widening) / 2};  // grows half as fast in height as in width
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
  const size_t number = _blastsSoFar;
  ++_blastsSoFar;
  const Vector2 size = _area.Size();
  const Vector2 at = _area.Centre() + Vector2{places[number].x * size.x, places[number].y * size.y};
  _explosions->GetPool(KindOfBlast(_area, number)).GetItem(GameObject().ToWorld().Point(at));
}

void Ruin::ShowFrame(float deltaTime) {
  _time += deltaTime;
  const float nextBlastAtS = secondsBetweenBlasts * static_cast<float>(_blastsSoFar);
  if (_blastsSoFar < NumOfBlasts(_area) && _time >= nextBlastAtS) Explode();
  Splash();
  if (!_isBuiltOver) _rubble->SetAlpha(FindRubbleAlpha());

  const bool isRubbleGone = _isBuiltOver || (_time > rubbleLiesForS && !_smoke->IsAlive());
  if (isRubbleGone && _time >= debrisFliesForS) GameObject().SetActive(false);
}

// The rubble appears while the building is still falling into it, and fades at the end.
float Ruin::FindRubbleAlpha() const {
  constexpr float beginsAfter = 0.6f, appearsInS = 0.2f;  // beginsAfter is a fraction of the fall
  const float appeared = Clamp((_time - beginsAfter * SecondsToFall(_area)) / appearsInS, 0, 1);
  const float remaining = Clamp((rubbleLiesForS - _time) / rubbleFadesForS, 0, 1);
  return std::min(appeared, remaining);
}

// The body tips over the edge, faster and faster.
Affine Ruin::BodyMotion() const {
  constexpr Vector2 tippingVelocity{1.1f, 1.5f};
  constexpr float degreesPerS2 = -38;
  return Turned(degreesPerS2 * _time * _time, _area.Centre(), Thrown(tippingVelocity, _time));
}

// All parts but the body are thrown up, spinning, to the left and right in turn. Each part flies farther and lower than
// the one before, and spins faster.
Affine Ruin::DebrisMotion(size_t part) const {
  if (part == 0) return BodyMotion();
  constexpr Vector2 usualVelocity{1.2f, 8.5f}, changeByPart{0.7f, -1};
  constexpr float usualDegreesPerS = 150, extraDegreesByPart = 40;
  const float number = static_cast<float>(part);
  const float side = part % 2 ? 1.0f : -1.0f;
  Vector2 velocity = usualVelocity + changeByPart * number;
  velocity.x *= side;
  const float degreesPerS = -side * (usualDegreesPerS + extraDegreesByPart * number);
  const Vector2 centre = _parts[part].frame.Point({});
  return Turned(degreesPerS * _time, centre, Thrown(velocity, _time));
}

Vector2 Ruin::PlaceOf(size_t part) const {
  const Vector2 middle = part == 0 ? _area.Centre() : _parts[part].frame.Point({});
  return GameObject().ToWorld().Point(DebrisMotion(part).Point(middle));
}

float Ruin::SizeOf(size_t part) const {
  const Picture* const picture = _parts[part].drawing->sprite;
  return picture ? std::max(picture->box.Size().x, picture->box.Size().y) : 0;
}

// Shows a large splash when the body falls into the sea, and small ones for the first few other parts.
void Ruin::Splash() {
  constexpr size_t maxSplashes = 4;
  for (size_t part = FirstDebris(); part < std::min(_numOfParts, maxSplashes); ++part) SplashOnce(part);
}

void Ruin::SplashOnce(size_t part) {
  constexpr float aboveWater = 0.25f;  // how high the part's middle still is, as a fraction of its size
  if (_parts[part].isInWater) return;
  const Vector2 position = PlaceOf(part);
  if (position.y > WaterLine + aboveWater * SizeOf(part)) return;
  _parts[part].isInWater = true;
  const ExplosionKind kind = part == 0 ? ExplosionKind::Splash : ExplosionKind::SmallSplash;  // part 0 is the body
  _explosions->GetPool(kind).GetItem({position.x, WaterLine});
}

// Returns the colour of a burning building that collapses. `progress` is 0 at the start of its fall and 1 at the end.
static Colour BurntColour(float progress) {
  constexpr float darkest = 0.42f, speed = 1.2f;
  constexpr Colour reddish{1, 0.92f, 0.86f};
  const float brightness = Lerp(1, darkest, std::min(1.0f, progress * speed));
  return {brightness * reddish.r, brightness * reddish.g, brightness * reddish.b, 1};
}

void Ruin::DrawPart(Painter& painter, const Part& part, const Affine& motion) {
  const Affine before = painter.state.frame;
  painter.state.frame = before * motion * part.frame;
  part.drawing->Draw(painter);
  painter.state.frame = before;
}

void Ruin::Draw(Painter& painter) const {
  if (_time > debrisFliesForS) return;
  const Painter::State before = painter.state;
  const float progress = _time / SecondsToFall(_area);
  painter.state.look = _look;
  painter.state.lamps = 0;
  painter.state.colour = before.colour * BurntColour(progress);

  DrawDebris(painter);
  // The body collapses into the deck, unless it falls overboard or the next building has already taken its place.
  const bool isCollapsing = progress < 1 && _numOfParts > 0 && !_bodyFallsOverboard && !_isBuiltOver;
  if (isCollapsing) DrawCollapse(painter, progress);
  painter.state = before;
}

// Begins with the smallest parts, so that the body is drawn over them.
void Ruin::DrawDebris(Painter& painter) const {
  constexpr float visibleDepth = 0.6f;  // as a fraction of a part's size
  for (size_t part = _numOfParts; part > FirstDebris();) {
    --part;
    const bool isUnderWater = PlaceOf(part).y <= WaterLine - visibleDepth * SizeOf(part);
    if (!isUnderWater) DrawPart(painter, _parts[part], DebrisMotion(part));
  }
}

// The body leans over, trembles and sinks into the deck, which hides what has sunk into it.
void Ruin::DrawCollapse(Painter& painter, float progress) const {
  constexpr float maxDegrees = -20, tremblesByInM = 0.05f, tremblingPerS = 70;
  constexpr float roomBeside = 2, roomAbove = 3;  // in which the leaning body stays visible, in metres
  const float sunkInM = progress * progress * progress * _area.Size().y;
  const float trembling = std::sin(_time * tremblingPerS) * tremblesByInM * (1 - progress);
  const Vector2 foot{_area.Centre().x, _area.min.y};
  const Affine motion = Turned(maxDegrees * progress * progress, foot, {trembling, -sunkInM});

  painter.Clip({{_area.min.x - roomBeside, _area.min.y}, {_area.max.x + roomBeside, _area.max.y + roomAbove}});
  DrawPart(painter, _parts.front(), motion);
}

}  // namespace warfleet::battle
