// All strings that the player reads, in named tables. There is one set of tables for each language.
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
  std::string name;         // "Arabic": the name of its folder in assets/Texts, also stored in the settings
  std::string displayName;  // "Arabic (ar)"
  std::string nativeName;   // the language's name in the language itself
};

// The available languages, and the selected one.
class Locales {
 public:
  static const std::vector<Locale>& Available();
  static const Locale& ForDevice(const std::string& language);  // "de", "pt_BR"; English if there is no such locale
  static const Locale& Selected();                              // by default the device's language, or else English
  static void Select(const Locale& locale);
  static bool IsEnglish();
};

// Loads each table once, in the language chosen in the settings. A new choice takes effect at the next start.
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

  // Access to the player's choice of language. The choice is read once, before the first table is loaded. If it is
  // empty, the device's language is stored instead.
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

// Creates keys such as "Enums/Difficulty/Easy".
struct EnumKeyCreator {
  template <class TEnum>
  static std::string CreateKey(TEnum enumValue) {
    return "Enums/" + std::string(detail::ClassName<TEnum>()) + "/" + NameOf(enumValue);
  }
};

struct IndefiniteyArticleHelper {
  // Returns whether "an" rather than "a" belongs before an English noun. Always false in other languages.
  static bool AddN(std::string_view noun) { return Locales::IsEnglish() && StartsWithVowel(noun); }
  static bool StartsWithVowel(std::string_view noun);
};

}  // namespace warfleet
