#include "core/prefab_cache.h"

#include <gtest/gtest.h>

#include <ctime>

#include "core/fetchers.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/log.h"
#include "engine/scene.h"
#include "engine/templates.h"

namespace warfleet {
namespace {

using namespace data::StaticPrefabKeys;

TEST(PrefabCacheTest, HoldsEveryTemplateOfTheCatalogueWithinHalfASecond) {
  PrefabFetcher fetcher;
  const ILocTable* const common = LocTableFactory::Instance().LoadCommonTableAsync();
  const auto keys = AllBattleKeys();
  const std::clock_t start = std::clock();  // of this process, whatever else the machine does
  const PrefabCache cache = PrefabCacheFactory(*common).CreatePrefabCache(fetcher, keys);
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 2);
  EXPECT_EQ(339u, keys.size());
  EXPECT_EQ(339u, cache.Count());
  for (const auto& key : keys) EXPECT_EQ(key->PrefabName(), cache.Find(*key)->name);
  EXPECT_NE(cache.Find(Units::AttackBoat), cache.Find(ShipDeaths::AttackBoat));
  EXPECT_FALSE(cache.Find(data::HullKey("Bathtub")));
}

TEST(PrefabCacheTest, OneThatIsMissingFailsTheWhole) {
  PrefabFetcher fetcher;
  log::Recorder log;
  const LocTable common(Locales::Selected(), "Common");
  EXPECT_THROW(PrefabCacheFactory(common).CreatePrefabCache(
                   fetcher, {std::make_shared<data::HullKey>("Bathtub"), std::make_shared<data::HullKey>("Trident")}),
               std::invalid_argument);
  EXPECT_TRUE(log.Has("Failed to retrieve prefab: Assets/Resources_moved/Prefabs/BattleScene/Hulls/Bathtub.prefab"));
}

}  // namespace
}  // namespace warfleet
