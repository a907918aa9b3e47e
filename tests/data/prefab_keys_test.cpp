/*
 * Tests the keys by which templates are found, and the static catalogue made of them. A key joins
 * the folder of its kind with its name to form a path, and equality and hash codes follow from
 * that path. The catalogue tests then check that names are unique, that families keep their order
 * and that the shop's lists match the templates in number.
 */
#include <gtest/gtest.h>

#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

using namespace StaticPrefabKeys;

TEST(PrefabKeyTest, KindAndNameGiveThePath) {
  const struct {
    // A reference lets keys of different classes share one table. Some rows create their key on
    // the spot; it lives as long as the array because the braces bind it directly, which a copy
    // into a container wouldn't do.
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
  // The path uses the name inside the key, not the constant's: DroneStation leads to
  // EngineeringBay and FlakExplosion to ExplosionSAM.
  for (const auto& [key, path] : cases) EXPECT_EQ(path, key.PrefabPath());
  EXPECT_EQ("Warfleet.Data.Models.PrefabKeys.HullKey Trident", Hulls::Trident.ToString());
}

TEST(PrefabKeyTest, EqualWhenThePathsAre) {
  EXPECT_EQ(Hulls::Trident, HullKey("Trident"));
  EXPECT_EQ(Hulls::Trident.GetHashCode(), HullKey("Trident").GetHashCode());
  // The same name in another kind gives another path, so the keys differ.
  EXPECT_FALSE(Hulls::Trident == CaptainExoKey("Trident"));
  EXPECT_FALSE(Units::AttackBoat == ShipDeaths::AttackBoat);
  EXPECT_TRUE(AudioSource == UIKey("Sound/AudioSource"));
  EXPECT_FALSE(Hulls::Trident.Equals(nullptr));
  EXPECT_EQ(CaptainExo::CaptainExo003, CaptainExos::GetCaptainExoKey(3));

  // The cast makes a category that has no folder. The name still works, and comparing with null is
  // answered without a path. Asking for the path throws, and so does comparing with another key,
  // which needs it.
  const BuildingKey unknown(static_cast<BuildingCategory>(5), "Brewery");
  EXPECT_EQ("Brewery", unknown.PrefabName());
  EXPECT_FALSE(unknown.Equals(nullptr));
  EXPECT_THROW(unknown.PrefabPath(), std::invalid_argument);
  EXPECT_THROW(Hulls::Trident.Equals(&unknown), std::invalid_argument);
}

// Names must be unique, because saved games, texts, variants and other devices look templates up by name.
TEST(StaticPrefabKeysTest, NothingIsInTheCatalogueTwice) {
  // Paths are checked across all battle keys. The names of buildings and units go into one set, so
  // a unit can't share its name with a building either.
  std::set<std::string> paths, names;
  for (const auto& key : AllBattleKeys()) EXPECT_TRUE(paths.insert(key->PrefabPath()).second) << key->PrefabPath();
  for (const BuildingKey& key : Buildings::AllKeys())
    EXPECT_TRUE(names.insert(key.PrefabName()).second) << key.PrefabName();
  for (const UnitKey& key : Units::AllKeys()) EXPECT_TRUE(names.insert(key.PrefabName()).second) << key.PrefabName();
  EXPECT_EQ(Hulls::Yeti, *Hulls::Find("Yeti"));
  // An unknown name gives null, so the result has to be checked before use.
  EXPECT_EQ(nullptr, Hulls::Find("Bathtub"));
}

// Tells whether the keys in some appear in keys in the same order, with others allowed between
// them: for A B C D, the list B D passes and D B fails. Each search starts where the last one
// ended, so an earlier key isn't found any more.
template <class TKey>
static bool IsInOrder(const std::vector<TKey>& keys, const std::vector<TKey>& some) {
  auto at = keys.begin();
  return std::ranges::all_of(some,
                             [&](const TKey& key) { return (at = std::find(at, keys.end(), key)) != keys.end(); });
}

TEST(StaticPrefabKeysTest, FamiliesHaveAnOrder) {
  EXPECT_TRUE(IsInOrder(Buildings::AllKeys(), {Buildings::AirFactory, Buildings::GatlingMortar, Buildings::MissilePod,
                                               Buildings::IonCannon, Buildings::GlobeShield}));
  EXPECT_TRUE(IsInOrder(Hulls::AllKeys(), {Hulls::Bullshark, Hulls::ManOfWarBoss, Hulls::BlackRig, Hulls::Yeti,
                                           Hulls::TasDevil, Hulls::Flea}));
  EXPECT_TRUE(
      IsInOrder(ShipDeaths::AllKeys(), {ShipDeaths::Ruvori, ShipDeaths::AttackRIB, ShipDeaths::GlassCannoneer}));
  // The hulls in StaticData have an order of their own: here Flea comes before BlackRig, while in
  // AllKeys it comes after it.
  const std::vector<HullKey> owned = StaticData().HullKeys();
  EXPECT_TRUE(IsInOrder(owned, {Hulls::Trident, Hulls::Bullshark, Hulls::Flea, Hulls::Microlodon, Hulls::BlackRig,
                                Hulls::FortressPrime}));
  // The same hulls as in AllKeysExplicit, each equally often, in any order. HuntressBoss, which a
  // level uses, isn't among them.
  EXPECT_TRUE(std::ranges::is_permutation(owned, Hulls::AllKeysExplicit()));
  EXPECT_FALSE(std::ranges::count(owned, Hulls::HuntressBoss));
}

TEST(StaticPrefabKeysTest, WhatTheShopSellsHasATemplate) {
  const GameModel game;
  // Each item for sale needs a template, so adding one to the shop means adding its key as well.
  EXPECT_EQ(game.Captains.size(), CaptainExos::AllKeys().size());
  EXPECT_EQ(game.Bodykits.size(), BodyKits::AllKeys().size());
  EXPECT_EQ(game.Variants.size(), Variants::AllKeys().size());
  // CaptainExo and CaptainExos are separate lists; this one has 41 keys, and the other has as many
  // as the shop has captains.
  EXPECT_EQ(41u, CaptainExo::AllKeys().size());
  EXPECT_EQ(34u, Ranks::AllRanks().size());
  // Rank numbers are text with three digits and count from 0, like the index.
  EXPECT_EQ("002", Ranks::AllRanks()[2].RankNumber);
  EXPECT_EQ("Rank33SupremeCommander", Ranks::AllRanks()[33].RankImage);
  EXPECT_EQ(279, HeckleItems().at("HECKLE279"));
}

}  // namespace warfleet::data
