/*
 * Checks the catalogue of variants and bodykits, and what a variant does to an item in battle. A
 * variant's prefab names its parent by key. Its stats can go into StatsOf together with the
 * untouched parent, as for a card, or be applied to a created item with ApplyVariantStats; the
 * tests compare both ways by damage, health, build time and reach. Battle rules can also give a
 * side variants by item name, and in coin battles the computer gets some of its own accord.
 */
#include <gtest/gtest.h>

#include "battle/buildables/i_unit.h"
#include "battle/buildables/turrets/i_turrets.h"
#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/item_facts.h"
#include "core/fetchers.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/files/picture.h"
#include "engine/objects/physics.h"
#include "engine/objects/templates.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

TEST(ItemsTest, EachVariantChangesAnExistingItem) {
  const data::GameModel game;
  PrefabFetcher fetcher;
  const LocTable common(Locales::Available().front(), "Common");
  for (const data::VariantKey& key : data::StaticPrefabKeys::Variants::AllKeys()) {
    const VariantPrefab* const prefab = fetcher.GetPrefabAsync<VariantPrefab>(key);
    const std::shared_ptr<const IPrefabKey> parent = prefab->GetPrefabKey();
    // The key is dereferenced in the next line, so a variant without a parent has to end the test
    // here.
    ASSERT_TRUE(parent) << key.PrefabName();
    EXPECT_TRUE(Templates::Exists(PrefabFetcher::AddressOf(*parent))) << parent->PrefabPath();
    EXPECT_TRUE(common.Entries().contains(prefab->variant.descriptionKey)) << prefab->variant.descriptionKey;
    EXPECT_FALSE(prefab->variant.stats == StatVariant{}) << key.PrefabName();
    // Addresses are compared, not contents: the lookup by index must lead to the very object
    // inside the prefab, so two variants sharing an index would fail.
    EXPECT_EQ(&prefab->variant, FindVariant(prefab->VariantIndex()));
    EXPECT_EQ(game.Variants.at(prefab->VariantIndex())->variantNameStringKeyBase, prefab->variant.nameKey)
        << key.PrefabName() << " has another name in the shop";
  }
  // An index that belongs to no variant yields null instead of throwing, and -1 is also what an
  // item without a variant reports.
  EXPECT_FALSE(FindVariant(-1));
  EXPECT_FALSE(FindVariant(131));
}

TEST(ItemsTest, AVariantCountsFromTheStartAndLeavesTheNameAlone) {
  const auto build = [](std::map<std::string, int> variants) {
    BattleRules rules;
    rules.isRich = rules.isTurbo = true;
    rules.Of(Faction::Blues).variants = std::move(variants);
    auto battle = std::make_unique<TestBattle>(rules);
    IBuilding& turret = battle->Build(data::StaticPrefabKeys::Buildings::FlakTurret);
    // The turret belongs to its battle, so both are returned together. Moving the unique_ptr
    // leaves the battle itself where it is, and the pointer to the turret stays valid.
    return std::pair(std::move(battle), &turret);
  };
  const auto [usual, turret] = build({});
  const auto [better, longRange] = build({{"FlakTurret", 40}});
  const auto range = [](const IBuilding& building) {
    return building.GameObject().GetBelow<IBarrelWrapper>().RangeInM();
  };
  // Variant 40 adds a quarter: a usual range of 20 m would have to become 25 m.
  EXPECT_FLOAT_EQ(1.25f * range(*turret), range(*longRange));
  const auto speed = [](const IBuilding& building) {
    return building.GameObject().GetBelow<IProjectileStats>().MaxVelocityInMPerS();
  };
  EXPECT_FLOAT_EQ(1.25f * speed(*turret), speed(*longRange))
      << "shells burst after a fixed time, so a longer range needs faster shells";
  // The detector reaches as far as the shells.
  EXPECT_FLOAT_EQ(range(*longRange), longRange->GameObject().Child("Barrels/Detector").Get<CircleCollider>().radius);
  EXPECT_EQ(40, longRange->VariantIndex());
  // The name must stay the same because items are looked up by it.
  EXPECT_EQ(turret->Name(), longRange->Name());
}

// The card of a variant is calculated from the template, before anything is built.
TEST(ItemsTest, AVariantDoesWhatItsCardPromises) {
  TestBattle battle;
  IFactoryProvider& factories = battle.battle->Factories();
  IPrefabFactory& prefabs = factories.PrefabFactory();
  DummyUIManager uiManager;
  for (const data::VariantKey& key : data::StaticPrefabKeys::Variants::AllKeys()) {
    const VariantPrefab& prefab = prefabs.GetVariant(key);
    const Variant& variant = prefab.variant;
    // The card's side passes the variant to StatsOf and leaves the template alone. The built side
    // changes the item first and then passes null, as the variant would otherwise count twice.
    const auto compare = [&](const auto& card, auto& built) {
      const ItemStats promised = StatsOf(card.Buildable(), &variant);
      built.ApplyVariantStats(variant.stats);
      const ItemStats kept = StatsOf(built, nullptr);
      const std::pair<float, float> figures[] = {
          {promised.shipDamage, kept.shipDamage},       {promised.airDamage, kept.airDamage},
          {promised.cruiserDamage, kept.cruiserDamage}, {promised.maxHealth, kept.maxHealth},
          {promised.buildTime, kept.buildTime},         {promised.reach, kept.reach}};
      // The tolerance is one percent of the real figure: 200 allows a difference of 2, while a
      // real figure of 0 demands exactly 0 on the card.
      for (const auto& [onCard, real] : figures)
        EXPECT_NEAR(real, onCard, 0.01f * real) << variant.nameKey << ' ' << prefab.parent;
    };
    if (prefab.IsUnit()) {
      const auto& card = prefabs.GetUnitWrapperPrefab(*prefab.GetPrefabKey());
      compare(card, prefabs.CreateUnit(card, uiManager, factories));
    } else {
      const auto& card = prefabs.GetBuildingWrapperPrefab(*prefab.GetPrefabKey());
      compare(card, prefabs.CreateBuilding(card, uiManager, factories));
    }
  }
}

TEST(ItemsTest, TheStatsOfABuiltGunIncludeItsCruisersBoost) {
  const IPrefabKey& key = data::StaticPrefabKeys::Buildings::AntiShipTurret;
  TestBattle battle({}, data::StaticPrefabKeys::Hulls::Bullshark);
  // Build gives the gun on its cruiser and Prefab the bare template, so the margin of a tenth can
  // only come from standing on that hull.
  EXPECT_GT(StatsOf(battle.Build(key), nullptr).shipDamage,
            1.1f * StatsOf(battle.Prefab(key).Buildable(), nullptr).shipDamage);
}

TEST(ItemsTest, EachVariantIsBetterInSomeRespect) {
  TestBattle battle;
  IPrefabFactory& prefabs = battle.battle->Factories().PrefabFactory();
  for (const data::VariantKey& key : data::StaticPrefabKeys::Variants::AllKeys()) {
    const VariantPrefab& prefab = prefabs.GetVariant(key);
    // The conditional operator needs one common type for both branches, hence the two casts to the
    // shared base.
    const IBuildable& item = prefab.IsUnit() ? static_cast<const IBuildable&>(*prefab.GetUnit(prefabs))
                                             : static_cast<const IBuildable&>(*prefab.GetBuilding(prefabs));
    const ItemStats plain = StatsOf(item, nullptr), changed = StatsOf(item, &prefab.variant);
    // One better figure is enough, and the others may get worse. Build time counts the other way
    // round: less is better.
    EXPECT_TRUE(changed.shipDamage > plain.shipDamage || changed.airDamage > plain.airDamage ||
                changed.cruiserDamage > plain.cruiserDamage || changed.maxHealth > plain.maxHealth ||
                changed.buildTime < plain.buildTime || changed.reach > plain.reach)
        << prefab.variant.nameKey << ' ' << prefab.parent;
  }
}

TEST(ItemsTest, SomeOfTheComputersBuildingsAreVariantsInCoinBattles) {
  for (const GameMode mode : {GameMode::Campaign, GameMode::CoinBattle}) {
    BattleRules rules;
    rules.mode = mode;
    TestBattle battle(rules);
    int variants = 0;
    for (int i = 0; i < 50; ++i) {
      IBuilding& building = battle.Start(data::StaticPrefabKeys::Buildings::AntiShipTurret, Faction::Reds);
      variants += building.VariantIndex() >= 0;
      // Each turret is gone before the next one is started, so fifty attempts don't need fifty
      // places.
      building.Destroy();
      battle.Run(1.1);
    }
    // One condition covers both modes: a campaign must show no variant at all, a coin battle at
    // least one.
    EXPECT_EQ(mode == GameMode::CoinBattle, variants > 0);
    // Fewer than half of the fifty, so at most 24, may be variants.
    EXPECT_LT(variants, 25);
  }
}

TEST(ItemsTest, EachBodykitIsALookOfItsHull) {
  for (int i = 0; i < 46; ++i) {
    const Bodykit* const bodykit = FindBodykit(i);
    // A missing bodykit has to stop the test, because the pointer is followed right below.
    ASSERT_TRUE(bodykit) << i;
    const std::vector<std::string>& looks = bodykit->bodykitImage->looks;
    EXPECT_TRUE(std::find(looks.begin(), looks.end(), bodykit->look) != looks.end()) << bodykit->look;
  }
}

}  // namespace
}  // namespace warfleet::battle
