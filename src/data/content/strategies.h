// What the computer opponent builds in which battle: a list of buildings, and how it attacks.
#pragma once

#include <string>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet {
class IRandomGenerator;
}

namespace warfleet::data {

enum class StrategyType { Balanced, Rush, Boom };
inline const char* NamesOf(StrategyType) { return "Balanced Rush Boom"; }

// Air and naval factories, offensive buildings, ultras.
enum class OffensiveType { Air, Naval, Buildings, Ultras };
inline const char* NamesOf(OffensiveType) { return "Air Naval Buildings Ultras"; }

// High ones get their slots first.
enum class OffensiveFocus { Low, High };
inline const char* NamesOf(OffensiveFocus) { return "Low High"; }

struct OffensiveRequest {
  OffensiveType Type;
  OffensiveFocus Focus = OffensiveFocus::Low;
  int NumOfSlotsToUse = 0;  // filled in for each battle

  bool operator==(const OffensiveRequest&) const = default;
  std::string ToString() const;
};

// A building to build, or a place that is filled during the battle with one that attacks, or defends against aircraft
// or ships.
struct BuildOrderEntry {
  enum class Kind { Building, Offensive, AntiAir, AntiNaval };
  Kind kind;
  const BuildingKey* key = nullptr;
};
using BuildOrder = std::vector<BuildOrderEntry>;

// The adaptive opponent defends itself against what it sees coming, the basic one by its list.
struct StaticBuildOrders {
  struct Adaptive {
    static BuildOrder Balanced(), Boom(), FortressPrime(), Rush();
  };
  struct Basic {
    static BuildOrder Balanced(), BoomCommon(), BoomAggressive(), BoomDefensive(), BOOM(), Rush(), Turtle(),
        FortressPrime();
  };
};

// Of whoever stands in for a missing player in a match: shorter lists, and nearly all with the simplest builder bay
// alone.
struct PvPStaticBuildOrders {
  struct PvPAdaptive {
    static BuildOrder Balanced(), Boom(), Rush();
  };
  struct Basic {
    static BuildOrder Balanced(), BoomCommon(), BoomAggressive(), BoomDefensive(), BOOM(), Rush(), Turtle();
  };
};

struct BaseStrategy {
  data::BuildOrder (*BuildOrder)();
  const BaseStrategy* InMatch = nullptr;  // the same of a stand-in
};
inline constexpr BaseStrategy PvPBalancedStrategy{PvPStaticBuildOrders::PvPAdaptive::Balanced},
    PvPRushStrategy{PvPStaticBuildOrders::PvPAdaptive::Rush}, PvPBoomStrategy{PvPStaticBuildOrders::PvPAdaptive::Boom},
    PvPBasicBalancedStrategy{PvPStaticBuildOrders::Basic::Balanced},
    PvPBasicRushStrategy{PvPStaticBuildOrders::Basic::Rush},
    PvPBasicTurtleStrategy{PvPStaticBuildOrders::Basic::Turtle},
    PvPBasicBOOMStrategy{PvPStaticBuildOrders::Basic::BOOM},
    PvPBasicBoomAggressiveStrategy{PvPStaticBuildOrders::Basic::BoomAggressive},
    PvPBasicBoomDefensiveStrategy{PvPStaticBuildOrders::Basic::BoomDefensive};
inline constexpr BaseStrategy BalancedStrategy{StaticBuildOrders::Adaptive::Balanced, &PvPBalancedStrategy},
    RushStrategy{StaticBuildOrders::Adaptive::Rush, &PvPRushStrategy},
    BoomStrategy{StaticBuildOrders::Adaptive::Boom, &PvPBoomStrategy},
    FortressPrimeStrategy{StaticBuildOrders::Adaptive::FortressPrime},
    BasicBalancedStrategy{StaticBuildOrders::Basic::Balanced, &PvPBasicBalancedStrategy},
    BasicRushStrategy{StaticBuildOrders::Basic::Rush, &PvPBasicRushStrategy},
    BasicTurtleStrategy{StaticBuildOrders::Basic::Turtle, &PvPBasicTurtleStrategy},
    BasicBOOMStrategy{StaticBuildOrders::Basic::BOOM, &PvPBasicBOOMStrategy},
    BasicBoomAggressiveStrategy{StaticBuildOrders::Basic::BoomAggressive, &PvPBasicBoomAggressiveStrategy},
    BasicBoomDefensiveStrategy{StaticBuildOrders::Basic::BoomDefensive, &PvPBasicBoomDefensiveStrategy},
    BasicFortressPrimeStrategy{StaticBuildOrders::Basic::FortressPrime};

// A copy belongs to one battle, which writes into its requests.
struct Strategy {
  const data::BaseStrategy* BaseStrategy;
  std::vector<OffensiveRequest> Offensives;
  bool operator==(const Strategy&) const = default;
};

class ILevelStrategies {
 public:
  virtual ~ILevelStrategies() = default;
  // Throw std::out_of_range for a level that does not exist.
  virtual Strategy GetAdaptiveStrategy(int levelNum) const = 0;
  virtual Strategy GetBasicStrategy(int levelNum) const = 0;
};

// Of the campaign, counted from 1.
class LevelStrategies final : public ILevelStrategies {
 public:
  Strategy GetAdaptiveStrategy(int levelNum) const override;
  Strategy GetBasicStrategy(int levelNum) const override;
};

// As in the campaign, for whoever stands in for a missing player in a match.
class PvPLevelStrategies final : public ILevelStrategies {
 public:
  Strategy GetAdaptiveStrategy(int levelNum) const override;
  Strategy GetBasicStrategy(int levelNum) const override;
};

// Of the side quests, counted from 0.
class SideQuestStrategies final : public ILevelStrategies {
 public:
  Strategy GetAdaptiveStrategy(int levelNum) const override;
  Strategy GetBasicStrategy(int levelNum) const override;
};

// Gives one battle its strategy: the adaptive one, or the basic one of the easiest difficulty.
class IStrategyFactory {
 public:
  virtual ~IStrategyFactory() = default;
  virtual Strategy GetAdaptiveStrategy() const = 0;
  virtual Strategy GetBasicStrategy() const = 0;
};

class DefaultStrategyFactory final : public IStrategyFactory {
 public:
  DefaultStrategyFactory(const ILevelStrategies& levelStrategies, const ILevelStrategies& sideQuestStrategies,
                         int levelNum, bool isSideQuest)
      : _strategies(isSideQuest ? sideQuestStrategies : levelStrategies), _levelNum(levelNum) {}
  Strategy GetAdaptiveStrategy() const override { return _strategies.GetAdaptiveStrategy(_levelNum); }
  Strategy GetBasicStrategy() const override { return _strategies.GetBasicStrategy(_levelNum); }

 private:
  const ILevelStrategies& _strategies;
  const int _levelNum;
};

// The player chooses the style, chance the attacks: without ultras as long as the player has none either.
class SkirmishStrategyFactory final : public IStrategyFactory {
 public:
  SkirmishStrategyFactory(StrategyType strategyType, bool canUseUltras);
  SkirmishStrategyFactory(StrategyType strategyType, bool canUseUltras, IRandomGenerator& random)
      : _strategyType(strategyType), _canUseUltras(canUseUltras), _random(random) {}
  Strategy GetAdaptiveStrategy() const override;
  Strategy GetBasicStrategy() const override;

 private:
  std::vector<OffensiveRequest> GetOffensiveRequests() const;

  const StrategyType _strategyType;
  const bool _canUseUltras;
  IRandomGenerator& _random;
};

// The sets of attacks that a style may choose from.
struct OffensiveRequestsProvider {
  static std::vector<std::vector<OffensiveRequest>> All(StrategyType type);
  static std::vector<std::vector<OffensiveRequest>> NoUltras(StrategyType type);
};

}  // namespace warfleet::data
