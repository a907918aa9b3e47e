/*
 * Constructs, damages and destroys buildings and cruisers in simulated battles and checks what
 * becomes of their health, builders, slots and drawings. Most tests create a battle of their own,
 * begin or complete buildings in it, let time pass with Run and then look at the result, so they
 * share no state. What is checked without a Run in between has to happen within the call itself,
 * while repairs, fading and the clearing of slots need time. The boosts are tested in a bare scene
 * without a battle, and the last test also draws into a surface in memory.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include "battle/buildables/aircraft/satellites.h"
#include "battle/buildables/boosts.h"
#include "battle/buildables/health_bar.h"
#include "battle/buildables/variants.h"
#include "battle/combat/damage.h"
#include "battle/hulls/hull_damage.h"
#include "battle/hulls/ruins.h"
#include "battle/hulls/slots.h"
#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/sprites.h"
#include "engine/drawing/textures.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;

TEST(BuildingTest, DronesBuildItUpAndAStationBringsMore) {
  TestBattle battle;
  const int before = battle.player->DroneManager().NumOfDrones();
  IBuilding& station = battle.Start(Buildings::DroneStation);
  const SpriteRenderer& picture = station.GameObject().GetBelow<SpriteRenderer>();
  EXPECT_EQ(BuildableState::InProgress, station.GetBuildableState());
  EXPECT_EQ(1, station.Health());
  EXPECT_EQ(before, station.DroneConsumer()->NumOfDrones());
  // Work is drones times seconds, and the player's drones work twice as fast.
  const float expected = station.CostInDroneS() / (2 * before);
  battle.Run(expected * 0.5f);
  EXPECT_NEAR(0.5f, station.BuildProgress(), 0.03f);
  EXPECT_NEAR(0.5f, picture.built, 0.03f);
  // The station loses a fifth of its health halfway through. Construction goes on adding health,
  // but must not make up for this loss.
  station.TakeDamage(0.2f * station.MaxHealth(), nullptr);
  // Together with the first half this makes 1.05 of the expected time, a small reserve so that
  // rounding to frames can't leave the station unfinished.
  battle.Run(expected * 0.55f);
  EXPECT_EQ(BuildableState::Completed, station.GetBuildableState());
  EXPECT_EQ(1, picture.built);
  EXPECT_EQ(before + 2, battle.player->DroneManager().NumOfDrones());
  EXPECT_LT(station.Health(), station.MaxHealth()) << "damage taken during construction should remain";
  battle.Run(30);
  EXPECT_EQ(station.MaxHealth(), station.Health()) << "damage should be repaired after construction";
  station.Destroy();
  // The station takes its two drones with it at once, while its slot is kept for about another
  // second, as the next lines show.
  EXPECT_EQ(before, battle.player->DroneManager().NumOfDrones());
  ISlot& slot = *battle.player->SlotAccessor().GetSlots(station.GetSlotSpecification()).front();
  EXPECT_TRUE(battle.player->SlotAccessor().GetSlot(station));
  battle.Run(1.1);
  EXPECT_FALSE(battle.player->SlotAccessor().GetSlot(station));
  EXPECT_TRUE(slot.IsFree());
}

TEST(SlotTest, IsLitAgainWhenWhatWasJustPlacedThereIsLost) {
  TestBattle battle({.combat = CombatRules::ForMatch()});  // in a match, the slot of a lost building is free at once
  // The slots are lit before the turret is begun, so the slot has to remember that it was lit
  // while the turret stands on it.
  battle.player->SlotHighlighter().HighlightAvailableSlots(
      battle.Prefab(Buildings::AntiShipTurret).Buildable().GetSlotSpecification());
  IBuilding& turret = battle.Start(Buildings::AntiShipTurret);
  ISlot& slot = *battle.player->SlotAccessor().GetSlot(turret);
  turret.Destroy();
  EXPECT_TRUE(slot.IsVisible());
  battle.Run(1);
  EXPECT_TRUE(slot.IsVisible()) << "the end of the placement effect should not hide the slot";
  slot.SetPlacementFeedbackActive(true);  // simulates a guest's order that the host refuses
  battle.Run(1);
  EXPECT_TRUE(slot.IsVisible());
}

TEST(BuildingTest, ItsHealthBarShowsHitsButNotConstruction) {
  TestBattle battle;
  IBuilding& station = battle.Start(Buildings::DroneStation);
  const FillImage& bar = station.HealthBar().GameObject().Child("Fill").Get<FillImage>();
  // Lets time pass and returns how opaque the bar is, with 0 for a bar that is switched off.
  const auto seenAfter = [&](double seconds) {
    battle.Run(seconds);
    return bar.Enabled() ? bar.colour.a : 0;
  };
  EXPECT_EQ(0, seenAfter(0.5)) << "the drawing already shows the progress of construction";
  station.TakeDamage(1, nullptr);
  EXPECT_EQ(1, seenAfter(0.1));
  // The hit is now 2.1 s old, and the bar has faded again.
  EXPECT_EQ(0, seenAfter(2));
  // Sets the health directly instead of dealing damage. The bar must tell the two apart, although
  // the health drops by a tenth.
  dynamic_cast<Target&>(station).ApplyHealth(station.Health() * 0.9f);
  EXPECT_EQ(0, seenAfter(0.1)) << "a correction from the host is no hit";
}

TEST(BuildingTest, ItsHealthBarIsLeftOutOfWideViewsWhileItIsBarelyScratched) {
  TestBattle battle;
  IBuilding& turret = battle.Build(Buildings::AntiShipTurret);
  Camera& camera = battle.scene->AddObject("Camera").Add<Camera>();
  const FillImage& bar = turret.HealthBar().GameObject().Child("Fill").Get<FillImage>();
  // The camera's size is half the height of its view, hence the division. The losses add up from
  // call to call.
  const auto seenAfterLosing = [&](float share, float viewHeightInM) {
    camera.orthographicSize = viewHeightInM / 2;
    turret.TakeDamage(share * turret.MaxHealth(), nullptr);
    battle.Run(0.05);
    return bar.colour.a;
  };
  constexpr float oneCruiser = 30, wholeBattle = 60;
  // After a loss of 2% the bar is seen in the close view. At about 4% it is left out of the wide
  // one, and at about 34% it is shown there, too.
  EXPECT_EQ(1, seenAfterLosing(0.02f, oneCruiser));
  EXPECT_EQ(0, seenAfterLosing(0.02f, wholeBattle));
  EXPECT_EQ(1, seenAfterLosing(0.3f, wholeBattle));
}

TEST(BuildingTest, ANewStationsBuildersResumeABuildingThatNeedsMany) {
  TestBattle battle;
  IBuilding& lost = battle.Build(Buildings::DroneStation);
  IBuilding& ultra = battle.Start(Buildings::UltraCIWS);
  // Without the station there are too few builders for this building, so it is paused rather than
  // continued slowly. The next station has to resume it without an order.
  lost.Destroy();
  EXPECT_EQ(BuildableState::Paused, ultra.GetBuildableState());
  battle.Build(Buildings::DroneStation);
  EXPECT_EQ(BuildableState::InProgress, ultra.GetBuildableState());
}

TEST(BuildingTest, DiesInTheFrameInWhichItIsFinished) {
  TestBattle battle;
  const int before = battle.player->DroneManager().NumOfDrones();
  IBuilding& first = battle.Start(Buildings::DroneStation);
  // Destroys the station from within its own message that it is completed. Its additional drones
  // must not remain, whichever of the two is handled first.
  const Subscription blow = first.CompletedBuildable().Subscribe([&] { first.Destroy(); });
  battle.Run(20);
  EXPECT_TRUE(first.IsDestroyed());
  EXPECT_EQ(before, battle.player->DroneManager().NumOfDrones());
  IBuilding& second = battle.Start(Buildings::DroneStation);
  // This blow comes a little earlier, when the progress has reached 1 but the station does not yet
  // count as completed. The rest of that step must not complete a destroyed building.
  const Subscription earlier = second.BuildableProgress().Subscribe([&] {
    if (second.BuildProgress() == 1) second.Destroy();
  });
  battle.Run(20);
  EXPECT_TRUE(second.IsDestroyed());
  EXPECT_NE(BuildableState::Completed, second.GetBuildableState());
  EXPECT_EQ(before, battle.player->DroneManager().NumOfDrones());
}

TEST(BuildingTest, IsAPlanThatNothingHitsUntilADroneComes) {
  TestBattle battle;
  battle.Start(Buildings::DroneStation);  // takes all drones
  IBuilding& turret = battle.Start(Buildings::AntiShipTurret);
  const auto blast = [&] {
    ApplyAreaOfEffectDamage(battle.scene->GetPhysics(), DamageStats(50, 1), turret.Position(), nullptr);
  };
  blast();
  EXPECT_FALSE(turret.IsDestroyed());
  // The opponent can't choose the plan as a target either, so the command is refused and returns
  // false.
  EXPECT_FALSE(battle.battle->CommandsOf(Faction::Reds).ToggleChosenTarget(turret));
  // Brings drones to the turret, which turns the plan into a building that can be chosen and hit.
  turret.ToggleDroneConsumerFocusCommand().Execute();
  EXPECT_TRUE(battle.battle->CommandsOf(Faction::Reds).ToggleChosenTarget(turret));
  blast();
  EXPECT_TRUE(turret.IsDestroyed());
}

TEST(BoostTest, CountsOnceForEachListThatBringsIt) {
  Scene scene("Boosts");
  BoostFactory factory(scene);
  BoostProviders lists[2];
  IBoostProvider& provider = factory.CreateBoostProvider(1.5f);
  IBoostable& boosted = factory.CreateBoostable();
  IBoostableGroup& group = factory.CreateBoostableGroup();
  group.AddBoostable(boosted);
  // The same provider goes into both lists, and its factor applies once for each: 1.5 * 1.5 =
  // 2.25. Removing it from one list leaves 1.5, and removing it from the other leaves 1.
  for (BoostProviders& list : lists) {
    list.Add(&provider);
    group.AddBoostProvidersList(list);
  }
  EXPECT_FLOAT_EQ(2.25f, boosted.BoostMultiplier());
  // The lists already belong to the group here, so the boost has to follow later changes to them.
  lists[0].Remove(&provider);
  EXPECT_FLOAT_EQ(1.5f, boosted.BoostMultiplier());
  lists[1].Remove(&provider);
  EXPECT_FLOAT_EQ(1, boosted.BoostMultiplier());
}

TEST(BuildingTest, InAMatchItFreesItsSlotAtOnceAndASatelliteHasItsLaunchersVariant) {
  // Both kinds of battle run through the same steps. In a match the slot is free right after the
  // loss, otherwise about a second later, and the satellite takes over its launcher's variant in a
  // match alone.
  for (const bool isMatch : {false, true}) {
    BattleRules rules;
    rules.isRich = rules.isTurbo = true;
    if (isMatch) rules.combat = CombatRules::ForMatch();
    const int variant = rules.sides[0].variants["SpySatelliteLauncher"] = FindVariantsOf("SpySatelliteLauncher").back();
    TestBattle battle(rules);
    IBuilding& launcher = battle.Build(Buildings::SpySatelliteLauncher);
    EXPECT_EQ(variant, launcher.VariantIndex());
    EXPECT_EQ(isMatch ? variant : -1, battle.scene->FindFirst<SatelliteController>()->VariantIndex());

    ISlot& slot = *battle.player->SlotAccessor().GetSlot(launcher);
    battle.Run(2);  // until its placement has been shown
    battle.player->SlotHighlighter().HighlightAvailableSlots(launcher.GetSlotSpecification());
    // The launcher still occupies the slot, so it is not offered. The highlighting stays on, which
    // is why the slot can light up once it is free.
    EXPECT_FALSE(slot.IsVisible());
    launcher.Destroy();
    EXPECT_EQ(isMatch, slot.IsFree());
    EXPECT_EQ(isMatch, slot.IsVisible()) << "a slot that is free should be offered for the next building";
    battle.Run(1.1);
    EXPECT_TRUE(slot.IsFree());
  }
}

TEST(CruiserTest, StandsWhereItsDrawingSaysAndIsMirroredForTheOpponent) {
  TestBattle battle;
  const auto& deck = battle.player->SlotAccessor().GetSlots({SlotType::Deck});
  ASSERT_GE(deck.size(), 3u);
  // The player's ship faces right, so from the bow to the stern x has to decrease.
  for (size_t i = 1; i < deck.size(); ++i)
    EXPECT_LT(deck[i]->Position().x, deck[i - 1]->Position().x) << "deck slots should be sorted from the bow";
  EXPECT_LT(battle.player->Position().x, battle.opponent->Position().x);
  IBuilding& station = battle.Start(Buildings::DroneStation, Faction::Reds);
  EXPECT_TRUE(station.GameObject().IsMirrored());
  // The placement point is mirrored along with the hull, so the station has to stand where the
  // mirrored point lies.
  EXPECT_NEAR(battle.opponent->SlotAccessor().GetSlot(station)->BuildingPlacementPoint().x, station.Position().x,
              0.001f);
  EXPECT_NEAR(battle.opponent->SlotAccessor().GetSlot(station)->BuildingPlacementPoint().y, station.Position().y,
              0.001f);
}

TEST(CruiserTest, ShowsItsDamage) {
  TestBattle battle;
  Cruiser& cruiser = *battle.opponent;
  // Gives the hull a moment to react and counts the wounds whose scorch is shown.
  const auto scorched = [&] {
    battle.Run(0.1);
    int count = 0;
    for (const HullWound* wound : cruiser.GameObject().FindAllBelow<HullWound>())
      count += wound->GameObject().Child("Scorch").IsActive();
    return count;
  };
  const std::pair<float, int> wounds[] = {{0.85f, 0}, {0.7f, 1}, {0.45f, 2}, {0.3f, 3}, {0.05f, 3}};  // by health left
  for (const auto& [left, count] : wounds) {
    // Takes off the difference to the share wanted, so the steps don't add up: from 0.85 to 0.7,
    // for example, this is 15% of the full health.
    cruiser.TakeDamage(cruiser.Health() - left * cruiser.MaxHealth(), nullptr);
    EXPECT_EQ(count, scorched()) << left;
  }
  // The hull takes some time to tilt and to blacken.
  battle.Run(8);
  const SceneObject& hull = cruiser.GameObject();
  const Vector2 bow = cruiser.Position() + Vector2{-15, 0};  // it faces left
  // Fifteen metres ahead of its middle, the hull is drawn more than 0.6 m lower than it stands in
  // the simulation.
  EXPECT_LT(DrawnElsewhere::Offset(hull, bow).y, -0.6f) << "the hull should list, and be pressed where it is drawn";
  EXPECT_LT(hull.Get<SpriteRenderer>().paint.colour.r, 0.5f) << "the hull should be black with soot";
}

TEST(CruiserTest, RichModeQuadruplesDronesAndTheOpponentsHullIsNotRepaired) {
  BattleRules rules;
  rules.isRich = true;
  TestBattle battle(rules);
  EXPECT_EQ(4 * battle.player->NumOfDrones(), battle.player->DroneManager().NumOfDrones());
  battle.player->TakeDamage(100, nullptr);
  battle.opponent->TakeDamage(100, nullptr);
  // Long enough for the player's builders to repair 100 points, so the opponent's unchanged loss
  // is not just a matter of time.
  battle.Run(20);
  EXPECT_EQ(battle.player->MaxHealth(), battle.player->Health());
  EXPECT_EQ(battle.opponent->MaxHealth() - 100, battle.opponent->Health());
}

// Builders hover over the whole turret, and a press on its base selects it.
TEST(BuildingTest, ATurretIsAsLargeAsItsBaseAndBarrelTogether) {
  TestBattle battle;
  const auto& turret = dynamic_cast<const Buildable&>(battle.Start(Buildings::AntiAirTurret));
  for (const SpriteRenderer* renderer : turret.InGameRenderers()) {
    // The bounds are in world coordinates and the area is relative to the turret, so its position
    // is subtracted. A centimetre is allowed for rounding.
    const Bounds drawn = renderer->WorldBounds();
    EXPECT_LE(turret.Area().min.y, drawn.min.y - turret.Position().y + 0.01f);
    EXPECT_GE(turret.Area().max.y, drawn.max.y - turret.Position().y - 0.01f);
  }
}

TEST(RuinTest, LiesWhereABuildingFellUntilTheNextOneIsBegun) {
  TestBattle battle;
  const data::BuildingKey& key = data::StaticPrefabKeys::Buildings::AntiAirTurret;
  IBuilding& building = battle.Build(key);
  ISlot& slot = *battle.player->SlotAccessor().GetSlot(building);
  const SceneObject& ruin = dynamic_cast<Slot&>(slot).GameObject().Child("Ruin");
  EXPECT_FALSE(ruin.IsActive());
  building.Destroy();
  EXPECT_TRUE(ruin.IsActive());
  battle.Run(2);
  ASSERT_TRUE(slot.IsFree());
  // The ruin belongs to the slot and is used again, so the next building has to stand in the same
  // slot. Beginning it clears the old ruin away.
  IBuilding& next = battle.player->ConstructBuilding(battle.Prefab(key), slot);
  battle.Run(2.1);  // until the debris has fallen into the sea
  EXPECT_FALSE(ruin.IsActive());
  next.Destroy();
  EXPECT_TRUE(ruin.IsActive());
  battle.Run(20);
  EXPECT_FALSE(ruin.IsActive());  // it burns out by itself
}

// Draws the ruin alone into an image and looks for the lowest row that shows any of it. If the
// wreck sank through the deck, this row would move down.
TEST(RuinTest, TheDeckHidesWhatHasSunkIntoIt) {
  constexpr int size = 400, pixelsPerM = 20;
  const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> surface{
      SDL_CreateRGBSurfaceWithFormat(0, size, size, 32, SDL_PIXELFORMAT_ARGB8888), SDL_FreeSurface};
  // Declared after the surface it draws on, so that it is destroyed first.
  const std::unique_ptr<SDL_Renderer, void (*)(SDL_Renderer*)> renderer{SDL_CreateSoftwareRenderer(surface.get()),
                                                                        SDL_DestroyRenderer};
  Textures textures{*renderer};
  // Pictures are loaded before they are drawn, since a first image without them would give a wrong
  // row to compare with.
  textures.SetSynchronous(true);
  Painter painter(renderer.get(), textures);

  TestBattle battle;
  const IBuildableWrapper<IBuilding>& turret = battle.Prefab(Buildings::AntiAirTurret);
  const auto& slots = battle.player->SlotAccessor().GetSlots(turret.Buildable().GetSlotSpecification());
  ISlot& lowest = **std::ranges::min_element(slots, {}, [](const ISlot* slot) { return slot->Position().y; });
  IBuilding& building = battle.player->ConstructBuilding(turret, lowest);
  battle.Run(60);
  const auto& ruin = lowest.GameObject().Child("Ruin").Get<Ruin>();
  const auto findLowestRow = [&] {
    SDL_FillRect(surface.get(), nullptr, 0);
    textures.BeginFrame();
    painter.Begin(size, size);
    // Puts the origin into the middle and turns the y axis round, with 20 pixels for a metre. A
    // point 1 m above the origin is thus drawn in row 200 - 20 = 180.
    painter.state.frame = {pixelsPerM, 0, 0, -pixelsPerM, size / 2, size / 2};
    ruin.Draw(painter);
    painter.Flush();
    // Both the painter and the renderer may hold back drawing commands, so both are flushed before
    // the pixels are read.
    SDL_RenderFlush(renderer.get());
    const auto* const pixels = static_cast<const uint32_t*>(surface->pixels);
    // Goes up from the last row until one has a pixel that is not cleared, and ends at -1 if
    // nothing was drawn.
    int row = size - 1;
    while (row >= 0 && std::all_of(pixels + row * size, pixels + (row + 1) * size, [](uint32_t c) { return c == 0; }))
      --row;
    return row;
  };

  building.Destroy();
  const int foot = findLowestRow();
  ASSERT_GT(foot, 0);
  for (int i = 0; i < 10; ++i) {  // meanwhile, the barrels fly up
    battle.Run(0.1);
    // Two rows are 0.1 m here, which leaves room for the soft edges of the drawing.
    EXPECT_LE(findLowestRow(), foot + 2);
  }
}

}  // namespace
}  // namespace warfleet::battle
