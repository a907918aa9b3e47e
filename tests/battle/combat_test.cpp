// How targets are seen, and how shots find them.
#include <gtest/gtest.h>

#include "battle/combat/detectors.h"
#include "battle/combat/projectiles.h"
#include "engine/physics.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;
using Hulls = data::StaticPrefabKeys::Hulls;

BattleRules Rich() {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  return rules;
}

// A pooled ship takes its detectors along from one life to the next.
TEST(DetectorTest, ForgetsWhatItSawWhenItIsSwitchedOff) {
  TestBattle battle;
  SceneObject& eye = battle.scene->AddObject("Eye");
  eye.at = battle.opponent->Position();
  eye.scale = {4, 4};
  eye.Add<CircleCollider>().isTrigger = true;
  auto& detector = eye.Add<CircleTargetDetectorController>();
  int entered = 0, exited = 0;
  const Subscription enters = detector.TargetEntered().Subscribe([&] { ++entered; });
  const Subscription exits = detector.TargetExited().Subscribe([&] { ++exited; });
  detector.Initialise(30);
  detector.StartDetecting();
  for (int life = 1; life <= 3; ++life) {
    eye.SetActive(true);
    battle.Run(0.1);
    EXPECT_EQ(life, entered) << "the player's cruiser is farther away than the range, however large the object is drawn";
    eye.SetActive(false);
    EXPECT_EQ(life, exited);
  }
  battle.opponent->Destroy();
  EXPECT_EQ(3, exited);
}

// From slots that lie too near to each other for a rocket's way up.
TEST(RocketTest, FliesOnWhenItHasMissedAPoint) {
  TestBattle battle(Rich(), Hulls::Hammerhead, Hulls::Hammerhead);
  battle.opponent->MakeInvincible();
  battle.Build(Buildings::NavalFactory, Faction::Reds).SetBuildingImmunity(true);
  battle.Build(Buildings::MLRS);
  battle.Run(240);
  size_t flying = 0, made = 0;
  for (const SceneObject* root : battle.scene->Roots()) {
    for (const RocketController* rocket : root->FindAllBelow<RocketController>()) {
      ++made;
      flying += rocket->GameObject().IsActiveInScene();
    }
  }
  EXPECT_GT(made, 0u);
  EXPECT_LE(flying, 15u);
}

}  // namespace
}  // namespace warfleet::battle
