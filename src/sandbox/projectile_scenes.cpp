// Scenes with missiles, rockets, a nuke, beams and area damage. Each has its own targets.
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/beams.h"
#include "battle/combat/damage.h"
#include "battle/combat/finders.h"
#include "battle/combat/projectile_stats.h"
#include "battle/combat/spawners.h"
#include "battle/updaters.h"
#include "engine/files/audio_clip.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Launches test projectiles. Their stats are another component of the same object.
class ProjectileTestGod : public TestGodBase {
 public:
  // A derived class that adds fields of its own has to call this, as RocketSpawnerTestGod does;
  // otherwise impactSound would never be read from the scene and would stay null.
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("impactSound", impactSound);
  }

 protected:
  // Stands in for whoever fires. It gives the projectile a side to belong to, without a unit or
  // building in the scene. Each call makes a new one.
  ITarget& Parent(Faction faction) { return GetScene().Make<NonMonoBehaviourTarget>(faction); }
  // Makes a new filter with each call. The spawner tests therefore call it once, outside the
  // function that they repeat, instead of once per missile.
  ITargetFilter& Only(ITarget& target) { return GetScene().Make<ExactMatchTargetFilter>(&target); }

  // Launches a projectile from its own position. It hits only the target, and passes through everything else.
  void Launch(Helper& helper, ProjectileController& projectile, ITarget& target, Vector2 velocity) {
    // The shared strings and factories come first, then Activate with the data of this particular
    // launch. The target has to be initialised before this method is called, as the tests here do.
    projectile.StaticInitialise(helper.CommonStrings());
    projectile.Initialise(helper.FactoryProvider());
    // The stats come from the test's own object, so all projectiles that one test launches share
    // them. The parent and the enemy cruiser are both taken from the view of the Blues, so a
    // target should belong to the Reds.
    projectile.Activate({
        .Position = projectile.GameObject().WorldPosition(),
        .InitialVelocityInMPerS = velocity,
        .ProjectileStats = &GameObject().Get<IProjectileStats>(),
        .TargetFilter = &Only(target),
        .Parent = &Parent(Faction::Blues),
        .ImpactSound = impactSound,
        .Target = &target,
        .EnemyCruiser = &helper.ArgsOf(Faction::Blues).EnemyCruiser,
    });
  }

  // Prepares the scene's first spawner of the given type. The faction is that of the shooter: it
  // decides the parent, and through the arguments also which cruiser counts as the enemy. With a
  // burst size of 1, the rhythm of fire comes from the caller's Repeat.
  template <class TSpawner>
  TSpawner& SetUpSpawner(Helper& helper, Faction faction, std::string_view firingSound) {
    const BuildableInitialisationArgs& args = helper.ArgsOf(faction);
    auto& spawner = First<TSpawner>();
    spawner.Initialise({.Parent = Parent(faction),
                        .ProjectileStats = GameObject().Get<IProjectileStats>(),
                        .BurstSize = 1,
                        .FactoryProvider = args.FactoryProvider,
                        .EnemyCruiser = args.EnemyCruiser},
                       clips::Find(firingSound));
    return spawner;
  }

 private:
  // Stays null unless the scene sets it, and is handed on to Activate as it is.
  const AudioClip* impactSound = nullptr;
};

// Launches all missiles of the scene at one aircraft.
class MissileTestsGod final : public ProjectileTestGod {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<TestAircraftController>();
    helper.Start(target, Faction::Reds);
    // The velocity has equal parts to the right and upwards, so each missile starts diagonally at
    // about 7.1 m/s (the root of 25 + 25) and has to turn towards the aircraft from there.
    for (MissileController* missile : All<MissileController>()) Launch(helper, *missile, target, {5, 5});
  }
};

class MissileSpawnerTestGod final : public ProjectileTestGod {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<TestAircraftController>();
    helper.Start(target, Faction::Reds);
    auto& spawner = SetUpSpawner<MissileSpawner>(helper, Faction::Blues, "Firing/SAMFiring");
    constexpr float intervalInS = 0.5f;
    // The filter is made when this function is created, not when it runs, so all missiles share
    // one. At an interval of 0.5 s, that saves two new filters per second.
    Repeat(intervalInS, [&spawner, &target, &filter = Only(target)] {
      constexpr float angle = 45;
      spawner.SpawnMissile(angle, /*isSourceMirrored=*/false, target, filter);
    });
  }
};

class NukeMovementTestGod final : public ProjectileTestGod {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<AirFactory>();
    auto& nuke = First<NukeController>();
    constexpr float upwards = 90;
    helper.InitialiseBuilding(target, Faction::Reds);
    // No velocity is given here, because the nuke sets off with its own Launch call below, after
    // it has been turned.
    Launch(helper, nuke, target, {});
    // Turns the nose up before the launch. The rotation comes after activation, which has already
    // read the position of the object.
    nuke.GameObject().SetWorldRotation(false, upwards);
    nuke.Launch();
  }
};

class RocketMovementTestGod final : public ProjectileTestGod {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<AirFactory>();
    helper.InitialiseBuilding(target, Faction::Reds);
    // Starts straight up at 5 m/s, whatever the direction of the factory.
    Launch(helper, First<RocketController>(), target, {0, 5});
  }
};

// Fires rockets straight up, one after another, until their target is destroyed.
class RocketSpawnerTestGod final : public ProjectileTestGod {
 public:
  void AddFields(Fields& fields) override {
    ProjectileTestGod::AddFields(fields);
    // The range excludes zero and negative intervals. The shortest one, 0.05 s, means twenty
    // rockets per second.
    fields.Add("fireIntervalInS", fireIntervalInS).Within(0.05, 60);
  }

 protected:
  void Setup(Helper& helper) override {
    auto& target = First<Building>();
    helper.Start(target, Faction::Reds);
    auto& spawner = SetUpSpawner<RocketSpawner>(helper, Faction::Blues, "Firing/rocket-launcher");
    Repeat(fireIntervalInS, [&spawner, &target, &filter = Only(target)] {
      constexpr float upwards = 90;
      // Asked anew at each repetition, so no rocket is launched at a target that an earlier one
      // has destroyed.
      if (!target.IsDestroyed()) spawner.SpawnMissile(upwards, /*isSourceMirrored=*/false, target, filter);
    });
  }

 private:
  float fireIntervalInS = 0.5f;
};

// Applies area damage once, centred on the air factory.
class DamageApplierTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    StartAll(helper);
    // Deferred, so that the damage isn't applied in the middle of Setup, directly after StartAll.
    // The factory is looked up when the call runs, and its position at that moment is the centre.
    GetScene().Defer(*this, 1, [this] {
      constexpr float damage = 50, radiusInM = 5;
      ApplyAreaOfEffectDamage(GetScene().GetPhysics(), DamageStats(damage, radiusInM), First<AirFactory>().Position(),
                              nullptr);
    });
  }
};

// A laser that fires as long as its target is complete and not destroyed.
struct LaserTest {
  // Both pointers must be set in the scene, because FireOrCease uses them without asking.
  LaserEmitter* laser = nullptr;
  Buildable* target = nullptr;
  float angleInDegrees = 0;
  bool isSourceMirrored = false;
  void AddFields(Fields& fields) {
    fields.Add("laser", laser);
    fields.Add("target", target);
    fields.Add("angleInDegrees", angleInDegrees);
    fields.Add("isSourceMirrored", isSourceMirrored);
  }
  // Decides afresh at each update and remembers nothing. While the target is under construction,
  // the laser is told to stop; once it is completed, the beam fires; after its destruction, the
  // laser is told to stop again.
  void FireOrCease() const {
    if (target->GetBuildableState() != BuildableState::Completed || target->IsDestroyed()) {
      laser->StopLaser();
    } else {
      laser->FireBeam(angleInDegrees, isSourceMirrored);
    }
  }
};

class LaserEmitterTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("tests", _tests);
  }

 protected:
  void Setup(Helper& helper) override {
    constexpr float damagePerS = 100;
    StartAll(helper);
    // The lasers belong to the Reds, so their enemies are the Blues, and of those just buildings
    // and the cruiser. All lasers of the scene share this filter.
    ITargetFilter& enemies = GetScene().Make<FactionAndTargetTypeFilter>(
        Faction::Blues, std::vector{TargetType::Buildings, TargetType::Cruiser});
    for (const LaserTest& test : _tests)
      test.laser->Initialise(enemies, damagePerS, GetScene().Make<NonMonoBehaviourTarget>(Faction::Reds));
    // Nothing fires during Setup. The beams follow this updater, so a target that is completed
    // later is noticed without any further call.
    Listen(helper.FactoryProvider().UpdaterProvider().BarrelControllerUpdater().Updated(), [this] {
      for (const LaserTest& test : _tests) test.FireOrCease();
    });
  }

 private:
  std::vector<LaserTest> _tests;
};

class LightningEmitterTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    constexpr float damage = 1, intervalInS = 1;
    auto& emitter = First<LightningEmitter>();
    emitter.Initialise(GetScene().Make<DummyTargetFilter>(true), damage,
                       GetScene().Make<NonMonoBehaviourTarget>(Faction::Reds));
    // Strikes once per second for 1 point of damage, so the damage dealt per second is also 1.
    Repeat(intervalInS, [&emitter] { emitter.FireBeam(/*angleInDegrees=*/0, /*isSourceMirrored=*/false); });
    StartAll(helper);
  }
};

// Shows how visible projectiles are, close up and from afar.
class ProjectileVisibilityTestGod final : public NavigationTestGod {
 protected:
  void Setup(Helper& helper) override {
    NavigationTestGod::Setup(helper);
    StartAll(helper);
  }
};

// ProjectileTestGod is absent because it is just a base: it has no Setup of its own. LaserTest is
// absent because it is a plain struct, read as part of the "tests" field.
const RegisterComponents<MissileTestsGod, MissileSpawnerTestGod, NukeMovementTestGod, RocketMovementTestGod,
                         RocketSpawnerTestGod, DamageApplierTestGod, LaserEmitterTestGod, LightningEmitterTestGod,
                         ProjectileVisibilityTestGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
