#include "battle/prefab_factory.h"

#include <gtest/gtest.h>

#include "battle/hulls/bodykits.h"
#include "battle/i_ui_manager.h"
#include "battle/test_battle.h"
#include "core/captain_exo.h"
#include "engine/log.h"

namespace warfleet::battle {
namespace {

using namespace data::StaticPrefabKeys;

// Whatever the catalogue names can be put into a battle at any moment, ready to be used.
TEST(PrefabFactoryTest, MakesEverythingByItsKey) {
  TestBattle battle;
  IFactoryProvider& factories = battle.battle->Factories();
  auto& factory = dynamic_cast<PrefabFactory&>(factories.PrefabFactory());
  factory.PrefabCache().Fill(AllBattleKeys());
  const size_t known = factory.PrefabCache().Count();
  DummyUIManager uiManager;
  const auto isMade = [&](const IPrefabKey& key) { return !factory.Prefab(key).Find<StandIn>(); };
  for (const data::BuildingKey& key : Buildings::AllKeys()) {
    if (!isMade(key)) continue;
    const IBuilding& building = factory.CreateBuilding(factory.GetBuildingWrapperPrefab(key), uiManager, factories);
    EXPECT_TRUE(building.IsInitialised()) << key.PrefabName();
    EXPECT_EQ(key.PrefabName(), building.PrefabName());
    EXPECT_EQ(key.GetBuildingCategory(), building.Category()) << key.PrefabName();
  }
  for (const data::UnitKey& key : Units::AllKeys()) {
    if (!isMade(key)) continue;
    const IUnit& unit = factory.CreateUnit(factory.GetUnitWrapperPrefab(key), uiManager, factories);
    EXPECT_TRUE(unit.IsInitialised()) << key.PrefabName();
    EXPECT_EQ(key.GetUnitCategory(), unit.Category()) << key.PrefabName();
  }
  for (const data::HullKey& key : Hulls::AllKeys()) {
    if (isMade(key))
      EXPECT_FALSE(factory.CreateCruiser(factory.GetCruiserPrefab(key)).Name().empty()) << key.PrefabName();
  }
  for (const data::ProjectileKey& key : Projectiles::AllKeys())
    EXPECT_EQ(key.PrefabName() + "(Clone)", factory.Create(key).name);
  for (const data::ExplosionKey& key : Explosions::AllKeys())
    EXPECT_EQ(key.PrefabName() + "(Clone)", factory.Create(key).name);
  EXPECT_EQ("CaptainExo007", factory.GetCaptainExo(CaptainExos::GetCaptainExoKey(7)).captainName);
  EXPECT_EQ(Hulls::Trident.PrefabName(), factory.GetBodykit(BodyKits::GetBodykitKey(0)).cruiserType);
  EXPECT_EQ(known, factory.PrefabCache().Count()) << "nothing more had to be read";
}

}  // namespace
}  // namespace warfleet::battle
