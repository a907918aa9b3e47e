// Scenes with turret barrels that fire on their own, without a building around them.
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/target_chain.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Returns a fixed target at the object's current position. The barrel keeps aiming there even if the object moves.
NonMonoBehaviourTarget& PointAt(const SceneObject& target) {
  return target.GetScene().Make<NonMonoBehaviourTarget>(Faction::Reds, target.WorldPosition());
}

void SetUp(Helper& helper, BarrelController& barrel, ITarget& target, IAngleCalculator* angleCalculator = nullptr,
           ITargetFilter* filter = nullptr) {
  barrel.StaticInitialise();
  barrel.SetTarget(&target);
  helper.InitialiseBarrel(barrel, {.targetFilter = filter, .angleCalculator = angleCalculator});
}

// All barrels of the scene aim at one point.
class BarrelControllerTestGod : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("targetGameObject", targetGameObject);
  }

 protected:
  virtual IAngleCalculator& CreateAngleCalculator(const IProjectileStats& projectileStats) = 0;
  virtual ITarget& CreateTarget(const SceneObject& target) { return PointAt(target); }
  void Setup(Helper& helper) override {
    ITarget& target = CreateTarget(*targetGameObject);
    for (BarrelController* barrel : All<BarrelController>())
      SetUp(helper, *barrel, target, &CreateAngleCalculator(barrel->GetProjectileStats()));
  }

 private:
  SceneObject* targetGameObject = nullptr;
};

class TurretBarrelControllerTestGod final : public BarrelControllerTestGod {
 protected:
  IAngleCalculator& CreateAngleCalculator(const IProjectileStats&) override {
    return GetScene().Make<AngleCalculator>();
  }
};

class ArtilleryBarrelControllerTests final : public BarrelControllerTestGod {
 protected:
  IAngleCalculator& CreateAngleCalculator(const IProjectileStats& stats) override {
    return GetScene().Make<GravityAffectedAngleCalculator>(stats, GravityAffectedAngleCalculator::Arc::Lower);
  }
};

// Both guns of a broadside fire at a factory whose construction never starts.
class BroadsidesBarrelTestGod final : public TestGodBase {
 protected:
  void Setup(Helper& helper) override {
    auto& target = First<Factory>();
    auto& doubleBarrel = First<BarrelController>();
    helper.InitialiseBuilding(target, Faction::Blues);
    auto& angleCalculator = GetScene().Make<GravityAffectedAngleCalculator>(doubleBarrel.GetProjectileStats(),
                                                                            GravityAffectedAngleCalculator::Arc::Lower);
    ITargetFilter& onlyTarget = helper.FactoryProvider().Targets().CreateExactMatchTargetFilter(&target);
    SetUp(helper, doubleBarrel, target, &angleCalculator, &onlyTarget);
  }
};

// Barrels with different firing patterns, each with its own target.
class BurstFireTestsGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("barrels", _barrels);
    fields.Add("targets", _targets);
  }

 protected:
  void Setup(Helper& helper) override {
    for (size_t i = 0; i < _barrels.size(); ++i) SetUp(helper, *_barrels[i], PointAt(*_targets.at(i)));
  }

 private:
  std::vector<BarrelController*> _barrels;
  std::vector<SceneObject*> _targets;
};

const RegisterComponents<TurretBarrelControllerTestGod, ArtilleryBarrelControllerTests, BroadsidesBarrelTestGod,
                         BurstFireTestsGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
