/*
 * Turns the JSON texts of the online service into configuration structs, formats these for the
 * log, and compares version numbers. Each Read function parses the whole text, insists on an
 * object at the top, and takes values out by name with a default for missing ones. Arena amounts
 * and game parameters are clamped while reading, whereas shop prices stay strings until ParsePrice
 * converts and clamps them.
 */
#include "data/model/remote_config.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <nlohmann/json.hpp>
#include <optional>

namespace warfleet::data {

using nlohmann::json;

// A missing or null list counts as empty; any other value that isn't an array makes get throw.
static std::vector<json> ListIn(const json& object, const char* name) {
  const auto found = object.find(name);
  if (found == object.end() || found->is_null()) return {};
  return found->get<std::vector<json>>();
}

static json ParseObject(std::string_view text) {
  json object = json::parse(text);
  // Without this check, a text such as [] would pass as a configuration without categories or
  // arenas, because find on an array finds nothing.
  if (!object.is_object()) throw std::runtime_error("the configuration is not a JSON object");
  return object;
}
// The returned elements are copies, so they stay valid after the parsed object is destroyed.
static std::vector<json> ParseList(std::string_view text, const char* name) { return ListIn(ParseObject(text), name); }

// Clamps a price or prize. Otherwise, a negative prize from a faulty service would take money from the player.
static int ClampAmount(int number) {
  // The sum of two clamped amounts, at most 2,000,000,000, still fits in a 32-bit int.
  constexpr int maxAmount = 1'000'000'000;
  return std::clamp(number, 0, maxAmount);
}
// A missing amount is 0, but an explicit null throws, unlike in ListIn.
static int AmountIn(const json& object, const char* name) { return ClampAmount(object.value(name, 0)); }

GameConfig ReadGameConfig(std::string_view text) {
  GameConfig config = ParseObject(text).value("gameconfigs", GameConfig());
  for (auto& [name, number] : config) number = ClampAmount(number);
  return config;
}

VirtualShopConfig ReadShopConfig(std::string_view text) {
  VirtualShopConfig config;
  for (const json& source : ParseList(text, "categories")) {
    // This reference stays valid because the next emplace_back comes only after the category is
    // complete.
    CategoryConfig& category = config.categories.emplace_back();
    category.id = source.value("id", "");
    category.enabledFlag = source.value("enabledFlag", false);
    for (const json& item : ListIn(source, "items")) category.items.push_back({item.value("id", "")});
  }
  return config;
}

EcoConfig ReadEcoConfig(std::string_view text) {
  EcoConfig config;
  for (const json& source : ParseList(text, "categories")) {
    ItemCategory& category = config.categories.emplace_back();
    category.id = source.value("id", "");
    category.enabledFlag = source.value("enabledFlag", false);
    // An entry without prices is still added, with empty strings, because skipping it would shift
    // the later prices to the wrong shop items. The prices must be JSON strings; a number throws.
    for (const json& price : ListIn(source, "items"))
      category.items.push_back({price.value("coins", ""), price.value("credits", "")});
  }
  return config;
}

PvPConfig ReadPvPConfig(std::string_view text) {
  PvPConfig arenas;
  for (const json& arena : ParseList(text, "arenas")) {
    // The values are matched to Arena's members by position, so this order must follow the
    // declaration. Swapping two amounts would still compile.
    arenas.push_back({arena.value("id", ""), AmountIn(arena, "costcoins"), AmountIn(arena, "costcredits"),
                      AmountIn(arena, "prizecoins"), AmountIn(arena, "prizecredits"), AmountIn(arena, "prizenukes"),
                      AmountIn(arena, "consolationcredits"), AmountIn(arena, "consolationnukes")});
  }
  return arenas;
}

PvPSystemRequirements ReadPvPRequirements(std::string_view text) {
  const json requirements = ParseObject(text).value("PvPSystemReqs", json::object());
  return {requirements.value("MinCPUCores", 0), requirements.value("MinCPUFreq", 0),
          requirements.value("MaxLatency", 0)};
}

static std::string ToText(const ItemConfig& item) { return fmt::format("\"{}\"", item.id); }
static std::string ToText(const PriceConfig& price) { return fmt::format("\"{} --- {}\"", price.coins, price.credits); }

// ToText is looked up by the item's type when the template is instantiated, so it also finds the
// overloads for categories further down.
template <class Item>
static std::string FormatItems(const char* title, const std::vector<Item>& items) {
  std::string text;
  // The title comes only before the first item, so an empty list gives an empty text. Items a and
  // b with the title ", items: " give: , items: "a", "b"
  for (const Item& item : items) text += (text.empty() ? title : ", ") + ToText(item);
  return text;
}

template <class Category>
static std::string TextOfCategory(const Category& category) {
  return fmt::format("category:\"{}\", enabled:{}{}", category.id, category.enabledFlag ? "True" : "False",
                     FormatItems(", items: ", category.items));
}
static std::string ToText(const CategoryConfig& category) { return TextOfCategory(category); }
static std::string ToText(const ItemCategory& category) { return TextOfCategory(category); }

std::string ToText(const VirtualShopConfig& config) { return "categories: " + FormatItems("", config.categories); }
std::string ToText(const EcoConfig& config) { return "categories: " + FormatItems("", config.categories); }
std::string ToText(const ItemAndAmountSpec& item) { return fmt::format("{}:{}", item.id, item.amount); }

static std::optional<int> ParseWholeNumber(std::string_view text) {
  int number = 0;
  const char* const last = text.data() + text.size();
  const auto [end, error] = std::from_chars(text.data(), last, number);
  // The whole text must be used up: "12 " and "1.5" fail, as do an empty text and a number too
  // large for an int. A minus sign is accepted.
  if (error != std::errc() || end != last) return std::nullopt;
  return number;
}

// "-5" gives 0 and "2000000000" gives 1000000000, but "3000000000" overflows a 32-bit int and
// gives 0.
int ParsePrice(std::string_view text) { return ClampAmount(ParseWholeNumber(text).value_or(0)); }

static std::vector<int> VersionNumbers(std::string_view version) {
  std::vector<int> numbers;
  std::string_view rest = version;
  while (true) {
    const size_t dot = rest.find('.');
    // After the last dot, substr takes the whole remainder. A trailing dot, as in "1.", leaves an
    // empty part and throws.
    const std::optional<int> number = ParseWholeNumber(rest.substr(0, dot));
    if (!number || *number < 0) {
      throw std::invalid_argument("\"" + std::string(version) + "\" is not a version number");
    }
    numbers.push_back(*number);
    if (dot == std::string_view::npos) break;
    rest.remove_prefix(dot + 1);
  }
  while (!numbers.empty() && numbers.back() == 0) numbers.pop_back();  // 1.2 equals 1.2.0
  return numbers;
}

std::strong_ordering CompareVersions(std::string_view first, std::string_view second) {
  // Vectors compare element by element, and a prefix comes first: 1.2 gives {1, 2}, which is less
  // than {1, 2, 1}. Text such as "EDITOR" throws, so callers must handle it beforehand.
  return VersionNumbers(first) <=> VersionNumbers(second);
}

}  // namespace warfleet::data
