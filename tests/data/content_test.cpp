#include <gmock/gmock.h>

#include "core/random_generator.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/static_sound_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

using namespace StaticPrefabKeys;

TEST(LevelsTest, RowsAreAsDesigned) {
  const StaticData data;
  ASSERT_EQ(40u, data.Levels().size());
  for (int i = 0; i < 40; ++i) {
    EXPECT_EQ(i + 1, data.Levels()[i].Num);
    EXPECT_EQ(CaptainExos::GetCaptainExoKey(i + 1), data.Levels()[i].Captains);
  }
  EXPECT_EQ(Hulls::ManOfWarBoss, data.Levels()[14].Hull);
  EXPECT_EQ(Hulls::HuntressBoss, data.Levels()[30].Hull);
  EXPECT_EQ("againagain", data.Levels()[28].MusicKeys.ToString());
  EXPECT_EQ("Skybox7-Midnight", data.Levels()[39].SkyMaterialName);

  ASSERT_EQ(24u, data.SideQuests().size());
  for (int i = 0; i < 24; ++i) EXPECT_EQ(i, data.SideQuests()[i].SideLevelNum);
  const SideQuestData& thirteenth = data.SideQuests()[13];
  EXPECT_EQ(0, thirteenth.UnlockRequirementLevel);
  EXPECT_EQ(3, thirteenth.RequiredSideQuestID);
  EXPECT_EQ(CaptainExos::GetCaptainExoKey(15), thirteenth.EnemyCaptainExo);
  EXPECT_EQ(Hulls::FortressPrime, data.SideQuests()[23].Hull);
  EXPECT_EQ("fortress", data.SideQuests()[23].MusicBackgroundKey.ToString());

  ASSERT_EQ(9u, data.PvPLevels().size());
  EXPECT_EQ(Hulls::TasDevil, data.PvPLevels().at(Map::RioBattlesport).Hull);
}

TEST(UnlocksTest, EachVictoryBringsWhatIsNewInTheNextLevel) {
  const StaticData data;
  const auto names = [](const Loot& loot) {
    std::string all;
    for (const auto& item : loot.Items()) all += item->ItemKey().PrefabName() + " ";
    return all;
  };
  const struct {
    int level;
    const char* loot;
  } levels[] = {
      {0, "Trident Bomber AttackBoat AirFactory NavalFactory EngineeringBay AntiShipTurret AntiAirTurret Artillery "},
      {1, "ShieldGenerator "},
      {2, "Frigate Mortar "},
      {3, "Raptor "},
      {4, "Gunship SamSite "},
      {9, "NukeLauncher "},
      {15, "ArchonBattleship "},
      {19, "RocketLauncher "},
      {26, "EngineeringBay4 "},
      {30, "EngineeringBay8 "},
      {33, "Rickshaw "},
      {40, "Zedovavudo "},
      {41, ""},
  };
  for (const auto& [level, loot] : levels) EXPECT_EQ(loot, names(data.GetLevelLoot(level))) << level;
  for (int level = 1; level <= 40; ++level) EXPECT_FALSE(data.GetLevelLoot(level).Items().empty()) << level;

  const char* const quests[] = {"NovaArtillery",
                                "Rickshaw",
                                "TasDevil",
                                "MissilePod",
                                "BlackRig",
                                "IonCannon",
                                "Coastguard",
                                "Yeti",
                                "Zedovavudo",
                                "StratBomber",
                                "CIWS",
                                "GrapheneBarrier",
                                "Microlodon",
                                "Flea",
                                "FlakTurret",
                                "Shepherd",
                                "GlassCannoneer",
                                "SiegeDestroyer",
                                "UltraCIWS",
                                "RocketTurtle",
                                "GunBoat",
                                "FlakTurtle",
                                "EngineeringBay6",
                                "GlobeShield"};
  for (int i = 0; i < 24; ++i) EXPECT_EQ(std::string(quests[i]) + " ", names(data.GetSideQuestLoot(i))) << i;

  EXPECT_EQ(95, data.BuildingUnlockLevel(Buildings::GlobeShield));
  EXPECT_EQ(9, data.UnitUnlockSideQuest(Units::StratBomber));
  EXPECT_THROW(data.UnitUnlockSideQuest(Units::Bomber), std::out_of_range);
  for (const BuildingKey& key : data.BuildingKeys()) EXPECT_GT(data.BuildingUnlockLevel(key), 0);
  for (const UnitKey& key : data.UnitKeys()) EXPECT_GT(data.UnitUnlockLevel(key), 0);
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
  for (const int heckle : game.GetHeckles()) EXPECT_TRUE(game.Heckles[heckle]->isOwned);

  const LockedInformation locked(game, data);
  EXPECT_EQ(1, locked.NumOfLevelsUnlocked());
  EXPECT_EQ(17, locked.NumOfLockedHulls());
  EXPECT_EQ(8, locked.NumOfLockedBuildings(BuildingCategory::Ultra));
  EXPECT_EQ(9, locked.NumOfLockedUnits(UnitCategory::Naval));
}

TEST(LootTest, FillsTheBuildMenuOnlyWhileThereIsRoom) {
  const StaticData data;
  const auto own = data.CreateInitialGameModel();
  GameModel& game = *own;
  Loadout& loadout = *game.PlayerLoadout;
  for (const BuildingKey& key : {Buildings::SamSite, Buildings::TeslaCoil, Buildings::CIWS}) loadout.AddBuilding(key);
  EXPECT_EQ(5, loadout.GetBuildingListSize(BuildingCategory::Defence));
  data.GetLevelLoot(2).Items().at(1)->UnlockItem(game);  // the mortar
  EXPECT_TRUE(game.IsBuildingUnlocked(Buildings::Mortar));
  EXPECT_TRUE(game.NewBuildings.Items().Contains(Buildings::Mortar));
  EXPECT_EQ(Buildings::Mortar, loadout.GetAllBuildings().back());
  EXPECT_EQ(5, loadout.GetBuildingListSize(BuildingCategory::Defence));
  const size_t before = loadout.GetAllBuildings().size();
  data.GetLevelLoot(2).Items().at(1)->UnlockItem(game);
  EXPECT_EQ(before, loadout.GetAllBuildings().size());

  data.GetLevelLoot(3).Items().at(0)->UnlockItem(game);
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
  for (int i = 0; i < 51; ++i) EXPECT_EQ(i == 0, game.Captains[i]->isOwned);
  for (int i = 0; i < 46; ++i) EXPECT_EQ(i == 10, game.Bodykits[i]->bodykitCost == 0) << i;
  EXPECT_EQ(13888, game.Bodykits[16]->bodykitCost);
  EXPECT_EQ("BodykitDescription045", game.Bodykits[45]->descriptionKeyBase);
  EXPECT_EQ("SniperDescription", game.Variants[39]->variantDescriptionStringKeyBase);
  EXPECT_EQ("Damaging", game.Variants[130]->variantNameStringKeyBase);
  EXPECT_EQ("NuclearDome", game.Arenas[5].id);
  EXPECT_EQ(1, game.Arenas[5].consolationnukes);
  EXPECT_EQ(1250, game.GameConfigs.at("creditmax"));
}

TEST(StrategiesTest, TablesGiveEachBattleItsOwnCopy) {
  const StaticData data;
  const size_t lengths[] = {StaticBuildOrders::Adaptive::Balanced().size(),
                            StaticBuildOrders::Adaptive::Boom().size(),
                            StaticBuildOrders::Adaptive::FortressPrime().size(),
                            StaticBuildOrders::Adaptive::Rush().size(),
                            StaticBuildOrders::Basic::Balanced().size(),
                            StaticBuildOrders::Basic::BoomCommon().size(),
                            StaticBuildOrders::Basic::BoomAggressive().size(),
                            StaticBuildOrders::Basic::BoomDefensive().size(),
                            StaticBuildOrders::Basic::BOOM().size(),
                            StaticBuildOrders::Basic::Rush().size(),
                            StaticBuildOrders::Basic::Turtle().size(),
                            StaticBuildOrders::Basic::FortressPrime().size()};
  EXPECT_THAT(lengths, testing::ElementsAre(18, 20, 24, 12, 24, 15, 19, 24, 18, 17, 27, 35));

  std::vector<size_t> lengthsInMatch;
  for (const BaseStrategy* strategy :
       {&BalancedStrategy, &BoomStrategy, &RushStrategy, &BasicBalancedStrategy, &BasicBoomAggressiveStrategy,
        &BasicBoomDefensiveStrategy, &BasicBOOMStrategy, &BasicRushStrategy, &BasicTurtleStrategy}) {
    lengthsInMatch.push_back(strategy->InMatch->BuildOrder().size());
  }
  EXPECT_THAT(lengthsInMatch, testing::ElementsAre(17, 17, 10, 23, 18, 23, 17, 17, 23));
  EXPECT_EQ(&PvPBasicBOOMStrategy, data.PvPStrategies().GetAdaptiveStrategy(28).BaseStrategy);

  Strategy strategy = data.Strategies().GetAdaptiveStrategy(40);
  EXPECT_EQ(&BalancedStrategy, strategy.BaseStrategy);
  EXPECT_EQ(&BasicTurtleStrategy, data.Strategies().GetBasicStrategy(40).BaseStrategy);
  ASSERT_EQ(4u, strategy.Offensives.size());
  strategy.Offensives[2].NumOfSlotsToUse = 2;
  EXPECT_TRUE(strategy.Offensives[2].ToString().ends_with("  Type: Naval  Focus: High SlotNum: 2"));
  EXPECT_EQ(0, data.Strategies().GetAdaptiveStrategy(40).Offensives[2].NumOfSlotsToUse);
  EXPECT_EQ(&BasicBOOMStrategy, data.Strategies().GetAdaptiveStrategy(28).BaseStrategy);
  EXPECT_EQ(11u, data.SideQuestStrategies().GetBasicStrategy(23).Offensives.size());
  for (int i = 0; i <= 8; ++i)
    EXPECT_EQ(data.Strategies().GetBasicStrategy(32 + i), data.SideQuestStrategies().GetBasicStrategy(i));
  for (const int level : {0, 41}) EXPECT_THROW(data.Strategies().GetBasicStrategy(level), std::out_of_range);
  for (const int quest : {-1, 24}) EXPECT_THROW(data.SideQuestStrategies().GetBasicStrategy(quest), std::out_of_range);

  EXPECT_EQ(6u, OffensiveRequestsProvider::All(StrategyType::Rush).size());
  EXPECT_EQ(4u, OffensiveRequestsProvider::NoUltras(StrategyType::Rush).size());
  EXPECT_EQ(6u, OffensiveRequestsProvider::NoUltras(StrategyType::Balanced).size());
  const std::vector<OffensiveRequest> withoutUltras{
      {OffensiveType::Naval}, {OffensiveType::Buildings, OffensiveFocus::High}, {OffensiveType::Air}};
  EXPECT_EQ(withoutUltras, SkirmishStrategyFactory(StrategyType::Boom, false).GetAdaptiveStrategy().Offensives);
}

}  // namespace warfleet::data
