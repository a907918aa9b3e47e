// Scenes with factories, fog and explosions.
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/effects.h"
#include "battle/hulls/fog.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Makes each factory keep building one kind of unit. "units" is in the order of the factories in the scene file.
class FactoryTestGod final : public TestGodBase {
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
      // Three factories and two units give the indices 0, 1, 1. If there are no units, size() - 1
      // wraps round to the largest size_t, at() throws, and TestGodBase logs the error and leaves
      // the objects inactive.
      const size_t unitIndex = std::min(i, _units.size() - 1);  // all further factories build the last unit
      SceneObject& unit = *_units.at(unitIndex).root;
      // The unit is a template and not one of the placed objects that StartAll handles, so it is
      // initialised here.
      unit.Get<IPrefab>().StaticInitialise(helper.CommonStrings());
      BuildWhenCompleted(*factories[i], unit);
      if (timeToDieInS > 0) DestroyUnitsOf(*factories[i]);
    }
    // Comes last, so that the listeners are in place before a factory can be completed.
    StartAll(helper);
  }

 private:
  // Waits for the factory itself to be completed, and then for delayInS, before it orders the
  // unit.
  void BuildWhenCompleted(Factory& factory, SceneObject& unit) {
    const auto build = [&factory, &unit] { factory.StartBuildingUnit(unit.Get<IBuildableWrapper<IUnit>>()); };
    Listen(factory.CompletedBuildable(), [this, build] { GetScene().Defer(*this, delayInS, build); });
  }

  void DestroyUnitsOf(Factory& factory) {
    Listen(factory.UnitCompleted(), [this](const UnitCompletedEventArgs& args) {
      // Captures the unit itself, because the event's arguments may be gone when the time is up.
      // The unit may have been destroyed in the meantime, hence the check.
      GetScene().Defer(*this, timeToDieInS, [&unit = args.CompletedUnit] {
        if (!unit.IsDestroyed()) unit.Destroy();
      });
    });
  }

  std::vector<Template<IUnit>> _units;
  float delayInS = 0;
  float timeToDieInS = 0;  // how long each unit lives after its completion; 0: forever
};

// Needs no helper or buildables, so it is a plain component and not a TestGodBase.
class FogOfWarTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("initialFogStrength", initialFogStrength);
    fields.Operation("Strong", [this] { InitialiseFog(FogStrength::Strong); });
    fields.Operation("Weak", [this] { InitialiseFog(FogStrength::Weak); });
  }
  void OnStart() override { InitialiseFog(initialFogStrength); }

 private:
  // Runs at the start and again for each operation, so the strength can be changed while the scene
  // runs. The fog's object is switched on each time, in case it was inactive.
  void InitialiseFog(FogStrength strength) {
    FogOfWar& fog = FindFirst<FogOfWar>(GetScene());
    fog.Initialise(strength);
    fog.GameObject().SetActive(true);
  }
  FogStrength initialFogStrength = FogStrength::Weak;
};

// Shows explosions one after another, all from the same pool.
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
      // Each coordinate is drawn independently, so despite the names of the fields the area is a
      // rectangle. The default values make it 5 wide and 5 high, centred on this object.
      const Vector2 place = GameObject().WorldPosition() +
                            Vector2{random.Uniform(-xRadiusInM, xRadiusInM), random.Uniform(-yRadiusInM, yRadiusInM)};
      helper.FactoryProvider().PoolProviders().ExplosionPoolProvider().GetPool(ExplosionKind::Flak).GetItem(place);
    });
  }

 private:
  float delayInS = 0.5f, xRadiusInM = 2.5f, yRadiusInM = 2.5f;
};

const RegisterComponents<FactoryTestGod, FogOfWarTestGod, ExplosionRecyclingTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
