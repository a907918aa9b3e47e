/*
 * Destroys cruisers in a TestBattle and checks what follows: one event that tells whether the
 * player won, and a CruiserDeathExplosion, found in the scene by its type, whose pieces take over
 * the ship's place and look. The sinking is followed by running the battle for some seconds and
 * comparing heights.
 */
#include "battle/hulls/cruiser_deaths.h"

#include <gtest/gtest.h>

#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

TEST(CruiserDeathTest, ReportsTheWinnerOnce) {
  TestBattle battle;
  CruiserDestroyedMonitor monitor(*battle.player, *battle.opponent);
  std::vector<bool> victories;
  const Subscription end = monitor.CruiserDestroyed().Subscribe(
      [&](const CruiserDestroyedEventArgs& args) { victories.push_back(args.WasPlayerVictory); });
  battle.opponent->Destroy();
  // The player's ship goes down after the battle is decided. A second event would add a false to
  // the list, which must hold a single true.
  battle.player->Destroy();
  EXPECT_EQ(std::vector<bool>{true}, victories);
}

TEST(CruiserDeathTest, WrecksLieWhereTheCruiserWasAndSink) {
  BattleRules rules;
  rules.Of(Faction::Blues).bodykit = 0;  // a bodykit of the Trident
  TestBattle battle(rules);
  battle.player->Destroy();
  const auto* const death = battle.scene->FindFirst<CruiserDeathExplosion>();
  ASSERT_TRUE(death);
  EXPECT_EQ(battle.player->Position(), death->GameObject().WorldPosition());
  const SpriteRenderer& stern = death->GameObject().Child("Stern").Get<SpriteRenderer>();
  EXPECT_EQ("wreck-Trident-0", stern.sprite->name);
  EXPECT_EQ("Bodykit000", stern.paint.look);
  EXPECT_LT(stern.GameObject().WorldPosition().x, battle.player->Position().x);
  battle.Run(10);  // until the player leaves the scene, who should still see the raised stern
  EXPECT_GT(stern.GameObject().WorldPosition().y, -3);
  battle.Run(5);
  EXPECT_LT(stern.GameObject().WorldPosition().y, -10);
  battle.Run(5);
  EXPECT_FALSE(death->GameObject().IsActive());
}

TEST(CruiserDeathTest, ABossLeavesTheWreckOfTheShipThatWasSeen) {
  using Hulls = data::StaticPrefabKeys::Hulls;
  for (const data::HullKey& key : {Hulls::HuntressBoss, Hulls::ManOfWarBoss}) {
    TestBattle battle({}, key);
    const Cruiser& boss = *battle.player;
    const Picture& whole = *boss.VisibleSprite();
    const Affine seen = boss.VisibleObject().ToWorld();
    battle.player->Destroy();
    const auto* const death = battle.scene->FindFirst<CruiserDeathExplosion>();
    ASSERT_TRUE(death);
    // Begins as a point at the ship's position and grows until it encloses the three pieces.
    Bounds wreck{boss.Position(), boss.Position()};
    for (const char* piece : {"Stern", "Middle", "Bow"}) {
      const SpriteRenderer& renderer = death->GameObject().Child(piece).Get<SpriteRenderer>();
      // The first five characters of the whole ship's sprite name are cut off; the wreck's name
      // must go on with the rest.
      EXPECT_TRUE(renderer.sprite->name.starts_with("wreck-" + whole.name.substr(5))) << renderer.sprite->name;
      wreck.Include(renderer.WorldBounds().min);
      wreck.Include(renderer.WorldBounds().max);
    }
    // A mirrored ship turns the vector's x negative, hence the absolute value.
    EXPECT_NEAR(std::abs(seen.Vector(whole.box.Size()).x), wreck.Size().x, 0.1f);
    EXPECT_NEAR(seen.Point(whole.box.min).y, wreck.min.y, 0.1f);
  }
}

}  // namespace
}  // namespace warfleet::battle
