// Movement and contacts of the plane. Nothing is ever pushed: bodies move, fall and turn, and triggers tell when
// colliders begin and cease to overlap.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/base/maths.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

constexpr float Gravity = 9.81f;

// Layers are numbers from 0 to 31; a mask is their union, and 0 means all.
using LayerMask = uint32_t;
constexpr LayerMask MaskOf(int layer) { return 1u << layer; }

class Rigidbody final : public Component {
 public:
  enum class Kind { Dynamic, Kinematic, Static };  // only dynamic ones fall
  friend const char* NamesOf(Kind) { return "Dynamic Kinematic Static"; }

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void BeforeDraw(Painter& painter) const override;  // in drawing/sprites.cpp: only there painters are known

  Kind kind = Kind::Dynamic;
  Vector2 velocity;  // metres a second
  float spin = 0;    // degrees a second
  float gravityScale = 1;
  float mass = 1;
  // Take effect with the next step.
  void AddImpulse(Vector2 impulse) { velocity += impulse / mass; }
  void AddTurningImpulse(float impulse) { spin += ToDegrees(impulse / mass); }

  // There are more frames than steps: between two steps it is drawn on its way from the last place to the present one.
  Vector2 PlaceInDrawing() const;

 private:
  friend struct PhysicsState;
  void RememberWay();
  Vector2 _lastAt;
  Vector2 _way;  // of the last step, whoever moved it
};

// The corners of a convex shape, one for a circle, and how far it reaches around them.
struct ColliderShape {
  static constexpr int MostCorners = 8;
  std::array<Vector2, MostCorners> corners;
  int count = 0;
  float radius = 0;
};

// A shape that can be hit, found and overlapped. Its layer is that of its scene object.
class Collider : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;

  // Hears of whatever enters and leaves it: all components on its object are told, through OnTriggerEnter and
  // OnTriggerExit. Colliders that belong to one body do not hear of each other.
  bool isTrigger = false;
  LayerMask hears = 0;  // only of colliders on these layers

  // In the world, as the objects stand now; also of a collider that is switched off or in a template.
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
  void OnLoaded() override;  // throws for corners that do not go around a convex shape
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

  // Moves the bodies, then tells triggers who left and who came. What a body passes on its way is met too, however fast
  // it is. Those who are told may switch off, move and remove whatever they like.
  enum class Contacts { Told, Untold };
  void Step(float deltaTime, Contacts contacts = Contacts::Told);

  // Every query sees the objects as they stand at the moment of the call, triggers included, and replaces what was in
  // the list. A collider is found when any part of it lies in the area.
  void FindInCircle(Vector2 centre, float radius, LayerMask mask, std::vector<Collider*>& found);
  void FindInBox(const Bounds& box, LayerMask mask, std::vector<Collider*>& found);
  void FindAt(Vector2 point, LayerMask mask, std::vector<Collider*>& found);
  // Nearest first, at most `most`. The length may be infinite. Whatever contains the start is hit there.
  void CastRay(Vector2 from, Vector2 direction, float length, LayerMask mask, std::vector<RayHit>& hits, int most = 25);

  void Add(Rigidbody& body);
  void Remove(Rigidbody& body);
  void Add(Collider& collider);
  void Remove(Collider& collider);

 private:
  std::unique_ptr<struct PhysicsState> _state;
};

}  // namespace warfleet
