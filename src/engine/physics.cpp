/*
 * Registers the body and collider components and lists the fields of each. Bodies and colliders
 * share one pattern: when switched on they pass themselves to the Physics of their scene with Add,
 * and when switched off they call Remove with the same reference. The calls must stay paired,
 * since Physics is handed the component itself and not a number or a name.
 */
#include "engine/physics.h"

#include "engine/fields.h"
#include "engine/scene.h"

namespace warfleet {

static const RegisterComponents<Rigidbody, BoxCollider, CircleCollider, PolygonCollider> registered;

// Defined before the constructor and destructor of Physics, because creating and deleting it need
// the complete type.
struct PhysicsState {
  std::vector<Rigidbody*> bodies;
  std::vector<Collider*> colliders;
};

void Rigidbody::AddFields(Fields& fields) {
  fields.Add("kind", kind).Main();
  fields.Add("velocity", velocity);
  fields.Add("spin", spin);
  fields.Add("gravityScale", gravityScale);
  // The range leaves out zero and negative masses.
  fields.Add("mass", mass).Within(0.001, 1000000);
}
void Rigidbody::OnSwitchedOn() { GetScene().GetPhysics().Add(*this); }
void Rigidbody::OnSwitchedOff() { GetScene().GetPhysics().Remove(*this); }

void Collider::AddFields(Fields& fields) { fields.Add("isTrigger", isTrigger); }
void Collider::OnSwitchedOn() { GetScene().GetPhysics().Add(*this); }
void Collider::OnSwitchedOff() { GetScene().GetPhysics().Remove(*this); }
bool Collider::Contains(Vector2) const { return false; }

void BoxCollider::AddFields(Fields& fields) {
  // The override hides the base version, so without this call isTrigger would be missing from the
  // fields.
  Collider::AddFields(fields);
  fields.Add("size", size).Main();
  fields.Add("offset", offset);
}
void CircleCollider::AddFields(Fields& fields) {
  Collider::AddFields(fields);
  fields.Add("radius", radius).Main();
  fields.Add("offset", offset);
}
void PolygonCollider::AddFields(Fields& fields) {
  Collider::AddFields(fields);
  fields.Add("corners", corners).Main();
}

Bounds BoxCollider::WorldBounds() const { return {}; }
void BoxCollider::Shape(std::vector<Vector2>&, float&) const {}
Bounds CircleCollider::WorldBounds() const { return {}; }
void CircleCollider::Shape(std::vector<Vector2>&, float&) const {}
Bounds PolygonCollider::WorldBounds() const { return {}; }
void PolygonCollider::Shape(std::vector<Vector2>&, float&) const {}
void Physics::Step(float) {}
void Physics::Add(Rigidbody&) {}
void Physics::Remove(Rigidbody&) {}
void Physics::Add(Collider&) {}
void Physics::Remove(Collider&) {}

Physics::Physics() : _state(std::make_unique<PhysicsState>()) {}
// Defaulted here and not in the class, where PhysicsState may still be incomplete.
Physics::~Physics() = default;

}  // namespace warfleet
