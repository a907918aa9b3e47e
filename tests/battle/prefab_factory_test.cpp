/*
 * Creates the objects of the catalogue through the prefab factory, and checks that a hull's places
 * refuse incomplete drawings. The cache is filled before anything is made, then each key goes from
 * template to created object, whose name, category or type must lead back to the key. The slot
 * tests need no battle: a bare scene with one object is enough to provoke the errors.
 */
#include "battle/prefab_factory.h"

#include <gtest/gtest.h>

#include "battle/hulls/bodykits.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/slots.h"
#include "battle/i_ui_manager.h"
#include "battle/test_battle.h"
#include "data/content/captain_exo.h"
#include "engine/base/log.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"

namespace warfleet::battle {
namespace {

using namespace data::StaticPrefabKeys;

// Everything in the catalogue can be added to a running battle, ready for use.
TEST(PrefabFactoryTest, MakesEverythingByItsKey) {
  TestBattle battle;
  IFactoryProvider& factories = battle.battle->Factories();
  auto& factory = dynamic_cast<PrefabFactory&>(factories.PrefabFactory());
  factory.PrefabCache().Fill(AllBattleKeys());
  // The count is taken after filling and compared at the end, so a template missing from
  // AllBattleKeys shows up as a late load.
  const size_t known = factory.PrefabCache().Count();
  DummyUIManager uiManager;
  for (const data::BuildingKey& key : Buildings::AllKeys()) {
    const IBuilding& building = factory.CreateBuilding(factory.GetBuildingWrapperPrefab(key), uiManager, factories);
    EXPECT_TRUE(building.IsInitialised()) << key.PrefabName();
    // A building reports the plain name of its template, unlike the projectiles and explosions
    // below, whose object names end in "(Clone)".
    EXPECT_EQ(key.PrefabName(), building.PrefabName());
    EXPECT_EQ(key.GetBuildingCategory(), building.Category()) << key.PrefabName();
  }
  for (const data::UnitKey& key : Units::AllKeys()) {
    const IUnit& unit = factory.CreateUnit(factory.GetUnitWrapperPrefab(key), uiManager, factories);
    EXPECT_TRUE(unit.IsInitialised()) << key.PrefabName();
    EXPECT_EQ(key.GetUnitCategory(), unit.Category()) << key.PrefabName();
  }
  for (const data::HullKey& key : Hulls::AllKeys()) {
    const Cruiser& cruiser = factory.CreateCruiser(factory.GetCruiserPrefab(key));
    EXPECT_FALSE(cruiser.Name().empty()) << key.PrefabName();
    // A hull may leave its type empty. If it has one, it must be its own.
    if (!cruiser.GetHullType().empty())
      EXPECT_EQ(key.PrefabName(), cruiser.GetHullType())
          << "with another hull's type it would wear that hull's bodykits";
  }
  for (const data::ProjectileKey& key : Projectiles::AllKeys())
    EXPECT_EQ(key.PrefabName() + "(Clone)", factory.Create(key).name);
  for (const data::ExplosionKey& key : Explosions::AllKeys())
    EXPECT_EQ(key.PrefabName() + "(Clone)", factory.Create(key).name);
  EXPECT_EQ("CaptainExo007", factory.GetCaptainExo(CaptainExos::GetCaptainExoKey(7)).captainName);
  EXPECT_EQ(Hulls::Trident.PrefabName(), factory.GetBodykit(BodyKits::GetBodykitKey(0)).cruiserType);
  EXPECT_EQ(known, factory.PrefabCache().Count()) << "creating objects should not load any further templates";
}

TEST(SlotWrapperTest, SaysWhichPlacesAHullLacks) {
  Scene scene("Shipyard");
  SceneObject& hull = scene.AddObject("Raft");
  // The hull gets a picture but no places, so the count of each kind starts at zero.
  hull.Add<SpriteRenderer>().sprite = pictures::Find("ship-Frigate");
  SlotWrapperController& slots = hull.AddChild("Slots").Add<SlotWrapperController>();
  try {
    slots.OnLoaded();
    // FAIL leaves the test at once, so this line is reached only if OnLoaded accepted the hull.
    FAIL() << "a hull without enough slots should be refused";
  } catch (const std::invalid_argument& fault) {
    // The message must tell whoever draws the hull which kind is missing, how many were found and
    // how many are needed, here 0 of 4 on deck.
    EXPECT_NE(std::string_view(fault.what()).find("slot-Deck-… (0 of 4)"), std::string_view::npos) << fault.what();
  }
}

TEST(SlotTest, RefusesIncompleteNamesInDrawings) {
  Scene scene("Shipyard");
  Slot& slot = scene.AddObject("Place").Add<Slot>();
  // A kind is refused when its number or its last part is missing, when that last part is unknown,
  // as in Deck-1-Ballroom, or when the type of place itself is, as in Cellar-1.
  for (const std::string_view kind : {"", "Deck", "Deck-", "Deck-AntiAir", "Deck-1-", "Deck-1-Ballroom", "Cellar-1"})
    EXPECT_THROW(slot.SetKind(kind), std::invalid_argument) << kind;
}

}  // namespace
}  // namespace warfleet::battle
