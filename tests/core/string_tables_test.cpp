/*
 * Checks how texts are found for the selected language and what stands in for a missing text or
 * table. The selected locale is shared state: tests set it through Locales::Select, and the tables
 * and the article helper follow it. StringTablesTest puts the earlier choice back, so tests that
 * change the language have to derive from it.
 */
#include "core/string_tables.h"

#include <gtest/gtest.h>

#include "data/content/game_kinds.h"
#include "engine/base/log.h"

namespace warfleet {
namespace {

const Locale& LocaleNamed(std::string_view name) {
  for (const Locale& locale : Locales::Available()) {
    if (locale.name == name) return locale;
  }
  throw std::runtime_error("no such locale");
}

struct StringTablesTest : testing::Test {
  ~StringTablesTest() override { Locales::Select(before); }
  // A copy, taken before the test body runs.
  const Locale before = Locales::Selected();
};

TEST_F(StringTablesTest, AMissingTextSaysSo) {
  Locales::Select(LocaleNamed("Arabic"));
  LocTableFactory factory;
  EXPECT_EQ("NoSuchKey is Not localised in Arabic yet", factory.LoadTable("Common").GetString("NoSuchKey"));
  log::Recorder quiet;
  EXPECT_EQ("handle had no result", factory.LoadTable("NoSuchTable").GetString("TryAgain"));
}

TEST_F(StringTablesTest, TheSettingChoosesTheLanguageByItsExactName) {
  struct Case {
    const char *setting, *selected, *after;
  };
  // "arabic" differs from the locale's name only in case, so it finds no match: English stays
  // selected and the setting keeps its text.
  for (const Case& test :
       {Case{"Arabic", "Arabic", "Arabic"}, {"arabic", "English", "arabic"}, {"", "English", "English"}}) {
    Locales::Select(LocaleNamed("English"));
    std::string setting = test.setting;
    LocTableFactory factory;
    factory.SetLanguageSetting({[&] { return setting; }, [&](const std::string& language) { setting = language; }});
    const ILocTable* const common = factory.LoadCommonTableAsync();
    EXPECT_EQ(test.selected, Locales::Selected().name);
    EXPECT_EQ(test.after, setting);
    EXPECT_EQ(common, factory.LoadCommonTableAsync());
  }
}

TEST_F(StringTablesTest, NounsTakeAnArticleInEnglishOnly) {
  Locales::Select(LocaleNamed("English"));
  EXPECT_TRUE(IndefiniteyArticleHelper::AddN("Artillery"));
  EXPECT_FALSE(IndefiniteyArticleHelper::AddN("yawl"));
  Locales::Select(LocaleNamed("Arabic"));
  EXPECT_FALSE(IndefiniteyArticleHelper::AddN("Artillery"));
}

TEST(EnumKeyCreatorTest, NamesTypeAndMember) {
  EXPECT_EQ("Enums/Difficulty/Easy", EnumKeyCreator::CreateKey(Difficulty::Easy));
  EXPECT_EQ("Enums/GameMode/Skirmish", EnumKeyCreator::CreateKey(GameMode::Skirmish));
  // 9 has no named member, so the number takes its place in the key.
  EXPECT_EQ("Enums/Difficulty/9", EnumKeyCreator::CreateKey(static_cast<Difficulty>(9)));
}

}  // namespace
}  // namespace warfleet
