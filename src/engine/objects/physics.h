// Movement and contacts in 2D. Bodies never push each other; triggers report when colliders start and stop overlapping.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/base/maths.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

constexpr float Gravity = 9.81f;

// A set of layers, which are numbers from 0 to 31. In queries and triggers 0 means all layers.
using LayerMask = uint32_t;
constexpr LayerMask MaskOf(int layer) { return 1u << layer; }

class Rigidbody final : public Component {
 public:
  enum class Kind { Dynamic, Kinematic, Static };  // only dynamic bodies fall

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void BeforeDraw(Painter& painter) const override;  // defined in drawing/sprites.cpp, where Painter is known

  Kind kind = Kind::Dynamic;
  Vector2 velocity;  // metres per second
  float spin = 0;    // degrees per second
  float gravityScale = 1;
  float mass = 1;
  // Change the velocity or spin immediately; the body moves accordingly from the next step.
  void AddImpulse(Vector2 impulse) { velocity += impulse / mass; }
  void AddAngularImpulse(float impulse) { spin += ToDegrees(impulse / mass); }

  // Returns where to draw the body: between its last two positions, because there are more frames than steps.
  Vector2 DrawnPosition() const;

 private:
  friend struct PhysicsState;
  void TrackMotion();
  Vector2 _lastAt;
  Vector2 _lastMotion;  // movement in the last step, whatever caused it
};

// A convex shape, given by its corners and a radius around them. A circle has a single corner, its centre.
struct ColliderShape {
  static constexpr int MaxCorners = 8;
  std::array<Vector2, MaxCorners> corners;
  int count = 0;
  float radius = 0;
};

// A shape that can be hit, found and overlapped. Its layer is that of its scene object.
class Collider : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;

  // A trigger reports colliders that enter and leave it: all components of its object get OnTriggerEnter and
  // OnTriggerExit. Colliders of the same body ignore each other.
  bool isTrigger = false;
  LayerMask reportedLayers = 0;  // the layers that a trigger reports; 0: all

  // Returns the shape in world coordinates, as it is now. Also works while the collider is off, and in templates.
  virtual ColliderShape Shape() const = 0;
  Bounds WorldBounds() const;
  bool Contains(Vector2 point) const;

 private:
  friend struct PhysicsState;
  int _slot = -1;
};

class BoxCollider final : public Collider {
 public:
  void AddFields(Fields& fields) override;
  ColliderShape Shape() const override;
  Vector2 size{1, 1};
  Vector2 offset;
};

class CircleCollider final : public Collider {
 public:
  void AddFields(Fields& fields) override;
  ColliderShape Shape() const override;
  float radius = 0.5f;
  Vector2 offset;
};

// A convex polygon of three to eight corners.
class PolygonCollider final : public Collider {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // throws if the corners don't form a convex shape
  ColliderShape Shape() const override;
  std::vector<Vector2> corners;
};

struct RayHit {
  Collider* collider;
  Vector2 point;
  float distance;
};

class Physics {
 public:
  Physics();
  ~Physics();

  // Moves the bodies, then reports exits and entries to the triggers. A fast body also touches colliders that it passed
  // during the step. The callbacks may switch off, move or remove any object.
  enum class Contacts { Reported, Ignored };
  void Step(float deltaTime, Contacts contacts = Contacts::Reported);

  // All queries empty the list, use current positions, include triggers, and find all colliders that overlap the area.
  void FindInCircle(Vector2 centre, float radius, LayerMask mask, std::vector<Collider*>& found);
  void FindInBox(const Bounds& box, LayerMask mask, std::vector<Collider*>& found);
  void FindAt(Vector2 point, LayerMask mask, std::vector<Collider*>& found);
  // Finds the colliders that a ray hits, nearest first. The ray may be infinitely long. If it starts inside a collider,
  // the hit is at the start.
  void CastRay(Vector2 from, Vector2 direction, float length, LayerMask mask, std::vector<RayHit>& hits,
               int maxHits = 25);

  void Add(Rigidbody& body);
  void Remove(Rigidbody& body);
  void Add(Collider& collider);
  void Remove(Collider& collider);

 private:
  std::unique_ptr<struct PhysicsState> _state;
};

}  // namespace warfleet
