// Scenes with turrets, barrels and smart missiles that attack the kinds of targets they are made for.
#include "battle/buildables/turrets/turret_buildings.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/i_movement.h"
#include "battle/combat/target_chain.h"
#include "engine/drawing/camera.h"
#include "engine/files/audio_clip.h"
#include "engine/ui/graphics.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Places the targets that a smart missile may choose: an aircraft, a ship, a factory and a cruiser-sized target.
class SmartMissileTestGod : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    StartAll(helper);
    First<TestTarget>().Initialise(helper.CommonStrings(), Faction::Reds);
    InitialiseMissile(helper);
  }
  virtual void InitialiseMissile(Helper&) {}
};

// Launches a missile every two seconds. Each missile picks its own target.
class SmartMissileSpawnerTestGod final : public SmartMissileTestGod {
 protected:
  void InitialiseMissile(Helper& helper) override {
    auto& stats = First<SmartProjectileStats>();
    auto& spawner = First<SmartMissileSpawner>();
    const BuildableInitialisationArgs& args = helper.ArgsOf(Faction::Blues);
    ITarget& parent = GetScene().Make<NonMonoBehaviourTarget>(Faction::Blues);
    spawner.Initialise({.Parent = parent,
                        .ProjectileStats = stats,
                        .BurstSize = 1,
                        .FactoryProvider = args.FactoryProvider,
                        .EnemyCruiser = args.EnemyCruiser},
                       clips::Find("Firing/SAMFiring"));

    constexpr float intervalInS = 2;
    ITargetFilter& filter =
        args.FactoryProvider.Targets().CreateTargetFilter(Faction::Reds, stats.AttackCapabilities());
    Repeat(intervalInS, [&spawner, &filter] {
      constexpr float upwards = 90;
      spawner.SpawnMissile(upwards, /*isSourceMirrored=*/false, filter);
    });
  }
};

// A barrel without a turret. It always counts as on target, and fires until the target building is destroyed.
class BarrelVsBuildingTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<Building>();
    auto& barrel = First<BarrelController>();
    helper.Start(target, Faction::Blues);
    barrel.StaticInitialise();
    auto& targets = helper.FactoryProvider().Targets();
    auto& movements = helper.FactoryProvider().MovementControllerFactory();
    const Helper::BarrelParts parts{
        .faction = Faction::Reds,
        .targetFilter = &targets.CreateDummyTargetFilter(/*isMatchResult=*/true),
        .rotationMovementController = &movements.CreateDummyRotationMovementController(/*isOnTarget=*/true),
    };
    helper.InitialiseBarrel(barrel, parts);
    barrel.SetTarget(&target);
    Listen(target.Destroyed(), [&barrel] { barrel.SetTarget(nullptr); });
  }
};

// Fires missiles straight up; they steer to the target by themselves.
class MissileBarrelTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    constexpr float upwards = 90;
    auto& factory = First<AirFactory>();
    auto& barrel = First<MissileBarrelController>();
    helper.Start(factory, Faction::Reds);
    barrel.StaticInitialise();
    helper.InitialiseBarrel(barrel, {
                                        .targetFilter = &helper.FactoryProvider().Targets().CreateTargetFilter(
                                            Faction::Reds, {TargetType::Buildings}),
                                        .angleCalculator = &GetScene().Make<StaticAngleCalculator>(upwards),
                                    });
    barrel.SetTarget(&factory);
  }
};

// A turret, its target, and a plate that shows the turret's accuracy.
class AccuracyTest final : public Component, public ITestScenario {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("camera", _camera).Child("Camera");
    fields.Add("label", _label).Child("Plate/Accuracy");
  }
  void Initialise(Helper& helper) {
    auto& factory = GameObject().GetBelow<AirFactory>();
    auto& turret = GameObject().GetBelow<TurretController>();
    // Each turret and its target get their own sides, so that they don't see the other pairs.
    const Helper::Sides sides = helper.CreateSides(factory.Position(), turret.Position());
    helper.Start(factory, sides.blues);
    helper.Start(turret, sides.reds);
    _label->SetText(std::to_string(std::lround(100 * turret.GameObject().GetBelow<TurretStats>().Accuracy())) + "%");
  }
  warfleet::Camera& Camera() const override { return *_camera; }

 private:
  warfleet::Camera* _camera = nullptr;
  ui::Text* _label = nullptr;
};

class AccuracyTestGod final : public MultiCameraTestGod<AccuracyTest> {
 protected:
  void InitialiseScenario(AccuracyTest& scenario, Helper& helper) override { scenario.Initialise(helper); }
  // Orders the scenarios from top to bottom.
  float OrderBy(const AccuracyTest& scenario) const override { return -scenario.GameObject().WorldPosition().y; }
};

const RegisterComponents<SmartMissileTestGod, SmartMissileSpawnerTestGod, BarrelVsBuildingTestGod, MissileBarrelTestGod,
                         AccuracyTest, AccuracyTestGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
