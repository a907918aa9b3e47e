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
constexpr Vector2 Near{10, 8};

// From 0 to 1, spread evenly however many there are.
static float ShareOf(int number) {
  constexpr float goldenShare = 0.618034f;
  return std::fmod(static_cast<float>(number) * goldenShare, 1.0f);
}

// In a crowd: in shares of the room that it needs, and the wider the more are there.
static float SidewaysOf(int number) {
  constexpr float goldenAngle = 137.508f, width = 0.7f;
  const float angle = std::fmod(static_cast<float>(number) * goldenAngle, 360.0f);
  return UnitVector(angle).x * width * std::sqrt(ShareOf(number));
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
  constexpr float air = 1.4f;
  constexpr size_t usualNumber = 100;
  if (_planes.capacity() < usualNumber) {
    _planes.reserve(usualNumber);
    _lanes.reserve(NumOfLanes * usualNumber);
  }
  const int number = _numOfEntered++;
  _planes.push_back({.aside = &aside,
                     .body = &body,
                     .room = room * air,
                     .height = Lerp(heights.x, heights.y, ShareOf(number)),
                     .row = number % NumOfRows,
                     .sideways = SidewaysOf(number)});
}

void Airspace::Leave(const DrawnAside& aside) {
  std::erase_if(_planes, [&](const Plane& plane) { return plane.aside == &aside; });
}

void Airspace::GoHome(const DrawnAside& aside) {
  for (Plane& plane : _planes) plane.goesHome |= plane.aside == &aside;
}

constexpr float CeilingOfCloseViews = 17;

// The upper bar hides what flies higher. The more is seen of the sky, the more of it a crowd fills.
static float FindCeiling(const Scene& scene, float ofCloseViews, float unseen) {
  constexpr float barShare = 0.13f, air = 2, highest = 32;
  const Camera* const camera = Camera::Main(scene);
  if (!camera) return unseen;
  return Clamp(camera->Eye().y + (0.5f - barShare) * camera->Height() - air, ofCloseViews, highest);
}

// Whoever is above the bar anyway may rise.
static float MostRise(float y, float ceiling) {
  constexpr float least = 1.5f;
  return std::max({least, ceiling - y, 1.6f * (y - CeilingOfCloseViews)});
}

// Whoever flies beyond a cruiser turns there in sight: the nearer the sea's edge, the less it goes on.
constexpr float SeasEdge = 50;
static float TurnsInSight(float x) {
  constexpr float free = 41, edge = SeasEdge;
  const float beyond = std::abs(x) - free;
  if (beyond <= 0) return x;
  return std::copysign(free + (edge - free) * (1 - std::exp(-beyond / (edge - free))), x);
}

// Neighbours push each other away, and each is drawn back to its own place: a crowd becomes a flock, and whoever flies
// alone is where he is. That place follows from where all really are, never from how they came to be drawn: so both
// devices of a match show much the same flock. Whoever is shot down falls to where he really strikes the sea.
void Airspace::MoveApart(float deltaTime) {
  constexpr float pull = 2.5f, pullHome = 3, mostSpeed = 10, lowest = 2.5f;
  constexpr Vector2 furthest{20, 18};
  if (deltaTime <= 0) return;
  constexpr float aboveAWholeCruiser = 14.5f, anywhere = 1000;
  const float ceiling = FindCeiling(_scene, CeilingOfCloseViews, CeilingOfCloseViews);
  const float seenWhole = FindCeiling(_scene, aboveAWholeCruiser, anywhere);
  for (Plane& plane : _planes) {
    const Vector2 by = plane.aside->by;
    plane.at = plane.body->GameObject().WorldPosition();
    plane.place = plane.at + by;
    plane.wanted = plane.goesHome ? by * -pullHome : (plane.PlaceInCrowd(ceiling, seenWhole) - by) * pull;
  }
  LookAround();
  PushApart();
  for (Plane& plane : _planes) {
    FallBehind(plane, deltaTime);
    const float speed = plane.wanted.Length();
    Vector2& by = plane.aside->by;
    by += plane.wanted * (std::min(1.0f, mostSpeed / std::max(speed, mostSpeed)) * deltaTime);
    const float share = Vector2{by.x / furthest.x, by.y / furthest.y}.Length();
    if (share > 1) by = by / share;
    by.x = Clamp(by.x, -SeasEdge - plane.at.x, SeasEdge - plane.at.x);
    const float y = plane.at.y;
    by.y = std::min(by.y, MostRise(y, ceiling));
    if (by.y < 0) by.y = std::min(0.0f, std::max(by.y, WaterLine + lowest - y));
  }
}

void Airspace::PushApart() {
  constexpr float push = 32;
  constexpr float otherRow = 0.8f;  // of the room that is kept from those in another row
  float mostRoom = 0;
  for (const Plane& plane : _planes) mostRoom = std::max(mostRoom, plane.room.x);
  for (size_t i = 0; i < _planes.size(); ++i) {
    Plane& one = _planes[i];
    for (size_t k = i + 1; k < _planes.size(); ++k) {
      Plane& other = _planes[k];
      const Vector2 way = one.place - other.place;
      if (std::abs(way.x) >= mostRoom) continue;  // most pairs
      const Vector2 room = (one.room + other.room) * (one.row == other.row ? 0.5f : 0.5f * otherRow);
      if (std::abs(way.x) >= room.x || std::abs(way.y) >= room.y) continue;
      // In shares of the room that both need; those in the very same place part in different directions.
      Vector2 share{way.x / room.x, way.y / room.y};
      const float length = share.Length();
      if (length >= 1) continue;
      if (length < 0.01f) share = UnitVector(static_cast<float>(i * 137 + k * 61)) * 0.01f;
      const Vector2 direction = share.Normalised();
      const Vector2 apart = Vector2{direction.x * room.x, direction.y * room.y} * (push * (1 - length) / 2);
      if (!one.goesHome) one.wanted += apart;
      if (!other.goesHome) other.wanted -= apart;
    }
  }
}

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wpass-failed"  // sanitizers keep the loop from being vectorised
// Each looks at all others. Numbers of one kind lie side by side, so that the processor compares several at once.
void Airspace::LookAround() {
  const size_t count = _planes.size();
  _lanes.assign(NumOfLanes * count, 0);
  float* const atX = _lanes.data();
  float *const atY = atX + count, *const placeX = atY + count, *const placeY = placeX + count;
  float *const company = placeY + count, *const neighbours = company + count;
  for (size_t i = 0; i < count; ++i) {
    atX[i] = _planes[i].at.x / Near.x;
    atY[i] = _planes[i].at.y / Near.y;
    placeX[i] = _planes[i].place.x / Near.x;
    placeY[i] = _planes[i].place.y / Near.y;
  }
  for (size_t i = 0; i < count; ++i) {
    const Vector2 at{atX[i], atY[i]}, place{placeX[i], placeY[i]};
#pragma clang loop vectorize(assume_safety)
    for (size_t k = 0; k < count; ++k) {
      const Vector2 between = at - Vector2{atX[k], atY[k]}, way = place - Vector2{placeX[k], placeY[k]};
      company[k] += std::max(0.0f, 1 - between.Length());
      neighbours[k] += std::max(std::abs(way.x), std::abs(way.y)) < 1 ? 1.0f : 0.0f;
    }
  }
  for (size_t i = 0; i < count; ++i) {  // without itself
    _planes[i].company = company[i] - 1;
    _planes[i].neighbours = neighbours[i] - 1;
  }
}
#pragma clang diagnostic pop

// The more are there, the wider and the higher. Whoever hovers alone behind the bar would shoot unseen: it comes down.
Vector2 Airspace::Plane::PlaceInCrowd(float ceiling, float seenWhole) const {
  constexpr float aboveMasts = 10, crowd = 6;
  const float x = sideways * room.x * std::sqrt(company);
  const float alone = std::min(at.y, seenWhole);
  const float y = Lerp(alone, Lerp(aboveMasts, ceiling, height), std::min(1.0f, company / crowd)) - at.y;
  return {TurnsInSight(at.x + x) - at.x, y};
}

void Airspace::FallBehind(Plane& plane, float deltaTime) const {
  constexpr int few = 5, many = 12;
  constexpr float perS = 0.8f;
  const float crowd = Clamp((plane.neighbours - few) / (many - few), 0.0f, 1.0f);
  const float wanted = plane.goesHome ? 0 : crowd * static_cast<float>(plane.row) / (NumOfRows - 1);
  DrawnAside& aside = *plane.aside;
  aside.isInCrowd = plane.neighbours > few || _planes.size() > static_cast<size_t>(many);
  aside.behind = Clamp(wanted, aside.behind - perS * deltaTime, aside.behind + perS * deltaTime);
  aside.GameObject().order = InTheAir - plane.row;  // also alone: two devices may count its neighbours otherwise
}

Vector2 Airspace::FindSeenPlace(Vector2 position) const {
  const Plane* nearest = nullptr;
  float distance = 1;  // in shares of the room that it needs
  for (const Plane& plane : _planes) {
    const Vector2 way = position - plane.body->GameObject().WorldPosition();
    const float own = Vector2{way.x / plane.room.x, way.y / plane.room.y}.Length();
    if (own >= distance) continue;
    distance = own;
    nearest = &plane;
  }
  return nearest ? position + nearest->aside->by : position;
}

}  // namespace warfleet::battle
