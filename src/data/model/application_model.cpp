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
  return Mode != GameMode::Campaign || SelectedLevel() == _dataProvider->GetGameModel().NumOfLevelsCompleted() + 1;
}

void ApplicationModel::RecordResult(bool wasVictory, int64_t destructionScore, float seconds) {
  GameModel& game = _dataProvider->GetGameModel();
  LastReward.reset();
  if (wasVictory && PaysRewards()) {
    const RewardRules rules(game.GameConfigs);
    LastReward = {rules.CalculateCoins(rules.CalculateScore(seconds, destructionScore)),
                  rules.CalculateCredits(destructionScore)};
  }
  const bool isSideQuest = Mode == GameMode::SideQuest;
  if (Mode == GameMode::Campaign || isSideQuest) {
    const int number = isSideQuest ? SelectedSideQuestID() : SelectedLevel();
    game.LastBattleResult = BattleResult{number, wasVictory};
    const CompletedLevel won{number, _dataProvider->GetSettingsManager().AIDifficulty()};
    WasFirstVictory =
        wasVictory && (isSideQuest ? !game.IsSideQuestCompleted(number) : number > game.NumOfLevelsCompleted());
    if (wasVictory) isSideQuest ? game.AddCompletedSideQuest(won) : game.AddCompletedLevel(won);
  } else if (Mode != GameMode::Tutorial) {
    UserWonSkirmish = wasVictory;
  }
  if (wasVictory) {
    game.LifetimeDestructionScore += destructionScore;
    game.BestDestructionScore = std::max(game.BestDestructionScore, destructionScore);
  }
  if (LastReward) return _dataProvider->GetWallet().Earn(LastReward->coins, LastReward->credits);  // saves the game
  _dataProvider->SaveGame();
}

int NextLevelHelper::FindNextLevel() const {
  return std::min(_appModel.GetDataProvider().LockedInfo().NumOfLevelsUnlocked(), StaticData::NUM_OF_STANDARD_LEVELS);
}

static std::unique_ptr<ApplicationModel>& Instance() {
  static std::unique_ptr<ApplicationModel> instance;
  return instance;
}

// Applies the settings to sounds and tooltips: at startup, and whenever they are saved.
static void Apply(const ISettingsManager& settings) {
  ui::Tooltip::areWanted = settings.ShowToolTips();
  settings.Values().SetVolumes();
}

ApplicationModel& ApplicationModelProvider::ApplicationModel() {
  if (!Instance()) {
    Instance() = std::make_unique<data::ApplicationModel>(
        std::make_shared<DataProvider>(std::make_shared<StaticData>(), Serializer(ModelFilePathProvider())));
    ISettingsManager& settings = Instance()->GetDataProvider().GetSettingsManager();
    Apply(settings);
    static Subscription saved;
    saved = settings.SettingsSaved().Subscribe([&settings] { Apply(settings); });
  }
  return *Instance();
}

bool ApplicationModelProvider::Exists() { return Instance() != nullptr; }
void ApplicationModelProvider::Reset() { Instance().reset(); }

}  // namespace warfleet::data
