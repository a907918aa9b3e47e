// Scenes in which targets are detected, chosen and lost.
#include "battle/buildables/units/ships.h"
#include "battle/combat/detectors.h"
#include "engine/objects/physics.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Simulates a player who chooses a target, then another one that is out of range, and then clears the choice.
class UserChosenTargetTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("inRangeTarget", inRangeTarget);
    fields.Add("outOfRangeTarget", outOfRangeTarget);
  }

 protected:
  void Setup(Helper& helper) override {
    StartAll(helper);
    IUserChosenTargetManager& chosen = helper.ArgsOf(Faction::Blues).UserChosenTargetManager;
    const auto choose = [&](float afterS, ITarget* target, const char* what) {
      GetScene().Defer(*this, afterS, [&chosen, target, what] {
        log::Message(what);
        chosen.SetTarget(target);
      });
    };
    choose(3, inRangeTarget, "User chooses in range target");
    choose(6, outOfRangeTarget, "User chooses out of range target");
    choose(9, nullptr, "User clears chosen target");
  }

 private:
  Target *inRangeTarget = nullptr, *outOfRangeTarget = nullptr;
};

// Destroys every ship that enters its collider, and keeps hitting the last one on every physics step.
class BoatDestroyerController final : public Component {
 public:
  void OnTriggerEnter(Collider& other) override {
    _ship = dynamic_cast<ShipController*>(TargetOf(other));
    Hit();
  }
  void SimulateStep(float) override { Hit(); }

 private:
  void Hit() {
    if (_ship) _ship->TakeDamage(_ship->MaxHealth(), nullptr);
  }
  ShipController* _ship = nullptr;
};

// Shows that a target which is destroyed inside a detector counts as having left it.
class DestroyedTriggerExitTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("detector", detector);
    fields.Add("entered", entered);
    fields.Add("left", left);
  }

 protected:
  void Setup(Helper& helper) override {
    constexpr float radiusInM = 3.5f;
    Listen(detector->TargetEntered(), [this] { entered->SetActive(true); });
    Listen(detector->TargetExited(), [this] { left->SetActive(true); });
    detector->Initialise(radiusInM);
    detector->StartDetecting();
    StartAll(helper);
  }

 private:
  CircleTargetDetectorController* detector = nullptr;
  SceneObject *entered = nullptr, *left = nullptr;
};

const RegisterComponents<UserChosenTargetTestGod, BoatDestroyerController, DestroyedTriggerExitTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
