// Scenes with cosmetic effects: drones, the radio, a gun's flap, splashes, smoke and explosions.
#include "battle/combat/effects.h"
#include "battle/combat/projectile_stats.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/target_chain.h"
#include "battle/hulls/visible_drones.h"
#include "core/observable.h"
#include "engine/base/random.h"
#include "engine/drawing/animation.h"
#include "engine/sound/audio.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Shows builder drones around one point, and plays their hum.
class DronesTestGod final : public NavigationTestGod {
 public:
  void AddFields(Fields& fields) override {
    NavigationTestGod::AddFields(fields);
    fields.Add("parentObject", parentObject);
    fields.Add("dronesShown", dronesShown).Within(0, 1000);
    fields.Add("spawnRadiusInM", spawnRadiusInM).Within(0, 100);
  }

 protected:
  void Setup(Helper& helper) override {
    // The base class prepares the navigation first; the drones are then added to a scene that can
    // already be viewed.
    NavigationTestGod::Setup(helper);
    // Each drone gets its own random place around the parent object. With dronesShown at 0 there
    // are no drones, but the hum still plays.
    for (int i = 0; i < dronesShown; ++i) {
      helper.FactoryProvider().PoolProviders().DronePool().GetItem(
          {RandomisePosition(parentObject->WorldPosition()), Faction::Blues});
    }
    // Made in the scene and not as a local variable, because the sound keeps depending on it after
    // Setup has returned.
    auto& hasActiveDrones = GetScene().Make<ObservableValue<bool>>();
    // Has to come before SetValue, or the sound would miss the change that starts it.
    First<DroneSoundFeedbackInitialiser>().Initialise(hasActiveDrones);
    hasActiveDrones.SetValue(true);  // the hum begins when this changes
  }

 private:
  // Draws both offsets independently, so the drones fill a square and not a circle. With a radius
  // of 0.5, a drone in the corner is about 0.71 from the centre.
  Vector2 RandomisePosition(Vector2 position) const {
    const auto randomOffset = [this] { return Random::Shared().Uniform(-spawnRadiusInM, spawnRadiusInM); };
    const float x = randomOffset();
    return position + Vector2{x, randomOffset()};
  }

  SceneObject* parentObject = nullptr;
  int dronesShown = 10;
  float spawnRadiusInM = 0.5f;
};

// Plays clips one after another like the ship's radio, regardless of what happens in the scene.
class RadioCheck final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("clips", clips);
    fields.Add("start", start).Within(0, 1000);
    // The lower limit keeps the clips from following each other in every frame.
    fields.Add("every", every).Within(0.1, 1000);
  }

 protected:
  // Uses start as a countdown to the next clip and plays at most one clip per frame. When the last
  // clip has been played, or if there are none, it does nothing more.
  void ShowFrame(float deltaTime) override {
    start -= deltaTime;
    if (start > 0 || _next == clips.size()) return;
    // Adds the interval instead of setting it, so a late frame doesn't delay the clips after it.
    // If the countdown stands at -0.02, the next one begins at 3.98 and not at 4.
    start += every;
    // All clips share one source, so a new clip takes the place of the previous one.
    auto& source = GameObject().Get<AudioSource>();
    source.clip = clips::Find(clips[_next++]);
    source.Play();
  }

 private:
  std::vector<std::string> clips;
  // Seconds until the first clip, and between the starts of two clips.
  float start = 0, every = 4;
  // Index of the clip to play next. It stops at the number of clips and never returns to 0.
  size_t _next = 0;
};

// Buttons open and close the flap over a hot laser.
class LascannonFlapAnimationTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("flapAnimator", flapAnimator);
    fields.Operation("OpenFlap", [this] { flapAnimator->Play("OpenedFlap"); });
    fields.Operation("CloseFlap", [this] { flapAnimator->Play("ClosedFlap"); });
  }

 private:
  Animator* flapAnimator = nullptr;
};

// Drops several shells into the sea, and an aircraft that is destroyed as soon as it is built.
class SeaSplashTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    CrashAircraft(helper);
    DropShells(helper);
  }

 private:
  void CrashAircraft(const Helper& helper) {
    auto& aircraft = First<TestAircraftController>();
    // Attached before the construction starts, so the completion can't be missed. Damage equal to
    // the full health destroys the aircraft at once, and it falls into the sea.
    Listen(aircraft.CompletedBuildable(), [&aircraft] { aircraft.TakeDamage(aircraft.MaxHealth(), nullptr); });
    helper.Start(aircraft, Faction::Blues);
  }

  void DropShells(Helper& helper) {
    // All shells share these stats. They are made in the scene because the shells still use them
    // in flight, after this function has ended.
    auto& stats = GetScene().Make<ProjectileStats>();
    // The shells start without velocity, so gravity alone moves them, and they drop straight down
    // from where the scene places them.
    stats.gravityScale = 1;
    for (ProjectileController* projectile : All<ProjectileController>()) {
      projectile->StaticInitialise(helper.CommonStrings());
      projectile->Initialise(helper.FactoryProvider());
      // Both initialisation steps must come before this. The filter is made with a negative match
      // result, so the shells accept no target on their way to the water.
      projectile->Activate({
          .Position = projectile->GameObject().WorldPosition(),
          .InitialVelocityInMPerS = {},
          .ProjectileStats = &stats,
          .TargetFilter = &helper.FactoryProvider().Targets().CreateDummyTargetFilter(/*isMatchResult=*/false),
          .Parent = &GetScene().Make<NonMonoBehaviourTarget>(),
          .ImpactSound = nullptr,
      });
    }
  }
};

// Damages all aircraft equally; buttons choose how much.
class AircraftSmokeIntensityTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("startingHealthProportion", startingHealthProportion).Within(0, 1);
    fields.Operation("KillPlanes", [this] { SetPlaneHealthProportion(0); });
    fields.Operation("WeakSmoke", [this] { SetPlaneHealthProportion(0.9f); });
    fields.Operation("NormalSmoke", [this] { SetPlaneHealthProportion(0.5f); });
    fields.Operation("StrongSmoke", [this] { SetPlaneHealthProportion(0.1f); });
  }

 protected:
  void Setup(Helper& helper) override {
    // Filled completely before StartAll, since the handlers below compare their count with the
    // size of this list.
    _aircraft = All<TestAircraftController>();
    for (TestAircraftController* aircraft : _aircraft) {
      Listen(aircraft->CompletedBuildable(), [this] {
        // Waits for the last aircraft, so that all of them begin to smoke together. With three
        // aircraft, the first two completions only count, and the third sets the health. The test
        // for equality lets this happen once.
        if (++_numOfCompletedAircraft == _aircraft.size()) SetPlaneHealthProportion(startingHealthProportion);
      });
    }
    StartAll(helper);
  }

 private:
  // Sets the same share of full health on all aircraft that still exist. Destroyed ones are left
  // out, so the smoke buttons can't bring them back after KillPlanes.
  void SetPlaneHealthProportion(float proportion) {
    for (TestAircraftController* aircraft : _aircraft) {
      if (!aircraft->IsDestroyed()) aircraft->SetHealth(proportion);
    }
  }

  // The same value as the StrongSmoke button, so the scene opens with the heaviest smoke.
  float startingHealthProportion = 0.1f;
  std::vector<TestAircraftController*> _aircraft;
  size_t _numOfCompletedAircraft = 0;
};

// Shows the smoke of a ship, an aircraft and a building side by side; buttons choose its strength.
class SmokeStatsTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Operation("WeakSmoke", [this] { Show(SmokeStrength::Weak); });
    fields.Operation("NormalSmoke", [this] { Show(SmokeStrength::Normal); });
    fields.Operation("StrongSmoke", [this] { Show(SmokeStrength::Strong); });
  }
  void OnStart() override { Show(SmokeStrength::Normal); }

 private:
  // Searches the scene again on each press, and includes smoke on inactive objects.
  void Show(SmokeStrength strength) {
    for (SmokeInitialiser* smoke : FindAll<SmokeInitialiser>(GetScene())) smoke->SetSmokeStrength(strength);
  }
};

// Cycles one smoke through all strengths, for three seconds each.
class SmokeVariationTestGod final : public Component {
 public:
  void OnStart() override { ChangeSmokeStrength(); }

 private:
  // Sets one strength, then schedules itself for the next. The scene starts with no smoke, turns
  // weak after 3 seconds, normal after 6 and strong after 9, and starts over at 12.
  void ChangeSmokeStrength() {
    constexpr float interval = 3;
    static constexpr std::pair<SmokeStrength, const char*> strengths[] = {{SmokeStrength::None, "None"},
                                                                          {SmokeStrength::Weak, "Weak"},
                                                                          {SmokeStrength::Normal, "Normal"},
                                                                          {SmokeStrength::Strong, "Strong"}};
    const auto& [strength, name] = strengths[_next];
    // Moves on before the next call is scheduled. After the last entry, index 3, the remainder
    // brings it back to 0.
    _next = (_next + 1) % std::size(strengths);
    // Changes only the first smoke in the scene, and throws if there is none.
    FindFirst<SmokeInitialiser>(GetScene()).SetSmokeStrength(strength);
    log::Message(std::string("Set smoke strength to: ") + name);
    GetScene().Defer(*this, interval, [this] { ChangeSmokeStrength(); });
  }
  size_t _next = 0;
};

// Restarts each explosion of the scene when it has ended.
class RepeatedExplosions final : public Component {
 public:
  void AddFields(Fields& fields) override { fields.Add("pauseInS", pauseInS).Within(0, 60); }
  void OnStart() override {
    for (ExplosionController* explosion : FindAll<ExplosionController>(GetScene())) {
      explosion->Initialise();
      // Attached before the first Activate, so the first ending already leads to a restart. The
      // restart goes through Defer even without a pause, instead of activating the explosion from
      // inside its own event. From then on, each ending schedules the next start.
      Listen(explosion->Deactivated(),
             [this, explosion] { GetScene().Defer(*this, pauseInS, [explosion] { Activate(*explosion); }); });
      Activate(*explosion);
    }
  }

 private:
  // Reads the position at each start, so an explosion whose object has moved restarts at the new
  // place.
  static void Activate(ExplosionController& explosion) { explosion.Activate(explosion.GameObject().WorldPosition()); }
  float pauseInS = 0;
};

// A new scene class in this file must also be added to this list.
const RegisterComponents<DronesTestGod, RadioCheck, LascannonFlapAnimationTestGod, SeaSplashTestGod,
                         AircraftSmokeIntensityTestGod, SmokeStatsTestGod, SmokeVariationTestGod, RepeatedExplosions>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
