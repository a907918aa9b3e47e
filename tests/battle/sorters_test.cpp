/*
 * Sorts the prefabs of all defence buildings as the build menu does and compares neighbours:
 * unlock levels must not fall, and within one level build times must not rise.
 */
#include <gtest/gtest.h>

#include "battle/name_to_key.h"
#include "battle/scene/buildable_sorters.h"
#include "battle/test_battle.h"
#include "data/content/static_data.h"

namespace warfleet::battle {
namespace {

using data::StaticPrefabKeys::Buildings;

TEST(SortersTest, BuildMenusBeginWithWhatTheCampaignBringsFirst) {
  TestBattle battle;
  const data::StaticData staticData;
  std::vector<const IBuildableWrapper<IBuilding>*> buildings;
  for (const data::BuildingKey& key : Buildings::AllKeys()) {
    if (key.GetBuildingCategory() == BuildingCategory::Defence) buildings.push_back(&battle.Prefab(key));
  }
  const auto sorted = BuildableSorterFactory(staticData).CreateBuildingSorter().Sort(buildings);
  // The loop below would also accept a list that had lost buildings, even an empty one, so the
  // size is checked first.
  ASSERT_EQ(buildings.size(), sorted.size());
  for (size_t i = 1; i < sorted.size(); ++i) {
    const IBuilding &before = sorted[i - 1]->Buildable(), &after = sorted[i]->Buildable();
    const int unlockedBefore = staticData.BuildingUnlockLevel(BuildableKeyFactory::CreateBuildingKey(before));
    const int unlockedAfter = staticData.BuildingUnlockLevel(BuildableKeyFactory::CreateBuildingKey(after));
    EXPECT_LE(unlockedBefore, unlockedAfter) << before.Name() << ", " << after.Name();
    // Two buildings of the same level stand with the slower one first; equal times may come in
    // either order.
    if (unlockedBefore == unlockedAfter)
      EXPECT_GE(before.BuildTimeInS(), after.BuildTimeInS()) << before.Name() << ", " << after.Name();
  }
}

}  // namespace
}  // namespace warfleet::battle
