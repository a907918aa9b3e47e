/*
 * Chooses the language of the game and looks up its texts, which lie in one folder per locale.
 * Loading the first table settles the locale, from the saved setting or else from the device, and
 * each table is then read once and kept. The user interface reaches the tables through functions
 * that are registered when the program starts. Problems with a table don't stop the game: they are
 * logged or show up as a message in place of the text.
 */
#include "core/string_tables.h"

#include <filesystem>

#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/ui/texts.h"

namespace warfleet {

static std::string TextsFolder() { return files::Assets() + "/Texts"; }

// Returns the language's code: "ar" for "Arabic (ar)".
static std::string CodeOf(const Locale& locale) {
  // For "English (en)" the last bracket is at 8 and the size is 12, so 12 - 9 - 1 = 2 characters
  // are taken from position 9: "en". The closing bracket must be the last character.
  const std::string& name = locale.displayName;
  const size_t bracket = name.rfind('(');
  if (bracket == std::string::npos) return "en";
  const size_t start = bracket + 1;
  return name.substr(start, name.size() - start - 1);
}

const Locale& Locales::ForDevice(const std::string& language) {
  // Drops the region: "pt_BR" and "pt-BR" both become "pt". Without a separator the whole text is
  // the code.
  const std::string code = language.substr(0, language.find_first_of("_-"));
  for (const Locale& locale : Available()) {
    if (CodeOf(locale) == code) return locale;
  }
  return Available().front();
}

// Returns a reference to the pointer itself, so that Select can change it. The device's language
// is only consulted on the first call.
static const Locale*& SelectedLocale() {
  static const Locale* selected = &Locales::ForDevice(Device::Current().language);
  return selected;
}

static std::vector<Locale> ReadLocales() {
  std::vector<Locale> locales;
  const std::string file = TextsFolder() + "/locales.txt";
  if (files::Exists(file)) {
    const Node list = ReadDocument(ReadWholeFile(file), "Texts/locales.txt");
    for (const auto& [name, otherNames] : list.members) {
      const std::string& displayName = otherNames.items.at(0).text;
      const std::string& nativeName = otherNames.items.at(1).text;
      locales.push_back({name, displayName, nativeName});
    }
  }
  // Keeps the list from ever being empty, which ForDevice relies on when it falls back to the
  // first locale.
  if (locales.empty()) locales.push_back({"English", "English (en)", "English"});
  return locales;
}

const std::vector<Locale>& Locales::Available() {
  static const std::vector<Locale> locales = ReadLocales();
  return locales;
}

const Locale& Locales::Selected() { return *SelectedLocale(); }

void Locales::Select(const Locale& locale) {
  for (const Locale& available : Available()) {
    // Points to the entry in the permanent list and not to the argument, which may be short-lived.
    // An unknown name leaves the selection as it was.
    if (available.name == locale.name) SelectedLocale() = &available;
  }
}

bool Locales::IsEnglish() {
  std::string name = Selected().name;
  // The unsigned type matters because std::tolower is undefined for negative values, which a plain
  // char can hold in UTF-8 text.
  std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return std::tolower(c); });
  return name.find("english") != std::string::npos;
}

ILocTable::ILocTable(const Locale& locale, std::string_view name) {
  const std::string file = "/" + locale.name + "/" + std::string(name) + ".txt";
  try {
    const Node table = ReadDocument(ReadWholeFile(TextsFolder() + file), "Texts" + file);
    for (const auto& [key, text] : table.members) _entries.emplace(key, text.text);
    _isLoaded = true;
  } catch (const std::exception& fault) {
    log::Exception(fault);
  }
}

std::string ILocTable::GetString(std::string_view key) const {
  if (!_isLoaded) return "handle had no result";
  const auto found = _entries.find(key);
  // An entry of a single space counts as missing, but an empty one is returned as it is. A missing
  // key "Play" gives "Play is Not localised in English yet" if English is selected.
  if (found != _entries.end() && found->second != " ") return found->second;
  return std::string(key) + " is Not localised in " + Locales::Selected().name + " yet";
}

LocTableFactory& LocTableFactory::Instance() {
  static LocTableFactory instance;
  return instance;
}

const ILocTable& LocTableFactory::LoadTable(std::string_view tableName) {
  // Must come first, because tables are kept by name alone and stay in the language that was
  // selected when they were loaded.
  ChooseLocale();
  auto table = _tables.find(tableName);
  if (table == _tables.end()) table = _tables.emplace(tableName, LocTable(Locales::Selected(), tableName)).first;
  return table->second;
}

void LocTableFactory::ChooseLocale() {
  if (_isLocaleChosen) return;
  _isLocaleChosen = true;
  if (!_languageSetting.get) return;  // tools and match servers don't call SetLanguageSetting

  const std::string language = _languageSetting.get();
  // With no saved language, the one picked for the device is recorded. A saved name that matches
  // no locale also leaves the device's choice in place.
  if (language.empty()) {
    _languageSetting.set(Locales::Selected().name);
    return;
  }
  for (const Locale& locale : Locales::Available()) {
    if (locale.name == language) Locales::Select(locale);
  }
}

static texts::Look ReadLook() {
  const ILocTable& table = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::FONTS);
  // If the entry can't be read as a number, the size factor is 1.
  const std::optional<double> size = texts::ParseNumber(table.GetString("BestFitScaleAdjustment"));
  return {.font = table.GetString("FontName"),
          .sizeFactor = static_cast<float>(size.value_or(1)),
          .isBold = texts::Capitals(table.GetString("Bold")) == "TRUE"};
}

// Lets the user interface find strings by table and key. Always returns true, for the variable below.
static bool SetSourceOfTexts() {
  texts::Source& source = texts::Tables();
  source.find = [](std::string_view table, std::string_view key) {
    return LocTableFactory::Instance().LoadTable(table).GetString(key);
  };
  // Looks at the entries directly, because GetString returns a message for a missing key and so
  // can't show that it is absent.
  source.has = [](std::string_view table, std::string_view key) {
    return LocTableFactory::Instance().LoadTable(table).Entries().contains(key);
  };
  // Stores the function without calling it, so no table is read while the program's static
  // variables are still being set up.
  source.look = ReadLook;
  source.language = [] { return CodeOf(Locales::Selected()); };
  return true;
}
static const bool isSourceSet = SetSourceOfTexts();  // called when the program starts

bool IndefiniteyArticleHelper::StartsWithVowel(std::string_view noun) {
  // Goes by the first letter and not by the sound: "hour" gives false and "unit" gives true. The
  // check for empty text must come first, since front() needs a character.
  return !noun.empty() && std::string_view("AEIOUaeiou").find(noun.front()) != std::string_view::npos;
}

}  // namespace warfleet
