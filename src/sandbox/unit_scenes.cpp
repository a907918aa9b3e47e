// Factories, ships, aircraft, shields and launchers at work, and groups that fight it out to see what is worth its price.
#include "battle/buildables/building.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/effects.h"
#include "battle/hulls/fog.h"
#include "engine/camera.h"
#include "engine/sprites.h"
#include "engine/templates.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// ---------------------------------------------------------------- everything placed gets to work

class GunshipTestGod final : public BothSidesTestGod {};
class SteamCopterTestGod final : public BothSidesTestGod {};
class RovidazerTestGod final : public BothSidesTestGod {};
class BroadswordTestGod final : public BothSidesTestGod {};
class BombingTestsGod final : public BothSidesTestGod {};
class PatrollingTestsGod final : public BothSidesTestGod {};
class DogfightTestsGod final : public BothSidesTestGod {};
class MultipleTargetsTestGod final : public BothSidesTestGod {};
class PatrollingFighterTestGod final : public BothSidesTestGod {};
class StationaryTargetTestGod final : public BothSidesTestGod {};
class ArchonBattleshipTestGod final : public BothSidesTestGod {};
class ArchonBlocksFriendliesTestGod final : public BothSidesTestGod {};
class AttackBoatHitsShipTurretNotCruiserTestGod final : public BothSidesTestGod {};
class ShipWithDefensiveNotClosestTargetTestGod final : public BothSidesTestGod {};
class OffensiveTurretTestGod final : public BothSidesTestGod {};
class RailgunTestGod final : public BothSidesTestGod {};
class IonCannonTestGod final : public BothSidesTestGod {};
class ShieldClickTestGod final : public BothSidesTestGod {};
class ShieldDetectionTestGod final : public BothSidesTestGod {};
class SpySatelliteTestGod final : public BothSidesTestGod {};

// ---------------------------------------------------------------- factories

// The factories of the scene, in the order of its file, make one unit each, again and again.
class FactoryTestGod : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("units", _units);
    fields.Add("delayInS", delayInS).Within(0, 60);
    fields.Add("timeToDieInS", timeToDieInS).Within(0, 600);
  }

 protected:
  void Setup(Helper& helper) override {
    const std::vector<Factory*> factories = All<Factory>();
    for (size_t i = 0; i < factories.size(); ++i) {
      Factory& factory = *factories[i];
      SceneObject& unit = *_units.at(std::min(i, _units.size() - 1)).root;
      unit.Get<IPrefab>().StaticInitialise(helper.CommonStrings());
      Listen(factory.CompletedBuildable(), [this, &factory, &unit] {
        GetScene().Defer(*this, delayInS, [&factory, &unit] { factory.StartBuildingUnit(unit.Get<IBuildableWrapper<IUnit>>()); });
      });
      if (timeToDieInS <= 0) continue;
      Listen(factory.UnitCompleted(), [this](const UnitCompletedEventArgs& args) {
        GetScene().Defer(*this, timeToDieInS, [&dying = args.CompletedUnit] {
          if (!dying.IsDestroyed()) dying.Destroy();
        });
      });
    }
    StartAll(helper);
  }

 private:
  std::vector<Template<IUnit>> _units;
  float delayInS = 0;
  float timeToDieInS = 0;  // of each unit, from when it is finished; 0: it lives on
};
class AirFactoryTestsGod final : public FactoryTestGod {};
class SingleFactoryTestGod final : public FactoryTestGod {};
class SlowFactoryTestGod final : public FactoryTestGod {};
class HotSpawningTestGod final : public FactoryTestGod {};
class EnemyBlockingSpawningTestGod final : public FactoryTestGod {};
class ShipStopsForInProgressShipTestGod final : public FactoryTestGod {};
class ShipTestsGod final : public FactoryTestGod {};
class ShipWithAircraftTestGod final : public FactoryTestGod {};
class UnitRecyclingTestGod final : public FactoryTestGod {};
class GunshipRecyclingTestGod final : public FactoryTestGod {};
class BomberPerformanceTestGod final : public FactoryTestGod {};
class GunshipsPerformanceTestGod final : public FactoryTestGod {};
class AntiAirTurretsPerformanceTestGod final : public FactoryTestGod {};

// ---------------------------------------------------------------- ends of aircraft

class AircraftDeathTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    StartAll(helper);
    constexpr float lifeInS = 1;
    GetScene().Defer(*this, lifeInS, [this] {
      for (Unit* aircraft : All<Unit>()) aircraft->Destroy();
    });
  }
};

// After a while the signal is given, and whatever flies dives.
class KamikazeTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("kamikazeSignal", _kamikazeSignal);
    fields.Add("kamikaziDelayInS", kamikaziDelayInS).Within(0, 60);
    fields.Add("healthProportion", healthProportion).Within(0.01, 1);
  }

 protected:
  void Setup(Helper& helper) override {
    Building& signal = *_kamikazeSignal;
    for (Buildable* buildable : All<Buildable>()) {
      if (buildable != &signal) helper.Start(*buildable, Helper::SideOf(*buildable));
    }
    helper.InitialiseBuilding(signal, Helper::SideOf(signal));
    GetScene().Defer(*this, kamikaziDelayInS, [this, &signal] {
      for (TestAircraftController* aircraft : All<TestAircraftController>()) aircraft->SetHealth(healthProportion);
      signal.StartConstruction();
    });
  }

 private:
  Building* _kamikazeSignal = nullptr;
  float kamikaziDelayInS = 1;
  float healthProportion = 1;  // of the aircraft that dive: below a half they smoke
};

// ---------------------------------------------------------------- fog and explosions

class FogOfWarTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("initialFogStrength", initialFogStrength);
    fields.Operation("Strong", [this] { InitialiseFog(FogStrength::Strong); });
    fields.Operation("Weak", [this] { InitialiseFog(FogStrength::Weak); });
  }
  void OnStart() override { InitialiseFog(initialFogStrength); }

 private:
  void InitialiseFog(FogStrength strength) {
    FogOfWar& fog = FindFirst<FogOfWar>(GetScene());
    fog.Initialise(strength);
    fog.GameObject().SetActive(true);
  }
  FogStrength initialFogStrength = FogStrength::Weak;
};

// One explosion after the other, all from one pool.
class ExplosionRecyclingTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("delayInS", delayInS).Within(0.01, 60);
    fields.Add("xRadiusInM", xRadiusInM);
    fields.Add("yRadiusInM", yRadiusInM);
  }

 protected:
  void Setup(Helper& helper) override {
    Repeat(delayInS, [this, &helper] {
      Random& random = helper.Context().random;
      const Vector2 place = GameObject().WorldPosition() + Vector2{random.Uniform(-xRadiusInM, xRadiusInM), random.Uniform(-yRadiusInM, yRadiusInM)};
      helper.FactoryProvider().PoolProviders().ExplosionPoolProvider().GetPool(ExplosionKind::Flak).GetItem(place);
      return true;
    });
  }

 private:
  float delayInS = 0.5f, xRadiusInM = 2.5f, yRadiusInM = 2.5f;
};

// ---------------------------------------------------------------- what is worth its price

// Two groups fight until one is gone. The plate says what each has cost the other.
class BalancingTest final : public Component, public ITestScenario {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("left", _left).Optional();
    fields.Add("right", _right).Optional();
    fields.Add("numOfLeft", numOfLeft).Within(1, 50);
    fields.Add("numOfRight", numOfRight).Within(1, 50);
    fields.Add("offsetInM", offsetInM).Within(1, 100);
    fields.Add("spacingMultiplier", spacingMultiplier).Within(0.1, 20);
    fields.Add("altitude", altitude);
    fields.Add("camera", _camera).Child("Camera");
    fields.Add("plate", _plate).Child("Plate");
  }
  warfleet::Camera& Camera() const override { return *_camera; }

  void Initialise(Helper& helper) {
    const Vector2 centre = GameObject().WorldPosition();
    _sides.emplace(helper.CreateSides(centre - Vector2{35, 0}, centre + Vector2{35, 0}));
    Spawn(helper, Faction::Blues, *_left.root, numOfLeft);
    Spawn(helper, Faction::Reds, *_right.root, numOfRight);
    Show();
  }

 private:
  struct Group {
    int alive = 0, lost = 0;
    float costInDroneS = 0;  // of one
  };

  void Spawn(Helper& helper, Faction faction, SceneObject& prefab, int count) {
    const float side = faction == Faction::Blues ? -1.0f : 1.0f;
    Group& group = _groups[static_cast<int>(faction)];
    float x = offsetInM;
    for (int i = 0; i < count; ++i) {
      SceneObject& object = Templates::Clone(prefab, GetScene());
      object.mirrored = faction == Faction::Reds;
      Buildable& member = object.GetBelow<Buildable>();
      helper.Start(member, _sides->Of(faction));
      const bool floats = member.GetTargetType() == TargetType::Ships;
      object.SetWorldPosition(GameObject().WorldPosition() + Vector2{side * x, floats ? -1.4f : member.GetTargetType() == TargetType::Aircraft ? altitude : 0});
      x += spacingMultiplier * std::max(1.0f, member.Size().x);
      group.costInDroneS = member.CostInDroneS();
      ++group.alive;
      Listen(member.Destroyed(), [this, &group] {
        --group.alive;
        ++group.lost;
        Show();
      });
    }
  }

  void Show() {
    const Group& blues = _groups[0];
    const Group& reds = _groups[1];
    char text[96];
    std::snprintf(text, sizeof text, "%d left, lost %.0f   :   %d left, lost %.0f", blues.alive, static_cast<double>(blues.costInDroneS) * blues.lost, reds.alive,
                  static_cast<double>(reds.costInDroneS) * reds.lost);
    _plate->text = text;
    if ((blues.alive == 0) == (reds.alive == 0) || std::exchange(_isScenarioOver, true)) return;
    log::Message(GameObject().name + ": " + (reds.alive == 0 ? _left : _right).root->name + " wins after " +
                 std::to_string(std::lround(GetScene().GetClock().Time())) + " s, " + text);
  }

  Template<Buildable> _left, _right;
  int numOfLeft = 1, numOfRight = 1;
  float offsetInM = 15, spacingMultiplier = 1.2f, altitude = 10;
  warfleet::Camera* _camera = nullptr;
  WorldText* _plate = nullptr;
  std::optional<Helper::Sides> _sides;
  Group _groups[2];
  bool _isScenarioOver = false;
};

class BalancingTestGod final : public MultiCameraTestGod<BalancingTest> {
 protected:
  void InitialiseScenario(BalancingTest& scenario, Helper& helper) override { scenario.Initialise(helper); }
};

const RegisterComponents<GunshipTestGod, SteamCopterTestGod, RovidazerTestGod, BroadswordTestGod, BombingTestsGod, PatrollingTestsGod, DogfightTestsGod,
                         MultipleTargetsTestGod, PatrollingFighterTestGod, StationaryTargetTestGod, ArchonBattleshipTestGod, ArchonBlocksFriendliesTestGod,
                         AttackBoatHitsShipTurretNotCruiserTestGod, ShipWithDefensiveNotClosestTargetTestGod, OffensiveTurretTestGod, RailgunTestGod,
                         IonCannonTestGod, ShieldClickTestGod, ShieldDetectionTestGod, SpySatelliteTestGod>
    registered;
const RegisterComponents<AirFactoryTestsGod, SingleFactoryTestGod, SlowFactoryTestGod, HotSpawningTestGod, EnemyBlockingSpawningTestGod,
                         ShipStopsForInProgressShipTestGod, ShipTestsGod, ShipWithAircraftTestGod, UnitRecyclingTestGod, GunshipRecyclingTestGod,
                         BomberPerformanceTestGod, GunshipsPerformanceTestGod, AntiAirTurretsPerformanceTestGod, AircraftDeathTestGod, KamikazeTestGod,
                         FogOfWarTestGod, ExplosionRecyclingTestGod, BalancingTest, BalancingTestGod>
    alsoRegistered;

}  // namespace

}  // namespace warfleet::sandbox
