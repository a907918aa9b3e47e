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
#include "engine/base/enums.h"

namespace warfleet {

struct Locale {
  std::string name;         // "Arabic": that of its folder, and what the settings store
  std::string displayName;  // "Arabic (ar)"
  std::string nativeName;   // as those write it who speak it
};

// The languages that there are, and the one that the game speaks.
class Locales {
 public:
  static const std::vector<Locale>& Available();
  static const Locale& Selected();  // until someone selects another one: that of the device, or English
  static void Select(const Locale& locale);
  static bool IsEnglish();
};

// Reads each table once, in the language of the settings, which holds for the whole run.
class LocTableFactory final {
 public:
  struct TableName {
    static constexpr const char *BATTLE_SCENE = "BattleScene", *COMMON = "Common", *SCREENS_SCENE = "ScreensScene",
                                *STORY = "StoryTable", *TUTORIAL = "Tutorial", *FONTS = "Fonts",
                                *ADVERTISING = "Advertising", *HECKLES = "Heckles";
    static constexpr const char* All[] = {BATTLE_SCENE, COMMON, SCREENS_SCENE, STORY,
                                          TUTORIAL,     FONTS,  ADVERTISING,   HECKLES};
  };

  Ready<const ILocTable*> LoadBattleSceneTableAsync() { return &LoadTable(TableName::BATTLE_SCENE); }
  Ready<const ILocTable*> LoadCommonTableAsync() { return &LoadTable(TableName::COMMON); }
  Ready<const ILocTable*> LoadScreensSceneTableAsync() { return &LoadTable(TableName::SCREENS_SCENE); }
  Ready<const ILocTable*> LoadStoryTableAsync() { return &LoadTable(TableName::STORY); }
  Ready<const ILocTable*> LoadTutorialTableAsync() { return &LoadTable(TableName::TUTORIAL); }
  Ready<const ILocTable*> LoadFontsTableAsync() { return &LoadTable(TableName::FONTS); }
  Ready<const ILocTable*> LoadAdvertisingTableAsync() { return &LoadTable(TableName::ADVERTISING); }
  Ready<const ILocTable*> LoadHecklesTableAsync() { return &LoadTable(TableName::HECKLES); }

  const ILocTable& LoadTable(std::string_view tableName);

  // Where the player's choice of language is kept. Asked once, before the first table is read; an empty choice is
  // filled in with the language of the device.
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
