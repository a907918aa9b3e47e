// What the computer opponent builds in each battle, and how it attacks.
#pragma once

#include <string>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet {
class IRandomGenerator;
}

namespace warfleet::data {

enum class StrategyType { Balanced, Rush, Boom };

// The kind of building that an attack relies on: air factories, naval factories, offensive buildings or ultras.
enum class OffensiveType { Air, Naval, Buildings, Ultras };

// Requests with a high focus get their building slots first.
enum class OffensiveFocus { Low, High };

struct OffensiveRequest {
  OffensiveType Type;
  OffensiveFocus Focus = OffensiveFocus::Low;
  int NumOfSlotsToUse = 0;  // assigned anew for each battle

  bool operator==(const OffensiveRequest&) const = default;
  std::string ToString() const;
};

// A step of a build order: either a specific building, or a placeholder for an offensive, anti-air or anti-ship
// building that is chosen during the battle.
struct BuildOrderEntry {
  enum class Kind { Building, Offensive, AntiAir, AntiNaval };
  Kind kind;
  const BuildingKey* key = nullptr;
};
using BuildOrder = std::vector<BuildOrderEntry>;

// The adaptive opponent builds defences when it detects an attack. The basic opponent has defences in its build order.
struct StaticBuildOrders {
  struct Adaptive {
    static BuildOrder Balanced(), Boom(), FortressPrime(), Rush();
  };
  struct Basic {
    static BuildOrder Balanced(), BoomCommon(), BoomAggressive(), BoomDefensive(), BOOM(), Rush(), Turtle(),
        FortressPrime();
  };
};

// Build orders for matches. Most are shorter than those above, and nearly all use only the simplest drone station.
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
  const BaseStrategy* InMatch = nullptr;  // replaces this strategy in matches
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

// Each battle has its own copy, because assigning slots changes the requests.
struct Strategy {
  const data::BaseStrategy* BaseStrategy;
  std::vector<OffensiveRequest> Offensives;
  bool operator==(const Strategy&) const = default;
};

class ILevelStrategies {
 public:
  virtual ~ILevelStrategies() = default;
  // Throw std::out_of_range if the level doesn't exist.
  virtual Strategy GetAdaptiveStrategy(int levelNum) const = 0;
  virtual Strategy GetBasicStrategy(int levelNum) const = 0;
};

// The strategies of the campaign's levels, counted from 1.
class LevelStrategies final : public ILevelStrategies {
 public:
  Strategy GetAdaptiveStrategy(int levelNum) const override;
  Strategy GetBasicStrategy(int levelNum) const override;
};

// The campaign's strategies, but with the build orders for a computer opponent in a match.
class PvPLevelStrategies final : public ILevelStrategies {
 public:
  Strategy GetAdaptiveStrategy(int levelNum) const override;
  Strategy GetBasicStrategy(int levelNum) const override;
};

// The strategies of the side quests, counted from 0.
class SideQuestStrategies final : public ILevelStrategies {
 public:
  Strategy GetAdaptiveStrategy(int levelNum) const override;
  Strategy GetBasicStrategy(int levelNum) const override;
};

// Provides the strategies for one battle: the basic one for the lowest difficulty, the adaptive one for all others.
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

// The player chooses the opponent's style. The attacks are random, with ultras only if the player has unlocked one.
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

// The sets of attacks from which a skirmish opponent of each style chooses.
struct OffensiveRequestsProvider {
  static std::vector<std::vector<OffensiveRequest>> All(StrategyType type);
  static std::vector<std::vector<OffensiveRequest>> NoUltras(StrategyType type);
};

}  // namespace warfleet::data
