// A battle: two cruisers, their services and rules. Whoever shows one (the battle scene, the sandbox) or steps one by hand
// (tests, simulations) sets it up here.
#pragma once

#include "battle/battle_context.h"
#include "battle/hulls/cruiser_factory.h"

namespace warfleet {
class ILocTable;
class IPrefabKey;
class ISettingsManager;
}  // namespace warfleet

namespace warfleet::battle {

class FactoryProvider;
class IBuildSpeedController;
class IUserChosenTargetHelper;
class ITargetIndicator;

struct BattleSetup {
  BattleRules rules;
  const IPrefabKey& playerHull;
  const IPrefabKey& opponentHull;
  uint64_t seed = 1;
  bool readsAllBefore = false;  // nothing is read from files while the battle runs
  // Nobody: the battle runs by itself.
  IUIManager* uiManager = nullptr;
  std::function<ICameraFocuser&(ICruiser& player, ICruiser& opponent, IFactoryProvider&)> makeCamera;  // called when both cruisers stand
  IBattleScore* score = nullptr;
  const ISlotFilter* highlightableFilter = nullptr;
  ISettingsManager* settingsManager = nullptr;
  ITargetIndicator* targetIndicator = nullptr;
};

class Battle final {
 public:
  Battle(Scene& scene, const BattleSetup& setup);
  ~Battle();

  BattleContext& Context() { return *_context; }
  IFactoryProvider& Factories() const;
  Cruiser& Player() const { return *_player; }
  Cruiser& Opponent() const { return *_opponent; }
  Cruiser& Of(Faction faction) const { return faction == Faction::Blues ? *_player : *_opponent; }
  IBuildSpeedController& BuildSpeedOf(Faction faction) const { return *_buildSpeeds.at(faction); }  // only in the tutorial
  // For all that a side's player orders: taps, the display, and what another device asks for.
  IPlayerCommands& CommandsOf(Faction faction) const { return Of(faction).Commands(); }
  IUserChosenTargetHelper& UserChosenTargetHelper() const { return *_userChosenTargetHelper; }

 private:
  std::unique_ptr<Random> _random;
  std::unique_ptr<BattleContext> _context;
  FactoryProvider* _factoryProvider = nullptr;
  Cruiser* _player = nullptr;
  Cruiser* _opponent = nullptr;
  IUserChosenTargetHelper* _userChosenTargetHelper = nullptr;
  std::map<Faction, IBuildSpeedController*> _buildSpeeds;
};

}  // namespace warfleet::battle
