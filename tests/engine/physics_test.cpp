/*
 * Builds small worlds by hand, steps their physics and compares what was heard, moved or found.
 * Trigger tests read the text that a Guard collects, where "+name" is an entry and "-name" an
 * exit, so one comparison covers both the pairs and their order. Most tests call Physics::Step
 * through RunSteps to get an exact number of steps; where the timing of frames matters, Scene::Run
 * is used instead. Queries and rays are asked without stepping first, so they must answer from the
 * present state of the objects.
 */
#include "engine/objects/physics.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet {
namespace {

// Records which colliders enter and leave its trigger, and calls `onEnter`.
class Guard final : public Component {
 public:
  // Grows until a test clears it, so a later expectation repeats the whole history before it.
  std::string heard;
  std::function<void(Collider&)> onEnter;

 protected:
  // The entry is noted before `onEnter` runs, so it stays on record even if the handler removes
  // objects.
  void OnTriggerEnter(Collider& other) override {
    heard += "+" + other.GameObject().name;
    if (onEnter) onEnter(other);
  }
  void OnTriggerExit(Collider& other) override { heard += "-" + other.GameObject().name; }
};
// Checked at compile time: if an override were no longer detected, the build would stop, instead
// of `heard` silently staying empty.
static_assert(detail::CallbacksOf<Guard>() == CallsOnTrigger);
static_assert(detail::CallbacksOf<Rigidbody>() == CallsBeforeDraw);

class PhysicsTest : public testing::Test {
 protected:
  // Fifty of these steps make one second, on which the expected distances after RunSteps(50) rest.
  static constexpr float Step = 0.02f;

  // Adds a root object with one collider of default size. A default box is one unit wide and high:
  // at {2, 0} it spans {1.5, -0.5} to {2.5, 0.5}.
  template <class Shape = BoxCollider>
  Shape& Put(const char* name, Vector2 at, bool isTrigger = false) {
    SceneObject& object = scene.AddObject(name);
    object.at = at;
    Shape& collider = object.Add<Shape>();
    collider.isTrigger = isTrigger;
    return collider;
  }
  Guard& PutGuard(const char* name, Vector2 at) { return Put(name, at, true).GameObject().template Add<Guard>(); }
  // The component only leads to its object, so a collider or a Guard will do. Gravity is turned
  // off so that a dynamic body also keeps to its given velocity.
  static Rigidbody& Drive(Component& component, Rigidbody::Kind kind, Vector2 velocity = {}) {
    Rigidbody& body = component.GameObject().Add<Rigidbody>();
    body.kind = kind;
    body.velocity = velocity;
    body.gravityScale = 0;
    return body;
  }
  // Steps the physics alone, without frames or the scene's clock, so rounding of frame times can't
  // add or lose a step.
  void RunSteps(int count, float length = Step) {
    for (; count > 0; --count) scene.GetPhysics().Step(length);
  }
  // Joins the names without a separator, in the order of the result, so tests use names of one
  // letter.
  std::string Names(const std::vector<Collider*>& colliders) {
    std::string names;
    for (const Collider* collider : colliders) names += collider->GameObject().name;
    return names;
  }

  // Must be declared before `physics`, whose initializer uses it.
  Scene scene{"Test"};
  Physics& physics = scene.GetPhysics();
  std::vector<Collider*> found;
};

// At 60 units a second, a frame of 1/60 s should show 1 unit of movement, but a step of 0.02 s
// moves 1.2. The 12 frames last 0.2 s and hold only about 10 steps, so without interpolation some
// frames would show no movement.
TEST_F(PhysicsTest, BodiesAreDrawnMovingEvenlyThoughStepsAreFewerThanFrames) {
  const Rigidbody& body = Drive(Put("Plane", {}), Rigidbody::Kind::Kinematic, {60, 0});
  scene.Run(1);
  for (int frame = 0; frame < 12; ++frame) {
    const float before = body.DrawnPosition().x;
    scene.Run(1 / 60.0);
    EXPECT_NEAR(before + 1, body.DrawnPosition().x, 0.01f);
  }
  body.GameObject().at = {500, 0};  // teleported: this movement must not be interpolated
  scene.Run(0.04);
  // The plane was near x = 72 before, so a position drawn on the way from there to 500 would fail
  // this.
  EXPECT_GT(body.DrawnPosition().x, 499);
}

// All the boxes lie on one spot, and nothing moves between the steps. Only the changed mask can
// therefore cause the second step's exit and entry.
TEST_F(PhysicsTest, TriggersHearOnlyOfTheLayersThatTheyNeed) {
  constexpr int ships = 17, aircraft = 18;
  Guard& all = PutGuard("All", {});
  Guard& seaGuard = PutGuard("Sea", {});
  seaGuard.GameObject().Get<Collider>().reportedLayers = MaskOf(ships);
  Put("Ship", {}).GameObject().layer = ships;
  Put("Plane", {}).GameObject().layer = aircraft;
  Put("Buoy", {});
  RunSteps(1);
  // A trigger also hears of other triggers: "Sea" is reported here, while "All" is missing below
  // because its layer isn't in Sea's mask.
  EXPECT_EQ("+Sea+Ship+Plane+Buoy", all.heard);
  EXPECT_EQ("+Ship", seaGuard.heard);
  seaGuard.GameObject().Get<Collider>().reportedLayers = MaskOf(aircraft);
  RunSteps(1);
  // The collider that is no longer wanted leaves before the newly wanted one enters.
  EXPECT_EQ("+Ship-Ship+Plane", seaGuard.heard);
}

// Four choices for the trigger (no body or one of three kinds), four for the other object and two
// for its collider make 32 cases. All must give one entry and one exit.
TEST_F(PhysicsTest, EveryPairOfKindsIsReported) {
  using Kind = Rigidbody::Kind;
  for (const std::optional<Kind> ofTrigger :
       {std::optional<Kind>{}, {Kind::Static}, {Kind::Kinematic}, {Kind::Dynamic}}) {
    for (const std::optional<Kind> ofOther :
         {std::optional<Kind>{}, {Kind::Static}, {Kind::Kinematic}, {Kind::Dynamic}}) {
      for (const bool otherIsTrigger : {false, true}) {
        // A scene for each case keeps colliders of earlier cases from being heard.
        Scene own("Pair");
        const auto put = [&](const char* name, Vector2 at, bool isTrigger, std::optional<Kind> kind) -> SceneObject& {
          SceneObject& object = own.AddObject(name);
          object.at = at;
          object.Add<BoxCollider>().isTrigger = isTrigger;
          if (kind) Drive(*object.Find<Collider>(), *kind);
          return object;
        };
        Guard& guard = put("T", {}, true, ofTrigger).Add<Guard>();
        // Five units apart, the two unit boxes don't touch in the first step; at 0.5 they overlap
        // by half.
        SceneObject& other = put("o", {5, 0}, otherIsTrigger, ofOther);
        Guard& otherGuard = other.Add<Guard>();
        own.GetPhysics().Step(Step);
        other.at.x = 0.5f;  // moved without a velocity
        own.GetPhysics().Step(Step);
        // A second step with the same overlap, which must not report another entry.
        own.GetPhysics().Step(Step);
        other.at.x = 5;
        own.GetPhysics().Step(Step);
        EXPECT_EQ("+o-o", guard.heard);
        // A collider that isn't a trigger hears nothing, although its object has a Guard too.
        EXPECT_EQ(otherIsTrigger ? "+T-T" : "", otherGuard.heard);
      }
    }
  }
}

TEST_F(PhysicsTest, SwitchingOffAndOnIsAnExitAndAnEntry) {
  Guard& guard = PutGuard("T", {});
  BoxCollider& ship = Put("s", {0.5f, 0});
  RunSteps(2);
  EXPECT_EQ("+s", guard.heard);
  // Off and on again between two steps: the boxes overlap in the steps before and after, yet the
  // guard must hear an exit and a new entry.
  ship.SetEnabled(false);
  ship.SetEnabled(true);
  RunSteps(2);
  EXPECT_EQ("+s-s+s", guard.heard);
  ship.GameObject().SetActive(false);
  RunSteps(2);
  EXPECT_EQ("+s-s+s-s", guard.heard);
  ship.GameObject().SetActive(true);
  RunSteps(1);
  ship.GameObject().Remove();
  // OnTriggerExit reads the other object's name, so the exit of a removed collider has to be
  // reported while its object still exists.
  scene.ClearRemoved();
  RunSteps(2);
  EXPECT_EQ("+s-s+s-s+s-s", guard.heard);

  // A disabled trigger forgets the colliders inside it.
  Put("b", {0, 0.5f});
  RunSteps(1);
  guard.heard.clear();
  guard.GameObject().Find<Collider>()->SetEnabled(false);
  RunSteps(2);
  EXPECT_EQ("-b", guard.heard);
  guard.GameObject().Find<Collider>()->SetEnabled(true);
  RunSteps(2);
  EXPECT_EQ("-b+b", guard.heard);
}

// In a step of 0.02 s the shell moves 2 units, from 20 to 22, and the wall spans only 20.25 to
// 20.35. No step ends inside the wall, so the path between the steps must be searched. At time
// scale 4 a step covers 8 units, from 16 to 24.
TEST_F(PhysicsTest, NothingIsTooFastToBeMet) {
  for (const float timeScale : {1.0f, 4.0f}) {
    SCOPED_TRACE(timeScale);
    BoxCollider& wall = Put("w", {20.3f, 0});
    wall.size = {0.1f, 4};
    CircleCollider& shell = Put<CircleCollider>("shell", {0, 0}, true);
    shell.radius = 0.05f;
    Guard& guard = shell.GameObject().Add<Guard>();
    Drive(shell, Rigidbody::Kind::Kinematic, {100, 0});
    // Flies past over the wall: its lower edge is at 2.15 and the wall's top at 2, so a search
    // with too generous a margin would report it.
    CircleCollider& above = Put<CircleCollider>("above", {0, 2.2f}, true);
    above.radius = 0.05f;
    Guard& aboveGuard = above.GameObject().Add<Guard>();
    Drive(above, Rigidbody::Kind::Kinematic, {100, 0});
    RunSteps(20, Step * timeScale);
    EXPECT_EQ("+w-w", guard.heard);
    EXPECT_EQ("", aboveGuard.heard);

    // A teleported body doesn't touch what lies between its old and its new place.
    guard.heard.clear();
    // The shell has come to 40 or 160, beyond the wall at 20.3, so the way back to 0 leads across
    // the wall.
    shell.GameObject().at = {0, 0};
    shell.GameObject().Find<Rigidbody>()->velocity = {};
    RunSteps(2, Step * timeScale);
    EXPECT_EQ("", guard.heard);
    // Iterates over a copy, as removing roots may change the scene's own list. Without this
    // clearing, the second round's shell would also meet the first round's wall.
    for (SceneObject* root : std::vector(scene.Roots())) root->Remove();
  }
}

// Each moves 6 units a step, so their places go from -10 and 10 to -4 and 4, then to 2 and -2.
// They pass each other within the second step and don't overlap at the end of any, so the search
// must take both movements into account.
TEST_F(PhysicsTest, TwoFastBodiesMeetInTheMiddle) {
  Guard& left = PutGuard("l", {-10, 0});
  Guard& right = PutGuard("r", {10, 0});
  Drive(left, Rigidbody::Kind::Dynamic, {300, 0});
  Drive(right, Rigidbody::Kind::Dynamic, {-300, 0});
  RunSteps(5);
  EXPECT_EQ("+r-r", left.heard);
  EXPECT_EQ("+l-l", right.heard);
}

// The handler changes nearly all that the running step may still be looking at: it switches off a
// collider, moves the trigger, adds 200 colliders and removes another guard.
TEST_F(PhysicsTest, TriggerCallbacksMayChangeTheScene) {
  Guard& first = PutGuard("1", {});
  Guard& second = PutGuard("2", {0.2f, 0});
  BoxCollider& shell = Put("s", {0.1f, 0});
  int made = 0;
  first.onEnter = [&](Collider& other) {
    // The first entry is that of the second guard's collider, which must not set off the changes.
    if (&other != &shell) return;
    shell.SetEnabled(false);  // before the second guard could meet it
    first.GameObject().Find<Collider>()->GameObject().at = {50, 0};
    // They lie at the trigger's new place, so the next step, and not this one, reports them.
    for (; made < 200; ++made) Put("n", {50.0f, 0});  // enough to make the list of colliders grow
    second.GameObject().Remove();
  };
  RunSteps(1);
  EXPECT_EQ("+2+s", first.heard);
  // The second guard overlapped both the first and the shell, but was removed before its own pairs
  // were reported.
  EXPECT_EQ("", second.heard);
  first.heard.clear();
  first.onEnter = nullptr;
  RunSteps(1);
  // "-2" and "-s" take 4 characters and 200 times "+n" takes 400, so 404 in all.
  EXPECT_EQ(200u * 2 + 4, first.heard.size());
  EXPECT_EQ("-2-s+n", first.heard.substr(0, 6));
}

// One body is taken through both kinds without being created anew, with one second of steps for
// each stage.
TEST_F(PhysicsTest, BodiesFallTurnAndChangeTheirKind) {
  SceneObject& object = scene.AddObject("Bomb");
  Rigidbody& body = object.Add<Rigidbody>();
  body.velocity = {3, 5};
  body.spin = 90;
  RunSteps(50);
  EXPECT_NEAR(3, object.at.x, 1e-3f);
  // The exact parabola after one second. Adding gravity to the velocity first and then moving by
  // the new velocity would end lower by Gravity / 100.
  EXPECT_NEAR(5 - Gravity / 2, object.at.y, 1e-3f);
  EXPECT_NEAR(90, object.turn, 1e-2f);
  body.kind = Rigidbody::Kind::Kinematic;
  body.velocity = {};
  body.spin = 0;
  object.at = {1, 1};
  RunSteps(50);
  // Gravity is still switched on for this body, but must not pull it while it is kinematic.
  EXPECT_EQ((Vector2{1, 1}), object.at);
  body.kind = Rigidbody::Kind::Dynamic;
  body.mass = 2;
  body.gravityScale = 0;
  // An impulse of 4 on a mass of 2 gives a speed of 2, so one second leads from x = 1 to x = 3.
  body.AddImpulse({4, 0});
  RunSteps(50);
  EXPECT_NEAR(3, object.at.x, 1e-3f);
}

// The velocity counts in world axes, so the parent's mirroring must not turn the plane round, nor
// its turn of 10 degrees tilt the path.
TEST_F(PhysicsTest, SpeedIsThatOfTheWorldAlsoBelowAMirroredParent) {
  SceneObject& cruiser = scene.AddObject("Cruiser");
  cruiser.at = {35, 0};
  cruiser.mirrored = true;
  cruiser.turn = 10;
  SceneObject& plane = cruiser.AddChild("Plane");
  plane.at = {5, 5};
  BoxCollider& collider = plane.Add<BoxCollider>();
  collider.offset = {2, 0};
  const Vector2 start = plane.WorldPosition();
  Drive(collider, Rigidbody::Kind::Kinematic, {10, 0});
  RunSteps(50);
  EXPECT_NEAR(start.x + 10, plane.WorldPosition().x, 1e-3f);
  EXPECT_NEAR(start.y, plane.WorldPosition().y, 1e-3f);
  // Unlike the velocity, the offset follows the parent: mirrored and turned, 2 units become about
  // 1.97 to the left.
  EXPECT_LT(collider.WorldBounds().Centre().x, plane.WorldPosition().x - 1.9f);
}

// A velocity that isn't a number is set to zero and logged with the object's name, and the body
// keeps its place.
TEST_F(PhysicsTest, WhatIsNotANumberReachesNoBody) {
  log::Recorder recorder;
  BoxCollider& shell = Put("Shell", {1, 1});
  Rigidbody& body = Drive(shell, Rigidbody::Kind::Dynamic, {std::nanf(""), 0});
  Guard& guard = PutGuard("T", {1, 1});
  RunSteps(2);
  EXPECT_EQ((Vector2{1, 1}), shell.GameObject().at);
  EXPECT_EQ(Vector2{}, body.velocity);
  EXPECT_TRUE(recorder.Has("Shell"));
  // Written straight into the object, past the body's velocity. The guard must hear neither an
  // exit nor a second entry from it.
  shell.GameObject().at.x = std::nanf("");
  RunSteps(2);
  EXPECT_EQ("+Shell", guard.heard);
}

// No step runs here, so the new place, radius and layer must count at once. A mask of 0 means
// every layer.
TEST_F(PhysicsTest, QueriesSeeObjectsAsTheyStand) {
  BoxCollider& box = Put("b", {10, 0});
  CircleCollider& circle = Put<CircleCollider>("c", {0, 0}, true);
  circle.GameObject().layer = 15;
  box.GameObject().at = {2, 0};
  circle.radius = 3;
  // The box's top edge is 0.5 below this point, so a radius of 0.6 reaches it and one of 0.4
  // doesn't. The point is inside the circle either way.
  physics.FindInCircle({2, 1}, 0.6f, 0, found);
  EXPECT_EQ("bc", Names(found));
  physics.FindInCircle({2, 1}, 0.4f, 0, found);
  EXPECT_EQ("c", Names(found));
  physics.FindInBox({{2.4f, -5}, {9, 5}}, 0, found);
  EXPECT_EQ("bc", Names(found));
  physics.FindInBox({{2.4f, -5}, {9, 5}}, MaskOf(15), found);
  EXPECT_EQ("c", Names(found));
  physics.FindInBox({{2.4f, 2.4f}, {9, 9}}, 0, found);  // inside the circle's bounding box, but outside the circle
  EXPECT_EQ("", Names(found));
  box.GameObject().SetActive(false);
  physics.FindAt({2, 0}, 0, found);
  EXPECT_EQ("c", Names(found));
  // Queries skip a collider of an inactive object, but its own bounds and Contains still answer.
  EXPECT_EQ((Bounds{{1.5f, -0.5f}, {2.5f, 0.5f}}), box.WorldBounds());
  EXPECT_TRUE(box.Contains({2.4f, 0.4f}));
  EXPECT_FALSE(box.Contains({2.6f, 0.4f}));
}

// The boxes are added from the farthest to the nearest, so the order of the hits can't come from
// the order of creation.
TEST_F(PhysicsTest, RaysReportTheNearestColliderFirst) {
  for (int i = 30; i > 0; --i) Put("s", {i * 3.0f, 0}).GameObject().layer = i % 2;
  Put("m", {1, 0}).GameObject().mirrored = true;
  Put<CircleCollider>("above", {5, 0.6f});
  std::vector<RayHit> hits;
  constexpr float unlimited = std::numeric_limits<float>::infinity();
  physics.CastRay({1, 0}, {2, 0}, unlimited, 0, hits);
  // The ray meets 31 boxes, but a result holds at most 25, and those must be the nearest.
  ASSERT_EQ(25u, hits.size());
  EXPECT_EQ("m", hits[0].collider->GameObject().name);
  // The ray starts inside this box, which counts as a hit at distance 0.
  EXPECT_EQ(0, hits[0].distance);
  EXPECT_NEAR(2.5f, hits[1].point.x, 1e-5f);
  EXPECT_NEAR(5.5f, hits[2].point.x, 1e-5f);
  // Passes 0.6 beside the centre of the circle, whose radius is 0.5, and between two boxes. At 4.7
  // the ray passes 0.3 beside the centre and meets the circle at 0.6 - 0.4 = 0.2.
  physics.CastRay({4.4f, 0}, {0, 1}, unlimited, 0, hits);
  EXPECT_TRUE(hits.empty());
  physics.CastRay({4.7f, 0}, {0, 1}, unlimited, 0, hits);
  ASSERT_EQ(1u, hits.size());
  EXPECT_NEAR(0.2f, hits[0].distance, 1e-4f);
  // The ray ends at 86, so it reaches the boxes at 90 and 87, but the latter is on layer 1.
  // MaskOf(0) selects layer 0 alone, unlike a plain 0.
  physics.CastRay({100, 0}, {-1, 0}, 14, MaskOf(0), hits);
  ASSERT_EQ(1u, hits.size());
  EXPECT_NEAR(90.5f, hits[0].point.x, 1e-4f);
}

// The detector has no body of its own and so belongs to its parent's. The ship's collider lies
// within its range of 20, but only "e" may be reported.
TEST_F(PhysicsTest, ATriggerDoesNotHearOfItsOwnBody) {
  SceneObject& ship = scene.AddObject("Ship");
  ship.Add<Rigidbody>().gravityScale = 0;
  ship.Add<BoxCollider>();
  SceneObject& detector = ship.AddChild("Detector");
  Guard& guard = detector.Add<Guard>();
  CircleCollider& range = detector.Add<CircleCollider>();
  range.isTrigger = true;
  range.radius = 20;
  Put("e", {15, 0});
  RunSteps(2);
  EXPECT_EQ("+e", guard.heard);
}

// A rectangle is accepted in either direction of its corners. Refused are an outline with a dent
// at {1, 1}, one whose sides cross at {2, 1}, and one of only two corners.
TEST_F(PhysicsTest, PolygonsGoAroundOnceAndOutwards) {
  PolygonCollider& polygon = Put<PolygonCollider>("p", {});
  polygon.corners = {{0, 0}, {4, 0}, {4, 2}, {0, 2}};
  EXPECT_NO_THROW(polygon.OnLoaded());
  polygon.corners = {{0, 0}, {0, 2}, {4, 2}, {4, 0}};
  EXPECT_NO_THROW(polygon.OnLoaded());
  polygon.corners = {{0, 0}, {4, 0}, {1, 1}, {0, 4}};
  EXPECT_THROW(polygon.OnLoaded(), std::runtime_error);
  polygon.corners = {{0, 0}, {4, 2}, {4, 0}, {0, 2}};
  EXPECT_THROW(polygon.OnLoaded(), std::runtime_error);
  polygon.corners = {{0, 0}, {4, 0}};
  EXPECT_THROW(polygon.OnLoaded(), std::runtime_error);
}

}  // namespace
}  // namespace warfleet
