#include <gtest/gtest.h>

#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
#include "core/fetchers.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/picture.h"
#include "engine/templates.h"

namespace warfleet::battle {
namespace {

TEST(ItemsTest, EachVariantChangesSomethingThatThereIs) {
  PrefabFetcher fetcher;
  const LocTable common(Locales::Available().front(), "Common");
  for (const data::VariantKey& key : data::StaticPrefabKeys::Variants::AllKeys()) {
    const VariantPrefab* const prefab = fetcher.GetPrefabAsync<VariantPrefab>(key);
    const std::shared_ptr<const IPrefabKey> parent = prefab->GetPrefabKey();
    ASSERT_TRUE(parent) << key.PrefabName();
    EXPECT_TRUE(Templates::Exists(PrefabFetcher::AddressOf(*parent))) << parent->PrefabPath();
    EXPECT_TRUE(common.Entries().contains(prefab->variant.descriptionKey)) << prefab->variant.descriptionKey;
    EXPECT_FALSE(prefab->variant.stats == StatVariant{}) << key.PrefabName();
    EXPECT_EQ(&prefab->variant, FindVariant(prefab->VariantIndex()));
  }
  EXPECT_FALSE(FindVariant(-1));
  EXPECT_FALSE(FindVariant(131));
}

TEST(ItemsTest, EachBodykitIsALookOfItsHull) {
  for (int i = 0; i < 46; ++i) {
    const Bodykit* const bodykit = FindBodykit(i);
    ASSERT_TRUE(bodykit) << i;
    const std::vector<std::string>& looks = bodykit->bodykitImage->looks;
    EXPECT_TRUE(std::find(looks.begin(), looks.end(), bodykit->look) != looks.end()) << bodykit->look;
  }
}

}  // namespace
}  // namespace warfleet::battle
