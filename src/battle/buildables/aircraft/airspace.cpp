#include "battle/buildables/aircraft/airspace.h"

#include "battle/assembly.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/physics.h"
#include "engine/scene.h"
#include "engine/sprites.h"

namespace warfleet::battle {

Airspace* MakeAirspace(Scene& scene, IUpdater& perFrameUpdater) { return &scene.Make<Airspace>(perFrameUpdater); }

Airspace::Airspace(IUpdater& perFrameUpdater) {
  Listen(perFrameUpdater.Updated(), [this, &perFrameUpdater] { MoveApart(perFrameUpdater.DeltaTime()); });
}

void Airspace::Enter(DrawnAside& aside, const Rigidbody& body, Vector2 room) {
  Leave(aside);
  constexpr float air = 1.15f;
  constexpr size_t usualNumber = 100;
  if (_planes.capacity() < usualNumber) _planes.reserve(usualNumber);
  _planes.push_back({&aside, &body, room * air, {}, {}, false});
}

void Airspace::Leave(const DrawnAside& aside) {
  std::erase_if(_planes, [&](const Plane& plane) { return plane.aside == &aside; });
}

void Airspace::GoHome(const DrawnAside& aside) {
  for (Plane& plane : _planes) plane.goesHome |= plane.aside == &aside;
}

// Neighbours push each other away, and each is drawn back to its own place: a crowd becomes a flock, and whoever flies
// alone is where he is.
void Airspace::MoveApart(float deltaTime) {
  constexpr float push = 14, pull = 0.3f, pullHome = 3, mostSpeed = 9, lowest = 2.5f;
  constexpr float bar = 17, leastRise = 1.5f;  // in close views the upper bar hides what flies higher
  constexpr Vector2 furthest{16, 9};
  if (deltaTime <= 0) return;
  for (Plane& plane : _planes) {
    plane.place = plane.body->GameObject().WorldPosition() + plane.aside->by;
    plane.wanted = plane.aside->by * -(plane.goesHome ? pullHome : pull);
  }
  for (size_t i = 0; i < _planes.size(); ++i) {
    Plane& one = _planes[i];
    for (size_t k = i + 1; k < _planes.size(); ++k) {
      Plane& other = _planes[k];
      const Vector2 room = (one.room + other.room) / 2, way = one.place - other.place;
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
  for (const Plane& plane : _planes) {
    const float speed = plane.wanted.Length();
    Vector2& by = plane.aside->by;
    by += plane.wanted * (std::min(1.0f, mostSpeed / std::max(speed, mostSpeed)) * deltaTime);
    const float share = Vector2{by.x / furthest.x, by.y / furthest.y}.Length();
    if (share > 1) by = by / share;
    const float y = plane.body->GameObject().WorldPosition().y;
    by.y = std::min(by.y, std::max({leastRise, bar - y, 1.6f * (y - bar)}));  // whoever is above it anyway may rise
    if (by.y < 0) by.y = std::min(0.0f, std::max(by.y, WaterLine + lowest - y));
  }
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
