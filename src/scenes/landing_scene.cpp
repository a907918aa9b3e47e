#include "scenes/landing_scene.h"

#include "core/input.h"
#include "core/sound_players.h"
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/component_type.h"
#include "engine/log.h"
#include "engine/scenes.h"
#include "engine/services.h"
#include "scenes/loading_screen.h"
#include "ui/buttons.h"

namespace warfleet::scenes {

static const RegisterComponents<LandingSceneGod> registered;
static LandingSceneGod* s_instance = nullptr;

LandingSceneGod* LandingSceneGod::Instance() { return s_instance; }

void LandingSceneGod::OnStart() {
  if (s_instance) return;
  s_instance = this;
  Start();
}

void LandingSceneGod::OnRemoved() {
  if (s_instance != this) return;
  s_instance = nullptr;
  ISceneNavigator::SetCurrent(nullptr);
  battle::MusicPlayer::SetCurrent(nullptr);
  ui::ElementWithClickSound::SharedSoundPlayer() = nullptr;
  Services::Current().authentication->SignOut();
}

Task<> LandingSceneGod::Start() {
  ILocTableFactory& tables = LocTableFactory::Instance();
  _commonStrings = co_await tables.LoadCommonTableAsync();
  _hecklesStrings = &LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::HECKLES);
  _screensSceneStrings = co_await tables.LoadScreensSceneTableAsync();

  _musicSource = std::make_unique<AudioSourceWF>(GameObject().Get<AudioSource>());
  _musicSoundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_musicSource);
  _music = std::make_unique<battle::MusicPlayer>(*_musicSoundPlayer);
  battle::MusicPlayer::SetCurrent(_music.get());
  _clickSource = std::make_unique<AudioSourceWF>(GameObject().Child("Clicks").Get<AudioSource>());
  _clickSoundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_clickSource);
  ui::ElementWithClickSound::SharedSoundPlayer() = _clickSoundPlayer.get();
  Scenes::Current().Keep(GameObject());
  ISceneNavigator::SetCurrent(this);
  _hintProviders = std::make_unique<HintProviders>(_random, *_commonStrings, SystemInfoWF::Instance().IsHandheld());
  _hintProvider = std::make_unique<CompositeHintProvider>(_hintProviders->BasicHints, _hintProviders->AdvancedHints,
                                                          data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel(), _random);

  data::ApplicationModelProvider::ApplicationModel().Online().Begin();
  GoToScene("ScreensScene", true);
}

void LandingSceneGod::GoToScene(const std::string& sceneName, bool stopMusic) {
  const bool isTutorial = data::ApplicationModelProvider::ApplicationModel().IsTutorial();
  const bool leadsToBattle = sceneName == "BattleScene" || sceneName == "PvPBootScene";
  _loadingScreenHint = leadsToBattle && !isTutorial ? _hintProvider->GetHint() : "";
  if (stopMusic) _music->Stop();
  if (_isChanging) {
    _next = sceneName;
  } else {
    ChangeScene(sceneName);
  }
}

Task<> LandingSceneGod::ChangeScene(std::string sceneName) {
  _isChanging = true;
  _lastSceneLoaded.clear();
  co_await Scenes::Current().Load("LoadingScene");
  co_await Scenes::Current().LoadBeside(sceneName);
  while (_lastSceneLoaded != sceneName && _next.empty()) co_await GetScene().NextFrame(*this);
  if (LoadingScreenController* const screen = LoadingScreenController::Instance()) screen->GameObject().Remove();
  _isChanging = false;
  if (!_next.empty()) GoToScene(std::exchange(_next, ""), false);
}

}  // namespace warfleet::scenes
