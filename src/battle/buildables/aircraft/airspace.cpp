#include "battle/buildables/aircraft/airspace.h"

#include "battle/assembly.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

constexpr int NumOfRows = 3;
constexpr size_t NumOfLanes = 6;
constexpr Vector2 NeighbourhoodInM{10, 8};

// Returns a value from 0 to 1. The first n numbers are spread evenly, whatever n is.
static float SpreadEvenly(int number) {
  constexpr float goldenRatio = 0.618034f;
  return std::fmod(static_cast<float>(number) * goldenRatio, 1.0f);
}

// Returns a horizontal position in a crowd, in multiples of the aircraft's room.
static float SpreadSideways(int number) {
  constexpr float goldenAngle = 137.508f, width = 0.7f;
  const float angle = std::fmod(static_cast<float>(number) * goldenAngle, 360.0f);
  return UnitVector(angle).x * width * std::sqrt(SpreadEvenly(number));
}

Airspace* MakeAirspace(Scene& scene, IUpdater& perFrameUpdater) {
  return &scene.Make<Airspace>(scene, perFrameUpdater);
}

Airspace::Airspace(const Scene& scene, IUpdater& perFrameUpdater) : _scene(scene) {
  Listen(perFrameUpdater.Updated(), [this, &perFrameUpdater] { MoveApart(perFrameUpdater.DeltaTime()); });
}

void Airspace::Enter(DrawnAside& aside, const Rigidbody& body, Vector2 room, Vector2 heights) {
  Leave(aside);
  aside.middle = &body.GameObject();
  aside.behind = 0;

  constexpr size_t usualNumber = 100;
  if (_planes.capacity() < usualNumber) {
    _planes.reserve(usualNumber);
    _lanes.reserve(NumOfLanes * usualNumber);
  }

  constexpr float spacing = 1.4f;
  const int number = _numOfEntered++;
  _planes.push_back({.aside = &aside,
                     .body = &body,
                     .room = room * spacing,
                     .height = Lerp(heights.x, heights.y, SpreadEvenly(number)),
                     .row = number % NumOfRows,
                     .sideways = SpreadSideways(number)});
}

void Airspace::Leave(const DrawnAside& aside) {
  std::erase_if(_planes, [&](const Plane& plane) { return plane.aside == &aside; });
}

void Airspace::FadeOffset(const DrawnAside& aside) {
  for (Plane& plane : _planes) plane.fadesOffset |= plane.aside == &aside;
}

constexpr float CeilingOfCloseViews = 17;

// Returns how high aircraft can be drawn without vanishing behind the bar at the top of the screen. A wider view shows
// more of the sky, so a crowd can fill more of it.
static float FindCeiling(const Scene& scene, float lowest, float withoutCamera) {
  constexpr float barFraction = 0.13f, gapInM = 2, highest = 32;
  const Camera* const camera = Camera::Main(scene);
  if (!camera) return withoutCamera;
  return Clamp(camera->Eye().y + (0.5f - barFraction) * camera->Height() - gapInM, lowest, highest);
}

// Returns how far above its real position an aircraft may be drawn. The limit is higher for aircraft that the bar hides
// in close views anyway.
static float FindMaxRise(float y, float ceiling) {
  constexpr float minRise = 1.5f;
  return std::max({minRise, ceiling - y, 1.6f * (y - CeilingOfCloseViews)});
}

// Compresses positions beyond the cruisers, so that aircraft that turn there stay in sight.
constexpr float SeaEdgeX = 50;
static float CompressTowardsEdge(float x) {
  constexpr float unchangedUpTo = 41, edgeWidth = SeaEdgeX - unchangedUpTo;
  const float excess = std::abs(x) - unchangedUpTo;
  if (excess <= 0) return x;
  const float compressedExcess = edgeWidth * (1 - std::exp(-excess / edgeWidth));
  return std::copysign(unchangedUpTo + compressedExcess, x);
}

// Neighbours push each other away, while each aircraft is pulled towards its own place. This turns a crowd into a
// flock, while a lone aircraft is drawn at its real position. An aircraft's place follows from real positions, never
// from where aircraft were drawn before, so that both devices of a match show nearly the same flock.
void Airspace::MoveApart(float deltaTime) {
  if (deltaTime <= 0) return;
  const float ceiling = FindCeiling(_scene, CeilingOfCloseViews, CeilingOfCloseViews);
  PullToPlaces(ceiling);
  CountNeighbours();
  PushApart();
  for (Plane& plane : _planes) {
    UpdateDepth(plane, deltaTime);
    Move(plane, ceiling, deltaTime);
  }
}

void Airspace::PullToPlaces(float ceiling) {
  constexpr float pull = 2.5f, offsetFadePerS = 3;
  constexpr float aboveCruisers = 14.5f, unlimited = 1000;
  const float ceilingWhenAlone = FindCeiling(_scene, aboveCruisers, unlimited);
  for (Plane& plane : _planes) {
    const Vector2 offset = plane.aside->by;
    plane.at = plane.body->GameObject().WorldPosition();
    plane.place = plane.at + offset;
    if (plane.fadesOffset) {
      plane.wanted = offset * -offsetFadePerS;
    } else {
      plane.wanted = (plane.PlaceInCrowd(ceiling, ceilingWhenAlone) - offset) * pull;
    }
  }
}

void Airspace::Move(const Plane& plane, float ceiling, float deltaTime) {
  constexpr float maxSpeed = 10, minHeightInM = 2.5f;
  constexpr Vector2 maxOffset{20, 18};
  Vector2& offset = plane.aside->by;
  const float speed = plane.wanted.Length();
  const float slowdown = std::min(1.0f, maxSpeed / std::max(speed, maxSpeed));
  offset += plane.wanted * (slowdown * deltaTime);

  const float relativeLength = Vector2{offset.x / maxOffset.x, offset.y / maxOffset.y}.Length();
  if (relativeLength > 1) offset = offset / relativeLength;
  offset.x = Clamp(offset.x, -SeaEdgeX - plane.at.x, SeaEdgeX - plane.at.x);
  offset.y = std::min(offset.y, FindMaxRise(plane.at.y, ceiling));
  if (offset.y < 0) {
    const float lowest = WaterLine + minHeightInM - plane.at.y;
    offset.y = std::min(0.0f, std::max(offset.y, lowest));
  }
}

void Airspace::PushApart() {
  constexpr float push = 32;
  constexpr float roomBetweenRows = 0.8f;  // as a fraction of the room kept between aircraft in the same row
  float maxRoom = 0;
  for (const Plane& plane : _planes) maxRoom = std::max(maxRoom, plane.room.x);

  for (size_t i = 0; i < _planes.size(); ++i) {
    Plane& one = _planes[i];
    for (size_t k = i + 1; k < _planes.size(); ++k) {
      Plane& other = _planes[k];
      const Vector2 delta = one.place - other.place;
      if (std::abs(delta.x) >= maxRoom) continue;  // true for most pairs
      const float share = one.row == other.row ? 0.5f : 0.5f * roomBetweenRows;
      const Vector2 room = (one.room + other.room) * share;
      if (std::abs(delta.x) >= room.x || std::abs(delta.y) >= room.y) continue;

      // The distance in multiples of the room that both aircraft need. Aircraft at the very same point are pushed apart
      // in a direction that differs from pair to pair.
      Vector2 relativeDelta{delta.x / room.x, delta.y / room.y};
      const float length = relativeDelta.Length();
      if (length >= 1) continue;
      if (length < 0.01f) relativeDelta = UnitVector(static_cast<float>(i * 137 + k * 61)) * 0.01f;

      const Vector2 direction = relativeDelta.Normalised();
      const Vector2 apart = Vector2{direction.x * room.x, direction.y * room.y} * (push * (1 - length) / 2);
      if (!one.fadesOffset) one.wanted += apart;
      if (!other.fadesOffset) other.wanted -= apart;
    }
  }
}

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wpass-failed"  // sanitizers keep the loop from being vectorised
// Counts the neighbours of each aircraft. Each coordinate and each result has its own array, so that the loop can be
// vectorised.
void Airspace::CountNeighbours() {
  const size_t count = _planes.size();
  _lanes.assign(NumOfLanes * count, 0);
  float* const atX = _lanes.data();
  float *const atY = atX + count, *const placeX = atY + count, *const placeY = placeX + count;
  float *const company = placeY + count, *const neighbours = company + count;
  for (size_t i = 0; i < count; ++i) {
    atX[i] = _planes[i].at.x / NeighbourhoodInM.x;
    atY[i] = _planes[i].at.y / NeighbourhoodInM.y;
    placeX[i] = _planes[i].place.x / NeighbourhoodInM.x;
    placeY[i] = _planes[i].place.y / NeighbourhoodInM.y;
  }
  for (size_t i = 0; i < count; ++i) {
    const Vector2 at{atX[i], atY[i]}, place{placeX[i], placeY[i]};
#pragma clang loop vectorize(assume_safety)
    for (size_t k = 0; k < count; ++k) {
      const Vector2 delta = at - Vector2{atX[k], atY[k]}, drawnDelta = place - Vector2{placeX[k], placeY[k]};
      company[k] += std::max(0.0f, 1 - delta.Length());
      neighbours[k] += std::max(std::abs(drawnDelta.x), std::abs(drawnDelta.y)) < 1 ? 1.0f : 0.0f;
    }
  }
  for (size_t i = 0; i < count; ++i) {  // without the aircraft itself
    _planes[i].company = company[i] - 1;
    _planes[i].neighbours = neighbours[i] - 1;
  }
}
#pragma clang diagnostic pop

// Returns the offset to the aircraft's place in a crowd. Larger crowds are wider and higher. An aircraft that hovers
// alone behind the bar at the top of the screen would shoot unseen, so it is drawn lower.
Vector2 Airspace::Plane::PlaceInCrowd(float ceiling, float ceilingWhenAlone) const {
  constexpr float aboveMasts = 10, fullCrowd = 6;
  const float x = at.x + sideways * room.x * std::sqrt(company);
  const float yAlone = std::min(at.y, ceilingWhenAlone);
  const float yInCrowd = Lerp(aboveMasts, ceiling, height);
  const float y = Lerp(yAlone, yInCrowd, std::min(1.0f, company / fullCrowd));
  return {CompressTowardsEdge(x) - at.x, y - at.y};
}

void Airspace::UpdateDepth(Plane& plane, float deltaTime) const {
  constexpr int few = 5, many = 12;
  constexpr float changePerS = 0.8f;
  const float crowdedness = Clamp((plane.neighbours - few) / (many - few), 0.0f, 1.0f);
  const float wantedDepth = plane.fadesOffset ? 0 : crowdedness * static_cast<float>(plane.row) / (NumOfRows - 1);
  const float maxChange = changePerS * deltaTime;

  DrawnAside& aside = *plane.aside;
  aside.isInCrowd = plane.neighbours > few || _planes.size() > static_cast<size_t>(many);
  aside.behind = Clamp(wantedDepth, aside.behind - maxChange, aside.behind + maxChange);
  // Even a lone aircraft keeps its row, because the two devices of a match may count different neighbours.
  aside.GameObject().order = InTheAir - plane.row;
}

Vector2 Airspace::FindDrawnPosition(Vector2 position) const {
  const Plane* nearest = nullptr;
  float distance = 1;  // in multiples of the room that the aircraft needs
  for (const Plane& plane : _planes) {
    const Vector2 delta = position - plane.body->GameObject().WorldPosition();
    const float newDistance = Vector2{delta.x / plane.room.x, delta.y / plane.room.y}.Length();
    if (newDistance >= distance) continue;
    distance = newDistance;
    nearest = &plane;
  }
  return nearest ? position + nearest->aside->by : position;
}

}  // namespace warfleet::battle
