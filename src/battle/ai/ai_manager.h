// Makes the computer opponent of a battle.
#pragma once

#include "battle/ai/build_orders.h"
#include "battle/scene/i_battle_scene.h"

namespace warfleet::battle {

class AIManager final {
 public:
  AIManager(IFactoryProvider& factoryProvider, const data::StaticData& staticData,
            const data::IStrategyFactory& strategyFactory)
      : _factoryProvider(factoryProvider), _buildOrderFactory(factoryProvider, staticData, strategyFactory) {}

  // It plays at once, and lives as long as the battle's scene. The easiest one follows its list, the others also answer
  // what the player does.
  IArtificialIntelligence& CreateAI(const LevelInfo& levelInfo, Difficulty difficulty) const;
  static bool IsAdaptiveAI(Difficulty difficulty);

 private:
  IFactoryProvider& _factoryProvider;
  const BuildOrderFactory _buildOrderFactory;
};

}  // namespace warfleet::battle
