// Sets up a battle: two cruisers with their services and rules. The battle scene, the sandbox, simulations and tests
// all use this class.
#pragma once

#include "battle/battle_context.h"
#include "battle/hulls/cruiser_factory.h"

namespace warfleet {
class ISettingsManager;
}  // namespace warfleet

namespace warfleet::battle {

class IBuildSpeedController;
class IUserChosenTargetHelper;
class ITargetIndicator;

struct BattleSetup {
  BattleRules rules;  // includes a setup for each side
  Faction localSide = Faction::Blues;
  uint64_t seed = 1;
  bool preloadsAssets = false;  // loads all templates and sounds in advance, so that the running battle reads no files
  // Null if the battle runs without a user interface.
  IUIManager* uiManager = nullptr;
  // Replaces the local player's commands. A guest uses this to send orders to the host.
  std::function<IPlayerCommands&(ICruiser& mine, IUserChosenTargetHelper&)> makeCommands;
  // Called once both cruisers have been created.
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
  // The local player's cruiser and the enemy's cruiser, for the display, the camera and sounds.
  Cruiser& Mine() const { return Of(_context->localSide.GetFaction()); }
  Cruiser& Theirs() const { return Of(Opposite(_context->localSide.GetFaction())); }
  bool IsDecided() const { return !Mine().IsAlive() || !Theirs().IsAlive(); }
  // All orders of a side's player go through these commands, whether they come from this device or another.
  IPlayerCommands& CommandsOf(Faction faction) const { return Of(faction).Commands(); }
  // Handles the target that the local player has chosen.
  IUserChosenTargetHelper& UserChosenTargetHelper() const { return *_userChosenTargetHelper; }
  // Used by the tutorial and by cheats.
  IBuildSpeedController& BuildSpeedOf(Faction faction) const { return *_buildSpeeds[static_cast<int>(faction)]; }

 private:
  void MakeServices(Scene& scene, const BattleSetup& setup, IUIManager& uiManager);
  void BanNukesAgainstBosses();
  void InitialiseCruisers(CruiserFactory& cruiserFactory, const BattleSetup& setup);
  const IBuildProgressCalculator& MakeBuildSpeed(Faction faction);

  std::unique_ptr<Random> _random;
  std::unique_ptr<BattleContext> _context;
  IFactoryProvider* _factoryProvider = nullptr;
  Cruiser* _cruisers[2] = {};
  IUserChosenTargetHelper* _userChosenTargetHelper = nullptr;
  IBuildSpeedController* _buildSpeeds[2] = {};
};

}  // namespace warfleet::battle
