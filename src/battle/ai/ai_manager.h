// Creates the computer opponent of a battle.
#pragma once

#include "battle/ai/build_orders.h"
#include "battle/scene/i_battle_scene.h"

namespace warfleet::battle {

class AIManager final {
 public:
  AIManager(IFactoryProvider& factoryProvider, const data::StaticData& staticData,
            const data::IStrategyFactory& strategyFactory)
      : _factoryProvider(factoryProvider), _buildOrderFactory(factoryProvider, staticData, strategyFactory) {}

  // Starts a computer opponent, which lives as long as the battle's scene. On the easiest difficulty, it doesn't build
  // extra defences when the player prepares an attack.
  IArtificialIntelligence& CreateAI(const LevelInfo& levelInfo, Difficulty difficulty) const;
  static bool IsAdaptiveAI(Difficulty difficulty);

 private:
  IFactoryProvider& _factoryProvider;
  const BuildOrderFactory _buildOrderFactory;
};

}  // namespace warfleet::battle
