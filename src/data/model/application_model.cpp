/*
 * Passes the player's choices to the saved game, and turns the end of a battle into progress,
 * statistics and a reward. The accessors ask the data provider for the game model on every call
 * instead of keeping a copy. RecordResult works out the reward first, then records the outcome and
 * saves last. A single shared instance is created on demand, and the sound and tooltip settings
 * are applied at the same time.
 */
#include "data/model/application_model.h"

#include "data/model/data_provider.h"
#include "data/model/rewards.h"
#include "engine/ui/widgets.h"

namespace warfleet::data {

int ApplicationModel::SelectedLevel() const { return _dataProvider->GetGameModel().SelectedLevel(); }
void ApplicationModel::SetSelectedLevel(int level) {
  _dataProvider->GetGameModel().SetSelectedLevel(level);
  _dataProvider->SaveGame();
}

int ApplicationModel::SelectedPvPLevel() const { return _dataProvider->GetGameModel().SelectedPvPLevel(); }
void ApplicationModel::SetSelectedPvPLevel(int level) {
  _dataProvider->GetGameModel().SetSelectedPvPLevel(level);
  _dataProvider->SaveGame();
}

int ApplicationModel::SelectedSideQuestID() const { return _dataProvider->GetGameModel().SelectedSideQuestID(); }
void ApplicationModel::SetSelectedSideQuestID(int id) {
  _dataProvider->GetGameModel().SetSelectedSideQuestID(id);
  _dataProvider->SaveGame();
}

bool ApplicationModel::PaysRewards() const {
  if (Mode == GameMode::Skirmish) return false;
  // With four levels completed, only level 5 pays. Once that victory is recorded, the same level
  // no longer matches.
  return Mode != GameMode::Campaign || SelectedLevel() == _dataProvider->GetGameModel().NumOfLevelsCompleted() + 1;
}

// The duration affects only the coins, through the score. Credits depend on the destruction alone.
static ApplicationModel::Reward RewardFor(const GameModel& game, int64_t destructionScore, float seconds) {
  const RewardRules rules(game.GameConfigs);
  const int64_t score = rules.CalculateScore(seconds, destructionScore);
  return {rules.CalculateCoins(score), rules.CalculateCredits(destructionScore)};
}

// Record a battle, and return whether it was the first victory in that level or side quest.
static bool RecordLevel(GameModel& game, int level, bool wasVictory, Difficulty difficulty) {
  game.LastBattleResult = BattleResult{level, wasVictory};
  if (!wasVictory) return false;
  // Compared before the level is added, because adding it can raise the count. With four levels
  // completed, winning level 5 is a first victory and winning level 4 again is not.
  const bool isFirst = level > game.NumOfLevelsCompleted();
  game.AddCompletedLevel({level, difficulty});
  return isFirst;
}
static bool RecordSideQuest(GameModel& game, int id, bool wasVictory, Difficulty difficulty) {
  game.LastBattleResult = BattleResult{id, wasVictory};
  if (!wasVictory) return false;
  // Looks up this particular quest instead of comparing with a count, so the order in which side
  // quests are won doesn't matter.
  const bool isFirst = !game.IsSideQuestCompleted(id);
  game.AddCompletedSideQuest({id, difficulty});
  return isFirst;
}

// Only campaign levels and side quests update the progress and WasFirstVictory. The tutorial
// leaves no trace here.
void ApplicationModel::RecordVictoryOrDefeat(bool wasVictory) {
  GameModel& game = _dataProvider->GetGameModel();
  const Difficulty difficulty = _dataProvider->GetSettingsManager().AIDifficulty();
  switch (Mode) {
    case GameMode::Campaign: WasFirstVictory = RecordLevel(game, SelectedLevel(), wasVictory, difficulty); break;
    case GameMode::SideQuest:
      WasFirstVictory = RecordSideQuest(game, SelectedSideQuestID(), wasVictory, difficulty);
      break;
    case GameMode::Tutorial: break;
    case GameMode::Skirmish:
    case GameMode::CoinBattle:
    case GameMode::PvP_1VS1: UserWonSkirmish = wasVictory; break;
  }
}

void ApplicationModel::RecordResult(bool wasVictory, int64_t destructionScore, float seconds) {
  GameModel& game = _dataProvider->GetGameModel();
  // Cleared first, so that a defeat or an unpaid victory can't pay out the previous battle's
  // reward again.
  LastReward.reset();
  // Must come before RecordVictoryOrDefeat, which changes the number of completed levels that
  // PaysRewards checks.
  if (wasVictory && PaysRewards()) LastReward = RewardFor(game, destructionScore, seconds);

  RecordVictoryOrDefeat(wasVictory);
  if (wasVictory) {
    game.LifetimeDestructionScore += destructionScore;
    game.BestDestructionScore = std::max(game.BestDestructionScore, destructionScore);
  }

  // Changes to the game model belong above this point, because either branch ends by saving.
  if (LastReward) {
    _dataProvider->GetWallet().EarnAndSave(LastReward->coins, LastReward->credits);
  } else {
    _dataProvider->SaveGame();
  }
}

int NextLevelHelper::FindNextLevel() const {
  // The cap keeps the result at the last standard level when more levels than that are unlocked.
  return std::min(_appModel.GetDataProvider().LockedInfo().NumOfLevelsUnlocked(), StaticData::NUM_OF_STANDARD_LEVELS);
}

// Returns a reference to the pointer itself, so that the provider's methods can fill, test and
// reset it. It starts out empty.
static std::unique_ptr<ApplicationModel>& Instance() {
  static std::unique_ptr<ApplicationModel> instance;
  return instance;
}

// Applies the settings to sounds and tooltips: now, and whenever they are saved.
static void KeepApplying(const ISettingsManager& settings) {
  const auto apply = [&settings] {
    ui::Tooltip::areTipsWanted = settings.ShowToolTips();
    settings.Values().SetVolumes();
  };
  // Needed because the subscription reacts only to later saves.
  apply();
  // Static, so that the subscription outlasts this call. When a new model is created after Reset,
  // its subscription replaces the old one.
  static Subscription settingsSaved;
  settingsSaved = settings.SettingsSaved().Subscribe(apply);
}

ApplicationModel& ApplicationModelProvider::ApplicationModel() {
  if (!Instance()) {
    Instance() = std::make_unique<data::ApplicationModel>(
        std::make_shared<DataProvider>(std::make_shared<StaticData>(), Serializer(ModelFilePathProvider())));
    // Comes after the assignment, because it reads the settings through the new instance.
    KeepApplying(Instance()->GetDataProvider().GetSettingsManager());
  }
  return *Instance();
}

bool ApplicationModelProvider::Exists() { return Instance() != nullptr; }
void ApplicationModelProvider::Reset() { Instance().reset(); }

}  // namespace warfleet::data
