/*
 * Defines how computer opponents play: what they build, in which order, and with which attacks.
 * The build orders are lists of steps that point to keys in the catalogue of buildings. Two tables
 * assign a pair of base strategies and a list of attacks to each campaign level and each side
 * quest. The strategy classes look up a row by number and return its adaptive or basic half; for
 * online matches they then swap the base strategy for its counterpart. Skirmishes use no table:
 * the chosen type determines the base strategy, and the attacks are drawn at random from a set of
 * plans.
 */
#include "data/content/strategies.h"

#include <fmt/format.h>

#include "core/random_generator.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/enums.h"

namespace warfleet::data {

// Prints the type and the focus by name, and the number of slots as it is at the time of the call.
std::string OffensiveRequest::ToString() const {
  return fmt::format("OffensiveRequest  Type: {}  Focus: {} SlotNum: {}", NameOf(Type), NameOf(Focus), NumOfSlotsToUse);
}

namespace {

using Keys = StaticPrefabKeys::Buildings;
using Step = BuildOrderEntry::Kind;

// The steps hold the addresses of the keys, not copies. An address is valid even before the key is
// initialised, so it doesn't matter which source file is initialised first at the program's start.
// `Offensive`, `AntiAir` and `AntiNaval` name no building and leave that choice to the code that
// carries out the order.
const BuildOrderEntry Drones{Step::Building, &Keys::DroneStation}, Drones4{Step::Building, &Keys::DroneStation4},
    Drones8{Step::Building, &Keys::DroneStation8}, Shield{Step::Building, &Keys::ShieldGenerator},
    Stealth{Step::Building, &Keys::StealthGenerator}, Tesla{Step::Building, &Keys::TeslaCoil},
    Offensive{Step::Offensive}, AntiAir{Step::AntiAir}, AntiNaval{Step::AntiNaval};

// These copy the steps above when the program starts, so they must stay below them. Both ends
// contain four attacks; the defensive one puts three shields, a `Tesla` and an `AntiAir` step
// between them.
const BuildOrder AggressiveEnd{Offensive, Offensive, Offensive, Offensive},
    DefensiveEnd{Offensive, AntiAir, Tesla, Shield, Offensive, Shield, Offensive, Shield, Offensive};

// Takes the opening by value and extends that copy, so neither argument changes for the caller.
BuildOrder Joined(BuildOrder opening, const BuildOrder& end) {
  opening.insert(opening.end(), end.begin(), end.end());
  return opening;
}

// Requests without a focus keep the default of `OffensiveRequest`. The tables below list these
// constants by value, so the same one can occur several times in a plan.
constexpr OffensiveRequest Air{OffensiveType::Air}, AirHigh{OffensiveType::Air, OffensiveFocus::High},
    Naval{OffensiveType::Naval}, NavalHigh{OffensiveType::Naval, OffensiveFocus::High},
    Buildings{OffensiveType::Buildings}, BuildingsHigh{OffensiveType::Buildings, OffensiveFocus::High},
    Ultras{OffensiveType::Ultras}, UltrasHigh{OffensiveType::Ultras, OffensiveFocus::High};

}  // namespace

// The adaptive orders contain no `AntiAir`, `AntiNaval` or `Tesla` steps, so defences against the
// player's units have to come from outside these lists. Here the first attack is step 5, after
// three drone stations and a shield.
BuildOrder StaticBuildOrders::Adaptive::Balanced() {
  return {Drones, Drones, Drones,    Shield, Offensive, Drones,    Shield,  Stealth, Offensive,
          Drones, Shield, Offensive, Drones, Shield,    Offensive, Drones4, Shield,  Drones4};
}
// Puts the economy first: five drone stations, two shields and a `Stealth` step come before the
// first attack in step 9. The larger stations follow only after that attack.
BuildOrder StaticBuildOrders::Adaptive::Boom() {
  return {Drones,  Drones,    Drones,  Drones, Drones,    Shield, Shield,    Stealth, Offensive, Drones4,
          Drones4, Offensive, Drones4, Shield, Offensive, Shield, Offensive, Shield,  Offensive, Offensive};
}
// The slowest adaptive order: seven small drone stations and a larger one come first, and the
// first attack is step 11.
BuildOrder StaticBuildOrders::Adaptive::FortressPrime() {
  return {Drones,  Drones,  Drones,    Drones,  Drones,    Drones,  Drones,    Drones4,
          Shield,  Stealth, Offensive, Drones4, Drones4,   Drones4, Shield,    Offensive,
          Drones8, Shield,  Offensive, Shield,  Offensive, Shield,  Offensive, Offensive};
}
// Attacks at once and alternates with drone stations. After the fourth attack there are just drone
// stations left, and no shield is built at all.
BuildOrder StaticBuildOrders::Adaptive::Rush() {
  return {Offensive, Drones, Offensive, Drones, Offensive, Drones, Offensive, Drones, Drones, Drones, Drones, Drones};
}
// Unlike the adaptive orders, this one has its defences at fixed positions: two rounds of
// `AntiAir` and `AntiNaval` come early, whatever the player does. The first attack is step 11.
BuildOrder StaticBuildOrders::Basic::Balanced() {
  return {Drones, AntiAir, AntiNaval, Drones,    AntiAir, AntiNaval, Shield,    Tesla,
          Drones, Stealth, Offensive, Shield,    Drones,  Drones,    Offensive, AntiAir,
          Shield, Drones,  Shield,    Offensive, Drones,  Shield,    Drones,    Offensive};
}
// An opening of 15 steps without any attack, so it isn't complete on its own. The two orders below
// add their ends to it.
BuildOrder StaticBuildOrders::Basic::BoomCommon() {
  return {Drones,    Drones, Drones, Drones, Drones,  Shield, Stealth,  AntiAir,
          AntiNaval, Shield, Drones, Drones, AntiAir, Drones, AntiNaval};
}
// Gives 15 + 4 = 19 steps, the last four of them attacks; the defensive variant has 15 + 9 = 24.
BuildOrder StaticBuildOrders::Basic::BoomAggressive() { return Joined(BoomCommon(), AggressiveEnd); }
BuildOrder StaticBuildOrders::Basic::BoomDefensive() { return Joined(BoomCommon(), DefensiveEnd); }
// Despite its place among the basic orders, this one has no `AntiAir` or `AntiNaval` steps. It
// differs from the adaptive `Boom` by three `Drones8` steps. Don't confuse it with the orders made
// from `BoomCommon`.
BuildOrder StaticBuildOrders::Basic::BOOM() {
  return {Drones,  Drones,  Drones, Drones4,   Drones4, Shield, Shield,    Stealth, Offensive,
          Drones8, Drones8, Shield, Offensive, Drones8, Shield, Offensive, Shield,  Offensive};
}
// Online matches use this order as well, so a change here affects them too.
BuildOrder StaticBuildOrders::Basic::Rush() {
  return {Offensive, Drones,    AntiAir, AntiNaval, Offensive, Drones, AntiAir, AntiNaval, Offensive,
          Drones,    Offensive, Drones,  Offensive, Drones,    Drones, Drones,  Drones};
}
// Four defensive steps come before the first drone station, and the first attack is step 16. The
// order ends with four attacks in a row.
BuildOrder StaticBuildOrders::Basic::Turtle() {
  return {AntiAir,   AntiNaval, AntiAir, AntiNaval, Drones, Shield,    AntiAir,   Drones,    Shield,
          Drones,    Stealth,   Tesla,   Drones,    Drones, Drones,    Offensive, Shield,    Drones,
          Offensive, Drones,    Shield,  Offensive, Shield, Offensive, Offensive, Offensive, Offensive};
}
// The longest order, with 35 steps. It has five `Drones8` steps, and the first attack comes as
// late as step 24.
BuildOrder StaticBuildOrders::Basic::FortressPrime() {
  return {AntiAir, AntiNaval, AntiAir,   AntiNaval, Drones,    Drones,    Drones,    Drones,   Drones,
          Drones4, Drones4,   Drones4,   Stealth,   AntiAir,   Drones4,   Shield,    Shield,   Drones4,
          Stealth, Tesla,     Drones8,   Drones8,   Drones8,   Offensive, Shield,    Drones8,  Offensive,
          Drones8, Shield,    Offensive, Shield,    Offensive, Offensive, Offensive, Offensive};
}

// The adaptive orders for online matches use the small drone station alone, without `Drones4` or
// `Drones8`. This one attacks in step 4, one step earlier than its campaign counterpart.
BuildOrder PvPStaticBuildOrders::PvPAdaptive::Balanced() {
  return {Drones, Drones,    Shield, Offensive, Drones,    Stealth, Shield, Offensive, Drones,
          Shield, Offensive, Drones, Shield,    Offensive, Drones,  Shield, Drones};
}
BuildOrder PvPStaticBuildOrders::PvPAdaptive::Boom() {
  return {Drones, Drones, Drones, Drones,    Drones, Shield,    Stealth, Shield,   Offensive,
          Drones, Drones, Shield, Offensive, Shield, Offensive, Shield,  Offensive};
}
// Two drone stations shorter than the campaign's order, with the same four attacks.
BuildOrder PvPStaticBuildOrders::PvPAdaptive::Rush() {
  return {Offensive, Drones, Offensive, Drones, Offensive, Drones, Offensive, Drones, Drones, Drones};
}
// Equals the campaign's order except that the drone station in step 21 is left out, which gives 23
// steps instead of 24.
BuildOrder PvPStaticBuildOrders::Basic::Balanced() {
  return {Drones, AntiAir, AntiNaval, Drones,    AntiAir, AntiNaval, Shield,    Tesla,
          Drones, Stealth, Offensive, Shield,    Drones,  Drones,    Offensive, AntiAir,
          Shield, Drones,  Shield,    Offensive, Shield,  Drones,    Offensive};
}
// The campaign's opening without the drone station between the last `AntiAir` and `AntiNaval`, so
// 14 steps instead of 15. The ends are shared with the campaign, and changes to them apply to
// both.
BuildOrder PvPStaticBuildOrders::Basic::BoomCommon() {
  return {Drones,  Drones,    Drones, Drones, Drones, Shield,  Stealth,
          AntiAir, AntiNaval, Shield, Drones, Drones, AntiAir, AntiNaval};
}
BuildOrder PvPStaticBuildOrders::Basic::BoomAggressive() { return Joined(BoomCommon(), AggressiveEnd); }
BuildOrder PvPStaticBuildOrders::Basic::BoomDefensive() { return Joined(BoomCommon(), DefensiveEnd); }
// Keeps `Drones4` and two of the three `Drones8` steps of the campaign's order, unlike the
// adaptive orders for online matches.
BuildOrder PvPStaticBuildOrders::Basic::BOOM() {
  return {Drones,  Drones,  Drones, Drones4,   Drones4, Shield,    Shield, Stealth,  Offensive,
          Drones8, Drones8, Shield, Offensive, Shield,  Offensive, Shield, Offensive};
}
BuildOrder PvPStaticBuildOrders::Basic::Rush() { return StaticBuildOrders::Basic::Rush(); }
// The first 19 steps are those of the campaign's order. The end is shorter, with four attacks in
// all instead of seven.
BuildOrder PvPStaticBuildOrders::Basic::Turtle() {
  return {AntiAir, AntiNaval, AntiAir, AntiNaval, Drones, Shield, AntiAir,   Drones, Shield,    Drones, Stealth,  Tesla,
          Drones,  Drones,    Drones,  Offensive, Shield, Drones, Offensive, Shield, Offensive, Shield, Offensive};
}

namespace {

// The adaptive and the basic opponent of a level use the same kinds of attack.
struct Row {
  // The row refers to the base strategies without owning them, so they must outlive the table.
  // Many rows share the same one.
  const BaseStrategy& adaptive;
  const BaseStrategy& basic;
  // The order counts, and repeating an entry isn't the same as listing it once.
  std::vector<OffensiveRequest> offensives;
};

// For each level, from 1: the strategies of the adaptive and the basic opponent, and how both attack. Three late levels
// use `BasicBOOMStrategy` for the adaptive opponent, because it builds larger drone stations than `BoomStrategy`.
const std::vector<Row>& Levels() {
  // The position is the level minus one, so a row inserted in the middle shifts all levels behind
  // it; the numbers at the right count levels. Rows 32 to 40 repeat side quests 0 to 8 in
  // strategies and attacks, and a change to one usually has a counterpart in the other table.
  static const std::vector<Row> rows{
      {BalancedStrategy, BasicTurtleStrategy, {Naval}},
      {BalancedStrategy, BasicTurtleStrategy, {Air}},
      {RushStrategy, BasicRushStrategy, {Naval, Buildings}},
      {BoomStrategy, BasicBoomDefensiveStrategy, {Air, BuildingsHigh}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Naval, Air, Buildings}},  // 5
      {RushStrategy, BasicRushStrategy, {Naval, Air}},
      {BalancedStrategy, BasicBalancedStrategy, {Air, BuildingsHigh}},
      {RushStrategy, BasicRushStrategy, {Naval, Air, Buildings}},
      {BoomStrategy, BasicTurtleStrategy, {Ultras, BuildingsHigh}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Air, Naval, Buildings}},  // 10
      {RushStrategy, BasicRushStrategy, {Air}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Ultras, BuildingsHigh}},
      {BalancedStrategy, BasicBalancedStrategy, {Naval, Air, Ultras}},
      {BalancedStrategy, BasicTurtleStrategy, {Naval, BuildingsHigh}},
      {BalancedStrategy, BasicTurtleStrategy, {Naval}},  // 15
      {RushStrategy, BasicRushStrategy, {Naval}},
      {BoomStrategy, BasicBoomDefensiveStrategy, {Air, Naval, UltrasHigh}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Naval, BuildingsHigh}},
      {BalancedStrategy, BasicBalancedStrategy, {Naval, Air, Ultras, Buildings}},
      {RushStrategy, BasicRushStrategy, {Naval, BuildingsHigh}},  // 20
      {BoomStrategy, BasicBoomAggressiveStrategy, {Naval, Buildings, Air}},
      {BalancedStrategy, BasicBalancedStrategy, {Air, UltrasHigh}},
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Ultras, Naval}},
      {BoomStrategy, BasicBoomDefensiveStrategy, {Air, Naval, BuildingsHigh}},
      {RushStrategy, BasicRushStrategy, {Naval, Air, Buildings, Ultras}},  // 25
      {BoomStrategy, BasicBoomAggressiveStrategy, {Buildings, Air, Naval, Ultras}},
      {BasicBOOMStrategy, BasicTurtleStrategy, {Buildings, Ultras, Naval}},
      {BasicBOOMStrategy, BasicBoomDefensiveStrategy, {Air, Naval, BuildingsHigh}},
      {RushStrategy, BasicRushStrategy, {Naval, Air, Buildings, Ultras}},
      {BasicBOOMStrategy, BasicBoomAggressiveStrategy, {Buildings, Air, Naval, Ultras}},  // 30
      {BalancedStrategy, BasicTurtleStrategy, {Naval}},
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Ultras, Naval}},
      {BoomStrategy, BasicBoomDefensiveStrategy, {Air, Naval, BuildingsHigh}},
      {RushStrategy, BasicRushStrategy, {Naval, Air, Buildings, Ultras}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Buildings, Air, Naval, Ultras}},  // 35
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Ultras, Naval}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Air, Naval, BuildingsHigh}},
      {BoomStrategy, BasicBoomDefensiveStrategy, {Naval, Air, Buildings, Ultras}},
      {RushStrategy, BasicRushStrategy, {Buildings, Air, Naval, Ultras}},
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Air, NavalHigh, Ultras}},  // 40
  };
  return rows;
}

// For each side quest, from 0: the strategies of the adaptive and the basic opponent, and how both attack. Each entry
// gets one building slot, and `BuildingsHigh` and `UltrasHigh` share the slots that are left.
const std::vector<Row>& SideQuests() {
  // Here the position is the quest's number itself, from 0 to 23. Quest 9 shows why repeats are
  // allowed: its six entries take six slots, two each for `Buildings`, `BuildingsHigh` and
  // `Ultras`, before the focused ones share the rest.
  static const std::vector<Row> rows{
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Ultras, Naval}},  // 0
      {BoomStrategy, BasicBoomDefensiveStrategy, {Air, Naval, BuildingsHigh}},
      {RushStrategy, BasicRushStrategy, {Naval, Air, Buildings, Ultras}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Buildings, Air, Naval, Ultras}},
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Ultras, Naval}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Air, Naval, BuildingsHigh}},  // 5
      {BoomStrategy, BasicBoomDefensiveStrategy, {Naval, Air, Buildings, Ultras}},
      {RushStrategy, BasicRushStrategy, {Buildings, Air, Naval, Ultras}},
      {BalancedStrategy, BasicTurtleStrategy, {Buildings, Air, NavalHigh, Ultras}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Buildings, Buildings, BuildingsHigh, BuildingsHigh, Ultras, Ultras}},
      {BoomStrategy, BasicBoomDefensiveStrategy, {Buildings, BuildingsHigh, UltrasHigh, Naval}},  // 10
      {BalancedStrategy, BasicBalancedStrategy, {AirHigh, Buildings, Ultras}},
      {BoomStrategy, BasicTurtleStrategy, {UltrasHigh, Buildings, Naval, NavalHigh}},
      {BalancedStrategy, BasicBalancedStrategy, {AirHigh, Buildings, Buildings, Naval, NavalHigh}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Buildings, NavalHigh, BuildingsHigh, Ultras}},
      {BalancedStrategy, BasicBalancedStrategy, {Buildings, BuildingsHigh, UltrasHigh, Naval}},  // 15
      {BoomStrategy, BasicBoomDefensiveStrategy, {Naval, AirHigh, UltrasHigh, Buildings}},
      {BoomStrategy, BasicBOOMStrategy, {Buildings, BuildingsHigh, BuildingsHigh, Buildings, Naval}},
      {BalancedStrategy, BasicBalancedStrategy, {Buildings, BuildingsHigh, AirHigh, BuildingsHigh, Buildings, Naval}},
      {BoomStrategy, BasicBoomAggressiveStrategy, {Buildings, UltrasHigh, NavalHigh, Buildings}},
      {BoomStrategy, BasicTurtleStrategy, {Buildings, UltrasHigh, NavalHigh, Buildings}},  // 20
      {BalancedStrategy, BasicBalancedStrategy, {NavalHigh, Ultras, UltrasHigh, UltrasHigh}},
      {BoomStrategy, BasicBOOMStrategy, {BuildingsHigh, Air, NavalHigh, BuildingsHigh, UltrasHigh}},
      {FortressPrimeStrategy,
       BasicFortressPrimeStrategy,
       {Buildings, Buildings, UltrasHigh, Air, NavalHigh, UltrasHigh, UltrasHigh, UltrasHigh, UltrasHigh, AirHigh,
        NavalHigh}},
  };
  return rows;
}

// Takes the address of the strategy that the row refers to, not of a field in the row. The result
// therefore depends on that strategy staying alive.
Strategy Adaptive(const Row& row) { return {&row.adaptive, row.offensives}; }
Strategy Basic(const Row& row) { return {&row.basic, row.offensives}; }
// Changes its own copy of the strategy and leaves the attacks as they are. It relies on `InMatch`
// being set for each base strategy in `Levels()`. The two for FortressPrime occur just in
// `SideQuests()`, which doesn't come through here.
Strategy InMatch(Strategy strategy) {
  strategy.BaseStrategy = strategy.BaseStrategy->InMatch;
  return strategy;
}

}  // namespace

// Levels count from 1 and rows from 0, so level 1 reads row 0. Level 41 throws
// `std::out_of_range`, and so does level 0, because -1 turns into a huge unsigned index.
Strategy LevelStrategies::GetAdaptiveStrategy(int levelNum) const { return Adaptive(Levels().at(levelNum - 1)); }
Strategy LevelStrategies::GetBasicStrategy(int levelNum) const { return Basic(Levels().at(levelNum - 1)); }
// Online matches use the campaign's rows, so they have the same attacks as the level with that
// number and differ in the base strategy.
Strategy PvPLevelStrategies::GetAdaptiveStrategy(int levelNum) const {
  return InMatch(Adaptive(Levels().at(levelNum - 1)));
}
Strategy PvPLevelStrategies::GetBasicStrategy(int levelNum) const { return InMatch(Basic(Levels().at(levelNum - 1))); }
// The argument is the number of a side quest, which starts at 0, so nothing is subtracted. Numbers
// outside 0 to 23 throw `std::out_of_range`.
Strategy SideQuestStrategies::GetAdaptiveStrategy(int levelNum) const { return Adaptive(SideQuests().at(levelNum)); }
Strategy SideQuestStrategies::GetBasicStrategy(int levelNum) const { return Basic(SideQuests().at(levelNum)); }

// Creates the exception but leaves the throwing to the caller. The `throw` at the end of a
// function then shows the compiler that no return value is missing there.
static std::invalid_argument UnknownType(StrategyType type) {
  return std::invalid_argument("Unknown strategy type: " + std::to_string(static_cast<int>(type)));
}

// Each inner list is a plan for one battle, and its attacks are prepared in this order.
std::vector<std::vector<OffensiveRequest>> OffensiveRequestsProvider::All(StrategyType type) {
  // There is no default case, so compilers can warn when a new type isn't handled. A value outside
  // the enumeration reaches the `throw` below.
  switch (type) {
    case StrategyType::Rush:
      return {
          {Naval, Air, Buildings, Ultras}, {Air, Naval, Buildings, Ultras}, {Naval, Buildings, Air},
          {Air, Buildings, Naval},         {AirHigh, Naval, BuildingsHigh}, {NavalHigh, Air, BuildingsHigh},
      };
    case StrategyType::Balanced:
      return {
          {Naval, BuildingsHigh},
          {Buildings, UltrasHigh, AirHigh},
          {Buildings, AirHigh, Naval},
          {Buildings, NavalHigh, Air},
          {Buildings, Naval},
          {Buildings, Air, Ultras},
          {Buildings, Naval, BuildingsHigh},
          {Buildings, Air, BuildingsHigh},
      };
    // One of these six plans does without ultras. `NoUltras` needs it, because otherwise no plan
    // would be left for this type.
    case StrategyType::Boom:
      return {
          {UltrasHigh, Buildings, Naval}, {Ultras, Naval, BuildingsHigh}, {Ultras, Buildings, UltrasHigh, Naval},
          {Ultras, AirHigh, Naval},       {Ultras, Naval, UltrasHigh},    {Naval, BuildingsHigh, Air},
      };
  }
  throw UnknownType(type);
}

// Drops a plan as a whole if it contains an ultra, rather than removing that request from it. This
// leaves four of six plans for `Rush`, six of eight for `Balanced` and one of six for `Boom`. Keep
// at least one such plan per type, since the factory draws from the result.
std::vector<std::vector<OffensiveRequest>> OffensiveRequestsProvider::NoUltras(StrategyType type) {
  std::vector<std::vector<OffensiveRequest>> sets = All(type);
  std::erase_if(sets, [](const std::vector<OffensiveRequest>& requests) {
    // Compares just the type, so `Ultras` and `UltrasHigh` both match.
    return std::any_of(requests.begin(), requests.end(),
                       [](const OffensiveRequest& r) { return r.Type == OffensiveType::Ultras; });
  });
  return sets;
}

// Uses the shared generator. The constructor with three arguments accepts a different one.
SkirmishStrategyFactory::SkirmishStrategyFactory(StrategyType strategyType, bool canUseUltras)
    : SkirmishStrategyFactory(strategyType, canUseUltras, RandomGenerator::Instance()) {}

// Draws anew on each call. Two strategies from the same factory can therefore have different
// attacks, unlike the two opponents of a campaign level. The plan is returned by value because the
// list it is picked from is temporary.
std::vector<OffensiveRequest> SkirmishStrategyFactory::GetOffensiveRequests() const {
  return _random.RandomItem(_canUseUltras ? OffensiveRequestsProvider::All(_strategyType)
                                          : OffensiveRequestsProvider::NoUltras(_strategyType));
}

// The type fixes the base strategy, so chance affects the attacks alone.
Strategy SkirmishStrategyFactory::GetAdaptiveStrategy() const {
  switch (_strategyType) {
    case StrategyType::Balanced: return {&BalancedStrategy, GetOffensiveRequests()};
    case StrategyType::Rush: return {&RushStrategy, GetOffensiveRequests()};
    case StrategyType::Boom: return {&BoomStrategy, GetOffensiveRequests()};
  }
  throw UnknownType(_strategyType);
}

Strategy SkirmishStrategyFactory::GetBasicStrategy() const {
  switch (_strategyType) {
    case StrategyType::Balanced: return {&BasicBalancedStrategy, GetOffensiveRequests()};
    case StrategyType::Rush: return {&BasicRushStrategy, GetOffensiveRequests()};
    case StrategyType::Boom: {
      // `Boom` has two basic variants, and the generator picks one. This is a separate statement
      // before the plan is drawn, so the order of the two draws is fixed and a generator with a
      // given state leads to the same result.
      const BaseStrategy& base = _random.NextBool() ? BasicBoomAggressiveStrategy : BasicBoomDefensiveStrategy;
      return {&base, GetOffensiveRequests()};
    }
  }
  throw UnknownType(_strategyType);
}

}  // namespace warfleet::data
