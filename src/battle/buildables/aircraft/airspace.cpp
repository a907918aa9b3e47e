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

// Returns a value from 0 to 1. The values for the first n numbers are spread evenly, whatever n is.
static float SpreadEvenly(int number) {
  constexpr float goldenRatio = 0.618034f;
  return std::fmod(static_cast<float>(number) * goldenRatio, 1.0f);
}

// Returns a horizontal position in a crowd, in multiples of the space that the aircraft needs.
static float SpreadSideways(int number) {
  constexpr float goldenAngle = 137.508f, width = 0.7f;
  const float angle = std::fmod(static_cast<float>(number) * goldenAngle, 360.0f);
  return UnitVector(angle).x * width * std::sqrt(SpreadEvenly(number));
}

Airspace* MakeAirspace(Scene& scene, IUpdater& perFrameUpdater) {
  return &scene.Make<Airspace>(scene, perFrameUpdater);
}

Airspace::Airspace(const Scene& scene, IUpdater& perFrameUpdater) : _scene(scene) {
  constexpr size_t usualNumber = 100;
  _planes.reserve(usualNumber);
  _lanes.reserve(NumOfLanes * usualNumber);
  Listen(perFrameUpdater.Updated(), [this, &perFrameUpdater] { MoveApart(perFrameUpdater.DeltaTime()); });
}

// Gives each aircraft a place of its own in a crowd, so that they don't hide each other.
void Airspace::Enter(DrawnAside& drawing, const Rigidbody& body, Vector2 size, Vector2 heightRange) {
  Leave(drawing);  // so that it is never listed twice
  drawing.middle = &body.GameObject();
  drawing.behind = 0;

  constexpr float spacing = 1.4f;
  const int number = _numOfEntered;
  ++_numOfEntered;
  _planes.push_back({.aside = &drawing,
                     .body = &body,
                     .room = size * spacing,
                     .height = Lerp(heightRange.x, heightRange.y, SpreadEvenly(number)),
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
// more of the sky, so a crowd can fill more of it. In close views, the ceiling is `lowest`, even if the bar hides it.
static float FindCeiling(const Camera& camera, float lowest) {
  constexpr float barFraction = 0.13f, gapInM = 2, highest = 32;
  return Clamp(camera.Eye().y + (0.5f - barFraction) * camera.Height() - gapInM, lowest, highest);
}

// Returns how far above its real position an aircraft may be drawn. The limit is higher for aircraft that the bar hides
// in close views anyway.
static float FindMaxRise(float y, float ceiling) {
  constexpr float minRise = 1.5f;
  return std::max({minRise, ceiling - y, 1.6f * (y - CeilingOfCloseViews)});
}

// The farthest that aircraft are drawn from the middle of the sea. Positions beyond the cruisers are compressed, so
// that aircraft that turn there stay in view.
constexpr float SeaEdgeX = 50;
static float CompressTowardsEdge(float x) {
  constexpr float unchangedUpTo = 41, edgeWidth = SeaEdgeX - unchangedUpTo;
  const float excess = std::abs(x) - unchangedUpTo;
  if (excess <= 0) return x;
  const float compressedExcess = edgeWidth * (1 - std::exp(-excess / edgeWidth));
  return std::copysign(unchangedUpTo + compressedExcess, x);
}

// Returns a distance in multiples of a size.
static Vector2 Relative(Vector2 distance, Vector2 size) { return {distance.x / size.x, distance.y / size.y}; }

// Draws a crowd as a flock: each aircraft is pulled towards its own place, and neighbours push each other away.
void Airspace::MoveApart(float deltaTime) {
  if (deltaTime <= 0) return;
  const Ceilings ceilings = FindCeilings();
  PullToPlaces(ceilings);
  CountNeighbours();
  PushApart();
  for (Plane& plane : _planes) {
    UpdateDepth(plane, deltaTime);
    Move(plane, ceilings.inCrowd, deltaTime);
  }
}

// In close views, a crowd needs more room than there is below the bar, but a lone aircraft can be drawn lower.
Airspace::Ceilings Airspace::FindCeilings() const {
  constexpr float justAboveCruisers = 14.5f, unlimited = 1000;
  const Camera* const camera = Camera::Main(_scene);
  if (!camera) return {.inCrowd = CeilingOfCloseViews, .whenAlone = unlimited};
  return {.inCrowd = FindCeiling(*camera, CeilingOfCloseViews), .whenAlone = FindCeiling(*camera, justAboveCruisers)};
}

// Lets each drawing move towards its place in the crowd. Also updates the positions that the next steps need.
void Airspace::PullToPlaces(const Ceilings& ceilings) {
  constexpr float pull = 2.5f, offsetFadePerS = 3;
  for (Plane& plane : _planes) {
    const Vector2 offset = plane.aside->by;
    plane.realPosition = plane.body->GameObject().WorldPosition();
    plane.drawnPosition = plane.realPosition + offset;
    if (plane.fadesOffset) {  // it is ramming, and must be seen where it really hits
      plane.wantedVelocity = offset * -offsetFadePerS;
    } else {
      plane.wantedVelocity = (plane.FindOffsetInCrowd(ceilings) - offset) * pull;
    }
  }
}

// Shortens an offset that leaves the ellipse of allowed ones.
static Vector2 KeepInEllipse(Vector2 offset) {
  constexpr Vector2 maxOffset{20, 18};
  const float relativeLength = Relative(offset, maxOffset).Length();  // at most 1 within the ellipse
  return relativeLength > 1 ? offset / relativeLength : offset;
}

// Keeps a drawing near its aircraft, between the ends of the sea, below the bar and above the waves.
static Vector2 LimitOffset(Vector2 offset, Vector2 realPosition, float ceiling) {
  constexpr float minHeightInM = 2.5f;
  const Vector2 nearby = KeepInEllipse(offset);
  const float offsetToMinHeight = WaterLine + minHeightInM - realPosition.y;
  const float minOffsetY = std::min(0.0f, offsetToMinHeight);  // 0 if the aircraft itself is even lower
  const float maxOffsetY = FindMaxRise(realPosition.y, ceiling);
  return {Clamp(nearby.x, -SeaEdgeX - realPosition.x, SeaEdgeX - realPosition.x),
          Clamp(nearby.y, minOffsetY, maxOffsetY)};
}

void Airspace::Move(const Plane& plane, float ceiling, float deltaTime) {
  constexpr float maxSpeed = 10;
  const float slowdown = maxSpeed / std::max(plane.wantedVelocity.Length(), maxSpeed);
  const Vector2 movedOffset = plane.aside->by + plane.wantedVelocity * (slowdown * deltaTime);
  plane.aside->by = LimitOffset(movedOffset, plane.realPosition, ceiling);
}

// Returns the direction in which two aircraft move apart if they are at exactly the same position. It differs from pair
// to pair.
static float FindArbitraryAngle(size_t one, size_t other) { return static_cast<float>(one * 137 + other * 61); }

void Airspace::PushApart() {
  float maxRoom = 0;
  for (const Plane& plane : _planes) maxRoom = std::max(maxRoom, plane.room.x);

  for (size_t i = 0; i < _planes.size(); ++i) {
    Plane& one = _planes[i];
    for (size_t k = i + 1; k < _planes.size(); ++k) {
      Plane& other = _planes[k];
      const bool areFarApart = std::abs(one.drawnPosition.x - other.drawnPosition.x) >= maxRoom;
      if (areFarApart) continue;  // true for most pairs
      const Vector2 push = FindPush(one, other, FindArbitraryAngle(i, k));
      if (!one.fadesOffset) one.wantedVelocity += push;
      if (!other.fadesOffset) other.wantedVelocity -= push;
    }
  }
}

// Returns the velocity with which the other aircraft pushes this one away, or zero if both have enough room. That room
// is an ellipse, and all relative lengths are fractions of its radius. Aircraft at the very same place are treated as
// if they were slightly apart, at the given angle.
Vector2 Airspace::FindPush(const Plane& one, const Plane& other, float angleIfSamePlace) {
  constexpr float pushPerS = 32, slightlyApart = 0.01f;
  constexpr float sameRow = 0.5f, otherRow = 0.4f;  // aircraft in different rows may come closer
  const Vector2 room = (one.room + other.room) * (one.row == other.row ? sameRow : otherRow);
  const Vector2 distance = one.drawnPosition - other.drawnPosition;
  if (std::abs(distance.x) >= room.x || std::abs(distance.y) >= room.y) return {};

  Vector2 relativeDistance = Relative(distance, room);
  const float relativeLength = relativeDistance.Length();
  if (relativeLength >= 1) return {};

  if (relativeLength < slightlyApart) relativeDistance = UnitVector(angleIfSamePlace) * slightlyApart;
  const Vector2 direction = relativeDistance.Normalised();
  const Vector2 radiusInM{direction.x * room.x, direction.y * room.y};
  const float overlap = 1 - relativeLength;
  return radiusInM * (pushPerS * overlap / 2);  // each of the two covers half the distance
}

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wpass-failed"  // sanitizers keep the loop from being vectorised
// For each aircraft, counts the others that are drawn near it (drawnNeighbours), and measures how crowded its real
// position is (crowding): every nearby aircraft contributes between 0 and 1, and more if it is closer. Each coordinate
// and each result has its own array (a lane), so that the loop can be vectorised.
void Airspace::CountNeighbours() {
  const size_t count = _planes.size();
  _lanes.assign(NumOfLanes * count, 0);
  const auto lane = [&](size_t number) { return _lanes.data() + number * count; };
  float *const realX = lane(0), *const realY = lane(1), *const drawnX = lane(2), *const drawnY = lane(3);
  float *const crowding = lane(4), *const drawnNeighbours = lane(5);
  for (size_t i = 0; i < count; ++i) {
    // In multiples of NeighbourhoodInM, so that neighbours are less than 1 apart.
    const Vector2 real = Relative(_planes[i].realPosition, NeighbourhoodInM);
    const Vector2 drawn = Relative(_planes[i].drawnPosition, NeighbourhoodInM);
    realX[i] = real.x;
    realY[i] = real.y;
    drawnX[i] = drawn.x;
    drawnY[i] = drawn.y;
  }

  for (size_t i = 0; i < count; ++i) {
    const Vector2 real{realX[i], realY[i]}, drawn{drawnX[i], drawnY[i]};
#pragma clang loop vectorize(assume_safety)
    for (size_t k = 0; k < count; ++k) {
      const Vector2 realDistance = real - Vector2{realX[k], realY[k]};
      const Vector2 drawnDistance = drawn - Vector2{drawnX[k], drawnY[k]};
      crowding[k] += std::max(0.0f, 1 - realDistance.Length());
      const bool isDrawnNear = std::max(std::abs(drawnDistance.x), std::abs(drawnDistance.y)) < 1;
      drawnNeighbours[k] += isDrawnNear ? 1.0f : 0.0f;
    }
  }

  constexpr float itself = 1;  // every aircraft has counted itself, too
  for (size_t i = 0; i < count; ++i) {
    _planes[i].crowding = crowding[i] - itself;
    _planes[i].drawnNeighbours = drawnNeighbours[i] - itself;
  }
}
#pragma clang diagnostic pop

// Returns the offset to the aircraft's place in a crowd. Larger crowds are wider and higher. An aircraft that hovers
// alone behind the bar at the top of the screen would shoot unseen, so it is drawn lower. The place follows from real
// positions, never from where aircraft were drawn before, so that both devices of a match show nearly the same flock.
Vector2 Airspace::Plane::FindOffsetInCrowd(const Ceilings& ceilings) const {
  constexpr float aboveMasts = 10, fullCrowd = 6;
  const float x = realPosition.x + sideways * room.x * std::sqrt(crowding);
  const float yAlone = std::min(realPosition.y, ceilings.whenAlone);
  const float yInCrowd = Lerp(aboveMasts, ceilings.inCrowd, height);
  const float y = Lerp(yAlone, yInCrowd, std::min(1.0f, crowding / fullCrowd));
  return {CompressTowardsEdge(x) - realPosition.x, y - realPosition.y};
}

constexpr float FewNeighbours = 5;

// Returns how far back to draw the aircraft, from 0 to 1. In a crowd, the rows are drawn one behind the other.
float Airspace::Plane::FindDepthInCrowd() const {
  constexpr float manyNeighbours = 12;
  if (fadesOffset) return 0;  // a ramming aircraft comes to the front
  const float crowdedness = Clamp((drawnNeighbours - FewNeighbours) / (manyNeighbours - FewNeighbours), 0.0f, 1.0f);
  const float depthOfRow = static_cast<float>(row) / (NumOfRows - 1);
  return crowdedness * depthOfRow;
}

void Airspace::UpdateDepth(Plane& plane, float deltaTime) const {
  constexpr size_t fullSky = 12;  // number of aircraft, wherever they are
  constexpr float changePerS = 0.8f;
  const float maxChange = changePerS * deltaTime;
  DrawnAside& aside = *plane.aside;
  aside.isInCrowd = _planes.size() > fullSky || plane.drawnNeighbours > FewNeighbours;  // hides its details
  aside.behind = Clamp(plane.FindDepthInCrowd(), aside.behind - maxChange, aside.behind + maxChange);
  // Depends only on the row, because the two devices of a match may count the aircraft's neighbours differently.
  aside.GameObject().order = InTheAir - plane.row;
}

// Aircraft are drawn beside their real positions. This moves an impact as far aside as the nearest aircraft, if that is
// close enough to have been hit.
Vector2 Airspace::FindDrawnPosition(Vector2 position) const {
  const Plane* nearest = nullptr;
  float shortestDistance = 1;  // in multiples of the room that the aircraft needs
  for (const Plane& plane : _planes) {
    const float distance = Relative(position - plane.body->GameObject().WorldPosition(), plane.room).Length();
    if (distance >= shortestDistance) continue;
    shortestDistance = distance;
    nearest = &plane;
  }
  return nearest ? position + nearest->aside->by : position;
}

}  // namespace warfleet::battle
