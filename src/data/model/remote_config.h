// Values that the operators of the online service can change without a new release of the game: prices, arenas,
// rewards, and the requirements for online matches.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "data/model/records.h"

namespace warfleet::data {

struct ItemConfig {
  std::string id;
};
struct CategoryConfig {
  std::string id;
  bool enabledFlag = false;
  std::vector<ItemConfig> items;
};
struct VirtualShopConfig {
  std::vector<CategoryConfig> categories;
};

// Prices as strings. In each category, entry i is the price of the shop item with index i.
struct PriceConfig {
  std::string coins;
  std::string credits;
};
struct ItemCategory {
  std::string id;
  bool enabledFlag = false;
  std::vector<PriceConfig> items;
};
struct EcoConfig {
  enum { Captains, Heckles, Bodykits, Variants };  // indices of the categories
  std::vector<ItemCategory> categories;
};

struct PvPSystemRequirements {
  int MinCPUCores = 0;
  int MinCPUFreq = 0;
  int MaxLatency = 0;
};
struct ItemAndAmountSpec {
  std::string id;
  int amount = 0;
};
using GameConfig = std::map<std::string, int>;  // parameters of RewardRules
using PvPConfig = std::vector<Arena>;

// Format a configuration for the log.
std::string ToText(const VirtualShopConfig& config);
std::string ToText(const EcoConfig& config);
std::string ToText(const ItemAndAmountSpec& item);

// Parse JSON. Missing values stay empty; values of the wrong type throw an exception.
GameConfig ReadGameConfig(std::string_view json);
VirtualShopConfig ReadShopConfig(std::string_view json);
EcoConfig ReadEcoConfig(std::string_view json);
PvPConfig ReadPvPConfig(std::string_view json);
PvPSystemRequirements ReadPvPRequirements(std::string_view json);

int ParsePrice(std::string_view text);  // returns 0 if the text isn't a whole number

// Compares versions number by number, so that 1.3.0 comes after 1.2.10. Throws for an invalid version.
std::strong_ordering CompareVersions(std::string_view first, std::string_view second);

}  // namespace warfleet::data
