/*
 * Turns tables of perks into boosts for a cruiser. Each HULL entry names the levels with a
 * stronger opponent and up to four perks, and PerkHull does the work for all the hulls from that
 * data. AddFields binds one number to each perk, and Initialise then adjusts and scales these
 * numbers before it creates boost providers from them and adds those to the global lists. The
 * position of a perk in its table is also the position of its number in _values, so the two must
 * stay in step.
 */
#include "battle/hulls/hulls.h"

#include "battle/factories.h"
#include "engine/fields.h"

namespace warfleet::battle {

static const RegisterComponents<Bullshark, Eagle, Flea, Goatherd, Hammerhead, Longbow, Megalodon, Microlodon, Pistol, Raptor,
                                Rickshaw, Rockjaw, Shepherd, Trident, Yeti>
    registered;

void PerkHull::AddFields(Fields& fields) {
  Cruiser::AddFields(fields);
  // Perk i belongs to _values[i]. The array holds four numbers, so a hull can't have more perks
  // than that; Flea already uses all four.
  for (size_t i = 0; i < _kind.perks.size(); ++i) fields.Add(_kind.perks[i].field, _values[i]).Within(0.1, 10);
}

// Finds the perk by its field name. A name that isn't in the hull's table changes nothing and
// reports nothing, and the value isn't held to the range given in AddFields.
void PerkHull::SetPerk(std::string_view field, float value) {
  for (size_t i = 0; i < _kind.perks.size(); ++i) {
    if (_kind.perks[i].field == field) _values[i] = value;
  }
}

void PerkHull::Initialise(const CruiserArgs& args) {
  // Comes before the scaling, so an adjusted value is what gets multiplied. The base class isn't
  // initialised yet, so an override should take what it needs from args.
  AdjustPerks(args);
  const std::vector<int>& ultraLevels = _kind.ultraLevels;
  const int level = args.FactoryProvider.Context().rules.level;
  // Only a side that isn't played by a person gets the stronger copy, and only on a listed level:
  // Raptor on 33 and 40, Yeti on none because its list is empty.
  if (!args.FactoryProvider.Context().rules.Of(args.Faction).isPerson && std::find(ultraLevels.begin(), ultraLevels.end(), level) != ultraLevels.end()) {
    // A hull with a maxHealth of 1000 gets 1250.
    Tracker().SetMaxHealth(UltraCruiserHealthModifier * maxHealth);
    for (size_t i = 0; i < _kind.perks.size(); ++i) {
      // A perk of 1.5 becomes 3, unless its table entry ends in false.
      if (_kind.perks[i].isScaledOnUltra) _values[i] *= UltraCruiserUtilityModifier;
    }
  }
  Cruiser::Initialise(args);
  IBoostFactory& boostFactory = args.FactoryProvider.BoostFactory();
  for (size_t i = 0; i < _kind.perks.size(); ++i) {
    for (const std::vector<BoostProviders*>& lists : _kind.perks[i].lists(args.CruiserSpecificFactories.GlobalBoostProviders())) {
      // One provider is made for each inner list. Shepherd's single group puts the same provider
      // into two lists, while Yeti's three groups get three providers with equal values. The
      // values must be final by now.
      IBoostProvider& provider = boostFactory.CreateBoostProvider(_values[i]);
      for (BoostProviders* list : lists) list->Add(&provider);
    }
  }
}

using Lists = std::vector<std::vector<BoostProviders*>>;
// The arguments are variadic because the preprocessor splits at commas inside braces. The lambda
// captures nothing, which lets it convert to the function pointer in HullPerk.
#define FEEDS(...) [](GlobalBoostProviders& global) -> Lists { return __VA_ARGS__; }
// The table is static because PerkHull keeps only a reference to it, so it has to outlive every
// hull of its kind.
#define HULL(Name, ...)                       \
  static const HullKind Name##Kind __VA_ARGS__; \
  Name::Name() : PerkHull(Name##Kind) {}

// An entry holds the ultra levels, then the perks as field, lists and an optional flag for
// scaling, which is true if left out. On level 34 the opponent's Bullshark thus doubles its two
// defensives perks but keeps its shield build rate.
HULL(Bullshark, {{34},
                 {{"defensivesFireRateBoost", FEEDS({{&global.DefenseFireRateBoostProviders}})},
                  {"defensivesBuildRateBoost", FEEDS({{&global.BuildingBuildRate.DefensivesProviders}})},
                  {"shieldBuildRateBoost", FEEDS({{&global.BuildingBuildRate.ShieldsProviders}}), false}}})
HULL(Eagle, {{36}, {{"droneBuildingBuildRateBoost", FEEDS({{&global.BuildingBuildRate.DroneBuildingsProviders}})}}})
HULL(Flea, {{37},
            {{"navalFactoryBuildRateBoost", FEEDS({{&global.BuildingBuildRate.NavalFactoryProviders}})},
             {"shipBuildRateBoost", FEEDS({{&global.UnitBuildRate.ShipProviders}})},
             {"airFactoryBuildRateBoost", FEEDS({{&global.BuildingBuildRate.AirFactoryProviders}})},
             {"aircraftBuildRateBoost", FEEDS({{&global.UnitBuildRate.AircraftProviders}})}}})
HULL(Goatherd, {{58}, {{"OffenseFireRate", FEEDS({{&global.OffenseFireRateBoostProviders}})}}})
HULL(Hammerhead, {{37},
                  {{"navalFactoryBuildRateBoost", FEEDS({{&global.BuildingBuildRate.NavalFactoryProviders}})},
                   {"shipBuildRateBoost", FEEDS({{&global.UnitBuildRate.ShipProviders}})}}})
HULL(Longbow, {{38},
               {{"airFactoryBuildRateBoost", FEEDS({{&global.BuildingBuildRate.AirFactoryProviders}})},
                {"aircraftBuildRateBoost", FEEDS({{&global.UnitBuildRate.AircraftProviders}})}}})
HULL(Megalodon, {{39}, {{"ultrasBuildRateBoost", FEEDS({{&global.BuildingBuildRate.UltrasProviders}})}}})
HULL(Microlodon, {{65}, {{"ultrasBuildRateBoost", FEEDS({{&global.BuildingBuildRate.UltrasProviders}})}}})
HULL(Pistol, {{85},
              {{"fireRateRocketBonus", FEEDS({{&global.RocketBuildingsFireRateBoostProviders}})},
               {"buildSpeedForRocketBuildings", FEEDS({{&global.BuildingBuildRate.RocketBuildingsProviders}})}}})
HULL(Raptor, {{33, 40},
              {{"shieldRechargeRateBoost", FEEDS({{&global.ShieldRechargeRateBoostProviders}})},
               {"shieldBuildRateBoost", FEEDS({{&global.BuildingBuildRate.ShieldsProviders}})}}})
HULL(Rickshaw, {{32},
                {{"tacticalsBuildRateBoost", FEEDS({{&global.BuildingBuildRate.TacticalsProviders}})},
                 {"droneBuildingBuildRateBoost", FEEDS({{&global.BuildingBuildRate.DroneBuildingsProviders}}), false}}})
HULL(Rockjaw, {{35},
               {{"offensivesFireRateBoost", FEEDS({{&global.OffenseFireRateBoostProviders}})},
                {"offensivesBuildRateBoost", FEEDS({{&global.BuildingBuildRate.OffensivesProviders}})}}})
HULL(Shepherd, {{58},
                {{"buildingFireRateBoost",
                  FEEDS({{&global.OffenseFireRateBoostProviders, &global.DefenseFireRateBoostProviders}})}}})
HULL(Trident, {{32},
               {{"tacticalsBuildRateBoost", FEEDS({{&global.BuildingBuildRate.TacticalsProviders},
                                                   {&global.BuildingBuildRate.TacticalUltrasProviders}})}}})
HULL(Yeti, {{},
            {{"buildRateBoost", FEEDS({{&global.BuildingBuildRate.AllBuildingsProviders},
                                       {&global.UnitBuildRate.AircraftProviders},
                                       {&global.UnitBuildRate.ShipProviders}})}}})

// The second level teaches shields; its opponent has no advantage there.
void Bullshark::AdjustPerks(const CruiserArgs& args) {
  const BattleRules& rules = args.FactoryProvider.Context().rules;
  // The name must match the field in Bullshark's table exactly, or SetPerk does nothing. Level 2
  // isn't one of its ultra levels, so the 1 stays as it is.
  if (!rules.Of(args.Faction).isPerson && rules.level == 2) SetPerk("shieldBuildRateBoost", 1);
}

}  // namespace warfleet::battle
