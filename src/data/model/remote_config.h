// What the operators can set: prices, arenas, rewards, and who may play online.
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

// Prices as text. Item i prices the shop's record of that index.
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
  enum { Captains, Heckles, Bodykits, Variants };  // the places of the categories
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
using GameConfig = std::map<std::string, int>;  // the rewards' parameters
using PvPConfig = std::vector<Arena>;

// For the log.
std::string ToText(const VirtualShopConfig& config);
std::string ToText(const EcoConfig& config);
std::string ToText(const ItemAndAmountSpec& item);

// From JSON. What is absent stays empty; what has another form throws.
GameConfig ReadGameConfig(std::string_view json);
VirtualShopConfig ReadShopConfig(std::string_view json);
EcoConfig ReadEcoConfig(std::string_view json);
PvPConfig ReadPvPConfig(std::string_view json);
PvPSystemRequirements ReadPvPRequirements(std::string_view json);

int ParsePrice(std::string_view text);  // 0 when it is not a whole number

// Number by number between the full stops, so that 1.3.0 comes after 1.2.10. Throws for what is no version.
std::strong_ordering CompareVersions(std::string_view first, std::string_view second);

}  // namespace warfleet::data
