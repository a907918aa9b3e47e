#include "core/prefab_cache.h"

#include <gtest/gtest.h>

#include <ctime>

#include "core/fetchers.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"

namespace warfleet {
namespace {

using namespace data::StaticPrefabKeys;

TEST(PrefabCacheTest, HoldsEveryTemplateOfTheCatalogueWithinHalfASecond) {
  PrefabFetcher fetcher;
  const ILocTable* const common = LocTableFactory::Instance().LoadCommonTableAsync();
  const auto keys = AllBattleKeys();
  PrefabCache(fetcher, *common).Fill(keys);  // loads what is only read once, such as the list of pictures
  Templates::Reset(files::Assets());         // so that every template has to be read again
  const std::clock_t start = std::clock();   // CPU time of this process: other load doesn't count
  PrefabCache cache(fetcher, *common);
  cache.Fill(keys);
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 2);
  EXPECT_EQ(keys.size(), cache.Count());
  for (const auto& key : keys) EXPECT_EQ(key->PrefabName(), cache.GetPrefab(*key).name);
  EXPECT_NE(&cache.GetPrefab(Units::AttackBoat), &cache.GetPrefab(ShipDeaths::AttackBoat));
}

TEST(PrefabCacheTest, AMissingTemplateFailsTheWholeFill) {
  PrefabFetcher fetcher;
  log::Recorder log;
  const LocTable common(Locales::Selected(), "Common");
  PrefabCache cache(fetcher, common);
  EXPECT_THROW(cache.Fill({std::make_shared<data::HullKey>("Bathtub"), std::make_shared<data::HullKey>("Trident")}),
               std::invalid_argument);
  EXPECT_TRUE(log.Has("Failed to retrieve prefab: Assets/Resources_moved/Prefabs/BattleScene/Hulls/Bathtub.prefab"));
}

}  // namespace
}  // namespace warfleet
