/*
 * Checks the ways from a displayed name, or from an item itself, back to its key, and how a
 * loadout finds the variant selected for an item. The lookup tables are built once from a list of
 * keys and a prefab factory, which supplies the names. A loadout stores only variant indices and
 * loads the prefabs when asked, to compare their parents with the name given.
 */
#include "battle/name_to_key.h"

#include <gtest/gtest.h>

#include "battle/buildables/variants.h"
#include "battle/test_battle.h"
#include "core/fetchers.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

using namespace data::StaticPrefabKeys;

// The loadout screen looks everything up by its displayed name.
TEST(NameToKeyTest, EverythingThatAPlayerCanOwnIsFoundByItsName) {
  TestBattle battle;
  IPrefabFactory& factory = battle.battle->Factories().PrefabFactory();
  const data::StaticData data;
  const BuildingNameToKey buildings(data.BuildingKeys(), factory);
  for (const data::BuildingKey& key : data.BuildingKeys()) {
    const IBuilding& building = factory.GetBuildingWrapperPrefab(key).Buildable();
    EXPECT_EQ(key, buildings.GetKey(building.Name()));
    // The key can also be made from the item alone, without a table, and both ways must agree.
    EXPECT_EQ(key, BuildableKeyFactory::CreateBuildingKey(building));
  }
  const UnitNameToKey units(data.UnitKeys(), factory);
  for (const data::UnitKey& key : data.UnitKeys()) {
    const IUnit& unit = factory.GetUnitWrapperPrefab(key).Buildable();
    EXPECT_EQ(key, units.GetKey(unit.Name()));
    EXPECT_EQ(key, BuildableKeyFactory::CreateUnitKey(unit));
  }
  const HullNameToKey hulls(data.HullKeys(), factory);
  EXPECT_EQ(Hulls::Yeti, hulls.GetKeyFromHullType("Yeti"));
  // An unknown hull type throws and doesn't fall back on some other hull.
  EXPECT_THROW(hulls.GetKeyFromHullType("HuntressBoss"), std::out_of_range);
  // Two keys with the same name would make the lookup ambiguous, so the constructor refuses them.
  EXPECT_THROW(BuildingNameToKey({Buildings::Mortar, Buildings::Mortar}, factory), std::invalid_argument);
  const CaptainNameToKey captains(CaptainExos::AllKeys(), factory);
  // The number is padded to three digits: 42 becomes 042.
  EXPECT_EQ(CaptainExos::GetCaptainExoKey(42), captains.GetKey("CaptainExo042"));
}

// Variant 0 belongs to a building, variant 1 to a ship.
TEST(LoadoutTest, FindsTheVariantOfABuildingOrUnit) {
  PrefabFetcher prefabs;
  data::Loadout loadout(Hulls::Trident, {}, {}, {}, {});
  const auto nameOf = [](int index) {
    return Templates::Load(Variants::GetVariantKey(index).PrefabName())
        .Get<VariantPrefab>()
        .GetPrefabKey()
        ->PrefabName();
  };
  loadout.AddSelectedVariant(9999);  // from another version of the game
  loadout.AddSelectedVariant(0);
  loadout.AddSelectedVariant(1);
  // Objects made from a template carry the suffix "(Clone)", which must not prevent a match.
  EXPECT_EQ(0, loadout.GetSelectedBuildingVariantIndex(prefabs, nameOf(0) + "(Clone)"));
  // Variant 1 is selected, but its parent is a unit, so the search among buildings reports -1.
  EXPECT_EQ(-1, loadout.GetSelectedBuildingVariantIndex(prefabs, nameOf(1)));
  EXPECT_EQ(1, loadout.GetSelectedUnitVariantIndex(prefabs, nameOf(1)));
  loadout.RemoveCurrentSelectedVariant(0);
  EXPECT_EQ(-1, loadout.GetSelectedBuildingVariantIndex(prefabs, nameOf(0)));
}

}  // namespace warfleet::battle
