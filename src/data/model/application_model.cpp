#include "data/model/application_model.h"

#include "data/model/data_provider.h"
#include "engine/audio.h"
#include "engine/log.h"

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

// What is selected, or else what follows the last battle.
int NextLevelHelper::FindNextLevel() const {
  const int selected = _appModel.SelectedLevel();
  if (selected > StaticData::NUM_OF_LEVELS) {
    log::Message("_appModel.SelectedLevel: " + std::to_string(selected));
    log::Message("nextLevelToShow: 1");
    return 1;
  }
  if (selected != GameModel::UNSET_SELECTED_LEVEL) return selected;

  const DataProvider& provider = _appModel.GetDataProvider();
  const std::optional<BattleResult>& last = provider.GetGameModel().LastBattleResult;
  if (!last) return 1;
  const bool opensAnother = last->WasVictory && last->LevelNum < provider.LockedInfo().NumOfLevelsUnlocked();
  const int next = last->LevelNum + (opensAnother ? 1 : 0);
  log::Message("nextLevelToShow: " + std::to_string(next));
  return next;
}

static std::unique_ptr<ApplicationModel>& Instance() {
  static std::unique_ptr<ApplicationModel> instance;
  return instance;
}

// All sounds follow the player's settings, from when they are saved.
static void ApplyVolumes(const ISettingsManager& settings) {
  Audio& device = Audio::Device();
  const float master = settings.MasterVolume();
  device.SetVolume(SoundKind::Effect, master * settings.EffectVolume());
  device.SetVolume(SoundKind::Alert, master * settings.AlertVolume());
  device.SetVolume(SoundKind::Interface, master * settings.InterfaceVolume());
  device.SetVolume(SoundKind::Ambient, master * settings.AmbientVolume());
  device.SetVolume(SoundKind::Music, master * settings.MusicVolume());
}

ApplicationModel& ApplicationModelProvider::ApplicationModel() {
  if (!Instance()) {
    Instance() = std::make_unique<data::ApplicationModel>(
        std::make_shared<DataProvider>(std::make_shared<StaticData>(), Serializer(ModelFilePathProvider())));
    ISettingsManager& settings = Instance()->GetDataProvider().GetSettingsManager();
    ApplyVolumes(settings);
    static Subscription saved;
    saved = settings.SettingsSaved().Subscribe([&settings] { ApplyVolumes(settings); });
  }
  return *Instance();
}

bool ApplicationModelProvider::Exists() { return Instance() != nullptr; }
void ApplicationModelProvider::Reset() { Instance().reset(); }

}  // namespace warfleet::data
