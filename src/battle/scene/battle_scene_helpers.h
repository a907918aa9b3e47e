// The differences between campaign, skirmish, side quest, coin battle and tutorial. Each mode has a helper that the
// battle scene queries during setup.
#pragma once

#include "battle/battle_context.h"
#include "core/sound_keys.h"

namespace warfleet {
class ILocTable;
class IPrefabFetcher;
}  // namespace warfleet
namespace warfleet::data {
class ApplicationModel;
class IStrategyFactory;
class Loadout;
}  // namespace warfleet::data

namespace warfleet::battle {

class Battle;
class IArtificialIntelligence;

// Where the battle takes place, and against whom.
struct BattlePlace {
  int number = 1;  // of the level, or of the side quest
  SoundKeyPair music;
  std::string sky;
  data::CaptainExoKey captain;
  std::string enemyName;
  int background = 1;  // the level or side quest whose coast is shown
  bool isSideQuestBackground = false;
};

constexpr int MaxPerCategory = 5;  // the build menu has no room for more

// Returns what a player brings into battle: hull, bodykit, and the contents of the build menu with their variants.
SideSetup SetupOf(const data::Loadout& loadout, IPrefabFetcher& prefabFetcher);

class BattleSceneHelper {
 public:
  BattleSceneHelper(data::ApplicationModel& appModel, IPrefabFetcher& prefabFetcher, const ILocTable& storyStrings)
      : _appModel(appModel), _prefabFetcher(prefabFetcher), _storyStrings(storyStrings) {}
  virtual ~BattleSceneHelper() = default;

  virtual bool ShowInGameHints() const;
  virtual data::HullKey PlayerCruiser() const;
  virtual data::HullKey EnemyCruiser() const;
  virtual BattlePlace GetPlace() const;
  virtual data::Loadout& GetPlayerLoadout() const;
  virtual Difficulty FindDifficulty() const;
  virtual float EnemyBuildSpeed() const;

  BattleRules Rules() const;
  // Starts the computer opponent, which does nothing in the tutorial.
  virtual IArtificialIntelligence& CreateAI(Battle& battle) const;

 protected:
  virtual std::unique_ptr<data::IStrategyFactory> CreateStrategyFactory() const;
  std::string EnemyName(int number, bool isSideQuest) const;
  data::ApplicationModel& _appModel;

 private:
  SideSetup PlayerSide() const;
  SideSetup EnemySide() const;

  IPrefabFetcher& _prefabFetcher;
  const ILocTable& _storyStrings;
};

class NormalHelper : public BattleSceneHelper {
  using BattleSceneHelper::BattleSceneHelper;
};

class CoinBattleHelper final : public NormalHelper {
  using NormalHelper::NormalHelper;
};

class SkirmishHelper final : public NormalHelper {
 public:
  using NormalHelper::NormalHelper;
  bool ShowInGameHints() const override { return false; }
  data::HullKey PlayerCruiser() const override;
  data::HullKey EnemyCruiser() const override;
  BattlePlace GetPlace() const override;
  Difficulty FindDifficulty() const override;
  float EnemyBuildSpeed() const override;

 protected:
  std::unique_ptr<data::IStrategyFactory> CreateStrategyFactory() const override;
};

class SideQuestHelper final : public BattleSceneHelper {
 public:
  using BattleSceneHelper::BattleSceneHelper;
  data::HullKey EnemyCruiser() const override;
  BattlePlace GetPlace() const override;
  float EnemyBuildSpeed() const override;

 protected:
  std::unique_ptr<data::IStrategyFactory> CreateStrategyFactory() const override;
};

class TutorialHelper final : public BattleSceneHelper {
 public:
  using BattleSceneHelper::BattleSceneHelper;
  bool ShowInGameHints() const override { return false; }
  data::Loadout& GetPlayerLoadout() const override;
  float EnemyBuildSpeed() const override { return 3; }
  IArtificialIntelligence& CreateAI(Battle& battle) const override;
};

// Throws for modes that are not played in this scene.
std::unique_ptr<BattleSceneHelper> CreateHelper(data::ApplicationModel& appModel, IPrefabFetcher& prefabFetcher,
                                                const ILocTable& storyStrings);

}  // namespace warfleet::battle
