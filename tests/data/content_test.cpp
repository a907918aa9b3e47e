/*
 * Checks the game's built-in content against fixed numbers: table sizes, chosen rows, loot, the
 * starting fleet, shop prices, build orders and strategies. Most tests build their own StaticData
 * and read tables from it; the loot tests also apply items to a GameModel and look at what changed
 * there. ShopCatalogueTest needs no StaticData, because a default GameModel already holds the
 * catalogue. A deliberate change of content therefore needs the matching number changed here.
 */
#include <gtest/gtest.h>

#include "core/random_generator.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/static_sound_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

using namespace StaticPrefabKeys;

TEST(LevelsTest, RowsAreAsDesigned) {
  const StaticData data;
  // ASSERT, not EXPECT, because the loop below indexes 40 rows and must not run on a shorter
  // table.
  ASSERT_EQ(40u, data.Levels().size());
  for (int i = 0; i < 40; ++i) {
    // Levels count from 1 but their rows from 0, so row 0 is level 1 and row 14, checked below, is
    // level 15. Each level also takes the captain key with its own number.
    EXPECT_EQ(i + 1, data.Levels()[i].Num);
    EXPECT_EQ(CaptainExos::GetCaptainExoKey(i + 1), data.Levels()[i].Captains);
  }
  EXPECT_EQ(Hulls::ManOfWarBoss, data.Levels()[14].Hull);
  EXPECT_EQ(Hulls::HuntressBoss, data.Levels()[30].Hull);
  EXPECT_EQ("againagain", data.Levels()[28].MusicKeys.ToString());
  EXPECT_EQ("Skybox7-Midnight", data.Levels()[39].SkyMaterialName);

  ASSERT_EQ(24u, data.SideQuests().size());
  // Side quests count from 0, unlike levels, so here the number and the row index are the same.
  for (int i = 0; i < 24; ++i) EXPECT_EQ(i, data.SideQuests()[i].SideLevelNum);
  const SideQuestData& thirteenth = data.SideQuests()[13];
  EXPECT_EQ(0, thirteenth.UnlockRequirementLevel);
  EXPECT_EQ(3, thirteenth.RequiredSideQuestID);
  EXPECT_EQ(CaptainExos::GetCaptainExoKey(15), thirteenth.EnemyCaptainExo);
  EXPECT_EQ(Hulls::FortressPrime, data.SideQuests()[23].Hull);
  EXPECT_EQ("fortress", data.SideQuests()[23].MusicBackgroundKey.ToString());

  ASSERT_EQ(9u, data.PvPLevels().size());
  // PvP levels are looked up by map, not by position; at() throws if the map has no entry.
  EXPECT_EQ(Hulls::TasDevil, data.PvPLevels().at(Map::RioBattlesport).Hull);
}

// Each item is in the loot of the level and the side quest that its row names, and nowhere else.
TEST(UnlocksTest, EachVictoryBringsWhatItsRowsSay) {
  const StaticData data;
  // Both maps go from a victory, such as "level 3" or "quest 7", to the names of the items it
  // brings. One is filled from the rows and the other from the loot. Sets make the comparison
  // independent of the order of items.
  std::map<std::string, std::set<std::string>> expected, brought;
  const auto expect = [&](const auto& rows) {
    for (const auto& [key, unlock] : rows) {
      // A row names the level at which an item is available, and the victory one level earlier
      // brings it: level 1 gives "level 0", the loot at the start. Rows beyond the last loot are
      // left out. A row with level 0 would give "level -1", which the loops below never visit, so
      // the test would fail.
      if (unlock.level <= data.LastLevelWithLoot() + 1)
        expected["level " + std::to_string(unlock.level - 1)].insert(key.PrefabName());
      // A number outside the range of side quests means that no side quest brings the item.
      if (unlock.sideQuest >= 0 && unlock.sideQuest < StaticData::NUM_OF_SIDEQUESTS)
        expected["quest " + std::to_string(unlock.sideQuest)].insert(key.PrefabName());
    }
  };
  expect(Buildings::Rows());
  expect(Units::Rows());
  expect(Hulls::Rows());
  const auto game = data.CreateInitialGameModel();
  // Applies each loot to the same model, so unlocks add up from victory to victory. An item listed
  // twice in one loot fails at insert(), while the same item in a level and in a side quest is
  // allowed.
  const auto bring = [&brought, &game](const std::string& victory, const Loot& loot) {
    EXPECT_FALSE(loot.Items().empty()) << victory << " has no loot";
    for (const auto& item : loot.Items()) {
      EXPECT_TRUE(brought[victory].insert(item->ItemKey().PrefabName()).second);
      item->UnlockItem(*game);
      EXPECT_TRUE(item->IsUnlocked(*game)) << item->ItemKey().PrefabName();
    }
  };
  for (int level = 0; level <= data.LastLevelWithLoot(); ++level)
    bring("level " + std::to_string(level), data.GetLevelLoot(level));
  for (int quest = 0; quest < StaticData::NUM_OF_SIDEQUESTS; ++quest)
    bring("quest " + std::to_string(quest), data.GetSideQuestLoot(quest));
  // Comparing whole maps finds errors both ways: an item that no loot brings, and an item in a
  // loot that its row doesn't name.
  EXPECT_EQ(expected, brought);
  // Asking for loot past the last level gives an empty list instead of throwing.
  EXPECT_TRUE(data.GetLevelLoot(data.LastLevelWithLoot() + 1).Items().empty());

  const auto& start = data.GetLevelLoot(0).Items();  // hulls first, then units, then buildings
  EXPECT_EQ(Hulls::Trident.PrefabName(), start.front()->ItemKey().PrefabName());
  EXPECT_EQ(Units::Bomber.PrefabName(), start[1]->ItemKey().PrefabName());
  EXPECT_EQ(95, data.BuildingUnlockLevel(Buildings::GlobeShield));
  EXPECT_EQ(9, data.UnitUnlockSideQuest(Units::StratBomber));
  // An item that no side quest, or no level, unlocks has no number to return. The lookups throw
  // then, so callers must expect that or ask only about items that have one.
  EXPECT_THROW(data.UnitUnlockSideQuest(Units::Bomber), std::out_of_range);
  EXPECT_THROW(data.UnitUnlockLevel(Units::TestAircraft), std::out_of_range);
}

TEST(UnlocksTest, ANewPlayerHasAModestFleet) {
  const StaticData data;
  const GameModel& game = *data.InitialGameModel();
  EXPECT_EQ(std::vector{Hulls::Trident}, game.UnlockedHulls());
  EXPECT_EQ(6u, game.UnlockedBuildings().size());
  EXPECT_EQ(2u, game.UnlockedUnits().size());
  EXPECT_EQ(3, game.PlayerLoadout->GetBuildingListSize(BuildingCategory::Factory));
  EXPECT_EQ(0, game.PlayerLoadout->GetBuildingListSize(BuildingCategory::Ultra));
  EXPECT_EQ(*game.PlayerLoadout->CurrentHeckles, game.GetHeckles());
  // The model keeps heckles as indices into game.Heckles, while ownership is a flag on the item
  // itself. The two have to agree.
  for (const int heckle : game.GetHeckles()) EXPECT_TRUE(game.Heckles[heckle]->isOwned);

  const LockedInformation locked(game, data);
  EXPECT_EQ(1, locked.NumOfLevelsUnlocked());
  const auto count = [](const auto& keys, auto isOfKind) { return std::ranges::count_if(keys, isOfKind); };
  // All hulls but one are locked, since Trident is the only one unlocked above. In the same way
  // one naval unit is subtracted below, but nothing from the ultras, as none is unlocked at the
  // start.
  EXPECT_EQ(static_cast<int>(data.HullKeys().size()) - 1, locked.NumOfLockedHulls());
  EXPECT_EQ(count(data.BuildingKeys(),
                  [](const BuildingKey& key) { return key.GetBuildingCategory() == BuildingCategory::Ultra; }),
            locked.NumOfLockedBuildings(BuildingCategory::Ultra));
  EXPECT_EQ(count(data.UnitKeys(), [](const UnitKey& key) { return key.GetUnitCategory() == UnitCategory::Naval; }) - 1,
            locked.NumOfLockedUnits(UnitCategory::Naval));
}

TEST(LootTest, FillsTheBuildMenuOnlyWhileThereIsRoom) {
  const StaticData data;
  // The test changes the model, so it creates one of its own.
  const auto own = data.CreateInitialGameModel();
  GameModel& game = *own;
  Loadout& loadout = *game.PlayerLoadout;
  for (const BuildingKey& key : {Buildings::SamSite, Buildings::TeslaCoil, Buildings::CIWS}) loadout.AddBuilding(key);
  // With five buildings the defence category is full. The steps below depend on this.
  EXPECT_EQ(5, loadout.GetBuildingListSize(BuildingCategory::Defence));
  data.GetLevelLoot(2).Items().at(1)->UnlockItem(game);  // the mortar
  EXPECT_TRUE(game.IsBuildingUnlocked(Buildings::Mortar));
  EXPECT_TRUE(game.NewBuildings.Items().Contains(Buildings::Mortar));
  // The mortar is unlocked, marked as new and put at the end of the list of all buildings, yet the
  // defence list still has five entries. A full category limits the menu, not what the player
  // owns.
  EXPECT_EQ(Buildings::Mortar, loadout.GetAllBuildings().back());
  EXPECT_EQ(5, loadout.GetBuildingListSize(BuildingCategory::Defence));
  const size_t before = loadout.GetAllBuildings().size();
  // Unlocking the same item again must not add a second entry to the loadout.
  data.GetLevelLoot(2).Items().at(1)->UnlockItem(game);
  EXPECT_EQ(before, loadout.GetAllBuildings().size());

  data.GetLevelLoot(3).Items().at(0)->UnlockItem(game);
  // Unlocking an item must not change the ship that the player has selected.
  EXPECT_EQ(Hulls::Trident, loadout.Hull);
}

TEST(ShopCatalogueTest, PricesAndKinds) {
  const GameModel game;
  EXPECT_EQ(280u, game.Heckles.size());
  EXPECT_EQ(51u, game.Captains.size());
  EXPECT_EQ(46u, game.Bodykits.size());
  EXPECT_EQ(131u, game.Variants.size());
  EXPECT_EQ(10u, game.Arenas.size());
  EXPECT_EQ(8u, game.GameConfigs.size());
  EXPECT_EQ(50, game.Coins);
  // Captain 0 is the only one owned from the start.
  for (int i = 0; i < 51; ++i) EXPECT_EQ(i == 0, game.Captains[i]->isOwned);
  // Bodykit 10 is the only one that costs nothing; the index is printed because the loop would
  // otherwise hide which one failed.
  for (int i = 0; i < 46; ++i) EXPECT_EQ(i == 10, game.Bodykits[i]->bodykitCost == 0) << i;
  EXPECT_EQ(13888, game.Bodykits[16]->bodykitCost);
  // Text keys contain the index padded to three digits, so bodykit 45 has "045".
  EXPECT_EQ("BodykitDescription045", game.Bodykits[45]->descriptionKeyBase);
  EXPECT_EQ("SniperDescription", game.Variants[39]->variantDescriptionStringKeyBase);
  EXPECT_EQ("Damaging", game.Variants[130]->variantNameStringKeyBase);
  EXPECT_EQ("NuclearDome", game.Arenas[5].id);
  EXPECT_EQ(1, game.Arenas[5].consolationnukes);
  EXPECT_EQ(1250, game.GameConfigs.at("creditmax"));
}

TEST(StrategiesTest, BuildOrdersAreAsLongAsTheyWereWritten) {
  EXPECT_EQ(18u, StaticBuildOrders::Adaptive::Balanced().size());
  EXPECT_EQ(20u, StaticBuildOrders::Adaptive::Boom().size());
  EXPECT_EQ(24u, StaticBuildOrders::Adaptive::FortressPrime().size());
  EXPECT_EQ(12u, StaticBuildOrders::Adaptive::Rush().size());
  EXPECT_EQ(24u, StaticBuildOrders::Basic::Balanced().size());
  EXPECT_EQ(15u, StaticBuildOrders::Basic::BoomCommon().size());
  EXPECT_EQ(19u, StaticBuildOrders::Basic::BoomAggressive().size());
  EXPECT_EQ(24u, StaticBuildOrders::Basic::BoomDefensive().size());
  EXPECT_EQ(18u, StaticBuildOrders::Basic::BOOM().size());
  EXPECT_EQ(17u, StaticBuildOrders::Basic::Rush().size());
  EXPECT_EQ(27u, StaticBuildOrders::Basic::Turtle().size());
  EXPECT_EQ(35u, StaticBuildOrders::Basic::FortressPrime().size());
}

TEST(StrategiesTest, BuildOrdersOfMatchesHaveLengthsOfTheirOwn) {
  // The order used in a match is separate from the lists tested above and can be shorter:
  // BoomStrategy has 17 steps here, while Adaptive::Boom() has 20. Changing one doesn't change the
  // other.
  EXPECT_EQ(17u, BalancedStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(17u, BoomStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(10u, RushStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(23u, BasicBalancedStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(18u, BasicBoomAggressiveStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(23u, BasicBoomDefensiveStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(17u, BasicBOOMStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(17u, BasicRushStrategy.InMatch->BuildOrder().size());
  EXPECT_EQ(23u, BasicTurtleStrategy.InMatch->BuildOrder().size());
}

TEST(StrategiesTest, EachLevelAndSideQuestHasItsStrategy) {
  const StaticData data;
  // Compares addresses: BaseStrategy has to point to the one global object, so an equal copy would
  // fail.
  EXPECT_EQ(&BalancedStrategy, data.Strategies().GetAdaptiveStrategy(40).BaseStrategy);
  EXPECT_EQ(&BasicTurtleStrategy, data.Strategies().GetBasicStrategy(40).BaseStrategy);
  // An adaptive lookup may still lead to a basic strategy, and PvP has its own table with its own
  // base strategy for the same level.
  EXPECT_EQ(&BasicBOOMStrategy, data.Strategies().GetAdaptiveStrategy(28).BaseStrategy);
  EXPECT_EQ(&PvPBasicBOOMStrategy, data.PvPStrategies().GetAdaptiveStrategy(28).BaseStrategy);
  EXPECT_EQ(11u, data.SideQuestStrategies().GetBasicStrategy(23).Offensives.size());
  // The first nine side quests repeat the basic strategies of the last nine levels: quest 0 equals
  // level 32 and quest 8 equals level 40. A change to one of these levels has to be made for its
  // quest too.
  for (int i = 0; i <= 8; ++i)
    EXPECT_EQ(data.Strategies().GetBasicStrategy(32 + i), data.SideQuestStrategies().GetBasicStrategy(i));
  // Levels run from 1 to 40 and side quests from 0 to 23. The numbers just outside must throw
  // rather than give a neighbour's strategy.
  for (const int level : {0, 41}) EXPECT_THROW(data.Strategies().GetBasicStrategy(level), std::out_of_range);
  for (const int quest : {-1, 24}) EXPECT_THROW(data.SideQuestStrategies().GetBasicStrategy(quest), std::out_of_range);
}

TEST(StrategiesTest, TablesGiveEachBattleItsOwnCopy) {
  const StaticData data;
  Strategy strategy = data.Strategies().GetAdaptiveStrategy(40);
  ASSERT_EQ(4u, strategy.Offensives.size());
  // A battle writes slot numbers into its offensives. The last check reads the table again and
  // expects 0, so what one battle sets doesn't reach the next.
  strategy.Offensives[2].NumOfSlotsToUse = 2;
  EXPECT_TRUE(strategy.Offensives[2].ToString().ends_with("  Type: Naval  Focus: High SlotNum: 2"));
  EXPECT_EQ(0, data.Strategies().GetAdaptiveStrategy(40).Offensives[2].NumOfSlotsToUse);
}

TEST(StrategiesTest, SkirmishesCanDoWithoutUltras) {
  EXPECT_EQ(6u, OffensiveRequestsProvider::All(StrategyType::Rush).size());
  // Leaving out ultras shortens the list, for Rush from six requests to four, and doesn't put
  // others in their place.
  EXPECT_EQ(4u, OffensiveRequestsProvider::NoUltras(StrategyType::Rush).size());
  EXPECT_EQ(6u, OffensiveRequestsProvider::NoUltras(StrategyType::Balanced).size());
  const std::vector<OffensiveRequest> withoutUltras{
      {OffensiveType::Naval}, {OffensiveType::Buildings, OffensiveFocus::High}, {OffensiveType::Air}};
  // The false asks for a strategy without ultras. The order of the requests counts, and fields
  // left out of the expected list have the defaults of OffensiveRequest.
  EXPECT_EQ(withoutUltras, SkirmishStrategyFactory(StrategyType::Boom, false).GetAdaptiveStrategy().Offensives);
}

}  // namespace warfleet::data
