// Turrets, barrels and smart missiles against whatever they are made for.
#include "battle/buildables/turrets/turret_buildings.h"
#include "battle/buildables/units/ships.h"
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

// An aircraft, a ship, a factory and a target as large as a cruiser: whom a smart missile may choose.
class SmartMissileTestGod : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    StartAll(helper);
    First<TestTarget>().Initialise(helper.CommonStrings(), Faction::Reds);
    InitialiseMissile(helper);
  }
  virtual void InitialiseMissile(Helper&) {}
};

// Every two seconds a missile rises and picks its own target.
class SmartMissileSpawnerTestGod final : public SmartMissileTestGod {
 protected:
  void InitialiseMissile(Helper& helper) override {
    auto& stats = First<SmartProjectileStats>();
    auto& spawner = First<SmartMissileSpawner>();
    const BuildableInitialisationArgs& args = helper.ArgsOf(Faction::Blues);
    ITarget& parent = GetScene().Make<NonMonoBehaviourTarget>(Faction::Blues);
    spawner.Initialise({parent, stats, 1, args.FactoryProvider, args.EnemyCruiser}, clips::Find("Firing/SAMFiring"));
    ITargetFilter& filter =
        args.FactoryProvider.Targets().CreateTargetFilter(Faction::Reds, stats.AttackCapabilities());
    Repeat(2, [&spawner, &filter] {
      constexpr float upwards = 90;
      spawner.SpawnMissile(upwards, false, filter);
      return true;
    });
  }
};

// A barrel alone that counts as always on target, until its one building is gone.
class BarrelVsBuildingTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<Building>();
    auto& barrel = First<BarrelController>();
    helper.Start(target, Faction::Blues);
    barrel.StaticInitialise();
    helper.InitialiseBarrel(
        barrel,
        {
            .faction = Faction::Reds,
            .targetFilter = &helper.FactoryProvider().Targets().CreateDummyTargetFilter(true),
            .rotationMovementController =
                &helper.FactoryProvider().MovementControllerFactory().CreateDummyRotationMovementController(true),
        });
    barrel.SetTarget(&target);
    Listen(target.Destroyed(), [&barrel] { barrel.SetTarget(nullptr); });
  }
};

// Straight up, whatever the target; the missiles find their way.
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

// A turret, what it shoots at, and a plate that says how well it aims.
class AccuracyTest final : public Component, public ITestScenario {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("camera", _camera).Child("Camera");
    fields.Add("label", _label).Child("Plate/Accuracy");
  }
  void Initialise(Helper& helper) {
    auto& factory = GameObject().GetBelow<AirFactory>();
    auto& turret = GameObject().GetBelow<TurretController>();
    // Each pair has the sea for itself.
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
  // From top to bottom.
  float OrderBy(const AccuracyTest& scenario) const override { return -scenario.GameObject().WorldPosition().y; }
};

const RegisterComponents<SmartMissileTestGod, SmartMissileSpawnerTestGod, BarrelVsBuildingTestGod, MissileBarrelTestGod,
                         AccuracyTest, AccuracyTestGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
