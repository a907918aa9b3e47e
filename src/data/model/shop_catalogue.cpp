/*
 * Builds the starting lists of goods, the arenas and some numeric settings from constants in the
 * code. Nothing is kept between calls: a call makes new records, so marking one as owned doesn't
 * affect another list. In the four lists of goods, a record's index equals its position, and
 * Goods::RecordOf depends on this because it looks records up by position. The index also goes
 * into name keys or prefab names, so an entry inserted in the middle of a table renumbers those
 * after it, while one added at the end leaves them alone.
 */
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

std::vector<std::shared_ptr<HeckleData>> ShopCatalogue::Heckles() {
  constexpr int numOfHeckles = 280;
  std::vector<std::shared_ptr<HeckleData>> heckles;
  // make_shared can't take designated initialisers itself, so a temporary record is built and
  // moved into the shared one. The indices run from 0 to 279.
  for (int i = 0; i < numOfHeckles; ++i)
    heckles.push_back(std::make_shared<HeckleData>(HeckleData{.stringKeyBase = IndexedName("Heckle", i), .index = i}));
  return heckles;
}

std::vector<std::shared_ptr<CaptainData>> ShopCatalogue::Captains() {
  constexpr int numOfCaptains = 51;
  std::vector<std::shared_ptr<CaptainData>> captains;
  for (int i = 0; i < numOfCaptains; ++i) {
    captains.push_back(std::make_shared<CaptainData>(CaptainData{
        .nameStringKeyBase = IndexedName("CaptainExo", i),
        .descriptionKeyBase = IndexedName("CaptainDescription", i),
        .index = i,
    }));
  }
  // The player starts with captain 0. This sets only the flag in the record; unlike
  // Goods::GiveToPlayer, it doesn't call addOwned on the game. The list must not be empty here.
  captains[0]->isOwned = true;
  return captains;
}

// Prices in coupons, starting with Bodykit000.
static constexpr int bodykitPrices[] = {
    120,   369,  900,   769,  868, 9188, 600,  1288, 3688, 1888, 0,    838,  1188, 838,  10588, 7688,
    13888, 6188, 12888, 789,  369, 768,  799,  3388, 1688, 418,  3188, 2188, 768,  1288, 4188,  568,
    1188,  1088, 2688,  4388, 888, 1488, 4888, 699,  2388, 499,  2888, 1388, 1088, 2088,
};

std::vector<std::shared_ptr<BodykitData>> ShopCatalogue::Bodykits() {
  std::vector<std::shared_ptr<BodykitData>> bodykits;
  // The table's length decides how many bodykits there are. Entry 10 has the price 0, but
  // Shop::IsPaintSold returns false for it, so that isn't an offer to buy it for nothing.
  for (const int price : bodykitPrices) {
    // The size before the push is the new record's position: 0 for the price 120, then 1 for 369
    // and 2 for 900.
    const int i = static_cast<int>(bodykits.size());
    bodykits.push_back(std::make_shared<BodykitData>(BodykitData{
        .nameStringKeyBase = IndexedName("Bodykit", i),
        .descriptionKeyBase = IndexedName("BodykitDescription", i),
        .bodykitCost = price,
        .index = i,
    }));
  }
  return bodykits;
}

// What each variant improves, starting with Variant000. The variants' templates must say the same, which a test checks.
static constexpr const char* variantKinds[] = {
    "DoubleShot", "TripleShot", "QuickBuild", "QuickBuild", "RapidFire",  "Robust",     "Robust",     "Refined",
    "RapidFire",  "RapidFire",  "Refined",    "Damaging",   "Robust",     "RapidFire",  "QuickBuild", "RapidFire",
    "RapidFire",  "Damaging",   "QuickBuild", "Damaging",   "LongRange",  "LongRange",  "LongRange",  "Damaging",
    "Damaging",   "Refined",    "Damaging",   "QuickBuild", "Refined",    "Refined",    "Refined",    "Damaging",
    "Damaging",   "LongRange",  "RapidFire",  "Damaging",   "DoubleShot", "TripleShot", "RapidFire",  "Sniper",
    "LongRange",  "QuickBuild", "Robust",     "RapidFire",  "Sniper",     "LongRange",  "Sniper",     "TripleShot",
    "DoubleShot", "QuickBuild", "Robust",     "Damaging",   "Refined",    "Refined",    "Damaging",   "Robust",
    "Damaging",   "Refined",    "Sniper",     "TripleShot", "DoubleShot", "QuickBuild", "Robust",     "RapidFire",
    "LongRange",  "Refined",    "Sniper",     "RapidFire",  "Robust",     "Refined",    "Sniper",     "TripleShot",
    "DoubleShot", "QuickBuild", "RapidFire",  "QuickBuild", "Robust",     "Sniper",     "TripleShot", "DoubleShot",
    "Robust",     "Refined",    "Sniper",     "RapidFire",  "LongRange",  "Damaging",   "Sniper",     "QuickBuild",
    "Robust",     "LongRange",  "Refined",    "Sniper",     "TripleShot", "DoubleShot", "QuickBuild", "Robust",
    "Damaging",   "Refined",    "Sniper",     "RapidFire",  "Robust",     "Refined",    "Damaging",   "Sniper",
    "RapidFire",  "Damaging",   "Refined",    "LongRange",  "Damaging",   "Sniper",     "TripleShot", "DoubleShot",
    "QuickBuild", "Robust",     "RapidFire",  "Damaging",   "Refined",    "Sniper",     "Robust",     "RapidFire",
    "DoubleShot", "Refined",    "LongRange",  "TripleShot", "DoubleShot", "QuickBuild", "RapidFire",  "Refined",
    "Sniper",     "Robust",     "Damaging",
};

std::vector<std::shared_ptr<VariantData>> ShopCatalogue::Variants() {
  constexpr int credits = 662;
  std::vector<std::shared_ptr<VariantData>> variants;
  // Copying each entry into a std::string lets the + below join the texts; two plain C strings
  // can't be added. Variants of the same kind share their text keys: 2 and 3 both get QuickBuild
  // and QuickBuildDescription, and differ in prefab name and index.
  for (const std::string kind : variantKinds) {
    const int i = static_cast<int>(variants.size());
    variants.push_back(std::make_shared<VariantData>(VariantData{
        .variantPrefabName = IndexedName("Variant", i),
        .variantNameStringKeyBase = kind,
        .variantDescriptionStringKeyBase = kind + "Description",
        .variantCredits = credits,
        .index = i,
    }));
  }
  return variants;
}

// An arena's number is its position in this list, so the order matters: NuclearDome is arena 5.
// Amounts that an entry doesn't name keep the defaults of Arena.
std::vector<Arena> ShopCatalogue::Arenas() {
  return {
      {},  // unused, because arenas are numbered from 1
      {.id = "PracticeWreckyards", .prizecredits = 100},
      {.id = "OzPenitentiary", .prizecoins = 1},
      {.id = "SanFranciscoFightClub", .costcoins = 1, .prizecoins = 3, .prizecredits = 500},
      {.id = "UACBattleNight", .costcredits = 100, .prizecredits = 500},
      {.id = "NuclearDome",
       .costcoins = 3,
       .prizecoins = 4,
       .prizecredits = 400,
       .prizenukes = 1,
       .consolationnukes = 1},
      {.id = "UACArena", .costcredits = 1500, .prizecredits = 400},
      {.id = "RioBattlesport", .costcoins = 10, .prizecoins = 15, .prizecredits = 2000, .consolationcredits = 2000},
      {.id = "UACUltimate", .costcoins = 10000, .prizecredits = 20000},
      {.id = "MercenaryOne", .costcoins = 50, .prizecredits = 50000, .prizenukes = 1},
  };
}

// The settings are found by their exact, case-sensitive names. Reading a misspelt one with []
// would add it with the value 0 instead of failing.
std::map<std::string, int> ShopCatalogue::GameConfigs() {
  return {
      {"scoredivider", 10},     {"creditdivider", 100},   {"coin1threshold", 1000}, {"coin2threshold", 2000},
      {"coin3threshold", 3000}, {"coin4threshold", 4000}, {"coin5threshold", 5000}, {"creditmax", 1250},
  };
}

}  // namespace warfleet::data
