// A battle: two cruisers, their services and rules. Whoever shows one (the battle scene, the sandbox) or steps one by
// hand (tests, simulations) sets it up here.
#pragma once

#include "battle/battle_context.h"
#include "battle/hulls/cruiser_factory.h"

namespace warfleet {
class ILocTable;
class ISettingsManager;
}  // namespace warfleet

namespace warfleet::battle {

class IBuildSpeedController;
class IUserChosenTargetHelper;
class ITargetIndicator;

struct BattleSetup {
  BattleRules rules;                   // with a setup for each side
  Faction localSide = Faction::Blues;  // whose player holds this device
  uint64_t seed = 1;
  bool readsAllBefore = false;  // nothing is read from files while the battle runs
  // Nobody: the battle runs by itself.
  IUIManager* uiManager = nullptr;
  // Of this device's player, where another device carries them out.
  std::function<IPlayerCommands&(ICruiser& mine, IUserChosenTargetHelper&)> makeCommands;
  // Called when both cruisers stand.
  std::function<ICameraFocuser&(ICruiser& mine, ICruiser& theirs, IFactoryProvider&)> makeCamera;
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
  IFactoryProvider& Factories() const { return *_factoryProvider; }
  Cruiser& Of(Faction faction) const { return *_cruisers[static_cast<int>(faction)]; }
  // Of whoever holds this device, and against whom: for the display, the camera and sounds.
  Cruiser& Mine() const { return Of(_context->localSide.GetFaction()); }
  Cruiser& Theirs() const { return Of(Opposite(_context->localSide.GetFaction())); }
  bool IsDecided() const { return !Mine().IsAlive() || !Theirs().IsAlive(); }
  // For all that a side's player orders: taps, the display, and what another device asks for.
  IPlayerCommands& CommandsOf(Faction faction) const { return Of(faction).Commands(); }
  // Of this device's player.
  IUserChosenTargetHelper& UserChosenTargetHelper() const { return *_userChosenTargetHelper; }
  // For tutorial and cheats.
  IBuildSpeedController& BuildSpeedOf(Faction faction) const { return *_buildSpeeds[static_cast<int>(faction)]; }

 private:
  const IBuildProgressCalculator& MakeBuildSpeed(Faction faction);

  std::unique_ptr<Random> _random;
  std::unique_ptr<BattleContext> _context;
  IFactoryProvider* _factoryProvider = nullptr;
  Cruiser* _cruisers[2] = {};
  IUserChosenTargetHelper* _userChosenTargetHelper = nullptr;
  IBuildSpeedController* _buildSpeeds[2] = {};
};

}  // namespace warfleet::battle
