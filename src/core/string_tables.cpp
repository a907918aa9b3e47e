#include "core/string_tables.h"

#include <filesystem>

#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/ui/texts.h"

namespace warfleet {

static std::string TextsFolder() { return files::Assets() + "/Texts"; }

static const Locale*& SelectedLocale() {
  static const Locale* selected = [] {
    const std::vector<Locale>& available = Locales::Available();
    const Locale* start = &available.front();
    const std::string& language = Device::Current().language;  // "de", "pt_BR"
    for (const Locale& locale : available) {
      if (locale.displayName.ends_with("(" + language.substr(0, language.find_first_of("_-")) + ")")) start = &locale;
    }
    return start;
  }();
  return selected;
}

const std::vector<Locale>& Locales::Available() {
  static const std::vector<Locale> locales = [] {
    std::vector<Locale> found;
    const std::string list = TextsFolder() + "/locales.txt";
    if (files::Exists(list)) {
      for (const auto& [name, names] : ReadDocument(ReadWholeFile(list), "Texts/locales.txt").members) {
        found.push_back({name, names.items.at(0).text, names.items.at(1).text});
      }
    }
    if (found.empty()) found.push_back({"English", "English (en)", "English"});
    return found;
  }();
  return locales;
}

const Locale& Locales::Selected() { return *SelectedLocale(); }

void Locales::Select(const Locale& locale) {
  for (const Locale& available : Available()) {
    if (available.name == locale.name) SelectedLocale() = &available;
  }
}

bool Locales::IsEnglish() {
  std::string name = Selected().name;
  std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return std::tolower(c); });
  return name.find("english") != std::string::npos;
}

ILocTable::ILocTable(const Locale& locale, std::string_view name) {
  const std::string file = "/" + locale.name + "/" + std::string(name) + ".txt";
  try {
    for (auto& [key, text] : ReadDocument(ReadWholeFile(TextsFolder() + file), "Texts" + file).members) {
      _entries.emplace(key, text.text);
    }
    _isLoaded = true;
  } catch (const std::exception& fault) {
    log::Exception(fault);
  }
}

std::string ILocTable::GetString(std::string_view key) const {
  if (!_isLoaded) return "handle had no result";
  const auto found = _entries.find(key);
  if (found != _entries.end() && found->second != " ") return found->second;
  return std::string(key) + " is Not localised in " + Locales::Selected().name + " yet";
}

LocTableFactory& LocTableFactory::Instance() {
  static LocTableFactory instance;
  return instance;
}

const ILocTable& LocTableFactory::LoadTable(std::string_view tableName) {
  ChooseLocale();
  auto table = _tables.find(tableName);
  if (table == _tables.end()) table = _tables.emplace(tableName, LocTable(Locales::Selected(), tableName)).first;
  return table->second;
}

void LocTableFactory::ChooseLocale() {
  if (std::exchange(_isLocaleChosen, true) || !_languageSetting.get) return;
  const std::string language = _languageSetting.get();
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
  const std::optional<double> size = texts::ParseNumber(table.GetString("BestFitScaleAdjustment"));
  return {table.GetString("FontName"), size ? static_cast<float>(*size) : 1,
          texts::Capitals(table.GetString("Bold")) == "TRUE"};
}

// Lets the user interface find strings by table and key.
static const bool isSourceSet = [] {
  texts::Source& source = texts::Tables();
  source.find = [](std::string_view table, std::string_view key) {
    return LocTableFactory::Instance().LoadTable(table).GetString(key);
  };
  source.has = [](std::string_view table, std::string_view key) {
    return LocTableFactory::Instance().LoadTable(table).Entries().contains(key);
  };
  source.look = ReadLook;
  source.language = [] {
    const std::string& name = Locales::Selected().displayName;  // "Arabic (ar)"
    const size_t start = name.rfind('(');
    return start == std::string::npos ? std::string("en") : name.substr(start + 1, name.size() - start - 2);
  };
  return true;
}();

bool IndefiniteyArticleHelper::StartsWithVowel(std::string_view noun) {
  return !noun.empty() && std::string_view("AEIOUaeiou").find(noun.front()) != std::string_view::npos;
}

}  // namespace warfleet
