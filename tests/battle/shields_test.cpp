/*
 * Runs short simulated battles to check shields, support buildings and nukes by what they do to
 * the cruisers and buildings around them. Build gives a finished building, Start one that still
 * needs time, and Run lets simulated time pass. An expectation right after a call, with no Run
 * between, demands an immediate effect; one after a Run leaves room for delays and fading.
 * NumOfImmune turns the cover of shields into a number, and RulesOf lets a test run with and
 * without the rules of a match.
 */
#include "battle/buildables/shields.h"

#include <gtest/gtest.h>

#include "battle/buildables/aircraft/aircraft.h"
#include "battle/buildables/i_boosts.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/effects.h"
#include "battle/combat/projectiles.h"
#include "battle/hulls/hull_damage.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/physics.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;

// Each battle in these tests starts from these rules, directly or through RulesOf, so the waiting
// times below hold only for them.
BattleRules Quick() {
  BattleRules rules;
  rules.isRich = rules.isTurbo = true;
  return rules;
}

Shield& ShieldOf(IBuilding& building) { return building.GameObject().GetBelow<Shield>(); }

// Counts the living buildings of one cruiser that can't be harmed at the moment. The building that
// carries the shield is counted too if it is covered, so a test about the others has to subtract
// it.
long NumOfImmune(const Cruiser& cruiser) {
  const std::vector<IBuilding*>& buildings = cruiser.BuildingMonitor().AliveBuildings();
  return std::count_if(buildings.begin(), buildings.end(),
                       [](const IBuilding* building) { return building->IsBuildingImmune(); });
}

TEST(ShieldTest, BreaksAndComesBackAfterItsDelayWhateverHitsItThen) {
  TestBattle battle(Quick());
  Shield& shield = ShieldOf(battle.Start(Buildings::ShieldGenerator));
  EXPECT_FALSE(shield.GameObject().IsActive()) << "a shield should be off until its generator is finished";
  battle.Run(20);
  ASSERT_TRUE(shield.GameObject().IsActive());
  Collider& collider = shield.GameObject().Get<Collider>();
  // A million is meant to exceed the health of any shield here, so one hit breaks it.
  shield.TakeDamage(1e6f, nullptr);
  EXPECT_TRUE(shield.IsDestroyed());
  EXPECT_FALSE(collider.Enabled());
  // Stops a tenth of a second before the delay ends. The next 1.1 s therefore reach one second
  // past it: with a delay of 10 s, the checks come at 9.9 s and 11 s.
  battle.Run(shield.Stats().ShieldRechargeDelayInS() - 0.1);
  EXPECT_FALSE(collider.Enabled());
  battle.Run(1.1);
  EXPECT_TRUE(collider.Enabled());
  // One second of recharging has passed since the shield came back, so its health should be about
  // one second's worth of the rate.
  EXPECT_NEAR(shield.Stats().ShieldRechargeRatePerS(), shield.Health(), 1);
  // Taking only half leaves the shield standing, so the delay after a break plays no part in what
  // follows.
  shield.TakeDamage(shield.Health() / 2, nullptr);
  const float before = shield.Health();
  battle.Run(1);
  EXPECT_NEAR(before + shield.Stats().ShieldRechargeRatePerS(), shield.Health(), 1)
      << "a hit should not interrupt the recharging";
}

TEST(ShieldTest, KeepsHarmFromTheBuildingsThatItCoversUntilItIsGone) {
  TestBattle battle(Quick());
  IBuilding& generator = battle.Build(Buildings::ShieldGenerator);
  std::vector<IBuilding*> others;
  // Fills the deck to the last place, so that some factories stand below the shield and some
  // beyond it.
  while (battle.player->SlotAccessor().IsSlotAvailable({SlotType::Deck}))
    others.push_back(&battle.Build(Buildings::AirFactory));
  battle.Run(2.1);
  const auto covered = [&] {
    return std::count_if(others.begin(), others.end(),
                         [](const IBuilding* other) { return other->IsBuildingImmune(); });
  };
  const long number = covered();
  EXPECT_GT(number, 0);
  // If the shield covered the whole deck, the test could not tell cover by distance from cover of
  // everything.
  EXPECT_LT(number, static_cast<long>(others.size()));
  ShieldOf(generator).TakeDamage(1e6f, nullptr);
  // No time passes between the hit and this count: the cover must end together with the shield.
  EXPECT_EQ(0, covered());
  battle.Run(ShieldOf(generator).Stats().ShieldRechargeDelayInS() + 0.1);
  EXPECT_EQ(number, covered());
  generator.Destroy();
  EXPECT_EQ(0, covered()) << "buildings should lose their protection with the generator";
}

TEST(ShieldTest, WhatTwoCoverStaysCoveredWhenOneOfThemBreaks) {
  TestBattle battle(Quick(), data::StaticPrefabKeys::Hulls::Pistol);  // whose masts stand close together
  std::vector<IBuilding*> generators;
  // The number of masts is read once before the loop, since each generator takes one of them.
  for (size_t masts = battle.player->SlotAccessor().GetFreeSlots(SlotType::Mast).size(); masts > 0; --masts)
    generators.push_back(&battle.Build(Buildings::ShieldGenerator));
  while (battle.player->SlotAccessor().IsSlotAvailable({SlotType::Deck})) battle.Build(Buildings::AirFactory);
  for (IBuilding* generator : generators) {
    battle.Run(30);  // all shields are up
    ShieldOf(*generator).TakeDamage(1e6f, nullptr);
    // Counted right after the break, this is what the remaining shields cover. If a building had
    // lost its protection for a moment, the count would be higher 2.1 s later.
    const long covered = NumOfImmune(*battle.player);
    battle.Run(2.1);
    EXPECT_EQ(covered, NumOfImmune(*battle.player)) << "buildings below another shield should be protected at once";
  }
}

TEST(ShieldTest, ABarrierAndItsShieldShareTheirHealth) {
  TestBattle battle(Quick());
  IBuilding& barrier = battle.Build(Buildings::GrapheneBarrier, Faction::Reds);
  Shield& shield = ShieldOf(barrier);
  const auto share = [](const ITarget& target) { return target.Health() / target.MaxHealth(); };
  battle.Run(3);  // from now on only its shield can be hit
  shield.TakeDamage(shield.Health() / 2, nullptr);
  EXPECT_NEAR(0.5f, share(barrier), 0.01f);
  // Repairing a quarter of the full health takes the barrier from a half to three quarters, and
  // the shield must follow.
  barrier.RepairCommand().Execute(barrier.MaxHealth() / 4);
  EXPECT_NEAR(0.75f, share(shield), 0.01f);
  // The shield's end also destroys the barrier. As each passes its damage on to the other, the
  // death could be announced twice, so it is counted.
  int deaths = 0;
  const Subscription death = barrier.Destroyed().Subscribe([&] { ++deaths; });
  shield.TakeDamage(1e6f, nullptr);
  EXPECT_TRUE(barrier.IsDestroyed());
  EXPECT_EQ(1, deaths);
}

TEST(ShieldTest, OnAGuestsDeviceOnlyTheHostSetsTheHealthOfABarriersShield) {
  TestBattle battle(Quick());
  IBuilding& barrier = battle.Build(Buildings::GrapheneBarrier);
  Shield& shield = ShieldOf(barrier);
  // ApplyHealth sets a value as it is. Unlike damage and repairs, which the two share, half health
  // for the barrier must leave the shield's full health alone.
  shield.ApplyHealth(shield.MaxHealth());
  dynamic_cast<Target&>(barrier).ApplyHealth(barrier.MaxHealth() / 2);
  EXPECT_EQ(shield.MaxHealth(), shield.Health())
      << "the barrier's health must not overwrite its shield's, which has recharged since";
}

static BattleRules RulesOf(bool isMatch) {
  BattleRules rules = Quick();
  if (isMatch) rules.combat = CombatRules::ForMatch();
  return rules;
}

TEST(ShieldTest, InAMatchTheBarrierCoversMoreOfTheOthers) {
  // The bool serves as index: 0 holds the count without match rules, 1 the count with them.
  long covered[2];
  for (const bool isMatch : {false, true}) {
    TestBattle battle(RulesOf(isMatch));
    const IBuilding& barrier = battle.Build(Buildings::GrapheneBarrier);
    const std::pair<SlotType, const IPrefabKey*> others[] = {{SlotType::Deck, &Buildings::AirFactory},
                                                             {SlotType::Platform, &Buildings::Artillery},
                                                             {SlotType::Mast, &Buildings::MissilePod},
                                                             {SlotType::Utility, &Buildings::RocketLauncher}};
    for (const auto& [type, key] : others) {
      // Fills the free places of these four types, so both battles have the same buildings in the
      // same places and differ only in the rules.
      for (ISlot* slot : battle.player->SlotAccessor().GetFreeSlots(type))
        battle.player->ConstructBuilding(battle.Prefab(*key), *slot);
    }
    battle.Run(3);
    // The barrier's own immunity counts as 1 and is taken off, which leaves the others.
    covered[isMatch] = NumOfImmune(*battle.player) - barrier.IsBuildingImmune();
  }
  EXPECT_LT(covered[false], covered[true]);
}

TEST(ShieldTest, InAMatchAnUnfinishedBarrierCoversItsNeighboursButNotItself) {
  for (const bool isMatch : {false, true}) {
    TestBattle battle(RulesOf(isMatch));
    for (size_t masts = battle.player->SlotAccessor().GetFreeSlots(SlotType::Mast).size(); masts > 0; --masts)
      battle.Build(Buildings::MissilePod);
    // Without drones nothing gets built, so the barrier stays at its very beginning until the test
    // hands some out.
    battle.player->DroneManager().SetNumOfDrones(0);
    const auto& prefab = battle.Prefab(Buildings::GrapheneBarrier);
    // Constructs the barrier directly because Build would return it finished.
    IBuilding& barrier = battle.player->ConstructBuilding(
        prefab, *battle.player->SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification()));
    battle.Run(3);
    EXPECT_EQ(0, NumOfImmune(*battle.player)) << "a barrier that isn't started should not protect anything";
    battle.player->DroneManager().SetNumOfDrones(prefab.Buildable().NumOfDronesRequired());
    battle.Run(0.1);
    ASSERT_EQ(BuildableState::InProgress, barrier.GetBuildableState());
    // Both sides are truth values: in a match at least one neighbour must be covered, otherwise
    // none.
    EXPECT_EQ(isMatch, NumOfImmune(*battle.player) > 0);
    EXPECT_FALSE(barrier.IsBuildingImmune());
    battle.player->DroneManager().SetNumOfDrones(0);
    // No Run comes before this check or the one after the drones return, so the cover has to
    // follow the number of drones immediately.
    EXPECT_EQ(0, NumOfImmune(*battle.player))
        << "a barrier without builders should not protect anything: guns ignore it until half of it is built";
    battle.player->DroneManager().SetNumOfDrones(prefab.Buildable().NumOfDronesRequired());
    EXPECT_EQ(isMatch, NumOfImmune(*battle.player) > 0);
    barrier.Destroy();
    EXPECT_EQ(0, NumOfImmune(*battle.player));
  }
}

TEST(ShieldTest, InAMatchTurtlesAreBoostedByTheirCruiserAndCoverOnlyWhatIsNear) {
  float rates[2];
  for (const bool isMatch : {false, true}) {
    TestBattle battle(RulesOf(isMatch), data::StaticPrefabKeys::Hulls::Raptor);
    IFactory& factory = battle.Produce(data::StaticPrefabKeys::Units::FlakTurtle);
    IUnit* turtle = nullptr;
    const Subscription completion =
        factory.UnitCompleted().Subscribe([&](const UnitCompletedEventArgs& args) { turtle = &args.CompletedUnit; });
    // Waits in steps of 0.1 s for at most 100 s and stops as soon as the event has delivered a
    // turtle.
    for (int i = 0; i < 1000 && !turtle; ++i) battle.Run(0.1);
    ASSERT_TRUE(turtle);
    // Further turtles would bring shields of their own and spoil the count of what this one
    // covers.
    factory.StopBuildingUnit();
    rates[isMatch] = turtle->GameObject().GetBelow<Shield>().Stats().ShieldRechargeRatePerS();
    // Without match rules only the recharge rate is needed, for the comparison after the loop.
    if (!isMatch) continue;
    const Vector2 factoryAt = dynamic_cast<IBuilding&>(factory).Position();
    // The turtle is put first 2 to the left of its factory, then 20 to the right. Only the first
    // place is near enough to cover anything, which is what the comparison with the factory's x
    // expresses.
    for (const float x : {factoryAt.x - 2, factoryAt.x + 20}) {
      turtle->SetPosition({x, factoryAt.y});
      battle.Run(2.1);
      EXPECT_EQ(x < factoryAt.x, NumOfImmune(*battle.player) > 0);
    }
  }
  // The cruiser's boost reaches the shield only in a match: a rate of 5 would become 9.
  EXPECT_FLOAT_EQ(1.8f * rates[false], rates[true]);
}

TEST(TacticalTest, ABoosterSpeedsUpWhatStandsBesideIt) {
  TestBattle battle(Quick());
  IBuilding& booster = battle.Build(Buildings::LocalBooster);
  const std::vector<ISlot*>& neighbours = battle.player->SlotAccessor().GetSlot(booster)->NeighbouringSlots();
  // Without neighbours the two loops would check nothing and the test would pass for no reason.
  ASSERT_FALSE(neighbours.empty());
  for (ISlot* slot : neighbours) EXPECT_EQ(1u, slot->BoostProviders().Count());
  booster.Destroy();
  for (ISlot* slot : neighbours) EXPECT_EQ(0u, slot->BoostProviders().Count());
}

TEST(TacticalTest, AControlTowerSpeedsUpAircraftWhileItStands) {
  TestBattle battle(Quick());
  // Keeping a reference lets the same list be read again after the tower has gone.
  const BoostProviders& boosts =
      battle.player->CruiserSpecificFactories().GlobalBoostProviders().AircraftBoostProviders;
  IBuilding& tower = battle.Build(Buildings::ControlTower);
  EXPECT_EQ(1u, boosts.Count());
  tower.Destroy();
  EXPECT_EQ(0u, boosts.Count());
}

TEST(TacticalTest, FogHidesTheCruiserOfAStealthGenerator) {
  TestBattle battle(Quick());
  battle.Build(Buildings::ShieldGenerator);
  const SceneObject& bubble = *battle.scene->FindObject("Visuals");
  // The fog changes the drawing order of the shield's bubble. The first value is kept to check at
  // the end that it comes back.
  const int overEverything = bubble.order;
  IBuilding& generator = battle.Start(Buildings::StealthGenerator);
  EXPECT_FALSE(battle.player->Fog().IsActive());
  battle.Run(20);
  EXPECT_TRUE(battle.player->Fog().IsActive());
  IBuilding& spy = battle.Build(Buildings::SpySatelliteLauncher, Faction::Reds);
  EXPECT_FALSE(battle.player->Fog().IsActive()) << "a spy satellite should see through the fog";
  const SceneObject& bank = *battle.scene->FindObject("WeakFog")->Children().front();
  // Fog() reports the change at once, but the picture takes its time: the bank is still there
  // after 0.2 s and gone 3 s later.
  battle.Run(0.2);
  EXPECT_TRUE(bank.IsActive()) << "the fog should drift away before it disappears";
  battle.Run(3);
  EXPECT_FALSE(bank.IsActive());
  spy.Destroy();
  EXPECT_TRUE(battle.player->Fog().IsActive());
  // This is a reference, so the two colour checks below read the paint as it is at that moment.
  const Paint& paint = battle.player->GameObject().Get<PaintBelow>().paint;
  battle.Run(3);
  EXPECT_LT(paint.colour.r, 1);
  EXPECT_LT(bubble.order, battle.scene->FindObject("WeakFog")->order) << "the fog should lie in front of the shield";
  generator.Destroy();
  EXPECT_FALSE(battle.player->Fog().IsActive());
  battle.Run(3);
  EXPECT_EQ(1, paint.colour.r) << "the cruiser should have its own colours again";
  EXPECT_EQ(overEverything, bubble.order);
  battle.Build(Buildings::StealthGenerator);
  battle.Run(1);
  // Nothing is expected after this. The fog and the sinking cruiser only have to get through
  // another second together.
  battle.player->Destroy();
  battle.Run(1);  // sinks in the fog
}

TEST(TacticalTest, NoShieldRevealsACruiserInFog) {
  TestBattle battle(Quick());
  battle.Build(Buildings::ShieldGenerator, Faction::Reds);
  battle.Build(Buildings::StealthGenerator, Faction::Reds);
  battle.Run(3);
  ASSERT_TRUE(battle.opponent->Fog().IsActive());
  // The opponent's fog is another object than the player's, StrongFog instead of WeakFog, and must
  // lie in front of the shield too.
  EXPECT_LT(battle.scene->FindObject("Visuals")->order, battle.scene->FindObject("StrongFog")->order);
}

TEST(TacticalTest, EveryAircraftInTheAirHearsTheSignal) {
  TestBattle battle(Quick());
  for (const Faction faction : {Faction::Blues, Faction::Reds})
    battle.Produce(data::StaticPrefabKeys::Units::Bomber, faction);
  // Searches the scene afresh on each call, because aircraft are finished and shot down while the
  // battle runs. Unfinished and destroyed ones don't count.
  const auto flying = [&] {
    std::vector<AircraftController*> found;
    for (SceneObject* object : battle.scene->FindAllWithTag("Aircraft")) {
      auto& aircraft = object->GetBelow<AircraftController>();
      if (aircraft.GetBuildableState() == BuildableState::Completed && !aircraft.IsDestroyed())
        found.push_back(&aircraft);
    }
    return found;
  };
  // Waits up to 50 s for two aircraft in the air, ideally one from each side.
  for (int i = 0; i < 100 && flying().size() < 2; ++i) battle.Run(0.5);
  for (IBuilding* building : battle.player->BuildingMonitor().AliveBuildings()) {
    if (auto* const factory = dynamic_cast<IFactory*>(building)) factory->StopBuildingUnit();  // its drones are needed
  }
  IBuilding& signal = battle.Start(Buildings::KamikazeSignal);
  size_t numOfCalled = 0;
  // The check runs inside the completion event, so the aircraft must have heard the signal by the
  // time it is announced, before they crash.
  const Subscription completion = signal.CompletedBuildable().Subscribe([&] {
    for (const AircraftController* aircraft : flying()) {
      ++numOfCalled;
      EXPECT_TRUE(aircraft->IsInKamikazeMode());
      EXPECT_EQ(Faction::Blues, aircraft->GetFaction()) << "enemy aircraft should turn against their own cruiser";
    }
  });
  battle.Run(40);
  // Guards against a signal that never finished or found the sky empty, in which case the
  // expectations in the event would not have run.
  EXPECT_GE(numOfCalled, 2u);
}

TEST(LauncherTest, TheNukeLeavesWhenTheDomeIsOpenAndWrecksTheEnemyCruiser) {
  TestBattle battle(Quick());
  battle.Build(Buildings::NukeLauncher);
  const NukeController* const nuke = battle.scene->FindFirst<NukeController>();
  ASSERT_TRUE(nuke && nuke->IsFlying());
  const Vector2 silo = nuke->GameObject().WorldPosition();
  battle.Run(2.5);
  // Exact equality is intended: until the dome is open the nuke must not move at all.
  EXPECT_EQ(silo.y, nuke->GameObject().WorldPosition().y);
  battle.Run(4);
  EXPECT_GT(nuke->GameObject().WorldPosition().y, silo.y + 4);
  battle.Run(40);
  EXPECT_FALSE(nuke->IsFlying());
  // The share of health lost: 400 left of 1000 gives 0.6. The hit must hurt badly without sinking
  // a cruiser by itself.
  const float lost = 1 - battle.opponent->Health() / battle.opponent->MaxHealth();
  EXPECT_GT(lost, 0.3f);
  EXPECT_LT(lost, 0.8f);
}

TEST(LauncherTest, BuildingsNearANukesCraterAreBlackUntilTheWindHasCleanedThem) {
  TestBattle battle(Quick());
  IBuilding& tower = battle.Build(Buildings::ControlTower, Faction::Reds);
  const Leaning& look = tower.GameObject().Get<Leaning>();
  // Burns the hull directly, 4 to the right of the tower, which saves launching a nuke.
  battle.opponent->GameObject().GetBelow<HullDamage>().Burn(tower.Position() + Vector2{4, 0});
  battle.Run(5);
  EXPECT_GT(look.Soot(), 0.5f);
  battle.Run(90);
  EXPECT_EQ(0, look.Soot());
}

TEST(LauncherTest, AShellsHitJoltsTheHullForAMoment) {
  TestBattle battle(Quick());
  battle.Build(Buildings::Artillery);
  const Leaning& hull = battle.opponent->GameObject().GetBelow<Leaning>();
  // The starting position is copied into the lambda. The result is how far the present lean moves
  // that point sideways, with positive values to the right.
  const auto pushed = [&, at = battle.opponent->Position()] { return hull.LeanNow().Point(at).x - at.x; };
  constexpr float visible = 0.02f, step = 0.05f, longestInS = 20;
  // The jolt is over within half a second, so small steps are needed to catch it while the shell's
  // arrival is unknown. If it never comes, the loop ends after 20 s and the next expectation
  // fails.
  for (float time = 0; time < longestInS && pushed() < visible; time += step) battle.Run(step);
  EXPECT_GT(pushed(), visible);
  battle.Run(0.5f);
  EXPECT_LT(std::abs(pushed()), 0.01f);
}

TEST(LauncherTest, ANukeKicksTheHullDownWhereItStrikesUntilItRightsItself) {
  for (const float side : {-6.0f, 6.0f}) {
    TestBattle battle(Quick());
    const Leaning& hull = battle.opponent->GameObject().GetBelow<Leaning>();
    const Vector2 middle = battle.opponent->Position(), struck = middle + Vector2{side, 0};
    // Compares the heights of two points that are level on an upright hull. The result is positive
    // when the struck side is lower: a middle at 0 and a struck point at -0.3 give 0.3.
    const auto sinks = [&] { return hull.LeanNow().Point(middle).y - hull.LeanNow().Point(struck).y; };
    battle.opponent->GameObject().GetBelow<HullDamage>().Burn(struck);
    battle.Run(2);
    EXPECT_GT(sinks(), 0.25f) << side;
    battle.Run(10);
    EXPECT_LT(std::abs(sinks()), 0.1f) << side;
  }
}

TEST(LauncherTest, ANukeHurtsABossesBodyThoughNoPlayerMayBuildOneAgainstIt) {
  BattleRules rules = Quick();
  // The launcher is on the player's list, so the refusal below can't come from a missing
  // permission.
  rules.Of(Faction::Blues).buildings = {Buildings::NukeLauncher, Buildings::Artillery};
  TestBattle battle(rules, data::StaticPrefabKeys::Hulls::Trident, data::StaticPrefabKeys::Hulls::ManOfWarBoss);
  ISlot& platform = *battle.player->SlotAccessor().GetFreeSlot({SlotType::Platform});
  EXPECT_FALSE(battle.player->Commands().Construct(platform, battle.Prefab(Buildings::NukeLauncher)));
  // Build gets past the refusal that Construct gave, so the damage to a boss can be measured all
  // the same.
  battle.Build(Buildings::NukeLauncher);
  battle.Run(40);
  const float lost = 1 - battle.opponent->Health() / battle.opponent->MaxHealth();
  EXPECT_GT(lost, 0.05f);
  // A boss loses between 5 and 20 percent, where an ordinary cruiser loses 30 to 80.
  EXPECT_LT(lost, 0.2f);
}

TEST(LauncherTest, ANukeGoesDownWithTheSiloThatNeverOpened) {
  TestBattle battle(Quick());
  IBuilding& launcher = battle.Build(Buildings::NukeLauncher);
  ASSERT_TRUE(battle.scene->FindFirst<NukeController>());
  // Destroyed before any time has passed, while the nuke still waits behind the closed dome.
  launcher.Destroy();
  battle.Run(60);
  EXPECT_FALSE(battle.scene->FindFirst<NukeController>());
  // The nuke must have vanished without striking, so the opponent's health is still exactly full.
  EXPECT_EQ(battle.opponent->MaxHealth(), battle.opponent->Health());
}

}  // namespace
}  // namespace warfleet::battle
