#include "scenes/landing_scene.h"

#include "core/collections.h"
#include "core/input.h"
#include "core/services.h"
#include "core/sound_players.h"
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/drawing/screen.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "engine/ui/texts.h"
#include "scenes/loading_screen.h"
#include "ui/buttons.h"

namespace warfleet::scenes {

static const RegisterComponents<LandingSceneGod> registered;
static LandingSceneGod* s_instance = nullptr;
static constexpr const char* Menus = "ScreensScene";

LandingSceneGod* LandingSceneGod::Instance() { return s_instance; }

void LandingSceneGod::AddFields(Fields& fields) { fields.Add("notice", notice).Child("Notice/Plate"); }

void LandingSceneGod::OnStart() {
  if (s_instance) return;
  s_instance = this;
  Application::Failed() = [this](const std::exception& reason) { SceneFailed(reason); };
  Open();
}

void LandingSceneGod::OnRemoved() {
  if (s_instance != this) return;
  s_instance = nullptr;
  Application::Failed() = nullptr;
  ISceneNavigator::SetCurrent(nullptr);
  battle::MusicPlayer::SetCurrent(nullptr);
  ui::ElementWithClickSound::SharedSoundPlayer() = nullptr;
  Services::Current().authentication->SignOut();
}

Task<> LandingSceneGod::Open() {
  try {
    co_await Start();
  } catch (const std::exception& exception) {
    Application::FailAsDamaged(exception);
  }
}

Task<> LandingSceneGod::Start() {
  LocTableFactory& tables = LocTableFactory::Instance();
  _commonStrings = co_await tables.LoadCommonTableAsync();
  _hecklesStrings = &tables.LoadTable(LocTableFactory::TableName::HECKLES);
  _screensSceneStrings = co_await tables.LoadScreensSceneTableAsync();

  SetUpSound();
  Scenes::Current().Keep(GameObject());
  ISceneNavigator::SetCurrent(this);
  SetUpHints();

  data::OnlineStart& online = data::ApplicationModelProvider::ApplicationModel().Online();
  const bool wasClosedInMatch = online.PayStakeOfClosedMatch();
  if (wasClosedInMatch) Tell(_commonStrings->GetString("LeftMatch"));
  online.Begin();
  GoToScene(Menus, /*stopMusic=*/true);
}

void LandingSceneGod::SetUpSound() {
  _musicSource = std::make_unique<AudioSourceWF>(GameObject().Get<AudioSource>());
  _musicSoundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_musicSource);
  _music = std::make_unique<battle::MusicPlayer>(*_musicSoundPlayer);
  battle::MusicPlayer::SetCurrent(_music.get());

  _clickSource = std::make_unique<AudioSourceWF>(GameObject().Child("Clicks").Get<AudioSource>());
  _clickSoundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_clickSource);
  ui::ElementWithClickSound::SharedSoundPlayer() = _clickSoundPlayer.get();
}

void LandingSceneGod::SetUpHints() {
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  _hintProviders = std::make_unique<HintProviders>(_random, *_commonStrings, SystemInfoWF::Instance().IsHandheld());
  _hintProvider =
      std::make_unique<CompositeHintProvider>(_hintProviders->BasicHints, _hintProviders->AdvancedHints, game, _random);
}

// If another scene is still being loaded, remembers the requested one and changes to it afterwards. Ignores requests
// from the old scene while that scene is being unloaded.
void LandingSceneGod::GoToScene(const std::string& sceneName, bool stopMusic) {
  if (_isLeaving || sceneName == _target) return;

  ChooseHintFor(sceneName);
  if (stopMusic) _music->Stop();
  if (_target.empty()) {
    ChangeScene(sceneName);
  } else {
    _nextScene = sceneName;
  }
}

// Only loading screens before battles show a hint, except the one before the tutorial.
void LandingSceneGod::ChooseHintFor(const std::string& sceneName) {
  _loadingScreenHint.clear();
  const bool leadsToBattle = sceneName == "BattleScene" || sceneName == "PvPBootScene";
  if (!leadsToBattle) return;

  const bool isTutorial = data::ApplicationModelProvider::ApplicationModel().IsTutorial();
  if (!isTutorial) _loadingScreenHint = _nextHint.empty() ? NewHint() : _nextHint;
  _nextHint.clear();
}

const std::string& LandingSceneGod::NewHint() {
  constexpr size_t maxLastHints = 3;
  constexpr int maxDraws = 100;  // so that the loop ends even if there are hardly any hints
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  const bool canChangeCruiser = game.UnlockedHulls().size() > 1;
  const std::string uselessHint = canChangeCruiser ? "" : _commonStrings->GetString("Hints/HowToChangeCruiser");

  for (int i = 0; i < maxDraws; ++i) {
    _nextHint = _hintProvider->GetHint();
    const bool wasShown = Contains(_lastHints, _nextHint);
    if (!wasShown && _nextHint != uselessHint) break;
  }

  _lastHints.push_back(_nextHint);
  if (_lastHints.size() > maxLastHints) _lastHints.erase(_lastHints.begin());
  return _nextHint;
}

Task<> LandingSceneGod::ChangeScene(std::string sceneName) {
  _target = sceneName;
  co_await ReplaceScene(sceneName);

  // The loading screen stays until the new scene is ready, or until a request or a failure sets _nextScene.
  const auto isLoading = [&] { return _lastSceneLoaded != sceneName && _nextScene.empty(); };
  while (isLoading()) co_await GetScene().NextFrame(*this);
  co_await WaitForPictures();
  if (SceneObject* const curtain = Curtain().Get()) curtain->Remove();

  _target.clear();
  if (!_nextScene.empty()) GoToScene(std::exchange(_nextScene, ""), /*stopMusic=*/false);
}

// Replaces the old scene with the loading screen, and loads the new scene behind it.
Task<> LandingSceneGod::ReplaceScene(std::string sceneName) {
  const bool isMatch = sceneName == "PvPBootScene";
  try {
    co_await LeaveFor(isMatch ? "PvPInitializeScene" : "LoadingScene");
    _lastSceneLoaded.clear();
    co_await Scenes::Current().LoadBeside(sceneName);
  } catch (const std::exception& exception) {
    _isLeaving = false;  // otherwise, the next line would only log the error
    SceneFailed(exception);
  }
}

// Replaces the old scene with a loading screen. Until the next frame, ignores the old scene's requests and only logs
// its errors, because errors of its last frame are reported at the end of that frame.
Task<> LandingSceneGod::LeaveFor(std::string loadingScreen) {
  _isLeaving = true;
  co_await Scenes::Current().Load(loadingScreen);
  co_await GetScene().NextFrame(*this);
  _isLeaving = false;
}

// Draws the new scene behind the loading screen until all its pictures are loaded, or until another scene is requested.
Task<> LandingSceneGod::WaitForPictures() {
  constexpr int minFrames = 2, maxFrames = 60;
  for (int frame = 0; frame < maxFrames; ++frame) {
    const bool mustWait = Screen::Current().lacksPictures && _nextScene.empty();
    if (frame >= minFrames && !mustWait) break;
    co_await GetScene().NextFrame(*this);
  }
}

// ---------------------------------------------------------------- when something fails

void LandingSceneGod::SceneLoaded(const std::string& sceneName) {
  log::Message(sceneName + " is ready.");
  _lastSceneLoaded = sceneName;
  _loadedAt = GetScene().GetClock().UnscaledTime();
}

// Returns whether the menus are being loaded, or have only just been.
bool LandingSceneGod::HaveMenusJustOpened() const {
  constexpr double settlingTimeInS = 1;
  if (!_target.empty()) return _target == Menus;
  return _lastSceneLoaded == Menus && GetScene().GetClock().UnscaledTime() <= _loadedAt + settlingTimeInS;
}

void LandingSceneGod::SceneFailed(const std::exception& reason) {
  const bool isBeingLoaded = !_target.empty();
  log::Exception(reason, isBeingLoaded ? _target + " cannot be set up" : "Something failed");
  if (_isLeaving) return;  // the failing scene is about to be unloaded

  const bool haveMenusFailedToo = _hasFailedBefore && HaveMenusJustOpened();  // an earlier failure led to the menus
  if (haveMenusFailedToo)
    return Application::Fail("The game cannot show its menus. It may be damaged: please install it again.");
  _hasFailedBefore = true;
  Tell(_commonStrings->GetString("UI/SomethingFailed"));
  ReturnToMenus();
}

// Opens the menus as if no battle had taken place. If another scene is being loaded, the menus open after that.
void LandingSceneGod::ReturnToMenus() {
  Scenes::Current().GetClock().SetTimeScale(1);
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  application.Mode = GameMode::Campaign;
  application.ShowPostBattleScreen = false;
  if (_target.empty()) {
    ChangeScene(Menus);
  } else {
    _nextScene = Menus;
  }
}

// Returns the next warning about the saved game or the coupons, or an empty string. Returns each warning only once.
std::string LandingSceneGod::TakeFileWarning() const {
  data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  const auto about = [&](const char* text, const std::string& file) {
    return texts::Fill(_commonStrings->GetString(text), {file});
  };
  if (const std::string file = data.TakeUnreadableFile(); !file.empty()) return about("UI/SaveUnreadable", file);
  if (const std::string file = data.TakeDamagedFile(); !file.empty()) return about("UI/SaveDamaged", file);
  if (const std::string file = Preferences::Current().TakeDamagedFile(); !file.empty())
    return about("UI/CouponsDamaged", file);
  return data.TakeSaveFailure() ? _commonStrings->GetString("UI/NotSaved") : "";
}

// Shows pending messages in front of the current scene, once the scene is ready.
void LandingSceneGod::ShowFrame(float) {
  if (!_commonStrings || !_target.empty()) return;
  if (_message.empty()) _message = TakeFileWarning();
  if (!_message.empty() && notice->ShowMessage(_message)) _message.clear();
}

}  // namespace warfleet::scenes
