// Every text that the player reads: named tables of texts, one set for each language that the game speaks.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/fetchers.h"
#include "core/i_loc_table.h"
#include "engine/enums.h"

namespace warfleet {

struct Locale {
  std::string name;         // "Arabic": that of its folder, and what the settings store
  std::string displayName;  // "Arabic (ar)"
};

// The languages that there are, and the one that the game speaks.
class Locales {
 public:
  static const std::vector<Locale>& Available();
  static const Locale& Selected();  // until someone selects another one: that of the device, or English
  static void Select(const Locale& locale);
  static bool IsArabic() { return Selected().displayName == "Arabic (ar)"; }
  static bool IsEnglish();
};

// One table in one language. It always answers: what is missing says so in place of its text.
class LocTable final : public ILocTable {
 public:
  // Reads assets/Texts/LOCALE/NAME.txt; without such a file every text reads "handle had no result".
  LocTable(const Locale& locale, std::string_view name);
  std::string GetString(std::string_view key) const override;
  const std::map<std::string, std::string, std::less<>>& Entries() const { return _entries; }

 private:
  bool _isLoaded = false;
  std::map<std::string, std::string, std::less<>> _entries;
};

class ILocTableFactory {
 public:
  virtual ~ILocTableFactory() = default;
  virtual Ready<const ILocTable*> LoadBattleSceneTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadCommonTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadScreensSceneTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadStoryTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadTutorialTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadFontsTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadAdvertisingTableAsync() = 0;
  virtual Ready<const ILocTable*> LoadHecklesTableAsync() = 0;
};

// Reads each table once, in the language of the settings, which holds for the whole run.
class LocTableFactory final : public ILocTableFactory {
 public:
  struct TableName {
    static constexpr const char *BATTLE_SCENE = "BattleScene", *COMMON = "Common", *SCREENS_SCENE = "ScreensScene",
                                *STORY = "StoryTable", *TUTORIAL = "Tutorial", *FONTS = "Fonts",
                                *ADVERTISING = "Advertising", *HECKLES = "Heckles";
    static constexpr const char* All[] = {BATTLE_SCENE, COMMON, SCREENS_SCENE, STORY, TUTORIAL, FONTS, ADVERTISING, HECKLES};
  };

  Ready<const ILocTable*> LoadBattleSceneTableAsync() override { return &LoadTable(TableName::BATTLE_SCENE); }
  Ready<const ILocTable*> LoadCommonTableAsync() override { return &LoadTable(TableName::COMMON); }
  Ready<const ILocTable*> LoadScreensSceneTableAsync() override { return &LoadTable(TableName::SCREENS_SCENE); }
  Ready<const ILocTable*> LoadStoryTableAsync() override { return &LoadTable(TableName::STORY); }
  Ready<const ILocTable*> LoadTutorialTableAsync() override { return &LoadTable(TableName::TUTORIAL); }
  Ready<const ILocTable*> LoadFontsTableAsync() override { return &LoadTable(TableName::FONTS); }
  Ready<const ILocTable*> LoadAdvertisingTableAsync() override { return &LoadTable(TableName::ADVERTISING); }
  Ready<const ILocTable*> LoadHecklesTableAsync() override { return &LoadTable(TableName::HECKLES); }

  const ILocTable& LoadTable(std::string_view tableName);

  // Where the player's choice of language is kept. Asked once, before the first table is read; an empty choice is filled
  // in with the language of the device.
  struct LanguageSetting {
    std::function<std::string()> get;
    std::function<void(const std::string&)> set;
  };
  void SetLanguageSetting(LanguageSetting setting) { _languageSetting = std::move(setting); }

  static LocTableFactory& Instance();

 private:
  void ChooseLocale();

  LanguageSetting _languageSetting;
  bool _isLocaleChosen = false;
  std::map<std::string, LocTable, std::less<>> _tables;
};

// "Enums/Difficulty/Easy"
struct EnumKeyCreator {
  template <class TEnum>
  static std::string CreateKey(TEnum enumValue) {
    return "Enums/" + std::string(detail::ClassName<TEnum>()) + "/" +
           EnumName(NamesOf(TEnum{}), static_cast<int64_t>(enumValue));
  }
};

struct IndefiniteyArticleHelper {
  // Whether an English text says "an" before the noun.
  static bool AddN(std::string_view noun) { return Locales::IsEnglish() && StartsWithVowel(noun); }
  static bool StartsWithVowel(std::string_view noun);
};

}  // namespace warfleet
