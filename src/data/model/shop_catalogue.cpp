#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

std::vector<std::shared_ptr<HeckleData>> ShopCatalogue::Heckles() {
  constexpr int numOfHeckles = 280;
  std::vector<std::shared_ptr<HeckleData>> heckles;
  for (int i = 0; i < numOfHeckles; ++i)
    heckles.push_back(std::make_shared<HeckleData>(HeckleData{IndexedName("Heckle", i), 0, false, i}));
  return heckles;
}

std::vector<std::shared_ptr<CaptainData>> ShopCatalogue::Captains() {
  constexpr int numOfCaptains = 51;
  std::vector<std::shared_ptr<CaptainData>> captains;
  for (int i = 0; i < numOfCaptains; ++i) {
    const bool isOwned = i == 0;
    captains.push_back(std::make_shared<CaptainData>(
        CaptainData{IndexedName("CaptainExo", i), IndexedName("CaptainDescription", i), 0, isOwned, i}));
  }
  return captains;
}

std::vector<std::shared_ptr<BodykitData>> ShopCatalogue::Bodykits() {
  static constexpr int prices[] = {
      120,   369,  900,   769,  868, 9188, 600,  1288, 3688, 1888, 0,    838,  1188, 838,  10588, 7688,
      13888, 6188, 12888, 789,  369, 768,  799,  3388, 1688, 418,  3188, 2188, 768,  1288, 4188,  568,
      1188,  1088, 2688,  4388, 888, 1488, 4888, 699,  2388, 499,  2888, 1388, 1088, 2088,
  };
  std::vector<std::shared_ptr<BodykitData>> bodykits;
  for (const int price : prices) {
    const int i = static_cast<int>(bodykits.size());
    bodykits.push_back(std::make_shared<BodykitData>(
        BodykitData{IndexedName("Bodykit", i), IndexedName("BodykitDescription", i), price, false, i}));
  }
  return bodykits;
}

std::vector<std::shared_ptr<VariantData>> ShopCatalogue::Variants() {
  static constexpr const char *DoubleShot = "DoubleShot", *TripleShot = "TripleShot", *QuickBuild = "QuickBuild",
                              *RapidFire = "RapidFire", *Robust = "Robust", *Refined = "Refined",
                              *Damaging = "Damaging", *LongRange = "LongRange", *Sniper = "Sniper";
  static constexpr const char* kinds[] = {
      DoubleShot, TripleShot, QuickBuild, QuickBuild, RapidFire,  Robust,     Robust,     Refined,    RapidFire,
      RapidFire,  Refined,    Damaging,   Robust,     RapidFire,  QuickBuild, RapidFire,  RapidFire,  Damaging,
      QuickBuild, Damaging,   LongRange,  LongRange,  LongRange,  Damaging,   Damaging,   Refined,    Damaging,
      QuickBuild, Refined,    Refined,    Refined,    Damaging,   Damaging,   LongRange,  RapidFire,  Damaging,
      DoubleShot, TripleShot, RapidFire,  Sniper,     LongRange,  QuickBuild, Robust,     RapidFire,  Sniper,
      LongRange,  Sniper,     TripleShot, DoubleShot, QuickBuild, Robust,     Damaging,   Refined,    Refined,
      Damaging,   Robust,     Damaging,   Refined,    Sniper,     TripleShot, DoubleShot, QuickBuild, Robust,
      RapidFire,  LongRange,  Refined,    Sniper,     RapidFire,  Robust,     Refined,    Sniper,     TripleShot,
      DoubleShot, QuickBuild, RapidFire,  QuickBuild, Robust,     Sniper,     TripleShot, DoubleShot, Robust,
      Refined,    Sniper,     RapidFire,  LongRange,  Damaging,   Sniper,     QuickBuild, Robust,     LongRange,
      Refined,    Sniper,     TripleShot, DoubleShot, QuickBuild, Robust,     Damaging,   Refined,    Sniper,
      RapidFire,  Robust,     Refined,    Damaging,   Sniper,     RapidFire,  Damaging,   Refined,    LongRange,
      Damaging,   Sniper,     TripleShot, DoubleShot, QuickBuild, Robust,     RapidFire,  Damaging,   Refined,
      Sniper,     Robust,     RapidFire,  DoubleShot, Refined,    LongRange,  TripleShot, DoubleShot, QuickBuild,
      RapidFire,  Refined,    Sniper,     Robust,     Damaging,
  };
  constexpr int credits = 662;
  std::vector<std::shared_ptr<VariantData>> variants;
  for (const std::string kind : kinds) {
    const int i = static_cast<int>(variants.size());
    variants.push_back(std::make_shared<VariantData>(
        VariantData{IndexedName("Variant", i), kind, kind + "Description", 0, credits, false, i}));
  }
  return variants;
}

std::vector<Arena> ShopCatalogue::Arenas() {
  return {
      // cost in coins, credits; prize in coins, credits, nukes; consolation in credits, nukes
      {},
      {"PracticeWreckyards", 0, 0, 0, 100, 0, 0, 0},
      {"OzPenitentiary", 0, 0, 1, 0, 0, 0, 0},
      {"SanFranciscoFightClub", 1, 0, 3, 500, 0, 0, 0},
      {"UACBattleNight", 0, 100, 0, 500, 0, 0, 0},
      {"NuclearDome", 3, 0, 4, 400, 1, 0, 1},
      {"UACArena", 0, 1500, 0, 400, 0, 0, 0},
      {"RioBattlesport", 10, 0, 15, 2000, 0, 2000, 0},
      {"UACUltimate", 10000, 0, 0, 20000, 0, 0, 0},
      {"MercenaryOne", 50, 0, 0, 50000, 1, 0, 0},
  };
}

std::map<std::string, int> ShopCatalogue::GameConfigs() {
  return {
      {"scoredivider", 10},     {"creditdivider", 100},   {"coin1threshold", 1000}, {"coin2threshold", 2000},
      {"coin3threshold", 3000}, {"coin4threshold", 4000}, {"coin5threshold", 5000}, {"creditmax", 1250},
  };
}

}  // namespace warfleet::data
