/*
 * Walks over the levels and side quests of the static data and checks the trash talk that the
 * provider returns for each: the enemy must be the captain whom the battle names, and none of the
 * three texts may contain the mark of a missing translation.
 */
#include "data/content/trash_talk.h"

#include <gtest/gtest.h>

#include "core/string_tables.h"
#include "data/content/static_data.h"

namespace warfleet::data {
namespace {

TEST(TrashTalkTest, TheCaptainOfEachBattleSpeaks) {
  const LocTable stories(Locales::Available().front(), "StoryTable");
  const LocTable common(Locales::Available().front(), "Common");
  PrefabFetcher fetcher;
  TrashTalkProvider provider(fetcher, stories);
  const StaticData staticData;
  const auto check = [&](int number, bool isSideQuest, const std::string& captain) {
    ITrashTalkData* const talk = provider.GetTrashTalkAsync(number, isSideQuest);
    // The captain's name serves twice: it is the name of the prefab's root object, and the key of
    // the displayed name in the Common table.
    EXPECT_EQ(captain, talk->EnemyPrefab.root->name) << number;
    EXPECT_EQ(common.GetString(captain), talk->EnemyName) << number;
    for (const std::string& text : {talk->PlayerText, talk->EnemyText, talk->AppraisalDroneText}) {
      EXPECT_EQ(std::string::npos, text.find("Not localised")) << text;
    }
  };
  for (const Level& level : staticData.Levels()) check(level.Num, false, level.Captains.PrefabName());
  for (const SideQuestData& quest : staticData.SideQuests())
    check(quest.SideLevelNum, true, quest.EnemyCaptainExo.PrefabName());
}

}  // namespace
}  // namespace warfleet::data
