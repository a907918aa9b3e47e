#include <gtest/gtest.h>

#include "data/content/static_prefab_keys.h"

namespace warfleet::data {

using namespace StaticPrefabKeys;

TEST(PrefabKeyTest, KindAndNameGiveThePath) {
  const struct {
    const PrefabKey& key;
    const char* path;
  } cases[] = {
      {Buildings::DroneStation, "Prefabs/BattleScene/Buildables/Buildings/Factories/EngineeringBay"},
      {Buildings::GlobeShield, "Prefabs/BattleScene/Buildables/Buildings/Ultras/GlobeShield"},
      {Units::Bomber, "Prefabs/BattleScene/Buildables/Units/Aircraft/Bomber"},
      {ShipDeaths::AttackBoat, "Prefabs/BattleScene/Buildables/Units/Naval/ShipDeaths/AttackBoat"},
      {Explosions::FlakExplosion, "Prefabs/BattleScene/Effects/Explosions/ExplosionSAM"},
      {Effects::BuilderDrone, "Prefabs/BattleScene/Effects/BuilderDrone"},
      {Hulls::Longbow, "Prefabs/BattleScene/Hulls/Longbow"},
      {LevelBackgroundImageStatsKey(12), "Prefabs/BattleScene/Clouds/Background/BackgroundStatsLevel (12) Variant"},
      {SideQuestBackgroundImageStatsKey(3),
       "Prefabs/BattleScene/Clouds/Background/BackgroundStatsSideQuest (3) Variant"},
      {LevelTrashTalkKey(7, false), "Prefabs/ScreensScene/TrashScreen/TrashTalkData (7) Variant"},
      {LevelTrashTalkKey(7, true), "Prefabs/ScreensScene/TrashScreen/SideQuestTrashTalkData (7) Variant"},
  };
  for (const auto& [key, path] : cases) EXPECT_EQ(path, key.PrefabPath());
  EXPECT_EQ("Warfleet.Data.Models.PrefabKeys.HullKey Trident", Hulls::Trident.ToString());
}

TEST(PrefabKeyTest, EqualWhenThePathsAre) {
  EXPECT_EQ(Hulls::Trident, HullKey("Trident"));
  EXPECT_EQ(Hulls::Trident.GetHashCode(), HullKey("Trident").GetHashCode());
  EXPECT_FALSE(Hulls::Trident == CaptainExoKey("Trident"));
  EXPECT_FALSE(Units::AttackBoat == ShipDeaths::AttackBoat);
  EXPECT_TRUE(AudioSource == UIKey("Sound/AudioSource"));
  EXPECT_FALSE(Hulls::Trident.Equals(nullptr));
  EXPECT_EQ(CaptainExo::CaptainExo003, CaptainExos::GetCaptainExoKey(3));

  const BuildingKey unknown(static_cast<BuildingCategory>(5), "Brewery");
  EXPECT_EQ("Brewery", unknown.PrefabName());
  EXPECT_FALSE(unknown.Equals(nullptr));
  EXPECT_THROW(unknown.PrefabPath(), std::invalid_argument);
  EXPECT_THROW(Hulls::Trident.Equals(&unknown), std::invalid_argument);
}

TEST(StaticPrefabKeysTest, FamiliesAreCompleteAndInOrder) {
  EXPECT_EQ(35u, Buildings::AllKeys().size());
  EXPECT_EQ(Buildings::MissilePod, Buildings::AllKeys()[25]);
  EXPECT_EQ(Buildings::IonCannon, Buildings::AllKeys()[26]);
  EXPECT_EQ(17u, Units::AllKeys().size());
  EXPECT_EQ(20u, Hulls::AllKeys().size());
  EXPECT_EQ(Hulls::BlackRig, Hulls::AllKeys()[10]);
  EXPECT_EQ(Hulls::TasDevil, Hulls::AllKeys()[13]);
  EXPECT_EQ(18u, Hulls::AllKeysExplicit().size());
  EXPECT_EQ(ShipDeaths::AttackRIB, ShipDeaths::AllKeys()[5]);
  EXPECT_EQ(41u, CaptainExo::AllKeys().size());
  EXPECT_EQ("CaptainExo050", CaptainExos::AllKeys().back().PrefabName());
  EXPECT_EQ("Bodykit045", BodyKits::AllKeys().back().PrefabName());
  EXPECT_EQ("Variant130", Variants::AllKeys().back().PrefabName());
  EXPECT_EQ(34u, Ranks::AllRanks().size());
  EXPECT_EQ("002", Ranks::AllRanks()[2].RankNumber);
  EXPECT_EQ("Rank33SupremeCommander", Ranks::AllRanks()[33].RankImage);
  EXPECT_EQ(279, HeckleItems().at("HECKLE279"));
}

}  // namespace warfleet::data
