/*
 * Measures a physics step and a circle query in the same crowded world of 200 buildings, 80
 * circular ranges and 400 moving bodies. The world is built from a fixed seed before the timing
 * starts. The step benchmark turns bodies around at the borders before each step, so the crowd
 * stays dense however long it runs, while the query benchmark leaves all bodies where they were
 * placed.
 */
#include <benchmark/benchmark.h>

#include "engine/base/random.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet {
namespace {

class Counter final : public Component {
 public:
  void OnTriggerEnter(Collider&) override { ++entered; }
  int entered = 0;
};

// A crowded battle with moving shells and ships, stationary buildings, and the ranges of turrets.
struct Battle {
  Scene scene{"Bench"};
  std::vector<Rigidbody*> moving;

  Battle() {
    Random random(7);
    const auto place = [&] { return Vector2{random.Uniform(-50, 50), random.Uniform(0, 30)}; };
    SceneObject* const cruisers[] = {&scene.AddObject("Player"), &scene.AddObject("Opponent")};
    for (int i = 0; i < 200; ++i) {
      SceneObject& building = cruisers[i % 2]->AddChild("Building");
      building.at = place();
      building.Add<BoxCollider>().size = {2, 2};
      // Only the first 80 buildings get a range, 40 for each cruiser.
      if (i >= 80) continue;
      SceneObject& detector = building.AddChild("Detector");
      CircleCollider& range = detector.Add<CircleCollider>();
      range.isTrigger = true;
      range.radius = 15;
      detector.Add<Counter>();
    }
    for (int i = 0; i < 400; ++i) {
      SceneObject& object = scene.AddObject("Moving");
      object.at = place();
      object.turn = random.Uniform(0, 360);
      BoxCollider& collider = object.Add<BoxCollider>();
      // One in four bodies is a ship of 3 by 1 with a speed of 2. The other 300 are small triggers
      // with a speed of 20.
      collider.size = i % 4 ? Vector2{0.4f, 0.1f} : Vector2{3, 1};
      if (i % 4) {
        collider.isTrigger = true;
        object.Add<Counter>();
      }
      Rigidbody& body = object.Add<Rigidbody>();
      body.kind = Rigidbody::Kind::Kinematic;
      body.velocity = UnitVector(object.turn) * (i % 4 ? 20 : 2);
      moving.push_back(&body);
    }
  }
  void KeepInside() {
    for (Rigidbody* body : moving) {
      const Vector2 at = body->GameObject().at;
      // Points the velocity inwards instead of flipping it: at x = 50.4, a velocity of 12 becomes
      // -12 and stays so in the next step, even if the body is still outside.
      if (std::abs(at.x) > 50) body->velocity.x = std::copysign(body->velocity.x, -at.x);
      // The heights from 0 to 30 are 15 to either side of 15.
      if (std::abs(at.y - 15) > 15) body->velocity.y = std::copysign(body->velocity.y, 15 - at.y);
    }
  }
};

void PhysicsStep(benchmark::State& state) {
  Battle battle;
  for (auto _ : state) {
    battle.KeepInside();
    battle.scene.GetPhysics().Step(0.02f);
  }
}
BENCHMARK(PhysicsStep)->Unit(benchmark::kMicrosecond);

void PhysicsQuery(benchmark::State& state) {
  Battle battle;
  std::vector<Collider*> found;
  for (auto _ : state) battle.scene.GetPhysics().FindInCircle({0, 10}, 3, 0, found);
}
BENCHMARK(PhysicsQuery)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace warfleet
