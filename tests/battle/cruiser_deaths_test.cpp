#include "battle/hulls/cruiser_deaths.h"

#include <gtest/gtest.h>

#include "engine/picture.h"
#include "engine/sprites.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

TEST(CruiserDeathTest, TellsOnceWhoHasWon) {
  TestBattle battle;
  CruiserDestroyedMonitor monitor(*battle.player, *battle.opponent);
  std::vector<bool> victories;
  const Subscription end = monitor.CruiserDestroyed().Subscribe(
      [&](const CruiserDestroyedEventArgs& args) { victories.push_back(args.WasPlayerVictory); });
  battle.opponent->Destroy();
  battle.player->Destroy();
  EXPECT_EQ(std::vector<bool>{true}, victories);
}

TEST(CruiserDeathTest, WrecksLieWhereTheCruiserWasAndSink) {
  BattleRules rules;
  rules.Of(Faction::Blues).bodykit = 0;  // of the Trident
  TestBattle battle(rules);
  battle.player->Destroy();
  const auto* const death = battle.scene->FindFirst<CruiserDeathExplosion>();
  ASSERT_TRUE(death);
  EXPECT_EQ(battle.player->Position(), death->GameObject().WorldPosition());
  const SpriteRenderer& stern = death->GameObject().Child("Stern").Get<SpriteRenderer>();
  EXPECT_EQ("wreck-Trident-0", stern.sprite->name);
  EXPECT_EQ("Bodykit000", stern.paint.look);
  EXPECT_LT(stern.GameObject().WorldPosition().x, battle.player->Position().x);
  battle.Run(10);
  EXPECT_LT(stern.GameObject().WorldPosition().y, -10);
  battle.Run(10);
  EXPECT_FALSE(death->GameObject().IsActive());
}

}  // namespace
}  // namespace warfleet::battle
